// Tab selectors of all shapes.
#include "controls/buttons/QuickTabSelector.h"
#include "gallery/Gallery.h"

namespace {

TQuickTabSelector* Tabs(TWinControl* page, int left, int top, TTabSelectorStyle style, TBtnFrameStyle frame) {
    auto* tabs = Make<TQuickTabSelector>(page, L"", {left, top, 300, 20});
    tabs->QuickFont().SetName(L"P_Normal");
    tabs->SetColor(0x8A7C70);
    tabs->SetStyle(style);
    // Vector frames get a border of their own here; the others go without.
    tabs->BtnBorderStyle = IsVectorFrame(frame) ? bsOpaqueMiterSingle : bsNone;
    tabs->SetBtnStyle(frame);
    tabs->SetTabs({L"Attack", L"Decay", L"Sustain", L"Release"});
    // Set after the tabs, since it picks one of them: 1 is Decay.
    tabs->SetTabIndex(1);
    return tabs;
}

void BuildTabs(TGalleryPanel& page) {
    constexpr const wchar_t* names[] = {L"Normal",         L"Round ends",  L"Alt normal left", L"Alt normal right",
                                        L"Italic",         L"Alt italic",  L"Classic",         L"Classic clipped",
                                        L"Alt classic",    L"Hybrid left", L"Hybrid right",    L"Hybrid 2 left",
                                        L"Hybrid 2 right", L"Arrow",       L"Arrow endless"};
    // The style serves as row number and as index into names, so the names must keep the order of
    // the enum. The last of the 15 rows ends at 448, above the extra ones at 462.
    for (int style = tsNormal; style <= tsArrowEndless; style++) {
        const int top = 8 + style * 30;
        page.Text(12, top, names[style]);
        Tabs(&page, 130, top, TTabSelectorStyle(style), FS_Sober);
        // The right column replaces the whole set of options, while the left one shows each shape
        // with its defaults.
        Tabs(&page, 450, top, TTabSelectorStyle(style), FS_SoberLight)
            ->SetOptions({tsShowPressed, tsStayDown, tsBottomUp, tsEnlargeActive});
    }
    page.Text(12, 462, L"Filling, plain");
    auto* filling = Tabs(&page, 130, 462, tsRoundEnds, FS_SoberPlain);
    // Here the defaults are kept and one option is added.
    filling->SetOptions(filling->Options() + tsFillWidth);
    Tabs(&page, 450, 462, tsNormal, FS_GolFlat2);
    page.Text(12, 492, L"Raised, fixed width");
    // Both again state their full set, so a default that is not listed is switched off.
    Tabs(&page, 130, 492, tsClassic, FS_Sober)->SetOptions({tsShowPressed, tsStayDown, tsActiveUp, tsConnectToPanel});
    Tabs(&page, 450, 492, tsNormal, FS_Plain)->SetOptions({tsShowPressed, tsStayDown, tsFixedWidth});
}
const TGalleryPage tabs(L"Tabs", BuildTabs);

}  // namespace
