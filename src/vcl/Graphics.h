#pragma once
// Fonts, pens, brushes and the canvas that draws with them on a device context.
//
// Controls of the product draw into bitmaps of their own; what is here serves text measuring, plain fills and the few
// places that draw directly. Objects of GDI are made when they are first needed.
#include <memory>

#include "vcl/Components.h"
#include "vcl/Windows.h"

// ---- Colours: plain ones and those that the user chose for the system
constexpr TColor clBlack = 0x000000, clWhite = 0xFFFFFF, clRed = 0x0000FF, clLime = 0x00FF00, clBlue = 0xFF0000,
                 clYellow = 0x00FFFF, clDefault = 0x20000000;
constexpr TColor SystemColor(int index) {
    return 0xFF000000 | TColor(index);
}
constexpr TColor clActiveCaption = SystemColor(COLOR_ACTIVECAPTION),
                 clInactiveCaption = SystemColor(COLOR_INACTIVECAPTION), clMenu = SystemColor(COLOR_MENU),
                 clWindow = SystemColor(COLOR_WINDOW), clWindowText = SystemColor(COLOR_WINDOWTEXT),
                 clCaptionText = SystemColor(COLOR_CAPTIONTEXT),
                 clInactiveCaptionText = SystemColor(COLOR_INACTIVECAPTIONTEXT), clBtnFace = SystemColor(COLOR_BTNFACE);
TColor ColorToRGB(TColor color);

enum TFontStyle { fsBold, fsItalic, fsUnderline, fsStrikeOut };
using TFontStyles = TSet<TFontStyle>;

class TFont : public TObject {
public:
    ~TFont() override;
    void Assign(const TFont& source);

    const String& Name() const { return FName; }
    int Height() const { return FHeight; }  // in pixels; negative: without the space above the letters
    int Size() const;                       // in points
    TFontStyles Style() const { return FStyle; }
    TColor Color() const { return FColor; }
    void SetName(const String& name);
    void SetHeight(int height);
    void SetSize(int points);
    void SetStyle(TFontStyles style);
    void SetColor(TColor color);

    HFONT Handle();
    int PixelsPerInch = 96;
    TNotifyEvent OnChange;

private:
    void Changed();
    void DropHandle();
    String FName = L"Tahoma";
    int FHeight = -11;
    TFontStyles FStyle;
    TColor FColor = clWindowText;
    HFONT FHandle = nullptr;
};

enum TPenStyle { psSolid = PS_SOLID, psDash = PS_DASH, psDot = PS_DOT, psClear = PS_NULL };

struct TPen {
    TColor Color = clBlack;
    int Width = 1;
    TPenStyle Style = psSolid;
};

class TBrush : public TObject {
public:
    explicit TBrush(TColor color = clWhite) : FColor(color) {}
    ~TBrush() override;
    TColor Color() const { return FColor; }
    void SetColor(TColor color);
    HBRUSH Handle();

private:
    TColor FColor;
    HBRUSH FHandle = nullptr;
};

class TCanvas : public TObject {
public:
    ~TCanvas() override;
    HDC Handle();                // may create one, see CreateHandle
    void SetHandle(HDC handle);  // not owned; null when done
    bool HandleAllocated() const { return FHandle; }

    TFont& Font();
    TPen& Pen();
    TBrush& Brush();
    void FreeUnusedResources();  // drops these three, for a canvas of which only the handle is used

    TRect ClipRect();
    void FillRect(const TRect& rect);
    void FrameRect(const TRect& rect);
    void Rectangle(const TRect& rect);
    void Line(int x1, int y1, int x2, int y2);
    void TextOut(int x, int y, const String& text);

protected:
    virtual void CreateHandle() {}  // where a canvas can find a device context by itself

private:
    std::unique_ptr<TFont> FFont;
    std::unique_ptr<TPen> FPen;
    std::unique_ptr<TBrush> FBrush;
    HDC FHandle = nullptr;
};
