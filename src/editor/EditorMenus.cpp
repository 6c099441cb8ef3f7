// What the main menu shows, and the commands of its View and Snap menus.
#include "editor/EditorMenus.h"

#include "controls/buttons/QuickBtn.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/Selectors.h"
#include "controls/text/QuickLabels.h"
#include "core/WinTools.h"
#include "editor/EditorParts.h"
#include "formats/WAVFiles.h"
#include "ui/menus/QuickPopupWindow.h"

// An item without a handler stays grey.
static void Enable(std::initializer_list<TQuickMenuItem*> items, bool value) {
    // Passing true is a permission, not a promise: an item with neither a handler nor sub-items
    // stays disabled. An item without a handler but with sub-items counts as usable, because it
    // has something to open.
    for (TQuickMenuItem* item : items) item->SetEnabled(value && (item->OnClick || item->Count()));
}

// Looks at the direct items of the menu and skips headings and other groups. With SpecMaxBands at
// 1024, group 1 gets its mark at "1024 bands" and loses it elsewhere; a value that no Tag carries
// leaves the group unmarked.
static void CheckByTag(TMenuItem* menu, int group, int tag) {
    for (int i = 0; i < menu->Count(); i++)
        if (TMenuItem* const item = menu->Items(i); item->RadioItem && item->GroupIndex == group)
            item->SetChecked(item->Tag == tag);
}

// ---- The main menu opens

void TEditorMenus::WAVOptionsMenuPopup(TObject*) {
    Enable({ZoomSelMenu, ZoomLSelMenu, ZoomRSelMenu, DeselMenu, SelLeftMenu, SelRightMenu}, Editor.HasSelection());
    ShowOptions();
    // Without a sample this step is skipped, and the items it looks after keep the state they had
    // before.
    if (Editor.Sample) ShowSampleState(*Editor.Sample);
    UpdateMenuUndoItems();
    WAVOptionsMenu->StartItem = StartItemFor(WAVOptionsMenu->PopupComponent.Get());
}

void TEditorMenus::ShowOptions() {
    ViewSpecMenu->SetChecked(Editor.VisMode == 1);
    ViewDualMenu->SetChecked(Editor.DualVisMode);
    ViewRegionsMenu->SetChecked(Editor.ViewRegions);
    ViewLoopMenu->SetChecked(Editor.ViewLoop);
    ViewScrollerAboveMenu->SetChecked(Editor.ViewScrollerAbove);
    RegionsMenu->SetVisible(Editor.AllowRegions);
    CheckByTag(TimeFormatMenu, 1, Editor.TimeFormat);
    NoAudioUndoMenu->SetChecked(Editor.NoAudioUndo);
    CFEditingMenu->SetChecked(Editor.CrossfadeEditing);

    ScopeFancyMenu->SetChecked(Editor.ScopeFancy);
    CheckByTag(DisSetMenu, 1, Editor.SpecMaxBands);
    CheckByTag(DisSetMenu, 2, Editor.ScopeStereo);
    // The gradient items are told apart by caption, since the editor keeps the gradient's name and
    // not a number.
    for (int i = 0; i < DisSetMenu->Count(); i++)
        if (TMenuItem* const item = DisSetMenu->Items(i); item->GroupIndex == GradientGroup)
            item->SetChecked(item->Caption() == Editor.GradientName);
    SpecDraftMenu->SetChecked(Editor.SpecHQ == 0);
    SpecNatScaleMenu->SetChecked(Editor.SpecNatView);
    SpecNatWeightMenu->SetChecked(Editor.SpecNatWeight);
    SpecReassignedMenu->SetChecked(Editor.SpecReassigned);
    SpecEnhancedTimeMenu->SetChecked(Editor.SpecEnhancedTime);

    DenoisePrintMenu->SetVisible(TEditorTools::IsInstalled(TToolId::AcquireNoise));
    DenoiseMenu->SetVisible(TEditorTools::IsInstalled(TToolId::Denoise));

    String script = L"Edit last script";
    // The path is cut down to a bare name: "Scripts\Reverse.txt" gives "Edit last script:
    // reverse".
    if (!Editor.LastScript.empty())
        script += L": " + LowerFirstLetter(ChangeFileExt(ExtractFileName(Editor.LastScript), L""));
    EditScriptMenu->SetCaption(script);
    Enable({ScriptsMenu}, true);  // once it has been filled
    Enable({EditScriptMenu}, !Editor.LastScript.empty());
}

// Marks one item of each pair and leaves it to the radio group to clear the other. Any format but
// sfInt16 shows as 32 bit float, and any channel count but 1 as stereo. The rest greys commands
// that lack what they work on: audio on the clipboard, a curve, regions, a loop, a tempo or two
// channels.
void TEditorMenus::ShowSampleState(const TWAVSample& sample) {
    (sample.Format == sfInt16 ? WAV16IMenu : WAV32FMenu)->SetChecked(true);
    (sample.Channels == 1 ? WAVMonoMenu : WAVStereoMenu)->SetChecked(true);
    Enable({WPasteMenu, WRPasteMenu, WMPasteMenu, WEMPasteMenu, WSMPasteMenu, WSPasteMenu, WDPasteMenu},
           ClipboardHasAudio());
    Enable({WTrimMenu}, Editor.HasSelection());

    const bool hasRegions = sample.RegionCount() > 0, hasCurve = Editor.Envelope != nullptr;
    constexpr int soundLanes = 7, allLanes = 15;
    Enable({MixVolMapMenu}, Editor.AmpMaps.NeutralState(soundLanes) == 0);
    Enable({CancelVolMapMenu}, Editor.AmpMaps.NeutralState(allLanes) == 0);
    Enable({VolMapAddPointsMenu}, hasCurve && Editor.HasSelection());
    Enable({VolMapAddPointsRMenu}, hasCurve && hasRegions);
    Enable({VolMapFlipMenu, VolMapScaleLevelsMenu, VolMapNormLevelsMenu, VolMapDecimateMenu, VolMapEnvFilterMenu,
            VolMapSmoothUpMenu, VolMapMakePointsSmoothMenu, VolMapCreateSeqMenu},
           hasCurve);

    // A loop alone is enough here, while the commands below need at least one region.
    Enable({DelRegionsMenu}, hasRegions || sample.HasLoop());
    Enable({RenameRegionsMenu, QuickRenameRegionsMenu, AutoRenameRegionsMenu, RegionsToMenu, AssignRegionsMenu,
            ZXCheckRegionsMenu, NormalizeRegionsMenu, DeclickInRegionsMenu, DeclickOutRegionsMenu, PerfectRegionsMenu,
            SelPrevRegionMenu, SelNextRegionMenu},
           hasRegions);
    Enable({DelAfterLoopMenu}, sample.HasLoop());
    Enable({LoopToolMenu}, !sample.IsEmpty());
    Enable({ClawMachineMenu}, sample.Tempo > 0);
    Enable({SwapChanMenu, LeftToMonoMenu, RightToMonoMenu, MonoIfMonoMenu}, sample.Channels == 2);
}

// Controls that have to do with one of the sub-menus open that one alone.
TMenuItem* TEditorMenus::StartItemFor(const TComponent* control) const {
    if (control == Editor.TimeScroller) return ZoomMenu;
    if (control == Editor.SnapBtn) return SnapMenu;
    if (control == Editor.ViewPointsBtn) return ViewMenu;
    if (control == Editor.EditVolSel) return ToolsMenu;
    return nullptr;
}

// An empty name means that there is no such step. "Undo" then stays in place, greyed and under its
// plain name, while the backwards item disappears.
void TEditorMenus::UpdateMenuUndoItems() {
    String undo, back;
    Editor.Undo->GetUndoRedoNames(undo, back);
    UndoMenu->SetCaption(L"&" + (undo.empty() ? String(L"Undo") : undo));
    Enable({UndoMenu}, !undo.empty());
    UndoBackMenu->SetCaption(back.empty() ? String() : L"&" + back);
    UndoBackMenu->SetVisible(!back.empty());

    const bool hasBackground = Editor.View->Axes[axTime].Kind != 2;
    ViewGradientMenu->SetChecked(Editor.ViewGradient);
    InvGridMenu->SetChecked(Editor.InvGrid);
    // ToolsEndSepMenu is a heading in the envelope menu and the other two stand in the main menu's
    // View menu, so this call changes both menus.
    for (TQuickMenuItem* item : {ViewGradientMenu, InvGridMenu, ToolsEndSepMenu}) item->SetVisible(hasBackground);
}

void TEditorMenus::WAVOptionsMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window) {
    if (WAVOptionsMenu->PopupComponent.Get() == Editor.EnvVisual)
        window->Prop.SetColorScheme(Editor.Look->BaseColor, 0x3A2361);
}

void TEditorMenus::ColorWindow(TQuickPopupMenuWindow* window, TColor color) const {
    window->Prop.SetColorScheme(BlendColor(color, BrightenColor(Editor.Look->BaseColor, 8), 72),
                                BrightenColor(color, -80));
}

// ---- Snap

void TEditorMenus::SnapMenuClick(TObject*) {
    // Compares positions, while SnapZCMenuClick stores the Tag. The two agree because the Snap
    // items stand in the order of their Tags, 0 to 4; a line put between them would move the mark.
    for (int i = 0; i < SnapMenu->Count(); i++) SnapMenu->Items(i)->SetChecked(i == Editor.SnapKind);
}

void TEditorMenus::SnapZCMenuClick(TObject* sender) {
    Editor.View->SetSnapKind(int(static_cast<TMenuItem*>(sender)->Tag));
    // Picking a kind of snap also switches snapping on.
    Editor.SetSnapDown(true);
}

// ---- View

void TEditorMenus::ViewSpecMenuClick(TObject*) {
    // The click has already turned the mark round, so Checked is the new state. As a mode, true is
    // 1, the spectrum, and false is 0, the waveform.
    Editor.View->SetMode(ViewSpecMenu->Checked());
}

void TEditorMenus::ViewDualMenuClick(TObject*) {
    Editor.DualVisMode = ViewDualMenu->Checked();
    // The mode stays the same; setting it again is what makes the view take up the changed
    // DualVisMode.
    Editor.View->SetMode(Editor.VisMode);
}

void TEditorMenus::ViewScrollerAboveMenuClick(TObject* sender) {
    Editor.ViewRegions = ViewRegionsMenu->Checked();
    Editor.ViewLoop = ViewLoopMenu->Checked();
    Editor.ViewScrollerAbove = ViewScrollerAboveMenu->Checked();
    // Sent by three items. The points button goes down for either change of the regions item, but
    // for the loop item just when the loop is switched on, and not for the scroller's place.
    if (sender == ViewRegionsMenu || (sender == ViewLoopMenu && Editor.ViewLoop))
        Editor.ViewPointsBtn->SetDownNotify(true, true);
    Editor.View->UpdateTimeBase();
    Editor.LayoutTimeScroller();
    { const TEditorEdit edit(Editor, MEUpdate_Selection); }
    Editor.NotifyHost(TMEHostEvent::ViewOptions);
}

void TEditorMenus::ViewGradientMenuClick(TObject*) {
    Editor.ViewGradient = ViewGradientMenu->Checked();
    Editor.InvGrid = InvGridMenu->Checked();
    Editor.Look->UpdateGridColor();
    Editor.Look->LevelGradient.clear();
    Editor.Repaint();
}

void TEditorMenus::LockRegionsMenuClick(TObject*) {
    Editor.SyncRegionLock();
    Editor.Repaint();
}

// ---- Display settings: each shows the view that it is about

void TEditorMenus::SpecNatScaleMenuClick(TObject*) {
    // Takes over all four marks whichever item was clicked, which is why the draft and band
    // handlers can store their own value first and then call this one. The view is switched to the
    // spectrum before the settings are applied, so a change made from the waveform shows at once.
    Editor.SpecNatView = SpecNatScaleMenu->Checked();
    Editor.SpecNatWeight = SpecNatWeightMenu->Checked();
    Editor.SpecReassigned = SpecReassignedMenu->Checked();
    Editor.SpecEnhancedTime = SpecEnhancedTimeMenu->Checked();
    if (Editor.VisMode != 1) Editor.View->SetMode(1);
    Editor.View->ApplySpectrumSettings(0);
    Editor.Repaint();
}

void TEditorMenus::SpecDraftMenuClick(TObject* sender) {
    // The mark means the opposite of the field: checked stores 0, unchecked 1.
    Editor.SpecHQ = !SpecDraftMenu->Checked();
    SpecNatScaleMenuClick(sender);
}

void TEditorMenus::N16bands7Click(TObject* sender) {
    Editor.SpecMaxBands = int(static_cast<TMenuItem*>(sender)->Tag);
    SpecNatScaleMenuClick(sender);
}

void TEditorMenus::ScopeChan0MenuClick(TObject* sender) {
    Editor.ScopeStereo = int(static_cast<TMenuItem*>(sender)->Tag);
    ShowWaveform();
}

void TEditorMenus::ScopeFancyMenuClick(TObject*) {
    Editor.ScopeFancy = ScopeFancyMenu->Checked();
    ShowWaveform();
}

void TEditorMenus::ShowWaveform() {
    if (Editor.VisMode != 0) Editor.View->SetMode(0);
    Editor.View->ApplyScopeOptions();
    Editor.Repaint();
}
