#pragma once
// Draws envelopes, LFOs and maps as curves with their points, tension handles and marker flags.
#include <span>
#include <vector>

#include "editor/MEnvEditor.h"
#include "graphics/SoftLines.h"

// Where a point of the envelope was painted, in pixels of the view.
struct TMEnvVisPoint {
    static constexpr double Hidden = -65536;

    double X = 0, Y = 0;
    double HandleX = Hidden, HandleY = Hidden;  // of the tension of the segment that ends here
    float Alpha = 1;                            // fades where points crowd; at 0 there is nothing to take hold of
};

class TEnvelopePainter {
public:
    explicit TEnvelopePainter(TMEnvEditor& editor) : Editor(editor) {}

    void Paint(TDIB& dib);  // the attached envelope
    // A curve alone, thinner and in one colour: a lane that isn't being edited.
    void PaintInactiveLane(TDIB& dib, const TCustomMEnvelope& map, TPixel color);

    std::vector<TMEnvVisPoint> Points;  // of the attached envelope at its last painting

private:
    TMEnvEditor& Editor;
};
