// Popup menus: by the right button, from buttons on each side, from a combo, from a menu bar.
#include "controls/buttons/QuickCombo.h"
#include "gallery/Gallery.h"
#include "ui/InterfaceSettings.h"
#include "ui/menus/NewMenu.h"

namespace {

// Appends to the parent and returns the new item, so that callers can go on to set a state or to
// add a submenu under it.
TMenuItem* Add(TMenuItem* parent, const wchar_t* caption, const wchar_t* shortCut = L"") {
    auto* const item = AddQuickMenuItem(parent, -1, caption, {});
    item->ShortCut = TextToShortCut(shortCut);
    return item;
}

void AddRadio(TMenuItem* parent, std::initializer_list<const wchar_t*> captions) {
    for (const wchar_t* caption : captions) {
        TMenuItem* const item = Add(parent, caption);
        // A radio item excludes the others of its group, and AutoCheck lets a click move the mark
        // without a handler.
        item->RadioItem = item->AutoCheck = true;
        item->GroupIndex = parent->Count() < 4 ? 1 : 2;
    }
}

// Items that begin with a dash are added like any other and count in Items(), which matters
// wherever an item is reached by its index.
TQuickPopupMenu* EditorMenu(TComponent* owner) {
    auto* const menu = Make<TQuickPopupMenu>(owner, L"EditorMenu");
    TMenuItem* const file = Add(menu->Items(), L"&File");
    Add(file, L"&New");
    Add(file, L"&Load sample...", L"Ctrl+O");
    Add(file, L"&Save sample as...", L"Ctrl+S");
    Add(file, L"-");
    TMenuItem* const regions = Add(file, L"Export &regions");
    Add(regions, L"For common use...");
    Add(regions, L"For sampler use...");
    Add(file, L"-Recent projects");
    Add(file, L"Kick room.wav")->Default = true;

    TMenuItem* const format = Add(menu->Items(), L"F&ormat");
    Add(format, L"Edit properties...", L"F2");
    Add(format, L"-Precision");
    AddRadio(format, {L"16Bit int", L"32Bit float"});
    // Counts from 0 and includes the headings: 0 is the properties, 1 the heading Precision, 2 and
    // 3 the formats, so this checks 32Bit float. An item inserted above would shift it.
    format->Items(3)->SetChecked(true);
    Add(format, L"-Channels");
    AddRadio(format, {L"Mono", L"Stereo"});
    // Index 5 is Mono, after the heading Channels at 4.
    format->Items(5)->SetEnabled(false);

    TMenuItem* const edit = Add(menu->Items(), L"&Edit");
    Add(edit, L"Undo backwards", L"Ctrl+Alt+Z");
    Add(edit, L"&Undo", L"Ctrl+Z");
    Add(edit, L"-");
    Add(edit, L"Cu&t", L"Ctrl+X")->SetEnabled(false);
    Add(edit, L"&Copy", L"Ctrl+C");
    Add(edit, L"-");
    TMenuItem* const smooth = Add(edit, L"Click-free (smooth) editing", L"C");
    smooth->AutoCheck = true;
    // AutoCheck only reacts to clicks, so the initial mark has to be set as well.
    smooth->SetChecked(true);
    Add(edit, L"Snap to grid")->AutoCheck = true;

    TMenuItem* const notes = Add(menu->Items(), L"&Notes");
    for (int i = 0; i < 128; i++) {
        static constexpr const wchar_t* names[] = {L"C",  L"C#", L"D",  L"D#", L"E",  L"F",
                                                   L"F#", L"G",  L"G#", L"A",  L"A#", L"B"};
        // Names a note by its place in the octave and its octave counted from 0: 61 becomes C#5,
        // and 127 becomes G10. Each C but the first starts a new column, which makes ten columns
        // of 12 and one of 8; testing i first keeps a break from the very first item.
        Add(notes, (names[i % 12] + IntToStr(i / 12)).c_str())->Break = i && i % 12 == 0 ? mbBarBreak : mbNone;
    }
    return menu;
}

// The buttons share a row and a size, so only the left edge is passed. They may share a menu too:
// four of them and the page itself open the same one.
TQuickBtn* MenuButton(TGalleryPanel& page, TPopupMenu* menu, const wchar_t* caption, int left, TPopupAlign align) {
    auto* const button = Make<TQuickBtn>(&page, caption, {left, 100, 110, 24});
    button->SetCaption(caption);
    button->SetColor(0x7A6A58);
    button->SetStyle(FS_Sober);
    button->SetAllCorners(BC_Rounded_Medium);
    button->QuickFont().SetName(L"P_Normal");
    button->QuickFont().SetColor(0xF0F0F0);
    // Added to the options the button has by default, not put in their place.
    button->SetOptions(button->Options() + tbDownArrow + tbFlatCornersOnPopup);
    button->PopupAlign = align;
    // The menu opens by the left button, like an ordinary click.
    button->PopupButton = mbLeft;
    button->SetPopupMenu(menu);
    return button;
}

// An event binds a method to an object, so the handler needs one even though it keeps no state.
// The object below has static lifetime and so outlives the combo that calls it. The cast holds
// only while Change is bound to a TQuickCombo and nothing else.
struct TAnimationLevel {
    void Change(TObject* sender) { SetFancyAnimationLevel(static_cast<TQuickCombo*>(sender)->Value()); }
} animationLevel;

void BuildMenus(TGalleryPanel& page) {
    TQuickPopupMenu* const menu = EditorMenu(&page);
    page.SetPopupMenu(menu);
    // Two bars side by side, 16 to 366 and 390 to 740, mirror the one editor menu; the text is
    // light where the page shows through.
    for (const bool isTransparent : {false, true}) {
        auto* const bar = Make<TNewMenu>(&page, L"Bar", {isTransparent ? 390 : 16, 16, 350, 22});
        bar->SetColor(0xC7C2B9);
        bar->SetStyle(isTransparent ? MB_Transparent : MB_Normal);
        bar->ExtraColor = 0xFFFFFF;
        bar->QuickFont().SetName(L"P_Normal");
        bar->QuickFont().SetColor(isTransparent ? 0xE0E0E0 : 0x202020);
        bar->SetMirrorMenu(menu);
    }

    page.Text(16, 70, L"Buttons with menus; a right click anywhere opens one, too");
    MenuButton(page, menu, L"Below", 16, Popup_Bottom);
    MenuButton(page, menu, L"Beside", 140, Popup_Right);
    MenuButton(page, menu, L"Above", 264, Popup_Top);
    TQuickBtn* const tinted = MenuButton(page, menu, L"Its colours", 388, Popup_Bottom);
    // The only difference from the button Below, so the two show what this option does.
    tinted->SetOptions(tinted->Options() + tbOwnPopupProp);

    auto* const many = Make<TQuickPopupMenu>(&page, L"Many");
    // The temporary string lives until the call to Add returns, so its c_str() may be passed.
    for (int i = 0; i < 2000; i++) Add(many->Items(), (L"Sample " + IntToStr(i)).c_str());
    MenuButton(page, many, L"2000 items", 512, Popup_Bottom);

    page.Text(16, 150, L"Combos; the wheel steps. The third one sets how much is animated");
    for (const bool isSorted : {false, true}) {
        auto* const combo =
            Make<TQuickCombo>(&page, isSorted ? L"Sorted" : L"Mode", {isSorted ? 200 : 16, 176, 160, 22});
        combo->SetColor(0x7A6A58);
        combo->QuickFont().SetName(L"P_Normal");
        combo->QuickFont().SetColor(0xF0F0F0);
        // Set before the items are given, so that the combo already knows to sort when they
        // arrive.
        if (isSorted) combo->Options2 += tbSorted;
        combo->SetItems(isSorted ? std::vector<String>{L"Stereo", L"Mono", L"Mid & side"}
                                 : std::vector<String>{L"Resample", L"-elastique", L"e3 generic", L"e3 mono"});
        // Comes after SetItems, because a value picks one of the items.
        combo->SetValue(1);
    }
    auto* const level = Make<TQuickCombo>(&page, L"Level", {384, 176, 160, 22});
    level->SetColor(0x586A7A);
    level->QuickFont().SetName(L"P_Normal");
    level->QuickFont().SetColor(0xF0F0F0);
    level->SetItems({L"Nothing", L"A little", L"Something", L"Everything"});
    // The order of the items stands for levels 0 to 3. The current level is filled in before
    // OnChange is bound, so that doing so does not call the handler.
    level->SetValue(FancyAnimationLevel);
    level->OnChange = TNotifyEvent::Bind<&TAnimationLevel::Change>(&animationLevel);
}
const TGalleryPage menus(L"Menus", BuildMenus);

}  // namespace
