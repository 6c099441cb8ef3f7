#pragma once
// Convolves a range of a sample with an impulse response, offline, and mixes the result back in.
//
// SetTarget, then one of the three operations that make an impulse: each answers the settings that suit it. Change what
// you like and hand them to FilterInPlace. When something is to happen to the wet signal first: Filter, then Mix with
// the same range, and AppendTail when the impulse is to ring out behind it. The target may be resampled and widened to
// fit the impulse: the range is returned as it is afterwards. Out of memory raises.
#include "sample/WAV.h"

enum class TImpulseNorm {
    Energy,  // an impulse of unit energy
    DCGain,  // an impulse that keeps a constant signal
};

enum class TFilterPhase {
    Linear,   // all frequencies stay where they are in time; the response begins before the sound
    Minimum,  // nothing comes before the sound, so it may begin with its first frame
};

struct TFilterSettings {
    float DryGain = 0, WetGain = 1;
    bool AddTail = true;                             // the wet signal goes on behind the range
    bool SilenceBefore = true, SilenceAfter = true;  // nothing outside the range is heard
    int Delay = 0;                                   // of the wet signal in frames, also negative
    float StopLevel = -1;                            // above 0: gives up once the wet signal is that loud
    int FadeFrames = 0;                              // FilterInPlace: fades the wet signal in and out
};

class TFFTFilter {
public:
    void SetTarget(TWAVSample& sample) { Target = &sample; }

    TFilterSettings SetImpulse(const TWAVSample& impulse, TImpulseNorm norm);
    // An equaliser. The curve has 2^n + 1 points from 0 Hz to half the sample rate: gains, and with linear phase more
    // phases in radians in a second channel. With Smooth the response gets short: with linear phase by smoothing the
    // curve first, in place, with minimum phase by fading it out, which leaves more of narrow bands.
    TFilterSettings SetEQCurve(TWAVSample& curve, bool smooth, TFilterPhase phase = TFilterPhase::Linear);
    // Noise that blurs: its middle stands for the moment itself. Always the same, so that a preview sounds like the
    // result; with Wide another one in each channel. Shape: a gain for each frame, or none.
    TFilterSettings SetNoiseImpulse(int length, bool wide, std::span<const float> shape = {});

    void PrepareTarget(int& first, int& last);  // filtering calls it; call it to learn the range before
    // All in one: far less memory, thus faster.
    void FilterInPlace(int& first, int& last, const TFilterSettings& settings);

    // The peak of the wet signal when there is a stop level, -1 when that was reached, otherwise 0.
    float Filter(int& first, int& last, const TFilterSettings& settings);
    void Mix(int first, int last);
    void AppendTail(int first, int& last);

    const TWAVSample& GetImpulse() const { return Impulse; }
    float GetNormFactor() const { return NormFactor; }  // what the wet signal is multiplied by, apart from its gain
    // After Filter. Its first frame belongs to the first of the range; behind the frames that Mix and AppendTail use
    // there are others.
    TWAVSample& WetSample() { return Wet; }

    String CaptionPrefix;       // of the progress reports
    int LongestPart = 1 << 23;  // impulses that are longer are convolved in parts: there is a largest FFT

private:
    class TBlocks;

    void PrepareImpulse();
    void ShowCaption(const String& text) const;

    TWAVSample* Target = nullptr;
    TWAVSample Impulse, Wet;
    TFilterSettings Settings;  // of the last Filter
    int ImpulseLatency = 0;    // from a frame to its place in the convolution, in frames
    int Latency = 0;           // the same with the delay
    int ImpulseStart = 0;      // silent frames that were taken off its start
    float NormFactor = 1;
    float WetGain = 1;  // of the last Mix
    TImpulseNorm Norm = TImpulseNorm::Energy;
};

// Smooths an equaliser curve in place; Width is a part of its whole length.
void SmoothCurveGaussian(TWAVSample& curve, double width);
