#include "tools/Stretch.h"

#include <cmath>

#include "editor/EditorTools.h"
#include "tools/ToolWindow.h"

namespace {

std::unique_ptr<TWAVSample> MakeTone(double frequency, int frames) {
    auto sample = std::make_unique<TWAVSample>(1, sfFloat32, frames, true);
    for (int i = 0; i < frames; i++)
        sample->SetSample(i, 0, float(0.5 * std::sin(6.283185307179586 * frequency * i / 44100)));
    return sample;
}

// From the zero crossings in the middle half of the range.
double FrequencyOf(const TWAVSample& sample, int first, int last) {
    const int quarter = (last - first) / 4;
    double begin = -1, end = 0;
    int periods = -1;
    for (int i = first + quarter; i < last - quarter; i++) {
        const float a = sample.GetSample(i, 0), b = sample.GetSample(i + 1, 0);
        if (a >= 0 || b < 0) continue;
        end = i - a / (b - a);
        if (begin < 0) begin = end;
        periods++;
    }
    return periods * sample.SampleRate / (end - begin);
}

constexpr int Methods[] = {smResample, smE3Generic, smE3Mono, smE2Generic, smE2Transient, smE2Mono, smE2Speech};

TEST(Stretch, LengthIsExactAndPitchInTune) {
    const struct { double Time, Pitch; } cases[] = {{1.3, 1}, {0.7, 1.5}, {2, 0.5}};
    for (const int method : Methods)
        for (const auto& c : cases) {
            const auto tone = MakeTone(220, 120000);
            const double time = method == smResample ? c.Time / c.Pitch : c.Time;
            const double pitch = method == smResample ? 1 / time : c.Pitch;
            const int last = StretchRange(*tone, 10001, 110000, {.Method = method, .Time = c.Time, .Pitch = c.Pitch});
            EXPECT_EQ(last, 10000 + Round(100000 * time)) << method;
            EXPECT_EQ(tone->Length, 20000 + Round(100000 * time)) << method;
            const double cents = 1200 * std::log2(FrequencyOf(*tone, 10001, last) / (220 * pitch));
            EXPECT_LT(std::abs(cents), 3) << "method " << method << ", pitch " << pitch;
        }
}

// Hits over a tone, each weaker than the one before: the methods disagree on what still is a hit.
TEST(Stretch, MethodsSoundDifferent) {
    TWAVSample loop(1, sfFloat32, 88200, true);
    loop.GenerateNoise(0, 88199, true, 0.5f, 1);
    for (int i = 0; i < 88200; i++)
        loop.SetSample(i, 0,
                       float(loop.GetSample(i, 0) * std::exp(-(i % 8820) / 500.0) * std::exp2(-0.6 * (i / 8820)) +
                             0.3 * std::sin(i * 0.05)));
    std::vector<std::vector<uint8_t>> results;
    for (const int method : Methods) {
        TWAVSample copy(loop, true);
        StretchRange(copy, 0, 88199, {.Method = method, .Time = 1.5});
        results.push_back(BytesOf(copy));
        for (size_t i = 0; i + 1 < results.size(); i++)
            EXPECT_TRUE(results[i] != results.back()) << method << " = " << i;
    }
}

TEST(Stretch, ClicksAndRegionsArriveAtTheirScaledTimes) {
    TWAVSample clicks(2, sfFloat32, 4 * 44100, true);
    clicks.RegionsLocked = false;
    for (int i = 11025; i < clicks.Length; i += 22050) {
        clicks.GenerateTone(i, i + 60, 2000, 0, 0.8f);
        clicks.AddRegion("", i, i + 999);
    }
    clicks.SetLoop(0, clicks.Length - 1);
    clicks.Tempo = 120;
    StretchRange(clicks, 0, clicks.Length - 1, {.Time = 1.5});
    EXPECT_EQ(clicks.Loop.SampleEnd, 6 * 44100 - 1);
    EXPECT_DOUBLE_EQ(clicks.Tempo, 80);
    ASSERT_EQ(clicks.RegionCount(), 8);
    for (const TWAVRegion& region : clicks.Regions) {
        const int click = region.SampleStart;
        EXPECT_EQ(region.SampleEnd, click + 1499);
        int loudest = std::max(click - 11025, 0);
        for (int i = loudest; i < click + 11025; i++)
            if (clicks.GetFramePeak(i) > clicks.GetFramePeak(loudest)) loudest = i;
        EXPECT_NEAR(loudest, click, 220);
    }
    // Now a part: what it contains is scaled, what follows moves, what reaches out of it still does.
    clicks.SetLoop(44100, 200000);
    StretchRange(clicks, 44100, 88199, {.Method = smResample, .Time = 0.5});
    EXPECT_EQ(clicks.Loop.SampleStart, 44100);
    EXPECT_EQ(clicks.Loop.SampleEnd, 200000 - 22050);
    EXPECT_EQ(clicks.Regions[1].SampleStart, 44100 + (49612 - 44100) / 2);
    EXPECT_EQ(clicks.Regions[7].SampleStart, 248062 - 22050);
    EXPECT_DOUBLE_EQ(clicks.Tempo, 80);
}

TEST(Stretch, WhatFollowsStaysWithoutInsert) {
    for (const double time : {0.5, 2.0}) {
        const auto tone = MakeTone(220, 100000);
        const TWAVSample before(*tone, true);
        const int last = StretchRange(*tone, 20000, 39999, {.Time = time, .Insert = false, .FadeEdges = true});
        EXPECT_EQ(last, 20000 + int(20000 * time) - 1);
        EXPECT_EQ(tone->Length, 100000);
        EXPECT_EQ(tone->GetSample(70000, 0), before.GetSample(70000, 0));
        double step = 0;
        for (int i = 19000; i < 62000; i++)
            step = std::max(step, std::abs(double(tone->GetSample(i, 0)) - tone->GetSample(i - 1, 0)));
        EXPECT_LT(step, 0.035) << "a click";
    }
}

TEST(Stretch, FailuresLeaveTheSampleAlone) {
    const auto tone = MakeTone(220, 50000);
    tone->AddRegion("", 100, 200);
    const auto before = BytesOf(*tone);
    TWAVSample empty;
    tone->SampleRate = NAN;  // which the library refuses
    EXPECT_THROW(StretchRange(*tone, 0, 49999, {}), Exception);
    EXPECT_THROW(PasteStretched(*tone, 0, empty, {}), Exception);
    EXPECT_EQ(BytesOf(*tone), before);
    EXPECT_EQ(tone->RegionCount(), 1);
}

TEST(Stretch, PastesAtTheHigherRateAlsoIntoNothing) {
    const auto clip = MakeTone(220, 44100);
    TWAVSample sample(2, sfInt16, 48000, true), empty;
    sample.SampleRate = sample.StoredRate = 48000;
    EXPECT_EQ(PasteStretched(sample, 24000, *clip, {.Time = 0.5, .FadeEdges = true}), 47999);
    EXPECT_EQ(sample.Length, 72000);
    EXPECT_NEAR(FrequencyOf(sample, 24000, 47999), 220, 0.3);
    EXPECT_EQ(PasteStretched(empty, 0, *clip, {.Time = 2, .FadeEdges = true}), 95999);
    EXPECT_EQ(empty.Length, 96000);
}

// ---- The dialog

struct StretchForm : TToolTest {
    void Select(double from, double to) {
        Editor.SetSelection(Editor.View->SamplesToTime(from * 48000), Editor.View->SamplesToTime(to * 48000));
    }
};

TEST_F(StretchForm, APreviewPlaysAtTheSpeedOfTheResult) {
    Select(1, 9);
    const auto before = BytesOf(*Sample);
    EXPECT_TRUE(UseTool(Editor.Menus->StretchMenu, {[] { OpenPanel(L"FormantPanel"); }, [] { Click(L"TimeEdit"); },
                                                    [] { TypeText(L"4,000"); }, [] { Click(L"PrevBtn"); },
                                                    [&] {
                                                        ASSERT_TRUE(Preview);
                                                        EXPECT_EQ(Preview->Length, 5 * 24000);
                                                        EXPECT_EQ(BytesOf(*Sample), before);
                                                    },
                                                    [] { TypeKey(VK_RETURN); }}));
    Keep(L"stretch");
    EXPECT_EQ(Sample->Length, 6 * 48000);
    int first, last;
    EXPECT_TRUE(Editor.GetSelectionFrames(first, last));
    EXPECT_EQ(first, 48000);
    EXPECT_EQ(last, 5 * 48000 - 1);
    Editor.Undo->Undo();
    EXPECT_EQ(BytesOf(*Sample), before);
}

TEST_F(StretchForm, AClipIsFittedToTheSelection) {
    const auto clip = MakeTone(220, 44100);
    CopyToClipboard(*clip, 0, 44099);
    Select(2, 4);
    EXPECT_TRUE(UseTool(Editor.Menus->WSPasteMenu, {[] { Click(L"ResetBtn"); }, [] { TypeKey(VK_RETURN); }}));
    EXPECT_EQ(Sample->Length, 12 * 48000);
    EXPECT_NEAR(FrequencyOf(*Sample, 96000, 4 * 48000 - 1), 220, 0.4);
    int first, last;
    EXPECT_TRUE(Editor.GetSelectionFrames(first, last));
    EXPECT_EQ(last, 4 * 48000 - 1);
}

// The edges that click-free editing keeps are longer than what becomes of the range.
TEST(Stretch, AShortRangeThatShrinksLeavesTheSoundAroundItAlone) {
    TWAVSample sample(1, sfFloat32, 44100, true);
    sample.GenerateTone(0, 44099, 441, 0, 0.3f);
    const TWAVSample before(sample, true);
    const int last = StretchRange(sample, 20000, 20399, {.Method = smResample, .Time = 0.25, .FadeEdges = true});
    EXPECT_EQ(last, 20099);
    for (int i = 0; i < 20000; i++) ASSERT_EQ(sample.GetSample(i, 0), before.GetSample(i, 0)) << i;
    for (int i = 20400; i < 44100; i++) ASSERT_EQ(sample.GetSample(i - 300, 0), before.GetSample(i, 0)) << i;
    EXPECT_NEAR(sample.GetRMS(20040, 20059), before.GetRMS(0, 44099), 0.02) << "the new sound";
}

}  // namespace
