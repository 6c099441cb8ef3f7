#include "plugin/ToneBound.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "dsp/DSP_FFT.h"

namespace {
// The spectra of both channels, for pieces of an impulse that are short enough for quick transforms and
// long enough to tell tones from noise.
class TPieces {
public:
    explicit TPieces(const TWAVSample& impulse)
        : Impulse(impulse), Length(std::clamp(Round(impulse.MsToFrames(1000)), 1, 1 << 22)) {
        // At least twice the length: no tone falls between two points.
        if (!FFT.Init(CeilLog2(2 * int64_t(Length)), ippAlgHintNone, IPP_FFT_NODIV_BY_ANY)) throw EOutOfMemory();
        for (auto& points : Points) points.resize(size_t(FFT.Size()));
    }

    int Count() const { return (Impulse.Length - 1) / Length + 1; }
    float RMS(int index) const {
        const int first = index * Length;
        return Impulse.GetRMS(first, first + std::min(Length, Impulse.Length - first) - 1);
    }

    void Transform(int index) {
        const int first = index * Length, count = std::min(Length, Impulse.Length - first);
        for (auto& points : Points) std::fill(points.begin() + count, points.end(), 0.0f);
        Impulse.ReadChannels({Points[0].data(), Points[1].data()}, first, first + count - 1);
        for (auto& points : Points) FFT.Forward(points.data(), points.data());
    }
    // Only what can be heard: no offset of the waveform, no ultrasound.
    int Frequencies() const { return std::min(int(20000 * Seconds()), FFT.Size() / 2) - Lowest(); }
    double Power(size_t channel, int frequency) const {
        const float* const point = &Points[channel][size_t(2 * (Lowest() + frequency) - 1)];
        return double(point[0]) * point[0] + double(point[1]) * point[1];
    }
    double Seconds() const { return FFT.Size() / Impulse.SampleRate; }

private:
    int Lowest() const { return std::max(int(20 * Seconds()), 1); }

    const TWAVSample& Impulse;
    const int Length;
    TFFT<float> FFT;
    std::array<std::vector<float>, 2> Points;
};
}  // namespace

// 0 for noise, 1 for tones. Decided by the width of the band, in Hz, that the power would fill if it were spread
// evenly: about 10000 for white noise, 100 for a boomy room and 6 for a held chord.
static double Tonality(const TPieces& spectrum, size_t channel) {
    constexpr double noiseWidth = 50, toneWidth = 20;
    double sum = 0, squares = 0;
    for (int i = 0; i < spectrum.Frequencies(); ++i) {
        const double power = spectrum.Power(channel, i);
        sum += power;
        squares += power * power;
    }
    if (!(squares > 0)) return 0;
    const double width = sum * sum / squares / spectrum.Seconds();
    return std::clamp((noiseWidth / width - 1) / (noiseWidth / toneWidth - 1), 0.0, 1.0);
}

float ToneBoundGain(const TWAVSample& impulse, double loudest) {
    if (impulse.IsEmpty()) return 1;
    TPieces pieces(impulse);
    // What rings on below a hall, such as hum, doesn't make it a tone.
    int main = 0;
    float mainLevel = 0;
    for (int i = 0; i < pieces.Count(); ++i)
        if (const float level = pieces.RMS(i); level > mainLevel) {
            mainLevel = level;
            main = i;
        }
    pieces.Transform(main);
    const std::array tonality = {Tonality(pieces, 0), Tonality(pieces, 1)};
    if (tonality[0] == 0 && tonality[1] == 0) return 1;

    // A held tone adds up over all pieces.
    double gain = 1;
    std::array<std::vector<double>, 2> answers;
    for (auto& answer : answers) answer.resize(size_t(pieces.Frequencies()));
    for (int piece = 0; piece < pieces.Count(); ++piece) {
        pieces.Transform(piece);
        for (size_t c = 0; c < 2; ++c)
            for (int i = 0; i < pieces.Frequencies(); ++i) answers[c][size_t(i)] += std::sqrt(pieces.Power(c, i));
    }
    for (size_t c = 0; c < 2; ++c) {
        const double answer = *std::max_element(answers[c].begin(), answers[c].end());
        if (answer > loudest) gain = std::min(gain, std::pow(loudest / answer, tonality[c]));
    }
    return float(gain);
}
