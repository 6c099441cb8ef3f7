// The order in which the view is painted, and the sample in it.
#include "editor/EditorPainter.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/Rects.h"
#include "core/SysTools.h"
#include "editor/EditorParts.h"
#include "graphics/DIBmp.h"

namespace {

// How strongly waveform and spectrum are drawn, up to 256. When both are shown, the waveform takes over where single
// frames come into view.
struct TSampleAlphas {
    int Wave = 0, Spectrum = 0;

    TSampleAlphas(const TMEnvEditor& editor) {
        if (!editor.Sample) return;
        const bool isWave = editor.VisMode == 0;
        if (isWave)
            Wave = editor.Mouse->DragState == TuningTempo ? 160 : 256;
        else
            Spectrum = 256;
        if (!editor.DualVisMode) return;
        const double closeness = std::clamp(2 / editor.View->SamplesPerPixel, 0.0, 1.0);
        if (isWave) {
            Spectrum = 92 - Round(closeness * 92);
        } else {
            Wave = Round(closeness * 164) + 92;
            Spectrum = 256 - Round(closeness * 256);
        }
    }
    bool IsSpectrumMixed() const { return Spectrum > 0 && Spectrum < 256; }
};

TPixel Tinted(TPixel colour, uint32_t tint) {
    return TPixel(MultiplyColors(colour.Value, tint));
}

// What was painted so far, to be mixed in again over what follows.
class TBackground {
public:
    TBackground(TDIB& dib) : Target(dib), Rect(dib.GetClipRect()), Copy(Rect.Width(), Rect.Height()) {
        dib.CopyTo(*Copy, 0, 0, Rect);
    }
    void MixIn(int alpha) {
        Copy->AlphaCopyTo(Target, Rect.Left, Rect.Top, {0, 0, Rect.Width(), Rect.Height()}, alpha);
    }

private:
    TDIB& Target;
    const TRect Rect;
    TScratchDIB Copy;
};

}  // namespace

void TEditorPainter::EnvVisualPaint(TObject*) {
    if (!Editor.EnvVisual->QuickCanvas().DIB) return;
    TDIB& dib = *Editor.EnvVisual->QuickCanvas().DIB;
    if (dib.IsClipEmpty()) return;

    const TSampleAlphas alphas(Editor);
    const bool hasLane = Editor.Sample && Editor.Envelope, isLayered = hasLane || alphas.IsSpectrumMixed();
    PaintGrid(dib);
    {
        std::optional<TBackground> background;
        if (isLayered) background.emplace(dib);
        if (alphas.Spectrum > 0) PaintSpectrogram(dib);
        if (alphas.IsSpectrumMixed()) background->MixIn(256 - alphas.Spectrum);
        if (alphas.Spectrum < 256 && !hasLane) PaintLevelGradient(dib);
        if (alphas.Wave > 0) PaintWaveform(dib, alphas.Wave);
        if (isLayered) PaintRegions(dib);
        PaintLanes(dib);
        if (Editor.OnPaintGhosts) Editor.OnPaintGhosts(&Editor);
        if (hasLane) {  // the sample shines through faintly
            background->MixIn(198);
            PaintLevelGradient(dib);
        }
    }
    PaintEnvelope(dib);

    TRect selection = Editor.GetSelectionRect();
    if (selection.Width() > 0) {
        selection.Top = dib.GetClipRect().Top;
        selection.Bottom = dib.GetClipRect().Bottom;
        dib.AdjustColor(selection, Editor.Look->SelectionColor, TPixel(0x808080));
    }
    PaintNoiseBand(dib);
    PaintPlayMarkers(dib, false);
    if (Editor.Sample && !isLayered) PaintRegions(dib);
    PaintLoadHint(dib);
}

bool TEditorPainter::IsDimmed() const {
    return Editor.Frozen || !Editor.Enabled();
}

// ---- What can be hit

void TEditorPainter::Forget() {
    Points.clear();
    Regions.clear();
}

std::span<const TMEnvVisPoint> TEditorPainter::VisPoints() const {
    const size_t count = Editor.Envelope ? size_t(Editor.Envelope->Count()) : 0;
    return {Points.data(), std::min(count, Points.size())};
}

// They are painted from the last region to the first, and then the loop: what no longer exists stands at the ends.
std::span<const TWAVVisRegion> TEditorPainter::VisRegions() const {
    if (!Editor.Sample) return {};
    std::span<const TWAVVisRegion> regions = Regions;
    while (!regions.empty() && regions.front().Index >= Editor.Sample->RegionCount()) regions = regions.subspan(1);
    if (!regions.empty() && regions.back().Index == LoopIndex && !Editor.Sample->HasLoop())
        regions = regions.first(regions.size() - 1);
    return regions;
}

// ---- The sample

void TEditorPainter::PaintSpectrogram(TDIB& dib) {
    const double start = GetCounterSeconds();
    Editor.Scope->PaintSpectrogram(dib, -Editor.View->ScrollOffset, Editor.View->SamplesPerPixel, 0,
                                   Editor.View->LevelToPixel(0) + 1);
    const double time = std::clamp(GetCounterSeconds() - start, 0.0, 1.0);
    SpectrumRenderTime = 0.8 * SpectrumRenderTime + 0.2 * time;
    // Where painting takes long, the length of the view doesn't glide: it would be painted at every step.
    const int smoothing = std::abs(Editor.TimeScroller->SmoothingTime());
    Editor.TimeScroller->SetSmoothingTime(SpectrumRenderTime > 0.02 ? smoothing : -smoothing);
}

// Peaks from afar; closer, the curve through the frames fades in, and then a dot on each frame instead of the peaks.
void TEditorPainter::PaintWaveform(TDIB& dib, int alpha) {
    constexpr uint32_t tints[] = {0x907070, 0x858C8C};
    const double perPixel = Editor.View->SamplesPerPixel;
    const int center = Editor.View->LevelToPixel(0.5);
    const TPixel colour = TPixel((IsDimmed() ? Editor.Look->DimWaveColor : Editor.Look->WaveColor).Value | 0xFF000000);
    const bool isStereo = Editor.Sample->Channels == 2;
    const int first = Editor.ScopeStereo == 3 ? 1 : 0, last = Editor.ScopeStereo == 2 ? 0 : 1;

    // Calls paint (colour, alpha, channel) for each channel shown, or once for all together.
    const auto forChannels = [&](bool apart, int strength, int strengthApart, auto paint) {
        if (!apart) return paint(colour, strength, THQWAVScope::AllChannels);
        for (int channel = first; channel <= last; channel++)
            paint(Tinted(colour, tints[channel]), strength * strengthApart >> 8, channel);
    };
    const int dots = perPixel < 0.15 ? Round((0.15 - std::max(perPixel, 0.1125)) * 6826.6665) : 0;
    forChannels(isStereo && Editor.ScopeStereo > 0, (256 - dots) * alpha >> 8, 144, [&](TPixel c, int a, int channel) {
        Editor.Scope->PaintPeaks(dib, -Editor.View->ScrollOffset, perPixel, center, center, c, a, channel);
    });
    if (perPixel < 0.4) {
        const int strength = Round((0.4 - std::max(perPixel, 0.3)) * 2560) * alpha >> 8;
        forChannels(isStereo, strength, 180, [&](TPixel, int a, int channel) {
            const TPixel stem = OpaquePixelOf(Editor.Look->StemColor);
            Editor.Scope->PaintLine(dib, -Editor.View->ScrollOffset, perPixel, center, center, stem, a, channel);
        });
    }
    if (dots > 0) {
        const double radius = std::max(0.25 / perPixel, 2.0);
        forChannels(isStereo, dots * alpha >> 8, 180, [&](TPixel c, int a, int channel) {
            Editor.Scope->PaintDots(dib, -Editor.View->ScrollOffset, perPixel, center, center, radius, c, a, channel);
        });
    }
}

// ---- Curves

void TEditorPainter::PaintLanes(TDIB& dib) {
    constexpr uint32_t colours[TEditVol::NumMaps] = {0xFFFF70C5, 0xFFFFB870, 0xFFA8FF70, 0xFF7EBEFF};
    if (!Editor.AmpMaps.HasMaps()) return;
    for (int i = 0; i < TEditVol::NumMaps; i++) {
        const TVolMap& map = Editor.AmpMaps.Map(i);
        if (&map == Editor.Envelope || map.IsDefault()) continue;
        TEnvelopePainter(Editor, dib, map, LanePoints).PaintAsLane(TPixel(colours[i]));
    }
}

void TEditorPainter::PaintEnvelope(TDIB& dib) {
    if (Editor.Envelope) TEnvelopePainter(Editor, dib, *Editor.Envelope, Points).Paint();
}

// ---- What lies on top

void TEditorPainter::PaintNoiseBand(TDIB& dib) {
    if (!Editor.ViewNoise || Editor.VisMode != 0) return;
    const int top = Editor.View->LevelToPixel((Editor.NoiseLevel + 1) * 0.5);
    const int bottom = Editor.View->LevelToPixel((1 - Editor.NoiseLevel) * 0.5) + 1;
    dib.AdjustColor({0, top, Editor.EnvVisual->Width(), bottom}, Editor.Look->NoiseColor, TPixel(0x808080));
}

void TEditorPainter::PaintPlayMarkers(TDIB& dib, bool behind) {
    for (const TPlayMarker& marker : Editor.Markers->List)
        if ((marker.Kind == 0) == behind) Editor.Markers->Paint(marker, dib, Editor.Markers->GetRect(marker));
}

void TEditorPainter::PaintLoadHint(TDIB& dib) {
    if (!Editor.Look->ShowLoadHint || (Editor.Sample && !Editor.Sample->IsEmpty())) return;
    const int margin = Editor.EnvVisual->Metrics().Scale(3);
    TRect rect = {0, margin, Editor.EnvVisual->Width(), Editor.EnvVisual->Height() - margin};
    dib.DrawText(Editor.Look->Fonts[3], L"Click to load a sample", rect, QFT_Center | QFT_Bottom, TPixel(0xFFFFFFFF),
                 40);
}

// ---- The overview in the time scroll bar. The part that the view shows, below the handle, is the brighter one.

void TEditorPainter::TimeScrollerPaintKnob(TObject*, TQuickControlCanvasEx& canvas, TRect rect, int part, int) {
    Editor.TimeScroller->PaintDefaultPart(part);
    if (!Editor.Sample || Editor.Sample->IsEmpty() || !canvas.DIB || part >= 0) return;
    TDIB& dib = *canvas.DIB;
    const TRect clip = dib.GetClipRect();
    // From the bar's pixels to those of the part
    const int shift = part == spHandle ? Editor.TimeScroller->HandleStart() : 0;
    InflateRectBy(rect, -Editor.Metrics().LineWidth);
    if (dib.IntersectClipRect(rect)) {
        const int from = Editor.TimeScroller->ValueToPixel(0) - shift,
                  to = Editor.TimeScroller->ValueToPixel(Editor.View->TotalTime) - shift;
        const TColor colour = BrightenColor(Editor.TimeScroller->Color(), part == spHandle ? 136 : 20);
        if (to > from) Editor.Scope->PaintWave(dib, {from, rect.Top, to, rect.Bottom}, OpaquePixelOf(colour));
        if (Editor.HasSelection()) {
            TRect selection = Editor.GetScrollerSelectionRect();
            OffsetRectBy(selection, -shift, 0);
            dib.AdjustColor(selection, Editor.Look->SelectionColor, TPixel(0x808080));
        }
        for (const TPlayMarker& marker : Editor.Markers->List) {
            if (marker.Kind != TPlayMarker::Cursor) continue;
            const int at = Editor.TimeScroller->ValueToPixel(marker.Pos1) - shift;
            Editor.Markers->Paint(marker, dib, {at, rect.Top, at + 1, rect.Bottom});
        }
    }
    dib.SetClipRect(clip);
}
