#include <gtest/gtest.h>

#include "sample/WAV.h"

TEST(Regions, MarkersReachToWhatFollows) {
    TWAVSample sample(1, sfInt16, 1000, true);
    sample.AddRegion("", 700, 800);
    sample.AddRegion("", 300, 400);
    EXPECT_EQ(sample.AddRegion("", 300, MarkerEnd), 1);
    EXPECT_EQ(sample.GetRegionEnd(1), 699);
    EXPECT_EQ(sample.GetRegionName(0), "Region #1");
    EXPECT_EQ(sample.GetRegionName(1), "Marker #2");
    sample.ValidateRegions(true, false, AllRegionKinds);
    EXPECT_EQ(sample.Regions[1].SampleEnd, 699);
}

TEST(Regions, InvalidOnesAndDuplicatesGo) {
    TWAVSample sample(1, sfInt16, 1000, true);
    sample.Regions.push_back({.SampleStart = 500, .SampleEnd = 499});
    sample.AddRegion("one frame", 9, 9);
    sample.AddRegion("same", 10, 20);
    sample.AddRegion("same", 10, 20);
    sample.AddRegion("other", 10, 20);
    sample.Regions.push_back({.SampleStart = 990, .SampleEnd = 5000});
    sample.Regions.push_back({.SampleStart = 1000, .SampleEnd = 5000});
    sample.SetLoop(900, 2000);
    sample.ValidateRegions(false, true, AllRegionKinds);
    ASSERT_EQ(sample.RegionCount(), 4);
    EXPECT_EQ(sample.Regions[0].Name, "one frame");
    EXPECT_EQ(sample.Regions[1].Name, "same");
    EXPECT_EQ(sample.Regions[2].Name, "other");
    EXPECT_EQ(sample.Regions[3].SampleEnd, 999);
    EXPECT_EQ(sample.Loop.SampleEnd, 999);
}

TEST(Regions, PositionsFollowTheRate) {
    TWAVSample sample(1, sfInt16, 1000, true);
    sample.AddRegion("", 10, 19);
    sample.AddRegion("", 30, MarkerEnd);
    sample.SetLoop(100, 199);
    sample.ScalePositions(2);
    EXPECT_EQ(sample.Regions[0].SampleStart, 20);
    EXPECT_EQ(sample.Regions[0].SampleEnd, 39);
    EXPECT_TRUE(sample.Regions[1].IsMarker());
    EXPECT_EQ(sample.Loop.SampleEnd, 399);
    EXPECT_EQ(sample.RateRatio, 2);

    // A marker on the last frame stays there.
    TWAVSample slower(1, sfFloat32, 1000, true);
    slower.AddRegion("", 999, MarkerEnd);
    slower.SetSampleRate(22050, 5);
    ASSERT_EQ(slower.RegionCount(), 1);
    EXPECT_EQ(slower.Regions[0].SampleStart, 499);
}

TEST(Regions, SearchesTellTheLoopFromTheRest) {
    TWAVSample sample(1, sfInt16, 1000, true);
    sample.AddRegion("a", 100, 200);
    sample.AddRegion("b", 500, MarkerEnd);
    AnsiString name;
    EXPECT_EQ(sample.FindRegion(100, 200, AllRegionKinds, &name), 0);
    EXPECT_EQ(name, "a");
    EXPECT_EQ(sample.FindNearestRegion(10, AllRegionKinds), 0);
    EXPECT_EQ(sample.FindRegionBefore(499, AllRegionKinds), 0);
    EXPECT_EQ(sample.FindRegionBefore(50, AllRegionKinds), NoRegion);
    sample.SetLoop(600, 700);
    EXPECT_EQ(sample.FindRegionBefore(550, AllRegionKinds), NoRegion);  // the loop comes first and lies behind
    EXPECT_EQ(sample.FindRegionBefore(550, AllRegionKinds & ~1), 1);
    sample.DeleteRegionsInRange(450, 650, 1 << rkBeat);
    EXPECT_EQ(sample.RegionCount(), 1);
    EXPECT_TRUE(sample.HasLoop());
}

TEST(Regions, ManyFitTheKeyboard) {
    TWAVSample sample(1, sfInt16, 1000, true);
    for (int i = 0; i < 70; ++i) sample.AddRegion("", i * 10, MarkerEnd);
    EXPECT_EQ(sample.GetRegionNote(0), 48);
    EXPECT_EQ(sample.GetRegionNote(70), -1);
}

TEST(Regions, AFileFullOfEqualMarkersIsNoTrap) {
    TWAVSample sample(1, sfInt16, 1000, true);
    for (int i = 0; i < 300000; ++i) sample.Regions.push_back({.SampleStart = 5, .KeyNum = i % 100});
    sample.ValidateRegions(true, true, AllRegionKinds);
    EXPECT_EQ(sample.RegionCount(), 100);
}
