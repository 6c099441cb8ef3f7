#include "engine/DSP_Convolver_Thread.h"

#include <windows.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "core/SysTools.h"
#include "core/VistaUtil.h"

static constexpr int PartitionsPerLevel = 6;

int TFFTConvWorkerThread::NextBlockSize(int blockSize) {
    return blockSize < 65536 / 4 ? blockSize * 4 : blockSize;
}

int TFFTConvWorkerThread::LevelCount(int length, int firstBlock) {
    int count = 1, block = firstBlock;
    int64_t covered = int64_t(PartitionsPerLevel) * block;
    while (NextBlockSize(block) != block && covered < length) {
        block = NextBlockSize(block);
        covered += PartitionsPerLevel * block;
        ++count;
    }
    return count;
}

int TFFTConvWorkerThread::PartitionCount(int length, int firstBlock, int level) {
    const int last = LevelCount(length, firstBlock) - 1;
    if (level != last) return level < last ? PartitionsPerLevel : 0;
    int block = firstBlock;
    int64_t rest = length;
    for (int i = 0; i < last; ++i, block = NextBlockSize(block)) rest -= PartitionsPerLevel * block;
    return int(std::max<int64_t>(2, (rest + block - 1) / block));
}

// Puts the large blocks of several instances at the end of different audio blocks: neighbouring numbers come out far
// apart (a mixing step of Bob Jenkins' lookup2).
static uint32_t PhaseOffset(uint32_t instance) {
    uint32_t a = instance + 20, b = 491, c = 7919;
    a = (a - b - c) ^ (c >> 13), b = (b - c - a) ^ (a << 8), c = (c - a - b) ^ (b >> 13);
    a = (a - b - c) ^ (c >> 12), b = (b - c - a) ^ (a << 16), c = (c - a - b) ^ (b >> 5);
    a = (a - b - c) ^ (c >> 3), b = (b - c - a) ^ (a << 10), c = (c - a - b) ^ (b >> 15);
    return (c >> 31 ? 0 - c : c) % 98048 + 1;
}
static std::atomic<uint32_t> InstanceCounter = 0;

TFFTConvWorkerThread::TFFTConvWorkerThread(const float* const* channels, int numChannels, int length, int firstBlock)
    : NumChannels(numChannels), FirstBlock(firstBlock) {
    Priority = THREAD_PRIORITY_ABOVE_NORMAL;
    int block = firstBlock, offset = 0;
    for (int i = 0; i < LevelCount(length, firstBlock); ++i, block = NextBlockSize(block)) {
        const int partitions = PartitionCount(length, firstBlock, i);
        Levels.push_back(std::make_unique<TLevel>(channels, numChannels, length, offset, block, partitions));
        offset += partitions * block;
    }
    const int needed = std::max(length + MemoryMargin, 4 * Levels.back()->BlockSize());
    const uint32_t memory = std::bit_ceil(uint32_t(std::max(MinMemory, needed)));
    Input.Mask = memory - 1;
    while (int(Input.Channels.size()) < numChannels) Input.Channels.push_back(AllocateZeroed(memory));
    // The blocks of most hosts are multiples of 64 frames, so ours end where theirs do. Whole first blocks would be too
    // coarse: with a long head offset, all instances would compute theirs at once.
    Clock = PhaseOffset(++InstanceCounter) & ~63u;
}

TFFTConvWorkerThread::~TFFTConvWorkerThread() = default;

void TFFTConvWorkerThread::Process(const float* const* in, float* const* out, int count) {
    for (int done = 0; done < count;) {
        for (const auto& level : Levels) {
            // What plays is known up to the end of the level's block: one addition for many steps.
            const int position = Clock % level->BlockSize();
            if (done > 0 && position > 0) continue;
            const int known = std::min(count - done, level->BlockSize() - position);
            for (int c = 0; c < NumChannels; ++c) level->AddOutput(c, position, known, out[c] + done);
        }
        const int step = std::min(count - done, FirstBlock - int(Clock % FirstBlock));
        for (int c = 0; c < NumChannels; ++c) std::memcpy(Input.At(c, Clock), in[c] + done, step * sizeof(float));
        Advance(step);
        done += step;
    }
}

// The next frames of input are there; they don't go beyond a first block.
void TFFTConvWorkerThread::Advance(int count) {
    const uint32_t now = Clock + count;
    Heard = std::min(Heard + count, MemorySize());
    Clock = now;
    if (now % FirstBlock) return;
    for (const auto& level : Levels)
        if (now % level->BlockSize() == 0) EndBlock(*level);
}

void TFFTConvWorkerThread::ComputeRest(TLevel& level) {
    if (TakeBack(level)) level.Compute(Input, level.BlockStart);
    if (std::exchange(level.Forgets, false)) level.Reset();
}

void TFFTConvWorkerThread::FinishWork() {
    for (const auto& level : Levels) ComputeRest(*level);
}

void TFFTConvWorkerThread::EndBlock(TLevel& level) {
    ComputeRest(level);
    level.NextBlock();
    level.BlockStart = Clock - level.BlockSize();
    if (level.BlockSize() <= LargestInline) return level.Compute(Input, level.BlockStart);
    level.Work = TWork::Waiting;
    WorkEvent.SetEvent();
}

// ---- Taking over from another one

void TFFTConvWorkerThread::CopyInput(const TFFTConvWorkerThread& other, uint32_t start, uint32_t count) {
    while (count > 0) {
        const uint32_t step =
            std::min({count, MemorySize() - (start & Input.Mask), other.MemorySize() - (start & other.Input.Mask)});
        for (int c = 0; c < NumChannels; ++c)
            std::memcpy(Input.At(c, start), other.Input.At(c, start), step * sizeof(float));
        start += step;
        count -= step;
    }
}

void TFFTConvWorkerThread::CopyLatest(int channel, float* dest, int count) const {
    for (int i = 0; i < count; ++i) dest[i] = *Input.At(channel, Clock - count + i);
}

void TFFTConvWorkerThread::Follow(const TFFTConvWorkerThread& other) {
    const uint32_t now = other.Clock;
    if (std::exchange(IsFollower, true)) {
        CopyInput(other, Clock, now - Clock);
        while (Clock != now) Advance(int(std::min(now - Clock, FirstBlock - Clock % FirstBlock)));
        return;
    }
    const uint32_t kept = std::min(MemorySize(), other.MemorySize()) - MemoryMargin;
    const uint32_t known = std::min<uint32_t>(other.Heard, kept);
    CopyInput(other, now - known, known);
    if (known == kept) {  // there was more: what has been forgotten must not end in a click
        constexpr int FadeFrames = 2048;
        for (int c = 0; c < NumChannels; ++c)
            for (int i = 0; i < FadeFrames; ++i) *Input.At(c, now - known + i) *= float(i) / FadeFrames;
    }
    Clock = now;
    Heard = known;
    for (const auto& level : Levels) {
        const uint32_t size = level->BlockSize(), end = now - now % size;
        level->BlockStart = end - size;
        level->Recall(Input, end, int((MemorySize() - now % size) / size));
    }
}

// From now on the worker leaves the level alone. True when it hasn't begun the level's last block.
bool TFFTConvWorkerThread::TakeBack(TLevel& level) {
    TWork waiting = TWork::Waiting, computing = TWork::Computing;
    if (level.Work.compare_exchange_strong(waiting, TWork::Idle)) return true;
    if (level.Work.compare_exchange_strong(computing, TWork::Awaited)) DoneEvent.WaitFor();
    return false;
}

// The smallest block first: it is the first to be needed.
bool TFFTConvWorkerThread::ComputeNext() {
    for (const auto& level : Levels) {
        TWork waiting = TWork::Waiting;
        if (!level->Work.compare_exchange_strong(waiting, TWork::Computing)) continue;
        level->Compute(Input, level->BlockStart);
        if (level->Work.exchange(TWork::Idle) == TWork::Awaited) DoneEvent.SetEvent();
        return true;
    }
    return false;
}

void TFFTConvWorkerThread::Execute() {
    ResetFPUState();
    ResetSSEState();
    HANDLE task = nullptr;
    if (WinApiEntries.AvSetMmThreadCharacteristicsA) {
        DWORD index = 0;
        task = WinApiEntries.AvSetMmThreadCharacteristicsA("Pro Audio", &index);
        if (task && WinApiEntries.AvSetMmThreadPriority) WinApiEntries.AvSetMmThreadPriority(task, 1);
    }
    while (!Terminated()) {
        WorkEvent.WaitFor();
        while (!Terminated() && ComputeNext()) {
        }
    }
    if (task && WinApiEntries.AvRevertMmThreadCharacteristics) WinApiEntries.AvRevertMmThreadCharacteristics(task);
}

void TFFTConvWorkerThread::Reset() {
    for (const auto& level : Levels) {
        TWork waiting = TWork::Waiting;
        level->Work.compare_exchange_strong(waiting, TWork::Idle);
        // The audio thread doesn't wait for the worker, whose result is forgotten when it would begin to play.
        level->Forgets = level->Work == TWork::Computing;
        if (level->Forgets)
            level->Mute();
        else
            level->Reset();
    }
    // Blocks that have begun are silent up to here. Clearing everything would take too long for the audio thread.
    const uint32_t largest = Levels.back()->BlockSize(), start = Clock - largest;
    const uint32_t first = std::min(largest, MemorySize() - (start & Input.Mask));
    for (const auto& channel : Input.Channels) {
        std::memset(channel.get() + (start & Input.Mask), 0, first * sizeof(float));
        std::memset(channel.get(), 0, (largest - first) * sizeof(float));
    }
    Heard = 0;
}
