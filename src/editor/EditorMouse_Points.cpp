// Gestures where a curve is edited: its points, the tensions between them, steps, and the phase of an LFO.
#include <algorithm>
#include <cmath>
#include <utility>

#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/Rects.h"
#include "core/WinTools.h"
#include "editor/EditorParts.h"
#include "graphics/QuickCursors.h"
#include "graphics/TouchTools.h"
#include "ui/EndlessDrag.h"
#include "vcl/Application.h"

// Turns presses and moves of the mouse over a curve into edits of the envelope. PointsMouseDown
// hit-tests first, and the resulting HotPoint, HotKind and HotPixel decide what the press does.
// PointDragging then carries the gesture over to PointsMouseMove, which picks the drag by HotKind;
// gestures without a point of their own run with HotPoint at -1. Drags of a point or a phase
// measure from DragRefTime, which moves on by what was really applied, so a remainder left by
// snapping stays pending. Changes are made inside a scoped TEditorEdit, after the undo step was
// saved or stored.
constexpr TCursor crPoints = 100, crSteps = 101, crPoint = 102, crTension = 103;

void RegisterEditorCursors() {
    CreateGlyphCursor(L'a', crPoints);
    CreateGlyphCursor(L'b', crSteps);
    CreateGlyphCursor(L'c', crPoint);
    CreateGlyphCursor(L'd', crTension);
}

void TEditorMouse::PointsMouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    HitTestPoints(x, y);
    const bool isBeside = HotPoint < 0, pulls = button == mbLeft && shift.Has(ssAlt) && isBeside && !Editor.StepMode;
    // Bit 1 stands for the time axis. Where it can zoom, the middle button, Alt with the left
    // button beside the points, and a press on a frozen editor move the view and never reach the
    // editing below.
    if (Editor.View->AxisZoomFlags() & 1 && (button == mbMiddle || pulls || Editor.Frozen)) {
        // A single middle press without a sample goes on to pan; the other cases are handed to the
        // scroll bar.
        if (button != mbMiddle || shift.Has(ssDouble) || Editor.Sample) return BeginScroll(Editor.TimeScroller, x, y);
        BeginPan(shift, x, y);
        return SetQuickCapture(Editor.EnvVisual);
    }
    if (Editor.Frozen) return FlashFreezeBtn();

    // HotKind is compared by its order in the enum. In step mode a press on a tension handle still
    // takes the other branch, so tensions can be dragged there too.
    if (Editor.StepMode && HotKind < HotIsTension) {
        BeginSteps(button, shift, x, y);
    } else {
        // The popup menu in PressPoint runs its own message loop, and a command chosen there may
        // destroy the editor. The lines after the check would then go through a dead Editor.
        const TWeakRef editor(&Editor);
        isBeside ? PressBesidePoints(button, shift, x, y) : PressPoint(button, shift, x, y);
        if (!editor) return;  // a menu was open
    }
    if (!PointDragging) return;
    // VCL controls capture the mouse by themselves for the left button; other buttons need it done
    // here, or the drag would end at the edge of the control.
    if (button != mbLeft) SetQuickCapture(Editor.EnvVisual);
    // Drawing steps, dragging a phase and a double tap that deletes set PointDragging too, but
    // have no hot point. Leaving here keeps the DragRefTime that a phase drag took from the mouse
    // itself.
    if (!HasHotPoint()) return;
    DragRefTime = Editor.View->PixelToTime(HotPixel.X);
    ShowPointStatus();
}

void TEditorMouse::PressBesidePoints(TMouseButton button, TShiftState shift, int x, int y) {
    // A double tap does what the right button does with a mouse: it adds a point.
    const bool isDoubleTap = button == mbLeft && shift.Has(ssDouble) && shift.Has(ssTouch);
    if (HotKind == LFOPhase && button == mbRight && shift.Has(ssAlt)) return ResetPhase();
    if (button == mbLeft && shift.Has(ssShift) && Editor.View->AxisZoomFlags()) return BeginPan(shift, x, y);
    // Double presses are left out so that a double tap on an LFO falls through to AddPoint.
    if (HotKind == LFOPhase && button == mbLeft && !shift.Has(ssDouble)) {
        BeginStep(L"change LFO phase", ufCurve);
        DragRefTime = Editor.View->PixelToTime(x);
        PointDragging = true;
        HidePoints();
        Editor.EnvVisual->SetCursor(crSizeWE);
    } else if (button == mbRight || isDoubleTap) {
        AddPoint(shift, x, y);
    }
}

void TEditorMouse::PressPoint(TMouseButton button, TShiftState shift, int x, int y) {
    const bool isTension = HotKind == HotIsTension, isDoubleTap = shift.Has(ssDouble) && shift.Has(ssTouch);
    if (button == mbLeft && isDoubleTap) {
        isTension ? ResetTension() : DeleteHotPoint();
        // Both calls leave HotPoint at -1, so PointsMouseMove finds a drag without a point and
        // returns.
        PointDragging = true;  // the rest of the tap does nothing
    } else if (button == mbRight) {
        if (isTension) return ResetTension();
        if (shift.Has(ssAlt)) return DeleteHotPoint();
        OpenPointMenu();
    } else if (button == mbLeft && shift.Has(ssAlt)) {
        if (isTension) return ResetTension();
        // Of the two Alt keys the right one deletes the point. With the left one the press has no
        // effect, and no drag begins either.
        if (IsKeyDown(VK_RMENU)) DeleteHotPoint();
    } else if (button == mbLeft) {
        BeginPointDrag(shift, x, y);
    }
}

void TEditorMouse::PointsMouseMove(TShiftState shift, int x, int y) {
    if (Editor.Frozen) return ShowReadout(x);
    if (!PointDragging) {
        // Another gesture, such as a pan, owns the mouse, so the hot point and the status text
        // stay as they are.
        if (DragState != NotDragging) return;
        HitTestPoints(x, y);
        if (HasHotPoint()) return ShowPointStatus();
        return Editor.SetStatusText(
            Editor.View->PointText({}, Editor.View->PixelToTime(x), Editor.View->PixelToLevel(y)));
    }
    // Steps and the phase come before the check of the hot point, since both run with HotPoint at
    // -1.
    if (HotKind >= DrawingSteps) return DrawSteps(shift, x, y);
    if (HotKind == LFOPhase) return DragPhase(shift, x);
    if (!HasHotPoint()) return;
    // Invalidates the old place of the point before the drag and the new place after it. With one
    // of the two missing, remains of the curve would stay on screen.
    RepaintAroundHotPoint();
    if (HotKind == HotIsTension)
        DragTension(shift);
    else
        DragPoint(shift, x, y);
    // Asked again after the edit, because the repaint reads HeldPoint, which checks no index.
    if (!HasHotPoint()) return;
    RepaintAroundHotPoint();
    ShowPointStatus();
}

// What a dragged point changes: the segments up to its second neighbours, since smooth ones follow theirs, and the
// lines through it. Envelopes and LFOs have sections and waves that reach further.
void TEditorMouse::RepaintAroundHotPoint() {
    if (!dynamic_cast<const TMMap*>(Editor.Envelope)) return Editor.Repaint();
    constexpr int reach = 32;  // of a point's rings and glow
    const int width = Editor.EnvVisual->Width(), height = Editor.EnvVisual->Height();
    // The neighbours of the first and last points may not exist, so the index is clamped: for
    // HotPoint 0, column(-2) gives the column of point 0. The envelope must have a point, or the
    // upper bound would be -1.
    const auto column = [&](int point) {
        return Editor.View->TimeToPixel(Editor.Envelope->PointTime(std::clamp(point, 0, Editor.Envelope->Count() - 1)));
    };
    // The column is clamped to the control before the reach is added, which keeps far-off points
    // from giving huge coordinates. In a control 800 wide, a neighbour at 5000 gives 800 + 32 on
    // the right.
    const int left = std::clamp(column(HotPoint - 2), 0, width) - reach;
    // With Slide the later points move along, so everything up to the right edge changes.
    const int right = Editor.Slide ? width : std::clamp(column(HotPoint + 2), 0, width) + reach;
    Editor.EnvVisual->InvalidateRect({left, 0, right, height});
    const int row = Editor.View->LevelToPixel(HeldPoint().Value);
    // The bottom of a rectangle is exclusive: for row 100 this covers rows 98 to 102 across the
    // full width.
    Editor.EnvVisual->InvalidateRect({0, row - 2, width, row + 3});
}

// ---- What is below the mouse

void TEditorMouse::HitTestPoints(int x, int y) {
    HotPoint = -1;
    HotKind = HotIsPoint;
    if (!Editor.Envelope) return;
    std::span points = Editor.Painter->VisPoints();
    points = points.first(std::min(points.size(), Editor.Envelope->Points.size()));  // an undo may have removed some
    // Taking off almost a half before rounding cuts fractions but keeps whole numbers: 8 * 1.1 =
    // 8.8 becomes 8.3 and so 8, while 8 * 1.25 = 10 becomes just over 9.5 and so 10.
    const int radius = Round((InputDeviceType == 2 ? 20 : 8) * Editor.EnvVisual->Metrics().ScaleFactor - 0.49999997);
    const TPointHit hit = FindPointAt(points, x, y, radius, !Editor.StepMode, !Editor.StepMode || Editor.Snap);
    TCursor cursor = Editor.StepMode ? crSteps : crPoints;
    if (hit.Point >= 0) {
        HotPoint = hit.Point;
        HotKind = hit.IsHandle ? HotIsTension : HotIsPoint;
        const TMEnvVisPoint& point = points[size_t(HotPoint)];
        // A point counts from its painted centre, to which the pointer is later moved; a handle
        // counts from where the mouse is.
        HotPixel = hit.IsHandle ? TPoint{x, y} : TPoint{Round(point.X), Round(point.Y)};
        cursor = hit.IsHandle ? crTension : crPoint;
    } else if (Editor.EditMode == emLFO && !points.empty()) {
        HotKind = LFOPhase;
    }
    if (!Editor.Frozen) Editor.EnvVisual->SetCursor(cursor);
}

// HotPoint outlives the hit test, and the envelope may lose points in the meantime, so the index
// is checked against the present count.
bool TEditorMouse::HasHotPoint() const {
    return Editor.Envelope && HotPoint >= 0 && HotPoint < Editor.Envelope->Count();
}

// Checks nothing itself. Callers ask HasHotPoint first, or have just hit or inserted the point.
TMEnvPoint& TEditorMouse::HeldPoint() const {
    return Editor.Envelope->Points[size_t(HotPoint)];
}

double TEditorMouse::LevelAt(int y) const {
    return std::clamp(Editor.View->PixelToLevel(y), Editor.Envelope->MinValue, Editor.Envelope->MaxValue);
}

void TEditorMouse::ShowPointStatus() {
    if (!HasHotPoint()) return;
    const TCustomMEnvelope& envelope = *Editor.Envelope;
    // A tension is stored at the point where its segment ends, and the text counts points from 1:
    // HotPoint 2 reads "Point 2 to 3".
    if (HotKind == HotIsTension)
        return Editor.SetStatusText(L"^^" + envelope.TensionText(HotPoint) + L"^Point " + IntToStr(HotPoint) + L" to " +
                                    IntToStr(HotPoint + 1) + L" tension");
    const String prefix = L"Point " + IntToStr(HotPoint + 1) + L"/" + IntToStr(envelope.Count()) + L": ";
    Editor.SetStatusText(Editor.View->PointText(prefix, envelope.PointTime(HotPoint), HeldPoint().Value));
}

void TEditorMouse::ShowReadout(int x) {
    const double time = float(std::clamp(Editor.View->PixelToTime(x), 0.0, Editor.View->TotalTime));
    // Bipolar values are shifted by half before they are turned into text: -0.25 is passed on as
    // 0.25.
    const double out = Editor.Envelope->ValueAt(time) + (Editor.View->BipolarLevels ? 0.5 : 0);
    Editor.SetStatusText(L"^^In: " + Editor.View->ValueText(axTime, time) + L" out: " +
                         Editor.View->ValueText(axLevel, out) + L"^");
}

// ---- Drawing steps

void TEditorMouse::BeginSteps(TMouseButton button, TShiftState shift, int x, int y) {
    // Saved at the press, unlike in the drags, because DrawSteps below changes the curve at once.
    // A mere click thus sets or erases a step.
    Editor.Undo->SaveEnvUndo(L"step editing");
    StepPen = {};
    // Also makes PointsMouseDown return before it looks for a point to drag.
    HotPoint = -1;
    HotKind = button == mbLeft ? DrawingSteps : ErasingSteps;
    PointDragging = true;
    if (HotKind == DrawingSteps && !Editor.Snap) HidePoints();
    DrawSteps(shift, x, y);
    Editor.View->SetDraftSpectrum(true);
}

void TEditorMouse::DrawSteps(TShiftState shift, int x, int y) {
    if (Editor.Envelope->Points.empty()) return;
    // Shift draws pulses: the hold shape without tension, whatever shape and tension are current.
    const bool isPulse = shift.Has(ssShift);
    StepPen.Erases = HotKind == ErasingSteps;
    StepPen.Snaps = Editor.View->IsSnapActive(shift);
    StepPen.SetsShape = Editor.Snap;
    StepPen.Tension = isPulse ? 0 : Editor.CurrentTension;
    StepPen.Shape = isPulse ? uint8_t(esHold) : Editor.CurrentShape;
    {
        // The block closes the edit before Update paints, so the stroke keeps up with the mouse
        // and shows the finished change.
        const TEditorEdit edit(Editor, MEUpdate_Points);
        StepPen.MoveTo(*Editor.Envelope, *Editor.View, x, LevelAt(y));
    }
    Editor.EnvVisual->Update();
}

// What was drawn keeps only the points that it needs.
void TEditorMouse::EndSteps(TShiftState shift) {
    // Takes the pen and resets it in one go, so that the early returns below leave no old range
    // behind for the next stroke.
    const TStepPen pen = std::exchange(StepPen, {});
    if (!PointDragging || HotKind < DrawingSteps || pen.From > pen.To || !Editor.Envelope) return;
    // With Snap on, holding Ctrl at the end keeps all points that were drawn.
    if (Editor.Snap && shift.Has(ssCtrl)) return;
    const TEditorEdit edit(Editor, MEUpdate_Points);
    const bool isExact = Editor.View->IsSnapActive(shift);
    // An active snap passes 2^-24, about 0.00000006, instead of 1/512, about 0.002, so just points
    // that make practically no difference are dropped and snapped edges stay exact.
    Editor.Envelope->Decimate(isExact ? 1.0f / (1 << 24) : 1.0f / 512, pen.From, pen.To);
}

// ---- Points

void TEditorMouse::AddPoint(TShiftState shift, int x, int y) {
    Editor.Undo->SaveEnvUndo(L"add point");
    TCustomMEnvelope& envelope = *Editor.Envelope;
    double time = Editor.View->PixelToTime(x), value = LevelAt(y);
    bool isOnCurve = false;
    if (Editor.View->IsSnapActive(shift)) {
        value = Editor.View->SnapToAxisStep(axLevel, value);
        time = Editor.View->SnapTime(time, shift);
    } else {
        constexpr double nearCurve = 7.5;  // pixels
        // Values of points include Offset while ValueAt does not, so it is added before the two
        // are compared.
        const double curve = envelope.ValueAt(time) + envelope.Offset;
        // Measured in pixels, so the pull of the curve feels the same at each zoom. If a level of
        // 1 is 300 pixels high, a distance of 0.02 is 6 pixels and snaps to the curve; 0.03 is 9
        // and does not.
        isOnCurve = std::fabs(Editor.View->LevelToPixelLength(value - curve)) < nearCurve;
        if (isOnCurve) value = curve;
    }
    {
        const TEditorEdit edit(Editor, MEUpdate_Points);
        // InsertPoint tells the index that the point got, and HeldPoint refers to the new point
        // from here on. Prepare comes last, when tension and shape are set.
        HotPoint = envelope.InsertPoint(time, float(value), 0, false);
        HeldPoint().Tension = Editor.CurrentTension;
        HeldPoint().Shape = Editor.CurrentShape;
        envelope.Prepare();
    }
    HotKind = HotIsPoint;
    // Read back from the envelope, since snapping or the curve may have put the point elsewhere
    // than at x and y.
    HotPixel = {Editor.View->TimeToPixel(envelope.PointTime(HotPoint)), Editor.View->LevelToPixel(HeldPoint().Value)};
    PointDragging = true;
    PlacePointer(HotPixel);
    if (isOnCurve) {
        Editor.EnvVisual->Update();
        // Ends the gesture with a mouse-up of its own, so the same press cannot drag the point off
        // the curve again.
        return EnvVisualMouseUp(nullptr, mbRight, shift, HotPixel.X, HotPixel.Y);
    }
    Editor.EnvVisual->SetCursor(crPoint);
    Editor.View->SetDraftSpectrum(true);
}

// Works without a press, hence the new hit test at the cursor. It also returns true during a drag
// and over a tension handle, where nothing is deleted; false means that the mouse is outside or
// over no point.
bool TEditorMouse::DeletePoint() {
    if (PointDragging) return true;
    const TPoint mouse = Editor.EnvVisual->ScreenToClient(::Mouse->CursorPos());
    if (!PtInRectEx(Editor.EnvVisual->GetClientRect(), mouse)) return false;
    HitTestPoints(mouse.X, mouse.Y);
    if (!HasHotPoint()) return false;
    if (HotKind == HotIsPoint) DeleteHotPoint();
    return true;
}

void TEditorMouse::DeleteHotPoint() {
    // HotPoint is cleared even if the envelope refuses the deletion. The check comes before the
    // undo step, so a refusal leaves no empty step.
    const int point = std::exchange(HotPoint, -1);
    if (!Editor.Envelope->CanDeletePoint(point)) return;
    Editor.Undo->SaveEnvUndo(L"delete point");
    const TEditorEdit edit(Editor, MEUpdate_Points);
    Editor.Envelope->DeletePoint(point);
}

void TEditorMouse::ResetTension() {
    Editor.Undo->SaveEnvUndo(L"default tension");
    {
        const TEditorEdit edit(Editor, MEUpdate_Tensions);
        // The current tension is reset as well, so points added next start without tension too.
        Editor.CurrentTension = HeldPoint().Tension = 0;
        Editor.Envelope->Prepare();
    }
    // The status needs HotPoint and must be shown before it is cleared.
    ShowPointStatus();
    HotPoint = -1;
}

void TEditorMouse::OpenPointMenu() {
    Editor.Envelopes->MenuPoint = HotPoint;
    const TPoint p = Editor.EnvVisual->ClientToScreen(HotPixel);
    const TWeakRef editor(&Editor);
    RunQuickPopupMenu(Editor.Menus->PointMenu, p.X + 2, p.Y + 2, Editor.EnvVisual);
    if (!editor) return;
    const TPoint mouse = Editor.EnvVisual->ScreenToClient(::Mouse->CursorPos());
    // The mouse has moved during the menu. The test brings the cursor up to date, and the point it
    // may find is dropped at once.
    HitTestPoints(mouse.X, mouse.Y);
    HotPoint = -1;
}

void TEditorMouse::BeginPointDrag(TShiftState shift, int x, int y) {
    if (!HasHotPoint()) return;
    if (HotKind == HotIsTension) {
        BeginStep(L"move tension", ufCurve);
        // If the endless drag does not start, PointDragging stays false and moves go on as plain
        // hovering.
        if (!BeginEndlessDrag(Editor.EnvVisual, Editor.EnvVisual->ClientToScreen({x, y}), shift)) return;
        EndlessDragGain = std::min(EndlessDragGain, 2);
        TensionSideways = 0;
        // DragTension adds to CurrentTension, so it has to start from the tension of this point.
        Editor.CurrentTension = HeldPoint().Tension;
        PointDragging = true;
    } else {
        BeginStep(L"move point", ufCurve);
        PointDragging = true;
        DragRefTime = Editor.View->PixelToTime(HotPixel.X);
        // Puts the pointer on the centre of the point. DragRefTime is taken from the same pixel,
        // so the point does not jump at the first move.
        PlacePointer(HotPixel);
        RestPoint = HotPixel;
        Editor.Repaint();
    }
    Editor.View->SetDraftSpectrum(true);
}

// Shift keeps the value and Ctrl the time; both together move freely.
void TEditorMouse::DragPoint(TShiftState shift, int x, int y) {
    if (IsResting(x, y)) return;
    UpdateAutoScroll(x, y);
    const bool isShift = shift.Has(ssShift), isCtrl = shift.Has(ssCtrl), isFree = isShift && isCtrl;
    const bool snaps = !isFree && Editor.View->IsSnapActive(shift);
    double moved = 0, value = HeldPoint().Value;
    if (!isCtrl || isFree) {
        moved = Editor.View->PixelToTime(x) - DragRefTime;
        const double time = Editor.Envelope->PointTime(HotPoint);
        // Snaps the time where the point would land, not the distance. With a grid of 0.5, a point
        // at 1.9 moved by 0.2 would reach 2.1, snaps to 2.0 and is moved by 0.1.
        if (snaps) moved = Editor.View->SnapTime(time + moved, shift) - time;
    }
    if (!isShift || isFree) {
        value = LevelAt(y);
        if (snaps) value = Editor.View->SnapToAxisStep(axLevel, value);
    }
    // Without a change neither an undo step nor an edit arises.
    if (moved == 0 && float(value) == HeldPoint().Value) return;
    StoreStep();
    const TEditorEdit edit(Editor, MEUpdate_Points, false);
    const double oldDelta = HeldPoint().Delta;
    Editor.Envelope->SetPoint(HotPoint, oldDelta + moved, float(value), Editor.Slide);
    // Moves on by what SetPoint really granted. If 0.5 was asked for and 0.2 given, 0.3 stays
    // pending, and the point waits until the mouse comes back to it.
    DragRefTime += HeldPoint().Delta - oldDelta;
}

void TEditorMouse::DragTension(TShiftState shift) {
    EndlessDragMove();
    const double scale = Editor.EnvVisual->Metrics().ScaleFactor;
    // The first point has no segment before it and counts as rising.
    const bool isFalling = HotPoint > 0 && Editor.Envelope->Points[size_t(HotPoint) - 1].Value > HeldPoint().Value;
    if (EndlessDragMode.Has(ssTouch) || EndlessDragMode.Has(ssPen)) TensionSideways += EndlessDragDelta.X / scale;
    Editor.CurrentTension +=
        float(TensionStep(EndlessDragDelta.Y, scale, isFalling, shift.Has(ssCtrl), TensionSideways));
    Editor.CurrentShape = HeldPoint().Shape;
    // The point gets a clamped copy while the sum runs on: from 1.3, a step of -0.2 gives 1.1, and
    // the point stays at 1.
    const float tension = std::clamp(Editor.CurrentTension, -1.0f, 1.0f);
    if (tension == HeldPoint().Tension) return;
    StoreStep();
    const TEditorEdit edit(Editor, MEUpdate_Tensions, false);
    HeldPoint().Tension = tension;
    Editor.Envelope->Prepare();
}

// ---- Phase of an LFO

void TEditorMouse::ResetPhase() {
    auto* const lfo = dynamic_cast<TMLFO*>(Editor.Envelope);
    if (!lfo) return;
    Editor.Undo->SaveEnvUndo(L"change LFO phase");
    {
        const TEditorEdit edit(Editor, MEUpdate_Points);
        lfo->SetStartPhase(0);
        lfo->Prepare();
    }
    Editor.EnvVisual->Update();
}

// The wave stays below the mouse.
void TEditorMouse::DragPhase(TShiftState shift, int x) {
    auto* const lfo = dynamic_cast<TMLFO*>(Editor.Envelope);
    if (!lfo) return;
    // Phase per pixel, where an increment of 2^32 counts as 1.
    const double perPixel = lfo->SpeedToPhaseInc(Editor.View->TimePerPixel) / 4294967296.0;
    if (!(perPixel > 0)) return;  // it stands still
    // Turns the way of the mouse into pixels and then into phase: 40 pixels at 0.01 each give 0.4.
    // An active snap makes that 3/8 = 0.375.
    double change = (Editor.View->PixelToTime(x) - DragRefTime) * Editor.View->PixelsPerTime * perPixel;
    if (Editor.View->IsSnapActive(shift)) change = std::nearbyint(change * 8) / 8;
    if (change == 0) return;
    StoreStep();
    const TEditorEdit edit(Editor, MEUpdate_Points);
    // Moving to the right lowers the start phase, which shifts the wave to the right.
    lfo->SetStartPhase(lfo->GetStartPhase() - change);
    lfo->Prepare();
    // Advances by the applied change alone: 0.375 at 0.01 per pixel is 37.5 of the 40 pixels, and
    // the other 2.5 count towards the next step. The division relies on perPixel being above 0.
    DragRefTime += change / perPixel * Editor.View->TimePerPixel;
}
