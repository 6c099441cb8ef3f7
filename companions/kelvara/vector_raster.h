#pragma once
// Turns polygons into coverage: how much of each pixel lies inside.
//
// Polygons are collected as edges in 256ths of a pixel, cut to the clip box. Sweep then goes down the rows. Each edge
// leaves in each pixel that it crosses by how much the coverage changes there, so that a running sum along the row
// gives the exact area. Blocks of pixels without an edge are never looked at, and no more than a band of rows is held
// at once.
#include <algorithm>
#include <bit>
#include <cstdint>
#include <utility>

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
    void DrawEdges(int firstRow, int endRow);
    static void DrawInRow(int* row, uint64_t* touched, int x1, int x2, int height);
    template <class Paint>
    void SweepRow(int* row, uint64_t* touched, int y, Winding winding, Paint& paint);

    PixelBox clip{};
    int width = 0, height = 0;                     // of the clip box, in 256ths
    int left = 0, top = 0, right = 0, bottom = 0;  // what the edges span, in 256ths
    Array<Edge> edges;

    // A band's sums, and a bit for each block that has an edge. All zero between drawings.
    Array<int> sums;
    Array<uint64_t> blocks;
    int firstColumn = 0, columns = 0, words = 0, bandRows = 0;
};

// ---- Sweeping
template <class Paint>
void Rasterizer::Sweep(Winding winding, Paint& paint) {
    if (!edges.Count() || !edges.Complete() || !PrepareBands()) return;
    const int lastRow = (bottom + 255) >> 8;
    for (int bandTop = top >> 8; bandTop < lastRow; bandTop += bandRows) {
        const int rows = std::min(bandRows, lastRow - bandTop);
        DrawEdges(bandTop, bandTop + rows);
        for (int i = 0; i < rows; ++i)
            SweepRow(sums.Data() + size_t(i) * columns, blocks.Data() + size_t(i) * words, clip.top + bandTop + i,
                     winding, paint);
    }
}

template <class Paint>
void Rasterizer::SweepRow(int* row, uint64_t* touched, int y, Winding winding, Paint& paint) {
    const __m128i zero = _mm_setzero_si128(), most = _mm_set1_epi16(full), half = _mm_set1_epi32(256);
    const int shown = std::min((width >> 8) - firstColumn, columns), left = clip.left + firstColumn;
    __m128i sum = zero;   // of all changes so far, four times
    uint16_t before = 0;  // the coverage that it means
    int done = 0;
    const auto continueTo = [&](int x) {
        if (before == full && x > done) paint.Solid(left + done, y, x - done);
        if (before == 0 || before == full) return;
        uint16_t same[64];
        std::fill_n(same, 64, before);
        for (; done < x; done += 64) paint.Edges(left + done, y, std::min(64, x - done), same);
    };

    for (int word = 0; word < words; ++word) {
        for (uint64_t bits = std::exchange(touched[word], 0); bits; bits &= bits - 1) {
            const int x = (word * 64 + std::countr_zero(bits)) * block;
            __m128i* cells = reinterpret_cast<__m128i*>(row + x);
            const __m128i changes1 = _mm_loadu_si128(cells), changes2 = _mm_loadu_si128(cells + 1);
            _mm_storeu_si128(cells, zero);
            _mm_storeu_si128(cells + 1, zero);
            if (x >= shown) continue;
            continueTo(x);

            const auto runningSum = [](__m128i v) {
                v = _mm_add_epi32(v, _mm_slli_si128(v, 4));
                return _mm_add_epi32(v, _mm_slli_si128(v, 8));
            };
            const auto coverage = [&](__m128i v) {
                // Clockwise areas have negative sums. Either these count, or the distance from zero.
                const __m128i turn = winding == Winding::Clockwise ? _mm_set1_epi32(-1) : _mm_srai_epi32(v, 31);
                v = _mm_sub_epi32(_mm_xor_si128(v, turn), turn);
                return _mm_srai_epi32(_mm_add_epi32(v, half), 9);
            };
            const __m128i sums1 = _mm_add_epi32(runningSum(changes1), sum);
            const __m128i sums2 = _mm_add_epi32(runningSum(changes2), _mm_shuffle_epi32(sums1, 0xFF));
            sum = _mm_shuffle_epi32(sums2, 0xFF);
            alignas(16) uint16_t covered[block];
            const __m128i packed = _mm_packs_epi32(coverage(sums1), coverage(sums2));
            _mm_store_si128(reinterpret_cast<__m128i*>(covered), _mm_max_epi16(_mm_min_epi16(packed, most), zero));
            before = covered[block - 1];
            done = std::min(x + block, shown);
            paint.Edges(left + x, y, done - x, covered);
        }
    }
    continueTo(shown);
}

}  // namespace drawing
