#pragma once
// Plays the edited sample itself through the plug-in's output: forwards, or at whatever speed the user scrubs with.
//
// What it plays is a copy that nobody changes, so the user edits on while the sound goes on; each edit ends with a new
// copy. The user interface makes it first and then exchanges it, while the host's processing is locked for that moment.
// Speed, envelopes and gains are taken anew every millisecond.
//
// The range that is played begins and ends as hard as it is cut, so that the user hears his selection. Everywhere else
// the sound fades: when it halts, goes on, jumps or is edited.
#include <atomic>
#include <memory>

#include "dsp/DSP_Mixing.h"
#include "dsp/DSP_Smoothing.h"
#include "plugin/CutOff.h"
#include "sample/DSP_Resample.h"
#include "sample/EditVol.h"

struct TPreviewSource {
    std::shared_ptr<const TWAVSample> Sample;  // in memory
    TEditVol Envelopes;
    double FrameTime = 0;  // how long a frame is on their time axis
    int First = 0, Last = 0;
    bool Loops = false;  // over and over
};

class TPreviewPlayer {
public:
    explicit TPreviewPlayer(TCutOff& cutOff);  // whoever renders this adds that, too

    void SetRate(double rate);
    // Null: plays nothing. The position stays where it is in the sample. It goes to the start of the new range from
    // beyond its end, and when it rests at the start or end of the old one.
    void ExchangeSource(std::unique_ptr<TPreviewSource>& source);
    void SetPosition(double position);                          // clamped to the range
    void SetTargetSpeed(double speed) { TargetSpeed = speed; }  // which it glides to
    void Play();                                                // at normal speed at once, if it was still
    void Stop();                                                // at the range's start

    double First() const { return Resampler.First(); }
    double Position() const;  // -1 without a sample
    // For the play cursor, from any thread.
    double ShownPosition() const { return Shown; }
    double ShownSpeed() const { return Speed; }
    float TakeLevel() { return Level.exchange(0); }  // the loudest output since the last call
    bool IsMoving() const { return TargetSpeed != 0; }
    // Nothing left to render until the target speed changes.
    bool IsStopped() const { return Stopped && TargetSpeed == 0; }
    bool HasEnded() const { return Source && !Source->Loops && Resampler.Position >= Resampler.End(); }

    // Adds the preview to Dest (stereo frames). Scratch holds as many.
    void Render(float* dest, float* scratch, int length, const TAudioRenderer& renderer);

private:
    void StartSubBlock(const TAudioRenderer& renderer);
    void FadeIn(float* frames, int length);
    void Cut();

    TCutOff& CutOff;
    TResampler Resampler;
    std::unique_ptr<TPreviewSource> Source;
    double TargetSpeed = 0;
    std::atomic<double> Speed = 0, Shown = -1;
    TSmootherParams SmootherParams;
    TSmootherState Smoother;
    int SubBlockFrames = 44, SubBlockPos = 0;
    TStereoRamp Gains;
    bool MatrixReset = false;
    int FadedIn = 0;  // how many frames since the last jump; as many as there was left of the sound before
    std::atomic<bool> Stopped = true;
    std::atomic<float> Level = 0;
};
