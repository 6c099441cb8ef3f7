// Where a form with a frame of its own may go and how large it gets: hit test, snapping, grid, and what stays in sight.
#include <algorithm>

#include "core/Rects.h"
#include "core/WinTools.h"
#include "ui/forms/CustomForms.h"

// What an edge of WMSZ_LEFT ... moves
static bool MovesLeft(int edge) {
    return edge == WMSZ_LEFT || edge == WMSZ_TOPLEFT || edge == WMSZ_BOTTOMLEFT;
}
static bool MovesRight(int edge) {
    return edge == WMSZ_RIGHT || edge == WMSZ_TOPRIGHT || edge == WMSZ_BOTTOMRIGHT;
}
static bool MovesTop(int edge) {
    return edge == WMSZ_TOP || edge == WMSZ_TOPLEFT || edge == WMSZ_TOPRIGHT;
}
static bool MovesBottom(int edge) {
    return edge == WMSZ_BOTTOM || edge == WMSZ_BOTTOMLEFT || edge == WMSZ_BOTTOMRIGHT;
}

// ---- Hit test

int TCustomWPForm::FrameHitTest(TPoint screenPos) {
    if (!UseNormalBorder || Align() != alNone) return HTCLIENT;
    const TPoint client = ScreenToClient(screenPos);
    const TPoint p = {client.X + FNCBorder.Left, client.Y + FNCBorder.Top};
    const bool fixedWidth = FMinMax.Left == FMinMax.Right, fixedHeight = FMinMax.Top == FMinMax.Bottom;
    constexpr int longestCorner = 13;

    const int row = fixedHeight                          ? HTCLIENT
                    : p.Y < FNCBorder.Top                ? HTTOP
                    : p.Y >= Height() - FNCBorder.Bottom ? HTBOTTOM
                                                         : HTCLIENT;
    if (fixedWidth) return row;
    if (row != HTCLIENT) {
        const int corner = std::min(Width() / 3, longestCorner);
        if (p.X < corner) return row + 1;
        return p.X >= Width() - FNCBorder.Right + FNCBorder.Left - corner ? row + 2 : row;
    }
    const int column = p.X < FNCBorder.Left ? HTLEFT : p.X >= Width() - FNCBorder.Right ? HTRIGHT : HTCLIENT;
    if (column == HTCLIENT || fixedHeight) return column;
    const int corner = std::min(Height() / 3, longestCorner);
    if (p.Y < corner) return column + 3;
    return p.Y >= Height() - FNCBorder.Bottom + FNCBorder.Top - corner ? column + 6 : column;
}

// ---- Snapping

void TCustomWPForm::SnapPosition(TPoint& position) {
    TRect r = {position.X, position.Y, position.X + Width(), position.Y + Height()};
    SnapBounds(0, r);
    position = {r.Left, r.Top};
}

void TCustomWPForm::SnapBounds(int edge, TRect& r) {
    if (edge) {
        int width = r.Width(), height = r.Height();
        CanResize(width, height);
        (MovesLeft(edge) ? r.Left : r.Right) = MovesLeft(edge) ? r.Right - width : r.Left + width;
        (MovesTop(edge) ? r.Top : r.Bottom) = MovesTop(edge) ? r.Bottom - height : r.Top + height;
    }
    if (ScreenSnap && GetKeyState(VK_MENU) >= 0) SnapToNeighbours(edge, r);
    if (edge) SnapToGrid(edge, r);
}

void TCustomWPForm::SnapToNeighbours(int edge, TRect& r) {
    constexpr int farAway = 0x3FFFFFFF;
    TRect snapped = r;
    if (edge) {  // an edge that stays mustn't attract anything
        if (!MovesLeft(edge)) snapped.Left = -farAway;
        if (!MovesRight(edge)) snapped.Right = farAway;
        if (!MovesTop(edge)) snapped.Top = -farAway;
        if (!MovesBottom(edge)) snapped.Bottom = farAway;
    }
    const TRect probe = snapped;
    int dx = SnapBuffer, dy = SnapBuffer;
    for (TComponent* component : Application->Components()) {
        const auto* form = dynamic_cast<TCustomWPForm*>(component);
        if (form && form != this && form->Visible() && form->Parent() == Parent() && !form->GetMaximized() &&
            form->ScreenSnap)
            SnapRectTo(snapped, probe, form->BoundsRect(), dx, dy);
    }
    const TRect a = Parent() ? TRect{0, 0, Parent()->Width(), Parent()->Height()}
                             : Screen->MonitorFromWindow(Handle()).WorkareaRect;
    for (const TRect& outside : {TRect{-farAway, a.Top, a.Left, a.Bottom}, TRect{a.Left, -farAway, a.Right, a.Top},
                                 TRect{a.Right, a.Top, farAway, a.Bottom}, TRect{a.Left, a.Bottom, a.Right, farAway}})
        SnapRectTo(snapped, probe, outside, dx, dy);

    if (!edge) {
        r = snapped;
        return;
    }
    if (FSizingSnap.X <= 1) {
        if (MovesLeft(edge)) r.Left = snapped.Left;
        if (MovesRight(edge)) r.Right = snapped.Right;
    }
    if (FSizingSnap.Y <= 1) {
        if (MovesTop(edge)) r.Top = snapped.Top;
        if (MovesBottom(edge)) r.Bottom = snapped.Bottom;
    }
}

// The nearest step of the grid between the limits, frame included.
static int NearestStep(int length, int least, int most, int grid) {
    int extra = length - least + grid / 2;
    extra -= extra % grid;
    return least + std::max(std::min(extra, (most - least) / grid * grid), 0);
}

void TCustomWPForm::SnapToGrid(int edge, TRect& r) const {
    const int width = NearestStep(r.Width(), FrameWidth() + FMinMax.Left, FrameWidth() + FMinMax.Right, FSizingSnap.X);
    const int height =
        NearestStep(r.Height(), FrameHeight() + FMinMax.Top, FrameHeight() + FMinMax.Bottom, FSizingSnap.Y);
    if (MovesBottom(edge))
        r.Bottom = r.Top + height;
    else if (MovesTop(edge))
        r.Top = r.Bottom - height;
    if (MovesLeft(edge))
        r.Left = r.Right - width;
    else
        r.Right = r.Left + width;
}

// ---- What stays in sight

static TRect UnionOfWorkAreas() {
    TRect all = Screen->WorkAreaRect();
    for (const TMonitor& monitor : Screen->Monitors()) {
        const TRect& r = monitor.WorkareaRect;
        all = {std::min(all.Left, r.Left), std::min(all.Top, r.Top), std::max(all.Right, r.Right),
               std::max(all.Bottom, r.Bottom)};
    }
    return all;
}

void TCustomWPForm::ClampPosition(int& x, int& y, int width, int) {
    constexpr int leastWidth = 32, leastHeight = 16;
    TRect area;
    if (Parent())
        area = Parent()->GetClientRect();
    else if (ParentWindow())
        ::GetClientRect(ParentWindow(), &AsRECT(area));
    else
        area = UnionOfWorkAreas();
    x = std::min(std::max(x, area.Left - width + leastWidth), area.Right - leastWidth);
    y = std::min(std::max(y, area.Top - leastHeight), area.Bottom - leastHeight);
}

void TCustomWPForm::PositionChanging(TMessage& message) {
    auto& pos = *reinterpret_cast<WINDOWPOS*>(message.LParam);
    if (pos.flags & SWP_NOMOVE) pos.x = Left(), pos.y = Top();
    if (pos.flags & SWP_NOSIZE) pos.cx = Width(), pos.cy = Height();
    const WINDOWPOS proposal = pos;
    if (!IsScaling || !Parent()) ClampPosition(pos.x, pos.y, pos.cx, pos.cy);  // the parent grows after its children

    const bool isMaximized = IsZoomed(WindowHandle());
    if (isMaximized) {
        const TRect area = Parent()
                               ? Parent()->GetClientRect()
                               : Screen->MonitorFromRect({pos.x, pos.y, pos.x + pos.cx, pos.y + pos.cy}).WorkareaRect;
        pos.x = area.Left, pos.y = area.Top, pos.cx = area.Width(), pos.cy = area.Height();
    }
    const bool useNormal = !isMaximized && !IsIconic(WindowHandle());
    if (useNormal != UseNormalBorder) {
        SelectNCBorder(useNormal);
        pos.flags |= SWP_FRAMECHANGED;
    }
    if (pos.x != proposal.x || pos.y != proposal.y) pos.flags &= ~UINT(SWP_NOMOVE);
    if (pos.cx != proposal.cx || pos.cy != proposal.cy) pos.flags &= ~UINT(SWP_NOSIZE);
    message.Result = 0;
    TForm::Dispatch(message);
}
