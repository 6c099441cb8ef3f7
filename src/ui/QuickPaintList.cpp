/*
 * Collects the visible area of one control after another, from the top down, while shrinking the
 * region left for those below, and hands the areas out for painting and invalidation.
 */
#include "ui/QuickPaintList.h"

#include "core/Rects.h"
#include "ui/QuickCanvas.h"

void TQuickPaintList::Restart() {
    Items.clear();
    PartRects.clear();
    ClipRegion.reset();
    Valid = true;
    ++Generation;
}

static TRegionRects regionRects;

void TQuickPaintList::AddControl(TControl* control, TPoint offset, const TRect& rect, HRGN remaining, TPaintKind kind) {
    // A control that is wholly covered gets no item, so Find returns null for it.
    if (IsRectEmptyEx(rect) || !RectInRegion(remaining, &AsRECT(rect))) return;
    const TRegion area = CopyRegion(remaining);
    IntersectRegion(area.get(), rect);
    TRect box;
    const bool isBox = GetRgnBox(area.get(), &AsRECT(box)) == SIMPLEREGION;
    const size_t first = PartRects.size();
    if (!isBox) {
        const auto parts = regionRects.Of(area.get());
        PartRects.insert(PartRects.end(), parts.begin(), parts.end());
    }
    Items.push_back({control, QuickCanvasOf(control), kind, offset, box, first, PartRects.size() - first});
    // A window's own list takes its opaque parts out of the region, and an overlay must let the
    // children below it show.
    if (kind == TPaintKind::Window || kind == TPaintKind::Overlay) return;
    TRect opaque = control->GetRect_Opacity();
    OffsetRectBy(opaque, offset.X, offset.Y);
    ClipRectTo(opaque, rect);
    SubtractRect(remaining, opaque);
}

const TPaintItem* TQuickPaintList::Find(const TControl* control) const {
    // An owner with an overlay is listed twice; the overlay comes first, with the larger area.
    for (const TPaintItem& item : Items)
        if (item.Control == control) return &item;
    return nullptr;
}

std::span<const TRect> TQuickPaintList::PartsOf(const TPaintItem& item) const {
    return item.Parts ? std::span(PartRects).subspan(item.FirstPart, item.Parts) : std::span(&item.Rect, 1);
}
