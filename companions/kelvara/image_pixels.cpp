// What is done to pixels one by one: copies, mirrors, gray, alpha and arithmetic with constants.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <utility>

#include "elementary.h"
#include "exports.h"

namespace {

// Empty and negative sizes are errors, so loops that run after this check have at least one pixel
// to handle.
IppStatus Check(IppiSize size) {
    return size.width < 1 || size.height < 1 ? ippStsSizeErr : ippStsNoErr;
}

// Calls body(from, to) for all pixels, which lie so many bytes apart.
template <int srcPixel, int dstPixel, class Body>
IppStatus ForPixels(const Ipp8u* src, ptrdiff_t srcStep, Ipp8u* dst, ptrdiff_t dstStep, IppiSize roi, Body body) {
    // Pointers are tested before the size, so a null pointer decides the status if both are wrong.
    // Nothing is written before both tests have passed.
    if (!src || !dst) return ippStsNullPtrErr;
    if (const IppStatus status = Check(roi)) return status;
    // The steps are ptrdiff_t, so the products with y are computed in that width, and a negative
    // step walks upwards through memory. A body that reads a byte before it writes the same one
    // can work in place, provided both pixel sizes and steps agree.
    for (int y = 0; y < roi.height; ++y)
        for (ptrdiff_t x = 0; x < roi.width; ++x)
            body(src + y * srcStep + x * srcPixel, dst + y * dstStep + x * dstPixel);
    return ippStsNoErr;
}

// Of each pixel so many bytes.
template <int srcPixel, int dstPixel, int count>
IppStatus Copy(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi) {
    // Bytes of a destination pixel from count on keep their values. With sizes 3 and 4 and a count
    // of 3, the source advances by 3 bytes and dst by 4, and the fourth byte stays as it was.
    return ForPixels<srcPixel, dstPixel>(src, srcStep, dst, dstStep, roi,
                                         [](const Ipp8u* from, Ipp8u* to) { std::memcpy(to, from, count); });
}

template <int channels>
IppStatus Set(const Ipp8u* value, Ipp8u* dst, int dstStep, IppiSize roi) {
    if (!value) return ippStsNullPtrErr;
    // dst also stands in as the source. The body ignores that pointer, and ForPixels then tests
    // nothing but dst for null.
    return ForPixels<channels, channels>(dst, dstStep, dst, dstStep, roi,
                                         [=](const Ipp8u*, Ipp8u* to) { std::memcpy(to, value, channels); });
}

// value: what the border consists of; without one the edge pixels go on.
template <int channels>
IppStatus CopyWithBorder(const Ipp8u* src, int srcStep, IppiSize srcSize, Ipp8u* dst, int dstStep, IppiSize dstSize,
                         int top, int left, const Ipp8u* value) {
    if (!src || !dst) return ippStsNullPtrErr;
    if (const IppStatus status = Check(srcSize)) return status;
    // The source must fit completely behind the top and left borders; what remains becomes the
    // right and bottom ones. A source 4 wide with left = 2 needs a destination at least 6 wide,
    // and one of 8 gets 2 columns at the right. As the source has at least one pixel, this refuses
    // an empty destination too.
    if (top < 0 || left < 0 || dstSize.width - left < srcSize.width || dstSize.height - top < srcSize.height)
        return ippStsSizeErr;
    for (int y = 0; y < dstSize.height; ++y)
        for (int x = 0; x < dstSize.width; ++x) {
            // Finds the nearest source pixel. With a source 4 wide and left = 2, x = 0 gives
            // column 0, x = 3 gives column 1, and x = 7 gives column 3.
            const int column = std::clamp(x - left, 0, srcSize.width - 1),
                      row = std::clamp(y - top, 0, srcSize.height - 1);
            // Clamping changes a coordinate exactly when it lies outside the source, so comparing
            // before and after tells the border from the image.
            const bool inside = column == x - left && row == y - top;
            std::memcpy(dst + ptrdiff_t(y) * dstStep + ptrdiff_t(x) * channels,
                        value && !inside ? value : src + ptrdiff_t(row) * srcStep + ptrdiff_t(column) * channels,
                        channels);
        }
    return ippStsNoErr;
}

template <int channels>
IppStatus MirrorInPlace(Ipp8u* srcDst, int step, IppiSize roi, IppiAxis axis) {
    if (!srcDst) return ippStsNullPtrErr;
    if (const IppStatus status = Check(roi)) return status;
    // Relies on the order of the enum's values, with the two single axes and their combination
    // between these bounds.
    if (axis < ippAxsHorizontal || axis > ippAxsBoth) return ippStsBadArgErr;
    const auto row = [=](int y) { return srcDst + ptrdiff_t(y) * step; };
    // A horizontal axis exchanges the upper rows with the lower ones. For a height of 5 it swaps
    // rows 0 and 4, then 1 and 3, and the middle row stays. Running on to the full height would
    // swap all of them back.
    if (axis != ippAxsVertical)
        for (int y = 0; y < roi.height / 2; ++y)
            std::swap_ranges(row(y), row(y) + ptrdiff_t(roi.width) * channels, row(roi.height - 1 - y));
    // A vertical axis exchanges pixels from both ends of a row until the pointers meet. Whole
    // pixels are swapped, so the order of their channels is kept. For ippAxsBoth this pass follows
    // the one above, and the two together turn the image by 180 degrees.
    for (int y = 0; y < roi.height && axis != ippAxsHorizontal; ++y)
        for (Ipp8u *a = row(y), *b = a + ptrdiff_t(roi.width - 1) * channels; a < b; a += channels, b -= channels)
            std::swap_ranges(a, a + channels, b);
    return ippStsNoErr;
}

// ---- Arithmetic
Ipp8u ToByte(double value) {
    // The limits must come before the cast, as a double outside the range of a byte has no defined
    // conversion. Thus 300 gives 255 and -4 gives 0.
    return Ipp8u(std::clamp(Nearest(value), 0., 255.));
}

template <int srcPixel>
IppStatus ToGray(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi, const Ipp32f* coeffs) {
    if (!coeffs) return ippStsNullPtrErr;
    // Just the first three bytes of a pixel count, so a fourth one has no influence. The lambda
    // copies the pointer and not the coefficients, which is enough because ForPixels is done with
    // it before returning.
    return ForPixels<srcPixel, 1>(src, srcStep, dst, dstStep, roi, [=](const Ipp8u* from, Ipp8u* to) {
        *to = ToByte(double(coeffs[0]) * from[0] + double(coeffs[1]) * from[1] + double(coeffs[2]) * from[2]);
    });
}

// How much of the two pixels is in the result, by their alphas from 0 to 1. Also alpha itself is made up by these, from
// two that are taken as colours of 1.
std::pair<double, double> Shares(IppiAlphaType type, double a, double b) {
    // The premultiplied types follow the plain ones in the same order, so subtracting the first of
    // them gives the matching plain type. Their colours already contain the alpha, which is why
    // the own factor is 1 there.
    const bool premultiplied = type >= ippAlphaOverPremul;
    const double first = premultiplied ? 1 : a, second = premultiplied ? 1 : b;
    switch (premultiplied ? IppiAlphaType(type - ippAlphaOverPremul) : type) {
        case ippAlphaOver:
            // With a = 0.5 and b = 1 the plain type gives {0.5, 0.5}, so colours of 200 and 100
            // make 150. The premultiplied type gives {1, 0.5}.
            return {first, (1 - a) * second};
        case ippAlphaIn:
            return {first * b, 0};
        case ippAlphaOut:
            return {first * (1 - b), 0};
        case ippAlphaATop:
            return {first * b, (1 - a) * second};
        case ippAlphaXor:
            return {first * (1 - b), (1 - a) * second};
        default:
            // Serves the Plus types, the ones left after the cases above. The shares may add up to
            // more than 1 here, and ToByte then limits the result to 255.
            return {first, second};
    }
}

// alphas(first, second) gives those of two pixels; composed: whether the result has an alpha of its own.
template <int pixel, int colours, bool composed, class Alphas>
IppStatus Compose(const Ipp8u* src1, int src1Step, const Ipp8u* src2, int src2Step, Ipp8u* dst, int dstStep,
                  IppiSize roi, IppiAlphaType type, Alphas alphas) {
    if (!src1 || !src2 || !dst) return ippStsNullPtrErr;
    if (const IppStatus status = Check(roi)) return status;
    // Shares treats a type it doesn't know like Plus, so invalid values have to be stopped here.
    if (type < ippAlphaOver || type > ippAlphaPlusPremul) return ippStsBadArgErr;
    for (int y = 0; y < roi.height; ++y)
        for (ptrdiff_t x = 0; x < roi.width; ++x) {
            const Ipp8u *first = src1 + ptrdiff_t(y) * src1Step + x * pixel,
                        *second = src2 + ptrdiff_t(y) * src2Step + x * pixel;
            Ipp8u* const to = dst + ptrdiff_t(y) * dstStep + x * pixel;
            // The alphas are taken before anything is written, and each colour is read before its
            // own byte is replaced. So dst may be the same image as one of the sources.
            const auto [a, b] = alphas(first, second);
            const auto [some, other] = Shares(type, a, b);
            // The sum isn't divided by the resulting alpha. Colours therefore come out
            // premultiplied from the plain types too.
            for (int c = 0; c < colours; ++c) to[c] = ToByte(some * first[c] + other * second[c]);
            if constexpr (composed) {
                // The remainder maps a premultiplied type to its plain one, because alphas are to
                // be weighted by themselves in both cases. For Over with a = b = 0.5 the shares
                // are 0.5 and 0.25, and the alpha becomes 255 * 0.75 = 191.25, stored as 191.
                const auto [ofFirst, ofSecond] = Shares(IppiAlphaType(type % ippAlphaOverPremul), a, b);
                to[3] = ToByte(255 * (ofFirst + ofSecond));
            }
        }
    return ippStsNoErr;
}

template <int pixel, int colours>
IppStatus ComposeByConstants(const Ipp8u* src1, int src1Step, Ipp8u alpha1, const Ipp8u* src2, int src2Step,
                             Ipp8u alpha2, Ipp8u* dst, int dstStep, IppiSize roi, IppiAlphaType type) {
    // The constants replace alphas from the pixels: 255 means 1. As composed is false, a fourth
    // byte is either mixed like a colour, with colours of 4, or left alone in dst, with 3.
    return Compose<pixel, colours, false>(
        src1, src1Step, src2, src2Step, dst, dstStep, roi, type,
        [=](const Ipp8u*, const Ipp8u*) { return std::pair(alpha1 / 255., alpha2 / 255.); });
}

// The result of each byte is looked up.
template <int pixel, int channels, class Operation>
IppStatus WithConstants(const Ipp8u* src, int srcStep, const Ipp8u* values, Ipp8u* dst, int dstStep, IppiSize roi,
                        int scale, Operation operation) {
    if (!values) return ippStsNullPtrErr;
    // A result depends on nothing but the channel and the byte's value, so 256 entries for each
    // channel cover all cases, and the double arithmetic runs once per entry instead of once per
    // pixel.
    Ipp8u results[channels][256];
    // The operation works on ints, so 255 * 255 doesn't overflow. Scaling then divides by a power
    // of two: 100 * 3 with a scale of 2 is 300 / 4 = 75. A negative scale multiplies instead.
    // Differences below 0 end up as 0 in ToByte.
    for (int c = 0; c < channels; ++c)
        for (int i = 0; i < 256; ++i) results[c][i] = ToByte(std::ldexp(double(operation(i, int(values[c]))), -scale));
    return ForPixels<pixel, pixel>(src, srcStep, dst, dstStep, roi, [&](const Ipp8u* from, Ipp8u* to) {
        // With pixels of 4 bytes and 3 channels the fourth byte of dst isn't written, nor is it
        // copied from src.
        for (int c = 0; c < channels; ++c) to[c] = results[c][from[c]];
    });
}

}  // namespace

// The arguments are the bytes from one pixel to the next in src and in dst, then the bytes copied
// of each.
#define COPY(name, srcPixel, dstPixel, count)                                                               \
    IppStatus ippiCopy_8u_##name##R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi) { \
        return Copy<srcPixel, dstPixel, count>(src, srcStep, dst, dstStep, roi);                            \
    }
// C1C4 fills one byte in every four, so the caller picks the channel by where dst points.
COPY(C3, 3, 3, 3)
COPY(C4, 4, 4, 4)
COPY(C3AC4, 3, 4, 3)
COPY(AC4C3, 4, 3, 3)
COPY(C1C4, 1, 4, 1)
IppStatus ippiCopyManaged_8u_C1R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi, int) {
    return Copy<1, 1, 1>(src, srcStep, dst, dstStep, roi);
}
IppStatus ippiCopy_8u_P3C3R(const Ipp8u* const* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi) {
    // All planes are tested before the first is copied, so a missing one leaves dst unchanged. The
    // array itself has to be tested before its elements.
    if (!src || !dst || !src[0] || !src[1] || !src[2]) return ippStsNullPtrErr;
    // Each pass fills one byte of every three, starting at c, and all planes share one step. A bad
    // size already fails in the first pass, before any write.
    for (int c = 0; c < 3; ++c)
        if (const IppStatus status = Copy<1, 3, 1>(src[c], srcStep, dst + c, dstStep, roi)) return status;
    return ippStsNoErr;
}

// The constant border has to refuse a null value itself, since CopyWithBorder takes null as the
// request to repeat the edge pixels.
#define SET_BORDER_MIRROR(channels)                                                                                  \
    IppStatus ippiSet_8u_C##channels##R(const Ipp8u* value, Ipp8u* dst, int dstStep, IppiSize roi) {                 \
        return Set<channels>(value, dst, dstStep, roi);                                                              \
    }                                                                                                                \
    IppStatus ippiCopyConstBorder_8u_C##channels##R(const Ipp8u* src, int srcStep, IppiSize srcSize, Ipp8u* dst,     \
                                                    int dstStep, IppiSize dstSize, int top, int left,                \
                                                    const Ipp8u* value) {                                            \
        if (!value) return ippStsNullPtrErr;                                                                         \
        return CopyWithBorder<channels>(src, srcStep, srcSize, dst, dstStep, dstSize, top, left, value);             \
    }                                                                                                                \
    IppStatus ippiCopyReplicateBorder_8u_C##channels##R(const Ipp8u* src, int srcStep, IppiSize srcSize, Ipp8u* dst, \
                                                        int dstStep, IppiSize dstSize, int top, int left) {          \
        return CopyWithBorder<channels>(src, srcStep, srcSize, dst, dstStep, dstSize, top, left, nullptr);           \
    }                                                                                                                \
    IppStatus ippiMirror_8u_C##channels##IR(Ipp8u* srcDst, int step, IppiSize roi, IppiAxis axis) {                  \
        return MirrorInPlace<channels>(srcDst, step, roi, axis);                                                     \
    }
SET_BORDER_MIRROR(3)
SET_BORDER_MIRROR(4)
IppStatus ippiMirror_8u_C4R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi, IppiAxis axis) {
    // Mirrors within dst after copying, so src stays unchanged. A bad axis is noticed by the
    // second call, when dst already holds the unmirrored copy.
    if (const IppStatus status = ippiCopy_8u_C4R(src, srcStep, dst, dstStep, roi)) return status;
    return ippiMirror_8u_C4IR(dst, dstStep, roi, axis);
}

// ---- Gray and alpha
IppStatus ippiColorToGray_8u_C3C1R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi,
                                   const Ipp32f* coeffs) {
    return ToGray<3>(src, srcStep, dst, dstStep, roi, coeffs);
}
IppStatus ippiColorToGray_8u_AC4C1R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi,
                                    const Ipp32f* coeffs) {
    return ToGray<4>(src, srcStep, dst, dstStep, roi, coeffs);
}
IppStatus ippiRGBToGray_8u_AC4C1R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi) {
    // The weights add up to 1, so equal channels keep their value. Bytes of 200, 100 and 50 give
    // 59.8 + 58.7 + 5.7 = 124.2 and thus 124. The first weight belongs to the first byte in
    // memory.
    static constexpr Ipp32f luma[] = {0.299F, 0.587F, 0.114F};
    return ToGray<4>(src, srcStep, dst, dstStep, roi, luma);
}

IppStatus ippiAlphaPremul_8u_AC4R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi) {
    return ForPixels<4, 4>(src, srcStep, dst, dstStep, roi, [](const Ipp8u* from, Ipp8u* to) {
        // Adding 127 makes the integer division round to the nearest: 201 with an alpha of 128 is
        // (25728 + 127) / 255 = 101, where the exact value is about 100.9. An alpha of 255 keeps
        // the colour, and 0 makes it 0.
        for (int c = 0; c < 3; ++c) to[c] = Ipp8u((from[c] * from[3] + 127) / 255);
        to[3] = from[3];
    });
}
IppStatus ippiAlphaPremul_8u_AC4IR(Ipp8u* srcDst, int step, IppiSize roi) {
    // Works in place because every colour is read before it is replaced and the alpha is written
    // back unchanged.
    return ippiAlphaPremul_8u_AC4R(srcDst, step, srcDst, step, roi);
}

IppStatus ippiAlphaComp_8u_AC4R(const Ipp8u* src1, int src1Step, const Ipp8u* src2, int src2Step, Ipp8u* dst,
                                int dstStep, IppiSize roi, IppiAlphaType type) {
    // Each pixel brings its own alpha in its fourth byte, and the result gets a new one there.
    return Compose<4, 3, true>(
        src1, src1Step, src2, src2Step, dst, dstStep, roi, type,
        [](const Ipp8u* first, const Ipp8u* second) { return std::pair(first[3] / 255., second[3] / 255.); });
}
#define COMPOSE_BY_CONSTANTS(name, pixel, colours)                                                                   \
    IppStatus ippiAlphaCompC_8u_##name##R(const Ipp8u* src1, int src1Step, Ipp8u alpha1, const Ipp8u* src2,          \
                                          int src2Step, Ipp8u alpha2, Ipp8u* dst, int dstStep, IppiSize roi,         \
                                          IppiAlphaType type) {                                                      \
        return ComposeByConstants<pixel, colours>(src1, src1Step, alpha1, src2, src2Step, alpha2, dst, dstStep, roi, \
                                                  type);                                                             \
    }
// C4 mixes the fourth byte like a colour, while AC4 leaves the one in dst as it is.
COMPOSE_BY_CONSTANTS(C3, 3, 3)
COMPOSE_BY_CONSTANTS(C4, 4, 4)
COMPOSE_BY_CONSTANTS(AC4, 4, 3)

// ---- Constants
#define CONSTANTS(function, name, pixel, channels, operation)                                                  \
    IppStatus ippi##function##C_8u_##name##RSfs(const Ipp8u* src, int srcStep, const Ipp8u* value, Ipp8u* dst, \
                                                int dstStep, IppiSize roi, int scale) {                        \
        return WithConstants<pixel, channels>(src, srcStep, value, dst, dstStep, roi, scale, operation);       \
    }
#define CONSTANTS_IN_PLACE(function, channels, operation)                                                        \
    IppStatus ippi##function##C_8u_C##channels##IRSfs(const Ipp8u* value, Ipp8u* srcDst, int step, IppiSize roi, \
                                                      int scale) {                                               \
        return WithConstants<channels, channels>(srcDst, step, value, srcDst, step, roi, scale, operation);      \
    }
CONSTANTS(Add, C3, 3, 3, std::plus())
CONSTANTS(Add, AC4, 4, 3, std::plus())
CONSTANTS(Mul, C3, 3, 3, std::multiplies())
CONSTANTS(Mul, C4, 4, 4, std::multiplies())
CONSTANTS(Mul, AC4, 4, 3, std::multiplies())
CONSTANTS_IN_PLACE(Add, 3, std::plus())
CONSTANTS_IN_PLACE(Add, 4, std::plus())
CONSTANTS_IN_PLACE(Sub, 3, std::minus())
CONSTANTS_IN_PLACE(Sub, 4, std::minus())
CONSTANTS_IN_PLACE(Mul, 3, std::multiplies())
CONSTANTS_IN_PLACE(Mul, 4, std::multiplies())
IppStatus ippiMulC_8u_C1RSfs(const Ipp8u* src, int srcStep, Ipp8u value, Ipp8u* dst, int dstStep, IppiSize roi,
                             int scale) {
    // The address of the parameter is good for the whole call, and the table is filled from it
    // before any pixel is touched.
    return WithConstants<1, 1>(src, srcStep, &value, dst, dstStep, roi, scale, std::multiplies());
}
