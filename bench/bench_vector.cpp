// Parts of controls drawn by the vector renderer; cairo draws the same in vector_peer.cpp.
#include "core/DSP_IPP.h"
#include "core/Units.h"
#include "graphics/AggRenderer.h"
#include "VectorWork.h"

// Draws discs, rings, round rectangles and a window frame through the renderer into a picture in
// memory, and times each kind. This function writes a grey ramp into the renderer's fill table;
// the gradient call that follows it lays out where the ramp runs. Fill and line settings stay in
// the renderer from one test to the next, so the order of the tests is part of their setup.
static void FillTable(IAggRenderer& r, int from, int to) {
    AggGradientEntry* table = r.GetGradientTable(aggFill);
    for (int i = 0; i < 256; ++i) {
        // Colours are scaled by 128: 200 becomes 25600, and 255 becomes 32640, which still fits 16
        // bits.
        const int16_t c = int16_t((from * (255 - i) + to * i) * 128 / 255);
        table[i] = {{c, c, c, 255 * 128}};
    }
}

int main() {
    const TUnitsUser units({CoreUnits()});
    BindAggRenderer();
    VectorPicture picture;
    IAggRenderer& r = *NewAggRenderer();
    r.Attach(picture.Pixels.data(), picture.Width, picture.Height, picture.Width * 4);

    for (const double radius : {12, 24, 48}) {
        char name[60];
        std::snprintf(name, sizeof name, "disc, %g wide, radial gradient", 2 * radius);
        MeasureDrawing(name, 2000, [&](int i) {
            const double x = PlaceX(i), y = PlaceY(i);
            // The far end changes with i, through 50 values, so successive drawings do not share
            // the same ramp.
            FillTable(r, 200, 100 + i % 50);
            // Centred on the top edge of the disc and twice its radius, so the ramp just reaches
            // the bottom edge.
            r.RadialGradient(x, y - radius, 2 * radius, aggFill);
            r.Ellipse(x, y, radius, radius);
        });
        std::snprintf(name, sizeof name, "disc, %g wide, linear gradient", 2 * radius);
        MeasureDrawing(name, 2000, [&](int i) {
            const double x = PlaceX(i), y = PlaceY(i);
            FillTable(r, 200, 100 + i % 50);
            r.LinearGradient(x, y - radius, x, y + radius, aggFill);
            r.Ellipse(x, y, radius, radius);
        });
    }
    MeasureDrawing("disc, 48 wide, one translucent colour", 2000, [&](int i) {
        r.SetFillColor(0x80204060);
        r.Ellipse(PlaceX(i), PlaceY(i), 24, 24);
    });
    // Without this the ring would still be filled with the colour of the test before.
    r.NoFill();
    r.SetLineColor(0xFF204060);
    MeasureDrawing("ring, 48 wide, 2 pixels of line", 2000, [&](int i) {
        r.SetLineWidth(2);
        r.Ellipse(PlaceX(i), PlaceY(i), 24, 24);
    });
    // Takes the ring's line off the shapes that follow; their fill is set anew in each test.
    r.NoLine();
    MeasureDrawing("round rectangle, 100 x 24, linear gradient", 2000, [&](int i) {
        const double x = PlaceX(i), y = PlaceY(i);
        FillTable(r, 200, 100 + i % 50);
        r.LinearGradient(x, y, x, y + 24, aggFill);
        r.RoundedRect(x, y, x + 100, y + 24, 4);
    });
    MeasureDrawing("frame of a window, 780 x 580, 2 wide", 500, [&](int) {
        r.SetFillColor(0xFF204060);
        r.BeginPath();
        // The inner rectangle runs the opposite way round, so the two cancel inside it and just
        // the border of 2 pixels is filled.
        r.MoveTo(10, 10), r.LineTo(790, 10), r.LineTo(790, 590), r.LineTo(10, 590), r.ClosePath();
        r.MoveTo(12, 12), r.LineTo(12, 588), r.LineTo(788, 588), r.LineTo(788, 12), r.ClosePath();
        r.DrawPath(aggFillPath);
    });
    // The renderer is held by a plain reference, so it has to be released by hand.
    r.Release();
}
