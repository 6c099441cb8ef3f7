#include "ui/Wallpaper.h"

#include <algorithm>

#include "core/Colors.h"
#include "core/Rects.h"
#include "ui/QuickPainting.h"

// ---- Tiling

namespace {
// The tiles along one axis: near margin and middle in one piece, the middle again and again, the far margin.
class TTiles {
public:
    TTiles(int bitmap, int nearMargin, int farMargin, int offset, int size)
        : NearMargin(nearMargin),
          FarMargin(farMargin),
          Bitmap(bitmap),
          End(size + offset - farMargin),
          Source(-offset),
          Length(std::min(End, bitmap + offset - farMargin)) {}

    void Next() {
        At += std::max(Length, 0);
        if (At < End) {
            Source = NearMargin;
            Length = std::min(Bitmap - FarMargin - NearMargin, End - At);
        } else {
            Source = Bitmap - FarMargin;
            Length = IsLast ? 0 : FarMargin;
            IsDone = IsLast;
            IsLast = true;
        }
    }

private:
    const int NearMargin, FarMargin, Bitmap, End;

public:
    int At = 0, Source, Length;
    bool IsDone = false;

private:
    bool IsLast = false;
};
}  // namespace

bool TWPTiler::HasPicture() const {
    return Bitmap && Border.Left + Border.Right < Bitmap->GetWidth() &&
           Border.Top + Border.Bottom < Bitmap->GetHeight();
}

template <class DrawTile>
void TWPTiler::Tile(const TRect& clip, int width, int height, DrawTile draw) const {
    for (TTiles row(Bitmap->GetHeight(), Border.Top, Border.Bottom, Offset.Y, height); !row.IsDone; row.Next()) {
        if (row.At >= clip.Bottom) return;
        if (row.Length <= 0 || row.At + row.Length <= clip.Top) continue;
        for (TTiles column(Bitmap->GetWidth(), Border.Left, Border.Right, Offset.X, width); !column.IsDone;
             column.Next()) {
            if (column.At >= clip.Right) break;
            if (column.Length <= 0 || column.At + column.Length <= clip.Left) continue;
            draw(column.At, row.At,
                 TRect{column.Source, row.Source, column.Source + column.Length, row.Source + row.Length});
        }
    }
}

void TWPTiler::PaintToDC(HDC dc, int width, int height) const {
    TRect clip;
    if (GetClipBox(dc, &AsRECT(clip)) <= NULLREGION) return;
    if (!HasPicture()) {
        FillPlainRect(dc, clip, Owner->Color());
        return;
    }
    Tile(clip, width, height, [&](int x, int y, const TRect& source) { Bitmap->DrawGlyphToDC(dc, x, y, source); });
}

void TWPTiler::PaintToDIB(TDIB& target, int width, int height, int alpha) const {
    const TRect clip = target.GetClipRect();
    if (!HasPicture()) {
        if (alpha >= 1) target.FillRect(clip, OpaquePixelOf(ColorToRGB(Owner->Color())), alpha);
        return;
    }
    Tile(clip, width, height, [&](int x, int y, const TRect& source) { Bitmap->CopyTo(target, x, y, source); });
}

// ---- Frames

static void PaintPlainFrame(HDC dc, TRect r, int clientLeft, int frameCount, TColor color) {
    for (; frameCount > 0; --frameCount) {
        FrameRect(dc, &AsRECT(r), HBRUSH(GetStockObject(BLACK_BRUSH)));
        InflateRectBy(r, -1);
    }
    if (clientLeft <= r.Left) return;
    TShadePair shades;
    shades.Init(ColorToRGB(color), 86);
    FillPlainRect(dc, {r.Left, r.Top, r.Right - 1, r.Top + 1}, shades.Light);
    FillPlainRect(dc, {r.Left, r.Top, r.Left + 1, r.Bottom - 1}, shades.Light);
    FillPlainRect(dc, {r.Left, r.Bottom - 1, r.Right, r.Bottom}, shades.Dark);
    FillPlainRect(dc, {r.Right - 1, r.Top, r.Right, r.Bottom}, shades.Dark);
    InflateRectBy(r, -1);
    FillPlainRect(dc, r, shades.Base);
}

void PaintWallpaperFrame(TWinControl& control, HRGN region, const TWPTiler& tiler, int frameCount, TColor frameColor) {
    const HWND window = control.WindowHandle();
    TRect bounds, client;
    GetWindowRect(window, &AsRECT(bounds));
    GetClientRect(window, &AsRECT(client));
    MapWindowPoints(window, nullptr, reinterpret_cast<POINT*>(&client), 2);

    // What is to be painted, first on the screen, then in the window.
    TRegion wanted = RectRegion(bounds);
    if (region && region != HRGN(1)) CombineRgn(wanted.get(), wanted.get(), region, RGN_AND);
    SubtractRect(wanted.get(), client);
    OffsetRgn(wanted.get(), -bounds.Left, -bounds.Top);
    TRect box;
    if (GetRgnBox(wanted.get(), &AsRECT(box)) <= NULLREGION) return;

    constexpr DWORD useStyle = 0x10000;  // DCX_USESTYLE, which the headers keep to themselves
    const HDC dc = GetDCEx(window, nullptr, DCX_WINDOW | useStyle);
    if (!dc) return;
    ExtSelectClipRgn(dc, wanted.get(), RGN_AND);
    if (tiler.Bitmap && !tiler.Bitmap->GetEmpty()) {
        TWPTiler whole = tiler;
        whole.Offset = {};
        whole.PaintToDC(dc, bounds.Width(), bounds.Height());
    } else {
        PaintPlainFrame(dc, {0, 0, bounds.Width(), bounds.Height()}, client.Left - bounds.Left, frameCount, frameColor);
    }
    ReleaseDC(window, dc);
}
