#pragma once
// What the vector knob and the vector slider share: a ruler of marks beside the travel of the value, whose marks may
// become pauses, and the colours of the rail.
#include "controls/knobs/Wheels.h"

enum TVectorWheelOption {
    vwPointerOnCap,
    vwFillRuler,  // the marks up to the value light up
    vwReflection,
    vwSnapRuler,
    vwSnapHandle,
    vwFillRail,
    vwAutoRailColor,     // follows the parent's colour
    vwAutoGearOutColor,  // the same for the outline of the gear or cap
    vwRaiseCap,          // the cap grows with the light instead of sinking
    vwAltRulerPan,
    vwPointerWithGearColor,
};
using TVectorWheelOptions = TSet<TVectorWheelOption>;

struct TRulerStep {
    float Position = 0;  // 0..1 of the range
    float Size = 1;      // relative length; negative: a big mark
    bool IsBig() const { return Size < 0; }
};

enum TRulerRamp { rrGrowing, rrVShaped };  // marks grow towards the end, or towards both
using TRulerRamps = TSet<TRulerRamp>;

class TBaseVectorWheel : public TCustomWheel {
public:
    TVectorWheelOptions VectorOptions;

    // ---- The ruler: evenly divided, or a mark for each of some values. Later changes of the range don't move marks.
    int RulerBigSteps() const { return FRulerSteps[0]; }
    int RulerSmallSteps() const { return FRulerSteps[1]; }  // in each big one
    void SetRulerBigSteps(int value) { SetRulerSteps(0, value); }
    void SetRulerSmallSteps(int value) { SetRulerSteps(1, value); }
    void SetRulerSteps(int index, int value);  // 0: big, 1: small
    void BuildRulerSteps(int big, int small, TRulerRamps ramps = {});
    void AddRulerStep(int value, float size);                     // a mark that is there already gets the new size
    void AddRulerSteps(std::span<const int> values, float size);  // instead of all others; in ascending order
    void AddRulerSteps(std::initializer_list<int> values, float size) {
        AddRulerSteps(std::span(values.begin(), values.size()), size);
    }
    const std::vector<TRulerStep>& Ruler() const { return FRuler; }
    // Pauses at the marks whose size is below the limit: 0 takes the big ones, 1000 all. Their marks move to the
    // nearest whole value.
    void SetPausesFromRuler(float limit);

    TColor RailColor() const { return FRailColor; }
    TColor RailRingColor() const { return FRailRingColor; }
    virtual void SetRailColor(TColor value);
    virtual void SetRailRingColor(TColor value);

    // ---- For descendants
    virtual void RulerChanged();
    virtual void RandomizeLook() = 0;  // gives itself random styles, sizes and colours
    virtual void UpdateGeometry() {}   // size, pauses or look have changed: the layout is computed anew
    virtual void FollowParentColor();  // by the automatic colours of VectorOptions
    void Loaded() override;
    using TCustomWheel::SetPauses;
    void SetPauses(std::span<const int> values) override;
    void Resize() override;
    void Dispatch(TMessage& message) override;

protected:
    TColor FRailColor = 0, FRailRingColor = 0;

private:
    void DivideRuler(int big, int small, TRulerRamps ramps);

    int FRulerSteps[2] = {8, 4};
    bool HasOwnMarks = false;  // not those of RulerBigSteps and RulerSmallSteps
    std::vector<TRulerStep> FRuler;
};
