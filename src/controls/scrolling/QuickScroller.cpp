// The values of a scroll bar and how they move.
#include "controls/scrolling/QuickScroller.h"

#include <algorithm>
#include <cmath>

#include "controls/scrolling/QuickScrollerParts.h"
#include "core/SysTools.h"
#include "ui/AnimClock.h"
#include "ui/InterfaceSettings.h"
#include "ui/RepeatTimer.h"

constexpr double Unlimited = 2147483647;

static uint32_t Now() {  // in milliseconds
    return uint32_t(int64_t(GetCounterSeconds() * 1000));
}

// ---- Values

void TQuickScroller::SetPosition(double value) {
    View.Start = Range.LimitPosition(value, View.Length);
    PlaceHandle();
}

void TQuickScroller::ScrollTo(double position, bool notify, int flags) {
    SetSelection(position, View.Length, notify, flags);
}

void TQuickScroller::SetSelRange(double a, double b, bool notify, int flags) {
    if (!std::isfinite(a) || !std::isfinite(b)) return;
    const TScrollSpan span = Range.SpanOf(a, b);
    SetSelection(span.Start, span.Length, notify, flags);
}

void TQuickScroller::ZoomAround(double factor, double anchor) {
    if (!std::isfinite(factor) || !std::isfinite(anchor)) return;
    const TScrollSpan span = Range.Zoom(View, factor, anchor);
    SetSelection(span.Start, span.Length);
}

void TQuickScroller::SetSelection(double position, double length, bool notify, int flags) {
    if (!std::isfinite(position) || !std::isfinite(length)) return;
    TScrollSpan wanted = {position, length};
    if (flags & stClip) wanted = Range.ClipToMoveRange(wanted);
    const TScrollSpan old = View;
    View.Length = Range.LimitLength(wanted.Length);
    SetPosition(wanted.Start);

    const TWeakRef self(this);
    if (View != old) {
        if (FInertiaTime != 0 && !(flags & stByInertia)) {
            CancelInertia();
            if (flags & stFling) Fling.Sample(View.Start, Now());
        }
        if (!(flags & stSmooth) || (FSmoothingTime >= 0 && View.Length != old.Length))
            StopSmoothing(false);
        else if (StartSmoothing(old))
            notify = false;  // each frame tells
        if (!self) return;
        if (FOptions.Has(nbUpdateOnChange)) Update();
        if (notify && self && OnChange) OnChange(this);
    }
    if (self && flags & stRelease) Release();
}

void TQuickScroller::SetLimits(double min, double max, double selMin) {
    if (!std::isfinite(min) || !std::isfinite(max) || !std::isfinite(selMin)) return;
    Range.SelMin = FOptions.Has(nbCanSelect) ? std::max(selMin, 0.0) : 0;
    Range.Min = min;
    Range.Max = std::max(max, min + Range.SelMin);
    const TWeakRef self(this);
    SetMoveRange(Range.Min, Range.Max);
    if (!self) return;
    if (FOptions.Has(nbAutoElastic) && Range.Max > Range.Min && FancyAnimationLevel > 0) {
        const int margin = Metrics().Scale(300);
        Range.Min -= margin;
        Range.Max += margin;
    }
    ClampShown();
    SetEnabled(Range.Max > Range.Min);
}

void TQuickScroller::SetMin(double value) {
    if (value != Range.Min) SetMinMax(value, Range.Max);
}

void TQuickScroller::SetMax(double value) {
    if (value != Range.Max) SetMinMax(Range.Min, value);
}

void TQuickScroller::SetMoveRange(double min, double max) {
    if (std::isnan(min) || std::isnan(max)) return;
    Range.MoveMin = std::clamp(min, Range.Min, Range.Max);
    Range.MoveMax = std::clamp(max, Range.MoveMin, Range.Max);
    const TWeakRef self(this);
    SetSelRange(View.Start, View.End(), true, 0);
    if (self) UpdateHandleSize();
}

void TQuickScroller::SetSelMin(double value) {
    if (!std::isfinite(value)) return;
    if (!FOptions.Has(nbCanSelect) && !IsLoading()) value = 0;
    if (value == Range.SelMin) return;
    Range.SelMin = std::clamp(value, 0.0, Range.Max - Range.Min);
    SetSelRange(View.Start, View.End());
}

int TQuickScroller::PageCount() const {
    constexpr double Most = 4096;
    if (!(FPageSize > 0)) return 1;
    return Round(std::clamp(Range.Max / FPageSize, 0.0, Most)) + 1;
}

// ---- Smoothing

void TQuickScroller::SetSmoothingTime(int value) {
    if (value == FSmoothingTime) return;
    const TWeakRef self(this);
    StopSmoothing(true);
    if (!self) return;
    FSmoothingTime = value;
    UpdateSmoother();
}

void TQuickScroller::UpdateSmoother() {
    const double frames =
        std::fabs(double(FSmoothingTime)) * UISmoothingFactor / (256.0 * std::max(AnimFramePeriod, 1));
    if (frames == SmootherTime) return;
    SmootherTime = frames;
    SetupSmoother(Smoother, TSmoothMode::TwoStages, frames);
}

// False when what is shown jumps there.
bool TQuickScroller::StartSmoothing(TScrollSpan from) {
    if (FSmoothingTime == 0 || UISmoothingFactor <= 0) return false;
    if (!IsPositionGliding) {
        UpdateSmoother();
        Shown = from;
        ResetSmoother(PositionState, from.Start);
        ResetSmoother(LengthState, from.Length);
        IsPositionGliding = true;
        IsLengthGliding = FSmoothingTime < 0;
    }
    const TWeakRef self(this);
    if (AnimClockRegister(Bind<&TQuickScroller::SmoothTick>(this), true)) return true;
    if (self) IsPositionGliding = IsLengthGliding = false;
    return false;
}

void TQuickScroller::StopSmoothing(bool notify) {
    if (!IsSmoothing()) return;
    AnimClockUnregister(Bind<&TQuickScroller::SmoothTick>(this));
    const bool jumps = Shown.Start != View.Start || (IsLengthGliding && Shown.Length != View.Length);
    IsPositionGliding = IsLengthGliding = false;
    if (notify && jumps && OnChange) OnChange(this);
}

int TQuickScroller::IsSmoothing() const {
    return IsPositionGliding + 2 * IsLengthGliding;
}

void TQuickScroller::SmoothTick() {
    const TScrollSpan before = Shown;
    const int frames = AnimClockElapsedFrames();
    for (int i = 0; i < frames; i++) {
        Shown.Start = SmoothValue(Smoother, PositionState, View.Start);
        if (IsLengthGliding) Shown.Length = SmoothValue(Smoother, LengthState, View.Length);
    }
    const auto isNear = [&](double a, double b) { return std::fabs(a - b) <= Snap(); };
    const bool arrived = isNear(Shown.Start, View.Start) && (!IsLengthGliding || isNear(Shown.Length, View.Length));
    const bool moved = Shown != before;
    // In a huge range the last steps are too small for the numbers.
    if (arrived || (frames > 0 && !moved)) StopSmoothing(false);
    if ((moved || !IsLengthGliding) && OnChange) OnChange(this);
}

// What is gliding stays inside the range.
void TQuickScroller::ClampShown() {
    if (IsPositionGliding) {
        const double start = std::clamp(Shown.Start, Range.Min, Range.Max - Range.SelMin);
        if (start != Shown.Start) ResetSmoother(PositionState, Shown.Start = start);
    }
    if (IsLengthGliding) {
        const double length = std::clamp(Shown.End(), Range.Min, Range.Max) - Shown.Start;
        if (Shown.End() < Range.Min || Shown.End() > Range.Max) ResetSmoother(LengthState, Shown.Length = length);
    }
}

double TQuickScroller::GetShownPosition() const {
    const double position = IsPositionGliding ? std::clamp(Shown.Start, Range.Min, Range.Max) : View.Start;
    return FOptions.Has(nbElastic) ? Range.ShownElastic(position) : position;
}

double TQuickScroller::GetShownSelLength() const {
    return IsLengthGliding ? std::max(Shown.Length, Range.SelMin) : View.Length;
}

// ---- Release and inertia

void TQuickScroller::SetInertiaTime(int value) {
    if (value == FInertiaTime) return;
    const TWeakRef self(this);
    StopInertia();
    if (self) FInertiaTime = value;
}

void TQuickScroller::Release() {
    const TWeakRef self(this);
    if (OnRelease) OnRelease(this);
    if (!self) return;
    FlingVelocity = 0;
    if (FInertiaTime != 0 && FancyAnimationLevel >= 1)
        FlingVelocity = Fling.Velocity(View.Start, Now(), AnimFramePeriod);
    Fling.Reset();
    IsFlying = IsFlying || std::fabs(FlingVelocity) > Snap();
    if (!IsFlying || !AnimClockRegister(Bind<&TQuickScroller::InertiaTick>(this), true)) {
        if (!self) return;
        IsFlying = false;
        ElasticReturn();
    }
    if (self) SnapToPage();
}

void TQuickScroller::InertiaTick() {
    // Beyond the end it is soon over.
    const int time = IsBeyondMoveRange() ? std::min(FInertiaTime, 250) : FInertiaTime;
    FlingVelocity *= AnimDecayPerFrame(time);
    const TWeakRef self(this);
    ScrollTo(View.Start + FlingVelocity, true, stSmooth | stByInertia);
    if (!self || std::fabs(FlingVelocity) >= Snap()) return;
    StopInertia();
    if (self) SnapToPage();
}

void TQuickScroller::CancelInertia() {
    if (!IsFlying) return;
    AnimClockUnregister(Bind<&TQuickScroller::InertiaTick>(this));
    IsFlying = false;
    Fling.Reset();
}

void TQuickScroller::StopInertia() {
    if (!IsFlying) return;
    CancelInertia();
    ElasticReturn();
}

void TQuickScroller::ElasticReturn() {
    if (IsBeyondMoveRange()) ScrollTo(View.Start < Range.MoveMin ? Range.MoveMin : Range.MoveMax);
}

void TQuickScroller::SnapToPage() {
    if (!(FPageSize > 0) || (FOptions * TNumBarOptions{nbPages, nbSnapToPage}).IsEmpty()) return;
    ScrollTo(std::nearbyint(View.Start / FPageSize) * FPageSize, true, stSmooth | stByInertia);
}

// ---- Steps by the arrows

void TQuickScroller::HandleArrowKey(int code, int state) {
    if (code < 40 || code > 43 || state == 1) return;
    PushArrow(code & 1 ? 1 : -1, state > 1);
}

void TQuickScroller::PushArrow(int direction, bool down) {
    if (TQuickScrollerBtn* const arrow = Arrows[direction > 0])
        arrow->SetDownNotify(down, true);
    else
        ArrowRepeat(direction, down);
}

void TQuickScroller::StepByArrow() {
    const double step = std::fabs(FLineSize) * RepeatDirection;
    ScrollTo(View.Start + (FOptions.Has(nbReversed) ? -step : step));
}

void TQuickScroller::ArrowRepeat(int direction, bool down) {
    if (!down) {
        if (direction != RepeatDirection) return;
        RepeatDirection = 0;
        StopRepeatTimerFor(Bind<&TQuickScroller::ArrowRepeatTick>(this));
        return;
    }
    RepeatDirection = direction;
    const TWeakRef self(this);
    StepByArrow();
    if (self && RepeatDirection) StartRepeatTimer(240, Bind<&TQuickScroller::ArrowRepeatTick>(this));
}

void TQuickScroller::ArrowRepeatTick(TObject*) {
    SetRepeatInterval(30);
    StepByArrow();
}

// ---- Options

void TQuickScroller::SetOptions(TNumBarOptions value) {
    FOptions = value;
    Range.IsWhole = value.Has(nbInteger);
    Range.IsEndless = value.Has(nbEndless);
    Range.MaxSelLength = value.Has(nbCanSelect) ? Unlimited : 0;
    if (!value.Has(nbCanSelect)) Range.SelMin = 0;
    View.Length = Range.LimitLength(View.Length);
    UpdateParts();
}
