#pragma once
// The fader, drawn with vectors at any size: a rail, a handle on it with a pointer, a ruler and marks for the pauses.
// The value grows to the right, or upwards.
//
//     auto* slider = Make<TVectorSlider>(this, L"MixWheel", {20, 20, 200, 24});
//     slider->Orientation = trHorizontal;               // before it is loaded
//     slider->SetMax(256);
//     slider->SetHandleStyle(VSH_ChromeKnob);
//     slider->SetPointerStyle(VSP_ColorLine);
//     slider->SetHandleSize(20);
//
// Shadow and pause marks may lie outside of the control's bounds.
#include "controls/knobs/VectorWheelBase.h"
#include "controls/sliders/SliderGeometry.h"

class TDIBmp;

enum TVectorSliderRulerStyle : uint8_t {
    VSRU_None,
    VSRU_Transparent,
    VSRU_RulerIn,  // marks grow from the control's edge towards the rail
    VSRU_RulerOut,
    VSRU_InterFillIn,  // these two: with a band below the marks
    VSRU_InterFill
};
enum TVectorSliderRailStyle : uint8_t {
    VSR_None,
    VSR_Line,
    VSR_Gauge,
    VSR_AltGauge,
    VSR_Carved,  // on a plate
    VSR_GaugeDarkCenter,
    VSR_GaugeDarkCenterAlt
};
enum TVectorSliderPointerStyle : uint8_t {
    VSP_None,
    VSP_CarvedLine,
    VSP_FullCarvedLine,
    VSP_CarvedLine2,
    VSP_Band,
    VSP_FullBand,
    VSP_Opening,
    VSP_Opening2,
    VSP_SideDots,
    VSP_Grid,
    VSP_Holes,
    VSP_ColorLine,
    VSP_ColorDots
};

struct TParams_VectorSlider {
    TColor FillColor;        // with alpha 0xFF
    float FillFrom, FillTo;  // along the track
    float ShadowSize;        // in pixels
};

class TVectorSlider : public TBaseVectorWheel {
public:
    TVectorSlider();
    ~TVectorSlider() override;

    // ---- Look. After changes of a public field, UpdateGeometry and Invalidate show them.
    using TCustomWheel::FXBlink;
    using TCustomWheel::FXWhen;
    using TCustomWheel::Orientation;
    int RailSize = 2, RailPressedSize = 2;
    float RailOutline = 1;          // of gauges, in lines
    float HandleSizeAspect = 0.6f;  // width of faders, as a part of HandleSize
    float HandlePinch = 0;          // these are parts of the handle's size: how far its face is drawn in,
    float HandleMiddle = 0.7f;      // how much of its length is bevelled,
    float HandleBorder = 0;
    float HandleCornerSize = 0;
    float HandleCornerAspect = 1;
    float RulerPan = 0;  // 1: the ruler lies on one side only, the rail moves to the other; -1 the other way round
    float ShadowSize = 0.2f;
    TVectorSliderPauseStepStyle PauseStepStyle = VSPS_Dot;
    TVectorSliderRulerStyle RulerStyle = VSRU_RulerOut;
    TVectorSliderRailStyle RailStyle = VSR_Line;
    TVectorSliderHandleStyle HandleStyle() const { return FHandleStyle; }
    void SetHandleStyle(TVectorSliderHandleStyle value);
    TVectorSliderPointerStyle PointerStyle() const { return FPointerStyle; }
    void SetPointerStyle(TVectorSliderPointerStyle value);
    int HandleSize() const { return FHandleSize; }
    void SetHandleSize(int value);  // along the track; made odd or even so that a line fits its middle

    enum TColorIndex { Fill, FillPressed, HandleAtRest, HandlePressed };
    void SetColorByIndex(int index, TColor value);
    TColor FillColor() const { return Colors[Fill]; }
    TColor FillPressedColor() const { return Colors[FillPressed]; }
    TColor HandleColor() const { return Colors[HandleAtRest]; }
    TColor HandlePressedColor() const { return Colors[HandlePressed]; }  // clNone: HandleColor
    void SetFillColor(TColor value) { SetColorByIndex(Fill, value); }
    void SetFillPressedColor(TColor value) { SetColorByIndex(FillPressed, value); }
    void SetHandleColor(TColor value) { SetColorByIndex(HandleAtRest, value); }
    void SetHandlePressedColor(TColor value) { SetColorByIndex(HandlePressed, value); }

    // Asked at each painting
    TMethod<void(TObject* sender, TParams_VectorSlider& params)> OnAdjustParams;
    TMethod<void(TObject* sender, TColor& color, TColor& pressedColor, TRect& r)> OnAdjustFilling;  // VSR_Line only

    // ---- Size and place
    int TrackLength() const;                 // pixels between Min and Max
    void FitMoveSpeedToTrack(float factor);  // a drag of TrackLength / Factor pixels covers the range
    // Makes the track a whole number of pixels for each step. PixelsPerStep: 0, or that of another slider.
    // Align: how much of the growth goes to the near end; 0 none, -0.5 half of it.
    void FitToSteps(double stepFraction, int& pixelsPerStep, float align);
    TRect GetHandleRect() const;  // as it is shown, with its shadow
    const TSliderGeometry& Geometry() const { return FGeometry; }
    void CacheHandleSprite(int kind);  // paints the resting handle from a picture; 0: no more

    // ---- For descendants
    void Init() override;
    void Loaded() override;
    void Paint() override;
    TRect GetRect_Outside() override { return FGeometry.OutsideRect; }
    void SetFinePosition(double position) override;
    int PauseMarkMode() override;
    void SetPressed(bool value) override;
    void RepeatStep(int& interval) override;
    int SideStepAt(int position) override;
    int ValueAtPoint(int x, int y, int& value) override;
    void RulerChanged() override;
    void RandomizeLook() override;
    void UpdateGeometry() override;
    void ChangeScale(int m, int d) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    void Dispatch(TMessage& message) override;

private:
    friend class TVectorSliderPainter;
    bool IsHorizontal() const { return Orientation == trHorizontal; }
    int ValueAt(double alongTrack) const;

    TVectorSliderHandleStyle FHandleStyle = VSH_Classic;
    TVectorSliderPointerStyle FPointerStyle = VSP_CarvedLine;
    int FHandleSize = 30;
    TColor Colors[4] = {TColor(-1), TColor(-1), 0x978E8B, clNone};
    TSliderGeometry FGeometry;
    std::unique_ptr<TDIBmp> HandleSprite;
    TPoint SpriteOffset;  // from the handle's corner
};
