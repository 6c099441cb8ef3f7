// The popup menu of a region.
#include <algorithm>

#include "controls/text/QuickLabels.h"
#include "core/StoredText.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "editor/RegionNotes.h"
#include "ui/menus/QuickPopupWindow.h"

TWAVRegion* TEditorRegions::CurrentRegion() const {
    const int index = Editor.Mouse->HotRegion;
    return Editor.Sample && Editor.Sample->IsRegionIndexValid(index) ? Editor.Sample->GetRegion(index) : nullptr;
}

String TEditorRegions::CurrentName() const {
    return TextToString(Editor.Sample->GetRegionName(Editor.Mouse->HotRegion));
}

void TEditorRegions::EditCurrent(const String& stepName, const std::function<void(TWAVRegion&)>& change) {
    if (!CurrentRegion()) return;
    Edit(stepName, [&] { change(*CurrentRegion()); });
}

// ---- State

void TEditorRegions::RegionMenuPopup(TObject*) {
    const TWAVRegion* const region = CurrentRegion();
    if (!region) return;
    TEditorMenus& menus = *Editor.Menus;
    const bool isLoop = Editor.Mouse->HotRegion == LoopIndex;
    menus.RgnNameMenu->SetCaption(L"-" + CurrentName());
    menus.RgnInfoMenu->SetVisible(!region->Info.empty());
    menus.RgnInfoMenu->SetCaption(L"-" + TextToString(region->Info));
    for (TMenuItem* const item :
         {menus.RgnCloneMenu, menus.SetRegionTypeMenu, menus.RgnQuickSetNameMenu, menus.RgnSetNoteMenu})
        item->SetVisible(!isLoop);
    menus.RgnChangeMenu->SetVisible(!isLoop);
    menus.RgnChangeMenu->SetCaption(region->IsMarker() ? L"Turn into region" : L"Turn into marker");
    menus.SetLoopTypeMenu->SetVisible(isLoop);
    menus.LoopNMenu->SetChecked(!Editor.Sample->PingPongLoop);
    menus.LoopPPMenu->SetChecked(Editor.Sample->PingPongLoop);
    const int kinds = menus.SetRegionTypeMenu->Count(), kind = std::clamp(region->Kind - 1, 0, std::max(kinds - 1, 0));
    for (int i = 0; i < kinds; i++) menus.SetRegionTypeMenu->Items(i)->SetChecked(i == kind);

    BuildNoteItems();
    for (int i = 0; i < menus.RgnSetNoteMenu->Count(); i++) {
        TMenuItem& item = *menus.RgnSetNoteMenu->Items(i);
        item.Default = item.OnClick && &item != menus.RgnSetNoteCancelMenu && item.Tag == region->KeyNum;
    }
    menus.LastHitNoteMenu->SetCaption(L"Last hit (" + NoteName(LastHitNote) + L")");
}

// Once: a menu item for each note, and for each name of a drum.
void TEditorRegions::BuildNoteItems() {
    constexpr int notes = 128, octave = 12;
    TMenuItem& noteMenu = *Editor.Menus->RgnSetNoteMenu;
    TMenuItem& nameMenu = *Editor.Menus->RgnQuickSetNameMenu;
    if (noteMenu.Count() > notes) return;
    const std::vector<String> drums = ReadDrumNames();
    for (int note = 0; note < notes; note++) {
        const size_t line = size_t(note - FirstDrumNote);  // huge below
        String caption = NoteName(note);
        if (line < drums.size()) caption += L" (" + drums[line] + L")";
        TQuickMenuItem* const item =
            AddQuickMenuItem(&noteMenu, noteMenu.Count(), caption, Bind<&TEditorRegions::DefaultNoteMenuClick>(this));
        item->Tag = note;
        item->Flags = item->Flags + qmfNormalCaption;
        if (note % octave == 0) item->Break = mbBarBreak;
        if (line >= drums.size() || drums[line].empty()) continue;
        TQuickMenuItem* const name =
            AddQuickMenuItem(&nameMenu, nameMenu.Count(), drums[line], Bind<&TEditorRegions::RgnQName1MenuClick>(this));
        if (line == 0 || note % octave == 0) name->Break = mbBreak;
    }
}

void TEditorRegions::RegionMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window) {
    const TWAVRegion* const region = CurrentRegion();
    const int kind = region ? std::min<int>(region->Kind, rkNone) : rkNone;
    const TColor color = Editor.Look->RegionColorSlots[kind];
    Editor.Menus->ColorWindow(window, color);
    // The columns of notes read as one surface.
    if (window->Items() == Editor.Menus->RgnSetNoteMenu) {
        window->Prop.HeadingBackColor = window->Prop.BackColor;
        window->Prop.ThinBreakWidth = 0;
    }
}

void TEditorRegions::RgnQuickSetNameMenuClick(TObject*) {
    Editor.Menus->RgnQSetNameCancelMenu->SetVisible(QuickRenaming);
    Editor.Menus->RgnQSetNameCancelSepMenu->SetVisible(QuickRenaming);
}
void TEditorRegions::RgnSetNoteMenuClick(TObject*) {
    Editor.Menus->RgnSetNoteCancelMenu->SetVisible(QuickRenaming);
    Editor.Menus->RgnSetNoteCancelSepMenu->SetVisible(QuickRenaming);
}
void TEditorRegions::RgnQSetNameCancelMenuClick(TObject*) {
    QuickRenaming = false;
}

// ---- Commands

void TEditorRegions::RgnDelMenuClick(TObject*) {
    if (!CurrentRegion()) return;
    EditCurrent(L"delete " + CurrentName(), [&](TWAVRegion&) {
        Editor.Sample->DeleteRegion(Editor.Mouse->HotRegion);
        Editor.Mouse->HotRegion = NoRegion;
    });
    Editor.NotifyHost(TMEHostEvent::Regions);
}

void TEditorRegions::TurnIntoRegion(TWAVRegion& region) const {
    region.SampleEnd = Editor.Sample->GetRegionEnd(Editor.Mouse->HotRegion);
}

void TEditorRegions::RgnChangeMenuClick(TObject*) {
    if (!CurrentRegion() || Editor.Mouse->HotRegion == LoopIndex) return;
    EditCurrent(L"change " + CurrentName(), [&](TWAVRegion& region) {
        if (region.IsMarker())
            TurnIntoRegion(region);
        else
            region.SampleEnd = MarkerEnd;
        Editor.Sample->SortRegions(Editor.Mouse->HotRegion);
    });
}

// "Loop #3" when "Loop #2" is taken.
static AnsiString NumberedName(const TWAVRegions& regions, const AnsiString& name) {
    const AnsiString base = name.substr(0, name.find(" #"));
    for (int n = 2;; n++) {
        const AnsiString numbered = base + " #" + std::to_string(n);
        if (std::ranges::find(regions, numbered, &TWAVRegion::Name) == regions.end()) return numbered;
    }
}

void TEditorRegions::RgnCloneMenuClick(TObject*) {
    if (!CurrentRegion() || Editor.Mouse->HotRegion == LoopIndex) return;
    EditCurrent(L"clone " + CurrentName(), [&](TWAVRegion& region) {
        if (region.IsMarker()) TurnIntoRegion(region);
        if (region.Name.empty()) region.Name = "Clone";
        TWAVRegions& regions = Editor.Sample->Regions;
        TWAVRegion copy = region;
        copy.Name = NumberedName(regions, region.Name);
        regions.insert(regions.begin() + Editor.Mouse->HotRegion + 1, std::move(copy));
    });
    Editor.NotifyHost(TMEHostEvent::Regions);
}

void TEditorRegions::RgnSetNameMenuClick(TObject* sender) {
    const TWAVRegion* const region = CurrentRegion();
    if (!region) return;
    const bool isInfo = static_cast<TComponent*>(sender)->Tag == 1;
    AnsiString TWAVRegion::*const text = isInfo ? &TWAVRegion::Info : &TWAVRegion::Name;
    const int index = Editor.Mouse->HotRegion;
    const String number = L" #" + IntToStr(index + 1);
    const String caption = (index == LoopIndex ? L"Loop" : (region->IsMarker() ? L"Marker" : L"Region") + number) +
                           (isInfo ? L" info" : L" name");
    const String stepName = L"rename " + CurrentName();
    const String old = TextToString(region->*text);
    String value = old;
    const TWeakRef<TMEnvEditor> editor(&Editor);
    if (!AskForName({-1, -1}, caption, value) || !editor || value == old) return;
    Editor.Mouse->HotRegion = index;  // the mouse has moved over other regions meanwhile
    EditCurrent(stepName, [&](TWAVRegion& renamed) { renamed.*text = StringToUtf8(value); });
}

void TEditorRegions::RgnQName1MenuClick(TObject* sender) {
    if (!CurrentRegion()) return;
    String name = static_cast<TMenuItem*>(sender)->Caption();
    std::erase(name, L'&');
    EditCurrent(L"rename " + CurrentName(), [&](TWAVRegion& region) { region.Name = StringToUtf8(name); });
}

void TEditorRegions::DefaultNoteMenuClick(TObject* sender) {
    constexpr int lastHit = -2;
    if (!CurrentRegion()) return;
    const int tag = int(static_cast<TMenuItem*>(sender)->Tag);
    EditCurrent(L"set trigger note for " + CurrentName(),
                [&](TWAVRegion& region) { region.KeyNum = tag == lastHit ? LastHitNote : tag; });
    Editor.NotifyHost(TMEHostEvent::Regions);
}

void TEditorRegions::SetRegionType0MenuClick(TObject* sender) {
    if (Editor.Mouse->HotRegion == LoopIndex) return;
    const int kind = int(static_cast<TMenuItem*>(sender)->Tag) + 1;
    EditCurrent(L"set region purpose", [&](TWAVRegion& region) { region.Kind = uint8_t(kind); });
}

void TEditorRegions::LoopNMenuClick(TObject* sender) {
    if (Editor.Mouse->HotRegion != LoopIndex) return;
    const bool isPingPong = static_cast<TMenuItem*>(sender)->Tag == 1;
    EditCurrent(L"set loop type", [&](TWAVRegion&) { Editor.Sample->PingPongLoop = isPingPong; });
}

void TEditorRegions::RgnSelMenuClick(TObject*) {
    const TWAVRegion* const region = CurrentRegion();
    if (!region) return;
    Editor.Undo->SaveUndo(L"select " + CurrentName(), ufView);
    {
        const TEditorEdit edit(Editor, MEUpdate_Selection);
        Editor.SelectFrames(region->SampleStart, Editor.Sample->GetRegionEnd(Editor.Mouse->HotRegion));
    }
    Editor.View->ScrollSelectionIntoView(false);
    Editor.ShowSelectionStatus();
}

void TEditorRegions::RgnZoomMenuClick(TObject*) {
    const TWAVRegion* const region = CurrentRegion();
    if (region)
        Editor.View->ZoomTo(Editor.View->SamplesToTime(region->SampleStart),
                            Editor.View->SamplesToTime(Editor.Sample->GetRegionEnd(Editor.Mouse->HotRegion) + 1.0));
}
