/*
 * Parses path text into contours made of straight lines. Run takes a command letter, or repeats
 * the last command when more numbers follow, and Command reads the numbers that belong to it.
 * Curves, arcs and whole shapes all end in LineTo, which appends to the newest contour and moves
 * Last, the point where the next piece starts and from which relative coordinates count. Text that
 * doesn't fit throws. A Parser serves for one Run, which moves the result out.
 */
#include "Path.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <string>

namespace {
constexpr double Fineness = 0.002;  // how far a line may lie from the curve, in grid units

class Parser {
public:
    explicit Parser(std::string_view text) : Text(text) {}
    std::vector<Contour> Run();

private:
    // Only spaces and commas separate; a tab ends in an error.
    void SkipBlanks() {
        while (Pos < Text.size() && (Text[Pos] == ' ' || Text[Pos] == ',')) Pos++;
    }
    double Number();
    Point NextPoint(bool relative) {
        const double x = Number(), y = Number();
        return relative ? Point{x + Last.X, y + Last.Y} : Point{x, y};
    }
    void Begin(Point p) { Result.push_back({{p}}), Last = p; }
    void LineTo(Point p) {
        if (Result.empty()) throw std::runtime_error("a path begins with M, O or R");
        // After a Z, drawing goes on from the start of the closed contour, but as a new one: "M0 0
        // L4 0 L4 4 Z L0 9" gives a second contour from 0,0 to 0,9.
        if (Result.back().Closed) Begin(Result.back().Points.front());
        Result.back().Points.push_back(p);
        Last = p;
    }
    void CurveTo(Point a, Point b, Point end);
    void ArcTo(double rx, double ry, double rotation, bool large, bool sweep, Point end);
    void Circle(double x, double y, double r);
    void Rectangle(double x, double y, double w, double h, double r);
    void Command(char command);

    std::string_view Text;
    size_t Pos = 0;
    std::vector<Contour> Result;
    Point Last{0, 0};
};

double Parser::Number() {
    SkipBlanks();
    double value;
    // Reads as far as the number goes, so "10-5" gives 10 and then -5 without a blank between
    // them. A leading plus sign isn't accepted.
    const auto [end, error] = std::from_chars(Text.data() + Pos, Text.data() + Text.size(), value);
    if (error != std::errc()) throw std::runtime_error("a number is missing at: " + std::string(Text.substr(Pos)));
    Pos = size_t(end - Text.data());
    return value;
}

int StepsFor(double radius, double angle) {
    // A chord over the angle h lies up to about radius * h * h / 8 from its arc; set equal to
    // Fineness, that gives h = 2 * sqrt(2 * Fineness / radius). Half a circle of radius 4 has h =
    // 0.0632 and so 50 steps. The lower limit on the radius avoids a division by zero.
    return std::max(1, int(std::ceil(std::abs(angle) / (2 * std::sqrt(2 * Fineness / std::max(radius, 0.01))))));
}

void Parser::CurveTo(Point a, Point b, Point end) {
    // Copied, because every LineTo below moves Last.
    const Point start = Last;
    const double length = std::hypot(a.X - start.X, a.Y - start.Y) + std::hypot(b.X - a.X, b.Y - a.Y) +
                          std::hypot(end.X - b.X, end.Y - b.Y);
    // The curve is no longer than the lines through its control points, so it is treated as an arc
    // of that length: radius length / 2, angle 2. A length of 4 gives 23 steps.
    const int steps = StepsFor(length / 2, 2);
    for (int i = 1; i <= steps; i++) {
        const double t = double(i) / steps, s = 1 - t;
        const double f0 = s * s * s, f1 = 3 * s * s * t, f2 = 3 * s * t * t, f3 = t * t * t;
        LineTo({f0 * start.X + f1 * a.X + f2 * b.X + f3 * end.X, f0 * start.Y + f1 * a.Y + f2 * b.Y + f3 * end.Y});
    }
}

// From end points to centre and angles, as the SVG standard's notes on arcs do it.
void Parser::ArcTo(double rx, double ry, double rotation, bool large, bool sweep, Point end) {
    const Point start = Last;
    if (rx == 0 || ry == 0) return LineTo(end);
    const double phi = rotation * std::numbers::pi / 180, cos = std::cos(phi), sin = std::sin(phi);
    const double dx = (start.X - end.X) / 2, dy = (start.Y - end.Y) / 2;
    const double x = cos * dx + sin * dy, y = cos * dy - sin * dx;
    const double stretch = x * x / (rx * rx) + y * y / (ry * ry);
    // Radii too small to reach both ends grow until they just do: radius 1 between points 4 apart
    // becomes 2.
    if (stretch > 1) rx *= std::sqrt(stretch), ry *= std::sqrt(stretch);
    const double below = rx * rx * y * y + ry * ry * x * x;
    // Two ellipses of this size pass through both points, and the sign picks the centre that suits
    // the flags. Rounding can push the difference slightly below zero, which the root must not
    // see, and the other limit avoids dividing by zero when both ends coincide.
    const double factor =
        (large == sweep ? -1 : 1) * std::sqrt(std::max(0.0, (rx * rx * ry * ry - below) / std::max(below, 1e-12)));
    const double cx = factor * rx * y / ry, cy = -factor * ry * x / rx;
    const Point centre{cos * cx - sin * cy + (start.X + end.X) / 2, sin * cx + cos * cy + (start.Y + end.Y) / 2};
    const double from = std::atan2((y - cy) / ry, (x - cx) / rx);
    double angle = std::atan2((-y - cy) / ry, (-x - cx) / rx) - from;
    // The difference of two atan2 results may go the wrong way round, and a full turn corrects it.
    // With y down, a sweep with growing angles is clockwise.
    if (sweep && angle < 0) angle += 2 * std::numbers::pi;
    if (!sweep && angle > 0) angle -= 2 * std::numbers::pi;
    const int steps = StepsFor(std::max(rx, ry), angle);
    for (int i = 1; i < steps; i++) {
        const double a = from + angle * i / steps, ax = rx * std::cos(a), ay = ry * std::sin(a);
        LineTo({centre.X + cos * ax - sin * ay, centre.Y + sin * ax + cos * ay});
    }
    // The given end rather than a computed one, so that rounding doesn't move the point where the
    // next piece starts.
    LineTo(end);
}

void Parser::Circle(double x, double y, double r) {
    // Two halves, because an arc is given by its end points and those of a full circle would
    // coincide. Circles and rectangles both run clockwise, so one inside the other in the same
    // fill makes no hole.
    Begin({x + r, y});
    ArcTo(r, r, 0, false, true, {x - r, y});
    ArcTo(r, r, 0, false, true, {x + r, y});
    Result.back().Closed = true;
}

void Parser::Rectangle(double x, double y, double w, double h, double r) {
    // With r = 0 each corner arc becomes a line to the point already reached, which leaves a plain
    // rectangle with repeated points.
    Begin({x + r, y});
    LineTo({x + w - r, y});
    ArcTo(r, r, 0, false, true, {x + w, y + r});
    LineTo({x + w, y + h - r});
    ArcTo(r, r, 0, false, true, {x + w - r, y + h});
    LineTo({x + r, y + h});
    ArcTo(r, r, 0, false, true, {x, y + h - r});
    LineTo({x, y + r});
    ArcTo(r, r, 0, false, true, {x + r, y});
    Result.back().Closed = true;
}

void Parser::Command(char command) {
    // Small letters lie 32 above the capitals. O and R ignore the difference: their numbers are
    // absolute either way.
    const bool relative = command >= 'a';
    switch (relative ? command - 32 : command) {
        case 'M':
            return Begin(NextPoint(relative));
        case 'L':
            return LineTo(NextPoint(relative));
        case 'H':
            return LineTo({Number() + (relative ? Last.X : 0), Last.Y});
        case 'V':
            return LineTo({Last.X, Number() + (relative ? Last.Y : 0)});
        case 'Q': {
            // A quadratic curve is the cubic whose control points lie two thirds of the way to q:
            // from 0,0 by 3,3 to 6,0 they are 2,2 and 4,2.
            const Point start = Last, q = NextPoint(relative), end = NextPoint(relative);
            return CurveTo({(start.X + 2 * q.X) / 3, (start.Y + 2 * q.Y) / 3},
                           {(end.X + 2 * q.X) / 3, (end.Y + 2 * q.Y) / 3}, end);
        }
        case 'C': {
            // All three count from the same Last, which doesn't move until CurveTo draws.
            const Point a = NextPoint(relative), b = NextPoint(relative), end = NextPoint(relative);
            return CurveTo(a, b, end);
        }
        case 'A': {
            // Separate declarations fix the order of reading. The flags are ordinary numbers here
            // and need a blank between them, as "01" would be read as one.
            const double rx = Number(), ry = Number(), rotation = Number(), large = Number(), sweep = Number();
            return ArcTo(rx, ry, rotation, large != 0, sweep != 0, NextPoint(relative));
        }
        case 'O': {
            const double x = Number(), y = Number(), r = Number();
            return Circle(x, y, r);
        }
        case 'R': {
            const double x = Number(), y = Number(), w = Number(), h = Number(), r = Number();
            return Rectangle(x, y, w, h, r);
        }
    }
    throw std::runtime_error(std::string("unknown path command ") + command);
}

std::vector<Contour> Parser::Run() {
    char command = 0;
    for (SkipBlanks(); Pos < Text.size(); SkipBlanks()) {
        const char c = Text[Pos];
        if ((c | 32) >= 'a' && (c | 32) <= 'z') {
            command = c;
            Pos++;
        }
        if ((command | 32) == 'z') {
            if (Result.empty()) throw std::runtime_error("nothing to close");
            Result.back().Closed = true;
            Last = Result.back().Points.front();
            // A number after Z must not repeat it: Z reads nothing, so the loop would never move
            // on. With 0, Command throws.
            command = 0;
            continue;
        }
        Command(command);
        // One less turns M into L and m into l, so the points stay absolute or relative as they
        // were.
        if ((command | 32) == 'm') command = char(command - 1);  // more points after M are lines
    }
    return std::move(Result);
}
}  // namespace

std::vector<Contour> ParsePath(std::string_view text) {
    return Parser(text).Run();
}
