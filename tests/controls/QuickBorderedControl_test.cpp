#include "controls/QuickBorderedControl.h"

#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

// The border belongs to the window, whose own buffer can't reach it.
TEST(QuickBorderedControl, ItsWindowHasABorderInShadesOfTheParent) {
    struct TFilled : TQuickBorderedControl {
        void Paint() override { QuickCanvas().DIB->FillRect(GetClientRect(), TPixel(0xFF0000FF)); }
    };
    struct TBorderForm : TForm {
        TFilled* Control = nullptr;
        void Build() override {
            SetBorderStyle(TFormBorderStyle::None);
            SetBounds(200, 200, 100, 100);
            SetColor(0x808080);
            Control = Make<TFilled>(this, L"Control", {20, 20, 50, 30});
        }
    };
    const TOwned<TBorderForm> form(Create<TBorderForm>(nullptr));
    form->Show();
    Pump(100);
    EXPECT_EQ(form->Control->ClientWidth(), 50);
    constexpr TColor inside = 0xFF0000, around = 0x808080;
    EXPECT_EQ(ScreenPixel(220, 220), inside);

    form->Control->SetBorderStyle(bsSingle);
    Pump(100);
    EXPECT_EQ(form->Control->ClientWidth(), 48);
    EXPECT_EQ(form->Control->ClientHeight(), 28);
    const TColor top = ScreenPixel(230, 220), bottom = ScreenPixel(230, 249);
    EXPECT_LT(top & 255, around & 255) << "dark above";
    EXPECT_GT(bottom & 255, around & 255) << "light below";
    EXPECT_EQ(ScreenPixel(221, 221), inside);
    EXPECT_EQ(ScreenPixel(219, 219), around);
}
