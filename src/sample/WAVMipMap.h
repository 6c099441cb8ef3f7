#pragma once
// The smallest and largest values of a sample's frames, for waveforms at any zoom.
#include <cstdint>
#include <vector>

class TWAVSample;

// The smallest and the largest value of some frames on the display scale, where 16384 is full scale.
struct TMinMax {
    int16_t Min = 32767, Max = -32768;  // empty: any value merged into it replaces both
};

constexpr int BothChannels = 0x80;  // a channel mode: 0 is left, 1 is right, this both merged

// The smallest and largest values of each block of BlockSize frames.
struct TWAVMipMap {
    std::vector<int16_t> Minimums, Maximums;
    int BlockSize = 0;
    int ChannelMode = 0;
    int CoveredLength = 0;  // the sample's length when the level was last brought up to date
};
using TWAVMipMaps = std::vector<TWAVMipMap>;

// Merges the range of the frames First..First + Count - 1 into Pair. With a level of blocks only the frames at the
// edges are read; WholeBlocks rounds the range to whole blocks instead.
void WAVRangeMinMax(TWAVSample& sample, int first, int count, int mode, TMinMax& pair,
                    const TWAVMipMap* mipMap = nullptr, bool wholeBlocks = false);
