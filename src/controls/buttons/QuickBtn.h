#pragma once
// TQuickBtn, the push button: a frame in one of many styles, a glyph and a caption, which is often a single character
// of a symbol font. It toggles (StayDown), opens a menu, and has a light that rises and falls.
//
//     auto* play = Make<TQuickBtn>(this, L"PlayBtn", {4, 4, 40, 24});
//     play->SetStyle(FS_Sober);
//     play->SetFXType(FX_Color);                       // the light
//     play->SetStayDown(false);                        // a new button toggles
//     play->OnClick = Bind<&TMyForm::PlayClick>(this);
//
// What changes the state from code (SetDown, SetValue) doesn't call OnClick; SetDownNotify does.
#include "controls/buttons/BtnFrames.h"
#include "controls/Selectors.h"
#include "graphics/BmpLists.h"
#include "ui/menus/QuickPopupMenu.h"

enum TTransBtnOption {
    tbDirectClick,        // the click comes with the press
    tbNoRelease,          // a click doesn't raise a button that is down
    tbNoLostFocus,        // stays pressed when the mouse leaves it
    tbShowPressed,        // pressed content moves
    tbShowDisabled,       // the caption looks disabled
    tbOnOver,             // looks highlighted below the mouse
    tbHasDownGlyph,       // the frames that the glyph strip has besides the first one
    tbHasDisabledGlyph,   //
    tbHasOnOverGlyph,     //
    tbAutoOnOverGlyph,    //
    tbAutoDisabledGlyph,  //
    tbAutoSize,           // of the glyph's size, for FS_Bitmap
    tbBorder,             // around a plain frame
    tbFocusParent,        // a press gives the parent the focus
    tbTransparent,        // lets the parent shine through; one that has only a glyph shrinks to that
    tbOwnPopupProp,       // its menu takes the button's colours
    tbFlatCornersOnPopup,
    tbHiddenAnim,  // the light moves even while the button can't be seen
    tbDownArrow,   // a drop-down arrow
    tbHighlight,   // the caption stands out while down or below the mouse
    tbCanEdit,     // these five belong to the combo button
    tbSplitList,
    tbGlyphFromValue,
    tbNoText,
    tbLeftPopupAlign,
    tbTextFillWidth,
    tbTextCenterUpper,  // by the height of capital letters
    tbTextCenterGlyph,  // by what is really drawn
    tbTextMidEllipsis,  // a long caption is shortened in its middle
    tbNoAutoMargins,    // the caption may reach into the frame's corners
    tbTrashGlyph,       //
    tbLightenCaption,   // the light makes the caption brighter instead of blending it into its own colour
};
using TTransBtnOptions = TSet<TTransBtnOption>;

enum TTransBtnOption2 { tbStayDown, tbSorted, tbNoTree, tbKeepStateOnPopup };
using TTransBtnOptions2 = TSet<TTransBtnOption2>;

constexpr int FullLight = 12288;

using TBeforePopup = TMethod<void(TObject* sender, TPoint& p)>;  // client coordinates
using TOnVectorDigiGetText = TMethod<void(TObject* sender, int value, String& text)>;

class TCustomQuickBtn : public TCustomSelector {
public:
    // ---- State
    bool Down() const { return FDown; }
    virtual void SetDown(bool value);
    void SetDownNotify(bool value, bool notify);  // notify: with a click, when it changes
    bool StayDown() const { return Options2.Has(tbStayDown); }
    void SetStayDown(bool value) { Options2.Put(tbStayDown, value); }
    void SetHot(bool value);

    // ---- Look
    TTransBtnOptions Options() const { return FOptions; }
    void SetOptions(TTransBtnOptions options);
    TTransBtnOptions2 Options2{tbStayDown};
    TBtnFrameStyle Style() const { return FStyle; }
    void SetStyle(TBtnFrameStyle style);
    TColor ExtraColor() const { return FExtraColor; }
    void SetExtraColor(TColor color);
    TQuickBorderStyleEx BorderStyleEx() const { return FBorderEx; }
    void SetBorderStyleEx(TQuickBorderStyleEx bits);
    TQuickBorderStyle BorderStyle() const { return BorderExToStyle(FBorderEx); }
    void SetBorderStyle(TQuickBorderStyle style);
    void SetCorners(const TBtnCorners& corners);
    void SetCorner(int index, TBtnCornerStyle corner);  // 0 top left, then clockwise
    void SetAllCorners(TBtnCornerStyle corner);
    int Spacing() const { return FSpacing; }  // between edge, glyph and caption
    void SetSpacing(int pixels);
    TTextAlign TextAlign() const { return FTextAlign; }
    void SetTextAlign(TTextAlign align);

    // ---- The glyph: a strip of frames, its own or one that others use, too. Vector styles drop it when loaded.
    TDIBmp& Glyph();  // an own one is made when there is none
    void SetGlyph(const TDIBmp& glyph);
    bool HasGlyph() const;
    TDIBmpList* BmpList() const { return FBmpList; }
    void SetBmpList(TDIBmpList* list);
    int NumGlyphs() const;
    void SetNumGlyphs(int count);
    int ILIndex() const { return FILIndex; }  // the first frame that is this button's
    void SetILIndex(int index);
    void SetSourceButton(TCustomQuickBtn* button);  // whose glyph it borrows

    // ---- The light: a level between 0 and FullLight that moves towards its target
    TFXType FXType() const { return FFXType; }
    void SetFXType(TFXType type);
    TFXWhen FXWhen = FX_OnPress;
    TFXBlink FXBlink = FX_NoBlink;
    int FXAttack = 85, FXRelease = 64;  // levels per millisecond
    int LightLevel() const { return FLightLevel; }
    float Light() const { return float(FLightLevel) / FullLight; }
    void SetLit(bool lit);
    void ToggleLight();  // there and back again
    void SetFXLit(bool lit, bool thereAndBack);
    void SetDownImmediate(bool value);  // without a fade
    void RestartLight();                // jumps to where it should be
    void Flash();                       // of the drop-down arrow

    // ---- Keys, menu and events
    uint8_t AccelKey = 255;  // the character that clicks it, also without Alt; 255: none, not even the caption's
    TPopupAlign PopupAlign = Popup_Right;
    TMouseButton PopupButton = mbRight;
    TBeforePopup BeforePopup;
    TOnVectorDigiGetText OnGetText;        // a caption for each state
    TNotifyEvent OnPaint, OnPaintCaption;  // after the button; instead of the caption

    // Opens the menu at the button's edge and returns when it has closed.
    void DropDown(TPopupMenu* menu, TPopupAlign align, bool matchWidth);
    void PopupAt(TPopupMenu* menu, TPoint screenPoint, TMouseButton button);
    void ShowPopup(bool atCursor);  // from code; a second call closes it

    // ---- Painting, for descendants
    void Paint() override;
    void PaintButton(const TRect& rect);
    virtual void PaintContent(const TRect& rect);                                  // the glyph
    TRectD PaintCaption(const TRectF& content, const TRect& glyph, TColor color);  // where the text is
    TRect GetGlyphRect(const TRect& content) const;
    TPoint GetPressOffset() const;
    TBtnFrameParams GetFrameParams(const TRectF& rect) const;

    void Init() override;
    void Loaded() override;
    void SetValueEx(int value, bool notify) override;
    void SetHighVisibility(THighVisibilityMode value) override;
    void ChangeScale(int m, int d) override;
    void UpdateClientArea() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    void DoTouch() override;
    void DoContextPopup(TPoint mousePos, bool& handled) override;
    TPopupMenu* GetPopupMenu() override { return PopupAlign == Popup_Normal ? PopupMenu() : nullptr; }
    void Dispatch(TMessage& message) override;

protected:
    void UseDropDownLook();  // with tbDownArrow it lights up below the mouse
    void DropGlyph();
    void UpdateTextFromState();  // asks OnGetText
    TPoint GlyphSize;            // in pixels of the screen

private:
    struct TArrow;
    void FXTick();
    bool AdvanceLight();
    bool CanAnimate() const;
    bool OpensMenu(TMouseButton button) const;
    bool HandleAccelerator(const TMessage& message);
    bool HitsFrame(const TMessage& message);

    struct TPopupMargins {
        int Inset, Length;
    };
    TPopupMargins GetPopupMargins(TPopupAlign align) const;
    int PopupBorderWidth() const;
    void FlattenCorners(TPopupAlign align);
    void PreparePopupColors(TObject* sender, TQuickPopupMenuWindow* window);

    TDIBmp* Strip() const;
    void GlyphChanged(TObject*) { UpdateGlyphIndexes(); }
    void UpdateGlyphIndexes();
    void UpdateGlyphSize();
    void ShrinkToGlyph();
    void TakeFromSource();
    void UpdateTransparency();
    void PaintBlendedGlyph(const TDIBmp& strip, const TRect& rect);
    void PaintRasterGlyph(const TDIBmp& strip, const TRect& rect);
    TColor FontColor() const;
    TColor CaptionColor() const;
    TColor HighlightedColor(TColor color) const;
    TArrow PrepareArrow(const TRectF& content);
    void PaintArrow(const TArrow& arrow, TColor color);

    std::unique_ptr<TDIBmp> OwnGlyph;
    TWeakRef<TDIBmpList> FBmpList;
    TWeakRef<TCustomQuickBtn> SourceButton;
    int FILIndex = 0, DownIndex = 0, DisabledIndex = 0, OverIndex = 0;

    TShadePair Shades;
    TColor FExtraColor = 0;
    TTransBtnOptions FOptions{tbHasDownGlyph, tbAutoSize};
    TQuickBorderStyleEx FBorderEx{bsxDouble};
    TBtnCorners FCorners{};
    TBtnFrameStyle FStyle = FS_Bitmap;
    TTextAlign FTextAlign = ttaCenter;
    int FSpacing = 2;

    TFXType FFXType = FX_None;
    int FLightLevel = 0;
    float FlashLevel = 0;
    bool LightTarget = false, TogglePending = false;

    TOnOpenWindow OwnMenuEvent;  // the open menu's own, while the button colours it

    enum class TPress { None, WasUp, WasDown };  // a press under way, and the state before it
    TPress Press = TPress::None;
    bool MayClick = false;  // the left button went down here
    bool FDown = false, FHot = false, IsShrunk = false;
};

class TQuickBtn : public TCustomQuickBtn {
public:
    void SetDown(bool value) override;  // Value follows
};

int MeasureCaptionWidth(TQuickGraphicControl& control);  // in its QuickFont
