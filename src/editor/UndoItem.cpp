#include "editor/UndoItem.h"

#include <windows.h>

#include <algorithm>
#include <utility>

#include "controls/scrolling/QuickScroller.h"
#include "core/FileTools.h"
#include "editor/EditorParts.h"
#include "formats/WAVFiles.h"
#include "vcl/Application.h"

static String TimeOfDay() {
    wchar_t text[32] = {};
    GetTimeFormatW(LOCALE_USER_DEFAULT, 0, nullptr, nullptr, text, int(std::size(text)));
    return text;
}

// ---- Audio in files

std::unique_ptr<TUndoAudio> TUndoAudio::Write(TWAVSample& sample, const String& fileName) {
    try {
        auto audio = std::make_unique<TUndoAudio>(fileName);
        TFileStream file(fileName, fmCreate);
        audio->DataStart = SaveWAVToStream(sample, file, 0, sample.Length - 1, wwNoMetadata, wmStored);
        if (file.GetSize() < audio->DataStart + sample.DataSize()) return nullptr;
        audio->Channels = sample.Channels;
        audio->Format = sample.Format;
        audio->Length = sample.Length;
        return audio;
    } catch (const std::exception&) {  // no folder, no room: whoever asks has another place
        return nullptr;
    }
}

TUndoAudio::~TUndoAudio() {
    DeleteFileW(FileName.c_str());
}

void TUndoAudio::Read(TWAVSample& sample) const {
    TFileStream file(FileName, fmOpenRead | fmShareDenyWrite);
    sample.SetFormat(Channels, Format);
    TFrameBuffer frames;
    const size_t size = size_t(Length) << sample.FrameShift;
    if (!frames.Resize(size)) throw EOutOfMemory();
    file.SetPosition(DataStart);
    constexpr size_t block = 1 << 20;  // reading all at once takes many times as long
    for (size_t at = 0; at < size; at += block) file.ReadBuffer(frames.Get() + at, std::min(block, size - at));
    sample.AttachData(std::move(frames), Length);
}

// ---- Steps

TUndoItem::TUndoItem(TMEnvEditor& editor, const String& name, int flags, const String& tempFolder)
    : Name(name),
      Flags(flags & ufEnvelope && editor.Sample ? (flags & ~ufEnvelope) | ufLanes : flags),
      Time(TimeOfDay()),
      Editor(editor),
      FileBase(flags & ufAudio ? tempFolder + NewGUIDString() : String()),
      Held(PresentState(false)) {}

TUndoItem::TState TUndoItem::PresentState(bool redo) const {
    TState state;
    if (Flags & ufEnvelope && Editor.Envelope) state.Envelope = Editor.Envelope->Clone();
    if (Flags & ufLanes && Editor.AmpMaps.HasMaps()) {
        state.Lanes = std::make_unique<TEditVol>();
        state.Lanes->Assign(Editor.AmpMaps);
    }
    if (Flags & (ufAudio | ufProperties) && Editor.Sample) {
        TWAVSample& sample = *Editor.Sample;
        state.Sample = std::make_unique<TWAVSample>(sample, false);
        if (Flags & ufAudio) state.Audio = TUndoAudio::Write(sample, FileBase + (redo ? L"_R.wav" : L"_U.wav"));
        if (Flags & ufAudio && !state.Audio) {
            state.Sample->Assign(sample, spData);
            if (state.Sample->Length != sample.Length) throw EOutOfMemory();
        }
    }
    if (!(Flags & ufView)) return state;
    state.SelStart = Editor.SelStart;
    state.SelEnd = Editor.SelEnd;
    state.TimeStart = Editor.TimeScroller->Position();
    state.TimeEnd = state.TimeStart + Editor.TimeScroller->SelLength();
    state.LevelStart = -Editor.LevelScroller->Position();
    state.LevelEnd = state.LevelStart - Editor.LevelScroller->SelLength();
    state.AmpMapIndex = Editor.AmpMapIndex;
    return state;
}

// Can't fail: what needs memory changes hands.
static void TakeSample(TWAVSample& sample, TWAVSample& source, bool withFrames) {
    if (withFrames) {
        sample.Assign(std::move(source), spTakeData);
        sample.SampleRate = source.SampleRate;
        sample.StoredRate = source.StoredRate;
    }
    for (String TWAVSample::*text :
         {&TWAVSample::FileName, &TWAVSample::Name, &TWAVSample::Title, &TWAVSample::Comment})
        std::swap(sample.*text, source.*text);
    std::swap(sample.Regions, source.Regions);
    std::swap(sample.Loop, source.Loop);
    sample.Assign(source, spLoopFlags | spTempo | spTuning | spFlags | spViewFlags);
}

void TUndoItem::Swap() {
    if (Held.Sample && !Editor.Sample) throw Exception(L"The sample of this step isn't there any more");
    TState present = PresentState(!Redo);
    if (Held.Audio) Held.Audio->Read(*Held.Sample);
    try {
        if (Held.Lanes && Editor.AmpMaps.HasMaps()) Editor.AmpMaps.Assign(*Held.Lanes);
        if (Held.Envelope && Editor.Envelope) Editor.Envelope->Assign(*Held.Envelope);
    } catch (...) {
        if (present.Lanes) Editor.AmpMaps.Assign(*present.Lanes);
        if (Held.Audio) Held.Sample->DetachData();
        throw;
    }
    if (Held.Sample) TakeSample(*Editor.Sample, *Held.Sample, Flags & ufAudio);
    const TState shown = std::exchange(Held, std::move(present));
    Redo = !Redo;
    try {
        Show(shown);
    } catch (...) {  // the change itself is complete
        Application->HandleException(&Editor);
    }
}

void TUndoItem::Show(const TState& state) {
    if (state.Sample) {
        Editor.View->UpdateTimeBase();
        Editor.View->Refresh();
    }
    if (state.Envelope) Editor.AttachEnvelope(Editor.Envelope);
    if (Flags & ufView) {
        Editor.SetSelection(state.SelStart, state.SelEnd);
        Editor.View->ZoomTo(state.TimeStart, state.TimeEnd);
        Editor.View->ZoomLevelTo(state.LevelStart, state.LevelEnd);
        Editor.TimeScroller->StopSmoothing(true);
        Editor.LevelScroller->StopSmoothing(true);
    }
    if (Editor.Sample && Flags & (ufView | ufLanes))
        Editor.Commands->SelectAmpEnvelope(Flags & ufView ? state.AmpMapIndex : Editor.AmpMapIndex);
}

void TUndoItem::RenderTo(TWAVSample& target) const {
    if (!Held.Sample) return;
    if (Held.Audio) Held.Audio->Read(target);
    const bool hasFrames = Flags & ufAudio && !Held.Audio;
    target.Assign(*Held.Sample, hasFrames ? spAll : Flags & ufAudio ? spAllButData : spAllButData & ~spRate);
    if (hasFrames && target.Length != Held.Sample->Length) throw EOutOfMemory();
}
