/*
 * Turns a text into placed characters: ReadText makes cells, BreakLines groups them into lines,
 * and Arrange has these shortened, spread and placed. There is one cell for each wchar_t, even for
 * colour codes, hidden ampersands and the second half of a surrogate pair, so an index into the
 * text is also one into Cells. The lines follow each other without gaps and there is at least one,
 * even for an empty text. GetBounds and GetCharPositions read what Arrange left behind, so it has
 * to run first.
 */
#include "glintory/TextLayout.h"

#include <algorithm>
#include <cmath>

// Characters of these two pages are commands inside a text: 0xE403 selects colour 3, 0xE580 an
// opacity of 128. They hold for what follows, until the next one.
constexpr wchar_t ColorPage = 0xE400, OpacityPage = 0xE500, PageEnd = 0xE600;
constexpr int TabWidth = 4;
// What placing at quarters of a pixel may add to a text that fits into its measured width.
constexpr double Tolerance = 0.13;

// Of the last character of a line only the drawn part needs room.
static double LastWidth(const TTextCell& cell, double spacing) {
    // The smaller of the two, so that ink reaching beyond the advance doesn't make a fitting line
    // too wide.
    return cell.Glyph && cell.Glyph->HasInk() ? std::min(double(cell.Glyph->Right), cell.Advance - spacing)
                                              : cell.Advance - spacing;
}

double SnapLine(double y) {
    // Rounds to the nearest pixel, but halves go up the screen: 12.5 becomes 12 and 12.6 becomes
    // 13.
    return std::ceil(y - 0.5);
}

double SnapCharacter(double x, int& phase) {
    // 10.4 gives 42 quarters, so pixel 10 and phase 2; 10.9 gives 44, so pixel 11 and phase 0.
    // floor keeps the phase within 0 to 3 left of zero too: -0.3 becomes pixel -1 and phase 3.
    const double quarters = std::floor(x * GlyphPhases + 0.5);
    const double pixel = std::floor(quarters / GlyphPhases);
    phase = int(quarters - pixel * GlyphPhases);
    return pixel;
}

void TTextLayout::Arrange(TGlyphSet& glyphs, const TQFRenderParams& text) {
    WholePixels = glyphs.Look.Hinting == QFH_Internal;
    KeepInside = text.Flags & QFT_KeepInside;
    // Whole pixels, so that all lines are equally far apart. At least 1, as CutLines divides by
    // it.
    LineSpacing = std::max(1.0, std::floor(glyphs.LineHeight * text.YSpacing + 0.5));
    const double width = text.Right - text.Left;
    ReadText(glyphs, text);
    BreakLines(text, width);
    // Before the lines are measured, because it empties cells and lengthens the last line that
    // stays.
    if (text.Flags & QFT_EllipsisMask) CutLines(text);
    for (TTextLine& line : Lines) {
        MeasureLine(line);
        // A line that CutLines marked gets its ellipsis even if it would fit.
        if (text.Flags & QFT_EllipsisMask && (line.Shortened || IsTooWide(line, text.XSpacing, width)))
            Shorten(glyphs, line, text.Flags, width);
        // The last line of a paragraph is neither broken nor shortened and so keeps its natural
        // width.
        if (text.Flags & QFT_FillWidth && (line.Broken || line.Shortened))
            Spread(line, text.Flags, width, text.MaxXSpacing);
        Place(line, text, width);
    }
    // Only now, as it needs the final number of lines and, for QFT_VCenterGlyphs, the glyphs that
    // are left after shortening.
    double baseline = FirstBaseline(glyphs, text);
    for (TTextLine& line : Lines) {
        line.Baseline = SnapLine(baseline);
        baseline += LineSpacing;
    }
}

// ---- Characters

void TTextLayout::ReadText(TGlyphSet& glyphs, const TQFRenderParams& text) {
    Cells.clear();
    uint8_t color = 0, opacity = 255;
    bool underline = false;
    TGlyph* previous = nullptr;
    for (const wchar_t* c = text.Text; *c; ++c) {
        TTextCell& cell = Cells.emplace_back();
        cell.Color = color;
        cell.Opacity = opacity;
        if (*c >= ColorPage && *c < PageEnd) {
            if (*c < OpacityPage)
                color = uint8_t(*c - ColorPage);
            else
                opacity = uint8_t(*c - OpacityPage);
            continue;
        }
        if (*c == '\r' || *c == '\n') {
            cell.Kind = TTextCell::NewLine;
            previous = nullptr;
            continue;
        }
        // The first "&" only sets the mark. A second one finds it set, goes on as an ordinary
        // letter and isn't underlined.
        if (*c == '&' && !(text.Flags & QFT_ShowAmpersand) && !underline) {
            underline = true;
            continue;
        }
        char32_t character = *c;
        // Looking one ahead stays within the text, since its closing zero is there at the latest.
        // 0xD83D with 0xDE00 gives 0x1F600.
        const bool pair = *c >= 0xD800 && *c < 0xDC00 && c[1] >= 0xDC00 && c[1] < 0xE000;
        if (pair) character = 0x10000 + (char32_t(*c - 0xD800) << 10) + char32_t(c[1] - 0xDC00);
        const bool tab = *c == '\t';
        // Control characters leave an empty cell, except in symbol fonts, where they may stand for
        // pictures.
        if (*c < ' ' && !tab && !(glyphs.Look.Options & QFO_Symbols)) continue;
        cell.Glyph = &glyphs.Get(tab ? U' ' : character);
        // A no-break space (0xA0) counts as a letter here, so no line breaks at it.
        cell.Kind = *c == ' ' || tab ? TTextCell::Blank : TTextCell::Letter;
        cell.Advance = cell.Glyph->Advance * (tab ? TabWidth : 1) + text.XSpacing;
        cell.Underlined = underline && *c != '&';
        underline = false;
        // Goes to the cell just before, which may be a colour code between the two letters. This
        // letter moves by the same amount either way.
        if (previous) Cells[Cells.size() - 2].Advance += glyphs.Kerning(*previous, *cell.Glyph);
        previous = cell.Glyph;
        if (pair) {
            // Keeps the cells in step with the text; the pair's glyph is in the first of its two
            // cells.
            Cells.emplace_back();
            previous = nullptr;
            ++c;
        }
    }
}

// ---- Lines

void TTextLayout::EndLine(size_t begin, size_t end, bool broken) {
    Lines.push_back({.Begin = begin, .End = end, .Broken = broken});
}

void TTextLayout::BreakLines(const TQFRenderParams& text, double width) {
    Lines.clear();
    const bool wrap = text.Flags & (QFT_WordWrap | QFT_CharWrap), words = text.Flags & QFT_WordWrap;
    size_t begin = 0, word = 0;  // where the line and its last word begin
    double x = 0;
    for (size_t i = 0; i < Cells.size(); ++i) {
        const TTextCell& cell = Cells[i];
        if (cell.Kind == TTextCell::NewLine) {
            // "\r\n" is a single line end. Both cells belong to the line that they close.
            if (text.Text[i] == '\r' && text.Text[i + 1] == '\n') ++i;
            EndLine(begin, i + 1, false);
            begin = word = i + 1;
            x = 0;
            continue;
        }
        // Blanks hang over the edge.
        while (wrap && cell.Kind == TTextCell::Letter && i > begin &&
               x + LastWidth(cell, text.XSpacing) > width + Tolerance) {
            // With letters of 10 and a width of 50, "ab cdef" breaks at "e": the line ends after
            // the blank and "cd" moves down. A word that is wider than a whole line has no earlier
            // break, so it is cut before this letter, which is why this is a loop.
            const size_t end = words && word > begin ? word : i;
            EndLine(begin, end, true);
            begin = word = end;
            x = 0;
            // What has moved to the new line already takes room there, 20 for the "cd" above.
            for (size_t k = begin; k < i; ++k) x += Cells[k].Advance;
        }
        x += cell.Advance;
        // A line may break after a hyphen as well as after a blank.
        if (cell.Kind == TTextCell::Blank || text.Text[i] == '-') word = i + 1;
    }
    // A text that ends in a new line has no empty one after it.
    if (begin < Cells.size() || Lines.empty()) EndLine(begin, Cells.size(), false);
}

// Drops everything behind the last letter, new lines included. For a line without letters it gives
// line.Begin, so callers must check that before they look at the cell before the end.
size_t TTextLayout::WithoutBlanks(const TTextLine& line) const {
    size_t end = line.End;
    while (end > line.Begin && Cells[end - 1].Kind != TTextCell::Letter) --end;
    return end;
}

void TTextLayout::MeasureLine(TTextLine& line) {
    // Includes the spacing behind the last letter, which IsTooWide and Place take off again.
    line.Width = 0;
    const size_t end = WithoutBlanks(line);
    for (size_t i = line.Begin; i < end; ++i) line.Width += Cells[i].Advance;
}

// ---- Texts that are too long

bool TTextLayout::IsTooWide(const TTextLine& line, double spacing, double width) const {
    const size_t end = WithoutBlanks(line);
    if (end == line.Begin) return false;
    const TTextCell& last = Cells[end - 1];
    // Replaces the full advance of the last letter by the room that it really needs.
    return line.Width - last.Advance + LastWidth(last, spacing) > width + Tolerance;
}

// Of a wrapped text only the lines that fit are shown; the last of them ends in an ellipsis.
void TTextLayout::CutLines(const TQFRenderParams& text) {
    if (!(text.Flags & (QFT_WordWrap | QFT_CharWrap))) return;
    const size_t fitting = size_t(std::clamp((text.Bottom - text.Top) / LineSpacing, 1.0, 1e9));
    if (Lines.size() <= fitting) return;
    // The cells are emptied rather than removed, and the last visible line takes them over, so
    // that each character of the text still gets a position.
    for (size_t i = Lines[fitting].Begin; i < Cells.size(); ++i) Cells[i] = {};
    Lines[fitting - 1].End = Cells.size();
    Lines[fitting - 1].Shortened = true;
    Lines.resize(fitting);
}

void TTextLayout::Shorten(TGlyphSet& glyphs, TTextLine& line, int32_t flags, double width) {
    TGlyph& ellipsis = glyphs.Get(U'\u2026');
    const bool dots = ellipsis.Advance <= width;  // without room for them at least a letter is shown
    const double room = dots ? width - ellipsis.Advance : width;
    // In the middle mode both are true; without room for the dots only the left side is kept.
    const bool keepLeft = !dots || (flags & QFT_EllipsisMask) != QFT_StartEllipsis;
    const bool keepRight = dots && (flags & QFT_EllipsisMask) != QFT_EndEllipsis;
    // Keep as much as fits from the left or from the right, or from both in turn.
    const size_t end = WithoutBlanks(line);
    size_t left = line.Begin, right = end;
    double usedLeft = 0, usedRight = 0;
    while (left < right) {
        // The side that has used less gets the next character, which puts the dots near the middle
        // of the width.
        const bool fromLeft = keepLeft && (!keepRight || usedLeft <= usedRight);
        const double advance = Cells[fromLeft ? left : right - 1].Advance;
        // With a width of 50, dots of 8 and letters of 10 there is room for 42: four letters stay
        // and the line becomes 48 wide. Without dots the first character is taken even if it is
        // too wide.
        if (usedLeft + usedRight + advance > room && (dots || left > line.Begin)) break;
        if (fromLeft) {
            usedLeft += advance;
            ++left;
        } else {
            usedRight += advance;
            --right;
        }
    }
    while (dots && left > line.Begin && Cells[left - 1].Kind != TTextCell::Letter) usedLeft -= Cells[--left].Advance;
    if (left == right) right = std::min(left + 1, line.End);  // the text is complete, but lines are missing after it
    // Hidden characters keep their cells but have no width, so their positions fall together at
    // the gap.
    for (size_t i = left; i < right; ++i) {
        Cells[i].Glyph = nullptr;
        Cells[i].Advance = 0;
        Cells[i].Kind = TTextCell::Hidden;
    }
    if (dots && left < right) {
        // The dots take over the first hidden cell, as an additional one would shift all indices
        // after it.
        Cells[left].Glyph = &ellipsis;
        Cells[left].Advance = ellipsis.Advance;
        Cells[left].Kind = TTextCell::Letter;
    }
    line.Width = usedLeft + usedRight + (dots ? ellipsis.Advance : 0);
    line.Shortened = true;
}

// Over the blanks, or over all gaps between characters.
void TTextLayout::Spread(TTextLine& line, int32_t flags, double width, double most) {
    const size_t end = WithoutBlanks(line);
    const bool blanks = flags & QFT_FillBlanks;
    // Without QFT_FillBlanks every cell with a glyph is a gap, blanks among them; colour codes and
    // the like are not.
    const auto isGap = [&](const TTextCell& cell) { return blanks ? cell.Kind == TTextCell::Blank : bool(cell.Glyph); };
    int gaps = 0;
    // The last letter is left out, since room added behind it wouldn't bring it to the edge.
    for (size_t i = line.Begin; i + 1 < end; ++i) gaps += isGap(Cells[i]);
    if (gaps == 0 || width <= line.Width) return;
    // 30 pixels over 5 gaps make 6 each. 60 would need 12, but with a limit of 8 the line ends 20
    // short of the edge. Blanks may take three times as much.
    const double extra = std::min((width - line.Width) / gaps, blanks ? most * 3 : most);
    for (size_t i = line.Begin; i + 1 < end; ++i)
        if (isGap(Cells[i])) Cells[i].Advance += extra;
    line.Width += extra * gaps;
}

// ---- Places

void TTextLayout::Place(TTextLine& line, const TQFRenderParams& text, double width) {
    // The spacing behind the last letter isn't part of the line.
    const size_t end = WithoutBlanks(line);
    const double visible = line.Width - (end > line.Begin ? text.XSpacing : 0);
    double x = text.Left;
    const int align = text.Flags & QFT_AlignMask;
    if (align == QFT_Right) x += width - visible;
    if (align == QFT_Center) x += (width - visible) / 2;
    if (KeepInside && end > line.Begin) {
        const TTextCell &first = Cells[line.Begin], &last = Cells[end - 1];
        if (align == QFT_Left && first.Glyph) x -= std::min(0.0f, first.Glyph->Left);
        if (align == QFT_Right && last.Glyph) x -= std::max(0.0f, last.Glyph->Right - last.Glyph->Advance);
    }
    if (WholePixels) x = std::floor(x + 0.5);
    for (size_t i = line.Begin; i < line.End; ++i) {
        // x itself isn't rounded, so errors don't add up: advances of 6.4 give 0, 6, 13 and 19.
        // Blanks at the end and new lines get their place too.
        Cells[i].X = WholePixels ? std::floor(x + 0.5) : x;
        x += Cells[i].Advance;
    }
}

double TTextLayout::FirstBaseline(const TGlyphSet& glyphs, const TQFRenderParams& text) const {
    const double descent = glyphs.LineHeight - float(glyphs.Ascent);
    const double below = double(Lines.size() - 1) * LineSpacing;  // from the first to the last baseline
    const double center = (text.Top + text.Bottom - below) / 2;
    switch (text.Flags & QFT_LayoutMask) {
        case QFT_Top:
            return text.Top + glyphs.Ascent;
        case QFT_Baseline:
            return text.Top;
        case QFT_Bottom:
            return text.Bottom - descent - below;
        case QFT_VCenterCapitals:
            // Symbols have no capitals to go by and are centred by their box, as in the default
            // case.
            if (glyphs.Look.Options & QFO_Symbols) break;
            return center + glyphs.TextHeight / 2;
        case QFT_VCenterGlyphs: {
            // The highest and lowest ink of all lines together, each counted from its own
            // baseline.
            float top = 0, bottom = 0;
            bool any = false;
            for (const TTextCell& cell : Cells) {
                if (!cell.Glyph || !cell.Glyph->HasInk()) continue;
                top = any ? std::min(top, cell.Glyph->Top) : cell.Glyph->Top;
                bottom = any ? std::max(bottom, cell.Glyph->Bottom) : cell.Glyph->Bottom;
                any = true;
            }
            // With ink from 11 above to 3 below the baseline, the baseline goes 4 below the
            // middle.
            return center - (top + bottom) / 2;
        }
        default:
            break;
    }
    // Symbols by their box; letters between the middles of the small and the capital ones, which leaves room for
    // descenders.
    if (glyphs.Look.Options & QFO_Symbols) return center + (glyphs.Ascent - descent) / 2;
    // The mean of the two half heights: capitals of 12 and small letters of 8 put the baseline 5
    // below the middle.
    return center + (glyphs.TextHeight + glyphs.LowerHeight) / 4;
}

// ---- What callers ask

void TTextLayout::GetBounds(const TGlyphSet& glyphs, TQFRenderParams& text) const {
    bool any = false;
    double left = 0, right = 0, top = 0, bottom = 0;
    const auto include = [&](double l, double r) {
        left = any ? std::min(left, l) : l;
        right = any ? std::max(right, r) : r;
    };
    const bool lines = text.Flags & QFT_MeasureLines;
    for (const TTextLine& line : Lines) {
        // Blanks that hang over the edge at a wrap don't widen the text, unless it is being edited
        // and the caret may stand behind them.
        const size_t end = line.Broken && !(text.Flags & QFT_Editing) ? WithoutBlanks(line) : line.End;
        for (size_t i = line.Begin; i < end; ++i) {
            const TTextCell& cell = Cells[i];
            if (!cell.Glyph) continue;
            int phase;
            // Ink is measured at the quarter of a pixel that SnapCharacter chooses, not at the
            // exact X.
            const double x = SnapCharacter(cell.X, phase) + double(phase) / GlyphPhases;
            if (cell.Glyph->HasInk()) {
                include(x + cell.Glyph->Left, x + cell.Glyph->Right);
                const double above = line.Baseline + cell.Glyph->Top, below = line.Baseline + cell.Glyph->Bottom;
                top = any ? std::min(top, above) : above;
                bottom = any ? std::max(bottom, below) : below;
                // Set last, since include and the two lines above must still see whether this is
                // the first.
                any = true;
            } else if (lines) {
                // Blanks widen the text only when lines are measured. For the height they give no
                // more than a start at the baseline.
                include(cell.X, cell.X + cell.Advance);
                if (!any) top = bottom = line.Baseline;
                any = true;
            }
        }
    }
    // Nothing to measure: the result is an empty rectangle where the text begins.
    if (!any) {
        left = right = Cells.empty() ? text.Left : Cells.front().X;
        top = bottom = Lines.front().Baseline;
    }
    if (lines) {
        // The lines decide about the height alone; left and right stay those of the characters.
        // With an Ascent of 15 and baselines at 15 and 34, 19 apart, it goes from 0 to 38.
        const double lineTop = Lines.front().Baseline - glyphs.Ascent;
        const double lineBottom = Lines.back().Baseline - glyphs.Ascent + LineSpacing;
        const bool both = text.Flags & QFT_MeasureInk;
        top = both ? std::min(top, lineTop) : lineTop;
        bottom = both ? std::max(bottom, lineBottom) : lineBottom;
    }
    text.Left = left;
    text.Top = top;
    text.Right = right;
    text.Bottom = bottom;
}

// Writes one entry more than there are cells, so the array must have room for the length of the
// text plus one.
void TTextLayout::GetCharPositions(const TGlyphSet& glyphs, TQFCharPos* positions) const {
    for (const TTextLine& line : Lines)
        for (size_t i = line.Begin; i < line.End; ++i)
            positions[i] = {float(Cells[i].X), float(Cells[i].X + Cells[i].Advance),
                            float(line.Baseline - glyphs.Ascent)};
    // The closing entry is an empty place behind the last character, with the bottom of the last
    // line as its LineTop.
    const TTextLine& last = Lines.back();
    const float end = last.End > last.Begin ? positions[last.End - 1].Right : float(0);
    positions[Cells.size()] = {end, end, float(last.Baseline - glyphs.Ascent + LineSpacing)};
}
