#pragma once
// The convolution engine: interleaved stereo audio with a stereo impulse of any length.
//
// With head offset 0 the output is the exact convolution without latency: a direct filter takes the first 128 frames of
// the impulse, the partitioned body the rest. With a larger head offset the output is the convolution delayed by that
// many frames, which costs less: for impulses that begin with silence.
//
// Process is for the audio thread and never allocates. The impulse may change meanwhile, from another thread: the
// engine prepares it first, and its parts then fade over to it, each within a block of its own. Past input is kept, so
// the sound goes on with the new impulse, without a click.
#include <memory>
#include <vector>

#include "engine/DSP_Convolver_FIR.h"
#include "engine/DSP_Convolver_Thread.h"

class TWAVSample;

class TConvolver {
public:
    TConvolver(int numChannels, int headOffset);  // 2 channels; offset 0 or a power of two, 128 or more
    TConvolver(const TConvolver&) = delete;
    TConvolver& operator=(const TConvolver&) = delete;
    ~TConvolver();  // waits for a call that is still running

    void Process(const float* source, float* dest, int frames);  // in place or not
    void SetImpulse(const TWAVSample& sample);                   // stereo floats in memory
    void Reset();                                                // forgets past input, keeps the impulse

private:
    static constexpr int MaxChunk = 16384, HeadTaps = 128;
    struct TStereoBuffer {
        explicit TStereoBuffer(size_t frames) : Left(AllocateZeroed(frames)), Right(AllocateZeroed(frames)) {}
        TAlignedFloats Left, Right;
    };

    const bool UseFIR;
    std::unique_ptr<TDirectFIR> FIR;
    std::unique_ptr<TFFTConvWorkerThread> Worker;
    TStereoBuffer Input, Output;
    TCriticalSection ImpulseLock;  // one impulse at a time; taken before the other
    TCriticalSection ProcessLock;  // held by others only while they exchange pointers and the few taps of the head
};
