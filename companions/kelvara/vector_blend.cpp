/*
 * Lays a row of premultiplied paint over bitmap pixels in place, weighting each pixel by its
 * coverage. FindBlend picks the row function; these functions share one signature and keep no
 * state between calls. Normal painting takes four pixels per round in SSE2 registers and finishes
 * the rest singly, while screen and the two contrast modes go channel by channel in plain
 * integers.
 */
#include "vector_blend.h"

#include <emmintrin.h>

#include <algorithm>

#include "IAggRenderer.h"

namespace drawing {

// x / 255 to the nearest, for 0 to 255 * 255.
static inline int Div255(int x) {
    // Adding x >> 8 before the last shift replaces the division: 255 * 255 = 65025 becomes 65153,
    // and (65153 + 254) >> 8 = 255.
    x += 128;
    return (x + (x >> 8)) >> 8;
}

// ---- Normal: two pixels at a time, in 16 bits for each channel
static inline __m128i Over(__m128i below, __m128i paint) {
    // The fourth word of each pixel, its alpha, is copied to all four channels.
    const __m128i alpha = _mm_shufflehi_epi16(_mm_shufflelo_epi16(paint, 0xFF), 0xFF);
    // The sums reach at most 65407, so they fit into 16 bits only as unsigned numbers and need
    // logical shifts. Paint 100 with alpha 128 over 200 gives 100 + 200 * 127 / 255 = 200.
    __m128i rest = _mm_mullo_epi16(below, _mm_sub_epi16(_mm_set1_epi16(255), alpha));
    rest = _mm_add_epi16(rest, _mm_set1_epi16(128));
    return _mm_add_epi16(paint, _mm_srli_epi16(_mm_add_epi16(rest, _mm_srli_epi16(rest, 8)), 8));
}

// Coverage 256 leaves the paint as it is: (255 * 256 + 128) >> 8 = 255. Alpha fades along with the
// colours, so the paint stays premultiplied.
static inline __m128i Faded(__m128i paint, __m128i coverage) {
    return _mm_srli_epi16(_mm_add_epi16(_mm_mullo_epi16(paint, coverage), _mm_set1_epi16(128)), 8);
}

static void BlendNormal(uint32_t* pixels, const uint32_t* paint, const uint16_t* coverage, int count) {
    const __m128i zero = _mm_setzero_si128();
    int i = 0;
    for (; i + 4 <= count; i += 4) {
        __m128i* to = reinterpret_cast<__m128i*>(pixels + i);
        const __m128i below = _mm_loadu_si128(to);
        const __m128i above = _mm_loadu_si128(reinterpret_cast<const __m128i*>(paint + i));
        __m128i low = _mm_unpacklo_epi8(above, zero), high = _mm_unpackhi_epi8(above, zero);
        if (coverage) {
            __m128i c = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(coverage + i));
            // Each coverage has to meet all four channels of its pixel: doubling gives c0 c0 c1 c1
            // c2 c2 c3 c3, and the shuffles then repeat c0 and c1 for the low half, c2 and c3 for
            // the high one.
            c = _mm_unpacklo_epi16(c, c);
            low = Faded(low, _mm_shuffle_epi32(c, 0x50));
            high = Faded(high, _mm_shuffle_epi32(c, 0xFA));
        }
        low = Over(_mm_unpacklo_epi8(below, zero), low);
        high = Over(_mm_unpackhi_epi8(below, zero), high);
        _mm_storeu_si128(to, _mm_packus_epi16(low, high));
    }
    // The last one to three pixels go singly, so that nothing beyond count is read or written.
    for (; i < count; ++i) {
        __m128i above = _mm_unpacklo_epi8(_mm_cvtsi32_si128(int(paint[i])), zero);
        if (coverage) above = Faded(above, _mm_set1_epi16(short(coverage[i])));
        const __m128i both = Over(_mm_unpacklo_epi8(_mm_cvtsi32_si128(int(pixels[i])), zero), above);
        pixels[i] = uint32_t(_mm_cvtsi128_si32(_mm_packus_epi16(both, both)));
    }
}

// ---- The rarer ones, channel by channel
static int Channel(uint32_t pixel, int shift) {
    return int(pixel >> shift & 255);
}

static void BlendScreen(uint32_t* pixels, const uint32_t* paint, const uint16_t* coverage, int count) {
    for (int i = 0; i < count; ++i) {
        uint32_t result = 0;
        for (int shift = 0; shift < 32; shift += 8) {
            const int above = (Channel(paint[i], shift) * (coverage ? coverage[i] : 256) + 128) >> 8;
            const int below = Channel(pixels[i], shift);
            // Alpha is mixed like the colours. The result stays within 0 to 255 and can't spill
            // into the next channel: 128 and 128 give 256 - 64 = 192.
            result |= uint32_t(above + below - Div255(above * below)) << shift;
        }
        pixels[i] = result;
    }
}

// Both change only colours that are there and leave the alpha. They differ in who decides between darker and lighter:
// what is below (overlay) or the paint (hard light).
template <bool byPaint>
static void BlendContrast(uint32_t* pixels, const uint32_t* paint, const uint16_t* coverage, int count) {
    for (int i = 0; i < count; ++i) {
        const int alpha = Channel(paint[i], 24);
        const int strength = alpha * (coverage ? coverage[i] : 256);  // 255 * 256 is all
        // Besides saving work, this keeps an alpha of zero away from the division below.
        if (!strength) continue;
        const uint32_t pixel = pixels[i];
        const int b = Channel(pixel, 0), g = Channel(pixel, 8), r = Channel(pixel, 16);
        // Windows' own drawing leaves colours without alpha; these are opaque.
        int white = Channel(pixel, 24);
        if (std::max({b, g, r}) > white) white = 255;
        uint32_t result = pixel & 0xFF000000;
        for (int shift = 0; shift < 24; shift += 8) {
            const int below = Channel(pixel, shift);
            // Takes the alpha out of the paint again: 64 at alpha 128 becomes 128. The limit holds
            // for colours larger than their alpha.
            const int above = std::min(255, (Channel(paint[i], shift) * 255 + alpha / 2) / alpha);
            const bool darken = byPaint ? 2 * above <= 255 : 2 * below <= white;
            // White is the most a colour can be at this pixel's alpha, so the result stays
            // premultiplied. Overlay of 200 on 200 with white 255: 255 - 2 * 55 * 55 / 255 = 231.
            const int mixed = darken ? Div255(2 * below * above) : white - Div255(2 * (white - below) * (255 - above));
            const int change = (mixed - below) * strength;
            // Integer division cuts towards zero, so half of the divisor is added with the sign of
            // the change to round both directions alike.
            result |= uint32_t(below + (change + (change < 0 ? -32640 : 32640)) / 65280) << shift;
        }
        pixels[i] = result;
    }
}

BlendFunc FindBlend(int op) {
    switch (op) {
        case aggScreen:
            return BlendScreen;
        case aggOverlay:
            return BlendContrast<false>;
        case aggHardLight:
            return BlendContrast<true>;
        case aggNormal:
        case aggCaption:
            return BlendNormal;
        default:
            return nullptr;
    }
}

}  // namespace drawing
