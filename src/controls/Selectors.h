#pragma once
// Controls that hold a whole number from a range: the base of buttons, combos, knobs and sliders, and a grid of cells
// from which the user picks one.
//
// OnChange tells of a new value: by the user, or by SetValueEx with notify. SetValue is silent. OnRelease tells that a
// gesture has ended (mouse up, a notch of the wheel, a reset): whoever stores the value does it there.
#include "ui/forms/SaveToReg.h"
#include "ui/QuickControls.h"
#include "vcl/StringList.h"

// What the "High Visibility" setting does to a control.
enum THighVisibilityMode { HV_Off, HV_Always, HV_OnDown };

// When and how controls light up.
enum TFXWhen { FX_OnPress, FX_OnOver, FX_OnDemand };
enum TFXBlink { FX_NoBlink, FX_BlinkOnPress, FX_BlinkOnOver };
enum TFXType { FX_None, FX_Blend, FX_Color, FX_HRasterBlend };

enum TTrackBarOrientation { trHorizontal, trVertical };

// A value in the range of Min to Max: the nearest one, or counted on from the other end. An empty range gives Min.
int ClampToRange(int64_t value, int min, int max);
int WrapToRange(int64_t value, int min, int max);

class TCustomSelector : public TQuickGraphicControl, public IStoredValue {
public:
    static constexpr int NoDefault = INT32_MAX;

    int Value() const { return FValue; }
    void SetValue(int value) { SetValueEx(value, false); }
    virtual void SetValueEx(int value, bool notify) = 0;  // limits the value to the range
    int GetStoredValue() const override { return FValue; }
    void SetStoredValue(int value) override { SetValueEx(value, true); }
    void StepValue(int delta, bool wrap);  // notifies

    int Min() const { return FMin; }
    int Max() const { return FMax; }
    void SetMin(int value) { SetLimit(0, value); }
    void SetMax(int value) { SetLimit(1, value); }
    virtual void SetLimit(int index, int value);       // 0: Min, else Max. The value stays
    double ValueScale() const { return FValueScale; }  // 1 / (Max - Min), or 0

    int DefaultValue() const { return FDefaultValue; }
    virtual void SetDefaultValue(int value) { FDefaultValue = value; }
    virtual void ResetToDefault();  // notifies; nothing without a default value

    THighVisibilityMode HighVisibility() const { return FHighVisibility; }
    virtual void SetHighVisibility(THighVisibilityMode value) { FHighVisibility = value; }

    TNotifyEvent OnChange, OnRelease;

protected:
    int FValue = 0;

private:
    int FMin = 0, FMax = 0;
    double FValueScale = 0;
    int FDefaultValue = NoDefault;
    THighVisibilityMode FHighVisibility = HV_OnDown;
};

enum TSelectorOption {
    seCanSlide,       // dragging selects what lies below the mouse
    seNoAutoMax,      // Max is not the number of cells less one
    seAnimate,        // the light glides from cell to cell
    seEndless,        // beyond the last value comes the first
    seAltOrder,       // counts down the columns
    seMustFit,        // the cells share the whole size, to the pixel
    seCacheCellRect,  //
    seMultiImage,     // any change repaints everything
};
using TSelectorOptions = TSet<TSelectorOption>;

struct TSelectorCell {
    TRect Rect;
    float Light = 0;  // 1: chosen
};

// A grid of cells, one for each value, that paints nothing.
class TNoPaintSelector : public TCustomSelector {
public:
    int NumCols() const { return FNumCols; }
    int NumRows() const { return FNumRows; }
    void SetNumCols(int value);  // at least 1
    void SetNumRows(int value);
    TSelectorOptions Options() const { return FOptions; }
    virtual void SetOptions(TSelectorOptions value) { FOptions = value; }  // before the layout
    TStringList Hints;                                                     // one for each cell
    TNotifyEvent OnPaint;

    int CellAtPoint(int x, int y) const;  // INT32_MAX: none
    TRect GetCellRect(int index) const { return GetCellInfo(index).Rect; }
    TSelectorCell GetCellInfo(int index) const;
    void InvalidateCell(int index);
    virtual void UpdateCellLayout();

    // ---- For descendants
    void Init() override;
    void SetValueEx(int value, bool notify) override;
    void SetLimit(int index, int value) override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    bool DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) override;

private:
    void TrackPoint(int x, int y, bool select);
    void LightTick();
    void SetCellLight(int index, float light);
    TRect ComputeCellRect(int index) const;
    void RebuildCells();
    bool HasCell(int index) const { return index >= 0 && size_t(index) < Cells.size(); }

    int FNumCols = 3, FNumRows = 3, CellWidth = 1, CellHeight = 1;
    TSelectorOptions FOptions;
    std::vector<TSelectorCell> Cells;  // with seAnimate or seCacheCellRect
};

// The same, painted by its owner. The chosen cell comes last, on top of its neighbours.
class TPaintBoxSelector : public TNoPaintSelector {
public:
    using TOnPaintCell = TMethod<void(TObject* sender, int cellNum, float cellValue, TRect rect)>;
    TOnPaintCell OnPaintCell;  // cellValue: the cell's light

    void Init() override;
    void Resize() override;
    void Paint() override;
};
