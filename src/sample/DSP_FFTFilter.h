#pragma once
// Convolves a range of a sample with an impulse response, offline, and mixes the result back in.
//
// Call SetTarget, then one of the three operations that make an impulse (they reset the settings below), then change
// settings, then Filter and Mix with the same range, and AppendTail when the impulse is to ring out behind it. The
// target may be resampled and widened to fit the impulse: Filter returns the range as it is afterwards.
// Out of memory raises.
#include "dsp/DSP_FFT.h"
#include "sample/WAV.h"

enum class TImpulseNorm {
    Energy,  // an impulse of unit energy
    DCGain,  // an impulse that keeps a constant signal
    Level,   // the wet signal gets the root mean square of the dry one
};

class TFFTFilter {
public:
    void SetTarget(TWAVSample& sample) { Target = &sample; }

    void SetImpulse(const TWAVSample& impulse, TImpulseNorm norm);
    // A linear-phase equaliser. The curve has 2^n + 1 points from 0 Hz to half the sample rate: gains, and phases in
    // radians in a second channel. With Smooth it is smoothed first, in place.
    void SetEQCurve(TWAVSample& curve, bool smooth);
    void SetNoiseImpulse(int length, int seed);

    void PrepareTarget(int& first, int& last);  // Filter calls it; call it to learn the range before
    void Filter(int& first, int& last);
    void Mix(int first, int last);
    void AppendTail(int first, int& last);

    float DryGain = 0, WetGain = 1;
    bool AddTail = true;
    bool SilenceBefore = true, SilenceAfter = true;  // nothing outside the range is heard
    int Latency = 0;                                 // from a frame to its place in the convolution, in frames

    // Above 0, Filter gives up once the wet signal is that loud. Afterwards: the peak, or -1 when it gave up.
    float StopLevel = -1;
    String CaptionPrefix;  // of the progress reports

private:
    void Reset();
    void PrepareImpulse();
    void ShowCaption(const String& text) const;

    TWAVSample* Target = nullptr;
    TWAVSample Impulse, Wet;
    int ImpulseStart = 0;  // silent frames that were taken off its start
    float NormFactor = 1;
    TImpulseNorm Norm = TImpulseNorm::Energy;
    TFFT FFT;
};

// Smooths an equaliser curve in place; Width is a part of its whole length.
void SmoothCurveGaussian(TWAVSample& curve, double width);
