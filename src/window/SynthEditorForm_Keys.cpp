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

void TSynthEditorForm::SynthPanelKeyDown(TObject*, uint16_t& key, TShiftState shift) {
    if (!KbInputBtn->Down() || GetCaptureControl()) return;
    // A greyed command's key isn't meant for the host either, which would cut or undo something of its own.
    const TPopupMenu* const menu = SynthPanel->GetPopupMenu();
    if (HandleKey(key, shift) || (menu && menu->FindItem(ShortCut(key, shift)))) key = 0;
}

// Shift at the scrub keys steps, Ctrl and the space bar pause. Any other key with one of them isn't ours.
static bool IsWithModifier(int key, TShiftState shift) {
    const bool isScrubKey = key == VK_NUMPAD0 || (key >= VK_MULTIPLY && key <= VK_DIVIDE);
    if (isScrubKey) shift -= ssShift;
    if (key == VK_SPACE) shift -= ssCtrl;
    return !(shift * TShiftState{ssShift, ssCtrl, ssAlt}).IsEmpty();
}

bool TSynthEditorForm::HandleKey(int key, TShiftState shift) {
    if (IsWithModifier(key, shift)) return false;
    switch (key) {
        case VK_BACK:
            Toggle(ActiveEditor->SnapBtn);
            return true;
        case VK_RETURN:
            ToggleHeight();
            return true;
        case VK_SPACE:
            if (PlayBtn->Down() && !shift.Has(ssCtrl))
                Reverb.ButtonClicked(TButton::Stop);
            else
                Toggle(PlayBtn);
            return true;
        case VK_DOWN:
            if (!SynthPanel->IsKeyRepeated) SetScrubbing(true);
            return true;
        case 'A':
            Toggle(NoAutoScrollBtn);
            return true;
        case 'E':
            WAVEditor->EditVolSel->StepValue(1, true);
            return true;
        case 'I':
            Toggle(TabSel);
            return true;
        case 'R':
            Toggle(RecBtn);
            return true;
        case 'T':
            TrigImpBtn->Click();
            TrigImpBtn->SetFXLit(true, true);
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
            Reverb.ButtonClicked(TButton::Stop);
            return true;
        case VK_MEDIA_PLAY_PAUSE:
            Toggle(PlayBtn);
            return true;
        default:
            return false;
    }
}

void TSynthEditorForm::SynthPanelKeyUp(TObject*, uint16_t& key, TShiftState) {
    if (!KbInputBtn->Down()) return;
    if (key == VK_DOWN) SetScrubbing(false);
    if (key == VK_NUMPAD0 || (key >= VK_MULTIPLY && key <= VK_DIVIDE && key != VK_SEPARATOR && key != VK_DECIMAL))
        Reverb.GetPreview().EndScrub();
    else if (key != VK_DOWN)
        return;
    key = 0;
}

void TSynthEditorForm::ToggleHeight() {
    const TDispMetrics& m = SynthPanel->Metrics();
    SynthPanel->SetHeight(m.Scale(SynthPanel->Height() == m.Scale(503) ? 295 : 503));
    Reverb.GetHost().EditorResized();
}

// ---- Scrubbing

void TSynthEditorForm::PressScrubKey(int key, TShiftState shift) {
    IPreview& preview = Reverb.GetPreview();
    const bool isStepping = ScrubStart != -1 || shift.Has(ssShift);
    if (isStepping && !Reverb.GetStatus().PreviewMoving && (key == VK_MULTIPLY || key == VK_DIVIDE))
        return preview.MovePosition(key == VK_MULTIPLY ? 1 : -1, true);
    if (SynthPanel->IsKeyRepeated) return;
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
    ScrubBtn->QuickFont().SetColor(ScrubbingColor);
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
    ScrubBtn->QuickFont().SetColor(ColorOf(DimColor));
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
        const TEditorEdit edit(editor, MEUpdate_Selection);
        editor.SetSelection(-1, -1);
        editor.SetStatusText(L"Start selection");
        return;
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

// ---- The host's commands

void TSynthEditorForm::EditorCommand(int command, int value) {
    TMEnvEditor& editor = *WAVEditor;
    TQuickScroller& bar = *editor.TimeScroller;
    const TEditorMenus& menus = *editor.Menus;
    const auto position = [this] { return Reverb.GetStatus().PreviewPosition; };
    switch (command) {
        case 22:
            editor.Undo->RestoreUndo(editor.Undo->UndoPos() - value);
            return UpdateUndoHint();
        case 30:
            return SetScrubbing(value == 2);
        case 35: {
            const double time = editor.RegionPosFrom(editor.View->SamplesToTime(position()), value);
            if (time >= 0) Reverb.GetPreview().MovePosition(editor.View->TimeToSamples(time), false);
            return;
        }
        case hcSelectRegion:
            return editor.SelectNextRegion(value);
        case 42:
        case 43:
            return bar.HandleArrowKey(command, value);
        case 44:
        case 45:
            if (value) bar.ZoomAround(std::pow(1.125, -value), 0.5);
            return;
    }
    if (value <= 0) return;
    switch (command) {
        case hcUndo:
            editor.Undo->Undo();
            return UpdateUndoHint();
        case 33:
        case 34: {
            const int kind = command == 34 ? akLoop : editor.HasSelection() ? akRegion : akMarker;
            return editor.Regions->AddRegionPrompt(kind, Round(position()), false, true);
        }
        case 40:
            return bar.ZoomAround(1.265625, 0.5);
        case 41:
            return bar.ZoomAround(1 / 1.265625, 0.5);
        case 48:
            return editor.SetSnapDown(!editor.Snap);
        case 60:
            return editor.Commands->WaveCommand(menus.FadeInMenu);
        case 61:
            return editor.Commands->WaveCommand(menus.FadeOutMenu);
        case 62:
            return editor.Commands->EditMenuCommand(menus.WMPasteMenu);
        case 63:
            return editor.Regions->AutoSlice(menus.AutoMediumMenu);
        case 64:
            return editor.Commands->EditMenuCommand(menus.WTrimMenu);
        case 65:
            return editor.View->SetMode(editor.VisMode ^ 1);
        case 66:
            return editor.View->ZoomCommand(menus.ZoomSelMenu);
        case 67:
            return editor.Commands->WaveCommand(menus.NormalizeMenu);
        case 90:
            return ActiveEditor->PopupMenuAt(-1, false);
        case 91:
            return editor.PopupMenuAt(4, false);
        case 92:
        case 93:
            return editor.Files->SaveSampleAs(1);
    }
}
