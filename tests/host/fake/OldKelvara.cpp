// Stands in for an older signal library: all functions have their old names, and there is one that ours doesn't know.
#define KELVARA(result, name, ...) \
    extern "C" __declspec(dllexport) void legacy90##name() {}
#include "kelvara/functions.inc"
KELVARA(void, ippsForOthers)
extern "C" __declspec(dllexport) void AggCreateInstance() {}
