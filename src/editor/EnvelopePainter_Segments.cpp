// The curve from point to point, the area under it, and the handles of its tensions.
#include <algorithm>
#include <cmath>
#include <utility>

#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"

constexpr int Margin = 32;     // how far handles reach into the view from outside
constexpr int ClipMargin = 3;  // columns before the clip rectangle that the first ones inside join to
constexpr int FillShare = 19;  // of the curve's colour, in 256, is added to the area

// Segment i runs from point i - 1 to point i and takes its shape and held state from the latter.
// Points must already be placed, one entry for each point of the envelope.
void TEnvelopePainter::PaintSegments() {
    const bool isLane = LaneColour != TPixel();
    const TPixel* colours = Envelope.Enabled ? Editor.Look->EnvColors : Editor.Look->DimEnvColors;
    const int hot = Editor.Mouse->HotKind >= 1 ? HoverPoint : -1;
    for (int i = 1; i < int(Points.size()); i++) {
        const TMEnvVisPoint &from = Points[size_t(i - 1)], &to = Points[size_t(i)];
        // Skipping leaves IsFirstSegment alone, so the first segment that does get painted still
        // fills its own first column.
        if (to.X < -Margin || from.X >= Width + Margin) continue;
        const TPixel colour = isLane ? LaneColour : colours[IsInHeldSection(i) ? 2 : i == hot ? 1 : 0];
        const bool isFilled = !isLane && Envelope.Enabled;
        const TSegment segment = {Envelope.Points[size_t(i)],
                                  i,
                                  from.X,
                                  from.Y,
                                  to.X,
                                  to.Y,
                                  colour,
                                  isFilled ? TPixel(ScaleColor(colour.Value, FillShare)) : TPixel()};
        // Points at the same X go to PaintJump, because PaintCurve divides by the length.
        if (segment.X0 < segment.X1)
            PaintCurve(segment);
        else
            PaintJump(segment);
        IsFirstSegment = false;
        if (!isLane && Editor.PointsVisible) PaintHandle(segment, i == hot);
    }
}

void TEnvelopePainter::PaintCurve(const TSegment& s) {
    const int first = int(std::max<double>(s.X0, Clip.Left - ClipMargin));
    const int last = int(std::min<double>(s.X1, Clip.Right + ClipMargin));
    if (first > last) return;
    const double length = s.X1 - s.X0, rise = s.Y1 - s.Y0;
    // Steps may be narrower than a pixel: then each column spans all that it passes.
    const bool isStepped = s.Shape.Shape == esPulse || s.Shape.Shape == esWave;
    const int steps = isStepped ? Envelope.StepCount(s.Index) : 0;
    // Several samples per column keep narrow steps from being missed: 100 steps over 50 pixels
    // take 58 samples, while 4 steps over 1000 pixels round to 0 and are raised to 1.
    const int samples = steps > 0 ? int(std::clamp(std::nearbyint(steps * 29 / length), 1.0, 77.0)) : 1;

    // The first curve, or one after a jump, restarts the span at its own start; others join the
    // column before.
    if (std::exchange(IsSpanFresh, false)) Span.Update(float(s.Y0), float(s.Y0), CurveWidth, wsRestart);
    for (int x = first; x <= last; x++) {
        double low = 1, high = 1;
        const double end = x + 1 - s.X0;  // the column's right edge counts
        // A column whose right edge reaches the end keeps the value 1 and so lands exactly on Y1.
        // From X0 = 10 to X1 = 14, column 10 samples at 0.25 and column 13 is already at the end.
        if (end < length) {
            low = 1e9, high = -1e9;
            for (int j = 0; j < samples; j++) {
                const double place = (end + (j - (samples - 1) / 2.0) / samples) / length;
                const double value = SegmentCurve(s.Shape, std::clamp(place, 0.0, 1.0));
                low = std::min(low, value);
                high = std::max(high, value);
            }
        }
        if (Wave) Wave->PaintTo(x + 1, s.Y0 + (low + high) * 0.5 * rise);
        Span.Update(float(s.Y0 + low * rise), float(s.Y0 + high * rise), CurveWidth, 0);
        TPixel line = s.Colour, fill = s.FillColour;
        AdjustColumn(x, line, fill);
        // Neighbouring segments share the column of their common point. The fill is additive, so
        // filling it twice would leave a brighter stripe; the later segment leaves it to the
        // earlier one.
        if (x > s.X0 || IsFirstSegment) FillToZero(x, Span.Lo, Span.Hi, fill);
        DrawSoftVLine(Dib, x, Span, line);
    }
}

void TEnvelopePainter::PaintJump(const TSegment& s) {
    if (s.X1 < Clip.Left - ClipMargin || s.X1 > Clip.Right + ClipMargin) return;
    const int x = int(s.X1);
    if (Wave) Wave->PaintTo(x + 1, s.Y1);
    const float top = float(std::min(s.Y0, s.Y1)), bottom = float(std::max(s.Y0, s.Y1));
    TPixel line = s.Colour, fill = s.FillColour;
    AdjustColumn(x, line, fill);
    if (IsFirstSegment) FillToZero(x, top, bottom, fill);
    DrawSoftVLine(Dib, x, top, top, bottom, bottom, line);
    // The next curve must start at its own Y0, not join the column from before the jump.
    IsSpanFresh = true;
}

// A handler may recolour the column by its time. A fill of 0 that it leaves alone still means no
// fill.
void TEnvelopePainter::AdjustColumn(int x, TPixel& line, TPixel& fill) {
    if (!Editor.OnAdjustColumn) return;
    TColor lineColour = line.Value, fillColour = fill.Value;
    Editor.OnAdjustColumn(&Editor, Editor.View->PixelToTime(x), lineColour, fillColour);
    line = TPixel(lineColour);
    fill = TPixel(fillColour);
}

void TEnvelopePainter::FillToZero(int x, float top, float bottom, TPixel colour) {
    if (colour == TPixel()) return;
    float from = float(ZeroRow), to = float(ZeroRow);
    // Y grows downwards. With ZeroRow at 100, a curve over rows 40 to 42 fills from 42.5 to 100,
    // and one that starts at 130 fills from 100 to 129.5. A column that crosses the zero row gets
    // no fill.
    if (bottom <= float(ZeroRow))
        from = std::min(from, bottom + 0.5f);
    else if (top >= float(ZeroRow))
        to = std::max(to, top - 0.5f);
    else
        return;
    Dib.SetPixelMode(TPixelMode::Add);
    DrawSoftVLine(Dib, x, from, from, to, to, colour);
    Dib.SetPixelMode(TPixelMode::Normal);
}

// ---- Handles

void TEnvelopePainter::PaintHandle(const TSegment& s, bool isHot) {
    const double x = (s.X0 + s.X1) * 0.5;
    if (s.Shape.Shape == esHold || x < -Margin || x >= Width + Margin) return;
    // Symmetric shapes pass the middle.
    constexpr uint8_t symmetric[] = {esDoubleCurve, esStairs,       esSmoothStairs, esPulse,
                                     esWave,        esDoubleCurve2, esDoubleCurve3};
    const bool isSymmetric = std::ranges::find(symmetric, s.Shape.Shape) != std::end(symmetric);
    const double y = s.Y0 + (isSymmetric ? 0.5 : SegmentCurve(s.Shape, 0.5)) * (s.Y1 - s.Y0);

    TMEnvVisPoint& point = Points[size_t(s.Index)];
    point.HandleX = std::nearbyint(x);
    point.HandleY = std::nearbyint(y);
    const double room = std::max(std::hypot(x - s.X0, y - s.Y0), std::hypot(x - s.X1, y - s.Y1));
    // The room is the distance to the farther end. Below 11 pixels the handle fades by 0.2 a
    // pixel: 0.4 is left at 8 pixels, nothing at 6.
    const float alpha = point.Alpha * float(room < 11 ? 1 - (11 - room) * 0.2 : 1);
    if (alpha <= 0) return;
    const float scale = Metrics.ScaleFactor;
    // The hot handle is a disc that grows with the tension, with a radius of 4.9 at tension 1 and
    // scale 1; otherwise it is a ring from 3 to 4.
    const float radius = (isHot ? std::fabs(s.Shape.Tension) * 1.9f + 2.5f : 3.5f) * scale + 0.5f;
    Dib.FillCircle(float(x), float(y), isHot ? 0 : radius - scale, radius, s.Colour, alpha);
}
