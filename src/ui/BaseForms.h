#pragma once
// The standard small dialog, with a caption bar and system buttons, and the base of popup windows.
#include "ui/NewCaption.h"
#include "ui/VectorForms.h"

// ---- System buttons
//
// They are quick buttons, which lie above this unit. That one puts the function here that makes them; without it the
// forms have none.
enum TSysCommand {
    scNone,
    scSystemMenu,  // a double click closes the form
    scMinimize,
    scMaximize,
    scCaptionize,
    scHelp,
    scClose,
    scModalOk,
};
struct TSysButton {
    const wchar_t* Name;
    TSysCommand Command;
    const wchar_t* Glyph;  // a letter of the font P_CvGlyphs
    const wchar_t* Hint;
    TColor Color;  // of its light
    int AccelKey = 0;
    bool IsMenu = false;  // drops its popup menu down, and shows a text instead of a glyph
};
// Makes a button of 21 x 21 on the bar, with the look of caption buttons. Align, margins and Visible are the caller's.
extern TControl* (*MakeSysButton)(TComponent* owner, TWinControl* bar, const TSysButton& button);

class TTvBaseVectorForm : public TVectorForm {
public:
    TNewCaption* NewCaption = nullptr;
    // Null without MakeSysButton. All but the last are hidden at first.
    TControl *MaxBtn = nullptr, *MinBtn = nullptr, *MenuBtn = nullptr, *CaptionizeBtn = nullptr, *CloseBtn = nullptr;

    void Build() override;
    void Loaded() override;

private:
    bool FormAlignInsertBefore(TWinControl* sender, TControl* c1, TControl* c2);
    void FormAlignPosition(TWinControl* sender, TControl* control, int& left, int& top, int& width, int& height,
                           TRect& alignRect, TAlignInfo info);
};

// Popup windows: a flat background in the form's colour; all that is painted can be made translucent.
class TBaseGlassForm : public TChildVectorForm {
public:
    uint8_t Transparency() const { return FTransparency; }  // 255: opaque
    void SetTransparency(uint8_t value);
    float TransparencyFactor() const { return FTransparency / 255.0f; }
    void Paint() override;

protected:
    bool CanHaveGlass() const override { return true; }

private:
    uint8_t FTransparency = 255;
};
