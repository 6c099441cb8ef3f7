#pragma once
// The loop of the FIR filter, written once for any vector width V. All of it is local to the including file.
#include "kelvara/kelvara.h"

template <class V>
static inline V LoadAnywhere(const Ipp32f* data) {
    V value;
    __builtin_memcpy(&value, data, sizeof value);
    return value;
}

// out[n] = sum of taps[k] * input[n - k], for as many n as fit into Vectors registers. Returns that number.
template <class V, int Vectors>
static inline int FilterGroup(const Ipp32f* input, const Ipp32f* taps, int tapsLen, Ipp32f* out) {
    constexpr int W = sizeof(V) / sizeof(Ipp32f);
    V sum[Vectors] = {};
    for (int k = 0; k < tapsLen; ++k) {
        const V tap = V{} + taps[k];
#pragma GCC unroll 8
        for (int i = 0; i < Vectors; ++i) sum[i] += tap * LoadAnywhere<V>(input - k + i * W);
    }
    __builtin_memcpy(out, sum, sizeof sum);
    return Vectors * W;
}

template <class V>
static inline void FilterChunk(const Ipp32f* input, const Ipp32f* taps, int tapsLen, Ipp32f* out, int len) {
    constexpr int W = sizeof(V) / sizeof(Ipp32f);
    int n = 0;
    while (len - n >= 8 * W) n += FilterGroup<V, 8>(input + n, taps, tapsLen, out + n);
    while (len - n >= W) n += FilterGroup<V, 1>(input + n, taps, tapsLen, out + n);
    while (len - n >= 1) n += FilterGroup<Ipp32f, 1>(input + n, taps, tapsLen, out + n);
}

using FirLoop = void(const Ipp32f* input, const Ipp32f* taps, int tapsLen, Ipp32f* out, int len);
FirLoop FilterChunkAVX2;
