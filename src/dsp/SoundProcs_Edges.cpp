#include "dsp/SoundProcs_Edges.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "dsp/SoundProcs.h"
#include "vcl/SysUtils.h"

namespace {

struct TFrame {
    int Signs[2];  // 0 for what is nearly silent
    double Energy = 0;
};

template <int Channels, class Sample>
TFrame ReadFrame(const Sample* samples) {
    TFrame frame{};
    double sum = 0;
    for (int c = 0; c < Channels; c++) {
        const float value = float(samples[c]) * (sizeof(Sample) == 2 ? 0x1p-15f : 1.0f);
        frame.Signs[c] = std::fabs(value) < 0x1p-14f ? 0 : value > 0 ? 1 : -1;
        sum += double(value) * value;
    }
    frame.Energy = std::sqrt(sum / Channels);
    return frame;
}

// Near is the frame closer to where the search began.
bool Crosses(int near, int far) {
    return near == 0 || near * far < 0;
}

template <int Channels, class Sample>
int Search(const Sample* start, int lo, int hi) {
    std::optional<int> all, some;  // crossings of every channel, of one of two
    int quietest = 0;
    const TFrame first = ReadFrame<Channels>(start);
    double energy = first.Energy;
    const auto keepNearest = [](std::optional<int>& best, int offset) {
        if (!best || std::abs(offset) < std::abs(*best)) best = offset;
    };
    for (const int step : {-1, 1}) {
        TFrame near = first;
        for (int i = step; lo <= i && i <= hi; i += step) {
            const TFrame far = ReadFrame<Channels>(start + int64_t(i) * Channels);
            if (far.Energy < energy) {
                energy = far.Energy;
                quietest = i;
            }
            int crossings = 0;
            for (int c = 0; c < Channels; c++) crossings += Crosses(near.Signs[c], far.Signs[c]);
            if (crossings == Channels) {
                keepNearest(all, i - step);
                break;
            }
            if (crossings > 0) keepNearest(some, i - step);
            near = far;
        }
    }
    return all ? *all : some ? *some : quietest;
}

}  // namespace

int FindZeroCrossingStereo(const void* frame, int lo, int hi, bool isFloat) {
    return isFloat ? Search<2>(static_cast<const float*>(frame), lo, hi)
                   : Search<2>(static_cast<const int16_t*>(frame), lo, hi);
}

int FindZeroCrossing(const void* frame, int lo, int hi, bool isFloat) {
    return isFloat ? Search<1>(static_cast<const float*>(frame), lo, hi)
                   : Search<1>(static_cast<const int16_t*>(frame), lo, hi);
}

// Walks from inside the range to its edge: the cutoff of a high-pass rises to the top meanwhile, and a short fade
// takes care of the last millisecond.
static void SweepFadeChannel(float* edge, int64_t stride, int sampleRate, int count, int length) {
    while (count > 0 && *edge == 0) {
        edge += stride;
        count--;
    }
    const int n = std::min(length, count);
    if (n < 1) return;
    const int fade = std::min(Round(sampleRate * 0.001), n);
    double low = 0;
    for (int j = 1; j <= n; j++) {
        float& x = edge[(n - j) * stride];
        low += std::min(1.0, 2.0 / sampleRate * std::pow(22050.0, double(j) / n)) * (x - low);
        const int faded = j - (n - fade);
        const double gain = faded > 0 ? (std::cos(faded * std::numbers::pi / (fade + 1)) + 1) * 0.5 : 1;
        x = float((x - low) * gain);
    }
}

void SweepFadeRange(float* frames, int sampleRate, int count, int channels, bool backwards, double amount) {
    const int length = Round(sampleRate * (backwards ? 0.04 : 0.005) * amount);
    const int64_t stride = backwards ? -channels : channels;
    for (int c = 0; c < channels; c++) SweepFadeChannel(frames + c, stride, sampleRate, count, length);
}

void ResetHighPass(THighPass& state) {
    state.Position = state.Velocity = 0;
}

void HighPassBlock(THighPass& state, const float* src, float* dst, int count) {
    double y = state.Position, v = state.Velocity;
    for (int i = 0; i < count; i++) {
        const double x = src[i], moved = v + state.Stiffness * (x - y);
        y += moved;
        dst[i] = float(x - y);
        v = state.Retention * moved;
    }
    double values[] = {y, v};
    FlushDenormals64(values, 2);
    state.Position = values[0];
    state.Velocity = values[1];
}
