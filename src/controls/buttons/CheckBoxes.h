#pragma once
// Check boxes: buttons that toggle, with a mark beside their caption.
#include "controls/buttons/QuickBtn.h"

// The mark comes from the glyph strip.
class TQuickCheckBox : public TQuickBtn {
public:
    bool Checked() const { return Down(); }
    void SetChecked(bool value) { SetDown(value); }
    void Init() override;
};

enum TVectorCheckBoxCheckStyle {
    VCS_RoundLed,
    VCS_RoundLed2,
    VCS_Flat,
    VCS_FlatRound,
    VCS_RectangleLed,
    VCS_RectangleLedVert,
    VCS_Pendrak,
    VCS_RoundLed3,
};

// A drawn mark: a lamp, a ring or a bar. It shows the button's light, so the box needs an FXType to light up:
//     box->SetFXType(FX_Blend);
class TVectorCheckBox : public TQuickCheckBox {
public:
    int CheckSize() const { return FCheckSize; }  // in pixels; 0: by the font
    void SetCheckSize(int size);
    TVectorCheckBoxCheckStyle CheckStyle() const { return FCheckStyle; }
    void SetCheckStyle(TVectorCheckBoxCheckStyle style);
    TColor CheckOffColor() const { return FOffColor; }
    TColor CheckOnColor() const { return FOnColor; }
    TColor CheckGlossColor() const { return FGlossColor; }
    void SetCheckOffColor(TColor color);
    void SetCheckOnColor(TColor color);
    void SetCheckGlossColor(TColor color);
    // ExtraColor is that of the rim; clNone, the default, gives a finer one of three layers.

    void Init() override;
    void Loaded() override;
    void ChangeScale(int m, int d) override;
    void PaintContent(const TRect& rect) override;
    TRect GetRect_Outside() override;

private:
    void UpdateCheckSize();

    int FCheckSize = 0;
    TVectorCheckBoxCheckStyle FCheckStyle = VCS_RoundLed;
    TColor FOffColor = 0x4B4841, FOnColor = 0x2850E8, FGlossColor = 0xE0FFFF;
};
