#include "tools/DrumStretch.h"

#include <cmath>

#include "controls/text/QuickMemo.h"
#include "editor/EditorTools.h"
#include "tools/ToolWindow.h"

namespace {

// Hits at 0.5 s, each a short decaying tone.
std::unique_ptr<TWAVSample> MakeLoop(double seconds, float level) {
    auto loop = std::make_unique<TWAVSample>(1, sfFloat32, int(seconds * 48000), true);
    loop->SampleRate = loop->StoredRate = 48000;
    for (int i = 0; i < loop->Length; i++) {
        const int t = i % 24000;
        loop->SetSample(i, 0, float(level * std::exp(-t / 3000.0) * std::sin(t * 0.02)));
    }
    return loop;
}

int Replace(TWAVSample& sample, int first, int last, TWAVSample& loop, bool slices = false, double stretch = 1) {
    TDrumStretcher stretcher;
    stretcher.StretchFactor = stretch;
    return ReplaceDrums(sample, first, last, loop, slices, stretcher);
}

TEST(DrumStretch, ALoopIsAsLoudAsWhatWasThereIfSomethingWas) {
    constexpr struct {
        float There, Loop, Result;
    } cases[] = {{0.5f, 0.1f, 0.5f}, {0.1f, 0.5f, 0.1f}, {0.001f, 0.5f, 0.5f}, {0, 0.5f, 0.5f}};
    for (const auto& c : cases)
        for (const bool beginsSoftly : {false, true}) {
            const auto there = MakeLoop(2, c.There), loop = MakeLoop(1, c.Loop);
            if (beginsSoftly) loop->Amplify(0, 23999, 0.01f);
            MatchLevel(*loop, *there, 0, there->Length - 1);
            EXPECT_NEAR(loop->GetPeak(0, 47999), MakeLoop(1, c.Result)->GetPeak(0, 47999), 1e-3) << c.There;
        }
}

TEST(DrumStretch, ALoopReplacesTheRange) {
    for (const double seconds : {1.0, 3.0}) {
        const auto sample = MakeLoop(6, 0.5f), loop = MakeLoop(seconds, 0.1f);
        sample->RegionsLocked = false;
        sample->AddRegion("old", 100000, MarkerEnd);
        sample->AddRegion("behind", 200000, MarkerEnd);
        loop->AddRegion("new", 24000, MarkerEnd);
        const int first = 48000, last = Replace(*sample, first, 3 * 48000 - 1, *loop);
        EXPECT_EQ(last, 48000 + loop->Length - 1);
        EXPECT_EQ(sample->Length, 4 * 48000 + loop->Length);
        EXPECT_EQ(sample->GetPeak(first, last), loop->GetPeak(0, loop->Length - 1));
        ASSERT_EQ(sample->RegionCount(), 2);
        EXPECT_EQ(sample->Regions[0].SampleStart, 72000);
        EXPECT_EQ(sample->Regions[1].SampleStart, 200000 + loop->Length - 96000);
    }
}

// Its slice keeps its name there, and ends with the new sound.
TEST(DrumStretch, TheNextLoopFindsTheSamePlace) {
    for (const bool isMarker : {false, true}) {
        const auto sample = MakeLoop(6, 0.5f);
        sample->RegionsLocked = false;
        const int first = 48000;
        int last = 3 * 48000 - 1;
        sample->AddRegion("bar", 0, last);
        sample->AddRegion("slice", first, isMarker ? MarkerEnd : last);
        sample->AddRegion("behind", last + 1, MarkerEnd);
        const auto replace = [&](double seconds, std::initializer_list<int> markers) {
            const auto loop = MakeLoop(seconds, 0.1f);
            for (const int frame : markers) loop->AddRegion("new", frame, MarkerEnd);
            last = Replace(*sample, first, last, *loop);
            std::string names;
            for (int i = 0; i < sample->RegionCount(); ++i) {
                const AnsiString name = sample->GetRegionName(i);
                names += name + " ";
                EXPECT_TRUE(name == "new" || name == "behind" || sample->GetRegionEnd(i) == last) << name;
            }
            return names;
        };
        EXPECT_EQ(replace(1, {}), "bar slice behind ");
        EXPECT_EQ(replace(3, {0}), "bar slice behind ") << "a copied slice";
        EXPECT_EQ(sample->Regions[1].IsMarker(), isMarker);
        EXPECT_EQ(replace(1, {0, 24000}), "bar slice new new behind ");
        EXPECT_EQ(replace(2, {24000}), "bar slice new behind ");
        EXPECT_EQ(sample->Length, 6 * 48000);
    }
}

TEST(DrumStretch, ASlicedLoopKeepsItsPlaceAndAllOfItsSlices) {
    for (const bool locked : {false, true}) {
        const auto sample = MakeLoop(4, 0.5f), loop = MakeLoop(1, 0.1f);
        sample->RegionsLocked = locked;
        sample->AddRegion("all", 0, sample->Length - 1);
        sample->AddRegion("slice", 0, 2 * 48000 - 1);
        const int last = Replace(*sample, 0, 2 * 48000 - 1, *loop, true);
        ASSERT_EQ(sample->RegionCount(), 4);
        EXPECT_EQ(sample->Regions[0].SampleEnd, sample->Length - 1);
        EXPECT_EQ(sample->Regions[1].SampleEnd, last);
        EXPECT_EQ(sample->Regions[2].SampleStart, 0);
        EXPECT_EQ(sample->Regions[3].SampleStart, 24000);
    }
}

// The sample is shorter for a moment, and the loop has markers of its own.
TEST(DrumStretch, WhatIsLockedStaysAsItIs) {
    constexpr int first = 48000, last = 3 * 48000 - 1;
    const auto sample = MakeLoop(4, 0.5f), loop = MakeLoop(1, 0.1f);
    sample->RegionsLocked = true;
    sample->SetLoop(120000, 180000);
    sample->AddRegion("all", first, 4 * 48000 - 1);
    sample->AddRegion("slice", first, last);
    sample->AddRegion("inside", 100000, MarkerEnd);
    sample->AddRegion("behind", 170000, MarkerEnd);
    loop->AddMarkers(std::vector{0, 24000});
    const TWAVRegion sustain = sample->Loop;
    const TWAVRegions regions = sample->Regions;
    for (int i = 0; i < 3; i++) EXPECT_EQ(Replace(*sample, first, last, *loop, false, 2), last);
    EXPECT_TRUE(sample->Regions == regions);
    EXPECT_TRUE(sample->Loop == sustain);
    EXPECT_TRUE(sample->RegionsLocked);
}

// Each hit is played by the key that played the one before it there.
TEST(DrumStretch, NewSlicesTakeThePlaceOfLockedOnes) {
    const auto sample = MakeLoop(4, 0.5f);
    sample->RegionsLocked = true;
    sample->SetDownbeat(0);
    sample->AddMarkers(std::vector{0, 20000, 48000, 72000, 96000});
    for (int i = 1; i < sample->RegionCount(); i++) sample->Regions[size_t(i)].KeyNum = 70 + i;
    const struct {
        double Seconds;
        std::vector<int> Starts, Notes;
    } loops[] = {{2, {0, 0, 24000, 48000, 72000, 96000}, {60, 71, 72, 73, 74, 75}},
                 {1, {0, 0, 48000, 96000}, {60, 71, 72, 75}},
                 {2, {0, 0, 24000, 48000, 72000, 96000}, {60, 71, 72, 63, 64, 75}}};
    for (const auto& [seconds, starts, notes] : loops) {
        Replace(*sample, 0, 95999, *MakeLoop(seconds, 0.4f), true, 2 / seconds);
        std::vector<int> newStarts, newNotes;
        for (int i = 0; i < sample->RegionCount(); i++) {
            newStarts.push_back(sample->Regions[size_t(i)].SampleStart);
            newNotes.push_back(sample->GetRegionNote(i));
        }
        EXPECT_EQ(newStarts, starts);
        EXPECT_EQ(newNotes, notes);
    }
}

TEST(DrumStretch, ASustainLoopOfTheWholeSampleStaysOne) {
    const auto sample = MakeLoop(2, 0.5f), loop = MakeLoop(3, 0.1f);
    sample->SetLoop(0, sample->Length - 1);
    Replace(*sample, 0, sample->Length - 1, *loop);
    EXPECT_EQ(sample->Loop.SampleEnd, sample->Length - 1);
}

TEST(DrumStretch, TheDownbeatOfTheNewLoopCounts) {
    const auto sample = MakeLoop(4, 0.5f), loop = MakeLoop(4, 0.1f);
    sample->RegionsLocked = false;
    sample->SetDownbeat(0);
    loop->SetDownbeat(4000);
    Replace(*sample, 0, sample->Length - 1, *loop);
    EXPECT_EQ(sample->GetDownbeatPos(), 4000);
    EXPECT_EQ(sample->Regions[0].SampleStart, 0) << "the place";
}

TEST(DrumStretch, ADownbeatOutlivesTheLoopsThatAreTriedThere) {
    const auto sample = MakeLoop(4, 0.5f), loop = MakeLoop(1, 0.1f);
    sample->RegionsLocked = false;
    sample->SetDownbeat(48000);
    loop->AddMarkers(std::vector{0, 24000});
    for (const uint8_t kind : {rkDownbeat, rkBeat}) {
        for (TWAVRegion& region : loop->Regions) region.Kind = kind;
        Replace(*sample, 48000, 2 * 48000 - 1, *loop);
        EXPECT_EQ(sample->GetDownbeatPos(), 48000);
    }
}

TEST(DrumStretch, HitsAreFoundAndKeepTheirAttack) {
    const auto loop = MakeLoop(2, 0.5f);
    loop->RegionsLocked = false;
    loop->SetDownbeat(0);
    TDrumStretcher stretcher;
    stretcher.StretchFactor = 1.25;
    EXPECT_EQ(StretchDrums(*loop, 0, 95999, stretcher, loop.get()), 119999);
    ASSERT_EQ(loop->RegionCount(), 5);
    EXPECT_TRUE(loop->Regions[0].IsMarker()) << "the downbeat";
    EXPECT_EQ(loop->Regions[1].SampleStart, 0) << "the first slice";
    for (int hit = 1; hit < 4; hit++) {
        const int at = hit * 30000;
        EXPECT_LT(loop->GetPeak(at - 1000, at - 200), 0.05f) << hit;
        EXPECT_GT(loop->GetPeak(at, at + 400), 0.4f) << hit;
    }
}

struct DrumForm : TToolTest {
    std::unique_ptr<TMenuItem, TFreeComponent> Drop{Create<TMenuItem>(nullptr)};
    String File;
    bool Taken = false;

    DrumForm() {
        wchar_t folder[MAX_PATH] = {};
        GetTempPathW(MAX_PATH, folder);
        File = String(folder) + L"dropped loop.wav";
        Drop->OnClick = Bind<&DrumForm::DropFile>(this);
    }
    ~DrumForm() override { DeleteFileW(File.c_str()); }
    void DropFile(TObject*) {
        Taken = Editor.Drops->FitFile(File);
        Editor.Drops->FitDropped();
    }
    void Select(double from, double to) {
        Editor.SetSelection(Editor.View->SamplesToTime(from * 48000), Editor.View->SamplesToTime(to * 48000));
    }
    void DropWithTempo(bool isTyped) {  // 100, or as the dialog has it
        Steps steps = {[] { Click(L"ResetBtn"); }};
        if (isTyped) steps.insert(steps.end(), {[] { Click(L"TempoEdit"); }, [] { TypeText(L"100"); }});
        steps.push_back([] { TypeKey(VK_RETURN); });
        EXPECT_TRUE(UseTool(Drop.get(), steps));
    }
};

TEST_F(DrumForm, ATypedTempoRetimesTheLoop) {
    const auto loop = MakeLoop(2, 0.5f);
    loop->Tempo = 120;
    Editor.SetSample(loop.get());
    EXPECT_TRUE(UseTool(Editor.Menus->DLStretchMenu,
                        {[] { Click(L"ResetBtn"); }, [] { OpenPanel(L"TailPanel"); }, [] { Click(L"TempoEdit"); },
                         [] { TypeText(L"90"); }, [] { TypeKey(VK_RETURN); }}));
    Keep(L"drums");
    EXPECT_EQ(loop->Length, 128000);
    EXPECT_NEAR(loop->Tempo, 90, 1e-6);
    Editor.SetSample(nullptr);
}

// Four beats each.
TEST_F(DrumForm, TheTempoIsThatOfTheLoopThatIsThere) {
    for (const double known : {0.0, 160.0})
        for (const double typed : {0.0, 100.0}) {
            const auto old = MakeLoop(2, 0.5f), loop = MakeLoop(1.5, 0.5f);
            old->Tempo = 120;
            loop->Tempo = known;
            SaveWAVFile(*loop, File);
            Editor.SetSample(old.get());
            Editor.SelectFrames(0, old->Length - 1);
            DropWithTempo(typed > 0);
            const double tempo = typed > 0 ? typed : 120;
            EXPECT_NEAR(old->Length, 4 * 60 / tempo * 48000, 1) << known;
            EXPECT_NEAR(old->Tempo, tempo, 0.01) << known;
            Editor.SetSample(nullptr);
        }
}

TEST_F(DrumForm, ALongerLoopDoesntTakeTheOldTempo) {
    SaveWAVFile(*MakeLoop(3, 0.5f), File);
    for (const double typed : {0.0, 100.0}) {
        const auto old = MakeLoop(2, 0.5f);
        old->SetTempo(120, true);
        Editor.SetSample(old.get());
        Editor.SelectFrames(0, old->Length - 1);
        DropWithTempo(typed > 0);
        EXPECT_NEAR(old->Tempo, typed, 0.01);
        EXPECT_EQ(old->IsLoop, typed > 0);
        Editor.SetSample(nullptr);
    }
}

TEST_F(DrumForm, ADroppedLoopFitsTheSelection) {
    SaveWAVFile(*MakeLoop(1, 0.1f), File);
    Select(2, 4);
    const auto before = BytesOf(*Sample);
    EXPECT_TRUE(UseTool(Drop.get(), {[] { TypeKey(VK_ESCAPE); }}));
    EXPECT_EQ(BytesOf(*Sample), before);
    EXPECT_TRUE(UseTool(Drop.get(), {[] { Click(L"PrevBtn"); },
                                     [&] {
                                         ASSERT_TRUE(Preview);
                                         EXPECT_EQ(Preview->Length, 96000);
                                     },
                                     [] { TypeKey(VK_RETURN); }}));
    EXPECT_TRUE(Taken);
    EXPECT_EQ(Sample->Length, 480000);
    int first, last;
    EXPECT_TRUE(Editor.GetSelectionFrames(first, last));
    EXPECT_EQ(first, 96000);
    EXPECT_EQ(last, 4 * 48000 - 1);
    EXPECT_TRUE(std::equal(before.begin() + 4 * 48000 * 4, before.end(), BytesOf(*Sample).begin() + 4 * 48000 * 4));
}

TEST_F(DrumForm, AnUnreadableFileIsReportedAndReplacesNothing) {
    Select(2, 4);
    const auto before = BytesOf(*Sample);
    Drop->Click();
    EXPECT_FALSE(Taken);
    EXPECT_NE(Status.find(L"Error"), String::npos);
    EXPECT_EQ(BytesOf(*Sample), before);
}

}  // namespace
