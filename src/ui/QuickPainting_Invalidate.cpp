// Which root a control paints in, what of it can be seen there, and asking for its painting.
#include "core/Rects.h"
#include "ui/QuickControls.h"

// ---- Buffer roots

TWinControl* FindBufferRoot(TControl* control, TPoint& offset) {
    auto* const nearest = dynamic_cast<TWinControl*>(control);
    if (!nearest) {  // lies on its parent's window
        // The control's place in the parent is added here, and the parent's place in the root by
        // the next call.
        offset = {offset.X + control->Left(), offset.Y + control->Top()};
        return control->Parent() ? FindBufferRoot(control->Parent(), offset) : nullptr;
    }
    // Kept apart from offset until a root is found, so that the fallback to the nearest window
    // adds nothing. A button at (10, 5) in a panel at (20, 30) in the root gives (30, 35); the
    // root's own position isn't counted.
    TPoint passed;
    for (TWinControl* window = nearest; window; window = window->Parent()) {
        const auto* canvas = QuickCanvasOf(window);
        if (!canvas) break;  // a plain window: what lies in it paints by itself
        if (canvas->QuickFlags & qfBufferRoot) {
            offset = {offset.X + passed.X, offset.Y + passed.Y};
            return window;
        }
        passed = {passed.X + window->Left(), passed.Y + window->Top()};
    }
    return nearest;
}

TWinControl* FindBufferRoot(TControl* control) {
    TPoint offset;
    return FindBufferRoot(control, offset);
}

void SetBufferRoot(TWinControl* control, bool value) {
    const int flags = GetControlQuickFlags(control);
    // Switching it off leaves qfNoFlicker set, although switching it on adds that flag.
    const int wanted = value ? flags | qfBufferRoot | qfNoFlicker : flags & ~qfBufferRoot;
    if (wanted != flags) SetControlQuickFlags(control, wanted);
}

bool IsBufferedChild(const TControl* control) {
    const auto* canvas = QuickCanvasOf(control);
    return canvas && !(canvas->QuickFlags & qfBufferRoot);
}

static bool IsRoot(TWinControl* control) {
    return FindBufferRoot(control) == control;
}

// ---- Paint lists

void ResetPaintList(TControl* control) {
    // Marking the root's list is enough, because rebuilding it also remakes the lists of the
    // buffered windows inside.
    if (auto* canvas = QuickCanvasOf(FindBufferRoot(control))) canvas->PaintList.Valid = false;
}

void ResetParentPaintList(TControl* control) {
    if (control->Parent()) ResetPaintList(control->Parent());
}

void LockPaintList(TWinControl* control) {
    if (auto* canvas = QuickCanvasOf(FindBufferRoot(control))) ++canvas->PaintList.LockCount;
    control->DisableAlign();
}

void UnlockPaintList(TWinControl* control) {
    // Children are aligned while the list is still locked, so the invalidations this causes don't
    // each have it rebuilt.
    control->EnableAlign();
    if (auto* canvas = QuickCanvasOf(FindBufferRoot(control))) --canvas->PaintList.LockCount;
}

static TRect OutsideAt(TControl* control, TPoint offset) {
    TRect r = control->GetRect_Outside();
    OffsetRectBy(r, offset.X, offset.Y);
    return r;
}

static TRect Common(TRect a, const TRect& b) {
    ClipRectTo(a, b);
    return a;
}

static void ClearPaintLists(TWinControl* owner) {
    // In a hidden window the lists become empty but valid: Find then returns null, and an
    // invalidation ends there.
    QuickCanvasOf(owner)->PaintList.Restart();
    for (TWinControl* child : owner->WinControls())
        if (IsBufferedChild(child)) ClearPaintLists(child);
}

// Remaining: the area that nothing above covers yet. Clip: the root's area without other windows; null without a root.
static void RebuildPaintList(TWinControl* owner, HRGN clip, HRGN remaining, const TRect& wanted) {
    TQuickPaintList& list = QuickCanvasOf(owner)->PaintList;
    if (!owner->Visible() || owner->IsDestroying()) return ClearPaintLists(owner);
    list.Restart();
    const int flags = GetControlQuickFlags(owner);
    if (flags & qfBufferRoot) {
        // Clip is this very region and not a copy, so what the loop takes out for other windows
        // ends up in the list.
        list.ClipRegion.reset(owner->GetRgn_BaseClip());
        clip = list.ClipRegion.get();
    }
    // Children are cut off at the window's bounds, while the window itself may also paint in the
    // margins outside them.
    const TRect inside = Common({0, 0, owner->Width(), owner->Height()}, wanted);
    const TRect own = Common(owner->GetRect_Outside(), wanted);

    // Added first, as the list runs from the top down; the Self item is the last for the same
    // reason.
    if (flags & qfOverlay) list.AddControl(owner, {}, own, remaining, TPaintKind::Overlay);
    const auto& windows = owner->WinControls();
    for (auto it = windows.rbegin(); it != windows.rend(); ++it) {
        TWinControl* const child = *it;
        const TPoint at = {child->Left(), child->Top()};
        // Without a root there is no clip, and each child window is then treated as one that
        // paints itself.
        if (clip && IsBufferedChild(child)) {
            TRect area = Common(OutsideAt(child, at), inside);
            if (child->Visible()) list.AddControl(child, at, area, remaining, TPaintKind::Window);
            // What a translucent child covers still shines through.
            const TRegion own = child->FPaintAlpha < 256 ? CopyRegion(remaining) : nullptr;
            const HRGN below = own ? own.get() : remaining;
            OffsetRectBy(area, -at.X, -at.Y);
            // Both regions are moved into the child's coordinates and back again, because the
            // child takes its opaque areas out of the same objects. For a child at (20, 30), the
            // parent's point (25, 32) becomes (5, 2).
            OffsetRgn(below, -at.X, -at.Y);
            OffsetRgn(clip, -at.X, -at.Y);
            // Also called for a hidden child, whose lists it empties.
            RebuildPaintList(child, clip, below, area);
            OffsetRgn(clip, at.X, at.Y);
            OffsetRgn(below, at.X, at.Y);
        } else if (child->Visible()) {
            const TRect area = Common(child->BoundsRect(), inside);
            // A window that paints itself hides what lies below it, and its pixels must not be
            // copied over by the root either.
            SubtractRect(remaining, area);
            if (clip) SubtractRect(clip, area);
        }
    }
    // Windowless children come after all child windows, since they are drawn on the owner's
    // surface and so lie below them.
    const auto& graphics = owner->GraphicControls();
    for (auto it = graphics.rbegin(); it != graphics.rend(); ++it) {
        TControl* const child = *it;
        if (!child->Visible() || GetControlQuickFlags(child) & qfNoOwnPaint) continue;
        const TPoint at = {child->Left(), child->Top()};
        list.AddControl(child, at, Common(OutsideAt(child, at), inside), remaining, TPaintKind::Graphic);
    }
    if (!(flags & qfNoOwnPaint)) list.AddControl(owner, {}, own, remaining, TPaintKind::Self);
    // When nothing was taken away, null stands for the whole area and spares painting the extra
    // clipping.
    if (list.ClipRegion && EqualRgn(list.ClipRegion.get(), RectRegion(wanted).get())) list.ClipRegion.reset();
}

void RebuildPaintListIfStale(TWinControl* root) {
    if (QuickCanvasOf(root)->PaintList.Valid) return;
    const TRect all = root->GetRect_Outside();
    // The root starts with its whole outer rectangle uncovered; each opaque control then takes its
    // share.
    RebuildPaintList(root, nullptr, RectRegion(all).get(), all);
}

// ---- Asking for painting

static void RedrawRoot(TWinControl* root, const TRect& rect) {
    if (!IsRectEmptyEx(rect))
        RedrawWindow(root->WindowHandle(), &AsRECT(rect), nullptr, RDW_INVALIDATE | RDW_NOCHILDREN);
}

static bool IsOnScreen(TWinControl* root) {
    return root && root->HandleAllocated() && IsWindowVisible(root->WindowHandle());
}

void InvalidateInBufferRoot(TWinControl* window, TControl* child, TRect rect) {
    TPoint offset;
    TWinControl* const root = FindBufferRoot(window, offset);
    if (!IsOnScreen(root)) return;
    const auto* rootCanvas = QuickCanvasOf(root);
    const auto* canvas = QuickCanvasOf(window);
    // A locked list may be stale or lent out to a painting. The whole rectangle is marked then,
    // which may repaint covered pixels but misses none.
    if (!rootCanvas || !canvas || rootCanvas->PaintList.LockCount) {
        OffsetRectBy(rect, offset.X, offset.Y);
        return RedrawRoot(root, rect);
    }
    // Has to precede the search: the window's own list is filled only as part of its root's.
    RebuildPaintListIfStale(root);
    const TPaintItem* const item = canvas->PaintList.Find(child);
    // Nothing of the control can be seen, so there is nothing to paint.
    if (!item) return;
    ClipRectTo(rect, item->Rect);
    if (IsRectEmptyEx(rect)) return;
    if (item->Parts) {
        // Marks only the visible rectangles: if something covers the middle of the control, a
        // change there causes no painting.
        const TRegion region = RegionOf(canvas->PaintList.PartsOf(*item));
        IntersectRegion(region.get(), rect);
        OffsetRgn(region.get(), offset.X, offset.Y);
        RedrawWindow(root->WindowHandle(), nullptr, region.get(), RDW_INVALIDATE | RDW_NOCHILDREN);
    } else {
        OffsetRectBy(rect, offset.X, offset.Y);
        RedrawRoot(root, rect);
    }
}

void InvalidateWinRect(TWinControl* control, const TRect& rect) {
    if (!control->HandleAllocated()) return;
    TRect r = Common(rect, control->GetRect_Outside());
    if (IsRoot(control)) {
        if (!IsRectEmptyEx(r)) RedrawWindow(control->WindowHandle(), &AsRECT(r), nullptr, RDW_INVALIDATE);
        return;
    }
    // A window that isn't its own root has one above it, and therefore a parent, whose list holds
    // its visible area.
    OffsetRectBy(r, control->Left(), control->Top());
    InvalidateInBufferRoot(control->Parent(), control, r);
}

void InvalidateQuickControl(TControl* control) {
    TPoint offset;
    TWinControl* const root = FindBufferRoot(control, offset);
    // Doesn't ask the paint list, where a control that was just hidden is missing although its old
    // pixels must be replaced.
    if (IsOnScreen(root)) RedrawRoot(root, OutsideAt(control, offset));
}

void SetControlPaintAlpha(TControl* control, int alpha) {
    if (control->FPaintAlpha == alpha) return;
    // Sorts alpha into invisible, translucent and opaque. Going from 100 to 200 stays within one
    // group and keeps the list; from 200 to 256 the control starts to hide what lies below it.
    const auto lookOf = [](int a) { return a <= 0 ? 0 : a < 256 ? 1 : 2; };
    const bool isOther = lookOf(control->FPaintAlpha) != lookOf(alpha);
    control->FPaintAlpha = alpha;
    const TControlStyle style = control->ControlStyle;
    if (isOther && (style.Has(csOpaque) || style.Has(csAcceptsControls))) ResetParentPaintList(control);
    InvalidateQuickControl(control);
}
