#include "editor/RegionDrag.h"

#include <gtest/gtest.h>

// Two regions, a marker between them and one behind, in 1000 frames.
struct TTestSample : TWAVSample {
    TTestSample() : TWAVSample(1, sfInt16, 1000, true) {
        AddRegion("a", 100, 199);
        AddRegion("m", 300, MarkerEnd);
        AddRegion("b", 400, 599);
        AddRegion("n", 900, MarkerEnd);
        SetLoop(50, 149);
    }
};

TEST(RegionDrag, EdgesMoveAndStopInTime) {
    constexpr int M = MarkerEnd;
    using TRegions = std::vector<std::pair<int, int>>;  // the loop first
    struct {
        const char* Name;
        TRegionDrag Drag;
        int Frame;
        TRegions Expected;
    } const cases[] = {
        {"end", {.Region = 0, .IsEnd = true}, 250, {{50, 149}, {100, 249}, {300, M}, {400, 599}, {900, M}}},
        {"end before start", {.Region = 0, .IsEnd = true}, 20, {{50, 149}, {100, 101}, {300, M}, {400, 599}, {900, M}}},
        {"end beyond the sample",
         {.Region = 2, .IsEnd = true},
         5000,
         {{50, 149}, {100, 199}, {300, M}, {400, 999}, {900, M}}},
        {"start", {.Region = 0}, 150, {{50, 149}, {150, 199}, {300, M}, {400, 599}, {900, M}}},
        {"start behind end", {.Region = 0}, 700, {{50, 149}, {198, 199}, {300, M}, {400, 599}, {900, M}}},
        {"whole by its end",
         {.Region = 0, .IsEnd = true, .Whole = true},
         50,
         {{50, 149}, {0, 99}, {300, M}, {400, 599}, {900, M}}},
        {"whole by its start",
         {.Region = 0, .Whole = true},
         5000,
         {{50, 149}, {900, 999}, {300, M}, {400, 599}, {900, M}}},
        {"marker", {.Region = 1}, 5000, {{50, 149}, {100, 199}, {999, M}, {400, 599}, {900, M}}},
        {"end, the others slide",
         {.Region = 0, .IsEnd = true, .Slide = true},
         230,
         {{50, 149}, {100, 229}, {330, M}, {430, 629}, {930, M}}},
        {"nothing slides out of the sample",
         {.Region = 0, .IsEnd = true, .Slide = true},
         800,
         {{50, 149}, {100, 298}, {399, M}, {499, 698}, {999, M}}},
        {"start, all slide",
         {.Region = 2, .Slide = true},
         380,
         {{50, 149}, {100, 199}, {300, M}, {380, 579}, {880, M}}},
        {"nobody is overtaken",
         {.Region = 2, .Slide = true},
         10,
         {{50, 149}, {100, 199}, {300, M}, {300, 499}, {800, M}}},
        {"only the start, the others slide",
         {.Region = 2, .Slide = true, .OnlyEdge = true},
         410,
         {{50, 149}, {100, 199}, {300, M}, {410, 599}, {910, M}}},
        {"the loop is alone",
         {.Region = LoopIndex, .IsEnd = true, .Slide = true},
         301,
         {{50, 300}, {100, 199}, {300, M}, {400, 599}, {900, M}}},
        {"no such region", {.Region = 9}, 10, {{50, 149}, {100, 199}, {300, M}, {400, 599}, {900, M}}},
    };
    for (const auto& c : cases) {
        TTestSample sample;
        TRegions before, after;
        for (int i = LoopIndex; i < 4; i++)
            before.emplace_back(sample.GetRegion(i)->SampleStart, sample.GetRegion(i)->SampleEnd);
        const bool hasMoved = DragRegionEdge(sample, c.Drag, c.Frame);
        for (int i = LoopIndex; i < 4; i++)
            after.emplace_back(sample.GetRegion(i)->SampleStart, sample.GetRegion(i)->SampleEnd);
        EXPECT_EQ(after, c.Expected) << c.Name;
        EXPECT_EQ(hasMoved, before != after) << c.Name;
    }
}

TEST(RegionDrag, NoRegionVanishesHoweverTheyAreDragged) {
    unsigned seed = 1;
    const auto random = [&seed](int range) { return int((seed = seed * 1664525 + 1013904223) >> 8) % range; };
    TTestSample sample;
    sample.AddRegion("over a", 150, 420);
    sample.AddRegion("same end", 10, 199);
    const int count = sample.RegionCount();
    for (int i = 0; i < 20000; i++) {
        int region = random(count + 1) - 1;
        const TRegionDrag drag = {region, random(2) == 0, random(2) == 0, random(2) == 0, random(2) == 0};
        DragRegionEdge(sample, drag, random(1100));
        sample.SortRegions(region);
        sample.ValidateRegions(false, false, AllRegionKinds);
        ASSERT_EQ(sample.RegionCount(), count) << i;
        for (const TWAVRegion& r : sample.Regions) {
            ASSERT_TRUE(r.SampleStart >= 0 && r.SampleStart < 1000) << i;
            ASSERT_TRUE(r.IsMarker() || r.SampleEnd < 1000) << i;
        }
    }
}
