/*
 * Keeps the measured places of a text's characters by paragraph, so that an edit measures again
 * just the paragraphs it touches. Update compares the new text with the stored one, measures what
 * changed and then renumbers all paragraphs. The stored text has a closing CR, and the paragraphs,
 * each with its own CR at the end, cover it without gaps. Their ascending Begin and Top let the
 * questions and Paint find a paragraph by binary search. Update has to run first, and Paint
 * expects the same text again, since it compares only the lengths.
 */
#include "controls/text/MemoLayout.h"

#include <cmath>

#include "graphics/DIB.h"

// Both go together: an empty Text tells TakeText that everything is new, whereas an empty text
// that has been laid out is stored as a lone CR.
void TMemoLayout::Forget() {
    Paragraphs.clear();
    Text.clear();
}

TMemoLayout::TParagraph TMemoLayout::Arrange(TQuickFont& font, std::wstring_view text) const {
    TParagraph p;
    p.Length = int(text.size());
    p.Positions.resize(text.size() + 1);
    TRectD bounds = {0, 0, double(Settings.Width), double(Settings.Height)};
    font.TextRectF(text, p.Positions.data(), bounds, Settings.Flags | QFT_MeasureLines);
    // Paint adds LineTop to the top of the area and draws with the same flags, so a LineTop other
    // than 0 would move the line twice.
    if (Settings.Flags & QFT_LayoutMask)  // centred: its only line is as high as the area
        for (TQFCharPos& position : p.Positions) position.LineTop = 0;
    p.Height = Settings.Flags & QFT_LayoutMask ? Settings.Height : double(p.Positions.back().LineTop);
    p.Right = bounds.Right;
    for (const wchar_t c : text)
        if (const int page = GetGlyphPage(c)) p.Pages[page - 1] = c;
    return p;
}

// Same and SameEnd: how many characters at both ends stay. The text is changed in place, since it may be long.
bool TMemoLayout::TakeText(std::wstring_view text, size_t& same, size_t& sameEnd) {
    same = sameEnd = 0;
    if (Text.empty()) {
        Text = text;
        Text += L'\r';
        return true;
    }
    // The common size limits both counts together, so the kept ends can't overlap: from "aa" to
    // "aaa" same is 2, sameEnd stays 0 and one character is inserted.
    const size_t oldSize = Text.size() - 1, newSize = text.size(), common = std::min(oldSize, newSize);
    const auto begin = text.begin();
    same = size_t(std::mismatch(begin, begin + ptrdiff_t(common), Text.begin()).first - begin);
    if (same == oldSize && same == newSize) return false;
    while (sameEnd < common - same && Text[oldSize - sameEnd - 1] == text[newSize - sameEnd - 1]) ++sameEnd;
    Text.replace(same, oldSize - sameEnd - same, text.substr(same, newSize - sameEnd - same));
    ++sameEnd;  // the CR
    return true;
}

void TMemoLayout::Update(TQuickFont& font, std::wstring_view text, const TSettings& settings) {
    if (!(settings == Settings)) Forget();
    Settings = settings;
    // Taken before TakeText changes Text; the paragraphs still describe the old text until they
    // are replaced below.
    const size_t oldSize = Text.size();
    size_t same, sameEnd;
    if (!TakeText(text, same, sameEnd)) return;

    // From the paragraph of the first change to that of the first character behind the last one.
    size_t first = 0, last = 0, begin = 0, end = oldSize;
    if (!Paragraphs.empty()) {
        first = ParagraphOf(int(same));
        // The paragraph of the first kept character is measured too, since a removed CR joins it
        // to the one before. When "a\rb" becomes "ab", same is 1 and sameEnd 2, so first is 0,
        // last is 1, and two paragraphs turn into one.
        last = ParagraphOf(int(oldSize - sameEnd));
        begin = size_t(Paragraphs[first].Begin);
        end = size_t(Paragraphs[last].Begin + Paragraphs[last].Length);
        ++last;
    }
    const size_t newEnd = Text.size() - (oldSize - end);
    std::vector<TParagraph> changed;
    while (begin < newEnd) {
        // The search can't miss, because newEnd lies right behind a CR; a miss would give 0 and
        // start over.
        const size_t next = Text.find(L'\r', begin) + 1;
        changed.push_back(Arrange(font, std::wstring_view(Text).substr(begin, next - begin)));
        begin = next;
    }
    // Overwrites as many old paragraphs as there are new ones, then erases the surplus or inserts
    // the rest, so typing within a paragraph shifts nothing in the vector.
    const size_t replaced = std::min(last - first, changed.size());
    const auto at =
        std::move(changed.begin(), changed.begin() + ptrdiff_t(replaced), Paragraphs.begin() + ptrdiff_t(first));
    if (last - first > replaced)
        Paragraphs.erase(at, Paragraphs.begin() + ptrdiff_t(last));
    else
        Paragraphs.insert(at, std::make_move_iterator(changed.begin() + ptrdiff_t(replaced)),
                          std::make_move_iterator(changed.end()));
    PlaceParagraphs();
}

void TMemoLayout::PlaceParagraphs() {
    int begin = 0;
    double top = 0;
    FRight = 0;
    wchar_t pages[2] = {};
    for (TParagraph& p : Paragraphs) {
        p.Begin = begin;
        p.Top = top;
        for (const int i : {0, 1}) {
            // Stored before p's own pages count: these are the last page characters ahead of p,
            // which Paint needs when it starts there.
            p.PagesBefore[i] = pages[i];
            if (p.Pages[i]) pages[i] = p.Pages[i];
        }
        begin += p.Length;
        top += p.Height;
        FRight = std::max(FRight, p.Right);
    }
    FBottom = top;
}

// ---- Asking

size_t TMemoLayout::ParagraphAt(double y) const {
    // Steps back from the first paragraph that starts below y: with tops 0, 20 and 40, y = 25
    // gives 1. A y above the text gives 0 and one below it the last paragraph. Without paragraphs
    // the 0 is no valid index, so callers check.
    const auto next = std::ranges::upper_bound(Paragraphs, y, {}, &TParagraph::Top);
    return size_t(std::max<ptrdiff_t>(next - Paragraphs.begin() - 1, 0));
}

size_t TMemoLayout::ParagraphOf(int index) const {
    const auto next = std::ranges::upper_bound(Paragraphs, index, {}, &TParagraph::Begin);
    return size_t(std::max<ptrdiff_t>(next - Paragraphs.begin() - 1, 0));
}

TQFCharPos TMemoLayout::GetPos(int index) const {
    if (Paragraphs.empty()) return {};
    // The highest index is the closing CR, so the place behind the last character has a position
    // too.
    index = std::clamp(index, 0, int(Text.size()) - 1);
    const TParagraph& p = Paragraphs[ParagraphOf(index)];
    TQFCharPos position = p.Positions[size_t(index - p.Begin)];
    position.LineTop += float(p.Top);
    return position;
}

int TMemoLayout::CharIndexAt(double x, double y) const {
    if (Paragraphs.empty()) return 0;
    const TParagraph& p = Paragraphs[ParagraphAt(y)];
    const auto chars = std::span(p.Positions).first(size_t(p.Length));
    const auto rowEnd = std::ranges::upper_bound(chars, std::max(float(y - p.Top), 0.0f), {}, &TQFCharPos::LineTop);
    const int last = int(rowEnd - chars.begin()) - 1;
    // Walks back from the end of the row to the first character whose middle isn't left of x: with
    // middles 5, 15 and 25, x = 12 gives the second. Right of them all it stays on the row's last
    // character instead of going to the next row.
    int i = last;
    while (i >= 0 && chars[size_t(i)].LineTop == chars[size_t(last)].LineTop &&
           (chars[size_t(i)].Left + chars[size_t(i)].Right) / 2 >= x)
        --i;
    return p.Begin + std::min(last, i + 1);
}

// ---- Painting

void TMemoLayout::Paint(TDIB& dib, TQuickFont& font, std::wstring_view text, int x, int y, double top,
                        double bottom) const {
    const auto draw = [&](std::wstring_view part, int offset) {
        TRect area = {x, y + offset, x + Settings.Width, y + Settings.Height};
        dib.DrawText(font, part, area, Settings.Flags, font.GetRGBAColor(), 272);
    };
    if (text.size() + 1 != Text.size()) return draw(text, 0);  // what is shown has places of its own
    for (size_t i = ParagraphAt(top); i < Paragraphs.size() && Paragraphs[i].Top < bottom; ++i) {
        const TParagraph& p = Paragraphs[i];
        const auto chars = std::span(p.Positions).first(size_t(p.Length));
        const auto endOfRow = [&](double rowY) {
            return std::ranges::upper_bound(chars, float(rowY), {}, &TQFCharPos::LineTop);
        };
        // The limit of 0 makes sure that at least the first row is found, so stepping back one
        // character stays within the paragraph.
        const auto firstRow = endOfRow(std::max(top - p.Top, 0.0));
        const float rowTop = (firstRow - 1)->LineTop;
        const auto begin = std::ranges::lower_bound(chars, rowTop, {}, &TQFCharPos::LineTop);
        // One row more than can be seen: the last one isn't justified.
        auto end = endOfRow(bottom - p.Top);
        if (end != chars.end()) end = endOfRow(end->LineTop);

        const auto from = size_t(begin - chars.begin()), count = size_t(end - begin);
        // The last paragraph counts the closing CR, which text lacks; substr cuts the count there.
        const std::wstring_view before = text.substr(size_t(p.Begin), from),
                                part = text.substr(size_t(p.Begin) + from, count);
        wchar_t pages[2] = {p.PagesBefore[0], p.PagesBefore[1]};
        // Page characters in the skipped rows replace the earlier ones, and the last of each kind
        // is then put in front of the drawn part, which would otherwise start without them.
        if (p.Pages[0] || p.Pages[1])
            for (const wchar_t c : before)
                if (const int page = GetGlyphPage(c)) pages[page - 1] = c;
        if (!pages[0] && !pages[1]) {
            draw(part, int(std::lround(p.Top + rowTop)));
            continue;
        }
        String withPages;
        for (const wchar_t page : pages)
            if (page) withPages += page;
        draw(withPages.append(part), int(std::lround(p.Top + rowTop)));
    }
}
