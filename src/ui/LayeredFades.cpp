/*
 * Fades a layered window in and out, with FFade running from 0, fully shown, to 1, gone.
 * SetVisible_Anim only sets the aim; AnimationTick notices the change and moves FFade towards it,
 * and at 1 FadeFinished frees the window. Redraw paints the plain picture and lets PaintFaded
 * blur, shrink and dim it by FFade.
 */
#include "ui/LayeredFades.h"

#include <algorithm>
#include <cmath>

void TThreadedLayeredControlEx::SetVisible_Anim(bool value) {
    Target = value;
    // A visible window keeps its FFade, so turning round in the middle of a fade goes on from
    // there. Otherwise LastTarget is made to differ, so that the next tick starts the fade.
    if (Visible()) return;
    LastTarget = !value;
    FFade = value;  // appears from nothing, or disappears from all
}

bool TThreadedLayeredControlEx::FadeFinished() {
    Free();
    return true;
}

void TThreadedLayeredControlEx::AnimationTick() {
    // With a SpeedFactor of 1, hiding takes 400 ms and showing 200 ms.
    constexpr float hiding = 0.0025f, showing = -0.005f;  // per millisecond
    if (Target != LastTarget) {
        LastTarget = Target;
        Speed = (Target ? showing : hiding) * SpeedFactor;
        Animating = true;
    }
    if (!Animating) return;
    // Counts at least 1 ms, so a fade can't stand still. Clamping gives exactly 0 or 1 at the
    // ends, which the comparisons below rely on.
    FFade = std::clamp(FFade + Speed * float(std::max(FrameTime(), 1)), 0.0f, 1.0f);
    if (FFade == 0)
        Animating = false;
    else if (FFade == 1)
        Animating = !FadeFinished();
}

// ---- The effect

static void ClearOutside(TDIB& dib, double left, double top, double right, double bottom) {
    // The surface still holds the unfaded picture. Clearing reaches a pixel inside the new edges,
    // so nothing of it shows beneath them.
    dib.FillOutsideRect({Round(left) + 1, Round(top) + 1, Round(right) - 1, Round(bottom) - 1}, TPixel(), 256);
}

void TThreadedLayeredControlEx::PaintFaded(TDIB& surface) {
    const TRect all = surface.GetBoundsRect();
    if (Style == TLayeredFade::Plain) return surface.MultiplyRect(all, std::max(1 - FFade, 0.0f));
    const int width = all.Width(), height = all.Height();
    // An FFade of 0.5 gives blur 9, pad 5 and shift 5. An even box has its centre between two
    // pixels, so at 0.54 blur 10 and pad 6 give a shift of 5.5.
    const int blur = Round(FFade * 50 / 3) + 1, pad = blur / 2 + 1;
    const double shift = blur % 2 == 0 ? pad - 0.5 : pad;
    const int outerWidth = width + 2 * pad, outerHeight = height + 2 * pad;
    const TRect outer = {0, 0, outerWidth, outerHeight};
    TDIB sharp(outerWidth, outerHeight, 32), blurred(outerWidth, outerHeight, 32);
    surface.CopyWithBorder(sharp, pad, pad, all, {pad, pad, pad, pad}, false);
    blurred.BoxBlurFrom(sharp, 0, 0, outer, blur, blur, TBorderKind::Constant);

    const double shrink = std::pow(3.0, FFade / 4) - 1;
    if (Style == TLayeredFade::TiltTop || Style == TLayeredFade::TiltBottom) {
        constexpr double faster = 2.25;
        const double k = shrink * 0.25;
        // At the end shrink is about 0.32, so the tilted edge is drawn in by 18% on each side and
        // the other by 8%: a trapezoid that seems to tip away.
        const double top = Style == TLayeredFade::TiltTop ? k * faster : k;
        const double bottom = Style == TLayeredFade::TiltBottom ? k * faster : k;
        const double left = -shift, right = outerWidth - shift, above = -shift, below = outerHeight - shift;
        const TQuad from = {TPointD{0, 0}, TPointD{double(outerWidth), 0},
                            TPointD{double(outerWidth), double(outerHeight)}, TPointD{0, double(outerHeight)}};
        const TQuad to = {TPointD{left + top * outerWidth, above + top * outerHeight},
                          TPointD{right - top * outerWidth, above + top * outerHeight},
                          TPointD{right - bottom * outerWidth, below - bottom * outerHeight},
                          TPointD{left + bottom * outerWidth, below - bottom * outerHeight}};
        ClearOutside(surface, std::max(to[0].X, to[3].X), to[0].Y, std::min(to[1].X, to[2].X), to[2].Y);
        blurred.WarpPerspectiveFrom(surface, outer, all, from, to, inLinear);
    } else {
        const double scale = 1 - shrink * 0.5;
        // Chosen so that the middle of the padded picture, at shift + width / 2, lands on width /
        // 2 at any scale.
        const double x = width / 2.0 - (shift + width / 2.0) * scale, y = height / 2.0 - (shift + height / 2.0) * scale;
        ClearOutside(surface, x, y, outerWidth * scale + x, outerHeight * scale + y);
        blurred.ResizeFrom(surface, outer, all, scale, scale, x, y, inLinear);
    }
    // ZoomQuick falls steeply, to 0.04 at half way. The others stay above 1, and so undimmed,
    // until about 0.16, pass 0.5 at 0.4 and end near 0.
    const double opacity = Style == TLayeredFade::ZoomQuick ? (std::pow(501.0, 1 - FFade) - 1) * 0.002
                                                            : (std::pow(2.5, 1 - 2.5 * FFade) - 1) * 2 / 3 + 0.5;
    if (opacity < 1) surface.MultiplyRect(all, float(std::max(opacity, 0.0)));
}

void TThreadedLayeredControlEx::Redraw() {
    if (Surface()) {
        // PaintFaded changes the surface in place, so the picture must be painted anew each time
        // or the fades would pile up.
        PaintSurface();
        if (FFade > 0) PaintFaded(*Surface());
    }
    UpdateSurface();
}
