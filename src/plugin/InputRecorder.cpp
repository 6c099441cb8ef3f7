#include "plugin/InputRecorder.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "dsp/SoundProcs.h"
#include "vcl/SysUtils.h"

const float TInputRecorder::TriggerLevel = 0.015848932f;

void TInputRecorder::SetRate(double rate) {
    PreRollFrames = Round(rate * 0.2);
    HoldFrames = Round(rate);
    KeepFrames = Round(rate * 0.05);
}

TInputRecorder::TBuffer TInputRecorder::MakeBuffer(int capacity) {
    TBuffer buffer;
    buffer.Frames.resize(size_t(capacity) * 2);
    return buffer;
}

TInputRecorder::TBuffer TInputRecorder::Start(TBuffer empty) {
    SignalHold = 0;
    return Exchange(std::move(empty));
}

TInputRecorder::TBuffer TInputRecorder::Exchange(TBuffer empty) {
    return std::exchange(Buffer, std::move(empty));
}

bool TInputRecorder::Append(const float* source, int length) {
    float peak;
    PeakAbs(source, length * 2, peak);
    if (peak > TriggerLevel) SignalHold = HoldFrames;

    const int count = std::min(length, int(Buffer.Frames.size() / 2) - Buffer.Length);
    std::memcpy(Buffer.Frames.data() + size_t(Buffer.Length) * 2, source, size_t(count) * 8);
    Buffer.Length += count;
    if (Buffer.Length <= PreRollFrames) return false;
    if (SignalHold > 0) return true;

    const int keep = std::min(KeepFrames, Buffer.Length);
    std::memmove(Buffer.Frames.data(), Buffer.Frames.data() + size_t(Buffer.Length - keep) * 2, size_t(keep) * 8);
    Buffer.Length = keep;
    return false;
}
