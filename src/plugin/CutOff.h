#pragma once
// Lets a sound end, or jump elsewhere, without a click: what would have followed goes on by itself and fades away.
//
// Cut belongs inside the host's processing lock. It renders those few milliseconds at once, so that the sound's source
// may go as soon as it returns. Add runs on the audio thread.
#include <array>

#include "dsp/DSP_Mixing.h"
#include "sample/DSP_Resample.h"

class TCutOff {
public:
    void SetRate(double rate);  // drops what is left
    int FadeFrames() const { return Frames; }

    // Takes over what the resampler would render next at its speed; its position stays. Level: where the fade begins.
    void Cut(TResampler& sound, const TStereoMatrix& gains, float level);
    void Add(float* dest, int length);  // stereo frames

private:
    static constexpr int MostFrames = 4096;

    int Frames = 882;
    int Pos = MostFrames;  // of what comes next; behind it lies silence
    std::array<float, 2 * MostFrames> Rest{};
};
