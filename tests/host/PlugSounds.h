#pragma once
// Sounds to send through the built plug-in and impulses to send them through, as interleaved stereo.
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>

#include "formats/WAVFiles.h"
#include "host/BinFolder.h"
#include "support/PlugStates.h"

inline std::unique_ptr<TPlugHost> MakeHost(int rate = 44100) {
    auto host = std::make_unique<TPlugHost>(BinFolder() + L"Halvorin_x64.dll", BinFolder());
    EXPECT_EQ(host->LastError, "");
    host->SetSampleRate(rate);
    return host;
}

using TFrames = std::vector<float>;  // interleaved stereo

inline TFrames Noise(int frames, unsigned seed, double decay = 0) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<float> value(-0.5f, 0.5f);
    TFrames result(size_t(frames) * 2);
    for (size_t i = 0; i < result.size(); ++i) result[i] = value(random) * float(std::exp(-decay * double(i / 2)));
    return result;
}

inline void SaveFrames(const TFrames& frames, const String& name, double rate = 44100) {
    TWAVSample sample(2, sfFloat32, int(frames.size() / 2), false);
    std::memcpy(sample.FloatPtr(), frames.data(), frames.size() * 4);
    sample.SampleRate = sample.StoredRate = rate;
    SaveWAVFile(sample, name);
}

inline TFrames RenderAll(TPlugHost& host, TFrames sound, size_t frames, unsigned seed = 1) {
    host.Plug().HandleHostMessage(hmReset, 0, 0);
    sound.resize(frames * 2);
    std::mt19937 random(seed);
    for (size_t done = 0; done < frames;) {
        const size_t count = std::min<size_t>(frames - done, 1 + random() % 1500);
        host.Render(&sound[done * 2], &sound[done * 2], int(count));
        done += count;
    }
    return sound;
}

// A click through the plug-in gives the impulse that it plays.
inline TFrames PlayedImpulse(TPlugHost& host, size_t frames) {
    host.SetParam(0, 0);
    host.SetParam(1, 1000);
    TFrames click(2 * frames);
    click[0] = click[1] = 1;
    return RenderAll(host, click, frames);
}
