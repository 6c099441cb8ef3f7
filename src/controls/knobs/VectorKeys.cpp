// Keys drawn with fills and gradients.
#include <algorithm>
#include <cmath>

#include "controls/keyboard/QuickMIDIKb.h"
#include "controls/Shades.h"
#include "core/AllTools.h"
#include "core/Rects.h"
#include "graphics/AggRenderer.h"
#include "graphics/FontLibrary.h"

namespace {

// Paints one key at a time for TKbDIBmpList_Vector, which picks the notes and their order. It
// keeps references to the keyboard, the bitmap and its renderer, so it must not outlive the paint
// call that made it. Held state, middle note and layer are asked of the keyboard for each key.
class TKeyPainter {
public:
    TKeyPainter(TQuickVectorMIDIKb& keyboard, TDIB& dib, TQuickVectorMIDIKbStyle style, int gutter)
        : Keyboard(keyboard),
          Colors(keyboard.KeyColors()),
          DIB(dib),
          Renderer(*dib.GetRenderer()),
          Metrics(keyboard.Metrics()),
          Back(ColorToRGB(keyboard.Color())),
          IsModern(style != Mkb_Classic),
          Gutter(gutter) {
        // The renderer belongs to the bitmap and keeps its state between uses; a line set earlier
        // would outline the rectangles and paths drawn here.
        Renderer.NoLine();
    }
    void PaintWhite(int note, TRect r);
    void PaintBlack(int note, TRect r);

private:
    // Outside the layer 176 of 256 parts come from the background, the same share that the black
    // keys and the gutter get from their covering fill.
    TColor Faded(int note, TColor color) const { return Keyboard.InLayer(note) ? color : BlendColor(Back, color, 176); }
    // Held comes before middle, so a middle note that is being played shows as pressed.
    TColor StateColor(int note, TColor rest, TColor pressed, TColor middle) const {
        return Keyboard.IsHeld(note) ? pressed : Keyboard.IsMiddleNote(note) ? middle : rest;
    }
    void PaintEdges(int note, const TRect& r);
    void PaintLabel(int note, const TRect& r, TColor color);
    void PaintGloss(TRect r, TColor color, bool isHeld);

    TQuickVectorMIDIKb& Keyboard;
    const TQuickVectorMIDIKb::TColors& Colors;
    TDIB& DIB;
    IAggRenderer& Renderer;
    const TDispMetrics& Metrics;
    const TColor Back;
    const bool IsModern;
    const int Gutter;
};

void TKeyPainter::PaintWhite(int note, TRect r) {
    const bool isC = note % 12 == 0;
    TColor top = StateColor(note, Colors.White, Colors.PressedWhite, Colors.MiddleWhite), bottom;
    // Each C stands out to mark the octave: in the modern look its gradient is steeper, in the
    // classic one it has no gradient.
    if (IsModern) {
        bottom = BrightenColor(top, 42);
        if (isC) {
            top = BrightenColor(top, -32);
            bottom = BrightenColor(top, 44);
        }
    } else {
        bottom = ShadeByLuma(top, -26);
        if (isC) top = bottom;
    }
    // Fading waits until both shades are derived, so that they fade towards the background by
    // equal shares.
    top = Faded(note, top);
    bottom = Faded(note, bottom);
    if (Gutter > 0) {
        const int line = Metrics.ThinLineWidth;
        DIB.FillRect({r.Left, r.Top, r.Right, r.Top + line}, OpaquePixelOf(ShadeByLuma(bottom, -32)));
        // The key starts below the line, so neither the gradient nor the edges cover it.
        r.Top += line;
    }
    if (top == bottom) {
        DIB.FillRect(r, OpaquePixelOf(top));
    } else if (IsModern) {
        // The gradient starts IntScale lower than this fill, which leaves a brighter rim at the
        // top of the key.
        DIB.FillRect(r, OpaquePixelOf(BrightenColor(top, 5)));
        DIB.GradientFillRect({r.Left, r.Top + Metrics.IntScale, r.Right, r.Bottom}, OpaquePixelOf(top),
                             OpaquePixelOf(bottom), 256);
    } else {
        // The colours go in the opposite order to the modern branch, so here the shade called
        // bottom comes first.
        DIB.GradientFillRect(r, OpaquePixelOf(bottom), OpaquePixelOf(top), 256);
    }
    // The edges change the brightness of pixels already there, so the fill has to be done.
    PaintEdges(note, r);
    if (Keyboard.Options.Has(kbWhiteNoteLabel)) PaintLabel(note, r, top);
}

void TKeyPainter::PaintEdges(int note, const TRect& r) {
    const auto column = [&](int x, int brightness) { DIB.AddBrightness({x, r.Top, x + 1, r.Bottom}, brightness); };
    if (Keyboard.Options.Has(kbSeparators) && Keyboard.InLayer(note)) {
        column(r.Left, -12);
        column(r.Left + 1, 5);
        column(r.Right - 2, 5);
        column(r.Right - 1, -12);
    } else if (IsModern && (note % 12 == 0 || note % 12 == 5)) {
        column(r.Left, -12);
    }
}

void TKeyPainter::PaintLabel(int note, const TRect& r, TColor color) {
    const String text = NoteNames[size_t(note % 12)] + IntToStr(note / 12);
    // The text hangs on a one pixel high rectangle that marks its baseline: with the bottom at 100
    // and a scaled margin of 4, that is row 95.
    const int baseline = r.Bottom - Metrics.Scale(4) - 1;
    TRect place = {r.Left, baseline, r.Right, baseline + 1};
    DIB.DrawText(Keyboard.QuickFont(), text, place, QFT_ShowAmpersand | QFT_Baseline | QFT_Center,
                 OpaquePixelOf(BrightenColor(color, -112)), Keyboard.InLayer(note) ? 256 : 176);
}

void TKeyPainter::PaintBlack(int note, TRect r) {
    const TColor color = StateColor(note, Colors.Black, Colors.PressedBlack, Colors.MiddleBlack);
    const bool isHeld = Keyboard.IsHeld(note);
    // The classic branch shortens r to make room for the shadow. The fading fill at the end needs
    // the full area to cover the shadow too.
    const TRect whole = r;
    if (IsModern) {
        Renderer.LinearGradient(r.Left, 0, r.Right, 0, aggFill);
        DIB.SetRendererGradient(Opaque(color), Opaque(BrightenColor(color, 32)), 0, 0, aggFill);
        Renderer.Rectangle(r.Left, r.Top, r.Right, r.Bottom);
    } else {
        // Works upwards from the lowest row. With IntScale 2 the strengths are 24 and then 48, so
        // the shadow is strongest next to the key. A held key loses the same rows but casts no
        // shadow, and the white key shows there.
        for (int i = 1; i <= Metrics.IntScale; i++) {  // its shadow
            --r.Bottom;
            if (!isHeld)
                DIB.FillRect({r.Left, r.Bottom, r.Right, r.Bottom + 1}, TPixel(0xFF000000), i * 48 / Metrics.IntScale);
        }
        DIB.FillRect(r, OpaquePixelOf(color));
    }
    if (isHeld) DIB.FrameRect(r, TPixel(0xFF000000), 38, 1);
    if (!IsModern) PaintGloss(r, color, isHeld);
    // A black key is built from several layers, so it is faded by one fill over the finished
    // result and not colour by colour.
    if (!Keyboard.InLayer(note)) DIB.FillRect(whole, OpaquePixelOf(Back), 176);
}

void TKeyPainter::PaintGloss(TRect r, TColor color, bool isHeld) {
    const int line = Metrics.ThinLineWidth, unit = Metrics.IntScale;
    r = {r.Left + unit, r.Top + unit, r.Right - 2 * unit, r.Bottom - Metrics.Scale(3)};
    // A key too small for the inset gets no gloss at all.
    if (r.Width() <= line || r.Height() <= line) return;
    Renderer.LinearGradient(0, r.Bottom, 0, r.Top, aggFill);
    DIB.SetRendererGradient(Opaque(BrightenColor(color, 100)), Opaque(BrightenColor(color, 16)), 0, 0, aggFill);
    Renderer.Rectangle(r.Left, r.Top, r.Left + line, r.Bottom);
    DIB.FillRect({r.Left + line, r.Bottom - line, r.Right, r.Bottom}, OpaquePixelOf(BrightenColor(color, 40)));

    const float left = float(r.Left + line + 1), right = float(r.Right), top = float(r.Top);
    // The shine ends in a slope that rises to the right by twice its width. For a height of 40 and
    // a width of 8 it reaches 34 down on the left and 18 on the right; a wide, low key stops at 0.
    const auto high = float(Round(0.85 * r.Height())), low = std::max(0.f, high - 2 * (right - left));
    // The two bright edges are already drawn; only the shine needs this room.
    if (left >= right) return;
    Renderer.LinearGradient(right, top + high, left - low, top, aggFill);
    // A held key doubles the alpha of the white, from 0x40 to 0x80, and both fade out to clear
    // white.
    DIB.SetRendererGradient(isHeld ? 0x80FFFFFF : 0x40FFFFFF, 0x00FFFFFF, -0.5f, 0, aggFill);
    Renderer.BeginPath();
    Renderer.MoveTo(left, top);
    Renderer.LineTo(left, top + high);
    Renderer.LineTo(right, top + low);
    Renderer.LineTo(right, top);
    Renderer.ClosePath();
    Renderer.DrawPath(aggFillPath);
}

}  // namespace

void TKbDIBmpList_Vector::PaintKeys(TQuickMIDIKb_Visual& keyboard, TDIB& dib, int offset, int gutter) {
    auto* const vector = dynamic_cast<TQuickVectorMIDIKb*>(&keyboard);
    const TRect clip = dib.GetClipRect();
    if (!vector || Layout.IsVertical || Layout.OctaveWidth <= 0 || Layout.KeyHeight <= 0) return;
    // A black key reaches over its neighbours.
    int velocity;
    // Looks up the clip's edges at the front of the keys and takes one note more on each side, so
    // a black key that only partly enters the clip is drawn. The lower limit of 0 keeps the octave
    // and name arithmetic valid.
    const int first = std::max(Layout.KeyAt(std::max(clip.Left + offset, 0), Layout.KeyHeight, velocity) - 1, 0);
    const int last = Layout.KeyAt(std::max(clip.Right + offset + 1, 0), Layout.KeyHeight, velocity) + 1;
    TKeyPainter painter(*vector, dib, Style, gutter);
    // White keys need a pass of their own, or the next white key would cover the right half of a
    // black one.
    for (int note = first; note <= last; note++)
        if (!IsBlackKey(note)) painter.PaintWhite(note, Layout.KeyRect(note, offset, gutter));
    for (int note = first; note <= last; note++)
        if (IsBlackKey(note)) painter.PaintBlack(note, Layout.KeyRect(note, offset, gutter));
}
