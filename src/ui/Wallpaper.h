#pragma once
// A bitmap as the background of a window: four margins split it into nine parts. The corners appear once, the edges and
// the middle are repeated until the window is covered, never stretched.
#include "graphics/DIBmp.h"
#include "vcl/WinControls.h"

struct TWPTiler {
    TDIBmp* Bitmap = nullptr;  // not owned; without one the owner's colour is painted
    TRect Border;              // four widths in pixels of the bitmap
    TPoint Offset;             // of the bitmap against the area
    TWinControl* Owner = nullptr;

    void PaintToDC(HDC dc, int width, int height) const;
    // Alpha counts for the plain colour only, when there is no bitmap.
    void PaintToDIB(TDIB& target, int width, int height, int alpha) const;

private:
    template <class DrawTile>
    void Tile(const TRect& clip, int width, int height, DrawTile draw) const;
    bool HasPicture() const;
};

// Paints the frame of a window, the part outside its client area. Region is that of WM_NCPAINT: what has to be painted,
// on the screen; null or 1 for all. Without a bitmap it has FrameCount black lines and raised edges in the frame
// colour.
void PaintWallpaperFrame(TWinControl& control, HRGN region, const TWPTiler& tiler, int frameCount, TColor frameColor);
