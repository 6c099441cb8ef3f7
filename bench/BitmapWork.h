#pragma once
// The rectangles of bench_bitmaps.cpp and of bitmaps_peer.cpp, its yardstick.
#include <cstdio>
#include <vector>

#include "Measuring.h"

struct BitmapSize {
    int Width, Height;
};
constexpr BitmapSize BitmapSizes[] = {{16, 16}, {200, 24}, {1200, 700}};  // a glyph, a button, a window
constexpr int SurfaceWidth = 1280, SurfaceHeight = 720;

// Pixels with all kinds of alpha, premultiplied.
inline std::vector<uint32_t> SomePixels() {
    std::vector<uint32_t> pixels(SurfaceWidth * SurfaceHeight);
    uint32_t seed = 1;
    for (uint32_t& pixel : pixels) {
        seed = seed * 1664525u + 1013904223u;
        const uint32_t alpha = seed >> 24;
        pixel = alpha << 24 | (alpha / 2) << 16 | (alpha / 3) << 8 | alpha / 4;
    }
    return pixels;
}

// Run gets the left and top of each rectangle.
template <class Run>
void MeasureBitmap(const char* name, BitmapSize size, Run&& run) {
    const int times = 20000000 / (size.Width * size.Height + 2000) / 4 + 1;
    const double best = BestSeconds(9, [&] {
        for (int i = 0; i < times; ++i) run(i * 7 % (SurfaceWidth - size.Width), i * 3 % (SurfaceHeight - size.Height));
    });
    std::printf("%-28s%5d x%4d%10.3f us\n", name, size.Width, size.Height, best / times * 1e6);
}
