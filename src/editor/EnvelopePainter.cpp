// Where the points of a curve are, and what is painted at them.
#include "editor/EnvelopePainter.h"

#include <algorithm>
#include <cmath>

#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"
#include "kelvara/IAggRenderer.h"

// Works out where the points of a curve lie in pixels and paints it there. Paint has PlacePoints
// fill the vector that is shared with the painter's creator, and the later steps take their
// positions from it: flags, loop band, segments and at last the points, with the alpha that
// FadeCrowds has stored. While a wheel is held, ApplyHeldWheel bends times and values during
// placing, and IsInHeldSection selects the colour. PaintAsLane is a shorter path, with places and
// segments alone.
constexpr int Margin = 32;  // how far points reach into the view from outside

TEnvelopePainter::TEnvelopePainter(TMEnvEditor& editor, TDIB& dib, const TCustomMEnvelope& envelope,
                                   std::vector<TMEnvVisPoint>& points)
    : Editor(editor),
      Dib(dib),
      Envelope(envelope),
      Points(points),
      Metrics(editor.EnvVisual->Metrics()),
      Clip(dib.GetClipRect()),
      Width(editor.EnvVisual->Width()),
      Height(editor.EnvVisual->Height()),
      CurveWidth(editor.Look->CurveWidth),
      ZeroRow(editor.View->LevelToPixel(editor.Look->ZeroLevel)) {}

void TEnvelopePainter::Paint() {
    const TEditorMouse& mouse = *Editor.Mouse;
    HoverPoint = mouse.PointDragging ? mouse.HotPoint : -1;
    PlacePoints();
    // The steps below read the first and the last point, so an empty curve has to stop here.
    if (Points.empty()) return;
    PaintMarkerFlags();
    FadeCrowds();
    PaintLoopBand();
    if (const auto* lfo = Editor.EditMode == emLFO ? dynamic_cast<const TMLFO*>(&Envelope) : nullptr) {
        const bool isDragged = mouse.PointDragging && mouse.HotKind == LFOPhase;
        const TPixel colour = isDragged ? BrightenPixel(Editor.Look->ShadeColor, 48) : Editor.Look->ShadeColor;
        Wave.emplace(Dib, *lfo, Editor.View->TimeToPixel(Envelope.Points[0].Delta), Clip.Left - 3,
                     Editor.View->LevelToPixel(0.5), uint32_t(lfo->SpeedToPhaseInc(Editor.View->TimePerPixel / 2)),
                     colour);
    }
    PaintSegments();
    if (Wave) Wave->PaintTo(Clip.Right, Points.back().Y);
    if (Editor.PointsVisible) PaintPoints();
}

void TEnvelopePainter::PaintAsLane(TPixel colour) {
    LaneColour = colour;
    // A width of 1.5 becomes 0.5, and anything up to 0.5 becomes 0. The member itself is changed,
    // so a second call on the same painter would thin the line again.
    CurveWidth = std::max((CurveWidth + 0.5f) * 0.5f - 0.5f, 0.0f);
    PlacePoints();
    PaintSegments();
}

// ---- Places

void TEnvelopePainter::PlacePoints() {
    Points.resize(size_t(Envelope.Count()));
    double time = 0;
    for (int i = 0; i < Envelope.Count(); i++) {
        double delta = Envelope.Points[size_t(i)].Delta, value = Envelope.Points[size_t(i)].Value;
        ApplyHeldWheel(i, delta, value);
        // Deltas are distances from the point before, so stretching one of them moves all later
        // points along.
        time += delta;
        // Comes after the held wheel, which can push a value out of the range.
        value = std::clamp(value, Envelope.MinValue, Envelope.MaxValue);
        TMEnvVisPoint& point = Points[size_t(i)] = {};
        // Rounded before the scroll offset is taken off, so the distances between points stay the
        // same while the view scrolls. It remains a double, since far points can lie beyond the
        // range of int.
        point.X = std::nearbyint(time * Editor.View->PixelsPerTime) - double(Editor.View->ScrollOffset);
        point.Y = Editor.View->LevelBaseRow - value * Editor.View->PixelsPerLevel;
    }
}

// While a wheel is held the curve is shown as it will play.
void TEnvelopePainter::ApplyHeldWheel(int i, double& delta, double& value) const {
    const int wheel = Editor.Mouse->ActiveWheelTag;
    const auto* envelope = wheel >= 0 ? dynamic_cast<const TMEnvelope*>(&Envelope) : nullptr;
    if (!envelope) return;
    // With AttackEnd 1 and LoopEnd 3, wheel 0 stretches points 0 and 1, wheel 1 points 2 and 3,
    // and wheel 3 those from 4 on. Wheel 2 shifts the values of all points behind AttackEnd by
    // their weight. Without a LoopEnd, wheel 1 reaches to the last point and wheel 3 does nothing.
    const int sustain = Envelope.LoopEnd;
    if (i <= Envelope.AttackEnd) {
        if (wheel == 0) delta *= envelope->Factors[0];
    } else if (wheel == 1 && (sustain >= i || sustain < 0)) {
        delta *= envelope->Factors[1];
    } else if (wheel == 2) {
        value += Envelope.Points[size_t(i)].Weight * envelope->Factors[2];
    } else if (wheel == 3 && sustain >= 0 && sustain < i) {
        delta *= envelope->Factors[3];
    }
}

bool TEnvelopePainter::IsInHeldSection(int i) const {
    const int wheel = Editor.Mouse->ActiveWheelTag, sustain = Envelope.LoopEnd;
    if (wheel < 0) return false;
    if (i <= Envelope.AttackEnd) return wheel == 0;
    if (sustain >= i || sustain < 0) return wheel == 1 || (wheel == 2 && sustain >= 0);
    return wheel == 2 || wheel == 3;
}

// Points fade from five neighbours within three pixels on, until nothing is left at 32.
void TEnvelopePainter::FadeCrowds() {
    constexpr double reach = 3;
    constexpr size_t most = 32;
    // The window's two ends just move forward, so the whole pass takes linear time. This relies on
    // X not falling from one point to the next.
    size_t first = 0, end = 0;
    for (size_t i = 0; i < Points.size(); i++) {
        while (Points[first].X < Points[i].X - reach) first++;
        // Keeps end beyond i, as the unsigned count of right neighbours would wrap around
        // otherwise.
        end = std::max(end, i + 1);
        while (end < Points.size() && Points[end].X <= Points[i].X + reach) end++;
        const size_t neighbours = std::min(i - first, most) + std::min(end - i - 1, most);
        // Four neighbours still give 1, 18 give 1 - 14 / 28 = 0.5, and 32 give 0.
        Points[i].Alpha = std::clamp(1 - (float(neighbours) - 4) / 28, 0.0f, 1.0f);
    }
}

// ---- Markers

void TEnvelopePainter::PaintMarkerFlags() {
    const int lineHeight = Metrics.Scale(17);
    double stackEnd = -1e9;
    for (int i = 0; i < Envelope.Count(); i++) {
        const int stepMark = Envelope.Points[size_t(i)].StepMark;
        const bool has[] = {i == Envelope.AttackEnd, i == Envelope.LoopStart, i == Envelope.LoopEnd, stepMark != 0};
        if (std::ranges::find(has, true) == std::end(has)) continue;
        const double x = Points[size_t(i)].X;
        // FlagBottom outlasts the loop's turn. At scale 1 flags at x = 100 set stackEnd to 110: a
        // point at 108 stacks its flags higher, one at 111 starts at the bottom again.
        if (x > stackEnd) FlagBottom = Height;  // else above those of the point before
        // Converting a double that doesn't fit an int is undefined, so far points are limited
        // first.
        const int left = int(std::clamp(x, -1e6, 1e6));
        int poleEnd = 0;
        for (int k = 0; k < 4; k++) {
            if (!has[k]) continue;
            // The pole reaches down to the top of the lowest flag, even when the stack has wrapped
            // to the bottom in between.
            poleEnd = std::max(poleEnd, FlagBottom - Metrics.Scale(15) + 1);
            // Step marks continue the numbers of the three markers: mark 1 gets glyph 3.
            PaintMarkerFlag(left, k < 3 ? k : stepMark + 2);
            FlagBottom -= lineHeight;
            if (FlagBottom < lineHeight) FlagBottom = Height;
        }
        Dib.FillRect({left, 0, left + 1, poleEnd}, Editor.Look->ShadeColor);
        stackEnd = FlagBottom < Height ? x + Metrics.Scale(10) : stackEnd;
    }
}

void TEnvelopePainter::PaintMarkerFlag(int left, int glyph) {
    const int right = left + Metrics.Scale(9), bottom = FlagBottom, top = bottom - Metrics.Scale(15);
    if (!Dib.IntersectsClipRect({left - Metrics.Scale(1), top, right + 1, bottom})) return;
    const double slope = (bottom - top) * 0.4;
    IAggRenderer& path = *Dib.GetRenderer();
    Dib.TranslateRenderer();
    path.SetFillColor(ColorOf(Editor.Look->ShadeColor) | 0xFF000000);
    path.BeginPath();
    path.MoveTo(left, top);
    path.CubicTo(right, top + slope / 2, right, top + slope / 2, right, top + slope);
    path.LineTo(right, bottom - slope);
    path.CubicTo(right, bottom - slope / 2, right, bottom - slope / 2, left, bottom);
    path.ClosePath();
    path.DrawPath(aggFillPath);
    TRect rect = {left - Metrics.Scale(1), top, right, bottom};
    const wchar_t text[] = {wchar_t(0xF0A3 + glyph)};
    Dib.DrawText(Editor.Look->Fonts[2], {text, 1}, rect, QFT_Center | QFT_VCenter,
                 BrightenPixel(Editor.Look->ShadeColor, -112), 256);
}

void TEnvelopePainter::PaintLoopBand() {
    const int end = Envelope.LoopEndIndex(), start = Envelope.LoopStart;
    // Start and end may be the same point; the added column below then still gives a band one
    // pixel wide.
    if (end < 0 || end >= int(Points.size()) || start < 0 || start > end) return;
    const auto column = [&](int i) { return int(std::clamp(Points[size_t(i)].X, -1e6, 1e6)); };
    Dib.AdjustColor({column(start), Clip.Top, column(end) + 1, Clip.Bottom}, TPixel(0x80808A80), TPixel(0x80808080));
}

// ---- Points

void TEnvelopePainter::PaintPoints() {
    const TPixel* colours = Envelope.Enabled ? Editor.Look->PointColors : Editor.Look->DimPointColors;
    const float scale = Metrics.ScaleFactor;
    const int hot = Editor.Mouse->HotKind == 0 ? HoverPoint : -1;
    for (int i = 0; i < int(Points.size()); i++) {
        const TMEnvVisPoint& point = Points[size_t(i)];
        if (point.X < -Margin || point.X >= Width + Margin) continue;
        const bool isHot = i == hot;
        // The following point is asked as well, so that the point where the held section begins is
        // coloured, too. One index past the last is fine, since IsInHeldSection compares numbers
        // and reads no point.
        const TPixel colour = colours[IsInHeldSection(i) || IsInHeldSection(i + 1) ? 2 : isHot ? 1 : 0];
        float alpha = point.Alpha;
        if (isHot && Editor.Look->HotGlow > 0 && Editor.Look->PointStyle != 1) {
            const TRect& margins = Editor.View->ViewMargins;
            if (Dib.IntersectClipRect({margins.Left, margins.Top, Width - margins.Right, Height - margins.Bottom}))
                Dib.FillArc(float(point.X), float(point.Y), 7 * scale, 12 * scale, colour, Editor.Look->HotGlow, false);
            // The glow was limited to the area inside the margins. The full clip has to return
            // before this disc and the next points are painted.
            Dib.SetClipRect(Clip);
            // The hot point is shown in full even where a crowd has faded it.
            alpha = 1;
        }
        if (alpha > 0) PaintPoint(point.X, point.Y, colour, isHot ? 3.55f : 2.65f, alpha);
    }
}

void TEnvelopePainter::PaintPoint(double x, double y, TPixel colour, float radius, float alpha) {
    const auto disc = [&](float inner, float outer, TPixel ink, float strength) {
        Dib.FillCircle(float(x), float(y), inner, outer, ink, strength);
    };
    const auto size = [&](float more) { return (radius + more) * Metrics.ScaleFactor + 0.5f; };
    const auto darker = [&](int share) { return TPixel(ScaleColor(colour.Value, share)); };
    switch (Editor.Look->PointStyle) {
        case 1:
            disc(size(1.55f), size(2.65f), colour, alpha);
            disc(0, size(1.55f), colour, alpha * 0.3f);
            break;
        case 2:
            disc(0, size(0.6f), colour, alpha);
            disc(0, size(-0.55f), darker(48), alpha);
            break;
        default:
            // The larger dark disc goes first and the coloured one covers its middle, which leaves
            // a rim: at scale 1 and radius 2.65 the discs measure 3.65 and 2.65.
            disc(0, size(0.5f), darker(32), alpha);
            disc(0, size(-0.5f), colour, alpha);
    }
}
