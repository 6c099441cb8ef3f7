#pragma once
// Reads a track at fractional positions.
#include <vector>

#include "stretching/Track.h"

class TSincReader {
public:
    // Frames per output frame. Above 1, what would alias is filtered out.
    void SetSpeed(double speed);
    double Speed() const { return FSpeed; }
    int Reach() const { return HalfLength; }  // how many frames on either side of a position are read
    // Dest[i] is the signal at position + i * speed.
    void Read(const TTrack& track, double position, int count, float* dest);
    // At speed 1 around the center, but faster or slower away from it: dest[i - first] is the signal at center + i +
    // bend * i * i. Before the center the other bend counts.
    void ReadBent(const TTrack& track, int64_t center, int first, int end, double bendBefore, double bend, float* dest);

private:
    static constexpr int Phases = 256;

    float At(double position) const;  // counts from the frame in the middle of the first kernel

    double FSpeed = 0, Cutoff = 0;
    int HalfLength = 0;
    std::vector<float> Kernels;  // one for each 1/256 of a frame, and one more
    std::vector<float> Frames;
};
