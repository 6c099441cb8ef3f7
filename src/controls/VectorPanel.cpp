// Look, caption and folding of panels.
#include "controls/VectorPanel.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "controls/Shades.h"
#include "core/Rects.h"
#include "core/WinTools.h"
#include "ui/AnimClock.h"
#include "ui/forms/VectorForms.h"
#include "ui/InterfaceSettings.h"
#include "ui/TouchHitTest.h"

// For moving children while folding: their size, stacking and activation stay as they are.
constexpr unsigned OnlyMove = SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE;
constexpr TCursor FoldCursor = 207;

void TVectorPanel::Init() {
    TExtraQuickCustomControl::Init();
    ControlStyle += csAcceptsControls;
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfDIBOnly);
    QuickFont();
    FScrollerColor = Color();
    UpdateColors();
    UpdatePaintOutset();
}

void TVectorPanel::Loaded() {
    TExtraQuickCustomControl::Loaded();
    // Options and colours may have come after what depends on them.
    UpdateColors();
    // No band ends at -1, so UpdateCaptionRect sees a change and sets the padding even if the band
    // comes out as before.
    FCaptionRect.Bottom = -1;
    UpdateCaptionRect();
    if (!FCollapsed) return;
    // While loading, SetCollapsed only stores the flag. It is cleared here, or the call below
    // would find nothing to change. The caption must be measured first, as FoldTo folds down to
    // it.
    FCollapsed = false;
    SetCollapsed(true);
}

// ---- Look
void TVectorPanel::SetStyle(TVectorPanelStyle style) {
    FStyle = style;
    SetQuickFlag(qfNoOwnPaint, style == psNoPaint);
    UpdatePaintOutset();
}

void TVectorPanel::SetBorderStyle(TQuickBorderStyle style) {
    FBorderStyle = style;
    UpdatePaintOutset();
}

void TVectorPanel::SetAlpha(int alpha) {
    if (alpha == FAlpha) return;
    // Only a step to or from 256 changes the kind of painting: 256 to 200 does, 200 to 100 merely
    // needs new colours.
    if ((alpha == 256) != (FAlpha == 256)) {
        // With sbParentAlphaAlt the alpha goes into the colours instead, in UpdateColors.
        SetTransparent(alpha < 256 && !ScrollOptions.Has(sbParentAlphaAlt));
        ResetPaintList(this);
    }
    FAlpha = alpha;
    UpdateColors();
    Invalidate();
}

void TVectorPanel::SetTextLeft(int pixels) {
    FTextLeft = pixels;
    UpdateCaptionRect();
}

void TVectorPanel::UpdatePaintOutset() {
    const int line = Metrics().ThinLineWidth;
    int outset = BorderStyleWidth(FBorderStyle) * line;
    if (FStyle == psSoberFocus) outset = std::max(outset, line + Metrics().Scale(2));
    if (outset == Outset) return;
    // Invalidated twice: here with the old outset, so that a shrinking border leaves no traces,
    // and below with the new one.
    Invalidate();
    Outset = outset;
    ResetPaintList(this);
    Invalidate();
}

TRect TVectorPanel::GetRect_Outside() {
    return {-Outset, -Outset, Width() + Outset, Height() + Outset};
}

TRect TVectorPanel::GetRect_Opacity() {
    const bool isOpaque = ControlStyle.Has(csOpaque) && FPaintAlpha >= 256 && Width() > 0 && Height() > 0;
    // Only the painted border makes the surroundings opaque.
    const bool hasBorder = FBorderStyle != bsNone && (FStyle == psSober || FStyle == psSoberFocus);
    if (!isOpaque || !hasBorder) return TExtraQuickCustomControl::GetRect_Opacity();
    // Of the border just one thin line counts as opaque, and no more than Outset.
    const int line = std::min(Metrics().ThinLineWidth, Outset);
    return {-line, -line, Width() + line, Height() + line};
}

void TVectorPanel::UpdateDisabledFade() {
    TExtraQuickCustomControl::UpdateDisabledFade();
    UpdateColors();
}

void TVectorPanel::UpdateColors() {
    const TColor oldColor = BackColor;
    // The colour that a disabled panel blends with. A TVectorForm at the root of the buffer can
    // replace it and supply its own alpha.
    TColor around = ColorToRGB(GetParentBackColor(this));
    int formAlpha = 256;
    if (auto* const form = dynamic_cast<TVectorForm*>(FindBufferRoot(this)))
        form->GetFrameColorAndWidth(around, formAlpha);

    // Squared, so the sign doesn't matter: 0.5 and -0.5 both give a weight of 64 out of 256.
    const float fade = DisabledFade * DisabledFade;
    const auto effective = [&](TColor c) { return Opaque(BlendColor(around, ColorToRGB(c), Round(fade * 256))); };
    BackColor = effective(Color());
    BackColor2 = GradColor == clNone ? BackColor : effective(GradColor);
    const bool takesParents = ScrollOptions.Has(sbCaptionParentCol);
    CaptionColor = takesParents ? Opaque(around) : ShadeByLuma(BackColor, CaptionDarken);

    const bool mixes = ScrollOptions.Has(sbParentAlphaAlt);
    if ((mixes || ScrollOptions.Has(sbParentAlpha)) && formAlpha < 256) {
        const float own = float(FAlpha) / 256 * (1 - std::abs(DisabledFade));
        // sbParentAlpha wins if both options are set. Otherwise the panel's share closes part of
        // the gap to opaque: a form alpha of 128 and a share of 0.5 give 192.
        const int alpha =
            ScrollOptions.Has(sbParentAlpha) ? formAlpha : formAlpha + Round(float(256 - formAlpha) * own);
        BackColor = ScaleColorAndAlpha(BackColor, alpha);
        BackColor2 = ScaleColorAndAlpha(BackColor2, alpha);
        if (takesParents) CaptionColor = ScaleColorAndAlpha(CaptionColor, formAlpha);
    }
    // Panels inside answer the message below with UpdateColors as well, so stopping here ends the
    // cascade where the background stays the same.
    if (BackColor == oldColor) return;
    NotifyControls(CM_PARENTCOLORCHANGED);
    Invalidate();
}

// ---- Caption
float TVectorPanel::CaptionGrowth() const {
    // The band is full at a factor of about 0.71, well before the panel is folded.
    return std::min(1.4f * CollapseFactor, 1.0f);
}

int TVectorPanel::TextWidth() {
    int width = 0, height = 0;
    QuickFont().MeasureText(Caption(), width, height, QFT_ShowAmpersand | QFT_VCenter);
    return width;
}

void TVectorPanel::UpdateCaptionRect() {
    const int line = Metrics().ThinLineWidth;
    TRect band;
    if (CaptionHeight > 0 || !Caption().empty() || ScrollOptions.Has(sbCollapsible)) {
        // The band starts one line above the panel and to its left, hence the two extra lines: a
        // CaptionHeight of 20 with a line of 1 spans -1 to 21.
        const int height = (CaptionHeight > 0 ? CaptionHeight : QuickFont().GetBoxSize(1.3f)) + 2 * line;
        int width = Width() + 2 * line;
        if (!ScrollOptions.Has(sbFullCaption)) {
            const int shortWidth = FTextLeft + TextWidth() + Round(float(height) * 0.65f);
            // Grows from the width of the text to the full one: from 80 towards 202, a growth of
            // 0.7 gives 165.
            width = shortWidth + Round(float(width - shortWidth) * CaptionGrowth());
        }
        band = {-line, -line, width - line, height - line};
    }
    // While the panel is folded at all, an equal band still goes on to the repaint.
    if (band == FCaptionRect && CollapseFactor == 0) return;
    const TRect old = FCaptionRect;
    FCaptionRect = band;
    if (old.Top != band.Top) ResetPaintList(this);
    if (old.Bottom != band.Bottom && ScrollOptions.Has(sbAutoPadding))
        SetPadding({Padding().Left, band.Bottom, Padding().Right, Padding().Bottom});
    Invalidate();
}

// ---- Folding
void TVectorPanel::SetCollapsed(bool value) {
    if (value == FCollapsed) return;
    FCollapsed = value;
    // Loaded folds the panel later, when caption and children are there.
    if (IsLoading()) return;
    const TWeakRef self(this);
    auto* const form = GetParentForm(this, false);
    // The focus moves before the fold. Either call can run handlers that destroy the panel, hence
    // the test below.
    if (value && form) form->DefocusControl(this, false);
    if (!value && (!form || form->FocusesFirst)) SelectFirst();
    if (!self) return;

    const bool isAnimated = !IsHidden() && FancyAnimationLevel > 1;
    // A fold that is turned round halfway goes on from the present factor, because CollapseTick
    // reads FCollapsed anew each time.
    if (isAnimated && AnimClockRegister(Bind<&TVectorPanel::CollapseTick>(this), true)) return;
    AnimClockUnregister(Bind<&TVectorPanel::CollapseTick>(this));
    FoldTo(value);
}

void TVectorPanel::CollapseTick() {
    const auto decay = float(AnimDecayPerFrame(FCollapsed ? 300 : 200));
    float factor = FCollapsed ? (CollapseFactor - 1) * decay + 1 : CollapseFactor * decay;
    // The factor approaches its end by a share of the rest per tick, so the last 1/4096 is skipped
    // to reach exactly 0 or 1.
    const bool isDone = FCollapsed ? factor >= 4095 / 4096.0f : factor <= 1 / 4096.0f;
    if (isDone) {
        factor = FCollapsed;
        // Leaves the clock before FoldTo, which may destroy the panel.
        AnimClockUnregister(Bind<&TVectorPanel::CollapseTick>(this));
    }
    FoldTo(factor);
}

void TVectorPanel::FoldTo(float f) {
    if (f == CollapseFactor) return;
    // Kept only when leaving the fully open state; later heights are already reduced.
    if (CollapseFactor == 0) OpenHeight = Height();
    const float oldFactor = std::exchange(CollapseFactor, f);
    if (const TRect children = GetChildrenBounds(true); AutoSize() && Align() != alClient && children.Left != INT_MAX)
        OpenHeight = children.Bottom;
    const TWeakRef self(this);
    // Holds back alignment until padding, height and children agree. Each way out with the panel
    // alive must reach EnableAlign.
    DisableAlign();
    const int line = Metrics().ThinLineWidth;
    const int band = FCaptionRect.Bottom;
    // Folded, the height is the band less one line: with 180 open, a band of 21 and a line of 1, a
    // factor of 0.5 gives 100 and 1 gives 20.
    const int height = OpenHeight - Round(float(OpenHeight - band + line) * f);
    UpdateCaptionRect();
    const bool moves = !ScrollOptions.Has(sbCollapseNoMoveChildren);
    // The children move by the difference of two rounded totals, so rounding errors don't add up
    // over the ticks.
    const int shift = moves ? Round(f * float(band - line)) : 0, oldShift = Round(oldFactor * float(band - line));
    if (ScrollOptions.Has(sbAutoPadding))
        SetPadding({Padding().Left, Padding().Top, Padding().Right, height - OpenHeight - shift});
    if (height != Height()) SetHeight(height);
    if (!self) return;
    if (moves) ScrollChildren(this, 0, shift - oldShift, OnlyMove);
    if (self) EnableAlign();
}

bool TVectorPanel::HitCollapseArrow(int x, int y) const {
    const int band = FCaptionRect.Bottom;
    if (!ScrollOptions.Has(sbCollapsible) || y >= band - Metrics().LineWidth) return false;
    // The arrow's area is as wide as the band is high: at a width of 240 and a band of 21 it
    // starts beyond 219. A folded panel opens by its whole caption, unless sbCollapseArrowOnly is
    // set.
    return (FCollapsed && !ScrollOptions.Has(sbCollapseArrowOnly)) || x > Width() - band;
}

bool TVectorPanel::HitSizeGrip(int x, int y) const {
    const int grip = Metrics().TrueScale(16);
    return ScrollOptions.Has(sbFormSizer) && x > Width() - grip && y > Height() - grip;
}

// ---- Focus
void TVectorPanel::FocusFadeTick() {
    // Read on each tick, so a fade turns round when the focus changes halfway.
    const bool rises = Focused();
    const auto decay = float(AnimDecayPerFrame(300));
    FFocusFade = rises ? (FFocusFade - 1) * decay + 1 : FFocusFade * decay;
    const bool isDone = rises ? FFocusFade >= 255 / 256.0f : FFocusFade <= 1 / 256.0f;
    if (isDone) {
        FFocusFade = rises;
        AnimClockUnregister(Bind<&TVectorPanel::FocusFadeTick>(this));
    }
    Invalidate();
}

// ---- Mouse
void TVectorPanel::ShowOwnCursor(TCursor cursor) {
    // SetCursor leads to CM_CURSORCHANGED. Without the flag, Dispatch would store the fold or size
    // cursor as the user's, and it would stay after the mouse has left that area.
    IsOwnCursor = true;
    SetCursor(cursor);
    IsOwnCursor = false;
}

void TVectorPanel::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    StopMotion();
    if (button == mbLeft && !IsPanning) {
        // Presses on the arrow or the grip end here and don't reach the inherited MouseDown or
        // panning.
        if (HitCollapseArrow(x, y)) return SetCollapsed(!FCollapsed);
        auto* const form = dynamic_cast<TVectorForm*>(GetParentForm(this, false));
        if (form && HitSizeGrip(x, y)) {
            form->BeginMoveSize(this, shift, x, y, WMSZ_BOTTOMRIGHT);
            return SetCaptureControl(form);
        }
    }
    const TWeakRef self(this);
    TExtraQuickCustomControl::MouseDown(button, shift, x, y);
    if (self && ScrollOptions.Has(sbPan)) StartPan(this, button, shift, x, y);
}

void TVectorPanel::MouseMove(TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TExtraQuickCustomControl::MouseMove(shift, x, y);
    if (!self) return;
    if (IsPanning) {
        // The position that keeps the anchor under the mouse: with the anchor at 150, a mouse at
        // 100 gives 50, and at 90 gives 60.
        const int target[] = {PanAnchor.X - x, PanAnchor.Y - y};
        for (int i = 0; i < 2 && self; ++i)
            if (CanScroll(i)) ScrollToClamped(i, target[i], stSmooth | stFling);
        return;
    }
    ShowOwnCursor(HitCollapseArrow(x, y) ? FoldCursor : HitSizeGrip(x, y) ? crSizeNWSE : UserCursor);
}

void TVectorPanel::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TExtraQuickCustomControl::MouseUp(button, shift, x, y);
    if (self && IsPanning) EndPan();
}

// ---- Messages
void TVectorPanel::WndProc(TMessage& message) {
    // The range covers the CN_ forms of the keyboard messages, WM_KEYDOWN to WM_UNICHAR.
    const bool isKey = message.Msg >= CN_KEYDOWN && message.Msg <= CN_KEYDOWN + 9;
    if (isKey && ScrollOptions.Has(sbForwardKeys) && Parent()) {
        const TWeakRef self(this);
        const LRESULT taken = SendMessage(Parent()->Handle(), message.Msg, message.WParam, message.LParam);
        // A result other than 0 means that the parent has used the key; otherwise the panel
        // handles it as usual.
        if (taken) message.Result = taken;
        if (taken || !self) return;
    }
    TExtraQuickCustomControl::WndProc(message);
}

void TVectorPanel::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    switch (message.Msg) {
        case WM_SETFOCUS:
            if (ScrollOptions.Has(sbForwardKeys)) return KillFocusToForm();
            [[fallthrough]];
        case WM_KILLFOCUS:
            TExtraQuickCustomControl::Dispatch(message);
            // Serves both directions, as the tick asks Focused(). The focus can also leave during
            // destruction, when the clock must not get a new tick for this panel.
            if (self && !IsDestroying()) AnimClockRegister(Bind<&TVectorPanel::FocusFadeTick>(this), false);
            return;
        case WM_GESTURENOTIFY:
            for (auto* const bar : Scrollers)
                if (self && bar) bar->Release();
            break;
        case WM_TOUCHHITTESTING: {
            TTouchProximity nearest(message.LParam);
            // A solid touch target offers its whole client area, another panel just the strip of
            // its caption. The children compete with it afterwards.
            const bool isTarget = Solid() && HasQuickFlag(qfTouchTarget);
            nearest.Take(
                isTarget ? GetClientRect() : TRect{FCaptionRect.Left, FCaptionRect.Top, Width(), FCaptionRect.Bottom},
                GetClientOrigin());
            nearest.TakeChildren(*this);
            message.Result = nearest.Answer();
            return;
        }
        case CM_PARENTCOLORCHANGED:
        case CM_COLORCHANGED:
            TExtraQuickCustomControl::Dispatch(message);
            UpdateColors();
            return;
        case CM_FONTCHANGED:
        case CM_TEXTCHANGED:
            TExtraQuickCustomControl::Dispatch(message);
            UpdateCaptionRect();
            // With a full-width caption new text leaves the band unchanged, and UpdateCaptionRect
            // returns without a repaint.
            InvalidateRect({0, FCaptionRect.Top, Width(), FCaptionRect.Bottom});
            return;
        case CM_CURSORCHANGED:
            if (!IsOwnCursor) UserCursor = Cursor();
            break;
        case CM_CONTROLCHANGE:
            TExtraQuickCustomControl::Dispatch(message);
            // A newly inserted child would lie over the scroll bars, so they are raised again. The
            // bars themselves are exempt.
            if (message.LParam && reinterpret_cast<TControl*>(message.WParam) != Scrollers[0] &&
                reinterpret_cast<TControl*>(message.WParam) != Scrollers[1])
                for (auto* const bar : Scrollers)
                    if (bar) bar->BringToFront();
            return;
    }
    TExtraQuickCustomControl::Dispatch(message);
}
