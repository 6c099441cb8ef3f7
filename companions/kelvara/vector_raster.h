#pragma once
// Turns polygons into coverage: how much of each pixel lies inside.
//
// Polygons are collected as edges in 256ths of a pixel, cut to the clip box. Sweep then goes down the rows. Each edge
// leaves in each pixel that it crosses by how much the coverage changes there, so that a running sum along the row
// gives the exact area. Only pixels with edges cost more than a glance, and no more than a band of rows is held at
// once.
#include <cstdint>
#include <cstring>

#include "vector_geometry.h"

namespace drawing {

// Which sums of windings are inside.
enum class Winding { NonZero, Clockwise };

struct PixelBox {
    int left, top, right, bottom;  // without right and bottom
};

class Rasterizer {
public:
    static constexpr int full = 256;  // a pixel that is covered completely

    void Begin(const PixelBox& clip);                                        // not empty
    void Add(const Point* points, size_t count, const Transform& toPixels);  // a polygon; it closes itself

    // Calls for all pixels with coverage, in order:
    //   paint.Solid(x, y, count)             completely covered
    //   paint.Edges(x, y, count, coverage)   0 to full for each pixel
    template <class Paint>
    void Sweep(Winding winding, Paint& paint);

private:
    struct Edge {
        int x1, y1, x2, y2;
    };
    static constexpr int block = 8;          // pixels looked at together
    static constexpr int bandSize = 0x8000;  // in sums, unless a single row is longer

    void AddLine(int x1, int y1, int x2, int y2);
    void AddInside(int x1, int y1, int x2, int y2);
    bool PrepareBands();
    void DrawEdges(int top, int bottom);
    static void DrawInRow(int* row, int x1, int x2, int height);

    PixelBox clip{};
    int width = 0, height = 0;                     // of the clip box, in 256ths
    int left = 0, top = 0, right = 0, bottom = 0;  // what the edges span, in 256ths
    Array<Edge> edges;

    // The sums of a band, all zero between drawings.
    Array<int> sums;
    size_t zeroed = 0;
    int firstColumn = 0, columns = 0, bandRows = 0;
};

// ---- Sweeping
template <class Paint>
void Rasterizer::Sweep(Winding winding, Paint& paint) {
    if (!edges.Count() || !edges.Complete() || !PrepareBands()) return;
    const __m128i zero = _mm_setzero_si128(), most = _mm_set1_epi16(full), half = _mm_set1_epi32(full);
    const __m128i negative = _mm_set1_epi32(winding == Winding::Clockwise ? -1 : 0);
    const int lastRow = (bottom + 255) >> 8;

    for (int bandTop = top >> 8; bandTop < lastRow; bandTop += bandRows) {
        const int bandBottom = bandTop + bandRows < lastRow ? bandTop + bandRows : lastRow;
        DrawEdges(bandTop, bandBottom);
        for (int row = bandTop; row < bandBottom; ++row) {
            int* cell = sums.Data() + size_t(row - bandTop) * columns;
            const int y = clip.top + row;
            __m128i sum = zero;  // before this block, in all four parts
            int before = 0;      // the coverage that it means
            int solidFrom = -1;  // where complete coverage began
            const int shown = (width >> 8) - firstColumn < columns ? (width >> 8) - firstColumn : columns;
            const auto endSolid = [&](int at) {
                if (solidFrom >= 0) paint.Solid(clip.left + firstColumn + solidFrom, y, at - solidFrom);
                solidFrom = -1;
            };
            for (int x = 0; x < columns; x += block, cell += block) {
                __m128i* at = reinterpret_cast<__m128i*>(cell);
                __m128i a = _mm_loadu_si128(at), b = _mm_loadu_si128(at + 1);
                const bool unchanged = _mm_movemask_epi8(_mm_cmpeq_epi32(_mm_or_si128(a, b), zero)) == 0xFFFF;
                if (unchanged && (before == 0 || before == full)) {
                    if (before && solidFrom < 0 && x < shown) solidFrom = x;
                    continue;
                }
                const int count = shown - x < block ? shown - x : block;
                _mm_storeu_si128(at, zero);
                _mm_storeu_si128(at + 1, zero);
                if (count <= 0) continue;
                endSolid(x);

                const auto runningSum = [](__m128i v) {
                    v = _mm_add_epi32(v, _mm_slli_si128(v, 4));
                    return _mm_add_epi32(v, _mm_slli_si128(v, 8));
                };
                a = _mm_add_epi32(runningSum(a), sum);
                b = _mm_add_epi32(runningSum(b), _mm_shuffle_epi32(a, 0xFF));
                sum = _mm_shuffle_epi32(b, 0xFF);
                const auto coverage = [&](__m128i v) {
                    // Clockwise areas have negative sums; either these count, or the distance from zero.
                    const __m128i turn = winding == Winding::Clockwise ? negative : _mm_srai_epi32(v, 31);
                    v = _mm_sub_epi32(_mm_xor_si128(v, turn), turn);
                    return _mm_srai_epi32(_mm_add_epi32(v, half), 9);
                };
                alignas(16) uint16_t covered[block];
                const __m128i packed =
                    _mm_max_epi16(_mm_min_epi16(_mm_packs_epi32(coverage(a), coverage(b)), most), zero);
                _mm_store_si128(reinterpret_cast<__m128i*>(covered), packed);
                before = covered[block - 1];
                if (_mm_movemask_epi8(_mm_cmpeq_epi16(packed, zero)) != 0xFFFF)
                    paint.Edges(clip.left + firstColumn + x, y, count, covered);
            }
            endSolid(shown);
        }
    }
}

}  // namespace drawing
