// Typing, scrubbing, and the commands of the host's keys and buttons.
#include <windows.h>

#include <algorithm>
#include <cmath>

#include "controls/buttons/CheckBoxes.h"
#include "controls/scrolling/QuickScroller.h"
#include "core/AllTools.h"
#include "editor/EditorParts.h"
#include "ui/EndlessDrag.h"
#include "ui/menus/QuickPopupMenu.h"
#include "ui/WallpaperPanels.h"
#include "window/SynthEditorForm.h"
#include "window/WindowColors.h"

// ---- Typing shortcuts

static void Toggle(TQuickBtn* button) {
    button->SetDownNotify(!button->Down(), true);
}

// Over a point of a curve, what would cut or delete a part of the sample takes that point.
void TSynthEditorForm::SynthPanelKeyFirst(TObject*, uint16_t& key, TShiftState shift) {
    const TShortCut pressed = ShortCut(key, shift);
    if (!KbInputBtn->Down() || (pressed != VK_DELETE && pressed != ShortCut('X', {ssCtrl}))) return;
    if (SynthPanel->IsKeyRepeated || GetCaptureControl() || ActiveEditor->Mouse->DeletePoint() ||
        ActiveEditor == EnvEditor)
        key = 0;
}

void TSynthEditorForm::SynthPanelKeyDown(TObject*, uint16_t& key, TShiftState shift) {
    if (!KbInputBtn->Down()) return;
    if (HandleKey(key, shift) || IsEditKey(ShortCut(key, shift))) key = 0;
}

// A greyed command's key isn't meant for the host either, nor is one of the impulse while the equaliser is seen: the
// host would cut or undo something of its own.
bool TSynthEditorForm::IsEditKey(TShortCut key) const {
    const TPopupMenu* const menu = SynthPanel->GetPopupMenu();
    if (menu && menu->FindItem(key)) return true;
    const TEditorMenus& menus = *WAVEditor->Menus;
    const TMenuItem* const item = menus.WAVOptionsMenu->FindItem(key);
    return item && item->Parent() == menus.EditMenu;
}

static bool IsScrubKey(int key) {
    return key == VK_NUMPAD0 || key == VK_MULTIPLY || key == VK_ADD || key == VK_SUBTRACT || key == VK_DIVIDE;
}

// Shift at the scrub keys steps, Ctrl and the space bar pause. Any other key with one of them isn't ours.
static bool IsWithModifier(int key, TShiftState shift) {
    if (IsScrubKey(key)) shift -= ssShift;
    if (key == VK_SPACE) shift -= ssCtrl;
    return !(shift * TShiftState{ssShift, ssCtrl, ssAlt}).IsEmpty();
}

// Held down, they would switch to and fro.
static constexpr int OncePerPress[] = {VK_BACK, VK_RETURN, VK_SPACE, 'A',   'E',
                                       'I',     'R',       'T',      VK_F3, VK_MEDIA_PLAY_PAUSE};

// What we use at other times does nothing during a drag, but it isn't the host's either, which might begin to record.
// Nor is Escape, or what opens a menu. The rest may be notes.
static bool IsDragKey(int key) {
    constexpr int others[] = {VK_DOWN, VK_MEDIA_STOP, VK_ESCAPE, VK_MENU, VK_F10};
    return IsScrubKey(key) || std::ranges::count(OncePerPress, key) || std::ranges::count(others, key);
}

bool TSynthEditorForm::HandleKey(int key, TShiftState shift) {
    if (GetCaptureControl()) return IsDragKey(key);
    if (IsWithModifier(key, shift)) return false;
    if (SynthPanel->IsKeyRepeated && std::ranges::count(OncePerPress, key)) return true;
    switch (key) {
        case VK_BACK:
            Toggle(ActiveEditor->SnapBtn);
            return true;
        case VK_RETURN:
            ToggleHeight();
            return true;
        case VK_SPACE:
            if (PlayBtn->Down() && !shift.Has(ssCtrl))
                Reverb.ButtonClicked(TPlugButton::Stop);
            else
                Toggle(PlayBtn);
            return true;
        case VK_DOWN:
            if (SynthPanel->IsKeyRepeated || ActiveEditor != WAVEditor) return true;
            HeldKeys.push_back(key);
            SetScrubbing(true);
            return true;
        case 'A':
            Toggle(NoAutoScrollBtn);
            return true;
        case 'E':
            if (ActiveEditor == WAVEditor) WAVEditor->EditVolSel->StepValue(1, true);
            return true;
        case 'I':
            Toggle(TabSel);
            return true;
        case 'R':
            Toggle(RecBtn);
            return true;
        case 'T':
            TrigImpBtn->Click();
            TrigImpBtn->ToggleLight();
            return true;
        case VK_NUMPAD0:
        case VK_MULTIPLY:
        case VK_ADD:
        case VK_SUBTRACT:
        case VK_DIVIDE:
            PressScrubKey(key, shift);
            return true;
        case VK_F3:
            ActiveEditor->PopupMenuAt(-1, false);
            return true;
        case VK_MEDIA_STOP:
            Reverb.ButtonClicked(TPlugButton::Stop);
            return true;
        case VK_MEDIA_PLAY_PAUSE:
            Toggle(PlayBtn);
            return true;
        default:
            return false;
    }
}

void TSynthEditorForm::SynthPanelKeyUp(TObject*, uint16_t& key, TShiftState) {
    if (ReleaseKey(key)) key = 0;
}

bool TSynthEditorForm::ReleaseKey(int key) {
    if (!std::erase(HeldKeys, key)) return false;
    if (key == VK_DOWN)
        SetScrubbing(false);
    else
        Reverb.GetPreview().EndScrub();
    return true;
}

void TSynthEditorForm::ReleaseLostKeys() {
    if (HeldKeys.empty()) return;
    const HWND focus = GetFocus(), panel = SynthPanel->WindowHandle();
    if (!GetOpenQuickPopupMenu() && (focus == panel || IsChild(panel, focus))) return;
    while (!HeldKeys.empty()) ReleaseKey(HeldKeys.back());
}

void TSynthEditorForm::ToggleHeight() {
    const TDispMetrics& m = SynthPanel->Metrics();
    SynthPanel->SetHeight(m.Scale(SynthPanel->Height() == m.Scale(503) ? WindowMinHeight : 503));
    Reverb.GetHost().EditorResized();
}

// ---- Scrubbing

void TSynthEditorForm::PressScrubKey(int key, TShiftState shift) {
    IPreview& preview = Reverb.GetPreview();
    const bool isStepping = ScrubStart != -1 || shift.Has(ssShift);
    if (isStepping && !Reverb.GetStatus().PreviewMoving && (key == VK_MULTIPLY || key == VK_DIVIDE)) {
        const double step = WAVEditor->View->TimeToSamples(WAVEditor->View->Axes[axTime].GridStep);
        return preview.MovePosition(key == VK_MULTIPLY ? step : -step, true);
    }
    if (SynthPanel->IsKeyRepeated) return;
    HeldKeys.push_back(key);
    preview.BeginScrub(key == VK_NUMPAD0    ? 2
                       : key == VK_MULTIPLY ? 4
                       : key == VK_ADD      ? 2
                       : key == VK_SUBTRACT ? 0.5
                                            : -4);
}

void TSynthEditorForm::ScrubBtnMouseDown(TObject*, TMouseButton button, TShiftState shift, int x, int y) {
    if (button == mbRight) return PlayBtn->SetDownNotify(false, true);
    if (button != mbLeft || !BeginEndlessDrag(ScrubBtn, ScrubBtn->ClientToScreen({x, y}), shift)) return;
    ScrubSpeed = 0;
    ScrubBtn->SetExtraColor(ScrubbingColor);
    ScrubBtnMouseMove(nullptr, shift, x, y);
}

void TSynthEditorForm::ScrubBtnMouseMove(TObject*, TShiftState, int, int) {
    if (ScrubSpeed == NoScrub) return;
    EndlessDragMove();
    ScrubSpeed = std::clamp(ScrubSpeed - EndlessDragDelta.X * 0.025, -16.0, 16.0);
    Reverb.GetPreview().SetScrubSpeed(ScrubSpeed);
}

void TSynthEditorForm::ScrubBtnMouseUp(TObject*, TMouseButton, TShiftState, int, int) {
    if (ScrubSpeed == NoScrub) return;
    ScrubSpeed = NoScrub;
    ScrubBtn->SetExtraColor(ColorOf(LitColor));
    EndEndlessDrag();
    Reverb.GetPreview().ResumeSpeed();
}

double TSynthEditorForm::PlayTime() {
    return WAVEditor->View->SnapTime(WAVEditor->View->SamplesToTime(Reverb.GetStatus().PreviewPosition), {});
}

// Selects what is played between the press and the release of a key.
void TSynthEditorForm::SetScrubbing(bool start) {
    const TReverbStatus status = Reverb.GetStatus();
    TMEnvEditor& editor = *WAVEditor;
    if (status.Recording || !editor.Sample) return;
    if (start) {
        ScrubStart = PlayTime();
        {
            const TEditorEdit edit(editor, MEUpdate_Selection);
            editor.SetSelection(-1, -1);
        }
        // At the start of a selection it would rest at that of the sample now.
        if (!status.PreviewMoving) Reverb.GetPreview().MovePosition(status.PreviewPosition, false);
        return editor.SetStatusText(L"Start selection");
    }
    if (ScrubStart == -1 && editor.HasSelection()) ScrubStart = editor.SelStart;
    if (ScrubStart != -1) {
        double end = PlayTime();
        const double length = std::fabs(editor.View->TimeToSamples(end) - editor.View->TimeToSamples(ScrubStart));
        if (status.PreviewMoving && length < editor.Sample->MsToFrames(150)) end = ScrubStart = -1;
        const TEditorEdit edit(editor, MEUpdate_Selection);
        editor.SetSelection(ScrubStart, end);
        ScrubStart = -1;
    }
    editor.SetStatusText({});
}

// A selection that is being made with keys grows with it. An edit would take the preview to the selection's start.
void TSynthEditorForm::PlayPositionMoved() {
    const TReverbStatus status = Reverb.GetStatus();
    if (ScrubStart != -1 && !status.PreviewMoving) {
        WAVEditor->SetSelection(ScrubStart, PlayTime());
        WAVEditor->ShowSelectionStatus();
        UpdateInfoText();
    }
    WAVEditor->Markers->Follow(WAVEditor->View->SamplesToTime(status.PreviewPosition), false);
}

// ---- The host's commands

static bool ChangesSample(int command) {
    switch (command) {
        case hcUndo:
        case hcUndoSteps:
        case hcAddMarker:
        case hcAddLoop:
        case hcFadeIn:
        case hcFadeOut:
        case hcPasteMix:
        case hcSlice:
        case hcTrim:
        case hcNormalize:
            return true;
        default:
            return false;
    }
}

bool TSynthEditorForm::EditorCommand(int command, int value) {
    const TCallScope scope(this);
    // A menu, too, acts on what was there when it opened.
    if ((RecBtn->Down() || HasNestedLoop(*this)) && ChangesSample(command)) return true;
    TMEnvEditor& editor = *WAVEditor;
    TQuickScroller& bar = *editor.TimeScroller;
    const TEditorMenus& menus = *editor.Menus;
    const bool isPressed = value > 0;
    const auto position = [this] { return Reverb.GetStatus().PreviewPosition; };
    const auto run = [&](auto(TEditorCommands::*command)(TObject*)->void, TQuickMenuItem* item) {
        if (isPressed) (editor.Commands.get()->*command)(item);
        return true;
    };
    switch (command) {
        case hcUndo:
            if (!isPressed) return true;
            editor.Undo->Undo();
            UpdateUndoHint();
            return true;
        case hcUndoSteps:
            editor.Undo->RestoreUndo(editor.Undo->UndoPos() - value);
            UpdateUndoHint();
            return true;
        case hcSelectPlayed:
            // A release that comes while something else is open only ends what has begun.
            if (value == 2 || ScrubStart != -1 || (ActiveEditor == WAVEditor && !Application->ModalLevel()))
                SetScrubbing(value == 2);
            return true;
        case hcAddMarker:
        case hcAddLoop: {
            const int kind = command == hcAddLoop ? akLoop : editor.HasSelection() ? akRegion : akMarker;
            if (isPressed) editor.Regions->AddRegionPrompt(kind, Round(position()), false, true);
            return true;
        }
        case hcMoveToRegion:
            if (Reverb.GetStatus().PreviewMoving) return EditorCommand(hcSelectRegion, value);
            if (ScrubStart == -1) return false;
            [[fallthrough]];  // the selection that is being made grows up to it
        case hcPlayFromRegion: {
            const double time = editor.RegionPosFrom(editor.View->SamplesToTime(position()), value);
            if (time >= 0) Reverb.GetPreview().MovePosition(editor.View->TimeToSamples(time), false);
            return true;
        }
        case hcSelectRegion:
            editor.SelectNextRegion(value);
            return true;
        case hcZoomOut:
        case hcZoomIn:
            if (isPressed) bar.ZoomAround(command == hcZoomOut ? 1.265625 : 1 / 1.265625, 0.5);
            return true;
        case hcLeft:
        case hcRight:
            bar.HandleArrowKey(command, value);
            return true;
        case hcZoomWheel:
        case hcZoomWheel2:
            if (value) bar.ZoomAround(std::pow(1.125, -value), 0.5);
            return true;
        case hcSnap:
            if (isPressed) editor.SetSnapDown(!editor.Snap);
            return true;
        case hcFadeIn:
            return run(&TEditorCommands::WaveCommand, menus.FadeInMenu);
        case hcFadeOut:
            return run(&TEditorCommands::WaveCommand, menus.FadeOutMenu);
        case hcNormalize:
            return run(&TEditorCommands::WaveCommand, menus.NormalizeMenu);
        case hcPasteMix:
            return run(&TEditorCommands::EditMenuCommand, menus.WMPasteMenu);
        case hcTrim:
            return run(&TEditorCommands::EditMenuCommand, menus.WTrimMenu);
        case hcSlice:
            if (isPressed) editor.Regions->AutoSlice(menus.AutoMediumMenu);
            return true;
        case hcSpectrum:
            if (isPressed) editor.View->SetMode(editor.VisMode ^ 1);
            return true;
        case hcZoomSelection:
            if (isPressed) editor.View->ZoomCommand(menus.ZoomSelMenu);
            return true;
        case hcMenu:
            if (isPressed) ActiveEditor->PopupMenuAt(-1, false);
            return true;
        case hcToolsMenu:
            if (isPressed) editor.PopupMenuAt(4, false);
            return true;
        case hcSave:
        case hcSaveAs:
            if (isPressed) editor.Files->SaveSampleAs(1);
            return true;
        default:
            return false;
    }
}
