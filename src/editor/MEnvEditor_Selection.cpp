// What is selected, and regions as places to go.
#include <algorithm>

#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/Rects.h"
#include "editor/EditorParts.h"

// Keeps the selected stretch of the sample, converts it between times and whole frames, and moves
// it from region to region. SetSelection is where SelStart and SelEnd are written, and -1 in both
// means that nothing is selected. Frame ranges include their last frame, while SelEnd is the time
// after it, so SelectFrames adds one frame and GetSelectionFrames takes it off. Stepping through
// regions starts from CurrentRegion, which prefers the remembered LastRegion. RegionPosFrom looks
// up places by time and leaves the selection alone.
constexpr int CountedKinds = 254;  // regions and markers of every kind, but not the loop

// Takes the ends in either order and limits them to the sample. Without a sample the end is 0, so
// both become equal and the selection is cleared.
void TMEnvEditor::SetSelection(double a, double b) {
    // Taken before the fields change, because the strips to repaint come from comparing the old
    // areas with the new ones.
    const TRect oldView = GetSelectionRect(), oldBar = GetScrollerSelectionRect();
    const double end = Sample ? View->SamplesToTime(Sample->Length) : 0;
    a = std::clamp(a, 0.0, end);
    b = std::clamp(b, 0.0, end);
    // An empty stretch counts as none. This also catches two times that both lie beyond the end
    // and were clamped to it.
    if (a == b) a = b = -1;
    SelStart = std::min(a, b);
    SelEnd = std::max(a, b);
    TRect changed;
    RectChangeStrip(changed, oldView, GetSelectionRect());
    if (!IsRectEmptyEx(changed)) EnvVisual->InvalidateRect(changed);
    RectChangeStrip(changed, oldBar, GetScrollerSelectionRect());
    if (!IsRectEmptyEx(changed)) InvalidateWinRect(TimeScroller, changed);
}

void TMEnvEditor::SelectFrames(int first, int last) {
    // The end is the start of the frame after last, so first == last selects one whole frame.
    // Adding in double avoids an overflow at the largest int.
    SetSelection(View->SamplesToTime(first), View->SamplesToTime(double(last) + 1));
}

// Returns false if nothing is selected, but then still gives the whole sample, 0 to Length - 1,
// for callers that fall back on it. Without a sample both are 0.
bool TMEnvEditor::GetSelectionFrames(int& first, int& last) const {
    first = last = 0;
    if (!Sample) return false;
    last = std::max(Sample->Length - 1, 0);
    if (!HasSelection()) return false;
    const int end = last;
    const auto frame = [this](double time) {
        return Round64(std::clamp(View->TimeToSamples(time), -1.0, 2147483647.0));
    };
    first = int(std::clamp<int64_t>(frame(SelStart), 0, end));
    // SelEnd lies after the last frame, hence the - 1: times at frames 100 and 200 give 100 to
    // 199. If both ends round to frame 100, the lower bound keeps last at 100 and not 99.
    last = int(std::clamp<int64_t>(frame(SelEnd) - 1, first, end));
    return true;
}

TRect TMEnvEditor::GetSelectionRect() const {
    if (!HasSelection()) return {};
    const int left = View->TimeToPixel(SelStart);
    // At least one pixel wide, so that a short selection stays visible when zoomed out.
    return {left, 0, std::max(left + 1, View->TimeToPixel(SelEnd)), EnvVisual->Height()};
}

// The same stretch in the time bar's own pixels, leaving out its top and bottom rows.
TRect TMEnvEditor::GetScrollerSelectionRect() const {
    if (!HasSelection()) return {};
    const int left = TimeScroller->ValueToPixel(SelStart);
    return {left, 1, std::max(left + 1, TimeScroller->ValueToPixel(SelEnd)), TimeScroller->Height() - 1};
}

// While a drag has not selected anything yet, this is the time where it began; otherwise -1.
double TMEnvEditor::GetPlayStart() const {
    return Mouse->DragState == Selecting && !HasSelection() ? Mouse->AnchorTime : -1;
}

void TMEnvEditor::ShowSelectionStatus() {
    if (!HasSelection() || !Sample) return;
    double length = SelEnd - SelStart;
    if (View->Axes[axTime].ValueFormat == TValueFormat::Samples) {  // the difference of what is shown
        // Starting at 10.4 and ending at 20.6, the ends are shown as 10 and 21, so the length must
        // read 11, although 10.2 would round to 10.
        const int64_t frames = Round64(View->TimeToSamples(SelEnd)) - Round64(View->TimeToSamples(SelStart));
        length = View->SamplesToTime(double(std::max<int64_t>(frames, 1)));
    }
    SetStatusText(L"^^" + View->ValueText(axTime, length, true) + L"^" + View->ValueText(axTime, SelStart) + L" to " +
                  View->ValueText(axTime, SelEnd));
}

void TMEnvEditor::SelLeftMenuClick(TObject* sender) {
    if (!HasSelection()) return;
    // Saved before the change, so that undo brings back the old selection.
    Undo->SaveUndo(L"select", 0x8);
    {
        const TEditorEdit edit(*this, MEUpdate_Selection);
        // A tag other than 0 selects from the selection's end to the end of the sample, 0 from the
        // beginning to its start. If nothing lies on that side, SetSelection clears the selection
        // and no status is shown.
        if (static_cast<TComponent*>(sender)->Tag)
            SetSelection(SelEnd, View->TotalTime);
        else
            SetSelection(0, SelStart);
    }
    ShowSelectionStatus();
}

// ---- Regions

void TMEnvEditor::SelPrevRegionMenuClick(TObject* sender) {
    SelectNextRegion(int(static_cast<TComponent*>(sender)->Tag));
}

// Steps through Count places, in both directions and round at the ends.
static int StepRound(int from, int delta, int count) {
    // The second % makes negative remainders positive: from 0 by -1 with 5 places gives (-1 + 5) %
    // 5 = 4. The count must be above 0. NoRegion leads to the first place, whatever the delta.
    return from == NoRegion ? 0 : int(((int64_t(from) + delta) % count + count) % count);
}

void TMEnvEditor::SelectNextRegion(int delta) {
    NotifyHost(TMEHostEvent::StopPlayback);
    if (Sample && Sample->RegionCount() > 0) SelectRegion(StepRound(CurrentRegion(), delta, Sample->RegionCount()));
}

void TMEnvEditor::SelectRegion(int index) {
    NotifyHost(TMEHostEvent::StopPlayback);
    if (!Sample || index < 0 || index >= Sample->RegionCount()) return;
    // Remembered because several regions may cover the same frames; CurrentRegion then finds this
    // one again and stepping does not get stuck.
    LastRegion = index;
    {
        const TEditorEdit edit(*this, MEUpdate_Selection);
        SelectFrames(Sample->GetRegion(index)->SampleStart, Sample->GetRegionEnd(index));
    }
    ShowSelectionStatus();
    View->ScrollSelectionIntoView(false);
}

int TMEnvEditor::CurrentRegion() const {
    int first, last;
    if (!GetSelectionFrames(first, last) || Sample->RegionCount() == 0) return NoRegion;
    // The regions may have changed since LastRegion was stored, so the index is tested before use.
    // The loop has an index of its own and needs another test.
    const bool isValid = LastRegion == LoopIndex ? Sample->HasLoop() : Sample->IsRegionIndexValid(LastRegion);
    // The remembered region counts only while the selection still matches it frame for frame;
    // otherwise a region with these frames is searched for.
    if (isValid && Sample->GetRegion(LastRegion)->SampleStart == first && Sample->GetRegionEnd(LastRegion) == last)
        return LastRegion;
    return Sample->FindRegion(first, last, CountedKinds);
}

// The start of the region nearest to time for a delta of 0, or of one that many steps before or
// after; -1 if there are none.
double TMEnvEditor::RegionPosFrom(double time, int delta) const {
    if (!Sample || Sample->RegionCount() == 0) return -1;
    const int frame = Round(std::clamp(View->TimeToSamples(time), 0.0, 2147483646.0));
    const int count = Sample->RegionCount();
    int index = StepRound(Sample->FindNearestRegion(frame, CountedKinds), 0, count);  // the first if all are loops
    if (delta != 0) {
        const auto& regions = Sample->Regions;
        // Counts the regions that have begun, which relies on Regions being sorted by start: begun
        // - 1 is the present one and begun the next.
        const int begun =
            int(std::ranges::count_if(regions, [&](auto& region) { return region.SampleStart <= frame; }));
        // Backwards it goes to where the present one began, unless that was just now: playing goes on meanwhile.
        const bool isAtStart = begun > 0 && frame - regions[size_t(begun) - 1].SampleStart < Sample->MsToFrames(500);
        // With starts at 0, 1000 and 2000 and the frame at 1500, begun is 2. A delta of 1 gives
        // index 2, and -1 gives index 1, or index 0 if that region began less than 500 ms ago.
        index = StepRound(begun, delta > 0 || isAtStart ? delta - 1 : delta, count);
    }
    return View->SamplesToTime(Sample->GetRegion(index)->SampleStart);
}
