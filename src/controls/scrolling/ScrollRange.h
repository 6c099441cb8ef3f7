#pragma once
// The arithmetic of scroll bars: a range of values, a selection in it, and what a fling adds.
//
//     Min ... MoveMin ======[ Position ... Position + SelLength ]====== MoveMax ... Max
//
// The handle moves between MoveMin and MoveMax; beyond them lie the margins into which an elastic bar can be pulled.
// A plain bar has a selection of length 0.
#include <cstdint>

struct TScrollSpan {
    double Start = 0, Length = 0;
    double End() const { return Start + Length; }
    bool operator==(const TScrollSpan&) const = default;
};

struct TScrollRange {
    double Min = 0, Max = 100;
    double MoveMin = 0, MoveMax = 100;
    double SelMin = 0, MaxSelLength = 0;
    bool IsWhole = false;    // positions are whole numbers
    bool IsEndless = false;  // beyond the last position comes the first

    double LimitPosition(double position, double selLength) const;
    double LimitLength(double length) const;
    TScrollSpan SpanOf(double a, double b) const;  // between two ends; one that is too short grows on both sides
    TScrollSpan ClipToMoveRange(TScrollSpan span) const;
    // Factor times as long; the point at Anchor (0: its start, 1: its end) stays where it is.
    TScrollSpan Zoom(TScrollSpan span, double factor, double anchor) const;

    bool IsBeyond(double position) const { return position < MoveMin || position > MoveMax; }
    double ShownElastic(double position) const;  // pulled into a margin, it gives way less and less
};

// How fast the bar was moving when it was let go. Times are milliseconds.
class TFling {
public:
    void Reset() { HasSample = false; }
    void Sample(double position, uint32_t now);
    double Velocity(double position, uint32_t now, int framePeriod) const;  // per frame

private:
    double Last = 0, Previous = 0;
    uint32_t LastTime = 0, PreviousTime = 0;
    bool HasSample = false;
};
