#pragma once
// The colours of the plug-in's window.
#include "graphics/Pixels.h"

constexpr TPixel PanelColor{0x2A2F38};
constexpr TPixel BandColor{0xFF2C343D};   // the ground of the buttons
constexpr TPixel CaptionColor{0x9FA5A9};  // of knobs
constexpr TPixel GlyphColor{0x545B63};    // marks that mean nothing by themselves
constexpr TPixel ButtonColor{0xB0B2B7};
constexpr TPixel DimColor{0x5E666C};  // small buttons while they are up
constexpr TPixel LitColor{0xE9F1F7};
constexpr TPixel ImpulseColor{0x9FF146}, EqualizerColor{0x3DD4FF};  // the tabs
constexpr TPixel InactiveTabColor{0x5F676C};

// The texts about the sample
constexpr TColor InfoColor = 0xF7F1E9, LengthColor = 0xB7B2B0, SelectionColor = 0x8A74B2, RecordingColor = 0x2020F0;
constexpr TColor ScrubbingColor = 0x70B8FF;
