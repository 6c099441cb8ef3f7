// Where the parts of a scroll bar lie, and their styles.
#include <algorithm>
#include <cmath>

#include "controls/scrolling/QuickScrollerParts.h"
#include "controls/Shades.h"
#include "core/Rects.h"
#include "graphics/TouchTools.h"

void TQuickScroller::Init() {
    TQuickBorderedControl::Init();
    ControlStyle -= TControlStyle{csAcceptsControls, csSetCaption};
    ControlStyle += csDesignInteractive;
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfTouchTarget);
    QuickFont();
    Handle = Create<TQuickScrollerHandle>(this);
    Handle->Tag = spHandle;
    SetupPart(*Handle);
    SetColor(0xC0C0C0);
    SetStyle(ssDefault);
    SetOptions(FOptions);
}

void TQuickScroller::Loaded() {
    TQuickBorderedControl::Loaded();
    const String text = Text();
    SetOptions(FOptions + TNumBarOptions{nbPaint_Arrows, nbPaint_Handle});
    if (!FOptions.Has(nbShowNumber)) SetText(text);
}

void TQuickScroller::CreateWnd() {
    TQuickBorderedControl::CreateWnd();
    UpdateLayout();
}

void TQuickScroller::ChangeScale(int m, int d) {
    TQuickBorderedControl::ChangeScale(m, d);
    if (m == d) return;
    const int line = Metrics().LineWidth;
    SetArrowsWidth(m * (FArrowsWidth - line) / d + line);
    if (FOptions.Has(nbArrowsOnly) && !IsVertical()) SetWidth(2 * FArrowsWidth - line);
}

void TQuickScroller::SetOrientation(TTrackBarOrientation value) {
    FOrientation = value;
    for (int i = 0; i < 2; i++)
        if (Arrows[i]) Arrows[i]->Tag = 2 * IsVertical() + i;
    if (IsVertical())
        Handle->SetLeft(0);
    else
        Handle->SetTop(0);
    SetBtnStyle(FBtnStyle);
    UpdateLayout();
}

void TQuickScroller::SetArrowsWidth(int value) {
    FArrowsWidth = std::max(value, 0);
    UpdateLayout();
}

const String& TQuickScroller::Text() const {
    return Handle->Caption();
}

void TQuickScroller::SetText(const String& value) {
    Handle->SetCaption(value);
}

// ---- Parts

void TQuickScroller::SetupPart(TQuickBtn& part) {
    part.SetParent(this);
    part.SetStayDown(false);
    part.SetOptions(part.Options() + TTransBtnOptions{tbNoLostFocus, tbBorder});
    part.SetQuickFlags(part.QuickFlags() | qfDesignHit);
    part.SetHighVisibility(HV_Always);
}

void TQuickScroller::CreateArrows() {
    for (int i = 0; i < 2; i++) {
        Arrows[i] = Create<TQuickScrollerBtn>(this);
        Arrows[i]->Tag = 2 * IsVertical() + i;
        SetupPart(*Arrows[i]);
    }
    SetBtnStyle(FBtnStyle);
}

// After a change of the options.
void TQuickScroller::UpdateParts() {
    if (!FOptions.Has(nbHideArrows) && !Arrows[0]) CreateArrows();
    Handle->SetCaption({});
    TTransBtnOptions options = Handle->Options();
    options.Put(tbTextCenterUpper, FOptions.Has(nbShowNumber));
    Handle->SetOptions(options);
    UpdateLayout();
    Invalidate();
}

// ---- Place

TRect TQuickScroller::Lengthwise(int from, int to, int low, int high) const {
    return IsVertical() ? TRect{low, from, high, to} : TRect{from, low, to, high};
}

int TQuickScroller::HandleStart() const {
    return Along(Handle->Left(), Handle->Top());
}

void TQuickScroller::UpdateLayout() {
    if (IsLoading() || !HandleAllocated()) return;
    const TRect client = GetClientRect();
    const int length = Along(client.Right, client.Bottom), thickness = Along(client.Bottom, client.Right);
    const int line = Metrics().LineWidth, own = Handle->BorderStyle() == bsNone ? line : 0;
    int pages = 0;
    if (FOptions.Has(nbPages)) {
        PageWidth = thickness;
        pages = PageCount() * thickness;
        FArrowsWidth = std::max((length - pages) / 2, 0);
    }
    if (FOptions.Has(nbArrowsOnly)) FArrowsWidth = (length + line) / 2;
    FTrackStart = line;
    if (Arrows[0]) {
        const bool fits = FOptions.Has(nbCanSelect) || length >= 2 * FArrowsWidth - line;
        const bool isShown = Enabled() && fits && !FOptions.Has(nbHideArrows);
        for (int i = 0; i < 2; i++) {
            Arrows[i]->SetVisible(isShown);
            if (!isShown) continue;
            const int start = i == 0 ? 0 : length - FArrowsWidth;
            Arrows[i]->SetBoundsRect(Lengthwise(start, start + FArrowsWidth, 0, thickness));
        }
        if (isShown) FTrackStart = FArrowsWidth + own;
    }
    FTrackLength = std::max(FOptions.Has(nbPages) ? pages - 2 * own : length - 2 * FTrackStart, 0);
    if (IsVertical())
        Handle->SetWidth(thickness);
    else
        Handle->SetHeight(thickness);
    PlaceHandle();
    UpdateHandleSize();
}

// Of a handle that isn't a selection.
int TQuickScroller::WantedHandleSize(int room) {
    const TDispMetrics& metrics = Metrics();
    const double steps = std::min(Range.MoveMax - Range.MoveMin, 1e9);
    int size, least = 0;
    if (FOptions.Has(nbPages)) {
        size = PageWidth;
    } else {
        size = FOptions.Has(nb1To1KnobWidth) ? room - Round(steps) : Round(room / (steps + 1));
        if (!FOptions.Has(nbReversed))
            least = std::max(metrics.Scale(11), std::min(metrics.Scale(22), Round(room * 2 / 3.0)));
    }
    const bool hasRoom = least < FTrackLength;
    if (FOptions.Has(nbShowNumber)) {
        const String widest = IntToStr(Round64(std::max(std::fabs(Range.Min), std::fabs(Range.Max))));
        int width = 0, height = 0;
        QuickFont().MeasureText(widest, width, height);
        least = metrics.Scale(width + 16);
    }
    size = std::max(size, least);
    if (OnSetKnobWidth) OnSetKnobWidth(this, size);
    size = std::clamp(size, 0, room);
    if (FOptions.Has(nbSnapKnobWidth) && FStyle == ssDefault) {
        const int grid = metrics.Scale(3), lines = 2 * metrics.LineWidth;
        size = std::max(grid * ((lines + size) / grid) - lines, 0);
    }
    Handle->SetVisible(Enabled() && hasRoom);
    return size;
}

void TQuickScroller::UpdateHandleSize() {
    if (!Parent()) return;
    if (FOptions.Has(nbCanSelect)) {
        HandleFixed = 0;
        Handle->SetVisible(true);
        return;
    }
    const int lines = 2 * Metrics().LineWidth;
    const TWeakRef self(this);
    FHandleSize = WantedHandleSize(FTrackLength + lines);
    if (!self) return;
    HandleFixed = FHandleSize - lines;
    PlaceHandle();
}

int TQuickScroller::ValueToPixel(double value) const {
    const double steps = Range.MoveMax - Range.MoveMin;
    if (!(steps > 0)) return FTrackStart;
    const double pixels = (FTrackLength - HandleFixed) * ((value - Range.MoveMin) / steps);
    return FTrackStart + Round(std::clamp(pixels, -1e8, 1e8));
}

double TQuickScroller::PixelToValue(int pixel) const {
    const int room = FTrackLength - HandleFixed;
    if (room <= 0) return Range.MoveMin;
    return (pixel - FTrackStart) * (Range.MoveMax - Range.MoveMin) / room + Range.MoveMin;
}

void TQuickScroller::PlaceHandle() {
    const int line = Metrics().LineWidth;
    const double value = std::clamp(View.Start, Range.MoveMin, Range.MoveMax);
    int start = ValueToPixel(value);
    if (FOptions.Has(nbCanSelect)) {
        start = std::max(std::min(start, FTrackStart + FTrackLength - 3 * line), FTrackStart);
        const int end = ValueToPixel(std::min(value + View.Length, Range.MoveMax));
        FHandleSize = std::max(end - start, 3 * line) + 2 * line;
    }
    const TRect old = Handle->BoundsRect();
    const TRect now = IsVertical() ? TRect{old.Left, start - line, old.Right, start - line + FHandleSize}
                                   : TRect{start - line, old.Top, start - line + FHandleSize, old.Bottom};
    if (now != old) {
        Handle->SetBoundsRect(now);
        // The track ends in a line beside the handle.
        for (TRect r : {old, now}) {
            InflateRectBy(r, line);
            InvalidateRect(r);
        }
    }
    // The ends of a selection are easy to grab.
    Handle->SetHotMargin(FOptions.Has(nbCanSelect) ? Metrics().Scale(InputDeviceType == 2 ? 24 : 2) : 0);
    if (FOptions.Has(nbShowNumber)) Handle->SetCaption(IntToStr(Round64(View.Start)));
}

// ---- Styles

void TQuickScroller::SetStyle(TQuickScrollerStyle value) {
    FStyle = value;
    SetTransparent(value != ssDefault && value != ssSimpleOpaque && value != ssSoberOpaque);
    SetBtnStyle(FBtnStyle);
}

void TQuickScroller::UpdateWindowStyle() {
    TQuickBorderedControl::UpdateWindowStyle();
    if (Handle) SetBtnStyle(FBtnStyle);  // its border depends on the bar's transparency
}

void TQuickScroller::SetBtnStyle(TBtnFrameStyle value) {
    FBtnStyle = value == FS_Transparent ? FS_VectorTransparent : value;
    for (TQuickBtn* part :
         {static_cast<TQuickBtn*>(Arrows[0]), static_cast<TQuickBtn*>(Arrows[1]), static_cast<TQuickBtn*>(Handle)})
        if (part) StylePart(*part);
    if (Arrows[0]) ShapeArrows();
    UpdateLayout();
}

void TQuickScroller::StylePart(TQuickBtn& part) {
    part.SetColor(FStyle == ssDefault ? Shades.Base : Shades.Shade(1.35f));
    part.SetStyle(FBtnStyle);
    bool showsPressed = FBtnStyle == FS_GolFlat2;
    if (showsPressed) {
        part.SetBorderStyle(bsBlack);
    } else {
        part.SetFXType(FX_Color);
        part.FXWhen = FX_OnOver;
        part.FXAttack = 96;
        part.FXRelease = 48;
        if (FBtnStyle == FS_VectorTransparent) {
            part.SetBorderStyle(bsNone);
        } else if (FBtnStyle == FS_SoberGlass) {
            part.SetBorderStyle(bsRoomSingle);
        } else {
            part.SetBorderStyle(Transparent() ? bsMiterSingle : bsRoomSingle);
            showsPressed = !Transparent() && FBtnStyle != FS_SoberLight && FBtnStyle != FS_SoberLightFill;
        }
    }
    TTransBtnOptions options = part.Options();
    options.Put(tbShowPressed, showsPressed);
    part.SetOptions(options);
}

void TQuickScroller::ShapeArrows() {
    TBtnCornerStyle end = BC_Square;
    if (FStyle == ssArrowEnds) end = IsVertical() ? BC_Arrow_Out_V : BC_Arrow_Out_H;
    if (FStyle == ssRoundedEnds) end = IsVertical() ? BC_Rounded_Full_V : BC_Rounded_Full_H;
    if (IsVertical()) {
        Arrows[0]->SetCorners({end, end, BC_Square, BC_Square});
        Arrows[1]->SetCorners({BC_Square, BC_Square, end, end});
    } else {
        Arrows[0]->SetCorners({end, BC_Square, BC_Square, end});
        Arrows[1]->SetCorners({BC_Square, end, end, BC_Square});
    }
}
