/*
 * Checks the mixing of Amp on a few frames, and then the dialog around it. The dialog tests hand
 * UseTool a list of steps that work the open window with keys, clicks and set values, and
 * afterwards compare the sample with a copy of its bytes taken before. Between them they cover
 * preview, accepting with undo, cancelling, remembered values, a sample without audio, and a
 * dialog that is closed from outside.
 */
#include "tools/Amp.h"

#include <cmath>

#include "tools/ToolWindow.h"

namespace {

TEST(Amp, MixesTheChannelsAsTheSlidersSay) {
    // Mono is the mean of both sides, (0.25 + 0.125) / 2 = 0.1875. Twice as wide keeps that mean
    // and doubles each side's distance from it, 0.0625, to 0.125, which gives 0.3125 and 0.0625.
    // The 12 dB are a factor of 4.
    const struct {
        const char* What;
        TAmpSettings Settings;
        float Left, Right;  // of a frame 0.25, 0.125
    } cases[] = {
        {"nothing is set", {}, 0.25f, 0.125f},
        {"the polarity is turned round", {.Volume = VolumeSliderGain(-1)}, -0.25f, -0.125f},
        {"silence", {.Volume = VolumeSliderGain(0)}, 0, 0},
        {"the left side is 12 dB louder", {.LeftVolume = VolumeSliderGain(2)}, 1, 0.125f},
        {"mono", {.Separation = 1}, 0.1875f, 0.1875f},
        {"twice as wide", {.Separation = -1}, 0.3125f, 0.0625f},
    };
    for (const auto& c : cases) {
        TWAVSample sample(2, sfFloat32, 3, true);
        for (int i = 0; i < 3; i++) sample.SetSample(i, 0, 0.25f), sample.SetSample(i, 1, 0.125f);
        // The range is the middle frame alone, so that the checks of frames 0 and 2 catch a change
        // that reaches beyond either end.
        Amp(sample, 1, 1, c.Settings);
        EXPECT_NEAR(sample.GetSample(1, 0), c.Left, 1e-6) << c.What;
        EXPECT_NEAR(sample.GetSample(1, 1), c.Right, 1e-6) << c.What;
        EXPECT_EQ(sample.GetSample(0, 0), 0.25f) << c.What;
        EXPECT_EQ(sample.GetSample(2, 1), 0.125f) << c.What;
    }
}

// Four tones: in the left channel, in the right one, in both, and in both with opposite signs.
std::unique_ptr<TWAVSample> MakeFourTones() {
    // Two seconds, so that a test can select the second one and see that the first stays
    // untouched.
    auto sample = std::make_unique<TWAVSample>(2, sfFloat32, 96000, true);
    sample->SampleRate = sample->StoredRate = 48000;
    const auto tone = [](int i, double f) { return 0.1f * float(std::sin(6.283185307179586 * f * i / 48000)); };
    for (int i = 0; i < sample->Length; i++) {
        const float both = tone(i, 1500), opposite = tone(i, 3000);
        sample->SetSample(i, 0, tone(i, 500) + both + opposite);
        sample->SetSample(i, 1, tone(i, 1000) + both - opposite);
    }
    return sample;
}

struct AmpForm : TToolTest {};

TEST_F(AmpForm, PreviewAndCancelLeaveTheSampleAlone) {
    const auto before = BytesOf(*Sample);
    const int steps = Editor.Undo->UndoCount();
    EXPECT_TRUE(UseTool(Editor.Menus->AmpMenu, {[] { Set(L"VolWheel", 512); }, [] { Click(L"PrevBtn"); },
                                                [&] {
                                                    ASSERT_TRUE(Preview);
                                                    EXPECT_EQ(Preview->Length, 5 * 48000);
                                                    // The wheel at 512 stands for a factor of 4. The
                                                    // result, 1.96, also shows that the preview is not
                                                    // clipped at 1.
                                                    EXPECT_NEAR(Preview->GetSample(99, 0), 0.49f * 4, 1e-3);
                                                },
                                                [] { TypeKey(VK_ESCAPE); }}));
    EXPECT_FALSE(Preview) << "it is still playing";
    EXPECT_EQ(BytesOf(*Sample), before);
    EXPECT_EQ(Editor.Undo->UndoCount(), steps);
    EXPECT_GT(Stops, 0);
}

TEST_F(AmpForm, AcceptChangesTheSelectionAndOneUndoBringsItBack) {
    const auto tones = MakeFourTones();
    Editor.SetSample(tones.get());
    const auto before = BytesOf(*tones);
    Editor.SetSelection(Editor.View->SamplesToTime(48000), Editor.View->SamplesToTime(96000));
    EXPECT_TRUE(
        UseTool(Editor.Menus->AmpMenu, {[] { Click(L"ResetBtn"); },
                                        [] {
                                            const TPoint p = CenterOf(Find(L"LVolWheel"));
                                            MoveMouse(p.X, p.Y);
                                            PressMouse();
                                        },
                                        [] {
                                            const TPoint p = Mouse->CursorPos();
                                            // The status has to show 12.0 after this: a factor of
                                            // 4 is 20 * log10(4) = 12.04 dB.
                                            MoveMouse(p.X + 600, p.Y);  // all the way up
                                        },
                                        [] { ReleaseMouse(); }, [&] { EXPECT_NE(Status.find(L"12.0"), String::npos); },
                                        [] { Set(L"SSWheel", 256); }, [] { TypeKey(VK_RETURN); }}));
    Keep(L"amp");
    // A frame has two channels of 4 bytes, so these are the 48000 frames before the selection.
    EXPECT_TRUE(std::equal(before.begin(), before.begin() + 48000 * 8, BytesOf(*tones).begin()));
    for (int i = 48100; i < 48200; i++)
        EXPECT_NEAR(tones->GetSample(i, 0), 4 * tones->GetSample(i, 1), 1e-5) << "mono, and 12 dB louder on the left";
    Editor.Undo->Undo();
    EXPECT_EQ(BytesOf(*tones), before);
    // The editor has only a plain pointer to the sample, which is destroyed when this test
    // returns.
    Editor.SetSample(nullptr);
}

TEST_F(AmpForm, OnlyAcceptedValuesComeBack) {
    const TTestSettings settings(Editor);
    const auto use = [&](int value, int end) {
        int old = 0;
        EXPECT_TRUE(UseTool(Editor.Menus->AmpMenu, {[&] {
                                                        old = Find<TCustomSelector>(L"VolWheel").Value();
                                                        Set(L"VolWheel", value);
                                                    },
                                                    [end] { TypeKey(end); }}));
        return old;
    };
    // The first call finds 256 and accepts 100. The second finds that 100 and cancels 200, so the
    // third has to find 100 again and not 200.
    EXPECT_EQ(use(100, VK_RETURN), 256);
    EXPECT_EQ(use(200, VK_ESCAPE), 100);
    EXPECT_EQ(use(300, VK_ESCAPE), 100);
}

TEST_F(AmpForm, WithoutAudioNothingHappens) {
    TWAVSample empty;
    Editor.SetSample(&empty);
    // Clears what setting the sample may have counted, so that the check below sees the menu click
    // alone.
    Stops = 0;
    Editor.Menus->AmpMenu->Click();
    EXPECT_EQ(Stops, 0);
}

TEST_F(AmpForm, ClosesWhenTheHostTakesTheEditorAway) {
    const auto before = BytesOf(*Sample);
    EXPECT_TRUE(UseTool(Editor.Menus->AmpMenu, {[&] {
                            // The dialog is already told to accept when its sample goes away; even
                            // so, nothing may be applied to it.
                            Dialog().ModalResult = mrOk;
                            Editor.SetSample(nullptr);
                        }}));
    EXPECT_EQ(BytesOf(*Sample), before);
    // The step above took the sample from the editor, and the two ways of closing below need an
    // open dialog again.
    Editor.SetSample(Sample.get());
    EXPECT_TRUE(UseTool(Editor.Menus->AmpMenu, {[&] { EndNestedLoops(Editor); }}));
    EXPECT_TRUE(UseTool(Editor.Menus->AmpMenu, {[&] { DestroyWindow(Dialog().WindowHandle()); }}));
    EXPECT_EQ(BytesOf(*Sample), before);
}

}  // namespace
