#include "tools/RegionsFollow.h"

void EditWithRegions(TWAVSample& sample, int first, int last, const std::function<void()>& edit,
                     const std::function<int(int frame, TRangeEdge edge)>& moved) {
    // The edit would cut off what lies behind a length that is only there for a moment.
    TWAVRegions regions = sample.Regions;
    TWAVRegion loop = sample.Loop;
    edit();
    const auto follow = [&](TWAVRegion& region) {
        const bool isOwn = region.SampleStart >= first && region.SampleStart <= last;
        if (region.SampleStart < 0 || (sample.RegionsLocked && !isOwn)) return;
        region.SampleStart = moved(region.SampleStart, TRangeEdge::Start);
        if (!region.IsMarker()) region.SampleEnd = moved(region.SampleEnd, TRangeEdge::End);
    };
    for (TWAVRegion& region : regions) follow(region);
    follow(loop);
    sample.Regions = std::move(regions);
    sample.Loop = std::move(loop);
    sample.ValidateRegions(false, false, AllRegionKinds);
}
