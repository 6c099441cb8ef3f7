/*
 * Ties a painter to one knob and one bitmap, which it holds by reference and which must outlive
 * it; the angles and both flags are fixed at construction.
 */
#include "controls/VectorWheelPainter.h"

#include <algorithm>
#include <cmath>

#include "controls/Shades.h"

TVectorWheelPainter::TVectorWheelPainter(TVectorWheel& knob, TDIB& target)
    : Knob(knob),
      DIB(target),
      Renderer(*target.GetRenderer()),
      Angles(knob.Angles()),
      ShowsOff(!knob.CanLight()),
      IsPointerOnCap(knob.GearStyle() == VWG_None || Has(vwPointerOnCap)) {}

void TVectorWheelPainter::Paint() {}
TRect TVectorWheelPainter::Measure() {
    return GetControlLocalRect(&Knob);
}
void TVectorWheelPainter::PaintCapAlone(bool) {}
