/*
 * Runs the fader as a control: it keeps the look, measures where rail and handle lie, and turns
 * pointer positions into values. Changes of size, style or scale end in UpdateGeometry, which
 * copies the public fields into a TSliderLook and stores what MeasureSlider returns in FGeometry.
 * Hit tests, GetHandleRect and the drag code read FGeometry, so it must be up to date before they
 * run. It is measured in an upright frame with the high end at the top; for a horizontal slider,
 * positions are mirrored with Width() - x - 1.
 */
#include "controls/sliders/VectorSlider.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <utility>

#include "controls/sliders/VectorSliderPainter.h"
#include "core/Rects.h"
#include "core/WinTools.h"
#include "graphics/DIBmp.h"
#include "ui/EndlessDrag.h"

TVectorSlider::TVectorSlider() {
    VectorOptions = {vwSnapRuler, vwSnapHandle, vwFillRail};
    FRailRingColor = clNone;
    FXWhen = FX_OnDemand;
}

// Defined here because deleting HandleSprite needs the complete TDIBmp, which the header only
// declares.
TVectorSlider::~TVectorSlider() = default;

void TVectorSlider::Init() {
    TBaseVectorWheel::Init();
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfDIBOnly | qfTransparent);
    UpdateGeometry();
}

void TVectorSlider::Loaded() {
    TBaseVectorWheel::Loaded();
    // Orientation is set before loading and RulerChanged fits nothing while loading, so the slider
    // is measured again here.
    UpdateGeometry();
}

// ---- Look

void TVectorSlider::SetColorByIndex(int index, TColor value) {
    if (index < 0 || index >= int(std::size(Colors))) return;
    Colors[index] = value;
    Invalidate();
}

void TVectorSlider::SetHandleSize(int value) {
    // The lowest bit comes from the line width: 20 becomes 21 with lines of 1 pixel and stays 20
    // with lines of 2. That leaves the same number of whole pixels on both sides of the pointer
    // line.
    FHandleSize = (value & ~1) | (Metrics().ThinLineWidth & 1);
    UpdateGeometry();
}

void TVectorSlider::SetHandleStyle(TVectorSliderHandleStyle value) {
    FHandleStyle = value;
    UpdateGeometry();
}

void TVectorSlider::SetPointerStyle(TVectorSliderPointerStyle value) {
    FPointerStyle = value;
    Invalidate();
}

void TVectorSlider::SetPressed(bool value) {
    if (value == Pressed()) return;
    TBaseVectorWheel::SetPressed(value);
    Invalidate();
}

int TVectorSlider::PauseMarkMode() {
    if (Pauses().empty() || PauseStepStyle == VSPS_InRuler || PauseStepStyle == VSPS_None) return 0;
    return IgnorePauses() ? 1 : 2;
}

// ---- Size and place

void TVectorSlider::UpdateGeometry() {
    TBaseVectorWheel::UpdateGeometry();
    TSliderLook look;
    look.Width = Width();
    look.Height = Height();
    look.IsHorizontal = IsHorizontal();
    look.HandleStyle = FHandleStyle;
    look.HandleSize = FHandleSize;
    look.HandleSizeAspect = HandleSizeAspect;
    look.RailSize = RailSize;
    look.RailOutline = RailOutline;
    look.RulerPan = RulerPan;
    look.ShadowSize = ShadowSize;
    look.IsCarved = RailStyle == VSR_Carved;
    look.KeepsRailCentred = VectorOptions.Has(vwAltRulerPan);
    if (!Pauses().empty()) look.PauseMarks = PauseStepStyle;
    const TSliderGeometry now = MeasureSlider(look, Metrics());
    Invalidate();  // where it was
    // Shadow and marks can lie outside the bounds, so the parent's paint list has to follow when
    // this rectangle changes. The second Invalidate then covers the new place; without a change
    // the first one is enough.
    const bool reachesElsewhere = now.OutsideRect != FGeometry.OutsideRect;
    FGeometry = now;
    if (!reachesElsewhere) return;
    ResetParentPaintList(this);
    Invalidate();
}

void TVectorSlider::Dispatch(TMessage& message) {
    // Handling a message can free the slider, so no member is touched afterwards unless the weak
    // reference still holds.
    const TWeakRef self(this);
    TBaseVectorWheel::Dispatch(message);
    if (self && message.Msg == WM_WINDOWPOSCHANGED) UpdateGeometry();
}

int TVectorSlider::TrackLength() const {
    return Round(std::fabs(FGeometry.Span));
}

void TVectorSlider::FitMoveSpeedToTrack(float factor) {
    UpdateGeometry();
    FitMoveSpeed(std::fabs(FGeometry.Span), factor);
}

void TVectorSlider::FitToSteps(double stepFraction, int& pixelsPerStep, float align) {
    UpdateGeometry();
    // Written as a negated test so that NaN is turned away too, and 1 / stepFraction stays finite.
    if (!(stepFraction > 1e-6)) return;
    const int length = TrackLength();
    if (pixelsPerStep <= 0) pixelsPerStep = Round(stepFraction * length);
    // With a track of 186 pixels and steps of 0.1, a step gets Round(18.6) = 19 pixels and the
    // control grows by 190 - 186 = 4. An align of -0.5 moves it back by 2, so its middle stays in
    // place.
    const int growth = pixelsPerStep * Round(1 / stepFraction) - length;
    const int shift = Round(float(growth) * align);
    if (IsHorizontal())
        SetBoundsNoAnchor(this, Left() + shift, Top(), Width() + growth, Height());
    else
        SetBoundsNoAnchor(this, Left(), Top() + shift, Width(), Height() + growth);
}

void TVectorSlider::RulerChanged() {
    TBaseVectorWheel::RulerChanged();
    if (!Options().Has(wwAutoSize) || IsLoading() || Ruler().size() < 2) return;
    int pixelsPerStep = 0;
    FitToSteps(Ruler()[1].Position, pixelsPerStep, -0.5f);
}

void TVectorSlider::ChangeScale(int m, int d) {
    if (m == d) return TBaseVectorWheel::ChangeScale(m, d);
    const double scale = double(m) / d;
    // Keeps odd sizes odd and even ones even: at double scale a rail of 3 becomes 6 | 1 = 7. A
    // rail can be centred on whole pixels only if it and the control are both odd or both even.
    const auto scaleKeepingParity = [scale](int size) { return (Round(size * scale) & ~1) | (size & 1); };
    SetHandleSize(Round((FHandleSize & ~1) * scale));
    RailSize = scaleKeepingParity(RailSize);
    RailPressedSize = scaleKeepingParity(RailPressedSize);
    const int oldAcross = IsHorizontal() ? Height() : Width();
    TBaseVectorWheel::ChangeScale(m, d);
    RulerChanged();
    // The control's size across the track keeps its parity for the same reason: 25 scaled to 50 is
    // corrected to 51.
    const int across = IsHorizontal() ? Height() : Width(), wanted = (across & ~1) | (oldAcross & 1);
    if (across != wanted)
        SetBoundsNoAnchor(this, Left(), Top(), IsHorizontal() ? Width() : wanted, IsHorizontal() ? wanted : Height());
    UpdateGeometry();
}

TRect TVectorSlider::GetHandleRect() const {
    const TRectF r = FGeometry.ToControl(FGeometry.HandleAt(ShownPosition, VectorOptions.Has(vwSnapHandle)));
    // Just under a half, so that rounding goes outwards: a left edge at 4.7 gives 4, a right edge
    // at 9.2 gives 10. The shadow is added after ToControl, since it falls downwards in both
    // orientations.
    const float most = 0.49999997f;
    return {Round(r.Left - most), Round(r.Top - most), Round(r.Right + most),
            Round(r.Bottom + FGeometry.Shadow + most)};
}

void TVectorSlider::SetFinePosition(double position) {
    if (!Options().Has(wwInvalidateHandle)) return TBaseVectorWheel::SetFinePosition(position);
    // Must be read before ShownPosition changes. The union of both places is repainted, which
    // includes the stretch of rail between them; a move that leaves the rounded rectangle as it
    // was costs no painting.
    const TRect before = GetHandleRect();
    ShownPosition = position;
    const TRect now = GetHandleRect();
    if (now == before) return;
    InvalidateRect({std::min(before.Left, now.Left), std::min(before.Top, now.Top), std::max(before.Right, now.Right),
                    std::max(before.Bottom, now.Bottom)});
}

// ---- Input

int TVectorSlider::ValueAt(double alongTrack) const {
    // The range is computed in double because Max - Min can overflow an int. From -10 to 10, a
    // position of 0.25 gives -10 + 5 = -5.
    return Min() + int(std::nearbyint(FGeometry.PositionAt(alongTrack) * (double(Max()) - Min())));
}

int TVectorSlider::ValueAtPoint(int x, int y, int& value) {
    value = ValueAt(FGeometry.AlongTrack(x, y));
    return vpTake | vpDrag;
}

// Gives the step for a press beside the handle: positive above it in the upright frame, negative
// below, and the inherited answer on the handle or within a fifth of its height around it.
int TVectorSlider::SideStepAt(int position) {
    const int inherited = TBaseVectorWheel::SideStepAt(position);
    if (!Options().Has(wwSliderIncMode)) return inherited;
    if (IsHorizontal() != Options().Has(wwFlipOrientation)) position = Width() - position - 1;
    const double atValue = ValueFraction();
    TRectF handle = FGeometry.HandleAt(atValue, true);
    const float margin = 0.2f * handle.Height();
    handle.Top -= margin;
    handle.Bottom += margin;
    if (DragState() != TDragState::None) {
        StartValue = ValueAt(position);  // goes on until the handle is below the pointer
        handle.Top = float(Round(FGeometry.At(atValue)));
        handle.Bottom = handle.Top + 1;
    }
    // Beyond the ends of the track it gets faster.
    if (float(position) < handle.Top) return std::max(0, Round(FGeometry.Rail.Top) - position) + 1;
    if (float(position) >= handle.Bottom) return -1 - std::max(0, position - Round(FGeometry.Rail.Bottom));
    return inherited;
}

void TVectorSlider::RepeatStep(int& interval) {
    const TWeakRef self(this);
    TBaseVectorWheel::RepeatStep(interval);
    if (self) SendMouseMoveAtCursor(this);  // the handle has moved below the pointer
}

// After a drag the pointer shows up on the handle.
void TVectorSlider::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    if (!IsEmulatedTouchMouse(this, shift) && IsEndlessDragging() && DragState() == TDragState::Drag &&
        !Options().Has(wwNoMouseRelocation)) {
        // EndlessDragStart is changed before the inherited MouseUp, while DragState still says
        // Drag. Just the coordinate along the track is replaced; the other one stays where the
        // drag began.
        const int at = Round(FGeometry.At(ValueFraction()));
        TPoint p = ClientToScreen(IsHorizontal() ? TPoint{Width() - at - 1, y} : TPoint{x, at});
        TopWindowLogicalToPhysical(this, p);
        if (IsHorizontal())
            EndlessDragStart.X = p.X;
        else
            EndlessDragStart.Y = p.Y;
    }
    TBaseVectorWheel::MouseUp(button, shift, x, y);
}

// ---- Painting

void TVectorSlider::Paint() {
    if (QuickCanvas().DIB) TVectorSliderPainter(*this, *QuickCanvas().DIB).Paint();
}

void TVectorSlider::CacheHandleSprite(int kind) {
    // PaintHandle copies from HandleSprite while there is one, so the old picture goes before a
    // new one is drawn. The setters here do not renew it: call this again after changes of the
    // look.
    HandleSprite.reset();
    if (kind <= 0) return;
    // The picture is placed at whole pixels, so the handle has to snap to them. Kind 0 leaves this
    // option on.
    VectorOptions += vwSnapHandle;
    const TRect area = FGeometry.OutsideRect;
    auto sprite = std::make_unique<TDIBmp>(area.Width(), area.Height(), 32);
    sprite->DrawMode = dmAlphaBlend;
    sprite->FillRect(sprite->GetBoundsRect(), TPixel());
    sprite->MoveOrigin(-area.Left, -area.Top);
    const TPoint corner = TVectorSliderPainter(*this, *sprite).PaintHandleAlone();
    sprite->MoveOrigin(area.Left, area.Top);
    sprite->FreeRenderer();
    sprite->TrimEmptyBorders();
    // Example: if the area starts at -3, 5 empty columns were trimmed and the handle's corner is
    // at 4, the offset is -3 + 5 - 4 = -2, so the picture begins 2 pixels left of the handle.
    SpriteOffset = {area.Left + sprite->TrimLeft() - corner.X, area.Top + sprite->TrimTop() - corner.Y};
    HandleSprite = std::move(sprite);
}

void TVectorSlider::RandomizeLook() {
    std::minstd_rand random(std::random_device{}());
    // Gives 0 to n - 1, and 0 for an n that would make the remainder undefined, as with Width() /
    // 4 of a very narrow slider.
    const auto below = [&random](int n) { return n > 0 ? int(random() % unsigned(n)) : 0; };
    const auto real = [&random] { return float(random() - random.min()) / float(random.max()); };
    PauseStepStyle = TVectorSliderPauseStepStyle(below(6));
    // Style 0 is turned into 1 here and in the next two lines, so something is shown; style 1
    // comes up twice as often as the others.
    RulerStyle = TVectorSliderRulerStyle(std::max(1, below(6)));
    RailStyle = TVectorSliderRailStyle(std::max(1, below(7)));
    FHandleStyle = TVectorSliderHandleStyle(std::max(1, below(11)));
    FPointerStyle = TVectorSliderPointerStyle(below(13));
    HandlePinch = 0.2f * real();
    HandleMiddle = 0.6f + 0.4f * real();
    HandleCornerSize = 0.25f * real();
    // Runs from 1/4 to 4, with flat and tall corners equally likely.
    HandleCornerAspect = std::exp2(4 * real() - 2);
    HandleBorder = 0.1f * real();
    RailSize = below(Width() / 4);
    RailPressedSize = std::max(0, RailSize + below(3) - 1);
    const auto across = float(IsHorizontal() ? ClientHeight() : ClientWidth()), width = float(Width());
    if (FHandleStyle == VSH_Flat) {
        HandleSizeAspect = 1 + real();
        SetHandleSize(std::max(Round(across * (0.25f + 0.25f * real())), Width() / 2));
    } else {
        HandleSizeAspect = 1 / 3.f + 2 / 3.f * real();
        SetHandleSize(std::min(Round(width * 0.9f), std::max(Round(across * (0.25f + 0.5f * real())),
                                                             Round(width / (HandleSizeAspect * 2.5f)))));
    }
    RulerPan = float(below(2)) * (2 * real() - 1);
    VectorOptions.Put(vwFillRail, below(2));
    const int big = below(8) + 1, ramp = below(6);
    const bool isBand = RulerStyle == VSRU_InterFillIn || RulerStyle == VSRU_InterFill;
    BuildRulerSteps(big, isBand ? 1 : 32 / big,
                    ramp == 0   ? TRulerRamps{rrGrowing}
                    : ramp == 1 ? TRulerRamps{rrVShaped}
                                : TRulerRamps{});
    SetFillColor(HLSToColor(real(), 0.5f + 0.3f * real(), 0.9f));
    SetFillPressedColor(BrightenColor(FillColor(), 64));
    if (FHandleStyle == VSH_SimpleEqKnob) ShadowSize = 0;
    UpdateGeometry();
}
