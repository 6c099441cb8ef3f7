// Knobs and selectors in a window, with the real mouse.
#include "controls/knobs/VectorWheel.h"

#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "ui/AnimClock.h"
#include "ui/EndlessDrag.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

// Turns knobs and selectors with real mouse and keyboard input, on one form that the window tests
// share. SetUp frees the controls of the test before, empties the records and parks the mouse off
// the form, so each test adds its own controls to Root. Told keeps the value at each OnRelease,
// which shows whether a drag is reported once and with its final value. Turn is a whole drag;
// tests that act in the middle of one call Press, Move and ReleaseMouse themselves.
struct TKnobForm : TForm {
    TWPControl* Root = nullptr;
    std::vector<int> Told;  // the value at each OnRelease
    int Changes = 0;
    TControl* FreedByChange = nullptr;

    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(300, 300, 300, 200);
        Root = Make<TWPControl>(this, L"Root", {0, 0, 300, 200});
        SetBufferRoot(Root, true);
    }
    void MouseWheelHandler(TMessage& message) override { ForwardMouseToDragTarget(this, message, true); }
    void Change(TObject*) {
        ++Changes;
        // The pointer is cleared before the knob goes, so a further change during the freeing
        // can't free it twice.
        if (FreedByChange) std::exchange(FreedByChange, nullptr)->Free();
    }
    // The cast isn't checked, so bind this to selectors only.
    void Release(TObject* sender) { Told.push_back(static_cast<TCustomSelector*>(sender)->Value()); }

    // One of the plug-in window's level knobs.
    TVectorWheel* AddKnob(int left, TWheelOptions options = {}) {
        auto* knob = Create<TVectorWheel>(this);
        knob->SetMax(1000);
        knob->MoveSpeed = 48;
        knob->SlowMotionDiv = 16;
        knob->SetOptions(options);
        knob->SetDefaultValue(700);
        knob->SetValue(500);
        knob->SetBounds(left, 60, 48, 48);
        knob->SetParent(Root);
        // Bound last, so that setting the knob up isn't recorded as a change.
        knob->OnChange = Bind<&TKnobForm::Change>(this);
        knob->OnRelease = Bind<&TKnobForm::Release>(this);
        return knob;
    }
};

class Wheels : public testing::Test {
protected:
    static void SetUpTestSuite() {
        Form.reset(Create<TKnobForm>(nullptr));
        Form->Show();
        Pump(100);
    }
    static void TearDownTestSuite() { Form.reset(); }
    // Each Free has to take the control out of Root's list, or this loop would never end.
    void SetUp() override {
        while (Form->Root->ControlCount()) Form->Root->Controls(0)->Free();
        Form->Told.clear();
        Form->Changes = 0;
        MoveMouse(900, 600);
    }
    static TPoint Centre(TControl* control) {
        return control->ClientToScreen({control->Width() / 2, control->Height() / 2});
    }
    // Presses in the middle, moves the mouse up by these pixels one after the other, and releases it.
    static void Turn(TControl* control, std::initializer_list<int> moves) {
        Press(control);
        for (const int pixels : moves) Move(pixels);
        ReleaseMouse();
    }
    static void Press(TControl* control) {
        const TPoint p = Centre(control);
        MoveMouse(p.X, p.Y);
        PressMouse();
    }
    static void Move(int up) {
        POINT p;
        GetCursorPos(&p);
        MoveMouse(p.x, p.y - up);
    }
    static bool IsPointerVisible() {
        // ShowCursor returns the new count, and the second call takes the first one back. A
        // pointer shown normally has a count of 0, so 1 here; a hidden one gives less, and one
        // shown once too often gives more.
        const int count = ShowCursor(TRUE);
        ShowCursor(FALSE);
        return count == 1;
    }
    static inline TOwned<TKnobForm> Form;
};

}  // namespace

TEST_F(Wheels, DragsMoveTheValueAndGiveThePointerBack) {
    TVectorWheel* knob = Form->AddKnob(40);
    const TPoint centre = Centre(knob);
    Turn(knob, {10});
    // 10 pixels at 48 / 16 = 3 each. With Ctrl below, the 30 are divided by SlowMotionDiv to
    // 1.875, which gives 502.
    EXPECT_EQ(knob->Value(), 530);
    EXPECT_EQ(Form->Told, std::vector{530});
    POINT pointer;
    GetCursorPos(&pointer);
    EXPECT_EQ(pointer.x, centre.X);
    EXPECT_EQ(pointer.y, centre.Y);

    knob->SetValue(500);
    PressKey(VK_CONTROL);
    Turn(knob, {10});
    ReleaseKey(VK_CONTROL);
    EXPECT_EQ(knob->Value(), 502);

    knob->SetPauses({500});
    knob->SetValue(470);
    // The first 10 pixels reach the pause; the next 19 stay under the 20 it takes to leave it.
    Turn(knob, {10, 10, 9});
    EXPECT_EQ(knob->Value(), 500);
    Turn(knob, {-2, 2});  // nothing to tell
    EXPECT_EQ(Form->Told.size(), 3u);
    PressKey(VK_SHIFT);  // passes the pause
    knob->SetValue(470);
    Turn(knob, {20});
    ReleaseKey(VK_SHIFT);
    EXPECT_EQ(knob->Value(), 530);
}

TEST_F(Wheels, WheelAndReset) {
    TVectorWheel* knob = Form->AddKnob(40);
    const TPoint p = Centre(knob);
    MoveMouse(p.X, p.Y);
    TurnWheel(1);
    // One notch is worth 24 here, half of MoveSpeed, and with Ctrl half of that.
    EXPECT_EQ(knob->Value(), 524);
    PressKey(VK_CONTROL);
    TurnWheel(-1);
    ReleaseKey(VK_CONTROL);
    EXPECT_EQ(knob->Value(), 512);
    ClickAt(p.X, p.Y, TButton::Middle);
    EXPECT_EQ(knob->Value(), 700);
    EXPECT_EQ(Form->Told, (std::vector{524, 512, 700}));
    Turn(knob, {10});  // the reset has left nothing behind
    EXPECT_EQ(knob->Value(), 730);
}

TEST_F(Wheels, RightClickTakesTheValueThere) {
    TVectorWheel* knob = Form->AddKnob(40);
    const TPoint p = Centre(knob);
    ClickAt(p.X, p.Y - 15, TButton::Right);
    EXPECT_NEAR(knob->Value(), 500, 15);
    ClickAt(p.X + 15, p.Y, TButton::Right);
    // Straight up is the middle of the scale. A quarter turn from there is worth about 292, as the
    // whole scale spans some 308 degrees.
    EXPECT_NEAR(knob->Value(), 792, 15);
    EXPECT_EQ(Form->Told.size(), 2u);
}

TEST_F(Wheels, HoldingTheEdgeSteps) {
    TVectorWheel* knob = Form->AddKnob(40, {wwIncMode});
    const TPoint p = Centre(knob);
    MoveMouse(p.X, p.Y - 22);
    EXPECT_EQ(knob->Cursor(), 202);
    PressMouse();
    EXPECT_TRUE(PumpUntil([&] { return knob->Value() > 510; }));
    ReleaseMouse();
    const int value = knob->Value();
    EXPECT_EQ(Form->Told, std::vector{value});
    ClickAt(p.X, p.Y - 22);  // without having moved
    EXPECT_GT(knob->Value(), value);
    Pump(100);
    MoveMouse(p.X, p.Y);
    EXPECT_EQ(knob->Cursor(), crDefault);
    EXPECT_EQ(Form->Told.size(), 2u);
}

TEST_F(Wheels, LosingTheMouseEndsTheDragOnce) {
    TVectorWheel *knob = Form->AddKnob(40), *other = Form->AddKnob(140);
    Press(knob);
    Move(10);
    EXPECT_FALSE(IsPointerVisible());
    const HWND thief = CreateWindowW(L"STATIC", L"", WS_POPUP, 0, 0, 10, 10, nullptr, nullptr, nullptr, nullptr);
    // Taking the capture away ends the drag with the value it has reached; the release of the
    // button below must not report it again.
    SetCapture(thief);
    Pump();
    ReleaseCapture();
    DestroyWindow(thief);
    EXPECT_TRUE(IsPointerVisible());
    ReleaseMouse();
    EXPECT_EQ(Form->Told, std::vector{530});
    Turn(other, {10});
    EXPECT_EQ(other->Value(), 530);
}

TEST_F(Wheels, APressDuringAnotherDragLeavesNothingLit) {
    TVectorWheel* knob = Form->AddKnob(40);
    // While this drag runs, the press on the knob starts none of its own, so the value stays at
    // 500.
    ASSERT_TRUE(BeginEndlessDrag(Form->Root, {500, 500}, {}));
    Press(knob);
    Move(10);
    EndEndlessDrag();
    ReleaseMouse();
    EXPECT_EQ(knob->Value(), 500);
    EXPECT_EQ(knob->PauseMarkMode(), 0);
    Turn(knob, {10});
    EXPECT_EQ(knob->Value(), 530);
}

TEST_F(Wheels, OwnersHearWhereADelayedChangeEnded) {
    TVectorWheel* knob = Form->AddKnob(40, {wwDelayedChange});
    Press(knob);
    Move(10);
    PumpUntil([&] { return !Form->Told.empty(); });
    EXPECT_EQ(Form->Told, std::vector{530});
    Move(-10);
    ReleaseMouse();  // at the start value, before the next tick
    // The value is back where the drag began, but 530 was told in between, so 500 has to be told
    // as well.
    EXPECT_TRUE(PumpUntil([&] { return Form->Told.back() == 500; }));
}

TEST_F(Wheels, MayBeFreedAtAnyMoment) {
    TVectorWheel* lit = Form->AddKnob(40, {wwSmoothing});
    lit->FXWhen = FX_OnOver;
    const TPoint p = Centre(lit);
    MoveMouse(p.X, p.Y);
    TurnWheel(1);
    lit->Free();  // glowing and gliding
    // Gives the clock time to tick; a knob still registered with it would be touched after it is
    // gone.
    Pump(100);

    // The OnChange handler frees this knob in the middle of its own drag. The pointer must then
    // come back all the same, and the next knob must be able to start a drag.
    Form->FreedByChange = Form->AddKnob(40);
    Press(Form->FreedByChange);
    Move(10);  // frees it
    EXPECT_EQ(Form->FreedByChange, nullptr);
    EXPECT_TRUE(IsPointerVisible());
    ReleaseMouse();
    TVectorWheel* next = Form->AddKnob(140);
    Turn(next, {10});
    EXPECT_EQ(next->Value(), 530);
}

TEST_F(Wheels, HoveredKnobsGlowAndGoOut) {
    struct TKnob : TVectorWheel {
        using TVectorWheel::Light;
    };
    auto* knob = Create<TKnob>(Form.get());
    knob->FXWhen = FX_OnOver;
    knob->SetBounds(40, 60, 48, 48);
    knob->SetParent(Form->Root);
    const TPoint p = Centre(knob);
    MoveMouse(p.X, p.Y);
    EXPECT_TRUE(PumpUntil([&] { return knob->Light == 1; }));
    MoveMouse(900, 600);
    EXPECT_TRUE(PumpUntil([&] { return knob->Light < 0.8f; }));
    EXPECT_GT(knob->Light, 0);
    EXPECT_TRUE(PumpUntil([&] { return knob->Light == 0; }));  // and the clock may sleep
}

TEST_F(Wheels, SelectorsTakeClicksDragsAndTheWheel) {
    auto* selector = Create<TPaintBoxSelector>(Form.get());
    selector->SetNumCols(5);
    selector->SetNumRows(1);
    selector->SetOptions({seCanSlide, seAnimate});
    selector->SetBounds(20, 20, 100, 20);
    selector->SetParent(Form->Root);
    selector->OnRelease = Bind<&TKnobForm::Release>(Form.get());
    const auto at = [selector](int cell) { return selector->ClientToScreen({cell * 20 + 10, 10}); };
    ClickAt(at(3).X, at(3).Y);
    EXPECT_EQ(selector->Value(), 3);
    DragMouse(at(3), at(1));
    EXPECT_EQ(selector->Value(), 1);
    TurnWheel(1);
    EXPECT_EQ(selector->Value(), 0);
    TurnWheel(1);
    EXPECT_EQ(selector->Value(), 0);
    // Both entries come from the wheel: the click and the drag report no OnRelease here, while a
    // turn does even at the end, where the value stays 0.
    EXPECT_EQ(Form->Told, (std::vector{0, 0}));
}

TEST(Selectors, StepsWrapAndCellsCountBothWays) {
    const TOwned<TPaintBoxSelector> selector(Create<TPaintBoxSelector>(nullptr));
    selector->SetMax(4);
    selector->StepValue(-7, true);
    // -7 wraps over the five values 0 to 4 and ends at 3. Without wrapping, 3 + 9 stops at the
    // maximum.
    EXPECT_EQ(selector->Value(), 3);
    selector->StepValue(9, false);
    EXPECT_EQ(selector->Value(), 4);

    selector->SetOptions({seAltOrder, seMustFit});
    selector->SetBounds(0, 0, 100, 31);
    selector->SetNumRows(2);
    // Cells count down each column first, so 2 is at the top of the second one. 100 / 3 and 31 / 2
    // aren't whole, so the edges are rounded to 33, 67 and 16.
    EXPECT_EQ(selector->GetCellRect(2), (TRect{33, 0, 67, 16}));
    for (int i = 0; i < 6; i++) {
        const TRect r = selector->GetCellRect(i);
        EXPECT_EQ(selector->CellAtPoint(r.Left + 1, r.Top + 1), i);
        EXPECT_EQ(selector->CellAtPoint(r.Right - 1, r.Bottom - 1), i);
    }
    // A range beyond the grid has no cells to light.
    selector->SetOptions({seNoAutoMax, seAnimate});
    selector->UpdateCellLayout();
    selector->SetMax(5000);
    selector->SetValue(4999);
    // Leaving 4999 would fade out a cell that doesn't exist, so only the new cell may be touched.
    selector->SetValue(2);
    EXPECT_EQ(selector->GetCellInfo(2).Light, 1);
}

TEST_F(Wheels, FingersTurnThem) {
    TVectorWheel* knob = Form->AddKnob(40);
    IsFinger = true;
    Turn(knob, {10, 10});
    IsFinger = false;
    // The mouse would give 20 * 3 = 60, so a finger turns the knob further for the same way.
    EXPECT_GT(knob->Value(), 560);
    EXPECT_EQ(Form->Told, std::vector{knob->Value()});
    EXPECT_TRUE(IsPointerVisible());
}
