// How a button opens its menu.
#include "controls/QuickBtn.h"

// Popup_Right opens at the top right corner, Popup_Top at the top left, another alignment at the
// bottom left.
void TCustomQuickBtn::DropDown(TPopupMenu* menu, TPopupAlign align, bool) {
    const TWeakRef self(this);
    const bool wasDown = FDown;
    if (!Options2.Has(tbKeepStateOnPopup)) SetDown(true);
    TPoint p = align == Popup_Right ? TPoint{Width(), 0} : TPoint{0, align == Popup_Top ? 0 : Height()};
    if (BeforePopup) BeforePopup(this, p);
    if (self) PopupAt(menu, ClientToScreen(p), PopupButton);
    // Puts the earlier state back instead of false, so a button that was down before stays down.
    // Handlers may have destroyed the button by now.
    if (self) SetDown(wasDown);
}

void TCustomQuickBtn::PopupAt(TPopupMenu* menu, TPoint screenPoint, TMouseButton) {
    if (!menu) return;
    menu->PopupComponent = this;
    menu->Popup(screenPoint.X, screenPoint.Y);
}

void TCustomQuickBtn::ShowPopup(bool atCursor) {
    // A BeforePopup handler alone is reason enough to go on: PopupAt ignores a null menu.
    if (!PopupMenu() && !BeforePopup) return;
    if (!atCursor) return MouseDown(mbLeft, {}, 0, 0);
    POINT cursor{};
    if (!GetCursorPos(&cursor)) cursor = {};
    TPoint p = ScreenToClient({cursor.x, cursor.y});
    const TWeakRef self(this);
    if (BeforePopup) BeforePopup(this, p);
    if (self) PopupAt(PopupMenu(), {cursor.x, cursor.y}, mbLeft);
}
