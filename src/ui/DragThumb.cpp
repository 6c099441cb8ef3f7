#include "ui/DragThumb.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "core/Rects.h"
#include "graphics/QuickDispMetrics.h"
#include "ui/AnimClock.h"
#include "ui/InterfaceSettings.h"

constexpr float NormalAlpha = 232, DimmedAlpha = 72, FirstAlpha = 204;
constexpr int Rise = 36, Fall = 48;
constexpr int StripedHeight = 64;  // higher pictures are painted by several threads

void TDragThumbForm::Init() {
    TThreadedLayeredControlEx::Init();
    OwnerIsApplication = true;
    Style = TLayeredFade::TiltBottom;
    SpeedFactor = 0.75f;
    Bank = AcquireThreadBank(1, Jobs, -1, 0, TThreadJobMethod::Bind<&TDragThumbForm::PaintStripe>(this));
}

void TDragThumbForm::Shutdown() {
    TThreadedLayeredControlEx::Shutdown();
    ReleaseThreadBank(Bank, Jobs);
}

void TDragThumbForm::Show() {
    StartClock();
    SetVisible(true);  // the first tick paints
}

bool TDragThumbForm::StartFromGraphic(int x, int y, const TDIB& picture) {
    if (picture.GetEmpty()) return false;
    Image.Assign(&picture);
    Image.SetBitCount(32);
    Image.Expand(1, 1, 1, 1, 0, TPixel());  // what is turned needs a soft edge
    return Start(x, y);
}

bool TDragThumbForm::Start(int x, int y) {
    const double frames = 16.0 / std::max(AnimClockFramePeriod(), 1);  // in 16 ms
    const auto damping = [=](double count) { return float(std::pow(0.01, 1 / (count * frames))); };
    SetupSmoother(Smoother, TSmoothMode::ThreeStages, 22 * frames);
    AlphaDamping = damping(45);
    ScaleDamping = damping(100);
    AngleDamping = damping(18);

    const double width = Image.GetWidth(), height = Image.GetHeight();
    const double most = std::min({1.0, MainMetrics.Scale(280) / width, MainMetrics.Scale(140) / height});
    TargetScale = float(0.5 * most);
    SourceQuad = {TPointD{0, 0}, TPointD{width, 0}, TPointD{width, height}, TPointD{0, height}};
    TargetX = x + width / 2;
    TargetY = y + height / 2;
    ResetSmoother(X, TargetX);
    ResetSmoother(Y, TargetY);
    AlphaValue = FirstAlpha;
    HalfWidth = width / 2;
    HalfHeight = height / 2;
    StartClock();
    SetVisible_Anim(true);
    if (!CreateHandle()) return false;
    AnimClockWake();
    return true;
}

void TDragThumbForm::DropRise() {
    SpeedFactor = 1;
    SetVisible_Anim(false);
    TargetY -= MainMetrics.Scale(Rise);
}

void TDragThumbForm::EndDrag(bool accepted) {
    if (std::exchange(Ending, true)) return;
    SpeedFactor = 1;
    AnimClockWake();
    StartClock();
    if (!Visible_Anim()) TargetY += MainMetrics.Scale(Rise);  // it rises already
    SetVisible_Anim(false);
    TargetY += accepted ? -MainMetrics.Scale(Rise) : MainMetrics.Scale(Fall);
    if (!accepted) Style = TLayeredFade::TiltTop;
}

bool TDragThumbForm::FadeFinished() {
    if (Ending) Free();
    return Ending;
}

// ---- One frame

void TDragThumbForm::AnimationTick() {
    const TWeakRef self(this);
    TThreadedLayeredControlEx::AnimationTick();
    if (!self) return;
    const int frames = ElapsedFrames();
    const double width = Image.GetWidth(), height = Image.GetHeight();
    const auto fraction = [](double x) { return x - std::trunc(x); };
    POINT cursor;
    if (!IsFadingOut() && GetCursorPos(&cursor)) {
        constexpr int below = 40;
        TargetX = cursor.x + HalfWidth / 2 - fraction(0.75 * width);
        TargetY = cursor.y + below + HalfHeight - fraction(height);
    }
    const float alpha = Dimmed ? DimmedAlpha : NormalAlpha;
    AlphaValue = alpha + (AlphaValue - alpha) * AlphaDamping;
    Alpha = Round(AlphaValue);
    double x = TargetX, y = TargetY;
    for (int i = 0; i < frames; ++i) {
        DrawScale = TargetScale + (DrawScale - TargetScale) * ScaleDamping;
        Angle = TargetAngle + (Angle - TargetAngle) * AngleDamping;
        x = SmoothValue(Smoother, X, TargetX);
        y = SmoothValue(Smoother, Y, TargetY);
    }
    HalfWidth = width * DrawScale;
    HalfHeight = height * DrawScale;
    constexpr double pi = std::numbers::pi, steepest = 0.4 * pi;
    TargetAngle = FancyAnimationLevel > 1 ? float(std::clamp((x - TargetX) * pi / 1024, -steepest, steepest)) : 0;
    MoveQuad(x, y);
    Redraw();
}

void TDragThumbForm::MoveQuad(double centerX, double centerY) {
    const double cosine = std::cos(Angle), sine = std::sin(Angle);
    const TPointD corners[] = {
        {-HalfWidth, -HalfHeight}, {HalfWidth, -HalfHeight}, {HalfWidth, HalfHeight}, {-HalfWidth, HalfHeight}};
    TQuad quad;
    TRect bounds = {INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (size_t i = 0; i < quad.size(); ++i) {
        const TPointD c = corners[i];
        quad[i] = {centerX + c.X * cosine + c.Y * sine, centerY - c.X * sine + c.Y * cosine};
        const int x = Round(quad[i].X), y = Round(quad[i].Y);
        bounds = {std::min(bounds.Left, x), std::min(bounds.Top, y), std::max(bounds.Right, x),
                  std::max(bounds.Bottom, y)};
    }
    SetBounds(bounds, false);
    for (size_t i = 0; i < quad.size(); ++i) LocalQuad[i] = {quad[i].X - bounds.Left, quad[i].Y - bounds.Top};
}

// ---- Painting

void TDragThumbForm::WarpInto(const TRect& area) {
    constexpr float small = 0.45f;
    Image.WarpAffineFrom(*Surface(), Image.GetBoundsRect(), area, SourceQuad, LocalQuad,
                         DrawScale < small ? inCubic : inLinear);
}

void TDragThumbForm::PaintStripe(TThreadJob& job) {
    const TRect all = Surface()->GetBoundsRect();
    const int count = job.List->Count, height = all.Height() / count, index = int(job.Index);
    WarpInto({0, index * height, all.Right, index == count - 1 ? all.Bottom : (index + 1) * height});
}

void TDragThumbForm::PaintSurface() {
    if (Image.GetEmpty() || !Surface()) return;
    const TQuad& q = LocalQuad;
    TDIB& surface = *Surface();
    const TRect inner = {Round(std::max(q[0].X, q[3].X)) + 1, Round(std::max(q[0].Y, q[1].Y)) + 1,
                         Round(std::min(q[1].X, q[2].X)) - 1, Round(std::min(q[2].Y, q[3].Y)) - 1};
    if (IsRectEmptyEx(inner))
        surface.FillRect(surface.GetBoundsRect(), TPixel(), 256);
    else
        surface.FillOutsideRect(inner, TPixel(), 256);
    if (Bank && surface.GetHeight() >= StripedHeight) {
        surface.GetBits();  // the pixels are its own before the threads share them
        RunThreadBankJobs(Bank, Jobs);
    } else {
        WarpInto(surface.GetBoundsRect());
    }
}
