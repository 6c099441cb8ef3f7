#pragma once
// A strip of pictures as a component, for several controls to share.
#include "graphics/DIBmp.h"
#include "vcl/Components.h"

class TDIBmpList : public TComponent {
public:
    TDIBmpList();
    TDIBmp& Glyph() { return FGlyph; }  // its OnChange belongs to the list
    void SetGlyph(const TDIB* value) { FGlyph.Assign(value); }
    void SetDPI(int dpi, int flags = 0) { FGlyph.SetDPI(dpi, flags); }

    // The size of a frame. An empty strip leaves them as they are.
    int DefaultWidth = 0, DefaultHeight = 0;

private:
    void GlyphChanged(TObject*);
    TDIBmp FGlyph;
};
