#pragma once
// Plays the edited sample itself through the plug-in's output: forwards, or at whatever speed the user scrubs with.
//
// The user interface changes it while the host's processing is locked; the audio thread renders while it holds the
// edit lock, so the sample and its envelopes stand still. Speed, envelopes and gains are taken anew every millisecond.
#include <utility>

#include "dsp/DSP_Mixing.h"
#include "dsp/DSP_Smoothing.h"
#include "plugin/PlugWindow.h"
#include "sample/DSP_Resample.h"

class TPreviewPlayer {
public:
    TPreviewPlayer();

    void SetRate(double rate);
    void SetSource(TWAVSample& sample, int first, int last);
    void RemoveSource() { Source = nullptr; }
    void SetPosition(double position);  // clamped to the range
    void SetTargetSpeed(double speed) { TargetSpeed = speed; }
    void ResetSmoothing();  // the next block starts at the target speed and gains at once

    bool HasSource() const { return Source != nullptr; }
    double First() const { return Resampler.First(); }
    double Position() const;  // -1 without a sample
    bool IsMoving() const { return TargetSpeed != 0; }
    // Nothing left to render until the target speed changes.
    bool IsStopped() const { return Stopped && TargetSpeed == 0; }
    bool HasEnded() const { return Source && Resampler.Position >= Resampler.End(); }
    float TakeLevel() { return std::exchange(Level, 0.0f); }  // the loudest output since the last call

    // Adds the preview to Dest (stereo frames). Scratch holds as many.
    void Render(float* dest, float* scratch, int length, IPlugWindow& window, const TAudioRenderer& renderer);

private:
    void StartSubBlock(IPlugWindow& window, const TAudioRenderer& renderer);

    TResampler Resampler;
    TWAVSample* Source = nullptr;
    double TargetSpeed = 0, Speed = 0;
    TSmootherParams SmootherParams;
    TSmootherState Smoother;
    int SubBlockFrames = 44, SubBlockPos = 0;
    TStereoRamp Gains;
    bool MatrixReset = false, Stopped = true;
    float Level = 0;
};
