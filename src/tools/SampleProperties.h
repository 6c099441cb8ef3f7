#pragma once
// What the user can say about a sample: texts, format, tuning and tempo.
#include "sample/WAV.h"

struct TSampleProperties {
    String Title, Comment;
    double Rate = 0;        // in Hz
    bool Resample = false;  // to the new rate; else it just plays faster or slower
    int Channels = 2, Format = sfFloat32;
    double FineTune = 0;  // cents
    int RootNote = 60, LowestKey = 0, HighestKey = 127;
    double Tempo = 0;  // beats per minute; 0: none
    bool IsLoop = false;

    bool operator==(const TSampleProperties&) const = default;
};
TSampleProperties GetProperties(const TWAVSample& sample);
void SetProperties(TWAVSample& sample, const TSampleProperties& properties);  // within what a sample can have

// ---- Tempo
double TempoToBeats(const TWAVSample& sample, double frames, double tempo);
double BeatsToTempo(const TWAVSample& sample, double frames, double beats);
// The number of beats that a short loop of so many frames probably has, 0 when no usual tempo fits.
int EstimateBeats(const TWAVSample& sample, double frames, double projectTempo);
double LimitTempo(double tempo, double lowest);  // halves or doubles it, to between Lowest and twice that

// ---- Tuning: notes with cents
struct TTuning {
    int Note;
    double Cents;
};
TTuning RoundTuning(TTuning tuning);  // to the nearest note
TTuning CarryTuning(TTuning tuning);  // the same pitch with less than a semitone of cents, as files store it
TTuning TuningOfPitch(double pitch);  // a fractional note, split
