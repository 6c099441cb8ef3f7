// Saving and loading a minute of stereo sound in every format. bench_formats.sh then does the same with the programs
// that come with each format, on the same minute.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <numbers>
#include <random>

#include "formats/SmpLoader.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/SmpLoader_WavPack.h"
#include "formats/SmpSaver_MP3.h"
#include "formats/WAVFiles.h"
#include "Measuring.h"

// Decaying chords over a little noise: as hard to compress as music.
static void Fill(TWAVSample& sample) {
    // A fixed seed gives the same noise in each run, so that results can be compared between runs.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> noise(-0.01, 0.01);
    const double rate = sample.SampleRate;
    for (int i = 0; i < sample.Length; ++i) {
        const double time = i / rate, sinceBeat = std::fmod(time, 0.5);
        // The root climbs a semitone every two seconds and starts again after twelve steps. At 5 s
        // the step is 2, which gives 110 * 2^(2/12), about 123.5 Hz.
        const double root = 110 * std::exp2(int(time / 2) % 12 / 12.0);
        // Higher partials are quieter and die away faster after each beat. Taking the whole cycles
        // off the phase with fmod keeps the argument of sin small.
        double value = 0;
        for (int partial = 1; partial <= 12; ++partial)
            value += std::sin(2 * std::numbers::pi * std::fmod(root * partial * time, 1)) *
                     std::exp(-sinceBeat * partial) / partial;
        // Twelve partials add up to at most 1 + 1/2 + ... + 1/12, about 3.1, so the louder channel
        // stays within 0.3 * 3.1 + 0.01 = 0.94. Different gains and separate noise keep the two
        // channels from being equal.
        for (int c = 0; c < 2; ++c) sample.SetSample(i, c, float(value * (c ? 0.3 : 0.25) + noise(random)));
    }
}

int main() {
    constexpr int Duration = 60;
    TWAVSample sample(2, sfInt16, 44100 * Duration, true);
    Fill(sample);
    // Each name serves both for saving and for loading, and the functions refer to the one sample
    // filled above.
    const struct {
        const wchar_t* Name;
        std::function<void(const String&)> Save;
    } formats[] = {
        {L"minute.wav", [&](const String& name) { SaveWAVFile(sample, name); }},
        {L"minute.flac", [&](const String& name) { SaveFLACFile(sample, name, 16, 5 / 8.0f); }},
        {L"minute.ogg", [&](const String& name) { SaveOggFile(sample, name, -0.5f); }},
        {L"minute.wv", [&](const String& name) { SaveWavPackFile(sample, name, 0); }},
        {L"minute.mp3", [&](const String& name) { SaveMP3File(sample, name, 192, nullptr); }},
    };
    std::printf("times real time     saving   loading\n");
    for (const auto& format : formats) {
        const double save = BestSeconds(3, [&] { format.Save(format.Name); });
        // Loading needs the file that the last save left. The sample is new in each turn, so its
        // memory is part of the time.
        const double load = BestSeconds(3, [&] {
            TWAVSample loaded;
            if (LoadSampleFile(loaded, format.Name) != 0) std::printf("not loaded\n");
        });
        // Half a second for the minute prints as 120 times real time.
        std::printf("%-16ls%10.0f%10.0f\n", format.Name, Duration / save, Duration / load);
        // The WAV file stays on the disk, for the script to use the same minute.
        if (ExtractFileExt(format.Name) != L".wav") std::filesystem::remove(format.Name);
    }
}
