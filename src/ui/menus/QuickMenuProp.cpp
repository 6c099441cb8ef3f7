/*
 * Sets how menus look: fonts, measures, colours and transparency. StartQuickMenus creates the
 * shared DefaultMenuProp and hooks up handlers that refresh its padding or reset it when settings
 * change. SetDefaults chooses fonts and colours and leaves the sizes to SetScale. The colour
 * schemes go through SetColorsEx, which derives the remaining colours from a few given ones and
 * overwrites earlier adjustments, so finer changes have to follow it.
 */
#include "ui/menus/QuickMenuProp.h"

#include <algorithm>
#include <cmath>

#include "core/Colors.h"
#include "core/VistaUtil.h"
#include "graphics/QuickDispMetrics.h"
#include "ui/InterfaceSettings.h"
#include "ui/menus/QuickPopupRun.h"

TQuickMenuProp* DefaultMenuProp = nullptr;
TRect MenuScreenMargins = {1, 1, 1, 12};
int MenuAlphaLevel = 0;

void TQuickMenuProp::Assign(const TQuickMenuProp& source) {
    // The fonts are copied one by one through AssignFont; the assignment to the base class below
    // copies the rest.
    for (TQuickFont TQuickMenuProp::*font :
         {&TQuickMenuProp::NormalFont, &TQuickMenuProp::DefaultFont, &TQuickMenuProp::HeadingFont,
          &TQuickMenuProp::ShortCutFont, &TQuickMenuProp::GlyphFont, &TQuickMenuProp::SmallGlyphFont})
        (this->*font).AssignFont(source.*font);
    static_cast<TQuickMenuLook&>(*this) = source;
}

void TQuickMenuProp::SetDefaults() {
    // Named first, because the other text fonts start as copies of this one.
    NormalFont.SetName(PopupMetrics.ScaleFactor >= 2 ? L"P_NormalLight" : L"P_Normal");
    DefaultFont.AssignFont(NormalFont);
    DefaultFont.SetWeight(0.5f);
    HeadingFont.AssignFont(NormalFont);
    HeadingFont.SetWeight(0.2f);
    HeadingFont.XSpacing = 0.5;
    ShortCutFont.AssignFont(NormalFont);
    ShortCutFont.SetItalic(0.75f);
    ShortCutFont.SetAspect(0.97f);
    ShortCutFont.SetWeight(0.25f);
    GlyphFont.SetName(L"P_CvGlyphs");
    SmallGlyphFont.SetName(L"P_CvGlyphs");
    SetColors(0xC7C2B9, 0x756C5E, 1);
    Alpha = MenuAlphaLevel == 0 ? 255 : 251;
    AlphaStep = 40;
    MinWidth = TextIndent = 0;
    ApplyPopupScale();
}

void TQuickMenuProp::ApplyPopupScale() {
    SetScale(PopupMetrics.ScaleFactor);
}

void TQuickMenuProp::SetScale(float scale) {
    // Keeps the normal font's 11 * Scale at 9 or more.
    Scale = std::max(scale, 9 / 11.0f);
    const float s = std::max(Scale, 1.0f);  // what must not get smaller
    const auto round = [](float x) { return int(std::lround(x)); };
    NormalFont.SetHeight(11 * Scale);
    DefaultFont.SetHeight(11 * Scale);
    // Follows the normal font up to 14 and stays there until 80 percent of that font is more: 11
    // at scale 1, 14 at 1.5, 17.6 at 2.
    ShortCutFont.SetHeight(std::max(std::min(NormalFont.Height(), 14.0f), 0.8f * 11 * Scale));
    HeadingFont.SetHeight(9 * Scale);
    GlyphFont.SetHeight(16 * s);
    SmallGlyphFont.SetHeight(9 * s);
    CheckColumnWidth = ArrowColumnWidth = round(GlyphFont.Height());
    ItemHeight = NormalFont.GetBoxSize(1.25f);
    HeadingHeight = HeadingFont.GetBoxSize(1.25f);
    const int padding = round(2 * Scale);
    Padding = {padding, padding, padding, padding};
    // At scale 1 the product rounds to 1 and the bound makes it 2. SeparatorThickness would even
    // round to 0 without its bound.
    BorderWidth = std::max(2, round(1.4f * s));
    ThinBreakWidth = round(0.6f * s);
    HeadingIndent = round(3 * s);
    SeparatorThickness = std::max(1, round(0.45f * s));
    SeparatorOffset = round(3 * s);
    ShortCutGap = round(22 * s);
    NoCheckColumnWidth = round(3 * s);
    NoArrowColumnWidth = round(8 * s);
    GlyphColumnWidth = 0;
    GlyphGap = round(8 * s);
}

// ---- Colours

void TQuickMenuProp::SetColorsEx(TColor back, TColor hot, TColor text, TColor hotText, int style) {
    FrameColor = BrightenColor(back, -168);
    BackColor = back;
    HotBackColor = hot;
    TextColor = text;
    HotTextColor = hotText;
    SoftHotColor = BlendColor(hot, back, 32);
    // Styles other than 0 and 1 leave the disabled and heading colours as they are.
    if (style == 0) {
        DisabledTextColor = BlendColor(text, back, 58);
        HeadingBackColor = 0;
        HeadingTextColor = BlendColor(back, 0, 192);
    } else if (style == 1) {
        DisabledTextColor = HeadingBackColor = BlendColor(hot, back, 110);
        HeadingTextColor = BrightenColor(HeadingBackColor, 68);
    }
}

void TQuickMenuProp::SetColors(TColor back, TColor hot, int style) {
    SetColorsEx(back, hot, 0, BrightenColor(hot, 136), style);
}

void TQuickMenuProp::SetColorScheme(TColor base, TColor hot) {
    const int luma = ColorLuma(base);
    // Aims at a luma of 32: a base of 100 gives -68. From 196 up the shift stays at -164.
    const int shift = std::max(32 - luma, -164);
    // Comes first, since it also sets the colours that the lines below replace.
    SetColors(BrightenColor(base, shift), hot, 1);
    FrameColor = BrightenColor(base, 16 - luma);
    HeadingBackColor = BrightenColor(base, shift + 20);
    HeadingTextColor = BrightenColor(base, shift + 112);
    TextColor = BrightenColor(base, 16);
    HotTextColor = ColorLuma(hot) < 150 ? BrightenColor(hot, 152) : BackColor;  // readable on any highlight
    DisabledTextColor = BrightenColor(base, shift + 24);
    SoftHotColor = BrightenColor(BackColor, 6);
    Padding = {};
    Alpha = 236;
}

// Starts from the current colours, so repeated calls add up. SetColors then derives the text
// colours anew, which undoes a FadeColors.
void TQuickMenuProp::ShiftColors(TColor tint) {
    SetColors(TintColorHLS(BackColor, tint, 0.3f), TintColorHLS(HotBackColor, tint, 0.3f), 1);
}

// Each text moves towards the background it stands on; a second call fades it further.
void TQuickMenuProp::FadeColors(int amount) {
    TextColor = BlendColor(TextColor, BackColor, amount);
    DisabledTextColor = BlendColor(DisabledTextColor, BackColor, amount);
    HeadingTextColor = BlendColor(HeadingTextColor, HeadingBackColor, amount);
    HotTextColor = BlendColor(HotTextColor, HotBackColor, amount);
}

// Has to follow SetScale, which sets the same widths and the padding again.
void TQuickMenuProp::SetCompactLayout() {
    BorderWidth = int(std::lround(3 * Scale));
    CheckColumnWidth = ArrowColumnWidth = 0;
    Padding = {};
    Alpha = 247;
}

// ---- The shared look

void UpdateMenuAlphaLevel() {
    // Without DWM the level is 1, with composition running 2. With DWM but no composition it is 0,
    // as when transparency is off.
    if (!MenuTransparency || FancyAnimationLevel <= 0)
        MenuAlphaLevel = 0;
    else
        MenuAlphaLevel = !IsDwmAvailable() ? 1 : IsCompositionEnabled() ? 2 : 0;
}

static void SettingsChanged() {
    UpdateMenuAlphaLevel();
    if (!DefaultMenuProp) return;
    const int padding = FancyAnimationLevel >= 3 ? 2 : 0;
    DefaultMenuProp->Padding = {padding, padding, padding, padding};
}

static void ResetLook() {
    if (DefaultMenuProp) DefaultMenuProp->SetDefaults();
}

void StartQuickMenus() {
    // SetDefaults picks Alpha by this level, so it is settled first.
    UpdateMenuAlphaLevel();
    DefaultMenuProp = new TQuickMenuProp;
    DefaultMenuProp->SetDefaults();
    OnMenuSettingsChange = SettingsChanged;
    OnResetMenuLook = ResetLook;
    StartQuickPopupRun();
}

void StopQuickMenus() {
    // The popup machinery stops first, then the handlers go, and only then the look they use is
    // deleted.
    StopQuickPopupRun();
    OnMenuSettingsChange = nullptr;
    OnResetMenuLook = nullptr;
    delete DefaultMenuProp;
    DefaultMenuProp = nullptr;
}
