#pragma once
// TControl: everything that can be seen and clicked. One without a window of its own lives on its parent's.
//
// Properties: Width() reads, SetWidth(w) writes. Events are public members. What the user does arrives as messages
// (Messages.h): WndProc turns mouse messages into MouseDown, Click and so on, Dispatch handles the rest.
#include "vcl/ControlTypes.h"
#include "vcl/Graphics.h"
#include "vcl/Messages.h"

class TWinControl;
class TPopupMenu;

class TControl : public TComponent {
public:
    TControl();
    ~TControl() override;

    // ---- Place, in pixels of the parent's client area
    int Left() const { return FLeft; }
    int Top() const { return FTop; }
    int Width() const { return FWidth; }
    int Height() const { return FHeight; }
    TRect BoundsRect() const { return {FLeft, FTop, FLeft + FWidth, FTop + FHeight}; }
    virtual void SetBounds(int left, int top, int width, int height);
    void SetBoundsRect(const TRect& r) { SetBounds(r.Left, r.Top, r.Width(), r.Height()); }
    void SetLeft(int left) { SetBounds(left, FTop, FWidth, FHeight); }
    void SetTop(int top) { SetBounds(FLeft, top, FWidth, FHeight); }
    void SetWidth(int width) { SetBounds(FLeft, FTop, width, FHeight); }
    void SetHeight(int height) { SetBounds(FLeft, FTop, FWidth, height); }

    virtual TRect GetClientRect();
    int ClientWidth() { return GetClientRect().Width(); }
    int ClientHeight() { return GetClientRect().Height(); }
    virtual void SetClientSize(int width, int height);
    virtual TPoint GetClientOrigin();  // on the screen
    TPoint ClientToScreen(TPoint p);
    TPoint ScreenToClient(TPoint p);

    TAlign Align() const { return FAlign; }
    void SetAlign(TAlign align);
    TAnchors Anchors() const { return FAnchors; }
    void SetAnchors(TAnchors anchors);
    const TRect& Margins() const { return FMargins; }  // four widths; count when AlignWithMargins
    void SetMargins(const TRect& margins);
    bool AlignWithMargins() const { return FAlignWithMargins; }
    void SetAlignWithMargins(bool value);
    const TSizeConstraints& Constraints() const { return FConstraints; }
    void SetConstraints(const TSizeConstraints& constraints);
    bool AutoSize() const { return FAutoSize; }
    virtual void SetAutoSize(bool value);
    void AdjustSize();  // to its content, with AutoSize

    // ---- Parent
    TWinControl* Parent() const { return FParent; }
    virtual void SetParent(TWinControl* parent);
    virtual bool HasParent() const { return FParent != nullptr; }
    void BringToFront() { SetZOrder(true); }

    // ---- Look
    bool Visible() const { return FVisible; }
    virtual void SetVisible(bool visible);
    void Show() { SetVisible(true); }
    void Hide() { SetVisible(false); }
    virtual bool Enabled() const { return FEnabled; }
    virtual void SetEnabled(bool enabled);
    TColor Color() const { return FColor; }
    void SetColor(TColor color);
    bool ParentColor() const { return FParentColor; }
    void SetParentColor(bool value);
    TFont& Font();  // changing it ends ParentFont
    bool ParentFont() const { return FParentFont; }
    void SetParentFont(bool value);
    const String& Caption() const { return FText; }
    void SetCaption(const String& text);
    TCursor Cursor() const { return FCursor; }
    void SetCursor(TCursor cursor);

    // "short|long": the short part pops up at the mouse, the long one is Application's hint meanwhile.
    const String& Hint() const { return FHint; }
    void SetHint(const String& hint) { FHint = hint; }
    bool ShowHint() const { return FShowHint; }
    void SetShowHint(bool value);
    bool ParentShowHint() const { return FParentShowHint; }
    void SetParentShowHint(bool value);

    virtual void Invalidate();
    void Refresh() { Repaint(); }
    virtual void Repaint();
    virtual void Update();  // paints at once what is invalid

    TPopupMenu* PopupMenu() const;
    void SetPopupMenu(TPopupMenu* menu);
    TTouchManager& Touch() { return FTouch; }

    TNotifyEvent OnClick, OnDblClick, OnMouseEnter, OnMouseLeave, OnResize, OnTouch;
    TMouseEvent OnMouseDown, OnMouseUp;
    TMouseMoveEvent OnMouseMove;
    TMouseWheelEvent OnMouseWheel;
    TMouseActivateEvent OnMouseActivate;
    TContextPopupEvent OnContextPopup;
    TGestureEvent OnGesture;
    TCanResizeEvent OnCanResize;

    // ---- Messages
    LRESULT Perform(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);  // at once, without Windows
    virtual void WndProc(TMessage& message);                              // every message comes through here
    virtual void Dispatch(TMessage& message);  // the handlers of single messages: override this one
    virtual void DefaultHandler(TMessage& message);

    // ---- For descendants, and for controls that work closely together
    TControlStyle ControlStyle{csCaptureMouse, csClickEvents, csSetCaption, csDoubleClicks};
    TControlState ControlState;
    std::unique_ptr<TCanvas> FCanvas;  // of the kind that the class needs
    int FPaintAlpha = 256;    // opacity: 256 and above opaque, 1..255 blended into the parent's buffer, else invisible
    bool AnchorMove = false;  // moves without its anchors taking notice

    virtual void Paint() {}
    virtual void DoTouch();           // a batch of contacts is for this control
    virtual TRect GetRect_Opacity();  // the part that fully covers what lies below
    virtual TRect GetRect_Outside();  // what the control paints, glows and shadows included
    virtual HRGN GetRgn_BaseClip();   // the caller deletes it
    virtual void InvalidateControl(bool isVisible, bool isOpaque);

    virtual void Click();
    virtual void DblClick();
    virtual void MouseDown(TMouseButton button, TShiftState shift, int x, int y);
    virtual void MouseMove(TShiftState shift, int x, int y);
    virtual void MouseUp(TMouseButton button, TShiftState shift, int x, int y);
    // Somebody else took the mouse while this control held it. Ends what a press began: MouseUp won't be called for it.
    virtual void CaptureLost() {}
    virtual bool DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos);
    virtual void MouseWheelHandler(TMessage& message);  // of a form: WM_MOUSEWHEEL to CM_MOUSEWHEEL
    virtual void DoContextPopup(TPoint mousePos, bool& handled);
    virtual TPopupMenu* GetPopupMenu() { return PopupMenu(); }
    void HandleContextMenu(TMessage& message);  // WM_CONTEXTMENU
    virtual void DoGesture(const TGestureEventInfo& info, bool& handled);
    virtual void DoGetGestureOptions(TInteractiveGestures& gestures, TInteractiveGestureOptions& options);

    virtual void Resize();
    virtual void RequestAlign();
    virtual void SetZOrder(bool topMost);
    virtual bool CanAutoSize(int& width, int& height);
    virtual bool CanResize(int& width, int& height);
    bool CheckNewSize(int& width, int& height);  // all limits; false: the size must stay
    virtual void ConstrainedResize(int& minWidth, int& minHeight, int& maxWidth, int& maxHeight);
    virtual void ChangeScale(int m, int d);      // everything of the control that is a length grows by m / d
    void UpdateBoundsRect(const TRect& bounds);  // stores them and moves nothing
    void UpdateAnchorRules();                    // the present place is what the anchors keep

    void Shutdown() override;
    void Loaded() override;

protected:
    friend class TWinControl;
    TWinControl* FParent = nullptr;
    int FLeft = 0, FTop = 0, FWidth = 0, FHeight = 0;

private:
    void FontChanged(TObject*);
    void MouseButtonDown(TMessage& message, TMouseButton button, TShiftState extra);
    void MouseButtonUp(TMessage& message, TMouseButton button);

    String FText, FHint;
    std::unique_ptr<TFont> FFont;
    TWeakRef<TComponent> FPopupMenu;
    TRect FMargins{3, 3, 3, 3};
    TSizeConstraints FConstraints;
    TTouchManager FTouch;
    TRect FAnchorBase;  // the place, and the parent's client size, to which the anchors refer
    TPoint FAnchorParentSize;
    TAnchors FAnchors{akLeft, akTop};
    TColor FColor = clWindow;
    TAlign FAlign = alNone;
    TCursor FCursor = crDefault;
    bool FVisible = true, FEnabled = true, FParentColor = true, FParentFont = true, FAlignWithMargins = false,
         FAutoSize = false, FShowHint = false, FParentShowHint = true;
};

// A control without a window that paints itself through Canvas.
class TGraphicControl : public TControl {
public:
    void Init() override;
    void Dispatch(TMessage& message) override;
    TCanvas& Canvas() { return *FCanvas; }
};

// The canvas of a control; outside of painting its handle is one of the control's window.
class TControlCanvas : public TCanvas {
public:
    ~TControlCanvas() override;
    TControl* Control() const { return FControl; }
    virtual void SetControl(TControl* control);
    void FreeHandle();

protected:
    void CreateHandle() override;

private:
    TControl* FControl = nullptr;
    HWND Window = nullptr;
    HDC Own = nullptr;
};

// ---- Mouse capture of the thread: the control to which mouse messages go, wherever the mouse is
TControl* GetCaptureControl();
void SetCaptureControl(TControl* control);  // null releases it

TWinControl* FindControl(HWND window);                           // whose window it is
TControl* FindDragTarget(TPoint screenPos, bool allowDisabled);  // the control there, the innermost one
TControl* FindControlAtCursor();

inline TShiftState WheelShiftState(const TMessage& message) {  // of CM_MOUSEWHEEL, and in MouseWheelHandler
    return TShiftState::FromBits(LOWORD(message.WParam));
}
TShiftState KeyboardShiftState();                 // of Shift, Ctrl, Alt and the buttons now
TShiftState KeysToShiftState(WPARAM keys);        // of a mouse message
WPARAM PointerToKeys(TShiftState shift);          // keeps finger or pen in the keys of a message that is posted anew
WPARAM KeysForLater(WPARAM keys);                 // the same and Alt, for one that has to wait
bool HasWaited(WPARAM keys);                      // they come from there
WPARAM PlainKeys(WPARAM keys);                    // without all that, for a window of somebody else
TShiftState KeyDataToShiftState(LPARAM keyData);  // of a key message
constexpr bool WasKeyDown(LPARAM keyData) {       // a key's message is a repeat or the release
    return keyData >> 30 & 1;
}

String GetLongHint(const String& hint);  // after the "|"; without one everything
