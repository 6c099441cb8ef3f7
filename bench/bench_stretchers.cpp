// How close the stretched sound comes to what it should be, and how long that takes.
//
// Drums, chords and a voice are synthesised twice: as they are, and as a perfect stretcher would play them. What a
// stretcher makes of the first is compared with the second by the spectra of short frames: the part of the sound that
// is wrong, 0 % at best. bench_stretchers.sh has other programs do the same, and comes back with "judge".
#include <cmath>
#include <cstdio>
#include <cstring>
#include <random>

#include "analysis/DSP_Stretching.h"
#include "core/Units.h"
#include "dsp/DSP_FFT.h"
#include "formats/Units.h"
#include "formats/WAVFiles.h"
#include "Measuring.h"

constexpr double Rate = 44100, Seconds = 30, Stretch = 1.5, Tau = 6.283185307179586;

// Time: by how much everything is slower. Pitches and the hits themselves stay as they are.
static float Chord(double t, double time) {
    const double bar = std::fmod(t / time, 2), root = 110 * std::exp2(std::floor(std::fmod(t / time, 8) / 2) * 5 / 12);
    double sum = 0;
    for (const double ratio : {1.0, 1.26, 1.5, 2.0, 3.0, 4.0}) sum += std::sin(Tau * root * ratio * t) / (1 + ratio);
    return float(0.3 * sum * std::sin(Tau * bar / 4));
}

static double Hit(int kind, double t, std::minstd_rand& noise) {
    const double hiss = double(noise()) / noise.max() - 0.5;
    if (kind == 0) return 0.7 * std::exp(-14 * t) * std::sin(Tau * (55 * t + 2 * (1 - std::exp(-50 * t))));
    if (kind == 1) return std::exp(-22 * t) * (0.4 * std::sin(Tau * 200 * t) + 0.6 * hiss);
    return 0.4 * std::exp(-80 * t) * hiss;
}

static void MakeDrums(TWAVSample& sample, double time) {
    for (int step = 0; step * 0.15 < Seconds; step++)
        for (const int kind : {2, step % 4 == 0 ? 0 : step % 4 == 2 ? 1 : 2}) {
            std::minstd_rand noise(unsigned(step * 3 + kind + 1));
            const int first = Round(step * 0.15 * time * Rate);
            for (int i = 0; i < 0.5 * Rate && first + i < sample.Length; i++)
                *sample.FloatPtr(first + i) += float(Hit(kind, i / Rate, noise));
        }
}

static void MakeVoice(TWAVSample& sample, double time) {
    double phase = 0;
    for (int i = 0; i < sample.Length; i++) {
        const double t = i / Rate / time;
        const double semitones = 4 * std::sin(Tau * 0.3 * t) + 0.4 * std::sin(Tau * 5.5 * t);
        const double frequency = 150 * std::exp2(semitones / 12), loud = std::pow(std::sin(Tau * t / 3), 2);
        phase += frequency / Rate;
        double sum = 0;
        for (int n = 1; n <= 24; n++) {
            const double f = n * frequency, vowel = std::exp(-std::pow((f - 600) / 300, 2)) +
                                                    0.5 * std::exp(-std::pow((f - 1200) / 300, 2)) + 0.05;
            sum += vowel * std::sin(Tau * n * phase);
        }
        sample.SetSample(i, 0, float(0.2 * sum * loud));
    }
}

static void Make(const char* kind, TWAVSample& sample, double time) {
    if (!std::strcmp(kind, "drums")) return MakeDrums(sample, time);
    if (!std::strcmp(kind, "voice")) return MakeVoice(sample, time);
    for (int i = 0; i < sample.Length; i++) sample.SetSample(i, 0, Chord(i / Rate, time));
}

// The difference of the spectra's magnitudes, as a part of the wanted ones. Shift: frames that the result is late.
static double Error(const TWAVSample& wanted, const TWAVSample& result, int shift) {
    constexpr int order = 11, size = 1 << order;
    TFFT<float> fft;
    fft.Init(order, ippAlgHintFast, IPP_FFT_NODIV_BY_ANY);
    double wrong = 0, all = 0;
    const auto spectrum = [&](const TWAVSample& sample, int first, float* frame) {
        for (int i = 0; i < size; i++) {
            const int at = first + i;
            const double window = 0.5 - 0.5 * std::cos(Tau * i / size);
            frame[i] = at >= 0 && at < sample.Length ? float(window * sample.GetSample(at, 0)) : 0;
        }
        fft.Forward(frame, frame);
    };
    for (int first = 0; first + size <= wanted.Length; first += size / 4) {
        float a[size], b[size];
        spectrum(wanted, first, a);
        spectrum(result, first + shift, b);
        for (int i = 1; i + 1 < size; i += 2) {  // R1, I1, R2, I2 ...
            const double x = std::hypot(a[i], a[i + 1]), y = std::hypot(b[i], b[i + 1]);
            wrong += (x - y) * (x - y);
            all += x * x;
        }
    }
    return 100 * std::sqrt(wrong / all);
}

constexpr const char* Kinds[] = {"drums", "chords", "voice"};

static String FileOf(const char* kind, const char* program) {
    return AnsiToString(std::string(kind) + "-" + program + ".wav");
}

static void Judge() {
    std::printf("%-12s %8s %8s %8s   %% wrong\n", "", Kinds[0], Kinds[1], Kinds[2]);
    for (const char* program : {"ours", "rubberband", "soundstretch"}) {
        std::printf("%-12s", program);
        for (const char* kind : Kinds) {
            TWAVSample wanted, result;
            LoadWAVFile(wanted, FileOf(kind, "wanted"));
            if (LoadWAVFile(result, FileOf(kind, program)) != lrOk) continue;
            double best = 1e9;
            for (int ms = -30; ms <= 30; ms += 3) best = std::min(best, Error(wanted, result, Round(ms * Rate / 1000)));
            std::printf(" %8.1f", best);
        }
        std::printf("\n");
    }
}

int main(int count, char**) {
    const TUnitsUser units({CoreUnits(), FormatUnits()});
    if (count > 1) return Judge(), 0;
    for (const char* kind : Kinds) {
        TWAVSample source(1, sfFloat32, int(Seconds * Rate), true);
        TWAVSample wanted(1, sfFloat32, int(Seconds * Rate * Stretch), true), result(wanted, true);
        Make(kind, source, 1);
        Make(kind, wanted, Stretch);
        const double seconds = BestSeconds(3, [&] {
            TTimeStretcher stretcher;
            stretcher.Init(256, 1, Rate, smE3Generic);
            stretcher.StretchBlock(source.FloatPtr(), result.FloatPtr(), source.Length, result.Length, 1, 1, true);
        });
        std::printf("%-12s %-8s %6.0f ms\n", "ours", kind, seconds * 1000);
        SaveWAVFile(source, FileOf(kind, "source"), wm24Bit);
        SaveWAVFile(wanted, FileOf(kind, "wanted"));
        SaveWAVFile(result, FileOf(kind, "ours"));
    }
}
