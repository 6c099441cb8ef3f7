#include "tools/ConvolutionReverb.h"

#include <algorithm>

#include "core/WinTools.h"
#include "editor/ClickFree.h"
#include "sample/DSP_FFTFilter.h"

static void FadeEnds(TWAVSample& wet, int length) {
    constexpr double milliseconds = 25;
    const int fade = std::clamp(Round(wet.MsToFrames(milliseconds)), 1, length);
    wet.Fade(0, fade - 1, 0, 1, fsRaisedCosine, 0);
    wet.Fade(length - fade, length - 1, 1, 0, fsRaisedCosine, 0);
}

void AddReverb(TWAVSample& sample, int first, int last, const TWAVSample& impulse, const TReverbSettings& settings) {
    if (sample.IsEmpty() || impulse.IsEmpty()) return;
    TFFTFilter filter;
    filter.SetTarget(sample);
    TFilterSettings wet = filter.SetImpulse(impulse, TImpulseNorm::Energy);
    if (filter.GetImpulse().IsEmpty()) return;  // it was silent
    wet.SilenceBefore = wet.SilenceAfter = !settings.UseOutside;
    wet.AddTail = settings.AddTail;
    wet.WetGain = settings.Wet;
    wet.DryGain = 1;  // the dry sound is scaled in place, so that its edges can be smoothed
    filter.PrepareTarget(first, last);
    wet.Delay = Round(sample.MsToFrames(settings.Offset));

    std::unique_ptr<TWAVSample> edges;
    if (settings.ClickFree)
        CrossfadeEdges(edges, sample, settings.UseOutside ? CaptureEdges : CaptureFaded, first, last);
    filter.Filter(first, last, wet);
    if (settings.Dry != 1) sample.Amplify(first, last, settings.Dry);
    if (settings.ClickFree) {
        CrossfadeEdges(edges, sample, settings.UseOutside ? FadeBack | ceFadeSample : FadeBack, first, last);
        FadeEnds(filter.WetSample(), filter.WetFrames(first, last));
    }
    filter.Mix(first, last);
    filter.AppendTail(first, last);
}
