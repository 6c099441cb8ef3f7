#pragma once
// TQuickFont describes the look of a text: font file, height, weight, spacing, colour. Every text of the user interface
// is measured through it and drawn with it (TDIB::DrawText).
//
// Most fonts are copies of a preset ("P_Normal", "P_SmallBold"...): naming it copies its values. Setting a value only
// marks the font; the font library is asked for the new look at the next use. Without the library texts are measured by
// estimate and draw nothing. UI thread only.
#include <memory>

#include "graphics/FontLibrary.h"
#include "graphics/Pixels.h"
#include "graphics/QuickFont_Def.h"
#include "vcl/Classes.h"

class TFont;

class TQuickFont : public TObject {
public:
    TQuickFont();  // Arial, 16 pixels high
    TQuickFont(const TQuickFont& source);
    TQuickFont& operator=(const TQuickFont&) = delete;
    ~TQuickFont() override;
    static std::unique_ptr<TQuickFont> CreateEmpty();  // follows its owner's font: see SyncWithFont

    void SetDefaults();
    void AssignParams(const TQuickFont& source);  // all but the colour
    void AssignFont(const TQuickFont& source);
    void AssignVCLFont(const TFont& font);  // the preset nearest to it
    void SyncWithFont(const TFont* font);  // all of it when this font has no name, or its colour when this one has none

    // ---- The look
    const String& Name() const { return FName; }
    void SetName(const String& name);  // a preset, a family or a file
    const String& FileName() const { return FFileName; }
    float Height() const { return Params.Height; }
    void SetHeight(float value);  // 1 to 1000 pixels
    float Size() const { return Params.Height / (4 / 3.0f); }
    void SetSize(float points);
    float Aspect() const { return Params.Aspect; }
    void SetAspect(float value) { Set(Params.Aspect, value); }
    float Weight() const { return Params.Weight; }
    void SetWeight(float value) { Set(Params.Weight, value); }
    float WeightAspect() const { return Params.WeightAspect; }
    void SetWeightAspect(float value) { Set(Params.WeightAspect, value > 0 ? value : 0); }
    float Italic() const { return Params.Italic; }
    void SetItalic(float value) { Set(Params.Italic, value); }
    float Sharpness() const { return Params.Sharpness; }
    void SetSharpness(float value) { Set(Params.Sharpness, value); }
    TQFFilter Filter() const { return Params.Filter; }
    void SetFilter(TQFFilter value) { Set(Params.Filter, value); }
    TQFHinting Hinting() const { return Params.Hinting; }
    void SetHinting(TQFHinting value) { Set(Params.Hinting, value); }
    uint32_t Options() const { return Params.Options; }
    void SetOptions(uint32_t value) { Set(Params.Options, value); }
    TColor Color() const { return FColor; }  // -1: the colour of the owner's font
    void SetColor(TColor value);
    TPixel GetRGBAColor() const;  // opaque; white when there is no colour
    bool IsCustomFont() const;    // no preset: all values are stored with a form

    // ---- These go with every text, so that changing them costs nothing
    double XSpacing = 0;  // between letters, in pixels
    double YSpacing = 1;  // line spacing as a factor
    double MaxXSpacing = 8;
    double YOffset = 0;  // moves the text down

    TMethod<void(TObject*)> OnChange;
    void Changed();
    void ColorChanged();

    // ---- Measuring
    // Width and height of the text; flags as for drawing, but those that place or shorten it have no effect.
    void MeasureText(std::wstring_view text, int& width, int& height,
                     int32_t flags = 0);  // rounded up, and to the nearest
    void MeasureTextF(std::wstring_view text, double& width, double& height, int32_t flags = 0, int options = 0);
    // Lays the text out in the rectangle, which becomes the text's. Positions holds one entry more than the text.
    int TextRectF(std::wstring_view text, TQFCharPos* positions, TRectD& rect, int32_t flags);

    float GetTextHeightF();  // of capital letters
    float GetLineHeightF();
    int GetLineSpacing();
    int GetTightLineHeight();
    int GetBoxSize(float scale);  // of what stands beside text of this height, such as a check box

    // What all of the above and TDIB go through. The caller sets the target, colour and positions; the rest comes from
    // here. The result is the number of lines.
    int Render(TQFRenderParams& params, std::wstring_view text, TRectD& rect, int32_t flags);

    void RegisterAsPreset() const { RegisterFontPreset(*this); }
    void SetFile(const String& name);  // the file alone, found as SetName finds it
    void SetPresetName(const String& name) { FName = name; }

private:
    template <class T>
    void Set(T& field, T value) {
        if (field == value) return;
        field = value;
        Changed();
    }
    void AcquireFont();
    TQFFontMetrics Metrics();
    TRectD Measure(std::wstring_view text, int32_t flags);
    int Estimate(TQFRenderParams& params);

    String FName, FFileName;
    TQFFontParams Params;
    TColor FColor = TColor(-1);
    bool Dirty = true;
    IFontCacheFont* FontObject = nullptr;
};
