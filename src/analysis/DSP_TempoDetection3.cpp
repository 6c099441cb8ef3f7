#include "analysis/DSP_TempoDetection3.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "analysis/AnalysisCopy.h"
#include "analysis/DSP_TempoDetection2.h"
#include "core/AllTools.h"
#include "core/SysTools.h"
#include "dsp/DSP_FFT.h"
#include "dsp/DSP_FiltersEx.h"
#include "dsp/DSP_Smoothing.h"

static constexpr int Hop = 10, OnsetRate = AnalysisRate / Hop, WindowSize = 128;
static constexpr int Phases = 192;  // of a beat, for the coarse search

static constexpr double LongestLoop = 10000;  // in milliseconds; shorter ones are repeated

void TTempoDetectorEx::Detect(TWAVSample& sample) {
    Sample = &sample;
    Tempo = BeatOffset = 0;
    const double ms = sample.FramesToMs(sample.Length);
    if (ms >= 1000) {
        BuildSpectrum();
        ReportProgressText(nullptr, L"Adapting spectrum...", 0, 0);
        AdaptSpectrum();
        if (std::any_of(Onset.begin(), Onset.end(), [](float x) { return x > 0; })) SearchTempo();
        if (ms < LongestLoop && Tempo > 0) CompareWithBeats(ms);
        Onset = {};
    }
    ReportProgressText(nullptr, L"Done.", 0, 0);
}

// A loop that was repeated needn't be whole beats long: then the search found what fits the joints. The beat tracker
// tells them from beats, but is worse at loops that are cut well. Where the loop runs without a joint, the better of
// the two tempos meets more.
void TTempoDetectorEx::CompareWithBeats(double ms) {
    TWAVSample copy(*Sample, true);
    copy.Tempo = 0;
    TTempoDetector(copy).Detect(TTempoMarkers::None);
    if (copy.Tempo <= 0) return;
    Onset.resize(std::min(Onset.size(), size_t(ms * OnsetRate / 1000)));
    const TGrid beats = BestPhase(copy.Tempo);
    const auto trust = [&](const TGrid& grid) {  // in few beats chance is large
        const double count = ms * grid.BPM / 60000;
        return grid.Score * count / (count + 2);
    };
    // A loop that is whole beats long by its beats has told its tempo: fewer, slower beats may meet more by chance.
    const double length = copy.Tempo * ms / 60000;
    const bool isWhole = std::abs(length - std::round(length)) < 1e-6;
    if (!isWhole && trust(beats) <= trust(BestPhase(Tempo))) return;
    Tempo = beats.BPM;
    BeatOffset = beats.Phase;
}

// Onset[i] is the level from 0.7 to 15 kHz around frame 10 i.
void TTempoDetectorEx::BuildSpectrum() {
    ReportProgressText(nullptr, L"Resampling...", 0, 0);
    TWAVSample work(*Sample, true);
    PrepareForAnalysis(work);
    std::vector<float> frames(WindowSize / 2);
    const double ms = work.FramesToMs(work.Length);
    const int copies = ms > 0 && ms < LongestLoop ? 1 + Round(LongestLoop / ms) : 1;  // a loop goes on
    for (int i = 0; i < copies; ++i) frames.insert(frames.end(), work.FloatPtr(), work.FloatPtr(work.Length));
    Onset.resize(frames.size() / Hop);
    frames.resize(frames.size() + WindowSize);

    ReportProgressText(nullptr, L"Building spectrum...", 0, 0);
    TFFT<float> fft;
    if (!fft.Init(7, ippAlgHintFast, IPP_FFT_NODIV_BY_ANY)) return;
    float window[WindowSize], bins[WindowSize];
    MakeWindow(window, WindowSize, TWindowKind::Kaiser, 16);
    for (size_t i = 0; i < Onset.size(); ++i) {
        for (int k = 0; k < WindowSize; ++k) bins[k] = frames[i * Hop + k] * window[k];
        fft.Forward(bins, bins);
        float power = 0;
        for (int value = 2 * 2 - 1; value <= 2 * 44; ++value) power += bins[value] * bins[value];
        Onset[i] = std::isfinite(power) ? std::sqrt(power) : 0;  // one bad frame must not spoil all that follow
        if (i % 8192 == 0) ReportProgress(nullptr, int(i), int(Onset.size()));
    }
}

// Leaves the rises, smoothed over 10 ms, and brings quiet passages to the level of loud ones.
void TTempoDetectorEx::AdaptSpectrum() {
    const int count = int(Onset.size());
    TBiquad highPass{.Type = TBiquadType::HighPass};
    const double w0 = 0.25;
    highPass.Setup(0, std::sin(w0) / (2 * 0.1), std::sin(w0), std::cos(w0));
    TBiquadState state;
    highPass.Process(state, Onset.data(), Onset.data(), count);
    for (float& x : Onset) x = std::max(x, 0.0f);

    const auto follow = [](std::vector<float>& values, double attack, double release, double start) {
        for (int pass = 0; pass < 4; ++pass) {
            TAttackRelease follower;
            SetupAttackRelease(follower, attack, release);
            follower.Value = start;
            SmoothARBlockMono(follower, values.data(), int(values.size()));
        }
    };
    follow(Onset, 0, OnsetRate / 100.0, 0);
    for (float& x : Onset) x *= 1000;
    std::vector<float> gains(Onset.size());
    for (size_t i = 0; i < gains.size(); ++i) gains[i] = 1 / std::max(Onset[i], 1.0f);
    follow(gains, OnsetRate * 10.0, 0, 1000);
    for (size_t i = 0; i < gains.size(); ++i) Onset[i] *= gains[i];
}

// The average of the onset signal at the beats, the first of which comes Phase beats after the start.
double TTempoDetectorEx::ScoreTempo(double bpm, double phase) const {
    if (phase < 0) return -1;
    const double period = OnsetRate * 60 / bpm;
    const uint64_t step = uint64_t(Round64(period * 0x1p32)), end = uint64_t(Onset.size() - 1) << 32;
    double sum = 0;
    int count = 0;
    for (uint64_t at = uint64_t(Round64(phase * period)) << 32; at < end; at += step, ++count) sum += Onset[at >> 32];
    return count ? sum / count : 0;
}

TTempoDetectorEx::TGrid TTempoDetectorEx::BestPhase(double bpm) const {
    TGrid best;
    for (int j = 0; j < Phases; ++j) {
        const double phase = double(j) / Phases;
        best.Keep({ScoreTempo(bpm, phase), bpm, phase});
    }
    return best;
}

static void ReportSearch(double best, double current, int position, int total) {
    if (!ThreadProgress().Hook) return;
    ReportProgressText(nullptr,
                       L"Favorite: " + RoundToText(best, 3) + L"BPM / testing " + RoundToText(current, 3) + L"BPM",
                       position, total);
}

// All processors try tempos; this thread compares the results in order, so that they don't depend on who was first.
TTempoDetectorEx::TGrid TTempoDetectorEx::SearchCoarse() const {
    constexpr int last = 5000;
    constexpr auto bpm = [](int i) { return 50 + 0.01 * i; };
    std::vector<TGrid> results(last + 1);
    std::mutex lock;
    std::condition_variable ready;
    std::atomic<int> next = 0;
    const auto work = [&] {
        ResetFPUState();
        ResetSSEState();
        for (int i; (i = next++) <= last;) {
            const TGrid result = BestPhase(bpm(i));
            const std::lock_guard guard(lock);
            results[i] = result;
            ready.notify_one();
        }
    };
    std::vector<std::jthread> workers;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) workers.emplace_back(work);
    struct TEnd {  // also when a progress report ends the search
        std::atomic<int>& Next;
        ~TEnd() { Next = last + 1; }
    } const end{next};
    TGrid best;
    for (int i = 0; i <= last; ++i) {
        {
            std::unique_lock guard(lock);
            ready.wait(guard, [&] { return results[i].Score >= 0; });
            best.Keep(results[i]);
        }
        ReportSearch(best.BPM, bpm(i), i, last);
    }
    return best;
}

// Steps of a thousandth of a BPM, and of single values of the onset signal.
TTempoDetectorEx::TGrid TTempoDetectorEx::SearchFine(const TGrid& coarse) const {
    constexpr int reach = 9;
    const double stepsPerPhase = OnsetRate * 60 / coarse.BPM / Phases;
    const int steps = Round(stepsPerPhase);
    TGrid best;
    for (int j = -reach; j <= reach; ++j) {
        const double bpm = coarse.BPM + j / 1000.0;
        for (int k = -steps; k <= steps; ++k) {
            const double phase = coarse.Phase + k / (stepsPerPhase * Phases);
            best.Keep({ScoreTempo(bpm, phase), bpm, phase});
        }
        ReportSearch(best.BPM, bpm, j + reach, 2 * reach);
    }
    return best;
}

void TTempoDetectorEx::SearchTempo() {
    TGrid best = SearchFine(SearchCoarse());
    ReportProgressText(nullptr, L"Finalizing...", 0, 0);
    if (ScoreTempo(best.BPM * 2, best.Phase * 2) > best.Score * 2 / 3) best.BPM *= 2, best.Phase *= 2;
    TGrid bar;  // the beat of the first four that carries the bars
    for (int k = 0; k < 4; ++k) bar.Keep({ScoreTempo(best.BPM / 4, (best.Phase + k) / 4), best.BPM, best.Phase + k});
    Tempo = bar.BPM;
    BeatOffset = bar.Phase;
}

void TTempoDetectorEx::ApplyTempo(TApply mode) {
    if (!Sample || Tempo == 0) return;
    Sample->SetTempo(Tempo, true);
    if (mode == TApply::PadToBar) {
        const double inBar = BeatOffset - 4 * std::trunc(BeatOffset / 4);
        const int pad = Round(Sample->BeatsToFrames(4 - inBar, 120));
        if (pad > 0) Sample->InsertSilence(0, pad + 1);
    } else if (mode == TApply::Downbeat) {
        Sample->DeleteRegions(1 << rkDownbeat);
        if (BeatOffset > 0 && Sample->FramesToMs(Sample->Length) >= 10000) {
            int frame = Round(Sample->BeatsToFrames(BeatOffset, 120));
            Sample->ClampPos(frame);
            Sample->SetDownbeat(frame);
        }
    }
}
