// The characters of one font in one look: their sizes, and their pictures as far as they have been drawn.
#pragma once
#include <memory>
#include <unordered_map>

#include "glintory/FontCache.h"
#include "glintory/FontFiles.h"

// How much of each pixel is covered, 0 to 255. Left and Top count from the character's origin on the baseline.
struct TGlyphImage {
    int Left = 0, Top = 0, Width = 0, Height = 0;
    std::unique_ptr<uint8_t[]> Coverage;
};

// Characters stand at quarters of a pixel, so that the spaces between them stay even. Each quarter has its picture.
constexpr int GlyphPhases = 4;

struct TGlyph {
    TFontFile* File = nullptr;
    unsigned Index = 0;
    float Advance = 0;
    float Left = 0, Top = 0, Right = 0, Bottom = 0;  // the drawn shape around the origin, downwards; empty for a blank
    struct {
        bool Drawn = false;
        TGlyphImage Image, Under;  // Under: the shadow or glow that some filters add
    } Phases[GlyphPhases];

    bool HasInk() const { return Right > Left; }
};

class TGlyphSet {
public:
    TGlyphSet(TFontFiles& files, TFontFile* file, const TQFFontParams& look);

    const TQFFontParams Look;
    TFontFile* const File;                      // may be null: then nothing is drawn
    float LineHeight, TextHeight, LowerHeight;  // LowerHeight: of small letters
    int Ascent;

    TGlyph& Get(char32_t character);
    const auto& Picture(TGlyph& glyph, int phase) {
        auto& picture = glyph.Phases[phase];
        if (!picture.Drawn) Draw(glyph, phase);
        return picture;
    }
    float Kerning(const TGlyph& left, const TGlyph& right) const;

    size_t GlyphCount() const { return Glyphs.size(); }
    int64_t ImageBytes() const { return Bytes; }

private:
    FT_Outline* LoadOutline(const TGlyph& glyph);  // in 1/64 pixels; null when there is none
    void MakeGlyph(TGlyph& glyph, char32_t character);
    void Draw(TGlyph& glyph, int phase);

    TFontFiles& Files;
    TGlyph* Common[128] = {};  // the ASCII characters without a search
    std::unordered_map<char32_t, TGlyph> Glyphs;
    int64_t Bytes = 0;
    float KerningScale = 0;
};
