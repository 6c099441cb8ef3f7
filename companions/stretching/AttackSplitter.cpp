#include "stretching/AttackSplitter.h"

#include <cmath>
#include <cstring>

// The median of each column of 17 rows. The lowest and the highest of any ten values aren't the median, so both make
// room for the next value; and so on with one less each time.
static void Median17(const float* const* rows, int count, float* dest) {
    typedef float V __attribute__((vector_size(16)));
    const auto order = [](V& a, V& b) {
        const V low = a < b ? a : b, high = a < b ? b : a;
        a = low, b = high;
    };
    for (int i = 0; i < count; i += 4) {
        V v[10];
        for (int k = 0; k < 10; ++k) std::memcpy(&v[k], rows[k] + i, sizeof(V));
#pragma GCC unroll 8
        for (int last = 9; last >= 2; --last) {
#pragma GCC unroll 8
            for (int k = 0; k < last - k; ++k) order(v[k], v[last - k]);
#pragma GCC unroll 8
            for (int k = 1; k <= last / 2; ++k) order(v[0], v[k]), order(v[last - k], v[last]);
            if (last > 2) std::memcpy(&v[0], rows[19 - last] + i, sizeof(V));
        }
        std::memcpy(dest + i, &v[1], sizeof(V));
    }
}

TAttackSplitter::TAttackSplitter(int channels, double sampleRate, float sensitivity, double longestMs)
    : Channels(channels),
      Sensitivity(sensitivity),
      FFT(OrderForMs(40, sampleRate)),
      Hop(FFT.Size / 4),
      Cell(FFT.Size / 32),
      FadeIn(2 * Cell),
      MaxLength(int(longestMs * sampleRate / 1000)),
      Window(MakeHann(FFT.Size)),
      Lines(FFT.Bins() + 3),
      Hits(FFT.Bins() + 3),
      Signal(FFT.Size),
      Masked(FFT.Bins()) {
    for (TFrame& frame : Frames)
        for (auto& spectrum : frame.Spectrum) spectrum.resize(FFT.Bins());
    Restart();
}

void TAttackSplitter::Restart() {
    for (TFrame& frame : Frames) {
        for (auto& spectrum : frame.Spectrum) std::fill(spectrum.begin(), spectrum.end(), TBin());
        frame.Power.assign(FFT.Bins() + 2 * MedianReach + 3, 0.0f);
    }
    for (int c = 0; c < 2; ++c) {
        Rest[c].Restart(0);
        Percussive[c].Restart(0);
    }
    Attacks.clear();
    Energy.Restart(0);
    TotalEnergy.Restart(0);
    NextFrame = -FFT.Size / 2 / Hop;
    PercussiveEnd = 0;
    NextCell = 0;
    OpenAttack = -1;
}

void TAttackSplitter::Process(const float* const* in, int frames) {
    for (int c = 0; c < Channels; ++c) Rest[c].Append(in[c], frames);
    while (NextFrame * Hop + FFT.Size / 2 <= Rest[0].End()) {
        Analyse(Frames[size_t(NextFrame + MedianCount) % MedianCount], NextFrame * Hop);
        ++NextFrame;
        Separate();
        MeasureCells();
        FindAttacks();
    }
}

void TAttackSplitter::Analyse(TFrame& frame, int64_t center) {
    float* power = &frame.Power[MedianReach];
    std::fill(frame.Power.begin(), frame.Power.end(), 0.0f);
    for (int c = 0; c < Channels; ++c) {
        Rest[c].Read(center - FFT.Size / 2, FFT.Size, Signal.data());
        for (int i = 0; i < FFT.Size; ++i) Signal[i] *= Window[i];
        FFT.Forward(Signal.data(), frame.Spectrum[c].data());
        for (int b = 0; b < FFT.Bins(); ++b) power[b] += std::norm(frame.Spectrum[c][b]);
    }
}

// Splits the frame in the middle of the ring and adds its percussive part to the track.
void TAttackSplitter::Separate() {
    const int64_t middle = NextFrame - 1 - MedianReach;
    if (middle < -FFT.Size / 2 / Hop) return;
    const TFrame& frame = Frames[size_t(middle + MedianCount) % MedianCount];
    const float* rows[MedianCount];
    for (int k = 0; k < MedianCount; ++k) rows[k] = &Frames[k].Power[MedianReach];
    Median17(rows, FFT.Bins(), Lines.data());
    for (int k = 0; k < MedianCount; ++k) rows[k] = &frame.Power[k];
    Median17(rows, FFT.Bins(), Hits.data());

    const int64_t first = middle * Hop - FFT.Size / 2;
    for (int c = 0; c < Channels; ++c) {
        for (int b = 0; b < FFT.Bins(); ++b)
            Masked[b] = frame.Spectrum[c][b] * (Hits[b] / (Hits[b] + Lines[b] + 1e-20f));
        FFT.Inverse(Masked.data(), Signal.data());
        for (int i = 0; i < FFT.Size; ++i) Signal[i] *= Window[i] * (2.0f / 3);  // the squared windows add up to 1.5
        Percussive[c].Add(first, Signal.data(), FFT.Size);
    }
    PercussiveEnd = first + Hop;
}

// High frequencies tell more about attacks, so what counts is the energy of the slope.
void TAttackSplitter::MeasureCells() {
    const auto measure = [&](const std::array<TTrack, 2>& tracks, int64_t first) {
        float sum = 0;
        for (int c = 0; c < Channels; ++c) {
            tracks[c].Read(first - 1, Cell + 1, Signal.data());
            for (int i = 0; i < Cell; ++i) {
                const float slope = Signal[i + 1] - Signal[i];
                sum += slope * slope;
            }
        }
        return sum;
    };
    for (int64_t first = Energy.End() * Cell; first + Cell <= PercussiveEnd; first += Cell) {
        const float hits = measure(Percussive, first), all = measure(Rest, first);
        Energy.Append(&hits, 1);
        TotalEnergy.Append(&all, 1);
    }
}

void TAttackSplitter::FindAttacks() {
    constexpr int past = 16, now = 3, future = 16;
    for (; NextCell + future <= Energy.End(); ++NextCell) {
        if (OpenAttack >= 0 && NextCell * Cell >= OpenAttack + MaxLength) {
            CutOut(OpenAttack, OpenAttack + 2 * MaxLength);
            OpenAttack = -1;
        }
        float hits[past + future], all[now];
        Energy.Read(NextCell - past, past + future, hits);
        TotalEnergy.Read(NextCell, now, all);
        float before = 0, after = 0, total = 1e-9f * Cell;
        for (int i = 0; i < past; ++i) before += hits[i] / past;
        for (int i = 0; i < now; ++i) after += hits[past + i] / now, total += all[i] / now;
        if (after < 8 * before || after * Sensitivity < 0.1f * total) continue;
        // Separating spreads a faint shadow of an attack to the time before it.
        if (after < 0.25f * *std::max_element(hits + past, std::end(hits))) continue;

        const int64_t moment = FindRise(NextCell);
        if (moment < FadeIn) continue;  // a short sound must not vanish from the rest as a whole
        if (OpenAttack >= 0) {
            if (moment < OpenAttack + past * Cell) continue;
            CutOut(OpenAttack, moment);
        }
        OpenAttack = moment;
    }
    const int64_t used = (OpenAttack >= 0 ? OpenAttack : NextCell * Cell) - FadeIn - 2 * Cell;
    for (TTrack& track : Percussive) track.Forget(std::min(used, PercussiveEnd));
    Energy.Forget(NextCell - past);
    TotalEnergy.Forget(NextCell - past);
}

int64_t TAttackSplitter::FindRise(int64_t cell) const {
    const int count = 8 * Cell;
    std::vector<float> frames(count + 1), slopes(count);
    const int64_t first = (cell - 1) * Cell;
    for (int c = 0; c < Channels; ++c) {
        Percussive[c].Read(first - 1, count + 1, frames.data());
        for (int i = 0; i < count; ++i) slopes[i] = std::max(slopes[i], std::abs(frames[i + 1] - frames[i]));
    }
    const float enough = 0.25f * *std::max_element(slopes.begin(), slopes.end());
    return first + (std::find_if(slopes.begin(), slopes.end(), [&](float x) { return x >= enough; }) - slopes.begin());
}

// Fades in before the moment and out until the next attack, as that one fades in, or by itself.
void TAttackSplitter::CutOut(int64_t moment, int64_t next) {
    const int64_t end = std::min(moment + MaxLength, next);
    TAttack attack{moment, moment - FadeIn, {}};
    const int count = int(end - attack.First);
    for (int c = 0; c < Channels; ++c) {
        auto& frames = attack.Frames[c];
        frames.resize(count);
        Percussive[c].Read(attack.First, count, frames.data());
        for (int i = 0; i < count; ++i) {
            const float in = std::min(1.0f, float(i + 1) / FadeIn);
            const float untilNext = std::min(1.0f, float(next - attack.First - i - 1) / FadeIn);
            const float out = std::min(1.0f, float(moment + MaxLength - attack.First - i) / (MaxLength / 2.0f));
            frames[i] *= -in * std::min(untilNext, out);
        }
        Rest[c].Add(attack.First, frames.data(), count);
        for (float& frame : frames) frame = -frame;
    }
    Attacks.push_back(std::move(attack));
}
