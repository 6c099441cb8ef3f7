#include "editor/EditorPainter.h"

#include "editor/EditorParts.h"

void TEditorPainter::EnvVisualPaint(TObject*) {}

void TEditorPainter::Forget() {
    Curve.Points.clear();
    Regions.clear();
}

std::span<const TMEnvVisPoint> TEditorPainter::VisPoints() const {
    const size_t count = Editor.Envelope ? size_t(Editor.Envelope->Count()) : 0;
    return {Curve.Points.data(), std::min(count, Curve.Points.size())};
}

// They are painted from the last region to the first, and then the loop: what no longer exists stands at the ends.
std::span<const TWAVVisRegion> TEditorPainter::VisRegions() const {
    std::span<const TWAVVisRegion> regions = Regions;
    if (!Editor.Sample) return {};
    while (!regions.empty() && regions.front().Index >= Editor.Sample->RegionCount()) regions = regions.subspan(1);
    if (!regions.empty() && regions.back().Index == LoopIndex && !Editor.Sample->HasLoop())
        regions = regions.first(regions.size() - 1);
    return regions;
}
