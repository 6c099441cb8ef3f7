#pragma once
// One painting of a vector knob, from below to above: pause marks, rail with the value, gear, cap, pointer.
//
// Measuring is a painting that draws nothing and gathers how far the knob reaches.
//
// Two coordinate systems meet: the renderer counts from pixel edges, the bitmap's own shapes from pixel centres. All
// points here are the renderer's; the drawing helpers convert. Angles are those of the knob.
#include "controls/VectorWheel.h"
#include "core/Colors.h"
#include "graphics/AggRenderer.h"
#include "graphics/DIB.h"

class TVectorWheelPainter {
public:
    TVectorWheelPainter(TVectorWheel& knob, TDIB& target);
    void Paint();
    TRect Measure();
    void PaintCapAlone(bool isLit);

private:
    struct TSpot {
        float X, Y;
        bool operator==(const TSpot&) const = default;
    };
    TSpot At(float angle, float radius) const;
    bool Has(TVectorWheelOption option) const { return Knob.VectorOptions.Has(option); }

    // ---- Drawing helpers
    void Disc(float inner, float outer, TColor color, float alpha);  // around the centre
    void Line(TSpot from, TSpot to, float halfWidth, TColor color, uint32_t trims = 0, float alpha = 1);
    void Ring(float inner, float outer, TColor color, float alpha, float lobes, int flags, float angle, float ringRate,
              float ringDepth, float contrast);
    void MoveTo(TSpot p) { Renderer.MoveTo(p.X, p.Y); }
    void LineTo(TSpot p) { Renderer.LineTo(p.X, p.Y); }
    void ArcTo(float radius, bool isLarge, bool clockwise, TSpot to);
    void PiePath(float radius, float from, float to);  // a full turn gives a circle
    void FillPath() { Renderer.DrawPath(aggFillPath); }
    void FillPath(TColor color);
    void FillCircle(float radius);                   // with the renderer's fill paint
    void Vertical(float up, float down, int paint);  // a gradient from above the centre to below it
    void Radial(float factor, int paint);            // from the top of the cap, over so many radii
    void Shade(TColor color, float from, float to, float curve, int flags, int paint);
    void Reach(float radius);  // the knob paints so far from its centre

    // ---- Pause marks
    void PaintPauses();

    // ---- Rail
    void PaintRail();
    void PaintGauge();
    void PaintGhost(float radius);
    void PaintLineRail();
    void PaintRuler();
    void PaintRulerSegments(float outer, float from, float bigLength, float smallLength, float halfWidth);
    void PaintSolidRuler();
    void PaintRulerDisc();
    struct TSpan {
        float Low = 1, High = 0;
        bool Has(float angle) const { return angle >= Low - 1e-4f && angle <= High + 1e-4f; }
    };
    TSpan ActiveSpan() const;
    float RulerInnerRadius(float radius) const;

    // ---- Gear
    struct TGearPass {
        enum TKind { Outline, Shadow, Body } Kind;
        float Grown;    // how much the outline is wider
        float Stretch;  // of the shadow
    };
    void PaintGear();
    void PaintGearPass(TGearPass pass);
    bool SmoothPath(TGearPass pass);  // False: there is nothing to draw
    bool CogPath(TGearPass pass);     // these two: False for a plain circle
    bool DentedPath(TGearPass pass);
    void UseGearTexture();
    void PaintRimLight();

    // ---- Cap
    void PlaceCap();
    void PaintCapShadow();
    void PaintCap();
    void PaintCapImage();
    void Face(float radius);  // in the fill paint, with a rim in the line paint
    void PaintBump();
    void PaintBevel();
    void PaintArtuaBevel();
    void PaintGlassCap();
    void PaintChrome();
    void PaintLayeredChrome();
    void PaintColorRing();

    // ---- Pointer
    void PaintPointer();
    void PaintDot(float room);
    void PaintPointerLine(float room);
    void PaintBevelledLine(float room);
    void PaintHole(float room);
    void PaintArtuaLine();

    TVectorWheel& Knob;
    TDIB& DIB;
    IAggRenderer& Renderer;
    const TWheelAngles Angles;
    bool IsMeasuring = false, IsCapAlone = false;
    TRect Outside;

    float R, CX, CY;                       // the knob's circle
    float LineWidth, ThinWidth, HalfLine;  // of the display
    float Light;
    float Pointer;  // its angle
    TColor FillColor, RailColor, DarkRail, GearColor, CapColor;
    const bool ShowsOff;        // looks as if it were off
    const bool IsPointerOnCap;  // else on the ring of the gear
    float InsideRail = 0;       // the radius that the rail leaves for the gear

    float GearRadius = 0, GearReach = 0;  // the body, and its teeth
    float PlainCapRadius = 0;             // before the light changes it
    float CapRadius = 0, RimWidth, RimRadius = 0, FaceRadius = 0;
    float PointerFrom = 0, PointerTo = 0;
};
