// Recording an impulse from the plug-in's input, on the user interface's side.
#include <windows.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/AllTools.h"
#include "dsp/SoundProcs.h"
#include "plugin/RecordedRoom.h"
#include "plugin/TestPlug.h"

// Some blocks arrive before the length limit takes effect.
static constexpr int RecordMarginMs = 2000;

void TTestPlug::SetRecording(bool on) {
    if (on == Recording) return;
    Window->SetDown(TPlugButton::Record, Recording, false);  // until the change has worked
    if (Window->IsModalDialogOpen()) return StopRecording();
    TInputRecorder::TBuffer buffer;
    if (on) {
        // The audio thread never allocates: two full buffers take turns.
        const int capacity = Round((RecordLimitMs + RecordMarginMs) * 0.001 * AudioRenderer.SampleRate);
        buffer = TInputRecorder::MakeBuffer(capacity);
        SpareBuffer = TInputRecorder::MakeBuffer(capacity);
    }
    if (on) {
        Window->EndWork();
        StopPreview();
        SendHint(L"^hWaiting for impulse...");
        InsertPos = -1;
    }
    {
        const THostLock lock(*PlugHost);
        if (on || !Recorder.HasTriggered()) buffer = Recorder.Start(std::move(buffer));
        Recording = on;
    }
    FlushRecording();
}

void TTestPlug::StopRecording() {
    if (!Recording || Releasing) return;
    TInputRecorder::TBuffer dropped;
    {
        const THostLock lock(*PlugHost);
        Recording = false;
        dropped = Recorder.Start({});
    }
    FlushRecording();
}

void TTestPlug::FlushRecording() {
    TInputRecorder::TBuffer recorded;
    {
        const THostLock lock(*PlugHost);
        if (Recorder.HasTriggered() || !Recording) recorded = Recorder.Exchange(std::exchange(SpareBuffer, {}));
    }
    try {
        if (recorded.Length > 0) {
            DeliverRecording(recorded);
            ShowRecorded();
        }
    } catch (const Exception& error) {
        Recording = false;
        ShowErrorLater(error.Message());
    }
    if (Recording) {
        if (!recorded.Frames.empty()) {
            recorded.Length = 0;
            SpareBuffer = std::move(recorded);
        }
    } else {
        RecordingFlushed = false;
        SpareBuffer = {};
        TInputRecorder::TBuffer dropped;
        const THostLock lock(*PlugHost);
        dropped = Recorder.Start({});
    }

    if (WindowRecording != Recording) {
        WindowRecording = Recording;
        Window->SetRecording(WindowRecording);
        if (!WindowRecording) {
            if (InsertPos >= 0) {
                FinishImpulse();
                ProcessRecordedImpulse();
                ShowRecorded();
            }
            Window->SetStatusText({});
            RequestImpulseUpdate();  // what was asked for meanwhile had to wait
        }
    }
    Window->UpdateInfo();
}

// The latest ten seconds while it goes on, and all of it in the end.
void TTestPlug::ShowRecorded() {
    TSavedView view = Window->View();
    const double length = Window->SamplesToTime(Impulse.Length);
    view.ViewStart = Recording ? std::max(length - Window->SamplesToTime(Impulse.MsToFrames(10000)), 0.0) : 0;
    view.ViewEnd = Recording ? length : -1;
    Window->SetView(view);
}

void TTestPlug::DeliverRecording(const TInputRecorder::TBuffer& recorded) {
    TWAVSample transfer(2, sfFloat32, recorded.Length, false);
    MoveMem(recorded.Frames.data(), transfer.FloatPtr(), size_t(recorded.Length) * 8);
    // One value of a failing effect before us would make the whole recording useless, and the project's copy
    // unreadable.
    SilenceBeyond(transfer.FloatPtr(), 2 * int64_t(recorded.Length), INFINITY);
    transfer.SampleRate = transfer.StoredRate = AudioRenderer.SampleRate;

    const bool isFirst = !RecordingFlushed;
    if (isFirst) Window->SaveUndoAudio(L"recording");
    RecordingFlushed = true;
    const TEditScope edit(*Window, efAll);
    if (isFirst) {
        SetForImpulse(true, {});  // the host may save the project meanwhile, and it mustn't be loud when it is opened
        Impulse.Reset(true);
        Impulse.SetFormat(2, sfFloat32);
        Impulse.ImportSlices = true;
        Impulse.Tempo = Window->HostTempo();
        Impulse.SampleRate = Impulse.StoredRate = transfer.SampleRate;
        TSavedView everything;
        everything.EnvDisplayLevel = Window->View().EnvDisplayLevel;
        Window->SetView(everything);
    }
    if (Impulse.SampleRate != transfer.SampleRate) {
        if (!Impulse.EnsureInMemory()) throw EOutOfMemory();
        ThreadProgress().Caption = L"Resampling to " + IntToStr(Round(transfer.SampleRate)) + L"Hz";
        Impulse.SetSampleRate(transfer.SampleRate, 9);
    }
    if (InsertPos < 0) InsertPos = Impulse.Length;
    int first = Impulse.Length, last = first;
    Impulse.PasteSample(transfer, first, last, TPasteMode::Insert);

    const int limit = Round(Impulse.MsToFrames(RecordLimitMs));
    if (Impulse.Length > limit) {
        Impulse.DeleteFrames(limit, Impulse.Length - 1);
        Recording = false;
    }
    const int second = Round(Impulse.MsToFrames(1000));
    if (Impulse.Length > second &&
        IsSilentBlock(Impulse.FloatPtr(Impulse.Length - second), second * 2, DenormalThreshold))
        Recording = false;
}

// Cleans a finished recording up. The click tells how loud and how far away the room was, and the knobs are set so that
// the reverb sounds like it. Without one there is no reference: the recording gets the loudness of every other impulse.
void TTestPlug::ProcessRecordedImpulse() {
    wchar_t date[64] = {};
    GetDateFormatEx(LOCALE_NAME_USER_DEFAULT, DATE_SHORTDATE, nullptr, nullptr, date, 64, nullptr);
    const String line = String(L"Recorded on ") + date + MadeHere;

    const TEditScope edit(*Window, efAll);
    if (Impulse.Comment.find(line) == String::npos) Impulse.Comment += (Impulse.Comment.empty() ? L"" : L"\r\n") + line;
    Impulse.Normalize(0, Impulse.Length - 1, 1, false, false, true);
    const auto trim = [&](float threshold) {
        int first = 0, last = Impulse.Length - 1;
        Impulse.TrimSilence(first, last, threshold);
        return first;
    };
    const float silence = std::pow(10.0f, -96.0f / 20);
    trim(0);  // a room is softer than its click: its tail isn't silence yet
    const TClick click = FindClick(Impulse);
    const int end = EndOfRoom(click, Impulse);
    const TAnswer answer = AnswerTo(click, end, Impulse);
    if (answer == TAnswer::Music) {
        trim(silence);
        return SetForImpulse(true, {});
    }

    FadeOutAt(end, Impulse);
    Impulse.DeleteFrames(0, click.End - 1);
    const double level = Impulse.Normalize(0, Impulse.Length - 1, 1, false, false, true) / click.Area;
    const int first = trim(silence);
    if (answer == TAnswer::RoomWithHum) return SetForImpulse(true, {});
    if (level > 1) Impulse.Amplify(0, Impulse.Length - 1, float(level));  // more than the knob can do
    const int wet = Round(std::log(std::min(level, 1.0) * 1000 + 1) / std::log(1001) * 1000);
    const int preDelay = Round(std::log(Impulse.FramesToMs(first) * 0.012 + 1) / std::log(7) * 1000);
    SetForImpulse(false, {{TKnob::Wet, wet}, {TKnob::PreDelay, preDelay}, {TKnob::Dry, 1000}});
}
