#pragma once
// Popup menus drawn by ourselves: every menu of the user interface is a TQuickPopupMenu.
//
// Captions say what an item is: "-" is a separator, "-Tools" a heading, everything else can be chosen. Popup shows the
// menu and returns when it has closed; the chosen item's OnClick runs after that, from the message queue. Whatever
// happens meanwhile, the menu, its items or the whole plug-in may be freed: see TWeakRef. UI thread only.
#include "ui/menus/QuickMenuProp.h"
#include "vcl/Menus.h"

class TDIBmp;
class TQuickPopupMenu;
class TQuickPopupMenuWindow;
class TQuickTimer;
class TNewMenu;
class TStringList;

enum TQuickMenuItemFlag {
    qmfNormalCaption,     // the caption is plain text: neither "-" nor "&" mean anything
    qmfStartEllipsis,     // a heading too long for its column is cut at its start
    qmfEndEllipsis,       // or at its end; either way it doesn't widen the column
    qmfClickIfInvisible,  // its shortcut works while it, or a menu above, can't be seen
    qmfNoAnim,            // choosing it shows no flash
    qmfHideIfChild,       // seen only in a menu's first window
    qmfDraggable,         // can be dragged out of the menu
    qmfNoClick,           // can't be chosen, only opens its sub-menu
    qmfNoClose,           // a right click, finger or pen runs it and leaves the menu open
};
using TQuickMenuItemFlags = TSet<TQuickMenuItemFlag>;

// ImageIndex of a quick item holds two characters: above, a glyph left of the caption; below, a symbol in the check
// column. NoGlyph stands for none.
constexpr int NoMenuGlyph = 0xFFFF;

wchar_t CaptionGlyphOf(const TMenuItem& item);  // 0: none

class TQuickMenuItem : public TMenuItem {
public:
    TQuickMenuItemFlags Flags;
    // Draws the item's content instead of the menu. Rect: what lies between the columns of marks and arrows.
    enum TDrawStateElement { odSelected, odDisabled, odDefault };
    TMethod<void(TObject* sender, TCanvas* canvas, const TRect& rect, TSet<TDrawStateElement> state)>
        OnAdvancedDrawItem;

    void MoveTo(TMenuItem* newParent, int index, bool changeOwner);

    // Adds an item per text below this one. In "Reverb\\Hall", Reverb is a group, made when it isn't there yet. The Tag
    // is tagBase plus the index, or, with asUseObjects, plus the number in the list's object.
    enum TGroupStyle { gsSubMenus, gsAlternating, gsHeadings };  // alternating: headings first, sub-menus in them
    enum TAddOptions { asNone, asUseObjects };
    void AddStrings(const TStringList& list, int groupStyle, int tagBase, const TNotifyEvent& onClick,
                    const TMethod<void(TQuickMenuItem*)>& onItem = {}, int options = asNone);

    void Click() override;
    bool IsLine() const override;
    bool CanRunByShortCut() const override;
    bool TakesHotkey() const override { return !Flags.Has(qmfNormalCaption); }

private:
};

extern wchar_t MenuPathSeparator;  // between groups in AddStrings; 0 for none

TQuickMenuItem* AddQuickMenuItem(TMenuItem* parent, int index, const String& caption, const TNotifyEvent& onClick);

enum TMenuCaptionKind { mckNormal, mckSeparator, mckHeading };
TMenuCaptionKind MenuCaptionKind(const String& caption);
TQuickMenuItemFlags MenuItemFlags(const TMenuItem* item);  // none for a plain item
bool CanSelectItem(const TMenuItem* item);                 // visible, enabled, and no line

enum TQuickPopupOption {
    poHideGutter,          // no column for check marks unless an item needs it
    poHideSubArrows,       // the same for the arrows of sub-menus
    poMultiAlphaBlend,     // windows behind the one with the mouse fade
    poSingleColumn,        // one column wide; a scroll bar leads to the others
    poScrollOnMouseWheel,  //
    poClickAnyOutside,     // a click that closes the menu also reaches the control that had opened it
    poEatClicks,           // a click that closes the menu does nothing else
};
using TQuickPopupOptions = TSet<TQuickPopupOption>;

// On which side of its button a menu opens; Popup_Normal: at the mouse.
enum TPopupAlign { Popup_Right, Popup_Bottom, Popup_Normal, Popup_Left, Popup_Top };

using TOnOpenWindow = TMethod<void(TObject* sender, TQuickPopupMenuWindow* window)>;
using TOnSelectItem = TMethod<void(TObject* sender, TMenuItem* item)>;
using TOnCloseMenu = TMethod<void(TObject* sender)>;

class TQuickPopupMenu : public TPopupMenu {
public:
    TQuickPopupMenu();
    ~TQuickPopupMenu() override;

    TQuickPopupOptions Options() const { return FOptions; }
    void SetOptions(TQuickPopupOptions options);
    TPopupAlign PopupAlign = Popup_Normal;  // Popup_Left, Popup_Top: the menu ends at the popup point
    int ColumnWidth = 0;                    // a common width for the columns of a poSingleColumn menu

    TOnOpenWindow OnOpenWindow;   // before the window is laid out
    TOnOpenWindow OnCloseWindow;  //
    TOnSelectItem OnSelectItem;   // the highlight moved; null when the menu closes
    TOnCloseMenu OnCloseMenu;     // once, after the last window

    // OnPopup may set it: then only this item's sub-menu opens.
    TWeakRef<TMenuItem> StartItem;

    void Popup(int x, int y) override;  // on the screen; returns when the menu has closed

    // ---- While it is open
    const std::vector<TQuickPopupMenuWindow*>& Windows() const { return FWindows; }  // by level
    TMenuItem* RootItems() const { return FRootItems; }                              // whose children the first shows
    bool Running() const { return FRunning; }
    void CloseWindow(TQuickPopupMenuWindow* window);           // and all deeper ones; null: all
    void SelectItem(TMenuItem* item, TShiftState shift = {});  // chooses it, or opens its sub-menu
    void UpdateAlphas();

    // Of the item that was dragged out, for its OnClick: its picture, and where that is held.
    std::unique_ptr<TDIBmp> DragImage;
    TPoint DragOffset;

    void Init() override;
    void Shutdown() override;
    TMenuItem* CreateMenuItem() override;
    void DoPopup(TObject* sender) override;
    void ItemChanged(TMenuItem* item) override;

private:
    friend class TQuickPopupMenuWindow;
    friend class TQuickPopupRun;  // its message loop
    friend TQuickPopupMenuWindow* OpenQuickPopupWindow(TQuickPopupMenu*, TMenuItem*, int, int, int);

    void Begin(TMenuItem* rootItems);  // a run of its loop
    void End();
    void SetMouseWindow(TQuickPopupMenuWindow* window);
    void HoverOver(TMenuItem* item);
    void StartHoverTimer(TMenuItem* item);
    void StopHoverTimer();
    void HoverTimerFired(TObject*);
    void CloseWindowsAfter(TQuickPopupMenuWindow* window);
    TQuickPopupMenuWindow* WindowOf(const TMenuItem* item) const;  // the one that shows it
    TQuickPopupMenuWindow* WindowAt(TPoint screenPos) const;
    TQuickPopupMenuWindow* DeepestWindow() const { return FWindows.empty() ? nullptr : FWindows.back(); }
    void ChooseLeaf(TMenuItem* item, TShiftState shift);
    void Deliver(TMenuItem* item);
    void OpenSubMenu(TMenuItem* item);

    std::vector<TQuickPopupMenuWindow*> FWindows;
    TWeakRef<TQuickPopupMenuWindow> FMouseWindow;
    TWeakRef<TMenuItem> FRootItems, FHoverItem;
    TQuickTimer* FHoverTimer = nullptr;
    TQuickPopupOptions FOptions{poMultiAlphaBlend, poScrollOnMouseWheel};
    TPoint FOpenPoint;       // the mouse when the first window opened
    bool FIgnoreUp = false;  // the button that opened the menu is still down where it was pressed
    bool FNoFlash = false;   // a drag shows something of its own
    bool FRunning = false;
};

// Shows the menu, or with an item only that one's sub-menu, and returns when it has closed. A menu that is open already
// is closed before.
void RunQuickPopupMenu(TQuickPopupMenu* menu, int x, int y, TComponent* popupComponent = nullptr,
                       TMenuItem* item = nullptr);
TQuickPopupMenu* GetOpenQuickPopupMenu();
inline bool IsQuickPopupMenuOpen() {
    return GetOpenQuickPopupMenu() != nullptr;
}
bool CloseQuickPopupMenu();       // False when none was open
bool CloseQuickPopupOnGesture();  // only one with poClickAnyOutside

// The host's navigation codes. 1 when a menu is open and knows the code, though nothing may move.
int QuickPopupMenuKey(int code, int delta);
void SendMenuKey(int virtualKey);  // to the open menu, as if it had been pressed

// The menu bar whose menus the mouse and the arrow keys now walk through.
void SetTrackingMenuBar(TNewMenu* bar);
