#include "tools/Claw.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/AllTools.h"
#include "tools/RegionsFollow.h"

namespace {

constexpr double SpliceMs = 15;

struct TBlock {
    int First, End;     // without the frame at End
    int RemovedBefore;  // frames of the blocks before this one
    int Length() const { return End - First; }
};

int Snapped(const TWAVSample& sample, int frame, double reach) {
    int best = frame;
    double distance = reach;
    for (const TWAVRegion& region : sample.Regions)
        if (const double d = std::abs(double(region.SampleStart) - frame); d < distance) {
            distance = d;
            best = region.SampleStart;
        }
    return best;
}

std::vector<TBlock> FindBlocks(const TWAVSample& sample, int first, int last, const TClawSettings& settings) {
    constexpr double defaultTempo = 120;
    const double period = sample.BeatsToFrames(settings.Period, defaultTempo), block = period / settings.Blocks;
    std::vector<TBlock> blocks;
    if (!(block >= 1)) return blocks;
    const double phase = settings.FirstBeat + settings.Removed * block;  // where one of the blocks ends
    int removed = 0, free = first;
    double carry = 0;  // what rounding has left: a bar stays a bar
    for (double end = phase + std::floor((first - phase) / period) * period; end - block <= last + block;
         end += period) {
        const int frame = Round(end), to = settings.SnapToMarkers ? Snapped(sample, frame, block / 2) : frame;
        carry += block;
        const int length = Round(carry);
        carry -= length;
        const TBlock cut = {std::max(to - length, free), std::min(to, last + 1), removed};
        if (cut.Length() <= 0) continue;
        blocks.push_back(cut);
        removed += cut.Length();
        free = cut.End;
    }
    if (removed == last - first + 1) blocks.clear();
    return blocks;
}

// The sound before a block runs into the end of the block, which is what leads to the sound behind it. Where too little
// of the range lies before the block, its beginning runs into the sound behind it instead.
void Splice(TWAVSample& sample, const TBlock& block, int soundStart, int soundEnd) {
    const int longest = std::min(Round(sample.MsToFrames(SpliceMs)), block.Length());
    const int before = std::min(longest, block.First - soundStart), behind = std::min(longest, soundEnd - block.End);
    if (before >= behind)
        sample.CrossFade(&sample, block.End - before, block.First - before, block.First - 1, 1, 0, fsRaisedCosine, 0);
    else if (block.First > 0)
        sample.CrossFade(&sample, block.First, block.End, block.End + behind - 1, 0, 1, fsRaisedCosine, 0);
}

}  // namespace

int ExtractBlocks(TWAVSample& sample, int first, int last, const TClawSettings& settings) {
    if (!sample.ClipRange(first, last)) return last;
    const std::vector<TBlock> blocks = FindBlocks(sample, first, last, settings);
    if (blocks.empty()) return last;
    const bool isWhole = first == 0 && last == sample.Length - 1;
    sample.ConvertFormat(sample.Channels, sfFloat32);
    if (!sample.EnsureInMemory()) throw EOutOfMemory();

    // All frames move at once: thousands of cuts would each move the whole rest of the sample.
    int soundStart = first, written = first;
    const auto keep = [&](int end) {
        std::copy(sample.FramePtr(soundStart), sample.FramePtr(end), sample.FramePtr(written));
        written += end - soundStart;
    };
    const auto close = [&] {
        ThreadProgress().Caption = L"Warping...";
        for (size_t i = 0; i < blocks.size(); i++) {
            Splice(sample, blocks[i], soundStart, i + 1 < blocks.size() ? blocks[i + 1].First : last + 1);
            keep(blocks[i].First);
            soundStart = blocks[i].End;
            ReportProgress(nullptr, int(i) + 1, int(blocks.size()));
        }
        keep(last + 1);
        sample.DeleteFrames(written, last);
    };
    std::erase_if(sample.Regions, [&](const TWAVRegion& region) {
        return !sample.RegionsLocked && std::ranges::any_of(blocks, [&](const TBlock& block) {
            return region.SampleStart >= block.First && region.SampleStart < block.End;
        });
    });
    constexpr int none = -1;
    EditWithRegions(sample, 0, none, close, [&](int frame, TRangeEdge edge) {
        const int isEnd = edge == TRangeEdge::End;
        frame += isEnd;
        const auto next = std::ranges::upper_bound(blocks, frame, {}, &TBlock::First);
        if (next == blocks.begin()) return frame - isEnd;
        const TBlock& block = next[-1];
        return frame - block.RemovedBefore - std::min(frame - block.First, block.Length()) - isEnd;
    });
    if (isWhole && sample.Tempo > 0) sample.Tempo *= double(settings.Blocks) / (settings.Blocks - 1);
    return written - 1;
}
