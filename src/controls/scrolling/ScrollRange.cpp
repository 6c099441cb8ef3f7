/*
 * Turns wanted positions and lengths into ones a scroll bar may take, and measures the speed of a
 * fling. LimitPosition is the base: SpanOf passes both ends and the finished start through it, and
 * Zoom ends in SpanOf. The range functions change no state; TFling keeps two samples, which Sample
 * must have filled before Velocity gives anything but 0.
 */
#include "controls/scrolling/ScrollRange.h"

#include <algorithm>
#include <cmath>
#include <utility>

double TScrollRange::LimitPosition(double position, double selLength) const {
    const double last = std::max(Min, Max - selLength);
    if (IsWhole) position = std::nearbyint(position);
    // Written as a negation so that NaN lands here too and does not slip through both tests.
    if (!(position >= Min)) return IsEndless ? last : Min;
    if (position > last) return IsEndless ? Min : last;
    return position;
}

double TScrollRange::LimitLength(double length) const {
    const double longest = std::max(SelMin, std::min(MaxSelLength, Max - Min));
    return length >= SelMin ? std::min(length, longest) : SelMin;
}

TScrollSpan TScrollRange::SpanOf(double a, double b) const {
    a = LimitPosition(a, 0);
    b = LimitPosition(b, 0);
    if (a > b) std::swap(a, b);
    double length = b - a;
    if (length < SelMin) {
        length = SelMin;
        // Grows around the middle, then is pushed back inside: with Max 100 and SelMin 4, ends 99
        // and 100 give 97.5, which a bar that is not endless limits to 96.
        a = (a + b - SelMin) / 2;
    }
    return {LimitPosition(a, length), length};
}

TScrollSpan TScrollRange::ClipToMoveRange(TScrollSpan span) const {
    const double end = std::clamp(span.End(), MoveMin, MoveMax);
    const double start = std::clamp(span.Start, MoveMin, MoveMax);
    return {start, end - start};
}

TScrollSpan TScrollRange::Zoom(TScrollSpan span, double factor, double anchor) const {
    anchor = std::clamp(anchor, 0.0, 1.0);
    const double length = std::max(SelMin, span.Length * factor);
    const double fixed = span.Start + span.Length * anchor;
    // What would pass MoveMax shifts both ends back, so the length survives.
    const double end = fixed + length * (1 - anchor), beyond = std::max(0.0, end - MoveMax);
    return SpanOf(end - length - beyond, end - beyond);
}

double TScrollRange::ShownElastic(double position) const {
    const auto give = [](double pulled, double margin) {
        // Starts at half the pull and levels off near a fifth of the margin.
        return margin > 0 ? std::atan(4 * pulled / margin) * 0.125 * margin : 0;
    };
    if (position < MoveMin) return MoveMin - give(MoveMin - position, MoveMin - Min);
    if (position > MoveMax) return MoveMax + give(position - MoveMax, Max - MoveMax);
    return position;
}

// ---- Flings

constexpr uint32_t SampleInterval = 24;

void TFling::Sample(double position, uint32_t now) {
    // Unsigned subtraction keeps the interval right when the clock wraps.
    if (HasSample && now - LastTime < SampleInterval) return;
    Previous = HasSample ? Last : position;
    PreviousTime = HasSample ? LastTime : now;
    Last = position;
    LastTime = now;
    HasSample = true;
}

double TFling::Velocity(double position, uint32_t now, int framePeriod) const {
    const uint32_t passed = now - PreviousTime;
    if (!HasSample || passed < SampleInterval) return 0;
    // A rest before the release counts more than its own time.
    double time = double(passed) - 50;
    // 60 ms count as 80, but 150 ms as 1250; up to 50 ms count as they are.
    if (time > 0) time = ((0.1 * time + 1) * (0.1 * time + 1) - 1) * 10;
    return (position - Previous) / (time + 50) * framePeriod;
}
