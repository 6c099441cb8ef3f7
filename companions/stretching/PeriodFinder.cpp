#include "stretching/PeriodFinder.h"

#include <algorithm>
#include <cmath>

TPeriodFinder::TPeriodFinder(int order, double sampleRate, int longest, double highest)
    : Length(1 << order),
      Shortest(int(sampleRate / highest)),
      Longest(longest),
      FFT(order + 1),
      Signal(FFT.Size),
      Power(FFT.Bins()),
      Match(FFT.Size),
      Energy(Length + 1),
      Spectrum(FFT.Bins()) {}

double TPeriodFinder::PeriodAt(const std::array<TTrack, 2>& tracks, int channels, int64_t center, float leastMatch) {
    Compare(tracks, channels, center - Length / 2);
    FindPeaks();
    float highest = 0;
    for (const TPeak& peak : Peaks) highest = std::max(highest, peak.Height);
    if (highest < leastMatch) return 0;
    return std::find_if(Peaks.begin(), Peaks.end(), [&](const TPeak& x) { return x.Height >= 0.93f * highest; })->Shift;
}

// Each channel with itself: together, they might cancel out.
void TPeriodFinder::Compare(const std::array<TTrack, 2>& tracks, int channels, int64_t first) {
    std::fill(Energy.begin(), Energy.end(), 0.0);
    std::fill(Power.begin(), Power.end(), 0.0f);
    for (int c = 0; c < channels; ++c) {
        tracks[c].Read(first, Length, Signal.data());
        double energy = 0;
        for (int i = 0; i < Length; ++i) Energy[i + 1] += energy += double(Signal[i]) * Signal[i];
        FFT.Forward(Signal.data(), Spectrum.data());
        for (int b = 0; b < FFT.Bins(); ++b) Power[b] += std::norm(Spectrum[b]);
    }
    std::copy(Power.begin(), Power.end(), Spectrum.begin());
    FFT.Inverse(Spectrum.data(), Match.data());
    for (int shift = 0; shift <= Longest + 1; ++shift)
        Match[shift] = float(2 * Match[shift] / (Energy[Length - shift] + Energy[Length] - Energy[shift] + 1e-12));
}

// The highest points between each rise above 0 and the next fall below it.
void TPeriodFinder::FindPeaks() {
    Peaks.clear();
    int shift = 1;
    while (shift <= Longest && Match[shift] > 0) ++shift;
    for (int peak = 0; shift <= Longest; ++shift) {
        if (Match[shift] > 0 && (peak == 0 || Match[shift] > Match[peak])) peak = shift;
        if (peak && (Match[shift + 1] <= 0 || shift == Longest)) {
            if (peak >= Shortest && peak < Longest) Peaks.push_back(PeakAt(peak));
            peak = 0;
        }
    }
}

// Between the shifts, where it is like the crest of a cosine: high notes have periods of a few frames, and none may fit
// as well as twice the period does.
TPeriodFinder::TPeak TPeriodFinder::PeakAt(int shift) const {
    const double a = Match[shift - 1], b = Match[shift], c = Match[shift + 1],
                 turn = std::acos(std::clamp((a + c) / (2 * b), -1.0, 1.0));
    if (!(turn > 1e-6 && turn < 3.1)) return {double(shift), float(b)};
    const double part = std::atan((c - a) / (2 * b * std::sin(turn)));
    return {shift + part / turn, float(b / std::cos(part))};
}
