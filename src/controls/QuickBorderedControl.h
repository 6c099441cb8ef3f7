#pragma once
#include "controls/buttons/BtnFrames.h"
#include "ui/QuickControls.h"

// A window with a border around its client area, in shades of its parent's background: the base of scroll bars and
// tabs. Inside somebody else's buffer it has none.
class TQuickBorderedControl : public TExtraQuickCustomControl {
public:
    TQuickBorderStyle BorderStyle() const { return FBorderStyle; }
    void SetBorderStyle(TQuickBorderStyle style);
    int BevelDepth() const { return FBevelDepth; }
    void SetBevelDepth(int depth);

    virtual TRect GetInnerRect() { return GetClientRect(); }
    void Dispatch(TMessage& message) override;

private:
    bool HasOwnBuffer() { return FindBufferRoot(this) == this; }
    void RedrawBorder();
    void PaintBorder(TMessage& message);

    TQuickBorderStyle FBorderStyle = bsNone;
    int FBevelDepth = 86;
};
