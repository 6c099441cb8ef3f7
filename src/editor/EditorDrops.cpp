#include "editor/EditorDrops.h"

#include <ole2.h>

#include "controls/text/QuickLabels.h"
#include "core/AllTools.h"
#include "core/FileTools.h"
#include "core/Rects.h"
#include "core/StoredText.h"
#include "core/WinTools.h"
#include "editor/EditorParts.h"
#include "formats/SmpLoader.h"

TEditorDrops::TEditorDrops(TMEnvEditor& editor) : Editor(editor) {
    DropFileTarget.OnEnter = Bind<&TEditorDrops::DropFileTargetEnter>(this);
    DropFileTarget.OnLeave = Bind<&TEditorDrops::DropFileTargetLeave>(this);
    DropFileTarget.OnGetDropEffect = Bind<&TEditorDrops::DropFileTargetGetDropEffect>(this);
    DropFileTarget.OnDrop = Bind<&TEditorDrops::DropFileTargetDrop>(this);
}

// ---- While files are over the editor

TEditorDrops::TKind TEditorDrops::Classify(const String& fileName) const {
    const String extension = ExtractFileExt(fileName);
    if (Editor.Envelope && !Editor.Sample) {
        if (SameText(extension, L".znv")) return TKind::State;
        const bool isUnbounded = Editor.Envelope->FixedLength >= TCustomMEnvelope::NoFixedLength;
        if (SameText(extension, L".mid") && isUnbounded && dynamic_cast<TMEnvelope*>(Editor.Envelope))
            return TKind::Score;
    }
    const bool isAudio = GetSampleFileType(extension) != ftUnknown && (Editor.Sample || Editor.Envelope);
    return isAudio ? TKind::Audio : TKind::Refused;
}

// A dialog that is open works on what the editor shows.
bool TEditorDrops::IsBusy() const {
    return Editor.Files->IsDraggingOut() || !IsWindowEnabled(Editor.WindowHandle()) ||
           !IsWindowEnabled(GetAncestor(Editor.WindowHandle(), GA_ROOT));
}

void TEditorDrops::DropFileTargetEnter(TObject*) {
    DropRegion = NoRegion;
}

void TEditorDrops::DropFileTargetLeave(TObject*) {
    AimAt(NoRegion);
    // A refused file also leaves when it is dropped: then the user is told why once more.
    const bool isDropped = (GetAsyncKeyState(VK_LBUTTON) | GetAsyncKeyState(VK_RBUTTON)) >= 0;
    if (IsHinting) Editor.SetStatusText(isDropped ? Refusal : String());
    IsHinting = false;
    Refusal.clear();
}

void TEditorDrops::DropFileTargetGetDropEffect(TShiftState shift, TPoint point, DWORD& effect) {
    const String& fileName = DropFileTarget.Files[0];
    const bool isBusy = IsBusy();
    if (isBusy || Classify(fileName) == TKind::Refused) {
        effect = DROPEFFECT_NONE;
        if (isBusy) return;
        IsHinting = true;
        Refusal = LoadFailure(lrUnknownType, ExtractFileName(fileName) + L" can't be loaded.");
        return Editor.SetStatusText(Refusal);
    }
    // Shift means "append" here. That it also means "move" to the shell must not cost the user his file.
    if (shift.Has(ssShift) && DropFileTarget.Allowed & DROPEFFECT_COPY) effect = DROPEFFECT_COPY;
    const TPoint inView = Editor.EnvVisual->ScreenToClient(Editor.ClientToScreen(point));
    if (Editor.Sample && PtInRectEx(Editor.EnvVisual->GetClientRect(), inView)) ShowWhatWouldHappen(shift, inView);
}

void TEditorDrops::ShowWhatWouldHappen(TShiftState shift, TPoint point) {
    const String name = ExtractFileNameNoExt(DropFileTarget.Files[0]), sample = Editor.Sample->GetDisplayName();
    IsHinting = true;
    const int region = FitIntoSelection && !shift.Has(ssShift) ? RegionAt(shift, point) : NoRegion;
    AimAt(region);
    if (shift.Has(ssShift)) return Editor.SetStatusText(L"Append " + name + L" to " + sample);
    Editor.SetStatusText(L"Replace " +
                         (region == NoRegion ? sample : TextToString(Editor.Sample->GetRegionName(region))) + L" by " +
                         name);
}

// A region that would be replaced is selected for as long as the mouse is there; then the user's selection comes back.
void TEditorDrops::AimAt(int region) {
    if (region == DropRegion) return;
    if (DropRegion == NoRegion) {
        SelStart = Editor.SelStart;
        SelEnd = Editor.SelEnd;
    }
    DropRegion = region;
    if (region >= 0 && region != NoRegion) return Editor.SelectRegion(region);
    const TEditorEdit edit(Editor, MEUpdate_Selection);
    if (region == NoRegion)
        Editor.SetSelection(SelStart, SelEnd);
    else
        Editor.SelectFrames(Editor.Sample->Loop.SampleStart, Editor.Sample->Loop.SampleEnd);
}

// The region whose handle is there, or with Ctrl the one around the place.
int TEditorDrops::RegionAt(TShiftState shift, TPoint point) const {
    if (!shift.Has(ssCtrl)) {
        Editor.Mouse->HitTestRegions(point.X, point.Y);
        return Editor.Mouse->HotRegion;
    }
    constexpr int notLoops = AllRegionKinds & ~(1 << rkLoop);
    const int frame = Round(Editor.View->TimeToSamples(Editor.View->PixelToTime(point.X)));
    return Editor.Sample->FindRegionBefore(frame, notLoops);
}

// ---- The drop

void TEditorDrops::DropFileTargetDrop(TShiftState shift, TPoint, DWORD& effect) {
    const String fileName = DropFileTarget.Files[0];
    IsHinting = false;  // what is said from here on stays
    bool taken = false;
    switch (Classify(fileName)) {
        case TKind::State:
            taken = Editor.Files->LoadFile(fileName);
            break;
        case TKind::Score:
            taken = ImportMIDIScore(fileName);
            break;
        case TKind::Audio:
            taken = Editor.Sample ? DropAudio(shift, fileName, effect) : ImportAudioEnvelope(fileName);
            if (taken && effect == DROPEFFECT_MOVE) DeleteToRecycleBin(fileName);
            break;
        case TKind::Refused:
            break;
    }
    if (!taken) effect = DROPEFFECT_NONE;
}

bool TEditorDrops::DropAudio(TShiftState shift, const String& fileName, DWORD& effect) {
    DropRegion = NoRegion;  // stays selected
    if (shift.Has(ssShift)) return AppendFile(fileName);
    const bool isPart = Editor.HasSelection() || shift.Has(ssCtrl);
    if (!isPart || !FitIntoSelection) return Editor.Files->LoadFile(fileName);
    effect = DROPEFFECT_COPY;  // the user may still cancel
    return FitFile(fileName);
}

bool TEditorDrops::FitFile(const String& fileName) {
    const TWaitCursor wait;
    TLoadResult result;
    Dropped = LoadReplacement(*Editor.Sample, fileName, &result);
    if (Dropped)
        PostMessageW(Editor.Handle(), WM_FITDROPPED, 0, 0);
    else
        Editor.SetStatusText(LoadFailure(result));
    return Dropped != nullptr;
}

void TEditorDrops::FitDropped() {
    if (Dropped && Editor.Sample) FitIntoSelection(Editor, std::move(Dropped));
}

bool TEditorDrops::AppendFile(const String& fileName) {
    const TWaitCursor wait;
    TWAVSample& sample = *Editor.Sample;
    TLoadResult result;
    const std::unique_ptr<TWAVSample> added = LoadReplacement(sample, fileName, &result);
    if (!added) {
        Editor.SetStatusText(LoadFailure(result));
        return false;
    }
    const String name = ExtractFileNameNoExt(fileName);
    int first, last;
    Editor.NotifyHost(TMEHostEvent::StopPlayback);
    constexpr int channelsFormatAndRate = 7;
    constexpr TMEUpdate flags = MEUpdate_Waveform | MEUpdate_Format | MEUpdate_Selection | MEUpdate_Regions;
    Editor.Undo->EditAudio(L"Append " + name, ufNewSound, flags, [&] {
        sample.MatchFormat(*added, channelsFormatAndRate);
        first = last = sample.Length;  // which a new rate has changed
        sample.PasteSample(*added, first, last, TPasteMode::Insert);
        sample.AddRegion(StringToUtf8(name), first, MarkerEnd);
        Editor.View->Refresh();
    });
    Editor.SetStatusText({});
    const double from = Editor.View->SamplesToTime(first), to = Editor.View->SamplesToTime(last + 1);
    Editor.SetSelection(from, to);
    Editor.View->ZoomTo(from, to);
    return true;
}
