#pragma once
// The buttons of caption bars, as the standard dialogs ask for them. They are quick buttons
// (controls/buttons/SysBtn.h), which lie above this folder and put the function here that makes them. Without it the
// dialogs have none.
#include "vcl/WinControls.h"

enum class TSysCommand {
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
    uint8_t AccelKey = 255;
    bool IsMenu = false;  // drops its popup menu down, and shows a text instead of a glyph
};

// Makes one of 21 x 21 with the look of caption buttons. Its place in the bar and Visible are the caller's.
extern TControl* (*MakeSysButton)(TComponent* owner, TWinControl* bar, const TSysButton& button);
