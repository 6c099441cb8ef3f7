// Runs only on processors that have AVX2 and FMA.
#include <immintrin.h>

#include "fir_loop.h"

void FilterChunkAVX2(const Ipp32f* input, const Ipp32f* taps, int tapsLen, Ipp32f* out, int len) {
    FilterChunk<__m256>(input, taps, tapsLen, out, len);
}
