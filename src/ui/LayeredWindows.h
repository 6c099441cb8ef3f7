#pragma once
// Pictures that float above everything: they never take the focus or the mouse.
//
//     TLightweightLayeredControl   a picture with an alpha channel: override PaintSurface
//     TThreadedLayeredControl      one that moves: override AnimationTick, called once per frame
//
// With SetThreaded(true) window, painting and ticks live on a thread of their own and go on while the UI thread is
// busy. Making and freeing is always the UI thread's; without a thread, a picture may free itself in its own tick.
#include <atomic>
#include <memory>

#include "graphics/DIBmp.h"
#include "vcl/Components.h"
#include "vcl/Messages.h"

class TQuickTimerParasite;
class TLayeredControlThread;

class TLightweightLayeredControl : public TComponent {
public:
    const TRect& Bounds() const { return FBounds; }  // on the screen
    void SetBounds(TRect bounds, bool repaint);      // at least one pixel
    void MoveToCursor(TPoint offset);  // its corner to the mouse, unless it is invisible; and brings it to the screen
    int Alpha = 255;
    bool OwnerIsApplication = false;  // stays above the application's windows, and goes with them
    TDIBmp* Surface() const { return FSurface.get(); }

    bool Visible() const { return FVisible; }
    void SetVisible(bool value);
    virtual void Show();
    virtual bool CreateHandle();  // makes and shows the window

    // ---- For descendants
    virtual void PaintSurface() {}
    virtual void Redraw();
    void UpdateSurface();  // brings it to the screen
    void Shutdown() override;

protected:
    bool CreateWindowNow();
    void DestroyWindowNow();
    HWND Window = nullptr;

private:
    TRect FBounds{0, 0, 16, 16};
    std::unique_ptr<TDIBmp> FSurface;
    bool FVisible = false;
};

class TThreadedLayeredControl : public TLightweightLayeredControl {
public:
    TThreadedLayeredControl();
    ~TThreadedLayeredControl() override;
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
    friend TLayeredControlThread;
    void Tick();
    void ParasiteTick(TObject*) { Tick(); }
    void RunWindow();  // on its thread, until that is told to quit

    bool Threaded = false;
    std::unique_ptr<TLayeredControlThread> Thread;
    TQuickTimerParasite* Parasite = nullptr;  // brings the clock's ticks to the thread
    DWORD StartTime = 0;
    int FElapsed = 0, FFrameTime = 0;
};

void StopLayeredWindows();  // when the library goes
