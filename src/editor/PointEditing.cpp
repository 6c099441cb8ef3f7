/*
 * Turns mouse positions into changes of an envelope's points: finding the one under the pointer,
 * drawing or erasing along a stroke, and bending a segment. A stroke is a run of MoveTo calls on
 * one TStepPen. Each walks the pixel columns from the last position to the new one and lets
 * EditColumn mark surplus points as esRemoved; these are taken out only after the walk.
 */
#include "editor/PointEditing.h"

#include <cmath>

TPointHit FindPointAt(std::span<const TMEnvVisPoint> points, int x, int y, int radius, bool withPoints,
                      bool withHandles) {
    TPointHit hit;
    double best = radius;
    const auto test = [&](double px, double py, int index, bool isHandle) {
        const double distance = std::hypot(x - px, y - py);
        // Only a strictly smaller distance wins, so among equals the first one tested stays: a
        // point beats a handle at the same place.
        if (distance >= best) return;
        best = distance;
        hit = {index, isHandle};
    };
    const int count = int(points.size());
    for (int i = 0; withPoints && i < count; i++)
        if (points[size_t(i)].Alpha > 0) test(points[size_t(i)].X, points[size_t(i)].Y, i, false);
    for (int i = 1; withHandles && i < count; i++) test(points[size_t(i)].HandleX, points[size_t(i)].HandleY, i, true);
    return hit;
}

void TStepPen::MoveTo(TCustomMEnvelope& envelope, const TEditorAxes& axes, int x, double value) {
    if (LastX == INT_MAX) {
        LastX = x;
        LastValue = value;
    }
    const double rounding = axes.TimePerPixel / 1024;  // the end of a curve lies on the last column
    const int direction = x < LastX ? -1 : 1;
    for (int column = LastX;; column += direction) {
        const double time = axes.PixelToTime(column);
        // The value moves in step with the columns: from column 10 to 14, column 11 gets a quarter
        // of the change. The column where the last call ended is edited once more.
        const double way = x == LastX ? 1 : double(column - LastX) / (x - LastX);
        if (time >= -rounding && time <= axes.TotalTime + rounding)
            EditColumn(envelope, axes, std::clamp(time, 0.0, axes.TotalTime), std::lerp(LastValue, value, way));
        if (column == x) break;
    }
    envelope.RemoveMarkedPoints();
    LastX = x;
    LastValue = value;
}

// At most one point remains in the column: the one that was there already, if it must stay.
void TStepPen::EditColumn(TCustomMEnvelope& envelope, const TEditorAxes& axes, double time, double value) {
    if (!Erases) {
        From = std::min(From, time);
        To = std::max(To, time);
        if (Snaps) time = axes.SnapToAxisStep(axTime, time);
    }
    if (Snaps) value = axes.SnapToAxisStep(axLevel, value);
    // Slightly more than half a column to each side, so that neighbouring columns overlap and no
    // point slips between them through rounding.
    constexpr double halfAndABit = 0.5 + 1.0 / 65536, same = 1.0 / (1 << 24);
    const double reach = halfAndABit * (Snaps && !Erases ? axes.Axes[axTime].GridStep : axes.TimePerPixel);

    int kept = -1;
    double pointTime = 0;
    for (int i = 0; i < envelope.Count(); i++) {
        TMEnvPoint& point = envelope.Points[size_t(i)];
        pointTime += point.Delta;
        if (pointTime >= time + reach) break;
        if (pointTime <= time - reach || point.Shape == esRemoved) continue;
        // A point that can't be deleted takes over from a deletable one that was kept before it,
        // and gets the value instead.
        if (!envelope.CanDeletePoint(i)) {
            if (kept >= 0 && envelope.CanDeletePoint(kept)) envelope.Points[size_t(kept)].Shape = esRemoved;
            kept = i;
        } else if (!Erases && kept < 0 && std::fabs(pointTime - time) < same) {
            kept = i;
        } else {
            point.Shape = esRemoved;
        }
    }
    if (Erases) return;
    if (kept < 0)
        kept = envelope.InsertPoint(time, float(value), 0, false);
    else
        envelope.SetPoint(kept, envelope.Points[size_t(kept)].Delta, float(value), true);
    if (!SetsShape) return;
    envelope.Points[size_t(kept)].Tension = Tension;
    envelope.Points[size_t(kept)].Shape = Shape;
}

double TensionStep(double dy, double scale, bool isFalling, bool isFine, double sideways) {
    constexpr double fullRange = 200, freeWay = 12, halfSpeedWay = 400;
    // At scale 1, 200 pixels change the tension by 1, or 4000 when fine. The first 12 pixels
    // sideways are free; 412 halve the step.
    const double step = dy / (fullRange * scale * (isFine ? 20 : 1) * (isFalling ? -1 : 1));
    return step * std::exp2(-std::max(std::fabs(sideways) - freeWay, 0.0) / halfSpeedWay);
}
