#pragma once
// A floating picture that appears and disappears with an animation, and frees itself when it has disappeared. UI thread
// only.
#include "ui/LayeredWindows.h"

enum class TLayeredFade : uint8_t {
    Plain,
    Zoom,       // blurred, towards the centre
    ZoomQuick,  // the same, fading sooner
    TiltTop,    // blurred, the top edge goes away
    TiltBottom,
};

class TThreadedLayeredControlEx : public TThreadedLayeredControl {
public:
    bool Visible_Anim() const { return Target; }
    void SetVisible_Anim(bool value);  // may turn round on the way
    float SpeedFactor = 1;             // 1: appears in 200 ms and disappears in 400
    TLayeredFade Style = TLayeredFade::Zoom;
    float Fade() const { return FFade; }  // 0 shown, 1 gone

    // ---- For descendants
    virtual bool FadeFinished();  // it is gone. False: ask again at the next frame
    void AnimationTick() override;
    void Redraw() override;

protected:
    bool IsFadingOut() const { return Speed > 0; }

private:
    void PaintFaded(TDIB& surface);
    bool Target = true, LastTarget = true, Animating = false;
    float FFade = 0, Speed = 0;
};
