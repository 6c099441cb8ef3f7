#pragma once
// The body of the convolution engine: a long impulse in levels of growing block size.
//
// Each level plays its blocks with a delay of two of its blocks and carries the part of the impulse that begins exactly
// there, so the sum of all levels is the exact convolution, delayed by twice the first block size. Small levels are
// computed on the audio thread, large ones on this thread, which has a whole large block's time. Should it be late, or
// not run at all, the audio thread does the work itself or waits for the rest of it.
//
// The owner sees to it that Process, Follow and Reset never run at the same time.
#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/DSP_Convolver_Level.h"
#include "vcl/SyncObjs.h"

class TFFTConvWorkerThread : public TThread {
public:
    // FirstBlock is a power of two, 64 or more. Its owner calls Start if it NeedsThread.
    TFFTConvWorkerThread(const float* const* channels, int numChannels, int length, int firstBlock);
    ~TFFTConvWorkerThread() override;
    bool NeedsThread() const { return Levels.back()->BlockSize() > LargestInline; }

    // Adds Count samples for each channel to the output. The arrays of input and output differ.
    void Process(const float* const* in, float* const* out, int count);
    void Reset();  // forgets past input

    // Catches up with another one: from now on both have heard the same. That one may be processing meanwhile, and
    // another call brings what has come in since. The first call takes a while. Later ones are for the audio thread,
    // too, when little is missing and no work is left: otherwise it has to wait for that.
    void Follow(const TFFTConvWorkerThread& other);
    uint32_t FramesBehind(const TFFTConvWorkerThread& other) const { return other.Clock - Clock; }
    void FinishWork();                              // returns when no large block has to be computed any more
    uint32_t HeardFrames() const { return Heard; }  // since the last reset, as far as it remembers
    void CopyLatest(int channel, float* dest, int count) const;

    // ---- How an impulse is laid out
    static int NextBlockSize(int blockSize);  // four times as large, as long as that is below 65536
    static int LevelCount(int length, int firstBlock);
    static int PartitionCount(int length, int firstBlock, int level);

protected:
    void Execute() override;
    void TerminatedSet() override { WorkEvent.SetEvent(); }

private:
    // A large level's block goes from Waiting to Computing to Idle. Whoever takes it from Waiting computes it.
    enum class TWork { Idle, Waiting, Computing, Awaited };
    struct TLevel : TConvolverLevel {
        using TConvolverLevel::TConvolverLevel;
        std::atomic<TWork> Work = TWork::Idle;
        uint32_t BlockStart = 0;
        bool Forgets = false;  // what is being computed belongs to before a reset
    };
    static constexpr int LargestInline = 4096;
    static constexpr int MinMemory = 1 << 19;     // frames of input, for impulses that follow
    static constexpr int MemoryMargin = 1 << 16;  // so many of the oldest may be overwritten while a follower copies

    uint32_t MemorySize() const { return Input.Mask + 1; }
    void CopyInput(const TFFTConvWorkerThread& other, uint32_t start, uint32_t count);
    void Advance(int count);
    void EndBlock(TLevel& level);
    void ComputeRest(TLevel& level);
    bool TakeBack(TLevel& level);
    bool ComputeNext();

    const int NumChannels, FirstBlock;
    std::vector<std::unique_ptr<TLevel>> Levels;
    TInputHistory Input;
    std::atomic<uint32_t> Heard = 0;
    std::atomic<uint32_t> Clock;  // frames so far; a level's block ends when its size divides this
    bool IsFollower = false;
    TEvent WorkEvent, DoneEvent;
};
