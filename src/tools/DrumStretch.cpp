#include "tools/DrumStretch.h"

#include <algorithm>

#include "analysis/DSP_BeatDetection.h"
#include "analysis/DSP_Stretching.h"
#include "core/AllTools.h"
#include "tools/Stretch.h"

// The region or marker that is the range. It stays when the range gets others: whoever tries another loop there must
// find its place again.
static auto IsPlace(int first, int last) {
    return [=](const TWAVRegion& region) { return region.SampleStart == first && region.SampleEnd >= last; };
}

int StretchDrums(TWAVSample& sample, int first, int last, TDrumStretcher& stretcher, const TWAVSample* whole) {
    using TTail = TDrumStretcher::TTail;
    const bool needsLibrary = stretcher.TailMode == TTail::Stretched || stretcher.TailMode == TTail::StretchedLog;
    if (TTimeStretcher library; needsLibrary) InitStretcher(library, sample, smE3Generic);
    if (whole) {
        ThreadProgress().Caption = L"Slicing...";
        TBeatDetector detector;
        detector.Band0.Sensitivity = detector.Band1.Sensitivity = 1;
        detector.Analyze(*whole);
        detector.Detect();
        for (TBDSlice& slice : detector.Slices) slice.SliceFrame += first;
        // Where the range has a region, that is the first slice. What ends with the range isn't replaced, either.
        const bool hasFirst = std::ranges::any_of(sample.Regions, IsPlace(first, last));
        const int next = first + (hasFirst ? Round(whole->MsToFrames(detector.MinSliceMs)) : 0);
        detector.ApplySlices(sample, next, last - 1);
    }
    stretcher.SetSample(sample);
    stretcher.Stretch(first, last);
    return last;
}

void MatchLevel(TWAVSample& loop, const TWAVSample& sample, int first, int last) {
    const float gain = sample.GetPeak(first, last) / std::max(loop.GetPeak(0, loop.Length - 1), 0x1p-20f);
    if (gain >= 0.1f) loop.Amplify(0, loop.Length - 1, std::min(gain, 10.0f));
}

void ReplaceByLoop(TWAVSample& sample, int& first, int& last, TWAVSample& loop) {
    if (loop.IsEmpty()) throw Exception(L"There is no audio to replace the selection with.");
    last = std::min(last, sample.Length - 1);
    MatchRates(sample, first, last, loop);
    const auto isPlace = IsPlace(first, last);
    std::erase_if(sample.Regions, [&](const TWAVRegion& region) {
        return region.SampleStart >= first && region.SampleStart <= last && !isPlace(region);
    });
    if (std::ranges::any_of(sample.Regions, isPlace))
        std::erase_if(loop.Regions, [](const TWAVRegion& region) { return region.SampleStart == 0; });
    const int end = first + loop.Length - 1;
    TDrumStretcher::MoveEnd(sample, last, end);
    last = end;
    sample.PasteFrom(loop, 0, first, last, TPasteMode::Overwrite, true);
}
