#include "editor/EnvelopePainter.h"

void TEnvelopePainter::Paint(TDIB&) {}
void TEnvelopePainter::PaintInactiveLane(TDIB&, const TCustomMEnvelope&, TPixel) {}
