#include "analysis/DSP_TempoDetection2.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "analysis/SampleFeed.h"
#include "core/AllTools.h"
#include "core/SysTools.h"

static constexpr int MarkerKinds = AllRegionKinds & ~(1 << rkLoop);

TElastiquePtr<IBeatTracker> CreateAuftaktInstance(int sampleRate, int channels) {
    const auto create = FindElastiqueFunction<decltype(Auftakt_CreateInstance)>("Auftakt_CreateInstance");
    const TOutsideCall outsideCall;
    return TElastiquePtr<IBeatTracker>(create ? create(sampleRate, channels) : nullptr);
}

TTempoDetector::TTempoDetector(TWAVSample& sample)
    : Sample(sample), Tracker(CreateAuftaktInstance(Round(sample.SampleRate), sample.Channels)) {}

// Short loops are played again and again, for up to a minute, until the tracker has a first idea of the tempo.
void TTempoDetector::Listen() {
    constexpr int blockSize = 16384, progressStep = 0x20000;
    TSampleFeed feed(Sample, blockSize);
    bool estimated = false;
    int64_t total = 0;
    do {
        IsRepeated = total > 0;
        int position = 0, nextProgress = progressStep;
        while (const int count = feed.Read(position)) {
            Tracker->Process(feed.Channels(), count);
            position += count;
            if (!estimated && Tracker->HasFirstEstimate()) {
                estimated = true;
                const float tempo = Tracker->FirstEstimate();
                if (tempo != 0 && ThreadProgress().Hook)
                    ThreadProgress().Caption = L"First estimation: " + FloatToStrF(tempo, 3) + L" BPM";
            }
            if (position >= nextProgress) {
                ReportProgress(nullptr, position, Sample.Length);
                nextProgress += progressStep;
            }
        }
        if (position == 0) return;  // the frames can't be read
        total += position;
    } while (!estimated && double(total) < Sample.MsToFrames(60000));
}

// When a loop begins again, its first sound seems to start a hair before that.
bool TTempoDetector::IsInside(int frame) const {
    return frame >= 0 && frame < Sample.Length - Sample.MsToFrames(30);
}

std::vector<int> TTempoDetector::Onsets() const {
    const TOnsetRecord* onsets = nullptr;
    int count = 0, unused = 0;
    Tracker->GetOnsets(onsets, count, unused, unused, unused);
    std::vector<int> frames;
    for (const TOnsetRecord& onset : std::span(onsets, size_t(count)))
        if (IsInside(onset.Frame)) frames.push_back(onset.Frame);
    return frames;
}

void TTempoDetector::MarkOnsets() {
    const std::vector<int> onsets = Onsets();
    if (onsets.empty()) return;
    Sample.DeleteRegions(MarkerKinds);
    Sample.AddMarkers(onsets);
}

// By the distances of beats, but not over silence or a joint: a short loop that was played again needn't be whole beats
// long. Where it misses that by no more than its beats stray, its length tells the tempo, however freely it was played.
double TTempoDetector::TempoOfLoop() const {
    std::vector<int> onsets = Onsets();
    std::erase_if(onsets, [this](int frame) { return !IsLoud(frame); });
    if (onsets.empty()) return 0;
    const int hair = Round(Sample.MsToFrames(15));  // each time, a beat is found that much earlier or later
    std::vector<int> distances;
    TBeatRecord before = {}, beat = {};
    for (int i = 0; i < Tracker->BeatCount(); ++i, before = beat) {
        Tracker->GetBeat(beat, i);
        const int distance = beat.Frame - before.Frame, start = (before.Frame + hair) % Sample.Length - hair;
        if (i > 0 && start >= onsets.front() - hair && start + distance <= onsets.back() + hair)
            distances.push_back(distance);
    }
    if (distances.empty()) return 0;
    std::ranges::sort(distances);
    const auto average = [&] {
        return std::accumulate(distances.begin(), distances.end(), 0.0) / double(distances.size());
    };
    const double distance = average(), beats = std::round(Sample.Length / distance);
    const double stray = std::min(distances.back() - distances.front() + 0.02 * distance, 0.1 * distance);
    if (std::abs(beats * distance - Sample.Length) < stray) return 60 * Sample.SampleRate * beats / Sample.Length;

    const double usual = distances[distances.size() / 2];
    std::erase_if(distances, [=](int other) { return std::abs(other - usual) > 0.05 * usual; });
    return 60 * Sample.SampleRate / average();
}

// Loops begin with a bar, whatever is accented.
int TTempoDetector::FirstLoudBeat() const {
    for (int i = 0; i < Tracker->BeatCount(); ++i) {
        TBeatRecord beat = {};
        Tracker->GetBeat(beat, i);
        if (IsLoud(beat.Frame)) return i;
    }
    return 0;
}

// The noise of a room around a loop seems to have beats, too.
bool TTempoDetector::IsLoud(int frame, float times) const {
    return Sample.GetPeak(frame, frame + Round(Sample.MsToFrames(100))) >= times * Loud;
}

// Soft beats at the start are no noise where the loop is whole bars long with them, and each is an onset. One alone may
// be where noise begins, before a loud hit.
bool TTempoDetector::BeginsSoftly() const {
    const int firstLoud = FirstLoudBeat();
    if (firstLoud == 0) return false;
    const double bars = Sample.Length / Sample.SampleRate * TempoOfLoop() / 240;
    if (std::round(bars) == 0 || std::abs(bars - std::round(bars)) > 0.025) return false;
    const std::vector<int> onsets = Onsets();
    TBeatRecord beat = {};
    for (int i = 0; i < firstLoud; ++i) {
        Tracker->GetBeat(beat, i);
        if (!std::ranges::binary_search(onsets, beat.Frame)) return false;
    }
    Tracker->GetBeat(beat, firstLoud);
    return firstLoud > 1 || !IsLoud(beat.Frame, 10);
}

void TTempoDetector::Detect(TTempoMarkers markers) {
    constexpr double shortestMs = 250;  // one beat at the highest tempo that there is
    if (!Tracker || Sample.Length < Sample.MsToFrames(shortestMs)) return;
    const TOutsideCall outsideCall;
    Listen();
    if (IsRepeated) Loud = 0.05f * Sample.GetPeak(0, Sample.Length - 1);
    Tracker->Finish(0);
    if (markers == TTempoMarkers::Onsets) MarkOnsets();

    Tracker->ComputeBeats(40, 0, 0, 0);
    const int count = Tracker->BeatCount();
    if (count > 0) {
        if (IsRepeated && BeginsSoftly()) Loud = 0;
        const int firstBar = IsRepeated ? FirstLoudBeat() : Tracker->FirstBarBeat(4);
        if (markers == TTempoMarkers::Beats) Sample.DeleteRegions(MarkerKinds);
        double tempos = 0;
        for (int i = 0; i < count; ++i) {
            TBeatRecord beat = {};
            Tracker->GetBeat(beat, i);
            tempos += beat.Tempo;
            if (!IsInside(beat.Frame)) continue;
            if (markers == TTempoMarkers::Beats && i >= firstBar) {
                const int bar = (i - firstBar) / 4, beatOfBar = (i - firstBar) % 4;
                const int marker =
                    Sample.AddRegion(StringToAnsi(PadInt(bar + 1, 3, L'0') + L":" + PadInt(beatOfBar + 1, 2, L'0')),
                                     beat.Frame, MarkerEnd);
                if (beatOfBar == 0) Sample.GetRegion(marker)->Kind = rkDownbeat;
            }
            if (markers == TTempoMarkers::Downbeat && i == firstBar) Sample.SetDownbeat(beat.Frame);
        }
        const double tempo = IsRepeated ? TempoOfLoop() : 0;
        Sample.SetTempo(tempo > 0 ? tempo : tempos / count, true);
    }
}
