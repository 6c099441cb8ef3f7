// Recording an impulse from the plug-in's input, on the user interface's side.
#include <windows.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/AllTools.h"
#include "dsp/SoundProcs.h"
#include "plugin/TestPlug.h"
#include "plugin/ToneLimit.h"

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
    if (transfer.Length != recorded.Length) throw EOutOfMemory();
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
        EndSettings();
        Window->SetOrigin({.Modified = true, .IsOwn = true});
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

// What follows a click is a room unless it answers a steady tone far louder than that came in, as music does that goes
// on playing. Halls and plates stay below 70 times, even loud ones; chords, speech and drums begin at 170.
static bool IsRoom(const TWAVSample& sample, int first) {
    constexpr double loudest = 100;
    const float level = float(sample.SampleRate / 44100);  // as it was recorded
    const std::span frames(sample.FloatPtr(first), size_t(sample.Length - first) * 2);
    return ToneLimitedGain(frames, sample.SampleRate, level, loudest) == level;
}

// How many frames at the start are the click that triggered the room: a short burst, then a sudden drop into a pause.
// 0: none. What only drops between two waves is a sound of its own, such as a clap.
static int ClickLength(const TWAVSample& sample) {
    int i = 0;
    while (i < sample.Length && sample.GetFramePeak(i) < 0.5f) ++i;
    if (i == sample.Length) return 0;
    const float burst = 0.75f * sample.GetFramePeak(i++);
    const int end = std::min(i + Round(sample.MsToFrames(10)), sample.Length);
    while (i < end && sample.GetFramePeak(i) > burst) ++i;
    const int pause = std::min(i + Round(sample.MsToFrames(1)), sample.Length);
    for (int k = i; k < pause; ++k)
        if (sample.GetFramePeak(k) >= 0.25f * burst) return 0;
    return i < sample.Length && IsRoom(sample, i) ? i : 0;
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
    const int click = ClickLength(Impulse);
    if (click > 0) Impulse.DeleteFrames(0, click - 1);
    // A click of one frame is shorter at a higher rate, and so is what the room made of it.
    const double found = Impulse.Normalize(0, Impulse.Length - 1, 1, false, false, true);
    const double level = found * Impulse.SampleRate / 44100;
    int first = 0, last = Impulse.Length - 1;
    Impulse.TrimSilence(first, last, std::pow(10.0f, -96.0f / 20));
    if (click == 0) return SetForImpulse(true, {});
    if (level > 1) Impulse.Amplify(0, Impulse.Length - 1, float(level));  // more than the knob can do
    const int wet = Round(std::log(std::min(level, 1.0) * 1000 + 1) / std::log(1001) * 1000);
    const int preDelay = Round(std::log(Impulse.FramesToMs(first) * 0.012 + 1) / std::log(7) * 1000);
    SetForImpulse(false, {{TKnob::Wet, wet}, {TKnob::PreDelay, preDelay}, {TKnob::Dry, 1000}});
}
