// Finds the notes of a melody that one voice plays: its pitch every 10 ms, and then what notes that makes.
#include <array>
#include <cmath>

#include "stretching/NoteFinder.h"
#include "stretching/PeriodFinder.h"
#include "stretching/Stretching.h"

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
          Hop(int(sampleRate / MarksPerSecond)),
          Near(int(0.02 * sampleRate)),
          Reach(1 << (OrderForMs(60, sampleRate) - 1)),
          Short(OrderForMs(15, sampleRate), sampleRate, Reach * 2 / 12),
          Middle(OrderForMs(30, sampleRate), sampleRate, Reach * 2 / 6),
          Long(OrderForMs(60, sampleRate), sampleRate, std::min(int(sampleRate / 27), Reach * 3 / 2)),
          Signal(2 * Near) {
        Marks.clear();
    }

    void Release() override { delete this; }

    void Process(const float* const* in, int32_t frames) override {
        if (Finished) Restart();
        for (int c = 0; c < Channels; ++c) Tracks[c].Append(in[c], frames);
        Listen();
    }

    int32_t Finish() override {
        if (Finished) return 0;
        for (int c = 0; c < Channels; ++c) Tracks[c].Extend(Tracks[c].End() + Reach);
        Listen();
        const TMelody melody = FindNotes(Marks);
        Tuning = melody.Tuning;
        for (const TNote& note : melody.Notes)
            Segments.push_back(
                {note.Pitch, 0, int32_t(std::lround(note.Weight * 1000)), note.First * Hop, note.End * Hop - 1, {}});
        Finished = true;
        return 0;
    }

    int32_t GetSegments(const TPitchSegment*& segments) override {
        segments = Segments.data();
        return int32_t(Segments.size());
    }

    float TuningOffset() override { return Tuning; }

private:
    void Restart() {
        for (TTrack& track : Tracks) track.Restart(0);
        Marks.clear();
        Segments.clear();
        Tuning = 0;
        Finished = false;
    }

    // Mark i is centred on frame i * Hop.
    void Listen() {
        for (int64_t center = int64_t(Marks.size()) * Hop; center + Reach <= Tracks[0].End(); center += Hop) {
            const float level = LevelAt(center);
            const double period = level > 1e-4f ? PeriodAt(center) : 0;
            Marks.push_back({period > 0 ? float(69 + 12 * std::log2(SampleRate / period / 440)) : -1.0f, level});
            for (int c = 0; c < Channels; ++c) Tracks[c].Forget(center - Reach);
        }
    }

    float LevelAt(int64_t center) {
        double power = 0;
        for (int c = 0; c < Channels; ++c) {
            Tracks[c].Read(center - Near, 2 * Near, Signal.data());
            for (const float x : Signal) power += double(x) * x;
        }
        return float(std::sqrt(power / (2 * Near * Channels)));
    }

    // Only low notes need a long look, in which fast notes and vibrato blur.
    double PeriodAt(int64_t center) {
        double period = Short.PeriodAt(Tracks, Channels, center, 0.95f);
        if (period == 0) period = Middle.PeriodAt(Tracks, Channels, center, 0.85f);
        return period ? period : Long.PeriodAt(Tracks, Channels, center, 0.8f);
    }

    std::vector<TPitchMark>& Marks;
    const double SampleRate;
    const int Channels, Hop;
    const int Near, Reach;  // how far around a mark its level and its pitch are looked for
    TPeriodFinder Short, Middle, Long;
    std::array<TTrack, 2> Tracks;
    std::vector<float> Signal;
    std::vector<TPitchSegment> Segments;
    float Tuning = 0;
    bool Finished = false;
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
