/*
 * Computes powers of two and arc tangents for four floats at once. Both reduce the argument to a
 * small range, sum a polynomial there and undo the reduction, without branching on the values.
 */
#include "graphics/ShapeRows.h"

TFloats4 Exp2(TFloats4 v) {
    // Keeps the exponent field below between 1 and 254, that of normal floats; a NaN becomes -126.
    v = Min(Max(v, -126), 127);
    const TFloats4 whole = Floor(v);
    const TFloats4 f = v - whole;
    // Taylor's series around the middle, where it errs least.
    const TFloats4 x = (f - 0.5f) * 0.69314718f;
    TFloats4 sum = _mm_set1_ps(1 / 720.f);
    for (const float factor : {1 / 120.f, 1 / 24.f, 1 / 6.f, 1 / 2.f, 1.f, 1.f}) sum = sum * x + factor;
    // For 3.25, the 8 is built from bits as 130 << 23 and the polynomial part gives 1.189: 9.514.
    const __m128i exponent = _mm_slli_epi32(_mm_add_epi32(_mm_cvttps_epi32(whole), _mm_set1_epi32(127)), 23);
    return sum * 1.41421356f * _mm_castsi128_ps(exponent);
}

TFloats4 Atan(TFloats4 v) {
    // Reduced to at most tan(pi/8) by atan x = pi/2 - atan 1/x and atan x = pi/4 + atan((x - 1) / (x + 1)).
    const TFloats4 size = Abs(v), one = _mm_set1_ps(1), zero = _mm_setzero_ps();
    const TFloats4 steep = _mm_cmpgt_ps(size, _mm_set1_ps(2.41421356f));
    const TFloats4 middle = _mm_andnot_ps(steep, _mm_cmpgt_ps(size, _mm_set1_ps(0.41421356f)));
    // 3 is steep: x is -1/3 and the angle pi/2 - 0.322 = 1.249.
    const TFloats4 x = Choose(steep, zero - one, Choose(middle, size - one, size)) /
                       Choose(steep, size, Choose(middle, size + one, one));
    const TFloats4 start = Choose(steep, _mm_set1_ps(1.57079633f), Choose(middle, _mm_set1_ps(0.78539816f), zero));
    const TFloats4 square = x * x;
    TFloats4 sum = _mm_set1_ps(8.05374449538e-2f);
    for (const float factor : {-1.38776856032e-1f, 1.99777106478e-1f, -3.33329491539e-1f}) sum = sum * square + factor;
    const TFloats4 angle = start + (sum * square * x + x);
    return _mm_or_ps(angle, _mm_and_ps(v, _mm_set1_ps(-0.f)));
}
