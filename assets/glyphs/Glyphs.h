#pragma once
// Reads the descriptions of the symbols and turns them into outlines. The *.glyphs files say how they are written.
#include <map>
#include <string>
#include <vector>

#include <polyclipping/clipper.hpp>

constexpr int UnitsPerGrid = 64;  // of the font; the em is 16 grid units high and wide

struct Glyph {
    std::string Name;
    std::vector<int> Codes;
    double Width = 16;           // in grid units
    double HotX = 0, HotY = 13;  // the point of the grid that lies at the character's origin
    ClipperLib::Paths Outline;   // in units of the font, y down from the top of the em
};

class GlyphReader {
public:
    std::vector<Glyph> ReadFile(const std::string& fileName);  // throws std::runtime_error with file and line

private:
    void ReadHead(const std::string& line);
    void ReadShape(const std::string& line);
    void Use(std::istream& arguments);

    std::vector<Glyph> Glyphs;
    std::map<std::string, ClipperLib::Paths> Known;  // also those of files read before
};
