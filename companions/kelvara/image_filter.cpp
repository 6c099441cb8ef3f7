// The box filter: sums along the rows, then down the columns, each moved on by one pixel at a time. And filters with
// any kernel.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <new>

#include "exports.h"
#include "image_loops.h"

namespace {

// The settings of one call. Run fetches each row through Line, which supplies the border, sums it
// with SumRow and keeps the column sums up to date, so the work per pixel hardly depends on the
// size of the mask.
struct BoxFilter {
    const Ipp8u* src;
    ptrdiff_t srcStep;
    IppiSize roi, mask;
    int channels;
    IppiBorderType border;
    // One pixel of channels bytes, read just for ippBorderConst.
    const Ipp8u* borderValue;

    // Counted in channel values, not pixels.
    int RowLength() const { return roi.width * channels; }
    // A mask of even size reaches one pixel further right and down: a width of 4 has 1 pixel
    // before and 2 after.
    int Left() const { return (mask.width - 1) / 2; }
    int Top() const { return (mask.height - 1) / 2; }

    // The pixels from Left() before the row to the end of its last mask.
    const Ipp8u* Line(int y, Ipp8u* line) const {
        const int before = Left(), after = mask.width - 1 - before;
        // No copy here: the result points into the source itself, so the pixels around the roi
        // must exist in memory.
        if (border == ippBorderInMem) return src + y * srcStep - ptrdiff_t(before) * channels;
        const bool outside = y < 0 || y >= roi.height;
        const auto fill = [&](int first, int count, const Ipp8u* pixel) {
            for (int i = 0; i < count; ++i)
                std::memcpy(line + ptrdiff_t(first + i) * channels, pixel, size_t(channels));
        };
        if (border == ippBorderConst && outside) return fill(0, roi.width + mask.width - 1, borderValue), line;
        // The nearest row inside stands in for one outside. Every border type other than
        // ippBorderConst and ippBorderInMem is thus treated as repeating the edge.
        const Ipp8u* row = src + std::clamp(y, 0, roi.height - 1) * srcStep;
        const bool constant = border == ippBorderConst;
        fill(0, before, constant ? borderValue : row);
        std::memcpy(line + ptrdiff_t(before) * channels, row, size_t(RowLength()));
        // Copies the last pixel of the row, or the constant. With a roi 4 wide and a mask 3 wide,
        // the line is 1 + 4 + 1 pixels long.
        fill(before + roi.width, after, constant ? borderValue : row + RowLength() - channels);
        return line;
    }

    // n is the number of channels, fixed at compile time so that the inner loops have a known
    // length.
    template <int n>
    void SumRow(const Ipp8u* line, Ipp32u* sums) const {
        Ipp32u sum[n] = {};
        // Starts one pixel short of a full mask, because the loop below adds the last one before
        // it stores.
        for (int i = 0; i < mask.width - 1; ++i)
            for (int c = 0; c < n; ++c) sum[c] += line[i * n + c];
        const Ipp8u* next = line + (mask.width - 1) * n;
        for (int x = 0; x < roi.width; ++x, next += n, line += n)
            for (int c = 0; c < n; ++c) {
                // Add the entering pixel, store, take off the leaving one. With a mask 3 wide and
                // values 1 2 3 4 the sum starts at 3, becomes 6 and is stored, drops to 5, then
                // becomes 9.
                sum[c] += next[c];
                sums[x * n + c] = sum[c];
                sum[c] -= line[c];
            }
    }

    // Kept: the row sums that lie in the masks now, since the rows themselves may be overwritten by then.
    void Run(Ipp8u* dst, ptrdiff_t dstStep, Ipp32u* buffer) const {
        // The buffer holds the column sums, mask.height rows of row sums, one more row for the
        // entering sums, and last the bytes of the line. ippiFilterBoxBorderGetBufferSize must
        // count the same parts.
        const ptrdiff_t length = RowLength();
        Ipp32u* const sum = buffer;
        Ipp32u* const kept = sum + length;
        Ipp32u* const next = kept + length * mask.height;
        Ipp8u* const line = reinterpret_cast<Ipp8u*>(next + length);
        // Clears the column sums and all kept rows. The last kept row has to be zero for the first
        // step of the main loop.
        std::fill(sum, next, 0);
        const auto sumRow = [&](int y, Ipp32u* to) {
            const Ipp8u* from = Line(y, line);
            channels == 1 ? SumRow<1>(from, to) : channels == 3 ? SumRow<3>(from, to) : SumRow<4>(from, to);
        };
        // Adds up all but the last row of the first mask. For a height of 3 these are rows -1 and
        // 0, kept in slots 0 and 1, with slot 2 left as zeros.
        for (int k = 0; k < mask.height - 1; ++k) {
            Ipp32u* const row = kept + k * length;
            sumRow(k - Top(), row);
            for (ptrdiff_t i = 0; i < length; ++i) sum[i] += row[i];
        }
        const ImageLoops& loops = BestImageLoops();
        int oldest = mask.height - 1;  // the first time it is the row of zeros
        for (int y = 0; y < roi.height; ++y, dst += dstStep) {
            Ipp32u* const row = kept + oldest * length;
            // The row that enters at the bottom of the mask. It is never above y, and rows are
            // written from the top down, so it is still unchanged when dst is the source.
            sumRow(y - Top() + mask.height - 1, next);
            loops.moveSums(next, row, sum, mask.width * mask.height, dst, int(length));
            // Only now may the new sums replace the oldest, since moveSums has just been given
            // those as the leaving row. The slots are used in a circle: with a height of 3, row 1
            // goes to slot 2, row 2 to slot 0.
            std::copy_n(next, length, row);
            oldest = (oldest + 1) % mask.height;
        }
    }
};

IppStatus CheckSizes(IppiSize roi, IppiSize mask) {
    // The mask may cover at most 16384 pixels, so a sum is at most 255 * 16384 = 4177920. That is
    // below 2 to the power 24, up to which even a float holds every whole number. The product is
    // formed in 64 bits so that it can't overflow before the comparison.
    const bool good = roi.width > 0 && roi.height > 0 && mask.width > 0 && mask.height > 0 &&
                      Ipp64s(mask.width) * mask.height <= 16384;  // sums stay exact
    return good ? ippStsNoErr : ippStsSizeErr;
}

IppStatus Filter(const BoxFilter& filter, Ipp8u* dst, int dstStep, Ipp8u* buffer) {
    // A missing borderValue matters only if the border is constant. The buffer must be aligned for
    // Ipp32u, as its front part is used as such.
    if (!filter.src || !dst || !buffer || (filter.border == ippBorderConst && !filter.borderValue))
        return ippStsNullPtrErr;
    if (const IppStatus status = CheckSizes(filter.roi, filter.mask)) return status;
    filter.Run(dst, dstStep, reinterpret_cast<Ipp32u*>(buffer));
    return ippStsNoErr;
}

bool IsWithin(IppiPoint anchor, IppiSize mask) {
    return anchor.x >= 0 && anchor.x < mask.width && anchor.y >= 0 && anchor.y < mask.height;
}

// With memory of its own. The filter above reads around the middle of its mask.
IppStatus FilterAround(int channels, const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi,
                       IppiSize mask, IppiPoint anchor) {
    if (!src || !dst) return ippStsNullPtrErr;
    int size;
    // Also checks the sizes, so the allocation below gets a positive number.
    if (const IppStatus status = ippiFilterBoxBorderGetBufferSize(roi, mask, ipp8u, channels, &size)) return status;
    if (!IsWithin(anchor, mask)) return ippStsBadArgErr;
    const std::unique_ptr<Ipp8u[]> buffer(new (std::nothrow) Ipp8u[size_t(size)]);
    if (!buffer) return ippStsMemAllocErr;
    BoxFilter filter = {src, srcStep, roi, mask, channels, ippBorderInMem, nullptr};
    // BoxFilter starts Left() pixels before the source, the caller wants anchor.x. Moving the
    // source by the difference settles it: with a mask 5 wide and anchor 0, Left() is 2, the
    // source moves 2 to the right and the mask starts at the pixel itself.
    filter.src += ptrdiff_t(filter.Top() - anchor.y) * srcStep + ptrdiff_t(filter.Left() - anchor.x) * channels;
    return Filter(filter, dst, dstStep, buffer.get());
}

// Result: makes a pixel's value of the sum.
template <int channels, class Weight, class Result>
IppStatus Convolve(const Ipp8u* src, ptrdiff_t srcStep, Ipp8u* dst, ptrdiff_t dstStep, IppiSize roi,
                   const Weight* kernel, IppiSize mask, IppiPoint anchor, Result result) {
    if (!src || !dst || !kernel) return ippStsNullPtrErr;
    if (std::min({roi.width, roi.height, mask.width, mask.height}) < 1) return ippStsSizeErr;
    if (!IsWithin(anchor, mask)) return ippStsBadArgErr;
    // The weights are walked backwards while the pixels go forwards, so the kernel is applied
    // turned by 180 degrees, as a convolution demands.
    const Weight* const last = kernel + ptrdiff_t(mask.width) * mask.height - 1;
    // From here on src points at the top left of the first mask, and the loops need no negative
    // offsets.
    src -= anchor.y * srcStep + ptrdiff_t(anchor.x) * channels;
    // Reads the source directly while writing, so dst must not overlap the pixels still to be
    // read. The index i runs over channel values, and a step of channels stays within one channel.
    for (int y = 0; y < roi.height; ++y)
        for (ptrdiff_t i = 0; i < ptrdiff_t(roi.width) * channels; ++i) {
            const Weight* weight = last;
            // Whole-number weights are summed exactly in 64 bits, others in double.
            std::conditional_t<std::is_integral_v<Weight>, Ipp64s, double> sum = 0;
            for (int row = 0; row < mask.height; ++row)
                for (int column = 0; column < mask.width; ++column)
                    sum += *weight-- * decltype(sum)(src[(y + row) * srcStep + i + ptrdiff_t(column) * channels]);
            // Limited before the conversion, as 300 would otherwise wrap to 44.
            dst[y * dstStep + i] = Ipp8u(std::clamp<decltype(sum)>(result(sum), 0, 255));
        }
    return ippStsNoErr;
}

}  // namespace

IppStatus ippiFilterBoxBorderGetBufferSize(IppiSize roi, IppiSize mask, IppDataType, int channels, int* size) {
    if (!size) return ippStsNullPtrErr;
    if (const IppStatus status = CheckSizes(roi, mask)) return status;
    // The parts that Run lays out: mask.height + 2 rows of 4-byte sums, then the line. A roi 100
    // wide, 3 channels and a mask of 5 by 3 need 6000 + 315 = 6315 bytes.
    const Ipp64s bytes =
        Ipp64s(roi.width) * channels * 4 * (mask.height + 2) + Ipp64s(roi.width + mask.width) * channels;
    if (bytes > INT32_MAX) return ippStsSizeErr;
    *size = int(bytes);
    return ippStsNoErr;
}
IppStatus ippiFilterBoxBorder_8u_C1R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi,
                                     IppiSize mask, IppiBorderType border, const Ipp8u* borderValue, Ipp8u* buffer) {
    // The braces fill the fields of BoxFilter in the order of their declaration.
    return Filter({src, srcStep, roi, mask, 1, border, borderValue}, dst, dstStep, buffer);
}
IppStatus ippiFilterBoxBorder_8u_C3R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi,
                                     IppiSize mask, IppiBorderType border, const Ipp8u* borderValue, Ipp8u* buffer) {
    return Filter({src, srcStep, roi, mask, 3, border, borderValue}, dst, dstStep, buffer);
}
IppStatus ippiFilterBoxBorder_8u_C4R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi,
                                     IppiSize mask, IppiBorderType border, const Ipp8u* borderValue, Ipp8u* buffer) {
    return Filter({src, srcStep, roi, mask, 4, border, borderValue}, dst, dstStep, buffer);
}

#define FILTER_BOX(channels)                                                                         \
    IppStatus ippiFilterBox_8u_C##channels##IR(Ipp8u* srcDst, int step, IppiSize roi, IppiSize mask, \
                                               IppiPoint anchor) {                                   \
        return FilterAround(channels, srcDst, step, srcDst, step, roi, mask, anchor);                \
    }
FILTER_BOX(1)
FILTER_BOX(3)
FILTER_BOX(4)
IppStatus ippiFilterBox_8u_C3R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi, IppiSize mask,
                               IppiPoint anchor) {
    return FilterAround(3, src, srcStep, dst, dstStep, roi, mask, anchor);
}
IppStatus ippiFilterBox_8u_C4R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi, IppiSize mask,
                               IppiPoint anchor) {
    return FilterAround(4, src, srcStep, dst, dstStep, roi, mask, anchor);
}

// ---- Any kernel
IppStatus ippiFilter_8u_C4R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi, const Ipp32s* kernel,
                            IppiSize mask, IppiPoint anchor, int divisor) {
    // Convolve doesn't know the divisor, so zero is refused here. The division drops the fraction:
    // 7 / 4 gives 1.
    if (divisor == 0) return ippStsBadArgErr;
    return Convolve<4>(src, srcStep, dst, dstStep, roi, kernel, mask, anchor,
                       [=](Ipp64s sum) { return sum / divisor; });
}
IppStatus ippiFilter_Round32f_8u_C1R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi,
                                     const Ipp32f* kernel, IppiSize mask, IppiPoint anchor, Ipp8u*) {
    // Halves go up: 2.5 becomes 3.
    return Convolve<1>(src, srcStep, dst, dstStep, roi, kernel, mask, anchor,
                       [](double sum) { return std::floor(sum + 0.5); });
}
// It needs no memory, but its callers allocate what this says.
IppStatus ippiFilterRoundGetBufSize32f_8u_C1R(IppiSize mask, int roiWidth, int* size) {
    if (!size) return ippStsNullPtrErr;
    if (std::min({mask.width, mask.height, roiWidth}) < 1) return ippStsSizeErr;
    *size = 1;
    return ippStsNoErr;
}
IppStatus ippiFilterGauss_8u_C4R(const Ipp8u* src, int srcStep, Ipp8u* dst, int dstStep, IppiSize roi,
                                 IppiMaskSize mask) {
    // The weights add up to 16 and 571, the divisors below. Both kernels are symmetric, so turning
    // them changes nothing.
    static constexpr Ipp32s three[] = {1, 2, 1, 2, 4, 2, 1, 2, 1},
                            five[] = {2,  7,  12, 7,  2,  7,  31, 52, 31, 7,  12, 52, 127,
                                      52, 12, 7,  31, 52, 31, 7,  2,  7,  12, 7,  2};
    if (mask != ippMskSize3x3 && mask != ippMskSize5x5) return ippStsBadArgErr;
    const bool small = mask == ippMskSize3x3;
    const int side = small ? 3 : 5, sumOfWeights = small ? 16 : 571;
    // Adding half the divisor rounds to the nearest value: a sum of 24 gives (24 + 8) / 16 = 2.
    // The anchor is the middle, so 1 or 2 pixels around the roi are read.
    return Convolve<4>(src, srcStep, dst, dstStep, roi, small ? three : five, {side, side}, {side / 2, side / 2},
                       [=](Ipp64s sum) { return (sum + sumOfWeights / 2) / sumOfWeights; });
}
