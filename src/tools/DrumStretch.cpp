#include "tools/DrumStretch.h"

#include <algorithm>

#include "analysis/DSP_BeatDetection.h"
#include "analysis/DSP_Stretching.h"
#include "core/AllTools.h"
#include "tools/Stretch.h"

int StretchDrums(TWAVSample& sample, int first, int last, TDrumStretcher& stretcher, bool autoSlice) {
    using TTail = TDrumStretcher::TTail;
    const bool needsLibrary = stretcher.TailMode == TTail::Stretched || stretcher.TailMode == TTail::StretchedLog;
    if (TTimeStretcher library; needsLibrary) InitStretcher(library, sample, smE3Generic);
    if (autoSlice) {
        ThreadProgress().Caption = L"Slicing...";
        TBeatDetector detector;
        detector.Band0.Sensitivity = detector.Band1.Sensitivity = 1;
        detector.Analyze(sample);
        detector.Detect();
        detector.ApplySlices(sample, first, last);
    }
    stretcher.SetSample(sample);
    stretcher.Stretch(first, last);
    return last;
}

static float MatchingGain(const TWAVSample& sample, int first, int last, const TWAVSample& loop) {
    const int count = std::min({last - first + 1, loop.Length, std::max(Round(loop.MsToFrames(50)), 1)});
    const float old = sample.GetPeak(first, first + count - 1), now = loop.GetPeak(0, count - 1);
    return std::clamp(old / std::max(now, 0x1p-20f), 0.1f, 10.0f);
}

void ReplaceByLoop(TWAVSample& sample, int& first, int& last, TWAVSample& loop) {
    if (loop.IsEmpty()) throw Exception(L"There is no audio to replace the selection with.");
    last = std::min(last, sample.Length - 1);
    MatchRates(sample, first, last, loop);
    const float gain = sample.IsEmpty() ? 1 : MatchingGain(sample, first, last, loop);
    std::erase_if(sample.Regions,
                  [&](const TWAVRegion& region) { return region.SampleStart >= first && region.SampleStart <= last; });
    const int end = first + loop.Length - 1;
    if (end > last) sample.InsertSilence(last + 1, end);
    if (end < last) sample.DeleteFrames(end + 1, last);
    last = end;
    sample.PasteFrom(loop, 0, first, last, TPasteMode::Overwrite, true);
    sample.Amplify(first, last, gain);
}
