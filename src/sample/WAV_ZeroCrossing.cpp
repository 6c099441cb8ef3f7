#include <algorithm>

#include "dsp/SoundProcs_Edges.h"
#include "sample/WAV.h"

int TWAVSample::FindZeroCrossing(int frame, int from, int to) const {
    if (IsEmpty()) return frame;
    if (from < 0) {
        const int reach = Round(SampleRate * 0.05);
        from = int(std::max<int64_t>(0, int64_t(frame) - reach));
        to = int(std::min<int64_t>(Length - 1, int64_t(frame) + reach));
    }
    int at = frame;
    ClampPos(at);
    from = std::clamp(from, 0, at);
    to = std::clamp(to, at, Length - 1);
    TWAVMapView view;
    const uint8_t* frames = view.GetFrames(*this, from, to);
    if (!frames) return frame;
    const auto find = Channels > 1 ? ::FindZeroCrossingStereo : ::FindZeroCrossing;
    return at + find(frames + (int64_t(at - from) << FrameShift), from - at, to - at, Format != sfInt16);
}
