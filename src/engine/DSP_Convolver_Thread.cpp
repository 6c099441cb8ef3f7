#include "engine/DSP_Convolver_Thread.h"

#include <windows.h>

#include <algorithm>
#include <cstring>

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

TFFTConvWorkerThread::TFFTConvWorkerThread(int numChannels, int firstBlock)
    : NumChannels(numChannels), FirstBlock(firstBlock) {
    Priority = THREAD_PRIORITY_ABOVE_NORMAL;
    int block = firstBlock;
    for (;; block = NextBlockSize(block)) {
        const bool last = NextBlockSize(block) == block;  // as long as the impulse needs
        Levels.push_back(std::make_unique<TLevel>(numChannels, block, last ? 0 : PartitionsPerLevel));
        if (last) break;
    }
    const int memory = std::max(MinMemory, 4 * block);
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
        for (int c = 0; c < NumChannels; ++c)
            std::memcpy(Input.Channels[c].get() + (Clock & Input.Mask), in[c] + done, step * sizeof(float));
        Clock += step;
        Heard = std::min<uint32_t>(Heard + step, Input.Mask);
        done += step;
        if (Clock % FirstBlock) continue;
        for (const auto& level : Levels)
            if (Clock % level->BlockSize() == 0) EndBlock(*level);
    }
}

void TFFTConvWorkerThread::EndBlock(TLevel& level) {
    if (TakeBack(level)) Compute(level);
    level.NextBlock();
    level.BlockStart = Clock - level.BlockSize();
    // Before the reset a largest block of silence is certain. The worker may be as late as that, too.
    const uint32_t largest = Levels.back()->BlockSize();
    level.Remembered = int(std::min(Heard + largest, Input.Mask + 1 - largest) / level.BlockSize()) - 1;
    if (level.BlockSize() <= LargestInline || level.IsAtRest()) return Compute(level);
    level.Work = TWork::Waiting;
    WorkEvent.SetEvent();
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
        Compute(*level);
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

TFFTConvWorkerThread::TImpulse TFFTConvWorkerThread::PrepareImpulse(const float* const* channels, int length) const {
    TImpulse impulse;
    int offset = 0;
    for (size_t i = 0; i < Levels.size(); ++i) {
        const int partitions = PartitionCount(length, FirstBlock, int(i));
        impulse.push_back(Levels[i]->PrepareImpulse(channels, length, offset, partitions));
        offset += PartitionsPerLevel * Levels[i]->BlockSize();
    }
    return impulse;
}

void TFFTConvWorkerThread::UseImpulse(TImpulse& impulse) {
    for (size_t i = 0; i < Levels.size(); ++i) impulse[i] = Levels[i]->SetImpulse(std::move(impulse[i]));
}

void TFFTConvWorkerThread::Reset() {
    for (const auto& level : Levels) {
        TakeBack(*level);
        level->Reset();
    }
    // Blocks that have begun are silent up to here. Clearing everything would take too long for the audio thread.
    const uint32_t largest = Levels.back()->BlockSize(), start = Clock - largest;
    const uint32_t first = std::min(largest, Input.Mask + 1 - (start & Input.Mask));
    for (const auto& channel : Input.Channels) {
        std::memset(channel.get() + (start & Input.Mask), 0, first * sizeof(float));
        std::memset(channel.get(), 0, (largest - first) * sizeof(float));
    }
    Heard = 0;
}
