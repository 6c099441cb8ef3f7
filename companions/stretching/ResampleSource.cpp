/*
 * Resamples by pulling input on demand: RenderFrames has Fetch call back for the frames the
 * kernels will touch, interpolates them, then moves Position on. The tracks are filled in step, so
 * the end of the first tells where input continues for both. The factory turns exceptions into
 * null.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "stretching/SincReader.h"
#include "stretching/Stretching.h"

class TResampleSource final : public IResampleSource {
public:
    TResampleSource(IResampleInput& input, int channels, double speed) : Input(input), Channels(channels) {
        // Must come first: SetReadPosition starts the tracks Reach frames early, and Reach is 0
        // until a speed is set.
        Reader.SetSpeed(speed);
        SetReadPosition(0);
    }

    void Release() override { delete this; }

    void SetReadPosition(double position) override {
        Position = position;
        for (TTrack& track : Tracks) track.Restart(int64_t(std::floor(position)) - Reader.Reach());
    }

    double RenderFrames(float* const* out, int32_t frames) override {
        // At speed 2 the reach is 32, so 512 frames from position 0 need input up to 1024 + 32 + 2
        // = 1058.
        Fetch(int64_t(Position + frames * Reader.Speed()) + Reader.Reach() + 2);
        for (int c = 0; c < Channels; ++c) {
            Reader.Read(Tracks[c], Position, frames, out[c]);
            Tracks[c].Forget(int64_t(std::floor(Position)) - Reader.Reach());
        }
        return Position += frames * Reader.Speed();
    }

private:
    void Fetch(int64_t end) {
        constexpr int block = 1024;
        float frames[2][block];
        float* channels[2] = {frames[0], frames[1]};
        while (Tracks[0].End() < end) {
            const int count = int(std::min<int64_t>(block, end - Tracks[0].End()));
            Input.fillNextInputBlock(Tracks[0].End(), count, channels);
            for (int c = 0; c < Channels; ++c) Tracks[c].Append(frames[c], count);
        }
    }

    IResampleInput& Input;
    const int Channels;
    TSincReader Reader;
    double Position = 0;
    std::array<TTrack, 2> Tracks;
};

IResampleSource* ElResampleSource_CreateInstance(IResampleInput* input, int32_t channels, float sourceRate,
                                                 float targetRate, int32_t, float, int32_t, int32_t) try {
    const double speed = double(sourceRate) / targetRate;
    // The range is tested in negated form so that NaN, as from 0 / 0, is refused too.
    if (!input || channels < 1 || channels > 2 || !(speed >= 1.0 / 1024 && speed <= 1024)) return nullptr;
    return new TResampleSource(*input, channels, speed);
} catch (...) {
    return nullptr;
}
