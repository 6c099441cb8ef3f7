/*
 * Lets a sound that is cut fade out briefly: Cut renders the tail ahead into Rest, and Add mixes
 * it into the output piece by piece, with Pos as the place reached.
 */
#include "plugin/CutOff.h"

#include <algorithm>

#include "dsp/SoundProcs.h"

void TCutOff::SetRate(double rate) {
    // 20 ms, which is 960 frames at 48000, unless MostFrames is less.
    Frames = std::clamp(Round(rate * 0.02), 1, MostFrames);
    // At the end, so Add finds nothing to play.
    Pos = MostFrames;
}

void TCutOff::Cut(TResampler& sound, const TStereoMatrix& gains, float level) {
    // What is left of earlier ones goes on below.
    std::fill(std::copy(Rest.begin() + 2 * Pos, Rest.end(), Rest.begin()), Rest.end(), 0.0f);
    Pos = 0;
    const double position = sound.Position;
    // Brings the level to 0 after Frames frames.
    const float step = -level / float(Frames);
    std::array<float, 2 * 256> block;
    for (int done = 0; done < Frames;) {
        const int count = sound.Render(block.data(), std::min(Frames - done, 256), true);
        if (count <= 0) break;
        CopyStereoRamped(block.data(), block.data(), count, level + step * float(done), step);
        MatrixStereoAdd(block.data(), &Rest[size_t(2 * done)], count, gains);
        done += count;
    }
    // Rendering ahead moved the sound; it goes back to where it was.
    sound.Position = position;
}

void TCutOff::Add(float* dest, int length) {
    const int count = std::min(length, MostFrames - Pos);
    if (count <= 0) return;
    AddStereoFrames(&Rest[size_t(2 * Pos)], dest, count);
    Pos += count;
}
