// Menus as a model: shortcuts, accelerators, checks.
#include "vcl/Menus.h"

#include <gtest/gtest.h>

namespace {
struct TTestMenu : TPopupMenu {
    void Popup(int, int) override {}
};
struct TCounter {
    int Clicks = 0, Popups = 0;
    TMenuItem* Item = nullptr;
    void Click(TObject*) { ++Clicks; }
    void Enable(TObject*) {
        ++Popups;
        Item->SetEnabled(true);
    }
};
TMenuItem* Add(TMenuItem* parent, const wchar_t* caption) {
    auto* item = Create<TMenuItem>(nullptr);
    item->SetCaption(caption);
    parent->Add(item);
    return item;
}
}  // namespace

TEST(Menus, ShortcutsReadAndWriteAlike) {
    for (const wchar_t* text : {L"Ctrl+Z", L"Ctrl+Del", L"Ctrl+Up", L"Shift+Ctrl+F12", L"Alt+BkSp", L"Space", L"9"})
        EXPECT_EQ(ShortCutToText(TextToShortCut(text)), text);
    EXPECT_EQ(TextToShortCut(L"ctrl+shift+a"), scCtrl | scShift | 'A');
    EXPECT_EQ(TextToShortCut(L"Ctrl+"), scNone);
    EXPECT_EQ(ShortCutToText(scNone), L"");
}

TEST(Menus, AcceleratorsAreTheLettersAfterAMark) {
    EXPECT_TRUE(IsAccel('o', L"&Open"));
    EXPECT_TRUE(IsAccel('B', L"A && &b"));
    EXPECT_FALSE(IsAccel('b', L"A &&b"));
    const TOwned<TTestMenu> menu(Create<TTestMenu>(nullptr));
    TMenuItem *cut = Add(menu->Items(), L"Cut"), *copy = Add(menu->Items(), L"Copy"),
              *close = Add(menu->Items(), L"&Open");
    menu->Items()->RethinkHotkeys();
    EXPECT_EQ(cut->Caption(), L"&Cut");
    EXPECT_EQ(copy->Caption(), L"Co&py");
    EXPECT_EQ(close->Caption(), L"&Open");
}

TEST(Menus, RunItemsByTheirKeyWhenTheyCanBeUsed) {
    const TOwned<TTestMenu> menu(Create<TTestMenu>(nullptr));
    TMenuItem *edit = Add(menu->Items(), L"Edit"), *copy = Add(edit, L"Copy");
    TCounter counter{0, 0, copy};
    copy->ShortCut = TextToShortCut(L"F5");
    copy->SetEnabled(false);
    copy->OnClick = Bind<&TCounter::Click>(&counter);
    TMessage key{CN_KEYDOWN, VK_F5, 0};
    EXPECT_FALSE(menu->IsShortCut(key));
    menu->OnPopup = Bind<&TCounter::Enable>(&counter);  // decides at the last moment, as for the mouse
    EXPECT_TRUE(menu->IsShortCut(key));
    EXPECT_EQ(counter.Clicks, 1);
    edit->SetVisible(false);
    EXPECT_FALSE(menu->IsShortCut(key));
    EXPECT_TRUE(DispatchMenuCommand(copy->Command()));
    EXPECT_EQ(counter.Clicks, 2);
}

TEST(Menus, KeepOneItemOfARadioGroupChecked) {
    const TOwned<TTestMenu> menu(Create<TTestMenu>(nullptr));
    TMenuItem *a = Add(menu->Items(), L"A"), *b = Add(menu->Items(), L"B");
    a->RadioItem = b->RadioItem = a->AutoCheck = b->AutoCheck = true;
    a->Click();
    b->Click();
    b->Click();
    EXPECT_FALSE(a->Checked());
    EXPECT_TRUE(b->Checked());
    const uint16_t gone = b->Command();
    b->Free();
    EXPECT_EQ(menu->Items()->Count(), 1);
    EXPECT_FALSE(DispatchMenuCommand(gone));
}
