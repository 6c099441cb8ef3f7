// Vector sliders: where their parts lie, and how the mouse moves them.
#include "controls/sliders/VectorSlider.h"

#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

// Tests sliders both as bare geometry, where MeasureSlider turns a TSliderLook into positions with
// no window, and on a form under a real mouse. The form holds a lying, an upright and a marked
// slider with values up to 1000, and is built anew for each test that uses it. Releases counts how
// often the first two report the end of a press, which has to be once.
class TSliderForm : public TForm {
public:
    TVectorSlider *Lying = nullptr, *Upright = nullptr, *Marked = nullptr;
    int Releases = 0;
    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(300, 300, 400, 250);
        Lying = Make<TVectorSlider>(this, L"Lying", {10, 10, 200, 24});
        Lying->Orientation = trHorizontal;
        Upright = Make<TVectorSlider>(this, L"Upright", {250, 10, 30, 200});
        for (TVectorSlider* slider : {Lying, Upright}) {
            slider->SetMax(1000);
            slider->OnRelease = Bind<&TSliderForm::Release>(this);
        }
        Marked = Make<TVectorSlider>(this, L"Marked", {300, 10, 30, 200});
        Marked->SetMax(1000);
        Marked->AddRulerSteps({0, 320, 1000}, 1);
        Marked->SetOptions({wwRulerPauses_Small});
    }
    void Release(TObject*) { ++Releases; }
};

class VectorSlider : public testing::Test {
protected:
    void SetUp() override {
        Form.reset(Create<TSliderForm>(nullptr));
        Form->Show();
        Pump(50);
    }
    int ValueAt(TVectorSlider* slider, int x, int y) {
        // -1 stays if ValueAtPoint sets nothing, and no test expects that value, so a miss can't
        // pass for a hit.
        int value = -1;
        slider->ValueAtPoint(x, y, value);
        return value;
    }
    TOwned<TSliderForm> Form;
};

}  // namespace

TEST(SliderGeometry, FillsFromTheChosenOrigin) {
    using TOrigin = TSliderGeometry::TFillOrigin;
    TSliderLook look;
    look.Width = 30;
    look.Height = 200;
    const TSliderGeometry g = MeasureSlider(look, UnscaledMetrics);
    const auto length = [&](double position, TOrigin origin) {
        const TSliderGeometry::TFill fill = g.Fill(position, origin, true);
        return fill.To - fill.From;
    };
    // At its origin the fill is still one pixel long, not empty.
    EXPECT_EQ(length(0.5, TOrigin::Middle), 1);
    EXPECT_NEAR(length(0.25, TOrigin::Middle), length(0.75, TOrigin::Middle), 1);
    // Span is negative for an upright slider, as values grow upwards while y grows downwards.
    EXPECT_EQ(length(1, TOrigin::Min), -g.Span + 1);
    EXPECT_EQ(length(1, TOrigin::Max), 1);
}

TEST(SliderGeometry, APannedRailKeepsItsHandleInside) {
    for (const bool isHorizontal : {false, true})
        for (const float pan : {-1.f, -0.5f, 0.f, 0.5f, 1.f, 7.f})
            for (const int size : {0, 1, 5, 40, 300}) {
                TSliderLook look;
                look.Width = look.Height = size;
                look.IsHorizontal = isHorizontal;
                look.RulerPan = pan;
                look.HandleSize = 20;
                const TSliderGeometry g = MeasureSlider(look, UnscaledMetrics);
                // This holds for a slider of no size too: a division by zero that gives NaN would
                // fail both comparisons.
                EXPECT_GE(g.PositionAt(3), 0);
                EXPECT_LE(g.PositionAt(3), 1);
                // A handle of 20 pixels can't lie inside less, so there only the position has to
                // stay in range.
                if (size < 20) continue;
                EXPECT_GE(g.HandleAt(0.5, false).Left, -0.5f) << pan << ' ' << size;
                EXPECT_LE(g.HandleAt(0.5, false).Right, float(size) + 0.5f) << pan << ' ' << size;
            }
}

TEST_F(VectorSlider, ThePointsOfTheTrackAreValues) {
    EXPECT_EQ(ValueAt(Form->Lying, -5, 12), 0);
    EXPECT_EQ(ValueAt(Form->Lying, 205, 12), 1000);
    // On 200 pixels, one pixel is worth 5 of the 1000 values.
    EXPECT_NEAR(ValueAt(Form->Lying, Form->Lying->Width() / 2, 12), 500, 5);
    EXPECT_EQ(ValueAt(Form->Upright, 10, 199), 0);
    EXPECT_EQ(ValueAt(Form->Upright, 10, 0), 1000);
    Form->Upright->SetHandleSize(30);
    EXPECT_EQ(Form->Upright->HandleSize(), 31) << "so that a thin line fits its middle";
}

TEST_F(VectorSlider, MarksOfTheFormOutliveItsLoading) {
    EXPECT_EQ(Form->Marked->Ruler().size(), 3u);
    // The marks at the two ends give no pause.
    EXPECT_EQ(Form->Marked->Pauses(), std::vector{320});
    EXPECT_EQ(Form->Upright->Ruler().size(), 33u);
}

TEST_F(VectorSlider, TwoSlidersShareTheSizeOfAStep) {
    TVectorSlider& slider = *Form->Upright;
    // Makes the track exactly 150 pixels long, whatever the slider keeps free at its ends.
    slider.SetHeight(slider.Height() + 150 - slider.TrackLength());
    const int height = slider.Height();
    int pixels = 0;
    slider.FitToSteps(1 / 16.0, pixels, 0);
    // 150 / 16 is 9.375, so a step gets 9 pixels and the track 16 * 9 = 144. The count is handed
    // on to the second slider, which then takes the same steps instead of working out its own.
    EXPECT_EQ(pixels, 9);
    EXPECT_EQ(slider.TrackLength(), 144);
    EXPECT_EQ(slider.Height(), height - 6);
    Form->Lying->FitToSteps(1 / 16.0, pixels, -0.5f);
    EXPECT_EQ(Form->Lying->TrackLength(), 144);
    Form->Lying->FitToSteps(0, pixels, 0);
    EXPECT_EQ(Form->Lying->TrackLength(), 144);
}

TEST_F(VectorSlider, FollowsADragAndLeavesThePointerOnItsHandle) {
    TVectorSlider& slider = *Form->Lying;
    // The handle now moves with the pointer, so 60 pixels are worth 60 / TrackLength of the range.
    slider.FitMoveSpeedToTrack(1);
    const TPoint start = slider.ClientToScreen({20, 12});
    DragMouse(start, {start.X + 60, start.Y});
    EXPECT_NEAR(slider.Value(), 60 * 1000 / slider.TrackLength(), 30);
    EXPECT_EQ(Form->Releases, 1);
    POINT cursor;
    GetCursorPos(&cursor);
    EXPECT_TRUE(PumpUntil([&] {  // the handle glides there
        const TRect handle = slider.GetHandleRect();
        const TPoint at = slider.ScreenToClient({cursor.x, cursor.y});
        return at.X >= handle.Left && at.X < handle.Right;
    }));
}

TEST_F(VectorSlider, SideSteppingStopsBelowThePointer) {
    TVectorSlider& slider = *Form->Upright;
    slider.SetOptions(slider.Options() + wwSliderIncMode);
    slider.MoveSpeed = 320;
    const int wanted = ValueAt(&slider, 15, 60);
    const TPoint p = slider.ClientToScreen({15, 60});
    MoveMouse(p.X, p.Y);
    PressMouse();
    PumpUntil([&] { return std::abs(slider.Value() - wanted) <= 6; });
    // Waits on with the button still down, to see that the value stays there and doesn't run on.
    Pump(500);
    EXPECT_NEAR(slider.Value(), wanted, 6);
    ReleaseMouse();
    EXPECT_EQ(Form->Releases, 1);
}

TEST_F(VectorSlider, AHandleFromAPictureLooksTheSame) {
    for (TVectorSlider* slider : {Form->Lying, Form->Upright}) {
        slider->SetHandleStyle(slider == Form->Lying ? VSH_ChromeKnob : VSH_Classic);
        slider->SetOptions(slider->Options() - wwSmoothing);
        slider->SetValue(437);
        TDIB drawn(240, 240, 32), fromPicture(240, 240, 32);
        for (TDIB* dib : {&drawn, &fromPicture}) {
            dib->FillRect(dib->GetBoundsRect(), TPixel(0xFF4A443E));
            PaintControlToDIB(slider, *dib, 10, 10);
            // The first round paints before there is a sprite, the second with the one made here.
            // The same background under both makes soft edges comparable.
            slider->CacheHandleSprite(1);
        }
        int worst = 0, painted = 0;
        for (int y = 0; y < 240; y++)
            for (int x = 0; x < 240; x++) {
                const TColor a = drawn.GetPixel(x, y), b = fromPicture.GetPixel(x, y);
                worst = std::max({worst, std::abs(ColorRed(a) - ColorRed(b)), std::abs(ColorGreen(a) - ColorGreen(b))});
                // Counts the pixels that differ from the background, as two empty pictures would
                // be equal too. The top byte is set so that only the colour counts.
                painted += ColorOf(TPixel(0xFF4A443E)) != (a | 0xFF000000);
            }
        EXPECT_LE(worst, 3);
        EXPECT_GT(painted, 400);
    }
}
