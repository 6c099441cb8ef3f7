#pragma once
// Menus as a model: items with captions, shortcuts and handlers. Nothing here shows a menu; the popup window of the
// user interface overrides TPopupMenu::Popup.
#include "vcl/Controls.h"

class TMenu;
class TPopupMenu;

// ---- Shortcuts: a virtual key with scShift, scCtrl and scAlt
using TShortCut = uint16_t;
constexpr TShortCut scNone = 0, scShift = 0x2000, scCtrl = 0x4000, scAlt = 0x8000;
TShortCut ShortCut(uint16_t key, TShiftState shift);
String ShortCutToText(TShortCut shortCut);  // "Ctrl+Shift+A"; empty for none
TShortCut TextToShortCut(const String& text);

// ---- Accelerators: the letter after a "&"
wchar_t GetHotkey(const String& caption);  // in upper case; 0 when there is none
bool IsAccel(wchar_t key, const String& caption);

enum TMenuBreak { mbNone, mbBreak, mbBarBreak };
enum TMenuAutoFlag { maAutomatic, maManual, maParent };

class TMenuItem : public TComponent {
public:
    // ---- Properties; the menu hears of changes
    const String& Caption() const { return FCaption; }
    void SetCaption(const String& caption);
    bool Checked() const { return FChecked; }
    void SetChecked(bool value);  // of a radio item: unchecks the others of its group
    bool Enabled() const { return FEnabled; }
    void SetEnabled(bool value);
    bool Visible() const { return FVisible; }
    void SetVisible(bool value);
    bool AutoCheck = false;  // a click turns Checked round
    bool RadioItem = false;
    bool Default = false;
    int GroupIndex = 0;
    int ImageIndex = -1;
    TMenuBreak Break = mbNone;
    TShortCut ShortCut = scNone;
    int HelpContext = 0;
    String Hint;
    TMenuAutoFlag AutoHotkeys = maParent;

    TNotifyEvent OnClick;
    TMethod<void(TObject* sender, TCanvas* canvas, int& width, int& height)> OnMeasureItem;
    TMethod<void(TObject* sender, TCanvas* canvas, const TRect& rect, bool selected)> OnDrawItem;

    // ---- The tree. A parent frees its items.
    int Count() const { return int(FItems.size()); }
    TMenuItem* operator[](int index) const { return FItems[size_t(index)]; }
    TMenuItem* Items(int index) const { return FItems[size_t(index)]; }
    TMenuItem* Parent() const { return FParent; }
    TMenu* GetParentMenu() const;
    void Add(TMenuItem* item) { Insert(Count(), item); }
    void Insert(int index, TMenuItem* item);
    void Delete(int index);        // takes it out and leaves it to whom it belongs
    void Remove(TMenuItem* item);  // the same
    void Clear();                  // frees the items
    int IndexOf(const TMenuItem* item) const;
    int MenuIndex() const { return FParent ? FParent->IndexOf(this) : -1; }

    virtual void Click();                              // AutoCheck, then OnClick; nothing for a disabled item
    virtual bool IsLine() const;                       // a separator
    virtual bool CanRunByShortCut() const;             // it and all its parents can be reached
    virtual bool TakesHotkey() const { return true; }  // "&" in its caption marks one
    void RethinkHotkeys();  // gives the items without an accelerator one, where the menu wants that
    uint16_t Command() const { return FCommand; }  // its number in WM_COMMAND

    void Init() override;
    void Shutdown() override;

private:
    friend class TMenu;
    void Changed();
    String FCaption;
    std::vector<TMenuItem*> FItems;
    TMenuItem* FParent = nullptr;
    TMenu* FMenu = nullptr;  // of a root item
    uint16_t FCommand = 0;
    bool FChecked = false, FEnabled = true, FVisible = true;
};

class TMenu : public TComponent {
public:
    TMenuItem* Items() const { return FItems; }  // the root: its children are what the menu shows
    TMenuItem* FindItem(TShortCut shortCut) const;
    virtual bool IsShortCut(TMessage& key);  // clicks the item of this key (CN_KEYDOWN); false when there is none
    TMenuAutoFlag AutoHotkeys = maAutomatic, AutoLineReduction = maAutomatic;
    TNotifyEvent OnChange;

    void Init() override;
    virtual void ItemChanged(TMenuItem* item);  // the item itself, or which items it has; runs OnChange
    virtual TMenuItem* CreateMenuItem();        // of the class that the menu wants; without an owner

private:
    TMenuItem* FItems = nullptr;
};

enum TPopupAlignment { paLeft, paRight, paCenter };

class TPopupMenu : public TMenu {
public:
    virtual void Popup(int x, int y) = 0;  // on the screen
    virtual void DoPopup(TObject* sender);
    TWeakRef<TComponent> PopupComponent;  // what it was opened for
    TPoint PopupPoint{-1, -1};
    TPopupAlignment Alignment = paLeft;
    bool AutoPopup = true;
    int HelpContext = 0;
    TNotifyEvent OnPopup;
    bool IsShortCut(TMessage& key) override;  // after OnPopup, which may enable items
};

// Whether a menu item was ever run by its shortcut.
extern bool RanByShortCut;

// Clicks the item of any menu: what a posted WM_COMMAND to this window does, once a menu has closed.
HWND MenuCommandWindow();
bool DispatchMenuCommand(uint16_t command);
