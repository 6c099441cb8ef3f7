// What floats above the desktop: the wait animation, flying texts, pictures that fade.
#include <gtest/gtest.h>

#include "graphics/QuickDispMetrics.h"
#include "support/RealInput.h"
#include "ui/InterfaceSettings.h"
#include "ui/LayeredAnims.h"
#include "ui/LayeredFades.h"
#include "vcl/Forms.h"

namespace {

// A window for the animations to lie over, in a colour that they don't have.
TOwned<TForm> ShowBackground() {
    TOwned<TForm> form(Create<TForm>(nullptr));
    form->SetBorderStyle(TFormBorderStyle::None);
    form->SetBounds(200, 200, 200, 200);
    form->SetColor(0x302010);
    form->Show();
    MoveMouse(300, 300);
    Pump(100);
    return form;
}

std::vector<TColor> PixelsAround(TPoint p) {
    std::vector<TColor> pixels;
    for (int y = p.Y - 40; y < p.Y + 10; y += 2)
        for (int x = p.X - 15; x < p.X + 35; x += 2) pixels.push_back(ScreenPixel(x, y));
    return pixels;
}

class TFadingPicture : public TThreadedLayeredControlEx {
public:
    void AnimationTick() override {
        const TWeakRef self(this);
        TThreadedLayeredControlEx::AnimationTick();
        if (self) Redraw();
    }
    void PaintSurface() override { Surface()->FillRect(Surface()->GetBoundsRect(), OpaquePixelOf(clRed), 256); }
};

}  // namespace

TEST(WaitAnimation, MovesWhileTheThreadOfTheWindowsIsBusy) {
    const auto form = ShowBackground();
    const auto before = PixelsAround({300, 300});
    BeginWaitAnimation();
    BeginWaitAnimation();
    auto last = before;
    for (int i = 0, changes = 0; changes < 3; i++, Sleep(10)) {
        ASSERT_LT(i, 1000) << changes;
        const auto now = PixelsAround({300, 300});
        changes += now != last;
        last = now;
    }
    EndWaitAnimation();
    EXPECT_TRUE(FindAtomW(L"Corvane waiting cursor animation"));
    EndWaitAnimation();
    EXPECT_FALSE(FindAtomW(L"Corvane waiting cursor animation"));
    EXPECT_TRUE(PumpUntil([&] { return PixelsAround({300, 300}) == before; }));
}

TEST(FlyingText, StaysOnTheDesktopAndGoesByItself) {
    const TWeakRef text(AnimateText({Screen->DesktopRect().Right - 4, 300}, L"Saved"));
    ASSERT_TRUE(text);
    EXPECT_LE(text->Bounds().Right, Screen->DesktopRect().Right);
    const int top = text->Bounds().Top;
    EXPECT_TRUE(PumpUntil([&] { return !text || text->Bounds().Top < top; }));
    ASSERT_TRUE(text);
    EXPECT_TRUE(PumpUntil([&] { return !text; }));
    const auto widthOf = [](const wchar_t* shown) {
        return TOwned<TGenericAnimForm>(AnimateText({100, 100}, shown))->Bounds().Width();
    };
    EXPECT_GT(widthOf(L"R&B"), widthOf(L"RB"));
    SetFancyAnimationLevel(1);
    EXPECT_FALSE(AnimateText({100, 100}, L"Saved"));
    SetFancyAnimationLevel(2);
}

TEST(LayeredFades, APictureAppearsAndFreesItselfWhenItHasGone) {
    const auto form = ShowBackground();
    const TWeakRef picture(Create<TFadingPicture>(nullptr));
    picture->SetBounds({250, 250, 350, 350}, false);
    picture->SetVisible_Anim(true);
    EXPECT_EQ(picture->Fade(), 1);
    ASSERT_TRUE(picture->CreateHandle());
    EXPECT_TRUE(PumpUntil([&] { return picture->Fade() == 0 && ScreenPixel(300, 300) == clRed; }));
    picture->SetVisible_Anim(false);
    EXPECT_TRUE(PumpUntil([&] { return !picture && ScreenPixel(300, 300) == 0x302010; }));
}
