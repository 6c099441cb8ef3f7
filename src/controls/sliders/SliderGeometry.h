#pragma once
// Where the parts of a vector slider lie.
//
// All of it is computed for a track that runs downwards: x across it, y along it, the largest value at the top. A
// horizontal slider is the same turned by a quarter: ToControl and FrameToControl give the places in the control.
#include "graphics/Pixels.h"
#include "graphics/QuickDispMetrics.h"

enum TVectorSliderHandleStyle : uint8_t {
    VSH_None,
    VSH_Classic,  // these three: a fader cap with a flat band between two bevels
    VSH_ClassicAlt,
    VSH_ClassicChromed,
    VSH_Mixer,  // a cap with four facets
    VSH_Flat,
    VSH_SoftBumpKnob,  // these four: a round knob
    VSH_ChromeKnob,
    VSH_ChromeKnob2,
    VSH_SimpleEqKnob,
    VSH_PointUp
};
enum TVectorSliderPauseStepStyle : uint8_t { VSPS_InRuler, VSPS_None, VSPS_Dot, VSPS_Bar, VSPS_Ruler, VSPS_HorseShoe };

struct TSliderLook {
    int Width = 0, Height = 0;  // of the control
    bool IsHorizontal = false;
    TVectorSliderHandleStyle HandleStyle = VSH_Classic;
    int HandleSize = 30;
    float HandleSizeAspect = 0.6f;
    int RailSize = 2;
    float RailOutline = 1, RulerPan = 0, ShadowSize = 0.2f;
    bool IsCarved = false;                               // the rail lies on a plate
    bool KeepsRailCentred = false;                       // in spite of RulerPan
    TVectorSliderPauseStepStyle PauseMarks = VSPS_None;  // those that it has
};

struct TSliderGeometry {
    TRectF Rail;                 // across: the rail; along: where the middle of the handle can be
    TRectF Handle;               // relative to its middle
    float Origin = 0, Span = 0;  // the place of the smallest value, and the way from there to the largest: negative
    float Shadow = 0;            // in whole pixels
    float RulerLow = 0, RulerHigh = 0;  // how far the ruler reaches on the two sides of the rail
    TRect OutsideRect;                  // what is painted, in the control
    int Turn = 0;                       // the control's width when it is horizontal, else 0
    bool IsHorizontal = false;

    float At(double position) const { return Origin + float(position) * Span; }
    float Middle() const { return (Rail.Left + Rail.Right) / 2; }  // across the track
    double PositionAt(double alongTrack) const;                    // 0..1
    TRectF HandleAt(double position, bool snap) const;
    TRectF ToControl(const TRectF& r) const;
    int AlongTrack(int x, int y) const { return IsHorizontal ? Turn - 1 - x : y; }  // of a point in the control

    struct TFill {
        float From, To;
    };
    // What is filled for a position: from its end of the track, from the middle, or from the largest value.
    enum class TFillOrigin { Min, Middle, Max };
    TFill Fill(double position, TFillOrigin origin, bool snap) const;
};

TSliderGeometry MeasureSlider(const TSliderLook& look, const TDispMetrics& metrics);
