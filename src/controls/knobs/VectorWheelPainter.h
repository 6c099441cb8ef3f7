#pragma once
// One painting of a vector knob, from below to above: pause marks, rail with the value, gear, cap, pointer.
//
// Measuring is a painting that draws nothing and gathers how far the knob reaches.
//
// Two coordinate systems meet: the renderer counts from pixel edges, the bitmap's own shapes from pixel centres. All
// points here are the renderer's; the drawing helpers convert. Angles are those of the knob.
#include <algorithm>

#include "controls/knobs/VectorWheel.h"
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
    struct TSheen {  // light that turns around the centre: see TDIB::DrawShape
        float Lobes;
        int Flags;
        float Angle, RingRate, RingDepth, Contrast;
    };
    void Disc(float inner, float outer, TColor color, float alpha);  // around the centre
    void Sheen(float inner, float outer, TColor color, float alpha, const TSheen& sheen);
    void Spot(TSpot centre, float radius, TColor color, float alpha);
    void Line(TSpot from, TSpot to, float halfWidth, TColor color, uint32_t trims = 0, float alpha = 1);
    void MoveTo(TSpot p) { Renderer.MoveTo(p.X, p.Y); }
    void LineTo(TSpot p) { Renderer.LineTo(p.X, p.Y); }
    void ArcTo(float radius, bool isLarge, bool clockwise, TSpot to);
    void CirclePath(float radius, bool reverse = false);
    void PiePath(float radius, float from, float to);  // a full turn gives a circle
    void FillPath() { Renderer.DrawPath(aggFillPath); }
    void FillPath(TColor color);
    void FillCircle(float radius);  // with the renderer's fill paint
    void Shade(TColor color, float from, float to, float curve, int flags, int paint);
    void Reach(float radius);  // the knob paints so far from its centre
    void UniteWith(const TRect& rect);

    // ---- Pause marks
    void PaintPauses();
    float PauseThickness() const;
    void PaintPause(float angle, float base, float thickness, TColor color);

    // ---- Rail
    struct TEdge {
        float Angle, Radius;
    };
    struct TSpan {
        float Low = 1, High = 0;
        bool Has(float angle) const { return angle >= Low - 1e-4f && angle <= High + 1e-4f; }
    };
    struct TMarks {
        float Start = 0, Big = 0, Small = 0;  // where they begin, and their lengths outwards
    };
    void PaintRail();
    float RoomInside(float ring) const;
    void PaintGauge();
    void PaintGhost(float radius);
    void PaintLineRail();
    void PlaceInsideRuler();
    float RulerInnerRadius(float margin, float outer) const;
    TSpan ActiveSpan() const;
    void PaintRuler();
    void PaintMarks(const TMarks& marks, float width);
    void SegmentPath(TEdge a, TEdge b, float base, float gapRadius, float gap);
    void PaintRulerDisc();
    void PaintSolidRuler();

    // ---- Gear
    int DentCount() const { return std::clamp(Knob.DentCount, 1, 28); }
    void PaintGear();
    void PaintGearOutline(float outline);
    void ReachGear();
    bool BuildGear(float outline, float grown, float stretch);
    float WholeUnlessPlain(float radius) const;
    bool SmoothPath(float outline, float grown, float stretch);
    bool CogPath(float outline, float grown, float stretch);  // these two: False for a plain circle
    bool DentedPath(float outline, float grown, float stretch);
    void UseGearTexture();
    void PaintRimLight();

    // ---- Cap
    bool HasGear() const { return Knob.GearStyle() != VWG_None; }
    void PlaceCap();
    void PaintCapShadow();
    bool PaintCapImage();
    void PaintCap();
    void PaintDarkRim();
    void CapShade(float from, float to, float curve, int flags, int paint) {
        Shade(CapColor, from, to, curve, flags, paint);
    }
    void Face(float radius);  // in the fill paint, with a rim in the line paint
    void PaintBump();
    void PaintGearCap();
    void BevelFace(float fillTop, float fillBottom, float lineTop, float lineBottom);
    void PaintBevel();
    void PaintArtuaBevel();
    void PaintGearGlass();
    void PaintChrome();
    void PaintLayeredChrome();
    void PaintColoredRing();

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

    float GearRadius = 0, GearReach = 0;  // of the body, and as far as its teeth ever go
    float PlainGearRadius = 0;            // before the light changes it
    bool IsPlainGear = false;             // the path is a mere circle
    float PlainCapRadius = 0;             // before the light changes it
    float CapRadius = 0, FaceRadius = 0, RimWidth, RimRadius = 0;
    float PointerFrom = 0, PointerTo = 0;
};

// How strongly bright colours are shaded, compared with a dark grey.
float ShadeFactor(TColor color);
