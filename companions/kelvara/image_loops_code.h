/*
 * Computes weighted sums over rows and columns of pixels and gathers the functions for it in a
 * table of pointers. V and StoreBytes must be defined before the include, as the code uses both
 * without declaring them. AddRows sums source rows into floats, which MixColumns mixes along the
 * row, either straight to bytes or to floats that MixRows combines into bytes. MoveSums stands
 * apart and keeps running sums for means. The functions share no state, and the unnamed namespace
 * gives each including file its own set, so code built for different instruction sets isn't
 * merged.
 */
#pragma once
// The body of image_loops_sse2.cpp and image_loops_avx2.cpp: mostly plain loops that the compiler turns into their
// vectors. V is one of floats; StoreBytes rounds four of them to bytes.
#include <emmintrin.h>

#include <cstddef>
#include <cstring>

#include "image_loops.h"

namespace {

// Copies the bytes because from needn't be aligned for a V, which a plain dereference would
// require.
inline V Load(const float* from) {
    V v;
    std::memcpy(&v, from, sizeof v);
    return v;
}

template <int count>
inline void AddRowsOf(const Ipp8u* rows, ptrdiff_t step, const float* weights, float* sum, int len) {
    for (int i = 0; i < len; ++i) {
        float total = 0;
        for (int k = 0; k < count; ++k) total += weights[k] * float(rows[k * step + i]);
        sum[i] = total;
    }
}

void AddRows(const Ipp8u* rows, ptrdiff_t step, const float* weights, int count, float* sum, int len) {
    switch (count) {
        case 1:
            return AddRowsOf<1>(rows, step, weights, sum, len);
        case 2:
            return AddRowsOf<2>(rows, step, weights, sum, len);
        case 4:
            return AddRowsOf<4>(rows, step, weights, sum, len);
    }
    // Other counts take one pass per row. The first pass overwrites sum, which therefore needs no
    // clearing, and the rest add to it. The count must be at least 1, as the first row is read in
    // any case.
    AddRowsOf<1>(rows, step, weights, sum, len);
    for (int k = 1; k < count; ++k) {
        const float weight = weights[k];
        const Ipp8u* row = rows + k * step;
        for (int i = 0; i < len; ++i) sum[i] += weight * float(row[i]);
    }
}

// The taps of a span that isn't at an edge of the image are unrolled.
template <int taps>
inline __m128 Mix(const float* from, int channels, const float* weights) {
    // Four floats are loaded for each tap whatever the channels. With 1 or 3 channels the surplus
    // comes from the next pixels or from the room behind the row.
    __m128 total = _mm_set1_ps(weights[0]) * _mm_loadu_ps(from);
#pragma GCC unroll 6
    for (int k = 1; k < taps; ++k) total = total + _mm_set1_ps(weights[k]) * _mm_loadu_ps(from + k * channels);
    return total;
}
inline __m128 MixAny(const float* from, int channels, const float* weights, int count) {
    __m128 total = _mm_setzero_ps();
    for (int k = 0; k < count; ++k) total = total + _mm_set1_ps(weights[k]) * _mm_loadu_ps(from + k * channels);
    return total;
}

template <int channels, int taps, class Store>
inline void MixColumnsOf(const float* row, const ImageSpan* spans, const float* weights, int len, Store store) {
    for (int i = 0; i < len; ++i) {
        const ImageSpan& span = spans[i];
        const float *from = row + ptrdiff_t(span.first) * channels, *weight = weights + span.weight;
        // With taps of 0 all spans go to MixAny, but Mix must still compile, hence the 1.
        store(ptrdiff_t(i) * channels, taps && span.count == taps ? Mix < taps ? taps : 1 > (from, channels, weight)
                                                                  : MixAny(from, channels, weight, span.count));
    }
}
template <int channels>
inline void MixColumnsOf(const float* row, const ImageSpan* spans, const float* weights, Ipp8u* dst, float* mixed,
                         int len) {
    const auto toBytes = [=](ptrdiff_t at, __m128 pixel) {
        // Both packing steps saturate: 300.4 becomes 300 and then 255, and -3 becomes 0. Just the
        // pixel's own bytes are copied, so nothing behind the row is touched.
        const __m128i rounded = _mm_cvtps_epi32(pixel), words = _mm_packs_epi32(rounded, rounded);
        const int bytes = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
        std::memcpy(dst + at, &bytes, channels);
    };
    // Stores four floats even for 1 or 3 channels. The next pixel overwrites the surplus, so
    // pixels must go from left to right.
    const auto toFloats = [=](ptrdiff_t at, __m128 pixel) { _mm_storeu_ps(mixed + at, pixel); };
    // The middle span is the least likely to be cut off by an edge. Spans with another count fall
    // back to MixAny, so this choice affects speed, not which taps are summed.
    const int taps = spans[len / 2].count;
    if (!mixed)
        MixColumnsOf<channels, 0>(row, spans, weights, len, toBytes);
    else if (taps == 2)
        MixColumnsOf<channels, 2>(row, spans, weights, len, toFloats);
    else if (taps == 4)
        MixColumnsOf<channels, 4>(row, spans, weights, len, toFloats);
    else
        MixColumnsOf<channels, 6>(row, spans, weights, len, toFloats);
}
void MixColumns(const float* row, int channels, const ImageSpan* spans, const float* weights, Ipp8u* dst, float* mixed,
                int len) {
    if (channels == 4)
        MixColumnsOf<4>(row, spans, weights, dst, mixed, len);
    else if (channels == 3)
        MixColumnsOf<3>(row, spans, weights, dst, mixed, len);
    else
        MixColumnsOf<1>(row, spans, weights, dst, mixed, len);
}

template <int count>
inline void MixRowsOf(const float* const* rows, const float* weights, Ipp8u* dst, int len) {
    constexpr int width = sizeof(V) / sizeof(float);
    const auto mix = [&](int i) {
        V total = Load(rows[0] + i) * weights[0];
#pragma GCC unroll 6
        for (int k = 1; k < count; ++k) total += Load(rows[k] + i) * weights[k];
        return total;
    };
    int i = 0;
    for (; i + 4 * width <= len; i += 4 * width)
        StoreBytes(dst + i, mix(i), mix(i + width), mix(i + 2 * width), mix(i + 3 * width));
    for (; i < len; ++i) {
        float total = 0;
        for (int k = 0; k < count; ++k) total += weights[k] * rows[k][i];
        // Limits first and then rounds with the same instruction family as StoreBytes, so the last
        // pixels of a row round like the rest: 2.5 gives 2.
        dst[i] = Ipp8u(total < 0 ? 0 : total > 255 ? 255 : _mm_cvtss_si32(_mm_set_ss(total)));
    }
}
void MixRows(const float* const* rows, const float* weights, int count, Ipp8u* dst, int len) {
    switch (count) {
        case 1:
            return MixRowsOf<1>(rows, weights, dst, len);
        case 2:
            return MixRowsOf<2>(rows, weights, dst, len);
        case 3:
            return MixRowsOf<3>(rows, weights, dst, len);
        case 4:
            return MixRowsOf<4>(rows, weights, dst, len);
        case 5:
            return MixRowsOf<5>(rows, weights, dst, len);
        case 6:
            return MixRowsOf<6>(rows, weights, dst, len);
    }
}

// The unsigned difference may wrap, but adding it to sum wraps back. Half the area turns
// truncation into rounding: for an area of 9, a sum of 13 gives 17.25 / 9 and thus 1, while 14
// gives 18.25 / 9 and thus 2.
void MoveSums(const Ipp32u* added, const Ipp32u* removed, Ipp32u* sum, int area, Ipp8u* dst, int len) {
    const float scale = 1 / float(area);
    const int half = area / 2;
    for (int i = 0; i < len; ++i) {
        sum[i] += added[i] - removed[i];
        // The quarter keeps whole results from falling below themselves.
        dst[i] = Ipp8u(int((float(int(sum[i]) + half) + 0.25f) * scale));
    }
}

constexpr ImageLoops loops = {AddRows, MixColumns, MixRows, MoveSums};

}  // namespace
