#pragma once
// Rectangle arithmetic for clipping, repainting, hit tests and window snapping.
#include "vcl/Types.h"

bool RectsOverlap(const TRect& a, const TRect& b);
bool PtInRectEx(const TRect& r, TPoint p);  // without the right and bottom edges
bool IsRectEmptyEx(const TRect& r);

void ClearPoint(TPoint& p);
void ClearRect(TRect& r);
void SetPointTo(TPoint& p, int x, int y);
void SetRectTo(TRect& r, int left, int top, int right, int bottom);

void OffsetRectBy(TRect& r, int dx, int dy);
void InflateRectXY(TRect& r, int dx, int dy);
void InflateRectBy(TRect& r, int d);
void ClipRectTo(TRect& r, const TRect& bounds);  // without a common part, an empty rectangle at its top left corner
void TransposeRect(TRect& r);                    // swaps the axes
void ScaleRect(TRect& r, int mul, int div);      // truncates

// The strip that a resize uncovered or covered: True when A and B differ in one edge only. False leaves their union.
bool RectChangeStrip(TRect& strip, const TRect& a, const TRect& b);

float DistanceToRect(int x, int y, const TRect& r);  // 0 inside and on every edge

// Window snapping. Where an edge of Moving comes closer to one of Target than SnapX or SnapY, Moved gets its edge there
// (its size stays) and the limit drops to that distance: over several targets the nearest one wins. Only outer edges
// attract, and edges that line up beside them. True when it snapped.
bool SnapRectTo(TRect& moved, const TRect& moving, const TRect& target, int& snapX, int& snapY);
