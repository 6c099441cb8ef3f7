// Curve shapes, the two walks, maps and LFOs.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "dsp/DSP_MEnvelopeKinds.h"

namespace {

// Delta counts from the point before; Shape and Tension describe the segment that ends in this
// point.
struct Point {
    double Delta;
    float Value, Tension = 0;
    uint8_t Shape = esSingleCurve, StepMark = 0;
};

template <class T = TMEnvelope>
std::unique_ptr<T> Make(std::initializer_list<Point> points) {
    auto envelope = CreateEnvelope<T>();
    envelope->ClearPoints();
    for (const Point& point : points) {
        envelope->AddPoint(point.Delta, point.Value, point.Tension);
        // AddPoint takes no shape or mark, so they are set on the point just added, before Prepare
        // sees the list.
        envelope->Points.back().Shape = point.Shape;
        envelope->Points.back().StepMark = point.StepMark;
    }
    envelope->Prepare();
    return envelope;
}

constexpr double Pi = 3.14159265358979323846;

// The shapes as plain formulas, without any precomputed numbers.
double ReferenceCurve(int shape, double t, double x) {
    // Takes the tension t from -1 to 1 and the place x from 0 to 1 in the segment, and gives the
    // part of the way from the previous value to this point's value.
    const double amount = std::abs(t);
    const bool up = t > 0;
    // Two half-size copies of a single shape, the second turned around, so the halves meet at 0.5.
    // For x = 0.75 the result is 1 minus half of the single shape at 0.5.
    const auto doubled = [&](int single) {
        return x < 0.5 ? ReferenceCurve(single, t, 2 * x) / 2 : 1 - ReferenceCurve(single, t, 2 - 2 * x) / 2;
    };
    // The repeat count for shapes 3 to 6 falls as tension grows: 1000 at tension 0, and 0 at full
    // tension in either direction.
    const double range = std::nearbyint((std::pow(1000001.0, 1 - 0.6 * amount) - 1) * 0.001);
    switch (shape) {
        case 0: {
            const double k = std::pow(1000001.0, amount) - 1;
            // With no tension k is 0, so this must return before the division. At full tension x =
            // 0.5 gives about 0.999 upwards and 0.001 downwards.
            if (amount == 0) return x;
            return up ? 1 - (std::pow(k + 1, 1 - x) - 1) / k : (std::pow(k + 1, x) - 1) / k;
        }
        case 2:
            return 0;
        case 3: {
            // The sign decides whether the stairs touch both ends. At t = 1, n is 2 and the curve
            // is 0, then 1 from the middle; at t = -1 it stays at 0.5 throughout.
            const double n = range + 1 + (t >= 0), d = t >= 0 ? 1 : -1;
            return std::nearbyint(n * x - d / 2) / (n - d);
        }
        case 4: {
            // v runs from -1 to 1 around the nearest step. At t = 1 and x = 0.25, v is 0.5 and the
            // result 0.0625; at t = -1 the same place gives 0.4375, because the bend is reversed.
            const double n = range + 1, step = std::nearbyint(n * x), v = 2 * (n * x - step);
            const double f = t < 0 ? std::copysign(1 - std::pow(1 - std::abs(v), 3), v) : v * v * v;
            return (step + f / 2) / n;
        }
        case 5: {
            // Odd or even decides between 1 and 0. The half added or taken off swaps them: at t =
            // 1 the segment is 0 and then 1, at t = -1 it is 1 and then 0.
            const double shifted = std::nearbyint(2 * (range + 1) * x - (t >= 0 ? 0.5 : -0.5));
            return std::fmod(shifted, 2);
        }
        case 6: {
            // The extra half cycle makes both waves start at 0 and end at 1, so they meet the
            // point's value.
            const double phase = (range + 0.5) * x;
            if (t < 0) return (std::sin((phase + 0.75) * 2 * Pi) + 1) / 2;
            const double cycle = phase - std::floor(phase);
            return cycle < 0.5 ? 2 * cycle : 2 - 2 * cycle;
        }
        case 7: {
            const double o = up ? 1 - x : x;
            return x - (std::pow(o, 6) - o) * t;
        }
        case 9:
            return x - (x - (up ? std::sin(x * Pi / 2) : 1 - std::cos(x * Pi / 2))) * amount;
        case 11: {
            // The lower limit keeps a above zero, since b is divided by it before a zero amount
            // returns. At full amount a is 0.999.
            const double a = 1 - std::pow(1 - std::max(0.9 * amount, 1.0 / 65536), 3), b = (1 - a) / a;
            if (amount == 0) return x;
            return up ? -b / (1 - a * (1 - x)) + b + 1 : b / (1 - a * x) - b;
        }
        case 1:
        case 8:
        case 12:
            // Shapes 1, 8 and 12 are the doubled forms of 0, 7 and 11.
            return doubled(shape - 1);
        default:
            return x;
    }
}

}  // namespace

TEST(MEnvelope, EveryShapeFollowsItsFormula) {
    // Shape 10 is missing because it also depends on the neighbouring points; the next test covers
    // it.
    for (int shape : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12})
        for (float tension : {-1.0f, -0.7f, -0.01f, 0.0f, 0.0001f, 0.3f, 0.8f, 1.0f}) {
            const auto envelope = Make({{0, 0.25f}, {2, 0.75f, tension, uint8_t(shape)}});
            // The uneven start and step keep x away from places such as 0.5, where a stepped shape
            // jumps and the smallest rounding would decide the value.
            for (double x = 0.00131727; x < 1; x += 0.0471234) {
                const double expected = 0.25 + 0.5 * ReferenceCurve(shape, tension, x);
                ASSERT_NEAR(envelope->ValueAt(2 * x), expected, 1e-6) << shape << " " << tension << " " << x;
            }
            // At its end and beyond, every shape must give the point's own value exactly, even a
            // hold, which stays at 0.25 up to there.
            EXPECT_EQ(envelope->ValueAt(2), 0.75);
            EXPECT_EQ(envelope->ValueAt(9), 0.75);
        }
}

// Values of a monotone cubic interpolation from elsewhere.
TEST(MEnvelope, SmoothSegmentsAreMonotoneCubics) {
    const auto envelope = Make({{0, 0.2f, 0, 10},
                                {1, 0.3f, 0, 10},
                                {0.5, 0.8f, 0, 10},
                                {2, 0.9f, 0, 10},
                                {0.5, 0.4f, 0, 10},
                                {2, 0.1f, 0, 10}});
    // Times are absolute: the deltas put the points at 0, 1, 1.5, 3.5, 4 and 6, so 5 is the middle
    // of the last segment.
    const double expected[][2] = {{0.5, 0.22500000}, {1.1, 0.36293953}, {1.25, 0.55523256}, {1.4, 0.74375814},
                                  {2, 0.84832849},   {3, 0.89527616},   {3.4, 0.89982733},  {3.6, 0.85289796},
                                  {3.9, 0.47159184}, {5, 0.17346939}};
    for (const auto& [time, value] : expected) EXPECT_NEAR(envelope->ValueAt(time), value, 1e-6) << time;
}

TEST(MEnvelope, ReadingManyValuesGivesTheSameAsOneByOne) {
    const auto envelope = Make({{0.1, 0.9f},
                                {0, 0.1f},
                                {0.3, 0.5f, 0.5f, 1},
                                {0.001, 0.4f, 0, 2},
                                {0.4, 0.8f, -0.9f, 12},
                                {0.2, 0.8f, 0, 5},
                                {0.3, 0, 0.2f, 6}});
    // The whole curve lasts 1.301. The smallest step stays within segments for many values, the
    // middle ones can skip the segment of 0.001, and 3.0 passes the end at once.
    for (double step : {0.0001, 0.0137, 0.25, 3.0}) {
        TMEnvPlayState one, many;
        envelope->StartScan(one);
        envelope->StartScan(many);
        for (int size : {1, 7, 500, 64, 1000}) {
            std::vector<double> values(size);
            envelope->AdvanceScan(many, step, values);
            for (double value : values) {
                envelope->AdvanceScan(one, step);
                // Compared exactly: the block form must do the same arithmetic as single steps and
                // hand its state on between blocks of different sizes.
                ASSERT_EQ(value, one.Value);
            }
        }
    }
}

TEST(MEnvelope, AStretchedMapStartsBetweenFrames) {
    const auto map = Make<TMMap>({{0, 0.25f}, {1, 0.75f}});
    float values[8];
    map->RenderScaled(values, 8, 1.5, 5);
    // The values rise by 0.1 a frame from a start at frame 0.5: frame 1 gives 0.25 + 0.5 * 0.1 =
    // 0.30. Outside the curve the first and last values hold.
    const float expected[] = {0.25f, 0.30f, 0.40f, 0.50f, 0.60f, 0.70f, 0.75f, 0.75f};
    for (int i = 0; i < 8; ++i) EXPECT_NEAR(values[i], expected[i], 1e-6) << i;
    map->RenderSingles(values, 5, 0);
    // Five values include both ends, so the spacing is a quarter of the curve, or 0.125 in value.
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(values[i], 0.25 + i * 0.125, 1e-6);
}

// ---- Playing

TEST(MEnvelope, ANoteAttacksLoopsAndReleasesWithoutAJump) {
    // Attack to 1 in 1, down to 0.5, a loop 0.5 - 0.8 - 0.5 from 2 to 4, release to 0 in 2.
    const auto envelope = Make({{0, 0}, {1, 1}, {1, 0.5f}, {1, 0.8f}, {1, 0.5f}, {2, 0}});
    envelope->AttackEnd = 1;
    envelope->SetLoop(2, 4);
    TMEnvPlayState state;
    envelope->StartPlay(state);
    // Steps of 0.5 reach the loop end at time 4 with the eighth value; from there the places from
    // 2 on repeat.
    const double expected[] = {0.5, 1, 0.75, 0.5, 0.65, 0.8, 0.65, 0.5, 0.65, 0.8, 0.65, 0.5, 0.65};
    for (double value : expected) {
        envelope->Advance(state, 0.5);
        EXPECT_NEAR(state.Value, value, 1e-6);
    }
    envelope->Release(state);
    // A step of 0 shows the value right at the release: it must go on from 0.65 and not jump to
    // the loop end's 0.5.
    envelope->Advance(state, 0);
    EXPECT_NEAR(state.Value, 0.65, 1e-6);
    envelope->Advance(state, 1);
    // The release lasts 2, so after 1 it is halfway from 0.65 to 0.
    EXPECT_NEAR(state.Value, 0.325, 1e-6);
    envelope->Advance(state, 5);
    EXPECT_NEAR(state.Value, 0, 1e-6);
    // State 9 is where a note arrives that has run out of points.
    EXPECT_EQ(state.State, 9);

    // Any time in a later pass is the same place as in the first one, and times before the loop stay.
    for (double time : {0.25, 1.5, 2.5, 3.25}) {
        envelope->Seek(state, time);
        EXPECT_NEAR(state.Value, envelope->ValueAt(time), 1e-6) << time;
        if (time >= 2) {
            // The loop is 2 long, so 2000 later is the same place exactly 1000 passes on. Times
            // before the loop do not repeat and are left out.
            envelope->Seek(state, time + 2000);
            EXPECT_NEAR(state.Value, envelope->ValueAt(time), 1e-6) << time;
        }
    }
}

TEST(MEnvelope, AWaitingReleaseStartsAtTheNextStepMark) {
    const auto envelope = Make({{0, 0, 0, 0, 0}, {1, 1, 0, 0, 3}, {1, 0.5f}, {1, 0, 0, 0, 3}, {4, 0}, {1, 1}});
    envelope->SetLoop(0, 4);
    TMEnvPlayState state;
    envelope->StartPlay(state);
    state.StepCount = 2;
    state.TargetStep = 1;
    envelope->Advance(state, 1.5);
    EXPECT_NEAR(state.Value, 0.75, 1e-6);
    // At 1.5 the mark at time 1 has already passed, so the release waits in state 5 for the one at
    // 3.
    envelope->Release(state);
    EXPECT_EQ(state.State, 5);
    envelope->Advance(state, 1);
    EXPECT_NEAR(state.Value, 0.25, 1e-6);  // goes on as if held
    envelope->Advance(state, 1);           // the mark at 3, and half of the release
    EXPECT_EQ(state.State, 6);
    // The mark comes after half of this step. The other half runs in the segment behind the loop
    // end, which climbs from 0 to 1 in 1.
    EXPECT_NEAR(state.Value, 0.5, 1e-6);
}

// Each of these once went on for ever or past the end of the list.
TEST(MEnvelope, NoMarkersAndNoStepCanHangAPlayingNote) {
    struct {
        int AttackEnd, LoopStart, LoopEnd, Attack, Decay;
    } const cases[] = {{3, 0, 2, 0, 128},   {-1, 3, -1, 128, 128}, {-1, 0, 2, 128, 0}, {-1, 1, 2, 128, 128},
                       {2, 1, -1, -128, 9}, {-1, -1, 1, 128, 128}, {1, 0, 3, 1, 1},    {-1, -1, -1, 0, 0}};
    for (const auto& c : cases)
        for (double step : {0.0, 0.3, 1.0, 1e9, 1e300, -1.0, double(INFINITY), double(NAN)}) {
            // Where the loop starts at 1, point 2 gets no distance, so a loop from 1 to 2 has no
            // length and can't use up any time.
            const auto envelope = Make({{0, 0.1f}, {1, 1}, {c.LoopStart == 1 ? 0.0 : 1.0, 0.5f}, {1, 0.3f}});
            // Written straight to the fields, because SetLoop would clear a reversed pair such as
            // 3 and 1 or change values.
            envelope->AttackEnd = c.AttackEnd;
            envelope->LoopStart = c.LoopStart;
            envelope->LoopEnd = c.LoopEnd;
            envelope->Parameters[0] = c.Attack;
            envelope->Parameters[1] = c.Decay;
            envelope->Prepare();
            TMEnvPlayState state;
            envelope->StartPlay(state);
            for (int i = 0; i < 20; ++i) {
                envelope->Advance(state, step);
                // Returning at all is half of the test; the other half is that the index stays
                // within the four points, before and after the release.
                ASSERT_TRUE(state.Index >= 0 && state.Index < 4);
                if (i == 10) envelope->Release(state);
            }
        }
}

TEST(MEnvelope, AnEmptyOrDisabledCurvePlaysNothing) {
    const auto envelope = CreateEnvelope<TMEnvelope>();
    TMEnvPlayState state;
    // 0 switches the curve off and -1 on. The second half keeps it on but takes away its points.
    envelope->Enabled = 0;
    envelope->StartPlay(state);
    envelope->Advance(state, 1);
    EXPECT_EQ(state.Value, 0);
    envelope->Enabled = -1;
    envelope->ClearPoints();
    envelope->Prepare();
    envelope->StartPlay(state);
    envelope->Advance(state, 1);
    envelope->StartScan(state);
    envelope->AdvanceScan(state, 1);
    EXPECT_EQ(state.Value, 0);
}

TEST(MEnvelope, TensionIsShownWithItsSteps) {
    const auto envelope = Make({{0, 0}, {1, 1, -0.25f}, {1, 1, 1, 4}, {1, 1, 0, 3}});
    // The sign of the tension is not shown.
    EXPECT_EQ(envelope->TensionText(1), L"25.00%");
    // The step counts match the formulas above: at tension 1 the range is 0, and shape 4 has range
    // + 1 steps; at tension 0 it is 1000, and shape 3 has range + 2.
    EXPECT_EQ(envelope->TensionText(2), L"1 step / 100.00%");
    EXPECT_EQ(envelope->TensionText(3), L"1002 steps / 0.00%");
}

// ---- Maps

TEST(MMap, TheTableHoldsTheCurveWithoutItsFlatEnds) {
    const auto map = CreateEnvelope<TMMap>();
    // A constant curve needs a single entry.
    EXPECT_EQ(map->Table, std::vector<float>{1.0f});
    map->TableSize = 9;
    map->Points[0].Value = 0;
    map->Prepare();
    // A straight line needs its two ends, whatever the table size.
    EXPECT_EQ(map->Table, (std::vector<float>{0, 1}));
    EXPECT_EQ(map->TableScale, 1);

    map->Points = Make<TMMap>({{0, 0}, {0.25, 0}, {0.5, 1}, {0.25, 1}})->Points;
    map->Prepare();
    // Nine entries span eight steps. The curve is flat up to entry 2 and from entry 6 on, so the
    // table keeps entries 2 to 6, and LastIndex counts within those five.
    EXPECT_EQ(map->LeadCount, 2);
    EXPECT_EQ(map->LastIndex, 4);
    EXPECT_EQ(map->Table, (std::vector<float>{0, 0.25f, 0.5f, 0.75f, 1}));
    EXPECT_EQ(map->TableScale, 8);
}

TEST(MMap, ClearRestoresTheStoredDefault) {
    const auto map = CreateEnvelope<TMMap>();
    EXPECT_TRUE(map->IsDefault());
    map->StoreDefault();
    // A curve that already is the built-in default is stored as an empty list.
    EXPECT_TRUE(map->DefaultPoints.empty());
    map->InsertPoint(0.5, 0, 0.5f);
    EXPECT_FALSE(map->IsDefault());
    map->StoreDefault();
    map->SetConstant(0.5f);
    map->Prepare();
    // Cloned after the curve was overwritten, so the copy can restore the three points only if the
    // stored default was copied too.
    const auto copy = map->Clone();
    for (TCustomMEnvelope* each : {static_cast<TCustomMEnvelope*>(map.get()), copy.get()}) {
        each->Clear();
        EXPECT_EQ(each->Count(), 3);
        EXPECT_TRUE(static_cast<TMMap*>(each)->IsDefault());
    }
}

// ---- LFOs

TEST(MLFO, OscillatesAfterItsDelayAtItsSpeed) {
    const auto lfo = CreateEnvelope<TMLFO>();
    lfo->Points[0].Delta = 1;
    lfo->Points[0].Value = 1;  // an amount of 0.5
    lfo->Speed = Round(TMLFO::PeriodToSpeed(64));
    lfo->Prepare();
    EXPECT_NEAR(TMLFO::SpeedToPeriod(lfo->Speed), 64, 0.02);
    EXPECT_NEAR(TMLFO::PhaseIncToSpeed(lfo->PhaseInc), lfo->Speed, 0.01);
    TMEnvPlayState state;
    lfo->StartPlay(state);
    lfo->Advance(state, 0.5);
    EXPECT_EQ(state.LFOValue, 0);
    lfo->Advance(state, 16.5);  // a quarter of a cycle past the delay: from 0 upwards to the top
    EXPECT_NEAR(state.LFOValue, 0.5, 0.002);
    // A thousand cycles and a half lead from the top to the bottom. The rounded speed makes each
    // period slightly wrong, and that adds up a thousand times, hence the wide tolerance.
    lfo->Advance(state, 64 * 1000 + 32);
    EXPECT_NEAR(state.LFOValue, -0.5, 0.3);
    lfo->Speed = 65535;
    // This is 3/16 of 2^32, the full circle of the phase.
    EXPECT_EQ(lfo->SpeedToPhaseInc(1), 805306368);
}

TEST(MEnvelope, AnLFOWithAMarkerOnItsOnlyPointMoves) {
    const auto lfo = CreateEnvelope<TMLFO>();
    lfo->Speed = 40000;
    // The marker holds the curve on its one point, but the oscillator's phase must still advance.
    lfo->SetLoop(-1, 0);
    lfo->Prepare();
    TMEnvPlayState state;
    lfo->StartPlay(state);
    const uint32_t start = state.Phase;
    for (int i = 0; i < 3; ++i) lfo->Advance(state, 0.01);
    EXPECT_NE(state.Phase, start);
}
