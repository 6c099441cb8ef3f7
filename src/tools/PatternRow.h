#pragma once
// One row of a sequence's pattern, drawn and edited with the mouse.
//
// States: a click takes the next one (right click: the one before), and a drag gives it to all steps on its way. Other
// rows are drawn into; the right button draws a straight line, Shift stays in one step, Alt gives back the default.
#include "controls/text/QuickLabels.h"
#include "tools/Sequence.h"

class TPatternRowBox : public TQuickPaintBox {
public:
    TSequencePattern* Pattern = nullptr;
    int Row() const { return FRow; }
    void SetRow(int row);
    TNotifyEvent OnChange;
    TMethod<void(TObject* sender, const String& text)> OnShowHint;

    static TColor RowColor(int row);

    // ---- For the class library
    void Paint() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

private:
    int StepAt(int x) const;
    int ValueAt(int y) const;
    int StepLeft(int step) const { return step * Width() / TSequencePattern::StepCount; }
    TRect StepRect(int step) const;  // without its grid line
    bool SetStep(int step, int value);
    bool DragState(int step);
    bool DragValues(TShiftState shift, int step, int y);
    void PaintState(TDIB& dib, int step) const;
    void PaintBreak(TDIB& dib, int step);
    void PaintLevel(TDIB& dib, int step) const;

    int FRow = prState;
    bool IsDragging = false, HasAnchor = false;
    int AnchorStep = 0, AnchorY = 0;  // where the line begins that the drag draws
    int DraggedState = ssOff;
};
