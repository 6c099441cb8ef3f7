// The windows of popup menus: opening and closing, highlight, scrolling. Layout and painting have files of their own.
#include "ui/menus/QuickPopupWindow.h"

#include <algorithm>
#include <cmath>

#include "core/Rects.h"
#include "core/VistaUtil.h"
#include "core/WinTools.h"
#include "ui/AnimClock.h"
#include "ui/InterfaceSettings.h"
#include "vcl/Application.h"

void TQuickPopupMenuWindow::Init() {
    TPopupWindow::Init();
    ControlStyle -= csCaptureMouse;
    SetFormStyle(fsStayOnTop);
    SetControlDispMetrics(this, PopupMetrics);
    Touch().TabletOptions = {toTouchUIForceOff};
    HighlightRise = float(AnimDecayPerFrame(750));
    HighlightFall = float(AnimDecayPerFrame(300));
    SlideDecay = float(AnimDecayPerFrame(200));
    SlideLevel = FancyAnimationLevel > 2 ? 1 : 0;
    ScrollBar = Create<TMenuScroller>(this);
    ScrollBar->SetVisible(false);
    ScrollBar->SetParent(this);
    ScrollBar->OnChange = Bind<&TQuickPopupMenuWindow::ScrollBarChange>(this);
}

void TQuickPopupMenuWindow::Shutdown() {
    AnimClockUnregisterObject(this);
    if (FMenu) std::erase(FMenu->FWindows, this);
    TPopupWindow::Shutdown();
}

void TQuickPopupMenuWindow::CreateParams(TCreateParams& params) {
    TPopupWindow::CreateParams(params);
    params.ExStyle |= WS_EX_TOOLWINDOW | WS_EX_TOPMOST | WS_EX_NOACTIVATE;
    if (MenuAlphaLevel > 0) params.ExStyle |= WS_EX_LAYERED;
}

void TQuickPopupMenuWindow::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case WM_MOUSEACTIVATE:
            message.Result = MA_NOACTIVATE;
            return;
        case CM_RELEASE:
            TPopupWindow::Dispatch(message);
            DropPendingMouseMove(nullptr);
            return;
    }
    TPopupWindow::Dispatch(message);
}

// ---- Opening

TQuickPopupMenuWindow* OpenQuickPopupWindow(TQuickPopupMenu* menu, TMenuItem* items, int x, int y, int level) {
    const TWeakRef menuLives(menu);
    const TWeakRef itemsLive(items);
    if (items != menu->Items()) items->Click();  // may fill the sub-menu
    if (!menuLives || !itemsLive) return nullptr;
    items->RethinkHotkeys();
    const auto isSeen = [](const TMenuItem* item) { return item->Visible(); };
    bool any = false;
    for (int i = 0; i < items->Count() && !any; i++) any = isSeen(items->Items(i));
    if (!any) return nullptr;

    auto* const window = Create<TQuickPopupMenuWindow>(menu);
    const TWeakRef lives(window);
    const TQuickMenuProp& look = level > 0 ? menu->FWindows[size_t(level) - 1]->Prop : *DefaultMenuProp;
    window->Prop.Assign(look);
    window->FMenu = menu;
    window->FItems = items;
    window->FLevel = level;
    menu->FWindows.push_back(window);
    if (menu->OnOpenWindow) menu->OnOpenWindow(menu, window);
    if (!lives || !itemsLive) return nullptr;
    window->Open(x, y);
    return lives;
}

void TQuickPopupMenuWindow::Open(int x, int y) {
    const TWeakRef self(this);
    SetColor(Prop.BackColor);
    ScrollBar->SetColor(BlendColor(Prop.HeadingBackColor, Prop.BackColor, 128));
    ScrollBar->HandleColor = Prop.HotBackColor;
    int align = FLevel ? haLeft : int(FMenu->Alignment);
    if (FLevel && Prop.SubmenusLeft)
        align = PlaceBesideParent(y, align);
    else
        Layout(x, y, align);
    if (FLevel) {
        TRect own = BoundsRect();
        InflateRectBy(own, -Prop.BorderWidth);
        if (RectsOverlap(own, ParentItemRect())) {
            PlaceBesideParent(y, align);
            Prop.SubmenusLeft = !Prop.SubmenusLeft;
        }
    }
    SetOpacity(Prop.Alpha);
    FMenu->UpdateAlphas();
    SetOpacity(int(std::lround(CurrentAlpha = float(TargetAlpha))));
    IsClockRunning = AnimClockRegister(Bind<&TQuickPopupMenuWindow::AnimTick>(this), false);
    if (!IsClockRunning) SlideLevel = 0;
    ShowNoActivate();
    if (!self || !FMenu) return;

    const TPoint cursor = Mouse->CursorPos();
    TRect inside = BoundsRect();
    InflateRectBy(inside, -Prop.BorderWidth);
    FMenu->FOpenPoint = cursor;
    if (IsKeyDown(VK_RBUTTON)) FMenu->FIgnoreUp = true;
    if (!FMenu->FIgnoreUp && IsKeyDown(VK_LBUTTON)) FMenu->FIgnoreUp = PtInRectEx(inside, cursor);
    if (FLevel) FMenu->FWindows[size_t(FLevel) - 1]->FOpenSubItem = FItems;
    HighlightFirst();
}

TRect TQuickPopupMenuWindow::ParentItemRect() const {
    return FMenu->FWindows[size_t(FLevel) - 1]->ItemScreenRect(FItems);
}

int TQuickPopupMenuWindow::PlaceBesideParent(int y, int align) {
    const TRect item = ParentItemRect();
    const int other = align == haRight ? haLeft : haRight;
    Layout(other == haLeft ? item.Right : item.Left, y, other);
    return other;
}

void TQuickPopupMenuWindow::Dismiss() {
    if (!FMenu) return;
    if (GetCaptureControl() == ScrollBar) SetCaptureControl(nullptr);
    if (GetCapture() == WindowHandle()) ReleaseCapture();  // taken from the button that opened the menu
    if (FMenu->FMouseWindow == this) FMenu->FMouseWindow = FMenu->DeepestWindow();
    FMenu = nullptr;
    const TWeakRef self(this);
    Hide();
    if (self) Release();
}

// ---- Items

const TMenuItem* TQuickPopupMenuWindow::ItemOf(const TItemRec& rec) const {
    const TMenuItem* const item = rec.Item;
    return item && item->Parent() == FItems ? item : nullptr;
}

int TQuickPopupMenuWindow::IndexOf(const TMenuItem* item) const {
    for (size_t i = 0; item && i < Recs.size(); i++)
        if (Recs[i].Item == item) return int(i);
    return -1;
}

TRect TQuickPopupMenuWindow::ItemScreenRect(const TMenuItem* item) const {
    const int index = IndexOf(item);
    if (index < 0) return {};
    TRect r = Recs[size_t(index)].Rect;
    OffsetRectBy(r, Left() - ScrollPos, Top());
    return r;
}

TMenuItem* TQuickPopupMenuWindow::ItemAt(int x, int y) const {
    if (x < Prop.BorderWidth || x >= Width() - Prop.BorderWidth || y < Prop.BorderWidth) return nullptr;
    x += ScrollPos;
    int column = 0, right = Prop.BorderWidth + Prop.Padding.Left;
    for (; column < ColumnCount() - 1; column++) {
        right += Columns[size_t(column)].Width + Columns[size_t(column)].Gap;
        if (x < right - Prop.Padding.Left) break;
    }
    for (const TItemRec& rec : Recs)
        if (rec.Column == column && y < rec.Rect.Bottom) return const_cast<TMenuItem*>(ItemOf(rec));
    return nullptr;
}

TMenuItem* TQuickPopupMenuWindow::NeighbourInColumn(const TMenuItem* item, int direction) const {
    const int index = IndexOf(item);
    if (index < 0 || ColumnCount() < 2) return nullptr;
    const TItemRec& from = Recs[size_t(index)];
    const int middle = (from.Rect.Top + from.Rect.Bottom) / 2;
    const int column = (from.Column + direction + ColumnCount()) % ColumnCount();
    TMenuItem* above = nullptr;
    for (const TItemRec& rec : Recs) {
        if (rec.Column != column || !CanSelectItem(ItemOf(rec))) continue;
        if (rec.Rect.Bottom >= middle) return rec.Item;
        above = rec.Item;
    }
    return above;
}

// ---- Highlight

void TQuickPopupMenuWindow::SetHot(TMenuItem* item, bool scrollIntoView, bool notify) {
    const TWeakRef self(this);
    const TWeakRef wanted(item);
    if (item != FHot) {
        StartItemAnim(FHot);
        InvalidateItem(FHot);
        FHot = item;
        InvalidateItem(item);
        if (scrollIntoView) ScrollIntoView(item);
        if (self && FMenu) {
            if (notify) FMenu->SetMouseWindow(this);
            Update();
            if (FMenu && FMenu->OnSelectItem) FMenu->OnSelectItem(FMenu, FHot);
            if (!self) return;
        }
        StartItemAnim(wanted);
    }
    ShowHotHint();
}

void TQuickPopupMenuWindow::ScrollIntoView(const TMenuItem* item) {
    const int index = IndexOf(item);
    if (index < 0 || !IsScrollable()) return;
    const TRect& r = Recs[size_t(index)].Rect;
    const int border = Prop.BorderWidth, left = r.Left - Prop.Padding.Left - border,
              right = r.Right + Prop.Padding.Right - border, view = Width() - 2 * border;
    if (left < ScrollPos)
        ScrollBar->SetPosition(left);
    else if (right > ScrollPos + view)
        ScrollBar->SetPosition(right - view);
}

void TQuickPopupMenuWindow::ShowHotHint() {
    if (!FHot || FHot->Hint == Hint()) return;
    SetHint(GetLongHint(FHot->Hint));
    if (Visible() && FMenu) Application->DirectHint(dynamic_cast<TControl*>(FMenu->PopupComponent.Get()), Hint());
}

void TQuickPopupMenuWindow::WheelStep(int steps) {
    const TWeakRef self(this);
    SendMenuKey(steps < 1 ? VK_UP : VK_DOWN);
    if (!self || !FHot) return;
    const TRect item = ItemScreenRect(FHot);
    POINT p = {Mouse->CursorPos().X, (item.Top + item.Bottom) / 2};
    if (p.x < item.Left + 4 || p.x > item.Right - 5) p.x = item.Left + item.Width() * 3 / 4;
    LogicalToPhysicalPointSafe(WindowHandle(), p);
    const auto move = WinApiEntries.SetPhysicalCursorPos ? WinApiEntries.SetPhysicalCursorPos : SetCursorPos;
    move(p.x, p.y);
}

// ---- Scrolling

void TQuickPopupMenuWindow::ScrollBarChange(TObject*) {
    const TWeakRef self(this);
    if (FMenu) FMenu->CloseWindowsAfter(this);
    if (!self) return;
    ScrollPos = ScrollBar->Position();
    InvalidateItems();
}

void TQuickPopupMenuWindow::DoGesture(const TGestureEventInfo& info, bool& handled) {
    if (info.GestureID != igiPan) return TPopupWindow::DoGesture(info, handled);
    if (info.Flags.Has(gfBegin)) PanStart = ScrollBar->Position() + info.Location.X;
    ScrollBar->SetPosition(PanStart - info.Location.X);
    handled = true;
}
