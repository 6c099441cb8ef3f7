#pragma once
// A control that is described like a form: a part of a window with controls, menus and handlers of its own. Describe
// them in Build (vcl/Building.h).
#include "ui/QuickControls.h"

class TWPFrame : public TQuickCustomControl {
public:
    TWPFrame();
    void AfterCreation() override;                   // Build and Loaded
    TRect GetRect_Opacity() override { return {}; }  // paints nothing; its children do
    void Paint() override {}
};
