#pragma once
// The colours of the editor's view. An owner sets BaseColor and calls UpdateColors; he may also put colours of his own
// into the slots, before or after that.
//
// "Bitmap order" is that of pixels, blue lowest and opaque; the others are TColor, red lowest.
#include "vcl/Types.h"

struct TEditorColors {
    TColor BaseColor = 0xFFB29C9A;

    // Follow from it
    TColor GridColor = 0;                       // TColor
    TColor ShadeColor = 0;                      // this and the following: bitmap order
    TColor EnvColors[3] = {0xFFC82828};         // curves: normal, hot, in the section of the wheel that is held
    TColor PointColors[3] = {0xFFFF983D};       // points: the same
    TColor WaveColor = 0;                       //
    TColor StemColor = 0xFF344CA8;              // TColor: the curve between single frames
    TColor SelectionColor = 0x00B07070;         //
    TColor NoiseColor = 0x007C947C;             //
    TColor RegionColorSlots[8] = {};            // TColor, by kind
    TColor MarkerColor = 0x0080A898;            // of play positions
    TColor PanelColor = 0, PanelTextColor = 0;  // TColor

    // The same while disabled or frozen
    TColor DimEnvColors[3] = {}, DimPointColors[3] = {}, DimWaveColor = 0;
    TColor DimRegionColors[8] = {};
};

// Red and blue change places; the result is opaque.
constexpr TColor SwapColor(TColor c) {
    return 0xFF000000 | (c & 0xFF00) | (c & 0xFF) << 16 | (c >> 16 & 0xFF);
}
