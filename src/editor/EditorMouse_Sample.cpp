// Gestures over a sample: selecting, dragging regions, tuning the tempo.
#include <algorithm>
#include <cmath>

#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/Rects.h"
#include "core/StoredText.h"
#include "core/WinTools.h"
#include "editor/EditorParts.h"
#include "ui/EndlessDrag.h"

// Turns mouse input over a sample into selections, moved regions and a tuned tempo.
// SampleMouseDown hit-tests the regions and starts a gesture, which notes its origin and sets
// DragState; SampleMouseMove then continues by that state. AnchorTime is shared, but its meaning
// depends on the gesture: the fixed end of a selection, the old start of a moved one, the distance
// from mouse to region edge, or the beat taken while tuning. It must therefore be set after a zoom
// or a change of the time base, and before the first move is handled.
constexpr auto SelectionAndRegions = TMEUpdate(MEUpdate_Selection | MEUpdate_Regions);

void TEditorMouse::SampleMouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    if (button == mbLeft && Editor.Sample->IsEmpty()) {
        SetCaptureControl(nullptr);  // a dialog follows
        return Editor.Files->LoadSampleMenuClick(Editor.Menus->LoadSampleMenu);
    }
    const bool isLeft = button == mbLeft, isMarked = shift.Has(ssCtrl) || shift.Has(ssDouble);
    // A frozen editor lets presses scroll and do nothing else. These cases come before the hit
    // test, so they work on top of regions too.
    if (button == mbMiddle || (isLeft && shift.Has(ssAlt)) || Editor.Frozen) {
        const bool vertical = (shift.Has(ssShift) || shift.Has(ssDouble)) && Editor.View->AxisZoomFlags() & 2;
        return BeginScroll(vertical ? Editor.LevelScroller : Editor.TimeScroller, x, y);
    }
    HitTestRegions(x, y);
    const bool isOnRegion = HotRegion != NoRegion;
    if (button == mbRight) {
        const TPoint p = Editor.EnvVisual->ClientToScreen({x, y});
        RunQuickPopupMenu(isOnRegion ? Editor.Menus->RegionMenu : Editor.Menus->WAVOptionsMenu, p.X, p.Y,
                          Editor.EnvVisual);
        return;  // the editor may be gone
    }
    if (!isLeft) return;
    // On a region, Ctrl or a double press selects it, and a plain press drags the edge that was
    // hit.
    if (isOnRegion) return isMarked ? ToggleRegionSelection() : BeginRegionDrag(x, y);
    if (!shift.Has(ssShift)) return BeginSelecting(shift, x, y);
    // From here on Shift is held. The right Shift key is asked first and so wins over Ctrl and a
    // double press; what is left over pans.
    if (IsKeyDown(VK_RSHIFT)) return BeginTempoTuning(x, y);
    if (isMarked && Editor.HasSelection()) return BeginMovingSelection(x, y);
    BeginPan(shift, x, y);
}

void TEditorMouse::SampleMouseMove(TShiftState shift, int x, int y) {
    // States of panning and zooming match no case, so nothing is selected or dragged during them.
    switch (DragState) {
        case NotDragging:
            HitTestRegions(x, y);
            if (HotRegion != NoRegion) return ShowRegionStatus();
            return Editor.SetStatusText(
                Editor.View->PointText({}, Editor.View->PixelToTime(x), Editor.View->PixelToLevel(y)));
        case Selecting:
            UpdateAutoScroll(x, y);
            return Select(shift, x);
        case MovingSelection:
            return MoveSelection(shift, x);
        case DraggingRegion:
        case DraggingRegionClosely:
            // Regions wait until the mouse has left the place of the press, so a click does not
            // shift an edge.
            if (!IsResting(x, y)) DragRegion(shift, x);
            return;
        case TuningTempo:
            return TuneTempo(x);
    }
}

// ---- What is below the mouse

void TEditorMouse::HitTestRegions(int x, int y) {
    HotRegion = NoRegion;
    TCursor cursor = Editor.Frozen ? crCross : crDefault;
    float best = 1e9f;
    const auto test = [&](const TRect& rect, int index, bool isEnd) {
        if (rect == TWAVVisRegion::None) return;
        // Widens the handle by 4 pixels at the sides and 3 above and below. As Right is exclusive,
        // a handle from 10 to 20 is hit from x = 6 to 24.
        if (x < rect.Left - 4 || x >= rect.Right + 5 || y < rect.Top - 3 || y >= rect.Bottom + 4) return;
        const float distance = DistanceToRect(x, y, rect);
        // On a tie the later handle wins: the end over the start of the same region, and a later
        // region over an earlier one.
        if (distance > best) return;
        best = distance;
        HotRegion = index;
        HotRegionEnd = isEnd;
        cursor = crHandPoint;
    };
    // When regions are locked, not allowed or the editor is frozen, HotRegion stays NoRegion, so a
    // press behaves as on the bare sample.
    if (Editor.Sample && Editor.AllowRegions && !Editor.Frozen && !Editor.RegionsLocked)
        for (const TWAVVisRegion& region : Editor.Painter->VisRegions()) {
            // The painter's list may still hold regions that the sample no longer has.
            if (!Editor.Sample->IsRegionIndexValid(region.Index)) continue;
            test(region.StartRect, region.Index, false);
            test(region.EndRect, region.Index, true);
        }
    Editor.EnvVisual->SetCursor(cursor);
}

void TEditorMouse::ShowRegionStatus() {
    const TWAVRegion& region = *Editor.Sample->GetRegion(HotRegion);
    String title = TextToString(Editor.Sample->GetRegionName(HotRegion));
    if (region.KeyNum >= 0) title = NoteText(region.KeyNum) + L" - " + title;
    String detail = TextToString(region.Info);
    if (detail.empty()) {
        // Without an info text the times are shown. SampleEnd is the last frame that belongs to
        // the region, so the end is one later: frames 100 to 199 end at the time of frame 200. A
        // marker has no length and shows its start alone.
        detail = Editor.View->ValueText(axTime, Editor.View->SamplesToTime(region.SampleStart));
        if (!region.IsMarker())
            detail +=
                L" to " + Editor.View->ValueText(axTime, Editor.View->SamplesToTime(double(region.SampleEnd) + 1));
    }
    Editor.SetStatusText(L"^^" + title + L"^" + detail);
}

// ---- The selection

void TEditorMouse::ChangeSelection(double a, double b) {
    StoreStep();
    {
        const TEditorEdit edit(Editor, MEUpdate_Selection);
        Editor.SetSelection(a, b);
    }
    Editor.ShowSelectionStatus();
}

void TEditorMouse::BeginSelecting(TShiftState shift, int x, int y) {
    BeginStep(L"select", ufView);
    const double time = Editor.View->PixelToTime(x);
    const bool startsAnew = shift.Has(ssCtrl) || shift.Has(ssDouble) || !Editor.HasSelection();
    // A double tap of a finger removes the selection. DragState is not set yet, so the rest of the
    // tap selects nothing.
    if (shift.Has(ssDouble) && shift.Has(ssTouch) && Editor.HasSelection()) return ChangeSelection(-1, -1);
    DragState = Selecting;
    if (startsAnew)
        AnchorTime = std::clamp(Editor.View->SnapTime(time, shift), 0.0, Editor.View->TotalTime);
    else  // the end that is nearer comes here
        AnchorTime =
            std::fabs(time - Editor.SelStart) > std::fabs(time - Editor.SelEnd) ? Editor.SelStart : Editor.SelEnd;
    // Handles the press like a first move, so the selection reacts before the mouse has moved.
    SampleMouseMove(shift, x, y);
}

void TEditorMouse::Select(TShiftState shift, int x) {
    // Clamped after snapping, since the nearest grid line can lie outside the sample.
    const double time =
        std::clamp(Editor.View->SnapTime(Editor.View->PixelToTime(x), shift), 0.0, Editor.View->TotalTime);
    // A plain click without a selection leaves no empty selection behind and no undo step.
    if (time == AnchorTime && !Editor.HasSelection() && !shift.Has(ssCtrl) && !shift.Has(ssDouble)) return;
    ChangeSelection(AnchorTime, time);
}

void TEditorMouse::BeginMovingSelection(int x, int y) {
    BeginStep(L"shift selection", ufView);
    DragState = MovingSelection;
    AnchorTime = Editor.SelStart;
    AnchorPoint = {x, y};
    ShowPanCursor();
}

// It moves by whole steps, and so keeps its place between them.
void TEditorMouse::MoveSelection(TShiftState shift, int x) {
    if (!Editor.HasSelection()) return;
    // Measured from the press each time instead of being summed up, so rounding and snapping
    // cannot add up.
    double moved = (x - AnchorPoint.X) * Editor.View->TimePerPixel;
    const double offset = Editor.SnapKind == 4 ? 0 : Editor.View->Axes[axTime].GridOffset;
    // SnapTime works on a grid that starts at GridOffset. Adding the offset first and taking it
    // off again snaps the distance instead of the place: with a grid of 1 and an offset of 0.25,
    // 1.1 becomes 1.35, snaps to 1.25 and gives 1.
    if (Editor.SnapKind % 2 == 0) moved = Editor.View->SnapTime(moved + offset, shift) - offset;
    const double length = Editor.SelEnd - Editor.SelStart;
    // The maximum with 0 keeps the upper bound from falling below the lower one, which std::clamp
    // does not permit, when the selection is longer than the sample.
    const double start = std::clamp(AnchorTime + moved, 0.0, std::max(Editor.View->TotalTime - length, 0.0));
    ChangeSelection(start, start + length);
}

void TEditorMouse::ToggleRegionSelection() {
    const double start = Editor.View->SamplesToTime(Editor.Sample->GetRegion(HotRegion)->SampleStart);
    const double end = Editor.View->SamplesToTime(Editor.Sample->GetRegionEnd(HotRegion) + 1.0);
    // Compared exactly, as selecting the region below hands over these very numbers.
    const bool isSelected = Editor.SelStart == start && Editor.SelEnd == end;
    const String name = TextToString(Editor.Sample->GetRegionName(HotRegion));
    BeginStep((isSelected ? L"deselect " : L"select ") + name, ufView);
    if (isSelected)
        ChangeSelection(-1, -1);
    else
        ChangeSelection(start, end);
    Editor.View->ScrollSelectionIntoView(true);
}

// ---- Regions

void TEditorMouse::BeginRegionDrag(int x, int y) {
    BeginStep(L"move " + TextToString(Editor.Sample->GetRegionName(HotRegion)), ufProperties | ufSelection);
    const TWAVRegion& region = *Editor.Sample->GetRegion(HotRegion);
    // A marker has no end of its own, so taking its end moves the start.
    HotRegionEnd = HotRegionEnd && !region.IsMarker();
    const double edge = Editor.View->SamplesToTime(HotRegionEnd ? region.SampleEnd + 1.0 : region.SampleStart);
    const bool isClose = IsKeyDown(VK_RSHIFT);
    // The zoom has to come before AnchorTime is set, because it changes the time that lies below
    // pixel x.
    if (isClose) ZoomInAround(edge);
    DragState = isClose ? DraggingRegionClosely : DraggingRegion;
    // Keeps the distance between mouse and edge, so an edge taken a few pixels off does not jump
    // to the mouse.
    AnchorTime = Editor.View->PixelToTime(x) - edge;
    RestPoint = {x, y};
    Editor.View->SetDraftSpectrum(true);
}

// One pixel for each frame. The time stays where it is.
void TEditorMouse::ZoomInAround(double time) {
    const TQuickScroller& bar = *Editor.TimeScroller;
    // Keeps the range shown so far, before ZoomTo replaces it.
    SavedViewStart = bar.Position();
    SavedViewEnd = SavedViewStart + bar.SelLength();
    const double span = Editor.View->SamplesToTime(Editor.EnvVisual->Width());
    // The share of the view that lies to the left of the time. In a view from 10 to 20, time 12
    // has 0.2; with a new span of 1 the view becomes 11.8 to 12.8, and 12 is again at 0.2.
    const double place = std::clamp((time - SavedViewStart) / bar.SelLength(), 0.0, 1.0);
    Editor.View->ZoomTo(time - place * span, time + (1 - place) * span);
    // The smooth scrolling is stopped here because BeginRegionDrag converts a pixel to a time
    // right afterwards.
    Editor.TimeScroller->StopSmoothing(true);
}

void TEditorMouse::DragRegion(TShiftState shift, int x) {
    TWAVSample& sample = *Editor.Sample;
    if (!sample.IsRegionIndexValid(HotRegion)) return;
    const double time = Editor.View->SnapTime(Editor.View->PixelToTime(x) - AnchorTime, shift);
    // Length itself is allowed, since the end of a region is given as the frame after its last
    // one.
    const int frame = Round(std::clamp(Editor.View->TimeToSamples(time), 0.0, double(sample.Length)));
    const auto startTime = [&](int i) { return Editor.View->SamplesToTime(sample.GetRegion(i)->SampleStart); };
    const auto endTime = [&](int i) { return Editor.View->SamplesToTime(sample.GetRegion(i)->SampleEnd + 1.0); };

    // A selection between edges of regions goes with them. It may begin and end within a frame.
    int first = NoRegion, last = NoRegion, selFirst, selLast;
    const auto look = [&](int i) {
        if (first == NoRegion && sample.GetRegion(i)->SampleStart == selFirst) first = i;
        if (last == NoRegion && sample.GetRegion(i)->SampleEnd == selLast) last = i;
    };
    // Has to happen before the edges move, as it compares them with the old selection. The dragged
    // region is asked first and so goes before others that share its edge; the loop then takes the
    // first match.
    if (Editor.GetSelectionFrames(selFirst, selLast)) {
        look(HotRegion);
        for (int i = LoopIndex; i < sample.RegionCount(); i++) look(i);
    }

    StoreStep();
    const TEditorEdit edit(Editor, SelectionAndRegions);
    // A close drag begins with the right Shift key held, so Shift can mean the whole region in an
    // ordinary drag alone.
    const TRegionDrag drag = {.Region = HotRegion,
                              .IsEnd = HotRegionEnd,
                              .Slide = Editor.Slide,
                              .Whole = shift.Has(ssShift) && DragState == DraggingRegion,
                              .OnlyEdge = DragState == DraggingRegionClosely};
    if (DragRegionEdge(sample, drag, frame)) RegionsChanged = true;
    // The times are read from the moved edges. An end of the selection that matched no region
    // keeps its exact time, which would be lost by rounding it to a frame.
    if (first != NoRegion || last != NoRegion)
        Editor.SetSelection(first != NoRegion ? startTime(first) : Editor.SelStart,
                            last != NoRegion ? endTime(last) : Editor.SelEnd);
    // Scrolls by where the edge is now, not by the mouse, since the two can differ through
    // snapping and the anchor. INT_MAX leaves the vertical direction untouched.
    UpdateAutoScroll(Editor.View->TimeToPixel(HotRegionEnd ? endTime(HotRegion) : startTime(HotRegion)), INT_MAX);
    // Sorting may renumber the regions, and first, last and HotRegion are indices, so it comes
    // after their last use.
    sample.SortRegions(HotRegion);
}

// ---- Tempo

void TEditorMouse::SetSampleTempo(double tempo, int flags) {
    TWAVSample& sample = *Editor.Sample;
    // An unchanged tempo ends here before the bar is selected too. stAlways gets past this when
    // just the selection is wanted.
    if (!(flags & stAlways) && sample.IsLoop && sample.Tempo == tempo) return;
    const TEditorEdit edit(Editor, MEUpdate_Format | MEUpdate_Selection);
    Editor.View->ChangeTimeBase([&] { sample.SetTempo(tempo, true); });
    if (!(flags & stSelectBar)) return;
    constexpr double bar = 4;
    // Finds the start of the bar that holds the beat: for beat 6, 6 / 4 - 0.5 = 1 gives 4; for
    // beat 9, 1.75 rounds to 2 and gives 8. The grid offset then turns this into a time on the
    // axis.
    const double barStart = std::round(AnchorTime / bar - 0.5) * bar + Editor.View->Axes[axTime].GridOffset;
    Editor.SetSelection(std::clamp(barStart, 0.0, Editor.View->TotalTime),
                        std::clamp(barStart + bar, 0.0, Editor.View->TotalTime));
}

// The first time this sets the downbeat, which can be dragged at once. Then any beat can be taken to where it belongs.
void TEditorMouse::BeginTempoTuning(int x, int y) {
    Editor.View->SetMode(0);
    Editor.SetSnapDown(false);
    Editor.ViewPointsBtn->SetDownNotify(true, true);
    Editor.NotifyHost(TMEHostEvent::AutoScroll);
    // Saved before the tempo is set for the first time; the moves that follow store no steps of
    // their own.
    Editor.Undo->SaveUndo(L"tempo tuning", ufTimeBase);
    const double tempo = Editor.Sample->Tempo > 0 ? Editor.Sample->Tempo : Editor.View->DefaultTempo;
    SetSampleTempo(tempo, 0);
    if (Editor.Sample->FindDownbeat() == NoRegion) {
        if (!SetFirstDownbeat(x, y)) return;
    } else {
        DragState = TuningTempo;
        // Counted from the grid offset, and read after the tempo above was set, since that can
        // change the time base. The next call selects the bar around AnchorTime and so needs it
        // already.
        AnchorTime = Editor.View->PixelToTime(x) - Editor.View->Axes[axTime].GridOffset;
        // The tempo is already set, so without stAlways this would return before it selects the
        // bar.
        SetSampleTempo(tempo, stSelectBar | stAlways);
        Editor.NotifyHost(TMEHostEvent::Play, 0, 1);
        Editor.NotifyHost(TMEHostEvent::CursorDrag, 0, 1);
    }
    SampleMouseMove({ssLeft, ssShift}, x, y);
}

bool TEditorMouse::SetFirstDownbeat(int x, int y) {
    TWAVSample& sample = *Editor.Sample;
    const int last = sample.Length - 1;
    // Here the last frame is the limit and not Length, as the downbeat has to begin on a frame of
    // the sample.
    const int frame = Round(std::clamp(Editor.View->TimeToSamples(Editor.View->PixelToTime(x)), 0.0, double(last)));
    {
        const TEditorEdit edit(Editor, SelectionAndRegions);
        sample.SetDownbeat(frame);
        Editor.SetSelection(Editor.View->SamplesToTime(frame), Editor.View->SamplesToTime(sample.Length));
        RegionsChanged = true;
    }
    // Shows 3 seconds on each side of the downbeat, wide enough to drag it at once.
    const double around = sample.MsToFrames(3000);
    Editor.View->ZoomTo(Editor.View->SamplesToTime(frame - around), Editor.View->SamplesToTime(frame + around));
    Editor.TimeScroller->StopSmoothing(true);
    // The downbeat is looked up again to learn its index for the drag. Without one, false keeps
    // BeginTempoTuning from handling a move.
    HotRegion = sample.FindDownbeat();
    HotRegionEnd = false;
    if (HotRegion == NoRegion) return false;
    DragState = DraggingRegion;
    BeginEndlessDrag(Editor.EnvVisual, Editor.EnvVisual->ClientToScreen({x, y}), {ssLeft});
    // Taken after the zoom, when pixel x stands for another time than at the press.
    AnchorTime = Editor.View->PixelToTime(x) - Editor.View->SamplesToTime(frame);
    return true;
}

// The beat that was taken stays below the mouse.
void TEditorMouse::TuneTempo(int x) {
    const double time = Editor.View->PixelToTime(x) - Editor.View->Axes[axTime].GridOffset;
    // Both must lie on the same side of the grid offset and neither on it. Otherwise the quotient
    // below would be negative or a division by zero.
    if (!(time * AnchorTime > 0)) return;
    // If beat 8 is dragged to where beat 6 stands at a tempo of 120, the tempo becomes 120 * 8 / 6
    // = 160. AnchorTime stays the same throughout, and the quotient always applies to the tempo
    // set last.
    const double tempo = std::clamp(Editor.Sample->Tempo * AnchorTime / time, 50.0, 300.0);
    SetSampleTempo(tempo, stSelectBar);
    Editor.SetStatusText(L"Tempo: " + FloatToStrF(tempo, 3));
}
