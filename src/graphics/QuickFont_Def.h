#pragma once
// What texts are made of besides letters. The looks of a font and the flags of a text are the font library's own.
#include "glintory/FontCache.h"
#include "vcl/SysUtils.h"

// Two pages of private characters draw nothing but change the text behind them. U+E4nn chooses colour nn of a small
// palette (0: the text's own), U+E5nn sets the opacity to nn of 255.
constexpr wchar_t ColorPage = 0xE400, OpacityPage = 0xE500;

constexpr int GetGlyphPage(wchar_t c) {  // 1 and 2 for these, 0 for what is drawn
    return c >= ColorPage && c < OpacityPage ? 1 : c >= OpacityPage && c < OpacityPage + 0x100 ? 2 : 0;
}

void StripGlyphChars(String& text);  // removes the changes of colour
