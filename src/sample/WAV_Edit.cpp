// Edits that move frames. Regions follow them unless they are locked.
#include <algorithm>
#include <cmath>

#include "dsp/SoundProcs.h"
#include "sample/WAV.h"

void TWAVSample::RequireMemory() {
    if (!EnsureInMemory()) throw EOutOfMemory();
}

// What every change of values begins with. False when there is nothing to change.
bool TWAVSample::BeginEdit(int& first, int& last, bool asFloat) {
    if (!ClipRange(first, last)) return false;
    RequireMemory();
    if (asFloat) ConvertFormat(Channels, sfFloat32);
    return true;
}

// Calls Edit with the start and end of every region and of the loop. A marker has no end to change.
template <class TEdit>
static void EditPositions(TWAVSample& sample, const TEdit& edit) {
    for (int i = LoopIndex; i < sample.RegionCount(); ++i) {
        TWAVRegion& region = *sample.GetRegion(i);
        if (region.SampleStart < 0) continue;
        int unused = MarkerEnd;
        edit(region.SampleStart, region.IsMarker() ? unused : region.SampleEnd);
    }
}

void TWAVSample::ResizeAt(int pos, int delta, bool clearNew) {
    if (delta < 0) return DeleteFrames(pos, pos - delta - 1);
    RequireMemory();
    pos = std::clamp(pos, 0, Length);
    if (delta == 0) return;
    const int oldLength = Length;
    const int64_t newLength = int64_t(Length) + delta;
    RequireLength(double(newLength), Channels, Format);
    if (!Data.Resize(size_t(newLength) << FrameShift)) throw EOutOfMemory();
    std::memmove(FramePtr(pos + delta), FramePtr(pos), size_t(oldLength - pos) << FrameShift);
    if (clearNew) std::memset(FramePtr(pos), 0, size_t(delta) << FrameShift);
    Length = int(newLength);

    if (!RegionsLocked)
        EditPositions(*this, [&](int& start, int& end) {
            if (start >= pos) start += delta;
            if (end >= pos && end != MarkerEnd) end += delta;
        });
    ValidateRegions(false, false, AllRegionKinds);
    Changed(pos == oldLength);  // the display levels are only extended then
}

void TWAVSample::DeleteRanges(std::span<const TFrameRange> ranges) {
    if (ranges.empty()) return;
    RequireMemory();
    std::vector<int> removed = {0};  // up to each range
    for (size_t i = 0; i < ranges.size(); ++i) {
        const int kept = ranges[i].Last + 1, end = i + 1 < ranges.size() ? ranges[i + 1].First : Length;
        removed.push_back(removed.back() + kept - ranges[i].First);
        std::memmove(FramePtr(kept - removed.back()), FramePtr(kept), size_t(end - kept) << FrameShift);
    }
    Length -= removed.back();
    (void)Data.Resize(size_t(DataSize()));  // getting smaller never fails

    if (!RegionsLocked) {
        // Inside a deleted range there is nothing left to begin at, but what began before still ends there.
        const auto move = [&](int& frame, bool isStart) {
            const size_t i = size_t(std::ranges::upper_bound(ranges, frame, {}, &TFrameRange::First) - ranges.begin());
            if (i > 0 && frame <= ranges[i - 1].Last)
                frame = isStart ? -1 : ranges[i - 1].First - removed[i - 1];
            else
                frame -= removed[i];
        };
        EditPositions(*this, [&](int& start, int& end) {
            move(start, true);
            if (end != MarkerEnd) move(end, false);
        });
    }
    ValidateRegions(false, false, AllRegionKinds);
    Changed(false);
}

void TWAVSample::DeleteFrames(int first, int last) {
    if (!ClipRange(first, last)) return;
    const TFrameRange range = {first, last};
    DeleteRanges({&range, 1});
}

void TWAVSample::InsertSilence(int first, int last) {
    first = std::max(first, 0);
    if (last >= first) ResizeAt(first, last - first + 1, true);
}

void TWAVSample::Crop(int first, int last) {
    if (!ClipRange(first, last)) return;
    DeleteFrames(last + 1, Length - 1);
    DeleteFrames(0, first - 1);
}

void TWAVSample::ClearRange(int first, int last) {
    if (!BeginEdit(first, last)) return;
    std::memset(FramePtr(first), 0, size_t(last - first + 1) << FrameShift);
    Changed(false);
}

// ---- Pasting

void TWAVSample::PasteFrom(TWAVSample& source, int sourceFirst, int& destFirst, int& destLast, TPasteMode mode,
                           bool withRegions) {
    if (&source == this) {
        TWAVSample copy(source, true);
        return PasteFrom(copy, sourceFirst, destFirst, destLast, mode, withRegions);
    }
    RequireMemory();
    source.RequireMemory();
    if (mode == TPasteMode::Mix) ConvertFormat(Channels, sfFloat32);
    const double oldRate = SampleRate, oldSourceRate = source.SampleRate;
    MatchFormat(source, 7);
    if (SampleRate != oldRate) {
        destFirst = Round(destFirst / oldRate * SampleRate);
        if (destLast >= 0) destLast = Round(destLast / oldRate * SampleRate);
    }
    if (source.SampleRate != oldSourceRate) sourceFirst = Round(sourceFirst / oldSourceRate * source.SampleRate);

    const int oldLength = Length;
    destFirst = std::clamp(destFirst, 0, Length);
    int64_t count = destLast < 0 ? int64_t(source.Length) - sourceFirst : int64_t(destLast) - destFirst + 1;
    RequireLength(double(destFirst + count), Channels, Format);
    destLast = int(destFirst + std::max<int64_t>(count, 0) - 1);
    if (count <= 0) return;
    const int sourceLast = int(sourceFirst + count - 1);
    TFrameBuffer storage;
    const uint8_t* frames = source.GetRangeBuffer(sourceFirst, sourceLast, storage);
    if (!frames) throw EOutOfMemory();

    if (mode == TPasteMode::Insert)
        ResizeAt(destFirst, int(count), false);
    else
        InsertSilence(Length, destLast);
    if (mode == TPasteMode::Mix)
        AddScaled(reinterpret_cast<const float*>(frames), FloatPtr(destFirst), int(count) * Channels, 1);
    else
        std::memcpy(FramePtr(destFirst), frames, size_t(count) << FrameShift);

    if (withRegions) {
        const auto shifted = [&](TWAVRegion region) {
            if (!region.IsMarker()) region.SampleEnd += destFirst - sourceFirst;
            region.SampleStart += destFirst - sourceFirst;
            return region;
        };
        const auto inRange = [&](const TWAVRegion& region) {
            return region.SampleStart >= std::max(sourceFirst, 0) && region.SampleStart <= sourceLast;
        };
        for (const TWAVRegion& region : source.Regions)
            if (inRange(region)) Regions.push_back(shifted(region));
        if (!HasLoop() && inRange(source.Loop)) {
            Loop = shifted(source.Loop);
            PingPongLoop = source.PingPongLoop;
        }
        ValidateRegions(false, true, AllRegionKinds);
    }
    Changed(destFirst >= oldLength);
}

void TWAVSample::PasteSample(TWAVSample& source, int& destFirst, int& destLast, TPasteMode mode) {
    destLast = -1;
    PasteFrom(source, 0, destFirst, destLast, mode, true);
}

// ---- Order and channels

template <class TFrame>
static void ReverseFrames(uint8_t* frames, int count) {
    TFrame* first = reinterpret_cast<TFrame*>(frames);
    std::reverse(first, first + count);
}

void TWAVSample::Reverse(int first, int last) {
    if (!BeginEdit(first, last)) return;
    const auto reverse = BytesPerFrame() == 2   ? ReverseFrames<uint16_t>
                         : BytesPerFrame() == 4 ? ReverseFrames<uint32_t>
                                                : ReverseFrames<uint64_t>;
    reverse(FramePtr(first), last - first + 1);
    if (!RegionsLocked) {
        EditPositions(*this, [&](int& start, int& end) {
            if (start >= first && start <= last) start = first + last - start;
            if (end >= first && end <= last) end = first + last - end;
            if (end < start) std::swap(start, end);
        });
        ValidateRegions(false, false, AllRegionKinds);
    }
    Changed(false);
}

template <class TValue>
static void KeepChannel(TValue* frames, int count, int channel, bool asMono) {
    for (int i = 0; i < count; ++i) {
        const TValue value = frames[2 * int64_t(i) + channel];
        if (asMono)
            frames[i] = value;
        else
            frames[2 * int64_t(i)] = frames[2 * int64_t(i) + 1] = value;
    }
}

void TWAVSample::ExtractChannel(int first, int last, int channel) {
    if (Channels != 2 || !BeginEdit(first, last)) return;
    const bool whole = first == 0 && last == Length - 1;
    if (Format == sfInt16)
        KeepChannel(Int16Ptr(first), last - first + 1, channel, whole);
    else
        KeepChannel(FloatPtr(first), last - first + 1, channel, whole);
    if (whole) {
        SetFormat(1, Format);
        (void)Data.Resize(size_t(DataSize()));  // getting smaller never fails
    }
    Changed(false);
}

// ---- Silence

namespace {

// Fades a quiet run out and, before the sound goes on, in again. Returns the part of it that is silent now.
TFrameRange SilenceRun(TWAVSample& sample, int first, int last, int fadeLength) {
    constexpr float audible = 0.01f;
    float gain = first == 0 ? 0.0f : 1.0f, step = -1.0f / float(fadeLength);
    int turn = last - fadeLength;
    if (last - first + 1 < 2 * fadeLength + 1) turn = first + (last - first + 1) / 2;
    if (last == sample.Length - 1) turn = -1;
    TFrameRange cut = {-1, last};
    bool closed = false;
    for (int i = first; i <= last; ++i) {
        gain = std::clamp(gain + step, 0.0f, 1.0f);
        for (int c = 0; c < sample.Channels; ++c) sample.FloatPtr(i)[c] *= gain;
        const float peak = sample.GetFramePeak(i);
        if (cut.First < 0) {
            if (peak < DenormalThreshold) cut.First = i;
        } else if (step < 0) {
            if (peak >= DenormalThreshold) cut.First = i + 1;
        } else if (!closed && peak >= audible) {
            cut.Last = i - 1;
            closed = true;
        }
        if (i == turn) step = -step;
    }
    return cut;
}

}  // namespace

int TWAVSample::RemoveSilence(int first, int last, float threshold, int minGap, bool addMarkers, bool onlyEnds) {
    if (!BeginEdit(first, last, true)) return last;
    if (addMarkers) DeleteRegionsInRange(first, last, AllRegionKinds & ~(1 << rkLoop));
    if (minGap < 0) minGap = std::max(1, Round(SampleRate * 0.03));
    const int fadeLength = std::max(1, Round(SampleRate * 0.005));

    std::vector<TFrameRange> cuts;
    int quiet = first;  // the first frame after the last loud one
    for (int pos = first; pos <= last + 1; ++pos) {
        if (pos <= last && !(GetFramePeak(pos) > threshold)) continue;
        const bool atEnd = quiet == first || pos == last + 1;
        if (pos > quiet && (atEnd || !onlyEnds) && (quiet == 0 || pos - quiet > minGap)) {
            const TFrameRange cut = SilenceRun(*this, quiet, pos - 1, fadeLength);
            if ((addMarkers || onlyEnds) && cut.First >= 0 && cut.First < cut.Last) cuts.push_back(cut);
        }
        quiet = pos + 1;
    }
    Changed(false);

    std::vector<int> markers;  // where the sound goes on
    int removed = 0;
    for (const TFrameRange& cut : cuts) {
        if (addMarkers && cut.Last < last) markers.push_back(cut.First - removed);
        removed += cut.Last - cut.First + 1;
    }
    // What begins in the noise before a sound begins with that sound, unless it ends as soon as that begins.
    for (int i = LoopIndex; i < RegionCount() && !RegionsLocked; ++i) {
        int& start = GetRegion(i)->SampleStart;
        const auto cut = std::ranges::lower_bound(cuts, start, {}, &TFrameRange::Last);
        const bool isInCut = cut != cuts.end() && start >= cut->First;
        if (isInCut && GetRegionEnd(i) > cut->Last + minGap) start = cut->Last + 1;
    }
    DeleteRanges(cuts);
    AddMarkers(markers);
    return last - removed;
}
