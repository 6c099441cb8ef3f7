#include "plugin/PreviewPlayer.h"

#include <algorithm>
#include <cmath>

#include "dsp/SoundProcs.h"
#include "dsp/SoundProcs_Renderer.h"

TPreviewPlayer::TPreviewPlayer() {
    Resampler.SetQuality(32);
    SetRate(44100);
}

void TPreviewPlayer::SetRate(double rate) {
    SubBlockFrames = std::max(1, Round(rate * 0.001));
    SubBlockPos = 0;
    SetupSmoother(SmootherParams, TSmoothMode::OnePole, rate * 0.25 / SubBlockFrames);  // a quarter of a second
    ResetSmoother(Smoother, 0);
}

void TPreviewPlayer::ExchangeSource(std::unique_ptr<TPreviewSource>& source) {
    std::swap(Source, source);
    if (!Source) {
        Shown = -1;
        return;
    }
    double position = Resampler.Position;
    const int first = Source->First, last = Source->Last;
    Resampler.SetSource(*Source->Sample, Source->Loops, first, last, first, last);
    // What a tuned loop has lost at its start is heard at its end.
    if (Source->Loops && source && source->Loops && position < first) position += last - first + 1;
    SetPosition(position);
}

void TPreviewPlayer::SetPosition(double position) {
    Resampler.Position = std::clamp<double>(position, Resampler.First(), Resampler.End());
    Shown = Position();
}

void TPreviewPlayer::ResetSmoothing() {
    ResetSmoother(Smoother, TargetSpeed);
    MatrixReset = true;
    Level = 0;
    SubBlockPos = 0;
    if (IsMoving()) SetPosition(std::round(Resampler.Position));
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

void TPreviewPlayer::Render(float* dest, float* scratch, int length, const TAudioRenderer& renderer) {
    if (!Source) return;
    while (length > 0) {
        const int count = std::min(length, SubBlockFrames - SubBlockPos);
        if (SubBlockPos == 0 || MatrixReset) StartSubBlock(renderer);
        const int rendered = Stopped ? 0 : Resampler.RenderReversible(scratch, count, true);
        if (rendered > 0) {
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
