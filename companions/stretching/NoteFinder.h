#pragma once
// Turns the pitch from moment to moment into the notes that were meant.
//
// Of all sequences of notes, and rests between them, the one is taken that strays least from the marks, where each
// change of note costs as much as a few marks that are wrong: vibrato, slides and stray marks belong to the note around
// them. Where the level rises suddenly, the same note is played again.
#include <cstdint>
#include <vector>

struct TPitchMark {
    float Pitch;  // semitones; negative: none
    float Level;  // of the 40 ms around it
};

constexpr int MarksPerSecond = 100;

struct TNote {
    float Pitch;     // the average, in semitones
    float Weight;    // the sum of the levels
    int First, End;  // marks
};

struct TMelody {
    float Tuning = 0;  // how far the notes lie above whole semitones, -0.5 to 0.5
    std::vector<TNote> Notes;
};

TMelody FindNotes(const std::vector<TPitchMark>& marks);
