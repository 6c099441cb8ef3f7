#pragma once
// The colours of the editor's view. An owner sets BaseColor and calls UpdateColors; he may also put colours of his own
// into the slots, before or after that.
#include "graphics/Pixels.h"

struct TEditorColors {
    TColor BaseColor = 0xFFB29C9A;

    // Follow from it
    TColor GridColor = 0;
    TPixel ShadeColor;
    TPixel EnvColors[3]{TPixel(0xFFC82828)};    // curves: normal, hot, in the section of the wheel that is held
    TPixel PointColors[3]{TPixel(0xFFFF983D)};  // points: the same
    TPixel WaveColor;
    TColor StemColor = 0xFF344CA8;  // the curve between single frames
    TPixel SelectionColor{0x00B07070};
    TPixel NoiseColor{0x007C947C};
    TColor RegionColorSlots[8] = {};  // by kind
    TPixel MarkerColor{0x0080A898};   // of play positions
    TColor PanelColor = 0, PanelTextColor = 0;

    // The same while disabled or frozen
    TPixel DimEnvColors[3], DimPointColors[3], DimWaveColor;
    TPixel DimRegionColors[8];
};
inline TPixel BrightenPixel(TPixel p, int amount) {
    return PixelOf(BrightenColor(ColorOf(p), amount));
}
