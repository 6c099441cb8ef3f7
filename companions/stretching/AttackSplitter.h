#pragma once
// Cuts the attacks out of a signal, so that the rest can be stretched while the attacks stay as they are.
//
// Tones are horizontal lines in the spectrogram, attacks vertical ones. A median along time finds how strong the tones
// are, a median along frequency the attacks; each bin is shared out accordingly. Of the signal's percussive part, only
// short pieces that begin with a sudden rise are cut out: everything else stays in the rest.
#include <array>
#include <vector>

#include "stretching/RealFFT.h"
#include "stretching/Track.h"

struct TAttack {
    int64_t Moment;  // of the rise itself: this frame must stay in time
    int64_t First;
    std::array<std::vector<float>, 2> Frames;  // none, if the moment alone matters
};

class TAttackSplitter {
public:
    // Attacks are cut off after longestMs.
    TAttackSplitter(int channels, double sampleRate, float sensitivity, double longestMs);
    void Restart();
    void Process(const float* const* in, int frames);

    // The rest is final, and all its attacks are known, up to this many frames before the end of the input.
    int Delay() const { return MedianReach * Hop + FFT.Size + MaxLength + 20 * Cell; }

    std::array<TTrack, 2> Rest;    // the whole signal at first; attacks are taken off it once they are found
    std::vector<TAttack> Attacks;  // in the order of their moments; for the owner to drop

private:
    static constexpr int MedianReach = 8, MedianCount = 2 * MedianReach + 1;
    struct TFrame {
        std::array<std::vector<TBin>, 2> Spectrum;
        std::vector<float> Power;  // of both channels, with room beside it for the median along frequency
    };

    void Analyse(TFrame& frame, int64_t center);
    void Separate();
    void MeasureCells();
    void FindAttacks();
    int64_t FindRise(int64_t cell) const;
    void CutOut(int64_t moment, int64_t next);

    const int Channels;
    const float Sensitivity;
    TRealFFT FFT;
    const int Hop, Cell;  // a cell is the unit in which sudden rises are looked for
    const int FadeIn, MaxLength;
    const std::vector<float> Window;
    std::array<TFrame, MedianCount> Frames;  // a ring
    int64_t NextFrame = 0;
    std::array<TTrack, 2> Percussive;
    int64_t PercussiveEnd = 0;
    std::vector<float> Lines, Hits, Signal;
    std::vector<TBin> Masked;

    TTrack Energy, TotalEnergy;  // of the percussive part and the whole signal, one value for each cell
    int64_t NextCell = 0;
    int64_t OpenAttack = -1;  // its moment
};
