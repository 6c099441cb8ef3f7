#include "tools/Sequence.h"

#include "tools/PatternRow.h"
#include "tools/ToolWindow.h"

namespace {

struct TExpected {
    double Time;
    float Value;
};

void ExpectPoints(const TCustomMEnvelope& curve, const std::vector<TExpected>& expected) {
    ASSERT_EQ(curve.Count(), int(expected.size()));
    for (int i = 0; i < curve.Count(); i++) {
        EXPECT_NEAR(curve.PointTime(i), expected[size_t(i)].Time, 1e-9) << i;
        EXPECT_NEAR(curve.Points[size_t(i)].Value, expected[size_t(i)].Value, 1e-6) << i;
    }
}

TEST(Sequence, TheFirstPatternIsEightNotes) {
    for (const bool hasMarks : {true, false}) {
        const auto curve = CreateEnvelope<TMEnvelope>();
        if (!hasMarks) curve->Flags &= ~TCustomMEnvelope::efStepMarks;
        CreateSequence(*curve, {}, {});
        std::vector<TExpected> expected;
        for (int i = 0; i < 8; i++)
            for (const TExpected& point : {TExpected{0, 0}, {0, 1}, {0.25, 0.8f}, {0.3875, 0}})
                expected.push_back({i * 0.5 + point.Time, point.Value});
        expected.push_back({4, 0});
        ExpectPoints(*curve, expected);
        EXPECT_EQ(curve->LoopStart, 0);
        EXPECT_EQ(curve->LoopEnd, 32);
        for (int i = 0; i < curve->Count(); i++)
            EXPECT_EQ(curve->Points[size_t(i)].StepMark, hasMarks && i % 4 == 0 ? 3 : 0);
    }
}

// Three steps with levels of their own tell which step each note comes from.
TEST(Sequence, StepsFollowTheirStates) {
    TSequencePattern pattern;
    pattern.Rows[prState].fill(ssOff);
    const auto curve = CreateEnvelope<TMEnvelope>();
    curve->Flags &= ~TCustomMEnvelope::efStepMarks;
    CreateSequence(*curve, pattern, {});
    EXPECT_EQ(curve->Count(), 1) << "without any note the curve is as new";

    for (size_t i = 0; i < 3; i++) {
        pattern.Rows[prState][i] = ssOn;
        pattern.Rows[prAttack][i] = int(i + 1) * FullStep / 4;
    }
    const auto peaks = [&] {
        std::vector<TExpected> found;
        for (int i = 1; i < curve->Count(); i++)
            if (curve->Points[size_t(i)].Value > curve->Points[size_t(i) - 1].Value)
                found.push_back({curve->PointTime(i), curve->Points[size_t(i)].Value * 4});
        return found;
    };
    const auto expect = [&](const std::vector<TExpected>& expected) {
        const auto found = peaks();
        ASSERT_EQ(found.size(), expected.size());
        for (size_t i = 0; i < found.size(); i++) {
            EXPECT_NEAR(found[i].Time, expected[i].Time, 1e-9) << i;
            EXPECT_NEAR(found[i].Value, expected[i].Value, 1e-6) << i;
        }
    };
    CreateSequence(*curve, pattern, {.PingPong = true, .StepBeats = 1, .Swing = 1});
    expect({{0, 1}, {1.75, 2}, {2, 3}, {3.75, 3}, {4, 2}, {5.75, 1}});

    // A tied step has neither a start nor an attack of its own; a held one sounds to its end.
    pattern.Rows[prState][0] = ssStick;
    pattern.Rows[prState][2] = ssHold;
    CreateSequence(*curve, pattern, {.StepBeats = 1, .Attack = 0.4, .Sustain = 1});
    ExpectPoints(*curve,
                 {{0, 0}, {0.1, 0.25f}, {1.5, 0.5f}, {1.775, 0}, {2, 0}, {2.3, 0.75f}, {2.65, 0.75f}, {3, 0}, {3, 0}});
}

struct SequenceForm : TToolTest {
    const std::unique_ptr<TMEnvelope> Curve = CreateEnvelope<TMEnvelope>();
    SequenceForm() {
        Editor.SetSample(nullptr);
        Editor.SetEnvelope(Curve.get());
    }
    ~SequenceForm() override { Editor.SetEnvelope(nullptr); }

    static TPoint At(const wchar_t* row, int step, double height) {
        TControl& box = Find(row);
        return box.ClientToScreen({(2 * step + 1) * box.Width() / 64, int(box.Height() * height)});
    }
    static int Value(const wchar_t* row, size_t step) {
        const auto& box = Find<TPatternRowBox>(row);
        return box.Pattern->Rows[size_t(box.Row())][step];
    }
    static void Drag(TPoint from, TPoint to, TButton button) {
        PumpAfterInput = true;
        MoveMouse(from.X, from.Y);
        PressMouse(button);
        MoveMouse(to.X, to.Y);
        ReleaseMouse(button);
        PumpAfterInput = false;
    }
};

TEST_F(SequenceForm, ThePatternIsDrawnWithTheMouse) {
    EXPECT_TRUE(UseTool(Editor.Menus->CreateSeqMenu,
                        {[&] {
                             EXPECT_EQ(Curve->Count(), 33);
                             Drag(At(L"StepVisual", 8, 0.5), At(L"StepVisual", 11, 0.5), TButton::Left);
                         },
                         [&] {
                             for (const size_t step : {8, 9, 10, 11})
                                 EXPECT_EQ(Value(L"StepVisual", step), ssOn) << step;
                             EXPECT_EQ(Value(L"StepVisual", 12), ssOff);
                             EXPECT_EQ(Curve->Count(), 49) << "heard at once";
                             Drag(At(L"LevelVisual", 0, 0.9), At(L"LevelVisual", 8, 0.1), TButton::Right);
                         },
                         [] {
                             EXPECT_NEAR(Value(L"LevelVisual", 0), FullStep * 0.1, FullStep / 40);
                             EXPECT_NEAR(Value(L"LevelVisual", 4), FullStep * 0.5, FullStep / 40) << "a straight line";
                             EXPECT_NEAR(Value(L"LevelVisual", 8), FullStep * 0.9, FullStep / 40);
                             const TPoint p = At(L"BreakVisual", 3, 0.05);
                             ClickAt(p.X, p.Y);
                         },
                         [] {
                             EXPECT_EQ(Value(L"BreakVisual", 3), 5);
                             Click(L"FullRandBtn");
                         },
                         [] {
                             for (int i = 0; i < 4; i++) RollWheel(-30);  // a touchpad
                             RollWheel(-240);
                         },
                         [] {
                             EXPECT_EQ(Find<TPatternRowBox>(L"LevelVisual").Row(), prRelease)
                                 << "the wheel chooses the row by its notches";
                             if (getenv("TOOL_PICTURES")) {
                                 Dialog().Name = L"MEArpToolFormDrawn";
                                 TakePicture();
                             }
                             Click(L"FullResetBtn");
                         },
                         [&] {
                             EXPECT_EQ(Curve->Count(), 33);
                             TypeKey(VK_ESCAPE);
                         }}));
    EXPECT_EQ(Curve->Count(), CreateEnvelope<TMEnvelope>()->Count());
}

// A lane keeps the sample's length, and has no use for an arpeggiator.
TEST_F(SequenceForm, LanesOfASampleTakeSequencesToo) {
    Editor.SetSample(Sample.get());
    Editor.Commands->SelectAmpEnvelope(0);
    Editor.SetSelection(1, 3);
    const int points = Editor.Envelope->Count();
    const double length = Editor.Envelope->TotalLength();
    const auto use = [&](int key) {
        EXPECT_TRUE(UseTool(Editor.Menus->VolMapCreateSeqMenu, {[&, key] {
                                EXPECT_FALSE(Find(L"BreakVisual").Visible());
                                EXPECT_FALSE(Find(L"TimeMulWheel").Visible());
                                if (getenv("TOOL_PICTURES")) {
                                    Dialog().Name = L"MEArpToolFormLane";
                                    TakePicture();
                                }
                                EXPECT_GT(Editor.Envelope->Count(), 30);
                                EXPECT_NEAR(Editor.Envelope->TotalLength(), length, 1e-6);
                                TypeKey(key);
                            }}));
    };
    use(VK_ESCAPE);
    EXPECT_EQ(Editor.Envelope->Count(), points);
    EXPECT_EQ(Editor.SelStart, 1);
    EXPECT_EQ(Editor.SelEnd, 3);
    use(VK_RETURN);
    EXPECT_GT(Editor.Envelope->Count(), 30);
}

}  // namespace
