#pragma once
// Finds the pitch of a sample and, on request, its notes.
#include "analysis/ElastiqueSoloist.h"
#include "sample/WAV.h"

class TPitchDetector {
public:
    explicit TPitchDetector(TWAVSample& sample);  // which must outlive the detector

    // The pitch of the longest and loudest note, 57 for 440 Hz. Negative when there is none: -1 no analysis was
    // possible, -2 the library failed, -13 no note was found. With MarkNotes, regions named after the notes replace the
    // sample's regions and markers.
    float Detect(bool markNotes);

    std::span<const TPitchSegment> Segments;  // of the last detection; the pitches count from 69 for 440 Hz
    float TuningOffset = 0;                   // of the sample, in semitones

private:
    TWAVSample& Sample;
    TElastiquePtr<IPitchMarks> Marks;
    TElastiquePtr<IPitchAnalyser> Analyser;  // uses the marks, so it goes first
};
