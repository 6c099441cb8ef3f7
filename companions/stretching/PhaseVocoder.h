#pragma once
// Stretches tones without changing their pitch.
//
// The output is put together from overlapping frames, Hop apart. Each is a frame of the input whose tones are turned so
// that they go on where the frame before left them. How far a tone turns in the time of one hop is read off a second
// input frame that lies exactly one hop earlier; so any input frame may follow any other, and the stretch may change at
// will. The bins around a peak belong to one tone and turn together, and so do both channels: shapes and places stay.
#include <array>
#include <vector>

#include "stretching/RealFFT.h"
#include "stretching/SincReader.h"
#include "stretching/Track.h"

class TPhaseVocoder {
public:
    // How much more than the input a frame glides, before and after its middle: see TSincReader::ReadBent.
    struct TBend {
        double Before = 0, After = 0;
    };

    TPhaseVocoder(int channels, int order);
    void Restart();

    // Adds the frame whose middle is at Center in the input to the frame of the output whose middle is at OutCenter:
    // always one hop behind the last. The input is silent before 0 and from End on. While an attack passes, tones that
    // weren't there before keep their own phase, which keeps the attack sharp; one hop of the input must then be one
    // hop of the output.
    void AddFrame(const std::array<TTrack, 2>& input, int64_t end, int64_t center, std::array<TTrack, 2>& output,
                  int64_t outCenter, bool attack, TBend bend);

    // Before AddFrame, for a frame whose tones another vocoder has sounded up to now: they go on as they are in the
    // output. Whole is the input that both share.
    void TakeOver(const std::array<TTrack, 2>& whole, int64_t center, const std::array<TTrack, 2>& output,
                  int64_t outCenter);

    // Moves the formants by 1 / Factor. Order: how many values of the cepstrum describe them.
    void SetFormants(float factor, int order) { FormantFactor = factor, FormantOrder = order; }

    int Size() const { return FFT.Size; }
    int Hop() const { return FFT.Size / Overlap; }

private:
    static constexpr int Overlap = 4;
    static constexpr float NewTone = 0.25f;  // how much weaker it was one hop ago

    void Analyse(const float* frames, std::vector<TBin>& spectrum);
    void TurnTones(bool attack);
    void TurnBins(int first, int end, int peak, bool attack);
    float MakeUp(int first, int end, TBin turn) const;
    float FormantShare() const;
    void MoveFormants(bool isCut);

    const int Channels;
    TRealFFT FFT;
    const std::vector<float> Window;
    std::array<std::vector<TBin>, 2> Current, Earlier, Last;
    std::vector<float> Power, Signal, Frames;  // the last also holds the hop before a frame
    TSincReader Reader;
    bool TakesOver = false;  // Earlier and Last are there already

    float FormantFactor = 1;
    int FormantOrder = 128;
    std::vector<float> LogPower, Envelope;
    std::vector<TBin> Cepstrum;
};
