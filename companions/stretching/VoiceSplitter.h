#pragma once
// Tells a single voice whose pitch glides, as in singing, from all other sound.
//
// Long frames keep chords clean, but blur such a voice, which short frames suit better. So while nothing else sounds
// and the pitch moves, or soon will, all of the signal is the voice, and stays it until the voice breaks off.
#include <array>
#include <vector>

#include "stretching/PeriodFinder.h"
#include "stretching/Track.h"

class TVoiceSplitter {
public:
    // Lower voices than those that repeat five times in 2^order frames aren't found.
    TVoiceSplitter(int channels, double sampleRate, int order);
    void Restart();

    // The signal is final up to this frame.
    void Process(const std::array<TTrack, 2>& signal, int64_t end);

    // How fast the voice's pitch changes around a frame: by what part of itself in the time of one frame.
    double GlideAt(int64_t frame) const;

    // What has been split is up to this many frames behind.
    int Delay() const { return Reach + (Ahead + 2) * Hop; }

    std::array<TTrack, 2> Voice, Rest;  // together they are the signal
    std::vector<int64_t> Starts;        // where the voice takes over from the rest; for the owner to take

private:
    static constexpr int Ahead = 30;          // how many marks before it glides a steady tone becomes the voice
    static constexpr float FastestGlide = 3;  // semitones from mark to mark

    bool IsSmooth(int mark) const;
    bool IsNextVoice() const;
    void Share(const std::array<TTrack, 2>& signal, float from, float to);

    const int Channels, Hop, Reach;
    const double SampleRate;
    TPeriodFinder Finder;
    std::vector<float> Pitches;  // in semitones, for each mark from the last decided one on; 0: none
    int64_t NextMark = 0;
    TTrack Past;           // the voice's pitch at each decided mark
    bool IsVoice = false;  // at the last decided mark
    std::vector<float> Frames;
};
