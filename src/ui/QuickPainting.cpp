/*
 * Paints a window and the quick controls in it through bitmaps. PaintBufferedWindow collects the
 * boxes to paint, brings the paint list up to date and has PaintBox fill and copy one bitmap per
 * box. PaintWindowInto walks the list backwards and calls itself for child windows, while
 * PaintLayer adds translucency and PaintOpaque reaches the control's Paint. Small scope classes
 * move origin and clip, lend out the canvas or hold the list, and undo that in their destructors,
 * so their nesting matters. The ToDIB functions use the same path for bitmaps of a caller.
 */
#include "ui/QuickPainting.h"

#include <optional>
#include <utility>

#include "core/Rects.h"
#include "graphics/DIBmp.h"
#include "ui/QuickControls.h"

// ---- Painting

namespace {

// While it lives, a bitmap's drawing origin is moved and its clip rectangle narrowed.
class TPlace {
public:
    TPlace(TDIB& dib, TPoint offset, const TRect& clip) : DIB(dib), Offset(offset), OldClip(dib.GetClipRect()) {
        // The clip is given in the coordinates that hold before the move, so it is applied first.
        DIB.IntersectClipRect(clip);
        DIB.MoveOrigin(Offset.X, Offset.Y);
    }
    TPlace(const TPlace&) = delete;
    TPlace& operator=(const TPlace&) = delete;
    ~TPlace() {
        // The old clip belongs to the old origin, which therefore has to be back before it is set.
        DIB.MoveOrigin(-Offset.X, -Offset.Y);
        DIB.SetClip(OldClip);
    }

private:
    TDIB& DIB;
    const TPoint Offset;
    const TRect OldClip;
};

// The bitmap's device context, while it lives with the origin and the clip rectangle of the bitmap.
class TPlacedDC {
public:
    explicit TPlacedDC(TDIB& dib) : DC(dib.GetDC()) {
        const TPoint origin = dib.GetOrigin();
        const TRect& clip = dib.GetClipRect();
        // The window origin is the negative of the bitmap's: with an origin of 30, the DC's x of 0
        // falls on pixel 30. The clip below is in logical coordinates and so has to follow.
        SetWindowOrgEx(DC, -origin.X, -origin.Y, &OldOrigin);
        IntersectClipRect(DC, clip.Left, clip.Top, clip.Right, clip.Bottom);
    }
    TPlacedDC(const TPlacedDC&) = delete;
    TPlacedDC& operator=(const TPlacedDC&) = delete;
    ~TPlacedDC() {
        GdiFlush();  // before others reach the pixels directly
        SetWindowOrgEx(DC, OldOrigin.x, OldOrigin.y, nullptr);
        SelectClipRgn(DC, nullptr);
    }
    const HDC DC;

private:
    POINT OldOrigin;
};

// Points a control's canvas at the bitmap for one call of Paint.
class TCanvasPaint {
public:
    TCanvasPaint(TQuickControlCanvasEx& canvas, TDIB& dib, bool isOverlay = false) : Canvas(canvas), Old(canvas.DIB) {
        Canvas.DIB = &dib;
        Canvas.IsOverlayPass = isOverlay;
        // Such a canvas draws on the bitmap alone, so no device context is set up, and the
        // destructor has none to take back.
        if (Canvas.QuickFlags & qfDIBOnly) return;
        DC.emplace(dib);
        Canvas.SetHandle(DC->DC);
    }
    TCanvasPaint(const TCanvasPaint&) = delete;
    TCanvasPaint& operator=(const TCanvasPaint&) = delete;
    ~TCanvasPaint() {
        Canvas.DIB = Old;
        Canvas.IsOverlayPass = false;
        if (DC) Canvas.SetHandle(nullptr);
    }

private:
    TQuickControlCanvasEx& Canvas;
    TDIB* const Old;
    std::optional<TPlacedDC> DC;
};

// Takes a list's contents for as long as they are being painted: whatever Paint does, these stay. A painting inside
// this one makes its own.
class TListInUse {
public:
    explicit TListInUse(TQuickPaintList& list) : List(list), Generation(list.Generation) { Swap(); }
    TListInUse(const TListInUse&) = delete;
    TListInUse& operator=(const TListInUse&) = delete;
    ~TListInUse() {
        // If the list was made anew during painting, its generation has grown; the newer contents
        // stay and the ones held here are dropped.
        if (List.Generation == Generation) Swap();
    }
    std::vector<TPaintItem> Items;
    std::vector<TRect> PartRects;

private:
    void Swap() {
        Items.swap(List.Items);
        PartRects.swap(List.PartRects);
    }
    TQuickPaintList& List;
    const int Generation;
};

// While TListInUse holds the items, the list can't tell what is visible. With the count raised,
// InvalidateInBufferRoot marks the whole rectangle instead of looking there.
class TLocked {
public:
    explicit TLocked(TQuickPaintList& list) : List(list) { ++List.LockCount; }
    TLocked(const TLocked&) = delete;
    TLocked& operator=(const TLocked&) = delete;
    ~TLocked() { --List.LockCount; }

private:
    TQuickPaintList& List;
};

void PaintWindowInto(TWinControl* owner, TDIB& dib);

// The bitmap is placed for the control.
void PaintOpaque(const TPaintItem& item, TDIB& dib) {
    if (item.Kind == TPaintKind::Window) {
        PaintWindowInto(static_cast<TWinControl*>(item.Control), dib);
    } else if (item.Canvas) {
        const TCanvasPaint paint(*item.Canvas, dib, item.Kind == TPaintKind::Overlay);
        item.Control->Paint();
    } else {
        const TPlacedDC dc(dib);
        item.Control->Perform(WM_PAINT, reinterpret_cast<WPARAM>(dc.DC));
    }
}

// A translucent control is painted over a copy of what lies below it, and the result is blended
// back. For a clip of {40, 10, 60, 30} the layer is 20 by 20, and the point (45, 12) lands on its
// pixel (5, 2).
void PaintLayer(const TPaintItem& item, TDIB& dib) {
    const bool isOwner = item.Kind == TPaintKind::Self || item.Kind == TPaintKind::Overlay;
    const int alpha = isOwner ? 256 : item.Control->FPaintAlpha;  // the owner's is applied where it is a child
    if (alpha >= 256) return PaintOpaque(item, dib);
    if (alpha <= 0) return;
    const TRect clip = dib.GetClipRect();
    const TRect all = {0, 0, clip.Width(), clip.Height()};
    const TScratchDIB layer(all.Right, all.Bottom);
    dib.CopyTo(*layer, 0, 0, clip);
    {
        const TPlace place(*layer, {-clip.Left, -clip.Top}, all);
        PaintOpaque(item, *layer);
    }
    layer->BlendTo(dib, clip.Left, clip.Top, all, -alpha);
}

// Paint can run code that starts to destroy other controls or gives them another parent after the
// list was made, so this is asked again before each item and each part.
bool IsGone(const TPaintItem& item, const TWinControl* owner) {
    return item.Control->IsDestroying() || (item.Control != owner && item.Control->Parent() != owner);
}

// Paints the part inside the bitmap's clip rectangle, from the lowest control up.
void PaintWindowInto(TWinControl* owner, TDIB& dib) {
    const TListInUse list(QuickCanvasOf(owner)->PaintList);
    for (auto it = list.Items.rbegin(); it != list.Items.rend(); ++it) {
        const TPaintItem& item = *it;
        if (!dib.IntersectsClipRect(item.Rect) || IsGone(item, owner)) continue;
        const std::span<const TRect> parts = std::span(list.PartRects).subspan(item.FirstPart, item.Parts);
        const auto isWanted = [&dib](const TRect& part) { return dib.IntersectsClipRect(part); };
        if (!parts.empty() && std::ranges::none_of(parts, isWanted)) continue;
        // Only quick controls with qfPerRect get a call of Paint for each visible rectangle. The
        // others are painted once within the whole box, even if parts of it are covered; what lies
        // above is painted later.
        if (parts.empty() || item.Kind == TPaintKind::Window || !item.Canvas ||
            !(item.Canvas->QuickFlags & qfPerRect)) {
            const TPlace place(dib, item.Offset, item.Rect);
            PaintLayer(item, dib);
            continue;
        }
        for (const TRect& part : parts) {
            if (!isWanted(part) || IsGone(item, owner)) continue;
            const TPlace place(dib, item.Offset, part);
            PaintLayer(item, dib);
        }
    }
}

// One rectangle of the window: painted apart and copied over in one go.
void PaintBox(TWinControl* root, HDC dc, const TRect& box) {
    const TScratchDIB buffer(box.Width(), box.Height());
    {
        const TPlace place(*buffer, {-box.Left, -box.Top}, {0, 0, box.Width(), box.Height()});
        if (!buffer->RectCoversClip(box)) return;  // no memory for so large a bitmap
        const TRect opaque = root->GetRect_Opacity();
        // What a root leaves open is filled with its parent's colour, or with its own if it has no
        // parent.
        TWinControl* const behind = root->Parent() ? root->Parent() : root;
        if (!buffer->RectCoversClip(opaque)) buffer->FillRect(box, OpaquePixelOf(ColorToRGB(behind->GetBackColor())));
        PaintWindowInto(root, *buffer);
    }
    buffer->DrawToDC(dc, box.Left, box.Top, {0, 0, box.Width(), box.Height()});
}

class TWindowPaint {
public:
    explicit TWindowPaint(HWND window) : Window(window) { BeginPaint(Window, &Info); }
    TWindowPaint(const TWindowPaint&) = delete;
    TWindowPaint& operator=(const TWindowPaint&) = delete;
    ~TWindowPaint() { EndPaint(Window, &Info); }
    PAINTSTRUCT Info;

private:
    const HWND Window;
};

TRegionRects updateRects;

TPaintBoxes BoxesToPaint(HWND window) {
    TPaintBoxes boxes;
    // GetUpdateRgn needs an existing region to write to, so an empty one is made for it.
    const TRegion update = RectRegion({});
    GetUpdateRgn(window, update.get(), FALSE);
    for (const TRect& rect : updateRects.Of(update.get())) boxes.Add(rect);
    return boxes;
}

}  // namespace

void PaintBufferedWindow(TWinControl* control, TMessage& message) {
    message.Result = 0;
    const HWND window = control->WindowHandle();
    auto* const canvas = QuickCanvasOf(control);
    if (!message.WParam && FindBufferRoot(control) != control) {
        // Without this Windows would keep sending WM_PAINT, as the update region would never
        // become empty.
        ValidateRect(window, nullptr);  // its root paints it
        return;
    }
    const TCallScope scope;
    if (message.WParam) {
        const HDC dc = reinterpret_cast<HDC>(message.WParam);
        TRect box;
        if (GetClipBox(dc, &AsRECT(box)) <= NULLREGION) return;
        ClipRectTo(box, control->GetRect_Outside());
        // Done before PaintBox, because PaintWindowInto takes the list as it is and doesn't check
        // whether it is stale.
        RebuildPaintListIfStale(control);
        const TLocked locked(canvas->PaintList);
        if (!IsRectEmptyEx(box)) PaintBox(control, dc, box);
        return;
    }
    // Read before BeginPaint, which empties the update region.
    const TPaintBoxes boxes = BoxesToPaint(window);
    const TWindowPaint paint(window);
    // BeginPaint can send messages, such as the one for erasing the background, and their handlers
    // may have begun to destroy the control. EndPaint still follows from the destructor of paint.
    if (control->IsDestroying()) return;
    RebuildPaintListIfStale(control);
    const TLocked locked(canvas->PaintList);
    // Keeps the copied boxes off the pixels that belong to other windows.
    if (canvas->PaintList.ClipRegion) ExtSelectClipRgn(paint.Info.hdc, canvas->PaintList.ClipRegion.get(), RGN_AND);
    for (const TRect& box : boxes)
        if (!control->IsDestroying()) PaintBox(control, paint.Info.hdc, box);
}

void FillPlainRect(HDC dc, const TRect& rect, TColor color) {
    SetBkColor(dc, ColorToRGB(color));
    // With ETO_OPAQUE and a length of 0, the call only fills the rectangle with the background
    // colour, and no brush has to be made.
    ExtTextOutW(dc, 0, 0, ETO_OPAQUE, &AsRECT(rect), L"", 0, nullptr);
}

void PaintControlToDIB(TControl* control, TDIB& dib, int x, int y) {
    auto* const canvas = QuickCanvasOf(control);
    if (!canvas) return;
    const TCallScope scope;
    TRect outside = control->GetRect_Outside();
    OffsetRectBy(outside, x, y);
    // The clip is the control's outer rectangle at its place in the bitmap, so margins outside its
    // client area are painted too.
    const TPlace place(dib, {x, y}, outside);
    if (dib.IsClipEmpty()) return;
    const TControlState before = control->ControlState;
    control->ControlState += csPaintCopy;
    {
        const TCanvasPaint paint(*canvas, dib);
        control->Paint();
    }
    // Only this one flag is put back: other state that Paint changed stays, and an outer call that
    // had set the flag keeps it.
    control->ControlState.Put(csPaintCopy, before.Has(csPaintCopy));
}

static void PaintRootToDIB(TWinControl* root, TDIB& dib);

// Windows that are buffer roots themselves lie above what their parent paints.
static void PaintInnerRoots(TWinControl* window, TDIB& dib) {
    // Goes through a copy, since painting can change the window's list of children.
    for (TWinControl* child : std::vector(window->WinControls())) {
        if (!child->Visible() || !QuickCanvasOf(child)) continue;
        const TPlace place(dib, {child->Left(), child->Top()}, child->BoundsRect());
        if (dib.IsClipEmpty()) continue;
        // A buffered child is already in the picture through its parent's list; only roots deeper
        // inside it are still to be painted.
        if (IsBufferedChild(child))
            PaintInnerRoots(child, dib);
        else
            PaintRootToDIB(child, dib);
    }
}

static void PaintRootToDIB(TWinControl* root, TDIB& dib) {
    RebuildPaintListIfStale(root);
    {
        const TLocked locked(QuickCanvasOf(root)->PaintList);
        PaintWindowInto(root, dib);
    }
    // Comes after the root's own list, so that these windows end up on top.
    PaintInnerRoots(root, dib);
}

void PaintWinControlToDIB(TControl* control, TDIB& dib, int x, int y) {
    TPoint offset;
    TWinControl* const root = FindBufferRoot(control, offset);
    if (!QuickCanvasOf(root)) return;
    const TCallScope scope;
    // The whole root is shifted: for a control at (30, 40) in it that is wanted at (0, 0), the
    // root's corner goes to (-30, -40).
    const TPlace place(dib, {x - offset.X, y - offset.Y}, dib.GetClipRect());
    PaintRootToDIB(root, dib);
}
