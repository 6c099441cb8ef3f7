/*
 * Shows a menu's visible top items side by side, highlights one and runs its sub-menu. Presses and
 * drags go through TrackMouse, arrow keys through StepHot, to SwitchTo, which moves the highlight,
 * closes the open menu and posts a message. Dispatch hands that to OpenMenu, which keeps Tracking
 * set while the sub-menu runs. FHotIndex counts Records, not the menu's own items, because hidden
 * ones have no record. The bar may be destroyed during callbacks, hence the weak references tested
 * after them.
 */
#include "ui/menus/NewMenu.h"

#include <cmath>

#include "core/Colors.h"
#include "graphics/AggRenderer.h"

constexpr UINT openMenuMessage = WM_USER + 333;  // WParam: which

void TNewMenu::Init() {
    TQuickCustomControl::Init();
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfDIBOnly);
    ControlStyle -= csDoubleClicks;
    QuickFont();
}

void TNewMenu::Shutdown() {
    if (Tracking) SetTrackingMenuBar(nullptr);
    TQuickCustomControl::Shutdown();
}

void TNewMenu::SetStyle(TNewMenuStyle style) {
    FStyle = style;
    SetTransparent(style == MB_Transparent);
    Invalidate();
}

// ---- Items

void TNewMenu::SetMirrorMenu(TMenu* menu) {
    // Ends the old menu's notification, or it would still report to this bar.
    if (FMirrorMenu) FMirrorMenu->RemoveFreeNotification(this);
    FMirrorMenu = menu;
    Records.clear();
    FHotIndex = -1;
    if (menu) {
        menu->FreeNotification(this);
        for (int i = 0; i < menu->Items()->Count(); i++) {
            TMenuItem* const item = menu->Items()->Items(i);
            if (!item->Visible()) continue;
            String caption = AnsiUpperCase(item->Caption());
            // Paint draws with QFT_ShowAmpersand, so a mark left in would show; "&File" is stored
            // as FILE.
            std::erase(caption, L'&');
            Records.push_back({item, 0, 0, caption});
        }
    }
    Layout();
}

void TNewMenu::Notification(TComponent* component, TOperation operation) {
    TQuickCustomControl::Notification(component, operation);
    if (operation != opRemove || component != FMirrorMenu.Get()) return;
    // The records describe items of the menu that is going away and the highlight indexes them, so
    // all three are dropped together.
    FMirrorMenu = nullptr;
    Records.clear();
    FHotIndex = -1;
    Invalidate();
}

static bool IsLine(const TNewMenuItem& record) {
    return !record.Item || record.Item->IsLine();
}

// What the texts leave of the width is shared equally.
void TNewMenu::Layout(int itemWidth, int lineWidth) {
    if (Records.empty()) return Invalidate();
    std::vector<double> widths;
    double sum = 0;
    for (const TNewMenuItem& record : Records) {
        double width = IsLine(record) ? lineWidth : itemWidth, height = 0;
        if (!IsLine(record) && itemWidth < 0) QuickFont().MeasureTextF(record.Caption, width, height);
        widths.push_back(width);
        sum += width;
    }
    // For a width of 300 and texts of 40, 60 and 50, each item gains 50 and the right ends fall at
    // 90, 200 and 300. With an edge of 3 the first two become 93 and 197, which widens the outer
    // items.
    const double extra = (Width() - sum) / double(Records.size());
    const int edge = Metrics().Scale(3);  // the outer items reach to the frame
    double total = 0;
    for (size_t i = 0; i < Records.size(); i++) {
        total += widths[i] + extra;
        // Rounds the running total, not the single widths, so rounding errors don't add up along
        // the bar.
        Records[i].Right = int(std::lround(total));
        if (i == 0) Records[i].Right += edge;
        // With two records the line above has already moved their common border; i > 0 keeps this
        // one from undoing it.
        if (i > 0 && i + 2 == Records.size()) Records[i].Right -= edge;
        Records[i].Left = i ? Records[i - 1].Right : 0;
    }
    Invalidate();
}

void TNewMenu::Resize() {
    TQuickCustomControl::Resize();
    Layout();
}

bool TNewMenu::SetHotIndex(int index) {
    if (index == FHotIndex || index >= int(Records.size())) return false;
    if (index >= 0 && IsLine(Records[size_t(index)])) return false;
    FHotIndex = index;
    Invalidate();
    return true;
}

// ---- Opening

void TNewMenu::SwitchTo(int index) {
    if (!SetHotIndex(index)) return;
    const TWeakRef self(this);
    CloseQuickPopupMenu();
    // Posted, not called: OpenMenu gives up while Tracking is set, so the running call has to
    // unwind before the next menu can open.
    if (self) PostMessageW(Handle(), openMenuMessage, WPARAM(index), 0);
}

void TNewMenu::OpenMenu(int index) {
    if (Tracking) return;
    struct TTracking {  // ends even when a handler of the menu fails, or the bar would never open one again
        ~TTracking() {
            // The bar may have been destroyed while the menu ran.
            if (!Bar) return;
            Bar->Tracking = false;
            SetTrackingMenuBar(nullptr);
            Bar->SetHotIndex(-1);
        }
        const TWeakRef<TNewMenu> Bar;
    } const tracking{this};
    SetTrackingMenuBar(this);
    Tracking = true;
    // Needed again after a switch, because the end of the previous tracking has cleared the
    // highlight.
    SetHotIndex(index);
    OpenHotMenu();
}

void TNewMenu::OpenHotMenu() {
    auto* const menu = dynamic_cast<TQuickPopupMenu*>(FMirrorMenu.Get());
    if (!menu || FHotIndex < 0 || IsLine(Records[size_t(FHotIndex)])) return;
    const TNewMenuItem& record = Records[size_t(FHotIndex)];
    const int line = Metrics().LineWidth;
    // The sub-menu overlaps the bar by one line width: with a bar 24 high and a line of 1 it opens
    // at 23, or at 1 with Popup_Top.
    const TPoint p = ClientToScreen({record.Left, menu->PopupAlign == Popup_Top ? line : Height() - line});
    RunQuickPopupMenu(menu, p.X, p.Y, this, record.Item);
}

// ---- Mouse and keys

void TNewMenu::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TQuickCustomControl::MouseDown(button, shift, x, y);
    if (self) TrackMouse(x, y);
}

void TNewMenu::MouseMove(TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TrackMouse(x, y);
    if (self) TQuickCustomControl::MouseMove(shift, x, y);
}

void TNewMenu::TrackMouse(int x, int y) {
    if (!Tracking) {
        // Before a menu is open only a captured mouse counts, so plain hovering opens nothing.
        if (GetCaptureControl() != this) return;
        const TWeakRef self(this);
        if (OnPopup) OnPopup(this);
        if (!self) return;
    }
    if (x < 0 || x >= Width() || y < 0 || y >= Height()) return;
    // Looks from the right for a record that starts at or before x: with left ends 0, 93 and 197,
    // an x of 150 gives record 1. On a line SwitchTo does nothing.
    int index = int(Records.size()) - 1;
    while (index >= 0 && Records[size_t(index)].Left > x) --index;
    if (index >= 0) SwitchTo(index);
}

void TNewMenu::StepHot(int direction) {
    const int count = int(Records.size());
    if (FHotIndex < 0) return;
    for (int i = 1; i < count; i++) {
        // Adding a multiple of count keeps the remainder from being negative: with 5 records,
        // going left from 0 gives (0 - 1 + 10) % 5 = 4.
        const int index = (FHotIndex + direction * i + count * 2) % count;
        if (!IsLine(Records[size_t(index)])) return SwitchTo(index);
    }
}

void TNewMenu::Dispatch(TMessage& message) {
    switch (message.Msg) {
        case WM_KEYDOWN:
            if (message.WParam == VK_LEFT) return StepHot(-1);
            if (message.WParam == VK_RIGHT) return StepHot(1);
            break;
        case openMenuMessage:
            return OpenMenu(int(message.WParam));
        case CM_FONTCHANGED:
            TQuickCustomControl::Dispatch(message);
            // The widths of the texts depend on the font, so the records are placed again.
            Layout();
            return;
    }
    TQuickCustomControl::Dispatch(message);
}

// ---- Painting

void TNewMenu::Paint() {
    TDIB& dib = *QuickCanvas().DIB;
    const TColor base = ColorToRGB(Color());
    const int luma = ColorLuma(base);
    // Scaled by luma, so a dark bar is shifted less: a luma of 128 gives -36, one of 32 gives -9.
    const TPixel edge = OpaquePixelOf(BrightenColor(base, -72 * luma / 256));
    TPixel hotText = OpaquePixelOf(ExtraColor);
    if (hotText == TPixel(0xFFFFFFFF)) hotText = TPixel(0xFFFEFEFE);  // plain white stands for the font's own colour
    const TRect all = {0, 0, Width(), Height()};
    if (FStyle != MB_Transparent) dib.FillFramedRect(all, edge, OpaquePixelOf(base), 256, Metrics().LineWidth);
    for (int i = 0; i < int(Records.size()); i++) {
        const TNewMenuItem& record = Records[size_t(i)];
        TRect r = {record.Left, 0, record.Right, Height()};
        if (IsLine(record)) {
            const int middle = (r.Left + r.Right) / 2, gap = int(std::lround(Height() / 3.0));
            dib.FillRect({middle, gap, middle + 1, Height() - gap}, edge);
            continue;
        }
        if (i == FHotIndex && FStyle == MB_Transparent) PaintHotGlow(r);
        if (i == FHotIndex && FStyle != MB_Transparent) PaintHot(r, BrightenColor(base, -88 * luma / 256), i);
        dib.DrawText(QuickFont(), record.Caption, r, QFT_Center | QFT_VCenterCapitals | QFT_ShowAmpersand,
                     i == FHotIndex ? hotText : QuickFont().GetRGBAColor(), 272);
    }
}

// Rises from the menu below.
void TNewMenu::PaintHotGlow(const TRect& r) {
    TDIB& dib = *QuickCanvas().DIB;
    // Drops the alpha byte so that each fill can add its own.
    const TColor frame = DefaultMenuProp->FrameColor & 0xFFFFFF, opaque = frame | 0xFF000000;
    IAggRenderer* const renderer = dib.GetRenderer();
    if (!renderer) return;
    dib.TranslateRenderer();
    const auto fill = [&](TColor color, float curve, int flags, double left, double right, double top) {
        dib.SetRendererGradient(color, frame, curve, flags, 1);
        renderer->NoLine();
        renderer->LinearGradient(0, r.Bottom, 0, top, 1);
        renderer->Rectangle(left, r.Top, right, r.Bottom);
    };
    fill(frame | 0xAF000000, -0.25f, 3, r.Left, r.Right, r.Height() / 2.0);
    fill(opaque, -1.5f, 0, r.Left, r.Left + 1, r.Top);
    fill(opaque, -1.5f, 0, r.Right - 1, r.Right, r.Top);
}

void TNewMenu::PaintHot(const TRect& r, TColor shade, int index) {
    TDIB& dib = *QuickCanvas().DIB;
    const TColor frame = DefaultMenuProp->FrameColor, soft = BlendColor(shade, frame, 128);
    const int line = Metrics().LineWidth, border = DefaultMenuProp->BorderWidth;
    const bool isFirst = index == 0, isLast = index + 1 == int(Records.size());
    dib.FillRect(r, OpaquePixelOf(shade));
    const int top = r.Top + line;
    const auto strip = [&](int left, bool isOuter) {
        dib.GradientFillRect({left, top, left + border, r.Bottom}, OpaquePixelOf(isOuter ? soft : shade),
                             OpaquePixelOf(frame), 256);
    };
    strip(r.Left, isFirst);
    strip(r.Right - border, isLast);
    dib.FillRect({r.Left, r.Top, r.Right, top}, OpaquePixelOf(soft));
    // Drawn after the strips, because they run down to r.Bottom and would cover it.
    dib.FillRect({r.Left, r.Bottom - line, r.Right, r.Bottom}, OpaquePixelOf(frame));
}
