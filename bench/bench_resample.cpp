// A minute of stereo from one sample rate to another, at each quality, beside soxr's HQ recipe. What is left of a tone
// at 90 % of the lower Nyquist frequency, and how loud everything else is, tells which qualities are comparable.
#include <soxr.h>

#include <chrono>
#include <cmath>
#include <complex>
#include <cstdio>
#include <functional>
#include <numbers>

#include "dsp/SoundProcs.h"
#include "sample/DSP_Resample.h"

static constexpr int Seconds = 60;
using TConvert = std::function<int(const TWAVSample&, double ratio, std::vector<float>& result)>;

static int ConvertWithSoxr(const TWAVSample& source, double ratio, std::vector<float>& result) {
    const soxr_quality_spec_t quality = soxr_quality_spec(SOXR_HQ, 0);
    const soxr_t soxr = soxr_create(1, ratio, 2, nullptr, nullptr, &quality, nullptr);
    size_t done = 0, read = 0, written = 0;
    for (int at = 0; at < source.Length; at += int(read)) {
        soxr_process(soxr, source.FloatPtr(at), size_t(std::min(8192, source.Length - at)), &read, &result[2 * done],
                     result.size() / 2 - done, &written);
        done += written;
    }
    soxr_process(soxr, nullptr, 0, nullptr, &result[2 * done], result.size() / 2 - done, &written);
    soxr_delete(soxr);
    return int(done + written);
}

static TConvert ConvertWithTaps(int taps) {
    return [=](const TWAVSample& source, double ratio, std::vector<float>& result) {
        TResampler resampler;
        resampler.SetQuality(taps);
        resampler.SetSource(source);
        resampler.SetSpeed(1 / ratio);
        int done = 0;
        while (const int written = resampler.Render(&result[2 * size_t(done)], 1024, true)) done += written;
        return done;
    };
}

static double Decibels(double x) {
    return 20 * std::log10(x);
}

static void Measure(const char* name, const TConvert& convert, double from, double to) {
    const int length = int(Seconds * from);
    const double frequency = 0.45 * std::min(from, to);
    TWAVSample source(2, sfFloat32, length, false);
    for (int i = 0; i < length; ++i)
        source.FloatPtr(i)[0] = source.FloatPtr(i)[1] =
            float(std::sin(2 * std::numbers::pi * frequency / from * double(i)));
    std::vector<float> result(size_t(2 * (length * to / from + 2000)));
    double best = 1e9;
    for (int round = 0; round < 5; ++round) {
        const auto start = std::chrono::steady_clock::now();
        convert(source, to / from, result);
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    // A second from the middle holds a whole number of periods: the tone is one bin, the rest is error.
    const int count = int(to), first = int(to) * 20;
    std::complex<double> tone = 0;
    double energy = 0;
    for (int i = 0; i < count; ++i) {
        const double x = result[2 * size_t(first + i)];
        tone += x * std::polar(1.0, -2 * std::numbers::pi * frequency / to * i);
        energy += x * x;
    }
    const double level = 2 * std::abs(tone) / count;
    const double rest = std::sqrt(std::max(1e-20, 2 * energy / count - level * level));
    std::printf("%-22s%10.1f ms%10.2f dB%10.1f dB\n", name, best * 1000, Decibels(level), Decibels(rest));
}

int main() {
    for (const auto& [from, to] : {std::pair{44100.0, 48000.0}, {48000.0, 44100.0}, {44100.0, 54321.0}}) {
        std::printf("%g to %g Hz              time         tone          rest\n", from, to);
        Measure("soxr HQ", ConvertWithSoxr, from, to);
        for (int quality = 1; quality <= 9; ++quality) {
            char name[40];
            std::snprintf(name, sizeof name, "quality %d, %d taps", quality, ResampleQualityTaps[quality - 1]);
            Measure(name, ConvertWithTaps(ResampleQualityTaps[quality - 1]), from, to);
        }
    }
    std::printf("Without preparation for a steady speed, as previews play\n");
    Measure("12 taps", ConvertWithTaps(12), 44100, 48000);
    Measure("32 taps", ConvertWithTaps(32), 44100, 48000);
    Measure("32 taps, low-pass", ConvertWithTaps(32), 48000, 44100);
}
