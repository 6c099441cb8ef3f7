#pragma once
// Mouse cursors drawn from the glyphs of our cursor font, sharp at every display scale and with a soft shadow where the
// system has one. They take numbers 200..213 of the screen's cursor table and replace the class library's own.
#include <cstdint>

#include "vcl/Types.h"

struct HICON__;  // Windows' own name behind HCURSOR
class TDIB;
class TQuickFont;

// What the editor's tools show, by screen cursor number.
constexpr int FirstGlyphCursor = 200, LastGlyphCursor = 213;
constexpr int crGlyphWait = 213;
constexpr int DontInstallCursor = INT32_MAX;

// The hot spot is the glyph's origin. Without a font the cursor font is used; colour -1 is white. Null, and nothing is
// installed, when the glyph draws nothing: the standard cursor then stays. An index of DontInstallCursor leaves the
// cursor to the caller.
HICON__* CreateGlyphCursor(wchar_t glyph, int index, int color, TQuickFont* font);
HICON__* CreateCursorFromDIB(TDIB& bitmap, int width, int height, TPoint hotSpot);

void RegisterGlyphCursors();    // again whenever the input device type changes
void UnregisterGlyphCursors();  // back to the standard cursors
