// What all quick controls share.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "graphics/TouchTools.h"
#include "ui/AnimClock.h"
#include "ui/QuickControls.h"
#include "ui/RepeatTimer.h"
#include "vcl/Forms.h"

// Self.FCanvas owns the canvas and Quick only points to it, so nobody may put another canvas
// there. The control classes name their TControl base first, so Self is already constructed here.
TQuickControl::TQuickControl(TControl& self, int flags) : Self(self), Quick(new TQuickControlCanvasEx) {
    Self.FCanvas.reset(Quick);
    Quick->SetControl(&Self);
    Quick->QuickFlags = flags;
    Self.ControlStyle += csOpaque;
}

// ---- Flags

void TQuickControl::SetQuickFlags(int flags) {
    constexpr int look = qfTransparent | qfBufferRoot | qfNoOwnPaint | qfOverlay;
    // The exclusive or leaves the flags that differ. From 0x200 to 0x208 that is qfTransparent,
    // which changes the look; from 0x8 to 0x208 it is qfSolid, which is merely stored. The paint
    // list is reset once under the old flags and once under the new ones.
    const bool isOtherLook = (flags ^ QuickFlags()) & look;
    if (isOtherLook) ResetPaintList(&Self);
    Quick->QuickFlags = flags;
    Self.ControlStyle.Put(csOpaque, !Transparent());
    Self.ControlStyle.Put(csQuickTransparent, Transparent());
    if (!isOtherLook) return;
    ResetPaintList(&Self);
    InvalidateQuickControl(&Self);
}

void TQuickControl::SetQuickFlag(TQuickFlag flag, bool value) {
    // The exclusive or flips the flag, which is right only because the test has shown that it
    // differs.
    if (HasQuickFlag(flag) != value) SetQuickFlags(QuickFlags() ^ flag);
}

void TQuickControl::SetTransparentSolid(bool value) {
    SetQuickFlags((QuickFlags() & ~qfSolid) | qfTransparent | (value ? qfSolid : 0));
    Self.Invalidate();
}

// ---- QuickFont

static TQuickControl* ParentWithFont(const TControl& control) {
    // Only the direct parent counts, and only when its font exists already; it is not made for
    // this.
    auto* const parent = dynamic_cast<TQuickControl*>(control.Parent());
    return parent && parent->HasQuickFont() ? parent : nullptr;
}

TQuickFont& TQuickControl::QuickFont() {
    if (!FQuickFont) {
        FQuickFont = TQuickFont::CreateEmpty();
        FQuickFont->OnChange = Bind<&TQuickControl::QuickFontChanged>(this);
        InheritQuickFont();
    }
    return *FQuickFont;
}

void TQuickControl::SetQuickFont(const TQuickFont& font) {
    QuickFont().AssignFont(font);
    Self.Invalidate();
}

void TQuickControl::QuickFontChanged(TObject*) {
    // A change from outside makes the font the control's own and ends its tie to the parent.
    // Changes made while IsInheriting is set leave both as they are, but are announced all the
    // same.
    if (!IsInheriting) {
        IsOwnFont = true;
        Self.SetParentFont(false);
    }
    Self.Perform(CM_FONTCHANGED);
}

void TQuickControl::InheritQuickFont() {
    const TQuickControl* const parent = ParentWithFont(Self);
    if (!FQuickFont || !parent || !Self.ParentFont() || IsInheriting) return;
    IsInheriting = true;
    FQuickFont->AssignFont(*parent->FQuickFont);
    IsInheriting = false;
}

void TQuickControl::LoadQuickFont() {
    if (!FQuickFont) return;
    if (Self.ParentFont()) return InheritQuickFont();
    IsInheriting = true;
    // A font of its own without a name keeps its settings and takes at most the colour from Font,
    // if it has none (-1). In the other cases the whole font follows Font.
    if (!IsOwnFont || !FQuickFont->Name().empty())
        FQuickFont->SyncWithFont(&Self.Font());
    else if (FQuickFont->Color() == TColor(-1))
        FQuickFont->SetColor(Self.Font().Color());
    IsInheriting = false;
}

void TQuickControl::ScaleQuickFont(int m, int d) {
    if (!FQuickFont || Self.ParentFont() || m == d) return;
    // A height of -12 scaled by 144 / 96 becomes 18: the sign is dropped, and the result stays
    // between 1 and 1000.
    FQuickFont->SetHeight(std::clamp(std::abs(FQuickFont->Height() * float(m) / float(d)), 1.0f, 1000.0f));
}

// ---- The disabled look

bool TQuickControl::IsHidden() const {
    const auto* window = dynamic_cast<const TWinControl*>(&Self);
    return window ? IsWinControlHidden(window) : IsGraphicControlHidden(&Self);
}

static int AlphaOfFade(float fade) {
    // 0 gives 256, fully opaque, 0.5 gives 178 and 1 gives 100. The sign is only the direction and
    // doesn't count.
    return 256 - int(std::lround(156 * std::abs(fade)));
}

void TQuickControl::SetShowDisabled(bool value) {
    if (value == ShowDisabled()) return;
    const TAnimTickMethod tick = Bind<&TQuickControl::UpdateDisabledFade>(this);
    // The sign holds the direction and the amount how far the fade has come, so turning round at
    // 0.4 goes on from -0.4 without a jump.
    DisabledFade = value ? std::abs(DisabledFade) : -std::abs(DisabledFade);
    if (!IsHidden() && AnimClockRegister(tick, true)) return;
    // An earlier fade may still be on the clock and would go on changing the end value set here.
    AnimClockUnregister(tick);
    DisabledFade = value ? 1 : 0;
    SetControlPaintAlpha(&Self, AlphaOfFade(DisabledFade));
}

void TQuickControl::UpdateDisabledFade() {
    const bool isComing = !std::signbit(DisabledFade);
    const auto decay = float(AnimDecayPerFrame(isComing ? 600 : 300));
    // Each frame leaves a fixed part of the remaining way. With a decay of 0.9, coming goes 0,
    // 0.1, 0.19 and going goes -1, -0.9, -0.81.
    DisabledFade = isComing ? (DisabledFade - 1) * decay + 1 : DisabledFade * decay;
    // Such a decay never quite arrives, so the last 1/156, one step of the alpha value, is
    // skipped.
    const bool isDone = isComing ? DisabledFade >= 155 / 156.0f : DisabledFade >= -1 / 156.0f;
    if (isDone) {
        DisabledFade = isComing ? 1 : 0;
        AnimClockUnregister(Bind<&TQuickControl::UpdateDisabledFade>(this));
    }
    SetControlPaintAlpha(&Self, AlphaOfFade(DisabledFade));
}

void TQuickControl::ShutdownQuick() {
    // Self and this are different addresses in one object, as TQuickControl is a second base.
    // Methods may have been bound to either, so both are taken off.
    for (void* object : {static_cast<void*>(&Self), static_cast<void*>(this)}) {
        AnimClockUnregisterObject(object);
        StopRepeatTimerOf(object);
    }
    if (QuickCaptureControl == &Self) QuickCaptureControl = nullptr;
    if (FQuickFont) FQuickFont->OnChange = {};
}

bool TQuickControl::HandleWindowMessage(TMessage& message) {
    // Valid only for controls with a window; graphic controls must not call this.
    auto& window = static_cast<TWinControl&>(Self);
    switch (message.Msg) {
        case WM_ERASEBKGND:
            if (HasQuickFlag(qfEraseBackground)) return false;
            message.Result = 1;
            return true;
        case WM_GESTURENOTIFY:
            if (!IsGestureBlocked || !IsGestureBlocked(&window)) return false;
            BlockGestures(window.WindowHandle());
            return true;
        case WM_TOUCH: {
            // Handling a touch may free the window. True then tells the caller to leave it alone.
            const TWeakRef lives(&window);
            if (TouchEngine) TouchEngine->HandleTouch(window, message.WParam, message.LParam);
            return !lives;
        }
        case CM_CONTROLCHANGE: {
            auto* const child = reinterpret_cast<TControl*>(message.WParam);
            const bool isNew = message.LParam && child->Parent() == &window;
            // A new child takes over the scale of its window, and so do its own children. Forms
            // keep theirs.
            if (isNew && !dynamic_cast<TForm*>(child)) SetControlDispMetrics(child, Metrics());
            InvalidateQuickControl(child);
            ResetPaintList(&window);
            return false;
        }
    }
    return false;
}

void TQuickControl::EndLostDrag() {
    // MouseUp would give back a capture that is somebody else's now.
    if (QuickCaptureControl == &Self) QuickCaptureControl = nullptr;
    // ReleaseQuickCapture does nothing for this control now, so its MouseUp may call it as usual.
    Self.MouseUp(mbLeft, {}, -1, -1);
}
