#include "vcl/Graphics.h"

TColor ColorToRGB(TColor color) {
    if (color >> 24 == 0xFF) return GetSysColor(int(color & 0xFF));
    return color & 0xFFFFFF;
}

// ---- Fonts
TFont::~TFont() {
    DropHandle();
}

void TFont::Assign(const TFont& source) {
    if (&source == this) return;
    FName = source.FName;
    FHeight = source.FHeight;
    FStyle = source.FStyle;
    FColor = source.FColor;
    PixelsPerInch = source.PixelsPerInch;
    Changed();
}

void TFont::DropHandle() {
    if (FHandle) DeleteObject(FHandle);
    FHandle = nullptr;
}

void TFont::Changed() {
    DropHandle();
    if (OnChange) OnChange(this);
}

int TFont::Size() const {
    return -MulDiv(FHeight, 72, PixelsPerInch);
}

void TFont::SetSize(int points) {
    SetHeight(-MulDiv(points, PixelsPerInch, 72));
}

void TFont::SetName(const String& name) {
    if (name == FName) return;
    FName = name;
    Changed();
}

void TFont::SetHeight(int height) {
    if (height == FHeight) return;
    FHeight = height;
    Changed();
}

void TFont::SetStyle(TFontStyles style) {
    if (style == FStyle) return;
    FStyle = style;
    Changed();
}

void TFont::SetColor(TColor color) {
    if (color == FColor) return;
    FColor = color;
    if (OnChange) OnChange(this);
}

HFONT TFont::Handle() {
    if (!FHandle)
        FHandle = CreateFontW(FHeight, 0, 0, 0, FStyle.Has(fsBold) ? FW_BOLD : FW_NORMAL, FStyle.Has(fsItalic),
                              FStyle.Has(fsUnderline), FStyle.Has(fsStrikeOut), DEFAULT_CHARSET, OUT_DEFAULT_PRECIS,
                              CLIP_DEFAULT_PRECIS, DEFAULT_QUALITY, DEFAULT_PITCH, FName.c_str());
    return FHandle;
}

// ---- Brushes
TBrush::~TBrush() {
    if (FHandle) DeleteObject(FHandle);
}

void TBrush::SetColor(TColor color) {
    if (color == FColor) return;
    FColor = color;
    if (FHandle) DeleteObject(FHandle);
    FHandle = nullptr;
}

HBRUSH TBrush::Handle() {
    if (!FHandle) FHandle = CreateSolidBrush(ColorToRGB(FColor));
    return FHandle;
}

// ---- Canvas
namespace {
// Selects an object for a scope; a new one is deleted afterwards.
class TSelection {
public:
    TSelection(HDC dc, HGDIOBJ object, bool owned = false)
        : DC(dc), Object(object), Before(SelectObject(dc, object)), Owned(owned) {}
    TSelection(const TSelection&) = delete;
    TSelection& operator=(const TSelection&) = delete;
    ~TSelection() {
        SelectObject(DC, Before);
        if (Owned) DeleteObject(Object);
    }

private:
    HDC DC;
    HGDIOBJ Object, Before;
    bool Owned;
};

HGDIOBJ MakePen(const TPen& pen) {
    return CreatePen(pen.Style, pen.Width, ColorToRGB(pen.Color));
}
}  // namespace

TCanvas::~TCanvas() = default;

HDC TCanvas::Handle() {
    if (!FHandle) CreateHandle();
    return FHandle;
}

void TCanvas::SetHandle(HDC handle) {
    FHandle = handle;
}

TFont& TCanvas::Font() {
    if (!FFont) FFont = std::make_unique<TFont>();
    return *FFont;
}

TPen& TCanvas::Pen() {
    if (!FPen) FPen = std::make_unique<TPen>();
    return *FPen;
}

TBrush& TCanvas::Brush() {
    if (!FBrush) FBrush = std::make_unique<TBrush>();
    return *FBrush;
}

void TCanvas::FreeUnusedResources() {
    FFont.reset();
    FPen.reset();
    FBrush.reset();
}

TRect TCanvas::ClipRect() {
    TRect rect;
    GetClipBox(Handle(), &AsRECT(rect));
    return rect;
}

void TCanvas::FillRect(const TRect& rect) {
    ::FillRect(Handle(), &AsRECT(rect), Brush().Handle());
}

void TCanvas::FrameRect(const TRect& rect) {
    ::FrameRect(Handle(), &AsRECT(rect), Brush().Handle());
}

void TCanvas::Rectangle(const TRect& rect) {
    const HDC dc = Handle();
    const TSelection pen(dc, MakePen(Pen()), true), brush(dc, Brush().Handle());
    ::Rectangle(dc, rect.Left, rect.Top, rect.Right, rect.Bottom);
}

void TCanvas::Line(int x1, int y1, int x2, int y2) {
    const HDC dc = Handle();
    const TSelection pen(dc, MakePen(Pen()), true);
    MoveToEx(dc, x1, y1, nullptr);
    LineTo(dc, x2, y2);
}

void TCanvas::TextOut(int x, int y, const String& text) {
    const HDC dc = Handle();
    const TSelection font(dc, Font().Handle());
    SetTextColor(dc, ColorToRGB(Font().Color()));
    SetBkMode(dc, TRANSPARENT);
    ExtTextOutW(dc, x, y, 0, nullptr, text.c_str(), UINT(text.size()), nullptr);
}
