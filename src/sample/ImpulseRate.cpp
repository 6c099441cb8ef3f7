#include "sample/ImpulseRate.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "dsp/SoundProcs.h"
#include "sample/DSP_Resample.h"
#include "sample/DSP_ResampleSteady.h"

static constexpr int ResampleQuality = 9;

// Solves the symmetric, positive definite system Matrix * x = b for several b, each of which becomes its x.
static void SolveSymmetric(std::vector<double> matrix, int size, std::span<std::vector<double>> values) {
    const auto at = [&](int row, int column) -> double& { return matrix[size_t(row * size + column)]; };
    for (int i = 0; i < size; ++i)  // into a triangular matrix times its mirror image
        for (int j = 0; j <= i; ++j) {
            double sum = at(i, j);
            for (int k = 0; k < j; ++k) sum -= at(i, k) * at(j, k);
            at(i, j) = i == j ? std::sqrt(sum) : sum / at(j, j);
        }
    for (std::vector<double>& x : values) {
        for (int i = 0; i < size; ++i) {
            for (int k = 0; k < i; ++k) x[size_t(i)] -= at(i, k) * x[size_t(k)];
            x[size_t(i)] /= at(i, i);
        }
        for (int i = size - 1; i >= 0; --i) {
            for (int k = i + 1; k < size; ++k) x[size_t(i)] -= at(k, i) * x[size_t(k)];
            x[size_t(i)] /= at(i, i);
        }
    }
}

// Deletes the first Before frames and adds to the next ones what sounds the same. Band is the part of the spectrum that
// counts, below 1. The least squares of the difference there, plus a little of the frames themselves, which would
// become huge for the sake of the last thousandths.
static void FoldBeginning(TWAVSample& sample, int before, double band) {
    constexpr int Frames = 64;
    constexpr double Restraint = 1e-6;
    const auto likeness = [&](int distance) {  // of two clicks within the band
        const double x = std::numbers::pi * distance;
        return distance == 0 ? band : std::sin(band * x) / x;
    };
    std::vector<double> matrix(Frames * Frames);
    for (int i = 0; i < Frames; ++i)
        for (int j = 0; j < Frames; ++j) matrix[size_t(i * Frames + j)] = likeness(i - j) + (i == j ? Restraint : 0);
    std::vector<std::vector<double>> folded(sample.Channels, std::vector<double>(Frames));
    for (int c = 0; c < sample.Channels; ++c)
        for (int i = 0; i < Frames; ++i)
            for (int k = 1; k <= before; ++k)
                folded[size_t(c)][size_t(i)] += likeness(i + k) * sample.FloatPtr(before - k)[c];
    SolveSymmetric(std::move(matrix), Frames, folded);
    sample.DeleteFrames(0, before - 1);
    for (int c = 0; c < sample.Channels; ++c)
        for (int i = 0; i < std::min(Frames, sample.Length); ++i)
            sample.FloatPtr(i)[c] += float(folded[size_t(c)][size_t(i)]);
}

void SetImpulseRate(TWAVSample& impulse, double rate) {
    const double ratio = rate / impulse.SampleRate;
    if (ratio == 1 || impulse.IsEmpty()) return impulse.SetSampleRate(rate, 0);

    TResampler resampler;
    resampler.SetQuality(ResampleQualityTaps[ResampleQuality - 1]);
    resampler.SetSource(impulse);
    resampler.SetSpeed(1 / ratio);
    // The filter reaches beyond both ends, where it is to find silence.
    const int reach = resampler.KernelLength(), before = int(std::ceil(reach * ratio)), room = int(before / ratio) + 1;
    const int64_t length = before + int64_t(std::ceil((impulse.Length + reach) * ratio));
    impulse.InsertSilence(0, room - 1);
    impulse.InsertSilence(impulse.Length, impulse.Length);
    TWAVSample result(impulse.Channels, sfFloat32, int(std::min<int64_t>(length, INT32_MAX)), false);
    TSteadyResampler steady(impulse, false, resampler.GetKernel(), 1 / ratio, room - before / ratio);
    steady.Render(result.FloatPtr(), result.Length);

    constexpr double Audible = 20000 / 22050.0;  // of the band that both rates have
    FoldBeginning(result, before, Audible * std::min(1.0, 1 / ratio));
    impulse.Assign(std::move(result), spTakeData);
    impulse.SetSampleRate(rate, 0);
}
