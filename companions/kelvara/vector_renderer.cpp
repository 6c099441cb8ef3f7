// The renderer object: its state, and the way from a shape to pixels.
#include <algorithm>
#include <new>

#include "IAggRenderer.h"
#include "vector_blend.h"
#include "vector_paint.h"
#include "vector_path.h"
#include "vector_raster.h"
#include "vector_stroke.h"

namespace drawing {

// Takes coverage from the rasterizer and puts a paint onto the bitmap.
class Brush {
public:
    Brush(const Paint& paint, BlendFunc blend, uint8_t* bits, int64_t pitch, uint32_t* row)
        : paint(paint), blend(blend), bits(bits), pitch(pitch), row(row), replaces(paint.Opaque() && IsNormal(blend)) {}

    void Solid(int x, int y, int count) {
        uint32_t* pixels = At(x, y);
        if (replaces) return paint.Fetch(x, y, count, pixels);
        paint.Fetch(x, y, count, row);
        blend(pixels, row, nullptr, count);
    }
    void Edges(int x, int y, int count, const uint16_t* coverage) {
        paint.Fetch(x, y, count, row);
        blend(At(x, y), row, coverage, count);
    }

private:
    static bool IsNormal(BlendFunc blend) { return blend == FindBlend(aggNormal); }
    uint32_t* At(int x, int y) const { return reinterpret_cast<uint32_t*>(bits + y * pitch) + x; }

    const Paint& paint;
    const BlendFunc blend;
    uint8_t* const bits;
    const int64_t pitch;
    uint32_t* const row;
    const bool replaces;  // complete coverage leaves nothing of what was there
};

class Renderer final : public IAggRenderer {
public:
    void Release() override {
        this->~Renderer();
        std::free(this);
    }

    // ---- Where it draws
    void SetScale(double value) override {
        if (value > 0.01 && value < 100) fineness = value;
    }
    void Attach(void* newBits, int32_t newWidth, int32_t newHeight, int64_t newPitch) override {
        constexpr int32_t most = 1 << 20;
        const bool usable = newBits && newWidth > 0 && newHeight > 0 && newWidth <= most && newHeight <= most;
        bits = usable ? static_cast<uint8_t*>(newBits) : nullptr;
        width = newWidth;
        height = newHeight;
        pitch = newPitch;
    }
    void SetClipBox(int32_t x1, int32_t y1, int32_t x2, int32_t y2) override { clip = {x1, y1, x2, y2}; }

    // ---- Transform
    void ResetTransform() override { transform = {}; }
    void Translate(double dx, double dy) override { Append({1, 0, 0, 1, dx, dy}); }
    void Scale(double sx, double sy) override { Append({sx, 0, 0, sy, 0, 0}); }
    void Rotate(double angle) override {
        const double c = std::cos(angle), s = std::sin(angle);
        Append({c, -s, s, c, 0, 0});
    }

    // ---- Paints
    void SetFillColor(uint32_t color) override { fill.SetColor(color); }
    void NoFill() override { fill.SetNothing(); }
    void SetLineColor(uint32_t color) override { line.SetColor(color); }
    void NoLine() override { line.SetNothing(); }
    AggGradientEntry* GetGradientTable(int32_t target) override { return Target(target).GetTable(); }
    void LinearGradient(double x1, double y1, double x2, double y2, int32_t target) override {
        if (Finite({x1, y1, x2, y2})) Target(target).SetLinear({x1, y1}, {x2, y2}, transform);
    }
    void RadialGradient(double cx, double cy, double radius, int32_t target) override {
        RadialGradientEx(cx, cy, radius, nullptr, 1, target);
    }
    void RadialGradientEx(double cx, double cy, double radius, const double* focus, double aspect,
                          int32_t target) override {
        const Point start = focus ? Point{focus[0], focus[1]} : Point{cx, cy};
        if (Finite({cx, cy, radius, radius * aspect, start.x, start.y}))
            Target(target).SetRadial({cx, cy}, {radius * aspect, radius}, start, transform);
    }

    // ---- Strokes and compositing
    void SetLineWidth(double value) override {
        if (Finite({value}) && value >= 0) stroke.outset = value / 2, stroke.width = stroke.lineWidth = value;
    }
    void SetStrokeParams(double outset, double value) override {
        if (Finite({outset, value})) stroke.outset = outset, stroke.width = value, stroke.lineWidth = std::fabs(outset);
    }
    void SetLineOption(int32_t cap) override { stroke.cap = cap; }
    void SetDrawOption(int32_t join) override { stroke.join = join; }
    void SetCompositing(int32_t op) override {
        if (const BlendFunc found = FindBlend(op)) blend = found;
    }

    // ---- Shapes
    void Line(double x1, double y1, double x2, double y2) override {
        shape.Clear();
        shape.MoveTo({x1, y1});
        shape.LineTo({x2, y2});
        StrokeWith(shape);
    }
    void Rectangle(double x1, double y1, double x2, double y2) override {
        shape.Clear();
        shape.AddRectangle({x1, y1}, {x2, y2});
        FillAndStroke(shape);
    }
    void RoundedRect(double x1, double y1, double x2, double y2, double radius) override {
        if (x1 > x2) std::swap(x1, x2);
        if (y1 > y2) std::swap(y1, y2);
        const double r = std::clamp(radius, 0.0, std::min(x2 - x1, y2 - y1) / 2);
        shape.Clear();
        shape.MoveTo({x1, y1 + r});
        shape.ArcTo({r, r}, 0, false, true, {x1 + r, y1}, Tolerance());
        shape.LineTo({x2 - r, y1});
        shape.ArcTo({r, r}, 0, false, true, {x2, y1 + r}, Tolerance());
        shape.LineTo({x2, y2 - r});
        shape.ArcTo({r, r}, 0, false, true, {x2 - r, y2}, Tolerance());
        shape.LineTo({x1 + r, y2});
        shape.ArcTo({r, r}, 0, false, true, {x1, y2 - r}, Tolerance());
        shape.Close();
        FillAndStroke(shape);
    }
    void Ellipse(double cx, double cy, double rx, double ry) override {
        shape.Clear();
        shape.AddEllipse({cx, cy}, {rx, ry}, true, Tolerance());
        FillAndStroke(shape);
    }
    void Arc(double cx, double cy, double rx, double ry, double start, double sweep) override {
        shape.Clear();
        shape.AddArc({cx, cy}, {rx, ry}, start, sweep, Tolerance());
        StrokeWith(shape);
    }

    // ---- Paths
    void BeginPath() override { path.Clear(); }
    void MoveTo(double x, double y) override { path.MoveTo({x, y}); }
    void LineTo(double x, double y) override { path.LineTo({x, y}); }
    void HorLineTo(double x) override { path.LineTo({x, path.Current().y}); }
    void VerLineTo(double y) override { path.LineTo({path.Current().x, y}); }
    void ArcTo(double rx, double ry, double angle, bool largeArc, bool sweep, double x, double y) override {
        path.ArcTo({rx, ry}, angle, largeArc, sweep, {x, y}, Tolerance());
    }
    void QuadTo(double cx, double cy, double x, double y) override { path.QuadTo({cx, cy}, {x, y}, Tolerance()); }
    void CubicTo(double c1x, double c1y, double c2x, double c2y, double x, double y) override {
        path.CubicTo({c1x, c1y}, {c2x, c2y}, {x, y}, Tolerance());
    }
    void AddEllipse(double cx, double cy, double rx, double ry, bool reverse) override {
        path.AddEllipse({cx, cy}, {rx, ry}, reverse, Tolerance());
    }
    void ClosePath() override { path.Close(); }
    void DrawPath(int32_t mode) override {
        switch (mode) {
            case aggFillPath:
                return FillWith(path, fill);
            case aggStrokePath:
                return StrokeWith(path);
            case aggFillThenStroke:
                return FillAndStroke(path);
            case aggFillWithLinePaint:
                return FillWith(path, line);
            case aggStrokeThenFill:
                StrokeWith(path);
                return FillWith(path, fill);
        }
    }
    bool HitTest(double x, double y, int32_t) override { return path.Contains({x, y}); }

private:
    static bool Finite(std::initializer_list<double> values) {
        return std::all_of(values.begin(), values.end(), [](double v) { return std::fabs(v) < 1e9; });
    }
    void Append(const Transform& t) {
        if (Finite({t.xx, t.xy, t.yx, t.yy, t.dx, t.dy})) transform = transform.Then(t);
    }
    Paint& Target(int32_t target) { return target == aggLine ? line : fill; }

    // How far lines may be away from the curve that they stand for, in units of the path.
    double Tolerance() const { return 0.01 / fineness / std::max(transform.Stretch(), 1e-3); }

    // False when nothing can be seen.
    bool BeginShape() {
        const PixelBox box = {std::max(clip.left, 0), std::max(clip.top, 0), std::min(clip.right, width),
                              std::min(clip.bottom, height)};
        if (!bits || box.left >= box.right || box.top >= box.bottom) return false;
        if (!row.Reserve(size_t(box.right - box.left))) return false;
        raster.Begin(box);
        return true;
    }
    void PaintShape(Winding winding, const Paint& paint) {
        Brush brush(paint, blend, bits, pitch, row.Data());
        raster.Sweep(winding, brush);
    }

    void FillWith(const Path& what, Paint& paint) {
        paint.Prepare();
        if (!paint.Visible() || !BeginShape()) return;
        for (size_t i = 0; i < what.Parts().Count(); ++i) {
            const Path::Part& part = what.Parts()[i];
            raster.Add(what.Points().Data() + part.first, part.end - part.first, transform);
        }
        PaintShape(Winding::NonZero, paint);
    }
    void StrokeWith(const Path& what) {
        line.Prepare();
        if (!line.Visible() || !BeginShape()) return;
        stroker.Stroke(what, stroke, Tolerance(), transform, raster);
        PaintShape(Winding::Clockwise, line);
    }
    void FillAndStroke(const Path& what) {
        FillWith(what, fill);
        StrokeWith(what);
    }

    uint8_t* bits = nullptr;
    int width = 0, height = 0;
    int64_t pitch = 0;
    PixelBox clip{0, 0, 1 << 20, 1 << 20};
    double fineness = 1;
    Transform transform;
    Paint fill, line;
    StrokeStyle stroke;
    BlendFunc blend = FindBlend(aggNormal);

    Path path, shape;  // the caller's, and that of the shape being drawn
    Stroker stroker;
    Rasterizer raster;
    Array<uint32_t> row;  // painted pixels on their way to the bitmap
};

}  // namespace drawing

extern "C" __declspec(dllexport) IAggRenderer* AggCreateInstance() {
    void* memory = std::malloc(sizeof(drawing::Renderer));
    return memory ? new (memory) drawing::Renderer : nullptr;
}
