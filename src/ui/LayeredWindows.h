#pragma once
// Pictures that float above everything: they never take the focus or the mouse.
//
//     TLightweightLayeredControl   a picture with an alpha channel: override PaintSurface
//     TThreadedLayeredControl      one that moves: override AnimationTick, called once per frame
//
// With SetThreaded(true) window, painting and ticks live on a thread of their own and go on while the UI thread is
// busy. Making, releasing and freeing is always the UI thread's.
//
// End them by Release: they go when none of their methods runs any more.
#include <atomic>
#include <thread>
#include <utility>

#include "graphics/DIBmp.h"
#include "vcl/Components.h"
#include "vcl/Messages.h"

class TQuickTimerParasite;

class TLightweightLayeredControl : public TComponent {
public:
    const TRect& Bounds() const { return FBounds; }  // on the screen
    void SetBounds(TRect bounds, bool repaint);      // at least one pixel
    void MoveToCursor(TPoint offset);                // its corner to the mouse, when it can be seen; and shows it anew
    int Alpha = 255;
    bool OwnerIsApplication = false;  // stays above the application's windows, and goes with them
    TDIBmp* Surface() const { return FSurface.get(); }

    bool Visible() const { return FVisible; }
    virtual void SetVisible(bool value);
    virtual void Show();
    virtual bool CreateHandle();  // makes and shows the window
    bool HandleAllocated() const { return Window; }
    virtual void Release();

    // ---- For descendants
    virtual void PaintSurface() {}
    virtual void Redraw();
    void UpdateSurface();  // brings it to the screen
    void Shutdown() override;

protected:
    bool CreateWindowNow();
    void DestroyWindowNow();
    bool SetReleased() { return !std::exchange(Released, true); }  // False when it was already
    int Scale = 256;                                               // of Alpha

private:
    static LRESULT CALLBACK WindowProc(HWND window, UINT message, WPARAM w, LPARAM l);
    HWND Window = nullptr;
    TRect FBounds{0, 0, 16, 16};
    std::unique_ptr<TDIBmp> FSurface;
    bool FVisible = false, Released = false;
    friend class TThreadedLayeredControl;
};

class TThreadedLayeredControl : public TLightweightLayeredControl {
public:
    void SetThreaded(bool value) { Threaded = value; }  // before CreateHandle
    bool CreateHandle() override;
    void Show() override;

    // ---- For descendants
    virtual void AnimationTick() {}
    void StartClock();
    int Elapsed() const { return FElapsed; }      // milliseconds since StartClock
    int FrameTime() const { return FFrameTime; }  // and since the last tick
    int ElapsedFrames() const;                    // since the last tick
    void Shutdown() override;

private:
    void Tick();
    void ParasiteTick(TObject*) { Tick(); }
    void RunThread();

    bool Threaded = false;
    std::thread Thread;
    std::atomic<DWORD> ThreadId = 0;
    TQuickTimerParasite* Parasite = nullptr;
    DWORD StartTime = 0;
    int FElapsed = 0, FFrameTime = 0;
};

void StopLayeredWindows();  // when the library goes
