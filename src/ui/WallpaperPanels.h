#pragma once
// Panels with a wallpaper behind their controls, and the panel that is the plug-in's window inside the host's.
#include "ui/QuickControls.h"
#include "ui/Wallpaper.h"

// Options that panels and forms share. Panels look at the first only; the last two count for the forms that follow it.
enum TWPControlOption {
    wpPlainBackground,     // a form shows its colour instead of its bitmap
    wpNoFlickerSizing,     // whatever surrounds it isn't painted while it is being sized
    wpWheelOnCapture,      // the wheel goes to the control below the mouse even during a drag
    wpSnapChildren,        // child forms that touch an edge of this panel stay there when it is sized
    wpNoBorderAnimOnShow,  //
    wpNoFocusAnim,         //
    wpNoGlass,             //
    wpNoBlur,              //
    wpNoMaximizedBorder,   //
    wpSnapHResize,         // a child form that touches both the left edge and is sizable grows with the panel
    wpSnapVResize,         // the same for its height
    wpMovable,             //
    wpNoMoveFromClient,    //
};
using TWPControlOptions = TSet<TWPControlOption>;

class TWPControl : public TExtraQuickCustomControl {
public:
    TWPControl();

    TDIBmp& WallPaper() { return FWallPaper; }
    void SetWallPaper(const TDIBmp& bitmap) { FWallPaper.Assign(&bitmap); }
    const TRect& Border() const { return Tiler.Border; }  // the wallpaper's margins
    void SetBorder(const TRect& border);
    // The panel's own frame, four widths; it shows the outer part of the wallpaper. Counts from the next time that
    // Windows asks for the frame.
    const TRect& WindowBorder() const { return FWindowBorder; }
    void SetWindowBorder(const TRect& border);
    int FillAlpha = 256;  // opacity of the plain colour that stands for a missing wallpaper
    TWPControlOptions Options;
    TNotifyEvent OnMove;
    TNotifyEvent OnPaint;  // paints instead of the wallpaper

    void Init() override;
    void Paint() override;
    void CreateParams(TCreateParams& params) override;
    void ChangeScale(int m, int d) override;
    void Dispatch(TMessage& message) override;

private:
    void WallPaperChanged(TObject*) { Invalidate(); }
    void SnapChildrenTo(int width, int height);

    TDIBmp FWallPaper;
    TWPTiler Tiler;
    TRect FWindowBorder;
};

// What the panel needs of a child form that follows its edges. Forms with frames of their own, which lie above this
// unit, implement it.
class ISnappingForm {
public:
    virtual bool CanFollowPanel() const = 0;   // it snaps and isn't maximized
    virtual bool CanFollowBySize() const = 0;  // the user could size it now
    virtual TWPControlOptions FollowOptions() const = 0;
    virtual void SnapBounds(int edge, TRect& bounds) = 0;  // as if that edge (WMSZ_LEFT ...) had been dragged there
    virtual void FitSize(int& width, int& height) = 0;     // to its grid and limits, frame included

protected:
    ~ISnappingForm() = default;
};

// Lies in a window that it doesn't own, where no form above it handles keys: it does that itself and gives the host
// back what it doesn't use. The wheel turns the control below the mouse.
class TWPControlForm : public TWPControl {
public:
    void AttachToWindow(HWND window, TWinControl* control = nullptr);  // the control's window when it is given
    void ShowInWindow(HWND window);                                    // null hides it

    void Init() override;
    void MouseWheelHandler(TMessage& message) override;
    void Dispatch(TMessage& message) override;
    void DefaultHandler(TMessage& message) override;

private:
    void WheelToHovered(TMessage& message);
    bool IsForwardingWheel = false;
    bool HadFocus = false;  // when it was hidden: it gets it back from the host
};
