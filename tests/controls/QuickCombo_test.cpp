// Drop-down lists, and the menus of buttons.
#include "controls/buttons/QuickCombo.h"

#include <gtest/gtest.h>

#include "support/ModalScript.h"
#include "ui/menus/QuickPopupWindow.h"
#include "vcl/Forms.h"

namespace {

class QuickCombo : public testing::Test {
protected:
    static void SetUpTestSuite() {
        if (!DefaultMenuProp) StartQuickMenus();
    }
    void SetUp() override {
        MoveMouse(5, 5);
        Form.reset(Create<TForm>(nullptr));
        Form->SetBorderStyle(TFormBorderStyle::None);
        Form->SetBounds(200, 200, 300, 100);
        Combo = Create<TQuickCombo>(Form.get());
        Combo->SetParent(Form.get());
        Combo->SetBounds(20, 20, 180, 22);
        Combo->OnChange = Bind<&QuickCombo::Changed>(this);
        Form->Show();
        Pump();
    }
    void Changed(TObject*) { ++Changes; }

    TOwned<TForm> Form;
    TQuickCombo* Combo = nullptr;
    int Changes = 0;
};

TMenuItem* ItemAt(int index) {
    return GetOpenQuickPopupMenu()->Items()->Items(index);
}

void ClickItem(int index) {
    const TRect r = GetOpenQuickPopupMenu()->Windows()[0]->ItemScreenRect(ItemAt(index));
    ClickAt(r.Left + 20, (r.Top + r.Bottom) / 2);
}

}  // namespace

TEST_F(QuickCombo, CountsOnlyWhatCanBeChosen) {
    Combo->SetItems({L"Resample", L"-elastique", L"e3 generic", L"-", L"A & B"});
    EXPECT_EQ(Combo->ItemCount(), 3);
    const struct {
        int Value, Line;
        const wchar_t* Caption;
    } cases[] = {{0, 0, L"Resample"}, {1, 2, L"e3 generic"}, {2, 4, L"A && B"}, {9, 4, L"A && B"}};
    for (const auto& test : cases) {
        Combo->SetValue(test.Value);
        EXPECT_EQ(Combo->GetValueLine(), test.Line);
        EXPECT_EQ(Combo->Caption(), test.Caption);
        EXPECT_EQ(Combo->LineToValue(test.Line), Combo->Value());
    }
    EXPECT_EQ(Changes, 0);
    Combo->SetItems({});
    EXPECT_EQ(Combo->Caption(), L"");
}

TEST_F(QuickCombo, TheEntryClickedIsTheEntryChosen) {
    for (const bool isSorted : {false, true}) {
        Combo->Options2.Put(tbSorted, isSorted);
        Combo->SetItems({L"Stereo", L"Mono", L"Left"});
        Combo->SetValue(1);
        Changes = 0;
        const int minWidth = DefaultMenuProp->MinWidth;
        const TModalScript script(
            {[] { EXPECT_GE(GetOpenQuickPopupMenu()->Windows()[0]->Width(), 170); }, [] { ClickItem(2); }},
            CloseQuickPopupMenu);
        Combo->Perform(WM_LBUTTONDOWN, MK_LBUTTON, MAKELPARAM(90, 10));
        EXPECT_FALSE(script.StayedOpen());
        EXPECT_EQ(DefaultMenuProp->MinWidth, minWidth);
        Application->ProcessMessages();
        EXPECT_EQ(Combo->Caption(), isSorted ? L"Stereo" : L"Left");
        EXPECT_EQ(Changes, 1);
    }
}

TEST_F(QuickCombo, TheWheelStepsRoundTheEntriesInTheirOrder) {
    Combo->SetItems({L"1/4", L"2/4", L"-", L"1/3"});
    String seen;
    for (int i = 0; i < 4; i++) {
        Combo->DoMouseWheel({}, -WHEEL_DELTA, {});
        seen += Combo->Caption() + L" ";
    }
    Combo->Options2 += tbSorted;
    for (int i = 0; i < 3; i++) {
        Combo->DoMouseWheel({}, WHEEL_DELTA, {});
        seen += Combo->Caption() + L" ";
    }
    EXPECT_EQ(seen, L"2/4 1/3 1/4 2/4 1/4 1/3 2/4 ");
}

TEST_F(QuickCombo, ADialogMayCloseBeforeItsChoiceArrives) {
    Combo->SetItems({L"Stereo", L"Mono"});
    {
        const TModalScript script({[] { ClickItem(1); }}, CloseQuickPopupMenu);
        Combo->Perform(WM_LBUTTONDOWN, MK_LBUTTON, MAKELPARAM(90, 10));
    }
    Form.reset();
    Pump();
    EXPECT_EQ(Changes, 0);
}
