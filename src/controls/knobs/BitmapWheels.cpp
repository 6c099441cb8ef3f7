/*
 * Draws knobs from pictures. The simpler wheel turns its shown position into a frame number and
 * mixes the two nearest frames of a strip; the ring wheel built on it fills part of a mask with
 * colour, then lays the strip and a pointer line on top. The picture lists are held by weak
 * references and may vanish, so painting tests them each time. Angles are in radians and grow
 * counter-clockwise, while a rising position turns clockwise.
 */
#include "controls/knobs/BitmapWheels.h"

#include <algorithm>
#include <cmath>

#include "core/Colors.h"

constexpr float Pi = 3.14159265f;

static bool HasPicture(TDIBmpList* list) {
    return list && !list->Glyph().GetEmpty();
}

static bool HasAlpha(TDIBmpList* list) {
    return list && list->Glyph().DrawMode != dmNormal;
}

static void SetListDPI(TDIBmpList* list, int dpi) {
    if (list) list->SetDPI(dpi);
}

// Rescaling works on colours: the mask's values travel as greys.
static void SetMaskDPI(TDIBmpList* list, int dpi) {
    // A mask already at this resolution is left alone, so a second call with the same dpi does not
    // resample it again.
    if (!HasPicture(list) || list->Glyph().GetBitCount() != 8 || list->Glyph().GetDPI() == dpi) return;
    TColorTable greys;
    // Gives each value its own grey, such as 128 as 0x808080, so that resampling the colours
    // resamples the mask values.
    for (uint32_t i = 0; i < greys.size(); i++) greys[i] = i * 0x010101;
    list->Glyph().SetColorTable(greys);
    list->SetDPI(dpi);
    const TDIBmp& scaled = list->Glyph();
    TDIBmp mask(scaled.GetWidth(), scaled.GetHeight(), 8);
    // The channels of a grey are equal, so reading green alone brings the mask value back.
    for (int y = 0; y < mask.GetHeight(); y++)
        for (int x = 0; x < mask.GetWidth(); x++) mask.GetScanLine(y)[x] = uint8_t(ColorGreen(scaled.GetPixel(x, y)));
    list->SetGlyph(&mask);
    // The new bitmap has to be marked with its resolution, or the test at the top would not
    // recognise it next time.
    list->Glyph().StoreDPI(dpi);
}

// ---- TWAVWheel

void TWAVWheel::SetBmpList(TDIBmpList* value) {
    FBmpList = value;
    if (value) SetTransparent(HasAlpha(value));
    Invalidate();
}

void TWAVWheel::Paint() {
    // Position 0 shows the first frame and 1 the last: with 101 frames, 0.5 gives frame 50.
    if (QuickCanvas().DIB && HasPicture(FBmpList))
        PaintFrame(0, 0, ShownPosition * (FBmpList->Glyph().GetGlyphCount() - 1));
}

void TWAVWheel::PaintFrame(int x, int y, double frame) {
    TDIB& target = *QuickCanvas().DIB;
    TDIBmp& strip = FBmpList->Glyph();
    const int count = strip.GetGlyphCount();
    // Wraps in both directions, since a spinning strip can run past its ends. The remainder of a
    // negative number is negative in C++, hence the added count: with 100 frames, -1 becomes 99
    // and 100 becomes 0.
    const auto rectOf = [&](double index) { return strip.GetGlyphRect((int(index) % count + count) % count); };
    if (Options().Has(wwNoVisSmoothing)) return strip.DrawGlyphTo(target, x, y, rectOf(std::nearbyint(frame)));
    const double first = std::floor(frame);
    // The weight of the second frame out of 255: frame 12.4 mixes frame 12 with 102 parts of frame
    // 13.
    const auto second = int(std::lrint((frame - first) * 255));
    const TRect a = rectOf(first), b = rectOf(first + 1);
    if (second == 0) return strip.DrawGlyphTo(target, x, y, a);
    if (strip.DrawMode != dmAlphaBlend || strip.GetBitCount() != 32) {
        strip.DrawGlyphTo(target, x, y, a);
        return strip.AlphaCopyTo(target, x, y, b, second);
    }
    // Frames with their own alpha are mixed in a cleared buffer first and laid on the target once.
    // Drawn one after the other, the two would each cover the background.
    const TRect all = {0, 0, a.Width(), a.Height()};
    const TScratchDIB blend(a.Width(), a.Height(), true);
    blend->MultiplyRect(all, 0);
    strip.CopyTo(*blend, 0, 0, a);
    strip.AlphaCopyTo(*blend, 0, 0, b, second);
    blend->BlendTo(target, x, y, all);
}

void TWAVWheel::ChangeScale(int m, int d) {
    TCustomWheel::ChangeScale(m, d);
    if (m != d) SetListDPI(FBmpList, Metrics().PPI);
}

// ---- TCircleWheel

TCircleWheel::TCircleWheel() : StartAngle(1.25f * Pi), EndAngle(1.75f * Pi) {}

void TCircleWheel::Init() {
    TWAVWheel::Init();
    SetQuickFlags(QuickFlags() | qfDIBOnly | qfTransparent);
}

void TCircleWheel::SetMask(TDIBmpList* value) {
    FMask = value;
    if (HasPicture(value) && Options().Has(wwAutoSize)) {
        // The mask sets the control's size, and the strip and the ring are centred in it. The
        // strip is centred only if it was assigned before the mask.
        const TRect size = value->Glyph().GetGlyphRect(0);
        SetBounds(Left(), Top(), size.Width(), size.Height());
        if (HasPicture(BmpList())) {
            const TRect frame = BmpList()->Glyph().GetGlyphRect(0);
            BmpX = (Width() - frame.Width()) / 2;
            BmpY = (Height() - frame.Height()) / 2;
        }
        CircleX = float(Width()) / 2;
        CircleY = float(Height()) / 2;
    }
    Invalidate();
}

void TCircleWheel::SetBack(TDIBmpList* value) {
    FBack = value;
    // Without a back picture the parent has to show through, so null counts as transparent here.
    SetTransparent(!value || HasAlpha(value));
    Invalidate();
}

void TCircleWheel::ChangeScale(int m, int d) {
    if (m != d) {
        const float factor = float(m) / float(d);
        for (int* length : {&BmpX, &BmpY, &BlurAmount}) *length = *length * m / d;
        for (float* length : {&CircleX, &CircleY, &LineStart, &LineEnd, &OutlineEnd}) *length *= factor;
        // Only the part above one pixel grows: 1.75 at double size becomes 0.75 * 2 + 1 = 2.5.
        LineThickness = (LineThickness - 1) * factor + 1;
        SetListDPI(FBack, Metrics().PPI);
        SetMaskDPI(FMask, Metrics().PPI);
    }
    TWAVWheel::ChangeScale(m, d);
}

TCircleWheel::TArc TCircleWheel::ArcAngles(float position) const {
    const float sweep = 2 * Pi - EndAngle + StartAngle, pointer = StartAngle - position * sweep;
    if (Options().Has(wwCentered)) return {StartAngle - sweep / 2, pointer + 2 * Pi};
    if (Options().Has(wwRight)) return {pointer, EndAngle};
    return {StartAngle, pointer + 2 * Pi};
}

// What the mask shows outside of the sector from From to To.
void TCircleWheel::PaintArc(TDIB& target, TArc arc, TColor color, float alpha) {
    // Turns a negative start by a full circle: with wwRight and the default angles, position 1
    // gives -0.25 pi, which becomes 1.75 pi.
    if (arc.From < 0) arc = {arc.From + 2 * Pi, arc.To + 2 * Pi};
    arc.To = std::min(arc.To, arc.From + 2 * Pi);
    // Half a pixel less moves the centre onto pixel coordinates: for a width of 64 it is 31.5,
    // midway between pixels 0 and 63.
    target.FillShapeFromMask(FMask->Glyph(), 0, 0, CircleX - 0.5f, CircleY - 0.5f, arc.From, arc.To,
                             OpaquePixelOf(color), alpha);
}

void TCircleWheel::PaintBlurred(TDIB& target, TArc arc, TColor color) {
    const TRect all = {0, 0, Width(), Height()};
    const TScratchDIB sharp(Width(), Height(), true), half(Width(), Height(), true), soft(Width(), Height(), true);
    sharp->MultiplyRect(all, 0);
    PaintArc(*sharp, arc, color, 1);
    // Both box widths are odd, so the blur stays centred. A BlurAmount of 5 gives 5 for the first
    // pass and 11 for the second.
    const int first = 2 * (BlurAmount / 2) + 1, second = 2 * BlurAmount + 1;
    half->BoxBlurFrom(*sharp, 0, 0, all, first, first, TBorderKind::Constant);
    soft->BoxBlurFrom(*half, 0, 0, all, second, second, TBorderKind::Constant);
    DIBScaleRect32(*soft, all, std::min(std::abs(BlurAlpha), 256));
    if (BlurAlpha > 0) sharp->BlendTo(*soft, 0, 0, all);
    soft->BlendTo(target, 0, 0, all);
}

void TCircleWheel::Paint() {
    if (!QuickCanvas().DIB || !HasPicture(FMask)) return;
    TDIB& target = *QuickCanvas().DIB;
    if (HasPicture(FBack) && !HasAlpha(FBack)) FBack->Glyph().DrawGlyphTo(target, 0, 0, FBack->Glyph().GetGlyphRect(0));
    if (OnGhostCircle) {
        TColor color = 0;
        TArc arc = {};
        // Stays 0 unless the handler sets it, and then no ghost is drawn.
        float alpha = 0;
        OnGhostCircle(this, color, arc.From, arc.To, alpha);
        if (alpha > 0) PaintArc(target, arc, color, alpha);
    }
    // The handler gets the finished arc and colours and may change them before anything is drawn.
    TArc arc = ArcAngles(float(ShownPosition));
    TColor color = CircleColor, pressed = CirclePressedColor;
    if (OnAdjustCircle) OnAdjustCircle(this, color, pressed, arc.From, arc.To);
    // Light is the share of the pressed colour: 0.25 gives it 64 parts of 256.
    if (Light > 0) color = BlendColor(pressed, color, int(std::lrint(Light * 256)));
    if (BlurAlpha == 0)
        PaintArc(target, arc, color, Alpha);
    else
        PaintBlurred(target, arc, color);
    if (HasPicture(BmpList())) PaintFrame(BmpX, BmpY, ShownPosition * BmpSpinSpeed);
    if (LineAlpha > 0) PaintPointer(target);
}

void TCircleWheel::PaintPointer(TDIB& target) {
    // Position 1 gives EndAngle and position 0 gives StartAngle plus a full turn. With the default
    // angles 0.5 gives 2.5 pi, straight up.
    const float angle = EndAngle + (1 - float(ShownPosition)) * (StartAngle - EndAngle + 2 * Pi);
    // The sine is negated because rows grow downwards.
    const float dx = std::cos(angle), dy = -std::sin(angle), x = CircleX - 0.5f, y = CircleY - 0.5f;
    const auto line = [&](float end, float thickness, TColor color, float alpha) {
        target.DrawLineFSubpixel(x + dx * LineStart, y + dy * LineStart, x + dx * end, y + dy * end, thickness,
                                 OpaquePixelOf(color), 0, alpha);
    };
    // Drawn first and 1.2 wider, so 0.6 of it stays visible on each side of the pointer.
    if (OutlineEnd > 0) line(OutlineEnd, LineThickness + 1.2f, 0, LineAlpha);
    if (LineThickness >= 1)
        line(LineEnd, LineThickness, BlendColor(LinePressedColor, LineColor, int(std::lrint(Light * 256))), LineAlpha);
}
