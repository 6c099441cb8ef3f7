// State, properties and light of buttons.
#include "controls/buttons/QuickBtn.h"

#include <algorithm>

#include "ui/AnimClock.h"
#include "ui/InterfaceSettings.h"

constexpr int ShadeAmount = 86;

void TCustomQuickBtn::Init() {
    TCustomSelector::Init();
    ControlStyle -= TControlStyle{csClickEvents, csDoubleClicks};  // it makes its clicks itself
    QuickFont();
    // The value can be just 0 or 1, which lets TQuickBtn::SetDown mirror FDown in it.
    SetMax(1);
    SetDefaultValue(0);
    SetQuickFlags(QuickFlags() | qfNoFlicker);
    SetBounds(0, 0, 32, 32);
    SetColor(clBtnFace);
    // Comes after SetColor because the shades are computed from the current colour.
    Shades.Init(ColorToRGB(Color()), ShadeAmount);
}

void TCustomQuickBtn::Loaded() {
    TCustomSelector::Loaded();
    TakeFromSource();
    UseDropDownLook();
    QuickCanvas().FreeUnusedResources();
    if (IsVectorFrame(FStyle)) DropGlyph();
    if (OnGetText) UpdateTextFromState();
}

void TCustomQuickBtn::UseDropDownLook() {
    if (!FOptions.Has(tbDownArrow)) return;
    FOptions -= tbOnOver;
    // An effect that is already chosen keeps its own timing; only a button without one gets the
    // hover light.
    if (FFXType != FX_None) return;
    SetFXType(FX_Color);
    FXWhen = FX_OnOver;
    FXAttack = 85;
    FXRelease = 64;
}

void TCustomQuickBtn::ChangeScale(int m, int d) {
    TCustomSelector::ChangeScale(m, d);
    // At an equal scale there is nothing to convert, and the glyphs need no new DPI.
    if (m == d) return;
    FSpacing = FSpacing * m / d;
    // A glyph list takes precedence over the button's own glyph. The PPI is read after the
    // inherited call has handled the new scale.
    if (FBmpList) {
        FBmpList->SetDPI(Metrics().PPI);
        UpdateGlyphIndexes();
    } else if (OwnGlyph) {
        OwnGlyph->SetDPI(Metrics().PPI);
    }
}

void TCustomQuickBtn::UpdateClientArea() {
    if (!IsShrunk) TCustomSelector::UpdateClientArea();
}

// ---- Down
void TCustomQuickBtn::SetDown(bool value) {
    if (value == FDown) return;
    FDown = value;
    if (value && FOptions.Has(tbDownArrow)) Flash();
    // A light that follows something else, such as hovering, is left alone here, and the change of
    // state needs only a repaint.
    const bool lightFollows = FXWhen == FX_OnPress || (GlobalHighVisibility && HighVisibility() != HV_Off);
    if (FFXType == FX_None || !lightFollows) return Invalidate();
    if (!value) FLightLevel = FullLight;  // a short press, too, fades out from the full light
    SetFXLit(value, false);
}

void TQuickBtn::SetDown(bool value) {
    TCustomQuickBtn::SetDown(value);
    // The inherited setter may have returned early, so the value is compared with the resulting
    // state. The text is asked for again only if the two differed.
    if (FValue == int(Down())) return;
    FValue = Down();
    UpdateTextFromState();
}

void TCustomQuickBtn::UpdateTextFromState() {
    if (!OnGetText) return;
    String text = Caption();
    // The handler may destroy the button, so the caption is set only if the weak reference still
    // holds.
    const TWeakRef self(this);
    OnGetText(this, FDown, text);
    if (self) SetCaption(text);
}

void TCustomQuickBtn::SetDownNotify(bool value, bool notify) {
    if (value == FDown) return;
    // The state changes before the click, so click handlers already see the new one. An unchanged
    // state makes no click.
    SetDown(value);
    if (notify) Click();
}

void TCustomQuickBtn::SetValueEx(int value, bool notify) {
    // Every positive value means down; zero and negative ones mean up.
    SetDownNotify(value > 0, notify);
}

void TCustomQuickBtn::SetDownImmediate(bool value) {
    // A light that is under way is not cut short: it goes on through the ordinary setter.
    if (FLightLevel > 0 && FLightLevel < FullLight) return SetDown(value);
    const TFXType type = FFXType;
    // Without an effect SetDown merely repaints and starts no fade. The field is written directly,
    // as SetFXType would also rebuild the glyph indexes and touch the light. Afterwards level and
    // target jump together, even if the state was already the requested one.
    FFXType = FX_None;
    SetDown(value);
    FFXType = type;
    LightTarget = value;
    FLightLevel = value ? FullLight : 0;
}

// ---- Look
void TCustomQuickBtn::SetOptions(TTransBtnOptions options) {
    if (options == FOptions) return;
    FOptions = options;
    UpdateTransparency();
    UpdateGlyphIndexes();
    Invalidate();
}

void TCustomQuickBtn::SetStyle(TBtnFrameStyle style) {
    if (style == FStyle) return;
    FStyle = style;
    UpdateTransparency();
    SetQuickFlag(qfDIBOnly, IsVectorFrame(style));
    Invalidate();
}

// Vector frames have soft edges and corners, and translucent outlines: the parent must have painted below them.
void TCustomQuickBtn::UpdateTransparency() {
    const TDIBmp* const strip = Strip();
    SetTransparent(FOptions.Has(tbTransparent) || FStyle == FS_Transparent || IsVectorFrame(FStyle) ||
                   (FStyle == FS_Bitmap && strip && strip->DrawMode == dmAlphaBlend));
}

void TCustomQuickBtn::SetExtraColor(TColor color) {
    FExtraColor = color;
    Invalidate();
}

void TCustomQuickBtn::SetBorderStyleEx(TQuickBorderStyleEx bits) {
    FBorderEx = bits;
    Invalidate();
}

void TCustomQuickBtn::SetBorderStyle(TQuickBorderStyle style) {
    // An unknown style leaves the present border bits as they are.
    if (style != bsUnknown) SetBorderStyleEx(BorderStyleToEx(style));
}

void TCustomQuickBtn::SetCorners(const TBtnCorners& corners) {
    FCorners = corners;
    Invalidate();
}

void TCustomQuickBtn::SetCorner(int index, TBtnCornerStyle corner) {
    // The mask keeps the index within the four corners: 5 selects corner 1, and -1 selects corner
    // 3.
    FCorners[size_t(index) & 3] = corner;
    Invalidate();
}

void TCustomQuickBtn::SetAllCorners(TBtnCornerStyle corner) {
    FCorners.fill(corner);
    Invalidate();
}

void TCustomQuickBtn::SetSpacing(int pixels) {
    FSpacing = pixels;
    Invalidate();
}

void TCustomQuickBtn::SetTextAlign(TTextAlign align) {
    FTextAlign = align;
    Invalidate();
}

// ---- The light
void TCustomQuickBtn::SetFXType(TFXType type) {
    if (type == FFXType) return;
    FFXType = type;
    UpdateGlyphIndexes();
    Invalidate();
    // A button that is already down shows the new effect at full light at once, without fading in.
    if (FDown) FLightLevel = FullLight;
    if (GlobalHighVisibility && HighVisibility() == HV_Always) SetFXLit(true, false);
}

void TCustomQuickBtn::SetHighVisibility(THighVisibilityMode value) {
    TCustomSelector::SetHighVisibility(value);
    if (GlobalHighVisibility && value == HV_Always) SetFXLit(true, false);
}

void TCustomQuickBtn::SetLit(bool lit) {
    // Compares the target, not the level, so a repeated call does not disturb a fade that is
    // already heading there.
    if (LightTarget != lit) SetFXLit(lit, false);
}

void TCustomQuickBtn::ToggleLight() {
    SetFXLit(!LightTarget, true);
}

// When this is false, SetFXLit jumps straight to its end state instead of using the clock.
bool TCustomQuickBtn::CanAnimate() const {
    return !IsLoading() && Parent() && Parent()->HandleAllocated() && (FOptions.Has(tbHiddenAnim) || !IsHidden()) &&
           FancyAnimationLevel > 0;
}

void TCustomQuickBtn::SetFXLit(bool lit, bool thereAndBack) {
    // While a there-and-back run is pending, a request for the opposite target is ignored. One for
    // the same target gets through and, unless it is itself there-and-back, cancels the return.
    if (FFXType == FX_None || (TogglePending && LightTarget != lit)) return;
    TogglePending = thereAndBack;
    LightTarget = lit;
    if (GlobalHighVisibility && !thereAndBack)
        LightTarget = lit || HighVisibility() == HV_Always || (FDown && HighVisibility() == HV_OnDown);
    if (CanAnimate() && AnimClockRegister(Bind<&TCustomQuickBtn::FXTick>(this), true)) return;
    // Without a clock a there-and-back run ends where it began, so the target flips back before
    // the level is set.
    if (TogglePending) LightTarget = !LightTarget;
    TogglePending = false;
    FLightLevel = LightTarget ? FullLight : 0;
    Invalidate();
}

// One frame; False once the light has arrived.
bool TCustomQuickBtn::AdvanceLight() {
    const int period = AnimClockFramePeriod();
    const int end = LightTarget ? FullLight : 0;
    const bool blinks = (FXBlink == FX_BlinkOnPress && FDown) || (FXBlink == FX_BlinkOnOver && FHot);
    if (FLightLevel != end)
        FLightLevel = std::clamp(FLightLevel + (LightTarget ? period * FXAttack : -period * FXRelease), 0, FullLight);
    if (FLightLevel != end) return true;
    if (!blinks && !TogglePending) return false;
    // At an end a blinking light reverses each time, a pending toggle just once.
    LightTarget = !LightTarget;
    TogglePending = false;
    return true;
}

void TCustomQuickBtn::FXTick() {
    const bool lightMoves = AdvanceLight();
    FlashLevel *= float(AnimDecayPerFrame(650));
    // Multiplying alone would never quite end the flash. The cut-off, reached after twelve
    // halvings from 1, gives the exact zero that lets the clock stop.
    if (FlashLevel <= 1.0f / 4096) FlashLevel = 0;
    Invalidate();
    // Light and flash share this tick, so the clock is released only when both are done.
    if (!lightMoves && FlashLevel == 0) AnimClockUnregister(Bind<&TCustomQuickBtn::FXTick>(this));
}

void TCustomQuickBtn::RestartLight() {
    // With the level already at its target, the tick below reverses a blinking light at once; one
    // with nothing left to do is taken off the clock.
    FLightLevel = LightTarget ? FullLight : 0;
    FXTick();
}

void TCustomQuickBtn::Flash() {
    if (FancyAnimationLevel < 2) return;
    FlashLevel = 1;
    // If the clock refuses, no tick would fade the flash, and it would stay at full strength.
    if (!AnimClockRegister(Bind<&TCustomQuickBtn::FXTick>(this), false)) FlashLevel = 0;
}

int MeasureCaptionWidth(TQuickGraphicControl& control) {
    int width = 0, height = 0;
    control.QuickFont().MeasureText(control.Caption(), width, height);
    return width;
}
