// The work of bench_bitmaps.cpp by pixman.
#include <pixman.h>

#include "BitmapWork.h"

int main() {
    std::vector<uint32_t> above = SomePixels(), below = SomePixels();
    const auto image = [](std::vector<uint32_t>& pixels) {
        // The image draws straight into the vector's memory, so the vectors must neither grow nor
        // go while images are in use. The last argument is the length of a row in bytes.
        return pixman_image_create_bits(PIXMAN_a8r8g8b8, SurfaceWidth, SurfaceHeight, pixels.data(), SurfaceWidth * 4);
    };
    pixman_image_t *source = image(above), *dest = image(below);
    const auto solid = [](uint16_t red, uint16_t green, uint16_t blue, uint16_t alpha) {
        const pixman_color_t color = {red, green, blue, alpha};
        return pixman_image_create_solid_fill(&color);
    };
    // Pixman takes solid colours premultiplied and with 16 bits per channel. An 8-bit value v
    // becomes v * 0x101: alpha 0x80 is 0x8080, and 0x101 is a single step of 255.
    pixman_image_t *half = solid(0x2020, 0x3030, 0x4040, 0x8080), *mask = solid(0, 0, 0, 0x8080),
                   *one = solid(0x101, 0x101, 0x101, 0x101);
    for (const BitmapSize size : BitmapSizes) {
        const auto compose = [&](const char* name, pixman_op_t op, pixman_image_t* from, pixman_image_t* through) {
            MeasureBitmap(name, size, [&](int x, int y) {
                pixman_image_composite32(op, from, through, dest, 0, 0, 0, 0, x, y, size.Width, size.Height);
            });
        };
        MeasureBitmap("fill", size, [&](int x, int y) {
            // Here the row length counts 32-bit words, not bytes as above.
            pixman_fill(below.data(), SurfaceWidth, 32, x, y, size.Width, size.Height, 0xFF406080);
        });
        compose("translucent fill", PIXMAN_OP_OVER, half, nullptr);
        compose("copy", PIXMAN_OP_SRC, source, nullptr);
        compose("blend by alpha", PIXMAN_OP_OVER, source, nullptr);
        compose("blend by alpha, faded", PIXMAN_OP_OVER, source, mask);
        compose("add", PIXMAN_OP_ADD, one, nullptr);
        pixman_transform_t larger;
        // The transform leads from the destination to the source, so a half enlarges: destination
        // pixel 10 reads source position 5.
        pixman_transform_init_scale(&larger, pixman_fixed_1 / 2, pixman_fixed_1 / 2);
        pixman_image_set_transform(source, &larger);
        pixman_image_set_filter(source, PIXMAN_FILTER_BILINEAR, nullptr, 0);
        compose("twice as large, linear", PIXMAN_OP_SRC, source, nullptr);
        // Transform and filter stay with the image. Without taking them back, "copy" and the
        // blends of the next size would be scaled too.
        pixman_image_set_transform(source, nullptr);
        pixman_image_set_filter(source, PIXMAN_FILTER_NEAREST, nullptr, 0);
    }
}
