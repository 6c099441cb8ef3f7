#include "stretching/PhaseVocoder.h"

#include <cmath>

TPhaseVocoder::TPhaseVocoder(int channels, int order)
    : Channels(channels),
      FFT(order),
      Window(MakeHann(FFT.Size)),
      Power(FFT.Bins()),
      Signal(FFT.Size),
      Frames(FFT.Size + Hop()),
      LogPower(FFT.Size),
      Envelope(FFT.Size),
      Cepstrum(FFT.Bins()) {
    for (auto* spectra : {&Current, &Earlier, &Last})
        for (auto& spectrum : *spectra) spectrum.resize(FFT.Bins());
    Reader.SetSpeed(1);
}

void TPhaseVocoder::Restart() {
    for (auto& spectrum : Last) std::fill(spectrum.begin(), spectrum.end(), TBin());
    TakesOver = false;
}

void TPhaseVocoder::AddFrame(const std::array<TTrack, 2>& input, int64_t end, int64_t center,
                             std::array<TTrack, 2>& output, int64_t outCenter, bool attack, TBend bend) {
    const int half = FFT.Size / 2;
    const bool silent = std::all_of(input.begin(), input.begin() + Channels,
                                    [&](const TTrack& track) { return track.IsSilent(center - half, center + half); });
    if (silent) return Restart();
    std::fill(Power.begin(), Power.end(), 0.0f);
    for (int c = 0; c < Channels; ++c) {
        Reader.ReadBent(input[c], center, -half - Hop(), half, bend.Before, bend.After, Frames.data());
        Analyse(&Frames[Hop()], Current[c]);
        if (!TakesOver) Analyse(Frames.data(), Earlier[c]);
        for (int b = 0; b < FFT.Bins(); ++b) Power[b] += std::norm(Current[c][b]);
    }
    TakesOver = false;
    TurnTones(attack);
    std::swap(Current, Last);
    if (FormantFactor != 1) MoveFormants(center < half || center + half > end);
    const auto& spectra = FormantFactor != 1 ? Current : Last;
    for (int c = 0; c < Channels; ++c) {
        FFT.Inverse(spectra[c].data(), Signal.data());
        for (int i = 0; i < FFT.Size; ++i) Signal[i] *= Window[i] * (2.0f / 3);  // the squared windows add up to 1.5
        output[c].Add(outCenter - FFT.Size / 2, Signal.data(), FFT.Size);
    }
}

void TPhaseVocoder::TakeOver(const std::array<TTrack, 2>& whole, int64_t center, const std::array<TTrack, 2>& output,
                             int64_t outCenter) {
    for (int c = 0; c < Channels; ++c) {
        whole[c].Read(center - Hop() - FFT.Size / 2, FFT.Size, Frames.data());
        Analyse(Frames.data(), Earlier[c]);
        output[c].Read(outCenter - Hop() - FFT.Size / 2, FFT.Size, Frames.data());
        Analyse(Frames.data(), Last[c]);
    }
    TakesOver = true;
}

void TPhaseVocoder::Analyse(const float* frames, std::vector<TBin>& spectrum) {
    for (int i = 0; i < FFT.Size; ++i) Signal[i] = frames[i] * Window[i];
    FFT.Forward(Signal.data(), spectrum.data());
}

// Each peak takes the bins up to the lowest one between it and the next.
void TPhaseVocoder::TurnTones(bool attack) {
    const int bins = FFT.Bins();
    int first = 0, peak = -1, lowest = 0;
    for (int b = 0; b < bins; ++b) {
        const auto below = [&](int other) { return other < 0 || other >= bins || Power[other] <= Power[b]; };
        if (below(b - 2) && below(b - 1) && below(b + 1) && below(b + 2) && Power[b] > 0) {
            if (peak >= 0) {
                TurnBins(first, lowest, peak, attack);
                first = lowest;
            }
            peak = lowest = b;
        } else if (Power[b] < Power[lowest]) {
            lowest = b;
        }
    }
    if (peak >= 0) TurnBins(first, bins, peak, attack);
}

void TPhaseVocoder::TurnBins(int first, int end, int peak, bool attack) {
    TBin turn = 0;
    float before = 0;
    for (int c = 0; c < Channels; ++c) {
        turn += Last[c][peak] * std::conj(Earlier[c][peak]);
        before += std::norm(Earlier[c][peak]);
    }
    if (attack && before < NewTone * Power[peak]) return;
    const float size = std::abs(turn);
    if (!(size > 1e-20f)) return;
    turn /= size;
    turn *= MakeUp(first, end, turn);
    for (int c = 0; c < Channels; ++c)
        for (int b = first; b < end; ++b) {
            const TBin bin = Current[c][b];
            Current[c][b] = {bin.real() * turn.real() - bin.imag() * turn.imag(),
                             bin.real() * turn.imag() + bin.imag() * turn.real()};
        }
}

// Overlapping frames of a tone add up in phase. Those of noise don't quite, which costs power: the less the last frame
// looks like the one that it stands for, the more.
float TPhaseVocoder::MakeUp(int first, int end, TBin turn) const {
    float match = 0, last = 0, earlier = 0;
    for (int c = 0; c < Channels; ++c)
        for (int b = first; b < end; ++b) {
            const TBin x = Last[c][b], y = Earlier[c][b];
            match += turn.real() * (x.real() * y.real() + x.imag() * y.imag()) +
                     turn.imag() * (x.imag() * y.real() - x.real() * y.imag());
            last += std::norm(x);
            earlier += std::norm(y);
        }
    const float strange = 1 - std::clamp(match / (std::sqrt(last) * std::sqrt(earlier) + 1e-20f), 0.0f, 1.0f);
    return 1 + 0.5f * strange * strange;
}

// A whistle has no formants: its envelope is the tone itself, which would be drawn in its breath where it was before.
// From 0, for a spectrum that is one tone and little else, to 1. What lies beside the strongest harmonic of a voice is
// 20 dB below it at most.
float TPhaseVocoder::FormantShare() const {
    constexpr float least = -26, enough = -21;  // dB of the whole
    const int strongest = int(std::max_element(Power.begin(), Power.end()) - Power.begin());
    const int reach = 4 + strongest / 20;  // also of a vibrato
    float all = 0, others = 0;
    for (int b = 0; b < FFT.Bins(); ++b) {
        all += Power[b];
        if (std::abs(b - strongest) > reach) others += Power[b];
    }
    return std::clamp((10 * std::log10(others / (all + 1e-20f) + 1e-9f) - least) / (enough - least), 0.0f, 1.0f);
}

// The envelope of the spectrum is its logarithm without the fast ripples that the harmonics make. Raising the valleys
// to the envelope a few times over makes it run along the peaks.
void TPhaseVocoder::MoveFormants(bool isCut) {
    const float share = FormantShare();
    const int half = FFT.Size / 2, order = std::clamp(FormantOrder, 1, half);
    for (int b = 0; b <= half; ++b) LogPower[b] = std::log(Power[b] + 1e-12f);
    std::copy(LogPower.begin(), LogPower.end(), Envelope.begin());
    for (int round = 0; round < 6; ++round) {
        for (int b = 0; b <= half; ++b) Envelope[b] = round ? std::max(Envelope[b], LogPower[b]) : LogPower[b];
        for (int b = 1; b < half; ++b) Envelope[FFT.Size - b] = Envelope[b];
        FFT.Forward(Envelope.data(), Cepstrum.data());
        for (int q = 0; q <= half; ++q)
            Cepstrum[q] *= q < order ? 0.5f + 0.5f * std::cos(3.14159265f * float(q) / float(order)) : 0.0f;
        FFT.Inverse(Cepstrum.data(), Envelope.data());
    }
    const auto gainAt = [&](int b) {
        const float from = std::min(float(b) * FormantFactor, float(half - 1));
        const int low = int(from);
        const float level = Envelope[low] + (Envelope[low + 1] - Envelope[low]) * (from - float(low));
        return std::exp(share * std::clamp(0.5f * (level - Envelope[b]), -7.0f, 7.0f));
    };
    // Where a sound begins or ends as if cut off, its edge lies between the harmonics. Raised above them it would
    // click.
    const auto strongest = std::max_element(LogPower.begin(), LogPower.begin() + half + 1) - LogPower.begin();
    const float most = isCut ? gainAt(int(strongest)) : INFINITY;
    float power = 0, moved = 0;
    for (int b = 0; b <= half; ++b) {
        const float gain = std::min(gainAt(b), most);
        for (int c = 0; c < Channels; ++c) {
            Current[c][b] = Last[c][b] * gain;
            power += std::norm(Last[c][b]);
            moved += std::norm(Current[c][b]);
        }
    }
    // A few lone harmonics say little about what lies between them: only the colour changes, not the level.
    const float keep = moved > 0 ? std::sqrt(power / moved) : 1;
    for (int c = 0; c < Channels; ++c)
        for (TBin& bin : Current[c]) bin *= keep;
}
