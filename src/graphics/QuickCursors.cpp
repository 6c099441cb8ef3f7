#include "graphics/QuickCursors.h"

#include <algorithm>
#include <map>
#include <utility>

#include "core/FileTools.h"
#include "graphics/DIBmp.h"
#include "graphics/QuickDispMetrics.h"
#include "graphics/QuickFont.h"
#include "graphics/TouchTools.h"
#include "vcl/Application.h"

static std::unique_ptr<TQuickFont> CursorFont;
static int CursorSize = 0;                // of Windows' cursors; the first cursor sets it
static std::map<int, HCURSOR> Installed;  // what we made, to free it when something takes its place

// Those that the class library has no names for.
constexpr int crDrag = -12, crNoDrop = -13, crHSplit = -14, crVSplit = -15, crMultiDrag = -16;

struct TCursorGlyph {
    int Index;
    wchar_t Glyph;
};
static constexpr TCursorGlyph CursorGlyphs[] = {
    {200, L'C'},        {201, L'D'},       {202, L'E'},         {203, L'F'},     {205, L'V'},       {206, L'm'},
    {207, L'W'},        {208, L'Q'},       {209, L'R'},         {210, L'P'},     {211, L't'},       {212, L'u'},
    {213, L'v'},        {crSizeAll, L'M'}, {crHandPoint, L'U'}, {crHelp, L'R'},  {crNo, L'l'},      {crMultiDrag, L's'},
    {crVSplit, L'J'},   {crHSplit, L'I'},  {crNoDrop, L'q'},    {crDrag, L'n'},  {crUpArrow, L'P'}, {crSizeWE, L'G'},
    {crSizeNWSE, L'O'}, {crSizeNS, L'H'},  {crSizeNESW, L'N'},  {crCross, L'A'}, {crArrow, L'Z'}};

// Null when the font is not installed: letters of another font would be worse than Windows' own cursors.
static TQuickFont* GetCursorFont() {
    if (!CursorFont) {
        auto font = std::make_unique<TQuickFont>();
        font->SetFile(L"CvCursors.cvfont");
        if (!FileExistsQuiet(font->FileName())) return nullptr;
        font->SetOptions(font->Options() | QFO_Symbols);
        font->SetWeightAspect(1);
        font->SetHinting(QFH_Internal);
        CursorFont = std::move(font);
    }
    return CursorFont.get();
}

static int GetCursorSize() {
    if (!CursorSize)
        CursorSize = CursorPPI > 95 ? CursorPPI * 32 / 96
                                    : std::min(GetSystemMetrics(SM_CXCURSOR), GetSystemMetrics(SM_CYCURSOR));
    return CursorSize;
}

static bool IsBlank(const TDIB& bitmap, int size) {
    for (int y = 0; y < size; y++) {
        const auto* const row = reinterpret_cast<const uint32_t*>(bitmap.ReadRow(y));
        if (std::any_of(row, row + size, [](uint32_t pixel) { return pixel >> 24 != 0; })) return false;
    }
    return true;
}

HCURSOR CreateGlyphCursor(wchar_t glyph, int index, TColor color, TQuickFont* font) {
    if (!font) font = GetCursorFont();
    if (!font) return nullptr;
    const std::wstring_view text(&glyph, 1);
    constexpr int plain = QFT_Baseline | QFT_ShowAmpersand, outline = plain | QFT_Halo;
    constexpr TPixel black{0xFF000000};
    BOOL shadow = FALSE;
    SystemParametersInfoW(SPI_GETCURSORSHADOW, 0, &shadow, 0);
    shadow = shadow != 0;

    font->SetWeight(1.25f);
    font->SetFilter(QFF_None);
    font->SetHeight(float(std::clamp(GetCursorSize() / 2, 16, 64)));
    TRectD bounds{0, 0, 1048576, 1048576};
    TQFRenderParams measure;
    font->Render(measure, text, bounds, outline | QFT_NoDraw | QFT_MeasureInk);
    if (!(bounds.Right > bounds.Left && bounds.Bottom > bounds.Top)) return nullptr;
    const auto roundUp = [](double x) { return Round(x + 0.49999999999999994); };
    const TPoint hotSpot{roundUp(-bounds.Left) + shadow, roundUp(-bounds.Top) + shadow};
    const int width = roundUp(bounds.Right) + hotSpot.X + 4 * shadow;
    const int height = roundUp(bounds.Bottom) + hotSpot.Y + 4 * shadow;
    const int size = (std::max(width, height) + 15) / 16 * 16;

    const TScratchDIB bitmap(size, size, true);
    const TRect all{0, 0, size, size};
    bitmap->FillRect(all, TPixel{0}, 256);
    const auto draw = [&](int dx, int dy, int flags, TPixel pixel, int alpha) {
        TRectD rect{double(hotSpot.X + dx), double(hotSpot.Y + dy), double(size + dx), double(size + dy)};
        bitmap->DrawTextF(*font, text, rect, flags, pixel, alpha);
    };
    if (shadow) {
        draw(0, 0, outline, black, 64);
        draw(2, 1, outline, black, 64);
        for (int i = 0; i < 2; i++) bitmap->BoxBlur(all, 3, 3, 1, 1);
    }
    draw(0, 0, outline, black, 256);
    font->SetWeight(0);
    font->SetFilter(QFF_Sharper);
    draw(0, 0, plain, OpaquePixelOf(color), 256);
    if (IsBlank(*bitmap, size)) return nullptr;
    bitmap->Unpremultiply(all);

    const HCURSOR cursor = CreateCursorFromDIB(*bitmap, size, size, {hotSpot.X, hotSpot.Y + 1});
    if (!cursor || index == DontInstallCursor) return cursor;
    Screen->SetCursors(index, cursor);
    if (const HCURSOR old = std::exchange(Installed[index], cursor)) DestroyCursor(old);
    return cursor;
}

HCURSOR CreateCursorFromDIB(const TDIB& bitmap, int width, int height, TPoint hotSpot) {
    BITMAPINFO info = {};
    info.bmiHeader = {sizeof info.bmiHeader, width, -height, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    void* pixels;
    const HBITMAP color = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &pixels, nullptr, 0);
    const std::vector<uint8_t> noMask(size_t((width + 15) / 16 * 2 * height));
    const HBITMAP mask = CreateBitmap(width, height, 1, 1, noMask.data());
    HCURSOR cursor = nullptr;
    if (color && mask) {
        const int columns = std::min(width, bitmap.GetWidth()), rows = std::min(height, bitmap.GetHeight());
        for (int y = 0; y < rows; y++)
            std::copy_n(bitmap.ReadRow(y), columns * 4, static_cast<uint8_t*>(pixels) + size_t(y) * width * 4);
        ICONINFO icon = {FALSE, DWORD(hotSpot.X), DWORD(hotSpot.Y), mask, color};
        cursor = CreateIconIndirect(&icon);
    }
    if (color) DeleteObject(color);
    if (mask) DeleteObject(mask);
    return cursor;
}

void RegisterGlyphCursors() {
    for (const TCursorGlyph& cursor : CursorGlyphs) CreateGlyphCursor(cursor.Glyph, cursor.Index);
    CreateGlyphCursor(InputDeviceType ? L'u' : L'Z', crDefault);
}

void UnregisterGlyphCursors() {
    for (const auto& [index, cursor] : Installed) {
        Screen->SetCursors(index, nullptr);
        DestroyCursor(cursor);
    }
    Installed.clear();
    CursorFont.reset();
    CursorSize = 0;
}
