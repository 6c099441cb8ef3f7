#pragma once
// The look of popup menus: fonts, colours and sizes.
//
// DefaultMenuProp is everybody's look. An open menu window has a copy of it (a sub-menu, of its parent window's), which
// the menu's OnOpenWindow may change before the window is laid out:
//
//     void TMyForm::MenuOpenWindow(TObject*, TQuickPopupMenuWindow* window) {
//         window->Prop.SetColorScheme(Color(), 0x756C5E);
//     }
#include "graphics/QuickFont.h"

// All of the look but its fonts.
struct TQuickMenuLook {
    TColor FrameColor = 0, BackColor = 0, TextColor = 0;
    TColor HotBackColor = 0, HotTextColor = 0;  // the highlighted item
    TColor DisabledTextColor = 0;
    TColor HeadingBackColor = 0, HeadingTextColor = 0;  // the former also of separators
    TColor SoftHotColor = 0;
    int Alpha = 255;            // opacity of the windows, when menus may be transparent
    int AlphaStep = 40;         // how much of it a window loses per level behind the one with the mouse
    bool SubmenusLeft = false;  // where sub-menus try to open first

    // ---- In pixels, for Scale
    float Scale = 1;
    TRect Padding;  // four widths
    int MinWidth = 0;
    int ItemHeight = 0;
    int TextIndent = 0;
    int BorderWidth = 0, ThinBreakWidth = 0;           // the frame; bars between columns
    int CheckColumnWidth = 0, NoCheckColumnWidth = 0;  // left of the captions, with and without marks
    int ArrowColumnWidth = 0, NoArrowColumnWidth = 0;  // right of them, with and without sub-menus
    int GlyphColumnWidth = 0, GlyphGap = 0;            // caption glyphs; the former follows from the items
    int HeadingIndent = 0, HeadingHeight = 0;          // a negative indent: as the captions
    int SeparatorThickness = 0, SeparatorOffset = 0;   // the line; what is free above and below it
    int ShortCutGap = 0;
};

class TQuickMenuProp : public TObject, public TQuickMenuLook {
public:
    TQuickFont NormalFont, DefaultFont;  // captions; of the default item
    TQuickFont HeadingFont, ShortCutFont;
    TQuickFont GlyphFont, SmallGlyphFont;  // marks and caption glyphs; symbols in the check column

    void Assign(const TQuickMenuProp& source);
    void SetDefaults();
    void ApplyPopupScale();
    void SetScale(float scale);

    // ---- Colours from a few. Style 1 has soft headings, 0 dark ones, others leave them.
    void SetColors(TColor back, TColor hot, int style);
    void SetColorsEx(TColor back, TColor hot, TColor text, TColor hotText, int style);
    void SetColorScheme(TColor base, TColor hot);  // a dark one
    void ShiftColors(TColor tint);                 // takes its hue
    void FadeColors(int amount);                   // texts towards the background: 256 leaves them, 0 hides them
    void SetCompactLayout();
};

extern TQuickMenuProp* DefaultMenuProp;  // exists between start and stop of the unit
extern TRect MenuScreenMargins;          // four widths that menus keep free at the edges of the screen

// How transparent menus may be: 0 not at all, 1 at once, 2 fading.
extern int MenuAlphaLevel;
void UpdateMenuAlphaLevel();

void StartQuickMenus();
void StopQuickMenus();
