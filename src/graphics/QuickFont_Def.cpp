/*
 * Strips the palette's colour characters from a text; opacity characters stay.
 */
#include "graphics/QuickFont_Def.h"

void StripGlyphChars(String& text) {
    std::erase_if(text, [](wchar_t c) { return GetGlyphPage(c) == 1; });
}
