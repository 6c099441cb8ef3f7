#pragma once
// The rotary knob, drawn with vectors at any size: a rail around it that shows the value as an arc or by marks, a gear
// (a disc with teeth, bumps or dents), a cap on top and a pointer.
//
//     auto* knob = Make<TVectorWheel>(this, L"DryWheel", {15, 7, 48, 48});
//     knob->SetMax(1000);
//     knob->SetStyles(VWR_FlatGauge, VWG_Cog, VWC_SoftBump, VWP_LongLine);
//     knob->SetColor(0x4D483F);
//
// Angles are those of mathematics: 0 right, pi/2 up. The value turns clockwise from StartAngle to EndAngle; with both
// the same it turns all the way round. Pause marks and shadows may lie outside of the control's bounds.
#include "controls/knobs/VectorWheelBase.h"

class TDIBmp;

enum TVectorWheelPauseStepStyle : uint8_t { VWPS_InRuler, VWPS_None, VWPS_Dot, VWPS_Arc, VWPS_Arrow, VWPS_Ruler };
enum TVectorWheelRailStyle : uint8_t {
    VWR_None,
    VWR_RulerIn,
    VWR_RulerOut,
    VWR_InterFillIn,
    VWR_InterFill,
    VWR_SolidRulerIn,
    VWR_SolidRulerOut,
    VWR_Gauge,
    VWR_FlatGauge,
    VWR_Line,
    VWR_RulerInArtua
};
enum TVectorWheelGearStyle : uint8_t { VWG_None, VWG_Smooth, VWG_Cog, VWG_Dented };
enum TVectorWheelGearTexture : uint8_t {
    VWGT_Glossy,
    VWGT_AltGlossy,
    VWGT_BrightGlossy,
    VWGT_HardGlossy,
    VWGT_SmoothGlossy,
    VWGT_MidGlossy,
    VWGT_LinearGlossy,
    VWGT_UnderColor,
    VWGT_Glass,
    VWGT_Glow,
    VWGT_Plain,
    VWGT_BevelledGlossy
};
enum TVectorWheelCapStyle : uint8_t {
    VWC_None,
    VWC_Nothing,
    VWC_SoftBump,
    VWC_SoftBump2,
    VWC_GearBumpIn,
    VWC_GearBumpOut,
    VWC_GearHole,
    VWC_GearChrome,
    VWC_SofterBump,
    VWC_Bevelled,
    VWC_GearGlow,
    VWC_GearGlass,
    VWC_GearOutline,
    VWC_Chrome,
    VWC_Chrome2,
    VWC_Chrome3,
    VWC_Chrome4,
    VWC_Chrome5,
    VWC_Chrome6,
    VWC_ColorRing,
    VWC_LEDRing,
    VWC_BevelledArtua,
    VWC_Flat
};
enum TVectorWheelPointerStyle : uint8_t {
    VWP_None,
    VWP_Dot,
    VWP_GlowDot,
    VWP_ShortLine,
    VWP_LongLine,
    VWP_LongestLine,
    VWP_BevelledLine,
    VWP_Hole,
    VWP_LongLineArtua
};

// The course of the value around a knob.
struct TWheelAngles {
    float Start = 0, End = 0;

    static TWheelAngles WithGap(float gap);  // a gap of 2 * gap * pi at the bottom
    float Sweep() const;
    float At(float position) const { return Start - position * Sweep(); }
    float PositionAt(float angle) const;  // 0..1; in the gap 1
    bool IsFullTurn() const { return Start == End; }
    // From where to where the value shows. An endless full turn shows HalfWidth on each side of the pointer.
    struct TArc {
        float From, To;
    };
    TArc Fill(float position, TWheelOptions options, float halfWidth) const;
};

struct TParams_VectorWheel {
    TColor FillColor;  // with alpha 0xFF
};

class TVectorWheel : public TBaseVectorWheel {
public:
    TVectorWheel();
    ~TVectorWheel() override;

    // ---- Look. After changes of a public field, Invalidate or UpdateGeometry shows them.
    TVectorWheelPauseStepStyle PauseStepStyle = VWPS_Dot;
    TVectorWheelRailStyle RailStyle = VWR_Gauge;
    TVectorWheelCapStyle CapStyle = VWC_SoftBump;
    TVectorWheelGearTexture GearTexture = VWGT_Glossy;
    TVectorWheelPointerStyle PointerStyle = VWP_Dot;
    TVectorWheelGearStyle GearStyle() const { return FGearStyle; }
    void SetGearStyle(TVectorWheelGearStyle value);
    void SetStyles(TVectorWheelRailStyle rail, TVectorWheelGearStyle gear, TVectorWheelCapStyle cap,
                   TVectorWheelPointerStyle pointer);

    float StartAngle = 0, EndAngle = 0;
    void SetAngleGap(float gap);  // 1/7 at first
    TWheelAngles Angles() const { return {StartAngle, EndAngle}; }

    float GearSize = 0.9f;  // of the radius inside the rail
    float CapSize = 1;      // of the radius inside the gear, or inside the rail
    float GearShadowSize = 0.1f;
    float CapShadowSize = 0.2f;
    float DentSize = 0.1f;      // depth of teeth, bumps and dents; without a gear, how far the cap sinks when lit
    float PointerDentSize = 0;  // how much larger the one is that points at the value
    float DentGap = 0;
    int DentCount = 7;  // 1..28

    enum TColorIndex { Fill, FillPressed, Gear, Cap, CapPressed };
    void SetColorByIndex(int index, TColor value);
    TColor FillColor() const { return Colors[Fill]; }
    TColor FillPressedColor() const { return Colors[FillPressed]; }  // what the fill turns to with the light
    TColor GearColor() const { return Colors[Gear]; }
    TColor CapColor() const { return Colors[Cap]; }
    TColor CapPressedColor() const { return Colors[CapPressed]; }  // clDefault: CapColor
    void SetFillColor(TColor value) { SetColorByIndex(Fill, value); }
    void SetFillPressedColor(TColor value) { SetColorByIndex(FillPressed, value); }
    void SetGearColor(TColor value) { SetColorByIndex(Gear, value); }
    void SetCapColor(TColor value) { SetColorByIndex(Cap, value); }
    void SetCapPressedColor(TColor value) { SetColorByIndex(CapPressed, value); }
    TColor Color() const { return CapColor(); }
    void SetColor(TColor value);  // of rail, gear and cap

    using TCustomWheel::FXBlink;
    using TCustomWheel::FXWhen;

    // Asked at each painting: may change the colour of the value arc.
    TMethod<void(TObject* sender, TParams_VectorWheel& params)> OnAdjustParams;
    // Asked by gauges: a second, translucent arc from sa to ea. On entry a is the angle of the pointer.
    TMethod<void(TObject* sender, TColor& color, float& sa, float& ea, float& a)> OnGhostVectorCircle;

    struct TCircle {
        float CX, CY, Radius;
    };
    TCircle GetHitCircle() const;
    void CacheCapImage(int kind);  // paints the cap from a picture, at rest (1) or lit (2); 0: no picture

    // ---- For descendants
    void Init() override;
    void Loaded() override;
    void Paint() override;
    TRect GetRect_Outside() override { return OutsideRect; }
    int PauseMarkMode() override;
    void SetPressed(bool value) override;
    int SideStepAt(int position) override;
    int ValueAtPoint(int x, int y, int& value) override;
    void SetRailColor(TColor value) override;
    void RandomizeLook() override;
    void UpdateGeometry() override;
    void FollowParentColor() override;
    void Resize() override;
    void ChangeScale(int m, int d) override;
    void Dispatch(TMessage& message) override;

private:
    friend class TVectorWheelPainter;
    void DeriveGearColors(TColor base);
    void MeasureOutsideRect();
    bool IsHit(int x, int y) const;

    TVectorWheelGearStyle FGearStyle = VWG_None;
    TColor Colors[5] = {0x30A8FF, 0x30A8FF, 0xFF4D483F, 0x4D483F, clDefault};
    TColor GearOutlineColor = 0, GearHighlightColor = 0;  // follow from the others
    TRect OutsideRect;                                    // what it paints
    std::unique_ptr<TDIBmp> CapImage;
    int CapImageKind = 0;
};
