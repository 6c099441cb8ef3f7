#pragma once
// Takes learned noise out of one channel: every frequency is turned down by as much as it holds of the noise.
#include "stretching/RealFFT.h"

// What both the learning and the cleaning work with: overlapping frames of a length that suits the rate.
struct TNoiseFrames {
    explicit TNoiseFrames(double sampleRate);
    void Analyse(const float* signal);  // into Spectrum

    TRealFFT FFT;
    const int Size, Hop, Bins;  // Bins without half the sample rate
    std::vector<float> Window, Signal;
    std::vector<TBin> Spectrum;
    const float FullScale;  // the power in a bin of a sine wave from -1 to 1
};

class TNoiseLearner {
public:
    explicit TNoiseLearner(TNoiseFrames& frames);
    void Reset();
    void Process(const float* data, int frames);
    // The mean power of each bin so far, against full scale. False: it has heard next to nothing.
    bool GetPowers(float* powers);

private:
    TNoiseFrames& Frames;
    std::vector<float> History;
    std::vector<double> Sums;
    int Filled = 0, Count = 0;
};

struct TDenoiseSettings {
    const float* Noise = nullptr;  // the power of each bin
    float Threshold = 1;           // how much more than that counts as noise
    float Floor = 0.1f;            // what stays of it
};

class TDenoiser {
public:
    explicit TDenoiser(TNoiseFrames& frames);
    int Latency() const { return Frames.Size; }
    void Reset();
    void Process(float* data, int frames, const TDenoiseSettings& settings);  // in place, late by Latency

private:
    void ProcessFrame(const TDenoiseSettings& settings);

    TNoiseFrames& Frames;
    std::vector<float> History, Sum, Ready;
    std::vector<float> Clean;  // the power that the last frame was left with, against the noise
    std::vector<float> Gains;
    int Filled = 0;
};
