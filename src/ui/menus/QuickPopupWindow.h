#pragma once
// The window of one level of an open popup menu: it lays its items out in columns that fit the screen, paints and
// animates them.
//
// Rectangles of items are in content coordinates: the window's own plus ScrollPos. An item may leave the menu while its
// window is open; its record then holds none, until the window is laid out again.
#include "graphics/DIBmp.h"
#include "ui/forms/PopupWindow.h"
#include "ui/menus/MenuScroller.h"
#include "ui/menus/QuickPopupMenu.h"

class TQuickPopupMenuWindow : public TPopupWindow {
public:
    TQuickMenuProp Prop;  // its own look

    TQuickPopupMenu* Menu() const { return FMenu; }  // null once it closes
    TMenuItem* Items() const { return FItems; }      // whose children it shows
    int Level() const { return FLevel; }             // 0: the first window of the menu
    TMenuItem* Hot() const { return FHot; }          // the highlighted item
    void SetHot(TMenuItem* item, bool scrollIntoView, bool notify);
    TMenuItem* ItemAt(int x, int y) const;
    bool IsScrollable() const { return ScrollBar->Visible(); }
    int ColumnCount() const { return int(Columns.size()); }
    TRect ItemScreenRect(const TMenuItem* item) const;

    enum THorzAlign { haLeft, haRight, haCenter };  // X is the left edge, the right one, the middle
    void Layout(int x, int y, int align);
    void WheelStep(int steps);  // moves the highlight, and the mouse with it
    void Dismiss();

    void Init() override;
    void Shutdown() override;
    void CreateParams(TCreateParams& params) override;
    void Paint() override;
    void Dispatch(TMessage& message) override;
    void DoGesture(const TGestureEventInfo& info, bool& handled) override;

private:
    friend class TQuickPopupMenu;
    friend class TQuickPopupRun;
    friend TQuickPopupMenuWindow* OpenQuickPopupWindow(TQuickPopupMenu*, TMenuItem*, int, int, int);

    struct TItemRec {
        TWeakRef<TMenuItem> Item;
        TRect Rect;
        int Column = 0;
        float ArrowLevel = 0;      // 0..1: the arrow of a sub-menu jumps when that opens
        float HighlightLevel = 0;  // 0..1.75 * scale: how far the caption has moved
        TQuickMenuItemFlags Flags;
        bool Selectable = false;
        bool IsAnimated = false;
        TMenuCaptionKind Kind = mckNormal;
    };
    struct TColumn {
        int Width, Gap;  // the gap behind it
    };

    // ---- Opening and layout
    void Open(int x, int y);
    TRect ParentItemRect() const;             // on the screen
    int PlaceBesideParent(int y, int align);  // on the other side than this; the result is the new one
    struct TArea {
        int Left, Top, Width, Height;  // what the screen has for a menu
    };
    TArea FindArea() const;
    void TakeItems();
    void FindMarkColumns();
    TPoint MeasureItem(const TItemRec& rec, const TMenuItem& item);
    int LayOutRows(int maxHeight);  // fills columns from the top; the result is the height of the highest
    int LayOutColumns();            // side by side; the result is their total width
    void ShowScrollBar(bool visible, int range, int widest);
    void HighlightFirst();
    void ItemsChanged() { IsLayoutPending = true; }
    void LayOutIfPending();

    // ---- Items
    int IndexOf(const TMenuItem* item) const;            // of its record; -1
    const TMenuItem* ItemOf(const TItemRec& rec) const;  // null when it has left the menu
    TMenuItem* NeighbourInColumn(const TMenuItem* item, int direction) const;
    void ScrollIntoView(const TMenuItem* item);
    void ShowHotHint();
    TRect ItemsArea() const;  // inside the frame, above the scroll bar
    void ScrollBarChange(TObject*);

    // ---- Painting and animation
    struct TItemPaint;  // what the parts of an item's painting share
    void PaintItem(TDIB& dib, TCanvas& canvas, const TItemRec& rec, const TRect& r);
    void PaintContent(const TItemPaint& paint, TCanvas& canvas);
    void PaintHeading(const TItemPaint& paint);
    void PaintCaption(const TItemPaint& paint);
    void PaintCheckMark(const TItemPaint& paint);
    void DrawMark(const TItemPaint& paint, const TRect& box, int mark, int alpha, wchar_t symbol = 0);
    void InvalidateItem(const TMenuItem* item);
    void InvalidateItems();
    bool StartItemAnim(const TMenuItem* item);
    void AnimTick();
    bool AnimateItem(TItemRec& rec, int frames);  // False when it has arrived
    void AnimateOpacity(int frames);
    void SetOpacity(int alpha);  // 0..255
    void SetTargetAlpha(int alpha);
    void FlashItem(const TMenuItem* item);  // leaves a copy of it that fades
    bool RenderItem(const TMenuItem* item, std::unique_ptr<TDIBmp>& bitmap, TPoint& screenPos);

    TWeakRef<TQuickPopupMenu> FMenu;
    TWeakRef<TMenuItem> FItems, FHot, FOpenSubItem;
    int FLevel = 0;
    std::vector<TItemRec> Recs;
    std::vector<TColumn> Columns;
    TMenuScroller* ScrollBar = nullptr;
    int ScrollPos = 0, PanStart = 0;
    TPoint LayoutPoint;  // the last call of Layout
    int LayoutAlign = 0;
    bool HasCheckColumn = false, HasArrowColumn = false, IsLayoutPending = false;

    float HighlightRise = 0, HighlightFall = 0, SlideDecay = 0;  // factors per frame
    float SlideLevel = 0;                                        // 1 when the window opens, 0 when all has arrived
    float CurrentAlpha = 255;
    int Opacity = 255;
    int TargetAlpha = 255;
    bool IsClockRunning = false;
};

// Opens a window with the item's children; null when none can be seen.
TQuickPopupMenuWindow* OpenQuickPopupWindow(TQuickPopupMenu* menu, TMenuItem* items, int x, int y, int level);
