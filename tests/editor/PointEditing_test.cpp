#include "editor/PointEditing.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(FindPointAt, TheNearestIsMeant) {
    const TMEnvVisPoint points[] = {{0, 50}, {10, 50, 5, 50}, {100, 20, 55, 35}, {101, 20, 100, 20, 0}};
    const auto find = [&](int x, int y, bool withPoints = true, bool withHandles = true) {
        const TPointHit hit = FindPointAt(points, x, y, 8, withPoints, withHandles);
        return std::pair(hit.Point, hit.IsHandle);
    };
    EXPECT_EQ(find(1, 50), std::pair(0, false));
    EXPECT_EQ(find(6, 50), std::pair(1, true));
    EXPECT_EQ(find(9, 52), std::pair(1, false));
    EXPECT_EQ(find(100, 20), std::pair(2, false)) << "a point goes before a handle, and a hidden one can't be held";
    EXPECT_EQ(find(108, 20), std::pair(-1, false));
    EXPECT_EQ(find(1, 50, false), std::pair(1, true));
    EXPECT_EQ(find(6, 50, true, false), std::pair(1, false));
}

struct TTestAxes : TEditorAxes {
    TTestAxes() {
        TotalTime = 1;
        SetTimeScale(1, 100);
        Axes[axTime].GridStep = Axes[axLevel].GridStep = 0.25;
    }
    const TWAVSample* AxisSample() const override { return nullptr; }
    double SpectrumFrequency(double) const override { return 0; }
};

struct PointEditing : testing::Test {
    const TTestAxes Axes;
    TMMap Map;
    PointEditing() {
        Map.FixedLength = 1;
        Map.Create();
        Map.SetConstant(0);
        Map.Prepare();
        for (const double time : {0.305, 0.5, 0.72}) Map.InsertPoint(time, 1, 0);
    }
};

TEST_F(PointEditing, AStrokeReplacesWhatItCrosses) {
    TStepPen pen;
    pen.MoveTo(Map, Axes, 20, 0.2);
    pen.MoveTo(Map, Axes, 60, 0.6);
    pen.MoveTo(Map, Axes, 40, 0.6);  // back
    EXPECT_EQ(Map.Count(), 2 + 41 + 1);
    for (int x = 20; x <= 60; x++) EXPECT_NEAR(Map.ValueAt(x / 100.0), x < 40 ? x / 100.0 : 0.6, 1e-6) << x;
    EXPECT_NEAR(Map.ValueAt(0.72), 1, 1e-6);
    EXPECT_NEAR(pen.From, 0.2, 1e-9);
    EXPECT_NEAR(pen.To, 0.6, 1e-9);

    pen.MoveTo(Map, Axes, 500, 0.5);
    pen.MoveTo(Map, Axes, -500, 0.5);
    EXPECT_EQ(Map.Count(), 101) << "the ends stay, one point is left for each column";
    EXPECT_NEAR(Map.TotalLength(), 1, 1e-9);

    TStepPen eraser{.Erases = true};
    eraser.MoveTo(Map, Axes, -10, 0);
    eraser.MoveTo(Map, Axes, 110, 0);
    EXPECT_EQ(Map.Count(), 2);
}

TEST_F(PointEditing, StepsSnapToTheGrid) {
    TStepPen pen{.Snaps = true, .SetsShape = true, .Tension = 0.5f, .Shape = esHold};
    pen.MoveTo(Map, Axes, 0, 0.3);
    pen.MoveTo(Map, Axes, 99, 0.3);
    ASSERT_EQ(Map.Count(), 5);
    for (int i = 0; i < 5; i++) {
        EXPECT_NEAR(Map.PointTime(i), i * 0.25, 1e-9);
        EXPECT_EQ(Map.Points[size_t(i)].Value, 0.25f);
        EXPECT_EQ(Map.Points[size_t(i)].Shape, esHold);
    }
}

TEST(TensionStep, UpBendsUpAndSidewaysMakesItFine) {
    EXPECT_DOUBLE_EQ(TensionStep(20, 1, false, false, 0), 0.1);
    EXPECT_DOUBLE_EQ(TensionStep(40, 2, true, false, 12), -0.1);
    EXPECT_DOUBLE_EQ(TensionStep(20, 1, false, true, 0), 0.005);
    EXPECT_DOUBLE_EQ(TensionStep(20, 1, false, false, -412), 0.05);
}
