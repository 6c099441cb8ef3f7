#pragma once
#include "Glyphs.h"

// A font file with these symbols, each under all its codes. Its em box reaches from 13 grid units above the baseline to
// 3 below it.
std::string MakeTrueTypeFont(const std::string& family, const std::vector<Glyph>& glyphs);
