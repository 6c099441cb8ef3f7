#pragma once
// The vector renderer of Kelvara_x64.dll: anti-aliased shapes, paths and gradients on 32-bit pixels.
//
// A renderer is attached to pixels and draws into them at once, by its present state: a fill paint and a line paint
// (each nothing, a colour or a gradient), the stroke, the compositing, the clip box and the transform. A path is kept
// until BeginPath and may be drawn many times; it is transformed when it is drawn.
//
// Coordinates are in pixels and count from pixel edges: pixel (0, 0) reaches from 0 to 1. Angles are radians, clockwise
// on the screen. Colours are 0xAABBGGRR with a separate alpha; the pixels are premultiplied BGRA. Whatever isn't finite
// or lies outside of the clip box is left out. A renderer belongs to one thread at a time.
//
// Its operations are called through the virtual table, so their order is part of the interface.
#include <cstdint>

// Which paint a gradient is for.
enum { aggLine = 0, aggFill = 1 };

// What DrawPath does.
enum {
    aggFillPath = 0,
    aggStrokePath = 1,
    aggFillThenStroke = 2,
    aggFillWithLinePaint = 3,
    aggStrokeThenFill = 5,  // the fill covers the inner part of the stroke
};

// SetCompositing: how a paint meets the colours below it.
enum {
    aggScreen = 15,   // adds light
    aggOverlay = 16,  // mid-grey changes nothing, darker paint darkens, lighter paint lightens; nothing on empty pixels
    aggHardLight = 21,  // the same, driven by the paint alone: dark grey darkens even white
    aggNormal = 28,
    aggCaption = 129,  // translucent captions; as aggNormal
};

enum { aggCapButt = 0, aggCapSquare = 1, aggCapRound = 2 };     // SetLineOption: ends of open lines
enum { aggJoinMiter = 0, aggJoinBevel = 1, aggJoinRound = 2 };  // SetDrawOption: corners of strokes

// An entry of a gradient's table: red, green, blue, alpha, each 128 times its byte. Values outside of that are clamped.
struct AggGradientEntry {
    int16_t Channels[4];
};
static_assert(sizeof(AggGradientEntry) == 8);

class IAggRenderer {
public:
    virtual void Release() = 0;

    // ---- Where it draws
    // How fine curves are cut into lines: 1 suits screens of up to 144 pixels per inch. No effect on sizes.
    virtual void SetScale(double value) = 0;
    virtual void Attach(void* bits, int32_t width, int32_t height, int64_t pitch) = 0;  // row 0 first; null: nowhere
    virtual void SetClipBox(int32_t x1, int32_t y1, int32_t x2, int32_t y2) = 0;        // without x2 and y2

    // ---- Transform. Each acts on what the transform so far gives.
    virtual void ResetTransform() = 0;
    virtual void Translate(double dx, double dy) = 0;
    virtual void Scale(double sx, double sy) = 0;
    virtual void Rotate(double angle) = 0;

    // ---- Paints. A new renderer has none.
    virtual void SetFillColor(uint32_t color) = 0;
    virtual void NoFill() = 0;
    virtual void SetLineColor(uint32_t color) = 0;
    virtual void NoLine() = 0;
    // The 256 colours of a paint's gradient, to be filled in before the next drawing. They stay with the paint.
    virtual AggGradientEntry* GetGradientTable(int32_t target) = 0;
    // These make the paint a gradient, laid out by the present transform; beyond its ends the end colours go on.
    virtual void LinearGradient(double x1, double y1, double x2, double y2, int32_t target) = 0;
    virtual void RadialGradient(double cx, double cy, double radius, int32_t target) = 0;
    // An ellipse, Aspect times as wide as high. Focus: the point (x, y) where the gradient starts; null: the centre.
    virtual void RadialGradientEx(double cx, double cy, double radius, const double* focus, double aspect,
                                  int32_t target) = 0;

    // ---- Strokes and compositing
    virtual void SetLineWidth(double width) = 0;  // half of it on each side of the path
    // For closed paths: the stroke starts Outset outside of the shape and is Width wide from there inwards; a negative
    // Width reaches to the middle of the shape. Open lines are Outset wide.
    virtual void SetStrokeParams(double outset, double width) = 0;
    virtual void SetLineOption(int32_t cap) = 0;  // a new renderer has round caps and joins
    virtual void SetDrawOption(int32_t join) = 0;
    virtual void SetCompositing(int32_t op) = 0;

    // ---- Shapes, filled and then stroked. They leave the path alone.
    virtual void Line(double x1, double y1, double x2, double y2) = 0;
    virtual void Rectangle(double x1, double y1, double x2, double y2) = 0;
    virtual void RoundedRect(double x1, double y1, double x2, double y2, double radius) = 0;
    virtual void Ellipse(double cx, double cy, double rx, double ry) = 0;
    virtual void Arc(double cx, double cy, double rx, double ry, double start, double sweep) = 0;  // only stroked

    // ---- Paths: the area with a non-zero winding number is inside. Filling closes open parts.
    virtual void BeginPath() = 0;
    virtual void MoveTo(double x, double y) = 0;
    virtual void LineTo(double x, double y) = 0;
    virtual void HorLineTo(double x) = 0;
    virtual void VerLineTo(double y) = 0;
    // Part of an ellipse whose axes are turned by Angle, by the rules of SVG. Sweep: clockwise on the screen.
    virtual void ArcTo(double rx, double ry, double angle, bool largeArc, bool sweep, double x, double y) = 0;
    virtual void QuadTo(double cx, double cy, double x, double y) = 0;
    virtual void CubicTo(double c1x, double c1y, double c2x, double c2y, double x, double y) = 0;
    virtual void AddEllipse(double cx, double cy, double rx, double ry, bool reverse) = 0;  // reverse: clockwise
    virtual void ClosePath() = 0;
    virtual void DrawPath(int32_t mode) = 0;
    virtual bool HitTest(double x, double y, int32_t mode) = 0;  // by the path's own coordinates, not transformed

protected:
    ~IAggRenderer() = default;
};

// The library's factory: one argument-less function of this name and type. Null when there is no memory.
#define AGG_FACTORY_NAME "AggCreateInstance"
typedef IAggRenderer* (*AggCreateInstanceFunc)();
