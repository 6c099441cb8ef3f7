// Where a menu window puts its items, its columns and itself.
#include <algorithm>
#include <cmath>

#include "core/Rects.h"
#include "ui/menus/NewMenu.h"
#include "ui/menus/QuickPopupWindow.h"
#include "vcl/Application.h"

TQuickPopupMenuWindow::TArea TQuickPopupMenuWindow::FindArea() const {
    const TPoint p = FMenu->PopupPoint;
    TMonitor monitor;
    const bool found =
        Screen->MonitorFromPoint({p.X + Prop.BorderWidth, p.Y + Prop.BorderWidth}, monitor, TMonitorDefault::None);
    const TRect work = found ? monitor.WorkareaRect : Screen->WorkAreaRect();
    const TRect& margins = MenuScreenMargins;
    TArea area = {work.Left + margins.Left, work.Top + margins.Top, work.Width() - margins.Left - margins.Right,
                  work.Height() - margins.Top - margins.Bottom - 2 * Prop.BorderWidth};
    if (const auto* bar = dynamic_cast<const TNewMenu*>(FMenu->PopupComponent.Get())) {
        area.Height -= bar->Height();
        if (FMenu->PopupAlign != Popup_Top) area.Top += bar->Height();
    }
    return area;
}

static bool HasMark(const TMenuItem& item) {
    return item.Checked() || item.RadioItem || item.AutoCheck || item.ImageIndex != -1;
}

void TQuickPopupMenuWindow::FindMarkColumns() {
    HasCheckColumn = !FMenu->Options().Has(poHideGutter);
    HasArrowColumn = !FMenu->Options().Has(poHideSubArrows);
    for (int i = 0; i < FItems->Count() && !(HasCheckColumn && HasArrowColumn); i++) {
        const TMenuItem& item = *FItems->Items(i);
        HasCheckColumn |= HasMark(item);
        HasArrowColumn |= item.Count() > 0;
    }
}

// Makes the records. Those that were there keep their animation.
void TQuickPopupMenuWindow::TakeItems() {
    std::vector<TItemRec> old(size_t(FItems->Count()));
    old.swap(Recs);
    for (size_t i = 0; i < Recs.size(); i++) {
        TMenuItem* const item = FItems->Items(int(i));
        TItemRec& rec = Recs[i];
        if (i < old.size() && old[i].Item == item) {
            rec.ArrowLevel = old[i].ArrowLevel;
            rec.HighlightLevel = old[i].HighlightLevel;
            rec.IsAnimated = old[i].IsAnimated;
        }
        rec.Item = item;
        rec.Flags = MenuItemFlags(item);
        if (rec.Flags.Has(qmfHideIfChild)) item->SetVisible(FLevel == 0);
        rec.Kind = item->IsLine() ? MenuCaptionKind(item->Caption()) : mckNormal;
    }
}

static int WidthOf(TQuickFont& font, const String& text, int flags = 0) {
    int width = 0, height = 0;
    font.MeasureText(text, width, height, flags);
    return width;
}

TPoint TQuickPopupMenuWindow::MeasureItem(const TItemRec& rec, const TMenuItem& item) {
    TPoint size;
    if (rec.Kind == mckSeparator) {
        size.Y = 2 * Prop.SeparatorOffset + Prop.SeparatorThickness;
    } else if (rec.Kind == mckHeading) {
        size.Y = Prop.HeadingHeight;
        if (!rec.Flags.Has(qmfStartEllipsis) && !rec.Flags.Has(qmfEndEllipsis)) {
            const int marks = HasCheckColumn ? Prop.CheckColumnWidth : Prop.NoCheckColumnWidth;
            const int arrows = HasArrowColumn ? Prop.ArrowColumnWidth : Prop.NoArrowColumnWidth;
            size.X = 2 * Prop.TextIndent + WidthOf(Prop.HeadingFont, item.Caption().substr(1), QFT_ShowAmpersand) + 1 -
                     arrows + (Prop.HeadingIndent > 0 ? 2 * Prop.HeadingIndent - marks : Prop.TextIndent);
        }
    } else {
        TQuickFont& font = item.Default ? Prop.DefaultFont : Prop.NormalFont;
        size = {2 * Prop.TextIndent + 1 +
                    WidthOf(font, item.Caption(), rec.Flags.Has(qmfNormalCaption) ? QFT_ShowAmpersand : 0),
                Prop.ItemHeight};
        if (const wchar_t glyph = CaptionGlyphOf(item))
            Prop.GlyphColumnWidth =
                std::max(Prop.GlyphColumnWidth, WidthOf(Prop.GlyphFont, String(1, glyph)) + Prop.GlyphGap);
        if (item.ShortCut) size.X += WidthOf(Prop.ShortCutFont, ShortCutToText(item.ShortCut)) + Prop.ShortCutGap;
    }
    if (item.OnMeasureItem) item.OnMeasureItem(const_cast<TMenuItem*>(&item), &QuickCanvas(), size.X, size.Y);
    return size;
}

int TQuickPopupMenuWindow::LayOutRows(int maxHeight) {
    const TRect& padding = Prop.Padding;
    const int empty = padding.Top + padding.Bottom, top = Prop.BorderWidth + padding.Top;
    int height = empty, highest = 0, y = top;
    Columns.assign(1, {0, 0});
    for (TItemRec& rec : Recs) {
        const TMenuItem* const item = rec.Item;
        rec.Column = ColumnCount() - 1;
        rec.Rect = {};
        if (!item || !item->Visible()) continue;
        const TPoint size = MeasureItem(rec, *item);
        if (!rec.Item) continue;  // its own handler freed it
        if (height > empty && (height + size.Y > maxHeight || item->Break != mbNone)) {
            const int bar = item->Break == mbBreak ? Prop.BorderWidth : Prop.ThinBreakWidth;
            Columns.back().Gap = bar + padding.Right + padding.Left;
            highest = std::max(highest, height);
            Columns.push_back({0, 0});
            rec.Column++;
            height = empty;
            y = top;
        }
        height += size.Y;
        Columns.back().Width = std::max(Columns.back().Width, size.X);
        rec.Rect = {0, y, 0, y + size.Y};
        y += size.Y;
    }
    return std::max(highest, height) + 2 * Prop.BorderWidth;
}

int TQuickPopupMenuWindow::LayOutColumns() {
    const int beside = (HasCheckColumn ? Prop.CheckColumnWidth : Prop.NoCheckColumnWidth) +
                       (HasArrowColumn ? Prop.ArrowColumnWidth : Prop.NoArrowColumnWidth) + Prop.GlyphColumnWidth;
    int widest = 0;
    for (TColumn& column : Columns) widest = std::max(widest, column.Width += beside);
    if (FMenu->ColumnWidth > 0 && FItems == FMenu->RootItems() && FMenu->Options().Has(poSingleColumn))
        for (TColumn& column : Columns) column.Width = std::max(FMenu->ColumnWidth, widest);

    int total = Prop.Padding.Left + Prop.Padding.Right + 2 * Prop.BorderWidth;
    for (const TColumn& column : Columns) total += column.Width + column.Gap;
    if (total < Prop.MinWidth) Columns.back().Width += Prop.MinWidth - total;

    std::vector<int> lefts;
    int x = Prop.BorderWidth + Prop.Padding.Left;
    for (const TColumn& column : Columns) {
        lefts.push_back(x);
        x += column.Width + column.Gap;
    }
    for (TItemRec& rec : Recs) {
        if (rec.Rect.Height() == 0) continue;
        rec.Rect.Left = lefts[size_t(rec.Column)];
        rec.Rect.Right = rec.Rect.Left + Columns[size_t(rec.Column)].Width;
    }
    return std::max(total, Prop.MinWidth);
}

void TQuickPopupMenuWindow::ShowScrollBar(bool visible, int range, int widest) {
    ScrollBar->SetVisible(visible);
    Touch().InteractiveGestures = {};
    Touch().InteractiveGestureOptions = {};
    if (!visible) {
        ScrollPos = 0;
        return;
    }
    ScrollBar->LineSize = FMenu->ColumnWidth ? widest + Prop.ThinBreakWidth : 50;
    ScrollBar->PageSize = 4 * ScrollBar->LineSize;
    ScrollBar->SetRange(range);
    ScrollPos = ScrollBar->Position();
    Touch().InteractiveGestures = {igPan};
    Touch().InteractiveGestureOptions = {igoPanSingleFingerHorizontal};
}

void TQuickPopupMenuWindow::Layout(int x, int y, int align) {
    LayoutPoint = {x, y};
    LayoutAlign = align;
    const TArea area = FindArea();
    const int barHeight = int(std::lround(17 * Prop.Scale)) | 1;
    ScrollBar->ArrowsWidth = int(std::lround(23 * Prop.Scale)) | 1;
    Prop.GlyphColumnWidth = 0;
    FindMarkColumns();
    TakeItems();
    int height = LayOutRows(area.Height - barHeight + 1);
    const int total = LayOutColumns(), frame = 2 * Prop.BorderWidth + Prop.Padding.Left + Prop.Padding.Right;
    int widest = 0;
    for (const TColumn& column : Columns) widest = std::max(widest, column.Width);
    const bool isPaged = ColumnCount() > 1 && FMenu->Options().Has(poSingleColumn);
    const int width = isPaged ? widest + frame : std::min(area.Width, total);
    const bool scrolls = ColumnCount() > 1 && (isPaged || width < total);
    if (scrolls) height += barHeight - 1;
    ShowScrollBar(scrolls, total - width, widest);

    if (FLevel == 0 && FMenu->PopupAlign == Popup_Left) x -= width;
    if (FLevel == 0 && FMenu->PopupAlign == Popup_Top) y -= height;
    if (align == haRight) x += 1 - width;
    if (align == haCenter) x -= width / 2;
    x = std::max(area.Left, std::min(x, area.Left + area.Width - width));
    y = std::max(area.Top, std::min(y, area.Top + area.Height - height));
    SetBounds(x, y, width, height);
    if (scrolls)
        ScrollBar->SetBounds(Prop.BorderWidth, height - barHeight - Prop.BorderWidth, width - 2 * Prop.BorderWidth,
                             barHeight);
    IsLayoutPending = false;
}

// Items came, went or changed while the window is open.
void TQuickPopupMenuWindow::LayOutIfPending() {
    if (!IsLayoutPending || !FMenu) return;
    if (!FItems) return FMenu->CloseWindow(this);
    Layout(LayoutPoint.X, LayoutPoint.Y, LayoutAlign);
    if (!CanSelectItem(FHot) || IndexOf(FHot) < 0) FHot = nullptr;
    Invalidate();
}

// The default item, or the chosen one of a menu that has nothing but radio items.
void TQuickPopupMenuWindow::HighlightFirst() {
    TMenuItem *byDefault = nullptr, *checked = nullptr;
    bool areAllRadio = true;
    for (const TItemRec& rec : Recs) {
        TMenuItem* const item = rec.Item;
        const bool isRadio = item && item->Visible() && item->RadioItem;
        areAllRadio &= isRadio;
        if (isRadio && item->Checked()) checked = item;
        if (item && item->Default && CanSelectItem(item)) byDefault = item;
    }
    TMenuItem* const first = byDefault ? byDefault : areAllRadio ? checked : nullptr;
    if (!first) return;
    const TWeakRef item(first);
    SetHot(first, true, false);
    if (FMenu && item && item->Count() && CanSelectItem(item)) FMenu->SelectItem(item);
}
