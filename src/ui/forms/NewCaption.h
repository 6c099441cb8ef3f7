#pragma once
// The caption bar of forms that draw their own frame. It shows the form's caption, drags the form, and a double click
// maximizes one that can grow. Buttons lie on it as its children.
#include "ui/QuickControls.h"

enum TNewCaptionStyle {
    CS_Normal,     // a bar in a colour of its own
    CS_OwnerDraw,  // only OnPaint
    CS_Sober,      // the form shines through; fades while that is inactive
    CS_SoberAlt,   // the same, but only the text changes its colour
};

class TNewCaption : public TQuickCustomControl {
public:
    TNewCaption();
    TColor ActiveColor() const { return Colors[0]; }
    void SetActiveColor(TColor color) { SetColorOf(0, color); }
    TColor InactiveColor() const { return Colors[1]; }
    void SetInactiveColor(TColor color) { SetColorOf(1, color); }
    TColor TextActiveColor() const { return Colors[2]; }
    void SetTextActiveColor(TColor color) { SetColorOf(2, color); }
    TColor TextInactiveColor() const { return Colors[3]; }
    void SetTextInactiveColor(TColor color) { SetColorOf(3, color); }
    TNewCaptionStyle Style() const { return FStyle; }
    void SetStyle(TNewCaptionStyle style);
    int TextLeft() const { return FTextLeft; }
    void SetTextLeft(int value);
    int TextTop() const { return FTextTop; }
    void SetTextTop(int value);
    int TextRightGap = 0;
    bool EasyMove = true;     // a press drags the form
    bool NoTextAnim = false;  // the text doesn't slide when the form becomes inactive
    TNotifyEvent OnPaint;     // after the bar's own painting

    float ActiveLevel() const { return FActiveLevel; }
    void SetActiveLevel(float level);  // 0 inactive to 1 active

    void Init() override;
    void Shutdown() override;
    void Loaded() override;
    bool CanFocus() override { return false; }
    void Paint() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void DblClick() override;
    void DoGesture(const TGestureEventInfo& info, bool& handled) override;
    void ChangeScale(int m, int d) override;

private:
    void SetColorOf(int index, TColor color);
    void UpdateColors();
    void DragPlainForm(int x, int y);

    TColor Colors[4];  // bar active, inactive; text active, inactive
    TNewCaptionStyle FStyle = CS_Normal;
    int FTextLeft = 20, FTextTop = 0;
    float FActiveLevel = 0;
};
