#pragma once
// The strip at the bottom of a menu with more columns than the screen has room for: arrows at both ends, a handle
// between them. It glides to where it is sent.
#include "ui/QuickControls.h"

class TMenuScroller : public TQuickGraphicControl {
public:
    int ArrowsWidth = 23;
    int LineSize = 50, PageSize = 200;  // what the arrows and a click beside the handle move, in pixels
    TColor HandleColor = 0;
    TNotifyEvent OnChange;  // Position moved

    int Position() const { return FPosition; }
    void SetRange(int max);          // 0..max
    void SetPosition(int position);  // at once
    void ScrollTo(int position);     // gliding
    void ScrollBy(int distance) { ScrollTo(Target + distance); }
    void Stop();

    void Init() override;
    void Paint() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

private:
    TRect HandleRect();
    int TrackWidth() const { return Width() - 2 * ArrowsWidth; }
    void Glide();
    void MoveTo(float position);
    void RepeatStep(TObject*);

    int Max = 0, FPosition = 0, Target = 0;
    float Exact = 0;
    int Grab = -1;  // where the handle is held
    int PressStep = 0;
};
