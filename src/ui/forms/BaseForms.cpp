#include "ui/forms/BaseForms.h"

TControl* (*MakeSysButton)(TComponent* owner, TWinControl* bar, const TSysButton& button) = nullptr;

// ---- TTvBaseVectorForm

void TTvBaseVectorForm::Build() {
    constexpr TColor background = 0x3B3731, text = 0xD3CFC9, inactiveText = 0x938F89;
    constexpr TColor blueLight = 0xFEB438, orangeLight = 0x3796FF;
    TVectorForm::Build();
    SetColor(background);
    SetClientSize(322, 253);
    Position = poDesigned;
    BorderIcons = {};
    TGlassFrame glass = GlassFrame();
    glass.SheetOfGlass = true;
    SetGlassFrame(glass);
    Touch().TabletOptions = {toFlickFallbackKeys};
    OnAlignInsertBefore = Bind<&TTvBaseVectorForm::FormAlignInsertBefore>(this);
    OnAlignPosition = Bind<&TTvBaseVectorForm::FormAlignPosition>(this);

    NewCaption = Make<TNewCaption>(this, L"NewCaption", {0, 0, 322, 26});
    NewCaption->SetAlignWithMargins(true);
    NewCaption->SetMargins({});
    NewCaption->SetPadding({1, 1, 1, 2});
    NewCaption->SetStyle(CS_Sober);
    NewCaption->SetTextActiveColor(text);
    NewCaption->SetTextInactiveColor(inactiveText);
    NewCaption->SetTextLeft(4);
    NewCaption->TextRightGap = 18;
    NewCaption->QuickFont().SetName(L"P_LargeTitleBar");
    NewCaption->QuickFont().SetColor(text);

    // From right to left; the menu is on the left side.
    int left = NewCaption->Width();
    const auto button = [&](const TSysButton& description) -> TControl* {
        TControl* const b = MakeSysButton ? MakeSysButton(this, NewCaption, description) : nullptr;
        if (!b) return nullptr;
        const bool isMenu = description.IsMenu;
        left -= isMenu ? 0 : 21;
        b->SetBounds(isMenu ? 0 : left, 1, 21, 21);
        b->SetAlign(isMenu ? alLeft : alRight);
        b->SetAlignWithMargins(true);
        b->SetMargins({0, 1, isMenu ? 1 : 0, 1});
        b->SetVisible(description.Command == TSysCommand::scClose);
        return b;
    };
    CloseBtn = button({L"CloseBtn", TSysCommand::scClose, L"m", L"|^^Escape^Close", orangeLight, VK_ESCAPE});
    MaxBtn = button({L"MaxBtn", TSysCommand::scMaximize, L"o", L"|Maximize / restore", blueLight});
    MinBtn = button({L"MinBtn", TSysCommand::scMinimize, L"n", L"|Minimize", blueLight});
    CaptionizeBtn = button({L"CaptionizeBtn", TSysCommand::scCaptionize, L"q", L"|Captionize", blueLight});
    MenuBtn = button({L"MenuBtn", TSysCommand::scNone, L"", L"|Options", orangeLight, 255, true});
}

void TTvBaseVectorForm::Loaded() {
    TVectorForm::Loaded();
    FixSizeToCurrent();
}

bool TTvBaseVectorForm::FormAlignInsertBefore(TWinControl*, TControl* c1, TControl* c2) {
    return c1->Tag < c2->Tag;
}

// Controls that sit on the upper edge of the area, at its left or right end.
void TTvBaseVectorForm::FormAlignPosition(TWinControl*, TControl* control, int& left, int& top, int& width, int&,
                                          TRect& alignRect) {
    if (control->Tag < 100 || control->Tag > 130) return;
    top = alignRect.Top - Metrics().LineWidth;
    left = control->Tag == 100 ? alignRect.Left : alignRect.Right - width;
}

// ---- TBaseGlassForm

void TBaseGlassForm::SetTransparency(uint8_t value) {
    FTransparency = value;
    InvalidateAll();
}

void TBaseGlassForm::Paint() {
    if (!QuickCanvas().DIB) return;
    TDIB& dib = *QuickCanvas().DIB;
    const TRect all = {0, 0, Width(), Height()};
    dib.FillRect(all, OpaquePixelOf(GetBackColor()));
    if (OnPaint) OnPaint(this);
    if (FTransparency < 255) dib.MultiplyRect(all, TransparencyFactor());
}
