/*
 * Draws one row of a step pattern and lets the mouse edit it. A press clears the drag's anchor and
 * calls MouseMove itself, so that a click is just a drag that hasn't moved yet. The drag methods
 * write through SetStep, straight into the pattern, and tell whether a value has changed; that
 * decides about repainting and OnChange. Pattern must be set before the box is painted or clicked.
 * The row chosen with SetRow also selects the way of editing and painting.
 */
#include "tools/PatternRow.h"

#include <algorithm>
#include <cmath>
#include <utility>

void TPatternRowBox::SetRow(int row) {
    FRow = row;
    Invalidate();
}

TColor TPatternRowBox::RowColor(int row) {
    constexpr TColor colors[] = {0xFFFFFF, 0xFFFFFF, 0xFF9555, 0xAAFF55, 0x55FFBF, 0x5580FF};
    // The row isn't checked and must be 0 to 5.
    return colors[row];
}

// ---- Places

int TPatternRowBox::StepAt(int x) const {
    // Rounds down and not towards zero: an x of -1 has to give a negative step, or a drag beyond
    // the left edge would write the first one. Callers must expect steps outside of the pattern.
    return int(std::floor(double(x) * TSequencePattern::StepCount / std::max(Width(), 1)));
}

TRect TPatternRowBox::StepRect(int step) const {
    const int line = Metrics().LineWidth;
    return {StepLeft(step), line, StepLeft(step + 1) - line, Height() - line};
}

// The state and break rows are cut into Max + 1 bands of equal height. With a Max of 5 and 60
// pixels, 30 pixels down gives 3, and the topmost pixel would give 6 but is clamped to 5. The
// other rows run linearly from Max to 0. Places above or below the box give the nearest limit.
int TPatternRowBox::ValueAt(int y) const {
    const int most = PatternRows[size_t(FRow)].Max, line = Metrics().LineWidth, height = Height() - 2 * line;
    const double value = FRow > prBreak ? (1 - double(y - 1 - line) / (height - 1)) * most
                                        : std::floor((1 - double(y - line) / height) * (most + 1));
    return Round(std::clamp(value, 0.0, double(most)));
}

// ---- Editing

bool TPatternRowBox::SetStep(int step, int value) {
    // Steps outside are ignored, so a drag may leave the box.
    if (step < 0 || step >= TSequencePattern::StepCount) return false;
    return std::exchange(Pattern->Rows[size_t(FRow)][size_t(step)], value) != value;
}

void TPatternRowBox::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    TQuickPaintBox::MouseDown(button, shift, x, y);
    const int step = StepAt(x);
    if (button == mbMiddle || step < 0 || step >= TSequencePattern::StepCount) return;
    IsDragging = true;
    HasAnchor = false;
    const int states = PatternRows[prState].Max + 1;
    // With four states, adding 3 is one step back without a negative remainder: 0 becomes 3. The
    // state is fixed at the press, so that the whole drag paints the same one.
    if (FRow == prState) DraggedState = (Pattern->Rows[prState][size_t(step)] + (button == mbLeft ? 1 : 3)) % states;
    if (button == mbRight) SetCaptureControl(this);
    MouseMove(shift, x, y);
}

void TPatternRowBox::MouseMove(TShiftState shift, int x, int y) {
    TQuickPaintBox::MouseMove(shift, x, y);
    const int step = StepAt(x);
    if (IsDragging && (FRow == prState ? DragState(step) : DragValues(shift, step, y))) {
        Invalidate();
        if (OnChange) OnChange(this);
    }
    const bool isStep = step >= 0 && step < TSequencePattern::StepCount;
    if (OnShowHint)
        OnShowHint(this,
                   (isStep ? L"^^Step " + IntToStr(step + 1) : String(L"^^")) + L"^" + PatternRows[size_t(FRow)].Name);
}

void TPatternRowBox::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    IsDragging = false;
    SetCaptureControl(nullptr);
    TQuickPaintBox::MouseUp(button, shift, x, y);
}

// All steps from the last place of the mouse to this one.
bool TPatternRowBox::DragState(int step) {
    if (!std::exchange(HasAnchor, true)) AnchorStep = step;
    // The braces make minmax return copies. With two plain arguments it would return references,
    // and the next line would change the range before the loop runs.
    const auto [first, last] = std::minmax({AnchorStep, step});
    AnchorStep = step;
    bool isChanged = false;
    for (int i = first; i <= last; ++i) isChanged |= SetStep(i, DraggedState);
    return isChanged;
}

// With the left button the anchor follows the mouse, which draws freehand. Otherwise it stays at
// the press, and the line from there is drawn anew with each move.
bool TPatternRowBox::DragValues(TShiftState shift, int step, int y) {
    if (!std::exchange(HasAnchor, true)) {
        AnchorStep = step;
        AnchorY = y;
    }
    const bool isFree = shift.Has(ssLeft);
    if (isFree && shift.Has(ssShift)) step = AnchorStep;
    const auto [first, last] = std::minmax({AnchorStep, step});
    bool isChanged = false;
    for (int i = first; i <= last; ++i) {
        // The share of the way from the anchor: from step 2 at y 10 to step 6 at y 50, step 4 is
        // halfway and gets y 30. Within one step there is no way to divide by; freehand then takes
        // the mouse's height, a line the anchor's.
        const double part = step != AnchorStep ? double(i - AnchorStep) / (step - AnchorStep) : isFree ? 1 : 0;
        const int value = ValueAt(Round(AnchorY + part * (y - AnchorY)));
        isChanged |= SetStep(i, shift.Has(ssAlt) ? PatternRows[size_t(FRow)].Default : value);
    }
    if (isFree) {
        AnchorStep = step;
        AnchorY = y;
    }
    return isChanged;
}

// ---- Painting

constexpr TPixel Background(0x1C, 0x22, 0x26, 255), Cell(0x2D, 0x33, 0x37, 255), ActiveCell(0x5F, 0x68, 0x6D, 255);
constexpr TPixel Bar(0xD9, 0xDF, 0xE3, 255);

void TPatternRowBox::Paint() {
    TDIB& dib = *QuickCanvas().DIB;
    dib.FillRect({0, 0, Width(), Height()}, Background);
    for (int step = 0; step < TSequencePattern::StepCount; ++step) {
        if (FRow == prState)
            PaintState(dib, step);
        else if (FRow == prBreak)
            PaintBreak(dib, step);
        else
            PaintLevel(dib, step);
    }
}

void TPatternRowBox::PaintState(TDIB& dib, int step) const {
    const auto& states = Pattern->Rows[prState];
    const int state = states[size_t(step)];
    const TRect cell = StepRect(step);
    dib.FillRect(cell, state == ssOff ? Cell : ActiveCell);
    const bool comesTied = step > 0 && states[size_t(step) - 1] == ssStick;
    // An empty step still has something to draw after a tied one: the end of the tie.
    if (state == ssOff && !comesTied) return;
    const bool goesOn = state == ssStick && step + 1 < TSequencePattern::StepCount;
    const int line = Metrics().LineWidth, quarter = (cell.Right - cell.Left + line) / 4;
    TRect bar = {cell.Left + quarter, cell.Top + (cell.Bottom - cell.Top) / 4, cell.Right - quarter, 0};
    bar.Bottom = cell.Bottom - (bar.Top - cell.Top);
    if (comesTied) bar.Left = cell.Left;
    if (state == ssOff) bar.Right = cell.Left + quarter;  // the tie's end
    if (state == ssHold || state == ssStick) bar.Right = cell.Right - line;
    // Crosses the grid line and stops where the next cell begins, so that painting the next step
    // doesn't cover it. The last step has no neighbour and stays inside its cell.
    if (goesOn) bar.Right = cell.Right + line;
    dib.FillRoundRect(bar, Round(Metrics().ScaleF(2)), Bar, 256, !comesTied, !goesOn, !comesTied, !goesOn);
}

void TPatternRowBox::PaintBreak(TDIB& dib, int step) {
    constexpr int rows = 6;
    constexpr wchar_t firstGlyph = 0xF088;
    const TRect column = StepRect(step);
    const int height = column.Bottom - column.Top, line = Metrics().LineWidth;
    for (int i = 0; i < rows; ++i) {
        const bool isLit = Pattern->Rows[prBreak][size_t(step)] == rows - 1 - i;
        // Both edges are computed from the full height, which spreads the remainder: 62 pixels
        // give rows that begin at 0, 10, 20, 31, 41 and 51.
        TRect cell = {column.Left, column.Top + i * height / rows, column.Right,
                      column.Top + (i + 1) * height / rows - line};
        dib.FillRect(cell, isLit ? Bar : Cell);
        // The bottom row, value 0, has no glyph.
        if (i < rows - 1)
            dib.DrawText(QuickFont(), String(1, wchar_t(firstGlyph + i)), cell, QFT_Center | QFT_VCenterGlyphs,
                         isLit ? Background : ActiveCell, 256);
    }
}

void TPatternRowBox::PaintLevel(TDIB& dib, int step) const {
    const TRect cell = StepRect(step);
    const bool isOn = Pattern->Rows[prState][size_t(step)] != ssOff;
    dib.FillRect(cell, Cell);
    const int height = cell.Bottom - cell.Top;
    const auto yOf = [&](int value) { return cell.Top + Round((1 - double(value) / FullStep) * height); };
    // Attack fills up from the bottom; the other levels grow up or down from the middle.
    const int zero = yOf(FRow == prAttack ? 0 : MiddleStep);
    const auto [top, bottom] = std::minmax({zero, yOf(Pattern->Rows[size_t(FRow)][size_t(step)])});
    const TPixel color = OpaquePixelOf(RowColor(FRow));
    dib.FillRect({cell.Left, top, cell.Right, bottom}, color, isOn ? 200 : 64);
    const int line = Metrics().LineWidth, edge = yOf(Pattern->Rows[size_t(FRow)][size_t(step)]);
    // A level at the middle leaves a bar without height, so this line is what shows it. Clamping
    // keeps it inside the cell at the highest and lowest value; the cell must be at least one line
    // high for that.
    const int edgeTop = std::clamp(edge - line / 2, cell.Top, cell.Bottom - line);
    dib.FillRect({cell.Left, edgeTop, cell.Right, edgeTop + line}, color, isOn ? 256 : 128);
}
