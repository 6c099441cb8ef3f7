// Regions, markers and the loop of a sample.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <tuple>

#include "sample/WAV.h"

// The loop counts only while it is set.
static bool InMask(const TWAVSample& sample, int index, int typeMask) {
    if (index == LoopIndex) return sample.HasLoop() && (typeMask >> rkLoop & 1);
    const int kind = sample.Regions[size_t(index)].Kind;
    return kind < 8 && (typeMask >> kind & 1);
}

// ---- Access

TWAVRegion* TWAVSample::GetRegion(int index) {
    if (index == LoopIndex) return &Loop;
    return index >= 0 && index < RegionCount() ? &Regions[size_t(index)] : nullptr;
}

bool TWAVSample::IsRegionIndexValid(int index) const {
    return index == LoopIndex ? HasLoop() : GetRegion(index) != nullptr;
}

void TWAVSample::SetLoop(int start, int end) {
    Loop.SampleStart = start;
    Loop.SampleEnd = end;
}

int TWAVSample::GetRegionEnd(int index) const {
    const TWAVRegion* region = GetRegion(index);
    if (!region) return Length - 1;
    if (index == LoopIndex || !region->IsMarker()) return region->SampleEnd;
    const auto next = std::find_if(Regions.begin() + index + 1, Regions.end(),
                                   [&](const TWAVRegion& other) { return other.SampleStart > region->SampleStart; });
    return next == Regions.end() ? Length - 1 : next->SampleStart - 1;
}

AnsiString TWAVSample::GetRegionName(int index) const {
    if (!IsRegionIndexValid(index)) return {};
    const TWAVRegion& region = *GetRegion(index);
    if (!region.Name.empty()) return region.Name;
    if (index == LoopIndex) return "Loop";
    return (region.IsMarker() ? "Marker #" : "Region #") + std::to_string(index + 1);
}

// ---- Changing the list

int TWAVSample::AddRegion(const AnsiString& name, int start, int end) {
    TWAVRegion region;
    region.Name = name;
    region.SampleEnd = end == MarkerEnd ? MarkerEnd : std::min(end, Length - 1);
    region.SampleStart = std::min(region.SampleEnd, start);
    Regions.push_back(std::move(region));
    int index = RegionCount() - 1;
    SortRegions(index);
    return index;
}

void TWAVSample::AddMarkers(std::span<const int> frames) {
    Regions.reserve(Regions.size() + frames.size());
    for (const int frame : frames) Regions.push_back({.SampleStart = frame});
    SortRegions();
}

void TWAVSample::DeleteRegion(int index) {
    if (index < 0)
        InitWAVRegion(Loop);
    else if (index < RegionCount())
        Regions.erase(Regions.begin() + index);
}

void TWAVSample::DeleteRegionsInRange(int first, int last, int typeMask) {
    const auto inRange = [&](int frame) { return frame >= first && frame <= last; };
    for (int i = LoopIndex; i < RegionCount(); ++i) {
        TWAVRegion& region = *GetRegion(i);
        if (region.SampleStart < 0 || !InMask(*this, i, typeMask)) continue;
        const int end = region.IsMarker() ? region.SampleStart : region.SampleEnd;
        if (inRange(region.SampleStart) || inRange(end)) InitWAVRegion(region);
    }
    ValidateRegions(false, false, AllRegionKinds);
}

void TWAVSample::DeleteRegions(int typeMask) {
    DeleteRegionsInRange(0, Length - 1, typeMask);
}

void TWAVSample::SetDownbeat(int frame) {
    const int index = FindDownbeat();
    if (index == NoRegion) {
        Regions[size_t(AddRegion("Downbeat", frame, MarkerEnd))].Kind = rkDownbeat;
    } else {
        Regions[size_t(index)].SampleStart = frame;
        Regions[size_t(index)].SampleEnd = MarkerEnd;
        SortRegions();
    }
}

void TWAVSample::ScalePositions(double factor) {
    for (int i = LoopIndex; i < RegionCount(); ++i) {
        TWAVRegion& region = *GetRegion(i);
        if (region.SampleStart < 0) continue;
        region.SampleStart = Round(region.SampleStart * factor);
        if (region.IsMarker()) region.SampleStart = std::min(region.SampleStart, std::max(Length - 1, 0));
        if (i == LoopIndex || !region.IsMarker()) region.SampleEnd = Round((region.SampleEnd + 1.0) * factor) - 1;
    }
    ValidateRegions(false, false, AllRegionKinds);
    RateRatio = float(RateRatio * factor);
}

static bool StartsBefore(const TWAVRegion& a, const TWAVRegion& b) {
    return a.SampleStart < b.SampleStart;
}

void TWAVSample::SortRegions() {
    if (!std::is_sorted(Regions.begin(), Regions.end(), StartsBefore))
        std::stable_sort(Regions.begin(), Regions.end(), StartsBefore);
}

void TWAVSample::SortRegions(int& tracked) {
    if (tracked >= 0 && tracked < RegionCount()) {
        const auto region = Regions.begin() + tracked;
        const auto before = [&](const TWAVRegion& other) { return StartsBefore(other, *region); };
        const auto notAfter = [&](const TWAVRegion& other) { return !StartsBefore(*region, other); };
        tracked = int(std::count_if(Regions.begin(), region, notAfter) + std::count_if(region, Regions.end(), before));
    }
    SortRegions();
}

// Marks every region for removal that comes again later in the list.
static void MarkDuplicates(TWAVRegions& regions) {
    const auto key = [&](size_t i) {
        const TWAVRegion& r = regions[i];
        return std::tie(r.SampleStart, r.SampleEnd, r.KeyNum, r.Kind, r.Name, r.Info);
    };
    std::vector<size_t> order(regions.size());
    std::iota(order.begin(), order.end(), size_t(0));
    std::stable_sort(order.begin(), order.end(), [&](size_t a, size_t b) { return key(a) < key(b); });
    std::vector<size_t> repeated;
    for (size_t i = 1; i < order.size(); ++i)
        if (key(order[i - 1]) == key(order[i])) repeated.push_back(order[i - 1]);
    for (const size_t i : repeated) regions[i].SampleStart = -1;
}

void TWAVSample::ValidateRegions(bool resolveMarkerEnds, bool removeDuplicates, int parts) {
    if ((parts & 1) && HasLoop()) {
        Loop.SampleEnd = std::min(Loop.SampleEnd, Length - 1);
        Loop.SampleStart = std::min(Loop.SampleStart, Loop.SampleEnd);
    }
    if (!(parts & ~1)) return;
    if (removeDuplicates) MarkDuplicates(Regions);
    std::erase_if(Regions, [&](const TWAVRegion& region) {
        return region.SampleStart < 0 || region.SampleStart > region.SampleEnd || region.SampleStart >= Length;
    });
    SortRegions();
    // From the end, so that the start of what follows a marker is known.
    int end = Length - 1;
    for (int i = RegionCount() - 1; i >= 0; --i) {
        TWAVRegion& region = Regions[size_t(i)];
        if (i + 1 < RegionCount() && Regions[size_t(i) + 1].SampleStart > region.SampleStart)
            end = Regions[size_t(i) + 1].SampleStart - 1;
        if (!region.IsMarker())
            region.SampleEnd = std::min(region.SampleEnd, Length - 1);
        else if (resolveMarkerEnds)
            region.SampleEnd = end;
    }
}

// ---- Searching

int TWAVSample::FindDownbeat() const {
    const auto found = std::find_if(Regions.begin(), Regions.end(),
                                    [](const TWAVRegion& region) { return region.Kind == rkDownbeat; });
    return found == Regions.end() ? NoRegion : int(found - Regions.begin());
}

int TWAVSample::GetDownbeatPos() const {
    const int index = FindDownbeat();
    return index == NoRegion ? 0 : Regions[size_t(index)].SampleStart;
}

int TWAVSample::FindRegion(int start, int end, int typeMask, AnsiString* name) const {
    for (int i = LoopIndex; i < RegionCount(); ++i) {
        if (!InMask(*this, i, typeMask) || GetRegion(i)->SampleStart != start || GetRegionEnd(i) != end) continue;
        if (name) *name = GetRegionName(i);
        return i;
    }
    if (name) name->clear();
    return NoRegion;
}

int TWAVSample::FindNearestRegion(int frame, int typeMask) const {
    int nearest = NoRegion;
    int64_t smallest = INT64_MAX;
    for (int i = LoopIndex; i < RegionCount(); ++i) {
        if (!InMask(*this, i, typeMask)) continue;
        const TWAVRegion& region = *GetRegion(i);
        int64_t distance = std::abs(int64_t(frame) - region.SampleStart);
        if (!region.IsMarker()) distance = std::min(distance, std::abs(int64_t(frame) - region.SampleEnd));
        if (distance >= smallest) continue;
        smallest = distance;
        nearest = i;
    }
    return nearest;
}

int TWAVSample::FindRegionBefore(int frame, int typeMask) const {
    int before = NoRegion;
    for (int i = LoopIndex; i < RegionCount(); ++i) {
        if (!InMask(*this, i, typeMask)) continue;
        if (GetRegion(i)->SampleStart > frame) break;
        before = i;
    }
    return before;
}

bool TWAVSample::IsRegionDuplicate(int index) const {
    if (index < 0 || index >= RegionCount()) return false;
    const TWAVRegion& region = Regions[size_t(index)];
    if (region.IsMarker()) return false;
    for (int i = index - 1; i >= 0 && Regions[size_t(i)].SampleStart == region.SampleStart; --i)
        if (Regions[size_t(i)].SampleEnd == region.SampleEnd) return true;
    return false;
}

// ---- Regions on the keyboard

int TWAVSample::GetFirstRegionNote() const {
    return RegionCount() < 66 ? 60 : std::max(0, 60 - 12 * ((RegionCount() - 54) / 12));
}

int TWAVSample::GetRegionNote(int index) const {
    if (index < 0 || index >= RegionCount()) return -1;
    const int note = Regions[size_t(index)].KeyNum;
    return note >= 0 ? note : index + GetFirstRegionNote();
}
