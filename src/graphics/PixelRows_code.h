/*
 * Does the pixel arithmetic for the whole table, many pixels per step. A row function hands
 * ForPixels a body that loads pixels, widens their bytes to 16-bit lanes, calculates, packs them
 * again and stores them. The including file must first define V, OP, LoadPart, StorePart and
 * RoundFloats. The unnamed namespace matters: both including files compile functions of the same
 * names, and each must keep its own copies, or one instruction set's code could end up in the
 * other's table.
 */
#pragma once
// The body of PixelRows_sse2.cpp and PixelRows_avx2.cpp. V is their vector of bytes and OP(name) their instruction of
// that name; both work on groups of 16 bytes, so the same code serves any width.
#include <cstring>

#include "graphics/PixelRowsTable.h"

namespace {

constexpr int N = sizeof(V) / 4;  // pixels at a time

// A short count reads just that many pixels, so the end of a row is never passed. Whole vectors go
// through memcpy because rows need not be aligned to the vector.
inline V Load(const void* from, int count) {
    if (count < N) return LoadPart(from, count);
    V v;
    std::memcpy(&v, from, sizeof v);
    return v;
}
inline void Store(void* to, V v, int count) {
    if (count < N)
        StorePart(to, v, count);
    else
        std::memcpy(to, &v, sizeof v);
}

// Calls body(first, count) for all pixels, N of them at a time and then the rest.
template <class Body>
[[gnu::always_inline]] inline void ForPixels(int count, Body body) {
    // With N = 8, 19 pixels give the calls (0, 8), (8, 8) and (16, 3). A count of 0 gives none.
    // Each first is a multiple of N, on which the repeating patterns rely.
    int i = 0;
    for (; i + N <= count; i += N) body(i, N);
    if (i < count) body(i, count - i);
}

// Two vectors of 16-bit lanes: the first and the second half of each group's pixels.
struct Wide {
    // With 32-byte vectors lo holds pixels 0, 1, 4, 5 and hi holds 2, 3, 6, 7. Packing works by
    // the same groups and so restores the order.
    V lo, hi;
};
inline Wide Widen(V bytes) {
    const V zero = {};
    return {OP(unpacklo_epi8)(bytes, zero), OP(unpackhi_epi8)(bytes, zero)};
}
template <class F>
[[gnu::always_inline]] inline Wide Each(Wide a, Wide b, F f) {
    return {f(a.lo, b.lo), f(a.hi, b.hi)};
}
// The products' high bytes. Every sum of products here stays below 65536.
inline V Narrow256(Wide x) {
    // The shift leaves at most 255 in a lane, so the signed packing changes nothing.
    return OP(packus_epi16)(OP(srli_epi16)(x.lo, 8), OP(srli_epi16)(x.hi, 8));
}
inline V Multiply(V a, V b) {
    return OP(mullo_epi16)(a, b);
}
inline V Add16(V a, V b) {
    return OP(add_epi16)(a, b);
}
inline V Sub16(V a, V b) {
    return OP(sub_epi16)(a, b);
}
inline V AtMost255(V lanes) {  // unsigned, which packing isn't
    // Takes away just the excess: 300 - 45 = 255, while 200 loses 0. Packed directly, a lane of
    // 40000 would count as negative and become 0.
    return Sub16(lanes, OP(subs_epu16)(lanes, OP(set1_epi16)(255)));
}
// Selector 0xFF takes lane 3, the alpha, for all four lanes of a pixel.
inline V SpreadAlpha(V lanes) {
    return OP(shufflehi_epi16)(OP(shufflelo_epi16)(lanes, 0xFF), 0xFF);
}
inline Wide Same(V v) {
    return {v, v};
}
inline Wide LanesOf(const TLanes& lanes) {
    int64_t bits;
    std::memcpy(&bits, &lanes, sizeof bits);
    return Same(OP(SET1_64)(bits));
}
// One value per pixel, 0 to 65535, in all four lanes of that pixel.
inline Wide Spread(V values) {
    // Packing is signed, so values end up within -32768..32767, and callers limit them further.
    // Values p, q, r, s become p p q q r r s s; the shuffles then make four of each, p and q in
    // lo, r and s in hi.
    const V pairs = OP(packs_epi32)(values, values), twice = OP(unpacklo_epi16)(pairs, pairs);
    return {OP(shuffle_epi32)(twice, 0x50), OP(shuffle_epi32)(twice, 0xFA)};
}
inline V Repeat(const TPattern& pattern) {
    V v;
    // Four pixels fill one 16-byte group, so every group starts again with entry 0.
    for (unsigned i = 0; i < sizeof v; i += 16) std::memcpy(reinterpret_cast<uint8_t*>(&v) + i, &pattern, 16);
    return v;
}

inline V BlendPremul(V s, V d) {
    const V most = OP(set1_epi16)(255), one = OP(set1_epi16)(1);
    // The + 1 makes the ends exact. Alpha 0 keeps d, as 101 * 255 / 256 gives 100, and alpha 255
    // leaves only s. With s = 100, d = 200 and alpha 128 it is 100 + 201 * 127 / 256 = 199.
    const auto under = [&](V sl, V dl) { return Multiply(Add16(dl, one), Sub16(most, SpreadAlpha(sl))); };
    return OP(adds_epu8)(s, Narrow256(Each(Widen(s), Widen(d), under)));
}

void BlendPremulRows(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch) {
    for (; height > 0; --height, src += srcPitch, dst += dstPitch)
        ForPixels(width, [&](int i, int n) {
            Store(dst + 4 * i, BlendPremul(Load(src + 4 * i, n), Load(dst + 4 * i, n)), n);
        });
}
void BlendPremulRowsAlpha(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch,
                          int alpha) {
    const Wide factor = Same(OP(set1_epi16)(short(alpha)));
    for (; height > 0; --height, src += srcPitch, dst += dstPitch)
        ForPixels(width, [&](int i, int n) {
            // The source's alpha shrinks along with its colours, so the pixel stays premultiplied
            // and hides less of the destination. Alpha must be 0 to 256; 256 changes nothing.
            const V s = Narrow256(Each(Widen(Load(src + 4 * i, n)), factor, Multiply));
            Store(dst + 4 * i, BlendPremul(s, Load(dst + 4 * i, n)), n);
        });
}
void LerpRows(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch, int factor) {
    // The two weights add up to 256, which keeps the sum within 16 bits as long as factor is 0 to
    // 256.
    const V f = OP(set1_epi16)(short(factor)), rest = OP(set1_epi16)(short(256 - factor));
    for (; height > 0; --height, src += srcPitch, dst += dstPitch)
        ForPixels(width, [&](int i, int n) {
            const auto mix = [&](V s, V d) { return Add16(Multiply(s, f), Multiply(d, rest)); };
            Store(dst + 4 * i, Narrow256(Each(Widen(Load(src + 4 * i, n)), Widen(Load(dst + 4 * i, n)), mix)), n);
        });
}

void CopyRows(const uint8_t* src, uint8_t* dst, int width, int height, int64_t srcPitch, int64_t dstPitch) {
    for (; height > 0; --height, src += srcPitch, dst += dstPitch)
        ForPixels(width, [&](int i, int n) { Store(dst + 4 * i, Load(src + 4 * i, n), n); });
}
void FillRows(uint8_t* dst, uint32_t value, int width, int height, int64_t pitch) {
    const V v = OP(set1_epi32)(int(value));
    for (; height > 0; --height, dst += pitch) {
        if (width < N) {
            if (width > 0) StorePart(dst, v, width);
            continue;
        }
        // Whole vectors where they are aligned, and one at each end that overlaps them.
        uint8_t* const last = dst + 4 * (width - N);
        // For 19 pixels with N = 8, starting 8 bytes past a 32-byte boundary, the stores begin at
        // bytes 0, 24 and 44 and end at 76, the row's end. The aligned stores keep in step with
        // the pixels only if dst is a multiple of 4.
        Store(dst, v, N);
        for (uint8_t* at = dst + sizeof v - reinterpret_cast<uintptr_t>(dst) % sizeof v; at < last; at += sizeof v)
            Store(at, v, N);
        Store(last, v, N);
    }
}

void ScaleRow(const uint8_t* src, uint8_t* dst, int count, uint16_t factor) {
    const V f = OP(set1_epi16)(short(factor)), zero = {};
    // The byte sits in the upper half of its lane, so the high half of the product is s * factor /
    // 256. Factors above 256 brighten: with 512, 100 becomes 200, and 200 becomes 400 and is
    // limited to 255.
    const auto scale = [&](V s) { return AtMost255(OP(mulhi_epu16)(s, f)); };
    ForPixels(count, [&](int i, int n) {
        const V s = Load(src + 4 * i, n);
        Store(dst + 4 * i, OP(packus_epi16)(scale(OP(unpacklo_epi8)(zero, s)), scale(OP(unpackhi_epi8)(zero, s))), n);
    });
}
void TintRow(const uint8_t* src, uint8_t* dst, int count, const TLanes& add, const TLanes& mul) {
    const V a = LanesOf(add).lo, m = LanesOf(mul).lo;
    // Nothing saturates here, so s * mul + add must stay below 65536 for every byte. With mul 256
    // that leaves room for an add of up to 255.
    const auto tint = [&](V s, V) { return Add16(Multiply(s, m), a); };
    ForPixels(count, [&](int i, int n) {
        const Wide s = Widen(Load(src + 4 * i, n));
        Store(dst + 4 * i, Narrow256(Each(s, s, tint)), n);
    });
}
void AddPatternRow(const uint8_t* src, uint8_t* dst, int count, const TPattern& pattern) {
    const V p = Repeat(pattern);
    ForPixels(count, [&](int i, int n) { Store(dst + 4 * i, OP(adds_epu8)(Load(src + 4 * i, n), p), n); });
}
void SubPatternRow(const uint8_t* src, uint8_t* dst, int count, const TPattern& pattern) {
    const V p = Repeat(pattern);
    ForPixels(count, [&](int i, int n) { Store(dst + 4 * i, OP(subs_epu8)(Load(src + 4 * i, n), p), n); });
}
void FillPatternRow(const TPattern& pattern, uint8_t* dst, int count) {
    const V p = Repeat(pattern);
    ForPixels(count, [&](int i, int n) { Store(dst + 4 * i, p, n); });
}
void AddGrayRow(const uint8_t* src, uint8_t* dst, int count, const int32_t* values) {
    ForPixels(count, [&](int i, int n) {
        // A negative value counts as 0 and leaves the pixel as it is; 300 counts as 255. Alpha is
        // raised like the colours.
        const Wide v = Spread(Load(values + i, n));  // packing limits it to 0..255
        Store(dst + 4 * i, OP(adds_epu8)(Load(src + 4 * i, n), OP(packus_epi16)(v.lo, v.hi)), n);
    });
}
void WeightedColorRow(const uint8_t* src, uint8_t* dst, int count, const float* weights,
                      const std::array<TLanes, 4>& add) {
    Wide a;  // two pixels' lanes to a group
    for (unsigned i = 0; i < sizeof(V); i += 16) {
        // Sixteen bytes are two entries: 0 and 1 go with the pixels in lo, 2 and 3 with those in
        // hi.
        std::memcpy(reinterpret_cast<uint8_t*>(&a.lo) + i, &add[0], 16);
        std::memcpy(reinterpret_cast<uint8_t*>(&a.hi) + i, &add[2], 16);
    }
    const V zero = {};
    ForPixels(count, [&](int i, int n) {
        const Wide w = Spread(RoundFloats(Load(weights + i, n)));
        const V s = Load(src + 4 * i, n);
        const auto weigh = [&](V bytes, V weight, V plus) {
            // A negative weight counts as 0; the unsigned multiplication would take it for a huge
            // one. Byte 200 with weight 8192 and add 32 gives 6400 + 32, and 6432 / 64 is 100. The
            // shift leaves at most 1023, which packing limits to 255.
            weight = OP(max_epi16)(weight, zero);
            return OP(srli_epi16)(Add16(OP(mulhi_epu16)(bytes, weight), plus), 6);
        };
        Store(dst + 4 * i,
              OP(packus_epi16)(weigh(OP(unpacklo_epi8)(zero, s), w.lo, a.lo),
                               weigh(OP(unpackhi_epi8)(zero, s), w.hi, a.hi)),
              n);
    });
}

void MixRow(const uint8_t* first, const uint8_t* second, uint8_t* dst, int count, int a, int b) {
    // 65536 doesn't fit a lane and becomes 65535. Rounding hides the difference: 200 is held as
    // 51200, the product is 51199, and (51199 + 128) / 256 is 200 again.
    const auto share = [](int x) { return OP(set1_epi16)(short(x < 65535 ? x : 65535)); };
    const V shareA = share(a), shareB = share(b), half = OP(set1_epi16)(128), zero = {};
    const auto mix = [&](V x, V y) {  // bytes in the upper halves of their lanes
        // Saturating sums keep shares of more than 1 in total from wrapping round to dark values.
        const V sum = OP(adds_epu16)(OP(mulhi_epu16)(x, shareA), OP(mulhi_epu16)(y, shareB));
        return OP(srli_epi16)(OP(adds_epu16)(sum, half), 8);
    };
    ForPixels(count, [&](int i, int n) {
        const V x = Load(first + 4 * i, n), y = Load(second + 4 * i, n);
        Store(dst + 4 * i,
              OP(packus_epi16)(mix(OP(unpacklo_epi8)(zero, x), OP(unpacklo_epi8)(zero, y)),
                               mix(OP(unpackhi_epi8)(zero, x), OP(unpackhi_epi8)(zero, y))),
              n);
    });
}

// 0..256 per pixel, in all its lanes.
inline Wide Alphas(const int32_t* alphas, int n) {
    const Wide a = Spread(Load(alphas, n));
    const V least = {}, most = OP(set1_epi16)(256);
    // The comparisons are signed, like the values from Spread: -5 gives 0, and 40000 arrives as
    // 32767 and gives 256.
    const auto limit = [&](V x, V) { return OP(min_epi16)(OP(max_epi16)(x, least), most); };
    return Each(a, a, limit);
}
void CoverRow(uint8_t* dst, const int32_t* alphas, int count, TPixel color, TPixel channels) {
    const V c = Widen(OP(set1_epi32)(int(color.Value))).lo, full = OP(set1_epi16)(256);
    // Doubling each byte makes 255 a full 16-bit mask. A channel byte of 0 forces alpha 0, and d *
    // 256 / 256 leaves that byte as it was. Other values would cut bits out of the alpha.
    const V changing = OP(set1_epi32)(int(channels.Value)), mask = OP(unpacklo_epi8)(changing, changing);
    ForPixels(count, [&](int i, int n) {
        const auto mix = [&](V d, V a) {
            a = a & mask;
            return Add16(Multiply(d, Sub16(full, a)), Multiply(c, a));
        };
        Store(dst + 4 * i, Narrow256(Each(Widen(Load(dst + 4 * i, n)), Alphas(alphas + i, n), mix)), n);
    });
}
// What is to be added or subtracted.
inline V Covered(V color, const int32_t* alphas, int n) {
    // Colour 200 at alpha 64 gives 50.
    return Narrow256(Each(Same(color), Alphas(alphas, n), Multiply));
}
void AddCoverRow(uint8_t* dst, const int32_t* alphas, int count, TPixel color) {
    const V c = Widen(OP(set1_epi32)(int(color.Value))).lo;
    ForPixels(count, [&](int i, int n) {
        // Sums stop at 255. The colour's own alpha byte is added too, so it must be 0 where the
        // destination's alpha is to stay.
        Store(dst + 4 * i, OP(adds_epu8)(Load(dst + 4 * i, n), Covered(c, alphas + i, n)), n);
    });
}
void SubCoverRow(uint8_t* dst, const int32_t* alphas, int count, TPixel color) {
    const V c = Widen(OP(set1_epi32)(int(color.Value))).lo;
    ForPixels(count, [&](int i, int n) {
        // Differences stop at 0, for the alpha byte as well.
        Store(dst + 4 * i, OP(subs_epu8)(Load(dst + 4 * i, n), Covered(c, alphas + i, n)), n);
    });
}

// Being constexpr, the table can initialise a constinit one, which is ready before any static
// object's constructor runs.
constexpr TPixelRows rows = {
    BlendPremulRows, BlendPremulRowsAlpha, LerpRows,   CopyRows,         FillRows, ScaleRow, TintRow,     AddPatternRow,
    SubPatternRow,   FillPatternRow,       AddGrayRow, WeightedColorRow, MixRow,   CoverRow, AddCoverRow, SubCoverRow,
};

}  // namespace
