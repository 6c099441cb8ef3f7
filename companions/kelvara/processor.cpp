#include "processor.h"

// True only when the operating system saves the wide registers, too.
static const bool hasAvx2 = (__builtin_cpu_init(), __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma"));

bool HasAvx2() {
    return hasAvx2;
}
