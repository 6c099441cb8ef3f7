#pragma once
// The library's own side of its interface: every listed function, declared as an export.
#include "kelvara/kelvara.h"

#define KELVARA(result, name, ...) extern "C" __declspec(dllexport) result name(__VA_ARGS__);
#include "kelvara/functions.inc"
#undef KELVARA
