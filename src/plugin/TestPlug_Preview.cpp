// Playing the edited sample itself, and samples that the editor hands over once.
#include <algorithm>
#include <cmath>
#include <mutex>

#include "core/AllTools.h"
#include "plugin/TestPlug.h"

void TTestPlug::StartPreview(bool play, bool fromEditor, bool resetSmoothing) {
    if (play && Recording) SetRecording(false);
    int first, last;
    const bool hasSelection = Window->GetSelectionFrames(first, last);
    {
        const THostLock lock(*PlugHost);
        double position = Preview.Position();
        if (fromEditor) {
            const double start = Window->PlayStart();
            if (start != -1)
                position = Window->TimeToSamples(start);
            else if (!Preview.IsMoving() && hasSelection)
                position = -1;  // the selection's start
        }
        if (std::lock_guard edit(EditLock); Impulse.EnsureInMemory())
            Preview.SetSource(Impulse, first, last);
        else
            Preview.RemoveSource();
        Preview.SetPosition(position);
        if (!Scrubbing) Preview.SetTargetSpeed(play ? 1 : 0);
        if (resetSmoothing && play != Playing) Preview.ResetSmoothing();
        Playing = play;
    }
    Window->SetDown(TButton::Play, Playing, false);
}

void TTestPlug::StopPreview() {
    SetRecording(false);
    const THostLock lock(*PlugHost);
    StartPreview(false, false, true);
    Preview.ResetSmoothing();
    Preview.SetPosition(Preview.First());
}

void TTestPlug::MovePosition(double frames, bool relative) {
    {
        const THostLock lock(*PlugHost);
        Preview.SetPosition(relative ? Preview.Position() + frames : frames);
    }
    Window->FollowPlayPosition(Window->SamplesToTime(Preview.Position()), false);
}

void TTestPlug::SetScrubSpeed(double speed) {
    if (std::fabs(speed) <= 0x1p-24) speed = 0;
    {
        const THostLock lock(*PlugHost);
        Scrubbing = true;
        Preview.SetTargetSpeed(speed);
    }
    SendHint(speed == 0 ? L"Paused" : (speed < 0 ? L"^j" : L"^g") + FloatToStrF(std::fabs(speed), 1) + L" x");
}

void TTestPlug::ResumeSpeed() {
    ScrubRequests = 0;
    {
        const THostLock lock(*PlugHost);
        Scrubbing = false;
        Preview.SetTargetSpeed(Playing ? 1 : 0);
    }
    SendHint({});
}

void TTestPlug::BeginScrub(double speed) {
    ++ScrubRequests;
    Window->SetDown(TButton::Scrub, true, false);
    SetScrubSpeed(speed);
}

void TTestPlug::EndScrub() {
    if (--ScrubRequests > 0) return;
    ResumeSpeed();
    Window->SetDown(TButton::Scrub, false, false);
}

void TTestPlug::PlayOnce(std::unique_ptr<TWAVSample> sample) {
    const THostLock lock(*PlugHost);
    std::swap(OneShotSample, sample);  // the old one goes after the lock
    OneShotEnded = false;
    if (!OneShotSample) return;
    OneShotResampler.SetSource(*OneShotSample, false, 0, -1, -1, -1);
    OneShotResampler.SetSpeed(OneShotSample->SampleRate / AudioRenderer.SampleRate);
    StopPreview();
}
