/*
 * Moves the start or end of a region and, when sliding, shifts what lies behind it by the same
 * number of frames. DragRegionEdge lets TFollowers limit the target, then moves the dragged region
 * by its own rules, and last shifts the others by the change that really came about. Limit and
 * Shift both compare with the edge's old frame, so they agree on what follows.
 */
#include "editor/RegionDrag.h"

#include <algorithm>

namespace {

// What slides along when an edge moves away from frame From: all that lies behind it.
class TFollowers {
public:
    TFollowers(TWAVSample& sample, const TWAVRegion* dragged, int from, bool isEnd)
        : Sample(sample), Dragged(dragged), From(from), IsEnd(isEnd) {}

    // Nothing may leave the sample, nor be overtaken by what follows.
    int Limit(int frame) const {
        const int last = Sample.Length - 1;
        int64_t low = 0, high = last;
        for (const TWAVRegion& other : Sample.Regions) {
            if (&other == Dragged) continue;
            const int64_t start = other.SampleStart, end = other.SampleEnd;
            // A follower can't pass the last frame: with last 99, the edge at 50 and a start at
            // 80, the edge gets no further than 69.
            if (StartFollows(other))
                high = std::min(high, From + last - start);
            else
                low = std::max(low, start);
            if (other.IsMarker()) continue;
            if (!EndFollows(other)) {
                low = std::max(low, IsEnd ? end : end + 1);
                continue;
            }
            high = std::min(high, From + last - end);
            // The end slides while the start stays, and must remain behind it. If a start at 50 is
            // dragged and the other region goes from 40 to 50, the edge stops at 41.
            if (!StartFollows(other)) low = std::max(low, start + 1 + From - std::max(end, start + 1));
        }
        return int(std::clamp<int64_t>(std::min<int64_t>(std::max<int64_t>(frame, low), high), 0, last));
    }

    void Shift(int change) {
        for (TWAVRegion& other : Sample.Regions) {
            if (&other == Dragged) continue;
            const bool startFollows = StartFollows(other);
            if (!other.IsMarker() && EndFollows(other)) other.SampleEnd += change;
            if (startFollows) other.SampleStart += change;
        }
    }

private:
    bool StartFollows(const TWAVRegion& region) const { return region.SampleStart > From; }
    // When a start is dragged, an end on the same frame goes along; when an end is dragged, it
    // stays.
    bool EndFollows(const TWAVRegion& region) const { return region.SampleEnd > From - !IsEnd; }

    TWAVSample& Sample;
    const TWAVRegion* const Dragged;
    const int64_t From;
    const bool IsEnd;
};

}  // namespace

bool DragRegionEdge(TWAVSample& sample, const TRegionDrag& drag, int frame) {
    if (!sample.IsRegionIndexValid(drag.Region) || sample.GetRegion(drag.Region)->SampleStart < 0) return false;
    TWAVRegion& region = *sample.GetRegion(drag.Region);
    const int last = sample.Length - 1, start = region.SampleStart, end = region.SampleEnd;
    const bool isMarker = region.IsMarker(), isEnd = drag.IsEnd && !isMarker;
    const bool slides = drag.Slide && drag.Region != LoopIndex;
    const int old = isEnd ? end : start;

    TFollowers followers(sample, &region, old, isEnd);
    int edge = std::clamp(frame - isEnd, 0, std::max(last, 0));
    if (slides) edge = followers.Limit(edge);
    if (isEnd) {
        // The end of a whole region stops at the region's length, so that its start can't fall
        // below 0: from 10 to 19, edge 5 gives 0 to 9.
        region.SampleEnd = std::max(edge, drag.Whole ? end - start : start + 1);
        if (drag.Whole) region.SampleStart = region.SampleEnd - (end - start);
    } else if (!isMarker && (slides || drag.Whole) && !drag.OnlyEdge) {
        region.SampleStart = std::max(std::min(edge, last - (end - start)), 0);
        region.SampleEnd = region.SampleStart + (end - start);
    } else {
        region.SampleStart = std::min(edge, std::max(end - 1, 0));
    }
    const int change = (isEnd ? region.SampleEnd : region.SampleStart) - old;
    if (slides && change != 0) followers.Shift(change);
    return change != 0;
}
