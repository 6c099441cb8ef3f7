#pragma once
// Draws an envelope, LFO or map: the curve with its area, tension handles, points and marker flags.
//
//     TEnvelopePainter(editor, dib, envelope, points).Paint();
//
// It lives for one painting, and leaves in Points where the envelope's points are.
#include <optional>
#include <vector>

#include "editor/LFOWavePainter.h"
#include "editor/MEnvEditor.h"

// Where a point of the envelope was painted, in pixels of the view.
struct TMEnvVisPoint {
    static constexpr double Hidden = -65536;

    double X = 0, Y = 0;
    double HandleX = Hidden, HandleY = Hidden;  // of the tension of the segment that ends here
    float Alpha = 1;                            // fades where points crowd; at 0 there is nothing to take hold of
};

class TEnvelopePainter {
public:
    TEnvelopePainter(TMEnvEditor& editor, TDIB& dib, const TCustomMEnvelope& envelope,
                     std::vector<TMEnvVisPoint>& points);

    void Paint();
    void PaintAsLane(TPixel colour);  // a thin curve alone: it isn't the one being edited

private:
    void PlacePoints();
    void FadeCrowds();
    void PaintMarkerFlags();
    void PaintMarkerFlag(int left, int glyph);
    void PaintLoopBand();
    void PaintSegments();
    void PaintPoints();
    void PaintPoint(double x, double y, TPixel colour, float radius, float alpha);

    // EnvelopePainter_Segments.cpp
    struct TSegment {
        const TMEnvPoint& Shape;
        int Index;
        double X0, Y0, X1, Y1;
        TPixel Colour, FillColour;  // 0: no fill
    };
    void PaintCurve(const TSegment& segment);
    void PaintJump(const TSegment& segment);
    void PaintHandle(const TSegment& segment, bool isHot);
    void AdjustColumn(int x, TPixel& line, TPixel& fill);
    void FillToZero(int x, float top, float bottom, TPixel colour);

    bool IsInHeldSection(int point) const;
    void ApplyHeldWheel(int point, double& delta, double& value) const;

    TMEnvEditor& Editor;
    TDIB& Dib;
    const TCustomMEnvelope& Envelope;
    std::vector<TMEnvVisPoint>& Points;
    const TDispMetrics& Metrics;
    const TRect Clip;
    const int Width, Height;

    float CurveWidth;
    TPixel LaneColour;  // 0: the editor's colours, with points and areas
    int HoverPoint = -1;
    int FlagBottom = 0;
    int ZeroRow = 0;
    TWaveSpan Span;
    bool IsSpanFresh = true;     // nothing to join the next column to
    bool IsFirstSegment = true;  // its first column is no other one's last
    std::optional<TLFOWavePainter> Wave;
};
