// Text fields, used with a real keyboard and mouse.
#include "controls/text/QuickMemo.h"

#include <gtest/gtest.h>

#include "controls/buttons/QuickBtn.h"
#include "support/RealInput.h"
#include "vcl/Building.h"
#include "vcl/Clipbrd.h"
#include "vcl/Forms.h"

namespace {

class QuickMemo : public testing::Test {
public:
    void SetUp() override {
        MoveMouse(5, 5);
        Form.reset(Create<TForm>(nullptr));
        Form->SetBorderStyle(TFormBorderStyle::None);
        Form->SetBounds(200, 200, 300, 200);
        Memo = Add<TQuickMemo>({10, 10, 200, 100});
        Edit = Add<TQuickEdit>({10, 130, 100, 20});
        const struct {
            int Left, Key;
            const wchar_t* Caption;
        } buttons[] = {{10, VK_RETURN, L"Accept"}, {110, VK_SPACE, L"&Run"}};
        for (const auto& b : buttons) {
            auto* const button = Add<TQuickBtn>({b.Left, 160, 90, 20});
            button->SetStayDown(false);
            button->AccelKey = uint8_t(b.Key);
            button->SetCaption(b.Caption);
            button->OnClick = Bind<&QuickMemo::Clicked>(this);
        }
        Form->Show();
        Pump();
    }
    template <class T>
    T* Add(TBounds b) {
        T* const control = Create<T>(Form.get());
        control->SetParent(Form.get());
        control->SetBounds(b.Left, b.Top, b.Width, b.Height);
        control->QuickFont().SetName(L"P_Normal");
        return control;
    }
    void Clicked(TObject*) { ++Clicks; }
    void Changed(TObject*) { ++Changes; }
    TPoint OnScreen(int index) {  // the left edge of a character
        for (int y = 3; y < Memo->Height(); y += 4)
            for (int x = 0; x < Memo->Width(); ++x)
                if (Memo->CharIndexAt(x, y) == index) return Memo->ClientToScreen({x, y});
        return {};
    }

    TOwned<TForm> Form;
    TQuickMemo* Memo = nullptr;
    TQuickEdit* Edit = nullptr;
    int Clicks = 0, Changes = 0;
};

}  // namespace

TEST_F(QuickMemo, WhatIsTypedNeverPressesTheButtonsOfTheDialog) {
    Memo->SetFocus();
    TypeText(L"room run");
    TypeKey(VK_RETURN);
    TypeText(L"at");
    TypeKey(VK_SPACE);
    TypeText(L"night");
    EXPECT_EQ(Memo->Text(), L"room run\rat night");
    EXPECT_EQ(Clicks, 0);

    // A host that knows nothing of our shortcuts sends the character of Ctrl+M, which is that of Enter, too.
    BYTE keys[256];
    GetKeyboardState(keys);
    keys[VK_CONTROL] = 0x80;
    SetKeyboardState(keys);
    Memo->Perform(WM_KEYDOWN, 'M');
    Memo->Perform(WM_CHAR, L'\r');
    keys[VK_CONTROL] = 0;
    SetKeyboardState(keys);
    EXPECT_EQ(Memo->Text(), L"room run\rat night");

    // The space bar types its character: behind a dead key that is the accent.
    Memo->SetText({});
    for (const int modifier : {0, VK_SHIFT, VK_CONTROL}) TypeKey(VK_SPACE, modifier);
    Memo->Perform(WM_KEYDOWN, VK_SPACE);
    Memo->Perform(WM_CHAR, L'^');
    EXPECT_EQ(Memo->Text(), L" \u2006\u2000^");
    keys[VK_SHIFT] = 0x80;  // held while dictation or a program that fills in texts sends its characters
    SetKeyboardState(keys);
    Memo->SetText({});
    for (const wchar_t c : {L'a', L' ', L'b'}) {
        Memo->Perform(WM_KEYDOWN, VK_PACKET);
        Memo->Perform(WM_CHAR, WPARAM(c));
    }
    keys[VK_SHIFT] = 0;
    SetKeyboardState(keys);
    EXPECT_EQ(Memo->Text(), L"a b");

    Edit->SetOptions(Edit->Options() + qmNoUnfocus);
    Edit->SetFocus();
    TypeText(L"r n");
    EXPECT_EQ(Edit->Text(), L"r n");
    EXPECT_EQ(Clicks, 0);
    TypeKey(VK_RETURN);  // one line doesn't take it
    EXPECT_EQ(Clicks, 1);
}

TEST_F(QuickMemo, TextKeepsItsLines) {
    Memo->OnChange = Bind<&QuickMemo::Changed>(this);
    Memo->SetText(L"a\r\nb");
    EXPECT_EQ(Memo->Text(), L"a\rb");
    EXPECT_EQ(Changes, 1);
    Memo->AddLine(L"c");
    EXPECT_EQ(Memo->Text(), L"a\rb\rc");
    Memo->SetTextSilent(L"");
    EXPECT_EQ(Changes, 3);
    Edit->SetText(L"a\r\nb");
    EXPECT_EQ(Edit->Text(), L"a b");
    EXPECT_EQ(Edit->CaretPos(), 3);
    Edit->SetText({});
    Edit->InsertText(L"a\nb");  // as other systems end lines
    EXPECT_EQ(Edit->Text(), L"a b");
}

TEST_F(QuickMemo, UndoTakesBackTheLastEditAndGivesItAgain) {
    Memo->SetText(L"loud room");
    Memo->Undo();
    EXPECT_EQ(Memo->Text(), L"loud room");
    Memo->Select(0, 4);
    Memo->InsertText(L"small");
    Memo->Undo();
    EXPECT_EQ(Memo->Text(), L"loud room");
    EXPECT_EQ(Memo->GetSelText(), L"loud");
    Memo->Undo();
    EXPECT_EQ(Memo->Text(), L"small room");

    Memo->SetText({});
    Memo->SetFocus();
    TypeText(L"a\U0001F3B9");  // one character in two halves
    EXPECT_EQ(Memo->Text(), L"a\U0001F3B9");
    Memo->Undo();
    EXPECT_EQ(Memo->Text(), L"a");
}

TEST_F(QuickMemo, KeysMoveSelectAndDelete) {
    Memo->SetFocus();
    const struct {
        const wchar_t* Before;
        int Caret, Key, Modifier;
        const wchar_t* After;
        int CaretAfter;
        const wchar_t* Selected;
    } cases[] = {
        {L"ab cd", 2, VK_RIGHT, VK_SHIFT, L"ab cd", 3, L" "},
        {L"ab cd", 5, VK_LEFT, VK_CONTROL, L"ab cd", 3, L""},
        {L"ab cd", 5, VK_BACK, VK_CONTROL, L"ab ", 3, L""},
        {L"ab cd", 3, VK_BACK, VK_CONTROL, L"cd", 0, L""},
        {L"ab cd", 0, VK_DELETE, 0, L"b cd", 0, L""},
        {L"ab", 0, VK_BACK, 0, L"ab", 0, L""},
        {L"ab", 2, VK_DELETE, 0, L"ab", 2, L""},
        {L"a\rbc\rd", 3, VK_HOME, 0, L"a\rbc\rd", 2, L""},
        {L"a\rbc\rd", 2, VK_END, 0, L"a\rbc\rd", 4, L""},
        {L"ab\rcd\ref", 4, VK_DOWN, 0, L"ab\rcd\ref", 7, L""},
        {L"ab\rcd\ref", 4, VK_UP, 0, L"ab\rcd\ref", 1, L""},
        {L"a\xD83C\xDFB5", 3, VK_BACK, 0, L"a", 1, L""},  // a note takes two characters
        {L"ab cd", 1, 'A', VK_CONTROL, L"ab cd", 5, L"ab cd"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << &test - cases);
        Memo->SetText(test.Before);
        Memo->SetCaretPos(test.Caret);
        TypeKey(test.Key, test.Modifier);
        EXPECT_EQ(Memo->Text(), test.After);
        EXPECT_EQ(Memo->CaretPos(), test.CaretAfter);
        EXPECT_EQ(Memo->GetSelText(), test.Selected);
    }
}

TEST_F(QuickMemo, TheMouseSelectsCharactersWordsAndLines) {
    Memo->SetText(L"small dry room\rat night");
    Memo->SetFocus();
    DragMouse(OnScreen(1), OnScreen(4));
    EXPECT_EQ(Memo->GetSelText(), L"mal");
    DoubleClickAt(OnScreen(7).X, OnScreen(7).Y);
    EXPECT_EQ(Memo->GetSelText(), L"dry ");
    const TPoint night = Memo->ScreenToClient(OnScreen(17));
    Memo->MouseDown(mbLeft, {ssLeft, ssCtrl}, night.X, night.Y);
    EXPECT_EQ(Memo->GetSelText(), L"at night");
}

TEST_F(QuickMemo, ClipboardAndAccessModes) {
    Memo->SetText(L"hall");
    Memo->SetFocus();
    TypeKey('A', VK_CONTROL);
    TypeKey('C', VK_CONTROL);
    TypeKey(VK_END);
    TypeKey('V', VK_CONTROL);
    EXPECT_EQ(Memo->Text(), L"hallhall");

    Edit->SetOptions({qmSingleLine, qmPassword});
    Edit->SetText(L"secret");
    Edit->SelectAll();
    Edit->Perform(WM_CUT);
    EXPECT_EQ(Clipboard().GetAsText(), L"hall");

    Memo->SetAccessMode(qmReadOnly);
    Memo->SetFocus();
    TypeText(L"x");
    TypeKey(VK_BACK);
    TypeKey('V', VK_CONTROL);
    EXPECT_EQ(Memo->Text(), L"hallhall");
    TypeKey('A', VK_CONTROL);
    TypeKey('C', VK_CONTROL);
    EXPECT_EQ(Clipboard().GetAsText(), L"hallhall");
}

TEST_F(QuickMemo, EachLineOfTheMenuPartsSomething) {
    for (TQuickCustomMemo* const field : {static_cast<TQuickCustomMemo*>(Memo), static_cast<TQuickCustomMemo*>(Edit)})
        for (const auto mode : {qmFull, qmReadOnly}) {
            field->SetAccessMode(mode);
            TPopupMenu* const menu = field->GetPopupMenu();
            menu->OnPopup(menu);
            bool followsLine = true;
            for (int i = 0; i < menu->Items()->Count(); ++i) {
                const TMenuItem& item = *menu->Items()->Items(i);
                if (!item.Visible()) continue;
                const bool isLine = item.Caption().starts_with(L'-');
                EXPECT_FALSE(isLine && followsLine) << i << ", mode " << mode;
                followsLine = isLine;
            }
            EXPECT_FALSE(followsLine) << "at the end, mode " << mode;
        }
}

TEST_F(QuickMemo, NumbersAreTypedWithoutLetters) {
    Edit->SetOptions({qmSingleLine, qmNumerical});
    Edit->SetFocus();
    TypeText(L"-1x,5");
    EXPECT_EQ(Edit->Text(), L"-1,5");
}

TEST_F(QuickMemo, EscapeAndEnterLeaveAField) {
    Edit->SetFocus();
    TypeKey(VK_ESCAPE);
    EXPECT_FALSE(Edit->Focused());
    EXPECT_TRUE(Form->Visible());
    Edit->SetFocus();
    TypeKey(VK_RETURN);
    EXPECT_TRUE(Memo->Focused());
    EXPECT_EQ(Clicks, 0);
}

// Editing one paragraph must give what laying out the whole text gives.
TEST(MemoLayout, AnEditMovesTheRest) {
    TQuickFont font;
    const TMemoLayout::TSettings settings = {100, 0, QFT_WordWrap | QFT_Editing};
    const String versions[] = {
        L"",
        L"one long line that has to wrap\rtwo\rthree",
        L"one long line that has to wrap, now more\rtwo\rthree",
        L"one long line that has to wrap, now moretwo\rthree",
        L"one long line that has to wrap, now moretwo\rthree\r",
        L"x\r\rone long line that has to wrap, now moretwo\rthree\r",
        L"x\r",
        L"x",
    };
    TMemoLayout edited;
    for (const String& text : versions) {
        TMemoLayout fresh;
        fresh.Update(font, text, settings);
        edited.Update(font, text, settings);
        EXPECT_EQ(edited.Bottom(), fresh.Bottom());
        for (int i = 0; i <= int(text.size()); ++i) {
            const TQFCharPos a = edited.GetPos(i), b = fresh.GetPos(i);
            EXPECT_EQ(a.Left, b.Left);
            EXPECT_EQ(a.LineTop, b.LineTop);
            if (text[size_t(i)] == L' ') continue;
            EXPECT_EQ(edited.CharIndexAt((a.Left + a.Right) / 2, a.LineTop + 1), i);
        }
    }
}
