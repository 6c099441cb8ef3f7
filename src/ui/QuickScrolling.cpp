// Scrolling: moves pixels instead of painting them anew, and children with them.
#include "core/Rects.h"
#include "ui/QuickControls.h"

// What can be moved as one block: what is visible of the child, when that is a rectangle and nothing else lies on it.
// Without a child it is all of the control, with what it contains: only its parent knows that area.
static bool IsOneBlock(TWinControl* control, const TControl* child, TRect& rect) {
    TPoint offset;
    if (!child && FindBufferRoot(control, offset) != control) {
        child = control;
        control = control->Parent();
        // The paint list used here is the parent's, so its parts are in the parent's coordinates,
        // and the loop takes this offset off again. For a control at 10, 20 the part 10, 20, 110,
        // 70 becomes 0, 0, 100, 50.
        offset = {child->Left(), child->Top()};
    } else {
        offset = {};
    }
    const auto* canvas = QuickCanvasOf(control);
    if (!canvas || !canvas->PaintList.Valid) return true;
    const TPaintItem* const item = canvas->PaintList.Find(child ? child : control);
    if (!item) return false;
    TRect block;
    int blocks = 0;
    for (TRect part : canvas->PaintList.PartsOf(*item)) {
        OffsetRectBy(part, -offset.X, -offset.Y);
        ClipRectTo(part, rect);
        if (IsRectEmptyEx(part)) continue;
        block = part;
        ++blocks;
    }
    // With no block or several, the caller repaints instead. rect is left as it came, so that the
    // repaint covers all of it.
    if (blocks != 1) return false;
    rect = block;
    return true;
}

void ScrollControlArea(TWinControl* control, TRect rect, int dx, int dy, int flags, const TControl* child) {
    if ((dx == 0 && dy == 0) || !control->HandleAllocated() || !IsWindowVisible(control->WindowHandle())) return;
    if (!(flags & sfWholeRect) && !IsOneBlock(control, child, rect)) flags |= sfInvalidate;
    if (flags & sfInvalidate) return InvalidateWinRect(control, rect);

    TPoint offset;
    const HWND root = FindBufferRoot(control, offset)->WindowHandle();
    // From here on the rectangle is in the coordinates of the root, whose window is the one that
    // gets scrolled.
    OffsetRectBy(rect, offset.X, offset.Y);
    if (IsRectEmptyEx(rect)) return;
    const TRegion waiting = RectRegion({});
    if (flags & sfKeepUpdates && GetUpdateRgn(root, waiting.get(), FALSE) > NULLREGION) {
        const TRegion all = RectRegion(rect);
        if (CombineRgn(all.get(), all.get(), waiting.get(), RGN_DIFF) == NULLREGION) return;  // gets painted anyway
        // What still waits for painting has to travel with the pixels. With dy = -10, a strip
        // waiting at 50 to 60 now waits at 40 to 50. ValidateRect takes the old places out, and
        // RedrawWindow below puts the moved ones back.
        OffsetRgn(waiting.get(), dx, dy);
        IntersectRegion(waiting.get(), rect);
        ValidateRect(root, &AsRECT(rect));
    }
    const TRegion uncovered = RectRegion({});
    // The same rectangle serves as source and clip, so nothing outside it changes. Without flags
    // the call moves no child windows and invalidates nothing; the uncovered strip only comes back
    // as a region.
    ScrollWindowEx(root, dx, dy, &AsRECT(rect), &AsRECT(rect), uncovered.get(), nullptr, 0);
    CombineRgn(uncovered.get(), uncovered.get(), waiting.get(), RGN_OR);
    RedrawWindow(root, nullptr, uncovered.get(), RDW_INVALIDATE | RDW_NOCHILDREN);
}

void ScrollChildren(TWinControl* control, int dx, int dy, unsigned flags) {
    if (dx == 0 && dy == 0) return;
    bool moved = false;
    const auto move = [&](TControl* child) {
        TRect bounds = child->BoundsRect();
        OffsetRectBy(bounds, dx, dy);
        child->UpdateBoundsRect(bounds);
        child->UpdateAnchorRules();
        moved = true;
    };
    for (TControl* child : control->GraphicControls())
        if (IsScrollableChild(child)) move(child);

    HDWP batch = BeginDeferWindowPos(int(control->WinControls().size()));
    for (TWinControl* child : control->WinControls()) {
        if (!IsScrollableChild(child)) continue;
        if (child->HandleAllocated() && batch) {
            const unsigned noRedraw = IsBufferedChild(child) ? SWP_NOREDRAW : 0;
            // This must come before move(), which changes Left and Top: afterwards the distance
            // would be added twice. Each call may return another batch handle, or null when it
            // fails, so the result replaces the old one.
            batch = DeferWindowPos(batch, child->WindowHandle(), nullptr, child->Left() + dx, child->Top() + dy,
                                   child->Width(), child->Height(), flags | noRedraw);
        }
        move(child);
    }
    if (batch) EndDeferWindowPos(batch);
    if (!moved) return;
    control->Realign();
    ResetPaintList(control);
}
