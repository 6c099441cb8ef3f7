/*
 * Hands out the header's routines as compiled here, for AVX2 and FMA.
 */
#include "sample/DSP_ResampleSinc.h"

TSincRoutines SincRoutinesAVX2() {
    return SincRoutines;
}
