// Playing the edited sample itself, and samples that the editor hands over once.
#include <algorithm>
#include <cmath>
#include <mutex>

#include "core/AllTools.h"
#include "plugin/TestPlug.h"

// Null without the memory for it: then nothing is played.
std::unique_ptr<TPreviewSource> TTestPlug::MakePreviewSource() {
    try {
        auto source = std::make_unique<TPreviewSource>();
        source->Sample = TakeSnapshot();
        source->Envelopes.Assign(Window->AmpEnvelopes());
        source->FrameTime = Window->SamplesToTime(1);
        Window->GetPlayRange(source->First, source->Last);
        source->Loops = Looping;
        return source;
    } catch (const std::exception&) {
        return nullptr;
    }
}

void TTestPlug::SetPlaying(bool on) {
    if (on && Recording) SetRecording(false);
    std::unique_ptr<TPreviewSource> source = MakePreviewSource();  // the old one goes after the lock
    {
        const THostLock lock(*PlugHost);
        Preview.ExchangeSource(source);
        if (!Scrubbing) on ? Preview.Play() : Preview.SetTargetSpeed(0);
        Playing = on;
    }
    Window->SetDown(TPlugButton::Play, Playing, false);
}

// It goes on with the sample and the selection as they are now.
void TTestPlug::UpdatePreview() {
    std::unique_ptr<TPreviewSource> source = MakePreviewSource();  // the old one goes after the lock
    const double start = Window->PlayStart();
    int first, last;
    const bool hasSelection = Window->GetPlayRange(first, last);
    const THostLock lock(*PlugHost);
    Preview.ExchangeSource(source);
    if (start != -1)
        Preview.SetPosition(Window->TimeToSamples(start));
    else if (!Preview.IsMoving() && hasSelection)
        Preview.SetPosition(Preview.First());
}

void TTestPlug::StopPreview() {
    SetRecording(false);
    if (Scrubbing) ResumeSpeed();  // also when the release of its key went elsewhere
    {
        const THostLock lock(*PlugHost);
        Preview.Stop();
        Playing = false;
    }
    Window->SetDown(TPlugButton::Play, false, false);
}

void TTestPlug::MovePosition(double frames, bool relative) {
    {
        const THostLock lock(*PlugHost);
        Preview.SetPosition(relative ? Preview.Position() + frames : frames);
    }
    Window->PlayPositionMoved();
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
    Window->SetDown(TPlugButton::Scrub, false, false);
    SendHint({});
}

void TTestPlug::BeginScrub(double speed) {
    ++ScrubRequests;
    Window->SetDown(TPlugButton::Scrub, true, false);
    SetScrubSpeed(speed);
}

void TTestPlug::EndScrub() {
    ScrubRequests = std::max(ScrubRequests - 1, 0);  // Stop may have ended it
    if (ScrubRequests > 0) return;
    ResumeSpeed();
}

void TTestPlug::PlayOnce(std::unique_ptr<TWAVSample> sample) {
    if (sample) StopPreview();
    const THostLock lock(*PlugHost);
    if (OneShotSample && !OneShotEnded) CutOff.Cut(OneShotResampler, {}, 1);
    std::swap(OneShotSample, sample);  // the old one goes after the lock
    OneShotEnded = false;
    if (!OneShotSample) return;
    OneShotResampler.SetSource(*OneShotSample, false, 0, -1, -1, -1);
    OneShotResampler.SetSpeed(OneShotSample->SampleRate / AudioRenderer.SampleRate);
}
