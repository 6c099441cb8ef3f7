/*
 * Builds a TrueType font file in memory from finished outlines. The Add methods fill tables of
 * bytes, kept in a map by their tags, and Assemble writes them out behind a directory of offsets
 * and checksums. AddOutlines has to run before AddHeaders, because it gathers the common box and
 * the largest counts of points and contours that the headers state. A glyph's number is its place
 * in the list plus one, and outlines, widths and character codes all rely on that.
 */
#include "TrueType.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <stdexcept>

// In font units: 1024, 832 and -192.
constexpr int Em = 16 * UnitsPerGrid, Ascent = 13 * UnitsPerGrid, Descent = Ascent - Em;

namespace {
// Everything in a font file is big-endian.
struct Table {
    std::string Bytes;
    // Keeps the low 16 bits, so negative values come out in two's complement: -192 is written as
    // FF 40. Larger numbers lose their upper part without notice.
    Table& Put16(int64_t value) {
        Bytes += {char(value >> 8), char(value)};
        return *this;
    }
    Table& Put32(int64_t value) { return Put16(value >> 16).Put16(value); }
    // Every value takes 16 bits, whatever its type; fields of 32 bits need Put32.
    template <class... Values>
    Table& Put(Values... values) {
        (Put16(values), ...);
        return *this;
    }
};

struct Box {
    int Left = 0, Top = 0, Right = 0, Bottom = 0;  // Top is the largest y: the font's y goes up
};

uint32_t Checksum(std::string bytes) {
    // Pads its own copy with zeros, as the sum goes over whole words of four bytes and wraps at 32
    // bits.
    bytes.resize((bytes.size() + 3) / 4 * 4);
    uint32_t sum = 0;
    for (size_t i = 0; i < bytes.size(); i += 4)
        sum += uint32_t(uint8_t(bytes[i])) << 24 | uint8_t(bytes[i + 1]) << 16 | uint8_t(bytes[i + 2]) << 8 |
               uint8_t(bytes[i + 3]);
    return sum;
}

class Font {
public:
    // Holds references only, so the family name and the glyphs must outlive the Font.
    Font(const std::string& family, const std::vector<Glyph>& glyphs) : Family(family), Glyphs(glyphs) {}
    std::string Make();

private:
    void AddOutlines();
    void AddCharacters();
    void AddNames();
    void AddHeaders();
    std::string Assemble();

    const std::string& Family;
    const std::vector<Glyph>& Glyphs;
    std::map<std::string, Table> Tables;  // the file wants them in this order
    std::vector<Box> Boxes;
    Box All;
    int MaxPoints = 0, MaxContours = 0;
};

Box BoxOf(const ClipperLib::Paths& outline) {
    Box box;
    bool first = true;
    for (const auto& path : outline)
        for (const auto& p : path) {
            // The outline counts down from the top of the em and the font up from the baseline: 0
            // becomes 832, 832 becomes 0 and 1024 becomes -192.
            const int x = int(p.X), y = Ascent - int(p.Y);
            // Starting from the first point keeps 0,0 out of the box unless the outline reaches
            // it. An empty outline gives all zeros.
            if (first) box = {x, y, x, y};
            first = false;
            box = {std::min(box.Left, x), std::max(box.Top, y), std::max(box.Right, x), std::min(box.Bottom, y)};
        }
    return box;
}

// All points are corners. Glyph 0 is the empty one for characters that the font lacks.
void Font::AddOutlines() {
    // References into a map stay valid when further tables are added.
    Table &data = Tables["glyf"], &places = Tables["loca"], &widths = Tables["hmtx"];
    // Glyph i lies between entries i and i + 1. The two zeros make glyph 0 empty and let glyph 1
    // start at 0; each later entry is the end of one glyph and the start of the next. An empty
    // outline repeats the offset.
    places.Put32(0).Put32(0);
    widths.Put(Em, 0);
    Boxes.emplace_back();
    for (const Glyph& glyph : Glyphs) {
        const Box box = BoxOf(glyph.Outline);
        Boxes.push_back(box);
        All = {std::min(All.Left, box.Left), std::max(All.Top, box.Top), std::max(All.Right, box.Right),
               std::min(All.Bottom, box.Bottom)};
        widths.Put(std::llround(glyph.Width * UnitsPerGrid), box.Left);
        if (!glyph.Outline.empty()) {
            data.Put(glyph.Outline.size(), box.Left, box.Bottom, box.Right, box.Top);
            int points = 0;
            // Each contour is given by the number of its last point, counted through the whole
            // glyph: contours of 4 and 3 points give 3 and 6.
            for (const auto& path : glyph.Outline) data.Put16((points += int(path.size())) - 1);
            data.Put16(0);  // no instructions
            // One flag for each point: on the curve, with both coordinates as 16-bit differences.
            data.Bytes.append(size_t(points), char(1));
            // First all x, then all y, each as the difference from the point before. The chain
            // runs on from one contour to the next and starts at 0.
            int x = 0, y = 0;
            for (const auto& path : glyph.Outline)
                for (const auto& p : path) data.Put16(p.X - x), x = int(p.X);
            for (const auto& path : glyph.Outline)
                for (const auto& p : path) data.Put16(Ascent - p.Y - y), y = Ascent - int(p.Y);
            // Padded before the offset is taken, so that each glyph starts at a multiple of four.
            data.Bytes.resize((data.Bytes.size() + 3) / 4 * 4);
            MaxPoints = std::max(MaxPoints, points);
            MaxContours = std::max(MaxContours, int(glyph.Outline.size()));
        }
        places.Put32(int64_t(data.Bytes.size()));
    }
}

// One segment for each run of codes whose glyphs follow each other.
void Font::AddCharacters() {
    // Sorted by code, which the search for runs below and the order of the segments in the file
    // both need.
    std::map<int, int> glyphOf;
    for (size_t i = 0; i < Glyphs.size(); i++)
        for (const int code : Glyphs[i].Codes)
            if (!glyphOf.emplace(code, int(i) + 1).second)
                throw std::runtime_error(Glyphs[i].Name + " has the code of another symbol");
    struct Segment {
        int First, Last, Glyph;
    };
    // Codes 41, 42 and 43 (hexadecimal) for glyphs 1, 2 and 5 give two segments: 41 to 42 from
    // glyph 1, and 43 alone, because its glyph doesn't follow on.
    std::vector<Segment> segments;
    for (const auto& [code, glyph] : glyphOf)
        if (!segments.empty() && code == segments.back().Last + 1 &&
            glyph - code == segments.back().Glyph - segments.back().First)
            segments.back().Last++;
        else
            segments.push_back({code, code, glyph});
    // The format demands a last segment that ends at FFFF; it leads to glyph 0.
    segments.push_back({0xFFFF, 0xFFFF, 0});

    const int count = int(segments.size());
    // The largest power of two up to count, for readers that search by halves: 5 segments give
    // power 4 and log 2.
    int power = 1, log = 0;
    while (power * 2 <= count) power *= 2, log++;
    Table& table = Tables["cmap"];
    table.Put(0, 1, 3, 1).Put32(12);
    // The length is 16 bytes of fixed fields and four arrays of 16-bit values, one value for each
    // segment: 5 segments take 56 bytes.
    table.Put(4, 16 + 8 * count, 0, 2 * count, 2 * power, log, 2 * (count - power));
    for (const Segment& s : segments) table.Put16(s.Last);
    table.Put16(0);
    for (const Segment& s : segments) table.Put16(s.First);
    // Added to a code modulo 65536, this gives the glyph: 1 - 0x41 is stored as FFC0, and 0x41 +
    // 0xFFC0 wraps round to 1. The zeros that follow say that nothing else is looked up.
    for (const Segment& s : segments) table.Put16(s.Glyph - s.First);
    for (int i = 0; i < count; i++) table.Put16(0);
}

void Font::AddNames() {
    const std::pair<int, std::string> names[] = {{1, Family}, {2, "Regular"},     {3, Family + " 1.0"},
                                                 {4, Family}, {5, "Version 1.0"}, {6, Family}};
    Table& table = Tables["name"];
    table.Put(0, std::size(names), 6 + 12 * std::size(names));
    std::string texts;
    for (const auto& [id, text] : names) {
        // Length and offset are in bytes, and the offset is taken before the text is appended.
        table.Put(3, 1, 0x409, id, 2 * text.size(), texts.size());
        // Each byte becomes one UTF-16 character with a zero in front, so the names should be
        // ASCII.
        for (const char c : text) texts += {0, c};
    }
    table.Bytes += texts;
}

void Font::AddHeaders() {
    const int count = int(Glyphs.size()) + 1;
    constexpr uint32_t magic = 0x5F0F3CF5;
    // The third value is the checksum adjustment, which stays 0 until Assemble knows the whole
    // file. The 1 near the end announces 32-bit offsets in "loca", as AddOutlines writes them.
    Tables["head"]
        .Put32(0x10000)
        .Put32(0x10000)
        .Put32(0)
        .Put32(magic)
        .Put(3, Em)
        .Put32(0)
        .Put32(0)
        .Put32(0)
        .Put32(0)
        .Put(All.Left, All.Bottom, All.Right, All.Top, 0, 8, 2, 1, 0);
    Tables["hhea"].Put32(0x10000).Put(Ascent, Descent, 0, Em, 0, 0, All.Right, 1, 0, 0, 0, 0, 0, 0, 0, count);
    Tables["maxp"].Put32(0x10000).Put(count, MaxPoints, MaxContours, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0);
    // This version of the table holds no glyph names, so those of the symbols don't get into the
    // font.
    Tables["post"]
        .Put32(0x30000)
        .Put32(0)
        .Put(-UnitsPerGrid, UnitsPerGrid)
        .Put32(0)
        .Put32(0)
        .Put32(0)
        .Put32(0)
        .Put32(0);
    Table& os2 = Tables["OS/2"];
    os2.Put(4, Em, 400, 5, 0, Em / 2, Em / 2, 0, 0, Em / 2, Em / 2, 0, 0, UnitsPerGrid, 4 * UnitsPerGrid, 0);
    os2.Put32(0).Put32(0).Put32(0).Put32(0).Put32(0).Put32(0).Put16(0);  // panose, ranges
    // The last value is a distance below the baseline and therefore positive: 192.
    os2.Put32(0x48564C4E).Put(0x40, 0x20, 0xFFFF, Ascent, Descent, 0, Ascent, -Descent);
    os2.Put32(1).Put32(0).Put(8 * UnitsPerGrid, 12 * UnitsPerGrid, 0, 0x20, 1);
}

std::string Font::Assemble() {
    const int count = int(Tables.size());
    int power = 1, log = 0;
    while (power * 2 <= count) power *= 2, log++;
    Table file;
    file.Put32(0x10000).Put(count, 16 * power, log, 16 * (count - power));
    // The first table follows the header of 12 bytes and 16 bytes for each directory entry.
    size_t place = 12 + 16 * size_t(count);
    for (const auto& [tag, table] : Tables) {
        file.Bytes += tag;
        // The directory states the true length, while the offsets count the padding that the
        // second loop writes; both must round up alike.
        file.Put32(Checksum(table.Bytes)).Put32(int64_t(place)).Put32(int64_t(table.Bytes.size()));
        place += (table.Bytes.size() + 3) / 4 * 4;
    }
    size_t head = 0;
    for (const auto& [tag, table] : Tables) {
        if (tag == "head") head = file.Bytes.size();
        file.Bytes += table.Bytes;
        file.Bytes.resize((file.Bytes.size() + 3) / 4 * 4);
    }
    // The sum is taken while the field still holds 0. Put32 keeps the low 32 bits, so a negative
    // difference wraps as the format expects.
    file.Bytes.replace(head + 8, 4, Table().Put32(0xB1B0AFBA - int64_t(Checksum(file.Bytes))).Bytes);
    return file.Bytes;
}

std::string Font::Make() {
    AddOutlines();
    AddCharacters();
    AddNames();
    AddHeaders();
    return Assemble();
}
}  // namespace

std::string MakeTrueTypeFont(const std::string& family, const std::vector<Glyph>& glyphs) {
    return Font(family, glyphs).Make();
}
