// Forms and controls under a real mouse and keyboard.
#include "vcl/Forms.h"

#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "support/Resources.h"
#include "support/User.h"
#include "vcl/Building.h"
#include "vcl/ExtCtrls.h"

namespace {
// A patch of colour that writes down what happens to it.
class TPatch : public TGraphicControl {
public:
    String Log;
    void Paint() override {
        Canvas().Brush().SetColor(Color());
        Canvas().FillRect(GetClientRect());
    }
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override {
        Log += L"d" + IntToStr(x) + L"," + IntToStr(y) + L" ";
        TGraphicControl::MouseDown(button, shift, x, y);
    }
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override {
        Log += L"u ";
        TGraphicControl::MouseUp(button, shift, x, y);
    }
    void Click() override {
        Log += L"c ";
        TGraphicControl::Click();
    }
    void CaptureLost() override { Log += L"lost "; }
    void Dispatch(TMessage& message) override {
        if (message.Msg == CM_MOUSEENTER) Log += L"> ";
        if (message.Msg == CM_MOUSELEAVE) Log += L"< ";
        TGraphicControl::Dispatch(message);
    }
};

class TField : public TCustomControl {
public:
    String Text, Log;
    void Init() override {
        TCustomControl::Init();
        SetTabStop(true);
        OnEnter = Bind<&TField::Entered>(this);
        OnExit = Bind<&TField::Left>(this);
    }
    void Entered(TObject*) { Log += L"in "; }
    void Left(TObject*) { Log += L"out "; }
    void KeyPress(wchar_t& key) override { Text += key; }
    void Paint() override {
        Canvas().Brush().SetColor(Color());
        Canvas().FillRect(GetClientRect());
    }
    void MouseDown(TMouseButton, TShiftState, int, int) override { SetFocus(); }
    bool DoMouseWheel(TShiftState, int delta, TPoint) override {
        Log += L"wheel" + IntToStr(delta) + L" ";
        return true;
    }
};

class TTestForm : public TForm {
public:
    TPatch *Patch = nullptr, *Covered = nullptr;
    TField *First = nullptr, *Second = nullptr;
    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(100, 100, 300, 200);
        SetColor(0x604020);
        Covered = Make<TPatch>(this, L"Covered", {10, 10, 100, 50});
        Covered->SetColor(clYellow);
        Patch = Make<TPatch>(this, L"Patch", {10, 10, 100, 50});
        Patch->SetColor(clRed);
        First = Make<TField>(this, L"First", {10, 70, 100, 30});
        First->SetColor(clWhite);
        Second = Make<TField>(this, L"Second", {10, 110, 280, 80});
        Second->SetColor(clLime);
        Second->SetAnchors({akLeft, akTop, akRight, akBottom});
    }
};

class Forms : public testing::Test {
protected:
    TOwned<TTestForm> Form{Create<TTestForm>(nullptr)};
    void SetUp() override {
        Form->Show();
        Pump(200);
    }
};
}  // namespace

TEST_F(Forms, PaintTheirControlsInOrder) {
    EXPECT_EQ(ScreenPixel(105, 105), 0x604020u);
    EXPECT_EQ(ScreenPixel(150, 130), clRed);
    EXPECT_EQ(ScreenPixel(150, 185), clWhite);
    Form->Patch->Hide();
    Pump();
    EXPECT_EQ(ScreenPixel(150, 130), clYellow);
}

TEST_F(Forms, RouteTheMouseToTheTopmostControl) {
    ClickAt(120, 120);
    EXPECT_EQ(Form->Patch->Log, L"> d10,10 c u ");
    EXPECT_EQ(Form->Covered->Log, L"");
    Form->Patch->Log.clear();
    PressMouse();
    MoveMouse(350, 250);
    ReleaseMouse();
    EXPECT_EQ(Form->Patch->Log, L"d10,10 < u ") << "a release elsewhere is no click";
}

TEST_F(Forms, TellWhoLosesTheMouseInTheMiddleOfADrag) {
    MoveMouse(120, 120);
    PressMouse();
    SetCapture(Form->Handle());  // the same window, but for somebody else
    ReleaseCapture();
    ReleaseMouse();
    EXPECT_EQ(Form->Patch->Log, L"> d10,10 lost ");
}

TEST_F(Forms, MoveTheFocusWithMouseAndTab) {
    Form->SetFocus();
    ClickAt(120, 190);
    TypeText(L"ab");
    TypeKey(VK_TAB);
    TypeText(L"c");
    EXPECT_EQ(Form->First->Text, L"ab");
    EXPECT_EQ(Form->Second->Text, L"c");
    EXPECT_EQ(Form->First->Log, L"in out ");
    TurnWheel(-1);
    EXPECT_EQ(Form->Second->Log, L"in wheel-120 ");
}

TEST_F(Forms, KeepDistancesToTheEdgesThatControlsAreAnchoredTo) {
    Form->SetBounds(100, 100, 350, 220);
    EXPECT_EQ(Form->Second->BoundsRect(), (TRect{10, 110, 340, 210}));
    Form->SetBounds(100, 100, 300, 200);
    Form->ScaleBy(3, 2);
    EXPECT_EQ(Form->Second->BoundsRect(), (TRect{15, 165, 435, 285}));
    EXPECT_EQ(Form->Width(), 450);
}

TEST_F(Forms, MayBeFreedByTheirOwnControls) {
    TTestForm* form = Create<TTestForm>(nullptr);
    form->SetLeft(500);
    struct TFreer {
        TForm* Form;
        void Free(TObject*) { Form->Free(); }
    } freer{form};
    form->Patch->OnClick = Bind<&TFreer::Free>(&freer);
    form->Show();
    Pump(100);
    const TWeakRef<TForm> alive(form);
    ClickAt(520, 120);
    EXPECT_FALSE(alive);
}

TEST_F(Forms, RunAsDialogs) {
    const TOwned<TTestForm> dialog(Create<TTestForm>(nullptr));
    dialog->SetLeft(500);
    struct TCloser {
        TForm *Dialog, *Below;
        bool BelowEnabled = true;
        void Click(TObject*) {
            BelowEnabled = IsWindowEnabled(Below->Handle());
            Dialog->ModalResult = mrOk;
        }
    } closer{dialog.get(), Form.get()};
    dialog->Patch->OnClick = Bind<&TCloser::Click>(&closer);
    // The click waits in the queue until the dialog is there.
    struct TClicker {
        void Tick(TObject* timer) {
            static_cast<TTimer*>(timer)->SetEnabled(false);
            ClickAt(520, 120);
        }
    } clicker;
    const TOwned<TTimer> timer(Create<TTimer>(nullptr));
    timer->SetInterval(300);
    timer->SetOnTimer(Bind<&TClicker::Tick>(&clicker));
    EXPECT_EQ(dialog->ShowModal(), mrOk);
    EXPECT_FALSE(closer.BelowEnabled);
    EXPECT_FALSE(dialog->Showing());
    EXPECT_TRUE(IsWindowEnabled(Form->Handle()));
    EXPECT_EQ(Application->ModalLevel(), 0);
}

TEST_F(Forms, ShowWhatTheirHandlersThrow) {
    struct THandler {
        String Text;
        void Raise(TObject*) { throw Exception(L"no such sample"); }
        void Show(TObject*, const String& text) { Text = text; }
    } handler;
    Application->OnException = Bind<&THandler::Show>(&handler);
    Form->Patch->OnClick = Bind<&THandler::Raise>(&handler);
    ClickAt(120, 120);
    Application->OnException = {};
    EXPECT_EQ(handler.Text, L"no such sample");
}

TEST_F(Forms, KeepTheOrderOfWindowsThatComeLater) {
    Form->First->SetBounds(10, 100, 100, 50);  // below Second, which came after it
    Pump();
    EXPECT_EQ(ScreenPixel(150, 230), clLime);
    Form->First->Hide();
    Form->First->RecreateWnd();
    Form->First->Show();
    Pump();
    EXPECT_EQ(ScreenPixel(150, 230), clLime);
    Form->First->BringToFront();
    Pump();
    EXPECT_EQ(ScreenPixel(150, 230), clWhite);
}

// A host's window, with a panel of ours in it.
TEST(Panels, LiveInWindowsOfAHost) {
    const HWND host = CreateWindowExW(0, L"STATIC", L"", WS_POPUP | WS_VISIBLE, 100, 100, 400, 300, nullptr, nullptr,
                                      nullptr, nullptr);
    const TOwned<TField> panel(Create<TField>(nullptr));
    panel->SetBounds(20, 20, 200, 100);
    panel->SetColor(clBlue);
    panel->SetParentWindow(host);
    Pump(100);
    EXPECT_EQ(ScreenPixel(130, 130), clBlue);
    ClickAt(130, 130);
    TypeText(L"x");
    EXPECT_EQ(panel->Text, L"x");
    panel->Hide();
    Pump(100);
    EXPECT_NE(ScreenPixel(130, 130), clBlue);
    panel->Show();
    DestroyWindow(host);  // without a word to us
    EXPECT_FALSE(panel->HandleAllocated());
    panel->Hide();
    panel->Show();  // waits for another parent
    EXPECT_FALSE(panel->HandleAllocated());
}

// Below a window that the host keeps on top nobody would see the dialog that everything waits for.
TEST(Panels, DialogsOpenAboveTheHostsTopmostWindow) {
    const auto makeWindow = [](DWORD style, HWND owner) {
        return CreateWindowExW(style, L"STATIC", L"", WS_POPUP | WS_VISIBLE, 100, 100, 400, 300, owner, nullptr,
                               nullptr, nullptr);
    };
    const HWND main = makeWindow(0, nullptr), editor = makeWindow(WS_EX_TOPMOST, main);
    Application->SetHandle(main);
    const TOwned<TField> panel(Create<TField>(nullptr));
    panel->SetParentWindow(editor);
    const TOwned<TForm> dialog(Create<TTestForm>(nullptr));
    dialog->SetBounds(150, 150, 200, 100);
    dialog->HandleNeeded();
    SetActiveWindow(editor);
    const TOnce look([&] { return dialog->Showing(); },
                     [&] {
                         EXPECT_EQ(WindowFromPoint({200, 200}), dialog->WindowHandle());
                         dialog->ModalResult = mrOk;
                     });
    EXPECT_EQ(dialog->ShowModal(), mrOk);
    // A list of presets closes when a dialog opens, and would take it along.
    for (const HWND active : {main, makeWindow(WS_EX_TOPMOST, main)}) {
        SetActiveWindow(active);
        EXPECT_EQ(Application->DialogOwner(), editor);
    }
    for (const int unseen : {SW_MINIMIZE, SW_HIDE}) {
        ShowWindow(editor, unseen);
        EXPECT_EQ(Application->DialogOwner(), main);
    }
    Application->SetHandle(nullptr);
    DestroyWindow(main);
}

// The host may close the plug-in while one of its dialogs is open.
TEST(Library, StopsWhenItsDialogHasReturned) {
    struct TStopper {
        TForm* Dialog;
        bool HasStopped = false;
        void Tick(TObject* timer) {
            static_cast<TTimer*>(timer)->Free();
            AfterCalls([this] {
                StopForms();
                StartForms();
                HasStopped = true;
            });
            Dialog->ModalResult = mrOk;
        }
    } stopper{Create<TTestForm>(nullptr)};
    auto* const timer = Create<TTimer>(nullptr);
    timer->SetInterval(50);
    timer->SetOnTimer(Bind<&TStopper::Tick>(&stopper));
    {
        const TCallScope scope;
        EXPECT_EQ(stopper.Dialog->ShowModal(), mrOk);
        EXPECT_FALSE(stopper.HasStopped);
        stopper.Dialog->Free();
    }
    EXPECT_TRUE(stopper.HasStopped);
}

TEST(Library, LeavesNothingBehindWhenItStops) {
    StopForms();
    TResources before;
    for (int i = 0; i < 20; ++i) {
        StartForms();
        auto* form = Create<TTestForm>(Application);
        form->Show();
        auto* timer = Create<TTimer>(form);
        timer->SetInterval(1);
        Pump(20);
        StopForms();
        WNDCLASSW found;
        EXPECT_FALSE(GetClassInfoW(ModuleInstance(), L"HalvorinControl8", &found));
        if (i == 10) before = CountResources();
    }
    const TResources after = CountResources();
    EXPECT_GT(before.GdiObjects, 0);
    EXPECT_LE(after.GdiObjects, before.GdiObjects) << before << " / " << after;
    EXPECT_LE(after.Windows, before.Windows) << before << " / " << after;
    EXPECT_LE(after.Handles, before.Handles) << before << " / " << after;
    StartForms();
}
