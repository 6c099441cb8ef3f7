// Quick controls under a real mouse: drags, losing the mouse, the disabled look, fonts, dropped files.
#include "ui/QuickControls.h"

#include <gtest/gtest.h>
#include <shlobj.h>

#include <cstring>

#include "core/WinTools.h"
#include "support/RealInput.h"
#include "ui/EndlessDrag.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

// Follows the endless drag, as knobs do.
class TDragger : public TQuickGraphicControl {
public:
    int Total = 0, Ends = 0;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override {
        IsDragging = BeginEndlessDrag(this, ClientToScreen({x, y}), shift);
        TQuickGraphicControl::MouseDown(button, shift, x, y);
        SetQuickCapture(this);
    }
    void MouseMove(TShiftState, int, int) override {
        if (!IsDragging) return;
        EndlessDragMove();
        Total += EndlessDragDelta.Y;
    }
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override {
        ++Ends;
        ReleaseQuickCapture(this);
        if (IsDragging) EndEndlessDrag();
        IsDragging = false;
        TQuickGraphicControl::MouseUp(button, shift, x, y);
    }
    bool IsDragging = false;
};

class TControlsForm : public TForm {
public:
    TExtraQuickCustomControl* Root = nullptr;
    TDragger *First = nullptr, *Second = nullptr;
    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(300, 300, 300, 200);
        Root = Make<TExtraQuickCustomControl>(this, L"Root", {0, 0, 300, 200});
        Root->QuickFont().SetHeight(20);
        SetBufferRoot(Root, true);
        First = Make<TDragger>(this, Root, L"First", {10, 10, 50, 50});
        Second = Make<TDragger>(this, Root, L"Second", {100, 10, 50, 50});
    }
};

class QuickControls : public testing::Test {
protected:
    static void SetUpTestSuite() {
        Form.reset(Create<TControlsForm>(nullptr));
        Form->Show();
        Pump(50);
    }
    static void TearDownTestSuite() { Form.reset(); }
    void SetUp() override {
        Form->First->Total = Form->First->Ends = Form->Second->Ends = 0;
        MoveMouse(335, 335);
    }
    static inline TOwned<TControlsForm> Form;
};

bool IsPointerShown() {  // Windows counts; so does a test that leaves it as it was
    const int count = ShowCursor(TRUE);
    ShowCursor(FALSE);
    return count > 0;
}

}  // namespace

TEST_F(QuickControls, EndlessDragGoesOnBeyondTheScreenAndComesBack) {
    PressMouse();
    ASSERT_TRUE(Form->First->IsDragging);
    EXPECT_FALSE(BeginEndlessDrag(Form->Second, {0, 0}, {}));
    EXPECT_FALSE(IsPointerShown());
    for (int i = 0; i < 60; i++) {  // 3000 pixels up on a screen of 1200
        const TPoint p = Mouse->CursorPos();
        MoveMouse(p.X, p.Y - 50);
    }
    EXPECT_NEAR(Form->First->Total, 3000, 60);
    ReleaseMouse();
    EXPECT_EQ(Form->First->Ends, 1);
    EXPECT_FALSE(EndEndlessDrag());
    EXPECT_TRUE(IsPointerShown());
    EXPECT_EQ(Mouse->CursorPos(), (TPoint{335, 335}));
}

TEST_F(QuickControls, TouchDragsLeaveThePointerAloneAndCountThreefold) {
    ASSERT_TRUE(BeginEndlessDrag(Form->First, {335, 335}, {ssTouch}));
    MoveMouse(335, 10);
    EndlessDragMove();
    EXPECT_EQ(EndlessDragDelta.Y, 975);
    EXPECT_EQ(Mouse->CursorPos(), (TPoint{335, 10}));
    EXPECT_TRUE(EndEndlessDrag());
    EXPECT_EQ(Mouse->CursorPos(), (TPoint{335, 10}));
}

// Alt+Tab or a dialog of the host takes the mouse in the middle of a drag: no release will ever come.
TEST_F(QuickControls, LosingTheMouseEndsADragOnce) {
    PressMouse();
    SetCapture(Form->Handle());
    EXPECT_EQ(Form->First->Ends, 1);
    EXPECT_TRUE(IsPointerShown());
    EXPECT_EQ(GetCapture(), Form->Handle());
    ReleaseCapture();
    ReleaseMouse();
    EXPECT_EQ(Form->First->Ends, 1);
    ClickAt(425, 335);  // and others can drag again
    EXPECT_EQ(Form->Second->Ends, 1);

    SetQuickCapture(Form->First);  // by hand, as for the other buttons
    ReleaseQuickCapture(Form->Second);
    EXPECT_EQ(GetCaptureControl(), Form->First);
    ReleaseQuickCapture(Form->First);
    EXPECT_EQ(GetCaptureControl(), nullptr);
    EXPECT_EQ(Form->First->Ends, 1);
}

TEST_F(QuickControls, APressCanBeHandedOver) {
    MoveMouse(330, 330);
    PressMouse();
    HandOverMouseButton(Form->First, Form->Second, mbLeft, {}, 20, 20);
    EXPECT_EQ(Form->First->Ends, 1);
    EXPECT_TRUE(Form->Second->IsDragging);
    EXPECT_TRUE(IsDragStarted(Form->Second, 0, 0, -1) == IsBeyondDragThreshold(0, 0, -1));
    EXPECT_FALSE(IsDragStarted(Form->First, 0, 0, 0));
    ReleaseMouse();
    EXPECT_EQ(Form->Second->Ends, 1);
}

TEST_F(QuickControls, ControlsThatArentSolidLetTheMouseThrough) {
    auto* cover = Create<TDragger>(Form.get());
    cover->SetBounds(0, 0, 90, 90);
    cover->SetParent(Form->Root);
    ClickAt(335, 335);
    EXPECT_EQ(cover->Ends, 1);
    cover->SetSolid(false);
    ClickAt(335, 335);
    EXPECT_EQ(cover->Ends, 1);
    EXPECT_EQ(Form->First->Ends, 1);
    cover->Free();
}

TEST_F(QuickControls, DisabledLookFadesOnlyWhereItIsSeen) {
    TQuickGraphicControl& control = *Form->First;
    control.SetShowDisabled(true);
    EXPECT_TRUE(PumpUntil([&] { return control.FPaintAlpha < 250; }));
    const int halfway = control.FPaintAlpha;
    EXPECT_GE(halfway, 100);
    control.SetShowDisabled(false);  // turns round from where it is
    EXPECT_NEAR(control.FPaintAlpha, halfway, 40);
    EXPECT_TRUE(PumpUntil([&] { return control.FPaintAlpha == 256; }));
    control.Hide();
    control.SetShowDisabled(true);
    EXPECT_EQ(control.FPaintAlpha, 100);
    control.SetShowDisabled(false);
    EXPECT_EQ(control.FPaintAlpha, 256);
    control.Show();
}

TEST_F(QuickControls, FontsFollowTheParentUntilTheyAreChanged) {
    EXPECT_EQ(Form->First->QuickFont().Height(), 20);
    Form->Root->QuickFont().SetHeight(30);
    EXPECT_EQ(Form->First->QuickFont().Height(), 30);
    Form->First->QuickFont().SetHeight(600);
    EXPECT_FALSE(Form->First->ParentFont());
    Form->Root->QuickFont().SetHeight(20);
    EXPECT_EQ(Form->First->QuickFont().Height(), 600);
    Form->First->ChangeScale(2, 1);
    EXPECT_EQ(Form->First->QuickFont().Height(), 1000);
    Form->First->SetBounds(10, 10, 50, 50);
}

TEST_F(QuickControls, DroppedFilesKeepLongAndForeignNames) {
    struct TReceiver {
        String Names;
        TPoint Point;
        void Drop(const TStringList& files, TPoint point) {
            for (int i = 0; i < files.Count(); i++) Names += files[i] + L"|";
            Point = point;
        }
    } receiver;
    Form->Root->SetOnDropFiles(Bind<&TReceiver::Drop>(&receiver));
    const String names[] = {L"C:\\" + String(300, L'x') + L".wav", L"C:\\\x6771\x4EAC \x0416.wav"};
    const auto drop = [&] {
        String list;
        for (const String& name : names) list += name + L'\0';
        list += L'\0';
        const HGLOBAL memory = GlobalAlloc(GHND, sizeof(DROPFILES) + list.size() * sizeof(wchar_t));
        auto* const data = static_cast<DROPFILES*>(GlobalLock(memory));
        *data = {sizeof *data, {7, 8}, FALSE, TRUE};
        std::memcpy(data + 1, list.data(), list.size() * sizeof(wchar_t));
        GlobalUnlock(memory);
        Form->Root->Perform(WM_DROPFILES, reinterpret_cast<WPARAM>(memory));
    };
    drop();
    EXPECT_EQ(receiver.Names, names[0] + L"|" + names[1] + L"|");
    EXPECT_EQ(receiver.Point, (TPoint{7, 8}));
    Form->Root->SetOnDropFiles({});
    drop();  // nobody wants it: nothing happens
}
