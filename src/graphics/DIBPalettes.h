#pragma once
// GDI palettes, one for all bitmaps with the same colours.
#include <span>

#include "vcl/Windows.h"

HPALETTE AcquirePalette(std::span<const uint32_t> colors);  // 0x00RRGGBB; null when there is no room
void ReleasePalette(HPALETTE& palette);                     // and sets it to null; the last user deletes it
