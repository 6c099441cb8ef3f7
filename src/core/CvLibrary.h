#pragma once
// Finds and loads the libraries that the maker's products share.
//
// They lie in a shared folder that the installer writes into the registry, in the host's engine folder or beside the
// host program. The 64-bit builds carry "_x64" in their names. Any thread may ask.
#include "vcl/SysUtils.h"

struct HINSTANCE__;  // Windows' own name behind HMODULE

// Each folder is empty when unknown, or ends in "\".
String GetEngineLibraryPath();
String GetEngineFolder();
String GetSharedDllFolder();
String GetMachineSharedDllFolder();  // without the user's own setting, which goes before it

// The full path of the library, or its bare name when it is in none of the folders. With x64 any folder in the name is
// ignored and "Kelvara" stands for "Kelvara_x64.dll".
String ResolveSharedDllPath(const String& name, bool x64);

// Null when it can't be loaded. Shows no system dialog.
HINSTANCE__* LoadSharedLibrary(const String& name, bool x64);

void InitLibraryFolders();  // looks the folders up, once they are found never again
void ClearLibraryFolders();
