#pragma once
// The picture that follows the mouse while something is dragged: it lags behind a little, tilts as it swings, and
// pales where nothing can be dropped. In the end it rises when it was accepted, or falls.
#include "dsp/DSP_Smoothing.h"
#include "graphics/QuickThreads.h"
#include "ui/LayeredFades.h"

class TDragThumbForm : public TThreadedLayeredControlEx {
public:
    bool StartFromGraphic(int x, int y, const TDIB& picture);  // X, Y: its corner on the screen
    void DropRise();                                           // the drop happens now
    void EndDrag(bool accepted);                               // always to be called; then it goes by itself
    bool Dimmed = false;                                       // nothing can be dropped here

    void Init() override;
    void Shutdown() override;
    void Show() override;
    bool FadeFinished() override;
    void AnimationTick() override;
    void PaintSurface() override;

private:
    bool Start(int x, int y);
    void MoveQuad(double centerX, double centerY);
    void PaintStripe(TThreadJob& job);
    void WarpInto(const TRect& area);

    TDIB Image;
    TQuad SourceQuad, LocalQuad;  // its corners, and where they are in the window
    TSmootherParams Smoother;
    TSmootherState X, Y;
    double TargetX = 0, TargetY = 0;
    double HalfWidth = 0, HalfHeight = 0;
    float DrawScale = 0.5f, TargetScale = 0.5f, ScaleDamping = 0;  // 0.5 draws the picture in its own size
    float AlphaValue = 0, AlphaDamping = 0;
    float Angle = 0, TargetAngle = 0, AngleDamping = 0;  // in radians, to the left
    bool Ending = false;
    TThreadJobs Jobs;
    TThreadBank Bank;
};
