#pragma once
// TQuickCombo, the drop-down list: a button that shows the chosen entry. A press opens the list, the wheel and the
// extra mouse buttons step through it.
//
//     auto* mode = Make<TQuickCombo>(this, L"ModeCombo", {4, 4, 120, 20});
//     mode->SetItems({L"Resample", L"-elastique", L"e3 generic"});
//     mode->OnChange = Bind<&TMyForm::ModeChange>(this);
//
// Lines that begin with "-" are headings, "-" alone is a separator: neither can be chosen, and Value doesn't count
// them. GetValueLine tells the line of the chosen entry. With tbSorted in Options2 the list is in alphabetical order.
#include "controls/buttons/QuickBtn.h"

enum TCIFlag {
    CIDisabled,
    CIHidden,
    CIBreak,      // begins a new column
    CIChecked,    //
    CICheckable,  // can be checked
};
using TCIFlags = TSet<TCIFlag>;
using TOnGetItemFlags = TMethod<void(TObject* sender, int itemIndex, TCIFlags& flags)>;
using TOnAcceptEdit = TMethod<void(TObject* sender, String& text)>;

class TQuickCombo : public TCustomQuickBtn {
public:
    const std::vector<String>& Items() const { return FItems; }
    void SetItems(std::vector<String> items);
    void SetItem(int line, const String& text);
    std::vector<String> Hints;  // one for each line

    int GetValueLine() const { return ValueToLine(Value()); }
    int ItemCount() const;  // of those that can be chosen
    int ValueToLine(int value) const;
    int LineToValue(int line) const;
    void EditItem();  // the user renames the chosen entry

    TOnGetItemFlags OnGetItemFlags;  // when the list opens
    TOnAcceptEdit OnAcceptEdit;      // may change a new name
    TOnOpenWindow OnOpenWindow;      // of the list

    // Asks for a name at a point of the screen; False when the user cancels. Put here by the name dialog.
    static bool (*AskName)(TControl* control, TPoint screenPoint, String& name);

    virtual void FillMenu(TQuickMenuItem& items, const TNotifyEvent& onClick);
    void Init() override;
    void Loaded() override;
    void Shutdown() override;
    void SetValueEx(int value, bool notify) override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    bool DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) override;

private:
    void ItemsChanged();
    void ListItems(TStringList& list) const;  // in the order of the menu; the objects are the lines
    int StepInList(int direction) const;
    void OpenList();
    void PrepareMenuItem(TQuickMenuItem* item);
    void MenuItemClick(TObject* item);

    std::vector<String> FItems;
};
