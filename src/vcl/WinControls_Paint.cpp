// Painting of windowed controls and of those without a window on them.
#include "vcl/WinControls.h"

TBrush& TWinControl::Brush() {
    if (!FBrush) FBrush = std::make_unique<TBrush>();
    FBrush->SetColor(Color());
    return *FBrush;
}

void TWinControl::Invalidate() {
    if (FHandle) InvalidateRect(FHandle, nullptr, !ControlStyle.Has(csOpaque));
}

void TWinControl::Repaint() {
    Invalidate();
    Update();
}

void TWinControl::Update() {
    if (FHandle) UpdateWindow(FHandle);
}

void TWinControl::PaintHandler(TMessage& message) {
    PAINTSTRUCT paint{};
    const HDC given = HDC(message.WParam);
    const HDC dc = given ? given : BeginPaint(FHandle, &paint);
    struct TEnd {  // also when a control's painting raises: Windows would ask for it again at once
        HWND Window;
        const PAINTSTRUCT* Paint;
        ~TEnd() {
            if (Paint) EndPaint(Window, Paint);
        }
    } const end{FHandle, given ? nullptr : &paint};

    const int saved = SaveDC(dc);
    int clip = SIMPLEREGION;
    for (const TControl* control : FGraphicControls)
        if (control->Visible() && control->ControlStyle.Has(csOpaque))
            clip = ExcludeClipRect(dc, control->Left(), control->Top(), control->Left() + control->Width(),
                                   control->Top() + control->Height());
    if (clip != NULLREGION) PaintWindow(dc);
    RestoreDC(dc, saved);
    PaintControls(dc);
}

void TWinControl::PaintControls(HDC dc) {
    TWeakRef self(this);
    for (size_t i = 0; self && i < FGraphicControls.size(); ++i) {
        TControl* control = FGraphicControls[i];
        const TRect bounds = control->BoundsRect();
        if (!control->Visible() || !RectVisible(dc, &AsRECT(bounds))) continue;
        const int saved = SaveDC(dc);
        POINT origin;
        GetWindowOrgEx(dc, &origin);
        SetWindowOrgEx(dc, origin.x - bounds.Left, origin.y - bounds.Top, nullptr);
        IntersectClipRect(dc, 0, 0, bounds.Width(), bounds.Height());
        control->Perform(WM_PAINT, WPARAM(dc));
        RestoreDC(dc, saved);
    }
}

void TCustomControl::Init() {
    TWinControl::Init();
    auto canvas = std::make_unique<TControlCanvas>();
    canvas->SetControl(this);
    FCanvas = std::move(canvas);
}

void TCustomControl::PaintWindow(HDC dc) {
    FCanvas->SetHandle(dc);
    Paint();
    FCanvas->SetHandle(nullptr);
}
