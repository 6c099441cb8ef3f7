#pragma once
// Short animations above the desktop: texts that fly off, and the ring that turns beside the mouse during long work.
#include "graphics/QuickFont.h"
#include "ui/LayeredWindows.h"

// One picture, which a function moves and paints once per frame until it answers False.
class TGenericAnimForm : public TLightweightLayeredControl {
public:
    using TFrameFunc = bool (*)(TGenericAnimForm& form);
    double Time() const { return FTime; }  // of this frame, in milliseconds since the start
    const TRect& StartRect() const { return FStartRect; }
    float SpeedX = 0, SpeedY = 0;  // of flying texts, in pixels per millisecond

    void Shutdown() override;

private:
    friend TGenericAnimForm* StartLayeredAnimation(const TRect&, TDIB*, TFrameFunc);
    friend TGenericAnimForm* StartTextAnimation(TPoint, TDIB*, float, float);
    void Frame();
    TFrameFunc FrameFunc = nullptr;
    int ElapsedMs = 0;
    double FTime = 0;
    TRect FStartRect;
};

// Null when animations are off or the system shows none. The form frees itself: hold it in a TWeakRef.
TGenericAnimForm* StartLayeredAnimation(const TRect& bounds, TDIB* picture, TGenericAnimForm::TFrameFunc frame);
TGenericAnimForm* StartLayeredAnimationAt(TPoint p, TDIB* picture, TGenericAnimForm::TFrameFunc frame);
TGenericAnimForm* StartTextAnimation(TPoint p, TDIB* picture, float speedX, float speedY);  // pixels per 24 ms
// A message that rises from a point of the screen and fades. Without a font: the usual one.
TGenericAnimForm* AnimateText(TPoint p, const String& text, TQuickFont* font = nullptr, float speedX = 0,
                              float speedY = -1, TColor color = TColor(-1));

// ---- The wait animation, on a thread of its own. Begin and end may be nested. Only one in a process is shown, whoever
// of the maker's plug-ins began it.
void BeginWaitAnimation();
void EndWaitAnimation();
bool IsOwnProcessForeground();

void StopLayeredAnims();  // ends them all, when the library goes
