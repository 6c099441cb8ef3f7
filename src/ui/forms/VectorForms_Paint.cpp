// The frame of vector forms, and its animations: the fade between active and inactive, the glow while the form is
// sized, and the light that runs over the frame when a dialog appears.
#include <algorithm>
#include <cmath>

#include "graphics/AggRenderer.h"
#include "ui/AnimClock.h"
#include "ui/forms/NewCaption.h"
#include "ui/forms/VectorForms.h"
#include "ui/InterfaceSettings.h"

constexpr TColor Opaque = 0xFF000000;

// ---- Colours

void TVectorForm::UpdateFrameColors() {
    float h, l, s;
    ColorToHLS(ColorToRGB(Color()), h, l, s);
    FrameHotColor = HLSToColor(h, 0.7f, std::max(s, 0.9f)) | Opaque;
    FrameShowColor = HLSToColor(h, 0.8f, std::max(s, 0.8f)) | Opaque;
}

void TVectorForm::GetFrameColorAndWidth(TColor& color, int& alpha) const {
    const float inactive = 1 - FFocusLevel;
    color = BrightenColor(ColorToRGB(Color()), int(std::lround(inactive * float(ShadeStep))));
    alpha = FGlassExtended ? 250 - int(std::lround(inactive * 8)) : 256;
}

TColor TVectorForm::GetBackColor() {
    TColor color;
    int alpha;
    GetFrameColorAndWidth(color, alpha);
    return color;
}

// ---- Animation

void TVectorForm::StartFocusAnim() {
    if (!IsDestroying()) AnimClockRegister(Bind<&TVectorForm::FocusAnimTick>(this), false);
}

void TVectorForm::StartShowAnim() {
    if (IsDestroying() || ShowLevel < 1 || NCBorder().Top <= 0) return;
    ShowLevel = 0;
    StartFocusAnim();
}

void TVectorForm::SetMoveSizeActive(bool value) {
    // Switching off is always possible: the level may have been lowered meanwhile.
    if (IsDestroying() || value == MoveSizeActive || (value && FancyAnimationLevel < 2)) return;
    MoveSizeActive = value;
    StartFocusAnim();
}

// One frame of a level's way; true when it has arrived.
static bool Approach(float& level, bool up, int rising, int falling) {
    constexpr float near = 1 / 4096.0f;
    if (up) {
        level = 1 - (1 - level) * float(AnimDecayPerFrame(rising));
        if (level < 1 - near) return false;
        level = 1;
    } else {
        level *= float(AnimDecayPerFrame(falling));
        if (level > near) return false;
        level = 0;
    }
    return true;
}

void TVectorForm::FocusAnimTick() {
    const float oldFocus = FFocusLevel;
    bool isDone = Approach(FrameHighlight, MoveSizeActive, 200, 300);
    if (Options.Has(wpNoFocusAnim))
        FFocusLevel = Active() ? 1 : 0;
    else
        isDone &= Approach(FFocusLevel, Active(), 300, 600);
    ShowLevel = std::min(1.0f, ShowLevel + float(AnimClockFramePeriod()) / 900);
    isDone &= ShowLevel >= 1;
    if (isDone) AnimClockUnregister(Bind<&TVectorForm::FocusAnimTick>(this));
    if (FFocusLevel == oldFocus) return InvalidateFrame();
    InvalidateAll();
    NotifyFocusChange();
}

void TVectorForm::NotifyFocusChange() {
    const TWeakRef self(this);
    if (CaptionBar) CaptionBar->SetActiveLevel(FFocusLevel);
    TMessage message{CM_PARENTCOLORCHANGED, 1, LPARAM(GetBackColor())};
    Broadcast(message);
    if (self && OnFocusFX) OnFocusFX(this);
}

void TVectorForm::AnimateShowing() {
    const TWeakRef self(this);
    if (Showing()) {
        if (FancyAnimationLevel >= 3 && !Options.Has(wpNoBorderAnimOnShow) && !GetMaximized()) StartShowAnim();
        if (AnimClock) AnimClockWake();
    } else {
        AnimClockUnregister(Bind<&TVectorForm::FocusAnimTick>(this));
        FrameHighlight = 0;
        FFocusLevel = 0;
        ShowLevel = 1;
    }
    NotifyFocusChange();
}

void TVectorForm::InvalidateFrame() {
    if (!HandleAllocated()) return;
    const TRect o = GetRect_Outside();
    const int line = LineWidth();
    const int grip = HasSizableFrame() ? std::max({NCBorder().Right, NCBorder().Bottom, line}) : line;
    for (const TRect& band : {TRect{o.Left, o.Top, o.Right, o.Top + line},
                              {o.Left, o.Bottom - grip, o.Right, o.Bottom},
                              {o.Left, o.Top + line, o.Left + line, o.Bottom - grip},
                              {o.Right - grip, o.Top + line, o.Right, o.Bottom - grip}})
        InvalidateInBufferRoot(this, this, band);
}

// ---- Painting

int TVectorForm::LineWidth() const {
    return NCBorder().Top == 0 && Options.Has(wpNoMaximizedBorder) ? 0 : Metrics().ThinLineWidth;
}

void TVectorForm::Paint() {
    if (!QuickCanvas().DIB) return;
    TDIB& dib = *QuickCanvas().DIB;
    const int line = LineWidth();
    const TRect inner = {line, line, Width() - line, Height() - line};
    TColor color;
    int alpha;
    GetFrameColorAndWidth(color, alpha);
    dib.FillRect(inner, PixelOf(ScaleColorAndAlpha(color | Opaque, alpha)));

    if (FStyle == fsSober && line > 0 && (NCBorder().Top > 0 || Parent())) {
        const TRect clip = dib.GetClipRect();
        if (dib.IntersectClipRect({inner.Left, inner.Top, inner.Right, inner.Top + line})) {
            const auto width = float(inner.Width());
            dib.SetPixelMode(TPixelMode::Add);
            dib.NoiseCircle(float(inner.Left) + width * 0.5f, float(inner.Top), width,
                            float(int(Metrics().LineFactor)) / width, TPixel(0x0C0C0C), 1, 1);
            dib.SetPixelMode(TPixelMode::Normal);
        }
        dib.SetClip(clip);
    }
    if (line > 0 && !dib.RectCoversClip(inner)) PaintFrame(dib, inner, color);
    TUnpaintedWPForm::Paint();
}

// The glow lies around the edge or corner that is being dragged.
static void SetGlow(TDIB& dib, int zone, double width, double height, TColor hot, TColor dark) {
    const bool isLeft = zone == WMSZ_LEFT || zone == WMSZ_TOPLEFT || zone == WMSZ_BOTTOMLEFT;
    const bool isRight = zone == WMSZ_RIGHT || zone == WMSZ_TOPRIGHT || zone == WMSZ_BOTTOMRIGHT;
    const bool isTop = zone == WMSZ_TOP || zone == WMSZ_TOPLEFT || zone == WMSZ_TOPRIGHT;
    const bool isBottom = zone >= WMSZ_BOTTOM;
    const double x = isLeft ? 0 : isRight ? width : width / 2;
    const double y = isTop ? 0 : isBottom ? height : height / 2;
    const double reach = (isLeft || isRight) && (isTop || isBottom) ? 0.5 + 2 / 3.0 : 2 / 3.0;
    dib.GetRenderer()->RadialGradientEx(x, y, height * reach, nullptr, width / height, aggFill);
    dib.SetRendererGradient(hot, dark, -0.5f, 3, aggFill);
}

void TVectorForm::PaintFrame(TDIB& dib, const TRect& inner, TColor color) {
    const int luma = ColorRed(color) * 19595 + ColorGreen(color) * 38470 + ColorBlue(color) * 7471;
    const TColor dark = BrightenColor(color, -int(int64_t(luma) * 76 / 16777216)) | Opaque;
    const TColor outline = BlendColor(FrameHotColor, dark, int(std::lround(FrameHighlight * 256))) | Opaque;
    const bool isAnimated = FrameHighlight > 0 || ShowLevel < 1;
    const bool hasGrip = HasSizableFrame();
    const double width = Width(), height = Height();

    if (isAnimated || hasGrip) {
        IAggRenderer& renderer = *dib.GetRenderer();
        renderer.NoLine();
        if (FrameHighlight > 0)
            SetGlow(dib, SizingZone, width, height, outline, dark);
        else
            renderer.SetFillColor(outline);
        renderer.BeginPath();
        if (isAnimated) {
            const auto ring = [&renderer](const TRect& r, bool clockwise) {
                renderer.MoveTo(r.Left, r.Top);
                clockwise ? renderer.LineTo(r.Right, r.Top) : renderer.LineTo(r.Left, r.Bottom);
                renderer.LineTo(r.Right, r.Bottom);
                clockwise ? renderer.LineTo(r.Left, r.Bottom) : renderer.LineTo(r.Right, r.Top);
                renderer.ClosePath();
            };
            ring({0, 0, Width(), Height()}, true);
            ring(inner, false);
        }
        if (hasGrip) {
            double size = std::min(NCBorder().Right, NCBorder().Bottom) - LineWidth();
            if (SizingZone == WMSZ_BOTTOMRIGHT) size *= 1 + FrameHighlight * 0.5;
            renderer.MoveTo(inner.Right, inner.Bottom);
            renderer.LineTo(inner.Right - size, inner.Bottom);
            renderer.LineTo(inner.Right, inner.Bottom - size);
            renderer.ClosePath();
        }
        renderer.DrawPath(aggFillPath);
        if (ShowLevel < 1) {
            const double at = ShowLevel * 2 - 1;
            const TColor light = ScaleColor(FrameShowColor, int(std::lround((1 - ShowLevel * 0.5f) * 256))) | Opaque;
            renderer.LinearGradient(at * width, at * height, (at + 1) * width, (at + 1) * height, aggFill);
            dib.SetRendererGradient3(light & ~Opaque, light, light & ~Opaque, 128, 0, 0, 0, aggFill);
            renderer.DrawPath(aggFillPath);
        }
        renderer.BeginPath();
    }
    if (!isAnimated) dib.FrameRect({0, 0, Width(), Height()}, OpaquePixelOf(outline), 256, LineWidth());
}
