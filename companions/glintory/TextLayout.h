// Puts the characters of a text into lines and onto their places.
#pragma once
#include <vector>

#include "glintory/Glyphs.h"

// One for each UTF-16 unit of the text; those that draw nothing have no glyph.
struct TTextCell {
    TGlyph* Glyph = nullptr;
    double X = 0;  // of its origin, in the coordinates of the rectangle
    double Advance = 0;
    enum { Letter, Blank, NewLine, Hidden } Kind = Hidden;
    uint8_t Color = 0, Opacity = 255;  // as chosen by the characters before it
    bool Underlined = false;
};

struct TTextLine {
    size_t Begin, End;    // of its cells
    bool Broken = false;  // by the width, not by the text
    bool Shortened = false;
    double Baseline = 0;
    double Width = 0;  // without blanks at the end
};

// Kept between texts, so that laying out one more allocates nothing.
class TTextLayout {
public:
    void Arrange(TGlyphSet& glyphs, const TQFRenderParams& text);

    std::vector<TTextCell> Cells;
    std::vector<TTextLine> Lines;  // at least one
    double LineSpacing = 0;

    void GetBounds(const TGlyphSet& glyphs, TQFRenderParams& text) const;  // by its measuring flags
    void GetCharPositions(const TGlyphSet& glyphs, TQFCharPos* positions) const;

private:
    void ReadText(TGlyphSet& glyphs, const TQFRenderParams& text);
    void BreakLines(const TQFRenderParams& text, double width);
    void EndLine(size_t begin, size_t end, bool broken);
    size_t WithoutBlanks(const TTextLine& line) const;  // where its last blanks begin
    void MeasureLine(TTextLine& line);
    void CutLines(const TQFRenderParams& text);
    bool IsTooWide(const TTextLine& line, double spacing, double width) const;
    void Shorten(TGlyphSet& glyphs, TTextLine& line, int32_t flags, double width);
    void Spread(TTextLine& line, int32_t flags, double width, double most);
    void Place(TTextLine& line, const TQFRenderParams& text, double width);
    double FirstBaseline(const TGlyphSet& glyphs, const TQFRenderParams& text) const;

    bool WholePixels = false;
    bool KeepInside = false;
};

double SnapLine(double y);                   // to a whole pixel; halves go up on the screen
double SnapCharacter(double x, int& phase);  // the pixel that it is drawn from, and the phase
