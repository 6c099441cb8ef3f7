#include "vector_raster.h"

#include <algorithm>
#include <climits>

namespace drawing {

void Rasterizer::Begin(const PixelBox& box) {
    clip = box;
    width = (box.right - box.left) * 256;
    height = (box.bottom - box.top) * 256;
    left = top = INT_MAX;
    right = bottom = INT_MIN;
    edges.Clear();
}

// Far beyond every bitmap, and differences still fit into an integer.
static int ToFixed(double v) {
    constexpr double limit = 1 << 29;
    return _mm_cvtsd_si32(_mm_set_sd(std::min(std::max(v * 256, -limit), limit)));
}

void Rasterizer::Add(const Point* points, size_t count, const Transform& toPixels) {
    if (count < 2) return;
    Transform t = toPixels;
    t.dx -= clip.left;
    t.dy -= clip.top;
    const Point last = t(points[count - 1]);
    int x = ToFixed(last.x), y = ToFixed(last.y);
    for (size_t i = 0; i < count; ++i) {
        const Point p = t(points[i]);
        const int nextX = ToFixed(p.x), nextY = ToFixed(p.y);
        if (nextY != y) AddLine(x, y, nextX, nextY);
        x = nextX;
        y = nextY;
    }
}

// Cuts the line to the clip box. What is left of it still changes the winding of all pixels in its rows, so it becomes
// a line along the left side.
void Rasterizer::AddLine(int x1, int y1, int x2, int y2) {
    const auto inside = [](int v, int size) { return unsigned(v) <= unsigned(size); };
    if (inside(x1, width) && inside(x2, width) && inside(y1, height) && inside(y2, height))
        return AddInside(x1, y1, x2, y2);
    if ((y1 <= 0 && y2 <= 0) || (y1 >= height && y2 >= height)) return;

    const double dx = double(x2) - x1, dy = double(y2) - y1;
    const int fromX = x1, fromY = y1;
    const auto cutRow = [&](int& x, int& y) {
        const int cut = std::clamp(y, 0, height);
        if (cut != y) x = int(fromX + dx * (double(cut) - fromY) / dy);
        y = cut;
    };
    cutRow(x1, y1);
    cutRow(x2, y2);
    if (y1 == y2) return;

    const auto rowAt = [&](int x) {
        const int y = int(fromY + dy * (double(x) - fromX) / dx);
        return std::clamp(y, std::min(y1, y2), std::max(y1, y2));
    };
    if (x1 < 0 || x2 < 0) {
        if (x1 < 0 && x2 < 0) return AddInside(0, y1, 0, y2);
        const int y = rowAt(0);
        if (x1 < 0) {
            AddInside(0, y1, 0, y);
            x1 = 0;
            y1 = y;
        } else {
            AddInside(0, y, 0, y2);
            x2 = 0;
            y2 = y;
        }
    }
    if (x1 > width || x2 > width) {
        right = width;  // areas may reach the right side without an edge there
        if (x1 > width && x2 > width) return;
        const int y = rowAt(width);
        if (x1 > width) {
            x1 = width;
            y1 = y;
        } else {
            x2 = width;
            y2 = y;
        }
    }
    AddInside(x1, y1, x2, y2);
}

void Rasterizer::AddInside(int x1, int y1, int x2, int y2) {
    if (y1 == y2) return;
    left = std::min({left, x1, x2});
    right = std::max({right, x1, x2});
    top = std::min({top, y1, y2});
    bottom = std::max({bottom, y1, y2});
    edges.Add({x1, y1, x2, y2});
}

bool Rasterizer::PrepareBands() {
    firstColumn = left >> 8;
    // An edge also changes the pixel after its own.
    const int blockCount = ((right >> 8) - firstColumn + 1) / block + 1;
    columns = blockCount * block;
    words = (blockCount + 63) / 64;
    bandRows = std::clamp(bandSize / columns, 1, ((bottom + 255) >> 8) - (top >> 8));
    return sums.ReserveZeros(size_t(bandRows) * columns) && blocks.ReserveZeros(size_t(bandRows) * words);
}

void Rasterizer::DrawEdges(int firstRow, int endRow) {
    const int bandTop = firstRow << 8, bandBottom = endRow << 8;
    for (size_t i = 0; i < edges.Count(); ++i) {
        auto [x1, y1, x2, y2] = edges[i];
        int direction = 1;
        if (y1 > y2) {
            std::swap(x1, x2);
            std::swap(y1, y2);
            direction = -1;
        }
        int y = std::max(y1, bandTop);
        const int end = std::min(y2, bandBottom);
        if (y >= end) continue;

        const int offset = firstColumn << 8;
        const size_t rowInBand = size_t((y >> 8) - firstRow);
        int* row = sums.Data() + rowInBand * columns;
        uint64_t* touched = blocks.Data() + rowInBand * words;
        const int64_t slope = int64_t(65536.0 * (double(x2) - x1) / (y2 - y1));
        int64_t exact = (int64_t(x1 - offset) << 16) + 0x8000 + slope * (y - y1);  // rounded when it is used
        int x = int(exact >> 16);
        while (y < end) {
            const int next = std::min((y | 255) + 1, end);
            exact += slope * (next - y);
            const int nextX = next == y2 ? x2 - offset : int(exact >> 16);
            DrawInRow(row, touched, x, nextX, (next - y) * direction);
            row += columns;
            touched += words;
            x = nextX;
            y = next;
        }
    }
}

// An edge within one row: the pixel at its place gets the part of the row's height that lies right of the edge, the
// next one the rest. A whole pixel is 256 * 512.
void Rasterizer::DrawInRow(int* row, uint64_t* touched, int x1, int x2, int height) {
    if (x1 > x2) std::swap(x1, x2);
    const int first = x1 >> 8, last = x2 >> 8;
    for (int i = first / block; i <= (last + 1) / block; ++i) touched[i / 64] |= uint64_t(1) << i % 64;
    const auto put = [row](int column, int part, int twiceMiddle) {
        const int rest = part * twiceMiddle;
        row[column] += part * 512 - rest;
        row[column + 1] += rest;
    };
    if (first == last) return put(first, height, (x1 & 255) + (x2 & 255));

    // The height grows evenly along the way; every pixel gets its share, and all together exactly the height.
    const int64_t slope = int64_t(height) * 65536 / (x2 - x1);
    int64_t exact = slope * (256 - (x1 & 255)) + 0x8000;
    int done = int(exact >> 16);
    put(first, done, (x1 & 255) + 256);
    for (int column = first + 1; column < last; ++column) {
        exact += slope * 256;
        const int sum = int(exact >> 16);
        put(column, sum - done, 256);
        done = sum;
    }
    put(last, height - done, x2 & 255);
}

}  // namespace drawing
