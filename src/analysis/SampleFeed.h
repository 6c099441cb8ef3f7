#pragma once
// Hands a sample to an analyser of the time-stretching library, block by block.
#include <algorithm>
#include <vector>

#include "sample/WAV.h"

class TSampleFeed {
public:
    TSampleFeed(const TWAVSample& sample, int blockSize)
        : Sample(sample),
          BlockSize(blockSize),
          Frames(size_t(blockSize) * sample.Channels),
          Left(blockSize),
          Right(sample.Channels == 2 ? blockSize : 0) {}

    // Reads the frames from Position on, a whole block with silence behind the end. Returns how many there were;
    // 0 at the end, or when they can't be read.
    int Read(int position);
    const float* const* Channels() const { return Buffers; }

private:
    const TWAVSample& Sample;
    const int BlockSize;
    TWAVMapView View;
    std::vector<float> Frames, Left, Right;
    const float* const Buffers[2] = {Left.data(), Right.data()};
};
