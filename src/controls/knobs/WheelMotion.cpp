/*
 * Turns drags, wheel steps and held positions into values by arithmetic alone, without touching a
 * control. A drag calls Begin once and then Move for each motion with the same range, because the
 * position kept between the calls is measured in units taken from that range. Drag and wheel
 * results are 64 bits wide and may leave the range, so the caller clamps or wraps them.
 */
#include "controls/knobs/WheelMotion.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

static int64_t RoundWide(double value) {
    // llrint has no defined result for a double beyond 64 bits; the limit of 1e15 also leaves room
    // for adding Min afterwards.
    return std::llrint(std::clamp(value, -1e15, 1e15));
}

// ---- Drags
static double UnitsPerValue(const TWheelRange& range) {
    return range.SlowMotionDiv * 16.0;
}

static double PauseWidth(const TWheelRange& range) {
    return range.MoveSpeed * 20.0 * range.SlowMotionDiv;
}

void TWheelDrag::Begin(const TWheelRange& range, int value) {
    Position = (double(value) - range.Min) * UnitsPerValue(range);
    StartsAtPause = false;
    for (const int pause : range.Pauses) {
        if (pause > value) continue;
        Position += PauseWidth(range);
        StartsAtPause |= pause == value;
    }
}

int64_t TWheelDrag::Move(const TWheelRange& range, double pixels, bool isFine) {
    const double unit = UnitsPerValue(range), width = PauseWidth(range);
    // With speed 32 and divisor 4 a value is 64 units; a pixel adds 128 of them, two values, or 32
    // when fine, half a value.
    Position += pixels * range.MoveSpeed * (isFine ? 1 : range.SlowMotionDiv);
    if (range.IsEndless && range.Max > range.Min) {
        // The period counts the stretches of the pauses as well as the values: 0..127 with one
        // pause at the defaults gives 128 * 64 + 2560 = 10752.
        const double period = (double(range.Max) - range.Min + 1) * unit + double(range.Pauses.size()) * width;
        Position -= std::floor(Position / period) * period;
    }
    // The drag began at the upper edge of the pause's stretch; downwards, too, it leaves the pause at once.
    if (StartsAtPause && pixels < 0) Position -= width;
    StartsAtPause = false;

    double place = Position;
    for (const int pause : range.Pauses) {
        const double at = (double(pause) - range.Min) * unit;
        if (place < at) break;
        if (place < at + width) {
            place = at;
            break;
        }
        place -= width;
    }
    return RoundWide(place / unit) + range.Min;
}

// ---- The mouse wheel
static int64_t StepSize(int moveSpeed, int steps) {
    return std::max<int64_t>(1, std::abs(int64_t(moveSpeed) * steps) >> 4);
}

int64_t WheelStepTarget(const TWheelRange& range, int value, int steps) {
    const int64_t step = StepSize(range.MoveSpeed, steps);
    int64_t target = steps < 0 ? value - step : value + step;
    // Each pause strictly between value and target pulls the target in, so the nearest one wins:
    // from 50 with step 16 and a pause at 64 the target 66 becomes 64.
    for (const int pause : range.Pauses)
        if (steps < 0 ? pause < value && pause > target : pause > value && pause < target) target = pause;
    return target;
}

int NextPause(const TWheelRange& range, int value, bool up) {
    const auto pauses = range.Pauses;
    const auto next = up ? std::upper_bound(pauses.begin(), pauses.end(), value)
                         : std::lower_bound(pauses.begin(), pauses.end(), value);
    if (up && next != pauses.end()) return *next;
    if (!up && next != pauses.begin()) return next[-1];
    if (!range.IsEndless) return up ? range.Max : range.Min;
    if (pauses.empty()) return value;
    return up ? pauses.front() : pauses.back();
}

// ---- Side stepping
int SideStepsAt(int position, int low, int high, int minimumZone, float unscale, bool isStepping) {
    const int zone = std::max((high - low) / 3, minimumZone), core = std::max((high - low) / 8, minimumZone);
    const auto steps = [=](int pixels) { return int(std::lrint(float(pixels) * unscale)); };
    // For a height of 160 the zone is 53 and the core 20. Position 5 gives 15 before scaling;
    // position 30 gives 0, or 1 while stepping.
    if (position < low + zone) return std::max(steps(low + core - position), int(isStepping));
    if (position >= high - zone) return std::min(steps(high - core - position - 1), -int(isStepping));
    return 0;
}

TSideStep SideStepOf(int hotSide, int moveSpeed, int interval, float trueScale) {
    int steps = 1;
    if (std::abs(hotSide) > 1) {
        // The floor of 1 bounds the doubling below. An interval of 30 at hotSide 129 and scale 1
        // shrinks to 1.875, then becomes 7.5 with 4 steps at once, so the speed is kept.
        double time = std::max(interval * std::exp2((1 - std::abs(hotSide)) / (32.0 * trueScale)), 1.0);
        for (; time < 6; time *= 2) steps *= 2;  // a timer hardly runs faster
        interval = int(std::lrint(time));
    }
    const auto size = int(std::min<int64_t>(StepSize(moveSpeed, steps), INT32_MAX));
    return {hotSide < 0 ? -size : size, interval};
}
