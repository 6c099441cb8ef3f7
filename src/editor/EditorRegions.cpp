// The Regions menu.
#include "editor/EditorRegions.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/NameEdit.h"
#include "controls/text/QuickLabels.h"
#include "core/StoredText.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "editor/RegionNotes.h"
#include "vcl/Application.h"
#include "vcl/NestedLoop.h"

bool (*AskForName)(TPoint at, const String& caption, String& text) =
    [](TPoint at, const String& caption, String& text) { return ShowNameEdit(at.X, at.Y, caption, text); };

void TEditorRegions::Edit(const String& stepName, const std::function<void()>& change) {
    if (IsVisiting && VisitStep.empty()) {
        const TEditorEdit edit(Editor, MEUpdate_Regions);
        return change();
    }
    Editor.Undo->Edit(IsVisiting ? std::exchange(VisitStep, {}) : stepName, ufProperties, MEUpdate_Regions, change);
}

void TEditorRegions::ShowRegions() {
    Editor.ViewRegions = true;
    Editor.ViewPointsBtn->SetDownNotify(true, true);
}

static bool HasFrames(const TMEnvEditor& editor) {
    return editor.Sample && !editor.Sample->IsEmpty();
}
static bool HasRegions(const TMEnvEditor& editor) {
    return editor.Sample && editor.Sample->RegionCount() > 0;
}

// ---- Adding

void TEditorRegions::AddRgnMenuClick(TObject* sender) {
    const int pos = int(Editor.NotifyHost(TMEHostEvent::PlayPosition));
    AddRegionPrompt(int(static_cast<TComponent*>(sender)->Tag), pos, true, false);
}

static int KindOf(const TWAVSample& sample, int index) {
    return index == LoopIndex ? akLoop : sample.GetRegion(index)->IsMarker() ? akMarker : akRegion;
}

// What a toggle meets: the loop for the loop, a region or marker for those.
static int FindToToggle(const TWAVSample& sample, int kind, int first, int last) {
    const auto isThere = [&](int index) {
        const TWAVRegion& region = *sample.GetRegion(index);
        return region.SampleStart == first && (region.IsMarker() || region.SampleEnd == last);
    };
    if (kind == akLoop) return sample.HasLoop() && isThere(LoopIndex) ? LoopIndex : NoRegion;
    for (int i = sample.RegionCount() - 1; i >= 0; i--)
        if (isThere(i)) return i;
    return NoRegion;
}

void TEditorRegions::AddRegionPrompt(int kind, int pos, bool prompt, bool toggle) {
    if (!HasFrames(Editor)) return;
    int first, last;
    if (!Editor.GetSelectionFrames(first, last)) {
        const double start = Editor.TimeScroller->Position();
        const auto frame = [&](double time) {
            return Round(std::clamp(Editor.View->TimeToSamples(time), 0.0, Editor.Sample->Length - 1.0));
        };
        first = frame(start);
        last = frame(start + Editor.TimeScroller->SelLength());
        if (kind == akMarker && pos >= 0) first = std::min(pos, Editor.Sample->Length - 1);
    }
    String name;
    if (prompt && kind != akLoop) {
        const TWeakRef<TMEnvEditor> editor(&Editor);
        const String caption = kind == akMarker ? L"New marker name" : L"New region name";
        if (!AskForName({-1, -1}, caption, name) || !editor || !HasFrames(Editor)) return;
    }
    Editor.Undo->Edit(L"add region", ufProperties | ufKeepPlaying, MEUpdate_Regions, [&] {
        TWAVSample& sample = *Editor.Sample;
        const int old = toggle ? FindToToggle(sample, kind, first, last) : NoRegion;
        const bool isSwitchedOff = old != NoRegion && KindOf(sample, old) == kind;
        if (old != NoRegion) sample.DeleteRegion(old);
        if (isSwitchedOff) return;
        if (kind == akLoop)
            sample.SetLoop(first, last);
        else
            sample.AddRegion(StringToUtf8(name), first, kind == akMarker ? MarkerEnd : last);
    });
    if (kind != akLoop) return ShowRegions();
    Editor.ViewLoop = true;
    Editor.ViewPointsBtn->SetDownNotify(true, true);
}

void TEditorRegions::AddDownbeatMenuClick(TObject*) {
    if (!HasFrames(Editor)) return;
    int first, last;
    if (!Editor.GetSelectionFrames(first, last))
        first = Round(
            std::clamp(Editor.View->TimeToSamples(Editor.TimeScroller->Position()), 0.0, Editor.Sample->Length - 1.0));
    Edit(L"set first downbeat", [&] { Editor.Sample->SetDownbeat(first); });
    ShowRegions();
}

void TEditorRegions::DelRegionsMenuClick(TObject*) {
    if (!HasRegions(Editor) && !(Editor.Sample && Editor.Sample->HasLoop())) return;
    int first, last;
    Editor.GetSelectionFrames(first, last);
    Edit(L"delete regions", [&] { Editor.Sample->DeleteRegionsInRange(first, last, AllRegionKinds); });
    Editor.ViewPointsBtn->SetDownNotify(true, true);
}

// ---- Notes

void TEditorRegions::RegionsToWMenuClick(TObject* sender) {
    const int tag = int(static_cast<TComponent*>(sender)->Tag);
    if (!HasRegions(Editor) || tag < 0 || tag >= nlCount) return;
    const TNoteLayout layout = TNoteLayout(tag);
    Edit(L"assign all regions to notes", [&] {
        TWAVRegions& regions = Editor.Sample->Regions;
        const std::vector<int> notes = LayOutNotes(layout, Editor.Sample->GetFirstRegionNote(), int(regions.size()));
        for (size_t i = 0; i < regions.size(); i++) {
            regions[i].KeyNum = notes[i];
            if (int(i) < PadCount(layout) && regions[i].Name.empty()) regions[i].Name = "Pad #" + std::to_string(i + 1);
        }
    });
    Editor.NotifyHost(TMEHostEvent::Regions);
}

// ---- One region after the other

TPoint TEditorRegions::ScreenPointOf(int index) const {
    const double start = Editor.View->SamplesToTime(Editor.Sample->GetRegion(index)->SampleStart);
    return Editor.EnvVisual->ClientToScreen({Editor.View->TimeToPixel(start) + 1, 14});
}

void TEditorRegions::VisitRegions(const String& stepName, const std::function<bool(int)>& visit) {
    const TWeakRef<TMEnvEditor> editor(&Editor);
    struct TVisit {
        TVisit(TMEnvEditor& editor, const String& stepName) : Editor(&editor) {
            editor.Regions->VisitStep = stepName;
            editor.Regions->IsVisiting = true;
        }
        ~TVisit() {
            if (Editor) Editor->Regions->IsVisiting = false;
        }
        const TWeakRef<TMEnvEditor> Editor;
    } const visiting(Editor, stepName);
    bool isEnded = false;  // from outside: the next region may be another sample's, or nobody sees it
    const TNestedLoop loop([&isEnded] { isEnded = true; });
    Editor.View->ZoomTo(-1, -1);
    Editor.TimeScroller->StopSmoothing(true);
    Editor.NotifyHost(TMEHostEvent::CursorDrag);
    for (int i = 0; i < Editor.Sample->RegionCount();) {
        const int count = Editor.Sample->RegionCount();
        Editor.SelectRegion(i);
        Editor.NotifyHost(TMEHostEvent::Play, 0, 1);
        const bool goesOn = visit(i);
        if (!editor || !Editor.Sample || isEnded) return;
        Editor.Repaint();
        if (!goesOn) break;
        // A clone lies behind its region; a deleted one made room.
        i = std::max(i + 1 + Editor.Sample->RegionCount() - count, 0);
    }
    const TEditorEdit edit(Editor, MEUpdate_Selection);
    Editor.SetSelection(-1, -1);
}

void TEditorRegions::VisitByMenu(const String& stepName, TMenuItem* subMenu) {
    const TWeakRef<TMEnvEditor> editor(&Editor);
    QuickRenaming = true;
    try {
        VisitRegions(stepName, [&](int index) {
            Editor.Mouse->HotRegion = index;
            const TPoint p = ScreenPointOf(index);
            RunQuickPopupMenu(Editor.Menus->RegionMenu, p.X, p.Y, Editor.EnvVisual, subMenu);
            Application->ProcessMessages();  // the chosen item runs now
            return editor && QuickRenaming;
        });
    } catch (...) {
        if (editor) QuickRenaming = false;
        throw;
    }
    if (editor) QuickRenaming = false;
}

void TEditorRegions::AssignRegionsMenuClick(TObject*) {
    if (!HasRegions(Editor)) return;
    DropPendingMouseMessage(nullptr);
    const TWeakRef<TMEnvEditor> editor(&Editor);
    VisitByMenu(L"assign all regions", Editor.Menus->RgnSetNoteMenu);
    if (editor) Editor.NotifyHost(TMEHostEvent::Regions);
}

void TEditorRegions::RenameRegionsMenuClick(TObject* sender) {
    if (!HasRegions(Editor)) return;
    const bool isQuick = static_cast<TComponent*>(sender)->Tag == 1;
    if (isQuick) {
        DropPendingMouseMessage(nullptr);
        return VisitByMenu(L"quick rename regions", Editor.Menus->RgnQuickSetNameMenu);
    }

    const TWeakRef<TMEnvEditor> editor(&Editor);
    VisitRegions(L"rename regions", [&](int index) {
        const TWAVRegion& region = *Editor.Sample->GetRegion(index);
        const String old = TextToString(region.Name);
        String name = old;
        const String caption = (region.IsMarker() ? L"Marker #" : L"Region #") + IntToStr(index + 1) + L" name";
        if (!AskForName(ScreenPointOf(index), caption, name) || !editor || !HasRegions(Editor)) return false;
        if (TWAVRegion* const renamed = Editor.Sample->GetRegion(index); renamed && name != old)
            Edit({}, [&] { renamed->Name = StringToUtf8(name); });
        return true;
    });
}
