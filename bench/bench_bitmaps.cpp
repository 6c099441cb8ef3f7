// Fills, copies and blends of 32-bit bitmaps; pixman does the same in bitmaps_peer.cpp.
#include "BitmapWork.h"
#include "core/Units.h"
#include "graphics/DIB.h"

// Times operations on 32-bit pixels for every size in BitmapSizes, then three more for the button
// alone. Except for averaging, source is what is read; dest is written by all of them and never
// reset, so each measurement starts from what the one before has left there.
int main() {
    const TUnitsUser units({CoreUnits()});
    std::vector<uint32_t> above = SomePixels(), below = SomePixels();
    const TDIB source(above.data(), SurfaceWidth, SurfaceHeight, SurfaceWidth * 4, 32);
    TDIB dest(below.data(), SurfaceWidth, SurfaceHeight, SurfaceWidth * 4, 32);
    constexpr TPixel color(0xFF406080);
    for (const BitmapSize size : BitmapSizes) {
        const auto at = [&](int x, int y) { return TRect{x, y, x + size.Width, y + size.Height}; };
        const auto measure = [&](const char* name, auto run) { MeasureBitmap(name, size, run); };
        measure("fill", [&](int x, int y) { dest.FillRect(at(x, y), color, 256); });
        measure("translucent fill", [&](int x, int y) { dest.FillRect(at(x, y), color, 128); });
        measure("copy", [&](int x, int y) { source.CopyTo(dest, x, y, at(0, 0)); });
        measure("blend by alpha", [&](int x, int y) { source.BlendTo(dest, x, y, at(0, 0), 256); });
        measure("blend by alpha, faded", [&](int x, int y) { source.BlendTo(dest, x, y, at(0, 0), 128); });
        measure("add", [&](int x, int y) {
            // The mode stays with dest, so each run puts it back; otherwise the measurements that
            // follow would add as well.
            dest.SetPixelMode(TPixelMode::Add);
            dest.FillRect(at(x, y), TPixel(0x01010101), 256);
            dest.SetPixelMode(TPixelMode::Normal);
        });
        // Half the size goes in and twice the scale comes out: for the button, 100 x 12 pixels
        // fill 200 x 24.
        const TRect half = {0, 0, size.Width / 2, size.Height / 2};
        measure("twice as large, linear",
                [&](int x, int y) { source.ResizeFrom(dest, half, at(x, y), 2, 2, 0, 0, inLinear); });
    }
    // Without a like there
    const BitmapSize button = BitmapSizes[1];
    const TRect rect = {0, 0, button.Width, button.Height};
    MeasureBitmap("dithered gradient", button, [&](int, int) { dest.GradientFillRect(rect, color, TPixel(), 256); });
    // The other way round: 400 x 48 pixels of source shrink to 200 x 24.
    MeasureBitmap("half as large, averaged", button, [&](int, int) {
        source.ResizeFrom(dest, {0, 0, 2 * rect.Right, 2 * rect.Bottom}, rect, 0.5, 0.5, 0, 0, inSuper);
    });
    MeasureBitmap("box blur, 5 x 5", button, [&](int, int) { dest.BoxBlur(rect, 5, 5, 2, 2); });
}
