// Waveform columns and the round shapes of controls, in the sizes that the window has.
#include <cmath>
#include <cstdio>
#include <functional>
#include <vector>

#include "graphics/SoftLines.h"
#include "Measuring.h"

// Draws waveform columns, circles, lines and a round rectangle into one bitmap and prints the
// microseconds for each. Measure repeats a drawing many times within one timing and divides by
// that number, since a single shape is too short to time well. The columns are worked out
// beforehand, so only the drawing is timed. Nothing is cleared between the tests; each draws over
// what the others left.
static void Measure(const char* name, int times, const std::function<void()>& run) {
    const double best = BestSeconds(7, [&] {
        for (int i = 0; i < times; ++i) run();
    });
    std::printf("%-44s%9.2f us\n", name, best / times * 1e6);
}

int main() {
    constexpr int width = 1000, height = 300;
    constexpr TPixel color(0xFF40E840);
    TDIB view(width, height, 32);
    view.FillRect(view.GetBoundsRect(), TPixel(0xFF202428));

    // Full: a recording seen from afar, each column as high as the sound is loud. Steep: a zoomed-in curve.
    std::vector<TWaveSpan> full(width), steep(width);
    // Carried from column to column, as each update builds on the one before. Column 0 restarts
    // it, so the second curve does not join on to the end of the first.
    TWaveSpan span;
    for (int x = 0; x < width; ++x) {
        const float size = 100 + 40 * Noise();
        span.UpdateEx(150 - size, 150 + size, 0, x ? 0 : wsRestart);
        full[size_t(x)] = span;
    }
    for (int x = 0; x < width; ++x) {
        // Between 10 and 290, inside the view. A wave takes about 21 columns, and neighbours
        // differ by up to 42 pixels.
        const float y = 150 + 140 * std::sin(float(x) * 0.3f);
        span.UpdateEx(y, y, 0, x ? 0 : wsRestart);
        steep[size_t(x)] = span;
    }
    // The function it returns refers to the view and the spans, which have to outlive it, but has
    // its own copy of alpha.
    const auto columns = [&](const std::vector<TWaveSpan>& spans, int alpha) {
        return [&view, &spans, alpha] {
            for (int x = 0; x < width; ++x) DrawSoftVLine(view, x, spans[size_t(x)], color, 2, alpha);
        };
    };
    Measure("1000 columns of a waveform", 50, columns(full, 256));
    Measure("  translucent", 50, columns(full, 128));
    Measure("1000 columns of a steep curve", 50, columns(steep, 256));
    // A yardstick for the columns: 1000 x 200 pixels without any blending. Volatile keeps the
    // compiler from merging or dropping the writes.
    Measure("  the same pixels, plainly set", 50, [&] {
        for (int x = 0; x < width; ++x) {
            uint8_t* at = view.GetScanLine(50) + x * 4;
            for (int y = 0; y < 200; ++y, at += view.GetPitch())
                *reinterpret_cast<volatile uint32_t*>(at) = color.Value;
        }
    });

    // The centre lies off the pixel grid, so the left and right edges are not alike.
    Measure("disc, radius 20", 2000, [&] { view.FillCircle(100.3f, 100, 0, 20, color, 1); });
    Measure("disc, radius 100", 200, [&] { view.FillCircle(150.3f, 150, 0, 100, color, 1); });
    Measure("ring, 18 to 20", 2000, [&] { view.FillCircle(100.3f, 100, 18, 20, color, 1); });
    Measure("glow, 10 to 30", 1000, [&] { view.GlowCircle(100.3f, 100, 10, 30, color, 1, 3); });
    Measure("shaded disc, radius 20", 1000, [&] { view.DrawShape(100.3f, 100, 0, 20, color, 1, 2, 0, 0, 0, 0, 0); });
    Measure("thick line, 60 pixels", 2000, [&] { view.DrawLineF(50, 50, 92, 92, 2, color, 0, 1); });
    Measure("thin line, 60 pixels", 2000, [&] { view.DrawLineAA(50, 50, 102, 80, 0, color); });
    Measure("round rectangle, 200 x 40", 2000, [&] {
        view.FillRoundRect({10, 10, 210, 50}, 6, color, 256, true, true, true, true);
    });
}
