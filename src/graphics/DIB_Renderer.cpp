// How a bitmap lends its pixels, clip rectangle and origin to its vector renderer, and shapes built with it.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "graphics/AggRenderer.h"
#include "graphics/DIB.h"
#include "graphics/GradientRamp.h"
#include "graphics/QuickDispMetrics.h"

// ---- The renderer's life
IAggRenderer* TDIB::GetRenderer() {
    // From now on it may draw at any time: the pixels belong to this bitmap alone.
    BeginWrite();
    // Drawing that GDI still holds back has to reach the pixels before the renderer adds its own.
    FlushGDI();
    FExposed = true;
    if (!FRenderer) CreateRenderer();
    return FRenderer;
}

void TDIB::CreateRenderer() {
    // Releases an earlier renderer, so that calling this again replaces it. The new one starts
    // without pixels, clip or origin, and the calls below hand them over.
    FreeRenderer();
    FRenderer = NewAggRenderer();
    const double density = MainMetrics.TruePPI * 2.0 / 3;
    if (density > 96) FRenderer->SetScale(192 / density);
    AttachRenderer();
    SyncRendererClip();
    TranslateRenderer();
}

// The drawing calls pass no pixels, so this has to run again whenever the memory, size or pitch
// changes. Memory in FMemoryBits takes precedence over the image.
void TDIB::AttachRenderer() {
    if (!FRenderer) return;
    void* bits = FMemoryBits ? FMemoryBits : FImage ? FImage->Bits() : nullptr;
    // Any depth other than 32 bits attaches null instead of pixels.
    FRenderer->Attach(FBitCount == 32 ? bits : nullptr, FWidth, FHeight, FPitch);
}

// The clip rectangle counts from the origin, the renderer from the first pixel in memory: with an
// origin of 10, a left edge of -10 becomes 0.
void TDIB::SyncRendererClip() {
    if (FRenderer)
        FRenderer->SetClipBox(FClipRect.Left + FOriginX, FClipRect.Top + FOriginY, FClipRect.Right + FOriginX,
                              FClipRect.Bottom + FOriginY);
}

void TDIB::FreeRenderer() {
    if (FRenderer) FRenderer->Release();
    // Null makes a second call harmless and lets GetRenderer create a new one.
    FRenderer = nullptr;
}

// ---- Transforms
void TDIB::TranslateRenderer() {
    if (!FRenderer) return;
    // Drops any scaling and rotation too, leaving only the shift to the origin.
    FRenderer->ResetTransform();
    FRenderer->Translate(FOriginX, FOriginY);
}

// Scales around (x, y), then shifts by dx and dy, which aren't scaled themselves. The origin's
// shift is already in the transform, so the fixed point must include it: with an origin of 5, x =
// 10 and sx = 2, point 12 goes from 17 to 2, 4 and 19, which is 14 from the origin. The effect
// lasts until TranslateRenderer resets it.
void TDIB::RendererScaleAt(float x, float y, float sx, float sy, float dx, float dy) {
    IAggRenderer& r = *GetRenderer();
    const double px = double(x) + FOriginX, py = double(y) + FOriginY;
    r.Translate(-px, -py);
    r.Scale(sx, sy);
    r.Translate(px + dx, py + dy);
}

// Works like RendererScaleAt: the fixed point goes to zero, the rotation follows, and the way back
// includes the shift.
void TDIB::RendererRotateAt(float x, float y, float angle, float dx, float dy) {
    IAggRenderer& r = *GetRenderer();
    const double px = double(x) + FOriginX, py = double(y) + FOriginY;
    r.Translate(-px, -py);
    r.Rotate(angle);
    r.Translate(px + dx, py + dy);
}

// ---- Gradients
// In the order of the renderer's table, red first.
static TColorFloats Channels128(TColor c, float shade = 0) {
    // The shade counts in channel steps and leaves alpha alone: 100 with a shade of 20 gives 120 *
    // 128 = 15360. Nothing is clamped here.
    const auto channel = [shade](int byte) { return 128 * (float(byte) + shade); };
    return {channel(ColorRed(c)), channel(ColorGreen(c)), channel(ColorBlue(c)), 128 * float(c >> 24)};
}

namespace {

// Collects a whole gradient before it is copied to the renderer. The entries start out undefined,
// so ramps and repeats must cover all 256 before Use.
class TGradientTable {
public:
    static constexpr int Size = 256;

    void Ramp(int first, int count, const TColorFloats& from, const TColorFloats& to, float curve, int flags) {
        // BuildGradientRamp takes the start and the difference, not the two ends.
        TColorFloats delta = to;
        SubFloats4(delta, from);
        BuildGradientRamp(Entries + first, count, from, delta, curve, flags);
    }
    // The entry copied must already be filled.
    void Repeat(int count, int entry) { std::fill_n(Entries, count, Entries[entry]); }
    void Use(IAggRenderer& renderer, int kind) const {
        // The table is copied as raw bytes, so both types must also agree in their layout, not
        // just in size.
        static_assert(sizeof(TRampEntry) == sizeof(AggGradientEntry));
        std::memcpy(renderer.GetGradientTable(kind), Entries, sizeof Entries);
    }

private:
    TRampEntry Entries[Size];
};

}  // namespace

void TDIB::SetRendererGradient(TColor color1, TColor color2, float curve, int flags, int kind) {
    TGradientTable table;
    table.Ramp(0, table.Size, Channels128(color1), Channels128(color2), curve, flags);
    table.Use(*GetRenderer(), kind);
}

void TDIB::SetRendererGradient3(TColor color1, TColor color2, TColor color3, int split, float curve1, float curve2,
                                int flags, int kind) {
    TGradientTable table;
    // With a split of 64, the first ramp fills entries 0 to 63 and the second 64 to 255. At 0 or
    // 256 one of them is empty and the other fills the table.
    split = std::clamp(split, 0, table.Size);
    table.Ramp(0, split, Channels128(color1), Channels128(color2), curve1, flags);
    table.Ramp(split, table.Size - split, Channels128(color2), Channels128(color3), curve2, flags);
    table.Use(*GetRenderer(), kind);
}

// Both ends have the same colour and alpha and differ only in the shade added.
void TDIB::SetRendererShadeGradient(TColor color, float from, float to, float curve, int flags, int kind) {
    TGradientTable table;
    table.Ramp(0, table.Size, Channels128(color, from), Channels128(color, to), curve, flags);
    table.Use(*GetRenderer(), kind);
}

void TDIB::SetRendererGradientTail(TColor color, float from, float to, int split, float curve, int kind) {
    TGradientTable table;
    // Stops at 255, unlike the split of three colours, because the entry at the split has to exist
    // to be repeated.
    split = std::clamp(split, 0, table.Size - 1);
    table.Ramp(split, table.Size - split, Channels128(color, from), Channels128(color, to), curve, rampExponential);
    // Must follow the ramp, whose first entry it copies into all those before the split.
    table.Repeat(split, split);
    table.Use(*GetRenderer(), kind);
}

// ---- Shapes
// A disc in the fill paint with a border in the line paint. The border goes on a little below the disc, so that nothing
// shines through where they meet.
void TDIB::DrawRendererCircle(double cx, double cy, double radius, double width) {
    IAggRenderer& r = *GetRenderer();
    const double outer = radius + width, inner = radius - 0.70710678118;
    r.BeginPath();
    r.AddEllipse(cx, cy, outer, outer, true);
    // With a radius of 0.7 or less there is no inner edge, and the disc drawn afterwards covers
    // the middle.
    if (inner > 0) r.AddEllipse(cx, cy, inner, inner, false);
    r.DrawPath(aggFillWithLinePaint);
    r.BeginPath();
    r.AddEllipse(cx, cy, radius, radius, true);
    r.DrawPath(aggFillPath);
}

namespace {

// Builds a path from where the last piece ended; pieces without extent are left out.
class TPiecewisePath {
public:
    // Starts a new path, which discards one that the renderer was still building.
    TPiecewisePath(IAggRenderer& renderer, TPointD start) : Renderer(renderer), Current(start) {
        Renderer.BeginPath();
        Renderer.MoveTo(start.X, start.Y);
    }
    static bool Same(double a, double b) { return std::fabs(a - b) <= 1.0 / 65536; }
    void Line(TPointD to) {
        if (Advance(to)) Renderer.LineTo(to.X, to.Y);
    }
    void Curve(TPointD control1, TPointD control2, TPointD to) {
        // Only the end point counts: a curve that returns to its start is left out, wherever its
        // control points lie.
        if (Advance(to)) Renderer.CubicTo(control1.X, control1.Y, control2.X, control2.Y, to.X, to.Y);
    }

private:
    bool Advance(TPointD to) {
        if (Same(to.X, Current.X) && Same(to.Y, Current.Y)) return false;
        // Moves only with a piece that is drawn, so several tiny steps add up until they pass the
        // limit instead of getting lost.
        Current = to;
        return true;
    }
    IAggRenderer& Renderer;
    TPointD Current;
};

// One corner of a rectangle. Points near it are given by their distance from it along an edge, and by how far outside
// of the rectangle they lie.
struct TCorner {
    double X, Y;
    int InwardX, InwardY;  // 1 or -1
    double RadiusX, RadiusY, Factor;
    int Kind;

    // At a top right corner at (100, 0), a distance of 10 and an outside of 2 give (102, 10).
    TPointD OnVertical(double distance, double outside = 0) const {
        return {X - InwardX * outside, Y + InwardY * distance};
    }
    TPointD OnHorizontal(double distance, double outside = 0) const {
        return {X + InwardX * distance, Y - InwardY * outside};
    }
    void Draw(TPiecewisePath& path, TPointD end) const;
};

// How the ornamental kinds 2 to 13 place their control points, in units of the smaller radius.
struct TOrnament {
    // H and V count from the outer ends of the corner towards its point: 0 stays at the end, 1
    // goes one smaller radius along the edge.
    double H0, V1, OutsideV, OutsideH, H4, V5;
};
constexpr TOrnament Ornaments[] = {
    {1, 0.5, 0, 0, 1, 0.5}, {0.5, 1, 0, 0, 0.5, 1}, {0, 1, 0, -1, 0, 1},    {1, 0, -1, 0, 1, 0},
    {0, 0, 1, -1, 0, 0},    {0, 0, -1, 1, 0, 0},    {1, 0.5, 0, 0, 1, 0.5}, {0.5, 1, 0, 0, 0.5, 1},
    {1, 0, 0, 0, 1, 0},     {0, 1, 0, 0, 0, 1},     {1, 1, 0, 0, 1, 1},     {1, 1, 0, 0, 0, 0},
};

void TCorner::Draw(TPiecewisePath& path, TPointD end) const {
    // True at the top left and bottom right, where the path arrives on a vertical edge. The other
    // two corners take the same points in reverse order.
    const bool fromVertical = InwardX == InwardY;  // the path runs clockwise
    if (Kind == 1) {
        // Measured from the corner's point: with a Factor of 1 and radii of 10, both control
        // points lie 4.48 away from it. A Factor of 0 puts them in the point itself.
        constexpr double Round = 0.44771525;  // a quarter of an ellipse
        const TPointD vertical = OnVertical(Factor * Round * RadiusY),
                      horizontal = OnHorizontal(Factor * Round * RadiusX);
        return path.Curve(fromVertical ? vertical : horizontal, fromVertical ? horizontal : vertical, end);
    }
    // Unknown kinds cut the corner off straight; with radii of 0 the line has no extent and is
    // dropped.
    if (Kind < 1 || Kind > 13) return path.Line(end);
    const TOrnament& t = Ornaments[Kind - 2];
    const double h = std::min(std::fabs(RadiusX), std::fabs(RadiusY)) * Factor;
    const TPointD v5 = OnVertical(RadiusY - h * t.V5, h * t.OutsideV),
                  v1 = OnVertical(RadiusY - h * t.V1, h * t.OutsideV);
    const TPointD h4 = OnHorizontal(RadiusX - h * t.H4, h * t.OutsideH),
                  h0 = OnHorizontal(RadiusX - h * t.H0, h * t.OutsideH);
    // The middle lies halfway between the two nearest control points, so the curves join there
    // without a kink.
    const TPointD middle = {(v1.X + h0.X) / 2, (v1.Y + h0.Y) / 2};
    if (fromVertical) {
        path.Curve(v5, v1, middle);
        path.Curve(h0, h4, end);
    } else {
        path.Curve(h4, h0, middle);
        path.Curve(v1, v5, end);
    }
}

}  // namespace

// Adds the outline clockwise from the lower end of the top left corner and leaves the drawing to
// the caller. Corners are numbered clockwise from the top left, and edges between corners that
// touch vanish as pieces without extent.
void TDIB::AddRoundRectPath(const TCornerGeometry& s) {
    const auto corner = [&s](int i) {
        const bool right = i == 1 || i == 2, bottom = i >= 2;
        return TCorner{right ? s.Right : s.Left,
                       bottom ? s.Bottom : s.Top,
                       right ? -1 : 1,
                       bottom ? -1 : 1,
                       s.RadiusX[i],
                       s.RadiusY[i],
                       s.Factor[i],
                       s.Kind[i]};
    };
    const TCorner topLeft = corner(0), topRight = corner(1), bottomRight = corner(2), bottomLeft = corner(3);
    const TPointD start = topLeft.OnVertical(topLeft.RadiusY);
    TPiecewisePath path(*GetRenderer(), start);
    topLeft.Draw(path, topLeft.OnHorizontal(topLeft.RadiusX));
    path.Line(topRight.OnHorizontal(topRight.RadiusX));
    topRight.Draw(path, topRight.OnVertical(topRight.RadiusY));
    path.Line(bottomRight.OnVertical(bottomRight.RadiusY));
    bottomRight.Draw(path, bottomRight.OnHorizontal(bottomRight.RadiusX));
    path.Line(bottomLeft.OnHorizontal(bottomLeft.RadiusX));
    TPointD end = bottomLeft.OnVertical(bottomLeft.RadiusY);
    // Where the two left corners meet, a rounding difference would leave a tiny edge for
    // ClosePath; taking the start's own value avoids it.
    if (path.Same(end.Y, start.Y)) end.Y = start.Y;
    bottomLeft.Draw(path, end);
    // Closing the path draws the left edge.
    GetRenderer()->ClosePath();
}
