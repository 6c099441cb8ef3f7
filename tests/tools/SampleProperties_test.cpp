#include "tools/SampleProperties.h"

#include <limits>

#include "analysis/Signals.h"
#include "controls/keyboard/QuickMIDIKb.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickMemo.h"
#include "controls/VectorPanel.h"
#include "formats/WAVFiles.h"
#include "tools/ToolWindow.h"

namespace {

TEST(SampleProperties, TempoAndLengthFollowEachOther) {
    TWAVSample sample(1, sfFloat32, 1, true);
    sample.SampleRate = 48000;
    EXPECT_EQ(TempoToBeats(sample, 48000, 120), 2);
    EXPECT_EQ(TempoToBeats(sample, 48000, 0), 0) << "no tempo, no beats";
    EXPECT_EQ(BeatsToTempo(sample, 48000, 2), 120);

    const struct {
        double Seconds;
        int Beats;
    } loops[] = {{1, 2}, {20, 40}, {200, 256}, {0.2, 0}, {0, 0}};
    for (const auto& loop : loops) EXPECT_EQ(EstimateBeats(sample, loop.Seconds * 48000, 120), loop.Beats);

    constexpr double endless = std::numeric_limits<double>::infinity();
    const struct {
        double Tempo, Lowest, Result;
    } limits[] = {{45, 50, 90}, {45, 100, 180}, {400, 75, 100}, {1, 50, 1}, {endless, 50, endless}};
    for (const auto& l : limits) EXPECT_EQ(LimitTempo(l.Tempo, l.Lowest), l.Result);
}

TEST(SampleProperties, TuningIsSplitIntoNoteAndCents) {
    EXPECT_EQ(RoundTuning({60, 160}).Note, 62);
    EXPECT_EQ(RoundTuning({127, 160}).Note, 127);
    EXPECT_EQ(RoundTuning({60, 1e300}).Note, 127);
    EXPECT_EQ(TuningOfPitch(59.97).Note, 59);
    EXPECT_EQ(TuningOfPitch(59.97).Cents, 97);
}

TEST(SampleProperties, ARateThatNoFileCanHaveIsNotTaken) {
    TWAVSample sample(1, sfFloat32, 100, true);
    for (const double rate : {44.1, 0.0, -1.0, 1e12, double(NAN)}) {
        TSampleProperties properties;
        properties.Rate = rate;
        SetProperties(sample, properties);
        EXPECT_EQ(sample.SampleRate, 44100);
    }
}

TEST(SampleProperties, WhatIsSetComesBackFromAFile) {
    const struct {
        double Cents;
        int Note;
        double Stored;
    } tunings[] = {{12.3, 60, 12.3}, {250, 62, 50}, {-250, 58, -50}, {1e300, 127, std::fmod(1e300, 100)}};
    for (const auto& tuning : tunings)
        for (const double tempo : {0.0, 133.7}) {
            TWAVSample sample(1, sfFloat32, 50000, true), loaded;
            TSampleProperties properties;
            properties.Channels = 1;
            properties.IsLoop = true;
            SetProperties(sample, properties);  // no tempo, and then one
            properties.FineTune = tuning.Cents;
            properties.Tempo = tempo;
            SetProperties(sample, properties);
            EXPECT_EQ(sample.RootNote, tuning.Note);
            EXPECT_EQ(sample.FineTune, tuning.Stored);
            TMemoryStream file;
            SaveWAVToStream(sample, file, 0, sample.Length - 1, 0, wmStored);
            ASSERT_EQ(LoadWAVFromMemory(loaded, file.Contents()), lrOk);
            EXPECT_EQ(loaded.Tempo, tempo);
            EXPECT_EQ(loaded.IsLoop, tempo > 0);
            EXPECT_DOUBLE_EQ(loaded.RootNote * 100 + loaded.FineTune, sample.RootNote * 100 + sample.FineTune);
        }
}

struct PropertiesForm : TToolTest {
    static void TypeInto(const wchar_t* name, const std::wstring& text) {
        Find<TQuickCustomMemo>(name).SetFocus();
        TypeKey('A', VK_CONTROL);
        TypeText(text);
    }
    static String TextOf(const wchar_t* name) { return Find<TQuickCustomMemo>(name).Text(); }
};

TEST_F(PropertiesForm, WhatIsTypedIsWhatTheSampleGets) {
    const auto before = BytesOf(*Sample);
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu,
                        {[] { TypeInto(L"NameEdit", L"Hall"); }, [] { TypeInto(L"InfoEdit", L"at night"); },
                         [] { TypeKey(VK_RETURN); },  // a new line, not the end
                         [] { TypeText(L"alone"); }, [] { TypeInto(L"SmpRateEdit", L"24 000"); },
                         [] { Click(L"ResampleBox"); }, [] { TypeInto(L"TempoEdit", L"3.2"); },
                         [] {
                             EXPECT_EQ(TextOf(L"NumBeatsEdit"), L"0.533");
                             TypeInto(L"TempoEdit", L"60");
                         },
                         [] {
                             EXPECT_EQ(TextOf(L"NumBeatsEdit"), L"10");
                             TypeInto(L"FineTuneEdit", L"-12.5");
                         },
                         [] { TypeKey(VK_RETURN); }}));
    EXPECT_EQ(Sample->Title, L"Hall");
    EXPECT_EQ(Sample->Comment, L"at night\r\nalone");
    EXPECT_EQ(Sample->SampleRate, 24000);
    EXPECT_EQ(Sample->Length, 240000);
    EXPECT_EQ(Sample->Tempo, 60);
    EXPECT_EQ(Sample->FineTune, -12.5);
    Editor.Undo->Undo();
    EXPECT_EQ(BytesOf(*Sample), before);
    EXPECT_EQ(Sample->SampleRate, 48000);
    EXPECT_EQ(Sample->Title, L"");
}

TEST_F(PropertiesForm, ARetypedRateIsStillResampledTo) {
    Sample->FineTune = 30;
    EXPECT_TRUE(
        UseTool(Editor.Menus->WAVPropMenu,
                {[] { TypeInto(L"SmpRateEdit", L"44100"); }, [] { Click(L"ResampleBox"); },
                 [] { TypeInto(L"SmpRateEdit", L"48000"); },  // what it has
                 [] { TypeInto(L"SmpRateEdit", L"24,000"); }, [] { Click(L"PitchDefBtn"); }, [] { Click(L"OkBtn"); }}));
    EXPECT_EQ(Sample->Length, 240000);
    EXPECT_EQ(Sample->FineTune, 0);
}

TEST_F(PropertiesForm, TextsThatNobodyTouchedStay) {
    Sample->Title = L"two\nlines";
    Sample->Comment = L"one\r\ntwo\nthree\r\n";
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu, {[] { Click(L"OkBtn"); }}));
    EXPECT_EQ(Sample->Title, L"two\nlines");
    EXPECT_EQ(Sample->Comment, L"one\r\ntwo\nthree\r\n");
}

// A project still refers to the missing file then.
TEST_F(PropertiesForm, ALookAtThemChangesNothing) {
    Sample->SetTempo(100 / 3.0, true);
    Sample->FineTune = 100 / 7.0;
    Sample->SampleRate = 480 / 1.001;
    Editor.SetOrigin({.MissingFile = L"C:\\hall.wav"});
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu, {[] { Click(L"ResampleBox"); }, [] { Click(L"OkBtn"); }}));
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu,
                        {[] { TypeInto(L"SmpRateEdit", L"0"); }, [] { Click(L"OkBtn"); }}));  // no rate
    EXPECT_TRUE(Editor.Origin().StandsIn());
    EXPECT_EQ(Editor.Undo->UndoCount(), 1);
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu, {[] { TypeInto(L"NameEdit", L"Hall"); }, [] { Click(L"OkBtn"); }}));
    EXPECT_FALSE(Editor.Origin().StandsIn());
    EXPECT_EQ(Sample->Tempo, 100 / 3.0) << "all its digits";
    EXPECT_EQ(Sample->FineTune, 100 / 7.0);
    EXPECT_EQ(Sample->SampleRate, 480 / 1.001);
    EXPECT_FALSE(Status.starts_with(L"Resampling"));
}

// Escape is typed before, as a user would while the window is busy.
TEST_F(PropertiesForm, EscapeStopsADetection) {
    Sample->GenerateTone(0, Sample->Length - 1, 440, 0, 0.5f);
    const auto escape = [] { PostMessageW(Dialog().WindowHandle(), WM_KEYDOWN, VK_ESCAPE, 0); };
    const auto press = [](const wchar_t* name) { Find<TCustomQuickBtn>(name).Click(); };
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu, {[&] {
                                                        escape();
                                                        press(L"PitchDetectBtn");
                                                        EXPECT_EQ(Find<TCustomSelector>(L"MiddleNoteSel").Value(), 60);
                                                    },
                                                    [] { Click(L"OkBtn"); }}))
        << "it doesn't reach the dialog";
    const int steps = Editor.Undo->UndoCount();
    for (const auto detect : {&TEditorRegions::PitchSliceMenuClick, &TEditorRegions::BeatDetectMenuClick,
                              &TEditorRegions::AutoRoughMenuClick}) {
        PostMessageW(Form->WindowHandle(), WM_KEYDOWN, VK_ESCAPE, 0);
        (Editor.Regions.get()->*detect)(Editor.Menus->WAVPropMenu);
        EXPECT_EQ(Editor.Undo->UndoCount(), steps);
    }
}

TEST_F(PropertiesForm, TheButtonsAreInReachOnASmallScreen) {
    const TDispMetrics usual = PopupMetrics;
    PopupMetrics.SetPPI(4 * 96, usual.TruePPI);
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu, {[] {
                            EXPECT_LE(Dialog().Height(), Screen->WorkAreaRect().Height());
                            EXPECT_GT(Dialog().Height(), Screen->WorkAreaRect().Height() / 2);
                            Click(L"OkBtn");
                        }}));
    PopupMetrics = usual;
}

TEST_F(PropertiesForm, EscapeInTheCommentCancels) {
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu, {[] { TypeInto(L"InfoEdit", L"x"); }, [] { TypeKey(VK_ESCAPE); }}));
    EXPECT_EQ(Sample->Comment, L"");
    EXPECT_EQ(Editor.Undo->UndoCount(), 1);
}

TEST_F(PropertiesForm, DetectionFillsTheFields) {
    Sample->GenerateTone(0, Sample->Length - 1, 440, 0, 0.5f);
    Editor.SetSelection(Editor.View->SamplesToTime(0), Editor.View->SamplesToTime(48000));
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu, {[] { Click(L"PitchDetectBtn"); },
                                                    [] {
                                                        const int note =
                                                            Find<TCustomSelector>(L"MiddleNoteSel").Value();
                                                        const double cents = StrToFloatDef(TextOf(L"FineTuneEdit"), 0);
                                                        EXPECT_NEAR(note * 100 + cents, 5700, 5);
                                                        Click(L"BPMDetectBtn");
                                                    },
                                                    [] { TypeKey(VK_DOWN); }, [] { TypeKey(VK_RETURN); },
                                                    [] {
                                                        EXPECT_EQ(TextOf(L"NumBeatsEdit"), L"2");
                                                        EXPECT_EQ(TextOf(L"TempoEdit"), L"120");
                                                        TypeKey(VK_ESCAPE);
                                                    }}));
}

TEST_F(PropertiesForm, AClickOnTheKeyboardMeansTheKeyThatIsSeen) {
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu,
                        {[] { Find<TVectorPanel>(L"KBInnerBox").Scroller(0)->ScrollTo(90, true, 0); }, [] {},
                         [] {  // what the screen shows is what painting anew would
                             auto& box = Find<TVectorPanel>(L"KBInnerBox");
                             const TPoint corner = box.ClientToScreen({0, 0});
                             TDIB picture(box.Width(), box.Height(), 32, false);
                             PaintWinControlToDIB(&box, picture, 0, 0);
                             for (int x = 4; x < box.Width() - 4; x += 3)
                                 EXPECT_EQ(ScreenPixel(corner.X + x, corner.Y + 50), picture.GetPixel(x, 50) & 0xFFFFFF)
                                     << x;
                             TypeKey(VK_ESCAPE);
                         }}));
}

TEST_F(PropertiesForm, TheRangeTakesTheKeysThatAreClicked) {
    EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu,
                        {[] {  // it opens scrolled to the middle note
                            auto& keys = Find<TQuickVectorMIDIKb>(L"MIDIKb");
                            auto& box = Find<TVectorPanel>(L"KBInnerBox");
                            for (const int x : {60, 3, box.Width() / 2, box.Width() - 3}) {
                                int velocity;
                                const int note = keys.NoteAt(x - keys.Left(), keys.GutterSize + 1, velocity);
                                const TPoint p = box.ClientToScreen({x, 4});
                                ClickAt(p.X, p.Y);
                                for (int i = 0; i < 20; i++) Sleep(20), Application->ProcessMessages();
                                EXPECT_EQ(Find<TCustomSelector>(L"LowNoteSel").Value(), note) << x;
                            }
                            TypeKey(VK_ESCAPE);
                        }}));
}

// Times are beats of the tempo: with a new one, what was selected, shown and drawn has to stay at its audio.
TEST_F(PropertiesForm, ADetectedTempoMovesNothing) {
    Editor.SetSample(nullptr);
    TWAVSample clicks(1, sfFloat32, 20 * 44100, true);
    AddClicks(clicks, 93.5);
    Editor.SetSample(&clicks);
    TVolMap& lane = Editor.AmpMaps.Map(1);
    const auto expectPlaces = [&](double tempo) {
        int first, last;
        EXPECT_TRUE(Editor.GetSelectionFrames(first, last));
        EXPECT_EQ(first, 123456);
        EXPECT_EQ(last, 234567);
        EXPECT_NEAR(Editor.View->TimeToSamples(lane.PointTime(1)), 200000, 0.01);
        EXPECT_NEAR(Editor.View->TimeToSamples(Editor.TimeScroller->Position()), 100000, 1);
        EXPECT_NEAR(clicks.Tempo, tempo, 0.05);
        EXPECT_EQ(Editor.View->Axes[axTime].ValueFormat,
                  tempo ? TValueFormat::BarBeatTick : TValueFormat::Milliseconds);
    };
    const auto detectInDialog = [&](int item) {
        Steps steps = {[] { Click(L"BPMDetectBtn"); }};
        for (int i = 0; i <= item; i++) steps.push_back([] { TypeKey(VK_DOWN); });
        steps.push_back([] { TypeKey(VK_RETURN); });
        steps.push_back([] { TypeKey(VK_ESCAPE); });
        EXPECT_TRUE(UseTool(Editor.Menus->WAVPropMenu, std::move(steps)));
    };
    const std::function<void()> detections[] = {[&] { Editor.Regions->BeatDetectMenuClick(nullptr); },
                                                [&] { detectInDialog(1); }, [&] { detectInDialog(2); }};
    for (const auto& detect : detections) {
        lane.ClearPoints();
        for (const int frame : {0, 200000, clicks.Length})
            lane.AddPointAtTime(Editor.View->SamplesToTime(frame), frame == 200000 ? 1 : 0.5, 0);
        lane.Prepare();
        Editor.SelectFrames(123456, 234567);
        Editor.View->ZoomTo(Editor.View->SamplesToTime(100000), Editor.View->SamplesToTime(300000));
        expectPlaces(0);
        detect();
        expectPlaces(93.5);
        Editor.Undo->Undo();
        expectPlaces(0);
        Editor.Undo->Undo();
        expectPlaces(93.5);
        Editor.Undo->Undo();
    }
    Editor.SetSample(nullptr);
}

}  // namespace
