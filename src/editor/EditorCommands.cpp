// The Edit and Format menus.
#include "editor/EditorCommands.h"

#include <windows.h>

#include <algorithm>

#include "controls/scrolling/QuickScroller.h"
#include "editor/ClickFree.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "formats/WAVFiles.h"

std::unique_ptr<TSpectralMixTool> (*OpenSpectralMixTool)(TMEnvEditor& editor) = nullptr;

namespace {

constexpr const wchar_t* StepNames[ecCount] = {L"cut",
                                               L"",
                                               L"paste insert",
                                               L"paste replace",
                                               L"paste mix",
                                               L"trim",
                                               L"insert silence",
                                               L"delete part after loop",
                                               L"delete",
                                               L"clear",
                                               L"generate noise",
                                               L"paste mix (envelope)",
                                               L"paste mix (spectral)"};

constexpr bool NeedsClip(int tag) {
    return (tag >= ecPasteInsert && tag <= ecPasteMix) || tag == ecPasteMixEnvelope || tag == ecPasteMixSpectral;
}

constexpr TMEUpdate EditFlags = MEUpdate_Waveform | MEUpdate_Format | MEUpdate_Selection | MEUpdate_Regions;

}  // namespace

void TEditorCommands::WDelMenuClick(TObject* sender) {
    const int tag = int(static_cast<TComponent*>(sender)->Tag);
    if (!Editor.Sample || tag < 0 || tag >= ecCount) return;
    if (Editor.Sample->IsEmpty() && !NeedsClip(tag) && tag != ecInsertSilence) return;  // the clipboard keeps its clip
    if (tag == ecCopy) return Copy();
    if (NeedsClip(tag)) return Paste(tag);

    const TWAVSample& sample = *Editor.Sample;
    if (tag == ecDeleteAfterLoop && !(sample.HasLoop() && sample.Loop.SampleEnd < sample.Length - 1)) return;
    Editor.Undo->EditAudio(StepNames[tag], tag == ecGenerateNoise ? ufNewSound : 0, EditFlags, [&] {
        int first, last;
        Editor.GetSelectionFrames(first, last);
        RunEditCommand(tag, first, last);
        Editor.View->Refresh();
    });
}

void TEditorCommands::RunEditCommand(int tag, int first, int last) {
    TWAVSample& sample = *Editor.Sample;
    switch (tag) {
        case ecCut:
        case ecDelete:
            Editor.CrossfadeEdges(CaptureFaded, nullptr, first, last);
            if (tag == ecCut) CopyToClipboard(sample, first, last);
            sample.DeleteFrames(first, last);
            Editor.CrossfadeEdges(ceFadeSample | ceFadeAtEnds | ceDropAtEnds | ceLeftEdge, nullptr, first, first - 1);
            return ClearSelection();
        case ecDeleteAfterLoop:
            sample.DeleteFrames(sample.Loop.SampleEnd + 1, sample.Length - 1);
            return ClearSelection();
        case ecTrim: {
            Editor.CrossfadeEdges(CaptureEdges, nullptr, first, last);
            sample.Crop(first, last);
            const double viewStart = Editor.TimeScroller->Position() - Editor.View->SamplesToTime(first);
            Editor.TimeScroller->ScrollTo(viewStart, false, 0);
            ClearSelection();
            return Editor.CrossfadeEdges(FadeBack | ceFadeAtEnds, nullptr, 0, sample.Length - 1);
        }
        case ecInsertSilence:
            if (!Editor.HasSelection()) {
                first = sample.Length;
                last = int(std::min(2 * int64_t(sample.Length), MaxSampleBytes >> sample.FrameShift) - 1);
            }
            if (last < first) last = first + Round(sample.MsToFrames(1000));
            Editor.CrossfadeEdges(CapturePlace, nullptr, first, first - 1);
            sample.InsertSilence(first, last);
            return Editor.CrossfadeEdges(FadeBack, nullptr, first, last);
        case ecClear:
            Editor.CrossfadeEdges(CaptureEdges, nullptr, first, last);
            sample.ClearRange(first, last);
            return Editor.CrossfadeEdges(FadeBack, nullptr, first, last);
        case ecGenerateNoise: {
            const TStatusText status(Editor, L"Generating noise...");
            sample.GenerateNoise(first, last, true, 1, TWAVSample::AnySeed);
            sample.Normalize(first, last, 1, false, false, true);
            return;
        }
    }
}

void TEditorCommands::ClearSelection() {
    const TEditorEdit edit(Editor, MEUpdate_Selection);
    Editor.SetSelection(-1, -1);
}

// ---- The clipboard

// Edges without clicks are those of a copy: the sample stays as it is.
void TEditorCommands::Copy() {
    TWAVSample& sample = *Editor.Sample;
    int first, last;
    Editor.GetSelectionFrames(first, last);
    const TWaitCursor wait;
    if (!Editor.CrossfadeEditing || sample.IsEmpty()) return CopyToClipboard(sample, first, last);

    TWAVSample part(sample, false);
    part.DeleteRegions(AllRegionKinds);
    part.DeleteRegion(LoopIndex);
    int at = 0, end = last - first;
    part.PasteFrom(sample, first, at, end, TPasteMode::Insert, true);
    int flags = CaptureFaded & ~ceDropAtEnds;
    if (first <= 0) flags &= ~ceLeftEdge;
    if (last >= sample.Length - 1) flags &= ~ceRightEdge;
    std::unique_ptr<TWAVSample> edges;
    ::CrossfadeEdges(edges, part, flags, 0, part.Length - 1);
    CopyToClipboard(part, 0, part.Length - 1);
}

// The clip is read, and a curve drawn, before anything is stored or changed.
void TEditorCommands::Paste(int tag) {
    TWAVSample& sample = *Editor.Sample;
    if (tag == ecPasteMixSpectral && !OpenSpectralMixTool) return;
    TWAVSample clip;
    const TLoadResult result = PasteWAVFromClipboard(clip);
    if (result == lrNoMemory) throw EOutOfMemory();
    if (result != lrOk) return;
    std::unique_ptr<TSpectralMixTool> tool;
    if (tag == ecPasteMixSpectral && !(tool = OpenSpectralMixTool(Editor))) return;

    int first, last = -1;
    const int undoFlags = ufNewSound | (tag == ecPasteMixEnvelope ? ufLanes | ufKeepScratchLane : 0);
    Editor.Undo->EditAudio(StepNames[tag], undoFlags, EditFlags, [&] {
        sample.MatchFormat(clip, 7);
        Editor.GetSelectionFrames(first, last);
        if (tag == ecPasteInsert && !Editor.HasSelection()) first = sample.Length;
        if (tag == ecPasteMixEnvelope) {
            PasteMixEnvelope(clip, first, last);
        } else if (tag == ecPasteMixSpectral) {
            PasteMixSpectral(*tool, clip, first, last);
        } else {
            if (tag == ecPasteInsert) Editor.CrossfadeEdges(CapturePlace, nullptr, first, first - 1);
            if (tag == ecPasteReplace) Editor.CrossfadeEdges(CaptureEdges, nullptr, first, first + clip.Length - 1);
            sample.PasteSample(clip, first, last, TPasteMode(tag - ecPasteInsert));
            if (tag != ecPasteMix) Editor.CrossfadeEdges(FadeBack, nullptr, first, last);
        }
        Editor.View->Refresh();
        const TEditorEdit edit(Editor, MEUpdate_Selection);
        Editor.SelectFrames(first, last);
    });
    if (tag != ecPasteInsert && tag != ecPasteReplace) return;
    TQuickScroller& view = *Editor.TimeScroller;
    view.SetSelRange(std::min(view.Position(), Editor.View->SamplesToTime(first)),
                     std::max(view.Position() + view.SelLength(), Editor.View->SamplesToTime(double(last) + 1)));
}

// ---- Selecting

void TEditorCommands::DeselMenuClick(TObject*) {
    Editor.Undo->SaveUndo(L"Deselect", ufView);
    ClearSelection();
}

void TEditorCommands::SelZoomMenuClick(TObject*) {
    Editor.Undo->SaveUndo(L"select", ufView);
    {
        const TEditorEdit edit(Editor, MEUpdate_Selection);
        const double start = Editor.TimeScroller->Position();
        Editor.SetSelection(start, start + Editor.TimeScroller->SelLength());
    }
    Editor.ShowSelectionStatus();
}

void TEditorCommands::EditMenuClick(TObject*) {
    for (TQuickMenuItem* const menu : {Editor.Menus->UndoHistEMixMenu, Editor.Menus->UndoHistSMixMenu}) {
        Editor.Undo->UndoHistMenuClick(menu);
        menu->SetEnabled(menu->Count() > 0);
    }
    if (OpenSpectralMixTool) return;
    Editor.Menus->UndoHistSMixMenu->SetEnabled(false);
    Editor.Menus->WSMPasteMenu->SetEnabled(false);
}

// ---- Format menu

void TEditorCommands::WAV16IMenuClick(TObject*) {
    if (!Editor.Sample) return;
    const int channels = Editor.Menus->WAVStereoMenu->Checked() ? 2 : 1;
    const int format = Editor.Menus->WAV16IMenu->Checked() ? sfInt16 : sfFloat32;
    if (channels == Editor.Sample->Channels && format == Editor.Sample->Format) return;
    Editor.Undo->EditAudio(L"change format", 0, MEUpdate_Waveform | MEUpdate_Format, [&] {
        Editor.Sample->ConvertFormat(channels, format, false, true);
        Editor.View->Refresh();
    });
}

void TEditorCommands::NewMenuClick(TObject*) {
    if (!Editor.Sample) return;
    Editor.EndWork();
    Editor.Undo->EditAudio(L"new", 0, MEUpdate_All, [&] {
        ClearSample();
        Editor.View->Refresh();
        ClearSelection();
    });
}

void TEditorCommands::ClearSample() {
    if (!Editor.Sample) return;
    Editor.Sample->Reset(true);
    Editor.Sample->SetFormat(2, sfFloat32);
    Editor.Sample->ImportRegions = true;
    Editor.SetOrigin({});
}
