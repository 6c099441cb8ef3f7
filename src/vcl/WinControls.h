#pragma once
// TWinControl: a control with a window of its own, which can have the focus and hold other controls.
//
// The window is made when it is first needed (Handle) and can be made anew at any time; the control keeps all state.
// Nothing that a handler throws leaves the window procedure: Application->HandleException shows it.
#include "vcl/Controls.h"

struct TCreateParams {
    String Caption;
    DWORD Style = 0, ExStyle = 0;
    int X = 0, Y = 0, Width = 0, Height = 0;
    HWND WndParent = nullptr;
    UINT ClassStyle = CS_DBLCLKS;
};

// Custom alignment (alCustom).
using TAlignInsertBeforeEvent = TMethod<bool(TWinControl* sender, TControl* c1, TControl* c2)>;
using TAlignPositionEvent = TMethod<void(TWinControl* sender, TControl* control, int& left, int& top, int& width,
                                         int& height, TRect& alignRect)>;

class TWinControl : public TControl {
public:
    // ---- The window
    HWND Handle();  // makes it when there is none
    bool HandleAllocated() const { return FHandle != nullptr; }
    HWND WindowHandle() const { return FHandle; }  // as it is, maybe null
    void HandleNeeded();
    HWND ParentWindow() const { return FParentWindow; }
    void SetParentWindow(HWND window);  // a window of somebody else as the parent
    bool Showing() const { return FShowing; }
    void RecreateWnd();

    // ---- Children: those without windows lie below those with windows; the last one of each is on top
    int ControlCount() const { return int(FGraphicControls.size() + FWinControls.size()); }
    TControl* Controls(int index) const;
    const std::vector<TControl*>& GraphicControls() const { return FGraphicControls; }
    const std::vector<TWinControl*>& WinControls() const { return FWinControls; }
    TControl* FindChildControl(const String& name) const;
    bool ContainsControl(const TControl* control) const;  // itself included
    // The child there, in client coordinates, that takes the mouse.
    TControl* ControlAtPos(TPoint pos, bool allowDisabled, bool allowWinControls = false, bool allLevels = false);
    void Broadcast(TMessage& message);  // to the children, until one answers
    void NotifyControls(UINT message);

    // ---- Alignment
    const TRect& Padding() const { return FPadding; }  // four widths that aligned children keep free
    void SetPadding(const TRect& padding);
    void DisableAlign() { ++FAlignLevel; }
    void EnableAlign();  // the last one aligns what was asked for meanwhile
    bool AlignDisabled() const { return FAlignLevel != 0; }
    void Realign() { AlignControl(nullptr); }
    void ScaleBy(int m, int d);  // with all children

    // ---- Focus and tab order
    virtual bool CanFocus();
    bool Focused() const;
    virtual void SetFocus();
    bool TabStop() const { return FTabStop; }
    void SetTabStop(bool value) { FTabStop = value; }
    int TabOrder() const;
    void SetTabOrder(int order);
    virtual void GetTabOrderList(std::vector<TWinControl*>& list);
    TWinControl* FindNextControl(TWinControl* current, bool goForward, bool checkTabStop, bool checkParent);
    void SelectNext(TWinControl* current, bool goForward, bool checkTabStop);
    void SelectFirst();

    TKeyEvent OnKeyDown, OnKeyUp;
    TKeyPressEvent OnKeyPress;
    TNotifyEvent OnEnter, OnExit;
    TAlignInsertBeforeEvent OnAlignInsertBefore;
    TAlignPositionEvent OnAlignPosition;

    TRect GetClientRect() override;
    TPoint GetClientOrigin() override;
    void SetBounds(int left, int top, int width, int height) override;
    void Invalidate() override;
    void Repaint() override;
    void Update() override;
    void SetParent(TWinControl* parent) override;
    void WndProc(TMessage& message) override;
    void Dispatch(TMessage& message) override;
    void DefaultHandler(TMessage& message) override;

    // ---- For descendants
    virtual void CreateParams(TCreateParams& params);
    virtual void CreateWindowHandle(const TCreateParams& params);
    virtual void CreateWnd();     // window and what belongs to it; the place to configure a new window
    virtual void CreateHandle();  // the same with the children's windows
    virtual void DestroyWnd();
    void DestroyHandle();

    virtual void PaintWindow(HDC) {}       // the control itself, without its children
    void PaintHandler(TMessage& message);  // WM_PAINT: PaintWindow, then the children without windows
    void PaintControls(HDC dc);
    TBrush& Brush();                                   // of Color
    virtual TColor GetBackColor() { return Color(); }  // what its children should take for the background

    virtual void AlignControls(TControl* control, TRect& rect);
    void AlignControl(TControl* control);  // asks for it; control is the one that changed
    virtual TRect GetControlExtents();
    virtual void UpdateShowing();
    virtual bool NeedsParent() const { return true; }  // without one it can't be seen
    void UpdateControlState();
    void UpdateBounds();  // from the window
    void RemoveFocus(bool removing);

    virtual void KeyDown(uint16_t& key, TShiftState shift);
    virtual void KeyUp(uint16_t& key, TShiftState shift);
    virtual void KeyPress(wchar_t& key);
    bool DoKeyDown(TMessage& message);  // previews of the forms first; true: taken
    bool DoKeyUp(TMessage& message);
    bool DoKeyPress(TMessage& message);
    virtual void DoEnter();
    virtual void DoExit();

    void SetZOrder(bool topMost) override;
    bool CanAutoSize(int& width, int& height) override;
    void ChangeScale(int m, int d) override;
    void ScaleControls(int m, int d);
    void Shutdown() override;

    // What Windows calls.
    static LRESULT CALLBACK MainWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

private:
    friend class TControl;
    class TAlignLock;
    void AlignIfNeeded();
    void Insert(TControl* control);
    void Remove(TControl* control);
    bool IsControlMouseMsg(TMessage& message);
    bool TakesKeyFirst(TMessage& message);
    bool OfferKey(UINT message, WPARAM wParam, LPARAM lParam);
    void HandleFromWindows(TMessage& message);
    bool IsMenuKey(TMessage& message);
    TWinControl* DialogRoot();
    void PlaceAligned(TControl* control, TRect& rect, TAlign align);
    void PlaceAnchored(TControl* control);
    bool AlignsBefore(TControl* c1, TControl* c2, TAlign align);
    void ConfigureGestures(TMessage& message);
    LRESULT TabletStatus(TPoint screenPos);
    void HandleGesture(TMessage& message);

    std::vector<TControl*> FGraphicControls;
    std::vector<TWinControl*> FWinControls, FTabList;
    TRect FPadding;
    HWND FHandle = nullptr, FParentWindow = nullptr;
    std::unique_ptr<TBrush> FBrush;
    int FAlignLevel = 0;
    bool FShowing = false, FTabStop = false;
};

// A windowed control that paints itself through Canvas.
class TCustomControl : public TWinControl {
public:
    void Init() override;
    void PaintWindow(HDC dc) override;
    TCanvas& Canvas() { return *FCanvas; }
};
