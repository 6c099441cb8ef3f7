// What lies behind everything: the grid, and a brightness that falls along the levels.
#include <algorithm>
#include <cmath>

#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"

namespace {

enum TLineClass { lcFine, lcBeat, lcBar, lcCount };

TLineClass ClassOf(const TEditorAxis& axis, int64_t step) {
    if (axis.BarSubdivision > 0 && step % axis.BarSubdivision == 0) return lcBar;
    return step % std::max(axis.BeatSubdivision, 1) == 0 ? lcBeat : lcFine;
}

bool HasKind(const TEditorAxis& axis, std::initializer_list<int> kinds) {
    return std::ranges::find(kinds, axis.Kind) != kinds.end();
}

void FillColumn(TDIB& dib, int x, TPixel colour, int alpha = 256) {
    const TRect clip = dib.GetClipRect();
    dib.FillRect({x, clip.Top, x + 1, clip.Bottom}, colour, alpha);
}
void FillRow(TDIB& dib, int y, TPixel colour) {
    const TRect clip = dib.GetClipRect();
    dib.FillRect({clip.Left, y, clip.Right, y + 1}, colour);
}

// Calls paint (step, pixel) for each line of the time axis in the clip rectangle.
template <class T>
void ForTimeLines(const TMEnvEditor& editor, const TRect& clip, T paint) {
    const TEditorAxis& axis = editor.View->Axes[axTime];
    // Lines in every pixel are none
    if (!HasKind(axis, {0, 1, 3}) || !(editor.View->TimeToPixelLength(axis.GridStep) > 1)) return;
    int64_t step = Round64((editor.View->PixelToTime(clip.Left - 2) - axis.GridOffset) / axis.GridStep);
    for (;; step++) {
        const int x = editor.View->TimeToPixel(double(step) * axis.GridStep + axis.GridOffset);
        if (x > clip.Right) return;
        paint(step, x);
    }
}
template <class T>
void ForLevelLines(const TMEnvEditor& editor, const TRect& clip, T paint) {
    const TEditorAxis& axis = editor.View->Axes[axLevel];
    if (!HasKind(axis, {0, 3}) || !(editor.View->LevelToPixelLength(axis.GridStep) > 1)) return;
    int64_t step = Round64((editor.View->PixelToLevel(clip.Bottom) - axis.GridOffset) / axis.GridStep);
    for (;; step++) {
        const int y = editor.View->LevelToPixel(double(step) * axis.GridStep + axis.GridOffset);
        if (y < clip.Top) return;
        paint(step, y);
    }
}

}  // namespace

void TEditorPainter::PaintGrid(TDIB& dib) {
    if (Editor.View->Axes[axTime].Kind != 2) {
        dib.FillRect(dib.GetClipRect(), OpaquePixelOf(Editor.Look->GridColor));
        PaintGridLines(dib);
        PaintCrosshair(dib);
    }
    if (Editor.OnPaintGrid) Editor.OnPaintGrid(&Editor);
    PaintPlayMarkers(dib, true);
}

void TEditorPainter::PaintGridLines(TDIB& dib) {
    constexpr int lighter[lcCount] = {8, 24, 52}, darker[lcCount] = {-8, -18, -36};
    const TRect clip = dib.GetClipRect();
    const TEditorAxis &times = Editor.View->Axes[axTime], &levels = Editor.View->Axes[axLevel];
    const auto shade = [&](int amount) { return OpaquePixelOf(BrightenColor(Editor.Look->GridColor, amount)); };

    if (times.Option && times.GridStep > 0 && times.Kind != 2) {  // every other beat of the first bar
        const double beat = times.BeatSubdivision * times.GridStep;
        for (const int i : {1, 3})
            dib.FillRect(
                {Editor.View->TimeToPixel(i * beat), clip.Top, Editor.View->TimeToPixel((i + 1) * beat), clip.Bottom},
                shade(-3));
    }
    if (times.Kind == 3 && times.BeatSubdivision == 12) PaintNoteNames(dib);

    const bool isTuning = Editor.Mouse->DragState == TuningTempo;
    for (const TLineClass each : {lcFine, lcBeat, lcBar}) {
        const TPixel colour = shade((Editor.InvGrid ? darker : lighter)[each]);
        const TPixel column =
            isTuning && each != lcFine
                ? OpaquePixelOf(BlendColor(ColorOf(RegionColors[3]), Editor.Look->GridColor, each == lcBeat ? 72 : 156))
                : colour;
        const int strength = each == lcBeat ? times.BeatStrength : each == lcBar ? times.BarStrength : 0;
        ForLevelLines(Editor, clip, [&](int64_t step, int y) {
            if (ClassOf(levels, step) == each) FillRow(dib, y, colour);
        });
        ForTimeLines(Editor, clip, [&](int64_t step, int x) {
            if (ClassOf(times, step) != each) return;
            if (strength > 0) {
                FillColumn(dib, x - 1, column, strength);
                FillColumn(dib, x + 1, column, strength);
            }
            FillColumn(dib, x, column);
        });
    }
}

// Each step is a semitone.
void TEditorPainter::PaintNoteNames(TDIB& dib) {
    const TRect clip = dib.GetClipRect();
    const TEditorAxis& axis = Editor.View->Axes[axTime];
    const int bottom = Editor.EnvVisual->Height() - Editor.EnvVisual->Metrics().Scale(2);
    ForTimeLines(Editor, clip, [&](int64_t step, int x) {
        const double note =
            Editor.View->PixelToTime(x + 1) * Editor.View->TotalTime / std::max(axis.SecondStep, 0.0001);
        const int end = Editor.View->TimeToPixel(double(step + 1) * axis.GridStep + axis.GridOffset);
        TRect rect = {x, 0, end, bottom};
        dib.DrawText(Editor.Look->Fonts[0], NoteText(int(std::clamp(note, -1200.0, 1e6))), rect,
                     QFT_Center | QFT_Bottom, TPixel(0xFFFFFFFF), 80);
    });
}

// Through a point that is dragged freely.
void TEditorPainter::PaintCrosshair(TDIB& dib) {
    const TEditorMouse& mouse = *Editor.Mouse;
    const bool snaps = Editor.Snap && Editor.View->Axes[axLevel].Snappable;
    if (snaps || !mouse.PointDragging || mouse.HotKind != 0 || !Editor.Envelope) return;
    if (mouse.HotPoint < 0 || mouse.HotPoint >= Editor.Envelope->Count()) return;
    const TPixel colour = OpaquePixelOf(BrightenColor(Editor.Look->GridColor, 52));
    FillColumn(dib, Editor.View->TimeToPixel(Editor.Envelope->PointTime(mouse.HotPoint)), colour);
    FillRow(dib, Editor.View->LevelToPixel(Editor.Envelope->Points[size_t(mouse.HotPoint)].Value), colour);
}

// ---- Brightness along the levels

void TEditorPainter::BuildLevelGradient() {
    std::vector<float>& gradient = Editor.Look->LevelGradient;
    const int height = Editor.EnvVisual->Height();
    gradient.clear();
    if (height <= 1) return;
    gradient.resize(size_t(height));
    const float bend = IsDimmed() ? 4 : 1.5f;
    const int count = Editor.View->BipolarLevels ? (height + 1) / 2 : height;
    for (int i = 0; i < count; i++) {
        const float place = float(count - i) / float(std::max(count - 1, 1));
        gradient[size_t(i)] = (std::pow(bend + 1, place) - 1) * (18 / bend) - 11;
        gradient[size_t(height - 1 - i)] =
            Editor.View->BipolarLevels ? gradient[size_t(i)] : gradient[size_t(height - 1 - i)];
    }
}

void TEditorPainter::PaintLevelGradient(TDIB& dib) {
    if (!Editor.ViewGradient) return;
    if (int(Editor.Look->LevelGradient.size()) != Editor.EnvVisual->Height()) BuildLevelGradient();
    const TRect clip = dib.GetClipRect();
    dib.SetDitherOrigin(int(-Editor.View->ScrollOffset & 255), 0);  // the pattern scrolls with the rest
    const int end = std::min(clip.Bottom, int(Editor.Look->LevelGradient.size()));
    for (int y = std::max(clip.Top, 0); y < end; y++) {
        const float value = Editor.Look->LevelGradient[size_t(y)];
        dib.SetPixelMode(value >= 0 ? TPixelMode::Add : TPixelMode::Subtract);
        dib.FillDitheredRect({clip.Left, y, clip.Right, y + 1}, SetFloats3(std::fabs(value)), 256);
    }
    dib.SetPixelMode(TPixelMode::Normal);
    dib.ResetDitherOrigin();
}
