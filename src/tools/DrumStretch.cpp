#include "tools/DrumStretch.h"

#include <algorithm>
#include <functional>

#include "analysis/DSP_BeatDetection.h"
#include "analysis/DSP_Stretching.h"
#include "core/AllTools.h"
#include "tools/RegionsFollow.h"
#include "tools/Stretch.h"

// Takes out what marks the range itself, to be put back once that has got other regions: whoever tries another loop
// there must find its place again.
static TWAVRegions TakePlace(TWAVSample& sample, int first, int last) {
    TWAVRegions place;
    for (int i = sample.RegionCount(); i-- > 0;) {
        if (sample.GetRegion(i)->SampleStart != first || sample.GetRegionEnd(i) < last) continue;
        place.push_back(*sample.GetRegion(i));
        sample.DeleteRegion(i);
    }
    return place;
}

// With others inside, a marker becomes a region: it would end at the next one. It remains the downbeat, unless the new
// sound has that elsewhere.
static void PutBack(TWAVSample& sample, TWAVRegions place, int first, int oldLast, int last) {
    const auto isInside = [=](const TWAVRegion& region) {
        return region.SampleStart > first && region.SampleStart <= last;
    };
    const auto isDownbeat = [=](const TWAVRegion& region) {
        return region.Kind == rkDownbeat && (region.SampleStart == first || isInside(region));
    };
    const bool hasOthers = std::ranges::any_of(sample.Regions, isInside);
    const auto downbeat = std::ranges::find_if(sample.Regions, isDownbeat);
    for (TWAVRegion& region : place) {
        if (!region.IsMarker())
            region.SampleEnd += last - oldLast;
        else if (hasOthers)
            region.SampleEnd = last;
        if (region.Kind == rkDownbeat && downbeat != sample.Regions.end())
            (downbeat->SampleStart == first ? *downbeat : region).Kind = rkBeat;
    }
    sample.Regions.insert(sample.Regions.begin(), place.rbegin(), place.rend());
    sample.ValidateRegions(false, false, AllRegionKinds);
}

static void SliceUp(TWAVSample& sample, int first, int last, const TWAVSample& whole) {
    ThreadProgress().Caption = L"Slicing...";
    TBeatDetector detector;
    detector.Band0.Sensitivity = detector.Band1.Sensitivity = 1;
    detector.Analyze(whole);
    detector.Detect();
    for (TBDSlice& slice : detector.Slices) slice.SliceFrame += first;
    detector.ApplySlices(sample, first, last - 1);  // a region that only ends with the range isn't one of its slices
}

int StretchDrums(TWAVSample& sample, int first, int last, TDrumStretcher& stretcher, const TWAVSample* whole) {
    using TTail = TDrumStretcher::TTail;
    const bool needsLibrary = stretcher.TailMode == TTail::Stretched || stretcher.TailMode == TTail::StretchedLog;
    if (TTimeStretcher library; needsLibrary) InitStretcher(library, sample, smE3Generic);
    if (whole) SliceUp(sample, first, last, *whole);
    stretcher.SetSample(sample);
    stretcher.Stretch(first, last);
    return last;
}

void MatchLevel(TWAVSample& loop, const TWAVSample& sample, int first, int last) {
    const float gain = sample.GetPeak(first, last) / std::max(loop.GetPeak(0, loop.Length - 1), 0x1p-20f);
    if (gain >= 0.1f) loop.Amplify(0, loop.Length - 1, std::min(gain, 10.0f));
}

// The loop replaces the range, whose own region or marker stays. What follows moves.
static void ReplaceByLoop(TWAVSample& sample, int first, int& last, TWAVSample& loop, bool slices) {
    const TWAVRegions place = TakePlace(sample, first, last);
    std::erase_if(sample.Regions,
                  [&](const TWAVRegion& region) { return region.SampleStart >= first && region.SampleStart <= last; });
    const int oldLast = last;
    last = first + loop.Length - 1;
    const auto resize = [&] {
        if (last > oldLast) sample.InsertSilence(oldLast + 1, last);
        if (last < oldLast) sample.DeleteFrames(last + 1, oldLast);
    };
    EditWithRegions(sample, first, oldLast, resize, [&](int frame, TRangeEdge edge) {
        if (frame >= oldLast) return frame + last - oldLast;
        return frame <= last ? frame : edge == TRangeEdge::Start ? -1 : last;
    });
    sample.PasteFrom(loop, 0, first, last, TPasteMode::Overwrite, true);
    if (slices) SliceUp(sample, first, last, loop);
    if (place.empty()) return;
    TakePlace(sample, first, last);  // that of the loop itself
    PutBack(sample, place, first, oldLast, last);
}

// The slices that were found take the place of those in the range, one by one, with their names and notes. Whoever
// calls validates the regions: those that are left over have no start.
static void ReplaceSlices(TWAVRegions& regions, int first, int last, TWAVRegions found) {
    const auto isSlice = [](const TWAVRegion& region) { return region.IsMarker() && region.Kind == rkBeat; };
    std::erase_if(found, std::not_fn(isSlice));
    if (found.empty()) return;
    auto next = found.begin();
    for (TWAVRegion& region : regions) {
        if (!isSlice(region) || region.SampleStart < first || region.SampleStart > last) continue;
        region.SampleStart = next != found.end() ? next++->SampleStart : -1;
    }
    regions.insert(regions.end(), next, found.end());
}

int ReplaceDrums(TWAVSample& sample, int first, int last, TWAVSample& loop, bool slices, TDrumStretcher& stretcher) {
    if (loop.IsEmpty()) throw Exception(L"There is no audio to replace the selection with.");
    last = std::min(last, sample.Length - 1);
    MatchRates(sample, first, last, loop);
    if (!sample.RegionsLocked) {
        ReplaceByLoop(sample, first, last, loop, slices);
        return StretchDrums(sample, first, last, stretcher);
    }

    // What is locked stays as it is, also where the sample is shorter in between. Only what marks exactly the range
    // gets its new end, and slices that are asked for replace those that were there.
    TWAVSample locked;
    locked.Assign(sample, spLoop | spRegions);
    sample.Regions.clear();
    sample.RegionsLocked = false;
    const int newLast = ReplaceDrums(sample, first, last, loop, slices, stretcher);
    for (int i = LoopIndex; i < locked.RegionCount(); ++i) {
        TWAVRegion& region = *locked.GetRegion(i);
        if (region.SampleStart == first && region.SampleEnd == last) region.SampleEnd = newLast;
    }
    if (slices) ReplaceSlices(locked.Regions, first, last, sample.Regions);
    sample.Assign(locked, spLoop | spRegions);
    sample.ValidateRegions(false, false, AllRegionKinds);
    return newLast;
}
