// Resizing. Towards fewer rows, the rows that a new one is made of are added up first and then mixed along their
// columns. Towards more rows, each old row gets its new columns once, and the new rows are mixed from these.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <new>

#include "exports.h"
#include "image_kernels.h"
#include "image_loops.h"

namespace {

// Sizes the arrays in Render and the weight tables, so a kernel with more taps must raise it.
constexpr int mostTaps = 6;  // of the kernels; averages take as many as they cover

// Maps a source coordinate s to s * factor + shift in the destination. Make goes the other way for
// each destination pixel and leaves its weights to Average or Sample.
struct Axis {
    int from, to;  // the source's pixels that may be read
    double factor, shift;
    int interpolation;

    // Fills in the pixels of the destination from First on. Returns how much of each the source covers: 0 to 1.
    void Make(int first, int count, ImageSpan* spans, float* weights, float* covered) const {
        int used = 0;
        // With a factor of 1 or more a new pixel covers at most one old one, so there is nothing
        // to average. Sample then treats this mode as linear.
        const bool average = Mode() == IPPI_INTER_SUPER && factor < 1;
        const double step = 1 / factor;
        for (int i = 0; i < count; ++i) {
            // The stretch of the source under one destination pixel. With a factor of 0.5 and no
            // shift, pixel 3 covers 6 to 8. If the source ends at 7, half of it is covered.
            const double left = (first + i - shift) * step, right = left + step;
            covered[i] =
                float(std::clamp((std::min(right, double(to)) - std::max(left, double(from))) * factor, 0., 1.));
            // Without smooth edges a pixel counts fully or not at all, depending on whether its
            // middle lies in the source. The stretch from 6 to 8 has its middle at 7, so a source
            // ending at 7 leaves it out.
            if (!(interpolation & IPPI_SUBPIXEL_EDGE)) {
                const double middle = (left + right) / 2;
                covered[i] = middle >= from && middle < to;
            }
            // Pixels outside the source keep a count of 0 and use up no weights. Render relies on
            // that count to skip them.
            spans[i] = {from, 0, used};
            if (covered[i] <= 0) continue;
            if (average)
                Average(left, right, spans[i], weights + used);
            else
                Sample((left + right) / 2 - 0.5, spans[i], weights + used);
            used += spans[i].count;
        }
    }
    int Mode() const { return interpolation & ~IPPI_SUBPIXEL_EDGE; }

    void Average(double left, double right, ImageSpan& span, float* weights) const {
        // Keeps the stretch inside the source and left at least one pixel before its end, so that
        // span.first can be read. Coordinates aren't negative here, which lets the int conversion
        // round down.
        left = std::clamp(left, double(from), to - 1.0);
        right = std::clamp(right, left, double(to));
        span.first = int(left);
        span.count = std::max(int(std::ceil(right)) - span.first, 1);
        for (int k = 0; k < span.count; ++k) {
            const double pixel = span.first + k;
            // A pixel weighs as much as the stretch overlaps it. From 2.5 to 5 that is 0.5, 1 and
            // 1 for pixels 2 to 4, or 0.2, 0.4 and 0.4 after Normalize.
            weights[k] = float(std::max(std::min(right, pixel + 1) - std::max(left, pixel), 0.0));
        }
        Normalize(span, weights);
    }

    // Position: counted from pixel centres. Beyond the source its edge pixels go on.
    void Sample(double position, ImageSpan& span, float* weights) const {
        // The common case with both neighbours inside needs no clamping or normalizing. A position
        // of 2.25 gives pixel 2 a weight of 0.75 and pixel 3 one of 0.25.
        if (Mode() == IPPI_INTER_LINEAR && position >= from && position < to - 1) {
            span.first = int(position);
            span.count = 2;
            weights[1] = float(position - span.first);
            weights[0] = 1 - weights[1];
            return;
        }
        int taps = 2;
        // The position becomes a whole pixel, and the single tap then lands exactly on it.
        if (Mode() == IPPI_INTER_NN) taps = 1, position = std::floor(position + 0.5);
        if (Mode() == IPPI_INTER_CUBIC) taps = 4;
        if (Mode() == IPPI_INTER_LANCZOS) taps = 6;
        // Puts as many taps before the position as after it: for 4 taps from one pixel before its
        // floor, for 6 from two before.
        const int first = int(std::floor(position)) - (taps - 1) / 2;
        span.first = std::clamp(first, from, to - 1);
        const int last = std::clamp(first + taps - 1, from, to - 1);
        span.count = last - span.first + 1;
        std::fill_n(weights, span.count, 0.f);
        for (int k = 0; k < taps; ++k) {
            const double x = position - (first + k);
            const double weight = taps == 1 ? 1 : taps == 2 ? 1 - std::fabs(x) : taps == 4 ? Cubic(x) : Lanczos(x);
            // Taps beyond an edge add their weight to the edge pixel, which is why the weights
            // start at 0. For a cubic at 0.25 in a source from 0, the taps are -1 to 2; the span
            // is 0 to 2, and pixel 0 gets two weights.
            weights[std::clamp(first + k, span.first, last) - span.first] += float(weight);
        }
        Normalize(span, weights);
    }
    // Makes the weights add up to 1, so that even areas keep their value. If the sum isn't above
    // 0, it doesn't divide and sets the first weight to 1.
    static void Normalize(const ImageSpan& span, float* weights) {
        float sum = 0;
        for (int k = 0; k < span.count; ++k) sum += weights[k];
        if (sum > 0)
            for (int k = 0; k < span.count; ++k) weights[k] /= sum;
        else
            weights[0] = 1;
    }
};

// The parts of the work buffer.
struct AxisTables {
    ImageSpan* spans;
    float *weights, *covered;
    static Ipp64s Size(int source, int count) {
        // Averages overlap by at most one pixel at each end.
        return Ipp64s(count) * Ipp64s(sizeof(ImageSpan) + 4) + (Ipp64s(source) + Ipp64s(count) * mostTaps) * 4;
    }
    // Cuts the spans, coverages and weights from the front of the buffer and moves the caller's
    // pointer behind them. The size is a multiple of 4, so whatever comes next keeps the alignment
    // for floats.
    AxisTables(Ipp8u*& buffer, int source, int count) {
        spans = reinterpret_cast<ImageSpan*>(buffer);
        covered = reinterpret_cast<float*>(spans + count);
        weights = covered + count;
        buffer += Size(source, count);
    }
};

// New columns are made in blocks whose rows stay in the processor's nearest memory.
constexpr int blockWidth = 256;
constexpr Ipp64s RowLength(int width, int channels) {
    return Ipp64s(width) * channels + 4;  // whole vectors may be read and written at the end
}
// Must match what Resize takes from the buffer: the tables of both axes, then one row of floats.
Ipp64s BufferSize(IppiRect src, IppiRect dst, int channels) {
    return AxisTables::Size(src.width, dst.width) + AxisTables::Size(src.height, dst.height) +
           RowLength(src.width, channels) * 4;
}

// Blends new pixels over the old ones by their coverage in both directions. A share of 0.25 with
// 100 in dst and 200 as the new value gives 125.5, stored as 125. Where the share is 0, dst stays
// as it is.
void MixCovered(const Ipp8u* pixels, const float* covered, float rowCovered, int channels, Ipp8u* dst, int len) {
    constexpr float full = 0.999f;
    for (int x = 0; x < len; ++x, pixels += channels, dst += channels) {
        const float share = covered[x] * rowCovered;
        if (share > full)
            std::memcpy(dst, pixels, size_t(channels));
        else if (share > 0)
            for (int c = 0; c < channels; ++c)
                dst[c] = Ipp8u(float(dst[c]) + (float(pixels[c]) - float(dst[c])) * share + 0.5f);
    }
}

struct Resizer {
    int channels;
    const Ipp8u* src;
    ptrdiff_t srcStep;
    AxisTables columns, rows;
    float* sum;  // a row of the source, or several added up
    bool moreRows;

    // Makes one block of columns over the full height. It changes the spans of its block, so it
    // may run just once for each, and count mustn't exceed blockWidth, for which the local arrays
    // are made.
    void Render(int first, int count, Ipp8u* dst, ptrdiff_t dstStep, int height) const {
        ImageSpan* const spans = columns.spans + first;
        const float* const covered = columns.covered + first;
        int left = INT32_MAX, right = 0;  // the source's columns that are needed
        for (int x = 0; x < count; ++x) {
            if (spans[x].count == 0) continue;
            left = std::min(left, spans[x].first);
            right = std::max(right, spans[x].first + spans[x].count);
        }
        // No column of this block meets the source, so dst keeps its pixels.
        if (left >= right) return;
        // The sum row begins at left, not at the image's edge, so the spans have to count from
        // there. Uncovered spans may begin before left and are held at 0. Their weight indices
        // remain those of the whole table.
        for (int x = 0; x < count; ++x) spans[x].first = std::max(spans[x].first - left, 0);

        const ImageLoops& loops = BestImageLoops();
        const auto addRows = [&](int row, const float* weights, int taps) {
            loops.addRows(src + row * srcStep + ptrdiff_t(left) * channels, srcStep, weights, taps, sum,
                          (right - left) * channels);
        };
        float kept[mostTaps][RowLength(blockWidth, 4)];
        int keptRows[mostTaps];
        std::fill_n(keptRows, mostTaps, -1);
        const auto newColumnsOf = [&](int row) {
            // The rows of one span follow each other and number at most mostTaps, so they get
            // different slots: rows 4 to 9 go to 4, 5, 0, 1, 2 and 3. A row that stays in use for
            // the next new row is found again and not remade.
            const int slot = row % mostTaps;
            if (keptRows[slot] != row) {
                constexpr float once = 1;
                addRows(row, &once, 1);
                loops.mixColumns(sum, channels, spans, columns.weights, nullptr, kept[slot], count);
                keptRows[slot] = row;
            }
            return kept[slot];
        };

        // Slightly less than 1 is accepted, because a full coverage may come out a little smaller
        // after rounding.
        const bool whole = std::all_of(covered, covered + count, [](float c) { return c > 0.999f; });
        Ipp8u mixed[RowLength(blockWidth, 4)];
        for (int y = 0; y < height; ++y, dst += dstStep) {
            const ImageSpan& span = rows.spans[y];
            if (span.count == 0) continue;
            const float* const weights = rows.weights + span.weight;
            // Fully covered rows go straight to dst. Others are made in mixed first, since
            // blending still needs the old pixels.
            const bool plain = whole && rows.covered[y] > 0.999f;
            Ipp8u* const to = plain ? dst : mixed;
            if (moreRows) {
                const float* parts[mostTaps];
                // Fits into parts because moreRows is set for factors from 1 on, where no averages
                // with longer spans occur.
                for (int k = 0; k < span.count; ++k) parts[k] = newColumnsOf(span.first + k);
                loops.mixRows(parts, weights, span.count, to, count * channels);
            } else {
                addRows(span.first, weights, span.count);
                loops.mixColumns(sum, channels, spans, columns.weights, to, nullptr, count);
            }
            if (!plain) MixCovered(mixed, covered, rows.covered[y], channels, dst, count);
        }
    }
};

// One of the two questions for the size of the buffer doesn't name the source. Its answer holds for sides up to this;
// for longer ones, and without a buffer, Resize allocates.
constexpr int longestKnownSide = 32768;

IppStatus Resize(int channels, const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI, Ipp8u* dst,
                 int dstStep, IppiRect dstROI, double xFactor, double yFactor, double xShift, double yShift,
                 int interpolation, Ipp8u* buffer) {
    if (!src || !dst) return ippStsNullPtrErr;
    // Subtracts instead of adding from and length, whose sum could overflow.
    const auto inside = [](int from, int length, int size) { return from >= 0 && length > 0 && from <= size - length; };
    if (!inside(srcROI.x, srcROI.width, srcSize.width) || !inside(srcROI.y, srcROI.height, srcSize.height) ||
        dstROI.width < 1 || dstROI.height < 1)
        return ippStsSizeErr;
    const auto usable = [](double x) { return std::fabs(x) < 1e9; };
    // Stated as what must hold and then negated, so that NaN, for which every comparison is false,
    // is refused too. The lower limit keeps 1 / factor finite.
    if (!(xFactor > 1e-9 && yFactor > 1e-9 && usable(xFactor) && usable(yFactor) && usable(xShift) && usable(yShift)))
        return ippStsBadArgErr;
    std::unique_ptr<Ipp8u[]> own;
    // Memory allocated here is released on return, and a failed allocation becomes a status
    // instead of an exception.
    if (!buffer || std::max(srcROI.width, srcROI.height) > longestKnownSide) {
        own.reset(new (std::nothrow) Ipp8u[size_t(BufferSize(srcROI, dstROI, channels))]);
        if (!(buffer = own.get())) return ippStsMemAllocErr;
    }

    // The order matters: each constructor moves buffer on, and afterwards it points to the room
    // for the sum row.
    const AxisTables columns(buffer, srcROI.width, dstROI.width), rows(buffer, srcROI.height, dstROI.height);
    Axis{srcROI.x, srcROI.x + srcROI.width, xFactor, xShift, interpolation}.Make(dstROI.x, dstROI.width, columns.spans,
                                                                                 columns.weights, columns.covered);
    Axis{srcROI.y, srcROI.y + srcROI.height, yFactor, yShift, interpolation}.Make(dstROI.y, dstROI.height, rows.spans,
                                                                                  rows.weights, rows.covered);
    const Resizer resizer = {channels, src, srcStep, columns, rows, reinterpret_cast<float*>(buffer), yFactor >= 1};
    // dst comes in as the origin of the whole destination, so the region's offset is added here.
    dst += ptrdiff_t(dstROI.y) * dstStep + ptrdiff_t(dstROI.x) * channels;
    for (int x = 0; x < dstROI.width; x += blockWidth)
        resizer.Render(x, std::min(blockWidth, dstROI.width - x), dst + ptrdiff_t(x) * channels, dstStep,
                       dstROI.height);
    return ippStsNoErr;
}

}  // namespace

// The interpolation isn't needed, as the tables have room for the kernel with the most taps.
IppStatus ippiResizeGetBufSize(IppiRect srcROI, IppiRect dstROI, int channels, int, int* size) {
    if (!size) return ippStsNullPtrErr;
    if (srcROI.width < 1 || srcROI.height < 1 || dstROI.width < 1 || dstROI.height < 1) return ippStsSizeErr;
    const Ipp64s bytes = BufferSize(srcROI, dstROI, channels);
    // The answer is an int, so larger needs are reported as a size error.
    if (bytes > INT32_MAX) return ippStsSizeErr;
    *size = int(bytes);
    return ippStsNoErr;
}

// Assumes the longest known side for both axes. For 100 by 100 pixels of one channel that is twice
// 135072 bytes for the tables and 131088 for the sum row, together 401232.
IppStatus ippiResizeSqrPixelGetBufSize(IppiSize dstSize, int channels, int interpolation, int* size) {
    return ippiResizeGetBufSize({0, 0, longestKnownSide, longestKnownSide}, {0, 0, dstSize.width, dstSize.height},
                                channels, interpolation, size);
}

#define RESIZE(channels)                                                                                               \
    IppStatus ippiResizeSqrPixel_8u_C##channels##R(                                                                    \
        const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI, Ipp8u* dst, int dstStep, IppiRect dstROI,    \
        double xFactor, double yFactor, double xShift, double yShift, int interpolation, Ipp8u* buffer) {              \
        if (!buffer) return ippStsNullPtrErr;                                                                          \
        return Resize(channels, src, srcSize, srcStep, srcROI, dst, dstStep, dstROI, xFactor, yFactor, xShift, yShift, \
                      interpolation, buffer);                                                                          \
    }
// These functions insist on a buffer from the caller, although Resize could do without one.
RESIZE(1)
RESIZE(3)
RESIZE(4)

#define RESIZE_TO_CORNER(channels)                                                                                    \
    IppStatus ippiResizeCenter_8u_C##channels##R(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI,    \
                                                 Ipp8u* dst, int dstStep, IppiSize dstSize, double xFactor,           \
                                                 double yFactor, double xCenter, double yCenter, int interpolation) { \
        return Resize(channels, src, srcSize, srcStep, srcROI, dst, dstStep, {0, 0, dstSize.width, dstSize.height},   \
                      xFactor, yFactor, xCenter - (srcROI.x + xCenter) * xFactor,                                     \
                      yCenter - (srcROI.y + yCenter) * yFactor, interpolation, nullptr);                              \
    }                                                                                                                 \
    IppStatus ippiResize_8u_C##channels##R(const Ipp8u* src, IppiSize srcSize, int srcStep, IppiRect srcROI,          \
                                           Ipp8u* dst, int dstStep, IppiSize dstSize, double xFactor, double yFactor, \
                                           int interpolation) {                                                       \
        return ippiResizeCenter_8u_C##channels##R(src, srcSize, srcStep, srcROI, dst, dstStep, dstSize, xFactor,      \
                                                  yFactor, 0, 0, interpolation);                                      \
    }
RESIZE_TO_CORNER(3)
RESIZE_TO_CORNER(4)
