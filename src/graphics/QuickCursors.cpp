#include "graphics/QuickCursors.h"

HICON__* CreateGlyphCursor(wchar_t, int, int, TQuickFont*) {
    return nullptr;
}

HICON__* CreateCursorFromDIB(TDIB&, int, int, TPoint) {
    return nullptr;
}

void RegisterGlyphCursors() {}
void UnregisterGlyphCursors() {}
