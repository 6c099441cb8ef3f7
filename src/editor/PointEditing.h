#pragma once
// What the mouse does to the points of a curve, as plain arithmetic: which one it means, drawing steps, bending.
#include "editor/EnvelopePainter.h"

struct TPointHit {
    int Point = -1;
    bool IsHandle = false;  // the tension of the segment that ends at the point
};

// The nearest one that is closer than Radius.
TPointHit FindPointAt(std::span<const TMEnvVisPoint> points, int x, int y, int radius, bool withPoints,
                      bool withHandles);

// Draws or erases, one pixel column after the other.
struct TStepPen {
    bool Erases = false;
    bool Snaps = false;      // to the grids of both axes
    bool SetsShape = false;  // points get what follows
    float Tension = 0;
    uint8_t Shape = esSingleCurve;

    int LastX = INT_MAX;  // where it was before, if anywhere
    double LastValue = 0;
    double From = 2147483647, To = -2147483647;  // the times that were drawn

    void MoveTo(TCustomMEnvelope& envelope, const TEditorAxes& axes, int x, double value);

private:
    void EditColumn(TCustomMEnvelope& envelope, const TEditorAxes& axes, double time, double value);
};

// By how much a tension changes when the mouse moves up by Dy. Sideways: how far it has moved across, in unscaled
// pixels; the farther, the finer.
double TensionStep(double dy, double scale, bool isFalling, bool isFine, double sideways);
