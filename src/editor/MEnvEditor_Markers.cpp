// Play positions: markers and the play cursor with its trail, following them, and the overview in the time scroll bar.
#include <algorithm>
#include <cmath>

#include "controls/buttons/BtnFrames.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/Rects.h"
#include "editor/EditorParts.h"

// Kinds up to LastTimeMarker are vertical marks at times. Those above it are horizontal marks at
// levels.
constexpr int LineMarker = 0, GapMarker = 2, CursorMarker = 3, LastTimeMarker = 255;

// ---- The list

void TMEnvEditor::SetPlayMarker(const TPlayMarker& marker) {
    // Key identifies a marker, so a known key is updated in place. An equal marker causes no
    // repainting. Otherwise the old place is invalidated before it is overwritten, or its picture
    // would stay on screen.
    const auto old = std::ranges::find(PlayMarkers, marker.Key, &TPlayMarker::Key);
    if (old == PlayMarkers.end()) {
        PlayMarkers.push_back(marker);
    } else {
        if (*old == marker) return;
        InvalidatePlayMarker(*old);
        *old = marker;
    }
    InvalidatePlayMarker(marker);
}

void TMEnvEditor::RemovePlayMarker(int key) {
    const auto found = std::find_if(PlayMarkers.rbegin(), PlayMarkers.rend(), [key](auto& m) { return m.Key == key; });
    if (found == PlayMarkers.rend()) return;
    InvalidatePlayMarker(*found);
    // base() points one past the element that the reverse iterator means, hence the - 1.
    PlayMarkers.erase(found.base() - 1);
}

void TMEnvEditor::ClearPlayMarkers() {
    for (const TPlayMarker& marker : PlayMarkers) InvalidatePlayMarker(marker);
    PlayMarkers.clear();
}

void TMEnvEditor::ShowPlayCursor(double position, TColor colour) {
    // The last entry is the cursor itself in full colour, so the trail needs at least one entry.
    // Going back from there, each entry is weaker by TrailFactor: with 0.5 the scales are 64, 32,
    // 16.
    CursorTrail.back() = colour;
    float strength = 1;
    for (size_t i = CursorTrail.size() - 1; i-- > 0;) {
        strength *= TrailFactor;
        CursorTrail[i] = ScaleColor(colour, Round(128 * strength));
    }
    SetPlayMarker({position, position, CursorMarker, -1, -1, 0});
}

// ---- Where they are

TRect TMEnvEditor::GetPlayMarkerRect(const TPlayMarker& marker) const {
    const int right = EnvVisual->Width() - ViewMargins.Right, bottom = EnvVisual->Height() - ViewMargins.Bottom;
    if (marker.Kind > LastTimeMarker) {
        const int top = LevelToPixel(marker.Pos2);
        // Pos2 is the upper level. The rectangle is at least one pixel thick, so a marker with
        // equal positions still shows.
        return {ViewMargins.Left, top, right, std::max(top + 1, LevelToPixel(marker.Pos1))};
    }
    const int left = TimeToPixel(marker.Pos1);
    return {left, ViewMargins.Top, std::max(left + 1, TimeToPixel(marker.Pos2)), bottom};
}

void TMEnvEditor::InvalidatePlayMarker(const TPlayMarker& marker) {
    TRect rect = GetPlayMarkerRect(marker);
    if (marker.Kind == CursorMarker) {
        const int trail = int(CursorTrail.size());
        // The trail lies behind the cursor, on the left when playing forwards. With 4 entries and
        // the cursor at 100, the columns 97 to 100 are painted and 97 to 102 is invalidated.
        // Playing backwards mirrors this.
        rect.Left -= marker.Backwards ? 1 : trail - 1;
        rect.Right += marker.Backwards ? trail - 1 : 1;
        const int at = TimeScroller->ValueToPixel(marker.Pos1);
        const int from = marker.Backwards ? at - 1 : at - trail + 1;
        InvalidateWinRect(TimeScroller, {from, 1, from + trail + 1, TimeScroller->Height() - 1});
    }
    EnvVisual->InvalidateRect(rect);
}

void TMEnvEditor::PaintPlayMarker(const TPlayMarker& marker, TDIB& dib, TRect rect) {
    if (marker.Kind == LineMarker) return dib.AddBrightness(rect, 48);
    if (marker.Kind == CursorMarker) {
        const int step = marker.Backwards ? 1 : -1;
        TRect column = {rect.Left, rect.Top, rect.Left + 1, rect.Bottom};
        // Starts with the last entry, at the cursor, and steps away from it as the colours fade.
        // This must cover no more than InvalidatePlayMarker invalidates.
        for (auto colour = CursorTrail.rbegin(); colour != CursorTrail.rend(); ++colour) {
            if (dib.IntersectsClipRect(column)) dib.AdjustColor(column, OpaquePixelOf(*colour), TPixel(0xFF000000));
            OffsetRectBy(column, step, 0);
        }
        return;
    }
    if (marker.Kind == GapMarker) rect.Left++;
    // A Colour of -1 stands for the editor's own MarkerColor.
    const TPixel colour = marker.Colour == -1 ? MarkerColor : PixelOf(TColor(marker.Colour));
    dib.AdjustColor(rect, colour, TPixel(0x808080));
}

// ---- Following

bool TMEnvEditor::CanFollow() const {
    // The view is not scrolled by itself while the mouse drags something or holds a scroll bar.
    return Mouse->DragState < 0 && QuickCaptureControl != this && !IsScrollerHeld();
}

void TMEnvEditor::FollowPlayPosition(double position, bool follow) {
    if (!CanFollow()) return;
    if (follow) {
        TimeScroller->ScrollTo(position - TimeScroller->SelLength() * 0.5, true, 0);
        return TimeScroller->StopSmoothing(true);
    }
    // An eighth of the view at each side is the edge. For a view 8 long starting at 10, positions
    // from 11 to 17 cause no scrolling. At 17.5 the view moves to 12.5, which leaves three eighths
    // of it ahead of the cursor.
    const double edge = EnvVisual->Width() * 0.125 * TimePerPixel, start = TimeScroller->Position();
    const double length = EnvVisual->Width() * TimePerPixel;
    if (position < start + edge)
        TimeScroller->ScrollTo(position - edge);
    else if (position > start + length - edge)
        TimeScroller->ScrollTo(position - (length - 3 * edge));
}

void TMEnvEditor::ScrollSelectionIntoView(bool force) {
    // force overrides a drag in progress, but without a selection nothing happens.
    if (!HasSelection() || (!force && !CanFollow())) return;
    const double start = TimeScroller->Position(), length = TimeScroller->SelLength();
    if (SelStart < start)
        TimeScroller->ScrollTo(SelStart);
    else if (SelEnd > start + length)
        TimeScroller->ScrollTo(std::min(SelEnd - length, SelStart));
}

// ---- The overview. The part that the view shows, below the handle, is the brighter one.

void TMEnvEditor::TimeScrollerPaintKnob(TObject*, TQuickControlCanvasEx& canvas, TRect rect, int part, int) {
    TimeScroller->PaintDefaultPart(part);
    // Only parts with negative numbers get the overview. The default drawing above has been done
    // for all parts by then.
    if (!Sample || Sample->IsEmpty() || !canvas.DIB || part >= 0) return;
    TDIB& dib = *canvas.DIB;
    const TRect clip = dib.GetClipRect();
    // From the bar's pixels to those of the part
    const int shift = part == spHandle ? TimeScroller->HandleStart() : 0;
    InflateRectBy(rect, -Metrics().LineWidth);
    if (dib.IntersectClipRect(rect)) {
        const int from = TimeScroller->ValueToPixel(0) - shift, to = TimeScroller->ValueToPixel(TotalTime) - shift;
        const TColor colour = BrightenColor(TimeScroller->Color(), part == spHandle ? 136 : 20);
        if (to > from) Scope->PaintWave(dib, {from, rect.Top, to, rect.Bottom}, OpaquePixelOf(colour));
        if (HasSelection()) {
            TRect selection = GetScrollerSelectionRect();
            OffsetRectBy(selection, -shift, 0);
            dib.AdjustColor(selection, SelectionColor, TPixel(0x808080));
        }
        for (const TPlayMarker& marker : PlayMarkers) {
            // Only the play cursor appears in the overview. PaintPlayMarker adds its trail to the
            // one column given here.
            if (marker.Kind != CursorMarker) continue;
            const int at = TimeScroller->ValueToPixel(marker.Pos1) - shift;
            PaintPlayMarker(marker, dib, {at, rect.Top, at + 1, rect.Bottom});
        }
    }
    // IntersectClipRect has narrowed the clip, so the saved one is put back whether or not
    // anything was painted.
    dib.SetClipRect(clip);
}
