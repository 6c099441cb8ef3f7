// The vector knob's geometry, and where it paints.
#include "controls/knobs/VectorWheel.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "controls/knobs/VectorWheelPainter.h"

// Tests knobs that have no window: pauses taken from the ruler, values found from points, and the
// area that painting touches. The last test paints 600 knobs of mixed styles and sizes into a
// bitmap and looks for pixels outside the rectangle that the knob gives. Its random numbers start
// from a fixed seed, so a failing knob comes up again on the next run.
TEST(VectorWheel, RulersGivePauses) {
    const TOwned<TVectorWheel> knob(Create<TVectorWheel>(nullptr));
    knob->SetMax(100);
    knob->SetOptions({wwRulerPauses});
    knob->SetRulerBigSteps(8);
    // The big steps are 12.5 apart. Halves round to the even number, so 37.5 gives 38 but 62.5
    // gives 62, and the ends give no pause.
    EXPECT_EQ(knob->Pauses(), (std::vector{12, 25, 38, 50, 62, 75, 88}));
    EXPECT_EQ(knob->Ruler().size(), 33u);

    knob->SetOptions({wwRulerPauses_Small});
    knob->SetMax(1000);
    knob->AddRulerSteps({0, 320, 1000}, 1);
    EXPECT_EQ(knob->Pauses(), std::vector{320});
    knob->AddRulerStep(320, -1);
    // A mark at 320 exists already, so nothing is added, and -1 doesn't take it away either.
    EXPECT_EQ(knob->Ruler().size(), 3u);
    knob->AddRulerStep(100, 1);
    EXPECT_EQ(knob->Pauses(), (std::vector{100, 320}));
}

TEST(VectorWheel, PointsAndAnglesAgree) {
    const TOwned<TVectorWheel> knob(Create<TVectorWheel>(nullptr));
    knob->SetMax(1000);
    knob->SetBounds(0, 0, 60, 48);  // the circle lies at the top, in the middle
    const auto [cx, cy, radius] = knob->GetHitCircle();
    EXPECT_EQ(cx, 29.5f);
    EXPECT_EQ(cy, 23.5f);
    for (int wanted = 20; wanted < 1000; wanted += 60) {
        const float angle = knob->Angles().At(float(wanted) / 1000);
        int value = -1;
        // At 1000 pixels from the centre, rounding to whole pixels hardly turns the angle, so the
        // value is off by 1 at most. The sine is subtracted because y grows downwards.
        knob->ValueAtPoint(int(std::lrint(cx + 1000 * std::cos(angle))), int(std::lrint(cy - 1000 * std::sin(angle))),
                           value);
        EXPECT_NEAR(value, wanted, 1);
    }
}

// Pixels beyond the rectangle would stay on the screen when the knob turns on. Odd sizes and ranges must do no harm.
TEST(VectorWheel, PaintsOnlyWhereItSays) {
    struct TKnob : TVectorWheel {
        void LightUp(float light) { Light = light; }
    };
    std::mt19937 random(3);
    const auto below = [&random](int n) { return int(random() % unsigned(n)); };
    TDIB picture(160, 160, 32);
    // Leaves at least 50 pixels free around the knob, whose sides stay below 60, so strays have
    // room to show.
    picture.MoveOrigin(50, 50);
    for (int i = 0; i < 600; i++) {
        const TOwned<TKnob> knob(Create<TKnob>(nullptr));
        knob->SetMax(i % 10 ? 100 : 0);
        knob->SetStyles(TVectorWheelRailStyle(below(11)), TVectorWheelGearStyle(below(4)),
                        TVectorWheelCapStyle(below(23)), TVectorWheelPointerStyle(below(9)));
        knob->PauseStepStyle = TVectorWheelPauseStepStyle(below(6));
        knob->GearTexture = TVectorWheelGearTexture(below(12));
        knob->VectorOptions = TVectorWheelOptions::FromBits(random() & 0x7FF);
        knob->DentSize = float(below(30)) / 100;
        knob->PointerDentSize = float(below(100)) / 100;
        knob->DentGap = float(below(200)) / 100 - 1;
        knob->SetOptions(TWheelOptions::FromBits(uint32_t(i) % 16));
        knob->SetPauses({0, 30, 100});
        knob->SetValue(i % 101);
        if (i % 3 == 0) knob->StartAngle = knob->EndAngle;
        // Sizes go from 0 to 59, so some knobs have no area. Each seventh is a plain 48 x 48.
        knob->SetBounds(0, 0, i % 7 ? i % 60 : 48, i % 7 ? i * 7 % 60 : 48);
        knob->LightUp(float(i % 5) / 4);
        // Clears the alpha too, so what is found below comes from this knob alone.
        picture.MultiplyRect({-50, -50, 110, 110}, 0);
        TVectorWheelPainter(*knob, picture).Paint();
        const TRect outside = knob->GetRect_Outside();
        for (int y = -50; y < 110; y++)
            for (int x = -50; x < 110; x++) {
                if (x >= outside.Left && x < outside.Right && y >= outside.Top && y < outside.Bottom) continue;
                const uint32_t pixel = reinterpret_cast<const uint32_t*>(picture.ReadRow(y))[x];
                // The top byte is alpha, of which up to 32 in 255 is allowed. ASSERT ends the test
                // at the first stray pixel instead of reporting thousands.
                ASSERT_LE(pixel >> 24, 32u)
                    << "knob " << i << " at " << x << ", " << y << ": rail " << int(knob->RailStyle) << ", gear "
                    << int(knob->GearStyle()) << ", cap " << int(knob->CapStyle) << ", pauses "
                    << int(knob->PauseStepStyle) << ", size " << knob->Width() << " x " << knob->Height()
                    << ", reaches " << outside.Left << " " << outside.Top << " " << outside.Right << " "
                    << outside.Bottom;
            }
    }
}
