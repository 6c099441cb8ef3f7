#pragma once
// Draws the editor's view: grid, sample, regions, curves, selection and play positions; and remembers where it has put
// what the mouse can take hold of.
//
// Only what lies in the clip rectangle of the view's canvas is drawn, so that small changes are cheap: invalidate no
// more than what differs.
//
// The tables for hit tests describe the last painting, while an undo may have changed the object since. They hold
// positions and indexes, no pointers, and leave out what is gone.
#include <climits>
#include <span>

#include "editor/EnvelopePainter.h"

// Handles of a region or of the loop.
struct TWAVVisRegion {
    static constexpr TRect None{INT_MAX, INT_MAX, INT_MAX, INT_MAX};

    int Index;        // LoopIndex is the loop
    TRect StartRect;  // with the name
    TRect EndRect;    // None for markers, and when the end isn't in view
};

class TEditorPainter {
public:
    explicit TEditorPainter(TMEnvEditor& editor) : Editor(editor) {}

    void EnvVisualPaint(TObject*);
    void TimeScrollerPaintKnob(TObject*, TQuickControlCanvasEx& canvas, TRect rect, int part, int state);
    void Forget();  // the sample or envelope that was painted last is going away

    std::span<const TMEnvVisPoint> VisPoints() const;   // one for each point of the envelope, in their order
    std::span<const TWAVVisRegion> VisRegions() const;  // those painted last, which lie on top, last

private:
    void PaintSpectrogram(TDIB& dib);
    void PaintWaveform(TDIB& dib, int alpha);
    void PaintLanes(TDIB& dib);
    void PaintEnvelope(TDIB& dib);
    void PaintNoiseBand(TDIB& dib);
    void PaintPlayMarkers(TDIB& dib, bool behind);
    void PaintLoadHint(TDIB& dib);

    // EditorPainter_Grid.cpp
    void PaintGrid(TDIB& dib);
    void PaintGridLines(TDIB& dib);
    void PaintNoteNames(TDIB& dib);
    void PaintCrosshair(TDIB& dib);
    void PaintLevelGradient(TDIB& dib);
    void BuildLevelGradient();

    // EditorPainter_Regions.cpp
    void PaintRegions(TDIB& dib);

    bool IsDimmed() const;

    TMEnvEditor& Editor;
    std::vector<TMEnvVisPoint> Points, LanePoints;
    std::vector<TWAVVisRegion> Regions;
    double SpectrumRenderTime = 0;  // the average, in seconds
};
