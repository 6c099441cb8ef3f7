#include "editor/CrossfadeEdges.h"

#include <algorithm>

namespace {

constexpr int Shape = fsRaisedCosine;

struct TEdge {
    int SampleFirst, SampleLast, StoreFirst, StoreLast;
    bool IsEmpty() const { return SampleFirst > SampleLast; }
};

// The stored halves and where they belong, as far as the sample still reaches.
TEdge LeftEdge(const TWAVSample& store, const TWAVSample& sample, int first) {
    const int count = std::min(store.Length / 2, sample.Length - first);
    return {first, first + count - 1, 0, count - 1};
}
TEdge RightEdge(const TWAVSample& store, const TWAVSample& sample, int last) {
    last = std::min(last, sample.Length - 1);
    const int count = std::min(store.Length / 2, last + 1);
    return {last - count + 1, last, store.Length - count, store.Length - 1};
}

void Paste(TWAVSample& store, TWAVSample& sample, const TEdge& edge, TPasteMode mode) {
    int first = edge.SampleFirst, last = edge.SampleLast;
    sample.PasteFrom(store, edge.StoreFirst, first, last, mode, false);
}

void Capture(TWAVSample& store, TWAVSample& sample, int flags, int first, int last) {
    store.Reset(true);
    store.SetFormat(sample.Channels, sample.Format);
    store.SampleRate = store.StoredRate = sample.SampleRate;
    int count = std::max(1, Round(store.MsToFrames(EdgeMilliseconds)));
    if (flags & ceLimitLength) count = std::clamp(last - first + 1, 1, count);
    const auto keep = [&](int from) {  // beyond the sample's ends lies silence
        int at = store.Length, until = at + count - 1;
        store.PasteFrom(sample, from, at, until, TPasteMode::Insert, false);
    };
    keep(first);
    keep(last - count + 1);
    if (!(flags & ceFadeSample)) return;
    count = std::min(count, (last - first + 1) / 2);
    if (flags & ceLeftEdge) sample.Fade(first, first + count - 1, 0, 1, Shape, 0);
    if (flags & ceRightEdge) sample.Fade(last - count + 1, last, 1, 0, Shape, 0);
}

void WriteBack(TWAVSample& store, TWAVSample& sample, int flags, int first, int last) {
    const TEdge left = LeftEdge(store, sample, first), right = RightEdge(store, sample, last);
    if (flags & ceLeftEdge && !left.IsEmpty()) Paste(store, sample, left, TPasteMode::Overwrite);
    if (flags & ceRightEdge && !right.IsEmpty()) Paste(store, sample, right, TPasteMode::Overwrite);
}

// From and To are the gains of the sample at the edge's two ends; the kept audio gets the opposite ones.
void FadeOver(TWAVSample& store, TWAVSample& sample, const TEdge& edge, int flags, float from, float to) {
    store.Fade(edge.StoreFirst, edge.StoreLast, to, from, Shape, 0);
    if (flags & ceFadeSample) sample.Fade(edge.SampleFirst, edge.SampleLast, from, to, Shape, 0);
    Paste(store, sample, edge, TPasteMode::Mix);
}

// In a short range the edges end in its middle: overlapping, they would bring back what the edit has changed.
void Crossfade(TWAVSample& store, TWAVSample& sample, int flags, int first, int last) {
    if (const int half = (last - first + 1) / 2; last >= first && half < store.Length / 2)
        store.DeleteFrames(half, store.Length - half - 1);
    if (const TEdge left = LeftEdge(store, sample, first); !left.IsEmpty()) {
        if (flags & ceLeftEdge)
            FadeOver(store, sample, left, flags, 0, 1);
        else if (flags & ceFadeAtEnds && first <= 0)
            sample.Fade(left.SampleFirst, left.SampleLast, 0, 1, Shape, 0);
    }
    if (const TEdge right = RightEdge(store, sample, last); !right.IsEmpty()) {
        if (flags & ceRightEdge)
            FadeOver(store, sample, right, flags, 1, 0);
        else if (flags & ceFadeAtEnds && last >= sample.Length - 1)
            sample.Fade(right.SampleFirst, right.SampleLast, 1, 0, Shape, 0);
    }
}

}  // namespace

void CrossfadeEdges(std::unique_ptr<TWAVSample>& store, TWAVSample& sample, int flags, int first, int last) {
    if (!store) {
        if ((flags & ceMode) != ceCapture) return;
        store = std::make_unique<TWAVSample>();
    }
    if (flags & ceDropAtEnds) {
        if (first <= 0) flags &= ~ceLeftEdge;
        if (last >= sample.Length - 1) flags &= ~ceRightEdge;
    }
    first = std::max(first, 0);
    switch (flags & ceMode) {
        case ceCapture:
            Capture(*store, sample, flags, first, last);
            break;
        case ceWriteBack:
            WriteBack(*store, sample, flags, first, last);
            break;
        case ceCrossfade:
            Crossfade(*store, sample, flags, first, last);
            break;
        default:
            return;
    }
    sample.Changed(false);
    if ((flags & ceMode) == ceCrossfade) store.reset();
}
