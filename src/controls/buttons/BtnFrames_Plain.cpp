// Frames of whole pixels.
#include <algorithm>
#include <cmath>

#include "controls/buttons/BtnFrames.h"
#include "core/AllTools.h"

namespace {

// A frame that is drawn from the outside inwards: each step takes its part of what is left.
class TPlainFrame {
public:
    // The bitmap and the shades are held by reference and must outlive this object. The rectangle
    // is a copy, which the steps below make smaller.
    TPlainFrame(TDIB& dib, const TRect& rect, const TShadePair& shades) : Dib(dib), R(rect), P(shades) {}

    void Draw(TBtnFrameStyle style, bool isDown);

private:
    // R may become empty or even inverted by shrinking, hence the repeated checks between the
    // steps.
    bool IsEmpty() const { return R.Width() <= 0 || R.Height() <= 0; }
    void Fill(const TRect& r, TColor color) { Dib.FillRect(r, OpaquePixelOf(color)); }
    void Fill(TColor color) { Fill(R, color); }
    void Pixel(int x, int y, TColor color) { Fill({x, y, x + 1, y + 1}, color); }
    void Shrink() { R = {R.Left + 1, R.Top + 1, R.Right - 1, R.Bottom - 1}; }
    // Leaves R as it is, so that a corner pixel can still be set before Shrink.
    void Bevel(TColor topLeft, TColor bottomRight) {
        if (!IsEmpty()) Dib.Fill3DFrame(R, OpaquePixelOf(topLeft), OpaquePixelOf(bottomRight), 256);
    }
    void BevelAndShrink(TColor topLeft, TColor bottomRight) {
        Bevel(topLeft, bottomRight);
        Shrink();
    }
    // Lines along two edges, which are then taken.
    void TakeTopLeft(TColor color, int width = 1) {
        Fill({R.Left, R.Top, R.Right, R.Top + width}, color);
        Fill({R.Left, R.Top, R.Left + width, R.Bottom}, color);
        R.Left += width;
        R.Top += width;
    }
    // Unlike Shrink, this moves only the right and bottom edges; the other two stay for later
    // steps.
    void TakeBottomRight(TColor color) {
        Fill({R.Left, R.Bottom - 1, R.Right, R.Bottom}, color);
        Fill({R.Right - 1, R.Top, R.Right, R.Bottom}, color);
        --R.Right;
        --R.Bottom;
    }
    void Gradient(TColor top, TColor bottom);

    void BlackFramed(bool isDown);
    void TwoTone(bool isDown);
    void DoubleBevel(bool isDown, bool isOld);
    void GradientFace(bool isDown);
    void Engraved(bool isDown);
    void FlatBorder(bool isDown);
    void Glass(bool isDown);
    void BlackGlass();

    TDIB& Dib;
    TRect R;
    const TShadePair& P;
};

// The weight of the lower colour runs from 0 to 256: five rows get 0, 64, 128, 192 and 256. A
// single row is left alone, as there would be a division by zero.
void TPlainFrame::Gradient(TColor top, TColor bottom) {
    const int rows = R.Height();
    for (int i = 0; rows > 1 && i < rows; ++i)
        Fill({R.Left, R.Top + i, R.Right, R.Top + i + 1}, BlendColor(bottom, top, i * 256 / (rows - 1)));
}

// Black is laid under everything, and the face then leaves out a line at the right and bottom.
// When pressed it also leaves out one at the top and left, so the black goes all round.
void TPlainFrame::BlackFramed(bool isDown) {
    Fill(clBlack);
    --R.Right;
    --R.Bottom;
    if (isDown) ++R.Left, ++R.Top;
    if (!IsEmpty()) TwoTone(isDown);
}

void TPlainFrame::TwoTone(bool isDown) {
    // Taken from the full height, before the edges reduce R. Of 21 rows unpressed, 9 are in the
    // upper tone, then comes one row between, and 8 are in the lower tone.
    int upper = Round((R.Height() - 3) * 0.5);
    if (isDown) {
        TakeTopLeft(P.Dark);
        TakeBottomRight(P.Shade(-0.72f));
        ++upper;
    } else {
        Bevel(P.Light, P.Dark);
        Pixel(R.Left, R.Top, P.Shade(1.65f));
        Shrink();
        if (IsEmpty()) return;
        BevelAndShrink(clBlack, P.Shade(0.25f));
        // After shrinking, Right and Bottom point to the pixel just outside, which is the lower
        // right corner of the bevel drawn last.
        Pixel(R.Right, R.Bottom, P.Shade(0.55f));
        // Gives the black lines at the top and left back to the face, which is painted over them
        // below.
        --R.Left;
        --R.Top;
    }
    if (IsEmpty()) return;
    // For very low frames the share can be negative, hence the clamp. It needs Top <= Bottom,
    // which the check above ensures.
    const int middle = std::clamp(R.Top + upper, R.Top, R.Bottom);
    Fill({R.Left, R.Top, R.Right, middle}, BrightenColor(P.Base, isDown ? 4 : 5));
    Fill({R.Left, middle, R.Right, std::min(middle + 1, R.Bottom)}, BrightenColor(P.Base, -2));
    Fill({R.Left, middle + 1, R.Right, R.Bottom}, BrightenColor(P.Base, -4));
}

// A pressed old style has just one dark line at the top and left; the newer one has a black line
// there and a dark frame around the face.
void TPlainFrame::DoubleBevel(bool isDown, bool isOld) {
    if (isDown && isOld) {
        TakeTopLeft(P.Dark);
        return Fill(P.Base);
    }
    if (isDown) {
        TakeTopLeft(clBlack);
        return Dib.FillFramedRect(R, OpaquePixelOf(P.Dark), OpaquePixelOf(P.Base), 256, 1);
    }
    Bevel(P.Light, P.Dark);
    Pixel(R.Left, R.Top, P.Shade(1.75f));
    Shrink();
    if (IsEmpty()) return;
    BevelAndShrink(P.Shade(-0.3f), P.Shade(0.25f));
    if (IsEmpty()) return;
    Fill(P.Base);
    // Right and Bottom lie outside the face after shrinking, so this recolours the corner of the
    // inner bevel and not a pixel of the face.
    Pixel(R.Right, R.Bottom, P.Shade(0.55f));
}

void TPlainFrame::GradientFace(bool isDown) {
    if (isDown) {
        // The black remains visible as a ring of one pixel. Two dark lines inside it, at the left
        // and top, take one more pixel there, which is why R loses 2 on those sides and 1 on the
        // others.
        Fill(clBlack);
        Fill({R.Left + 1, R.Top + 1, R.Left + 2, R.Bottom - 1}, P.Dark);
        Fill({R.Left + 1, R.Top + 1, R.Right - 1, R.Top + 2}, P.Dark);
        R = {R.Left + 2, R.Top + 2, R.Right - 1, R.Bottom - 1};
        return Gradient(P.Shade(0.5f), P.Shade(-0.5f));
    }
    TakeBottomRight(clBlack);
    BevelAndShrink(P.Light, P.Dark);
    if (IsEmpty()) return;
    BevelAndShrink(P.Shade(-0.3f), P.Shade(0.25f));
    if (IsEmpty()) return;
    Gradient(P.Shade(0.55f), P.Shade(-0.1f));
    Pixel(R.Right - 1, R.Bottom - 1, P.Shade(0.5f));
}

void TPlainFrame::Engraved(bool isDown) {
    BevelAndShrink(P.Dark, P.Light);
    if (IsEmpty()) return;
    if (isDown)
        TakeTopLeft(clBlack);
    else
        BevelAndShrink(P.Light, P.Dark);
    Fill(P.Base);
}

void TPlainFrame::FlatBorder(bool isDown) {
    // The line comes from the global metrics, so this frame grows with the display, whereas the
    // bevels of the other styles stay one pixel wide.
    const int line = MainMetrics.LineWidth;
    Dib.FrameRect(R, OpaquePixelOf(clBlack), 256, line);
    R = {R.Left + line, R.Top + line, R.Right - line, R.Bottom - line};
    if (IsEmpty()) return;
    if (!isDown) return Dib.FillFramedRect(R, OpaquePixelOf(P.Shade(1.4f)), OpaquePixelOf(P.Base), 256, line);
    TakeTopLeft(P.Dark, line);
    Fill(P.Base);
}

void TPlainFrame::Glass(bool isDown) {
    const TColor base = isDown ? BrightenColor(P.Base, 16) : P.Base;
    const int rows = R.Height(), last = rows - 1, pressed = isDown ? -6 : 0;
    for (int i = 0; i < rows; ++i) {
        // The row is darkened more and more towards the bottom: d falls from 1 in the first row to
        // 0.375 in the last, which makes the amount grow from 16 to 28. A frame of one row keeps d
        // = 1 and avoids the division by zero.
        const double d = 1 - (last > 0 ? i / (last * 0.8) * 0.5 : 0);
        const TColor row = BrightenColor(base, -(Round((1 - d * d) * 14) + 16));
        const bool isEdge = i == 0 || i == last;
        // Each row is drawn twice, first in full and then without its end pixels. Unpressed, a row
        // in the middle has ends of +16 and an inside of -18, and the first row has +28 and +18,
        // which makes a bright rim.
        const int y = R.Top + i, ends = pressed + 16 + (isEdge ? 12 : 0);
        const int inside = pressed - 18 + (isEdge ? 34 : 0) + (i == 1 || i == last - 1 ? 10 : 0) + (i < 3 ? 2 : 0);
        Fill({R.Left, y, R.Right, y + 1}, BrightenColor(row, ends));
        Fill({R.Left + 1, y, R.Right - 1, y + 1}, BrightenColor(row, inside));
    }
}

void TPlainFrame::BlackGlass() {
    Bevel(P.Shade(0.7f), clBlack);
    Pixel(R.Left, R.Top, P.Shade(2));
    Shrink();
    if (IsEmpty()) return;
    Bevel(clBlack, P.Shade(-0.7f));
    // Only the black lines are taken here. The lower right edge is still part of R, so that its
    // corner can be coloured before it is taken too.
    ++R.Left;
    ++R.Top;
    Pixel(R.Right - 1, R.Bottom - 1, P.Base);
    --R.Right;
    --R.Bottom;
    Fill(clBlack);
}

// Styles without a case, among them FS_Transparent and all the vector styles, draw nothing.
void TPlainFrame::Draw(TBtnFrameStyle style, bool isDown) {
    if (IsEmpty()) return;
    switch (style) {
        case FS_Gol3D:
        case FS_Gol3D2:
            return BlackFramed(isDown);
        case FS_GolFlat2:
            return TwoTone(isDown);
        case FS_GolFlat:
        case FS_GolFlatOld:
            return DoubleBevel(isDown, style == FS_GolFlatOld);
        case FS_GolGradient:
            return GradientFace(isDown);
        case FS_Raised:
            // Pressed, the two colours change places, and the raised edge looks sunken.
            BevelAndShrink(isDown ? P.Dark : P.Light, isDown ? P.Light : P.Dark);
            return Fill(P.Base);
        case FS_Engraved:
            return Engraved(isDown);
        case FS_Plain:
            return Fill(P.Base);
        case FS_FlatBorder:
            return FlatBorder(isDown);
        case FS_Glass:
            return Glass(isDown);
        case FS_Glass2:
            return BlackGlass();
        default:
            return;
    }
}

}  // namespace

void DrawGdiFrame(TBtnFrameStyle style, TDIB& dib, TRect rect, const TShadePair& shades, bool isDown) {
    TPlainFrame(dib, rect, shades).Draw(style, isDown);
}
