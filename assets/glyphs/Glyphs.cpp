/*
 * Turns lines of text into glyph outlines. A line without a leading space starts a glyph, and the
 * indented lines below it add to its outline or cut from it, so their order matters. While
 * outlines are built they are kept in fine units, 1024 to the grid unit, and so are the copies in
 * Known, from which later glyphs can take whole shapes, even across files. Only when a file has
 * been read to its end does ReadFile shift the outlines, round them to font units and thin them
 * out.
 */
#include "Glyphs.h"

#include <cmath>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "Path.h"

using namespace ClipperLib;

constexpr double LineWidth = 1.5;
constexpr double Precision = 16;  // outlines are worked out in sixteenths of the font's units
constexpr double Scale = UnitsPerGrid * Precision;

static Path ToPath(const Contour& contour) {
    Path path;
    for (const Point& p : contour.Points) path.emplace_back(std::llround(p.X * Scale), std::llround(p.Y * Scale));
    return path;
}

static Paths Fill(const std::string& data) {
    Paths result;
    for (const Contour& contour : ParsePath(data)) result.push_back(ToPath(contour));
    // Contours that overlap and run the same way fuse into one, while an inner contour that runs
    // against its outer one leaves a hole.
    SimplifyPolygons(result, pftNonZero);
    return result;
}

static Paths Stroke(const std::string& data, double width) {
    ClipperOffset offset(2, 0.002 * Scale);
    for (const Contour& contour : ParsePath(data))
        offset.AddPath(ToPath(contour), jtRound, contour.Closed ? etClosedLine : etOpenRound);
    Paths result;
    // The offset grows to both sides of the line, so it takes half the width: 1.5 gives 0.75 *
    // 1024 = 768 units on either side.
    offset.Execute(result, width / 2 * Scale);
    return result;
}

static Paths Combine(const Paths& a, const Paths& b, ClipType how) {
    Clipper clipper;
    clipper.AddPaths(a, ptSubject, true);
    clipper.AddPaths(b, ptClip, true);
    Paths result;
    clipper.Execute(how, result, pftNonZero, pftNonZero);
    return result;
}

std::vector<Glyph> GlyphReader::ReadFile(const std::string& fileName) {
    std::ifstream file(fileName);
    if (!file) throw std::runtime_error(fileName + ": can't be read");
    // A read that threw leaves its glyphs behind, and they must not turn up in the next file's
    // result.
    Glyphs.clear();
    std::string line;
    for (int number = 1; std::getline(file, line); number++) try {
            if (!line.empty() && line.back() == '\r') line.pop_back();
            if (line.empty() || line[0] == '#') continue;
            if (line[0] == ' ')
                ReadShape(line);
            else
                ReadHead(line);
        } catch (const std::exception& error) {
            throw std::runtime_error(fileName + ":" + std::to_string(number) + ": " + error.what());
        }
    for (Glyph& glyph : Glyphs) {
        for (Path& path : glyph.Outline)
            for (IntPoint& p : path) {
                // Puts the hot point at x = 0 and on the baseline. With hot=4,5 HotY is 4, so a
                // point in that row gets 4 * 64 + (13 - 4) * 64 = 832, which is 13 grid units
                // below the top of the em.
                p.X = std::llround(double(p.X) / Precision - glyph.HotX * UnitsPerGrid);
                p.Y = std::llround(double(p.Y) / Precision + (13 - glyph.HotY) * UnitsPerGrid);
            }
        // Rounding to whole font units leaves points that nearly coincide or lie almost on a
        // straight line; those within 0.8 units go.
        CleanPolygons(glyph.Outline, 0.8);
    }
    return std::move(Glyphs);
}

// NAME [CODE...] [width=W] [hot=X,Y]
void GlyphReader::ReadHead(const std::string& line) {
    std::istringstream words(line);
    Glyph glyph;
    words >> glyph.Name;
    // A word of one character stands for that character, and a longer one is a hexadecimal code: 5
    // means the digit, code 53, just as 0035 does.
    for (std::string word; words >> word;)
        if (word.starts_with("width="))
            glyph.Width = std::stod(word.substr(6));
        else if (word.starts_with("hot=")) {
            const size_t comma = word.find(',');
            if (comma == word.npos) throw std::runtime_error("hot=X,Y");
            glyph.HotX = std::stod(word.substr(4, comma - 4));
            glyph.HotY = std::stod(word.substr(comma + 1)) - 1;  // cursors click in the row below their origin
        } else if (word.size() == 1)
            glyph.Codes.push_back(word[0]);
        else
            glyph.Codes.push_back(std::stoi(word, nullptr, 16));
    // The empty entry claims the name at once, so a second symbol of that name fails even if the
    // first has no shapes or came from an earlier file.
    if (!Known.emplace(glyph.Name, Paths()).second) throw std::runtime_error(glyph.Name + " is there twice");
    Glyphs.push_back(std::move(glyph));
}

void GlyphReader::ReadShape(const std::string& line) {
    if (Glyphs.empty()) throw std::runtime_error("a shape without a symbol");
    std::istringstream words(line);
    std::string kind, data;
    words >> kind;
    Paths& outline = Glyphs.back().Outline;
    if (kind == "use") {
        Use(words);
    } else {
        double width = LineWidth;
        // "line:2" draws with width 2 and goes on as "line". The suffix has to go before the
        // comparisons below.
        if (const size_t colon = kind.find(':'); colon != kind.npos) {
            width = std::stod(kind.substr(colon + 1));
            kind.resize(colon);
        }
        std::getline(words, data);
        if (kind == "fill")
            outline = Combine(outline, Fill(data), ctUnion);
        else if (kind == "line")
            outline = Combine(outline, Stroke(data, width), ctUnion);
        else if (kind == "cut")
            outline = Combine(outline, Fill(data), ctDifference);
        else if (kind == "gap")
            outline = Combine(outline, Stroke(data, width), ctDifference);
        else
            throw std::runtime_error("unknown shape " + kind);
    }
    // Stored after each shape, still in fine units, so a "use" further down gets the outline as it
    // is by then, also within the same symbol.
    Known[Glyphs.back().Name] = outline;
}

// NAME [x=X] [y=Y] [scale=S] [turn=DEGREES] [flip]: scaled, flipped and turned around the middle, then moved
void GlyphReader::Use(std::istream& arguments) {
    std::string name;
    arguments >> name;
    const auto found = Known.find(name);
    if (found == Known.end()) throw std::runtime_error("no symbol " + name + " above this line");
    // The words may come in any order, since they only set these values. Scales multiply and two
    // flips cancel out, but of several x, y or turn the last one counts.
    double x = 0, y = 0, scaleX = 1, scaleY = 1, turn = 0;
    for (std::string word; arguments >> word;) {
        const size_t equals = word.find('=');
        const double value = equals == word.npos ? 0 : std::stod(word.substr(equals + 1));
        const std::string key = word.substr(0, equals);
        if (key == "x")
            x = value;
        else if (key == "y")
            y = value;
        else if (key == "scale")
            scaleX *= value, scaleY *= value;
        else if (key == "turn")
            turn = value * std::acos(-1) / 180;
        else if (key == "flip")
            scaleX = -scaleX;
        else
            throw std::runtime_error("unknown word " + word);
    }
    // A copy, because the stored shape must stay as it is for later uses.
    Paths shape = found->second;
    // The middle is that of the 16 by 16 grid, whatever width the symbol has. As y goes down, a
    // positive turn is clockwise.
    const double middle = 8 * Scale, cos = std::cos(turn), sin = std::sin(turn);
    for (Path& path : shape) {
        for (IntPoint& p : path) {
            const double px = (double(p.X) - middle) * scaleX, py = (double(p.Y) - middle) * scaleY;
            p = IntPoint(std::llround(px * cos - py * sin + middle + x * Scale),
                         std::llround(px * sin + py * cos + middle + y * Scale));
        }
        // Mirroring turns the direction of a contour round, and this restores it. A negative scale
        // changes both signs, so only a flip gets here.
        if (scaleX * scaleY < 0) ReversePath(path);
    }
    Glyph& glyph = Glyphs.back();
    glyph.Outline = Combine(glyph.Outline, shape, ctUnion);
}
