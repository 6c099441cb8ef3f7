#pragma once
// Puts painted pixels over those of the bitmap; both are premultiplied BGRA.
#include <cstdint>

namespace drawing {

// Coverage: 0 to 256 for each pixel; null means that all are covered completely.
using BlendFunc = void (*)(uint32_t* pixels, const uint32_t* paint, const uint16_t* coverage, int count);

// For a value of SetCompositing; null when there is no such value.
BlendFunc FindBlend(int op);

}  // namespace drawing
