#include "controls/QuickBorderedControl.h"

void TQuickBorderedControl::SetBorderStyle(TQuickBorderStyle style) {
    if (style == FBorderStyle) return;
    FBorderStyle = style;
    if (HasOwnBuffer()) Perform(CM_RECREATEWND);
}

void TQuickBorderedControl::SetBevelDepth(int depth) {
    FBevelDepth = depth;
    RedrawBorder();
}

void TQuickBorderedControl::RedrawBorder() {
    if (HandleAllocated()) RedrawWindow(WindowHandle(), nullptr, nullptr, RDW_FRAME | RDW_INVALIDATE);
}

// The part of the window outside its client area; region is what has to be painted, on the screen: null or 1 for all.
void TQuickBorderedControl::PaintBorder(TMessage& message) {
    RECT window, client;
    GetWindowRect(WindowHandle(), &window);
    ::GetClientRect(WindowHandle(), &client);
    MapWindowPoints(WindowHandle(), nullptr, reinterpret_cast<POINT*>(&client), 2);
    const HDC dc = GetDCEx(WindowHandle(), nullptr, DCX_WINDOW | 0x10000);  // 0x10000: with the window's style
    if (!dc) return;
    const HRGN border = CreateRectRgnIndirect(&window), inside = CreateRectRgnIndirect(&client);
    if (message.WParam > 1) CombineRgn(border, border, reinterpret_cast<HRGN>(message.WParam), RGN_AND);
    if (CombineRgn(border, border, inside, RGN_DIFF) > NULLREGION) {
        OffsetRgn(border, -window.left, -window.top);
        ExtSelectClipRgn(dc, border, RGN_AND);
        TShadePair shades;
        shades.Init(ColorToRGB(GetParentBackColor(this)), FBevelDepth);
        TCanvas canvas;
        canvas.SetHandle(dc);
        DrawGdiBorderCanvas(FBorderStyle, canvas, {0, 0, window.right - window.left, window.bottom - window.top},
                            shades);
        canvas.SetHandle(nullptr);
    }
    DeleteObject(inside);
    DeleteObject(border);
    ReleaseDC(WindowHandle(), dc);
}

void TQuickBorderedControl::Dispatch(TMessage& message) {
    const int border = BorderStyleWidth(FBorderStyle);
    switch (message.Msg) {
        case WM_NCCALCSIZE: {
            if (!HasOwnBuffer()) break;
            // Both forms of the message begin with the rectangle.
            RECT& client = *reinterpret_cast<RECT*>(message.LParam);
            InflateRect(&client, -border, -border);
            message.Result = 0;
            return;
        }
        case WM_NCHITTEST:
            message.Result = HTCLIENT;
            return;
        case WM_NCPAINT:
            if (border == 0 || !HasOwnBuffer()) break;
            PaintBorder(message);
            return;
        case CM_PARENTCOLORCHANGED:
            TExtraQuickCustomControl::Dispatch(message);
            RedrawBorder();
            return;
    }
    TExtraQuickCustomControl::Dispatch(message);
}
