// Every row routine, in both builds, against one line of plain arithmetic per channel. Rows end where memory ends.
#include "graphics/PixelRows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <vector>

#include "graphics/PixelRowsTable.h"
#include "support/GuardedBytes.h"

namespace {

using Bytes = std::vector<uint8_t>;
// Counts from 1 up to this give every remainder of a division by 4, 8, 16 or 32, so whole groups,
// tails and rows shorter than a group all occur.
constexpr int most = 37;

struct Input {
    Bytes src, dst;
    std::vector<int32_t> values;  // one per pixel, beyond the useful range too
    std::vector<float> weights;
    TPattern pattern;
    TLanes add, mul;
    std::array<TLanes, 4> adds;
    TPixel color;
    int alpha;
};

int Sat(int x) {
    return std::clamp(x, 0, 255);
}

// s, d: source and destination byte, sa: the source's alpha, i: pixel, k: channel
struct Case {
    const char* name;
    // The pointers lead to guarded copies of the rows. A routine must take its rows from them, and
    // only scalars, patterns and lanes from the Input.
    std::function<void(const TPixelRows&, const uint8_t* src, uint8_t* dst, int count, const int32_t* values,
                       const float* weights, const Input&)>
        run;
    // Works on the Input's own bytes, which a run leaves alone, so d is the destination before the
    // routine wrote to it.
    std::function<int(const Input&, int s, int d, int sa, int i, size_t k)> expect;
};

#define RUN \
    [](const TPixelRows& r, const uint8_t* s, uint8_t* d, int n, const int32_t* v, const float* w, const Input& in)
// k counts bytes in memory order: 3 is alpha, and 2 is the one that the mask 0xFF00FFFF in
// CoverRow32 shuts out, hence the weight of 0 there.
#define EXPECTED [](const Input& in, int s, int d, int sa, int i, size_t k)
#define UNUSED (void)r, (void)s, (void)v, (void)w, (void)in
#define IGNORED (void)in, (void)s, (void)d, (void)sa, (void)i, (void)k

// The formulas include the exact rounding. In the blends, d + 1 keeps the destination whole under
// a transparent source: for d = 100 and sa = 0, 101 * 255 >> 8 is 100. Lerps round down for
// negative differences too: from 1 towards 0 at alpha 128, floor(-0.5) gives 0. Tints wrap at 16
// bits: 2 * 40000 leaves 14464, which becomes 56. A weight of 16384 stands for one: 255 * 256 *
// 16384 >> 16 is 16320, and >> 6 makes that 255 again.
const Case cases[] = {{"BlendPremulRow32", RUN{UNUSED;
r.BlendPremulRow32(s, d, n, 1, 0, 0);
}  // namespace
, EXPECTED {
    IGNORED;
    return Sat(s + ((d + 1) * (255 - sa) >> 8));
}
}
, {"BlendPremulRow32Alpha", RUN{UNUSED;
r.BlendPremulRow32Alpha(s, d, n, 1, 0, 0, in.alpha);
}
, EXPECTED {
    IGNORED;
    return Sat((s * in.alpha >> 8) + ((d + 1) * (255 - (sa * in.alpha >> 8)) >> 8));
}
}
, {"LerpRow32", RUN{UNUSED;
r.LerpRow32(s, d, n, 1, 0, 0, in.alpha);
}
, EXPECTED {
    IGNORED;
    return d + int(std::floor((s - d) * in.alpha / 256.0));
}
}
, {"ScaleRow32", RUN{UNUSED;
r.ScaleRow32(s, d, n, in.mul[0]);
}
, EXPECTED {
    IGNORED;
    return std::min(255, s * in.mul[0] >> 8);
}
}
, {"TintRow32", RUN{UNUSED;
r.TintRow32(s, d, n, in.add, in.mul);
}
, EXPECTED {
    IGNORED;
    return ((s * in.mul[k] + in.add[k]) & 65535) >> 8;
}
}
, {"AddPatternRow32", RUN{UNUSED;
r.AddPatternRow32(s, d, n, in.pattern);
}
, EXPECTED {
    IGNORED;
    return Sat(s + in.pattern[size_t(i % 4)].Byte(int(k)));
}
}
, {"SubPatternRow32", RUN{UNUSED;
r.SubPatternRow32(s, d, n, in.pattern);
}
, EXPECTED {
    IGNORED;
    return Sat(s - in.pattern[size_t(i % 4)].Byte(int(k)));
}
}
, {"FillPatternRow32", RUN{UNUSED;
r.FillPatternRow32(in.pattern, d, n);
}
, EXPECTED {
    IGNORED;
    return in.pattern[size_t(i % 4)].Byte(int(k));
}
}
, {"AddGrayRow32", RUN{UNUSED;
r.AddGrayRow32(s, d, n, v);
}
, EXPECTED {
    IGNORED;
    return Sat(s + Sat(in.values[size_t(i)]));
}
}
, {"WeightedColorRow32", RUN{UNUSED;
r.WeightedColorRow32(s, d, n, w, in.adds);
}
, EXPECTED {
    IGNORED;
    const int weight = int(std::nearbyint(in.weights[size_t(i)]));
    return Sat((((s * 256 * weight) >> 16) + in.adds[size_t(i % 4)][k]) >> 6);
}
}
, {"CoverRow32", RUN{UNUSED;
r.CoverRow32(d, v, n, in.color, TPixel(0xFF00FFFF));
}
, EXPECTED {
    IGNORED;
    const int a = k == 2 ? 0 : std::clamp(in.values[size_t(i)], 0, 256);
    return d + int(std::floor((in.color.Byte(int(k)) - d) * a / 256.0));
}
}
, {"AddCoverRow32", RUN{UNUSED;
r.AddCoverRow32(d, v, n, in.color);
}
, EXPECTED {
    IGNORED;
    return Sat(d + (in.color.Byte(int(k)) * std::clamp(in.values[size_t(i)], 0, 256) >> 8));
}
}
, {"SubCoverRow32", RUN{UNUSED;
r.SubCoverRow32(d, v, n, in.color);
}
, EXPECTED {
    IGNORED;
    return Sat(d - (in.color.Byte(int(k)) * std::clamp(in.values[size_t(i)], 0, 256) >> 8));
}
}
,
}
;

Input RandomInput(std::mt19937& random, int count) {
    Input in;
    const auto bytes = [&] {
        Bytes b(size_t(count) * 4);
        // About one byte in five is 0 or 255, the ends of the range. Colour isn't held below
        // alpha, so the sum of a blend can pass 255 and has to saturate.
        for (uint8_t& x : b) x = uint8_t(random() % 5 == 0 ? (random() % 2) * 255 : random());
        return b;
    };
    in.src = bytes();
    in.dst = bytes();
    for (int i = 0; i < count; ++i) {
        // From -300 to 599, which passes both ends of the clamps to 0..255 and 0..256.
        in.values.push_back(int(random() % 900) - 300);
        in.weights.push_back(float(random() % 163840) / 10);
    }
    for (TPixel& p : in.pattern) p = TPixel(uint32_t(random()));
    for (size_t k = 0; k < 4; ++k) {
        in.add[k] = uint16_t(random());
        in.mul[k] = uint16_t(random());
        // Below 16000: with the largest product, 16320, the sum is at most 32319 and fits a signed
        // 16-bit lane.
        for (TLanes& lanes : in.adds) lanes[k] = uint16_t(random() % 16000);
    }
    in.color = TPixel(uint32_t(random()));
    in.alpha = int(random() % 257);
    return in;
}

template <class T>
std::span<const uint8_t> AsBytes(const std::vector<T>& v) {
    return {reinterpret_cast<const uint8_t*>(v.data()), v.size() * sizeof(T)};
}

TEST(PixelRows, CalculateAsPlainArithmetic) {
    // A fixed seed repeats the same rows in each run. A new case shifts the random input of those
    // after it.
    std::mt19937 random(1);
    std::vector<std::pair<const char*, const TPixelRows*>> builds = {{"SSE2", &PixelRowsSSE2}};
    // On a processor without AVX2 these rows would end the test with an illegal instruction.
    if (__builtin_cpu_supports("avx2")) builds.push_back({"AVX2", &PixelRowsAVX2});
    for (const auto& [build, rows] : builds)
        for (const Case& c : cases)
            for (int count = 1; count <= most; ++count) {
                const Input in = RandomInput(random, count);
                const GuardedBytes src(in.src), dst(in.dst), values(AsBytes(in.values)), weights(AsBytes(in.weights));
                c.run(*rows, src.data(), dst.data(), count, reinterpret_cast<const int32_t*>(values.data()),
                      reinterpret_cast<const float*>(weights.data()), in);
                for (int i = 0; i < count; ++i)
                    for (size_t k = 0; k < 4; ++k) {
                        const size_t at = size_t(i) * 4;
                        ASSERT_EQ(c.expect(in, in.src[at + k], in.dst[at + k], in.src[at + 3], i, k),
                                  dst.data()[at + k])
                            << c.name << ", " << build << ", pixel " << i << " of " << count << ", channel " << k;
                    }
            }
}

}  // namespace
