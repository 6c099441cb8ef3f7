// Single pixels, and the rows and columns with an alpha for each pixel that the shapes are drawn with.
#include <algorithm>

#include "graphics/DIB.h"
#include "graphics/PixelRows.h"

// Blends one colour into pixels, rows and columns under the mode set here, which stays in force
// for all later calls. Each call first cuts its area to the clip rectangle and asks for write
// access only if something is left. Pixels of four bytes mostly go to the row routines, others
// through the same arithmetic byte by byte. Alphas run from 0 to 256, and bitmaps with fewer than
// three bytes for a pixel are left as they are.
void TDIB::SetPixelMode(TPixelMode mode, int channel) {
    FPixelMode = mode;
    FModeChannel = uint8_t(std::clamp(channel, 0, 2));
}

TPixel TDIB::ChangingChannels() const {
    // Channel 1 gives 0x0000FF00. The channel is clamped to 0 to 2, so the fourth byte is never
    // the one selected.
    return TPixel(FPixelMode == TPixelMode::Channel ? 255u << (FModeChannel * 8) : 0xFFFFFFFFu);
}

// The same arithmetic as that of the rows, for pixels of three bytes and for lone ones.
static void BlendBytes(uint8_t* pixel, int bytes, TPixel color, int alpha, TPixelMode mode, TPixel channels) {
    // With 256 the shift by 8 yields the colour itself; halfway, at 128, 100 blended with 200
    // gives 150.
    alpha = std::clamp(alpha, 0, 256);
    for (int k = 0; k < bytes; ++k) {
        const int d = pixel[k], c = color.Byte(k);
        if (mode == TPixelMode::Add)
            pixel[k] = uint8_t(std::min(d + (c * alpha >> 8), 255));
        else if (mode == TPixelMode::Subtract)
            pixel[k] = uint8_t(std::max(d - (c * alpha >> 8), 0));
        else if (channels.Byte(k))
            pixel[k] = uint8_t(d + ((c - d) * alpha >> 8));
    }
}

void TDIB::PutPixel(int x, int y, TPixel color) {
    // Still follows the mode: in Add mode the full colour is added instead of replacing the pixel.
    BlendPixelProc(x, y, color, 256);
}

void TDIB::BlendPixelProc(int x, int y, TPixel color, int alpha) {
    if (x < FClipRect.Left || x >= FClipRect.Right || y < FClipRect.Top || y >= FClipRect.Bottom) return;
    if (FBytesPerPixel >= 3 && BeginWrite())
        BlendBytes(At(x, y), FBytesPerPixel, color, alpha, FPixelMode, ChangingChannels());
}

void TDIB::BlendRow(int x, int y, const int* alphas, int count, TPixel color) {
    if (y < FClipRect.Top || y >= FClipRect.Bottom || FBytesPerPixel < 3) return;
    const int skipped = std::max(FClipRect.Left - x, 0);
    // A row of 10 from x = -3 with a clip of 0 to 5 skips 3 and keeps min(10, 8) - 3 = 5 pixels.
    count = std::min(count, FClipRect.Right - x) - skipped;
    if (count <= 0 || !BeginWrite()) return;
    // The alphas must advance with the pixels, or the shape would slide along the clip edge.
    alphas += skipped;
    uint8_t* at = At(x + skipped, y);
    if (FBytesPerPixel == 3) {
        for (int i = 0; i < count; ++i) BlendBytes(at + 3 * i, 3, color, alphas[i], FPixelMode, ChangingChannels());
    } else if (FPixelMode == TPixelMode::Add) {
        AddCoverRow32(at, alphas, count, color);
    } else if (FPixelMode == TPixelMode::Subtract) {
        SubCoverRow32(at, alphas, count, color);
    } else {
        // Normal and Channel share this routine; only the mask differs.
        CoverRow32(at, alphas, count, color, ChangingChannels());
    }
}

void TDIB::BlendColumn(int x, int y, const int* alphas, int count, TPixel color) {
    if (x < FClipRect.Left || x >= FClipRect.Right || FBytesPerPixel < 3) return;
    const int skipped = std::max(FClipRect.Top - y, 0);
    count = std::min(count, FClipRect.Bottom - y) - skipped;
    if (count <= 0 || !BeginWrite()) return;
    alphas += skipped;
    uint8_t* at = At(x, y + skipped);
    // This routine takes neither a mode nor a mask, so the other modes use the loop below.
    if (FBytesPerPixel == 4 && FPixelMode == TPixelMode::Normal) return CoverColumn32(at, alphas, count, color, FPitch);
    for (int i = 0; i < count; ++i, at += FPitch)
        BlendBytes(at, FBytesPerPixel, color, alphas[i], FPixelMode, ChangingChannels());
}
