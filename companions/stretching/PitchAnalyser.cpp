// Finds the notes of a melody that one voice plays.
//
// Every 10 ms the signal is compared with itself, shifted: the shortest shift at which it matches well is its period.
// Moments in a row with about the same pitch make a note; a sudden rise in level begins a new one.
#include <cmath>
#include <complex>
#include <memory>
#include <numbers>

#include "stretching/RealFFT.h"
#include "stretching/Stretching.h"
#include "stretching/Track.h"

struct TPitchMark {
    float Pitch;  // semitones; negative: none
    float Level;  // of this moment
};

class TPitchMarks final : public IPitchMarks {
public:
    void Release() override { delete this; }
    void SetCapacity(int32_t marks) override { Marks.reserve(size_t(std::clamp(marks, 0, 1 << 24))); }

    std::vector<TPitchMark> Marks;
};

class TPitchAnalyser final : public IPitchAnalyser {
public:
    TPitchAnalyser(TPitchMarks& marks, double sampleRate, int channels)
        : Marks(marks.Marks),
          SampleRate(sampleRate),
          Channels(channels),
          Hop(int(sampleRate / 100)),
          Length(1 << OrderForMs(60, sampleRate)),
          FFT(OrderForMs(60, sampleRate) + 1),
          Signal(FFT.Size),
          Match(FFT.Size),
          Spectrum(FFT.Bins()) {
        Marks.clear();
    }

    void Release() override { delete this; }

    void Process(const float* const* in, int32_t frames) override {
        std::vector<float> mono(in[0], in[0] + frames);
        if (Channels == 2)
            for (int i = 0; i < frames; ++i) mono[i] = (mono[i] + in[1][i]) / 2;
        Mono.Append(mono.data(), frames);
        Listen();
    }

    int32_t Finish() override {
        const std::vector<float> silence(Length / 2);
        Mono.Append(silence.data(), int(silence.size()));
        Listen();
        FindTuning();
        FindSegments();
        return 0;
    }

    int32_t GetSegments(const TPitchSegment*& segments) override {
        segments = Segments.data();
        return int32_t(Segments.size());
    }

    float TuningOffset() override { return Tuning; }

private:
    // Mark i is centred on frame i * Hop.
    void Listen() {
        for (int64_t center = int64_t(Marks.size()) * Hop; center + Length / 2 <= Mono.End(); center += Hop) {
            std::fill(Signal.begin(), Signal.end(), 0.0f);
            Mono.Read(center - Length / 2, Length, Signal.data());
            float power = 0;
            for (int i = 0; i < Hop; ++i) power += Signal[(Length - Hop) / 2 + i] * Signal[(Length - Hop) / 2 + i];
            const float level = std::sqrt(power / float(Hop));
            const double period = level > 1e-4f ? FindPeriod() : 0;
            Marks.push_back({period > 0 ? float(69 + 12 * std::log2(SampleRate / period / 440)) : -1.0f, level});
            Mono.Forget(center - Length);
        }
    }

    // 1 stands for a perfect match, whatever the level does meanwhile.
    double FindPeriod() {
        std::vector<double> energy(Length + 1);  // of the first frames
        for (int i = 0; i < Length; ++i) energy[i + 1] = energy[i] + double(Signal[i]) * Signal[i];
        FFT.Forward(Signal.data(), Spectrum.data());
        for (TBin& bin : Spectrum) bin = std::norm(bin);
        FFT.Inverse(Spectrum.data(), Match.data());
        const int shortest = int(SampleRate / 4500), longest = std::min(int(SampleRate / 27), Length * 3 / 4);
        for (int shift = 0; shift <= longest + 1; ++shift)
            Match[shift] = float(2 * Match[shift] / (energy[Length - shift] + energy[Length] - energy[shift] + 1e-12));

        std::vector<int> peaks;  // the highest point between a rise above 0 and the next fall below it
        float highest = 0;
        int shift = 1;
        while (shift <= longest && Match[shift] > 0) ++shift;
        for (int peak = 0; shift <= longest; ++shift) {
            if (Match[shift] > 0 && (peak == 0 || Match[shift] > Match[peak])) peak = shift;
            if (peak && (Match[shift + 1] <= 0 || shift == longest)) {
                if (peak >= shortest && peak < longest) peaks.push_back(peak), highest = std::max(highest, Match[peak]);
                peak = 0;
            }
        }
        if (highest < 0.8f) return 0;
        for (const int peak : peaks)
            if (Match[peak] >= 0.93f * highest) {
                const double a = Match[peak - 1], b = Match[peak], c = Match[peak + 1], bend = a - 2 * b + c;
                return peak + (bend < 0 ? 0.5 * (a - c) / bend : 0);
            }
        return 0;
    }

    // Pitches are points on a circle that goes round once a semitone; the offset is their average direction.
    void FindTuning() {
        std::complex<double> sum = 0;
        for (const TPitchMark& mark : Marks)
            if (mark.Pitch >= 0) sum += std::polar(double(mark.Level), 2 * std::numbers::pi * mark.Pitch);
        Tuning = std::abs(sum) > 0 ? float(std::arg(sum) / (2 * std::numbers::pi)) : 0.0f;
    }

    void FindSegments() {
        constexpr int shortest = 5;
        const int count = int(Marks.size());
        for (int first = 0; first < count;) {
            if (Marks[first].Pitch < 0) {
                ++first;
                continue;
            }
            double sum = 0, weight = 0;
            int end = first;
            for (; end < count && Marks[end].Pitch >= 0; ++end) {
                const TPitchMark& mark = Marks[end];
                if (end > first && std::abs(mark.Pitch - sum / weight) > 0.6) break;
                if (end - first >= shortest && mark.Level > 2 * Marks[end - 2].Level) break;
                sum += double(mark.Pitch) * mark.Level;
                weight += mark.Level;
            }
            if (end - first >= shortest)
                Segments.push_back(
                    {float(sum / weight), 0, int32_t(std::lround(weight * 1000)), first * Hop, end * Hop - 1, {}});
            first = end;
        }
    }

    std::vector<TPitchMark>& Marks;
    const double SampleRate;
    const int Channels, Hop, Length;
    TRealFFT FFT;
    TTrack Mono;
    std::vector<float> Signal, Match;
    std::vector<TBin> Spectrum;
    std::vector<TPitchSegment> Segments;
    float Tuning = 0;
};

IPitchMarks* SolPitchAn_CreatePitchMarks() try { return new TPitchMarks; } catch (...) {
    return nullptr;
}

IPitchAnalyser* SolPitchAn_CreateInstance(IPitchMarks* marks, float sampleRate, int32_t channels) try {
    if (!marks || !(sampleRate >= 2000 && sampleRate <= 1e6f) || channels < 1 || channels > 2) return nullptr;
    return new TPitchAnalyser(*static_cast<TPitchMarks*>(marks), sampleRate, channels);
} catch (...) {
    return nullptr;
}
