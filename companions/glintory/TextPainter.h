// Draws a text that has been laid out into the pixels of a bitmap.
#pragma once
#include "glintory/TextLayout.h"

void PaintText(TGlyphSet& glyphs, const TTextLayout& layout, const TQFRenderParams& target);
