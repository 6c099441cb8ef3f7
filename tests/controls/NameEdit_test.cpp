// The name dialog, used with the keyboard.
#include "controls/text/NameEdit.h"

#include <gtest/gtest.h>

#include "support/ModalScript.h"
#include "ui/forms/BaseForms.h"
#include "vcl/Forms.h"

namespace {

bool CloseDialog() {
    TForm* const form = Screen->ActiveForm();
    if (!form) return false;
    form->ModalResult = mrCancel;
    return true;
}

}  // namespace

TEST(NameEdit, TypingReplacesTheNameAndEnterAccepts) {
    MoveMouse(400, 300);
    const struct {
        const wchar_t* Typed;
        int Key;
        const wchar_t* Result;
    } cases[] = {{L"Kick 2", VK_RETURN, L"Kick 2"}, {L"Kick 2", VK_ESCAPE, L"Old"}};
    for (const auto& test : cases) {
        String name = L"Old";
        const TModalScript script({[&] { TypeText(test.Typed); }, [&] { TypeKey(test.Key); }}, CloseDialog);
        EXPECT_EQ(ShowNameEdit(-1, -1, L"Region", name), test.Key == VK_RETURN);
        EXPECT_EQ(name, test.Result);
        EXPECT_FALSE(script.StayedOpen()) << test.Key;
    }
}

TEST(NameEdit, StaysOnTheScreen) {
    const TRect screen = Screen->DesktopRect();
    const struct {
        int X, Y;
    } places[] = {{-1, -1}, {screen.Right + 50, screen.Bottom + 50}, {screen.Left - 500, screen.Top - 50}};
    for (const auto& place : places) {
        MoveMouse(screen.Left + 1, screen.Top + 1);
        TRect window;
        const TModalScript script({[&] {
                                       const TForm& form = *Screen->ActiveForm();
                                       window = form.BoundsRect();
                                   },
                                   [] { TypeKey(VK_ESCAPE); }},
                                  CloseDialog);
        String name;
        ShowNameEdit(place.X, place.Y, L"Region", name);
        EXPECT_GE(window.Left, screen.Left);
        EXPECT_GE(window.Top, screen.Top);
        EXPECT_LE(window.Right, screen.Right);
        EXPECT_LE(window.Bottom, screen.Bottom);
        EXPECT_GT(window.Width(), 150);
    }
}

// NAME_PICTURES=PREFIX saves what it looks like.
TEST(NameEdit, TheTitleHasRoom) {
    MoveMouse(700, 500);
    for (const wchar_t* const title : {L"Name", L"Value for automation point"}) {
        const TModalScript script({[&] {
                                       auto& form = dynamic_cast<TTvBaseVectorForm&>(*Screen->ActiveForm());
                                       TNewCaption& bar = *form.NewCaption;
                                       int width, height;
                                       bar.QuickFont().MeasureText(title, width, height);
                                       EXPECT_LE(bar.TextLeft() + width, bar.Width()) << String(title);
                                       const char* const prefix = getenv("NAME_PICTURES");
                                       if (!prefix) return;
                                       Sleep(500);
                                       TRect r = form.BoundsRect();
                                       r = {r.Left - 8, r.Top - 8, r.Right + 8, r.Bottom + 8};
                                       SaveScreenshot(AnsiToString(prefix) + title + L".png", r);
                                   },
                                   [] { TypeKey(VK_ESCAPE); }},
                                  CloseDialog);
        String text = L"0.5";
        ShowNameEdit(-1, -1, title, text);
    }
}

TEST(NameEdit, ValuesOfAutomationPoints) {
    MoveMouse(400, 300);
    const struct {
        const wchar_t* Typed;
        int Key;
        double Before, After;
    } cases[] = {{L"50", VK_RETURN, 0.5, 0.5},
                 {L"1/4", VK_RETURN, 0.5, 0.25},
                 {L"loud", VK_RETURN, 0.5, 0.5},
                 {L"7", VK_ESCAPE, 1.5, 1.5}};
    for (const auto& test : cases) {
        const TModalScript script({[&] { TypeText(test.Typed); }, [&] { TypeKey(test.Key); }}, CloseDialog);
        EXPECT_EQ(EditAutomationValue(test.Before), test.After);
    }
}

TEST(NameEdit, RecentNamesHaveNoDoubles) {
    MoveMouse(400, 300);
    for (const wchar_t* typed : {L"Snare", L"Kick", L"Snare"}) {
        String name = typed;
        int color = 0x204060;
        const TModalScript script({[] { TypeKey(VK_RETURN); }}, CloseDialog);
        EXPECT_TRUE(ShowNameEditColor(-1, -1, L"Region", name, color));
        EXPECT_EQ(color, 0x204060);
    }
    EXPECT_EQ(RecentNames[0].Name, L"Snare");
    EXPECT_EQ(RecentNames[1].Name, L"Kick");
    EXPECT_NE(RecentNames[2].Name, L"Snare");
    EXPECT_EQ(RecentColors[0].Color, 0x204060);
    EXPECT_NE(RecentColors[1].Color, 0x204060);
}
