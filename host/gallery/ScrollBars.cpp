// Scroll bars in all styles, with and without arrows, pages and selections.
#include "controls/scrolling/QuickScroller.h"
#include "gallery/Gallery.h"

namespace {

TQuickScroller* Bar(TWinControl* page, const TBounds& bounds, TQuickScrollerStyle style, TBtnFrameStyle frame,
                    TNumBarOptions options) {
    auto* bar = Make<TQuickScroller>(page, L"", bounds);
    // The shape decides: taller than wide is upright, anything else, a square included, lies.
    bar->SetOrientation(bounds.Width < bounds.Height ? trVertical : trHorizontal);
    bar->SetColor(0x8A7C70);
    bar->SetStyle(style);
    bar->SetBtnStyle(frame);
    // Follows the thickness: a bar of 118 by 15 gets arrows of 19.
    bar->SetArrowsWidth(std::min(bounds.Width, bounds.Height) + 4);
    bar->SetOptions(options);
    bar->SetSmoothingTime(300);
    bar->SetInertiaTime(1500);
    bar->SetPosition(30);
    return bar;
}

void BuildScrollBars(TGalleryPanel& page) {
    constexpr const wchar_t* names[] = {L"Default", L"Simple",       L"Simple opaque", L"Simple transparent",
                                        L"Sober",   L"Sober opaque", L"Arrow ends",    L"Rounded ends"};
    constexpr TBtnFrameStyle frames[] = {FS_GolFlat2, FS_VectorTransparent, FS_Sober, FS_SoberLight, FS_SoberGlass};
    // The style serves as row number and as index into names, so the names must stay in the order
    // of the enum.
    for (int style = ssDefault; style <= ssRoundedEnds; style++) {
        const int top = 10 + style * 40;
        page.Text(12, top, names[style]);
        int left = 130;
        for (const TBtnFrameStyle frame : frames) {
            // Two bars for each pair of style and frame, the lower one thinner and without arrows.
            // Five frames at 126 end at 752, just inside the page.
            Bar(&page, {left, top - 4, 118, 15}, TQuickScrollerStyle(style), frame, {nbSlideKnob});
            Bar(&page, {left, top + 14, 118, 11}, TQuickScrollerStyle(style), frame, {nbHideArrows, nbSlideKnob});
            left += 126;
        }
    }

    page.Text(12, 334, L"Selections");
    TQuickScroller* bars[2];
    // The first bar lies, the second stands at the right edge of the page, clear of the rows
    // below.
    for (int i = 0; i < 2; i++) {
        bars[i] = Bar(&page, i ? TBounds{734, 334, 17, 200} : TBounds{130, 334, 590, 17}, ssSober,
                      i ? FS_SoberLight : FS_Sober, {nbCanSelect, nbHideArrows, nbSlideKnob});
        // Replaces the 300 that Bar has set; the sign differs too.
        bars[i]->SetSmoothingTime(-300);
        bars[i]->MoveSpeed = 1 / 64.0f;
        // The limits come before the selection, which has to lie within them.
        bars[i]->SetLimits(0, 100, 1);
        bars[i]->SetSelRange(20, 60, false, 0);
    }
    page.Text(12, 364, L"Pages, number");
    auto* pages = Bar(&page, {130, 364, 200, 16}, ssSimpleTransparent, FS_VectorTransparent, {nbPages, nbSlideKnob});
    // The position of 30 from Bar lies within this range and within the 0 to 127 of the next bar.
    pages->SetMinMax(0, 40);
    auto* number = Bar(&page, {350, 364, 200, 16}, ssSober, FS_Sober, {nbShowNumber, nbHideArrows, nbInteger});
    number->QuickFont().SetName(L"P_Small");
    number->SetMinMax(0, 127);
    Bar(&page, {570, 364, 60, 16}, ssDefault, FS_GolFlat2, {nbArrowsOnly});

    page.Text(12, 394, L"Upright");
    int left = 130;
    // Six styles with five frames make 30 bars, 19 apart; the last ends at 695, before the upright
    // selection bar at 734.
    for (const TQuickScrollerStyle style : {ssDefault, ssSimple, ssSober, ssSoberOpaque, ssArrowEnds, ssRoundedEnds})
        for (const TBtnFrameStyle frame : frames) {
            Bar(&page, {left, 394, 14, 140}, style, frame, {nbSlideKnob});
            left += 19;
        }
}
const TGalleryPage scrollBars(L"Scroll bars", BuildScrollBars);

}  // namespace
