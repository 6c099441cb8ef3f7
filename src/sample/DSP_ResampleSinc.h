/*
 * Computes interpolated frames with vectors of four or eight floats, depending on the flags of the
 * including source file. For each output frame InterpolateSinc has WriteSincWeights work out the
 * weights from the position's fraction, then sums their products with the source. InterpolateShort
 * instead evaluates ready-made parabolas and reads channels that lie in separate blocks.
 * SincRoutines gathers the functions for the code that chooses between instruction sets.
 */
#pragma once
// The windowed sinc, compiled once for each instruction set: include it in a source file of its own. Everything has
// internal linkage, so that no routine with newer instructions can end up in code that runs everywhere.
#include <immintrin.h>

#include <algorithm>
#include <cstring>

#include "sample/DSP_ResampleKernels.h"

namespace {

#ifdef __AVX2__
constexpr int Lanes = 8;
#else
constexpr int Lanes = 4;
#endif
using TVector = float __attribute__((vector_size(Lanes * 4)));
using TInts = int32_t __attribute__((vector_size(Lanes * 4)));

inline TVector Splat(float value) {
    return TVector{} + value;
}

inline TVector Load(const float* from) {
    TVector value;
    // Copying the bytes allows any alignment, which is needed as kernels start at any frame.
    std::memcpy(&value, from, sizeof value);
    return value;
}

inline void Store(float* to, TVector value) {
    std::memcpy(to, &value, sizeof value);
}

#ifdef __AVX2__
inline TVector Load(const int16_t* from) {
    return _mm256_cvtepi32_ps(_mm256_cvtepi16_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(from))));
}
inline TVector MulAdd(TVector a, TVector b, TVector c) {
    return _mm256_fmadd_ps(a, b, c);
}
inline void StoreTwice(float* to, TVector value) {  // each value for both channels
    // An AVX unpack would stay within each 128-bit half, so a permutation across the whole
    // register is needed to get 0 0 1 1 2 2 3 3 in order.
    Store(to, _mm256_permutevar8x32_ps(value, _mm256_setr_epi32(0, 0, 1, 1, 2, 2, 3, 3)));
    Store(to + Lanes, _mm256_permutevar8x32_ps(value, _mm256_setr_epi32(4, 4, 5, 5, 6, 6, 7, 7)));
}
#else
inline TVector Load(const int16_t* from) {
    const __m128i values = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(from));
    // SSE2 has no widening conversion: each value is doubled into the upper 16 bits, and the
    // arithmetic shift brings it down with its sign. 0xFFFE becomes 0xFFFEFFFE, then -2.
    return _mm_cvtepi32_ps(_mm_srai_epi32(_mm_unpacklo_epi16(values, values), 16));
}
inline TVector MulAdd(TVector a, TVector b, TVector c) {
    return a * b + c;
}
inline void StoreTwice(float* to, TVector value) {
    Store(to, _mm_unpacklo_ps(value, value));
    Store(to + Lanes, _mm_unpackhi_ps(value, value));
}
#endif

inline __m128 AddHalves(TVector value) {
#ifdef __AVX2__
    return _mm_add_ps(_mm256_castps256_ps128(value), _mm256_extractf128_ps(value, 1));
#else
    return value;
#endif
}

// The sum of all lanes, or of the even and of the odd ones.
template <int Channels>
inline void StoreSum(__m128 four, float scale, float* to) {
    const __m128 two = _mm_add_ps(four, _mm_movehl_ps(four, four));
    if (Channels == 2) {
        to[0] = two[0] * scale;
        to[1] = two[1] * scale;
    } else {
        to[0] = (two[0] + two[1]) * scale;
    }
}

// sin(x * pi / 2) for |x| <= 1.
inline TVector SinQuarter(TVector x) {
    const TVector v = x * x;
    TVector sum = MulAdd(Splat(-3.5988432e-6f), v, Splat(1.6044118e-4f));
    sum = MulAdd(sum, v, Splat(-4.6817541e-3f));
    sum = MulAdd(sum, v, Splat(7.9692626e-2f));
    sum = MulAdd(sum, v, Splat(-0.64596410f));
    return MulAdd(sum, v, Splat(1.5707963f)) * x;
}

// sin(pi * x) for any x, which is first brought into -0.5..0.5.
inline TVector SinPi(TVector x) {
    const TVector magic = Splat(12582912.0f);  // adding 1.5 * 2^23 rounds, and leaves the integer in the low bits
    const TVector shifted = x + magic;
    // The lowest bit tells whether the rounded number is odd, and as the sign bit it flips the
    // sine. For x = 1.25 the nearest integer is 1, the rest 0.25 gives 0.7071, and the result is
    // -0.7071. This holds while |x| stays below 2^22, and the compiler must not reorder the sums,
    // or the rounding disappears.
    const TInts odd = TInts(shifted) << 31;
    return TVector(TInts(SinQuarter((x - (shifted - magic)) * 2)) ^ odd);
}

// The weight of frame j = -(K - 1)..K, at distance t = fraction - j, is sin(pi c t) / (pi t) * window(t / K) with c the
// cutoff. Writes up to Lanes weights too many.
void WriteSincWeights(const TResampleKernel& kernel, double fraction, float* weights) {
    alignas(32) static constexpr float lane[] = {0, 1, 2, 3, 4, 5, 6, 7}, alternate[] = {1, -1, 1, -1, 1, -1, 1, -1};
    // A distance of 0 would give 0 / 0: the smallest ones stand for it at both ends.
    const float f = std::clamp(float(fraction), 1e-25f, 1 - 0x1p-24f);
    const int length = kernel.HalfLength;
    constexpr float invPi = 0.31830989f;
    const float invLength = 1 / float(length);
    // At the full band the sine has the same magnitude at every distance.
    const TVector fullBand = SinPi(Splat(f)) * Load(alternate) * (length & 1 ? invPi : -invPi);
    TVector frame = Load(lane) - float(length - 1);
    for (int i = 0; i < 2 * length; i += Lanes, frame += float(Lanes)) {
        const TVector t = f - frame;
        // With sine = sin(pi t / 2K), the cosine c is cos(pi t / K), and the window 0.18 + 0.5 c +
        // 0.32 c^2 is 1 in the middle and 0 at t = K or -K. Surplus lanes past the kernel leave
        // the range of SinQuarter, but their weights are never used.
        const TVector sine = SinQuarter(t * invLength);
        const TVector cosine = 1 - 2 * sine * sine;
        const TVector window = MulAdd(MulAdd(Splat(0.32f), cosine, Splat(0.5f)), cosine, Splat(0.18f));
        const TVector wave = kernel.Cutoff == 1 ? fullBand : SinPi(t * kernel.Cutoff) * invPi;
        const TVector weight = wave * window / t;
        if (kernel.Channels == 1)
            Store(weights + i, weight);
        else
            StoreTwice(weights + 2 * i, weight);
    }
}

template <int Channels, class Value>
void InterpolateSinc(const TResampleKernel& kernel, const void* source, const double* positions, int count,
                     float* dest) {
    // Two channels of 2K weights, plus what the last vector writes too much: K = 5 needs 10
    // weights for a channel, but eight lanes write 16.
    alignas(32) float weights[4 * MaxKernelLength + 2 * Lanes];
    const int values = 2 * kernel.HalfLength * Channels;
    constexpr float scale = std::is_same_v<Value, float> ? 1 : 1.0f / 32768;
    for (int i = 0; i < count; ++i) {
        const int frame = int(positions[i]);
        WriteSincWeights(kernel, positions[i] - frame, weights);
        const Value* x = static_cast<const Value*>(source) + (int64_t(frame) - (kernel.HalfLength - 1)) * Channels;
        // Four separate sums let the processor overlap the multiply-adds, where a single one would
        // have to wait for each result.
        TVector sum0{}, sum1{}, sum2{}, sum3{};
        int k = 0;
        for (; k + 4 * Lanes <= values; k += 4 * Lanes) {
            sum0 = MulAdd(Load(x + k), Load(weights + k), sum0);
            sum1 = MulAdd(Load(x + k + Lanes), Load(weights + k + Lanes), sum1);
            sum2 = MulAdd(Load(x + k + 2 * Lanes), Load(weights + k + 2 * Lanes), sum2);
            sum3 = MulAdd(Load(x + k + 3 * Lanes), Load(weights + k + 3 * Lanes), sum3);
        }
        for (; k + Lanes <= values; k += Lanes) sum0 = MulAdd(Load(x + k), Load(weights + k), sum0);
        float* to = dest + i * Channels;
        StoreSum<Channels>(AddHalves((sum0 + sum1) + (sum2 + sum3)), scale, to);
        // The last values go one by one, so nothing behind the kernel's frames is read; StoreSum
        // must have set the frame first. In stereo with K = 5 and eight lanes, 16 of the 20 values
        // went through vectors and 4 remain.
        for (; k < values; ++k) to[k % Channels] += float(x[k]) * weights[k] * scale;
    }
}

template <int Channels>
void InterpolateShort(const TShortKernel& kernel, const float* const* values, double position, double step, int count,
                      float* dest) {
    constexpr int Vectors = TShortKernel::Length / Lanes;
    for (int i = 0; i < count; ++i) {
        // Multiplying instead of adding up the step keeps rounding errors from growing over the
        // block.
        const double exact = position + i * step;
        const int value = int(exact);
        const float phase = float(exact - value) * TShortKernel::Steps;
        const int row = int(phase);
        const TVector within = Splat(phase - float(row));
        const auto& terms = kernel.Weights[row];
        // Twelve values up to the position and twelve after it are read, so the position must be
        // at least 11.
        const int first = value - (TShortKernel::HalfLength - 1);
        TVector sums[Channels] = {};
        for (int k = 0; k < Vectors; ++k) {
            const int at = k * Lanes;
            const TVector linear = MulAdd(Load(terms[2] + at), within, Load(terms[1] + at));
            const TVector weight = MulAdd(linear, within, Load(terms[0] + at));
            for (int c = 0; c < Channels; ++c) sums[c] = MulAdd(Load(values[c] + first + at), weight, sums[c]);
        }
        if (Channels == 1) {
            StoreSum<1>(AddHalves(sums[0]), 1, dest + i);
        } else {
            const __m128 left = AddHalves(sums[0]), right = AddHalves(sums[Channels - 1]);
            // Interleaving puts left in the even and right in the odd lanes, as StoreSum expects.
            StoreSum<2>(_mm_add_ps(_mm_unpacklo_ps(left, right), _mm_unpackhi_ps(left, right)), 1, dest + 2 * i);
        }
    }
}

void InterpolateShortChannels(const TShortKernel& kernel, const float* const* values, int channels, double position,
                              double step, int count, float* dest) {
    (channels == 1 ? InterpolateShort<1> : InterpolateShort<2>)(kernel, values, position, step, count, dest);
}

constexpr TSincRoutines SincRoutines = {{{InterpolateSinc<1, int16_t>, InterpolateSinc<1, float>},
                                         {InterpolateSinc<2, int16_t>, InterpolateSinc<2, float>}},
                                        InterpolateShortChannels};

}  // namespace
