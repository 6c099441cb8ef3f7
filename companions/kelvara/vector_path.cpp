/*
 * Collects outlines as rows of points and answers questions about the area they enclose. Curves,
 * arcs and rectangles all come down to the private LineTo, which alone adds points and opens
 * parts. The current point, the start of the part and the open flag carry over from call to call,
 * so the order of calls shapes the path. Contains and Area treat each part as closed, whether
 * Close was called or not.
 */
#include "vector_path.h"

#include <algorithm>
#include <numbers>

namespace drawing {

using std::numbers::pi;

static bool Usable(Point p) {
    return std::fabs(p.x) < 1e9 && std::fabs(p.y) < 1e9;  // false for what isn't a number
}

void Path::Clear() {
    points.Clear();
    onCurve.Clear();
    parts.Clear();
    current = start = {};
    open = false;
}

// Adds no point yet; the part begins with its first line, so moves in a row leave no empty parts.
// An unusable point changes nothing, and following lines go on from the old place.
void Path::MoveTo(Point p) {
    if (!Usable(p)) return;
    current = start = p;
    open = false;
}

void Path::LineTo(Point p, bool isOnCurve) {
    // A line adds at most two points, its start and its end. Room for everything is made first, so
    // that points and onCurve keep the same length even when memory runs out; the line is then
    // dropped as a whole.
    const size_t room = points.Count() + 2;
    if (!Usable(p) || !points.Reserve(room) || !onCurve.Reserve(room) || !parts.Reserve(parts.Count() + 1)) return;
    if (!open) {
        parts.Add({points.Count(), 0, false});
        AddPoint(current, false);
        open = true;
    }
    // A line to where we are adds no point, but a part it has just opened stays, with a single
    // point.
    if (p.x != current.x || p.y != current.y) AddPoint(p, isOnCurve);
    parts.Last().end = points.Count();
    current = p;
}

void Path::Close() {
    if (open) parts.Last().closed = true;
    // The next line without a move opens a new part at this same start.
    current = start;
    open = false;
}

// The largest distance between a curve and its chord is an eighth of its second derivative.
static int CurveSteps(double secondDerivative, double tolerance) {
    // Halving the step quarters the distance, hence the root: a second derivative of 200 with a
    // tolerance of 0.25 gives sqrt(200 / 2) = 10 steps. A straight curve gets one.
    return int(std::clamp(std::ceil(std::sqrt(secondDerivative / (8 * tolerance))), 1.0, 1000.0));
}

void Path::QuadTo(Point control, Point end, double tolerance) {
    if (!Usable(control) || !Usable(end)) return;
    // The start has to be kept, as each LineTo below moves current.
    const Point from = current, bend = from - control * 2 + end;
    const int steps = CurveSteps(2 * Length(bend), tolerance);
    for (int i = 1; i < steps; ++i) {
        const double t = double(i) / steps;
        LineTo(from + (control - from) * (2 * t) + bend * (t * t), true);
    }
    LineTo(end);
}

void Path::CubicTo(Point control1, Point control2, Point end, double tolerance) {
    if (!Usable(control1) || !Usable(control2) || !Usable(end)) return;
    const Point from = current, bend1 = from - control1 * 2 + control2, bend2 = control1 - control2 * 2 + end;
    // The second derivative of a cubic changes evenly from 6 * bend1 to 6 * bend2, so its greatest
    // length is at one of the ends.
    const int steps = CurveSteps(6 * std::max(Length(bend1), Length(bend2)), tolerance);
    const Point a = (control1 - from) * 3, b = bend1 * 3, c = bend2 - bend1;
    for (int i = 1; i < steps; ++i) {
        const double t = double(i) / steps;
        LineTo(from + (a + (b + c * t) * t) * t, true);
    }
    LineTo(end);
}

// Expects current to be at the beginning of the arc already and adds only what follows. Radius 100
// with a tolerance of 0.125 gives steps of 0.1, so 63 lines for a full circle.
void Path::Arc(Point centre, Point axis1, Point axis2, double from, double sweep, Point last, double tolerance) {
    const double radius = std::max(Length(axis1), Length(axis2));
    const int steps = int(std::clamp(std::ceil(std::fabs(sweep) / ArcStep(radius, tolerance)), 1.0, 10000.0));
    const double c = std::cos(sweep / steps), s = std::sin(sweep / steps);
    Point turn = {std::cos(from), std::sin(from)};
    for (int i = 1; i < steps; ++i) {
        // Turns the direction by one step without new sines. The small errors that gather don't
        // reach the end, which is given exactly.
        turn = {turn.x * c - turn.y * s, turn.x * s + turn.y * c};
        LineTo(centre + axis1 * turn.x + axis2 * turn.y, true);
    }
    LineTo(last);
}

void Path::AddArc(Point centre, Point radii, double from, double sweep, double tolerance) {
    if (!Usable(centre) || !Usable(radii) || !Usable({from, sweep})) return;
    const auto at = [&](double angle) {
        return Point{centre.x + radii.x * std::cos(angle), centre.y + radii.y * std::sin(angle)};
    };
    sweep = std::clamp(sweep, -2 * pi, 2 * pi);
    MoveTo(at(from));
    Arc(centre, {radii.x, 0}, {0, radii.y}, from, sweep, at(from + sweep), tolerance);
}

void Path::AddEllipse(Point centre, Point radii, bool clockwise, double tolerance) {
    if (!Usable(centre) || !Usable(radii)) return;
    radii = {std::fabs(radii.x), std::fabs(radii.y)};
    const Point right = {centre.x + radii.x, centre.y};
    MoveTo(right);
    // With y pointing down, a positive second axis runs clockwise; negating it reverses the
    // direction and so the sign of the winding.
    Arc(centre, {radii.x, 0}, {0, clockwise ? radii.y : -radii.y}, 0, 2 * pi, right, tolerance);
    // Without memory no part was opened, and the last one, if any, would be another.
    if (open) onCurve[parts.Last().first] = true;  // it has no end
    Close();
}

// Clockwise if b lies to the right of and below a, or to the left of and above it; otherwise the
// other way round, as the corners aren't sorted.
void Path::AddRectangle(Point a, Point b) {
    MoveTo(a);
    LineTo({b.x, a.y});
    LineTo(b);
    LineTo({a.x, b.y});
    Close();
}

void Path::ArcTo(Point radii, double angle, bool largeArc, bool sweep, Point end, double tolerance) {
    if (!Usable(radii) || !Usable(end) || !Usable({angle, 0})) return;
    const Point from = current;
    double rx = std::fabs(radii.x), ry = std::fabs(radii.y);
    if (rx < 1e-9 || ry < 1e-9) return LineTo(end);
    // The chord has a length from here on, which the division by its square needs.
    if (from.x == end.x && from.y == end.y) return;

    // Where the ellipse is a unit circle, its centre lies on the line that halves the chord.
    const Point axis1 = {std::cos(angle), std::sin(angle)}, axis2 = {-axis1.y, axis1.x};
    const Point half = (from - end) * 0.5;
    // Half of the chord in unit circle space: seen from its middle, the arc begins at p and ends
    // at -p.
    Point p = {Dot(half, axis1) / rx, Dot(half, axis2) / ry};
    const double distance = Length(p);
    if (distance > 1) {  // too small to reach: it grows until it does
        rx *= distance;
        ry *= distance;
        p = p * (1 / distance);
    }
    const double squared = std::min(Dot(p, p), 1.0);
    // Two circles pass through both ends; the flags choose the centre. From (10, 0) to (0, 10)
    // with radii 10, sweep and no large arc, p is (0.5, -0.5), away is 1 and the centre comes out
    // at (0, 0).
    const double away = std::sqrt((1 - squared) / squared) * (largeArc == sweep ? -1 : 1);
    const Point centre = {p.y * away, -p.x * away};

    const double first = std::atan2(p.y - centre.y, p.x - centre.x);
    double turn = std::atan2(-p.y - centre.y, -p.x - centre.x) - first;
    // The difference of two angles may go the wrong way round, so a full turn corrects it. In the
    // example it is a quarter turn; without sweep but with a large arc it becomes minus three
    // quarters.
    if (sweep && turn < 0) turn += 2 * pi;
    if (!sweep && turn > 0) turn -= 2 * pi;
    const Point middle = (from + end) * 0.5 + axis1 * (centre.x * rx) + axis2 * (centre.y * ry);
    Arc(middle, axis1 * rx, axis2 * ry, first, turn, end, tolerance);
}

bool Path::Contains(Point p) const {
    int winding = 0;
    for (size_t part = 0; part < parts.Count(); ++part) {
        const auto [first, end, closed] = parts[part];
        // Starting from the last point includes the closing line.
        Point a = points[end - 1];
        for (size_t i = first; i < end; ++i) {
            const Point b = points[i];
            // Counting a point at exactly this height as above makes a corner shared by two lines
            // count once, and level lines not at all.
            if ((a.y <= p.y) != (b.y <= p.y)) {
                const bool down = b.y > a.y;
                // Only lines to the left of p count. For (5, 5) in a rectangle from (0, 0) to (10,
                // 10) that is the left side, which runs up: the winding is -1, so p is inside.
                if ((Cross(b - a, p - a) < 0) == down) winding += down ? 1 : -1;
            }
            a = b;
        }
    }
    return winding != 0;
}

double Path::Area() const {
    double twice = 0;
    for (size_t part = 0; part < parts.Count(); ++part) {
        const auto [first, end, closed] = parts[part];
        // Adds up triangles that fan out from the first point; parts running the other way
        // subtract, as holes do. A 10 by 10 rectangle gives 100 + 100, halved to 100.
        for (size_t i = first + 1; i + 1 < end; ++i)
            twice += Cross(points[i] - points[first], points[i + 1] - points[first]);
    }
    return twice / 2;
}

}  // namespace drawing
