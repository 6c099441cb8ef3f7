/*
 * Shows a sample as a waveform or spectrogram, with the marks of its regions and loop. Paint
 * leaves the work to OnPaint if that is set; otherwise RenderContent draws the wave first and the
 * marks over it. The sample is only borrowed, so its owner must detach it before freeing it.
 */
#include "editor/HQWAVScope.h"

#include <algorithm>

#include "core/AllTools.h"
#include "editor/EditorColors.h"

// ---- TCustomWAVScope

TCustomWAVScope::TCustomWAVScope() {
    ControlStyle.Put(csOpaque, true);
}

void TCustomWAVScope::Detach(bool refresh) {
    Sample = nullptr;
    if (refresh) Invalidate();
}

void TCustomWAVScope::Paint() {
    if (!QuickCanvas().DIB) return;
    if (OnPaint)
        OnPaint(this);
    else
        RenderContent();
}

// ---- THQWAVScope

void THQWAVScope::SetSpectrumMode(int mode) {
    FSpectrumMode = mode;
    // Resize also chooses the FFT size, which depends on the mode, so it is called although the
    // height is the same.
    Resize();
    Invalidate();
}

void THQWAVScope::Resize() {
    TCustomWAVScope::Resize();
    // A height of 200 gives 301 bands in mode 1; other modes get 0.
    SetFFTSize(FSpectrumMode == 1 ? std::min(3 * (Height() + 1) / 2, 2048) : 0);
}

void THQWAVScope::RenderContent() {
    if (!Sample) return;
    TDIB& dib = *QuickCanvas().DIB;
    const TRect all = {0, 0, Width(), Height()};
    PaintWave(dib, all, OpaquePixelOf(LineColor()));
    PaintRegions(dib, all);
}

void THQWAVScope::PaintWave(TDIB& target, const TRect& rect, TPixel color) {
    if (!Sample || rect.Width() <= 0 || rect.Height() <= 0) return;
    const double samplesPerPixel = double(Sample->Length) / rect.Width();
    if (FSpectrumMode != 0) return PaintSpectrogram(target, rect.Left, samplesPerPixel, rect.Top, rect.Height());
    const int half = (rect.Height() - 1) / 2;
    PaintPeaks(target, rect.Left, samplesPerPixel, rect.Top + half, half, color);
}

// ---- Regions

// A corner that points to the right, or to the left with a negative size.
static void DrawMarkTriangle(TDIB& target, int x, int y, int size, TPixel color) {
    const int count = std::abs(size);
    for (int row = 0; row <= count; ++row) {
        const int length = count - row;
        // Either way x is the column of the upright side: at x = 20, a row of 3 pointing left
        // covers 18 to 20.
        const int from = size > 0 ? x : x - length + 1;
        target.FillRect({from, y + row, from + length, y + row + 1}, color);
        if (row > 0) target.BlendPixelProc(size > 0 ? x + length : x - length, y + row, color, 256 / 3);
    }
}

void THQWAVScope::DrawRegionMark(TDIB& target, const TRect& rect, int start, int end, TPixel color) {
    if (start < 0) return;
    // The length must not be 0 here; PaintRegions sees to that.
    const auto column = [&](int64_t frame) { return int(MulDiv64(rect.Width(), frame, Sample->Length)); };
    const bool hasEnd = end != MarkerEnd;
    // The end frame is included: with 1000 frames over 100 pixels, frames 100 to 199 cover columns
    // 10 to 19. Widening before the addition keeps a large end from overflowing.
    const int x0 = rect.Left + column(start), x1 = hasEnd ? rect.Left + column(int64_t(end) + 1) - 1 : x0;
    // The colour picks the style: the first one gets lines over the full height, the others
    // corners at the top.
    if (color != RegionColors[0]) {
        const double scale = Metrics().ScaleFactor;
        const int size = std::clamp(rect.Height() >> 4, Round(3 * scale - 0.5), Round(5 * scale - 0.5));
        if (hasEnd) DrawMarkTriangle(target, x1, rect.Top, -size, BrightenPixel(color, -40));
        DrawMarkTriangle(target, x0, rect.Top, size, color);
        return;
    }
    constexpr int lineAlpha = 220, tintAlpha = 20;
    target.FillRect({x0, rect.Top, x0 + 1, rect.Bottom}, color, lineAlpha);
    if (!hasEnd) return;
    target.FillRect({x1, rect.Top, x1 + 1, rect.Bottom}, color, lineAlpha);
    const TRect inside = {x0 + 1, rect.Top, x1, rect.Bottom};
    // Lines in adjacent columns leave nothing between them to tint.
    if (inside.Width() <= 0) return;
    if (ControlState.Has(csPaintCopy)) return target.FillRect(inside, color, tintAlpha);
    target.SetPixelMode(TPixelMode::Add);
    target.FillRect(inside, TPixel(ScaleColor(color.Value, tintAlpha)));
    target.SetPixelMode(TPixelMode::Normal);
}

void THQWAVScope::PaintRegions(TDIB& target, const TRect& rect) {
    if (!Sample || Sample->IsEmpty()) return;
    // The mask keeps the kind within the eight colours, so 9 becomes 1.
    for (const TWAVRegion& region : Sample->Regions)
        DrawRegionMark(target, rect, region.SampleStart, region.SampleEnd, RegionColors[region.Kind & 7]);
    // Drawn last, so the loop lies over the regions.
    DrawRegionMark(target, rect, Sample->Loop.SampleStart, Sample->Loop.SampleEnd, RegionColors[0]);
}
