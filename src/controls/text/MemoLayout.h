#pragma once
// Where the characters of an edited text are. The text is laid out paragraph by paragraph; an edit lays out only the
// paragraphs that it touches, so that typing costs the same in a long text as in a short one.
//
// Places are relative to the area's top left corner. The text has one more character here, a CR at its end: so each
// paragraph ends with one, and there is a place behind the last character.
#include <algorithm>

#include "graphics/QuickFont.h"

class TDIB;

class TMemoLayout {
public:
    struct TSettings {
        int Width = 0, Height = 0;  // of the area; the height counts for texts that are centred in it
        int Flags = 0;              // of the text (QFT_...)
        bool operator==(const TSettings&) const = default;
    };
    void Update(TQuickFont& font, std::wstring_view text, const TSettings& settings);
    void Forget();  // the font has changed: the next Update lays out everything

    double Right() const { return FRight; }    // of the widest line
    double Bottom() const { return FBottom; }  // of the last one

    TQFCharPos GetPos(int index) const;         // limited to the text
    int CharIndexAt(double x, double y) const;  // the place between two characters that is nearest
    // Calls Row(left, right, top, next row's top) for each row of the range that meets the span from Top to Bottom.
    template <class Function>
    void ForRows(int begin, int end, double top, double bottom, Function row) const;

    // Only the rows between Top and Bottom. X and Y: where the area's corner is in the bitmap. Text is what is shown,
    // which may differ from what was laid out.
    void Paint(TDIB& dib, TQuickFont& font, std::wstring_view text, int x, int y, double top, double bottom) const;

private:
    struct TParagraph {
        int Begin = 0, Length = 0;  // its CR included
        double Top = 0, Height = 0, Right = 0;
        std::vector<TQFCharPos> Positions;  // one more than characters, relative to the paragraph's top
        wchar_t Pages[2] = {};              // the last changes of colour and opacity in it, and those before it:
        wchar_t PagesBefore[2] = {};        //
    };
    bool TakeText(std::wstring_view text, size_t& same, size_t& sameEnd);  // False when nothing has changed
    TParagraph Arrange(TQuickFont& font, std::wstring_view text) const;
    void PlaceParagraphs();
    size_t ParagraphAt(double y) const;
    size_t ParagraphOf(int index) const;

    String Text;
    TSettings Settings;
    std::vector<TParagraph> Paragraphs;
    double FRight = 0, FBottom = 0;
};

template <class Function>
void TMemoLayout::ForRows(int begin, int end, double top, double bottom, Function row) const {
    if (Paragraphs.empty()) return;
    for (size_t i = std::max(ParagraphAt(top), ParagraphOf(begin)); i < Paragraphs.size(); ++i) {
        const TParagraph& p = Paragraphs[i];
        if (p.Begin >= end || p.Top > bottom) return;
        const int last = std::min(end - p.Begin, p.Length);
        for (int from = std::max(begin - p.Begin, 0), to = from; from < last; from = to) {
            const float y = p.Positions[size_t(from)].LineTop;
            while (to < last && p.Positions[size_t(to)].LineTop == y) ++to;
            const auto next = std::ranges::upper_bound(p.Positions, y, {}, &TQFCharPos::LineTop);
            row(p.Positions[size_t(from)].Left, p.Positions[size_t(to) - 1].Right, p.Top + y,
                p.Top + (next == p.Positions.end() ? p.Height : next->LineTop));
        }
    }
}
