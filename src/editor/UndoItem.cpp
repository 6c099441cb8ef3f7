/*
 * Holds one step of the history: a state of the editor that Swap exchanges with the present one,
 * so that the next Swap leads the other way. PresentState records what Flags ask for, except the
 * audio. That is held as the frames to put back or, while the step is open, as a full copy in
 * Before, which Close turns into the difference. Restore first does what may fail, then changes
 * the sample, and shows the result last.
 */
#include "editor/UndoItem.h"

#include <windows.h>

#include <algorithm>
#include <cstring>
#include <tuple>
#include <utility>

#include "controls/scrolling/QuickScroller.h"
#include "core/FileTools.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "sample/Likeness.h"
#include "vcl/Application.h"

static String TimeOfDay() {
    wchar_t text[32] = {};
    // When this fails, the text stays all zero and the time is empty.
    GetTimeFormatW(LOCALE_USER_DEFAULT, 0, nullptr, nullptr, text, int(std::size(text)));
    return text;
}

// Null without the memory for it.
static std::shared_ptr<const TWAVSample> CopyOf(TMEnvEditor& editor) {
    TWAVSample& sample = *editor.Sample;
    if (!sample.EnsureInMemory()) return nullptr;
    const auto isSame = [&](const TWAVSample& copy) {
        // A copy from the owner saves memory, but it has to match byte for byte: Difference and
        // PutBack take it for the sample before the change.
        return copy.IsInMemory() && copy.Length == sample.Length && copy.Channels == sample.Channels &&
               copy.Format == sample.Format &&
               (copy.IsEmpty() || !std::memcmp(copy.FramePtr(0), sample.FramePtr(0), size_t(sample.DataSize())));
    };
    try {
        if (editor.OnCopySample)
            if (auto copy = editor.OnCopySample(&editor); copy && isSame(*copy)) return copy;
        return std::make_shared<const TWAVSample>(sample, true);
    } catch (const std::exception&) {
        return nullptr;
    }
}

// PresentState reads Flags and Editor, so both must be set before Held. With a sample there,
// ufEnvelope is exchanged for ufLanes, and the lanes are recorded instead of the envelope.
TUndoItem::TUndoItem(TMEnvEditor& editor, const String& name, int flags, const String& tempFolder, bool open)
    : Name(name),
      Flags(flags & ufEnvelope && editor.Sample ? (flags & ~ufEnvelope) | ufLanes : flags),
      Time(TimeOfDay()),
      Editor(editor),
      FileBase(flags & ufAudio ? tempFolder + NewGUIDString() : String()),
      Held(PresentState()) {
    if (!(Flags & ufAudio) || !Editor.Sample) return;
    TWAVSample& sample = *Editor.Sample;
    // An open step makes do with a copy in memory until Close. If there is none, all frames are
    // stored at once, as for a closed step.
    if (open) Before = CopyOf(editor);
    if (!Before) Held.Audio = std::make_unique<TUndoAudio>(sample, AudioFile(false));
}

bool TUndoItem::HoldsSelection() const {
    return Held.SelStart == Editor.SelStart && Held.SelEnd == Editor.SelEnd;
}

bool TUndoItem::IsHeardIn(const TWAVSample& sound) const {
    const TStatusText status(Editor, {});  // of the filter that compares them
    return !Before || ::IsHeardIn(*Before, sound);
}

void TUndoItem::HoldSettings() {
    // With this flag, PresentState also records the settings when the step is swapped. Without it,
    // redoing couldn't bring them back.
    Flags |= ufSettings;
    Held.Settings = Editor.OnGetSettings(&Editor);
}

void TUndoItem::Close() {
    // The move leaves Before null, so a second Close does nothing.
    if (Before && Editor.Sample)
        Held.Audio = TUndoAudio::Difference(std::move(Before), *Editor.Sample, AudioFile(false));
}

// All but the audio.
TUndoItem::TState TUndoItem::PresentState() const {
    TState state;
    if (Flags & ufEnvelope && Editor.Envelope) state.Envelope = Editor.Envelope->Clone();
    if (Flags & ufLanes && Editor.AmpMaps.HasMaps()) {
        state.Lanes = std::make_unique<TEditVol>();
        state.Lanes->Assign(Editor.AmpMaps);
    }
    if (Flags & ufSettings && Editor.OnGetSettings) state.Settings = Editor.OnGetSettings(&Editor);
    state.Origin = Editor.Origin();
    if (Flags & (ufAudio | ufProperties) && Editor.Sample)
        state.Sample = std::make_unique<TWAVSample>(*Editor.Sample, false);
    state.SelStart = Editor.SelStart;
    state.SelEnd = Editor.SelEnd;
    if (!(Flags & ufView)) return state;
    state.TimeStart = Editor.TimeScroller->Position();
    state.TimeEnd = state.TimeStart + Editor.TimeScroller->SelLength();
    // The scroller counts downwards, levels upwards. Position -6 with a length of 24 gives 6 as
    // the start and 6 - 24 = -18 as the end.
    state.LevelStart = -Editor.LevelScroller->Position();
    state.LevelEnd = state.LevelStart - Editor.LevelScroller->SelLength();
    state.AmpMapIndex = Editor.AmpMapIndex;
    return state;
}

// Can't fail: what needs memory changes hands.
static void TakeProperties(TWAVSample& sample, TWAVSample& source, bool withRate) {
    if (withRate) {
        sample.SampleRate = source.SampleRate;
        sample.StoredRate = source.StoredRate;
    }
    // Swapped, since copying texts could run out of memory halfway through Restore. The source is
    // left with the other texts, and Restore doesn't keep it.
    for (String TWAVSample::*text :
         {&TWAVSample::FileName, &TWAVSample::Name, &TWAVSample::Title, &TWAVSample::Comment})
        std::swap(sample.*text, source.*text);
    std::swap(sample.Regions, source.Regions);
    std::swap(sample.Loop, source.Loop);
    sample.Assign(source, spLoopFlags | spTempo | spTuning | spFlags | spViewFlags);
}

static void PutBack(TWAVSample& sample, const TWAVSample& before) {
    sample.CloseSourceFile();
    sample.SetFormat(before.Channels, before.Format);
    sample.Length = before.Length;
    // Relies on Restore having made the buffer large enough beforehand. The surplus goes only
    // after the copy.
    if (!before.IsEmpty()) std::memcpy(sample.FramePtr(0), before.FramePtr(0), size_t(before.DataSize()));
    std::ignore = sample.Data.Resize(size_t(sample.DataSize()));
    sample.Changed(false);
}

void TUndoItem::Swap() {
    Close();
    TState present = PresentState();
    // Fetches the frames before Restore overwrites them. The held file was named with the present
    // value of Redo and has yet to be read, so the new one is named with the opposite.
    if (Held.Audio && Editor.Sample) present.Audio = Held.Audio->Opposite(*Editor.Sample, AudioFile(!Redo));
    Restore(&present);
}

void TUndoItem::TakeBack() {
    // Nothing of the failed change is recorded: this step isn't meant to be redone.
    Restore(nullptr);
}

void TUndoItem::Restore(TState* present) {
    if (Held.Sample && !Editor.Sample) throw Exception(L"The sample of this step isn't there any more");
    TFrameBuffer frames;
    if (Held.Audio) frames = Held.Audio->Prepare(*Editor.Sample);
    // Takes the larger of both sizes: the present frames stay complete if something below raises,
    // and PutBack has enough room.
    if (Before && !Editor.Sample->Data.Resize(size_t(std::max(Before->DataSize(), Editor.Sample->DataSize()))))
        throw EOutOfMemory();
    try {
        if (Held.Lanes && Editor.AmpMaps.HasMaps()) Editor.AmpMaps.Assign(*Held.Lanes);
        if (Held.Envelope && Editor.Envelope) Editor.Envelope->Assign(*Held.Envelope);
    } catch (...) {
        // The lanes may have changed already when the envelope raises, so they go back to what
        // they were.
        if (present && present->Lanes) Editor.AmpMaps.Assign(*present->Lanes);
        throw;
    }
    if (Before) PutBack(*Editor.Sample, *Before);
    if (Held.Audio) Held.Audio->PutInto(*Editor.Sample, std::move(frames));
    if (Held.Sample) TakeProperties(*Editor.Sample, *Held.Sample, Flags & ufAudio);
    if (Held.Sample || Held.Lanes) Editor.SetOrigin(Held.Origin);
    // Held now has the state just left, for the next Swap, while Shown keeps the restored one
    // alive for Show.
    const TState shown = std::exchange(Held, present ? std::move(*present) : TState());
    Redo = !Redo;
    try {
        Show(shown);
    } catch (...) {  // the change itself is complete
        Application->HandleException(&Editor);
    }
}

void TUndoItem::Show(const TState& state) {
    if (state.Settings) Editor.OnSetSettings(&Editor, *state.Settings);
    if (state.Sample) {
        // Comes before selection and zoom, as the length of the sample may be another now.
        Editor.View->UpdateTimeBase();
        Editor.View->Refresh();
    }
    if (state.Envelope) Editor.AttachEnvelope(Editor.Envelope);
    if (Flags & (ufView | ufSelection)) Editor.SetSelection(state.SelStart, state.SelEnd);
    if (Flags & ufView) {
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
    // Prepare makes room in Target and reads the frames. The step itself stays as it is and can be
    // rendered again.
    if (Held.Audio) Held.Audio->PutInto(target, Held.Audio->Prepare(target));
    // The rate goes with the frames: a step without audio leaves that of Target alone.
    target.Assign(*Held.Sample, Flags & ufAudio ? spAllButData : spAllButData & ~spRate);
}
