// The scroll bars of panels.
#include <algorithm>
#include <climits>
#include <utility>

#include "controls/Shades.h"
#include "controls/VectorPanel.h"
#include "core/Rects.h"
#include "core/WinTools.h"

constexpr int FlingTime = 1500, GlideTime = 350, LineStep = 32;
constexpr int ThinnestBar = 4;

void TQuickScrollBoxScroller::Init() {
    TNumBar::Init();
    Touch().ParentTabletOptions = false;
    Touch().TabletOptions = {toTouchUIForceOff, toFlickFallbackKeys};
}

void TQuickScrollBoxScroller::Dispatch(TMessage& message) {
    // The message ends here, so that neither the base class nor its default handling answers it.
    if (message.Msg != WM_CONTEXTMENU) TNumBar::Dispatch(message);
}

// ---- Their look
void TVectorPanel::SetScrollerSizes(int horizontal, int vertical) {
    // In all these pairs index 0 is the horizontal bar and 1 the vertical one.
    FScrollerSize[0] = horizontal;
    FScrollerSize[1] = vertical;
    LayoutScrollers();
    ApplyScrollerLook();
}

void TVectorPanel::SetScrollerColor(TColor color) {
    if (color == FScrollerColor) return;
    FScrollerColor = color;
    ApplyScrollerLook();
}

void TVectorPanel::SetScrollerBtnStyle(TBtnFrameStyle style) {
    if (style == FScrollerBtnStyle) return;
    FScrollerBtnStyle = style;
    ApplyScrollerLook();
    // The button style decides whether the bars overlap the border, so their places must be worked
    // out again.
    LayoutScrollers();
}

void TVectorPanel::SetScrollerStyle(TQuickScrollerStyle style) {
    if (style == FScrollerStyle) return;
    FScrollerStyle = style;
    ApplyScrollerLook();
    LayoutScrollers();
}

void TVectorPanel::ApplyScrollerLook() {
    for (const int i : {0, 1}) ApplyScrollerLook(i);
}

void TVectorPanel::ApplyScrollerLook(int index) {
    TQuickScrollBoxScroller* const bar = Scrollers[index];
    if (!bar) return;
    const int other = FScrollerSize[1 - index];
    // Arrows are as long as the crossing bar is thick, but at least ThinnestBar. Sizes of 16 and 2
    // give the horizontal bar arrows of 4; with 16 and 0 it falls back on its own 16.
    bar->SetArrowsWidth(other > 0 ? std::max(other, ThinnestBar) : FScrollerSize[index]);
    bar->SetBtnStyle(FScrollerBtnStyle);
    bar->SetStyle(FScrollerStyle);
    TNumBarOptions options = bar->Options();
    options.Put(nbNotPressed, FScrollerBtnStyle == FS_GolFlat2);
    bar->SetOptions(options);
    const TColor color = ColorToRGB(FScrollerColor);
    bar->SetColor(FScrollerBtnStyle == FS_GolFlat2 ? ShadeByLuma(color, 192) : color);
}

// Styles not listed here count as see-through: content then extends below the bars, and
// ScrollerChanged must repaint them. A new opaque style has to be added.
bool TVectorPanel::HasOpaqueScrollers() const {
    return FScrollerStyle == ssDefault || FScrollerStyle == ssSimpleOpaque || FScrollerStyle == ssSoberOpaque;
}

// ---- When there are any
void TVectorPanel::SetScrollMax(int index, int value) {
    // A negative value means that there is no bar, while from 0 on the bar exists, though perhaps
    // hidden. AlignControls calls this at each alignment with automatic extents, so an unchanged
    // value must end here.
    if (value == FMax[index]) return;
    FMax[index] = value;
    TQuickScrollBoxScroller*& bar = Scrollers[index];
    if (value < 0 && bar) {
        // Scrolling calls back into the panel and may run foreign code that frees the panel or the
        // bar, so both are checked before going on.
        const TWeakRef self(this);
        bar->ScrollTo(0, true, 0);  // the content goes back to its place
        if (!self || !bar) return;
        bar->StopSmoothing(false);
        // The slot is emptied before the bar is freed, so that code running meanwhile finds no
        // dying bar.
        std::exchange(bar, nullptr)->Free();
    } else if (value >= 0) {
        if (bar)
            bar->SetMinMax(0, value);
        else
            CreateScroller(index);
    }
    LayoutScrollers();
    // LayoutScrollers leaves early without a window handle, so the links are renewed here too;
    // otherwise the remaining bar could keep a link to the freed one.
    LinkScrollers();
}

void TVectorPanel::CreateScroller(int index) {
    DisableAlign();  // without children, aligning removes the bar again
    auto* const bar = Scrollers[index] = Create<TQuickScrollBoxScroller>(this);
    bar->ControlStyle += csNoDesignVisible;
    bar->SetNoScroll(true);
    bar->SetOptions(bar->Options() - nbHideArrows + nb1To1KnobWidth);
    bar->SetSmoothingTime(GlideTime);
    bar->MoveSpeed = 2;
    if (Transparent()) bar->SetTransparentSolid(true);
    bar->Hide();  // until it is laid out
    bar->SetParent(this);
    SetControlDispMetrics(bar, Metrics());
    bar->BringToFront();
    bar->SetOrientation(index ? trVertical : trHorizontal);
    bar->SetMinMax(0, FMax[index]);
    // Takes up a position that SetScrollPos stored during loading. OnChange is still unbound, so
    // this doesn't report back to the panel.
    bar->ScrollTo(FPos[index], false, 0);
    ApplyScrollerLook(index);
    bar->OnChange = Bind<&TVectorPanel::ScrollerMoved>(this);
    EnableAlign();
}

void TVectorPanel::LinkScrollers() {
    for (const int i : {0, 1}) {
        TQuickScrollBoxScroller* const other = Scrollers[1 - i];
        // A hidden bar is no partner, so this must run again whenever visibility changes.
        if (Scrollers[i]) Scrollers[i]->LinkedScroller = other && other->Visible() ? other : nullptr;
    }
}

bool TVectorPanel::CanScroll(int index) const {
    return Scrollers[index] && Scrollers[index]->MoveMin() < Scrollers[index]->MoveMax();
}

// ---- Where they are
void TVectorPanel::LayoutScrollers() {
    if (!HandleAllocated()) return;
    TQuickScrollBoxScroller *const hor = Scrollers[0], *const ver = Scrollers[1];
    const bool isReversed = ScrollOptions.Has(sbReversedPosition);
    const bool isFramed = FScrollerBtnStyle != FS_VectorTransparent && FScrollerBtnStyle != FS_Transparent;
    const int overlap = isFramed && FBorderStyle != bsNone ? Metrics().LineWidth : 0;  // framed arrows cover the border
    const TRect client = GetClientRect();
    const int band = FCaptionRect.Bottom;
    TRect r = client;
    InflateRectBy(r, overlap);

    // The horizontal bar can't be thicker than the room below the caption: with a height of 30, a
    // caption of 24 and a size of 16 it gets 6.
    const int thickness[] = {std::clamp(Height() - band, 0, std::max(FScrollerSize[0], ThinnestBar)),
                             std::max(FScrollerSize[1], ThinnestBar)};
    const int top = FCaptionRect.Height() > 0 ? band : r.Top;
    TRect bounds[2];
    int range[2] = {};
    // Each bar takes room from the other axis, so that a second round may be needed.
    int visibleWidth = client.Width();
    // Take a client area of 200 by 100, content of 190 by 300 and bars of 16, without caption or
    // overlap. In round one the width fits, but the vertical bar leaves only 184. In round two the
    // horizontal range is 6, so that bar shows too, and the vertical range grows from 200 to 216.
    for (int round = 0; round < 2; ++round) {
        if (hor) {
            const int y = isReversed ? top : r.Bottom - thickness[0];
            bounds[0] = {r.Left, y, r.Right, y + thickness[0]};
            range[0] = FMax[0] - visibleWidth;
        }
        const bool showsHor = hor && range[0] > 0 && FScrollerSize[0] > 0;
        if (ver) {
            const int x = isReversed ? r.Left : r.Right - thickness[1];
            // In the reversed layout the horizontal bar is on top, so the vertical one starts at
            // its lower edge.
            const int from = isReversed && showsHor ? bounds[0].Bottom - overlap : top;
            const int bottom = showsHor && !isReversed ? bounds[0].Top : client.Bottom;
            bounds[1] = {x, from, x + thickness[1], bottom + overlap};
            // The vertical extent counts from the panel's top edge, caption included, so it is
            // compared with a bottom coordinate and not with a height.
            range[1] = FMax[1] - (isReversed && showsHor ? client.Bottom - thickness[0] : bottom);
        }
        // A vertical bar that won't show takes no width, so the first round already holds.
        if (range[1] <= 0 || FScrollerSize[1] <= 0) break;
        visibleWidth = isReversed ? client.Width() - thickness[1] : bounds[1].Left;
    }
    // Configuring a bar calls OnAdjustScroller, whose handler may free the panel.
    const TWeakRef self(this);
    for (int i = 0; i < 2 && self; ++i)
        if (Scrollers[i]) ConfigureScroller(i, bounds[i], std::max(range[i], 0));
    if (!self) return;
    // Only now is it settled which bars are visible.
    LinkScrollers();
    if (!ScrollOptions.Has(sbAutoPadding)) return;
    const auto taken = [](const TControl* bar, int size) { return bar && bar->Visible() ? size : 0; };
    TRect padding = Padding();
    // A hidden bar gives its padding back, as its share becomes 0. The side that the layout
    // doesn't use keeps its value.
    if (ver) (isReversed ? padding.Left : padding.Right) = taken(ver, thickness[1]);
    if (hor && isReversed) padding.Top = band + taken(hor, thickness[0]);
    if (hor && !isReversed) padding.Bottom = taken(hor, thickness[0]);
    SetPadding(padding);
}

void TVectorPanel::ConfigureScroller(int index, const TRect& bounds, int range) {
    TQuickScrollBoxScroller& bar = *Scrollers[index];
    const TWeakRef self(this);
    const int length = index ? bounds.Height() : bounds.Width(), size = FScrollerSize[index];
    const bool pages = ScrollOptions.Has(sbPages), isElastic = ScrollOptions.Has(sbElastic);
    TNumBarOptions options = bar.Options();
    options.Put(nbElastic, isElastic);
    options.Put(nbAutoElastic, isElastic);
    options.Put(nbPages, pages);
    // The endless option is touched only while paging; otherwise the bar keeps what it has.
    if (pages) options.Put(nbEndless, ScrollOptions.Has(sbEndless));
    bar.SetOptions(options);
    bar.SetMinMax(0, range);
    bar.SetBoundsRect(bounds);
    // Hides a bar that has nothing to scroll, no size, or too little length: at size 16 a length
    // of 24 is hidden and 25 is shown.
    bar.SetVisible(range >= 1 && size >= 1 && length > 1.5 * size);
    bar.SetInertiaTime(ScrollOptions.Has(sbInertia) ? FlingTime : 0);
    if (!self) return;
    if (pages) {
        bar.SetLineSize(bar.ClientWidth());
        bar.SetPageSize(bar.ClientWidth());
    } else {
        // Both arrows must fit into the bar, so each gets at most half its length: size 16 and
        // length 26 give 13. This replaces the width from ApplyScrollerLook.
        bar.SetArrowsWidth(std::min(std::max(size, ThinnestBar), length / 2));
        bar.SetLineSize(LineStep);
        bar.SetPageSize(4 * LineStep);
    }
    // Called last and at each layout, so that a handler can override the settings made above, and
    // they aren't lost at the next resize.
    if (OnAdjustScroller) OnAdjustScroller(this, &bar);
}

void TVectorPanel::Resize() {
    LayoutScrollers();
    UpdateCaptionRect();
    TExtraQuickCustomControl::Resize();
}

// ---- Areas
TRect TVectorPanel::GetContentRect() {
    return HasOpaqueScrollers() ? GetViewRect() : TRect{0, FCaptionRect.Bottom, Width(), Height()};
}

// The part that no visible bar covers, in panel coordinates. It is read from the bars' present
// bounds, so it holds only once they have been laid out.
TRect TVectorPanel::GetViewRect() {
    TRect r = {0, FCaptionRect.Bottom, Width(), Height()};
    const bool isReversed = ScrollOptions.Has(sbReversedPosition);
    if (const TControl* const bar = Scrollers[0]; bar && bar->Visible())
        isReversed ? r.Top = bar->Top() + bar->Height() : r.Bottom = bar->Top();
    if (const TControl* const bar = Scrollers[1]; bar && bar->Visible())
        isReversed ? r.Left = bar->Left() + bar->Width() : r.Right = bar->Left();
    return r;
}

void TVectorPanel::InvalidateContent() {
    if (!HandleAllocated()) return;
    const TRect r = GetContentRect();
    InvalidateOutside(&r);
}

// ---- Scrolling
void TVectorPanel::SetScrollPos(int index, int value) {
    // While loading there may be no bar yet, so the position waits in FPos until CreateScroller
    // applies it.
    if (IsLoading() && !Scrollers[index]) FPos[index] = value;
    ScrollToClamped(index, value, stSmooth);
}

void TVectorPanel::ScrollToClamped(int index, int value, int flags) {
    TQuickScrollBoxScroller* const bar = Scrollers[index];
    if (!bar) return;
    // During loading the content jumps to its place without any motion.
    if (IsLoading()) flags &= ~(stSmooth | stFling | stRelease);
    // The inner max keeps the upper limit from falling below the lower one, which std::clamp
    // doesn't allow.
    bar->ScrollTo(std::clamp(value, bar->Min(), std::max(bar->Min(), bar->Max())), true, flags);
}

void TVectorPanel::ScrollIntoView(const TRect& rect) {
    if (!HandleAllocated()) return;
    const TRect view = GetViewRect();
    // Start and end are content coordinates, independent of scrolling. With a view of 0 to 100 at
    // position 50, an item from 140 to 170 ends beyond 150, so the target is 70, which just shows
    // its end. For an item longer than the view the smaller target wins, which shows its start.
    const auto follow = [this](int index, int start, int end, int viewStart, int viewEnd) {
        if (!CanScroll(index)) return;
        const int position = Scrollers[index]->Position();
        if (start < viewStart + position)
            ScrollToClamped(index, start - viewStart, stSmooth | stClip);
        else if (end > viewEnd + position)
            ScrollToClamped(index, std::min(start - viewStart, end - viewEnd), stSmooth | stClip);
    };
    const TWeakRef self(this);
    follow(0, rect.Left, rect.Right, view.Left, view.Right);
    if (self) follow(1, rect.Top, rect.Bottom, view.Top, view.Bottom);
}

bool TVectorPanel::HasForeignChildren() const {
    // The bars are children too, so only a count beyond theirs means other controls.
    return ControlCount() > int(Scrollers[0] != nullptr) + int(Scrollers[1] != nullptr);
}

void TVectorPanel::ScrollerChanged(TNumBar* scroller) {
    const int index = scroller == Scrollers[1];
    // Positive when the content moves right or down: going from 50 to 70 gives -20, so the pixels
    // shift by -20 and FPos becomes 70.
    const int moved = FPos[index] - scroller->GetShownPosition();
    if (moved == 0) return;
    FPos[index] -= moved;
    const int dx = index ? 0 : moved, dy = index ? moved : 0;
    const bool movesChildren = ScrollOptions.Has(sbScrollChildren);
    // Shifting pixels would drag along the images of children that stay where they are, so in that
    // case the area is painted anew.
    const bool paintsAnew = ScrollOptions.Has(sbInvalidate) || (!movesChildren && HasForeignChildren());
    // Transparent bars lie above the content, whose pixels below them can't be moved.
    const bool avoidsBars = !paintsAnew && !HasOpaqueScrollers();
    ScrollControlArea(this, avoidsBars ? GetViewRect() : GetContentRect(), dx, dy,
                      sfKeepUpdates | (paintsAnew ? sfInvalidate : 0));
    // What shows through the bars has changed, although their own area was left out of the shift.
    if (avoidsBars)
        for (auto* const bar : Scrollers)
            if (bar) bar->Invalidate();
    if (movesChildren) ScrollChildren(this, dx, dy, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    NudgeCursor();
}

void TVectorPanel::StopMotion() {
    if (!ScrollOptions.Has(sbInertia)) return;
    const TWeakRef self(this);
    for (int i = 0; i < 2 && self; ++i)
        if (Scrollers[i]) Scrollers[i]->StopInertia();
}

bool TVectorPanel::DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) {
    const TWeakRef self(this);
    if (TExtraQuickCustomControl::DoMouseWheel(shift, wheelDelta, screenPos)) return true;
    // Without any extent the wheel is reported as unused. The base class may have freed the panel,
    // hence the first test.
    if (!self || (FMax[0] < 0 && FMax[1] < 0)) return false;
    const bool isSideways = shift.Has(ssAlt) || shift.Has(ssDouble);
    const auto turns = [this](int i) { return Scrollers[i] && Scrollers[i]->Max() > 0; };
    // The wheel turns the vertical bar if that has a range, else the horizontal one, which Alt
    // also selects.
    if (const int index = turns(1) && !isSideways; turns(index))
        Scrollers[index]->DoMouseWheel(shift, wheelDelta, screenPos);
    return true;
}

// ---- Panning
bool TVectorPanel::StartPan(TControl* source, TMouseButton button, TShiftState shift, int x, int y) {
    if (IsPanning || button == mbLeft || button == mbRight || (!CanScroll(0) && !CanScroll(1))) return false;
    // The remaining buttons don't pan but are handed to a bar, the vertical one unless Alt is held
    // or it can't scroll.
    if (button != mbMiddle) {
        const int index = CanScroll(1) && !shift.Has(ssAlt);
        if (!CanScroll(index)) return false;
        HandOverMouseButton(source, Scrollers[index], button, shift, x, y);
        return true;
    }
    StopMotion();
    const TPoint p = TranslateControlPoint(this, source, {x, y});
    IsPanning = true;
    // Pointer plus scroll position, so that the anchor minus a later pointer gives the new
    // position: at position 50 and pointer 30 it is 80, and moving the pointer to 10 yields 70.
    PanAnchor = {p.X + FPos[0], p.Y + FPos[1]};
    SetQuickCapture(this);
    ShowOwnCursor(!CanScroll(1) ? crSizeWE : !CanScroll(0) ? crSizeNS : crSizeAll);
    return true;
}

void TVectorPanel::EndPan() {
    // Cleared first, so that code run by the calls below finds the pan already over.
    IsPanning = false;
    const TWeakRef self(this);
    for (int i = 0; i < 2 && self; ++i)
        if (CanScroll(i)) Scrollers[i]->Release();
    if (!self) return;
    ReleaseQuickCapture(this);
    ShowOwnCursor(UserCursor);
}

// ---- The children's extent
void TVectorPanel::AlignControls(TControl* control, TRect& rect) {
    TExtraQuickCustomControl::AlignControls(control, rect);
    if (IsLoading()) return;
    const bool isAuto[] = {ScrollOptions.Has(sbAutoHMax), ScrollOptions.Has(sbAutoVMax)};
    if (!isAuto[0] && !isAuto[1]) return;
    const TRect children = GetChildrenBounds(true);
    // INT_MAX as the left bound marks a panel without children; the extent then becomes -1, which
    // removes the bar.
    const bool isEmpty = children.Left == INT_MAX;
    // The children's bounds are those after scrolling, so the position is added back: a right edge
    // of 180 at position 40 with padding 16 gives 236, wherever the content stands.
    const int size[] = {children.Right + FPos[0] + Padding().Right, children.Bottom + FPos[1] + Padding().Bottom};
    for (const int i : {0, 1})
        if (isAuto[i]) SetScrollMax(i, isEmpty ? -1 : size[i]);
}

bool TVectorPanel::CanAutoSize(int&, int& height) {
    const TRect children = GetChildrenBounds(true);
    // Only an open panel with children that doesn't fill its parent follows their height.
    // Otherwise the present height stays, and the width is never changed here.
    const bool fits = CollapseFactor == 0 && Align() != alClient && children.Left != INT_MAX;
    height = fits ? children.Bottom : Height();
    return true;
}

// ---- Scale
void TVectorPanel::ChangeScale(int m, int d) {
    const float folded = CollapseFactor;
    FoldTo(0);  // what gets scaled are the measures of the open panel
    if (m != d) {
        // Shifted children go back to their unscrolled places before the base class scales them.
        if (ScrollOptions.Has(sbScrollChildren))
            for (auto* const bar : Scrollers)
                if (bar) {
                    bar->ScrollTo(0, true, 0);
                    bar->StopSmoothing(false);
                }
        for (const int i : {0, 1}) {
            FScrollerSize[i] = FScrollerSize[i] * m / d;
            // A negative extent is a mark for no bar and not a measure, so it isn't scaled.
            if (FMax[i] < 0) continue;
            // Worked out before SetScrollMax, whose new layout may already move the bar.
            const int position = FPos[i] * m / d;
            SetScrollMax(i, FMax[i] * m / d);
            SetScrollPos(i, position);
        }
        FTextLeft = FTextLeft * m / d;
        CaptionHeight = CaptionHeight * m / d;
    }
    TExtraQuickCustomControl::ChangeScale(m, d);
    UpdatePaintOutset();
    FCaptionRect.Bottom = -1;
    UpdateCaptionRect();
    // Folds the panel again as far as it was on entry, now with the scaled measures.
    FoldTo(folded);
}
