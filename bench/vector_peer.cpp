// The drawings of bench_vector.cpp by cairo's image back end.
#include <cairo/cairo.h>

#include <numbers>

#include "VectorWork.h"

// Fills the current path with greys given from 0 to 255, which cairo wants from 0 to 1: 200
// becomes 0.784. It uses up the pattern: cairo_set_source takes a reference of its own, so the
// caller's is dropped here.
static void Fill(cairo_t* c, cairo_pattern_t* pattern, int from, int to) {
    cairo_pattern_add_color_stop_rgb(pattern, 0, from / 255.0, from / 255.0, from / 255.0);
    cairo_pattern_add_color_stop_rgb(pattern, 1, to / 255.0, to / 255.0, to / 255.0);
    cairo_set_source(c, pattern);
    cairo_pattern_destroy(pattern);
    cairo_fill(c);
}
static void Disc(cairo_t* c, int i, double radius) {
    // With a current point left over, cairo_arc would first draw a line from there to the start of
    // the arc.
    cairo_new_path(c);
    cairo_arc(c, PlaceX(i), PlaceY(i), radius, 0, 2 * std::numbers::pi);
}

int main() {
    VectorPicture picture;
    // Cairo draws into the picture's own memory, so the picture must outlive the surface.
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(picture.Pixels.data()),
                                            CAIRO_FORMAT_ARGB32, picture.Width, picture.Height, picture.Width * 4);
    cairo_t* c = cairo_create(surface);

    for (const double radius : {12, 24, 48}) {
        char name[60];
        std::snprintf(name, sizeof name, "disc, %g wide, radial gradient", 2 * radius);
        MeasureDrawing(name, 2000, [&](int i) {
            const double x = PlaceX(i), y = PlaceY(i) - radius;
            Disc(c, i, radius);
            // The gradient starts at the top of the disc and its outer circle just touches the
            // bottom: for radius 24 the centre lies 24 above that of the disc and the gradient
            // reaches 48. The end colour runs from 100 to 149.
            Fill(c, cairo_pattern_create_radial(x, y, 0, x, y, 2 * radius), 200, 100 + i % 50);
        });
        std::snprintf(name, sizeof name, "disc, %g wide, linear gradient", 2 * radius);
        MeasureDrawing(name, 2000, [&](int i) {
            const double x = PlaceX(i), y = PlaceY(i);
            Disc(c, i, radius);
            Fill(c, cairo_pattern_create_linear(x, y - radius, x, y + radius), 200, 100 + i % 50);
        });
    }
    MeasureDrawing("disc, 48 wide, one translucent colour", 2000, [&](int i) {
        cairo_set_source_rgba(c, 0.375, 0.25, 0.125, 0.5);
        Disc(c, i, 24);
        cairo_fill(c);
    });
    // Source and line width stay in the context, so they are set once, outside the measured
    // drawings.
    cairo_set_source_rgb(c, 0.375, 0.25, 0.125);
    cairo_set_line_width(c, 2);
    MeasureDrawing("ring, 48 wide, 2 pixels of line", 2000, [&](int i) {
        Disc(c, i, 24);
        // Closing joins the ends of the line, which would otherwise get a cap each.
        cairo_close_path(c);
        cairo_stroke(c);
    });
    MeasureDrawing("round rectangle, 100 x 24, linear gradient", 2000, [&](int i) {
        const double x = PlaceX(i), y = PlaceY(i), r = 4, quarter = std::numbers::pi / 2;
        cairo_new_path(c);
        // With y pointing down, angles grow clockwise: this arc is the top left corner. Cairo
        // links each arc to the one before with a straight line.
        cairo_arc(c, x + r, y + r, r, 2 * quarter, 3 * quarter);
        cairo_arc(c, x + 100 - r, y + r, r, 3 * quarter, 4 * quarter);
        cairo_arc(c, x + 100 - r, y + 24 - r, r, 0, quarter);
        cairo_arc(c, x + r, y + 24 - r, r, quarter, 2 * quarter);
        cairo_close_path(c);
        Fill(c, cairo_pattern_create_linear(x, y, x, y + 24), 200, 100 + i % 50);
    });
    // The gradient of the last Fill is still the source.
    cairo_set_source_rgb(c, 0.375, 0.25, 0.125);
    MeasureDrawing("frame of a window, 780 x 580, 2 wide", 500, [&](int) {
        cairo_new_path(c);
        cairo_rectangle(c, 10, 10, 780, 580);
        // The negative width turns this rectangle the other way round, from x = 788 back to 12.
        // Under the default winding rule the two cancel out inside, which leaves a frame 2 wide.
        cairo_rectangle(c, 788, 12, -776, 576);
        cairo_fill(c);
    });
    cairo_destroy(c);
    cairo_surface_destroy(surface);
}
