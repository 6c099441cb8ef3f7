#pragma once
// The outlines of strokes: a band along the path, between two distances from it.
#include "vector_path.h"
#include "vector_raster.h"

namespace drawing {

struct StrokeStyle {
    double outset = 0.5, width = 1;  // for closed parts: where the band begins outside of the shape, and how wide it is
    double lineWidth = 1;            // for open parts
    int cap = 2, join = 2;           // as in IAggRenderer.h
};

class Stroker {
public:
    // The polygons are meant for Winding::Clockwise.
    void Stroke(const Path& path, const StrokeStyle& style, double tolerance, const Transform& toPixels,
                Rasterizer& raster);

private:
    struct Line {
        Point along;  // of length 1
        double length;
    };
    Point Normal(size_t line) const { return {lines[line].along.y, -lines[line].along.x}; }  // to the left

    void FindLines(const Point* points, size_t count, bool closed);
    // Adds the path moved sideways: to the left for positive distances.
    void AddSide(const Point* points, size_t count, bool closed, double distance);
    void AddCorner(Point corner, size_t before, size_t after, double distance);
    void AddCap(Point end, Point outwards, double halfWidth);
    void AddTurn(Point centre, Point from, Point to, double radius);
    void Reverse(size_t first);

    const bool* onCurve = nullptr;  // of the part's points
    Array<Line> lines;
    Array<Point> outline;
    int join = 2, cap = 2;
    double fineness = 0.01;
};

}  // namespace drawing
