/*
 * Checks a curve bent by a tension and the periodic wave built with it. The curve is compared with
 * its power formula in long double, over tensions from 0 to 1e18 and both signs. The wave is set
 * up from tension, skew and width and then read at 32-bit phases, first against known points and
 * then with extreme and NaN settings.
 */
#include "dsp/DSP_Tension.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(DSP_Tension, CurveFollowsItsFormulaForAnyTension) {
    for (const float t : {0.0f, 1e-9f, 1e-4f, 0.5f, 1.0f, 100.0f, 1e6f, 1e18f})
        for (const float sign : {1.0f, -1.0f}) {
            TTensionCurve curve;
            SetupTension(curve, t * sign);
            for (int i = 0; i <= 16; i++) {
                const long double x = i / 16.0L, base = 1 + (long double)t;
                // Near 0 the quotient loses its digits and at 0 it is 0 / 0, so a series to the
                // first order in t takes over. At t = 1 and x = 0.5, slow is 0.414 and fast is
                // 0.586.
                const long double slow = t < 1e-3f ? x - t * x * (1 - x) / 2 : (std::pow(base, x) - 1) / t;
                const long double fast = t < 1e-3f ? x + t * x * (1 - x) / 2 : 1 - (std::pow(base, 1 - x) - 1) / t;
                EXPECT_NEAR(curve.Value(float(x)), double(sign < 0 ? slow : fast), 3e-6) << t * sign << " at " << i;
            }
        }
}

TEST(DSP_Tension, ShapeHoldsItsPulseWidth) {
    constexpr uint32_t eighth = 1u << 29;
    struct {
        float width;
        float values[8];  // at each eighth of the cycle
    } const cases[] = {
        {0, {1, 0.5, 0, -0.5, -1, -0.5, 0, 0.5}},
        {0.5, {1, 0, -1, 0, 1, 1, 1, 1}},
        {-0.5, {1, 0, -1, -1, -1, -1, -1, 0}},
        {1, {1, 1, 1, 1, 1, 1, 1, 1}},
    };
    TTensionShape shape;
    for (const auto& c : cases) {
        SetupTensionShape(shape, 0, 0, c.width, false);
        for (int i = 0; i < 8; i++) EXPECT_NEAR(TensionShapeValue(shape, i * eighth), c.values[i], 1e-6) << c.width;
    }
    SetupTensionShape(shape, 0, 0, 0, false);
    // Three quarters of the cycle, where the plain triangle passes 0 on its way up.
    EXPECT_EQ(TensionShapeMidPhase(shape), 3u << 30);
}

// Skew and width come from stored projects: whatever stands there, the wave stays within its range.
TEST(DSP_Tension, AnyStoredShapeStaysInRange) {
    TTensionShape shape;
    for (const float tension : {-1e18f, -3.0f, 0.0f, 1e18f})
        for (const float width : {-300.0f, -1.0f, -1e-9f, 1e-10f, 1e-7f, 0.999999f, 1.0f, 50.0f, NAN})
            for (const float skew : {-1000.0f, -0.5f, 0.0f, 0.5f, 1000.0f, NAN})
                for (const bool whole : {false, true}) {
                    SetupTensionShape(shape, tension, skew, width, whole);
                    // The counter needs 64 bits to get past the end of the cycle. The step is just
                    // under a sixteenth, so the 17th phase lies 16 units before the wrap.
                    for (uint64_t phase = 0; phase < 1ull << 32; phase += 0x0FFFFFFF) {
                        const float value = TensionShapeValue(shape, uint32_t(phase));
                        // A NaN fails this comparison as well.
                        EXPECT_TRUE(std::fabs(value) <= 1.000001f) << tension << ' ' << width << ' ' << skew;
                    }
                    EXPECT_NEAR(TensionShapeValue(shape, 0), 1, 1e-6);
                }
}
