/*
 * Drives the equalizer dialog through an editor with simulated clicks, drags and keys, then
 * measures what became of the sample. UseTool opens the dialog from a menu and runs a list of
 * steps while it is up, so whatever touches the form has to sit inside a step, and checks of the
 * result follow after the call. Step lists end with Return to apply, Escape to cancel, or
 * something that makes the form close by itself. The notch that several tests share is drawn by
 * the fixture and measured with clicks, whose spectrum is flat.
 */
#include "tools/EqualizerForm.h"

#include <cmath>
#include <complex>
#include <numbers>

#include "controls/buttons/QuickBtn.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorFolders.h"
#include "tools/ToolWindow.h"

namespace {

constexpr int Rate = 48000;

// Clicks, whose echo shows what the filter does to every frequency.
std::unique_ptr<TWAVSample> MakeClicks() {
    // One click in the middle of each second, at frames 24000, 72000, 120000 and 168000. A window
    // of one second then holds a single click, with half a second of room on both sides for the
    // filter's echo.
    auto sample = std::make_unique<TWAVSample>(2, sfFloat32, 4 * Rate, true);
    sample->SampleRate = sample->StoredRate = Rate;
    for (int i = Rate / 2; i < sample->Length; i += Rate)
        for (int c = 0; c < 2; c++) sample->SetSample(i, c, 0.5f);
    return sample;
}

// Takes one Fourier component of channel 0 over one second. A click of 0.5 gives 0.5 * 2 = 1 at
// whatever frequency is asked, so the result reads directly as the gain: 1 is untouched, 0 is
// removed. The magnitude drops the phase, so the click's place in the second doesn't matter.
double GainAt(const TWAVSample& sample, double frequency, int second) {
    std::complex<double> sum;
    for (int i = 0; i < Rate; i++)
        sum += double(sample.GetSample(second * Rate + i, 0)) *
               std::polar(2.0, -2 * std::numbers::pi * frequency * i / Rate);
    return std::abs(sum);
}

struct EqualizerForm : TToolTest {
    const std::unique_ptr<TWAVSample> Clicks = MakeClicks();

    EqualizerForm() {
        SetEditorDataFolder(ExtractFilePath(ParamStr(0)) + L"Data");
        Editor.SetSample(Clicks.get());
    }

    // Throws std::bad_cast if the open dialog is a different one.
    static TMEEQToolForm& Form() { return dynamic_cast<TMEEQToolForm&>(Dialog()); }
    // Where the curve has a frequency and a level.
    static TPoint At(double frequency, double level) {
        TMEnvEditor& curve = *Form().EnvEditor;
        const double position = static_cast<TMEQMap*>(curve.Envelope)->PositionOf(frequency);
        return curve.EnvVisual->ClientToScreen({curve.View->TimeToPixel(position), curve.View->LevelToPixel(level)});
    }
    static void Press(TControl& button) {
        const TPoint p = CenterOf(button);
        ClickAt(p.X, p.Y);
    }
    // Returns a step instead of clicking at once, since the curve has no pixels before the dialog
    // is up. Level 0.5 leaves the sound unchanged, so a new point doesn't bend the curve yet.
    static TModalScript::TStep AddPoint(double frequency) {
        return [=] {
            const TPoint p = At(frequency, 0.5);
            ClickAt(p.X, p.Y, TButton::Right);
        };
    }
    // Points by hand, and the middle one dragged down.
    static Steps DrawNotch() {
        // The end point at 0 Hz comes first, so the 1000 Hz point has index 2, which a later test
        // relies on. Its neighbours at 800 and 1250 Hz stay at 0.5 and hold the cut between them.
        return {[] { Click(L"ResetBtn"); },
                [] { Press(*Form().EnvEditor->StepBtn); },
                [] { Press(*Form().EnvEditor->SnapBtn); },
                AddPoint(800),
                AddPoint(1000),
                AddPoint(1250),
                [] { DragMouse(At(1000, 0.5), At(1000, 0)); }};
    }
};

TEST_F(EqualizerForm, ANotchDrawnWithTheMouseSitsWhereItIsSeen) {
    const auto before = BytesOf(*Clicks);
    // Selects seconds 1 and 2, so the click in second 0 lies outside and has to keep its gain.
    Editor.SetSelection(Editor.View->SamplesToTime(Rate), Editor.View->SamplesToTime(3 * Rate));
    Steps steps = DrawNotch();
    steps.push_back([] {
        if (!getenv("TOOL_PICTURES")) return;
        Form().Name = L"MEEQToolForm notch";
        TakePicture();
    });
    steps.push_back([] { TypeKey(VK_RETURN); });
    EXPECT_TRUE(UseTool(Editor.Menus->EqualizeMenu, std::move(steps)));
    Keep(L"equalize");

    // If no gain fell below 1, deepest would stay 0 and miss 1000, so a filter that does nothing
    // can't pass.
    double deepest = 0, least = 1;
    for (double f = 500; f < 2000; f += 2)
        if (const double gain = GainAt(*Clicks, f, 1); gain < least) least = gain, deepest = f;
    // 48000 / 2048 is about 23.4 Hz, so the deepest frequency may lie between about 976.6 and
    // 1023.4 Hz. The mouse works in pixels, so an exact 1000 can't be expected.
    constexpr double bin = Rate / 2048.0;  // of the spectrum behind the curve
    EXPECT_NEAR(deepest, 1000, bin);
    EXPECT_LT(least, 0.1);
    EXPECT_NEAR(GainAt(*Clicks, 2000, 1), 1, 1e-3);
    EXPECT_NEAR(GainAt(*Clicks, 1000, 0), 1, 1e-6) << "outside of the selection";
    Editor.Undo->Undo();
    EXPECT_EQ(BytesOf(*Clicks), before);
}

TEST_F(EqualizerForm, PreviewAndCancelLeaveTheSampleAlone) {
    const auto before = BytesOf(*Clicks);
    Steps steps = DrawNotch();
    steps.push_back([] { TypeKey(VK_SPACE); });
    // The preview has to carry the notch, while the comparison after the dialog shows that Clicks
    // itself was not filtered. The assertion leaves the step before an absent preview would be
    // read.
    steps.push_back([&] {
        ASSERT_TRUE(Preview);
        EXPECT_LT(GainAt(*Preview, 1000, 1), 0.1);
    });
    steps.push_back([] { TypeKey(VK_ESCAPE); });
    EXPECT_TRUE(UseTool(Editor.Menus->EqualizeMenu, std::move(steps)));
    EXPECT_EQ(BytesOf(*Clicks), before);
}

TEST_F(EqualizerForm, TheCurveIsThereAgainOnAnotherAxis) {
    // Fetches the envelope anew on each call, because this test opens the dialog twice.
    const auto points = [] { return dynamic_cast<const TMEQMap*>(Form().EnvEditor->Envelope); };
    const auto frequencyOf = [=](int point) { return points()->FrequencyAt(points()->PointTime(point)); };
    double notch = 0;
    Steps steps = DrawNotch();
    steps.push_back([&] {
        // Read back rather than taken as 1000, since the mouse may have missed it by part of a
        // pixel.
        notch = frequencyOf(2);
        Set(L"ScaleWheel", 0);
        EXPECT_NEAR(frequencyOf(2), notch, 1e-6);
        TypeKey('Z', VK_CONTROL);  // from before the drag, on the new axis
    });
    steps.push_back([&] {
        // The undo state was recorded on the axis before the wheel moved. The drag went straight
        // down, so taking it back restores the level 0.5 and has to leave the frequency alone.
        EXPECT_NEAR(frequencyOf(2), notch, 1e-6);
        EXPECT_EQ(points()->Points[2].Value, 0.5f);
        EXPECT_NE(Form().EnvEditor->View->ValueText(axTime, points()->PositionOf(440)).find(L"A4 / 440Hz"),
                  String::npos);
    });
    steps.push_back([] { TypeKey(VK_ESCAPE); });
    EXPECT_TRUE(UseTool(Editor.Menus->EqualizeMenu, std::move(steps)));
    // Doubling the rate moves the upper end of the axis from 24 to 48 kHz. The curve from the
    // cancelled dialog has to come back at its frequency, not at its old position.
    Clicks->SampleRate = Clicks->StoredRate = 96000;
    EXPECT_TRUE(UseTool(Editor.Menus->EqualizeMenu,
                        {[&] { EXPECT_NEAR(frequencyOf(2), notch, 1e-6); }, [] { TypeKey(VK_ESCAPE); }}));
}

TEST_F(EqualizerForm, UnharmonicsAreFilteredByTheMiddleNote) {
    Clicks->RootNote = 60;
    const auto filter = [](int width) { return [=] { Form().OptionsMenu->Items()->Items(width + 1)->Click(); }; };
    EXPECT_TRUE(
        UseTool(Editor.Menus->EqualizeMenu, {filter(1), [&] { EXPECT_GT(Form().EnvEditor->Envelope->Count(), 100); },
                                             [&] {  // a note that the sample can't hold
                                                 // With note 60 at 523 Hz, note 140 is 80 semitones
                                                 // higher, about 53 kHz, beyond the 24 kHz that this
                                                 // sample can hold. The harmonics of the earlier note
                                                 // must not stay behind: the curve falls back to two
                                                 // end points, and the status has a message.
                                                 Clicks->RootNote = 140;
                                                 filter(1)();
                                                 EXPECT_EQ(Form().EnvEditor->Envelope->Count(), 2);
                                                 EXPECT_EQ(Form().EnvEditor->Envelope->Points[0].Value, 0.5f);
                                                 EXPECT_FALSE(Status.empty());
                                             },
                                             [] { TypeKey(VK_ESCAPE); }}));
}

TEST_F(EqualizerForm, OpensAgainInSightAndAsLargeAsItWas) {
    const TTestSettings settings(Editor);
    // Escape in all of the runs shows that the window's place is remembered even when the tool is
    // cancelled.
    const TModalScript::TStep cancel = [] { TypeKey(VK_ESCAPE); };
    const TRect screen = Screen->WorkAreaRect();
    const auto use = [&](const TModalScript::TStep& step) {
        EXPECT_TRUE(UseTool(Editor.Menus->EqualizeMenu, {step, [] {}, cancel}));
    };
    const auto expectAt = [&](const TRect& place) { use([=] { EXPECT_EQ(Form().BoundsRect(), place); }); };
    TRect place;
    use([&] {
        Form().SetBounds(100, 120, Form().Width() + 50, Form().Height() + 40);
        EXPECT_EQ(Form().MixWheel->Height(), Form().EnvEditor->EnvVisual->Height() + 2 * Form().Metrics().Scale(4))
            << "as high as the curve";
        // Noted before maximizing, so the next opening has to return to the enlarged size and not
        // to the full screen.
        place = Form().BoundsRect();
        Form().SetMaximized(true);
    });
    expectAt(place);
    // Leaves 40 by 20 pixels in sight. The next opening has to push the window back into the work
    // area with its size kept, so its right and bottom edges meet those of the screen.
    use([&] { Form().SetBounds(screen.Right - 40, screen.Bottom - 20, Form().Width(), Form().Height()); });
    expectAt({screen.Right - place.Width(), screen.Bottom - place.Height(), screen.Right, screen.Bottom});
    {  // of a monitor that is gone, and was larger
        TRegIniFile ini(TTestSettings::Key);
        ini.WriteInteger(L"Tools\\MEEQToolForm", L"Left", -9000);
        ini.WriteInteger(L"Tools\\MEEQToolForm", L"Width", 4000);
    }
    use([&] {
        EXPECT_EQ(Form().Left(), screen.Left);
        EXPECT_LE(Form().Width(), screen.Width());
    });
}

TEST_F(EqualizerForm, ClosesWhenTheHostTakesTheSampleAway) {
    EXPECT_TRUE(UseTool(Editor.Menus->EqualizeMenu, {[&] {
                            // No step closes the dialog; it has to go by itself once the sample is
                            // gone. The wheel and the repaint come after that in the same step, so
                            // the form has to bear them without a sample.
                            Editor.SetSample(nullptr);
                            Set(L"ScaleWheel", 100);
                            Dialog().Invalidate();
                        }}));
}

// The clip above 1 kHz over the rest of the sample.
TEST_F(EqualizerForm, TheSpectralPasteMixesByTheDrawnMask) {
    const auto tones = [](double frequency) {
        auto sample = std::make_unique<TWAVSample>(1, sfFloat32, 2 * Rate, true);
        sample->SampleRate = sample->StoredRate = Rate;
        sample->GenerateTone(0, sample->Length - 1, frequency, 0, 0.25f);
        return sample;
    };
    const auto high = tones(4000), low = tones(250);
    CopyToClipboard(*high, 0, high->Length - 1);
    Editor.SetSample(low.get());
    Editor.Commands->EditMenuClick(nullptr);
    EXPECT_TRUE(Editor.Menus->WSMPasteMenu->Enabled());
    EXPECT_TRUE(UseTool(Editor.Menus->WSMPasteMenu, {[] { EXPECT_FALSE(Find(L"PrevBtn").Visible()); },
                                                     [] {  // all of the high ones, none of the low ones
                                                         TMEnvEditor& curve = *Form().EnvEditor;
                                                         TMEQMap& map = static_cast<TMEQMap&>(*curve.Envelope);
                                                         // Lives to the end of the step, so the changes to
                                                         // the points below lie within one edit.
                                                         const TEditorEdit edit(curve, MEUpdate_Points);
                                                         // The mask is 0 up to 900 Hz, rises to 1 at 1100 Hz
                                                         // and stays there.
                                                         map.Points.front().Value = 0;
                                                         map.Points.back().Value = 1;
                                                         map.InsertPoint(map.PositionOf(900), 0, 0);
                                                         map.InsertPoint(map.PositionOf(1100), 1, 0);
                                                     },
                                                     [] { TypeKey(VK_RETURN); }}));
    Keep(L"spectral");
    // low was changed in place, so its old sound is made again. The mask keeps 250 Hz from the
    // sample and 4000 Hz from the clip, so the result has to be the plain sum of both tones.
    const auto kept = tones(250);
    float worst = 0;
    for (int i = Rate / 2; i < Rate; i++)
        worst = std::max(worst, std::fabs(low->GetSample(i, 0) - high->GetSample(i, 0) - kept->GetSample(i, 0)));
    EXPECT_LT(worst, 1e-3f);
    EXPECT_EQ(low->Length, 2 * Rate);
    // low is destroyed at the end of the test, before the fixture's editor, which has to let go of
    // it first.
    Editor.SetSample(nullptr);
}

}  // namespace
