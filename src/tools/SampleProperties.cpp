#include "tools/SampleProperties.h"

#include <algorithm>
#include <cmath>

TSampleProperties GetProperties(const TWAVSample& sample) {
    return {.Title = sample.Title,
            .Comment = sample.Comment,
            .Rate = sample.SampleRate,
            .Channels = sample.Channels,
            .Format = sample.Format,
            .FineTune = sample.FineTune,
            .RootNote = sample.RootNote,
            .LowestKey = sample.LowestKey,
            .HighestKey = sample.HighestKey,
            .Tempo = sample.Tempo,
            .IsLoop = sample.IsLoop};
}

void SetProperties(TWAVSample& sample, const TSampleProperties& properties) {
    constexpr double highestTempo = 960;
    constexpr int quality = 10;
    sample.Title = properties.Title;
    sample.Comment = properties.Comment;
    // What no sample can have is a mistake, not a wish.
    if (properties.Rate >= MinSampleRate && properties.Rate <= MaxSampleRate)
        sample.SetSampleRate(properties.Rate, properties.Resample ? quality : 0);
    sample.ConvertFormat(properties.Channels, properties.Format, false, true);
    sample.SetTempo(std::clamp(properties.Tempo, 0.0, highestTempo), properties.IsLoop);
    const TTuning tuning = CarryTuning({properties.RootNote, properties.FineTune});
    sample.FineTune = tuning.Cents;
    sample.RootNote = tuning.Note;
    sample.LowestKey = properties.LowestKey;
    sample.HighestKey = properties.HighestKey;
}

// ---- Tempo

// The sample's own function would take a 0 as the value that is wanted.
double TempoToBeats(const TWAVSample& sample, double frames, double tempo) {
    double beats = 0;
    tempo = std::clamp(tempo, 0.0, 100000.0);
    if (tempo > 0) sample.SolveBeatsTempo(frames, beats, tempo);
    return beats;
}

double BeatsToTempo(const TWAVSample& sample, double frames, double beats) {
    double tempo = 0;
    sample.SolveBeatsTempo(frames, beats, tempo);
    return tempo;
}

int EstimateBeats(const TWAVSample& sample, double frames, double projectTempo) {
    constexpr double most = 256, slowest = 30, fastest = 240;
    const double bars = frames / sample.MsToFrames(240000 / projectTempo);
    const double beats = frames <= 0 ? 4 : bars < 0.75 ? 2 : std::min(4 * std::nearbyint(bars), most);
    const double tempo = BeatsToTempo(sample, frames, beats);
    return tempo < slowest || tempo > fastest ? 0 : int(beats);
}

double LimitTempo(double tempo, double lowest) {
    if (!(tempo > 1) || !std::isfinite(tempo)) return tempo;
    while (tempo > 2 * lowest) tempo /= 2;
    while (tempo < lowest) tempo *= 2;
    return tempo;
}

// ---- Tuning

static int NoteAbove(int note, double semitones) {
    return int(std::clamp(note + semitones, 0.0, 127.0));
}

TTuning RoundTuning(TTuning tuning) {
    return {NoteAbove(tuning.Note, std::nearbyint(tuning.Cents / 100)), 0};
}

TTuning CarryTuning(TTuning tuning) {
    return {NoteAbove(tuning.Note, std::trunc(tuning.Cents / 100)), std::fmod(tuning.Cents, 100)};
}

TTuning TuningOfPitch(double pitch) {
    const int cents = Round(pitch * 100);
    return {cents / 100, double(cents % 100)};
}
