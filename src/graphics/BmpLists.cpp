/*
 * Keeps a component's default frame size in step with the strip it holds.
 */
#include "graphics/BmpLists.h"

TDIBmpList::TDIBmpList() {
    FGlyph.OnChange = Bind<&TDIBmpList::GlyphChanged>(this);
}

void TDIBmpList::GlyphChanged(TObject*) {
    if (FGlyph.GetEmpty()) return;
    DefaultWidth = FGlyph.GetGlyphWidth();
    DefaultHeight = FGlyph.GetHeight();
}
