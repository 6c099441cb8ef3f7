/*
 * Keeps a whole number within a range and shows it as the lit cell of a grid. Mouse, wheel,
 * stepping and reset all end in SetValueEx, which limits the value, stores it, moves the light and
 * then tells OnChange. A change of the grid or of a limit rebuilds the cached cells; without a
 * cache, rectangles and lights are computed from the index. Event handlers may destroy the
 * control, so methods that go on after calling one hold a weak reference and test it.
 */
#include "controls/Selectors.h"

#include <algorithm>
#include <cmath>

#include "ui/AnimClock.h"
#include "ui/InterfaceSettings.h"
#include "vcl/Application.h"

// ---- TCustomSelector

void TCustomSelector::SetLimit(int index, int value) {
    (index == 0 ? FMin : FMax) = value;
    // FMax becomes a double before the subtraction, since the difference can exceed an int. An
    // empty range gives 0 instead of a division by zero.
    FValueScale = FMax > FMin ? 1 / (double(FMax) - FMin) : 0;
}

int WrapToRange(int64_t value, int min, int max) {
    if (max <= min) return min;
    const int64_t count = int64_t(max) - min + 1;
    // The remainder takes the sign of the dividend, so count is added before the second one. In
    // 2..5 the value 1 gives -1, then 3, and ends as 5.
    return int(((value - min) % count + count) % count + min);
}

int ClampToRange(int64_t value, int min, int max) {
    // The lower limit is applied last, so an empty range gives min; std::clamp is undefined when
    // max is below min.
    return int(std::max<int64_t>(min, std::min<int64_t>(value, max)));
}

void TCustomSelector::StepValue(int delta, bool wrap) {
    const int64_t value = int64_t(FValue) + delta;
    SetValueEx(wrap ? WrapToRange(value, FMin, FMax) : ClampToRange(value, FMin, FMax), true);
}

void TCustomSelector::ResetToDefault() {
    if (FDefaultValue == NoDefault) return;
    const TWeakRef self(this);
    SetValueEx(FDefaultValue, true);
    // Comes even if the value was the default already and OnChange stayed silent.
    if (self && OnRelease) OnRelease(this);
}

// ---- Cells

void TNoPaintSelector::Init() {
    TCustomSelector::Init();
    UpdateCellLayout();
}

void TNoPaintSelector::SetNumCols(int value) {
    FNumCols = std::max(value, 1);
    UpdateCellLayout();
}

void TNoPaintSelector::SetNumRows(int value) {
    FNumRows = std::max(value, 1);
    UpdateCellLayout();
}

void TNoPaintSelector::UpdateCellLayout() {
    // At least 1, because CellAtPoint divides by it. The division drops the remainder: a width of
    // 100 in 3 columns gives cells of 33 and leaves one pixel over.
    CellWidth = std::max(1, Width() / FNumCols);
    CellHeight = std::max(1, Height() / FNumRows);
    // Both ways end in RebuildCells, as SetLimit calls it too. The cell size must be set by then,
    // because ComputeCellRect reads it.
    if (FOptions.Has(seNoAutoMax))
        RebuildCells();
    else
        SetLimit(1, int(std::min<int64_t>(int64_t(FNumCols) * FNumRows - 1, INT32_MAX)));
}

void TNoPaintSelector::SetLimit(int index, int value) {
    TCustomSelector::SetLimit(index, value);
    RebuildCells();
}

void TNoPaintSelector::RebuildCells() {
    constexpr int MostCells = 65536;  // the others are computed when needed
    Cells.clear();
    if (!FOptions.Has(seAnimate) && !FOptions.Has(seCacheCellRect)) return;
    // Starts at 0 whatever Min is, so that an index into Cells is also a value. New cells are
    // fully lit or dark, which ends a running fade.
    for (int i = 0; i <= std::min(Max(), MostCells - 1); i++) Cells.push_back({ComputeCellRect(i), float(i == FValue)});
}

TRect TNoPaintSelector::ComputeCellRect(int index) const {
    const bool isAlt = FOptions.Has(seAltOrder);
    // With 4 columns and 3 rows, index 5 is row 1, column 1; with seAltOrder it is row 2, column
    // 1.
    const int row = isAlt ? index % FNumRows : index / FNumCols, col = isAlt ? index / FNumRows : index % FNumCols;
    if (!FOptions.Has(seMustFit))
        return {col * CellWidth, row * CellHeight, (col + 1) * CellWidth, (row + 1) * CellHeight};
    // Neighbours round the same edge and so meet without a gap: a width of 100 in 3 columns has
    // its edges at 0, 33, 67 and 100.
    const auto edge = [](int i, int size, int count) { return int(std::lrint(double(i) * size / count)); };
    return {edge(col, Width(), FNumCols), edge(row, Height(), FNumRows), edge(col + 1, Width(), FNumCols),
            edge(row + 1, Height(), FNumRows)};
}

TSelectorCell TNoPaintSelector::GetCellInfo(int index) const {
    return HasCell(index) ? Cells[size_t(index)] : TSelectorCell{ComputeCellRect(index), float(index == FValue)};
}

int TNoPaintSelector::CellAtPoint(int x, int y) const {
    if (!Cells.empty()) {
        // A point outside counts as the nearest one inside, so a drag beyond the border still
        // finds the outer cells. Pixels left over by the division belong to no cell.
        x = std::clamp(x, 0, std::max(Width() - 1, 0));
        y = std::clamp(y, 0, std::max(Height() - 1, 0));
        for (size_t i = 0; i < Cells.size(); i++) {
            const TRect& r = Cells[i].Rect;
            if (x >= r.Left && x < r.Right && y >= r.Top && y < r.Bottom) return int(i);
        }
        return INT32_MAX;
    }
    // Without a cache the place in the grid is computed, and leftover pixels go to the last cell:
    // 99 / 33 is 3, limited to 2 for 3 columns.
    const auto place = [this](int at, int cellSize, int size, int count) {
        const bool mustFit = FOptions.Has(seMustFit) && size > 0;
        const double cell = mustFit ? std::floor(double(at) * count / size) : at / cellSize;
        return int(std::clamp(cell, 0.0, count - 1.0));
    };
    const int col = place(x, CellWidth, Width(), FNumCols), row = place(y, CellHeight, Height(), FNumRows);
    return FOptions.Has(seAltOrder) ? row + col * FNumRows : col + row * FNumCols;
}

void TNoPaintSelector::InvalidateCell(int index) {
    if (FOptions.Has(seMultiImage))
        Invalidate();
    else
        InvalidateRect(GetCellRect(index));
}

// ---- The value and its light

void TNoPaintSelector::SetCellLight(int index, float light) {
    if (HasCell(index)) Cells[size_t(index)].Light = light;
    InvalidateCell(index);
}

void TNoPaintSelector::SetValueEx(int value, bool notify) {
    value = FOptions.Has(seEndless) ? WrapToRange(value, Min(), Max()) : ClampToRange(value, Min(), Max());
    if (value == FValue) return;
    const bool animated =
        FOptions.Has(seAnimate) && !Cells.empty() && !IsGraphicControlHidden(this) && FancyAnimationLevel >= 1;
    const int old = FValue;
    // Must be set before the light moves: LightTick and GetCellInfo compare with FValue to find
    // the chosen cell.
    FValue = value;
    if (!animated || !AnimClockRegister(Bind<&TNoPaintSelector::LightTick>(this), true)) {
        SetCellLight(old, 0);
        SetCellLight(value, 1);
    }
    if (notify && OnChange) OnChange(this);
}

void TNoPaintSelector::LightTick() {
    // Each light covers a fixed share of its remaining way per tick: with a factor of 0.5 a rising
    // one goes 0, 0.5, 0.75. It would hardly ever arrive, so within 1/2048 it jumps to the end,
    // and the exact comparisons here rely on that.
    const auto rise = float(AnimDecayPerFrame(150)), fall = float(AnimDecayPerFrame(450));
    bool isDone = true;
    for (size_t i = 0; i < Cells.size(); i++) {
        float& light = Cells[i].Light;
        const bool isChosen = int(i) == FValue;
        if (light == float(isChosen)) continue;
        light = isChosen ? (light - 1) * rise + 1 : light * fall;
        if (isChosen && light >= 0.99951171875f) light = 1;
        if (!isChosen && light <= 0.00048828125f) light = 0;
        isDone &= light == float(isChosen);
        InvalidateCell(int(i));
    }
    if (isDone) AnimClockUnregister(Bind<&TNoPaintSelector::LightTick>(this));
}

// ---- Mouse

void TNoPaintSelector::TrackPoint(int x, int y, bool select) {
    int cell = CellAtPoint(x, y);
    if (cell == INT32_MAX) return;
    const int hint = ClampToRange(cell, Min(), Max());
    if (hint >= 0 && hint < Hints.Count()) {
        const String text = Hint().empty() ? Hints[hint] : Hint() + L": " + Hints[hint];
        const TWeakRef self(this);
        Application->DirectHint(this, GetLongHint(text));
        if (!self) return;
    }
    if (!select) return;
    // With just two values a press anywhere switches to the other one, unless the mouse can slide.
    if (int64_t(Max()) - Min() == 1 && !FOptions.Has(seCanSlide)) cell = FValue == Min() ? Max() : Min();
    // A cell outside the range is ignored. SetValueEx would pull it to the nearest limit or, with
    // seEndless, wrap it round.
    if (cell >= Min() && cell <= Max()) SetValueEx(cell, true);
}

void TNoPaintSelector::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TCustomSelector::MouseDown(button, shift, x, y);
    if (!self || (button == mbRight && PopupMenu())) return;
    if ((button == mbMiddle || shift.Has(ssAlt)) && DefaultValue() != NoDefault) {
        ResetToDefault();
        if (!self) return;
        // Completes the press with a release at once, after the reset.
        MouseUp(button, shift, x, y);
        if (!self) return;
        ControlState += csDragLost;  // the press is over: its real release means nothing
        SetCaptureControl(nullptr);
        return;
    }
    if (button == mbRight || button == mbMiddle) SetQuickCapture(this);
    TrackPoint(x, y, true);
}

void TNoPaintSelector::MouseMove(TShiftState shift, int x, int y) {
    const bool canSlide = FOptions.Has(seCanSlide);
    const TWeakRef self(this);
    // Without seCanSlide, moving selects only while the right button drags, and a control of two
    // values doesn't track the move at all.
    if (canSlide || int64_t(Max()) - Min() > 1)
        TrackPoint(x, y, GetCaptureControl() == this && (shift.Has(ssRight) || canSlide));
    if (self) TCustomSelector::MouseMove(shift, x, y);
}

void TNoPaintSelector::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    ReleaseQuickCapture(this);
    TCustomSelector::MouseUp(button, shift, x, y);
}

bool TNoPaintSelector::DoMouseWheel(TShiftState shift, int wheelDelta, TPoint) {
    // While the mouse is captured the wheel is swallowed, so it can't change the value in the
    // middle of a drag.
    const int notch = GetCapture() ? 0 : WheelNotch(this, wheelDelta);
    if (notch == 0) return true;
    const int step = notch * (shift.Has(ssShift) ? 2 : 1);  // up is to the previous cell
    const TWeakRef self(this);
    SetValueEx(FValue - step, true);
    // Each notch is a finished gesture, even at the end of the range where the value stays.
    if (self && OnRelease) OnRelease(this);
    return true;
}

// ---- TPaintBoxSelector

void TPaintBoxSelector::Init() {
    TNoPaintSelector::Init();
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfPerRect | qfDIBOnly);
    QuickFont();
}

void TPaintBoxSelector::Resize() {
    const TWeakRef self(this);
    TNoPaintSelector::Resize();
    // The cells are derived from the size, so they are laid out again after each resize.
    if (self) UpdateCellLayout();
}

void TPaintBoxSelector::Paint() {
    if (!QuickCanvas().DIB) return;
    if (OnPaint) OnPaint(this);
    if (!OnPaintCell) return;
    const auto paintCell = [this](int index) {
        const TSelectorCell cell = GetCellInfo(index);
        OnPaintCell(this, index, cell.Light, cell.Rect);
    };
    // With seNoAutoMax, Max can lie beyond the grid. The product is taken in 64 bits, as it may
    // not fit an int.
    const int64_t last = std::min<int64_t>(Max(), int64_t(NumCols()) * NumRows() - 1);  // what lies in the grid
    for (int i = Min(); i <= last; i++)
        if (i != FValue) paintCell(i);
    paintCell(FValue);
}
