#pragma once
// Collects the plug-in's input while an impulse is being recorded.
//
// The audio thread appends blocks. Until something louder than the trigger level arrives, only the latest moment is
// kept, so that a recording starts shortly before the sound. The UI thread takes the collected frames over by
// exchanging the buffer for another one of full size: the audio thread never allocates, and what arrives after the
// buffer is full is dropped.
#include <cstdint>
#include <vector>

class TInputRecorder {
public:
    // The loudness from which a block counts as sound: -36 dB.
    static const float TriggerLevel;

    // Stereo frames, room for Capacity of them.
    struct TBuffer {
        std::vector<float> Frames;
        int Length = 0;
    };

    void SetRate(double rate);
    static TBuffer MakeBuffer(int capacity);

    // ---- while the host's processing is locked
    // Both give the frames collected so far. Free them after the lock: that takes a while.
    [[nodiscard]] TBuffer Start(TBuffer empty);
    [[nodiscard]] TBuffer Exchange(TBuffer empty);
    bool HasTriggered() const { return SignalHold > 0; }

    // ---- audio thread. True when there are frames to take over.
    bool Append(const float* source, int length);

private:
    TBuffer Buffer;
    int PreRollFrames = 8820, HoldFrames = 44100, KeepFrames = 2205;
    int SignalHold = 0;
};
