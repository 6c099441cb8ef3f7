#include "sorrelby/Restorer.h"

#include <algorithm>
#include <cmath>

constexpr float LowestLevel = -200;  // of a profile, in dB

static float PowerOf(float dB) {
    return std::pow(10.0f, dB / 10);
}

TRestorer::TChannel::TChannel(TNoiseFrames& frames, double sampleRate)
    : Learner(frames), Repairer(sampleRate), Denoiser(frames), Original(Repairer.Latency() + Denoiser.Latency()) {}

TRestorer::TRestorer(double sampleRate)
    : Frames(sampleRate),
      Channels{{{Frames, sampleRate}, {Frames, sampleRate}}},
      Noise(Frames.Bins),
      Heard(Frames.Bins) {}

void TRestorer::Reset() {
    if (HasLearned) TakeProfile();
    HasLearned = false;
    for (TChannel& channel : Channels) {
        channel.Learner.Reset();
        channel.Repairer.Reset();
        channel.Denoiser.Reset();
        std::fill(channel.Original.begin(), channel.Original.end(), 0.0f);
        channel.Place = 0;
    }
}

void TRestorer::Learn(const float* const* inputs, int frames) {
    for (size_t c = 0; c < Channels.size(); ++c) Channels[c].Learner.Process(inputs[c], frames);
    HasLearned = true;
}

// Of the louder channel, bin by bin: the other one may be silent.
void TRestorer::TakeProfile() {
    HasProfile = false;
    std::fill(Noise.begin(), Noise.end(), 0.0f);
    for (TChannel& channel : Channels) {
        if (!channel.Learner.GetPowers(Heard.data())) return;
        std::transform(Noise.begin(), Noise.end(), Heard.begin(), Noise.begin(),
                       [](float a, float b) { return std::max(a, b); });
    }
    HasProfile = true;
}

int TRestorer::ReadProfile(float* levels, int count) const {
    if (!HasProfile || count != ProfileSize()) return 0;
    std::transform(Noise.begin(), Noise.end(), levels,
                   [](float power) { return std::max(10 * std::log10(power), LowestLevel); });
    return count;
}

int TRestorer::WriteProfile(const float* levels, int count) {
    if (count != ProfileSize()) return 0;
    std::transform(levels, levels + count, Noise.begin(),
                   [](float level) { return level > LowestLevel ? PowerOf(std::min(level, 100.0f)) : 0; });
    HasProfile = true;
    return count;
}

void TRestorer::Process(const float* const* inputs, float* const* outputs, int frames,
                        const TRestoreSettings& settings) {
    const TDenoiseSettings denoise{.Noise = settings.Denoise && HasProfile ? Noise.data() : nullptr,
                                   .Threshold = PowerOf(settings.Threshold),
                                   .Floor = std::sqrt(PowerOf(-settings.Amount))};
    for (size_t c = 0; c < Channels.size(); ++c) {
        TChannel& channel = Channels[c];
        float* const output = outputs[c];
        // One broken number would stay in the filters' memory for good.
        std::transform(inputs[c], inputs[c] + frames, output,
                       [](float value) { return std::abs(value) < 1e6f ? value : 0; });
        channel.Repairer.Process(output, frames, settings.Repair);
        channel.Denoiser.Process(output, frames, denoise);
        for (int i = 0; i < frames; ++i) {
            const float original = channel.Original[channel.Place];
            channel.Original[channel.Place] = inputs[c][i];
            if (++channel.Place == channel.Original.size()) channel.Place = 0;
            if (settings.NoiseOnly) output[i] = original - output[i];
        }
    }
}
