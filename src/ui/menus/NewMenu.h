#pragma once
// A menu bar: shows the visible top items of a popup menu over its whole width and opens their sub-menus below itself,
// or above with PopupAlign Popup_Top. Drag along the bar, or press Left and Right, to go from menu to menu.
#include "ui/menus/QuickPopupMenu.h"
#include "ui/QuickControls.h"

enum TNewMenuStyle { MB_Normal, MB_OwnerDraw, MB_Sober, MB_Transparent };  // the first three look alike

struct TNewMenuItem {
    TWeakRef<TMenuItem> Item;
    int Left = 0, Right = 0;
    String Caption;  // in capitals
};

class TNewMenu : public TQuickCustomControl {
public:
    TNewMenuStyle Style() const { return FStyle; }
    void SetStyle(TNewMenuStyle style);
    TMenu* MirrorMenu() const { return FMirrorMenu; }
    void SetMirrorMenu(TMenu* menu);
    TColor ExtraColor = 0;  // the highlighted item's text
    TNotifyEvent OnPopup;   // before a press opens a menu

    const std::vector<TNewMenuItem>& MenuItems() const { return Records; }
    int HotIndex() const { return FHotIndex; }
    bool SetHotIndex(int index);  // -1: none. False when that changes nothing or the item is a line
    void Layout(int itemWidth = -1, int lineWidth = 0);

    void Init() override;
    void Shutdown() override;
    void Notification(TComponent* component, TOperation operation) override;
    void Paint() override;
    void Resize() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void Dispatch(TMessage& message) override;

private:
    void TrackMouse(int x, int y);
    void StepHot(int direction);
    void SwitchTo(int index);
    void OpenMenu(int index);
    void OpenHotMenu();
    void PaintHot(const TRect& r, TColor shade, int index);
    void PaintHotGlow(const TRect& r);

    TWeakRef<TMenu> FMirrorMenu;
    std::vector<TNewMenuItem> Records;
    TNewMenuStyle FStyle = MB_Normal;
    int FHotIndex = -1;
    bool Tracking = false;
};
