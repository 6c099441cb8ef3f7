// Tabs: choosing one by mouse and wheel, and keeping it.
#include "controls/buttons/QuickTabSelector.h"

#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

// Drives a tab selector on a borderless form at a fixed place on the screen, so clicks can be
// aimed in screen pixels. SetUp builds and shows a new form for each test and pumps messages
// before the first click. The form counts the OnChange calls in Changes, which tells announced
// changes from silent ones.
class TTabForm : public TForm {
public:
    TQuickTabSelector* Tabs = nullptr;
    int Changes = 0;
    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(300, 300, 500, 60);
        Tabs = Make<TQuickTabSelector>(this, L"Tabs", {10, 10, 400, 20});
        Tabs->OnChange = Bind<&TTabForm::Change>(this);
    }
    void Change(TObject*) { ++Changes; }
};

class TabSelector : public testing::Test {
protected:
    void SetUp() override {
        Form.reset(Create<TTabForm>(nullptr));
        Form->Show();
        Tabs = Form->Tabs;
        Pump(50);
    }
    TOwned<TTabForm> Form;
    TQuickTabSelector* Tabs = nullptr;
};

}  // namespace

TEST_F(TabSelector, ThePressedTabIsSelected) {
    for (const TTabSelectorStyle style : {tsNormal, tsItalic, tsArrow}) {
        Tabs->SetBtnStyle(style == tsNormal ? FS_GolFlat2 : FS_Sober);
        Tabs->SetStyle(style);
        Tabs->SetTabs({L"One", L"Two", L"Three"});
        for (const int index : {2, 0, 1}) {
            const TQuickBtn* const tab = Tabs->GetTab(index);
            const TPoint p = Tabs->ClientToScreen({tab->Left() + tab->Width() / 2, 10});
            ClickAt(p.X, p.Y);
            EXPECT_EQ(Tabs->TabIndex(), index) << "style " << style;
            EXPECT_TRUE(tab->Down());
        }
    }
    // Nine is three styles times three clicks. Each click goes to a tab that isn't selected yet,
    // also from one style to the next (1 to 2), and SetTabs adds no call of its own.
    EXPECT_EQ(Form->Changes, 9);
    EXPECT_EQ(Tabs->Perform(WM_NCHITTEST, 0, MAKELPARAM(700, 345)), HTTRANSPARENT) << "beside the tabs";
}

TEST_F(TabSelector, SteppingGoesRound) {
    Tabs->StepTab(1);  // there is none yet
    EXPECT_EQ(Tabs->TabIndex(), -1);
    Tabs->SetTabs({L"One", L"Two", L"Three"});
    Tabs->StepTab(1);
    EXPECT_EQ(Tabs->TabIndex(), 0);
    Tabs->StepTab(-1);
    EXPECT_EQ(Tabs->TabIndex(), 2);
    Tabs->DoMouseWheel({}, -120, {});
    EXPECT_EQ(Tabs->TabIndex(), 0);
}

TEST_F(TabSelector, NewTabsKeepTheSelectionSilently) {
    Tabs->SetTabs({L"One", L"Two", L"Three"});
    Tabs->SetTabIndex(2);
    Form->Changes = 0;
    Tabs->SetTabs({L"1", L"2", L"3", L"4"});
    EXPECT_EQ(Tabs->TabIndex(), 2);
    // Index 2 is gone with two tabs left, so the last one takes the selection.
    Tabs->SetTabs({L"1", L"2"});
    EXPECT_EQ(Tabs->TabIndex(), 1);
    EXPECT_EQ(Form->Changes, 0);
}

TEST_F(TabSelector, FillingTabsEndAtTheEdge) {
    Tabs->SetOptions(Tabs->Options() + tsFillWidth);
    Tabs->SetBtnStyle(FS_Sober);
    Tabs->SetTabs({L"One", L"Two", L"Three"});
    // None of the larger widths divides by three (401 is 3 * 133 + 2), so the tabs can't all be
    // equally wide. 3 and 0 only have to do no harm, and 302 shows that the tabs recover.
    for (const int width : {401, 250, 3, 0, 302}) {
        Tabs->SetWidth(width);
        if (width > 10) {
            EXPECT_EQ(Tabs->GetTab(2)->Left() + Tabs->GetTab(2)->Width(), width);
        }
    }
}
