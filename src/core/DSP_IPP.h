#pragma once
// The signal-processing library, Kelvara_x64.dll, as a table of functions.
//
// Each function that companions/kelvara/functions.inc marks as KELVARA is called by its own name, like any other:
// ippsAdd_32f_I(a, b, n). Those for other products only aren't bound: it takes more of the library than is needed.
// The names are pointers that BindIppFunctions sets. A name that isn't bound, because the library or this one function
// is missing, is safe to call: it says so in the debug output once and returns an error status or a null pointer.
#include "kelvara/kelvara.h"

#define KELVARA(result, name, ...) extern result (*name)(__VA_ARGS__);
#define KELVARA_MORE(...)
#include "kelvara/functions.inc"
#undef KELVARA

struct HINSTANCE__;  // Windows' own name behind HMODULE

// Loads the library and binds all names. False when the library can't be loaded (the next call tries again) or a name
// is missing: then signal code must not run, as it relies on every function. Once loaded it is never bound again. Any
// thread may call it.
bool BindIppFunctions();

// Null when the library isn't loaded.
HINSTANCE__* GetIppLibraryHandle();

// Only when nothing calls the library any more.
void UnloadIppLibrary();
