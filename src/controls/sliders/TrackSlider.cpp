/*
 * Runs a track bar whose knob is a child control of its own. Dragging the knob, pressing beside it
 * and keys all end in SetPositionEx, which limits the value, moves the knob and raises OnChange. A
 * press with the left button sets IsPressed, and EndPress closes it for both controls: it stops
 * the timer, tells a change still pending and raises OnRelease. Event handlers may destroy the
 * controls, so code that goes on after an event first checks a TWeakRef.
 */
#include "controls/sliders/TrackSlider.h"

#include <algorithm>
#include <utility>

#include "core/AllTools.h"
#include "core/Rects.h"
#include "ui/RepeatTimer.h"
#include "vcl/Application.h"

// The knob, which is dragged along the groove.
class TSliderKnob : public TQuickGraphicControl {
public:
    void Paint() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

private:
    // The cast is unchecked: the knob must stay a child of the slider that created it in Init.
    TTrackSlider& Slider() const { return *static_cast<TTrackSlider*>(Parent()); }
    // Cannot be 0, since a knob held at its first pixel has a Grab of 0.
    static constexpr int NotDragged = INT32_MAX;
    int Grab = NotDragged;  // where it is held
};

void TSliderKnob::Paint() {
    TDIBmpList* const list = Slider().BmpList();
    if (!list || !QuickCanvas().DIB) return;
    // The strip holds three frames in a row for a slider, from ILIndex on: with ILIndex 3, frame 4
    // is the dragged knob. Disabled wins over dragged.
    const int state = !Slider().Enabled() ? 2 : Grab != NotDragged ? 1 : 0;
    list->Glyph().DrawGlyphTo(*QuickCanvas().DIB, 0, 0, list->Glyph().GetGlyphRect(Slider().ILIndex + state));
}

void TSliderKnob::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    TTrackSlider& slider = Slider();
    const TWeakRef self(this);
    if (slider.OnMouseDown) slider.OnMouseDown(&slider, button, shift, x, y);
    if (!self) return;
    // A right click without a popup menu, or any button with Alt, resets and starts no drag. The
    // capture goes first, before the reset raises events.
    if ((button == mbRight && !slider.PopupMenu()) || shift.Has(ssAlt)) {
        if (GetCaptureControl() == this) SetCaptureControl(nullptr);
        return slider.ResetToDefault();
    }
    if (button != mbLeft) return;
    Grab = slider.IsVertical() ? y : x;
    slider.IsPressed = true;
    Screen->SetCursor(crNone);
    if (slider.FocusOnClick) slider.SetFocus();
    // SetFocus can run code that destroys the knob, hence the second check.
    if (self) Invalidate();
}

void TSliderKnob::MouseMove(TShiftState, int x, int y) {
    // x and y are relative to the knob, which itself moves, so its start is added. A knob at 100,
    // held at 5, with the pointer now at 12 goes to 107.
    if (Grab != NotDragged) Slider().MoveKnobTo(Slider().KnobStart() + (Slider().IsVertical() ? y : x) - Grab);
}

void TSliderKnob::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    TTrackSlider& slider = Slider();
    if (Grab != NotDragged) {
        // The drag is over before EndPress raises events, so a handler finds the knob at rest.
        Grab = NotDragged;
        Screen->SetCursor(crDefault);
        Invalidate();
    }
    const TWeakRef self(this);
    slider.EndPress();
    if (self && slider.OnMouseUp) slider.OnMouseUp(slider.Parent(), button, shift, x, y);
}

// ---- Life and settings

void TTrackSlider::Init() {
    TQuickCustomControl::Init();
    SetNoFlicker(true);
    SetColor(clWindow);
    Knob = Create<TSliderKnob>(this);
    Knob->SetParent(this);
    Knob->SetQuickFlags(Knob->QuickFlags() | qfNoFlicker | qfTransparent);
    Knob->SetCursor(crHandPoint);
    // Has no size until SetBmpList gives it that of a frame. It must exist before any setter that
    // lays out, as UpdateLayout uses it unchecked.
    Knob->SetBounds(0, 0, 0, 0);
    UpdateLayout();
}

void TTrackSlider::Shutdown() {
    // A drag hides the cursor for the whole screen, and a slider that goes away in the middle of
    // one gets no MouseUp to bring it back.
    if (IsPressed && Screen->Cursor() == crNone) Screen->SetCursor(crDefault);
    TQuickCustomControl::Shutdown();
}

void TTrackSlider::SetOrientation(TTrackBarOrientation value) {
    FOrientation = value;
    // Also does the layout for the new direction, so FOrientation must be set before. Afterwards
    // the knob is empty until a new list is set.
    SetBmpList(nullptr);
}

void TTrackSlider::SetBmpList(TDIBmpList* value) {
    FBmpList = value;
    // Frame 0 gives the size whatever ILIndex is, so the frames should all be equally large.
    const TRect frame = value ? value->Glyph().GetGlyphRect(0) : TRect();
    Knob->SetBounds(Knob->Left(), Knob->Top(), frame.Width(), frame.Height());
    UpdateLayout();
}

void TTrackSlider::SetTickMarks(TTickMark value) {
    FTickMarks = value;
    UpdateLayout();
}

void TTrackSlider::SetFrequency(int value) {
    FFrequency = value;
    Invalidate();
}

void TTrackSlider::SetSideGap(int value) {
    FSideGap = value;
    UpdateLayout();
}

// ---- Place

int TTrackSlider::KnobLength() const {
    return IsVertical() ? Knob->Height() : Knob->Width();
}

int TTrackSlider::KnobStart() const {
    return IsVertical() ? Knob->Top() : Knob->Left();
}

int TTrackSlider::TrackLength() const {
    // The way of the knob's middle: a height of 200, gaps of 5 and a knob of 20 leave 170, from 15
    // to 185. It is 0 when there is no room, which callers that divide by it must test.
    return std::max((IsVertical() ? Height() : Width()) - 2 * FSideGap - KnobLength(), 0);
}

// The groove leaves room on the side of the ticks.
int TTrackSlider::RailCentre() const {
    const int across = IsVertical() ? Width() : Height();
    return (across + (FTickMarks == tmTopLeft ? 8 : FTickMarks == tmBoth ? 1 : -6)) / 2;
}

void TTrackSlider::UpdateLayout() {
    const int centre = RailCentre();
    if (IsVertical())
        Knob->SetLeft(centre - (Knob->Width() + 1) / 2);
    else
        Knob->SetTop(centre - (Knob->Height() + 1) / 2);
    PlaceKnob();
    Invalidate();
}

// Finds the knob's place from FPosition. With 0 to 1000, a track of 170 starting at 15 and a knob
// of 20, position 500 puts its start at 15 + 85 - 10 = 90. Min and Max are plain fields: changing
// them moves nothing until this runs again, and FPosition may then lie outside them, hence the
// clamp.
void TTrackSlider::PlaceKnob() {
    // At least 1, as it is a divisor; 64 bits, as the difference of two ints can overflow.
    const int64_t range = std::max<int64_t>(int64_t(Max) - Min, 1);
    const int64_t passed = std::clamp<int64_t>(int64_t(FPosition) - Min, 0, range);
    const int start = TrackStart() + int(MulDivRound64(passed, TrackLength(), range)) - KnobLength() / 2;
    if (IsVertical())
        Knob->SetTop(start);
    else
        Knob->SetLeft(start);
}

// ---- Position

void TTrackSlider::SetPositionEx(int value, bool notify) {
    value = ClampToRange(value, Min, Max);
    // An unchanged value raises no event, so paging on at the end of the range stays silent.
    if (value == FPosition) return;
    FPosition = value;
    PlaceKnob();
    // Comes last: the handler sees the new position and knob, and nothing here touches the slider
    // after it.
    if (notify && OnChange) OnChange(this);
}

void TTrackSlider::ResetToDefault() {
    const TWeakRef self(this);
    if (DefaultPosition != NoDefault) SetPositionEx(DefaultPosition, true);
    // Raised even when there is no default, so a handler can supply a reset of its own.
    if (self && OnRelease) OnRelease(this);
}

// The reverse of PlaceKnob: from a wanted start of the knob to the nearest value. A start of 90 on
// that track of 170 is an offset of 85, and (85 * 1000 + 85) / 170 gives 500. SetPositionEx then
// puts the knob where the value belongs, not just where it was asked for.
void TTrackSlider::MoveKnobTo(int start) {
    const int length = TrackLength();
    const int64_t offset = int64_t(start) + KnobLength() / 2 - TrackStart(), range = int64_t(Max) - Min;
    const int64_t value =
        length > 0 ? Min + (std::clamp<int64_t>(offset, 0, length) * range + length / 2) / length : Min;
    const TWeakRef self(this);
    SetPositionEx(ClampToRange(value, Min, Max), true);
    // OnChange has already been raised for this move; the timer is for the one more after a rest.
    // Without a press nothing is left pending.
    if (!self || UpdateFreq <= 0 || !IsPressed) return;
    IsChangePending = true;
    StartRepeatTimer(UpdateFreq, Bind<&TTrackSlider::DelayedChangeTick>(this));
}

void TTrackSlider::TellPendingChange() {
    if (!IsChangePending) return;
    // Cleared before the event, so a handler that leads back here does not raise it twice.
    IsChangePending = false;
    if (OnChange) OnChange(this);
}

void TTrackSlider::DelayedChangeTick(TObject*) {
    // One tick is enough, and it must be stopped first because the handler may destroy the slider.
    StopRepeatTimer();
    TellPendingChange();
}

// A click beside the knob: a page, or to the pointer when that is nearer.
void TTrackSlider::PageStep(int x, int y) {
    const int at = IsVertical() ? y : x;
    const int64_t range = std::max<int64_t>(int64_t(Max) - Min, 1);
    // The length of a page in pixels, rounded: 170 * 100 / 1000 gives 17.
    const int64_t page = (int64_t(TrackLength()) * PageSize + range / 2) / range;
    // Positive when the pointer lies on the side of Min. With the knob's middle at 100 and the
    // pointer at 150, two pages lead to 117 and 134; the remaining 16 are less than a page, so the
    // third step goes to the pointer and repeated ones stay there.
    const int64_t before = KnobStart() + KnobLength() / 2 - at;
    if (before > page)
        SetPositionEx(ClampToRange(int64_t(FPosition) - PageSize, Min, Max), true);
    else if (before < -page)
        SetPositionEx(ClampToRange(int64_t(FPosition) + PageSize, Min, Max), true);
    else
        MoveKnobTo(at - KnobLength() / 2);
}

void TTrackSlider::RepeatPageTick(TObject*) {
    // Uses the latest place from MouseMove, so paging follows a pointer that moves during the
    // press.
    PageStep(LastMouse.X, LastMouse.Y);
}

// ---- Input

void TTrackSlider::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TQuickCustomControl::MouseDown(button, shift, x, y);
    if (!self) return;
    if ((button == mbRight && !PopupMenu()) || shift.Has(ssAlt)) return ResetToDefault();
    if (button != mbLeft) return;
    LastMouse = {x, y};
    // The first step comes at once, the timer brings the others. IsPressed is still false, so
    // MoveKnobTo starts no timer for a delayed change here.
    PageStep(x, y);
    if (!self) return;
    IsPressed = true;
    StartRepeatTimer(RepeatFreq, Bind<&TTrackSlider::RepeatPageTick>(this));
    if (FocusOnClick) SetFocus();
}

void TTrackSlider::MouseMove(TShiftState, int x, int y) {
    LastMouse = {x, y};
}

void TTrackSlider::MouseUp(TMouseButton, TShiftState, int, int) {
    EndPress();
}

void TTrackSlider::EndPress() {
    // Both controls call this on any button's release; the flag limits OnRelease to once for a
    // press.
    if (!IsPressed) return;
    IsPressed = false;
    StopRepeatTimerOf(this);
    const TWeakRef self(this);
    // Before OnRelease, so that its handler comes after the last change has been told.
    TellPendingChange();
    if (self && OnRelease) OnRelease(this);
}

void TTrackSlider::KeyDown(uint16_t& key, TShiftState shift) {
    const TWeakRef self(this);
    TQuickCustomControl::KeyDown(key, shift);
    if (!self || !CanGetFocus) return;
    // 64 bits, so a step from near the limits of int is clamped and does not wrap.
    int64_t target = FPosition;
    switch (key) {
        case VK_PRIOR:
            target -= PageSize;
            break;
        case VK_NEXT:
            target += PageSize;
            break;
        case VK_END:
            target = Max;
            break;
        case VK_HOME:
            target = Min;
            break;
        case VK_LEFT:
        case VK_UP:
            target -= LineSize;
            break;
        case VK_RIGHT:
        case VK_DOWN:
            target += LineSize;
            break;
        case VK_INSERT:
            target = (int64_t(Min) + Max) / 2;
            break;
        default:
            return;
    }
    // Marks the key as used. This and the flag precede SetPositionEx, whose handler may destroy
    // the slider.
    key = 0;
    IsKeyPending = true;
    SetPositionEx(ClampToRange(target, Min, Max), true);
}

void TTrackSlider::KeyUp(uint16_t& key, TShiftState shift) {
    const TWeakRef self(this);
    TQuickCustomControl::KeyUp(key, shift);
    // The codes from VK_PRIOR to VK_DOWN run without a gap: paging keys, End, Home and the four
    // arrows.
    if (!self || !CanGetFocus || key < VK_PRIOR || key > VK_DOWN) return;
    IsKeyPending = false;
    if (OnRelease) OnRelease(this);
}

void TTrackSlider::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    TQuickCustomControl::Dispatch(message);
    if (!self) return;
    switch (message.Msg) {
        case WM_SIZE:
            UpdateLayout();
            break;
        case WM_SETFOCUS:
        case WM_KILLFOCUS:
            if (!CanGetFocus) break;
            Invalidate();
            // When the focus goes while a key is down, its KeyUp goes elsewhere, so the release is
            // told here. The exchange stands first so that gaining the focus clears the flag as
            // well.
            if (std::exchange(IsKeyPending, false) && message.Msg == WM_KILLFOCUS && OnRelease) OnRelease(this);
            break;
        case CM_ENABLEDCHANGED:
            Knob->Invalidate();
            break;
        case WM_GETDLGCODE:
            // Without this a dialog would take the arrow keys to move between its controls.
            message.Result = DLGC_WANTARROWS | DLGC_WANTCHARS;
            break;
    }
}

// ---- Painting

constexpr int BigTicks = 3;  // between the ends

void TTrackSlider::PaintTicks(TDIB& dib, const TShadePair& shades) {
    const int64_t range = int64_t(Max) - Min;
    const int length = TrackLength(), centre = RailCentre();
    if (FFrequency <= 0 || range <= 0 || length <= 0) return;
    // Ticks strictly between the ends, and no more than the pixels allow. They are spread evenly,
    // not set at multiples: a range of 1000 with frequency 300 has 3 of them and so 4 gaps of 250.
    const int between = int(std::min<int64_t>((range - 1) / FFrequency, length - 1));
    // With a range of 1000 and frequency 50 there are 19 between, 20 gaps, and every fifth tick is
    // big: three between the two ends.
    const int count = between + 1, big = between / (BigTicks + 1) + 1;
    const auto line = [&](int at, int from, int to, TColor color) {
        const TRect r = IsVertical() ? TRect{from, at, to, at + 1} : TRect{at, from, at + 1, to};
        dib.FillRect(r, OpaquePixelOf(color));
    };
    for (int i = 0; i <= count; i++) {
        const int at = length * i / count + TrackStart(), size = i == count || i % big == 0 ? 7 : 4;
        const auto etch = [&](int from, int to) {
            // A dark line up and to the left of a light one makes the tick look engraved.
            line(at - 1, from - 1, to - 1, shades.Dark);
            line(at, from, to, shades.Light);
        };
        if (FTickMarks != tmBottomRight) etch(centre - 9 - size + 1, centre - 8);
        if (FTickMarks != tmTopLeft) etch(centre + 8, centre + 8 + size);
    }
}

void TTrackSlider::Paint() {
    TDIB* const dib = QuickCanvas().DIB;
    if (!dib) return;
    const TColor color = ColorToRGB(Color());
    TShadePair shades;
    shades.Init(color, 86);
    dib->FillRect(GetClientRect(), OpaquePixelOf(color));
    PaintTicks(*dib, shades);
    // The groove goes 3 pixels beyond the middle of the knob at both ends of its way: 12 to 188
    // for a track from 15 to 185.
    const int centre = RailCentre(), from = TrackStart() - 3, to = from + TrackLength() + 6;
    TRect groove = IsVertical() ? TRect{centre - 2, from, centre + 1, to} : TRect{from, centre - 2, to, centre + 1};
    dib->Fill3DFrame(groove, OpaquePixelOf(shades.Dark), OpaquePixelOf(shades.Light), 256);
    // The frame takes one pixel on each side, which leaves a black line one pixel wide.
    InflateRectBy(groove, -1);
    dib->FillRect(groove, TPixel(0xFF000000));
    if (!CanGetFocus || !Focused()) return;
    const TColor frame = BrightenColor(color, int(MulDiv64(Luma16(color), -60, 1 << 24)));
    dib->FrameRect(GetClientRect(), OpaquePixelOf(frame), 256, 1);
}
