#include "precise.h"

#include <bit>
#include <cmath>
#include <cstdint>
#include <numbers>

// 2 / pi, binary digits from the point on: as many as the largest double needs.
static constexpr uint64_t twoByPi[] = {0xa2f9836e4e441529, 0xfc2757d1f534ddc0, 0xdb6295993c439041, 0xfe5163abdebbc561,
                                       0xb7246e3a424dd2e0, 0x06492eea09d1921c, 0xfe1deb1cb129a73e, 0xe88235f52ebb4484,
                                       0xe99c7026b45f7e41, 0x3991d639835339f4, 0x9c845f8bbdf9283b, 0x1ff897ffde05980f,
                                       0xef2f118b5a0a6d1f, 0x6d367ecf27cb09b7, 0x4f463f669e5fea2d, 0x7527bac7ebe5f17b,
                                       0x3d0739f78a5292ea, 0x6bfb5fb11f8d5d08, 0x56033046fc7b6bab};

namespace {

__extension__ typedef unsigned __int128 Wide;

struct Angle {
    int quarters;      // multiples of pi / 2
    long double rest;  // between -pi / 4 and pi / 4
};

// For x above 0.5. A product of x with so many digits of 2 / pi that, without the full turns, 128 good ones remain: x
// may be very close to a multiple.
Angle Reduce(double x) {
    const uint64_t bits = std::bit_cast<uint64_t>(x);
    const uint64_t mantissa = (bits & ((uint64_t(1) << 52) - 1)) | uint64_t(1) << 52;
    const int exponent = int(bits >> 52) - 1075;                // x = mantissa * 2^exponent
    const int first = exponent < 66 ? 0 : (exponent - 2) / 64;  // digits before these only make full turns
    uint64_t product[5], carry = 0;                             // lowest first
    for (int i = 0; i < 4; ++i) {
        const auto sum = Wide(mantissa) * twoByPi[first + 3 - i] + carry;
        product[i] = uint64_t(sum);
        carry = uint64_t(sum >> 64);
    }
    product[4] = carry;

    const int point = 64 * (first + 4) - exponent;
    const auto digits = [&](int from) {
        const int word = from / 64, shift = from % 64;
        return shift ? product[word] >> shift | product[word + 1] << (64 - shift) : product[word];
    };
    const uint64_t high = digits(point - 62);  // two digits before the point
    const uint64_t quarters = (high + (uint64_t(1) << 61)) >> 62;
    const long double rest = std::ldexp((long double)(int64_t(high - (quarters << 62))), -62) +
                             std::ldexp((long double)(digits(point - 126)), -126) +
                             std::ldexp((long double)(digits(point - 190)), -190);
    return {int(quarters), rest * (std::numbers::pi_v<long double> / 2)};
}

}  // namespace

double PreciseSine(double x, int quarters) {
    if (!std::isfinite(x)) return std::numeric_limits<double>::quiet_NaN();
    Angle angle = std::fabs(x) > 0.5 ? Reduce(std::fabs(x)) : Angle{0, std::fabs((long double)(x))};
    if (std::signbit(x)) angle = {-angle.quarters, -angle.rest};
    const int turned = (angle.quarters + quarters) & 3;
    const long double result = turned & 1 ? std::cos(angle.rest) : std::sin(angle.rest);
    return double(turned & 2 ? -result : result);
}
