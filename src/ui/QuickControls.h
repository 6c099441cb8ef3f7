#pragma once
// The bases of all controls of the user interface.
//
//     TQuickGraphicControl      without a window: knobs, labels, buttons
//     TQuickCustomControl       with a window: panels, fields, what needs the focus
//     TExtraQuickCustomControl  the same, taking files that are dropped on it
//
// To make a control, derive from one of them, override Paint (QuickCanvas.h tells how) and the mouse methods, and call
// Invalidate when something has changed. Painting goes through the window's buffer (QuickPainting.h), so that a
// control may be translucent, draw glows around itself (GetRect_Outside) and never flickers.
//
// Controls that animate or repeat need no clean-up of their own: Shutdown takes them off the animation clock and the
// repeat timer. When somebody else takes the mouse during a drag (a dialog of the host, Alt+Tab), MouseUp is called
// with the point (-1, -1), so that it alone ends what a press began.
#include "graphics/QuickFont.h"
#include "ui/QuickPainting.h"
#include "vcl/StringList.h"

// What quick controls with and without windows have in common, forms with frames of their own included.
class TQuickControl {
public:
    TQuickControl(const TQuickControl&) = delete;
    TQuickControl& operator=(const TQuickControl&) = delete;

    TQuickControlCanvasEx& QuickCanvas() const { return *Quick; }
    const TDispMetrics& Metrics() const { return *Quick->DispMetrics; }

    int QuickFlags() const { return Quick->QuickFlags; }
    virtual void SetQuickFlags(int flags);
    bool HasQuickFlag(TQuickFlag flag) const { return Quick->QuickFlags & flag; }
    void SetQuickFlag(TQuickFlag flag, bool value);
    bool NoFlicker() const { return HasQuickFlag(qfNoFlicker); }
    void SetNoFlicker(bool value) { SetQuickFlag(qfNoFlicker, value); }
    bool Transparent() const { return HasQuickFlag(qfTransparent); }
    void SetTransparent(bool value) { SetQuickFlag(qfTransparent, value); }
    bool Solid() const { return HasQuickFlag(qfSolid); }
    void SetSolid(bool value) { SetQuickFlag(qfSolid, value); }
    bool PreciseHitTest() const { return HasQuickFlag(qfPreciseHitTest); }
    void SetPreciseHitTest(bool value) { SetQuickFlag(qfPreciseHitTest, value); }
    bool NoScroll() const { return HasQuickFlag(qfNoScroll); }
    void SetNoScroll(bool value) { SetQuickFlag(qfNoScroll, value); }
    void SetTransparentSolid(bool value);  // transparent either way; True takes the mouse, False lets it through

    // The font of the control's texts. Until it is changed it is the parent's.
    TQuickFont& QuickFont();
    bool HasQuickFont() const { return FQuickFont != nullptr; }
    virtual void SetQuickFont(const TQuickFont& font);

    // The look of a control that can't be used: it fades to little more than a third of its opacity. Independent of
    // Enabled, which decides what the control takes.
    bool ShowDisabled() const { return DisabledFade > 0; }
    void SetShowDisabled(bool value);

protected:
    explicit TQuickControl(TControl& self, int flags);
    virtual ~TQuickControl() = default;
    virtual void UpdateDisabledFade();  // one frame of it
    bool IsHidden() const;              // animations then jump to their end

    // For the control's own methods of these names
    void InheritQuickFont();
    void LoadQuickFont();
    void ScaleQuickFont(int m, int d);
    void ShutdownQuick();
    void EndLostDrag();
    // What all windows of quick controls, forms included, do with a message. True: nothing is left to do.
    bool HandleWindowMessage(TMessage& message);

    float DisabledFade = 0;  // how far; negative while it fades back

private:
    void QuickFontChanged(TObject*);
    TControl& Self;
    TQuickControlCanvasEx* const Quick;  // Self.FCanvas
    std::unique_ptr<TQuickFont> FQuickFont;
    bool IsInheriting = false, IsOwnFont = false;
};

class TQuickGraphicControl : public TControl, public TQuickControl {
public:
    TQuickGraphicControl();

    bool HotMargins() const { return HasQuickFlag(qfHotMargins); }
    void SetHotMargins(bool value) { SetQuickFlag(qfHotMargins, value); }

    void Invalidate() override;
    void InvalidateRect(TRect rect);

    // ---- For descendants
    void SetQuickFlags(int flags) override;
    virtual void UpdateClientArea();  // the client rectangle follows size, margins and HotMargins
    TRect GetClientRect() override { return HotClientRect; }
    void SetBounds(int left, int top, int width, int height) override;
    void SetZOrder(bool topMost) override;
    void RequestAlign() override;
    void InvalidateControl(bool isVisible, bool isOpaque) override;
    void CaptureLost() override { EndLostDrag(); }
    void ChangeScale(int m, int d) override;
    void Loaded() override;
    void Shutdown() override;
    void Dispatch(TMessage& message) override;

protected:
    TRect HotClientRect;

private:
    void PaintOn(HDC dc);  // on the window of a parent that doesn't buffer
};

class TQuickWinControl : public TWinControl, public TQuickControl {
public:
    TQuickWinControl();

    void Invalidate() override;
    void InvalidateRect(const TRect& rect) { InvalidateWinRect(this, rect); }
    void InvalidateOutside(const TRect* rect = nullptr);  // in its root, also where it paints beyond its window
    void Update() override;

    // The union of the visible children that scroll. Without any, Left and Top are MaxInt, Right and Bottom 0; with
    // fromZero False all four are about -MaxInt instead, so that the union may lie left of or above the control.
    TRect GetChildrenBounds(bool fromZero);
    void KillFocusToForm();

    // ---- For descendants
    void SetQuickFlags(int flags) override;
    virtual void UpdateWindowStyle();
    void SetBounds(int left, int top, int width, int height) override;
    void SetZOrder(bool topMost) override;
    void ConstrainedResize(int&, int&, int&, int&) override {}
    void AlignControls(TControl* control, TRect& rect) override;
    TRect GetControlExtents() override { return GetChildrenBounds(true); }
    void CreateWnd() override;
    void CaptureLost() override { EndLostDrag(); }
    void ChangeScale(int m, int d) override;
    void Loaded() override;
    void Shutdown() override;
    void Dispatch(TMessage& message) override;
};

class TQuickCustomControl : public TQuickWinControl {
public:
    void PaintWindow(HDC dc) override;
    void Dispatch(TMessage& message) override;
};

class TExtraQuickCustomControl : public TQuickCustomControl {
public:
    using TDropFilesEvent = TMethod<void(const TStringList& fileList, TPoint dropPoint)>;
    const TDropFilesEvent& OnDropFiles() const { return FOnDropFiles; }
    void SetOnDropFiles(const TDropFilesEvent& handler);

    void CreateWnd() override;
    void Dispatch(TMessage& message) override;

private:
    void DropFiles(void* drop);
    TDropFilesEvent FOnDropFiles;
};

void SetControlQuickFlags(TControl* control, int flags);  // nothing for other controls
// A window's styles as its flags want them.
void ConfigureQuickWindow(HWND window, int quickFlags, bool takesTouch);

// ---- Display scale of whole windows
void ApplyMainDispMetrics(TWinControl* control);   // main forms, when they are made
void ApplyPopupDispMetrics(TWinControl* control);  // popup forms and dialogs

// ---- Mouse, touch and gestures
extern TControl* QuickCaptureControl;  // who took the capture with SetQuickCapture; only to compare with
void SetQuickCapture(TControl* control);
void ReleaseQuickCapture(TControl* control);  // nothing when another control has it
TPoint TranslateControlPoint(TControl* target, TControl* source, TPoint p);
void RelayGestureEvent(TControl* target, TControl* source, TGestureEventInfo info, bool& handled);
// The wheel goes to the control below the mouse: as CM_MOUSEWHEEL, or directly.
void ForwardMouseToDragTarget(TControl* control, TMessage& message, bool asControlMessage);
// How many notches the turns of the wheel over the receiver have added up to. Many wheels and touchpads send parts of
// one, a quick turn several at once.
int WheelNotches(const void* receiver, int wheelDelta);
int WheelNotch(const void* receiver, int wheelDelta);  // the same, but one at most: 1, -1 or 0
void CallDefaultContextMenu(TControl* control, const TMessage& message);
bool IsEmulatedTouchMouse(TControl* control, TShiftState shift);  // the control gets that as touch, too
TShiftState TouchShiftState();
bool IsTouchTargetChild(const TControl* control);

// While a popup menu is open it owns all gestures. The menus put their test here: True blocks the window's gestures.
extern bool (*IsGestureBlocked)(TWinControl* control);
void BlockGestures(HWND window);
void DropFlickGestures(TControl& control);  // for CM_PARENTTABLETOPTIONSCHANGED

// ---- Place and look
TColor GetParentBackColor(const TControl* control);
void SetBoundsNoAnchor(TControl* control, int left, int top, int width, int height);  // anchors keep the old place
TRect GetControlLocalRect(const TControl* control);
TRect GetChildrenMarginBounds(const TWinControl* control);  // of all children, visible or not
bool IsGraphicControlHidden(const TControl* control);
bool IsWinControlHidden(const TWinControl* control);
bool IsScrollableChild(const TControl* control);
