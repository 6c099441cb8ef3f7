// Self-framed dialogs under a real mouse: moved, sized, snapped, collapsed, maximized, scaled.
#include "ui/forms/VectorForms.h"

#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "support/Resources.h"
#include "ui/AnimClock.h"
#include "ui/forms/BaseForms.h"
#include "ui/forms/SaveToReg.h"
#include "ui/InterfaceSettings.h"
#include "ui/Units.h"
#include "vcl/ExtCtrls.h"

namespace {

class TDialog : public TTvBaseVectorForm {
public:
    TQuickCustomControl *Fixed = nullptr, *Filling = nullptr;
    void Build() override {
        TTvBaseVectorForm::Build();
        Name = L"Dialog";
        SetCaption(L"Equalizer");
        ScreenSnap = true;
        Fixed = Make<TWPControl>(this, L"Fixed", {20, 60, 100, 40});
        Filling = Make<TWPControl>(this, L"Filling", {0, 200, 100, 20});
        Filling->SetAlign(alBottom);
        OnCreate = Bind<&TDialog::FormCreate>(this);
    }
    void FormCreate(TObject*) { ApplyBorderPreset(5); }
};

// 400 x 300 with its frame. Snapping looks at the application's forms.
TOwned<TDialog> ShowDialog(TPoint place = {200, 200}) {
    TOwned<TDialog> form(Create<TDialog>(Application));
    form->SetBounds(place.X, place.Y, 400, 300);
    form->Show();
    Pump(50);
    return form;
}

TEST(VectorForms, FollowTheMouseFromCaptionAndBackground) {
    const auto form = ShowDialog();
    for (const TPoint grip : {TPoint{100, 12}, {200, 150}}) {
        form->SetBounds(200, 200, 400, 300);
        MoveMouse(200 + grip.X, 200 + grip.Y);
        PressMouse();
        MoveMouse(201 + grip.X, 200 + grip.Y);
        MoveMouse(200 + grip.X, 201 + grip.Y);
        EXPECT_EQ(form->Left(), 200) << "a trembling hand moved it";
        MoveMouse(205 + grip.X, 200 + grip.Y);
        MoveMouse(250 + grip.X, 262 + grip.Y);
        ReleaseMouse();
        EXPECT_EQ(form->BoundsRect(), (TRect{250, 262, 650, 562}));
        MoveMouse(600, 500);
        EXPECT_EQ(form->Left(), 250) << "it still follows";
    }
    form->Options += wpNoMoveFromClient;
    DragMouse({500, 500}, {600, 600});
    EXPECT_EQ(form->Left(), 250);
    form->Options -= wpMovable;
    DragMouse({400, 275}, {500, 375});
    EXPECT_EQ(form->Left(), 250);
}

TEST(VectorForms, AreSizedFromEveryEdgeAndCorner) {
    const auto form = ShowDialog({500, 400});
    const struct {
        TPoint From;  // in the form
        TRect Change;
    } cases[] = {
        {{2, 150}, {-50, 0, 0, 0}},   {{397, 150}, {0, 0, -50, 0}},   {{200, 2}, {0, -40, 0, 0}},
        {{200, 297}, {0, 0, 0, -40}}, {{3, 3}, {-50, -40, 0, 0}},     {{396, 3}, {0, -40, -50, 0}},
        {{3, 296}, {-50, 0, 0, -40}}, {{396, 296}, {0, 0, -50, -40}},
    };
    for (const auto& [from, change] : cases) {
        form->SetBounds(500, 400, 400, 300);
        DragMouse({500 + from.X, 400 + from.Y}, {450 + from.X, 360 + from.Y});
        EXPECT_EQ(form->BoundsRect(),
                  (TRect{500 + change.Left, 400 + change.Top, 900 + change.Right, 700 + change.Bottom}))
            << from.X << ", " << from.Y;
    }
    EXPECT_EQ(form->Filling->Width(), form->GetInnerRect().Width());

    // On a grid, between limits, and square with Shift
    form->SetBounds(500, 400, 400, 300);
    form->SetMinMaxAndSnap({100, 100, 500, 500}, {16, 16});
    EXPECT_EQ(form->GetInnerBounds().Width, 388);  // 100 + 18 * 16
    const int right = form->BoundsRect().Right - 2;
    DragMouse({right, 550}, {right + 12, 550});
    EXPECT_EQ(form->GetInnerBounds().Width, 404);
    DragMouse({right + 16, 550}, {510, 550});
    EXPECT_EQ(form->GetInnerBounds().Width, 100);
    DragMouse({form->BoundsRect().Right - 2, 550}, {1500, 550});
    EXPECT_EQ(form->GetInnerBounds().Width, 500);

    form->SetMinMaxAndSnap({0, 0, 8192, 8192}, {1, 1});
    form->SetBounds(500, 400, 400, 300);
    PressKey(VK_SHIFT);
    DragMouse({897, 697}, {847, 747});
    ReleaseKey(VK_SHIFT);
    EXPECT_EQ(form->Width(), 350);
    EXPECT_EQ(form->Height(), 350);
}

TEST(VectorForms, SnapToEachOtherAndToTheScreen) {
    const auto still = ShowDialog({700, 300}), form = ShowDialog({100, 310});
    DragMouse({150, 322}, {345, 318});  // 5 pixels before the other, 6 below its top
    EXPECT_EQ(form->BoundsRect(), (TRect{300, 300, 700, 600}));
    PressKey(VK_MENU);
    TPoint place = {296, 304};
    form->SnapPosition(place);
    EXPECT_EQ(place, (TPoint{296, 304})) << "Alt keeps it free";
    ReleaseKey(VK_MENU);

    DragMouse({350, 312}, {55, 17});
    EXPECT_EQ(form->Left(), 0);
    EXPECT_EQ(form->Top(), 0);
    form->SetBounds(-1000, 5000, 400, 300);
    EXPECT_EQ(form->Left(), 32 - 400) << "a part must stay in sight";
    EXPECT_EQ(form->Top(), 1200 - 16);
    form->SetBounds(200, 200, 400, 300);
    DragMouse({598, 250}, {695, 250});  // sized to 5 pixels before the other
    EXPECT_EQ(form->BoundsRect().Right, 700);
}

TEST(VectorForms, MaximizeAndCollapse) {
    const auto form = ShowDialog();
    const TRect normal = form->BoundsRect();
    DoubleClickAt(300, 212);
    EXPECT_TRUE(form->GetMaximized());
    EXPECT_EQ(form->BoundsRect(), Screen->WorkAreaRect());
    EXPECT_EQ(form->NCBorder(), (TRect{4, 4, 4, 4}));
    DragMouse({300, 12}, {400, 200});
    EXPECT_EQ(form->Left(), 0) << "a maximized form stays";
    DoubleClickAt(300, 12);
    EXPECT_FALSE(form->GetMaximized());
    EXPECT_EQ(form->BoundsRect(), normal);
    EXPECT_EQ(form->NCBorder(), (TRect{6, 6, 6, 6}));

    form->SetMinMax({100, 100, 8192, 8192});
    form->CaptionSize = {200, 24};
    form->SetCaptionizedEx(true, true);
    EXPECT_TRUE(form->GetCaptionized());
    EXPECT_EQ(form->BoundsRect(), (TRect{388, 200, 600, 236}));
    ClickAt(597, 233);  // the grip
    EXPECT_FALSE(form->GetCaptionized());
    EXPECT_EQ(form->Width(), 400);
    EXPECT_EQ(form->Height(), 300);
}

TEST(VectorForms, KeepWhatLiesInThemWhenFrameOrScaleChange) {
    const auto form = ShowDialog();
    const TPoint content = form->Fixed->ClientToScreen({0, 0});
    form->ApplyBorderPreset(3);
    EXPECT_EQ(form->Fixed->ClientToScreen({0, 0}), content) << "the frame grows around it";
    form->ApplyBorderPreset(5);
    EXPECT_EQ(form->BoundsRect(), (TRect{200, 200, 600, 500}));

    form->SetMinMax({120, 100, 8192, 8192});
    form->CaptionSize = {200, 24};
    form->ScaleBy(144, 96);
    EXPECT_EQ(form->BoundsRect(), (TRect{200, 200, 800, 650}));
    EXPECT_EQ(form->WindowBorder(), (TRect{9, 9, 9, 9}));
    EXPECT_EQ(form->CaptionSize, (TPoint{300, 36}));
    EXPECT_EQ(form->MinMax().Left, 180);
    EXPECT_EQ(form->Fixed->Width(), 150);
    EXPECT_EQ(form->CaptionBar->Top(), 6);
    form->ScaleBy(96, 144);
    EXPECT_EQ(form->BoundsRect(), (TRect{200, 200, 600, 500}));
    EXPECT_EQ(form->WindowBorder(), (TRect{6, 6, 6, 6}));
}

TEST(VectorForms, LoseADragToWhoeverTakesTheMouse) {
    const auto form = ShowDialog();
    MoveMouse(300, 212);
    PressMouse();
    MoveMouse(310, 212);
    MoveMouse(320, 212);
    SetCapture(GetDesktopWindow());
    SetCapture(form->Fixed->Handle());
    ReleaseCapture();
    const int left = form->Left();
    MoveMouse(400, 300);
    EXPECT_EQ(form->Left(), left);
    ReleaseMouse();
    DragMouse({left + 100, 212}, {left + 150, 212});
    EXPECT_EQ(form->Left(), left + 50) << "the next drag works";
}

// A form inside another one
class TInner : public TChildVectorForm {
public:
    void Build() override { OnCreate = Bind<&TInner::FormCreate>(this); }
    void FormCreate(TObject*) { ApplyBorderPreset(4); }
};

TEST(VectorForms, LiveInsideOtherForms) {
    const auto outer = ShowDialog();
    TInner* forms[2];
    for (TInner*& form : forms) {
        form = Create<TInner>(outer.get());
        form->SetParent(outer.get());
        form->SetBounds(&form == forms ? 20 : 200, 80, 150, 100);
        form->Show();
    }
    Pump();
    ClickAt(250, 350);
    EXPECT_TRUE(forms[0]->Active());
    EXPECT_FALSE(forms[1]->Active());
    DragMouse({450, 350}, {460, 370});
    EXPECT_TRUE(forms[1]->Active());
    EXPECT_FALSE(forms[0]->Active());
    EXPECT_EQ(forms[1]->BoundsRect(), (TRect{210, 100, 360, 200}));
    forms[1]->SetMaximized(true);
    Pump();
    EXPECT_EQ(forms[1]->BoundsRect(), (TRect{0, 0, 400, 300}));
    outer->SetBounds(200, 200, 500, 300);
    EXPECT_EQ(forms[1]->Width(), 500);
    forms[1]->SetMaximized(false);
    EXPECT_EQ(forms[1]->BoundsRect(), (TRect{210, 100, 360, 200}));
}

// A form whose frame is a real one, from a picture
class TFramed : public TWPForm {
public:
    TDIBmp Picture;
    int Clicks = 0;
    void Build() override {
        Picture.SetSize(30, 30, 32);
        Picture.FillRect({0, 0, 30, 30}, TPixel(0xFF2040C0));
        SetBmp(&Picture);
        SetBorder({10, 10, 10, 10});
        SetColor(0x20A040);
        SetBounds(300, 300, 300, 200);
        SetWindowBorder({6, 6, 6, 6});
    }
    void MouseDown(TMouseButton, TShiftState, int, int) override { ++Clicks; }
};

void RightClickFrameAbove() {  // of a window that isn't ours, as the system's dialogs
    const TModalScope modal(nullptr, [] {});
    const HWND window = CreateWindowExW(0, L"EDIT", L"", WS_POPUP | WS_THICKFRAME | WS_VISIBLE, 700, 300, 300, 200,
                                        nullptr, nullptr, nullptr, nullptr);
    Pump();
    ClickAt(701, 400, TButton::Right);
    DestroyWindow(window);
}

TEST(VectorForms, HaveBrothersWithPicturesForFrames) {
    const TOwned<TFramed> form(Create<TFramed>(Application));
    EXPECT_EQ(form->BoundsRect(), (TRect{294, 294, 606, 506})) << "the frame grows around it";
    const struct {
        int X, Y, Code;
    } points[] = {
        {3, 100, HTLEFT}, {3, 5, HTTOPLEFT}, {309, 209, HTBOTTOMRIGHT}, {150, 209, HTBOTTOM}, {99, 99, HTCLIENT}};
    for (const auto& [x, y, code] : points)
        EXPECT_EQ(form->Perform(WM_NCHITTEST, 0, MAKELPARAM(294 + x, 294 + y)), code) << x << ", " << y;

    struct TVisitor {
        TFramed& Form;
        TColor Frame = 0, Inside = 0;
        void Tick(TObject* timer) {
            static_cast<TTimer*>(timer)->SetEnabled(false);
            Frame = ScreenPixel(296, 400);
            Inside = ScreenPixel(400, 400);
            ClickAt(400, 400, TButton::Right);
            EXPECT_EQ(Form.ModalResult, mrNone);
            RightClickFrameAbove();
            EXPECT_EQ(Form.ModalResult, mrNone) << "the frame of a file dialog";
            ClickAt(297, 400, TButton::Right);
        }
    } visitor{*form};
    const TOwned<TTimer> timer(Create<TTimer>(nullptr));
    timer->SetInterval(300);
    timer->SetOnTimer(Bind<&TVisitor::Tick>(&visitor));
    EXPECT_EQ(form->ShowModal(), mrCancel) << "a right click on the frame cancels";
    EXPECT_EQ(form->Clicks, 1);
    EXPECT_EQ(visitor.Frame, 0xC04020u);
    EXPECT_EQ(visitor.Inside, 0x20A040u);
}

int WindowsOfThread() {
    int count = 0;
    EnumThreadWindows(
        GetCurrentThreadId(),
        [](HWND window, LPARAM found) -> BOOL {
            wchar_t name[40];
            GetClassNameW(window, name, 40);
            *reinterpret_cast<int*>(found) += String(name).starts_with(L"Halvorin");
            return TRUE;
        },
        LPARAM(&count));
    return count;
}

// The host unloads the plug-in while its windows are open, animated and in the middle of a drag.
TEST(VectorForms, LeaveNothingWhenTheLibraryStops) {
    int threads = 0;
    const int windows = WindowsOfThread();
    for (int i = 0; i < 20; i++) {
        for (const TUnit& unit : UiUnits())
            if (unit.Start) unit.Start();
        SetFancyAnimationLevel(3);
        for (const int left : {100, 600}) {
            auto* form = Create<TDialog>(Application);
            form->SetBounds(left, 200, 400, 300);
            form->Show();
        }
        MoveMouse(998, 498);
        PressMouse();
        MoveMouse(1020, 520);
        EXPECT_EQ(WindowsOfThread(), windows + 2);
        const auto units = UiUnits();
        for (auto unit = units.rbegin(); unit != units.rend(); ++unit)
            if (unit->Stop) unit->Stop();
        EXPECT_EQ(WindowsOfThread(), windows);
        EXPECT_EQ(AnimClock, nullptr);
        ReleaseMouse();
        if (i == 1) threads = CountThreads();
    }
    EXPECT_LE(CountThreads(), threads);
}

// ---- Placement and values in the registry

struct TValue : TQuickGraphicControl, IStoredValue {
    int Value = 0;
    int GetStoredValue() const override { return Value; }
    void SetStoredValue(int value) override { Value = value; }
};

TEST(SaveToReg, BringsAWindowBackWhereItWas) {
    TRegIniFile ini(L"Software\\HalvorinTest\\Placement");
    auto form = ShowDialog({300, 250});
    SaveFormPlacement(form.get(), ini, L"Tools", pfPosition | pfSize);
    EXPECT_EQ(ini.ReadInteger(L"Tools\\Dialog", L"Width", 0), 400);
    form = ShowDialog();
    LoadFormPlacement(form.get(), ini, L"Tools", true);
    EXPECT_EQ(form->BoundsRect(), (TRect{300, 250, 700, 550}));

    form->SetMaximized(true);
    Pump();
    SaveFormPlacement(form.get(), ini, L"Tools", pfPosition | pfSize);
    EXPECT_EQ(ini.ReadInteger(L"Tools\\Dialog", L"State", 0), 2);
    EXPECT_EQ(ini.ReadInteger(L"Tools\\Dialog", L"Width", 0), 400) << "the size to go back to";
    ini.WriteInteger(L"Tools\\Dialog", L"Left", 350);
    LoadFormPlacement(form.get(), ini, L"Tools", true);
    EXPECT_TRUE(form->GetMaximized());
    form->SetMaximized(false);
    EXPECT_EQ(form->BoundsRect(), (TRect{350, 250, 750, 550}));

    form = ShowDialog();
    LoadFormPlacement(form.get(), ini, L"Tools", false);
    EXPECT_FALSE(form->GetMaximized());
    LoadFormPlacement(form.get(), ini, L"Tools", true);
    EXPECT_TRUE(form->GetMaximized());

    // A damaged or missing state is the normal one.
    ini.WriteInteger(L"Tools\\Dialog", L"State", 7);
    form = ShowDialog();
    LoadFormPlacement(form.get(), ini, L"Tools", true);
    EXPECT_EQ(form->WindowState(), wsNormal);
}

TEST(SaveToReg, KeepsTheValuesOfControls) {
    TRegIniFile ini(L"Software\\HalvorinTest\\Values");
    const auto owner = ShowDialog();
    auto* gain = Make<TValue>(owner.get(), L"Gain", {0, 0, 10, 10});
    auto* mix = Make<TValue>(owner.get(), L"Mix", {0, 0, 10, 10});
    gain->Value = 5, mix->Value = -7;
    StoreControlValues({gain, owner->Fixed, mix}, ini, L"Tool", true);
    gain->Value = mix->Value = 1;
    StoreControlValues({gain, owner->Fixed, mix}, ini, L"Tool", false);
    EXPECT_EQ(gain->Value, 5);
    EXPECT_EQ(mix->Value, -7) << "one that keeps nothing ended it";
    int number = 3;
    bool flag = true;
    StoreIntegerValues({{L"Missing", &number}}, ini, L"Tool", false);
    StoreBooleanValues({{L"Missing", &flag}}, ini, L"Tool", false);
    EXPECT_EQ(number, 3);
    EXPECT_TRUE(flag);
}

}  // namespace
