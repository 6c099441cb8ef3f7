#include "analysis/DSP_BeatDetection.h"

#include <algorithm>
#include <cmath>

#include "analysis/AnalysisCopy.h"
#include "core/AllTools.h"
#include "dsp/DSP_FFT.h"
#include "dsp/SoundProcs_Edges.h"

static constexpr int Hop = 16, WindowSize = 128;
static constexpr double HopsPerMs = double(AnalysisRate) / Hop / 1000;

void TBeatDetector::Clear() {
    Sample = nullptr;
    Slices.clear();
    Energies.clear();
    Onsets.clear();
}

void TBeatDetector::Analyze(const TWAVSample& sample) {
    Clear();
    if (sample.IsEmpty()) return;
    ReportProgress(nullptr, 0, 0);
    Sample = &sample;
    RateFactor = float(sample.SampleRate / AnalysisRate);
    TWAVSample work(sample, true);
    Peak = work.Normalize(0, work.Length - 1, 1, false, false, true);
    PrepareForAnalysis(work);
    for (int pass = 0; pass < 4; ++pass) {
        THighPass highPass{.Stiffness = 0.00009134f, .Retention = 0.96f};
        HighPassBlock(highPass, work.FloatPtr(), work.FloatPtr(), work.Length);
    }
    ComputeOnsets(work);
}

void TBeatDetector::ComputeOnsets(TWAVSample& work) {
    const int count = (work.Length + WindowSize + Hop - 1) / Hop;
    work.SetLength(std::max(work.Length, (count - 1) * Hop + WindowSize));
    TFFT<float> fft;
    if (work.IsEmpty() || !fft.Init(7, ippAlgHintFast, IPP_FFT_NODIV_BY_ANY)) return;
    float window[WindowSize], frame[WindowSize];
    const float norm = float(1 / MakeWindow(window, WindowSize, TWindowKind::Hamming, 0.25));

    Energies.resize(count);
    for (int i = 0; i < count; ++i) {
        if (i % 8192 == 0) ReportProgress(nullptr, i, count - 1);
        const float* source = work.FloatPtr(i * Hop);
        for (int k = 0; k < WindowSize; ++k) frame[k] = source[k] * window[k];
        fft.Forward(frame, frame);
        const auto level = [&](int first, int last) {
            float sum = 0;
            for (int value = 2 * first - 1; value <= 2 * last; ++value) sum += frame[value] * frame[value];
            return std::sqrt(sum / float(last - first + 1)) * norm;
        };
        Energies[i] = {level(1, 5), level(6, 63)};
    }
}

void TBeatDetector::Detect() {
    ReportProgress(nullptr, 0, 0);
    ComputeThresholds();
    FindSlices();
}

void TBeatDetector::ComputeThresholds() {
    Onsets = BandStrength(&TEnergies::Low, Band0, 0.9f);
    const std::vector<float> high = BandStrength(&TEnergies::High, Band1, 1);
    for (size_t i = 0; i < high.size(); ++i) Onsets[i] = std::max(Onsets[i], high[i]);
}

std::vector<float> TBeatDetector::BandStrength(float TEnergies::*band, const TBandTuning& tuning, float gain) const {
    const size_t count = Energies.size(), hold = size_t(std::max(0, Round(HopsPerMs * tuning.HoldMs)));
    const float decay = float(std::exp(-1 / (HopsPerMs * TimeFactor * tuning.DecayMs)));
    const float floor = Floor / tuning.Sensitivity;
    gain *= tuning.Gain * OnsetScale;

    std::vector<float> values(count);
    float envelope = 0, previous = floor;
    for (size_t i = 0; i < count; ++i) {
        const float energy = Energies[i].*band;
        for (size_t k = i; k < std::min(i + hold, count); ++k) values[k] = std::max(values[k], energy);
        const float value = std::max(values[i], energy);
        envelope = value > envelope ? value : envelope * decay + value * (1 - decay);
        values[i] = envelope >= previous ? (envelope / previous - 1) * gain : 0;
        previous = std::max(envelope, floor);
    }
    return values;
}

int TBeatDetector::FrameToSample(double position) const {
    return int(std::clamp<int64_t>(Round64((position - WindowSize / 2) * RateFactor), 0, Sample->Length - 1));
}

double TBeatDetector::SampleToFrame(int frame) const {
    return std::rint(frame / double(RateFactor)) + WindowSize / 2;
}

void TBeatDetector::FindSlices() {
    Slices.clear();
    if (Energies.empty()) return;
    const int minGap = Round(Sample->MsToFrames(MinSliceMs)), span = Round(Sample->MsToFrames(20));
    const int count = int(Onsets.size());
    TWAVMapView view;
    const auto isQuiet = [&](int frame) {
        float sum = 0;
        for (int c = 0; c < Sample->Channels; ++c) {
            const float value = Sample->GetMappedSample(view, frame, c);
            sum += value * value;
        }
        return std::sqrt(sum / float(Sample->Channels)) <= 0.05f * Peak;
    };

    for (int i = 0; i < count;) {
        if (Onsets[i] < 1) {
            ++i;
            continue;
        }
        int start = std::max(i - 28, 0);  // the attack began up to 10 ms ago
        while (start < i && Onsets[start] <= 0.75f) ++start;
        const int attack = FrameToSample(start * Hop + WindowSize / 2);
        int slice = attack;
        if (attack > 0) {
            while (slice < Sample->Length - 1 && isQuiet(slice)) ++slice;
            slice = Sample->FindZeroCrossing(slice, std::max(slice - span, 0), slice);
        }
        if (slice <= Sample->Length - minGap) Slices.push_back({attack, slice, Onsets[i]});
        i = std::max(i + 1, Round(SampleToFrame(slice + minGap) / Hop));
    }
}

void TBeatDetector::ApplySlices(TWAVSample& target, int first, int last) const {
    target.DeleteRegionsInRange(first, last, 1 << rkBeat);
    std::vector<int> frames;
    for (const TBDSlice& slice : Slices)
        if (slice.SliceFrame >= first && slice.SliceFrame <= last) frames.push_back(slice.SliceFrame);
    target.AddMarkers(frames);
}
