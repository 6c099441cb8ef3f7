#pragma once
// The base of popup windows: a window without a frame of Windows, buffered, that can be shown without taking the
// activation.
#include "ui/QuickControls.h"
#include "vcl/Forms.h"

class TPopupWindow : public TForm, public TQuickControl {
public:
    TPopupWindow();
    void ShowNoActivate();  // from then on it never takes the activation

    // ---- For descendants
    void Init() override;
    void Shutdown() override;
    void CreateWnd() override;
    int ShowCommand() override;
    void Dispatch(TMessage& message) override;

private:
    bool IsShownNoActivate = false;
};
