#pragma once
#include "controls/buttons/QuickBtn.h"
#include "ui/forms/SysButtons.h"

// A button of a caption bar. It acts on the form that owns it, then calls OnClick.
class TSysBtn : public TQuickBtn {
public:
    TSysCommand SysCommand() const { return FCommand; }
    void SetSysCommand(TSysCommand command);
    void Execute();

    void Init() override;
    void Click() override;
    void DblClick() override;  // of the system menu's button: closes the form
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

private:
    TSysCommand FCommand = TSysCommand::scSystemMenu;
};

TControl* MakeCaptionButton(TComponent* owner, TWinControl* bar, const TSysButton& button);  // what forms call for them
