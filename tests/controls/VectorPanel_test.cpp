// Panels that scroll and fold, under a real mouse.
#include "controls/VectorPanel.h"

#include <gtest/gtest.h>

#include "controls/buttons/QuickBtn.h"
#include "support/RealInput.h"
#include "ui/InterfaceSettings.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

// Builds two panels in a buffered root: Panel, 200 pixels square, which folds, scrolls and pans,
// and Padded, which has an aligned child. Each test gets a new form, with the mouse parked off
// both panels. Tests change the content or the range and then pump messages, since positions and
// heights may glide to their targets. Many expected numbers come from the child's top at 60 and
// the panel's height of 200.
class TPanelForm : public TForm {
public:
    TWPControl* Root = nullptr;
    TVectorPanel *Panel = nullptr, *Padded = nullptr;
    TQuickBtn* Child = nullptr;
    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(200, 200, 400, 400);
        Root = Make<TWPControl>(this, L"Root", {0, 0, 400, 400});
        SetBufferRoot(Root, true);
        Panel = Make<TVectorPanel>(this, Root, L"Panel", {50, 50, 200, 200});
        Panel->SetCaption(L"Options");
        Panel->SetStyle(psSober);
        Panel->ScrollOptions += {sbCollapsible, sbAutoVMax, sbPan};
        Child = Make<TQuickBtn>(this, Panel, L"Child", {20, 60, 60, 20});

        Padded = Make<TVectorPanel>(this, Root, L"Padded", {260, 50, 100, 100});
        Padded->SetCaption(L"Padded");
        Padded->ScrollOptions += sbAutoPadding;
        Make<TQuickBtn>(this, Padded, L"Aligned", {0, 0, 60, 20})->SetAlign(alTop);
    }
};

class Panels : public testing::Test {
protected:
    void SetUp() override {
        Form.reset(Create<TPanelForm>(nullptr));
        Form->Show();
        MoveMouse(580, 580);
        Panel = Form->Panel;
    }
    void MakeTall() {
        // The child now reaches from 60 to 560, and Realign lets sbAutoVMax take up the new
        // height.
        Form->Child->SetHeight(500);
        Panel->Realign();
        Pump(50);
    }
    TOwned<TPanelForm> Form;
    TVectorPanel* Panel = nullptr;
};

}  // namespace

TEST_F(Panels, TheBarComesAndGoesWithTheContent) {
    ASSERT_TRUE(Panel->Scroller(1));
    EXPECT_FALSE(Panel->Scroller(1)->Visible());
    MakeTall();
    EXPECT_EQ(Panel->VMax(), 560);
    EXPECT_TRUE(Panel->Scroller(1)->Visible());
    EXPECT_EQ(Panel->Scroller(1)->Max(), 360);
    EXPECT_FALSE(Panel->Scroller(0));

    Panel->SetHMax(400);  // each bar takes its room from the other
    // A bar is 17 pixels thick, which leaves 183: 400 - 183 = 217 across, and 560 - 183 = 377 down
    // instead of 360.
    EXPECT_EQ(Panel->Scroller(0)->Max(), 217);
    EXPECT_EQ(Panel->Scroller(1)->Max(), 377);

    Panel->SetVPos(100);
    EXPECT_TRUE(PumpUntil([&] { return Panel->VPos() == 100; }));
    // While this option is on, the range follows the children, so it goes before a range is set by
    // hand. -1 means no range and takes the bar away.
    Panel->ScrollOptions -= sbAutoVMax;
    Panel->SetVMax(-1);
    EXPECT_FALSE(Panel->Scroller(1));
    EXPECT_EQ(Form->Child->Top(), 60) << "the content didn't come back";
}

TEST_F(Panels, AnEmptyOneThatFollowsItsChildrenHasNoBar) {
    Form->Child->Free();
    Panel->SetVMax(500);
    EXPECT_FALSE(Panel->Scroller(1));
    EXPECT_EQ(Panel->VMax(), -1);
}

TEST_F(Panels, TheWheelMovesTheChildren) {
    Panel->SetFocus();
    TurnWheel(-1);
    EXPECT_EQ(Form->Child->Top(), 60);
    MakeTall();
    TurnWheel(-2);
    // The two agree once the glide is over.
    ASSERT_TRUE(PumpUntil([&] { return Panel->Scroller(1)->Position() == Panel->VPos(); }));
    EXPECT_GT(Panel->VPos(), 0);
    EXPECT_EQ(Form->Child->Top(), 60 - Panel->VPos());
    // The child has moved up, so the range must be measured with the scroll position added back,
    // or it would shrink as the panel scrolls.
    EXPECT_EQ(Panel->VMax(), 560);
}

// The child leaves only a strip of the panel free.
TEST_F(Panels, ThePictureMovesWithTheChildren) {
    Form->Child->Hide();
    auto* const plate = Make<TWPControl>(Form.get(), Panel, L"Plate", {0, 0, 180, 500});
    auto* const mark = Make<TWPControl>(Form.get(), plate, L"Mark", {0, 100, 180, 40});
    mark->SetColor(0x0000FF);
    Panel->Realign();
    Pump(100);
    const auto seen = [&](int y) {
        const TPoint p = Panel->ClientToScreen({60, y});
        return ScreenPixel(p.X, p.Y) == 0x0000FF;
    };
    ASSERT_TRUE(seen(120));
    Panel->SetVPos(45);
    ASSERT_TRUE(PumpUntil([&] { return Panel->VPos() == 45; }));
    Pump(50);
    // The mark lay at 100 to 140 and is now at 55 to 95, so 60 is in it and 120 isn't.
    EXPECT_TRUE(seen(60)) << "where a click finds it";
    EXPECT_FALSE(seen(120));
}

TEST_F(Panels, TheMiddleButtonPans) {
    MakeTall();
    MoveMouse(420, 350);
    PressMouse(TButton::Middle);
    // 50 pixels up drag the content up by as much. x = 420 is 170 in the panel, right of the
    // child, which ends at 80.
    MoveMouse(420, 300);
    ASSERT_TRUE(PumpUntil([&] { return Panel->VPos() == 50; })) << Panel->VPos();
    ReleaseMouse(TButton::Middle);
    MoveMouse(420, 340);
    Pump(100);
    EXPECT_EQ(Panel->VPos(), 50);
}

TEST_F(Panels, ScrollingIntoViewMovesNoMoreThanItMust) {
    Panel->ScrollOptions -= {sbAutoVMax, sbScrollChildren};
    Panel->SetVMax(1000);
    const TRect view = Panel->GetViewRect();
    const auto show = [&](int top, int bottom) {
        Panel->ScrollIntoView({0, top, 10, bottom});
        PumpUntil([&] { return Panel->Scroller(1)->Position() == Panel->VPos(); });
        return Panel->VPos();
    };
    EXPECT_EQ(show(view.Top, view.Bottom), 0);
    EXPECT_EQ(show(600, 620), 620 - view.Bottom);
    // This is in view already, so nothing moves. The call before had to bring in the bottom edge,
    // the next one brings in the top.
    EXPECT_EQ(show(600, 610), 620 - view.Bottom);
    EXPECT_EQ(show(300, 310), 300 - view.Top);
}

TEST_F(Panels, PaddingKeepsAlignedChildrenBelowTheCaption) {
    EXPECT_GT(Form->Padded->CaptionRect().Bottom, 0);
    EXPECT_EQ(Form->Padded->Controls(0)->Top(), Form->Padded->CaptionRect().Bottom);
}

TEST_F(Panels, FoldToTheirCaptionAndBack) {
    for (const int level : {0, 2}) {  // at once, and gliding
        SetFancyAnimationLevel(level);
        ClickAt(440, 260);  // the arrow at the right end
        EXPECT_TRUE(Panel->Collapsed());
        EXPECT_TRUE(PumpUntil([&] { return Panel->Height() == Panel->CaptionRect().Bottom - 1; })) << Panel->Height();
        ClickAt(300, 260);  // folded, all of the caption opens it
        EXPECT_FALSE(Panel->Collapsed());
        EXPECT_TRUE(PumpUntil([&] { return Panel->Height() == 200; })) << Panel->Height();
        EXPECT_EQ(Form->Child->Top(), 60);
    }
    SetFancyAnimationLevel(2);
}

TEST_F(Panels, KeepTheirHeightsWhenTheScaleChanges) {
    // Without gliding, the height can be read right after unfolding. The level outlives the test,
    // so it goes back to 2 at the end.
    SetFancyAnimationLevel(0);
    Panel->SetCollapsed(true);
    // The panel is folded now, so the height it keeps for unfolding has to be scaled too, from 200
    // to 400.
    Form->Root->ScaleBy(2, 1);
    Panel->SetCollapsed(false);
    EXPECT_EQ(Panel->Height(), 400);
    EXPECT_EQ(Form->Child->Top(), 120);
    SetFancyAnimationLevel(2);
}
