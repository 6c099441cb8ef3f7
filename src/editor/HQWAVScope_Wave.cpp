// Waveforms: the peaks of many frames, the curve through single ones, the frames themselves.
#include <algorithm>
#include <cmath>

#include "dsp/SoundProcs.h"
#include "editor/HQWAVScope.h"
#include "graphics/SoftLines.h"
#include "sample/DSP_Resample.h"

// Columns left of the clip rectangle are passed over, but for one.
static int64_t SkippedColumns(const TDIB& target, int64_t x) {
    return std::max<int64_t>(target.GetClipRect().Left - 1 - x, 0);
}

// The channel that is meant: one of two, or all of them.
static int ChannelMode(const TWAVSample& sample, int channel) {
    return sample.Channels == 2 && (channel == 0 || channel == 1) ? channel : BothChannels;
}

// Each half pixel is the range of its frames, drawn softly over the two columns that it touches: that is smoother than
// whole columns, and doesn't flicker while the view scrolls or zooms by fractions.
void THQWAVScope::PaintPeaks(TDIB& target, int64_t x, double samplesPerPixel, double centerY, double scale,
                             TPixel color, int alpha, int channel) {
    const TRect& clip = target.GetClipRect();
    if (!Sample || Sample->IsEmpty() || !(samplesPerPixel > 0) || x >= clip.Right) return;
    const int mode = ChannelMode(*Sample, channel);
    const int curve = FancyPeaks ? SoftCurve : 0;
    const double halfColumn = samplesPerPixel / 2, rowsPerUnit = scale / 16383;
    const int block = std::abs(MipMapBlock);
    const TWAVMipMap* const blocks =
        block > 0 && halfColumn >= block * 5 / 4 ? Sample->GetMipMap(block, mode) : nullptr;
    // The frames at the edges of each range are too far apart to be read from a file for every picture.
    const bool wholeBlocks = (MipMapBlock < 0 || !Sample->IsInMemory()) && halfColumn >= 3 * block;

    const int last = Sample->Length - 1;
    const auto boundary = [&](int64_t k) { return std::max(std::nearbyint(double(k) * halfColumn - 0.5), 0.0); };
    TWaveSpan span;
    const auto addFrames = [&](double from, double to, int flags) {
        const int count = int(std::clamp(to - from, 1.0, double(Sample->Length)));
        const int first = int(std::min(from, double(last - count + 1)));
        TMinMax range;
        WAVRangeMinMax(*Sample, first, count, mode, range, blocks, wholeBlocks);
        if (range.Min > range.Max) range = {0, 0};  // no number among them, or unreadable
        span.UpdateEx(float(centerY - range.Min * rowsPerUnit), float(centerY - range.Max * rowsPerUnit), -1, flags);
    };

    const int64_t skipped = SkippedColumns(target, x);
    int64_t k = 2 * skipped;
    addFrames(boundary(k), boundary(k) + 1, wsRestart);
    for (int64_t place = 2 * (x + skipped) - 1; place < 2 * int64_t(clip.Right); ++place, ++k) {  // in half columns
        const double from = boundary(k);
        if (from > last) break;
        addFrames(from, boundary(k + 1), 0);
        TWaveSpan drawn = span;
        if (FancyPeaks) drawn.PrevLo = drawn.PrevHi = float(centerY);
        const int column = int(place >> 1), second = place & 1 ? alpha / 2 : 0;
        const auto draw = [&](int at, int strength) {
            DrawSoftVLine(target, at, drawn, color, curve, SoftAlphaCurves[size_t(curve)][size_t(strength)]);
        };
        if (second > 0) draw(column + 1, second);
        if (alpha > second) draw(column, alpha - second);
    }
}

void THQWAVScope::PaintLine(TDIB& target, int64_t x, double samplesPerPixel, double centerY, double scale, TPixel color,
                            int alpha, int channel) {
    const TRect& clip = target.GetClipRect();
    if (!Sample || Sample->IsEmpty() || !(samplesPerPixel > 0) || x >= clip.Right) return;
    const int64_t skipped = SkippedColumns(target, x);
    const int first = int(x + skipped) - 1;  // the column of the first point
    const int count = clip.Right - first + 1;
    std::vector<float> points(size_t(count) * 2);
    TResampler resampler;
    resampler.SetSource(*Sample);
    resampler.SetSpeed(samplesPerPixel);
    resampler.Skip(double(skipped - 1));
    const int rendered = resampler.Render(points.data(), count, true);
    const int mode = ChannelMode(*Sample, channel);
    if (mode == BothChannels) StereoToMonoScaled(points.data(), points.data(), rendered, 0.5F);
    const int step = mode == BothChannels ? 1 : 2, offset = mode == 1;

    // What is too loud runs along the picture's edges.
    const float top = float(-target.GetOrigin().Y), bottom = top + float(target.GetHeight() - 1);
    TWaveSpan span;
    for (int i = 0; i < rendered; ++i) {
        const float y = std::clamp(float(centerY - points[size_t(i * step + offset)] * scale), top, bottom);
        span.UpdateEx(y, y, 0, i == 0 ? wsRestart : 0);
        if (i > 0) DrawSoftVLine(target, first + i, span, color, SoftCurve, alpha);
    }
}

void THQWAVScope::PaintDots(TDIB& target, int64_t x, double samplesPerPixel, double centerY, double scale,
                            double radius, TPixel color, int alpha, int channel) {
    const TRect& clip = target.GetClipRect();
    if (!Sample || Sample->IsEmpty() || !(samplesPerPixel > 0)) return;
    const int mode = ChannelMode(*Sample, channel), reach = Round(radius);
    const double hidden = std::max(double(clip.Left - reach) - double(x), 0.0) * samplesPerPixel;
    if (hidden >= Sample->Length) return;
    for (int i = int(hidden); i < Sample->Length; ++i) {
        const double column = double(x) + i / samplesPerPixel;
        if (column >= clip.Right + reach) break;
        float value = Sample->GetMappedSample(Sample->View, i, mode == 1);
        if (mode == BothChannels && Sample->Channels == 2)
            value = (value + Sample->GetMappedSample(Sample->View, i, 1)) / 2;
        target.FillCircle(float(column), float(centerY - value * scale), float(radius - 0.9), float(radius), color,
                          float(alpha) / 256);
    }
}
