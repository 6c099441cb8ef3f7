#pragma once
// Mouse cursors drawn from the glyphs of our cursor font, sharp at every display scale and with a soft shadow where the
// system has one. They take numbers 200..213 of the screen's cursor table and replace the class library's own.
#include <cstdint>

#include "graphics/Pixels.h"

struct HICON__;  // Windows' own name behind HCURSOR
class TDIB;
class TQuickFont;

constexpr int DontInstallCursor = INT32_MAX;

// The hot spot is the glyph's origin. Without a font the cursor font is used; colour -1 is white. Null, and nothing is
// installed, when the glyph draws nothing: the cursor that was there stays. An installed cursor lasts until another one
// takes its index; with DontInstallCursor it is the caller's.
HICON__* CreateGlyphCursor(wchar_t glyph, int index, TColor color = TColor(-1), TQuickFont* font = nullptr);
// The bitmap's alpha must not be multiplied in. Null when the system makes none.
HICON__* CreateCursorFromDIB(const TDIB& bitmap, int width, int height, TPoint hotSpot);

void RegisterGlyphCursors();    // again whenever the input device type changes
void UnregisterGlyphCursors();  // back to the standard cursors
