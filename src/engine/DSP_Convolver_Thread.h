#pragma once
// The body of the convolution engine: a long impulse in levels of growing block size.
//
// Each level plays its blocks with a delay of two of its blocks and carries the part of the impulse that begins exactly
// there, so the sum of all levels is the exact convolution, delayed by twice the first block size. Small levels are
// computed on the audio thread, large ones on this thread, which has a whole large block's time. Should it be late, or
// have ended, the audio thread does the work itself or waits for the rest of it.
//
// The owner sees to it that Process, UseImpulse and Reset never run at the same time.
#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/DSP_Convolver_Level.h"
#include "vcl/SyncObjs.h"

class TFFTConvWorkerThread : public TThread {
public:
    using TImpulse = std::vector<std::unique_ptr<TLevelImpulse>>;  // for each level

    TFFTConvWorkerThread(int numChannels, int firstBlock);  // firstBlock is a power of two, 64 or more
    ~TFFTConvWorkerThread() override;

    // Adds Count samples for each channel to the output. The arrays of input and output differ.
    void Process(const float* const* in, float* const* out, int count);

    // Any thread, also during Process.
    TImpulse PrepareImpulse(const float* const* channels, int length) const;
    // From now on the impulse applies to past and new input. Gives back what can be freed; allocates nothing.
    void UseImpulse(TImpulse& impulse);
    void Reset();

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
        int Remembered = 0;  // blocks before it
    };
    static constexpr int LargestInline = 4096;
    static constexpr int MinMemory = 1 << 18;  // frames of input, for impulses that become longer

    void EndBlock(TLevel& level);
    void Compute(TLevel& level) { level.Compute(Input, level.BlockStart, level.Remembered); }
    bool TakeBack(TLevel& level);
    bool ComputeNext();

    const int NumChannels, FirstBlock;
    std::vector<std::unique_ptr<TLevel>> Levels;
    TInputHistory Input;
    uint32_t Heard = 0;  // frames since the last reset, or enough to fill the memory
    uint32_t Clock;      // frames so far; a level's block ends when its size divides this
    TEvent WorkEvent, DoneEvent;
};
