/*
 * Draws a form's caption bar and turns mouse input on it into moving or maximizing the form.
 * Colours, style and the form's activation meet in SetActiveLevel, which blends the colours or
 * sets the opacity that Paint then shows. The form is found through Owner, and what the bar can do
 * depends on its class: a TVectorForm moves itself and gets the gestures, while other forms are
 * dragged here. Init registers the bar with a TUnpaintedWPForm and Shutdown takes it out again.
 */
#include "ui/forms/NewCaption.h"

#include <cmath>

#include "core/WinTools.h"
#include "ui/forms/VectorForms.h"

TNewCaption::TNewCaption()
    : Colors{ColorToRGB(clActiveCaption), ColorToRGB(clInactiveCaption), ColorToRGB(clCaptionText),
             ColorToRGB(clInactiveCaptionText)} {}

void TNewCaption::Init() {
    TQuickCustomControl::Init();
    ControlStyle += csAcceptsControls;
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfDIBOnly);
    SetHeight(20);
    SetAlign(alTop);
    QuickFont();
    if (auto* form = dynamic_cast<TForm*>(Owner())) SetCaption(form->Caption());
    if (auto* form = dynamic_cast<TUnpaintedWPForm*>(Owner())) form->CaptionBar = this;
    UpdateColors();
}

void TNewCaption::Loaded() {
    TQuickCustomControl::Loaded();
    if (QuickFont().Name().empty()) QuickFont().SetName(L"P_TitleBar");
    UpdateColors();
    Touch().InteractiveGestures = {igPan, igTwoFingerTap};
    Touch().InteractiveGestureOptions = {};
    Touch().TabletOptions = {toPressAndHold};
}

void TNewCaption::Shutdown() {
    auto* const form = dynamic_cast<TUnpaintedWPForm*>(Owner());
    // Another bar may have registered since, and its entry must stay.
    if (form && form->CaptionBar == this) form->CaptionBar = nullptr;
    TQuickCustomControl::Shutdown();
}

// ---- Look

void TNewCaption::SetColorOf(int index, TColor color) {
    Colors[index] = color;
    UpdateColors();
}

// Sets the level straight to 0 or 1 by the form's activation. CS_Sober doesn't blend its text, so
// that gets the active colour directly and the level stays as it was.
void TNewCaption::UpdateColors() {
    const auto* const form = dynamic_cast<TForm*>(Owner());
    if (FStyle == CS_Sober)
        QuickFont().SetColor(ColorToRGB(TextActiveColor()));
    else
        SetActiveLevel(form && form->Active() ? 1 : 0);
}

void TNewCaption::SetStyle(TNewCaptionStyle style) {
    FStyle = style;
    SetTransparent(style == CS_Sober || style == CS_SoberAlt);
    const auto* const form = dynamic_cast<TUnpaintedWPForm*>(Owner());
    if (style == CS_Sober && form) Colors[0] = Colors[1] = form->Color();
    // Full opacity again, since CS_Sober may have left the bar half faded.
    if (style != CS_Sober) SetControlPaintAlpha(this, 256);
    UpdateColors();
}

void TNewCaption::SetActiveLevel(float level) {
    FActiveLevel = level;
    if (FStyle == CS_Sober) {
        // Level 0 gives 128, 0.5 gives 192 and 1 gives 256, so an inactive bar is never fainter
        // than half.
        SetControlPaintAlpha(this, int(std::lround(std::abs(level) * 128)) + 128);
        if (NoTextAnim) return;
    } else {
        // The blend counts in 256ths: 0 is wholly the inactive colour, 256 wholly the active one.
        const int amount = int(std::lround(level * 256));
        const auto blend = [=](TColor active, TColor inactive) {
            return BlendColor(ColorToRGB(active), ColorToRGB(inactive), amount);
        };
        if (FStyle == CS_Normal) SetColor(blend(ActiveColor(), InactiveColor()));
        QuickFont().SetColor(blend(TextActiveColor(), TextInactiveColor()));
    }
    Invalidate();
}

void TNewCaption::SetTextLeft(int value) {
    if (FTextLeft == value) return;
    FTextLeft = value;
    Invalidate();
}

void TNewCaption::SetTextTop(int value) {
    if (FTextTop == value) return;
    FTextTop = value;
    Invalidate();
}

void TNewCaption::ChangeScale(int m, int d) {
    // Multiplying before dividing keeps the precision of whole numbers: 20 scaled by 120/96 is 25.
    FTextLeft = m * FTextLeft / d;
    FTextTop = m * FTextTop / d;
    TextRightGap = m * TextRightGap / d;
    TQuickCustomControl::ChangeScale(m, d);
}

void TNewCaption::Paint() {
    if (!QuickCanvas().DIB) return;
    TDIB& dib = *QuickCanvas().DIB;
    if (FStyle != CS_OwnerDraw) {
        constexpr int flags = 0x8058, alpha = 272;
        TRectD r = {double(FTextLeft), double(FTextTop), double(Width() - TextRightGap), double(FTextTop + Height())};
        if (FStyle == CS_Normal) {
            dib.FillRect(dib.GetClipRect(), OpaquePixelOf(ColorToRGB(Color())));
            r.Bottom = (FTextTop + Height()) | 1;
        } else if (!NoTextAnim) {
            // No shift at level 1. At level 0 a font height of 22 moves the text 3 pixels to the
            // left, and both edges move so that its width stays the same.
            const double slide = (FActiveLevel - 1) * QuickFont().Height() * 3 / 22;
            r.Left += slide;
            r.Right += slide;
        }
        dib.DrawTextF(QuickFont(), Caption(), r, flags, QuickFont().GetRGBAColor(), alpha);
    }
    if (OnPaint) OnPaint(this);
}

// ---- Moving the form

// A form without a vector frame doesn't move itself. Only one drag runs at a time.
static TPoint dragStart;
static bool isDragging = false;

void TNewCaption::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    // Moving the form or the handlers may destroy the bar, so the base class is called only while
    // it still exists.
    const TWeakRef self(this);
    if (EasyMove && !shift.Has(ssDouble)) {
        if (auto* form = dynamic_cast<TVectorForm*>(Owner()))
            form->BeginMoveSize(this, shift, x, y, 0);
        else
            dragStart = {x, y}, isDragging = false;
    }
    if (self) TQuickCustomControl::MouseDown(button, shift, x, y);
}

void TNewCaption::MouseMove(TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    if (EasyMove && shift.Has(ssLeft) && !dynamic_cast<TVectorForm*>(Owner())) DragPlainForm(x, y);
    if (self) TQuickCustomControl::MouseMove(shift, x, y);
}

void TNewCaption::DragPlainForm(int x, int y) {
    auto* const form = dynamic_cast<TForm*>(Owner());
    if (!form || GetCapture() != WindowHandle() || form->WindowState() != wsNormal) return;
    // A press has to travel TwoTruePixels before the form follows, so that a plain click doesn't
    // shift it. From then on the drag lasts until the next press.
    if (!isDragging)
        isDragging = std::abs(x - dragStart.X) >= TwoTruePixels || std::abs(y - dragStart.Y) >= TwoTruePixels;
    if (!isDragging) return;
    // The position counts from the bar, which moves along with the form, so dragStart stays valid.
    // Pressed at 50 and now at 60, a form at 100 goes to 110, and the pointer is at 50 in the bar
    // again.
    TPoint p = {x + form->Left() - dragStart.X, y + form->Top() - dragStart.Y};
    if (auto* custom = dynamic_cast<TCustomWPForm*>(form)) custom->SnapPosition(p);
    form->SetBounds(p.X, p.Y, form->Width(), form->Height());
}

void TNewCaption::DblClick() {
    const TWeakRef self(this);
    auto* const form = dynamic_cast<TUnpaintedWPForm*>(Owner());
    if (form && form->CanGrowToFullSize()) form->SetMaximized(!form->GetMaximized());
    if (self) TQuickCustomControl::DblClick();
}

void TNewCaption::DoGesture(const TGestureEventInfo& info, bool& handled) {
    if (auto* form = dynamic_cast<TVectorForm*>(Owner())) RelayGestureEvent(form, this, info, handled);
}
