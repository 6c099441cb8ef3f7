#pragma once
// Reads samples in their files ahead of the position where they play: the audio thread then finds them in the system's
// cache and doesn't wait for a disk.
#include <atomic>

#include "sample/WAV.h"

// One such sample that plays. A thread below normal priority, shared by all of them, runs while any exists.
class TWAVStreaming : public TObject {
public:
    explicit TWAVStreaming(const TWAVSample& sample);
    ~TWAVStreaming() override;

    // The frame that is about to be read; the audio thread calls it.
    void SetPlayPos(int frame) { PlayPos.store(frame, std::memory_order_relaxed); }

private:
    friend class TWAVStreamingThread;
    bool ReadAhead();

    const TWAVSample& Sample;
    TWAVMapView View;  // the thread's
    std::atomic<int> PlayPos = 0;
    const int Span;  // how many frames ahead
};

bool IsWAVStreamingThreadRunning();
