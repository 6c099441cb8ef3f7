#pragma once
// The window behind the functions of NameEdit.h: a text field, a caption strip below it, colour buttons at the right
// and an icon button at the left. While the mouse moves over the menus of colours and icons, the dialog shows what they
// would look like.
#include <span>

#include "controls/buttons/SysBtn.h"
#include "controls/text/QuickLabels.h"
#include "controls/text/QuickMemo.h"
#include "ui/forms/BaseForms.h"

class TNameEditForm : public TTvBaseVectorForm {
public:
    void Prepare(const String& text, int color1, int color2, int icon, int fontSize, int flags);
    void PlaceAt(int x, int y);  // see ShowNameEdit
    bool Run();                  // True when the user accepted

    String GetText() const { return NameEdit->Text(); }
    int GetColor(int index) const { return int(ColorBtns[index]->Color()); }
    int GetIcon() const { return int(IconBtn->Tag); }
    bool HasColor() const { return ColorBtns[0]->Visible(); }

    void Build() override;

private:
    void MakeColorButton(int index);
    TQuickPopupMenu* MakeMenu(const wchar_t* name);
    void FormCreate(TObject*);
    void FormActivate(TObject*);
    void NameEditKeyDown(TObject*, uint16_t& key, TShiftState shift);
    void FitToText(int textHeight, bool hasText);

    // ---- Colours
    void SetColorOf(int index, int color);
    void BuildColorMenu();
    TQuickMenuItem* AddColor(int color, const String& hint);
    int RandomColor() const;
    void PickColor(int index);
    void ColorBtnMouseDown(TObject* sender, TMouseButton button, TShiftState shift, int x, int y);
    void UseOtherColor(int index, bool copies);  // copies that of the other button, or takes any
    void ColorBtnBeforePopup(TObject* sender, TPoint& p);
    void ColMenuPopup(TObject*);
    void ColMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window);
    void ColMenuSelectItem(TObject*, TMenuItem* item);
    void ColorClick(TObject* item);
    void MeasureColor(TObject* item, TCanvas*, int& width, int& height);
    void DrawColor(TObject* item, TCanvas* canvas, const TRect& rect, bool selected);

    // ---- Icons
    void SetIconOf(int icon);
    void BuildIconMenu();
    void IconMenuPopup(TObject*);
    void IconMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window);
    void IconMenuSelectItem(TObject*, TMenuItem* item);
    void IconClick(TObject* item);
    void MeasureIcon(TObject* item, TCanvas*, int& width, int& height);
    void DrawIcon(TObject* item, TCanvas* canvas, const TRect& rect, bool selected);
    void IconBtnBeforePopup(TObject*, TPoint& p);

    // ---- Presets
    void BuildPresets();
    void AddPreset(const String& name, int color, int icon, TMenuBreak columnBreak);
    void PresetsMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window);
    void PresetClick(TObject* item);

    TQuickEdit* NameEdit = nullptr;
    TQuickBtn* ColorBtns[2] = {};
    TSysBtn *IconBtn = nullptr, *OkBtn = nullptr;
    TQuickLabel* SearchLabel = nullptr;
    TQuickPopupMenu *ColMenu = nullptr, *IconMenu = nullptr, *PresetsMenu = nullptr;
    TQuickFont IconFont;                    // of the icon menu
    int SavedColor[2] = {}, SavedIcon = 0;  // when the menu opened
    bool Accepted = false;                  // an item of a menu was chosen
    int Flags = 0;
};

struct TMixerIcon {
    int Code;  // below 0: a heading, -1 in a new column
    const wchar_t* Name;
};
std::span<const TMixerIcon> IconTable();
String IconName(int code);  // empty for none
constexpr wchar_t FirstIcon = 0xF400;
