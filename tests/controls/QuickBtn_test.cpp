// Buttons under a real mouse and keyboard.
#include "controls/buttons/QuickBtn.h"

#include <gtest/gtest.h>

#include "controls/buttons/CheckBoxes.h"
#include "controls/text/QuickLabels.h"
#include "support/RealInput.h"
#include "ui/AnimClock.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

class TButtonForm : public TForm {
public:
    TWPControl* Root = nullptr;
    TQuickBtn* Button = nullptr;
    int Clicks = 0;
    bool WasDown = false;  // at the last click
    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(200, 200, 300, 200);
        Root = Make<TWPControl>(this, L"Root", {0, 0, 300, 200});
        SetBufferRoot(Root, true);
        Button = Make<TQuickBtn>(this, Root, L"Button", {20, 20, 80, 30});
        Button->SetStyle(FS_Sober);
        Button->SetStayDown(false);
        Button->OnClick = Bind<&TButtonForm::ButtonClick>(this);
    }
    void ButtonClick(TObject*) {
        ++Clicks;
        WasDown = Button->Down();
    }
};

class Buttons : public testing::Test {
protected:
    void SetUp() override {
        Form.reset(Create<TButtonForm>(nullptr));
        Form->Show();
        MoveMouse(450, 380);
        Button = Form->Button;
    }
    static void Over() { MoveMouse(250, 230); }
    static void Beside() { MoveMouse(350, 330); }
    void Press() {
        Over();
        PressMouse();
    }
    // Looks at every frame: a light that blinks is there for one only.
    bool LightReaches(int level) {
        struct TWatch {
            const TQuickBtn& Button;
            const int Level;
            bool IsReached = false;
            void Tick() { IsReached |= Button.LightLevel() == Level; }
        } watch{*Button, level};
        watch.Tick();
        const auto tick = Bind<&TWatch::Tick>(&watch);
        AnimClockRegister(tick, false);
        PumpUntil([&] { return watch.IsReached; });
        AnimClockUnregister(tick);
        return watch.IsReached;
    }
    TOwned<TButtonForm> Form;
    TQuickBtn* Button = nullptr;
};

}  // namespace

TEST_F(Buttons, ClickOnlyWhereTheyWerePressed) {
    Press();
    EXPECT_TRUE(Button->Down());
    EXPECT_EQ(Form->Clicks, 0);
    Beside();
    EXPECT_FALSE(Button->Down());
    Over();
    EXPECT_TRUE(Button->Down());
    ReleaseMouse();
    EXPECT_EQ(Form->Clicks, 1);
    EXPECT_FALSE(Button->Down());

    Press();
    Beside();
    ReleaseMouse();
    PressMouse();
    Over();
    ReleaseMouse();
    EXPECT_EQ(Form->Clicks, 1);
    EXPECT_FALSE(Button->Down());
}

TEST_F(Buttons, ToggleOnlyByAWholeClick) {
    Button->SetStayDown(true);
    Press();
    Beside();
    ReleaseMouse();
    EXPECT_FALSE(Button->Down());
    Press();
    ReleaseMouse();
    EXPECT_TRUE(Button->Down());
    EXPECT_EQ(Button->Value(), 1);
    EXPECT_EQ(Form->Clicks, 1);

    Button->SetOptions(Button->Options() + tbNoRelease);
    Press();
    ReleaseMouse();
    EXPECT_TRUE(Button->Down());

    Button->SetOptions(Button->Options() - tbNoRelease + tbDirectClick);
    Press();
    EXPECT_FALSE(Button->Down());
    EXPECT_EQ(Form->Clicks, 3);
    ReleaseMouse();
    EXPECT_FALSE(Button->Down());
    EXPECT_EQ(Form->Clicks, 3);
}

TEST_F(Buttons, APressThatLosesTheMouseIsNoClick) {
    for (const bool stays : {false, true}) {
        Button->SetStayDown(stays);
        Press();
        EXPECT_TRUE(Button->Down());
        SetCapture(Form->Handle());  // as another window does
        ReleaseCapture();
        Pump();
        EXPECT_FALSE(Button->Down()) << stays;
        ReleaseMouse();
        EXPECT_FALSE(Button->Down()) << stays;
        EXPECT_EQ(Form->Clicks, 0) << stays;
    }
}

TEST_F(Buttons, DisablingEndsThePress) {
    Press();
    Button->SetEnabled(false);
    EXPECT_FALSE(Button->Down());
    ReleaseMouse();
    Button->SetEnabled(true);
    Beside();
    Over();
    EXPECT_FALSE(Button->Down());
    EXPECT_EQ(Form->Clicks, 0);
}

TEST_F(Buttons, MayGoWithTheirOwnClick) {
    struct TEnd {
        void Click(TObject* sender) { static_cast<TComponent*>(sender)->Free(); }
    } end;
    Button->SetFXType(FX_Color);
    Button->OnClick = Bind<&TEnd::Click>(&end);
    const TWeakRef button(Button);
    Press();
    ReleaseMouse();
    EXPECT_FALSE(button);
    Pump(100);  // its light would still be fading
}

TEST_F(Buttons, TheLightFollowsTheMouseAndThenRests) {
    Button->SetFXType(FX_Color);
    Button->FXWhen = FX_OnOver;
    Over();
    EXPECT_TRUE(LightReaches(FullLight));
    Beside();
    EXPECT_TRUE(LightReaches(0));
    Pump(50);
    EXPECT_FALSE(AnimClockUnregisterObject(Button)) << "the clock still calls it";

    Button->FXWhen = FX_OnPress;
    Button->FXBlink = FX_BlinkOnPress;
    Button->SetDown(true);
    EXPECT_TRUE(LightReaches(FullLight));
    EXPECT_TRUE(LightReaches(0));
    EXPECT_TRUE(LightReaches(FullLight));
    Button->SetDown(false);
    EXPECT_TRUE(LightReaches(0));
}

TEST_F(Buttons, KeysClickThoseThatHaveOne) {
    Button->SetCaption(L"&Go");
    Form->Root->SetTabStop(true);
    Form->Root->SetFocus();
    TypeKey('G');
    EXPECT_EQ(Form->Clicks, 0) << "a button without a key of its own";
    Button->AccelKey = 27;
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(Form->Clicks, 1);
    TypeKey('G');
    EXPECT_EQ(Form->Clicks, 2);
    Button->Hide();
    TypeKey('G');
    EXPECT_EQ(Form->Clicks, 2) << "one that nobody sees";
    Button->Show();
    Button->SetEnabled(false);
    TypeKey(VK_ESCAPE);
    EXPECT_EQ(Form->Clicks, 2);
}

TEST_F(Buttons, CodeChangesTheStateSilentlyUnlessAsked) {
    Button->SetStayDown(true);
    Button->SetValue(1);
    EXPECT_TRUE(Button->Down());
    Button->SetDown(false);
    EXPECT_EQ(Button->Value(), 0);
    EXPECT_EQ(Form->Clicks, 0);
    Button->SetDownNotify(true, true);
    Button->SetDownNotify(true, true);
    EXPECT_EQ(Form->Clicks, 1);
    Button->SetBorderStyle(bsUnknown);
    EXPECT_EQ(Button->BorderStyle(), bsDouble);
}

// ---- Glyphs
TEST_F(Buttons, EachStateShowsItsFrameOfTheStrip) {
    TDIBmp strip(40, 10, 32);
    constexpr uint32_t colors[] = {0xFF0000AA, 0xFF00AA00, 0xFFAA0000, 0xFFAAAAAA};
    for (int i = 0; i < 4; ++i) strip.FillRect({i * 10, 0, i * 10 + 10, 10}, TPixel(colors[i]));
    strip.SetILCount(4);
    Button->SetStyle(FS_Bitmap);
    Button->SetStayDown(true);
    Button->SetOptions({tbHasDownGlyph, tbHasDisabledGlyph, tbHasOnOverGlyph, tbAutoSize});
    Button->SetGlyph(strip);
    EXPECT_EQ(Button->Width(), 10);
    EXPECT_EQ(Button->Height(), 10);
    const auto shown = [&] {
        TDIB dib(10, 10, 32);
        PaintControlToDIB(Button, dib, 0, 0);
        return PixelOf(dib.GetPixel(5, 5)).Value | 0xFF000000;
    };
    EXPECT_EQ(shown(), colors[0]);
    MoveMouse(225, 225);
    EXPECT_EQ(shown(), colors[3]);
    Button->SetDown(true);
    EXPECT_EQ(shown(), colors[1]);
    Button->SetEnabled(false);
    EXPECT_EQ(shown(), colors[2]);

    Button->SetEnabled(true);
    Button->SetFXType(FX_Blend);
    Button->SetDownImmediate(false);
    EXPECT_EQ(shown(), colors[0]);
    Button->SetDown(true);
    EXPECT_TRUE(LightReaches(FullLight));
    EXPECT_EQ(shown(), colors[1]);
}

// ---- Labels
TEST_F(Buttons, ALabelKeepsTheSideWhereItsTextIsAligned) {
    auto* label = Create<TQuickLabel>(Form.get());
    label->SetParent(Form->Root);
    label->SetOptions({loAutoWidth});
    label->SetBounds(100, 100, 50, 16);
    label->SetAlignment(taRightJustify);
    label->SetCaption(L"Short");
    const int right = label->Left() + label->Width(), width = label->Width();
    label->SetCaption(L"A much longer text");
    EXPECT_EQ(label->Left() + label->Width(), right);
    EXPECT_GT(label->Width(), width);
    EXPECT_EQ(label->Height(), 16);
    label->SetOptions({loHCenter});
    EXPECT_EQ(label->Alignment(), taCenter);
}

TEST_F(Buttons, ALabelWithoutClicksLetsThemThrough) {
    auto* label = Create<TQuickLabel>(Form.get());
    label->SetParent(Form->Root);
    label->SetBounds(20, 20, 80, 30);
    label->SetOptions({loTransparent, loNoClicks});
    Press();
    ReleaseMouse();
    EXPECT_EQ(Form->Clicks, 1);
}
