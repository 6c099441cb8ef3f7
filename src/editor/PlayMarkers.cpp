// Play positions: markers and the play cursor with its trail, and following them.
#include <algorithm>
#include <cmath>

#include "controls/buttons/BtnFrames.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/Rects.h"
#include "editor/EditorParts.h"

// Keeps the marks of what is playing, draws them over the view and scrolls the view after them.
// List holds one marker per key as long as it is filled through Set; Set, Remove and Clear
// invalidate the old place before the list changes. GetRect gives a marker's area, which
// Invalidate widens by the cursor's trail and Paint fills. ShowCursor renews the trail's colours
// and then passes the cursor to Set like any other marker. Follow moves the time bar, but not
// while CanFollow finds the mouse busy.
constexpr int LineMarker = 0, GapMarker = 2, LastTimeMarker = 255;

// ---- The list

void TPlayMarkers::Set(const TPlayMarker& marker) {
    const auto old = std::ranges::find(List, marker.Key, &TPlayMarker::Key);
    if (old == List.end()) {
        List.push_back(marker);
    } else {
        // The same marker set again costs no repainting.
        if (*old == marker) return;
        Invalidate(*old);
        *old = marker;
    }
    Invalidate(marker);
}

void TPlayMarkers::Remove(int key) {
    const auto found = std::find_if(List.rbegin(), List.rend(), [key](auto& m) { return m.Key == key; });
    if (found == List.rend()) return;
    Invalidate(*found);
    // The base of a reverse iterator points one element further, hence the - 1.
    List.erase(found.base() - 1);
}

void TPlayMarkers::Clear() {
    for (const TPlayMarker& marker : List) Invalidate(marker);
    List.clear();
}

void TPlayMarkers::ShowCursor(double position, TColor colour) {
    const TPlayMarker cursor = {position, position, TPlayMarker::Cursor, -1, -1, 0};
    // Set does nothing for an equal marker, so a change of colour alone has to be invalidated
    // here. CursorTrail must hold at least one colour.
    if (CursorTrail.back() != colour) Invalidate(cursor);  // it may stand still
    CursorTrail.back() = colour;
    float strength = 1;
    // Runs from the second newest down to the oldest and leaves the newest at full colour. With a
    // factor of 0.5, the scales are 64, 32, 16 and so on; a trail of one colour skips the loop.
    for (size_t i = CursorTrail.size() - 1; i-- > 0;) {
        strength *= TrailFactor;
        CursorTrail[i] = ScaleColor(colour, Round(128 * strength));
    }
    Set(cursor);
}

// ---- Where they are

TRect TPlayMarkers::GetRect(const TPlayMarker& marker) const {
    const int right = Editor.EnvVisual->Width() - Editor.View->ViewMargins.Right,
              bottom = Editor.EnvVisual->Height() - Editor.View->ViewMargins.Bottom;
    // These kinds are bands of levels across the whole width. Higher levels lie further up, so
    // Pos2, the upper one, gives the top. At least one row remains.
    if (marker.Kind > LastTimeMarker) {
        const int top = Editor.View->LevelToPixel(marker.Pos2);
        return {Editor.View->ViewMargins.Left, top, right, std::max(top + 1, Editor.View->LevelToPixel(marker.Pos1))};
    }
    const int left = Editor.View->TimeToPixel(marker.Pos1);
    return {left, Editor.View->ViewMargins.Top, std::max(left + 1, Editor.View->TimeToPixel(marker.Pos2)), bottom};
}

void TPlayMarkers::Invalidate(const TPlayMarker& marker) {
    TRect rect = GetRect(marker);
    if (marker.Kind == TPlayMarker::Cursor) {
        const int trail = int(CursorTrail.size());
        // The trail lies behind the cursor: with 8 colours, 7 columns to the left, or to the right
        // when playing backwards. The extra pixel is on the other side. Paint must stay within
        // this area.
        rect.Left -= marker.Backwards ? 1 : trail - 1;
        rect.Right += marker.Backwards ? trail - 1 : 1;
        const int at = Editor.TimeScroller->ValueToPixel(marker.Pos1);
        // The same stretch in the time bar, which shows the cursor, too.
        const int from = marker.Backwards ? at - 1 : at - trail + 1;
        InvalidateWinRect(Editor.TimeScroller, {from, 1, from + trail + 1, Editor.TimeScroller->Height() - 1});
    }
    Editor.EnvVisual->InvalidateRect(rect);
}

void TPlayMarkers::Paint(const TPlayMarker& marker, TDIB& dib, TRect rect) {
    if (marker.Kind == LineMarker) return dib.AddBrightness(rect, 48);
    if (marker.Kind == TPlayMarker::Cursor) {
        const int step = marker.Backwards ? 1 : -1;
        TRect column = {rect.Left, rect.Top, rect.Left + 1, rect.Bottom};
        // From the newest colour at the cursor to the oldest, one column each. Columns outside the
        // clip are not drawn, but the position still moves on.
        for (auto colour = CursorTrail.rbegin(); colour != CursorTrail.rend(); ++colour) {
            if (dib.IntersectsClipRect(column)) dib.AdjustColor(column, OpaquePixelOf(*colour), TPixel(0xFF000000));
            OffsetRectBy(column, step, 0);
        }
        return;
    }
    // Leaves the first column free, which separates a band from one that ends there.
    if (marker.Kind == GapMarker) rect.Left++;
    const TPixel colour = marker.Colour == -1 ? Editor.Look->MarkerColor : PixelOf(TColor(marker.Colour));
    dib.AdjustColor(rect, colour, TPixel(0x808080));
}

// ---- Following

bool TPlayMarkers::CanFollow() const {
    return Editor.Mouse->DragState == NotDragging && !Editor.Mouse->PointDragging && !IsMouseHeldBy(Editor);
}

void TPlayMarkers::Follow(double position, bool follow) {
    if (!CanFollow()) return;
    if (follow) {
        // Half the visible length before the position puts it in the middle. Ending the glide at
        // once keeps it there while playing goes on.
        Editor.TimeScroller->ScrollTo(position - Editor.TimeScroller->SelLength() * 0.5, true, 0);
        return Editor.TimeScroller->StopSmoothing(true);
    }
    // The position may move freely between an eighth of the width from the left and an eighth from
    // the right; the view stays still meanwhile.
    const double edge = Editor.EnvVisual->Width() * 0.125 * Editor.View->TimePerPixel,
                 start = Editor.TimeScroller->Position();
    const double length = Editor.EnvVisual->Width() * Editor.View->TimePerPixel;
    if (position < start + edge)
        Editor.TimeScroller->ScrollTo(position - edge);
    else if (position > start + length - edge)
        Editor.TimeScroller->ScrollTo(position - (length - 3 * edge));
}
