#include "dsp/ToneLimit.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include "dsp/DSP_FFT.h"
#include "vcl/SysUtils.h"

namespace {
using TBin = std::complex<float>;

// The spectra of stereo impulses that are equally long, one channel at a time.
class TSpectrum {
public:
    TSpectrum(int frames, int group) : Frames(frames), Group(group) {
        // Half as long again: the spectrum changes little enough from bin to bin.
        if (!FFT.Init(CeilLog2(int64_t(frames) * 3 / (2 * group) + 8), ippAlgHintNone, IPP_FFT_NODIV_BY_ANY))
            throw EOutOfMemory();
    }
    int Last() const { return FFT.Size() / 2; }

    // Bins 0 to Last. Frames are added up in groups, the middle of the impulse at 0: so its phase turns slowly.
    void Transform(const float* channel, std::vector<TBin>& bins) {
        bins.assign(size_t(Last()) + 1, {});
        float* const values = reinterpret_cast<float*>(bins.data()) + 1;  // bin 1 gets to its place
        const int mask = FFT.Size() - 1;
        for (int i = 0, at = -(Frames / Group / 2); i < Frames; ++at)
            for (const int end = std::min(i + Group, Frames); i < end; ++i) values[at & mask] += channel[2 * i];
        FFT.Forward(values, values);
        bins[0] = values[0];
    }

private:
    const int Frames, Group;
    TFFT<float> FFT;
};
}  // namespace

// The gain of Bin at which its sum with Base is Limit long.
static float GainUpTo(double limit, std::complex<double> base, std::complex<double> bin) {
    const double room = limit * limit - std::norm(base), across = std::real(std::conj(base) * bin);
    return room <= 0 ? 0 : float((std::sqrt(across * across + room * std::norm(bin)) - across) / std::norm(bin));
}

float ToneLimitedGain(std::span<const float> impulse, double rate, float wanted, double loudest,
                      std::span<const float> base) {
    const int frames = int(impulse.size() / 2), group = std::max(int(rate / 44100), 1);
    TSpectrum spectrum(frames, group);
    const double width = rate / group / (2 * spectrum.Last());  // from bin to bin, in Hz
    const int first = std::max(int(std::ceil(20 / width)), 1);  // nobody hears an offset of the waveform
    // Groups answer high tones less.
    const double loss = (group * group - 1) * std::pow(std::numbers::pi * width / rate, 2) / 6;

    float gain = wanted;
    std::vector<TBin> bins, baseBins;
    for (size_t c = 0; c < 2; ++c) {
        spectrum.Transform(&impulse[c], bins);
        if (!base.empty()) spectrum.Transform(&base[c], baseBins);
        // A tone may lie between two bins. There its level is known to three percent.
        const auto between = [](const std::vector<TBin>& all, size_t i) {
            return 0.6f * (all[i] + all[i + 1]) - 0.1f * (all[i - 1] + all[i + 2]);
        };
        for (size_t i = size_t(first); i + 2 < bins.size(); ++i) {
            const double limit = 0.97 * loudest * rate / 44100 * (1 - loss * double(i) * double(i));
            const auto check = [&](TBin bin, TBin baseBin) {
                if (std::norm(baseBin + gain * bin) > limit * limit) gain = GainUpTo(limit, baseBin, bin);
            };
            check(bins[i], base.empty() ? 0 : baseBins[i]);
            check(between(bins, i), base.empty() ? 0 : between(baseBins, i));
        }
    }
    return gain;
}
