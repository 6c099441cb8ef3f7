#pragma once
// One painting of a vector slider, from below to above: rail and fill, pause marks, ruler, handle, pointer.
//
// Rail and ruler are laid out for a track that runs downwards (SliderGeometry.h); the handle is drawn upright, in the
// control.
#include "controls/sliders/VectorSlider.h"
#include "core/Colors.h"
#include "graphics/AggRenderer.h"
#include "graphics/DIB.h"

class TVectorSliderPainter {
public:
    TVectorSliderPainter(TVectorSlider& slider, TDIB& target);
    void Paint();
    TPoint PaintHandleAlone();  // at rest, at the smallest value; returns its corner

private:
    struct TSpan {  // across the handle
        float From, To;
        float Width() const { return To - From; }
        TSpan Grown(float by) const { return {From - by, To + by}; }
    };
    bool Has(TVectorWheelOption option) const { return Slider.VectorOptions.Has(option); }

    // ---- Drawing helpers
    void Rect(const TRectF& r) { Renderer.Rectangle(r.Left, r.Top, r.Right, r.Bottom); }
    void Rect(TSpan across, float top, float bottom) { Rect({across.From, top, across.To, bottom}); }
    void FillPath() { Renderer.DrawPath(aggFillPath); }
    void Fill(TColor color) { Renderer.SetFillColor(color); }
    void Down(float from, float to, int paint = aggFill) { Renderer.LinearGradient(0, from, 0, to, paint); }
    void Around(const TRectF& r, float from, float to);  // the same, bent around the middle of an edge
    // Gradients of the handle's colour, by so many levels on a bright handle
    void Shade(float from, float to, float curve = 0, int paint = aggFill);
    void Shade3(float from, float middle, float to, float curve1, float curve2);
    void Fade(TColor from, TColor to, float curve = 0) { DIB.SetRendererGradient(from, to, curve, 0, aggFill); }
    TColor Bright(float amount) const { return BrightenColor(HandleColor, Round(amount)); }
    void RoundedPath(const TRectF& r, float cornerX, float cornerY);
    void Capsule(const TRectF& r, float bulge);  // a bar with round ends

    // ---- Rail and marks
    void TakeColors();
    void PaintRail();
    void PaintLineRail();
    void PaintGauge();
    void PaintCarvedRail();
    struct TSide {   // of the rail
        float Edge;  // where its marks end
        float Sign;  // the way there
    };
    float MarkAt(double position) const;  // along the track
    void PaintPauses();
    void PaintPause(float at, TSide side, TColor color);
    void PaintRuler();
    TSpan LitMarks() const;
    void PaintRulerSide(TSide side, TSpan lit);
    void PaintBand(TSide side, float start, float room, float factor);

    // ---- Handle
    void PlaceHandle();
    void PaintHandle();
    float PointerPlace(bool isCentred) const;  // of thin lines across the handle
    void CarvedLine(TSpan across, float at, TColor lower = 0x40000000);
    void OverlaidLine(TSpan across, float at, float darkness);
    void ColoredLine(TSpan groove, TSpan line, float at);

    void PaintCap();
    struct TBevel {
        TRectF Outer;
        float Edge, Inner, Way;  // from the cap's edge to its band; 1 downwards
        float Corner, CornerLength, Pinch, Rounding;
        int Pass;
        void Narrow(float by);
    };
    void PaintBevel(const TBevel& bevel);
    void UseBevelPaint(const TBevel& bevel);
    void PaintCapPointer(TSpan band, TSpan full, float bandHeight);
    void PaintOpening(TSpan full, float at, float bandHeight);
    void PaintGrid(TSpan band, float at, float bandHeight);
    void PaintHoles(TSpan band, float at);

    void PaintKnob();
    void PaintKnobPointer(float x, float y, float radius);
    void PaintMixer();
    void PaintSideFacets(const TRectF& face, float inset);
    void PaintReflection(const TRectF& face);
    void PaintMixerPointer(const TRectF& face, float inset);

    TVectorSlider& Slider;
    TDIB& DIB;
    IAggRenderer& Renderer;
    const TDispMetrics& Metrics;
    const TSliderGeometry& G;
    const float LineWidth, ThinWidth;
    const float Nudge;  // puts thin lines of an even width on whole pixels
    float Light;
    double Position;  // that is shown

    TRectF Rail;
    float RulerLow, RulerHigh;
    TSliderGeometry::TFill FillRange{};
    TColor FillColor = 0, RailColor = 0, HandleColor = 0;
    float Shadow = 0, Brightness = 0;

    TRectF Box;                                     // the handle in the control; a press shrinks caps
    float BoxTop = 0, BoxWidth = 0, BoxHeight = 0;  // at rest
    float Pinch = 0, Stroke = 0;                    // of caps
};
