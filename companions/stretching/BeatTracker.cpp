#include "stretching/BeatTracker.h"

#include <cmath>
#include <numeric>

static constexpr int CellsPerStep = 5;

// Above about -50 dB a rise counts by its ratio: quiet passages have beats as loud ones do.
static constexpr float Sensitivity = 1600;

// Half of all bins belong to the highest octave. Each octave counts little more than the one below, else hi-hats hide
// the drums.
static std::vector<float> MakeWeights(int bins) {
    std::vector<float> weights(bins);
    for (int b = 1; b < bins; ++b) weights[b] = std::pow(float(b), -0.85f);
    const float sum = std::accumulate(weights.begin(), weights.end(), 0.0f);
    for (float& weight : weights) weight /= sum;
    return weights;
}

TBeatTracker::TBeatTracker(int sampleRate, int channels)
    : SampleRate(sampleRate),
      Channels(channels),
      Hop(sampleRate / StepsPerSecond / CellsPerStep * CellsPerStep),
      FFT(OrderForMs(20, sampleRate)),
      Window(MakeHann(FFT.Size)),
      Weights(MakeWeights(FFT.Bins())),
      Signal(FFT.Size),
      Levels(FFT.Bins()),
      LastLevels(FFT.Bins()),
      Spectrum(FFT.Bins()) {}

void TBeatTracker::Process(const float* const* in, int32_t frames) {
    if (Finished) Restart();
    for (int c = 0; c < Channels; ++c) Tracks[c].Append(in[c], frames);
    Listen();
}

void TBeatTracker::Restart() {
    for (TTrack& track : Tracks) track.Restart(0);
    std::fill(LastLevels.begin(), LastLevels.end(), 0.0f);
    for (auto* curve : {&Curve, &LowCurve, &Cells}) curve->clear();
    Onsets.clear();
    Beats.clear();
    Finished = false;
}

// Step i of the curves is centred on frame i * Hop. Channels are heard one by one: together, they might cancel out.
void TBeatTracker::Listen() {
    for (int64_t center = int64_t(Curve.size()) * Hop; center + FFT.Size / 2 <= Tracks[0].End(); center += Hop) {
        std::array<float, CellsPerStep> cells = {};
        std::fill(Levels.begin(), Levels.end(), 0.0f);
        for (int c = 0; c < Channels; ++c) {
            Tracks[c].Read(center - FFT.Size / 2, FFT.Size, Signal.data());
            const float* slope = &Signal[FFT.Size / 2];
            for (float& energy : cells)
                for (int i = 0; i < Hop / CellsPerStep; ++i, ++slope)
                    energy += (slope[0] - slope[-1]) * (slope[0] - slope[-1]) / float(Channels);
            for (int i = 0; i < FFT.Size; ++i) Signal[i] *= Window[i];
            FFT.Forward(Signal.data(), Spectrum.data());
            for (int b = 1; b < FFT.Bins(); ++b) Levels[b] += std::norm(Spectrum[b]) / float(Channels);
            Tracks[c].Forget(center - FFT.Size);
        }
        Cells.insert(Cells.end(), cells.begin(), cells.end());

        const int lowBins = std::max(2, int(150.0 * FFT.Size / SampleRate) + 1);
        float rise = 0, lowRise = 0;
        for (int b = 1; b < FFT.Bins(); ++b) {
            Levels[b] = std::log1p(Sensitivity * std::sqrt(Levels[b]) / float(FFT.Size));
            const float more = std::max(0.0f, Levels[b] - LastLevels[b]);
            rise += more * Weights[b];
            if (b <= lowBins) lowRise += more;
        }
        std::swap(Levels, LastLevels);
        Curve.push_back(rise);
        LowCurve.push_back(lowRise / float(lowBins));
    }
}

void TBeatTracker::Finish(int32_t) {
    if (Finished) return;
    for (int c = 0; c < Channels; ++c) Tracks[c].Extend(Tracks[c].End() + FFT.Size / 2 + Hop);
    Listen();
    FindOnsets();
    Finished = true;
}

bool TBeatTracker::IsQuiet() const {
    return std::none_of(Curve.begin(), Curve.end(), [](float x) { return x > 0.01f; });
}

// An onset is a peak of the curve that stands out from the half second around it. Its moment is where the signal's
// slopes rise most.
void TBeatTracker::FindOnsets() {
    constexpr int around = StepsPerSecond / 4, apart = StepsPerSecond / 20;
    const int count = int(Curve.size());
    double sum = 0;
    for (int i = 0; i < std::min(around, count); ++i) sum += Curve[i];
    for (int i = 0; i < count; ++i) {
        if (i + around < count) sum += Curve[i + around];
        if (i - around > 0) sum -= Curve[i - around - 1];
        const auto from = Curve.begin() + std::max(0, i - apart), to = Curve.begin() + std::min(count, i + apart + 1);
        if (Curve[i] < 0.01f || Curve[i] < 2 * sum / (2 * around + 1) ||
            std::max_element(from, to) - Curve.begin() != i)
            continue;
        const int reach = FFT.Size / Hop / 2 + 2;
        int best = -1;
        float most = 0, before = 0;
        for (int cell = std::max(0, (i - reach) * CellsPerStep); cell < std::min(count, i + reach) * CellsPerStep;
             ++cell) {
            if (Cells[cell] - before > most) most = Cells[cell] - before, best = cell;
            before = Cells[cell];
        }
        if (best >= 0) Onsets.push_back({int32_t(best * (Hop / CellsPerStep)), Curve[i], {}});
    }
}

void TBeatTracker::GetOnsets(const TOnsetRecord*& list, int32_t& count, int32_t& a, int32_t& b, int32_t& c) {
    list = Onsets.data();
    count = int32_t(Onsets.size());
    a = b = c = 0;
}

// ---- Tempo

// The curve without its average, a little blurred: onsets needn't meet exactly.
static std::vector<float> Smooth(const std::vector<float>& curve) {
    constexpr int blur = 4;
    const int count = int(curve.size());
    std::vector<float> smooth(curve.size());
    double sum = 0;
    for (int i = 0; i < count; ++i) {
        for (int k = std::max(-blur, -i); k <= std::min(blur, count - 1 - i); ++k)
            smooth[i] += curve[i + k] * (1 + std::cos(0.7f * float(k)));
        sum += smooth[i];
    }
    const float average = float(sum / double(smooth.size()));
    double power = 1e-20;
    for (float& x : smooth) x -= average, power += x * x;
    const float scale = float(std::sqrt(double(smooth.size()) / power));
    for (float& x : smooth) x *= scale;
    return smooth;
}

// Quiet passages count as much as loud ones seconds away, but a soft hit less than the loud one beside it.
std::vector<float> TBeatTracker::EvenCurve() const {
    const int count = int(Curve.size());
    const float decay = std::exp(-0.5f / StepsPerSecond);
    std::vector<float> peaks(Curve), even(Curve);
    for (int i = 1; i < count; ++i) peaks[i] = std::max(peaks[i], peaks[i - 1] * decay);
    for (int i = count - 1; i-- > 0;) peaks[i] = std::max(peaks[i], peaks[i + 1] * decay);
    for (int i = 0; i < count; ++i) even[i] /= 0.01f + peaks[i];
    return Smooth(even);
}

// Whoever wants a first estimate of a short sound plays it again and again. Tells after how many steps everything comes
// back; 0: never.
float TBeatTracker::FindLoop() const {
    constexpr int longest = 2 * FirstEstimateAfter + StepsPerSecond;  // no sound that was repeated is longer
    constexpr float same = 0.95f, nearlyAsGood = 0.04f;
    const int start = FFT.Size / Hop + 4;  // by then the first rise, from silence, is over
    if (int(Curve.size()) <= 2 * start || int(Curve.size()) > longest) return 0;
    const std::vector<float> curve = Smooth({Curve.begin() + start, Curve.end()});
    const int count = int(curve.size());
    std::vector<float> match(count / 2 + start);
    for (int lag = StepsPerSecond / 4; lag < int(match.size()); ++lag) {
        float common = 0, all = 1e-9f;
        for (int i = 0; i + lag < count; ++i) {
            common += curve[i] * curve[i + lag];
            all += (curve[i] * curve[i] + curve[i + lag] * curve[i + lag]) / 2;
        }
        match[lag] = common / all;
    }
    const float most = *std::max_element(match.begin(), match.end());
    if (most < same) return 0;
    // After two and three loops everything comes back, too: the first peak is the loop. It may lie between two steps.
    for (int lag = 1; lag + 1 < int(match.size()); ++lag) {
        const float before = match[lag - 1], after = match[lag + 1], bend = before - 2 * match[lag] + after;
        if (match[lag] > most - nearlyAsGood && match[lag] >= std::max(before, after) && bend < 0)
            return float(lag) + (before - after) / (2 * bend);
    }
    return 0;
}

// Steps of 2 %.
static std::vector<float> TempoGrid(float min, float max) {
    std::vector<float> tempos;
    for (float tempo = min; tempo < max; tempo *= 1.02f) tempos.push_back(tempo);
    return tempos;
}

// How well the curve around Middle matches itself a beat later, and half as much half a beat, two and four beats later.
// What comes back only after four is no beat. Of several tempos that fit, such as the half and the double, people tap
// the one nearest to 120.
std::vector<float> TBeatTracker::ScoreTempos(const std::vector<float>& curve, int middle, int reach,
                                             const std::vector<float>& tempos) const {
    const int from = std::max(0, middle - reach), to = std::min(int(curve.size()), middle + reach);
    const int longest = int(4 * 60.0f * StepsPerSecond / tempos.front()) + 2;
    std::vector<float> match(longest);
    for (int i = from; i < to; ++i)
        for (int lag = 1; lag < std::min(longest, to - i); ++lag) match[lag] += curve[i] * curve[i + lag];
    std::vector<float> scores;
    for (const float tempo : tempos) {
        const auto at = [&](float lag) {
            const int i = int(lag);
            return std::max(0.0f, match[i] + (match[i + 1] - match[i]) * (lag - float(i)));
        };
        const float lag = 60.0f * StepsPerSecond / tempo, octaves = std::log2(tempo / 120);
        const float beat = at(lag), half = at(lag / 2), bar = at(4 * lag);
        const float matches = beat + half < 0.05f * bar ? 0 : beat + (half + at(2 * lag) + bar) / 2;
        scores.push_back(matches * std::exp(-0.5f * octaves * octaves));
    }
    return scores;
}

float TBeatTracker::FirstEstimate() {
    const auto tempos = TempoGrid(40, MaxTempo);
    const int count = int(Curve.size());
    const auto scores = ScoreTempos(EvenCurve(), count / 2, count / 2, tempos);
    return tempos[size_t(std::max_element(scores.begin(), scores.end()) - scores.begin())];
}

// The tempo at each second: the path through all scores that loses least by bad matches and by changes. A loop keeps
// its tempo, which mostly makes it whole bars long, or halves of one.
std::vector<float> TBeatTracker::FollowTempo(const std::vector<float>& curve, float minTempo, float loop) const {
    constexpr float preference = 1.2f;
    auto tempos = TempoGrid(std::clamp(minTempo, 20.0f, 200.0f), MaxTempo);
    const size_t gridSize = tempos.size();  // behind it come those that fit the loop
    if (loop > 0)
        for (const float beats : {1.0f, 3.0f})
            for (float tempo = beats * 60 * StepsPerSecond / loop; tempo < MaxTempo; tempo *= 2)
                if (tempo > tempos.front()) tempos.push_back(tempo);
    const int count = int(tempos.size()), seconds = int(curve.size()) / StepsPerSecond + 1;
    std::vector<std::vector<int>> origin(seconds, std::vector<int>(count));
    std::vector<float> best(count), next(count);
    for (int second = 0; second < seconds; ++second) {
        auto scores = ScoreTempos(curve, second * StepsPerSecond, 5 * StepsPerSecond, tempos);
        for (size_t i = gridSize; i < scores.size(); ++i) scores[i] *= preference;
        const float most = *std::max_element(scores.begin(), scores.end()) + 1e-9f;
        for (int i = 0; i < count; ++i) {
            int from = i;
            float value = best[i];
            for (int k = 0; k < count && loop == 0; ++k) {
                const float change = best[k] - std::min(0.15f * float(std::abs(i - k)), 3.0f);
                if (change > value) value = change, from = k;
            }
            origin[second][i] = from;
            next[i] = value + scores[i] / most;
        }
        std::swap(best, next);
    }
    std::vector<float> path(seconds);
    int at = int(std::max_element(best.begin(), best.end()) - best.begin());
    for (int second = seconds - 1; second >= 0; --second) {
        path[second] = tempos[at];
        at = origin[second][at];
    }
    return path;
}

// ---- Beats

// The chain of steps with the most onset strength, less what each interval strays from the tempo.
std::vector<int> TBeatTracker::FollowBeats(const std::vector<float>& curve, const std::vector<float>& tempos) const {
    constexpr float strictness = 100;
    const int count = int(curve.size());
    const auto periodAt = [&](int step) { return 60.0f * StepsPerSecond / tempos[step / StepsPerSecond]; };
    std::vector<float> score(curve);
    std::vector<int> before(count, -1);
    for (int i = 0; i < count; ++i) {
        const float period = periodAt(i);
        float best = 0;
        for (int lag = int(period / 1.5f); lag <= int(period * 1.5f) && lag <= i; ++lag) {
            const float stray = std::log(float(lag) / period), value = score[i - lag] - strictness * stray * stray;
            if (value > best) best = value, before[i] = i - lag;
        }
        score[i] += best;
    }
    const int lastPeriod = int(60.0f * StepsPerSecond / tempos.back());
    std::vector<int> beats;
    for (int i = int(std::max_element(score.end() - std::min(count, lastPeriod), score.end()) - score.begin()); i >= 0;
         i = before[i])
        beats.push_back(i);
    // The chain begins where the onsets carry it. There were beats before that, too.
    while (true) {
        const int first = beats.back(), period = int(periodAt(first));
        if (first < period * 7 / 8) break;
        beats.push_back(std::max(0, first - period));
    }
    std::reverse(beats.begin(), beats.end());
    return beats;
}

double TBeatTracker::NearestOnset(double frame) const {
    const auto after = std::partition_point(Onsets.begin(), Onsets.end(),
                                            [&](const TOnsetRecord& onset) { return onset.Frame < frame; });
    double nearest = frame, distance = 0.04 * SampleRate;
    for (auto onset : {after, after - (after != Onsets.begin())})
        if (onset != Onsets.end() && std::abs(onset->Frame - frame) < distance) {
            nearest = onset->Frame;
            distance = std::abs(onset->Frame - frame);
        }
    return nearest;
}

void TBeatTracker::ComputeBeats(float minTempo, int32_t, int32_t, int32_t) {
    Beats.clear();
    if (Onsets.size() < 2) return;
    std::vector<float> curve = EvenCurve();
    const float loop = FindLoop();
    const std::vector<float> tempos = FollowTempo(curve, minTempo, loop);

    // A sound mostly begins with a beat, and a loop of whole beats each time: as good a sign as an onset.
    constexpr float stress = 4;
    const float start = float(Onsets.front().Frame / Hop), loopBeats = loop * tempos.front() / (60 * StepsPerSecond);
    curve[size_t(start)] += stress;
    if (loop > 0 && std::abs(loopBeats - std::round(loopBeats)) < 0.02f)
        for (float again = start + loop; again < float(curve.size()); again += loop) curve[size_t(again)] += stress;

    std::vector<double> frames;
    for (const int step : FollowBeats(curve, tempos)) {
        const double frame = NearestOnset(double(step) * Hop);
        // Silence at either end has no beats.
        if (frame > Onsets.front().Frame - 0.1 * SampleRate && frame < Onsets.back().Frame + 0.1 * SampleRate)
            frames.push_back(frame);
    }
    if (frames.size() < 2 || frames.size() > 4 * Onsets.size()) return;  // too few onsets to carry them

    // The tempo at a beat is the slope of the line through the beats around it.
    const int count = int(frames.size());
    for (int i = 0; i < count; ++i) {
        const int from = std::max(0, i - 8), to = std::min(count - 1, i + 8);
        const double middle = (from + to) / 2.0;
        double numerator = 0, denominator = 0;
        for (int k = from; k <= to; ++k) {
            numerator += (k - middle) * frames[k];
            denominator += (k - middle) * (k - middle);
        }
        Beats.push_back({int32_t(std::lround(frames[i])), float(60.0 * SampleRate * denominator / numerator)});
    }
}

// Bars begin where the bass and the accents are; without a clear difference, with the first beat.
int32_t TBeatTracker::FirstBarBeat(int32_t beatsPerBar) {
    int best = 0;
    float most = -1;
    for (int first = 0; first < std::min(beatsPerBar, BeatCount()); ++first) {
        float sum = 0;
        int count = 0;
        for (int i = first; i < BeatCount(); i += beatsPerBar, ++count) {
            const int step = Beats[i].Frame / Hop;
            for (int k = std::max(0, step - 4); k <= std::min(int(Curve.size()) - 1, step + 4); ++k)
                sum += Curve[k] + LowCurve[k];
        }
        if (sum / float(count) > most * 1.2f) most = sum / float(count), best = first;
    }
    return best;
}

void TBeatTracker::GetBeat(TBeatRecord& beat, int32_t index) {
    if (index >= 0 && index < BeatCount()) beat = Beats[index];
}

IBeatTracker* Auftakt_CreateInstance(int32_t sampleRate, int32_t channels) try {
    if (sampleRate < 2000 || sampleRate > 1000000 || channels < 1 || channels > 2) return nullptr;
    return new TBeatTracker(sampleRate, channels);
} catch (...) {
    return nullptr;
}
