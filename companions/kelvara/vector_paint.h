#pragma once
// What an area is painted with: nothing, a colour or a gradient. A paint gives rows of premultiplied BGRA pixels.
#include <cstdint>

#include "IAggRenderer.h"
#include "vector_geometry.h"

namespace drawing {

class Paint {
public:
    void SetNothing() { kind = Kind::Nothing; }
    void SetColor(uint32_t abgr);
    AggGradientEntry* GetTable();
    void SetLinear(Point from, Point to, const Transform& toPixels);
    void SetRadial(Point centre, Point radii, Point focus, const Transform& toPixels);

    void Prepare();  // before pixels are fetched; takes over what the caller wrote into the table
    bool Visible() const { return kind != Kind::Nothing && anyAlpha; }
    bool Opaque() const { return opaque; }
    void Fetch(int x, int y, int count, uint32_t* pixels) const;

private:
    enum class Kind { Nothing, Color, Linear, Radial };
    void FetchLinear(int x, int y, int count, uint32_t* pixels) const;
    void FetchRadial(int x, int y, int count, uint32_t* pixels) const;

    Kind kind = Kind::Nothing;
    bool tableChanged = true;
    bool opaque = false, anyAlpha = false;
    uint32_t color = 0;
    // From pixels to the gradient's own space. Linear: x goes from 0 to 1. Radial: the outer edge is the unit circle.
    Transform toGradient;
    Point focus{};
    uint32_t colors[256];
    AggGradientEntry table[256] = {};
};

}  // namespace drawing
