// Self-framed dialogs under a real mouse.
#include "ui/VectorForms.h"

#include <gtest/gtest.h>

#include "support/RealInput.h"
#include "ui/BaseForms.h"
#include "ui/InterfaceSettings.h"

namespace {

class TDialog : public TTvBaseVectorForm {
public:
    int Preset = 5;
    TQuickCustomControl* Content = nullptr;
    void Build() override {
        TTvBaseVectorForm::Build();
        SetCaption(L"Equalizer");
        SetBounds(200, 200, 400, 300);
        Content = Make<TWPControl>(this, L"Content", {20, 60, 100, 40});
        OnCreate = Bind<&TDialog::FormCreate>(this);
    }
    void FormCreate(TObject*) { ApplyBorderPreset(Preset); }
};

// The dialog at a known place, 400 x 300 with its frame.
TOwned<TDialog> ShowDialog() {
    TOwned<TDialog> form(Create<TDialog>(Application));
    form->SetBounds(200, 200, 400, 300);
    form->Show();
    Pump(100);
    return form;
}

TEST(VectorForms, CanBeDraggedByTheCaptionBarAndTheFrame) {
    const auto form = ShowDialog();
    EXPECT_EQ(form->BoundsRect(), (TRect{200, 200, 600, 500}));
    MoveMouse(300, 212);
    PressMouse();
    MoveMouse(301, 212);
    EXPECT_EQ(form->Left(), 200) << "a trembling hand moved it";
    MoveMouse(305, 212);
    MoveMouse(350, 262);
    ReleaseMouse();
    EXPECT_EQ(form->BoundsRect(), (TRect{250, 250, 650, 550}));
    MoveMouse(500, 500);
    EXPECT_EQ(form->Left(), 250) << "it still follows";
    SaveScreenshot(L"Z:\\tmp\\form.png");
}

TEST(VectorForms, IsSizedFromItsEdges) {
    const auto form = ShowDialog();
    DragMouse({202, 350}, {152, 380});
    EXPECT_EQ(form->BoundsRect(), (TRect{150, 200, 600, 500}));
    DragMouse({598, 498}, {648, 548});
    EXPECT_EQ(form->BoundsRect(), (TRect{150, 200, 650, 550}));
}
}  // namespace
