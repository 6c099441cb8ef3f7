#pragma once
// Converts a sample from start to end at one speed: what TResampler renders with the same kernel, several times faster.
//
// The long kernel runs as an FFT convolution that gives two values for each source frame. The signal then fills only
// half of its band, so a short kernel finds the values in between. Every windowed sinc gains from it.
#include "dsp/DSP_FFT.h"
#include "sample/DSP_ResampleKernels.h"
#include "sample/WAV.h"

class TSteadyResampler {
public:
    static constexpr int MinKernelLength = 8;

    // Loop goes round the sample's loop at its end. Speed is above 0, Start a position from 0 on, the sample stays as
    // it is. Out of memory raises.
    TSteadyResampler(const TWAVSample& sample, bool loop, const TResampleKernel& kernel, double speed,
                     double start = 0);
    void Render(float* dest, int count);  // the next frames, with the sample's channels

private:
    void MakeResponses(const TResampleKernel& kernel);
    void ReadSource(int64_t first, int count);
    void NextBlock();

    const TWAVSample& Sample;
    const bool Loop;
    const double Step;   // values between two output frames
    const double First;  // the value of the first one
    const int HalfLength;
    const bool FullBand;
    int64_t Rendered = 0;

    TFFT<float> FFT;
    int BlockFrames = 0;                              // source frames that each convolution adds
    int64_t NextFrame = 0;                            // the first of the next one
    std::vector<float> Responses[2];                  // spectra of the kernel at whole frames and half way between them
    std::vector<float> Source[2], Spectrum, Part[2];  // work areas; Source by channel
    TWAVMapView View;

    std::vector<float> Values[2];  // by channel: two for each source frame
    int64_t FirstValue = 0, EndValue = 0;
    std::unique_ptr<TShortKernel> Short;
};
