#pragma once
// Plays the edited sample itself through the plug-in's output: forwards, or at whatever speed the user scrubs with.
//
// What it plays is a copy that nobody changes, so the user edits on while the sound goes on; each edit ends with a new
// copy. The user interface makes it first and then exchanges it, while the host's processing is locked for that moment.
// Speed, envelopes and gains are taken anew every millisecond.
#include <atomic>
#include <memory>

#include "dsp/DSP_Mixing.h"
#include "dsp/DSP_Smoothing.h"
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
    TPreviewPlayer();

    void SetRate(double rate);
    void ExchangeSource(std::unique_ptr<TPreviewSource>& source);  // null: plays nothing
    void SetPosition(double position);                             // clamped to the range
    void SetTargetSpeed(double speed) { TargetSpeed = speed; }
    void ResetSmoothing();  // the next block starts at the target speed and gains at once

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

    TResampler Resampler;
    std::unique_ptr<TPreviewSource> Source;
    double TargetSpeed = 0;
    std::atomic<double> Speed = 0, Shown = -1;
    TSmootherParams SmootherParams;
    TSmootherState Smoother;
    int SubBlockFrames = 44, SubBlockPos = 0;
    TStereoRamp Gains;
    bool MatrixReset = false;
    std::atomic<bool> Stopped = true;
    std::atomic<float> Level = 0;
};
