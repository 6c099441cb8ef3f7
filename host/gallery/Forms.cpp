// Forms with frames of their own: inside the page, and as dialogs.
#include "gallery/Gallery.h"
#include "ui/forms/BaseForms.h"

namespace {

// The bar takes its width from the form, so the form needs its bounds before this is called.
void AddCaption(TVectorForm* form, TNewCaptionStyle style) {
    auto* bar = Make<TNewCaption>(form, L"NewCaption", {0, 0, form->Width(), 24});
    bar->SetAlignWithMargins(true);
    bar->SetMargins({});
    bar->SetStyle(style);
    bar->QuickFont().SetName(L"P_LargeTitleBar");
    bar->SetTextActiveColor(0xD3CFC9);
    bar->SetTextInactiveColor(0x938F89);
    bar->SetActiveColor(0x6A5030);
    bar->SetInactiveColor(0x50483E);
    bar->SetTextLeft(6);
}

class TInnerForm : public TChildVectorForm {
public:
    int Preset = 4;
    void Build() override { SetColor(0x3B3731); }
};

// A child window of the page that can be dragged and sized in it.
void Inner(TGalleryPanel& page, const wchar_t* caption, const TBounds& bounds, int preset, TNewCaptionStyle style) {
    auto* form = Make<TInnerForm>(&page, &page, caption, bounds);
    form->SetCaption(caption);
    AddCaption(form, style);
    form->ScreenSnap = true;
    form->ApplyBorderPreset(preset);
    // Sets the bounds once more, so that the form ends up with the size asked for whatever the
    // border preset did to it.
    form->SetBounds(bounds.Left, bounds.Top, bounds.Width, bounds.Height);
    // Presets 1 to 3 are held at their size, which therefore has to be final here. Presets 4 and 5
    // can still be sized.
    if (preset < 4) form->FixSizeToCurrent();
    form->Show();
}

class TSampleDialog : public TTvBaseVectorForm {
public:
    void Build() override {
        TTvBaseVectorForm::Build();
        SetCaption(L"A dialog");
        Position = poScreenCenter;
        // Lets the form see keys before the focused control does, so Escape closes it wherever the
        // focus is.
        KeyPreview = true;
        ScreenSnap = true;
        OnCreate = Bind<&TSampleDialog::FormCreate>(this);
        OnKeyDown = Bind<&TSampleDialog::FormKeyDown>(this);
    }

private:
    void FormCreate(TObject*) {
        // Not every dialog has all three buttons, so null ones are skipped. The caption bar used
        // below has to exist.
        for (TControl* button : {MaxBtn, CaptionizeBtn, MenuBtn})
            if (button) button->Show();
        NewCaption->SetTextLeft(26);  // beside the menu's button
        ApplyPopupDispMetrics(this);
        ApplyBorderPreset(5);
        SetMinMax({200, 100, 8192, 8192});
        // Read last, so it is the bar's height after the metrics and the border preset have been
        // applied.
        CaptionSize = {200, NewCaption->Height()};
    }
    void FormKeyDown(TObject*, uint16_t& key, TShiftState) {
        if (key == VK_ESCAPE) Close();
    }
};

class TOpenDialogText : public TQuickGraphicControl {
public:
    void Init() override {
        TQuickGraphicControl::Init();
        SetQuickFlags(QuickFlags() | qfTransparent | qfDIBOnly);
        QuickFont().SetName(L"P_Normal");
        SetCursor(crHandPoint);
    }
    void Paint() override {
        TRect r = {0, 0, Width(), Height()};
        QuickCanvas().DIB->DrawText(QuickFont(), Caption(), r, 0x18, TPixel(0xFF80C0FF), 256);
    }
    // Each click makes a new dialog. The owning temporary lives until the end of the statement,
    // and ShowModal returns only once the dialog is closed, so the dialog isn't freed while it is
    // open.
    void Click() override { TOwned<TSampleDialog>(Create<TSampleDialog>(Application))->ShowModal(); }
};

void BuildForms(TGalleryPanel& page) {
    page.Text(16, 8, L"Drag them by their captions, size them at their edges, double-click a caption");
    Make<TOpenDialogText>(&page, L"OpenDialog", {560, 8, 180, 18})->SetCaption(L"Open a dialog (Escape closes)");
    // The upper row shows the presets of fixed size, the lower row those that can be sized.
    Inner(page, L"Line", {16, 50, 220, 120}, 1, CS_Sober);
    Inner(page, L"Thin frame", {256, 50, 220, 120}, 2, CS_Sober);
    Inner(page, L"Dialog", {496, 50, 220, 120}, 3, CS_Sober);
    Inner(page, L"Sizable", {16, 200, 340, 180}, 4, CS_Sober);
    Inner(page, L"With a bar", {376, 200, 340, 180}, 5, CS_Normal);
}
const TGalleryPage forms(L"Forms", BuildForms);

}  // namespace
