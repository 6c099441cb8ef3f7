#include "tools/Claw.h"

#include <cmath>

#include "tools/ToolWindow.h"

namespace {

constexpr int Beat = 24000, Quarter = Beat / 4;

// Four beats at 120 BPM; each frame tells its place.
struct TBeats : TWAVSample {
    TBeats() : TWAVSample(1, sfFloat32, 4 * Beat, true) {
        for (int i = 0; i < Length; i++) SetSample(i, 0, float(i) / 100000);
        SampleRate = StoredRate = 48000;
        Tempo = 120;
        RegionsLocked = false;
    }
    int PlaceAt(int frame) const { return Round(GetSample(frame, 0) * 100000); }
};

TEST(Claw, EveryBeatLosesTheBlockThatWasChosen) {
    for (int removed = 1; removed <= 4; removed++) {
        TBeats beats;
        for (int i = 0; i < 16; i++) beats.AddRegion("", i * Beat / 4 + 10, MarkerEnd);
        EXPECT_EQ(ExtractBlocks(beats, 0, 4 * Beat - 1, {.Removed = removed, .SnapToMarkers = false}), 3 * Beat - 1);
        EXPECT_EQ(beats.Length, 3 * Beat);
        EXPECT_DOUBLE_EQ(beats.Tempo, 160);
        ASSERT_EQ(beats.RegionCount(), 12);
        int region = 0;
        for (int i = 0; i < 16; i++) {
            if (i % 4 == removed - 1) continue;
            const int frame = beats.Regions[size_t(region++)].SampleStart;
            EXPECT_NEAR(beats.PlaceAt(frame), i * Beat / 4.0 + 10, 1.1) << "block " << i << " without " << removed;
        }
    }
}

TEST(Claw, ABarStaysABar) {
    for (const double tempo : {120.0, 123.4, 97.0}) {
        TWAVSample song(1, sfFloat32, 44100 * 60, true);
        song.SampleRate = song.StoredRate = 44100;
        song.Tempo = tempo;
        const int beats = 100;
        song.Crop(0, Round(beats * 44100 * 60 / tempo) - 1);
        const int length = song.Length;
        ExtractBlocks(song, 0, length - 1, {.SnapToMarkers = false});
        EXPECT_NEAR(song.Length, length * 0.75, 1.5) << tempo;
    }
}

TEST(Claw, BlocksEndAtMarkersNearby) {
    TBeats beats;
    beats.AddRegion("near", Beat + 1000, MarkerEnd);
    beats.AddRegion("far", 2 * Beat + Quarter, MarkerEnd);
    ExtractBlocks(beats, 0, 4 * Beat - 1, {});
    EXPECT_NEAR(beats.PlaceAt(beats.Regions[0].SampleStart), Beat + 1000, 1.1);
    EXPECT_NEAR(beats.Regions[0].SampleStart, Beat + 1000 - Quarter, 1.1);
    EXPECT_NEAR(beats.PlaceAt(2 * Beat - 2 * Quarter), 2 * Beat, 1.1) << "the marker is too far away to matter";
}

TEST(Claw, SplicesNeitherClickNorReachOutOfTheSample) {
    for (const int removed : {1, 2})
        for (const int first : {0, 2 * Beat, 2 * Beat - 5}) {  // a block begins there, or just behind
            TBeats beats;
            for (int i = 0; i < beats.Length; i++) beats.SetSample(i, 0, float(0.5 * std::sin(i * 0.0123)));
            ExtractBlocks(beats, first, 4 * Beat - 1, {.Blocks = 2, .Removed = removed});
            EXPECT_NEAR(beats.Length, 2 * Beat + first / 2, 5);
            for (int i = 1; i < beats.Length; i++)
                ASSERT_LT(std::abs(beats.GetSample(i, 0) - beats.GetSample(i - 1, 0)), 0.015) << first << ": " << i;
        }
}

TEST(Claw, SenselessRequestsChangeNothing) {
    TBeats beats;
    const auto before = BytesOf(beats);
    EXPECT_EQ(ExtractBlocks(beats, 100, 3000, {.Removed = 1}), 3000) << "nothing of the range would be left";
    beats.Tempo = 1e8;
    ExtractBlocks(beats, 0, 4 * Beat - 1, {});
    EXPECT_EQ(BytesOf(beats), before);
}

struct ClawForm : TToolTest {};

TEST_F(ClawForm, CompensationBringsBackLengthAndTempo) {
    Sample->Tempo = 120;
    Editor.SetSample(nullptr);
    Editor.SetSample(Sample.get());
    EXPECT_TRUE(UseTool(Editor.Menus->ClawMachineMenu,
                        {[] { Click(L"ResetBtn"); }, [] { Click(L"PrevBtn"); },
                         [&] {
                             ASSERT_TRUE(Preview);
                             EXPECT_NEAR(Preview->Length, 5 * 48000 * 0.75, 6001);
                         },
                         [] { Click(L"SnapBox"); }, [] { Set(L"TimeMulWheel", 1000); }, [] { TypeKey(VK_RETURN); }}));
    Keep(L"claw");
    EXPECT_NEAR(Sample->Length, 480000, 1);
    EXPECT_NEAR(Sample->Tempo, 120, 0.01);
}

}  // namespace
