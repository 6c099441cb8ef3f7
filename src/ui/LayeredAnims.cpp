/*
 * Runs two kinds of layered animation. A TGenericAnimForm is driven by the animation clock: each
 * Frame calls its function, which moves and paints it, until that answers False and the form is
 * freed; flying texts are such forms with TextAnimFrame. The wait ring runs threaded, is counted
 * for nested use and is marked by an atom for the process. Generic forms are owned by Application,
 * which is how a new text finds older ones and StopLayeredAnims finds what to free.
 */
#include "ui/LayeredAnims.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "core/VistaUtil.h"
#include "core/WinTools.h"
#include "graphics/QuickDispMetrics.h"
#include "ui/AnimClock.h"
#include "ui/InterfaceSettings.h"
#include "vcl/Application.h"

// ---- Pictures that a function moves

void TGenericAnimForm::Shutdown() {
    // Leaves the clock before the form is taken down, so that no Frame reaches it afterwards.
    AnimClockUnregisterObject(this);
    TLightweightLayeredControl::Shutdown();
}

void TGenericAnimForm::Frame() {
    FTime = ElapsedMs;
    // The first frame has time 0, and a False from it is ignored. After Free the form must not be
    // touched, hence the return.
    if (FrameFunc && !FrameFunc(*this) && ElapsedMs != 0) return Free();
    ElapsedMs += AnimClockFramePeriod();
}

TGenericAnimForm* StartLayeredAnimation(const TRect& bounds, TDIB* picture, TGenericAnimForm::TFrameFunc frame) {
    // Level 1 shows none of these either; they begin at 2.
    if (!WinApiEntries.UpdateLayeredWindow || FancyAnimationLevel <= 1) return nullptr;
    auto* const form = Create<TGenericAnimForm>(Application);
    form->SetBounds(bounds, false);
    form->FStartRect = bounds;
    form->Surface()->FillRect(form->Surface()->GetBoundsRect(), TPixel(), 256);
    if (picture) {
        // This converts the caller's own picture, not a copy.
        picture->SetBitCount(32);
        picture->CopyTo(*form->Surface(), 0, 0, picture->GetBoundsRect());
    }
    form->FrameFunc = frame;
    // The function is already set, as the clock may call Frame from now on. If the clock refuses,
    // no window is made.
    if (!AnimClockRegister(Bind<&TGenericAnimForm::Frame>(form), true) || !form->CreateHandle()) {
        form->Free();
        return nullptr;
    }
    AnimClockWake();
    return form;
}

// Unlike above, the picture must not be null, since its size gives the bounds.
TGenericAnimForm* StartLayeredAnimationAt(TPoint p, TDIB* picture, TGenericAnimForm::TFrameFunc frame) {
    return StartLayeredAnimation({p.X, p.Y, p.X + picture->GetWidth(), p.Y + picture->GetHeight()}, picture, frame);
}

// ---- Flying texts

constexpr int FlightStart = 400;  // milliseconds during which a text stands still

static bool TextAnimFrame(TGenericAnimForm& form) {
    const double fade = form.Time() * 0.015;
    // Stays at 255 for about 450 ms, is 300 - 144 = 156 at 800 ms and reaches 0 near 1155 ms,
    // which ends the animation.
    form.Alpha = std::clamp(300 - Round(fade * fade), 0, 255);
    if (form.Time() > FlightStart) {
        const double time = form.Time() - FlightStart;
        // Counted from the start each time, so rounding errors don't add up.
        const int x = Round(time * form.SpeedX), y = Round(time * form.SpeedY);
        const TRect& start = form.StartRect();
        form.SetBounds({start.Left + x, start.Top + y, start.Right + x, start.Bottom + y}, false);
    }
    form.Redraw();
    return form.Alpha > 0;
}

TGenericAnimForm* StartTextAnimation(TPoint p, TDIB* picture, float speedX, float speedY) {
    // Runs before the new form exists, so it can't find itself. An older text at the same start
    // has its time raised to 400 ms and so flies off at once; one already flying keeps its time.
    for (TComponent* const component : Application->Components()) {  // an older text there makes room
        auto* const old = dynamic_cast<TGenericAnimForm*>(component);
        if (old && old->FrameFunc == TextAnimFrame && TPoint{old->FStartRect.Left, old->FStartRect.Top} == p)
            old->ElapsedMs = std::max(old->ElapsedMs, FlightStart);
    }
    TGenericAnimForm* const form = StartLayeredAnimationAt(p, picture, TextAnimFrame);
    if (!form) return nullptr;
    // A speed of -1 moves the text 10 pixels up in 240 ms of flight.
    form->SpeedX = speedX / 24;
    form->SpeedY = speedY / 24;
    return form;
}

TGenericAnimForm* AnimateText(TPoint p, const String& text, TQuickFont* font, float speedX, float speedY,
                              TColor color) {
    if (text.empty()) return nullptr;
    // Declared outside the branch, since font may point to it until the text is drawn.
    TQuickFont usual;
    if (!font) {
        font = &usual;
        usual.SetName(UIFontName);
        usual.SetHeight(float(std::clamp(MainMetrics.Scale(14), 1, 1000)));
        usual.SetWeight(0.25f);
    }
    TDIBmp picture(16, 16, 32);
    TRect area = {0, 0, 10000, 10000};
    picture.RenderGlowText(*font, text, area, QFT_ShowAmpersand, OpaquePixelOf(color == TColor(-1) ? clWhite : color),
                           OpaquePixelOf(clBlack), 256, 6);
    // Placed after drawing, by the picture's size: moved left if it would pass the desktop's right
    // edge, and centred in height. With Y 200 and a height of 30 the top is 186.
    p.X = std::min(p.X - 5, Screen->DesktopRect().Right - picture.GetWidth());
    p.Y += 1 - picture.GetHeight() / 2;
    return StartTextAnimation(p, &picture, speedX, speedY);
}

// ---- The wait animation

bool IsOwnProcessForeground() {
    // Stays 0 when no window is in front, which matches no process of ours.
    DWORD process = 0;
    GetWindowThreadProcessId(GetForegroundWindow(), &process);
    return process == GetCurrentProcessId();
}

namespace {

constexpr float Turn = 2 * std::numbers::pi_v<float>;

// Keeps the sign: -0.25 stays -0.25. The phase begins below zero, and the sines take that as well.
float Fraction(float x) {
    return x - std::trunc(x);
}

// A ring of dots beside the mouse: it turns, breathes and changes its colour.
class TWaitAnimForm : public TThreadedLayeredControl {
public:
    void Init() override {
        TThreadedLayeredControl::Init();
        SetThreaded(true);
        Alpha = IsOwnProcessForeground() ? 255 : 0;
    }
    void Show() override {
        StartClock();
        // An odd size has a middle pixel: 33 puts the centre at 16.
        const int size = MainMetrics.Scale(33) | 1;
        DotRadius = 2.2f * MainMetrics.ScaleFactor;
        SetBounds({0, 0, size, size}, false);
        Surface()->FillRect(Surface()->GetBoundsRect(), TPixel(), 256);
        SetVisible(true);
    }
    void AnimationTick() override {
        if (!Surface()) return;
        // Looks at the foreground only every 16th tick. Behind another program the ring goes on
        // unseen; on return its clock starts anew, so it fades in again over 500 ms.
        if (++FrameCounter % 16 == 0) {
            const int old = std::exchange(Alpha, IsOwnProcessForeground() ? 255 : 0);
            if (Alpha > old) StartClock();
        }
        PaintDots(*Surface());
        const auto width = float(Surface()->GetWidth());
        MoveToCursor({-Round(0.25f * width), -Round(0.95f * width)});
    }

private:
    void PaintDots(TDIB& dib) const {
        constexpr int dots = 6;
        // One turn takes 5600 ms and one breath four turns. The start at -2/3 makes the first
        // breath about 0.07, so the dots begin close together.
        const float phase = float(Elapsed()) * Turn / 5600 - 2.0f / 3;
        const float appearing = float(std::clamp(Elapsed(), 0, 500)) * 0.002f;
        const float breath = (std::sin(Turn * Fraction(phase * 0.25f)) + 1) * 0.5f;
        const float center = float(dib.GetWidth() - 1) * 0.5f;
        const float orbit = (center - DotRadius + 0.5f) * (0.75f + 0.25f * breath);
        // At breath 1 the six dots stand 60 degrees apart and are equal. At 0 they are 9 degrees
        // apart and form a tail, whose last dot has a sixth of the opacity.
        const float step = (breath * 0.85f + 0.15f) * Turn / dots, shrink = (1 - breath) / dots;
        const TPixel color = OpaquePixelOf(HLSToColor(float(GetTickCount() % 10000) / 10000, 0.7f, 1));
        dib.FillRect(dib.GetClipRect(), TPixel(), 256);
        for (int i = 0; i < dots; ++i) {
            const float angle = float(i) * step - Fraction(phase) * Turn, less = float(i) * shrink;
            dib.FillCircle(center + std::sin(angle) * orbit, center + std::cos(angle) * orbit, 0,
                           DotRadius * (1 - less / 3) + 0.5f, color, (1 - less) * appearing);
        }
    }
    int FrameCounter = 0;
    float DotRadius = 0;
};

constexpr wchar_t WaitAtomName[] = L"Corvane waiting cursor animation";
TWaitAnimForm* waitForm = nullptr;
ATOM waitAtom = 0;
int waitCount = 0;

}  // namespace

void BeginWaitAnimation() {
    if (waitForm) {
        ++waitCount;
        return;
    }
    // Local atoms are shared by all modules of a process. The matching end finds waitForm null and
    // does nothing.
    if (FindAtomW(WaitAtomName)) return;  // another module shows one
    waitForm = Create<TWaitAnimForm>(nullptr);
    waitAtom = AddAtomW(WaitAtomName);
    waitCount = 1;
    // Needs the form, atom and count set before it, as the end on failure undoes all three.
    if (!waitForm->CreateHandle()) EndWaitAnimation();
}

void EndWaitAnimation() {
    if (!waitForm || --waitCount > 0) return;
    std::exchange(waitForm, nullptr)->Free();
    DeleteAtom(waitAtom);
}

void StopLayeredAnims() {
    // One end now suffices, however deeply the begins were nested.
    waitCount = std::min(waitCount, 1);
    EndWaitAnimation();
    // Gathered first, because freeing forms would change the list being walked. A weak reference
    // turns null if its form went along with an earlier one.
    std::vector<TWeakRef<TLightweightLayeredControl>> running;
    for (TComponent* const component : Application->Components())
        if (auto* const form = dynamic_cast<TLightweightLayeredControl*>(component)) running.emplace_back(form);
    for (const auto& form : running)
        if (form) form->Free();
    StopLayeredWindows();
}
