#pragma once
// Forms that answer for their own frame: a band of any width that the user sizes the window by.
//
// Such a form has no frame of the system's. It snaps to other forms and to the edges of the screen while it is moved,
// keeps its size within MinMax and on a grid, always leaves a part of itself on the screen, and can be collapsed to a
// caption strip or maximized. It may also live inside another window; then the parent's edges are what counts. Sizes
// given here are inner ones, without the frame.
//
// To make a dialog, derive from TVectorForm (VectorForms.h).
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

class TCustomWPForm : public TForm, public TQuickControl, public ISnappingForm {
public:
    TCustomWPForm();
    TWPControlOptions Options{wpPlainBackground, wpMovable};

    // ---- Frame, as four widths
    const TRect& WindowBorder() const { return FWindowBorder; }  // the usual one
    virtual void SetWindowBorder(const TRect& border);           // what lies inside keeps its size
    TRect MaximizedBorder;                                       // while maximized
    const TRect& NCBorder() const { return FNCBorder; }          // the one in force now
    virtual TRect GetInnerRect() { return GetClientRect(); }     // inside the frame, in client coordinates

    // ---- Limits
    const TRect& MinMax() const { return FMinMax; }  // least width and height, greatest width and height
    void SetMinMax(const TRect& minMax);             // the collapsed size becomes the least one
    void SetDirectMinMax(const TRect& minMax) { FMinMax = minMax; }
    const TPoint& SizingSnap() const { return FSizingSnap; }  // the grid that sizes lie on, counted from the least one
    void SetSizingSnap(TPoint snap);
    void SetMinMaxAndSnap(const TRect& minMax, TPoint snap);  // and makes the form fit
    void ApplySizeLimits();
    int SnapInnerWidth(int width) const;
    int SnapInnerHeight(int height) const;
    void SetResizable();
    void FixSizeToCurrent();
    bool IsSizable() const;  // by the user, now
    bool CanGrowToFullSize() const { return FMinMax.Right >= 8192 && FMinMax.Bottom >= 8192; }

    // ---- Bounds. Normal: those that a maximized or collapsed form will go back to.
    TBounds GetInnerBounds();
    void SetInnerBounds(int left, int top, int width, int height);  // KeepPlace as left or top leaves it where it is
    TBounds GetNormalInnerBounds();
    void SetNormalInnerBounds(int left, int top, int width, int height);
    TBounds GetNormalBounds();  // with the frame
    void SetNormalBounds(int left, int top, int width, int height);
    static constexpr int KeepPlace = INT32_MAX;

    // ---- State
    TPoint CaptionSize;  // the inner size of the collapsed form
    bool GetCaptionized();
    void SetCaptionized(bool value) { SetCaptionizedEx(value, false); }
    virtual void SetCaptionizedEx(bool value, bool keepRight);
    bool GetMaximized() const { return WindowState() == wsMaximized; }
    virtual void SetMaximized(bool value);
    bool IsPlacementMaximized();  // what the window itself says
    void ShowNoActivate();        // for popups
    virtual void FocusIfParented();
    void FocusSiblingOnHide();

    // ---- Moving and sizing. Edge: 0 moves, else what is dragged (WMSZ_LEFT ...).
    void SnapBounds(int edge, TRect& bounds) override;
    void SnapPosition(TPoint& position);
    virtual void ClampPosition(int& x, int& y, int width, int height);  // so that a part stays in sight

    void InvalidateClipped(TRect rect);
    void InvalidateAll();

    // ---- For descendants
    void Init() override;
    void Shutdown() override;
    void SetQuickFlags(int flags) override;
    virtual void UpdateFrame();  // the system asks for the frame's widths again
    virtual void SelectNCBorder(bool useNormal);
    virtual void UpdateWindowStyle();
    virtual void SaveRestoreSize();
    void Invalidate() override;
    void CreateWindowHandle(const TCreateParams& params) override;
    void UpdateGlassFrame() override {}
    void AlignControls(TControl* control, TRect& rect) override;
    bool CanResize(int& width, int& height) override;
    void ConstrainedResize(int&, int&, int&, int&) override {}
    void ChangeScale(int m, int d) override;
    void SetZOrder(bool topMost) override;
    void Loaded() override;
    void CaptureLost() override { EndLostDrag(); }
    int ShowCommand() override;
    void MouseWheelHandler(TMessage& message) override;
    void Dispatch(TMessage& message) override;

    // ISnappingForm
    bool CanFollowPanel() const override { return ScreenSnap && !GetMaximized(); }
    bool CanFollowBySize() const override { return IsSizable(); }
    TWPControlOptions FollowOptions() const override { return Options; }
    void FitSize(int& width, int& height) override;

protected:
    bool UseNormalBorder = true;
    bool FramePending = false;  // paint all of the frame the next time
    bool IsScaling = false;
    TPoint RestoreSize;  // the inner size that the collapsed form goes back to
    TRect FWindowBorder;

private:
    int FrameWidth() const { return FNCBorder.Left + FNCBorder.Right; }
    int FrameHeight() const { return FNCBorder.Top + FNCBorder.Bottom; }
    void InvalidateBehind();
    int FrameHitTest(TPoint screenPos);
    void LimitSize(int& width, int& height) const;
    void SnapToNeighbours(int edge, TRect& bounds);
    void SnapToGrid(int edge, TRect& bounds) const;
    void PositionChanging(TMessage& message);
    void ShowingChanging(TMessage& message);
    LRESULT TouchHitTest(LPARAM input);

    TRect FNCBorder, FMinMax{0, 0, 8192, 8192};
    TPoint FSizingSnap{1, 1};
    bool FShowNoActivate = false;
};

void DeactivateSiblings(TWinControl* parent, TCustomWPForm* except);  // the active forms inside the parent
