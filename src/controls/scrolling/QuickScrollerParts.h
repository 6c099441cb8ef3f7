#pragma once
// The handle and the arrows of a scroll bar.
#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"

class TQuickScrollerHandle : public TQuickBtn {
public:
    void SetHotMargin(int pixels);  // takes the mouse so far beyond its ends

    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void UpdateClientArea() override;
    void Paint() override;

private:
    TQuickScroller& Bar() const { return *static_cast<TQuickScroller*>(Parent()); }
    TQuickScroller::TZone ZoneAt(int x, int y, TShiftState shift) const;
    void PaintShape(const TRect& rect);
    void PaintGrooves();
    void PaintGrip(const TRect& rect);
    int HotMargin = 0;
};

class TQuickScrollerBtn : public TQuickBtn {
public:
    int Direction() const { return Tag & 1 ? 1 : -1; }

    void SetDown(bool value) override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    void Paint() override;

private:
    TQuickScroller& Bar() const { return *static_cast<TQuickScroller*>(Parent()); }
};
