// How a button opens its menu: against its own edge, down and lit until the menu has closed.
#include <algorithm>
#include <cmath>

#include "controls/buttons/QuickBtn.h"
#include "core/WinTools.h"
#include "ui/menus/QuickPopupWindow.h"

namespace {

// The next menus are at least this wide.
class TMinMenuWidth {
public:
    explicit TMinMenuWidth(int width) : Old(DefaultMenuProp->MinWidth) { DefaultMenuProp->MinWidth = width; }
    TMinMenuWidth(const TMinMenuWidth&) = delete;
    TMinMenuWidth& operator=(const TMinMenuWidth&) = delete;
    ~TMinMenuWidth() {
        if (DefaultMenuProp) DefaultMenuProp->MinWidth = Old;
    }

private:
    const int Old;
};

// A corner that only rounds the button off would leave a gap towards the menu.
bool StaysBesideMenu(TBtnCornerStyle corner) {
    return corner == BC_Square || corner == BC_Bulge_H || corner == BC_Arrow_Out_H;
}

}  // namespace

// The part of the edge towards the menu on which that stands: its inset and length.
TCustomQuickBtn::TPopupMargins TCustomQuickBtn::GetPopupMargins(TPopupAlign align) const {
    const int border = PopupBorderWidth();
    if (FStyle <= FS_VectorTransparent) {
        const int inset = std::max(border - 1, 0);
        return {inset, Width() - 2 * inset};
    }
    const int line = Metrics().LineWidth, outer = border ? border : line;
    const TBtnFrameParams frame = GetFrameParams({0, 0, float(Width()), float(Height())});
    const TEdgeExtent edge = GetFrameEdgeExtent(frame, align == Popup_Bottom ? TFrameEdge::Bottom : TFrameEdge::Right);
    const int inset = outer + int(std::lround(edge.From - 0.49999997f)) - line;
    return {inset, int(std::lround(edge.To + 0.49999997f)) + line - outer - inset};
}

int TCustomQuickBtn::PopupBorderWidth() const {
    if (!FOptions.Has(tbBorder)) return 0;
    return BorderExWidth(FBorderEx) * (FStyle >= FS_VectorTransparent ? Metrics().LineWidth : 1);
}

void TCustomQuickBtn::FlattenCorners(TPopupAlign align) {
    if (!FOptions.Has(tbFlatCornersOnPopup) || (align != Popup_Right && align != Popup_Bottom)) return;
    TBtnCorners corners = FCorners;
    for (const int corner : {2, align == Popup_Bottom ? 3 : 1})  // clockwise from the top left
        if (!StaysBesideMenu(corners[size_t(corner)])) corners[size_t(corner)] = BC_Square;
    SetCorners(corners);
}

void TCustomQuickBtn::DropDown(TPopupMenu* menu, TPopupAlign align, bool matchWidth) {
    const TWeakRef self(this);
    const TBtnCorners corners = FCorners;
    const bool wasDown = FDown, lights = FXWhen == FX_OnOver;
    const TFXBlink blink = FXBlink;
    FlattenCorners(align);
    if (!Options2.Has(tbKeepStateOnPopup)) SetDown(true);

    const int border = PopupBorderWidth();
    const TPopupMargins margins = GetPopupMargins(align);
    TPoint p = {margins.Inset, align == Popup_Top ? border : Height() - border};
    if (align == Popup_Right)
        p = {Width() - border, margins.Inset};
    else if (menu && menu->Alignment == paRight)
        p.X = Width() - 1;
    else if (menu && menu->Alignment == paCenter)
        p.X = Width() / 2;
    if (lights) {  // it stays lit though the mouse leaves it
        FXWhen = FX_OnPress;
        FXBlink = FX_NoBlink;
        SetFXLit(true, false);
    }
    {
        const TMinMenuWidth minWidth(matchWidth ? margins.Length : DefaultMenuProp->MinWidth);
        try {
            if (BeforePopup) BeforePopup(this, p);
            if (self) PopupAt(menu, ClientToScreen(p), PopupButton);
        } catch (...) {  // the button must come up again
            Application->HandleException(this);
        }
    }
    if (!self) return;
    if (lights) {
        FXWhen = FX_OnOver;
        FXBlink = blink;
        SetFXLit(false, false);
        if (Parent()) SendMouseMoveAtCursor(Parent());
        if (!self) return;
    }
    SetCorners(corners);
    SetDown(wasDown);
    // The mouse may still be here: it won't enter again.
    SetHot(FindControlAtCursor() == this);
    if (lights && FHot) SetFXLit(true, false);
}

void TCustomQuickBtn::PopupAt(TPopupMenu* menu, TPoint screenPoint, TMouseButton) {
    if (!menu) return;
    menu->PopupComponent = this;
    const TWeakRef quick(dynamic_cast<TQuickPopupMenu*>(menu));
    if (!quick) return menu->Popup(screenPoint.X, screenPoint.Y);
    // Others may open the same menu, even when this button is gone by then.
    struct TRestore {
        ~TRestore() {
            if (!Menu) return;
            Menu->PopupAlign = Align;
            Menu->OnOpenWindow = Event;
        }
        const TWeakRef<TQuickPopupMenu>& Menu;
        const TPopupAlign Align = Menu->PopupAlign;
        const TOnOpenWindow Event = Menu->OnOpenWindow;
    } const restore{quick};
    quick->PopupAlign = PopupAlign;
    OwnMenuEvent = restore.Event;
    if (FOptions.Has(tbOwnPopupProp)) quick->OnOpenWindow = Bind<&TCustomQuickBtn::PreparePopupColors>(this);
    quick->Popup(screenPoint.X, screenPoint.Y);
}

void TCustomQuickBtn::PreparePopupColors(TObject* sender, TQuickPopupMenuWindow* window) {
    float hue, lightness, saturation;
    ColorToHLS(BrightenColor(FontColor(), -48), hue, lightness, saturation);
    window->Prop.SetColorScheme(BrightenColor(Shades.Base, 128),
                                HLSToColor(hue, lightness, std::min(saturation * 2, 1.0f)));
    if (ShowDisabled()) window->Prop.FadeColors(160);
    if (OwnMenuEvent) OwnMenuEvent(sender, window);
}

void TCustomQuickBtn::ShowPopup(bool atCursor) {
    if ((!PopupMenu() && !BeforePopup) || CloseQuickPopupMenu()) return;  // a second click closes
    if (!atCursor) return MouseDown(mbLeft, {}, 0, 0);
    POINT cursor{};
    if (!GetCursorPos(&cursor)) cursor = {};
    const TWeakRef self(this);
    TPoint p = ScreenToClient({cursor.x, cursor.y});
    if (BeforePopup) BeforePopup(this, p);
    if (self) PopupAt(PopupMenu(), {cursor.x, cursor.y}, mbLeft);
}
