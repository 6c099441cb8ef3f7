/*
 * Puts pictures with an alpha channel on the screen in layered popup windows and, for the animated
 * kind, moves them on by clock ticks. CreateHandle registers the window class and comes to
 * CreateWindowNow, whose Show paints the surface and makes the window visible. Bounds, Alpha and
 * the pixels are only kept in the object until UpdateSurface hands them to Windows together. An
 * animated picture either registers its Tick with the animation clock or starts a thread, where
 * RunWindow makes the window, takes the ticks and clears up. Shutdown ends that thread before it
 * lets go of the rest.
 */
#include <windows.h>

#include <mmsystem.h>

#include <algorithm>
#include <utility>

#include "core/SysTools.h"
#include "core/VistaUtil.h"
#include "ui/AnimClock.h"
#include "ui/LayeredWindows.h"
#include "ui/QuickTimers.h"
#include "vcl/Application.h"
#include "vcl/SyncObjs.h"

constexpr wchar_t ClassName[] = L"TLightweightLayeredControl";
static ATOM windowClass = 0;

static LRESULT CALLBACK WindowProc(HWND window, UINT message, WPARAM w, LPARAM l) {
    switch (message) {
        // The pixels come from UpdateLayeredWindow, so there is nothing to draw here. The area
        // must still be validated, or Windows would go on sending WM_PAINT.
        case WM_PAINT:
            ValidateRect(window, nullptr);
            return 0;
        case WM_ERASEBKGND:
            return 1;
        case WM_NCHITTEST:
            return HTTRANSPARENT;
        case WM_MOUSEACTIVATE:
            return MA_NOACTIVATE;
        case WM_WINDOWPOSCHANGING:
            // Whatever place in the stacking order a call asks for, the window goes to the top.
            reinterpret_cast<WINDOWPOS*>(l)->hwndInsertAfter = HWND_TOP;
            return 0;
        // Keeps the message from DefWindowProcW, which would derive WM_MOVE and WM_SIZE from it.
        case WM_WINDOWPOSCHANGED:
            return 0;
        default:
            return DefWindowProcW(window, message, w, l);
    }
}

// CreateHandle calls this before it starts a thread, so windowClass is not written from the
// picture's own thread. After a failure it stays 0 and the next picture tries again.
static void RegisterWindowClass() {
    if (windowClass) return;
    WNDCLASSW description{};
    description.lpfnWndProc = WindowProc;
    description.hInstance = ModuleInstance();
    description.lpszClassName = ClassName;
    windowClass = RegisterClassW(&description);
}

// Windows refuses to unregister a class that still has windows, so all pictures must be gone by
// now.
void StopLayeredWindows() {
    if (!windowClass) return;
    UnregisterClassW(ClassName, ModuleInstance());
    windowClass = 0;
}

// ---- The window

bool TLightweightLayeredControl::CreateHandle() {
    RegisterWindowClass();
    return CreateWindowNow();
}

bool TLightweightLayeredControl::CreateWindowNow() {
    if (Window) return false;
    constexpr DWORD extended =
        WS_EX_LAYERED | WS_EX_TRANSPARENT | WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_NOPARENTNOTIFY;
    const HWND owner = OwnerIsApplication ? Application->Handle() : nullptr;
    Window = CreateWindowExW(extended, ClassName, L"", WS_POPUP, FBounds.Left, FBounds.Top, FBounds.Width(),
                             FBounds.Height(), owner, nullptr, ModuleInstance(), nullptr);
    // The window is made without WS_VISIBLE. Show is virtual: a TThreadedLayeredControl starts its
    // clock there before the first painting.
    if (Window) Show();
    return Window;
}

// May be called twice: RunWindow does it on the picture's thread and Shutdown again later, when
// Window is null already. DestroyWindow works only on the thread that made the window.
void TLightweightLayeredControl::DestroyWindowNow() {
    if (Window) DestroyWindow(std::exchange(Window, nullptr));
    FSurface.reset();
}

void TLightweightLayeredControl::Shutdown() {
    DestroyWindowNow();
    TComponent::Shutdown();
}

void TLightweightLayeredControl::Show() {
    // At the first showing FVisible is still false, so this paints the surface without sending it;
    // SetVisible then does that.
    SetBounds(FBounds, true);
    SetVisible(true);
}

void TLightweightLayeredControl::SetVisible(bool value) {
    FVisible = value;
    if (!Window) return;
    ShowWindow(Window, value ? SW_SHOWNOACTIVATE : SW_HIDE);
    UpdateSurface();
}

// ---- The picture

void TLightweightLayeredControl::SetBounds(TRect bounds, bool repaint) {
    // An empty rectangle grows to one pixel: {10, 10, 10, 10} becomes {10, 10, 11, 11}. The window
    // itself does not move before the next UpdateSurface.
    bounds.Right = std::max(bounds.Right, bounds.Left + 1);
    bounds.Bottom = std::max(bounds.Bottom, bounds.Top + 1);
    FBounds = bounds;
    if (!FSurface)
        FSurface = std::make_unique<TDIBmp>(bounds.Width(), bounds.Height(), 32, false);
    else if (FSurface->GetWidth() != bounds.Width() || FSurface->GetHeight() != bounds.Height())
        FSurface->SetSize(bounds.Width(), bounds.Height(), 32);
    if (repaint) Redraw();
}

void TLightweightLayeredControl::MoveToCursor(TPoint offset) {
    POINT cursor;
    if (Alpha > 0 && GetCursorPos(&cursor)) {
        const int x = cursor.x + offset.X, y = cursor.y + offset.Y;
        // The size stays the same, so the surface keeps its pixels and needs no repainting.
        SetBounds({x, y, x + FBounds.Width(), y + FBounds.Height()}, false);
    }
    UpdateSurface();
}

void TLightweightLayeredControl::Redraw() {
    PaintSurface();
    UpdateSurface();
}

void TLightweightLayeredControl::UpdateSurface() {
    if (!FVisible || !Window || !FSurface) return;
    const POINT place = {FBounds.Left, FBounds.Top}, source = {0, 0};
    const SIZE size = {FSurface->GetWidth(), FSurface->GetHeight()};
    // Clamped before the cast, because BYTE(300) would be 44, nearly invisible, instead of 255.
    // AC_SRC_ALPHA expects colours that are already multiplied by their alpha.
    const BLENDFUNCTION blend = {AC_SRC_OVER, 0, BYTE(std::clamp(Alpha, 0, 255)), AC_SRC_ALPHA};
    if (WinApiEntries.UpdateLayeredWindowIndirect) {
        UPDATELAYEREDWINDOWINFO info{};
        info.cbSize = sizeof info;
        info.hdcSrc = FSurface->GetDC();
        info.pptDst = &place;
        info.pptSrc = &source;
        info.psize = &size;
        info.pblend = &blend;
        info.dwFlags = ULW_ALPHA;
        WinApiEntries.UpdateLayeredWindowIndirect(Window, &info);
    } else if (WinApiEntries.UpdateLayeredWindow) {
        WinApiEntries.UpdateLayeredWindow(Window, nullptr, const_cast<POINT*>(&place), const_cast<SIZE*>(&size),
                                          FSurface->GetDC(), const_cast<POINT*>(&source), 0,
                                          const_cast<BLENDFUNCTION*>(&blend), ULW_ALPHA);
    }
}

// ---- Its thread

class TLayeredControlThread : public TThread {
public:
    explicit TLayeredControlThread(TThreadedLayeredControl& control) : Control(control) {
        Priority = THREAD_PRIORITY_BELOW_NORMAL;
    }
    // Stopped here and not left to the base class, in whose destructor Id and the overrides of
    // Execute and TerminatedSet no longer exist.
    ~TLayeredControlThread() override { Stop(); }

protected:
    void Execute() override {
        ResetFPUState();
        ResetSSEState();
        MSG message;
        PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE);  // from now on the thread can be told to quit
        // Stored when the message queue exists, as a WM_QUIT posted earlier would be lost. A stop
        // that still finds 0 here posts nothing; the test of Terminated below is there for that
        // case.
        Id = GetCurrentThreadId();
        if (!Terminated()) Control.RunWindow();
    }
    void TerminatedSet() override {
        if (const DWORD id = Id) PostThreadMessageW(id, WM_QUIT, 0, 0);
    }

private:
    TThreadedLayeredControl& Control;
    std::atomic<DWORD> Id = 0;
};

TThreadedLayeredControl::TThreadedLayeredControl() = default;
TThreadedLayeredControl::~TThreadedLayeredControl() = default;

bool TThreadedLayeredControl::CreateHandle() {
    RegisterWindowClass();
    AcquireAnimClock();
    if (!Threaded) return CreateWindowNow() && AnimClockRegister(Bind<&TThreadedLayeredControl::Tick>(this), true);
    // A second call is refused while there is a thread.
    if (!AnimClock || Thread) return false;
    // Made before the thread starts, since RunWindow uses it at once. True then means only that
    // the thread was started: the window is made later, over there.
    Parasite = Create<TQuickTimerParasite>(this);
    Parasite->OnTimer = Bind<&TThreadedLayeredControl::ParasiteTick>(this);
    Thread = std::make_unique<TLayeredControlThread>(*this);
    Thread->Start();
    return true;
}

void TThreadedLayeredControl::RunWindow() {
    // Whatever a tick throws, the clock must forget this thread and the window must go on it.
    struct TCleanUp {
        ~TCleanUp() {
            // Detached first, so that the clock has let go before the window that the ticks are
            // aimed at disappears.
            Control.Parasite->Detach(*AnimClock);
            Control.DestroyWindowNow();
        }
        TThreadedLayeredControl& Control;
    } const cleanUp{*this};
    if (!CreateWindowNow()) return;
    Parasite->TargetWindow = Window;
    Parasite->Attach(*AnimClock);
    MSG message;
    // GetMessageW returns 0 for WM_QUIT and -1 for an error; both end the loop.
    while (GetMessageW(&message, nullptr, 0, 0) > 0) {
        if (Parasite->HandleMessage(message)) continue;
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

void TThreadedLayeredControl::Shutdown() {
    // The thread goes first, because RunWindow uses the parasite, the window and the surface until
    // it returns.
    Thread.reset();
    AnimClockUnregisterObject(this);
    TLightweightLayeredControl::Shutdown();
}

// ---- Time

void TThreadedLayeredControl::StartClock() {
    StartTime = timeGetTime();
    // Without this the first FrameTime after a restart would be negative: 16 ms now less 500 from
    // before gives -484.
    FElapsed = 0;
}

void TThreadedLayeredControl::Show() {
    StartClock();
    TLightweightLayeredControl::Show();
}

void TThreadedLayeredControl::Tick() {
    // The unsigned difference survives the wrap of timeGetTime: from 0xFFFFFFF0 to 0x10 it is 32
    // ms.
    const int elapsed = int(timeGetTime() - StartTime);
    FFrameTime = elapsed - FElapsed;
    FElapsed = elapsed;
    AnimationTick();
}

int TThreadedLayeredControl::ElapsedFrames() const {
    // With a thread this needs the parasite, so it must not be called before CreateHandle has made
    // it.
    return Threaded ? Parasite->TickCount() + 1 : AnimClockElapsedFrames();
}
