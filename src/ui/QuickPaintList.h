#pragma once
// What a window consists of, from the topmost control down, each with the area in which it can be seen.
//
// Opaque controls hide what lies below them, so painting and invalidation touch only visible pixels. The list is made
// when it is next needed after a control moved, came, went, or changed its order, visibility or opacity.
#include <span>
#include <vector>

#include "ui/Regions.h"

class TControl;
class TQuickControlCanvasEx;

enum class TPaintKind {
    Graphic,  // a child without a window
    Window,   // a child window that this one paints; it has a list of its own
    Self,     // the owner of the list
    Overlay,  // the owner again, above its children
};

struct TPaintItem {
    TControl* Control;
    TQuickControlCanvasEx* Canvas;  // null: not a quick control
    TPaintKind Kind;
    TPoint Offset;            // its corner, as everything here in the coordinates of the list's owner
    TRect Rect;               // the box of the area
    size_t FirstPart, Parts;  // the rectangles of the area, when it isn't just the box
};

class TQuickPaintList {
public:
    std::vector<TPaintItem> Items;
    std::vector<TRect> PartRects;
    bool Valid = false;
    int LockCount = 0;   // while it isn't 0, invalidations don't ask the list
    int Generation = 0;  // how often it has been made
    TRegion ClipRegion;  // what other windows leave of the owner; null: all of it

    void Restart();  // empty and valid
    // Remaining is the area that nothing above covers; what the control covers is taken out of it.
    void AddControl(TControl* control, TPoint offset, const TRect& rect, HRGN__* remaining, TPaintKind kind);
    const TPaintItem* Find(const TControl* control) const;
    std::span<const TRect> PartsOf(const TPaintItem& item) const;  // one or more
};
