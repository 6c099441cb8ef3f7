// Panels: borders, captions, folding, scrolling.
#include "controls/buttons/QuickBtn.h"
#include "controls/VectorPanel.h"
#include "gallery/Gallery.h"

namespace {

// Returns the panel for further settings. Callers that have no other use for it pass it straight
// to Fill or change a single property.
TVectorPanel* Panel(TGalleryPanel& page, const TBounds& bounds, const wchar_t* caption) {
    auto* panel = Make<TVectorPanel>(&page, L"", bounds);
    panel->SetColor(0x5C544C);
    panel->QuickFont().SetName(L"P_Normal");
    panel->QuickFont().SetColor(0xE8E0D8);
    panel->SetStyle(psSober);
    panel->SetCaption(caption);
    panel->SetScrollerColor(0x6A625A);
    return panel;
}

void Fill(TGalleryPanel& page, TVectorPanel* panel, int columns, int rows) {
    for (int i = 0; i < columns * rows; ++i) {
        // The page is the owner and the panel the parent, so places count from the panel's corner.
        // The first row starts at 32 to clear the caption. With two columns, button 5 gets column
        // 1 and row 2: left 78, top 88, ending at 140 by 110 within a panel of 160 by 120.
        auto* button = Make<TQuickBtn>(&page, panel, L"", {8 + i % columns * 70, 32 + i / columns * 28, 62, 22});
        button->SetCaption(IntToStr(i + 1));
        button->QuickFont().SetName(L"P_Normal");
        button->QuickFont().SetColor(0xE8E0D8);
        button->SetStyle(FS_Sober);
        button->SetBorderStyle(bsSingle);
        button->SetAllCorners(BC_Rounded_Light);
        button->SetColor(0x6A5E54);
        button->SetFXType(FX_Blend);
    }
}

void BuildPanels(TGalleryPanel& page) {
    page.Text(12, 8, L"Click a caption's arrow to fold the panel; drag with the middle button to pan");
    Fill(page, Panel(page, {12, 36, 160, 120}, L"Plain"), 2, 3);

    auto* folding = Panel(page, {190, 36, 160, 120}, L"Folds");
    folding->ScrollOptions += sbCollapsible;
    Fill(page, folding, 2, 3);
    auto* folded = Panel(page, {368, 36, 160, 120}, L"Options");
    folded->ScrollOptions += {sbCollapsible, sbFullCaption};
    Fill(page, folded, 2, 3);
    // Folded last, when the buttons are already in place.
    folded->SetCollapsed(true);
    auto* full = Panel(page, {546, 36, 160, 120}, L"Whole caption");
    full->ScrollOptions += {sbCollapsible, sbFullCaption};
    full->SetBorderStyle(bsDouble);
    Fill(page, full, 2, 3);

    // Pairs each scroller style with a frame for its arrow buttons that suits it; the name becomes
    // the panel's caption.
    constexpr struct {
        TQuickScrollerStyle Style;
        TBtnFrameStyle Buttons;
        const wchar_t* Name;
    } bars[] = {{ssSimple, FS_VectorTransparent, L"Simple bars"},
                {ssSober, FS_Sober, L"Sober bars"},
                {ssSoberOpaque, FS_Sober, L"Opaque bars"},
                {ssDefault, FS_GolFlat2, L"Default bars"}};
    for (int i = 0; i < 4; ++i) {
        auto* panel = Panel(page, {12 + i * 178, 180, 160, 160}, bars[i].Name);
        panel->ScrollOptions += {sbPan, sbInertia, sbElastic, sbAutoHMax, sbAutoVMax};
        panel->SetScrollerStyle(bars[i].Style);
        panel->SetScrollerBtnStyle(bars[i].Buttons);
        // Four columns by nine rows reach 280 by 278, well beyond the 160 by 160 of the panel, so
        // there is something to scroll both ways.
        Fill(page, panel, 4, 9);
    }

    auto* gradient = Panel(page, {12, 364, 160, 80}, L"Gradient");
    gradient->GradColor = 0x806040;
    // GradColor is a plain field, so the colours have to be worked out again after it is set.
    gradient->UpdateColors();
    Panel(page, {190, 364, 160, 80}, L"Translucent")->SetAlpha(100);
    auto* focus = Panel(page, {368, 364, 160, 80}, L"Glows with the focus");
    focus->SetStyle(psSoberFocus);
    // The style shows the focus, so the panel must be able to receive it by the Tab key.
    focus->SetTabStop(true);
    Panel(page, {546, 364, 160, 80}, L"")->SetBorderStyle(bsNone);
}
const TGalleryPage panels(L"Panels", BuildPanels);

}  // namespace
