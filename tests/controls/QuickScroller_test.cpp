// Scroll bars: their arithmetic, and what a real mouse does to them.
#include "controls/scrolling/QuickScroller.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "support/RealInput.h"
#include "ui/AnimClock.h"
#include "ui/EndlessDrag.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

// ---- Arithmetic

TEST(ScrollRange, PositionsStayInTheRange) {
    TScrollRange range;
    range.IsWhole = true;
    EXPECT_EQ(range.LimitPosition(7.4, 0), 7);
    EXPECT_EQ(range.LimitPosition(-3, 10), 0);
    EXPECT_EQ(range.LimitPosition(95, 10), 90);
    EXPECT_EQ(range.LimitPosition(NAN, 10), 0);
    range.IsEndless = true;
    EXPECT_EQ(range.LimitPosition(-3, 10), 90);
    EXPECT_EQ(range.LimitPosition(95, 10), 0);
}

TEST(ScrollRange, ASelectionIsNeverShorterThanItsMinimum) {
    TScrollRange range;
    range.SelMin = 4;
    EXPECT_EQ(range.SpanOf(5, 3), range.SpanOf(3, 5));
    EXPECT_EQ(range.SpanOf(50, 51), (TScrollSpan{48.5, 4}));
    EXPECT_EQ(range.SpanOf(99, 100), (TScrollSpan{96, 4}));
    EXPECT_EQ(range.SpanOf(-5, 500), (TScrollSpan{0, 100}));
}

TEST(ScrollRange, ZoomingKeepsThePointBelowTheMouse) {
    TScrollRange range;
    range.SelMin = 1;
    EXPECT_EQ(range.Zoom({10, 10}, 2, 0.5), (TScrollSpan{5, 20}));
    EXPECT_EQ(range.Zoom({10, 10}, 0.01, 0), (TScrollSpan{10, 1}));
    range.MoveMax = 22;
    EXPECT_EQ(range.Zoom({10, 10}, 2, 0.5), (TScrollSpan{2, 20}));
}

TEST(ScrollRange, AnElasticEndGivesWayLessAndLess) {
    TScrollRange range{.Min = -100, .Max = 200, .MoveMin = 0, .MoveMax = 100};
    EXPECT_EQ(range.ShownElastic(50), 50);
    const double little = -range.ShownElastic(-10), much = -range.ShownElastic(-100);
    EXPECT_GT(little, 0);
    EXPECT_LT(much, 4 * little);
    EXPECT_LT(much, 100 * std::numbers::pi / 16);
    EXPECT_DOUBLE_EQ(range.ShownElastic(200), 100 + much);
}

TEST(ScrollRange, OnlyARecentMovementBecomesAFling) {
    TFling fling;
    EXPECT_EQ(fling.Velocity(10, 1000, 10), 0);
    for (uint32_t time = 1000; time <= 1100; time += 10) fling.Sample(time - 1000, time);
    const double atOnce = fling.Velocity(100, 1105, 10);
    EXPECT_GT(atOnce, 5);
    EXPECT_LT(fling.Velocity(100, 1300, 10), atOnce / 4);
    TFling click;
    click.Sample(0, 1000);
    EXPECT_EQ(click.Velocity(5, 1010, 10), 0) << "released too soon to tell";
}

// ---- The control

namespace {

class TBarForm : public TForm {
public:
    TQuickScroller *Bar = nullptr, *View = nullptr;
    int Changes = 0, Releases = 0;

    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(300, 300, 420, 120);
        Bar = Make<TQuickScroller>(this, L"Bar", {10, 10, 200, 16});
        View = Make<TQuickScroller>(this, L"View", {10, 50, 400, 16});
        for (TQuickScroller* bar : {Bar, View}) {
            bar->OnChange = Bind<&TBarForm::Change>(this);
            bar->OnRelease = Bind<&TBarForm::Release>(this);
        }
        View->SetOptions({nbCanSelect, nbHideArrows, nbSlideKnob});
    }
    void Change(TObject*) { ++Changes; }
    void Release(TObject*) { ++Releases; }
};

class QuickScroller : public testing::Test {
protected:
    void SetUp() override {
        Form.reset(Create<TBarForm>(nullptr));
        Form->Show();
        Pump(50);
        Bar = Form->Bar;
        View = Form->View;
        View->SetLimits(0, 400, 4);
        View->SetSelRange(100, 200, false, 0);
        Form->Changes = Form->Releases = 0;
    }
    // On the screen, for pixels in the middle of a bar
    static TPoint On(TQuickScroller* bar, int x) { return bar->ClientToScreen({x, 8}); }
    static void DragOn(TQuickScroller* bar, int from, int to) { DragMouse(On(bar, from), On(bar, to)); }

    TOwned<TBarForm> Form;
    TQuickScroller *Bar = nullptr, *View = nullptr;
};

}  // namespace

TEST_F(QuickScroller, APlainBarHasNoSelection) {
    Bar->SetSelection(20, 30);
    Bar->SetSelMin(5);
    EXPECT_EQ(Bar->Position(), 20);
    EXPECT_EQ(Bar->SelLength(), 0);
    EXPECT_EQ(Bar->SelMin(), 0);
    Bar->SetPosition(500);
    EXPECT_EQ(Bar->Position(), 100);
    EXPECT_EQ(Form->Changes, 1) << "the property is silent";
    Bar->SetMinMax(5, 5);
    EXPECT_FALSE(Bar->Enabled());
}

TEST_F(QuickScroller, PartsShareTheBar) {
    Bar->SetBtnStyle(FS_VectorTransparent);  // without a border
    Bar->SetOptions({});
    EXPECT_EQ(Bar->TrackStart(), 24);
    EXPECT_EQ(Bar->TrackLength(), 152);
    Bar->SetMinMax(0, 10000);
    EXPECT_EQ(Bar->HandleSize(), 22) << "never too small to be caught";
    // Sizes that a layout passes through
    for (const int width : {0, 1, 2, 30, 200}) {
        Bar->SetOptions({nbPages});
        Bar->SetWidth(width);
        Bar->SetPageSize(0);
        Bar->SetMinMax(0, 0);
        Bar->SetMinMax(0, 100);
        Bar->SetPosition(50);
        EXPECT_TRUE(std::isfinite(Bar->PixelToValue(7)));
    }
}

TEST_F(QuickScroller, TheHandleFollowsTheMouse) {
    const int start = Bar->ValueToPixel(0), end = Bar->ValueToPixel(100);
    DragOn(Bar, start + 3, end + 3);
    EXPECT_EQ(Bar->Position(), 100);
    EXPECT_GT(Form->Changes, 1);
    EXPECT_EQ(Form->Releases, 1);
    DragOn(Bar, end + 3, start - 50);
    EXPECT_EQ(Bar->Position(), 0);
    ClickAt(On(Bar, 100).X, On(Bar, 100).Y);
    EXPECT_NEAR(Bar->Position(), 50, 1) << "a press on the track centres the handle there";
}

TEST_F(QuickScroller, AHeldArrowRepeats) {
    Bar->SetOptions({nbSlideKnob});
    MoveMouse(On(Bar, 190).X, On(Bar, 190).Y);
    PressMouse();
    EXPECT_EQ(Bar->Position(), 1);
    EXPECT_TRUE(PumpUntil([&] { return Bar->Position() > 3; }));
    const double position = Bar->Position();
    ReleaseMouse();
    Pump(100);
    EXPECT_NEAR(Bar->Position(), position, 2);
    Bar->HandleArrowKey(40, 1);
    EXPECT_NEAR(Bar->Position(), position, 2);
    const double before = Bar->Position();
    Bar->HandleArrowKey(40, 2);
    Bar->HandleArrowKey(40, 0);
    EXPECT_EQ(Bar->Position(), before - 1);
}

TEST_F(QuickScroller, ItsPartsAreLitOnlyBelowTheMouse) {
    const int handle = 24 + Bar->HandleSize() / 2, track = 100, arrow = Bar->Width() - 10;
    const auto look = [&] {
        std::vector<TColor> pixels;
        for (const int x : {handle, arrow}) pixels.push_back(ScreenPixel(On(Bar, x).X, On(Bar, x).Y));
        return pixels;
    };
    Bar->SetBtnStyle(FS_VectorTransparent);
    for (const TNumBarOptions options : {TNumBarOptions{}, {nbIncrementalScroll}}) {  // the track presses an arrow
        Bar->SetOptions(options);
        MoveMouse(5, 5);
        Pump(100);
        const auto dark = look();
        for (const int start : {handle, track, arrow}) {
            const TPoint from = On(Bar, start);
            MoveMouse(from.X, from.Y);
            EXPECT_TRUE(PumpUntil([&] { return look() != dark; })) << start;
            DragMouse(from, {from.X, from.Y + 80});
            Bar->SetPosition(0);
            EXPECT_TRUE(PumpUntil([&] { return look() == dark; })) << start;
        }
    }
}

TEST_F(QuickScroller, TheEdgesOfASelectionMove) {
    const int start = View->ValueToPixel(100), end = View->ValueToPixel(200);
    DragOn(View, start + 2, start - 48);
    EXPECT_NEAR(View->Position(), 50, 2);
    EXPECT_NEAR(View->Position() + View->SelLength(), 200, 0.01);
    DragOn(View, end - 2, end + 98);
    EXPECT_NEAR(View->Position() + View->SelLength(), 300, 2);
    DragOn(View, end, end + 20);  // its middle
    EXPECT_NEAR(View->Position(), 70, 2);
}

TEST_F(QuickScroller, TheMiddleButtonPansAndZooms) {
    View->MoveSpeed = 0.01f;
    const TPoint p = On(View, 150);
    MoveMouse(p.X, p.Y);
    PressMouse(TButton::Middle);
    MoveMouse(p.X, p.Y + 100);
    EXPECT_NE(View->SelLength(), 100);
    EXPECT_NEAR(View->Position() + View->SelLength() / 2, 150, 0.01);
    ReleaseMouse(TButton::Middle);
    EXPECT_FALSE(IsEndlessDragging());
    EXPECT_EQ(Form->Releases, 1);
}

TEST_F(QuickScroller, ALostDragEndsOnce) {
    const TPoint p = On(View, 150);
    MoveMouse(p.X, p.Y);
    PressMouse(TButton::Middle);
    ASSERT_TRUE(IsEndlessDragging());
    SetCapture(Form->Handle());  // somebody else's window
    ReleaseCapture();
    Pump();
    EXPECT_FALSE(IsEndlessDragging());
    MoveMouse(10, 10);
    ReleaseMouse(TButton::Middle);
    EXPECT_EQ(Form->Releases, 1);
    DragOn(View, 150, 180);
    EXPECT_EQ(Form->Releases, 2) << "the next one ends with its button, though that went down on the handle";
    DragOn(Bar, 3, 100);
    EXPECT_GT(Bar->Position(), 0) << "other bars still work";
}

TEST_F(QuickScroller, GlidesToItsTarget) {
    Bar->SetSmoothingTime(150);
    Bar->ScrollTo(80);
    EXPECT_EQ(Bar->Position(), 80);
    EXPECT_LT(Bar->GetShownPosition(), 80);
    EXPECT_TRUE(PumpUntil([&] { return !Bar->IsSmoothing(); }));
    EXPECT_EQ(Bar->GetShownPosition(), 80);
    EXPECT_GT(Form->Changes, 3);
}

TEST_F(QuickScroller, AFlingGoesOnAndAnElasticEndComesBack) {
    Bar->SetOptions({nbElastic, nbAutoElastic, nbHideArrows, nbSlideKnob});
    Bar->SetMinMax(0, 1000);
    EXPECT_EQ(Bar->Min(), -300);
    EXPECT_EQ(Bar->MoveMin(), 0);
    Bar->SetInertiaTime(800);
    double flown = 0;
    for (int attempt = 0; attempt < 5 && flown < 5; attempt++) {  // on a busy machine the hand may stop on its way
        Bar->ScrollTo(0);
        Pump(300);
        const int start = Bar->ValueToPixel(0) + 3;
        MoveMouse(On(Bar, start).X, On(Bar, start).Y);
        PressMouse();
        for (int x = 0; x < 60; x += 6) MoveMouse(On(Bar, start + x).X, On(Bar, start + x).Y);
        const double released = Bar->Position();
        ReleaseMouse();
        Pump(1500);
        flown = Bar->Position() - released;
    }
    EXPECT_GT(flown, 5);

    Bar->SetInertiaTime(0);
    Bar->ScrollTo(-100, true, stSmooth | stRelease);
    EXPECT_EQ(Bar->Position(), 0);
}

TEST_F(QuickScroller, WheelAndKeys) {
    MoveMouse(On(Bar, 100).X, On(Bar, 100).Y);
    Bar->SetFocus();
    Bar->SetLineSize(10);
    TurnWheel(-1);
    EXPECT_EQ(Bar->Position(), 10) << "a large line is one notch";
    TypeKey(VK_NEXT);
    EXPECT_EQ(Bar->Position(), 20);
    TypeKey(VK_END);
    TypeKey(VK_LEFT);
    EXPECT_EQ(Bar->Position(), 90);
    EXPECT_EQ(Form->Releases, 4);
}

TEST(NumBar, HoldsWholeNumbers) {
    const TOwned<TNumBar> bar(Create<TNumBar>(nullptr));
    bar->SetOptions({nbCanSelect});
    EXPECT_EQ(bar->Options(), TNumBarOptions{nbInteger});
    bar->ScrollTo(7.4);
    EXPECT_EQ(bar->Position(), 7);
}
