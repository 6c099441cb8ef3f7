#include "tools/ConvolutionReverb.h"

#include <algorithm>

#include "core/WinTools.h"
#include "editor/ClickFree.h"
#include "sample/DSP_FFTFilter.h"

void AddReverb(TWAVSample& sample, int first, int last, const TWAVSample& impulse, const TReverbSettings& settings) {
    if (sample.IsEmpty() || impulse.IsEmpty()) return;
    TFFTFilter filter;
    filter.SetTarget(sample);
    TFilterSettings wet = filter.SetImpulse(impulse, TImpulseNorm::Energy);
    if (filter.GetImpulse().IsEmpty()) return;  // it was silent
    wet.SilenceBefore = !settings.UseOutside;
    wet.SilenceAfter = !settings.UseOutside || settings.AddTail;  // the tail is the range's own
    wet.AddTail = settings.AddTail;
    wet.WetGain = settings.Wet;
    wet.DryGain = settings.Dry;
    filter.PrepareTarget(first, last);
    wet.Delay = Round(sample.MsToFrames(settings.Offset));
    if (!settings.ClickFree) return filter.FilterInPlace(first, last, wet);

    // At the edges the dry sound goes over to its new level. Mixing in what it lost leaves the wet sound alone.
    constexpr double fadeMilliseconds = 25;
    wet.FadeFrames = std::max(Round(sample.MsToFrames(fadeMilliseconds)), 1);
    const int fadeBack = last < sample.Length - 1 ? FadeBack : FadeBack & ~ceRightEdge;  // the tail moves the end
    std::unique_ptr<TWAVSample> edges;
    CrossfadeEdges(edges, sample, settings.UseOutside ? CaptureEdges : CaptureFaded, first, last);
    if (settings.UseOutside) edges->Amplify(0, edges->Length - 1, 1 - settings.Dry);
    int wetLast = last;
    filter.FilterInPlace(first, wetLast, wet);
    CrossfadeEdges(edges, sample, fadeBack, first, last);
}
