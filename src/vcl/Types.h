#pragma once
// Points, rectangles, colours and sets; they lie in memory as Windows' own do.
#include <cstdint>
#include <initializer_list>

struct TPoint {
    int32_t X = 0, Y = 0;
    bool operator==(const TPoint&) const = default;
};

struct TRect {
    int32_t Left = 0, Top = 0, Right = 0, Bottom = 0;  // Right and Bottom lie just outside
    int32_t Width() const { return Right - Left; }
    int32_t Height() const { return Bottom - Top; }
    bool operator==(const TRect&) const = default;
};

// Red in the lowest byte, then green, blue and a top byte: alpha, or 0. The named colours of Graphics.h, among them
// those of the system's own windows, have a marking top byte: ColorToRGB turns them into plain ones.
using TColor = uint32_t;
constexpr TColor clNone = 0x1FFFFFFF;  // no colour is set

// A set of the elements of an enumeration: style = style + csOpaque - csClickEvents; if (style.Has(csOpaque)) ...
template <class Element>
class TSet {
public:
    constexpr TSet() = default;
    constexpr TSet(std::initializer_list<Element> elements) {
        for (Element element : elements) Bits |= Bit(element);
    }
    static constexpr TSet FromBits(uint32_t bits) {
        TSet set;
        set.Bits = bits;
        return set;
    }
    constexpr uint32_t ToBits() const { return Bits; }
    constexpr bool Has(Element element) const { return Bits & Bit(element); }
    constexpr bool IsEmpty() const { return Bits == 0; }
    constexpr void Put(Element element, bool in) { Bits = in ? Bits | Bit(element) : Bits & ~Bit(element); }

    friend constexpr TSet operator+(TSet a, TSet b) { return FromBits(a.Bits | b.Bits); }
    friend constexpr TSet operator-(TSet a, TSet b) { return FromBits(a.Bits & ~b.Bits); }
    friend constexpr TSet operator*(TSet a, TSet b) { return FromBits(a.Bits & b.Bits); }
    friend constexpr TSet operator+(TSet a, Element b) { return FromBits(a.Bits | Bit(b)); }
    friend constexpr TSet operator-(TSet a, Element b) { return FromBits(a.Bits & ~Bit(b)); }
    constexpr TSet& operator+=(TSet b) { return *this = *this + b; }
    constexpr TSet& operator-=(TSet b) { return *this = *this - b; }
    constexpr TSet& operator+=(Element b) { return *this = *this + b; }
    constexpr TSet& operator-=(Element b) { return *this = *this - b; }
    constexpr bool operator==(const TSet&) const = default;

private:
    static constexpr uint32_t Bit(Element element) { return uint32_t(1) << uint32_t(element); }
    uint32_t Bits = 0;
};
