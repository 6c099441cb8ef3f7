#pragma once
// What bench_vector.cpp and its peer both draw: the parts of controls, again and again, in pictures per second.
#include <cstdint>
#include <cstdio>
#include <vector>

#include "Measuring.h"

struct VectorPicture {
    static constexpr int Width = 800, Height = 600;
    std::vector<uint32_t> Pixels = std::vector<uint32_t>(size_t(Width) * Height, 0xFF404040);
};

// Draw(i): one picture, at a place that follows from i.
template <class Draw>
void MeasureDrawing(const char* name, int count, Draw&& draw) {
    const double best = BestSeconds(15, [&] {
        for (int i = 0; i < count; ++i) draw(i);
    });
    std::printf("%-44s%10.0f /s\n", name, count / best);
}

inline double PlaceX(int i) {
    return 60 + i * 37 % 600 + i % 4 * 0.25;
}
inline double PlaceY(int i) {
    return 60 + i * 53 % 450 + i % 3 * 0.25;
}
