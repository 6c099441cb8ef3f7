#include "plugin/PreviewPlayer.h"

#include <algorithm>
#include <cmath>

#include "dsp/SoundProcs.h"
#include "dsp/SoundProcs_Renderer.h"

TPreviewPlayer::TPreviewPlayer(TCutOff& cutOff) : CutOff(cutOff) {
    Resampler.SetQuality(32);
    SetRate(44100);
    Stop();
}

void TPreviewPlayer::SetRate(double rate) {
    CutOff.SetRate(rate);
    SubBlockFrames = std::max(1, Round(rate * 0.001));
    SubBlockPos = 0;
    SetupSmoother(SmootherParams, TSmoothMode::OnePole, rate * 0.25 / SubBlockFrames);  // a quarter of a second
    ResetSmoother(Smoother, 0);
}

// The sound goes on elsewhere, or not at all.
void TPreviewPlayer::Cut() {
    if (!Source || Stopped || FadedIn == 0) return;
    const int fade = CutOff.FadeFrames();
    CutOff.Cut(Resampler, Gains.Reached, float(std::min(FadedIn, fade)) / float(fade));
    FadedIn = 0;
}

void TPreviewPlayer::ExchangeSource(std::unique_ptr<TPreviewSource>& source) {
    if (!source) {
        Stop();
        std::swap(Source, source);
        Shown = -1;
        return;
    }
    const int first = source->First;
    const double end = source->Last + 1.0;
    const bool hasEnded = HasEnded();
    double position = Resampler.Position;
    // What a tuned loop has lost at its start is heard at its end.
    if (Source && Source->Loops && source->Loops && position < first) position += end - first;
    const bool rests = !IsMoving() && (position <= Resampler.First() || (hasEnded && end != Resampler.End()));
    if (rests || (position >= end && !hasEnded)) position = first;  // what has ended is about to be stopped
    position = std::clamp<double>(position, first, end);

    if (!Source || source->Sample != Source->Sample || position != Resampler.Position) Cut();
    std::swap(Source, source);
    const double speed = Resampler.Speed();
    Resampler.SetSource(*Source->Sample, Source->Loops, first, Source->Last, first, Source->Last);
    Resampler.SetSpeed(speed);
    Resampler.Position = std::min<double>(position, Resampler.End());
    Shown = Position();
}

void TPreviewPlayer::SetPosition(double position) {
    position = std::clamp<double>(position, Resampler.First(), Resampler.End());
    if (position != Resampler.Position) {
        Cut();
        Resampler.RestartLoop();
        Resampler.Position = position;
    }
    Shown = Position();
}

void TPreviewPlayer::Play() {
    if (HasEnded()) Stop();
    TargetSpeed = 1;
    if (!Stopped) return;
    SetPosition(std::round(Resampler.Position));
    ResetSmoother(Smoother, 1);
    SubBlockPos = 0;
    MatrixReset = true;
    FadedIn = Resampler.Position > First() ? 0 : CutOff.FadeFrames();
}

void TPreviewPlayer::Stop() {
    Cut();
    TargetSpeed = 0;
    Speed = 0;
    ResetSmoother(Smoother, 0);
    Gains.Reached = {.LL = 0, .RR = 0};
    FadedIn = CutOff.FadeFrames();
    Stopped = true;
    Level = 0;
    SetPosition(First());
}

double TPreviewPlayer::Position() const {
    if (!Source) return -1;
    return std::clamp<double>(Resampler.Position, Resampler.First(), Resampler.End());
}

void TPreviewPlayer::StartSubBlock(const TAudioRenderer& renderer) {
    double speed = SmoothValue(SmootherParams, Smoother, TargetSpeed);
    if (std::fabs(speed) < 1e-5) speed = 0;
    Speed = speed;
    Resampler.SetSpeed(Source->Sample->SampleRate * speed / renderer.SampleRate);

    const TEditVol& envelopes = Source->Envelopes;
    if (envelopes.HasMaps()) {
        TEditVolStates states;
        envelopes.SetPoints(states);
        Gains.Target = envelopes.Advance(states, Position() * Source->FrameTime);
    } else {
        Gains.Target = {};
    }
    // Fades with the speed when it comes to a halt, which would click otherwise.
    const float fade = float(std::min(1.0, 100 * std::fabs(speed)));
    for (float* gain : {&Gains.Target.LL, &Gains.Target.RR, &Gains.Target.LR, &Gains.Target.RL}) *gain *= fade;
    if (MatrixReset) Gains.Reached = Gains.Target;
    MatrixReset = false;

    Stopped = speed == 0 && Gains.Target.IsSilent() && Gains.Reached.IsSilent();
}

void TPreviewPlayer::FadeIn(float* frames, int length) {
    const int fade = CutOff.FadeFrames(), count = std::min(length, fade - FadedIn);
    if (count <= 0) return;
    CopyStereoRamped(frames, frames, count, float(FadedIn) / float(fade), 1 / float(fade));
    FadedIn += count;
}

void TPreviewPlayer::Render(float* dest, float* scratch, int length, const TAudioRenderer& renderer) {
    if (!Source) return;
    while (length > 0) {
        const int count = std::min(length, SubBlockFrames - SubBlockPos);
        if (SubBlockPos == 0 || MatrixReset) StartSubBlock(renderer);
        const int rendered = Stopped ? 0 : Resampler.RenderReversible(scratch, count, true);
        if (rendered > 0) {
            FadeIn(scratch, rendered);
            MatrixStereoAdd(scratch, dest, rendered, Gains.Ramp(rendered, renderer.GainStep));
            float peak;
            PeakAbs(scratch, rendered * 2, peak);
            Level = std::max(Level.load(), peak);
        }
        length -= count;
        dest += 2 * count;
        SubBlockPos = (SubBlockPos + count) % SubBlockFrames;
    }
    Shown = Position();
}
