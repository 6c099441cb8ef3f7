#pragma once
// Elementary functions that are right to the last bit of a double, for every argument. They take the x87 unit, whose
// numbers have eleven more bits; that costs several times the time of those in elementary.h.

// While it lives, the x87 unit of this thread computes with all its bits and rounds to the nearest, whatever the caller
// had it do. Everything here needs it.
class ExtendedPrecision {
public:
    ExtendedPrecision() {
        asm volatile("fnstcw %0" : "=m"(before));
        Set(0x37F);
    }
    ExtendedPrecision(const ExtendedPrecision&) = delete;
    ExtendedPrecision& operator=(const ExtendedPrecision&) = delete;
    ~ExtendedPrecision() { Set(before); }

private:
    static void Set(unsigned short word) { asm volatile("fldcw %0" : : "m"(word)); }
    unsigned short before;
};

// The sine of x + quarters * pi / 2.
double PreciseSine(double x, int quarters);
