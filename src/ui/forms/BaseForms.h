#pragma once
// The standard small dialog, with a caption bar and system buttons, and the base of popup windows.
#include "ui/forms/NewCaption.h"
#include "ui/forms/SysButtons.h"
#include "ui/forms/VectorForms.h"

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
                           TRect& alignRect);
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
