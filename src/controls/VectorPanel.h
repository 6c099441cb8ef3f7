#pragma once
// TVectorPanel, the container of dialogs: a background, a border, a caption band that can fold the panel away, and
// scroll bars that appear when the content is larger than the panel.
//
//     auto* options = Make<TVectorPanel>(this, L"Options", {8, 8, 240, 180});
//     options->SetStyle(psSober);
//     options->SetCaption(L"Options");
//     options->ScrollOptions += {sbCollapsible, sbAutoVMax};  // before what depends on them
//
// HMax and VMax are the size of the content in pixels; below 0 there is no scroll bar. Scrolling moves the children,
// except those with NoScroll. A descendant that scrolls a content of its own takes sbScrollChildren out and paints by
// HPos and VPos.
#include "controls/scrolling/QuickScroller.h"
#include "ui/forms/SaveToReg.h"

enum TQuickScrollBoxOption {
    sbScrollChildren,
    sbInvalidate,  // scrolling paints anew instead of moving pixels
    sbPan,         // the middle and extra buttons pan
    sbAutoHMax,    // HMax and VMax follow the children
    sbAutoVMax,
    sbPages,    // the bars page by their own width
    sbEndless,  // and wrap around
    sbElastic,
    sbInertia,
    sbCollapsible,
    sbCollapseArrowOnly,       // only the arrow opens it again, not the whole caption
    sbCollapseNoMoveChildren,  // they don't slide with it
    sbCollapseNoHideChildren,  //
    sbFullCaption,             // the band spans the whole width
    sbAutoPadding,             // aligned children keep clear of caption and bars
    sbFormSizer,               // a grip in the corner sizes the form
    sbCaptionParentCol,        // the caption has the parent's colour
    sbParentAlpha,             // as translucent as the form
    sbParentAlphaAlt,          // the same, mixed with Alpha
    sbSolidBorder,             // a line around the whole caption
    sbForwardKeys,             // keys go to the parent first, and the focus isn't kept
    sbReversedPosition,        // bars at the top and at the left
};
using TQuickScrollBoxOptions = TSet<TQuickScrollBoxOption>;

enum TVectorPanelStyle {
    psDefault,     // no border
    psSober,       //
    psSoberFocus,  // glows while it has the focus
    psNoPaint,     // only its children are painted
    psPaintBg,     //
};

class TQuickScrollBoxScroller : public TNumBar {
public:
    void Init() override;
    void Dispatch(TMessage& message) override;
};

class TVectorPanel : public TExtraQuickCustomControl, public IStoredValue {
public:
    // ---- Look
    TVectorPanelStyle Style() const { return FStyle; }
    void SetStyle(TVectorPanelStyle style);
    TQuickBorderStyle BorderStyle() const { return FBorderStyle; }  // painted outside of the panel's bounds
    void SetBorderStyle(TQuickBorderStyle style);
    int Alpha() const { return FAlpha; }  // of the background: 0..256
    void SetAlpha(int alpha);
    TColor GradColor = clNone;  // at the right; clNone: one colour
    int BorderDarken = 60, CaptionDarken = -23;
    int CaptionHeight = 0;  // 0: by the font
    int TextLeft() const { return FTextLeft; }
    void SetTextLeft(int pixels);

    // ---- Folding
    bool Collapsed() const { return FCollapsed; }
    void SetCollapsed(bool value);
    int GetStoredValue() const override { return FCollapsed; }
    void SetStoredValue(int value) override { SetCollapsed(value != 0); }

    // ---- Scrolling. Index 0 is horizontal, 1 vertical
    TQuickScrollBoxOptions ScrollOptions{sbScrollChildren};
    int HMax() const { return FMax[0]; }
    int VMax() const { return FMax[1]; }
    void SetHMax(int value) { SetScrollMax(0, value); }
    void SetVMax(int value) { SetScrollMax(1, value); }
    int HPos() const { return FPos[0]; }
    int VPos() const { return FPos[1]; }
    void SetHPos(int value) { SetScrollPos(0, value); }
    void SetVPos(int value) { SetScrollPos(1, value); }
    int HScrollerSize() const { return FScrollerSize[0]; }  // the bars' thickness
    int VScrollerSize() const { return FScrollerSize[1]; }
    void SetHScrollerSize(int size) { SetScrollerSizes(size, FScrollerSize[1]); }
    void SetVScrollerSize(int size) { SetScrollerSizes(FScrollerSize[0], size); }
    void SetScrollerSize(int size) { SetScrollerSizes(size, size); }
    TColor ScrollerColor() const { return FScrollerColor; }
    void SetScrollerColor(TColor color);
    TBtnFrameStyle ScrollerBtnStyle() const { return FScrollerBtnStyle; }
    void SetScrollerBtnStyle(TBtnFrameStyle style);
    TQuickScrollerStyle ScrollerStyle() const { return FScrollerStyle; }
    void SetScrollerStyle(TQuickScrollerStyle style);
    TQuickScrollBoxScroller* Scroller(int index) const { return Scrollers[index]; }  // null when there is none
    TMethod<void(TObject* sender, TNumBar* scroller)> OnAdjustScroller;              // after a bar was laid out

    void ScrollToClamped(int index, int value, int flags);  // TScrollToFlags
    void ScrollIntoView(const TRect& rect);                 // of the content
    // Panning that began on a child, at its coordinates. True when it has taken the press.
    bool StartPan(TControl* source, TMouseButton button, TShiftState shift, int x, int y);

    // ---- Areas, in client coordinates
    virtual TRect GetContentRect();  // transparent bars lie over it
    TRect GetViewRect();             // without all bars
    const TRect& CaptionRect() const { return FCaptionRect; }
    void InvalidateContent();

    // ---- For descendants
    virtual void ScrollerChanged(TNumBar* scroller);
    virtual void LayoutScrollers();
    virtual void UpdateCaptionRect();
    void UpdateColors();
    void UpdatePaintOutset();

    void Init() override;
    void Loaded() override;
    void Paint() override;
    void Resize() override;
    void AlignControls(TControl* control, TRect& rect) override;
    bool CanAutoSize(int& width, int& height) override;
    void ChangeScale(int m, int d) override;
    TRect GetRect_Outside() override;
    TRect GetRect_Opacity() override;
    TColor GetBackColor() override { return BackColor; }
    void UpdateDisabledFade() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    bool DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) override;
    void WndProc(TMessage& message) override;
    void Dispatch(TMessage& message) override;

protected:
    TColor GlowColor = clNone;  // of the focus; clNone: white
    int TextWidth();            // of the caption
    void StopMotion();

private:
    void SetScrollMax(int index, int value);
    void SetScrollPos(int index, int value);
    void SetScrollerSizes(int horizontal, int vertical);
    void CreateScroller(int index);
    void ApplyScrollerLook(int index);
    void ApplyScrollerLook();
    void ConfigureScroller(int index, const TRect& bounds, int range);
    void ScrollerMoved(TObject* sender) { ScrollerChanged(static_cast<TNumBar*>(sender)); }
    void LinkScrollers();
    bool HasOpaqueScrollers() const;
    bool HasForeignChildren() const;
    bool CanScroll(int index) const;
    void EndPan();

    void CollapseTick();
    void FoldTo(float factor);  // 0 open, 1 folded
    void FocusFadeTick();
    bool HitCollapseArrow(int x, int y) const;
    bool HitSizeGrip(int x, int y) const;
    void ShowOwnCursor(TCursor cursor);

    void PaintBackground(TDIB& dib);
    void PaintFrame(TDIB& dib, TColor line, float glow);
    void PaintCaption(TDIB& dib, TColor line);
    void AddCaptionPath(TDIB& dib, const TRectF& band);
    TColor BorderColor(float glow) const;
    float CaptionGrowth() const;  // how much of the way to a full band it has grown

    TQuickScrollBoxScroller* Scrollers[2] = {};
    TRect FCaptionRect;
    int FScrollerSize[2] = {17, 17}, FPos[2] = {}, FMax[2] = {-1, -1};
    int FTextLeft = 3;
    int OpenHeight = 0;  // while folded
    int Outset = 0;      // how far it paints beyond its bounds
    float FFocusFade = 0, CollapseFactor = 0;
    int FAlpha = 256;
    TColor FScrollerColor = 0, BackColor = 0, BackColor2 = 0, CaptionColor = 0;
    TQuickBorderStyle FBorderStyle = bsSingle;
    TVectorPanelStyle FStyle = psDefault;
    TBtnFrameStyle FScrollerBtnStyle = FS_VectorTransparent;
    TQuickScrollerStyle FScrollerStyle = ssSimple;
    bool FCollapsed = false, IsPanning = false, IsOwnCursor = false;
    TPoint PanAnchor;  // the point of the content that follows the mouse
    TCursor UserCursor = crDefault;
};
using TCustomVectorPanel = TVectorPanel;
