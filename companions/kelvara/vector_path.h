#pragma once
// A path as lines: each part is a row of points, open or closed. Curves are cut into lines as they are added, finely
// enough for the present transform. Points that aren't numbers are left out.
#include "vector_geometry.h"

namespace drawing {

class Path {
public:
    struct Part {
        size_t first, end;  // in Points
        bool closed;
    };

    void Clear();
    void MoveTo(Point p);
    void LineTo(Point p) { LineTo(p, false); }
    void QuadTo(Point control, Point end, double tolerance);
    void CubicTo(Point control1, Point control2, Point end, double tolerance);
    void ArcTo(Point radii, double angle, bool largeArc, bool sweep, Point end, double tolerance);
    // Begins a part with an arc of an upright ellipse; positive angles turn clockwise.
    void AddArc(Point centre, Point radii, double start, double sweep, double tolerance);
    void AddEllipse(Point centre, Point radii, bool clockwise, double tolerance);
    void AddRectangle(Point a, Point b);
    void Close();

    bool Empty() const { return points.Count() == 0; }
    Point Current() const { return current; }
    const Array<Point>& Points() const { return points; }
    const Array<bool>& OnCurve() const { return onCurve; }  // of each point: it lies within a curve and is no corner
    const Array<Part>& Parts() const { return parts; }
    bool Contains(Point p) const;  // by a non-zero winding number
    double Area() const;           // positive when the outermost parts run clockwise

private:
    // An arc of an ellipse given by its two half axes; Last: where it ends, exactly.
    void Arc(Point centre, Point axis1, Point axis2, double start, double sweep, Point last, double tolerance);

    void AddPoint(Point p, bool isOnCurve) {
        points.Add(p);
        onCurve.Add(isOnCurve);
    }
    void LineTo(Point p, bool isOnCurve);

    Array<Point> points;
    Array<bool> onCurve;
    Array<Part> parts;
    Point current{}, start{};
    bool open = false;  // the last part goes on
};

}  // namespace drawing
