#pragma once
// The whole restoration at one sample rate: repairs first, as clicks and clipped peaks spread over all frequencies,
// then the noise. Nothing here allocates after the constructor.
#include <array>

#include "sorrelby/Denoiser.h"
#include "sorrelby/Repairer.h"

struct TRestoreSettings {
    TRepairSettings Repair;
    bool Denoise = false, NoiseOnly = false;
    float Threshold = 0, Amount = 20;  // in dB
};

class TRestorer {
public:
    explicit TRestorer(double sampleRate);

    int Latency() const { return int(Channels[0].Original.size()); }
    void Reset();  // also ends learning
    void Process(const float* const* inputs, float* const* outputs, int frames, const TRestoreSettings& settings);

    // ---- The noise: one level in dB for each bin
    void Learn(const float* const* inputs, int frames);
    int ProfileSize() const { return Frames.Bins; }
    int ReadProfile(float* levels, int count) const;  // 0: there is none, or it has another size
    int WriteProfile(const float* levels, int count);

private:
    struct TChannel {
        TChannel(TNoiseFrames& frames, double sampleRate);
        TNoiseLearner Learner;
        TRepairer Repairer;
        TDenoiser Denoiser;
        std::vector<float> Original;  // the latest input
        size_t Place = 0;
    };
    void TakeProfile();

    TNoiseFrames Frames;
    std::array<TChannel, 2> Channels;
    std::vector<float> Noise, Heard;  // powers against full scale
    bool HasLearned = false, HasProfile = false;
};
