// The ways of keys, the wheel, the right button and hints through forms and panels.
#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"
#include "vcl/Menus.h"

namespace {
struct TTestMenu : TPopupMenu {
    TPoint Shown;
    void Popup(int x, int y) override { Shown = {x, y}; }
};

// A button that its letter or Escape clicks.
struct TKeyButton : TGraphicControl {
    wchar_t Key = 0;
    int Clicks = 0;
    void Dispatch(TMessage& message) override {
        if (message.Msg != CM_DIALOGCHAR || message.WParam != Key) return TGraphicControl::Dispatch(message);
        ++Clicks;
        message.Result = 1;
    }
};

struct TBox : TCustomControl {
    String Log;
    void Paint() override {
        Canvas().Brush().SetColor(Color());
        Canvas().FillRect(GetClientRect());
    }
    void Dispatch(TMessage& message) override {
        if (message.Msg == CM_MOUSEENTER && !message.LParam) Log += L"> ";
        if (message.Msg == CM_MOUSELEAVE && !message.LParam) Log += L"< ";
        TCustomControl::Dispatch(message);
    }
    void KeyDown(uint16_t& key, TShiftState shift) override {
        Log += L"key" + IntToStr(key) + (shift.Has(ssCtrl) ? L"^ " : L" ");
        TCustomControl::KeyDown(key, shift);
    }
};

struct TInputForm : TForm {
    TBox *Outer = nullptr, *Inner = nullptr;
    TKeyButton* Button = nullptr;
    TTestMenu* Menu = nullptr;
    int Wheel = 0, Previewed = 0;
    bool Take = false;

    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(100, 100, 300, 200);
        Outer = Make<TBox>(this, L"Outer", {20, 20, 200, 150});
        Outer->SetColor(clYellow);
        Outer->SetHint(L"|A long hint");
        Outer->OnMouseWheel = Bind<&TInputForm::OuterWheel>(this);
        Inner = Make<TBox>(this, Outer, L"Inner", {20, 20, 100, 100});
        Inner->SetColor(clBlue);
        Inner->SetTabStop(true);
        Button = Make<TKeyButton>(this, Outer, L"Button", {130, 20, 50, 20});
        Button->Key = L'm';
        Menu = Make<TTestMenu>(this, L"Menu");
        KeyPreview = true;
        OnKeyDown = Bind<&TInputForm::Preview>(this);
    }
    void OuterWheel(TObject*, TShiftState, int delta, TPoint, bool& handled) {
        Wheel += delta;
        handled = true;
    }
    void Preview(TObject*, uint16_t& key, TShiftState) {
        ++Previewed;
        if (Take) key = 0;
    }
};

class Input : public testing::Test {
protected:
    TOwned<TInputForm> Form{Create<TInputForm>(nullptr)};
    void SetUp() override {
        MoveMouse(10, 10);
        Form->Show();
        Pump(100);
        Form->Inner->SetFocus();
        Pump();
    }
};
}  // namespace

TEST_F(Input, KeysGoToMenusAndButtonsBeforeTheFocusedControl) {
    TypeKey('M');
    EXPECT_EQ(Form->Button->Clicks, 1);
    EXPECT_EQ(Form->Inner->Log, L"key77 ");
    Form->Inner->Log.clear();

    auto* item = Create<TMenuItem>(nullptr);
    item->ShortCut = TextToShortCut(L"Ctrl+K");
    item->AutoCheck = true;
    Form->Menu->Items()->Add(item);
    TypeKey('K', VK_CONTROL);
    EXPECT_FALSE(item->Checked()) << "a menu that belongs to no control above has no say";
    EXPECT_EQ(Form->Inner->Log, L"key17^ key75^ ");
    Form->Outer->SetPopupMenu(Form->Menu);
    TypeKey('K', VK_CONTROL);
    EXPECT_TRUE(item->Checked());
    EXPECT_EQ(Form->Inner->Log, L"key17^ key75^ key17^ ");
}

TEST_F(Input, TheFormSeesKeysFirst) {
    Form->Take = true;
    TypeKey('A');
    EXPECT_EQ(Form->Previewed, 1);
    EXPECT_EQ(Form->Inner->Log, L"");
}

TEST_F(Input, TheWheelClimbsToWhoeverWantsIt) {
    MoveMouse(130, 130);
    TurnWheel(2);
    EXPECT_EQ(Form->Wheel, 240);
}

TEST_F(Input, TheRightButtonOpensTheMenuOfTheControlThere) {
    Form->Outer->SetPopupMenu(Form->Menu);
    ClickAt(260, 130, TButton::Right);  // the button, which has none
    EXPECT_EQ(Form->Menu->Shown, (TPoint{260, 130}));
    EXPECT_EQ(Form->Menu->PopupComponent, Form->Outer);
}

TEST_F(Input, ControlsKnowWhenTheMouseComesAndGoes) {
    MoveMouse(130, 130);
    EXPECT_EQ(Form->Outer->Log, L"> ");
    EXPECT_EQ(Application->Hint(), L"A long hint");
    EXPECT_EQ(Application->HintControl(), Form->Outer);
    MoveMouse(150, 150);
    EXPECT_EQ(Form->Outer->Log, L"> < ");
    EXPECT_EQ(Form->Inner->Log, L"> ");
    MoveMouse(10, 10);
    Pump(500);
    EXPECT_EQ(Form->Inner->Log, L"> < ");
    EXPECT_EQ(Application->Hint(), L"");
}

TEST_F(Input, AFormInAnotherOneCanHaveTheFocus) {
    auto* child = Create<TInputForm>(Form.get());
    child->SetBounds(0, 0, 150, 100);
    child->SetParent(Form.get());
    child->Show();
    child->Inner->SetFocus();
    Pump();
    EXPECT_TRUE(child->Inner->Focused());
    EXPECT_EQ(Form->ActiveControl(), child->Inner);
    EXPECT_EQ(GetParentForm(child->Inner, false), child);
    TypeKey('A');
    EXPECT_EQ(child->Inner->Log, L"key65 ");
    child->Hide();
    EXPECT_FALSE(child->Inner->Focused());
}
