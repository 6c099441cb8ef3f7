#include "analysis/SampleFeed.h"

int TSampleFeed::Read(int position) {
    const int count = std::min(BlockSize, Sample.Length - position), channels = Sample.Channels;
    if (count <= 0) return 0;
    if (!View.ReadFrames(Sample, Frames.data(), position, position + count - 1, channels, sfFloat32)) return 0;
    std::fill(Frames.begin() + ptrdiff_t(count) * channels, Frames.end(), 0.0f);
    for (int i = 0; i < BlockSize; ++i) {
        Left[i] = Frames[size_t(i) * channels];
        if (channels == 2) Right[i] = Frames[size_t(i) * 2 + 1];
    }
    return count;
}
