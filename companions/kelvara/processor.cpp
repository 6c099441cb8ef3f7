#include "processor.h"

// True only when the operating system saves the wide registers, too. The tests build the library once more without it.
#ifdef BASELINE_ONLY
static const bool hasAvx2 = false;
#else
static const bool hasAvx2 = (__builtin_cpu_init(), __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma"));
#endif

bool HasAvx2() {
    return hasAvx2;
}
