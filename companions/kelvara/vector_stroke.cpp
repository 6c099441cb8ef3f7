#include "vector_stroke.h"

#include <algorithm>
#include <numbers>

#include "IAggRenderer.h"

namespace drawing {

void Stroker::Stroke(const Path& path, const StrokeStyle& style, double tolerance, const Transform& toPixels,
                     Rasterizer& raster) {
    join = style.join;
    cap = style.cap;
    fineness = tolerance;
    const double outwards = path.Area() < 0 ? -1 : 1;  // the left side of a clockwise shape is its outside
    // A mirrored picture turns everything round.
    const bool mirrored = toPixels.Determinant() < 0;
    const auto add = [&](bool reverse) {
        if (reverse != mirrored) Reverse(0);
        if (outline.Complete()) raster.Add(outline.Data(), outline.Count(), toPixels);
    };

    for (size_t i = 0; i < path.Parts().Count(); ++i) {
        const Path::Part& part = path.Parts()[i];
        const Point* points = path.Points().Data() + part.first;
        onCurve = path.OnCurve().Data() + part.first;
        size_t count = part.end - part.first;
        bool closed = part.closed;
        if (closed && count > 1 && Length(points[count - 1] - points[0]) < 1e-9) --count;  // it came back by itself
        closed = closed && count > 1;
        FindLines(points, count, closed);
        if (!lines.Complete()) return;

        outline.Clear();
        if (closed) {
            const double outer = outwards * style.outset, inner = outwards * (style.outset - style.width);
            if (style.width < 0) {
                AddSide(points, count, true, outer);
                add(outwards < 0);
                continue;
            }
            AddSide(points, count, true, std::max(outer, inner));
            add(false);
            outline.Clear();
            AddSide(points, count, true, std::min(outer, inner));
            add(true);
        } else {
            const double half = style.lineWidth / 2;
            AddSide(points, count, false, half);
            AddCap(points[count - 1], lines.Last().along, half);
            const size_t back = outline.Count();
            AddSide(points, count, false, -half);
            Reverse(back);
            AddCap(points[0], lines[0].along * -1, half);
            add(false);
        }
    }
}

void Stroker::FindLines(const Point* points, size_t count, bool closed) {
    lines.Clear();
    for (size_t i = 0; i + 1 < count + closed; ++i) {
        const Point way = points[i + 1 < count ? i + 1 : 0] - points[i];
        const double length = Length(way);
        lines.Add(length > 1e-12 ? Line{way * (1 / length), length} : Line{{1, 0}, 0});
    }
    if (!lines.Count()) lines.Add({{1, 0}, 0});  // a single point still has caps
}

void Stroker::AddSide(const Point* points, size_t count, bool closed, double distance) {
    if (closed) {
        for (size_t i = 0; i < count; ++i) AddCorner(points[i], i ? i - 1 : count - 1, i, distance);
        return;
    }
    outline.Add(points[0] + Normal(0) * distance);
    for (size_t i = 1; i + 1 < count; ++i) AddCorner(points[i], i - 1, i, distance);
    outline.Add(points[count - 1] + Normal(lines.Count() - 1) * distance);
}

void Stroker::AddCorner(Point corner, size_t before, size_t after, double distance) {
    const Point in = lines[before].along, out = lines[after].along;
    const Point from = Normal(before) * distance, to = Normal(after) * distance;
    const double turn = Cross(in, out), straight = 1 + Dot(in, out);  // 2: goes on; 0: turns back
    const Point meeting = (from + to) * (1 / std::max(straight, 1e-9));

    if (turn * distance < 0 || (turn == 0 && straight > 1)) {
        // The inner side. Where the two sides don't meet, the way leads through the corner: any area that this adds
        // lies in the stroke anyway.
        const double needed = std::fabs(distance * turn);
        if (needed <= std::min(lines[before].length, lines[after].length) * straight) {
            outline.Add(corner + meeting);
        } else {
            outline.Add(corner + from);
            outline.Add(corner);
            outline.Add(corner + to);
        }
        return;
    }
    constexpr double smooth = 1.95;                               // a bend of 18 degrees: part of a curve
    constexpr double miterLimit = 2 / 16.0;                       // the tip is at most 4 times as far away as the sides
    const int style = onCurve[after] ? int(aggJoinRound) : join;  // the pieces of a curve have no corners
    if (straight > smooth || (style == aggJoinMiter && straight > miterLimit)) {
        outline.Add(corner + meeting);
    } else {
        outline.Add(corner + from);
        if (style == aggJoinRound) AddTurn(corner, from, to, std::fabs(distance));
        outline.Add(corner + to);
    }
}

// The points between the ends of an arc, the short way.
void Stroker::AddTurn(Point centre, Point from, Point to, double radius) {
    const double angle = std::atan2(Cross(from, to), Dot(from, to));
    const int steps = int(std::min(std::ceil(std::fabs(angle) / ArcStep(radius, fineness)), 1000.0));
    for (int i = 1; i < steps; ++i) {
        const double c = std::cos(angle * i / steps), s = std::sin(angle * i / steps);
        outline.Add(centre + Point{from.x * c - from.y * s, from.x * s + from.y * c});
    }
}

// From the left side of a line's end to its right side.
void Stroker::AddCap(Point end, Point outwards, double halfWidth) {
    const Point left = Point{outwards.y, -outwards.x} * halfWidth, ahead = outwards * halfWidth;
    if (cap == aggCapSquare) {
        outline.Add(end + left + ahead);
        outline.Add(end - left + ahead);
    } else if (cap == aggCapRound) {
        AddTurn(end, left, ahead, halfWidth);
        outline.Add(end + ahead);
        AddTurn(end, ahead, left * -1, halfWidth);
    }
}

void Stroker::Reverse(size_t first) {
    std::reverse(outline.Data() + first, outline.Data() + outline.Count());
}

}  // namespace drawing
