// make_glyphs FONT NAME SOURCE...: a font file with the symbols that the sources describe.
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "TrueType.h"

int main(int argc, char** argv) try {
    if (argc < 4) throw std::runtime_error("usage: make_glyphs FONT NAME SOURCE...");
    GlyphReader reader;
    std::vector<Glyph> glyphs;
    for (int i = 3; i < argc; i++)
        for (Glyph& glyph : reader.ReadFile(argv[i]))
            if (!glyph.Codes.empty()) glyphs.push_back(std::move(glyph));  // the others are parts of symbols
    std::ofstream file(argv[1], std::ios::binary);
    file << MakeTrueTypeFont(argv[2], glyphs);
    file.close();
    if (!file) throw std::runtime_error(std::string(argv[1]) + ": can't be written");
} catch (const std::exception& error) {
    std::fprintf(stderr, "make_glyphs: %s\n", error.what());
    return 1;
}
