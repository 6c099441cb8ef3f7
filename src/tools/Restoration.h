#pragma once
// Cleans samples with the restoration plug-in "Sorrelby.dll", which runs in a process of its own.
//
//     TARPluginHost host(sample.Channels);
//     TARPlugin plugin(host, sample);
//     if (!plugin.Loaded) ...
//     TNoiseProfile noise = LearnNoise(plugin, sample, first, last);
//     Restore(plugin, sample, otherFirst, otherLast, noise, {.Denoise = true});
//
// Both raise when the plug-in's process has ended, and the sample is then as it was before.
#include "hosting/BridgedPlugin.h"

class TWAVSample;

class TARPluginHost : public TBaseAudioPluginHost {
public:
    explicit TARPluginHost(int channels) : Channels(channels) {}
    bool IsPinConnected(bool, int index) override { return index < Channels; }

private:
    const int Channels;
};

using TNoiseProfile = std::vector<float>;  // levels in dB, evenly from 0 Hz to half the sample rate

class TARPlugin : public TBridgedPlugin {
public:
    // Loaded tells whether it works.
    TARPlugin(TARPluginHost& host, const TWAVSample& sample, TDisconnected onDisconnected = {});
    static bool IsInstalled();

    int GetProfileSize();
    TNoiseProfile ReadProfile();
    void WriteProfile(TNoiseProfile profile);  // ignored when it has another size

private:
    bool IsStereo() const;
    void Prepare();
};

struct TRestoration {
    bool Denoise = false, Declip = false, Declick = false, NoiseOnly = false, Preview = false;
    // From 0 to 1
    float Threshold = 0.5f, Amount = 0.5f;
    float ClipThreshold = 0.1f;  // below full scale
    float ClickSensitivity = 0.25f;
};

TNoiseProfile LearnNoise(TARPlugin& plugin, const TWAVSample& sample, int first, int last);
// Sample gets the float format. Frames outside of the range keep their values.
void Restore(TARPlugin& plugin, TWAVSample& sample, int first, int last, const TNoiseProfile& noise,
             const TRestoration& settings);
