// Scrolling and zooming through an hour of stereo, as the editor's view draws it: 16 ms for a picture keep 60 a second.
#include <cmath>
#include <cstdio>
#include <functional>
#include <random>

#include "editor/HQWAVScope.h"
#include "graphics/Units.h"
#include "Measuring.h"

namespace {
// Paints an hour of noise into a bitmap, first as waveforms and then as spectrograms, at several
// zooms. A test is a function of the step, from 0 to Steps - 1, that works out its own position in
// the recording. Measure paints step 0 once without the clock, then prints the mean and the
// longest time of the steps. One sample, scope and bitmap serve all tests, so settings made for
// the spectrograms come after the waveforms.
constexpr int Width = 1600, Height = 400, Steps = 500;

void FillWithNoise(TWAVSample& sample) {
    std::minstd_rand random(1);
    for (int i = 0; i < sample.Length; ++i) {
        // Between 1000 and 15000, rising and falling about every 13 seconds. At 8000, the random 0
        // to 65535 become -8000 to 7999.
        const int swell = int(8000 + 7000 * std::sin(i * 1e-5));
        const auto value = int16_t(int(random() >> 8 & 0xFFFF) * swell / 32768 - swell);
        sample.Int16Ptr(i)[0] = value;
        sample.Int16Ptr(i)[1] = int16_t(-value / 2);
    }
}

void Measure(const char* name, const std::function<void(int)>& paint) {
    paint(0);
    double longest = 0, sum = 0;
    for (int step = 0; step < Steps; ++step) {
        const double time = BestSeconds(1, [&] { paint(step); });
        longest = std::max(longest, time);
        sum += time;
    }
    std::printf("%-44s%8.2f ms, at most %6.2f\n", name, sum / Steps * 1000, longest * 1000);
}
}  // namespace

int main() {
    const TUnitsUser units{CoreUnits(), GraphicsUnits()};
    TWAVSample sample(2, sfInt16, 3600 * 48000, false);
    sample.SampleRate = 48000;
    FillWithNoise(sample);
    const TOwned<THQWAVScope> scope(Create<THQWAVScope>(nullptr));
    // The scope is given only a pointer; the sample is declared before it and so outlives it.
    scope->Sample = &sample;
    scope->MipMapBlock = 96;
    TDIB dib(Width, Height, 32);

    // 172800000 frames / 1600 pixels = 108000 frames for a pixel.
    const double all = double(sample.Length) / Width;
    const auto paintChannels = [&](double samplesPerPixel, int step) {
        // The negated offset of the picture in pixels. At 300 frames a pixel the hour is 576000
        // pixels wide, so step 250 gives -287200; with the whole hour in view it stays 0.
        const int64_t x = -int64_t((sample.Length / samplesPerPixel - Width) * step / Steps);
        for (const int channel : {0, 1})
            scope->PaintPeaks(dib, x, samplesPerPixel, Height / 2, Height / 2, TPixel(0xFF9FC8F1), 144, channel);
    };
    std::printf("%d scroll steps, %d x %d pixels\n", Steps, Width, Height);
    // Has to come before the other pictures, so that work done just once shows here.
    std::printf("first picture: %.0f ms\n", 1000 * BestSeconds(1, [&] { paintChannels(all, 0); }));
    Measure("waveform, the whole hour", [&](int) { paintChannels(all, 0); });
    Measure("waveform, five minutes", [&](int step) { paintChannels(all / 12, step); });
    Measure("waveform, ten seconds", [&](int step) { paintChannels(300, step); });
    Measure("waveform, a tenth of a second", [&](int step) { paintChannels(3, step); });
    // From 108000 frames a pixel down to about 6.7, moving along the recording at the same time.
    Measure("waveform, zooming", [&](int step) { paintChannels(all * std::exp2(-step * 14.0 / Steps), step); });

    for (int i = 0; i < 256; ++i) scope->Gradient.push_back(TPixel(i, i, i, 255));
    scope->SetThreading(1);
    scope->Reassigned = scope->NaturalWeighting = true;
    const auto measureSpectrum = [&](const char* name, int bands, double samplesPerPixel) {
        // Outside the clock: the untimed first picture in Measure takes what follows from the new
        // size.
        scope->SetFFTSize(bands);
        Measure(name, [&](int step) {
            const int64_t x = -int64_t((sample.Length / samplesPerPixel - Width) * step / Steps);
            scope->PaintSpectrogram(dib, x, samplesPerPixel, 0, Height);
        });
    };
    measureSpectrum("spectrogram, 1024 bands, the whole hour", 1024, all);
    measureSpectrum("spectrogram, 1024 bands, ten seconds", 1024, 300);
    measureSpectrum("spectrogram, 256 bands, ten seconds", 256, 300);
}
