// A minute of stereo from one sample rate to another, at each quality, beside soxr's HQ recipe. What is left of a tone
// at 90 % of the lower Nyquist frequency, and how loud everything else is, tells which qualities are comparable.
#include <soxr.h>

#include <cmath>
#include <complex>
#include <cstdio>
#include <functional>
#include <numbers>
#include <optional>
#include <span>

#include "core/Units.h"
#include "dsp/SoundProcs.h"
#include "Measuring.h"
#include "sample/DSP_Resample.h"
#include "sample/DSP_ResampleSteady.h"

static constexpr int Seconds = 60;
// Writes the result to memory that is there already: fresh pages would cost more than the conversion.
using TConvert = std::function<void(const TWAVSample& source, double ratio, std::span<float> result)>;

static void ConvertWithSoxr(const TWAVSample& source, double ratio, std::span<float> result) {
    const soxr_quality_spec_t quality = soxr_quality_spec(SOXR_HQ, 0);
    const soxr_t soxr = soxr_create(1, ratio, 2, nullptr, nullptr, &quality, nullptr);
    size_t read = 0, written = 0;
    const auto process = [&](const float* in, int count) {
        soxr_process(soxr, in, size_t(count), &read, result.data(), result.size() / 2, &written);
        result = result.subspan(2 * written);
    };
    for (int from = 0; from < source.Length; from += int(read))
        process(source.FloatPtr(from), std::min(8192, source.Length - from));
    process(nullptr, 0);
    soxr_delete(soxr);
}

// As samples are converted when Steady, else as previews play.
static TConvert ConvertWithTaps(int taps, bool steady) {
    return [=](const TWAVSample& source, double ratio, std::span<float> result) {
        constexpr int Block = 1024;
        TResampler resampler;
        resampler.SetQuality(taps);
        resampler.SetSource(source);
        resampler.SetSpeed(1 / ratio);
        resampler.PlayPastEnd = true;
        std::optional<TSteadyResampler> converter;
        if (steady && taps >= TSteadyResampler::MinKernelLength)
            converter.emplace(source, false, resampler.GetKernel(), 1 / ratio);
        for (; result.size() >= 2 * Block; result = result.subspan(2 * Block))
            if (converter)
                converter->Render(result.data(), Block);
            else
                resampler.Render(result.data(), Block, true);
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
    std::vector<float> result(2 * size_t(length * to / from));
    const double best = BestSeconds(5, [&] { convert(source, to / from, result); });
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
    const TUnitsUser units({CoreUnits()});
    for (const auto& [from, to] : {std::pair{44100.0, 48000.0}, {48000.0, 44100.0}, {44100.0, 54321.0}}) {
        std::printf("%g to %g Hz              time         tone          rest\n", from, to);
        Measure("soxr HQ", ConvertWithSoxr, from, to);
        for (int quality = 1; quality <= 9; ++quality) {
            char name[40];
            std::snprintf(name, sizeof name, "quality %d, %d taps", quality, ResampleQualityTaps[quality - 1]);
            Measure(name, ConvertWithTaps(ResampleQualityTaps[quality - 1], true), from, to);
        }
    }
    std::printf("Rendered as previews are\n");
    Measure("12 taps", ConvertWithTaps(12, false), 44100, 48000);
    Measure("32 taps", ConvertWithTaps(32, false), 44100, 48000);
    Measure("32 taps, low-pass", ConvertWithTaps(32, false), 48000, 44100);
}
