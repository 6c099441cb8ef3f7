/*
 * Lays out a row of buttons as tabs, from plain ones to slanted and arrow shapes that overlap. A
 * change of a setting or of the size leads to Arrange, which measures the visible tabs, fits their
 * widths, places them, sets their look and stacking order, and may then adapt the control's own
 * width. The base class reaches the tabs through GetTab, whose null result ends a loop, while
 * TQuickTabSelector keeps the buttons and makes them anew when captions, frame style or font
 * change. Several setters only store their value during loading, and Loaded then builds the tabs.
 */
#include "controls/buttons/QuickTabSelector.h"

#include <algorithm>
#include <cmath>
#include <utility>

// ---- Settings

void TQuickCustomTabSelector::Init() {
    TQuickBorderedControl::Init();
    SetNoFlicker(true);
    QuickFont();
}

void TQuickCustomTabSelector::SetStyle(TTabSelectorStyle value) {
    if (std::exchange(FStyle, value) != value && !IsLoading()) Arrange();
}

void TQuickCustomTabSelector::SetOptions(TTabSelectorOptions value) {
    if (value == FOptions) return;
    FOptions = value;
    if (!IsLoading()) Arrange();
}

void TQuickCustomTabSelector::SetTextSpacing(int value) {
    if (std::exchange(FTextSpacing, value) != value && !IsLoading()) Arrange();
}

void TQuickCustomTabSelector::SetMaxWidth(int value) {
    if (std::exchange(FMaxWidth, value) != value && !IsLoading()) Arrange();
}

void TQuickCustomTabSelector::SetBtnStyle(TBtnFrameStyle value) {
    if (std::exchange(FBtnStyle, value) == value) return;
    SetTransparent(IsVectorFrame(value));
    Arrange();
}

void TQuickCustomTabSelector::ChangeScale(int m, int d) {
    // The fields are scaled before the base call, so a layout caused by its change of size already
    // uses them. With m 144 and d 96 a spacing of 10 becomes 15; integer division drops a
    // fraction.
    FTextSpacing = FTextSpacing * m / d;
    FMaxWidth = FMaxWidth * m / d;
    BtnGap = BtnGap * m / d;
    TQuickBorderedControl::ChangeScale(m, d);
}

// ---- Look

TColor TQuickCustomTabSelector::GetBackColor() {
    return Transparent() && Parent() ? Parent()->GetBackColor() : TQuickBorderedControl::GetBackColor();
}

void TQuickCustomTabSelector::Paint() {
    if (Transparent() || !QuickCanvas().DIB) return;
    const TColor color = IsVectorFrame(FBtnStyle) ? ColorToRGB(Color()) : clBlack;
    QuickCanvas().DIB->FillRect(GetClientRect(), OpaquePixelOf(color));
}

// Sets what depends on whether the tab is selected. The left edge and width stay as PlaceTabs left
// them, so in Arrange this comes after it; top and height are replaced.
void TQuickCustomTabSelector::SetTabState(TQuickBtn& tab, bool isSelected) {
    const bool isVector = IsVectorFrame(FBtnStyle);
    const int height = ClientHeight(), line = Metrics().LineWidth;
    const TColor own = ColorToRGB(Color()), font = ColorOf(QuickFont().GetRGBAColor()) & 0xFFFFFF;
    // tsActiveUp turns the sense round: the selected tab is up and the others are down.
    if (FOptions.Has(tsStayDown)) tab.SetDown(isSelected != FOptions.Has(tsActiveUp));
    // The second branch puts the border back on a tab that had lost it in its other state. With
    // neither option the border isn't touched.
    if (FOptions.Has(isSelected ? tsActiveNoBorder : tsInactiveNoBorder))
        tab.SetBorderStyle(bsRoomSingle);
    else if (FOptions.Has(isSelected ? tsInactiveNoBorder : tsActiveNoBorder))
        tab.SetBorderStyle(BtnBorderStyle);

    TColor color = BtnColor == Derived ? own : BtnColor, text = font;
    int top = 0, bottom = height;
    if (isSelected) {
        color = FBtnStyle == FS_Plain ? BrightenColor(own, -32) : isVector ? BrightenColor(own, -8) : own;
        if (BtnPressedColor != Derived) color = BtnPressedColor;
        if (isVector) text = BrightenColor(font, 24);
        if (TextPressedColor != Derived) text = TextPressedColor;
        if (FOptions.Has(tsConnectToPanel)) bottom += line;
    } else if (FOptions.Has(tsEnlargeActive)) {
        top = 2 * line;
    }
    tab.SetColor(color);
    if (tab.QuickFont().Color() != text) tab.QuickFont().SetColor(text);
    tab.SetBounds(tab.Left(), top, tab.Width(), bottom - top);
}

void TQuickCustomTabSelector::Restack() {
    int count = 0;
    while (GetTab(count)) ++count;
    // The tab brought forward last lies on top: normally a later tab covers the earlier one, with
    // tsAltZOrder the other way round. The selected tab follows at the end and so covers both
    // neighbours.
    for (int i = 0; i < count; i++) GetTab(FOptions.Has(tsAltZOrder) ? count - 1 - i : i)->BringToFront();
    if (TQuickBtn* const selected = GetTab(GetTabIndex())) selected->BringToFront();
}

// ---- Layout

struct TQuickCustomTabSelector::TShape {
    TBtnCorners Corners{};
    int Width = 0;    // that it adds
    int Overlap = 0;  // how much earlier the next tab begins
    bool IsSlanted = false;
};

struct TQuickCustomTabSelector::TRow {
    struct TTab {
        TQuickBtn* Button;
        TShape Shape;
        int Width;
    };
    std::vector<TTab> Tabs;     // the visible ones
    int Height = 0, Inner = 0;  // with and without the border
    int Gap = 0;                // between tabs; negative where their borders meet
    int FirstIndex = 0, LastIndex = 0;

    // Gap and overlap count only between tabs: widths 60 and 70 with gap 2 and overlap 10 make
    // 122.
    int Width() const {
        int x = 0;
        for (size_t i = 0; i < Tabs.size(); i++)
            x += Tabs[i].Width + (i + 1 < Tabs.size() ? Gap - Tabs[i].Shape.Overlap : 0);
        return x;
    }
};

TQuickCustomTabSelector::TShape TQuickCustomTabSelector::ShapeOf(const TRow& row, int index) const {
    // The corners at the free edge, and those at the edge on which the tabs stand
    const bool hangs = FOptions.Has(tsBottomUp);
    enum { TopLeft, TopRight, BottomRight, BottomLeft };
    const int freeLeft = hangs ? BottomLeft : TopLeft, freeRight = hangs ? BottomRight : TopRight;
    const int baseLeft = hangs ? TopLeft : BottomLeft;

    const bool isFirst = index == row.FirstIndex, isLast = index == row.LastIndex;
    const double half = row.Inner / 2.0;
    TTabSelectorStyle style = FStyle;
    if (style == tsAltNormalLeft) style = isLast ? tsHybridLeft : tsNormal;
    if (style == tsAltNormalRight) style = index == 0 ? tsHybridRight : tsNormal;

    TShape shape;
    TBtnCorners& corners = shape.Corners;
    // Depends on the order of TTabSelectorStyle: the styles with sloping sides must stay at
    // tsItalic or after it.
    shape.IsSlanted = style >= tsItalic;
    switch (style) {
        case tsRoundEnds:
            if (index == 0) corners[TopLeft] = corners[BottomLeft] = BC_Rounded_Rel_Light;
            if (isLast) corners[TopRight] = corners[BottomRight] = BC_Rounded_Rel_Light;
            break;
        case tsItalic:
        case tsAltItalic: {
            const TBtnCornerStyle end = style == tsAltItalic ? BC_AltSkew_H : BC_Skew_H;
            const TBtnCornerStyle joint = BtnGap < Metrics().Scale(5) ? BC_SharpSkew_H : end;
            // With Inner 20, half is 10 and slant 7: the first tab, straight on its left, gains 7
            // and the others 14. At LineWidthF 1 the overlap is 10 - 1.33 less almost a half,
            // which Round turns into 8, so in effect it is rounded down.
            const double slant = half * 0.6 + 1;
            if (!isFirst) corners[size_t(baseLeft)] = joint;
            corners[size_t(freeRight)] = isLast ? end : joint;
            shape.Width = Round(isFirst ? slant : 2 * slant);
            if (!isLast)
                shape.Overlap = std::max(Round(half - 4 / 3.0 * Metrics().LineWidthF - 0.49999999999999994), 0);
            break;
        }
        case tsClassic:
        case tsClassicClipped:
        case tsAltClassic: {
            const TBtnCornerStyle slant = style == tsAltClassic ? BC_AltSkew_H : BC_Skew_H;
            const bool isClipped = style == tsClassicClipped;
            if (!isClipped || index != 0) corners[size_t(freeLeft)] = slant;
            if (!isClipped || !isLast) corners[size_t(freeRight)] = slant;
            shape.Width = Round(row.Inner * 2 / 3.0) + 2;
            break;
        }
        case tsHybridLeft:
        case tsHybrid2Left:
            corners[size_t(freeRight)] = BC_AltSkew_H;
            if (style == tsHybridLeft) corners[size_t(freeLeft)] = BC_Rounded_Medium;
            shape.Width = Round(row.Inner / 2 * 0.6) + 1;
            break;
        case tsHybridRight:
        case tsHybrid2Right:
            corners[size_t(freeLeft)] = BC_Skew_H;
            if (style == tsHybridRight) corners[size_t(freeRight)] = BC_Rounded_Medium;
            shape.Width = Round(row.Inner / 2 * 0.6) + 1;
            break;
        case tsArrow:
        case tsArrowEndless:
            // The point of one tab lies in the notch of the next, which begins earlier by the
            // depth of the point. With Inner 40 a middle tab gains 7 for the notch and 5 for the
            // point, and overlaps by 5.
            if (!isFirst) {
                corners[TopLeft] = corners[BottomLeft] = BC_Arrow_In_H;
                shape.Width += Round(half * 0.371);
            }
            if (!isLast || style == tsArrowEndless) {
                corners[TopRight] = corners[BottomRight] = BC_Arrow_Out_H;
                shape.Overlap = Round(half * 0.25);
                shape.Width += shape.Overlap;
            }
            break;
        default:
            break;
    }
    return shape;
}

TQuickCustomTabSelector::TRow TQuickCustomTabSelector::MeasureRow() {
    const bool isVector = IsVectorFrame(FBtnStyle);
    const int line = Metrics().LineWidth;
    TRow row;
    row.Height = ClientHeight() + (FOptions.Has(tsConnectToPanel) ? line : 0);
    // With BtnGap 0, a border width of 1 and a line of 2 pixels, vector tabs get gap -2, so their
    // borders coincide instead of standing side by side.
    row.Gap = BtnGap + (isVector ? -BorderStyleWidth(BtnBorderStyle) * line : 1);
    for (int i = 0; TQuickBtn* const tab = GetTab(i); i++) {
        if (!tab->Visible()) continue;
        if (row.Tabs.empty()) row.FirstIndex = i;
        row.LastIndex = i;
        row.Tabs.push_back({tab, {}, 0});
    }
    int widest = 0;
    // A second pass, because ShapeOf asks for FirstIndex and LastIndex, which are known only when
    // the first is through. It also reads row.Inner, which is set here for each tab from its own
    // border.
    for (TRow::TTab& tab : row.Tabs) {
        const int border = BorderExWidth(tab.Button->BorderStyleEx());
        row.Inner = std::max(row.Height - 2 * border, 0);
        // A place in Tabs isn't the tab's index once one is hidden: with tab 1 hidden, Tabs[1] is
        // tab 2.
        int index = row.FirstIndex;
        while (GetTab(index) != tab.Button) ++index;
        tab.Shape = ShapeOf(row, index);
        const int natural = MeasureCaptionWidth(*tab.Button) + 2 * border * (isVector ? line : 1) + FTextSpacing +
                            (FStyle == tsAltItalic);
        // A short caption still gets three quarters of the height, 18 for 24, to which the shape's
        // own part is added.
        tab.Width = std::max(natural, row.Height * 3 / 4) + tab.Shape.Width;
        widest = std::max(widest, tab.Width);
    }
    if (FOptions.Has(tsFixedWidth))
        for (TRow::TTab& tab : row.Tabs) tab.Width = widest;
    return row;
}

void TQuickCustomTabSelector::FillWidth(TRow& row) {
    const int total = row.Width(), count = int(row.Tabs.size());
    // A positive FMaxWidth only narrows tabs that exceed it; without one the tabs grow or shrink
    // to the client width.
    const int extra = FMaxWidth > 0 ? std::min(0, FMaxWidth - total) : ClientWidth() - total;
    for (int i = 0; i < count; i++) {
        int& width = row.Tabs[size_t(i)].Width;
        // The differences of the rounded shares add up to extra exactly: 10 over 3 tabs gives 3, 3
        // and 4. The lower limit of 1 can make the row wider than asked for.
        width = std::max(width + extra * (i + 1) / count - extra * i / count, 1);
    }
}

void TQuickCustomTabSelector::PlaceTabs(const TRow& row) {
    int x = 0;
    for (const TRow::TTab& tab : row.Tabs) {
        tab.Button->SetCorners(tab.Shape.Corners);
        // Slanted tabs overlap as rectangles, so a click near the joint has to be tested against
        // the real shape to reach the right tab.
        tab.Button->SetPreciseHitTest(tab.Shape.IsSlanted && !FOptions.Has(tsRoughHitTest));
        tab.Button->SetBounds(x, 0, tab.Width, row.Height);
        x += tab.Width + row.Gap - tab.Shape.Overlap;
    }
}

void TQuickCustomTabSelector::Arrange() {
    TRow row = MeasureRow();
    if (row.Tabs.empty()) return;
    const bool fills = FOptions.Has(tsFillWidth);
    if (fills) FillWidth(row);
    PlaceTabs(row);
    for (int i = 0; TQuickBtn* const tab = GetTab(i); i++) SetTabState(*tab, i == GetTabIndex());
    Restack();
    const TWeakRef self(this);
    if (OnArrange) OnArrange(this);
    // The handler may have destroyed the control. When the tabs fill the client width, the control
    // keeps its width, since theirs were just derived from it.
    if (!self || (fills && FMaxWidth < 1)) return;
    if (Align() != alNone && Align() != alLeft && Align() != alRight && Align() != alCustom) return;
    SetBoundsNoAnchor(this, Left(), Top(), row.Width() + 2 * BorderStyleWidth(BorderStyle()), Height());
}

// ---- Input

void TQuickCustomTabSelector::TabClick(TObject* sender) {
    if (!FOptions.Has(tsStayDown) || FOptions.Has(tsActiveUp)) static_cast<TQuickBtn*>(sender)->SetDown(false);
}

bool TQuickCustomTabSelector::DoMouseWheel(TShiftState, int wheelDelta, TPoint) {
    if (const int notch = WheelNotch(this, wheelDelta)) StepTab(-notch);
    return true;
}

void TQuickCustomTabSelector::Dispatch(TMessage& message) {
    if (message.Msg == WM_NCHITTEST) {  // beside the tabs lies the parent
        const TPoint p = ScreenToClient({message.X(), message.Y()});
        message.Result = ControlAtPos(p, true) ? HTCLIENT : HTTRANSPARENT;
        return;
    }
    const TWeakRef self(this);
    TQuickBorderedControl::Dispatch(message);
    if (self && message.Msg == WM_SIZE && !IsLoading()) Arrange();
}

// ---- TQuickTabSelector

void TQuickTabSelector::SetTabs(std::vector<String> tabs) {
    FTabs = std::move(tabs);
    Rebuild();
}

void TQuickTabSelector::SetBtnStyle(TBtnFrameStyle value) {
    if (value == BtnStyle()) return;
    TQuickCustomTabSelector::SetBtnStyle(value);
    Rebuild();
}

void TQuickTabSelector::Loaded() {
    TQuickCustomTabSelector::Loaded();
    Rebuild();  // the settings may have come after the tabs
}

void TQuickTabSelector::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    TQuickCustomTabSelector::Dispatch(message);
    if (self && message.Msg == CM_FONTCHANGED && !IsLoading()) Rebuild();
}

TQuickBtn* TQuickTabSelector::GetTab(int index) const {
    return index >= 0 && size_t(index) < Buttons.size() ? Buttons[size_t(index)] : nullptr;
}

void TQuickTabSelector::SetTabIndex(int value) {
    if (value == FTabIndex) return;
    TQuickBtn* const old = GetTab(FTabIndex);
    // Stored before the states are set, since Restack asks GetTabIndex which tab belongs on top. A
    // value without a tab, such as -1, leaves none selected.
    FTabIndex = value;
    if (old) SetTabState(*old, false);
    if (TQuickBtn* const tab = GetTab(value)) SetTabState(*tab, true);
    Restack();
    if (OnChange && !IsLoading()) OnChange(this);
}

void TQuickTabSelector::StepTab(int delta) {
    const int count = int(FTabs.size());
    // The remainder of a negative number is negative or zero in C++, hence the second one: of 3
    // tabs, 0 - 1 gives -1, then 2.
    if (count > 0) SetTabIndex(((FTabIndex + delta) % count + count) % count);
}

void TQuickTabSelector::TabClick(TObject* sender) {
    const auto found = std::find(Buttons.begin(), Buttons.end(), sender);
    if (found == Buttons.end()) return;
    SetTabState(**found, false);  // a press on the selected tab leaves it as it is
    const int index = int(found - Buttons.begin());
    if (index == FTabIndex)
        SetTabState(**found, true);
    else
        SetTabIndex(index);
}

void TQuickTabSelector::Rebuild() {
    if (IsDestroying()) return;
    // Buttons is emptied before the first Free, so GetTab can't return a button that is already
    // gone.
    for (TQuickBtn* const tab : std::exchange(Buttons, {})) tab->Free();
    for (const String& caption : FTabs) Buttons.push_back(CreateTab(caption));
    // An index past the end moves to the last tab, and -1 stays as no selection. During loading
    // the index is kept, as it may come before the tabs it refers to.
    if (!IsLoading()) FTabIndex = std::clamp(FTabIndex, -1, int(FTabs.size()) - 1);
    Arrange();
}

TQuickBtn* TQuickTabSelector::CreateTab(const String& caption) {
    auto* const tab = Create<TQuickBtn>(this);
    const TTabSelectorOptions options = Options();
    tab->SetQuickFont(QuickFont());
    tab->SetQuickFlags(tab->QuickFlags() | qfDesignHit);
    tab->SetBounds(-1000, 0, 32, ClientHeight());  // until it is arranged
    tab->SetParent(this);
    tab->SetStyle(BtnStyle());
    tab->SetCaption(caption);
    TTransBtnOptions btn = tab->Options() + TTransBtnOptions{tbDirectClick, tbNoLostFocus};
    btn.Put(tbNoRelease, !options.Has(tsActiveUp));
    btn.Put(tbShowPressed, options.Has(tsShowPressed));
    btn.Put(tbBorder, BtnBorderStyle != bsNone);
    tab->SetOptions(btn);
    tab->SetStayDown(options.Has(tsStayDown));
    tab->SetBorderStyle(BtnBorderStyle);
    const bool isAligned = options.Has(tsLeftAlign) || options.Has(tsRightAlign);
    // MeasureRow adds the text spacing to the caption width. Half of it at the aligned side, 8 of
    // 16, leaves the other half at the far side.
    tab->SetSpacing(isAligned ? TextSpacing() / 2 : 0);
    if (isAligned) tab->SetTextAlign(options.Has(tsLeftAlign) ? ttaLeft : ttaRight);
    tab->OnClick = Bind<&TQuickTabSelector::TabClick>(this);
    tab->OnMouseMove = OnMouseMove;
    return tab;
}
