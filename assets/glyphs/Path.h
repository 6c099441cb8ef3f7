#pragma once
// Path data as in SVG, in grid units with y down: M L H V Q C A Z, in small letters relative to the last point. Two
// more say whole shapes: O x y r (a circle) and R x y width height radius (a rectangle with round corners).
#include <string_view>
#include <vector>

struct Point {
    double X, Y;
};
struct Contour {
    std::vector<Point> Points;  // curves come as short lines
    bool Closed = false;
};

std::vector<Contour> ParsePath(std::string_view text);  // throws std::runtime_error
