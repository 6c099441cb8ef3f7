#pragma once
// The body of kernels_sse2.cpp and kernels_avx2.cpp: V is their vector of floats, and MultiplyComplex their product of
// interleaved complex values.
#include <algorithm>
#include <cstring>

#include "kernels.h"

namespace {

constexpr int width = sizeof(V) / sizeof(float);

inline V Load(const void* from) {
    V v;
    std::memcpy(&v, from, sizeof v);
    return v;
}
inline void Store(void* to, V v) {
    std::memcpy(to, &v, sizeof v);
}

template <bool add>
void Multiply(const Ipp32fc* a, const Ipp32fc* b, Ipp32fc* dst, int len) {
    constexpr int step = width / 2;
    int i = 0;
    for (; i + step <= len; i += step) {
        const V product = MultiplyComplex(Load(a + i), Load(b + i));
        Store(dst + i, add ? Load(dst + i) + product : product);
    }
    for (; i < len; ++i) {
        const Ipp32fc x = a[i], y = b[i];
        const Ipp32fc product = {x.re * y.re - x.im * y.im, x.re * y.im + x.im * y.re};
        dst[i] = add ? Ipp32fc{dst[i].re + product.re, dst[i].im + product.im} : product;
    }
}

// Several vectors of results at a time. Taps are taken in pairs one vector apart: then each vector of the input serves
// two of the results.
template <int rows>
inline void FilterRows(const float* taps, int tapCount, const float* input, float* dst) {
    // Few rows make long chains of sums that wait for each other: two of each then.
    V sum[rows] = {}, others[rows < 8 ? rows : 1] = {};
    for (int group = 0; group < tapCount; group += 2 * width)
        for (int k = group; k < group + width; ++k) {
            const V near = V{} + taps[k], far = V{} + taps[k + width];
            const float* x = input - k;
            V previous = Load(x - width);
#pragma GCC unroll 8
            for (int row = 0; row < rows; ++row) {
                const V current = Load(x + row * width);
                sum[row] += near * current;
                (rows < 8 ? others : sum)[row] += far * previous;
                previous = current;
            }
        }
    for (int row = 0; row < rows; ++row) Store(dst + row * width, rows < 8 ? sum[row] + others[row] : sum[row]);
}

void Filter(const Ipp32f* taps, int tapCount, const Ipp32f* input, Ipp32f* dst, int len) {
    static_assert(Kernels::tapStep % (2 * width) == 0 && Kernels::inputSlack >= width);
    int n = 0;
    for (; n + 8 * width <= len; n += 8 * width) FilterRows<8>(taps, tapCount, input + n, dst + n);
    if (n + 4 * width <= len) FilterRows<4>(taps, tapCount, input + n, dst + n), n += 4 * width;
    if (n + 2 * width <= len) FilterRows<2>(taps, tapCount, input + n, dst + n), n += 2 * width;
    if (n + width <= len) FilterRows<1>(taps, tapCount, input + n, dst + n), n += width;
    if (n == len) return;
    float rest[width];
    FilterRows<1>(taps, tapCount, input + n, rest);
    std::memcpy(dst + n, rest, size_t(len - n) * sizeof(float));
}

constexpr Kernels kernels = {Multiply<false>, Multiply<true>, Filter};

}  // namespace
