#pragma once
// Plays the edited sample itself through the plug-in's output: forwards, or at whatever speed the user scrubs with.
//
// The user interface changes it while the host's processing is locked; the audio thread renders while it holds the
// edit lock, so the sample and its envelopes stand still. Speed, envelopes and gains are taken anew every millisecond.
#include <atomic>

#include "dsp/DSP_Mixing.h"
#include "dsp/DSP_Smoothing.h"
#include "plugin/PlugWindow.h"
#include "sample/DSP_Resample.h"

class TPreviewPlayer {
public:
    TPreviewPlayer();

    void SetRate(double rate);
    void SetSource(TWAVSample& sample, int first, int last);
    void RemoveSource() {
        Source = nullptr;
        Shown = -1;
    }
    void SetPosition(double position);  // clamped to the range
    void SetTargetSpeed(double speed) { TargetSpeed = speed; }
    void ResetSmoothing();  // the next block starts at the target speed and gains at once

    bool HasSource() const { return Source != nullptr; }
    double First() const { return Resampler.First(); }
    double Position() const;  // -1 without a sample
    // For the play cursor, from any thread.
    double ShownPosition() const { return Shown; }
    double ShownSpeed() const { return Speed; }
    float TakeLevel() { return Level.exchange(0); }  // the loudest output since the last call
    bool IsMoving() const { return TargetSpeed != 0; }
    // Nothing left to render until the target speed changes.
    bool IsStopped() const { return Stopped && TargetSpeed == 0; }
    bool HasEnded() const { return Source && Resampler.Position >= Resampler.End(); }

    // Adds the preview to Dest (stereo frames). Scratch holds as many.
    void Render(float* dest, float* scratch, int length, IPlugWindow& window, const TAudioRenderer& renderer);

private:
    void StartSubBlock(IPlugWindow& window, const TAudioRenderer& renderer);

    TResampler Resampler;
    TWAVSample* Source = nullptr;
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
