// The menus of colours and icons of the name dialog.
#include <algorithm>
#include <cmath>
#include <cwchar>
#include <random>

#include "controls/text/NameEdit.h"
#include "controls/text/NameEditForm.h"
#include "graphics/TouchTools.h"
#include "ui/menus/QuickPopupWindow.h"

#include <commdlg.h>

// The menu's items have fixed places: 0 opens the colour dialog, 1 is the random colour, 2 to 11
// are the recent ones and the palette starts at 12. Measuring and ColorBtnBeforePopup rely on this
// order.
constexpr int FirstColumn = 2 + RecentCount;  // items before the palette
constexpr int PaletteColumns = 21, PaletteRows = 25;
constexpr float LeastLightness = 0.25f, MostLightness = 0.45f, LeastSaturation = 0.075f, MostSaturation = 0.4f;
constexpr TColor ColorBits = 0xFFFFFF;

// The bitmap that a menu's items are drawn into.
static TDIB* DIBOf(TCanvas* canvas) {
    // For a canvas of another kind this is null, and the draw handlers then draw nothing.
    auto* const quick = dynamic_cast<TQuickControlCanvasEx*>(canvas);
    return quick ? quick->DIB : nullptr;
}

// Items can be measured while the menu has no window yet; the default look stands in for that
// case.
static const TQuickMenuProp& LookOf(const TQuickPopupMenu& menu) {
    return menu.Windows().empty() ? *DefaultMenuProp : menu.Windows()[0]->Prop;
}

// ---- Colours

void TNameEditForm::SetColorOf(int index, int color) {
    // Besides the button, this tints the text selection: it keeps the hue and saturation, but at a
    // fixed lightness of 0.38. The selection colour has red and blue exchanged and an opaque alpha
    // on top, so the menus swap it back and mask it before they use it.
    ColorBtns[index]->SetColor(TColor(color) & ColorBits);
    float hue, lightness, saturation;
    ColorToHLS(TColor(color), hue, lightness, saturation);
    NameEdit->SetSelColor(ExchangeRedBlue(HLSToColor(hue, 0.38f, saturation)) | 0xFF000000);
}

// The Tag carries the colour itself. A value below 0 marks the item that opens the colour dialog,
// so real colours must not be negative.
TQuickMenuItem* TNameEditForm::AddColor(int color, const String& hint) {
    TQuickMenuItem* const item = AddQuickMenuItem(ColMenu->Items(), -1, {}, Bind<&TNameEditForm::ColorClick>(this));
    item->Flags += {qmfNormalCaption, qmfNoAnim};
    item->Tag = color;
    item->Hint = hint;
    item->OnMeasureItem = Bind<&TNameEditForm::MeasureColor>(this);
    item->OnDrawItem = Bind<&TNameEditForm::DrawColor>(this);
    return item;
}

void TNameEditForm::BuildColorMenu() {
    // The negated colour marks the item; DrawColor takes the absolute value to get the colour of
    // the plus sign.
    AddColor(-int(BrightenColor(NewCaption->ActiveColor() & ColorBits, 16)), L"More colors...");
    AddColor(0, L"Random color");
    for (int i = 0; i < RecentCount; ++i) {
        const int color = RecentColors[i].Color;
        // Empty entries show the current colour, so that the first column has the same number of
        // items at all times.
        AddColor(color ? color : GetColor(0), L"Most recently used color " + IntToStr(i + 1));
    }
    for (int i = 0; i < PaletteColumns * PaletteRows; ++i) {
        // The items run down the columns: i = 27 is row 2 of column 1.
        const int row = i % PaletteRows, column = i / PaletteRows;
        // Within each group of five rows the saturation falls in equal steps from 0.4 to 0.075.
        const float saturation = MostSaturation - float(row % 5) * (MostSaturation - LeastSaturation) / 4;
        // Each group of five rows has one lightness. The curve goes from 3.5 down to 1, which
        // gives 0.45 for the first group, about 0.32 for the middle one and 0.25 for the last. The
        // steps are larger at the bright end than at the dark end.
        const float curve = std::pow(3.5f, 1 - float(row / 5) / 4);
        const float lightness = MostLightness - (1 - (curve - 1) / 2.5f) * (MostLightness - LeastLightness);
        // The columns go once around the colour circle in steps of 1/21, starting at about 0.243;
        // fmod wraps the sum back below 1.
        const float hue = std::fmod(float(column) / PaletteColumns + 1.2428571428571429f, 1.0f);
        const TColor color = HLSToColor(hue, lightness, saturation) & ColorBits;
        wchar_t name[8];
        // Red and blue trade places because a TColor has red in its lowest byte. Pure red,
        // 0x0000FF, reads FF0000 in the hint.
        std::swprintf(name, std::size(name), L"%06X", MakeColor(ColorBlue(color), ColorGreen(color), ColorRed(color)));
        TQuickMenuItem* const item = AddColor(int(color), String(L"Color ") + name);
        if (row == 0) item->Break = mbBarBreak;
    }
}

// Draws from the items of the menu, beginning at index 10, which leaves out the first two. With
// the full 537 items the index is 10 to 536. With an empty menu it becomes -1, and the first
// button's colour is returned.
int TNameEditForm::RandomColor() const {
    std::random_device random;
    const int count = ColMenu->Items()->Count();
    const int index = std::min(RecentCount + int(random() % unsigned(std::max(count - RecentCount, 1))), count - 1);
    return index < 0 ? GetColor(0) : int(ColMenu->Items()->Items(index)->Tag);
}

void TNameEditForm::UseOtherColor(int index, bool copies) {
    // A copy to button 0 needs the second button to be visible, as its colour would otherwise mean
    // nothing. Copying changes just the button and leaves the selection colour as it is.
    if (!copies)
        SetColorOf(index, RandomColor());
    else if (index == 1 || ColorBtns[1]->Visible())
        ColorBtns[index]->SetColor(ColorBtns[1 - index]->Color());
}

void TNameEditForm::ColorBtnMouseDown(TObject* sender, TMouseButton button, TShiftState shift, int, int) {
    const int index = int(static_cast<TControl*>(sender)->Tag);
    // The left button is not handled here, since it opens the menu through PopupButton.
    if (button == mbMiddle) PickColor(index);
    if (button == mbRight) UseOtherColor(index, shift.Has(ssShift));
}

// Loaded when it is needed: it brings the printing system along, which the plug-in has no use for.
static bool ChooseColorBySystem(CHOOSECOLORW& dialog) {
    const HMODULE library = LoadLibraryW(L"comdlg32.dll");
    const FARPROC choose = library ? GetProcAddress(library, "ChooseColorW") : nullptr;
    // A missing library or function counts as a cancelled dialog. The library may be released only
    // after the call has returned, because the dialog's code runs in it.
    const bool isChosen = choose && reinterpret_cast<decltype(&ChooseColorW)>(reinterpret_cast<void*>(choose))(&dialog);
    if (library) FreeLibrary(library);
    return isChosen;
}

void TNameEditForm::PickColor(int index) {
    COLORREF custom[16];
    float hue, lightness, saturation;
    ColorToHLS(ColorBtns[0]->Color(), hue, lightness, saturation);
    // Offers 16 hues around the circle, 1/16 apart, with the lightness and saturation of the first
    // button's colour. The array has to live until the dialog is closed, since the dialog works on
    // it through a pointer.
    for (int i = 0; i < 16; ++i)
        custom[i] = HLSToColor(std::fmod(hue + float(i) / 16, 1.0f), lightness, saturation) & ColorBits;
    CHOOSECOLORW dialog{};
    dialog.lStructSize = sizeof dialog;
    dialog.hwndOwner = HandleAllocated() ? WindowHandle() : nullptr;
    dialog.rgbResult = ColorBtns[0]->Color() & ColorBits;
    dialog.lpCustColors = custom;
    dialog.Flags = CC_RGBINIT | CC_FULLOPEN | CC_ANYCOLOR;
    // The dialog handles messages while it is open, so the form may be gone when it returns.
    const TWeakRef self(this);
    if (ChooseColorBySystem(dialog) && self) SetColorOf(index, int(dialog.rgbResult));
}

void TNameEditForm::ColorBtnBeforePopup(TObject* sender, TPoint& p) {
    // Tells the menu's handlers which button they work for, as both buttons open the same menu.
    ColMenu->Tag = static_cast<TControl*>(sender)->Tag;
    p.Y -= DefaultMenuProp->BorderWidth;
    // Draws a new random colour for each opening. It is stored in the item, so the colour that is
    // shown is also the one that a click takes. The test skips a menu that has not been filled.
    if (ColMenu->Items()->Count() > FirstColumn) ColMenu->Items()->Items(1)->Tag = RandomColor();
}

void TNameEditForm::ColMenuPopup(TObject*) {
    // A choice from an earlier opening must not count for this one. The saved colours are what
    // ColMenuSelectItem returns to.
    Accepted = false;
    for (const int i : {0, 1}) SavedColor[i] = GetColor(i);
}

void TNameEditForm::ColMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window) {
    constexpr int fingers = 2;
    TQuickMenuProp& look = window->Prop;
    const TRect area = Screen->WorkAreaRect();
    const float wanted = std::max(look.Scale, InputDeviceType == fingers ? 1.5f : 0.0f);
    // Limits the scale so that the palette fits the screen: with a work area of 1920 x 1040 it is
    // at most 1040 / 400 = 2.6. The swatches are then 36 pixels and 25 rows take 900. The limit
    // does not go below 1.
    look.SetScale(std::min(wanted, std::max(1.0f, float(std::min(area.Width(), area.Height())) / 400)));
    look.SetColorScheme(BrightenColor(Color(), 164), ExchangeRedBlue(NameEdit->SelColor()) & ColorBits);
    look.Alpha = 255;
    look.Padding = {};
    // Without these widths the swatches lie edge to edge.
    look.NoCheckColumnWidth = look.NoArrowColumnWidth = look.ThinBreakWidth = 0;
}

void TNameEditForm::ColMenuSelectItem(TObject*, TMenuItem* item) {
    const int index = int(ColMenu->Tag);
    // Previews the item under the mouse. Without an item, or on the one for the colour dialog, the
    // colour from before the opening comes back.
    SetColorOf(index, item && item->Tag >= 0 ? int(item->Tag) : SavedColor[index]);
}

// Makes the preview final. Run reads Accepted when the menu was opened without the dialog.
void TNameEditForm::ColorClick(TObject* sender) {
    Accepted = true;
    const int index = int(ColMenu->Tag), color = int(static_cast<TMenuItem*>(sender)->Tag);
    if (color < 0)
        PickColor(index);
    else
        SetColorOf(index, color);
}

static int SwatchSize(const TQuickMenuProp& look) {
    // Rounded down to an even number: a scale of 1.5 gives 21 and thus 20 pixels.
    return Round(std::max(look.Scale, 1.0f) * 14) & ~1;
}

void TNameEditForm::MeasureColor(TObject* sender, TCanvas*, int& width, int& height) {
    const int swatch = SwatchSize(LookOf(*ColMenu)), index = static_cast<TMenuItem*>(sender)->MenuIndex();
    width = height = swatch;
    if (index >= FirstColumn) return;
    // The first column is as high as the others.
    const int all = PaletteRows * swatch, first = std::min(ColorBtns[0]->Height(), all / 2);
    // The rounding error of the eleven lower items goes to item 1, so that the sum is exact. With
    // swatches of 14 and a button 48 high, all is 350 and each is Round(302 / 11) = 27; item 1
    // gets 350 - 48 - 10 * 27 = 32.
    const int each = int(float(all - first) / (FirstColumn - 1) + 0.5f);
    // The extra 4 pixels are also how DrawColor recognises an item of the first column.
    width = swatch + 4;
    height = index == 0 ? first : index == 1 ? all - first - (FirstColumn - 2) * each : each;
}

void TNameEditForm::DrawColor(TObject* sender, TCanvas* canvas, const TRect& rect, bool selected) {
    TDIB* const dib = DIBOf(canvas);
    if (!dib) return;
    const TQuickMenuProp& look = LookOf(*ColMenu);
    const int tag = int(static_cast<TMenuItem*>(sender)->Tag);
    const TPixel frame = OpaquePixelOf(look.FrameColor), color = OpaquePixelOf(TColor(std::abs(tag)));
    // The frame colour goes below everything; the parts that the smaller rectangles leave
    // uncovered become the dividing lines.
    dib->FillRect(rect, frame);
    TRect r = rect;
    if (tag < 0) {
        r.Right -= 2;
        dib->FillRect(r, selected ? color : frame);
        const float x = float(r.Left + r.Right - 1) / 2, y = float(r.Top + r.Bottom - 1) / 2,
                    arm = float(r.Width()) / 4;
        // The plus sign and its ground exchange their colours while the item is selected.
        const TPixel plus = selected ? frame : color;
        dib->DrawLineFSubpixel(x - arm, y, x + arm, y, 1, plus, 0, 1);
        dib->DrawLineFSubpixel(x, y - arm, x, y + arm, 1, plus, 0, 1);
        return;
    }
    // An item of the first column leaves 2 pixels free at the right and at the top, which
    // separates it from the palette and from the item above.
    if (r.Width() != SwatchSize(look)) {
        r.Right -= 2;
        r.Top += 2;
    }
    dib->FillRect(r, color);
    if (!selected) return;
    // Marks the selected swatch with a black ring. In a swatch of 14 the outer radius is Round(0.4
    // * 13) + 0.45 = 5.45 and the inner one is 4/3 less.
    const float radius = float(Round(0.4f * float(std::min(r.Width(), r.Height()) - 1))) + 0.45f;
    dib->FillCircleSubpixel(float(r.Left + r.Right - 1) / 2, float(r.Top + r.Bottom - 1) / 2, radius - 4.0f / 3, radius,
                            OpaquePixelOf(clBlack), 2.0f / 3);
}

// ---- Icons

void TNameEditForm::SetIconOf(int icon) {
    // Codes of 0 and below mean no icon: the button then has a down arrow instead of a character.
    // The Tag keeps the code as it came, for GetIcon.
    const bool has = icon > 0;
    IconBtn->Tag = icon;
    IconBtn->SetCaption(has ? String(1, wchar_t(FirstIcon + icon)) : String());
    TTransBtnOptions options = IconBtn->Options();
    options.Put(tbDownArrow, !has);
    IconBtn->SetOptions(options);
    IconBtn->QuickFont().SetHeight(float(Metrics().Scale(has ? 16 : 26)));
}

void TNameEditForm::BuildIconMenu() {
    IconFont.SetFile(L"CvGlyphsEx.cvfont");
    for (const TMixerIcon& icon : IconTable()) {
        const bool isHeading = icon.Code < 0;
        const String caption = isHeading ? String(icon.Name) : String(1, wchar_t(FirstIcon + icon.Code));
        TQuickMenuItem* const item = AddQuickMenuItem(IconMenu->Items(), -1, caption, {});
        // All headings get the Tag -1, whatever their code, so the handlers can tell them from
        // icons by the sign.
        item->Tag = std::max(icon.Code, -1);
        // Just the code -1 starts a column, and not at the very first item, where a break would
        // leave an empty column.
        if (icon.Code == -1 && item->MenuIndex() > 0) item->Break = mbBarBreak;
        // Headings go without a click handler and are measured and drawn by the menu itself.
        if (isHeading) continue;
        item->Flags += {qmfNormalCaption, qmfNoAnim};
        item->Hint = icon.Name;
        item->OnClick = Bind<&TNameEditForm::IconClick>(this);
        item->OnMeasureItem = Bind<&TNameEditForm::MeasureIcon>(this);
        item->OnDrawItem = Bind<&TNameEditForm::DrawIcon>(this);
    }
}

void TNameEditForm::IconMenuPopup(TObject*) {
    Accepted = false;
    SavedIcon = GetIcon();
    for (int i = 0; i < IconMenu->Items()->Count(); ++i) {
        TMenuItem& item = *IconMenu->Items()->Items(i);
        // The mark is set anew at each opening, because the icon may have changed since the last
        // one.
        item.Default = item.Tag == SavedIcon;
    }
}

void TNameEditForm::IconMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window) {
    TQuickMenuProp& look = window->Prop;
    // The scale is capped by the height of the desktop: 1080 pixels give 11 * 0.125 = 1.375. The
    // cap can fall below 1 on low screens; 720 pixels give 0.875.
    look.SetScale(std::min(look.Scale, std::max(1.0f, float(Round(Screen->DesktopRect().Height() * 0.01f))) * 0.125f));
    look.SetColorScheme(BrightenColor(Color(), 164), ExchangeRedBlue(NameEdit->SelColor()) & ColorBits);
    look.Alpha = 250;
    look.Padding = {};
    look.NoCheckColumnWidth = look.NoArrowColumnWidth = 0;
}

void TNameEditForm::IconMenuSelectItem(TObject*, TMenuItem* item) {
    // Headings and places without an item bring back the icon from before the opening.
    SetIconOf(item && item->Tag >= 0 ? int(item->Tag) : SavedIcon);
}

void TNameEditForm::IconClick(TObject* item) {
    Accepted = true;
    SetIconOf(int(static_cast<TMenuItem*>(item)->Tag));
}

void TNameEditForm::MeasureIcon(TObject*, TCanvas*, int& width, int& height) {
    width = height = Round(44 * LookOf(*IconMenu).Scale);
}

void TNameEditForm::DrawIcon(TObject* sender, TCanvas* canvas, const TRect& rect, bool selected) {
    TDIB* const dib = DIBOf(canvas);
    if (!dib) return;
    const TQuickMenuProp& look = LookOf(*IconMenu);
    // The font is shared by all items and its height follows the current scale. At 32 to the
    // item's 44 it leaves a rim around the icon.
    IconFont.SetHeight(float(std::clamp(Round(32 * look.Scale), 1, 1000)));
    TRect r = rect;
    dib->DrawText(IconFont, static_cast<TMenuItem*>(sender)->Caption(), r, QFT_ShowAmpersand | QFT_VCenter | QFT_Center,
                  OpaquePixelOf(selected ? look.HotTextColor : look.TextColor), 248);
}

// Both menus open below the dialog's lower edge, from its left.
void TNameEditForm::IconBtnBeforePopup(TObject*, TPoint& p) {
    if (!MenuBtn) return;
    p.X -= MenuBtn->Left();
    // The button lies inside the caption, so both offsets are taken from the dialog's height. For
    // a dialog of 50, a caption at 26 and a button from 1 to 22, 2 pixels remain below it, less
    // the thin line.
    p.Y += Height() - NewCaption->Top() - MenuBtn->Top() - MenuBtn->Height() - Metrics().ThinLineWidth;
}

void TNameEditForm::PresetsMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window) {
    // The selection colour is swapped back from its exchanged order and stripped of its alpha, so
    // this menu too follows the chosen colour.
    window->Prop.SetColorScheme(BrightenColor(Color(), 164), ExchangeRedBlue(NameEdit->SelColor()) & ColorBits);
    window->Prop.Alpha = 250;
}
