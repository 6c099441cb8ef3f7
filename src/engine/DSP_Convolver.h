#pragma once
// The convolution engine: interleaved stereo audio with a stereo impulse of any length.
//
// With head offset 0 the output is the exact convolution without latency: a direct filter takes the first 128 frames of
// the impulse, the partitioned body the rest. With a larger head offset the output is the convolution delayed by that
// many frames, which costs less: for impulses that begin with silence.
//
// Process is for the audio thread and never allocates. The impulse may change meanwhile, from another thread. The new
// one gets an engine of its own, which first hears all that the old one has heard. Then the output fades from the one
// to the other: whatever changes, nothing is heard that isn't between the old sound and the new one.
#include <memory>

#include "engine/DSP_Convolver_Spectrum.h"
#include "vcl/SyncObjs.h"

class TWAVSample;

class TConvolver {
public:
    TConvolver();  // silent until it gets an impulse
    TConvolver(const TConvolver&) = delete;
    TConvolver& operator=(const TConvolver&) = delete;
    ~TConvolver();  // waits for a call that is still running

    void Process(const float* source, float* dest, int frames);  // in place or not
    // Stereo floats in memory; the head offset is 0 or a power of two from 128 on. When nothing has been heard since
    // the last reset, the next frame is the new impulse's, without a fade.
    void SetImpulse(const TWAVSample& sample, int headOffset = 0, float level = 1);
    void SetLevel(float level);  // of the latest impulse; those that fade out keep theirs
    bool HasHeard();             // anything since the last reset
    void Reset();                // forgets past input, keeps the latest impulse

private:
    static constexpr int MaxChunk = 16384, FadeFrames = 2048;
    struct TStereoBuffer {
        explicit TStereoBuffer(size_t frames) : Left(AllocateZeroed(frames)), Right(AllocateZeroed(frames)) {}
        TAlignedFloats Left, Right;
    };
    class TVoice;  // one impulse and what plays it

    TVoice& Latest() const { return HasWaiting ? *Waiting : FadeLeft > 0 ? *Coming : *Playing; }
    void BeginFade();
    void MixFade(int count);

    // The audio thread only exchanges them: those that are over wait here for the next impulse, which frees them.
    std::unique_ptr<TVoice> Playing, Coming, Waiting;
    int FadeLeft = 0;         // frames until Coming has taken over
    bool HasWaiting = false;  // for the end of the fade
    uint32_t Resets = 0;
    TStereoBuffer Input, Output, ComingOutput;
    TCriticalSection ImpulseLock;  // one impulse at a time; taken before the other
    TCriticalSection ProcessLock;  // held by others only while they exchange pointers
};
