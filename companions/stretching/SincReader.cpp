/*
 * Interpolates a track with windowed sinc kernels, tabulated for fractions of a frame. SetSpeed
 * must come first, as it builds the table and sets the reach. Unless a plain copy will do, Read
 * and ReadBent load the shared buffer Frames with half a kernel to spare on either side, and At
 * weighs it for one output frame at a time.
 */
#include "stretching/SincReader.h"

#include <cmath>
#include <numbers>

using std::numbers::pi;

void TSincReader::SetSpeed(double speed) {
    FSpeed = speed;
    // Steps of half a semitone: while the speed glides, the kernels change only now and then.
    const double cutoff = speed > 1 ? std::exp2(-std::ceil(24 * std::log2(speed) - 1e-9) / 24) : 1;
    if (cutoff == Cutoff) return;
    Cutoff = cutoff;
    // Kept even, so that the length is a multiple of 4, as the loop in At needs. Speed 2 gives
    // cutoff 0.5, half length 32 and length 64.
    HalfLength = int(std::ceil(16 / cutoff / 2)) * 2;
    const int length = 2 * HalfLength;
    Kernels.resize(size_t(Phases + 1) * length);
    for (int phase = 0; phase <= Phases; ++phase)
        for (int i = 0; i < length; ++i) {
            const double t = i - (HalfLength - 1) - double(phase) / Phases, x = pi * cutoff * t;
            const double edge = std::cos(pi / 2 * std::clamp(t / HalfLength, -1.0, 1.0));
            // The window is 1 in the middle and 0 at the ends; the factor cutoff below keeps the
            // level when a lower cutoff widens the sinc.
            const double window = edge * edge * (0.16 * edge * edge + 0.84);
            Kernels[size_t(phase) * length + i] = float((x == 0 ? 1 : std::sin(x) / x) * cutoff * window);
        }
}

void TSincReader::Read(const TTrack& track, double position, int count, float* dest) {
    if (FSpeed == 1 && position == std::floor(position)) return track.Read(int64_t(position), count, dest);
    const int64_t first = int64_t(std::floor(position)) - (HalfLength - 1);
    Frames.resize(size_t(count * FSpeed) + 2 * HalfLength + 2);
    track.Read(first, int(Frames.size()), Frames.data());
    const double start = position - std::floor(position);
    for (int i = 0; i < count; ++i) dest[i] = At(start + i * FSpeed);
}

void TSincReader::ReadBent(const TTrack& track, int64_t center, int first, int end, double bendBefore, double bend,
                           float* dest) {
    // The farthest that bending moves a read, rounded up. With first -4, end 4 and bends of -0.5
    // and 0.5, reach is 9 and before 13, so the first read is at 13 - 4 - 8 = 1, still inside
    // Frames.
    const int reach = int(std::max(std::abs(bendBefore) * first * first, std::abs(bend) * end * end)) + 1;
    const int before = reach - first;  // frames that are read before the center
    if (bendBefore == 0 && bend == 0) return track.Read(center + first, end - first, dest);
    Frames.resize(size_t(before + end + reach + 2 * HalfLength));
    track.Read(center - before - (HalfLength - 1), int(Frames.size()), Frames.data());
    for (int i = first; i < end; ++i) *dest++ = At(before + i + (i < 0 ? bendBefore : bend) * i * i);
}

inline float TSincReader::At(double position) const {
    const int length = 2 * HalfLength, frame = int(position);
    const float phase = float(position - frame) * Phases;
    const int row = std::min(int(phase), Phases - 1);  // just below the next frame the phase rounds up to the end
    const float part = phase - float(row);
    const float *source = &Frames[frame], *a = &Kernels[size_t(row) * length], *b = a + length;
    // Aligned to 4 bytes only, since a read may start at any float in Frames.
    typedef float V __attribute__((vector_size(16), aligned(4)));
    V sumA = {}, sumB = {};
    for (int k = 0; k < length; k += 4) {
        const V x = *reinterpret_cast<const V*>(source + k);
        sumA += x * *reinterpret_cast<const V*>(a + k);
        sumB += x * *reinterpret_cast<const V*>(b + k);
    }
    // Blending the two sums equals blending the kernels: phase 128.5 takes half of row 128 and
    // half of row 129.
    const V sum = sumA + (sumB - sumA) * part;
    return sum[0] + sum[1] + sum[2] + sum[3];
}
