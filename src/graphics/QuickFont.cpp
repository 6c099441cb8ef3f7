#include "graphics/QuickFont.h"

#include <algorithm>
#include <cmath>

#include "core/FileTools.h"
#include "graphics/QuickFont_Util.h"
#include "vcl/Graphics.h"

static constexpr double JustBelowHalf = 0.49999999999999994;  // added before rounding: rounds up, whole numbers stay
static constexpr double Unbounded = 1048576;
// What places, shortens or wraps a text means nothing while its own size is asked for.
static constexpr int32_t PlacingFlags =
    QFT_AlignMask | QFT_LayoutMask | QFT_EllipsisMask | QFT_CharWrap | QFT_WordWrap | QFT_FillWidth;

TQuickFont::TQuickFont() {
    SetDefaults();
}

TQuickFont::TQuickFont(const TQuickFont& source) : TObject() {
    AssignFont(source);
}

TQuickFont::~TQuickFont() {
    ReleaseFontObject(FontObject);
}

std::unique_ptr<TQuickFont> TQuickFont::CreateEmpty() {
    auto font = std::make_unique<TQuickFont>();
    font->FName.clear();
    return font;
}

void TQuickFont::SetDefaults() {
    const uint32_t options = Params.Options;
    Params = {};
    Params.Options = options;
    FName = L"arial";
    FFileName = FontFolder(0) + L"arial.ttf";
    XSpacing = 0;
    YSpacing = 1;
    MaxXSpacing = 8;
    FColor = TColor(-1);
    Dirty = true;
}

void TQuickFont::AssignParams(const TQuickFont& source) {
    FName = source.FName;
    FFileName = source.FFileName;
    Params = source.Params;
    XSpacing = source.XSpacing;
    YSpacing = source.YSpacing;
    MaxXSpacing = source.MaxXSpacing;
    YOffset = source.YOffset;
    Changed();
}

void TQuickFont::AssignFont(const TQuickFont& source) {
    FColor = source.FColor;
    AssignParams(source);
}

// ---- From a font of the class library

void TQuickFont::AssignVCLFont(const TFont& font) {
    const String& family = font.Name();
    const int height = std::abs(font.Height());
    const bool bold = font.Style().Has(fsBold);
    SetDefaults();
    SetName(family);
    SetHeight(float(height));
    if (bold)
        SetWeight(1 / 3.0f);
    else
        SetAspect(0.96f);
    if (font.Style().Has(fsItalic)) SetItalic(0.5f);

    const bool tahoma = family == L"Tahoma";
    if (tahoma && height == 9 && bold) {
        SetName(L"P_SmallBold");
    } else if (tahoma && height <= 10) {
        SetName(L"P_Small");
    } else if ((tahoma && height <= 12) || family == L"MS Sans Serif") {
        SetName(L"P_Normal");
    } else if (family == L"Arial" && height <= 12 && bold) {
        SetName(L"P_NormalBold");
    } else {
        if (family == L"Segoe UI") SetName(L"segoeui");
        if (Height() == 10)
            SetHeight(9);
        else if (Height() == 12)
            SetHeight(13);
    }
    SetColor(font.Color());
}

void TQuickFont::SyncWithFont(const TFont* font) {
    if (!font) return;
    if (FName.empty())
        AssignVCLFont(*font);
    else if (FColor == TColor(-1))
        SetColor(font->Color());
}

// ---- The look

void TQuickFont::SetName(const String& name) {
    if (const TQuickFont* preset = FontPreset(FindFontPreset(name))) {
        AssignParams(*preset);
        return;
    }
    String file;
    uint8_t style;
    if (FindInstalledFontFile(name, 0, file, style) == 0) file = name;
    SetFile(file);
    FName = name;
}

void TQuickFont::SetFile(const String& name) {
    const String file = ResolveFontFile(name);
    if (file == FFileName) return;
    FFileName = file;
    Changed();
}

void TQuickFont::SetHeight(float value) {
    if (!std::isfinite(value)) return;
    Set(Params.Height, std::clamp(std::abs(value), 1.0f, 1000.0f));
}

void TQuickFont::SetSize(float points) {
    SetHeight(points * (4 / 3.0f));
}

void TQuickFont::SetColor(TColor value) {
    if (FColor == value) return;
    FColor = value;
    ColorChanged();
}

TPixel TQuickFont::GetRGBAColor() const {
    return OpaquePixelOf(FColor == TColor(-1) ? clWhite : ColorToRGB(FColor));
}

bool TQuickFont::IsCustomFont() const {
    return FindFontPreset(FName) < 0;
}

void TQuickFont::Changed() {
    Dirty = true;
    ColorChanged();
}

void TQuickFont::ColorChanged() {
    if (OnChange) OnChange(this);
}

// ---- Measuring

void TQuickFont::MeasureTextF(std::wstring_view text, double& width, double& height, int32_t flags, int options) {
    const TRectD bounds = Measure(text, flags);
    width = options & 1 ? bounds.Right : bounds.Width();
    height = bounds.Height();
}

void TQuickFont::MeasureText(std::wstring_view text, int& width, int& height, int32_t flags) {
    const TRectD bounds = Measure(text, flags);
    width = Round(bounds.Right + JustBelowHalf);
    height = Round(bounds.Bottom);
}

TRectD TQuickFont::Measure(std::wstring_view text, int32_t flags) {
    flags = (flags & ~PlacingFlags) | QFT_NoDraw;
    if (!(flags & QFT_MeasureMask)) flags |= QFT_MeasureLines;
    TRectD bounds{0, 0, Unbounded, Unbounded};
    TQFRenderParams params;
    Render(params, text, bounds, flags);
    return bounds;
}

int TQuickFont::TextRectF(std::wstring_view text, TQFCharPos* positions, TRectD& rect, int32_t flags) {
    TQFRenderParams params;
    params.CharPositions = positions;
    flags |= QFT_NoDraw;
    if (!(flags & QFT_MeasureMask)) flags |= QFT_MeasureLines;
    if (positions) flags |= QFT_CharPositions;
    return Render(params, text, rect, flags);
}

float TQuickFont::GetTextHeightF() {
    return Metrics().TextHeight;
}

float TQuickFont::GetLineHeightF() {
    return Metrics().LineHeight;
}

int TQuickFont::GetLineSpacing() {
    return Round(Metrics().LineHeight * YSpacing);
}

int TQuickFont::GetTightLineHeight() {
    const TQFFontMetrics metrics = Metrics();
    return 2 * metrics.Ascent - Round(metrics.TextHeight) - 1;
}

int TQuickFont::GetBoxSize(float scale) {
    const float height = GetTextHeightF();
    const int text = Round(height);
    return text + ((Round(height * 2.5f * scale) - text) | 1);
}

// ---- The font library

void TQuickFont::AcquireFont() {
    ReleaseFontObject(FontObject);
    FontObject = AcquireFontObject(FFileName, Params);
    Dirty = false;
}

TQFFontMetrics TQuickFont::Metrics() {
    if (Dirty) AcquireFont();
    TQFFontMetrics metrics;
    if (FontObject)
        FontObject->GetMetrics(&metrics);
    else
        metrics = {0, Round(Params.Height), Params.Height * 1.25f, Params.Height * 0.7f};
    return metrics;
}

int TQuickFont::Render(TQFRenderParams& params, std::wstring_view text, TRectD& rect, int32_t flags) {
    if (Dirty) AcquireFont();
    // The library wants a terminated text; nearly all fit here.
    wchar_t buffer[512];
    String longText;
    params.Text = buffer;
    wchar_t* copy = buffer;
    if (text.size() >= std::size(buffer)) {
        longText.resize(text.size());
        params.Text = copy = longText.data();
    }
    std::replace_copy(text.begin(), text.end(), copy, L'\0', L' ');  // all characters get a position
    copy[text.size()] = 0;
    params.Left = rect.Left;
    params.Top = rect.Top;
    params.Right = rect.Right;
    params.Bottom = rect.Bottom;
    params.Flags = flags;
    params.XSpacing = XSpacing;
    params.YSpacing = YSpacing;
    params.MaxXSpacing = MaxXSpacing;
    const int lines = FontObject ? FontObject->Render(&params) : Estimate(params);
    if (flags & QFT_MeasureMask) rect = {params.Left, params.Top, params.Right, params.Bottom};
    return lines;
}

// Without the library: one line at the top left of the rectangle, all characters equally wide.
int TQuickFont::Estimate(TQFRenderParams& params) {
    const TQFFontMetrics metrics = Metrics();
    const double advance = std::max(0.0, Params.Height * Params.Aspect * 0.5 + XSpacing);
    const size_t length = String::traits_type::length(params.Text);
    const double bottom = params.Top + metrics.LineHeight;
    if (params.CharPositions && params.Flags & QFT_CharPositions) {
        for (size_t i = 0; i < length; ++i)
            params.CharPositions[i] = {float(params.Left + double(i) * advance),
                                       float(params.Left + double(i + 1) * advance), float(params.Top)};
        const float end = float(params.Left + double(length) * advance);
        params.CharPositions[length] = {end, end, float(bottom)};
    }
    if (params.Flags & QFT_MeasureMask) {
        params.Right = params.Left + double(length) * advance;
        params.Bottom = bottom;
    }
    return 1;
}
