/*
 * Keeps the place, parent and look of a control, and gives controls without a window a canvas. The
 * setters of place meet in SetBounds, which applies the limits, stores the result, has the old and
 * new areas painted and asks the parent to align. Setters of the look store their value first and
 * then send a CM_ message through Perform, so that Dispatch and its overrides react to a finished
 * change. Colour, font and hint follow the parent until a value of their own is set. Windowless
 * controls paint on a DC that comes with WM_PAINT; at other times TControlCanvas borrows one from
 * the window and must give it back.
 */
#include "vcl/Controls.h"

#include <algorithm>

#include "vcl/Forms.h"
#include "vcl/Menus.h"

TControl::TControl() = default;
TControl::~TControl() = default;

void TControl::Shutdown() {
    // Comes before SetParent: a windowless control is recognised as capturing by its parent's
    // window, which it no longer has afterwards.
    if (GetCaptureControl() == this) SetCaptureControl(nullptr);
    SetParent(nullptr);
    TComponent::Shutdown();
}

void TControl::Loaded() {
    TComponent::Loaded();
    // UpdateAnchorRules does nothing while loading, so the base of the anchors is taken here, from
    // the places that were loaded.
    UpdateAnchorRules();
}

// ---- Place
void TControl::SetBounds(int left, int top, int width, int height) {
    // A refused size stops just the sizing; the control still moves to the new left and top.
    if (!CheckNewSize(width, height)) width = FWidth, height = FHeight;
    if (left == FLeft && top == FTop && width == FWidth && height == FHeight) return;
    // Before the new bounds are stored, since InvalidateControl reads the present ones. The old
    // place counts as not opaque, because the control will no longer cover it.
    InvalidateControl(FVisible, false);
    // Has to be compared before UpdateBoundsRect overwrites the old size.
    const bool sized = width != FWidth || height != FHeight;
    UpdateBoundsRect({left, top, left + width, top + height});
    Invalidate();
    Perform(WM_WINDOWPOSCHANGED);
    RequestAlign();
    if (sized && !IsLoading()) Resize();
}

void TControl::UpdateBoundsRect(const TRect& bounds) {
    FLeft = bounds.Left;
    FTop = bounds.Top;
    FWidth = bounds.Width();
    FHeight = bounds.Height();
    UpdateAnchorRules();
}

void TControl::UpdateAnchorRules() {
    // A move made under AnchorMove leaves the base as it was; other moves make the new place the
    // one to keep.
    if (AnchorMove || IsLoading() || !FParent) return;
    FAnchorBase = BoundsRect();
    FAnchorParentSize = {FParent->ClientWidth(), FParent->ClientHeight()};
}

TRect TControl::GetClientRect() {
    return {0, 0, FWidth, FHeight};
}

void TControl::SetClientSize(int width, int height) {
    const TRect client = GetClientRect();
    // Adds whatever the control has around its client area: with a width of 200, of which 196 are
    // client, asking for 300 gives 200 + 300 - 196 = 304.
    SetBounds(FLeft, FTop, FWidth + width - client.Width(), FHeight + height - client.Height());
}

// Adds up the places on the way through the parents. Without a parent the control's own place is
// taken as one on the screen.
TPoint TControl::GetClientOrigin() {
    if (!FParent) return {FLeft, FTop};
    const TPoint origin = FParent->GetClientOrigin();
    return {origin.X + FLeft, origin.Y + FTop};
}

TPoint TControl::ClientToScreen(TPoint p) {
    const TPoint origin = GetClientOrigin();
    return {p.X + origin.X, p.Y + origin.Y};
}

TPoint TControl::ScreenToClient(TPoint p) {
    const TPoint origin = GetClientOrigin();
    return {p.X - origin.X, p.Y - origin.Y};
}

void TControl::SetAlign(TAlign align) {
    if (align == FAlign) return;
    FAlign = align;
    RequestAlign();
}

void TControl::SetAnchors(TAnchors anchors) {
    if (anchors == FAnchors) return;
    FAnchors = anchors;
    UpdateAnchorRules();
    RequestAlign();
}

void TControl::SetMargins(const TRect& margins) {
    if (margins == FMargins) return;
    FMargins = margins;
    RequestAlign();
}

void TControl::SetAlignWithMargins(bool value) {
    if (value == FAlignWithMargins) return;
    FAlignWithMargins = value;
    RequestAlign();
}

void TControl::SetConstraints(const TSizeConstraints& constraints) {
    FConstraints = constraints;
    // The same bounds again, so that CheckNewSize holds the present size against the new limits.
    SetBounds(FLeft, FTop, FWidth, FHeight);
}

void TControl::SetAutoSize(bool value) {
    if (value == FAutoSize) return;
    FAutoSize = value;
    if (value) AdjustSize();
}

void TControl::AdjustSize() {
    // Asks for the present size; with FAutoSize on, CanAutoSize replaces it by the one that fits
    // within CheckNewSize.
    if (!IsLoading()) SetBounds(FLeft, FTop, FWidth, FHeight);
}

bool TControl::CheckNewSize(int& width, int& height) {
    if (IsLoading()) return true;
    // Works on copies, so that the caller's values stay untouched if the size is refused.
    int newWidth = width, newHeight = height;
    if (!CanResize(newWidth, newHeight)) return false;
    // The size that CanAutoSize chose goes through CanResize once more: limits and OnCanResize
    // have the last word over the content.
    if (FAutoSize && CanAutoSize(newWidth, newHeight) && !CanResize(newWidth, newHeight)) return false;
    width = newWidth;
    height = newHeight;
    return true;
}

bool TControl::CanResize(int& width, int& height) {
    // A copy, so that ConstrainedResize can tighten the limits for this one call without changing
    // FConstraints.
    TSizeConstraints limit = FConstraints;
    ConstrainedResize(limit.MinWidth, limit.MinHeight, limit.MaxWidth, limit.MaxHeight);
    if (limit.MaxWidth > 0) width = std::min(width, limit.MaxWidth);
    if (limit.MaxHeight > 0) height = std::min(height, limit.MaxHeight);
    // The minimum comes last and wins over a smaller maximum: with a minimum of 100 and a maximum
    // of 80, a width of 90 becomes 80 and then 100. Its default of 0 also keeps negative sizes
    // out. OnCanResize runs after that and isn't limited again.
    width = std::max(width, limit.MinWidth);
    height = std::max(height, limit.MinHeight);
    bool resize = true;
    if (OnCanResize) OnCanResize(this, width, height, resize);
    return resize;
}

void TControl::ConstrainedResize(int&, int&, int&, int&) {}

bool TControl::CanAutoSize(int&, int&) {
    return true;
}

void TControl::Resize() {
    if (OnResize) OnResize(this);
}

void TControl::RequestAlign() {
    if (FParent) FParent->AlignControl(this);
}

void TControl::ChangeScale(int m, int d) {
    if (m == d) return;
    const auto scale = [&](int value) { return MulDiv(value, m, d); };
    // Scaled before SetBounds, which would otherwise hold the new size against the old limits.
    FConstraints = {scale(FConstraints.MinWidth), scale(FConstraints.MinHeight), scale(FConstraints.MaxWidth),
                    scale(FConstraints.MaxHeight)};
    FMargins = {scale(FMargins.Left), scale(FMargins.Top), scale(FMargins.Right), scale(FMargins.Bottom)};
    // From the scaled edges, so that neighbours stay neighbours.
    const int left = scale(FLeft), top = scale(FTop);
    // At 3 / 2 a control at 5 with width 5 goes to 8 (7.5 rounded) and its right edge from 10 to
    // 15, so the width is 7. Scaling the width alone would give 8 and overlap a neighbour that now
    // begins at 15.
    SetBounds(left, top, scale(FLeft + FWidth) - left, scale(FTop + FHeight) - top);
    // A font that follows the parent isn't scaled here, as it changes with the parent's.
    if (!FParentFont && FFont) FFont->SetHeight(scale(FFont->Height()));
}

// ---- Parent
void TControl::SetParent(TWinControl* parent) {
    if (parent == FParent) return;
    if (FParent) FParent->Remove(this);
    if (parent) parent->Insert(this);
}

void TControl::SetZOrder(bool topMost) {
    if (!FParent) return;
    auto& siblings = FParent->FGraphicControls;
    const auto self = std::find(siblings.begin(), siblings.end(), this);
    // Only controls in the parent's list of graphic ones can be moved here. The last in it is the
    // topmost: of A, B, C, bringing B to the top gives A, C, B, sending it to the bottom B, A, C.
    if (self == siblings.end()) return;
    if (topMost)
        std::rotate(self, self + 1, siblings.end());
    else
        std::rotate(siblings.begin(), self, self + 1);
    InvalidateControl(FVisible, true);
}

// ---- Look
void TControl::SetVisible(bool visible) {
    if (visible == FVisible) return;
    FVisible = visible;
    // Handlers of the message may destroy the control, so aligning depends on its still being
    // there.
    TWeakRef self(this);
    Perform(CM_VISIBLECHANGED, visible);
    if (self) RequestAlign();
}

void TControl::SetEnabled(bool enabled) {
    if (enabled == FEnabled) return;
    FEnabled = enabled;
    Perform(CM_ENABLEDCHANGED);
}

void TControl::SetColor(TColor color) {
    // Before the comparison: setting the very colour that the parent has still makes it the
    // control's own.
    FParentColor = false;
    if (color == FColor) return;
    FColor = color;
    Perform(CM_COLORCHANGED);
}

void TControl::SetParentColor(bool value) {
    if (value == FParentColor) return;
    FParentColor = value;
    // Switching the flag off keeps the present colour, since the handler acts only while
    // FParentColor is set.
    if (FParent && !IsLoading()) Perform(CM_PARENTCOLORCHANGED);
}

TFont& TControl::Font() {
    if (!FFont) {
        FFont = std::make_unique<TFont>();
        if (FParentFont && FParent) FFont->Assign(FParent->Font());
        // Connected only after the parent's font was copied: otherwise the copying would call
        // FontChanged and end FParentFont at once.
        FFont->OnChange = Bind<&TControl::FontChanged>(this);
    }
    return *FFont;
}

void TControl::FontChanged(TObject*) {
    FParentFont = false;
    Perform(CM_FONTCHANGED);
}

void TControl::SetParentFont(bool value) {
    if (value == FParentFont) return;
    FParentFont = value;
    if (FParent && !IsLoading()) Perform(CM_PARENTFONTCHANGED);
}

void TControl::SetCaption(const String& text) {
    if (text == FText) return;
    FText = text;
    Perform(CM_TEXTCHANGED);
}

void TControl::SetCursor(TCursor cursor) {
    if (cursor == FCursor) return;
    FCursor = cursor;
    Perform(CM_CURSORCHANGED);
}

void TControl::SetShowHint(bool value) {
    FParentShowHint = false;
    FShowHint = value;
    Perform(CM_PARENTSHOWHINTCHANGED);
}

void TControl::SetParentShowHint(bool value) {
    FParentShowHint = value;
    Perform(CM_PARENTSHOWHINTCHANGED);
}

TPopupMenu* TControl::PopupMenu() const {
    // The header knows TPopupMenu only by its name, so the reference is kept as a TComponent.
    // SetPopupMenu alone fills it, which makes the cast right. It is weak, so a destroyed menu
    // reads as null.
    return static_cast<TPopupMenu*>(FPopupMenu.Get());
}

void TControl::SetPopupMenu(TPopupMenu* menu) {
    FPopupMenu = menu;
}

void TControl::Invalidate() {
    InvalidateControl(FVisible, ControlStyle.Has(csOpaque));
}

void TControl::InvalidateControl(bool isVisible, bool isOpaque) {
    if (!isVisible || !FParent || !FParent->HandleAllocated()) return;
    const TRect rect = BoundsRect();
    // The background is erased only if neither the control nor its parent paints the area wholly;
    // erasing it needlessly would flicker.
    InvalidateRect(FParent->WindowHandle(), &AsRECT(rect), !isOpaque && !FParent->ControlStyle.Has(csOpaque));
}

void TControl::Repaint() {
    if (!FVisible || !FParent || !FParent->HandleAllocated()) return;
    Invalidate();
    Update();
}

void TControl::Update() {
    if (FParent) FParent->Update();
}

TRect TControl::GetRect_Opacity() {
    // With an alpha of 255 or less the parent shines through, so the control covers nothing and
    // the rectangle is empty.
    return ControlStyle.Has(csOpaque) && FPaintAlpha >= 256 ? TRect{0, 0, FWidth, FHeight} : TRect{};
}

TRect TControl::GetRect_Outside() {
    return {0, 0, FWidth, FHeight};
}

HRGN TControl::GetRgn_BaseClip() {
    const TRect rect = GetRect_Outside();
    return CreateRectRgnIndirect(&AsRECT(rect));
}

// ---- Controls without a window
void TGraphicControl::Init() {
    TControl::Init();
    auto canvas = std::make_unique<TControlCanvas>();
    canvas->SetControl(this);
    FCanvas = std::move(canvas);
}

void TGraphicControl::Dispatch(TMessage& message) {
    if (message.Msg == WM_PAINT) {
        // The DC to paint on comes in WParam; without one there is nothing to do.
        if (!message.WParam) return;
        FCanvas->SetHandle(HDC(message.WParam));
        Paint();
        // The DC belongs to the sender and may not outlive the message in our canvas.
        FCanvas->SetHandle(nullptr);
        return;
    }
    TControl::Dispatch(message);
}

// ---- Their canvas
TControlCanvas::~TControlCanvas() {
    FreeHandle();
}

void TControlCanvas::SetControl(TControl* control) {
    FreeHandle();
    FControl = control;
}

void TControlCanvas::CreateHandle() {
    FreeHandle();
    if (!FControl) return;
    auto* windowed = dynamic_cast<TWinControl*>(FControl);
    TWinControl* parent = windowed ? windowed : FControl->Parent();
    if (!parent) return;
    Window = parent->Handle();
    Own = GetDC(Window);
    if (!windowed) {
        SetViewportOrgEx(Own, FControl->Left(), FControl->Top(), nullptr);
        // Must follow the move of the origin, as the clip is given in coordinates that start at
        // the control's corner. Without it drawing could spill over the siblings on the same
        // window.
        IntersectClipRect(Own, 0, 0, FControl->Width(), FControl->Height());
    }
    SetHandle(Own);
}

void TControlCanvas::FreeHandle() {
    if (!Own) return;
    // During painting the handle may be somebody else's DC, which has to stay. Our own is taken
    // out of the canvas before it is released, so that the canvas never holds a dead one.
    if (HandleAllocated() && Handle() == Own) SetHandle(nullptr);
    ReleaseDC(Window, Own);
    Own = nullptr;
}
