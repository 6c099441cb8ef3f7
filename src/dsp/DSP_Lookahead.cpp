/*
 * Feeds rectified or squared samples through a sliding window to get one level per frame. The
 * window lives on between calls, so blocks join up.
 */
#include "dsp/DSP_Lookahead.h"

#include <cmath>

void TPeakLookahead::Process(const float* src, float* dst, int count) {
    for (int i = 0; i < count; ++i) dst[i] = Window.Next(std::abs(src[i]));
}

void TPeakLookahead::ProcessStereo(const float* src, float* dst, int count) {
    for (int i = 0; i < count; ++i) dst[i] = Window.Next(std::max(std::abs(src[2 * i]), std::abs(src[2 * i + 1])));
}

void TRMSLookahead::Process(const float* src, float* dst, int count) {
    // A mono signal held at 1 reads sqrt(1 / 2) = 0.707 with ChannelsPerFrame at 2, and 1 with it
    // at 1.
    const double scale = 1.0 / (double(Length) * ChannelsPerFrame);
    for (int i = 0; i < count; ++i) {
        const double x = src[i];
        dst[i] = float(std::sqrt(Window.Next(x * x) * scale));
    }
}

void TRMSLookahead::ProcessStereo(const float* src, float* dst, int count) {
    const double scale = 1.0 / (double(Length) * ChannelsPerFrame);
    for (int i = 0; i < count; ++i) {
        const double left = src[2 * i], right = src[2 * i + 1];
        dst[i] = float(std::sqrt(Window.Next(left * left + right * right) * scale));
    }
}
