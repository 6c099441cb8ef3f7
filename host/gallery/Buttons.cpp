// Buttons in all frames, check boxes and labels.
#include "controls/buttons/CheckBoxes.h"
#include "controls/text/QuickLabels.h"
#include "gallery/Gallery.h"

namespace {

// Style and name are stored together, so the rows of Frames can be reordered freely. That changes
// only the place in the grid.
struct TNamedFrame {
    TBtnFrameStyle Style;
    const wchar_t* Name;
};
constexpr TNamedFrame Frames[] = {
    {FS_Gol3D, L"Gol3D"},
    {FS_GolFlat, L"GolFlat"},
    {FS_GolFlat2, L"GolFlat2"},
    {FS_GolGradient, L"GolGradient"},
    {FS_Raised, L"Raised"},
    {FS_Engraved, L"Engraved"},
    {FS_Plain, L"Plain"},
    {FS_FlatBorder, L"FlatBorder"},
    {FS_Glass, L"Glass"},
    {FS_Glass2, L"Glass2"},
    {FS_GolFlatOld, L"GolFlatOld"},
    {FS_VectorTransparent, L"Transparent"},
    {FS_Sober, L"Sober"},
    {FS_SoberCombo, L"SoberCombo"},
    {FS_SoberDarkBottom, L"DarkBottom"},
    {FS_SoberFlat, L"SoberFlat"},
    {FS_SoberLight, L"SoberLight"},
    {FS_SoberLightFill, L"LightFill"},
    {FS_SoberGlass, L"SoberGlass"},
    {FS_SoberPlain, L"SoberPlain"},
    {FS_Pad, L"Pad"},
    {FS_TitleBar, L"TitleBar"},
    {FS_DigiWheel, L"DigiWheel"},
    {FS_SoberSunken, L"Sunken"},
    {FS_SoberOutline, L"Outline"},
    {FS_SoberOutlineColor, L"OutlineColor"},
    {FS_SoberOutlineTransparent, L"OutlTransp"},
    {FS_SoberOutlineSwitch, L"OutlSwitch"},
    {FS_SoberOutlineFill, L"OutlineFill"},
    {FS_SoberPlainFadeIn, L"PlainFadeIn"},
    {FS_Channel, L"Channel"},
    {FS_PanelTab, L"PanelTab"},
    {FS_DistinctArrow, L"DistinctArrow"},
    {FS_ColorBtn, L"ColorBtn"},
    {FS_Pad2Color, L"Pad2Color"},
};

// Gives a button the look that the pages here share. Callers set what differs afterwards, as later
// calls replace the font, colours or style chosen here.
TQuickBtn* Button(TGalleryPanel& page, const TBounds& bounds, const String& caption, TBtnFrameStyle style) {
    auto* button = Make<TQuickBtn>(&page, L"", bounds);
    button->QuickFont().SetName(L"P_Normal");
    button->QuickFont().SetColor(0xE8E0D8);
    button->SetCaption(caption);
    button->SetStyle(style);
    button->SetColor(0x6A5E54);
    button->SetFXType(FX_Blend);
    return button;
}

// Each frame up and down.
void BuildFrames(TGalleryPanel& page) {
    int i = 0;
    for (const auto& [style, name] : Frames) {
        // Four pairs to a row: the frame at index 12 starts row 3 at left 12, top 184. The 35
        // frames fill nine rows, the last ending at 500 of the panel's 544.
        const int left = 12 + i % 4 * 188, top = 10 + i / 4 * 58;
        for (const bool isDown : {false, true}) {
            // isDown counts as 0 or 1 here, which puts the pressed button 90 to the right of the
            // raised one.
            auto* button = Button(page, {left + isDown * 90, top, 84, 26}, name, style);
            button->SetBorderStyle(bsSingle);
            button->SetAllCorners(BC_Rounded_Medium);
            button->SetOptions(button->Options() + tbShowPressed);
            button->SetExtraColor(0x806040);
            // Outlines take the second colour for what is behind them, and light up in the first.
            if (style >= FS_SoberOutline && style <= FS_SoberOutlineFill) {
                // The test above relies on the outline styles being neighbours in TBtnFrameStyle.
                // A style put between the two ends would get these colours too.
                button->SetColor(0x60C0F0);
                button->SetExtraColor(0x302C28);
            }
            button->SetDown(isDown);
        }
        ++i;
    }
}
const TGalleryPage frames(L"Frames", BuildFrames);

// The position in this list is cast to TBtnCornerStyle, so the names have to follow the order of
// that enumeration. One left out would label all later buttons wrongly.
constexpr const wchar_t* CornerNames[] = {
    L"Square",    L"Light",      L"Medium",     L"Full",      L"MoreRoom",  L"Full_H",    L"Full_V",     L"RelLight",
    L"BallLight", L"BallMedium", L"BallFull",   L"CRT",       L"PadSoft",   L"PadLight",  L"PadMedium",  L"PadFull",
    L"PadCut",    L"Bulge_H",    L"Bulge_V",    L"Drop_H",    L"Drop_V",    L"Bean",      L"Bean_H",     L"Bean_V",
    L"BeanAlt",   L"CushLight",  L"CushMedium", L"DropIn_H",  L"ArrowIn_H", L"ArrowIn_V", L"ArrowOut_H", L"ArrowOut_V",
    L"Skew_H",    L"Skew_V",     L"AltSkew_H",  L"AltSkew_V", L"Sharp_H",   L"Sharp_V",
};

void BuildCorners(TGalleryPanel& page) {
    for (int i = 0; i < int(std::size(CornerNames)); ++i) {
        // Eight to a row. The last of the 38, at index 37, lands at left 477, top 180 and ends at
        // 210, clear of the borders that start at 240.
        auto* button = Button(page, {12 + i % 8 * 93, 12 + i / 8 * 42, 82, 30}, CornerNames[i], FS_Sober);
        button->SetBorderStyle(bsSingle);
        if (i < BC_Skew_H) button->SetAllCorners(TBtnCornerStyle(i));
        // A slanted side needs the corner beside it straight.
        else
            button->SetCorners({TBtnCornerStyle(i), BC_Square, TBtnCornerStyle(i), BC_Square});
    }
    // Here too the position is the value, this time of TQuickBorderStyle. The question mark holds
    // the place of value 1, so that the names after it still match.
    constexpr const wchar_t* borders[] = {L"None",      L"?",          L"Raised",     L"Rounded", L"Black",
                                          L"Single",    L"FlatSingle", L"OpqSingle",  L"Miter",   L"OpqMiter",
                                          L"ColSingle", L"ColMiter",   L"RoomSingle", L"Double",  L"FlatDouble",
                                          L"OpqDouble", L"MitDouble",  L"ColDouble",  L"Outline", L"DoubleAlt"};
    for (int i = 0; i < int(std::size(borders)); ++i) {
        // The 20 styles take three rows of seven at 240, 282 and 324. The last row ends at 354,
        // above the large buttons at 380.
        auto* button = Button(page, {12 + i % 7 * 106, 240 + i / 7 * 42, 94, 30}, borders[i], FS_Sober);
        button->SetBorderStyle(TQuickBorderStyle(i));
        button->SetAllCorners(BC_Rounded_Medium);
    }
    for (int i = 0; i < 2; ++i) {
        auto* button = Button(page, {12 + i * 200, 380, 180, 80}, L"Large", i ? FS_Pad : FS_Sober);
        // Takes a pair of border styles, where the buttons above have a single one.
        button->SetBorderStyleEx({bsxSingle, bsxGradient});
        button->SetAllCorners(i ? BC_Pad_Medium : BC_Rounded_Full);
    }
}
const TGalleryPage corners(L"Corners", BuildCorners);

void BuildButtons(TGalleryPanel& page) {
    page.Text(12, 8, L"Push, toggle, direct, no release, disabled; lights on press, over, blinking");
    // One row at a fixed height; the button is returned so that each call can add the one property
    // it is there to show.
    const auto sober = [&page](int left, const wchar_t* caption) {
        auto* button = Button(page, {left, 32, 84, 26}, caption, FS_Sober);
        button->SetBorderStyle(bsSingle);
        button->SetAllCorners(BC_Rounded_Light);
        return button;
    };
    // Push is the only one here with staying down switched off. Toggle keeps what a new button has
    // and starts out pressed.
    sober(12, L"Push")->SetStayDown(false);
    sober(104, L"Toggle")->SetDown(true);
    sober(196, L"Over")->FXWhen = FX_OnOver;
    auto* blink = sober(288, L"Blinks");
    blink->FXBlink = FX_BlinkOnPress;
    auto* disabled = sober(380, L"Disabled");
    disabled->SetEnabled(false);
    auto* accel = sober(472, L"&Accel");
    // The ampersand in the caption and this key name the same letter, so change them together.
    accel->AccelKey = 'A';
    accel->SetOptions(accel->Options() + tbShowPressed);

    page.Text(12, 74, L"Drop-down arrows");
    constexpr TPopupAlign aligns[] = {Popup_Right, Popup_Bottom, Popup_Top};
    // Buttons 0 to 2 are the same combo frame with the menu at the right, bottom and top. Buttons
    // 3 to 5 run through these sides again with another frame, a third one, and the combo frame
    // without a caption.
    for (int i = 0; i < 6; ++i) {
        auto* button = Button(page, {12 + i * 110, 98, 100, 26}, i == 5 ? L"" : L"Menu",
                              i == 4   ? FS_Raised
                              : i == 3 ? FS_DistinctArrow
                                       : FS_SoberCombo);
        button->SetBorderStyle(bsSingle);
        button->SetOptions(button->Options() + tbDownArrow);
        button->SetTextAlign(ttaLeft);
        button->SetSpacing(6);
        button->PopupAlign = aligns[i % 3];
        button->FXWhen = FX_OnOver;
    }

    page.Text(12, 140, L"Where the caption goes, with symbols of the glyph font");
    // Casts each number up to ttaBitmapBottom to an alignment, that one included. Seven go in a
    // row, so number 7 starts the second row at top 212.
    for (int i = 0; i <= ttaBitmapBottom; ++i) {
        auto* button = Button(page, {12 + i % 7 * 92, 164 + i / 7 * 48, 84, 40}, L"Text", FS_SoberFlat);
        button->SetBorderStyle(bsSingle);
        button->SetTextAlign(TTextAlign(i));
    }
    for (int i = 0; i < 10; ++i) {
        // Makes a string of one character, picked from the literal by i. The literal has ten
        // characters, as many as the loop has turns, so lengthen both together.
        auto* button = Button(page, {12 + i * 44, 268, 36, 28}, String(1, L"abcdfjlmno"[i]), FS_Sober);
        // Replaces the text font that Button() has set; with that one the captions would be plain
        // letters.
        button->QuickFont().SetName(L"P_CvGlyphs");
        button->SetBorderStyle(bsSingle);
        button->SetOptions(button->Options() + tbTextCenterGlyph);
    }

    page.Text(12, 310, L"Check boxes: off, on, larger");
    for (int i = 0; i <= VCS_RoundLed3; ++i) {
        // One column for each check style. Row 0 is off, row 1 on, and row 2 on with a check of
        // 24, which still fits the box's height of 26.
        for (int row = 0; row < 3; ++row) {
            auto* box = Make<TVectorCheckBox>(&page, L"", {12 + i * 92, 334 + row * 30, 88, 26});
            box->QuickFont().SetName(L"P_Normal");
            box->QuickFont().SetColor(0xE0E0E0);
            box->SetCaption(row == 2 ? L"Large" : row ? L"On" : L"Off");
            box->SetFXType(FX_Blend);
            box->SetCheckStyle(TVectorCheckBoxCheckStyle(i));
            if (row == 2) box->SetCheckSize(24);
            box->SetChecked(row > 0);
        }
    }

    // Labels start out 130 wide in one row at 440, below the check boxes, which end at 420. The
    // label is returned so that a style can be set on it.
    const auto label = [&page](int left, const wchar_t* text, TQuickLabelOptions options) {
        auto* l = Make<TQuickLabel>(&page, L"", {left, 440, 130, 24});
        l->QuickFont().SetName(L"P_Normal");
        l->QuickFont().SetColor(0xF0F0F0);
        l->SetColor(0x6A5040);
        l->SetCaption(text);
        l->SetOptions(options);
        return l;
    };
    // At its first width this would reach 142, past the next label's start at 120; sizing itself
    // to the text is what makes the closer spacing possible.
    label(12, L"Sizes itself", {loAutoSize});
    label(120, L"Centred, in a round one", {loVCenter, loHCenter})->SetStyle(QL_Rounded);
    label(270, L"A text that is too long for it", {loVCenter, loEndEllipsis})->SetStyle(QL_RoundedTop);
    label(420, L"Transparent", {loVCenter, loTransparent, loHCenter});
    label(570, L"Engraved", {loVCenter, loShowDisabled, loHCenter});
}
const TGalleryPage buttons(L"Buttons", BuildButtons);

}  // namespace
