/*
 * Keeps the ruler as a list of marks by position and turns chosen marks into pauses. Setting or
 * adding marks ends in RulerChanged, which picks the pauses again if the options ask for it, and
 * repaints. Marks added singly or built with ramps survive Loaded, while those of the two step
 * counts are built again there.
 */
#include "controls/knobs/VectorWheelBase.h"

#include <algorithm>
#include <cmath>

#include "controls/Shades.h"

// ---- The ruler

void TBaseVectorWheel::SetRulerSteps(int index, int value) {
    FRulerSteps[index == 0 ? 0 : 1] = value;
    HasOwnMarks = false;
    DivideRuler(FRulerSteps[0], FRulerSteps[1], {});
}

void TBaseVectorWheel::BuildRulerSteps(int big, int small, TRulerRamps ramps) {
    HasOwnMarks = true;
    DivideRuler(big, small, ramps);
}

void TBaseVectorWheel::DivideRuler(int big, int small, TRulerRamps ramps) {
    constexpr int MostSteps = 4096;
    FRuler.clear();
    if (big >= 1 || small >= 1) {
        // With 8 big and 4 small steps, each is 4 and count 32, so marks 0, 4, 8 and so on up to
        // 32 are big. Without big steps the small ones alone divide the range.
        const int each = std::clamp(small, 1, MostSteps),
                  count = std::min(each * std::clamp(big, 1, MostSteps), MostSteps);
        for (int i = 0; i <= count; i++) {
            const float position = float(i) / float(count);
            float size = big >= 1 && i % each == 0 ? -1 : 1;
            // Both ramps scale by 0.1 to 1, never by 0 or less, so the minus sign that tells a big
            // mark survives.
            if (ramps.Has(rrGrowing)) size *= position * 0.9f + 0.1f;
            if (ramps.Has(rrVShaped)) size *= std::fabs(position * 2 - 1) * 0.9f + 0.1f;
            FRuler.push_back({position, size});
        }
    }
    RulerChanged();
}

void TBaseVectorWheel::AddRulerStep(int value, float size) {
    HasOwnMarks = true;
    const auto position = float(FractionOf(value));
    // The binary search needs FRuler in ascending order, and inserting at the found place keeps it
    // so.
    const auto at = std::lower_bound(FRuler.begin(), FRuler.end(), position,
                                     [](const TRulerStep& step, float p) { return step.Position < p; });
    if (at != FRuler.end() && at->Position == position)
        at->Size = size;
    else
        FRuler.insert(at, {position, size});
    RulerChanged();
}

void TBaseVectorWheel::AddRulerSteps(std::span<const int> values, float size) {
    HasOwnMarks = true;
    FRuler.clear();
    for (const int value : values) FRuler.push_back({float(FractionOf(value)), size});
    RulerChanged();
}

void TBaseVectorWheel::SetPausesFromRuler(float limit) {
    const bool isEndless = Options().Has(wwEndless);
    // An endless range has one more step, from Max back to Min: with 0 to 7 it is 8 and a mark at
    // 0.5 falls on 4. The mark at 1 then gives 8, which is not below Max and gets no pause.
    const double range = double(Max()) - Min() + isEndless;
    std::vector<int> pauses;
    for (TRulerStep& step : FRuler) {
        if (step.Size >= limit) continue;
        const double offset = std::nearbyint(step.Position * range);
        step.Position = float(offset * WheelScale());
        const double value = Min() + offset;
        if ((value > Min() || isEndless) && value < Max()) pauses.push_back(int(value));
    }
    SetPauses(pauses);
}

void TBaseVectorWheel::RulerChanged() {
    if (Options().Has(wwRulerPauses)) SetPausesFromRuler(0);
    if (Options().Has(wwRulerPauses_Small)) SetPausesFromRuler(1000);
    Invalidate();
}

void TBaseVectorWheel::SetPauses(std::span<const int> values) {
    TCustomWheel::SetPauses(values);
    UpdateGeometry();
}

// ---- Colours and size

void TBaseVectorWheel::SetRailColor(TColor value) {
    FRailColor = value;
    Invalidate();
}

void TBaseVectorWheel::SetRailRingColor(TColor value) {
    FRailRingColor = value;
    Invalidate();
}

void TBaseVectorWheel::Resize() {
    // The inherited Resize may end the knob's life, so the layout is touched only if the reference
    // still holds.
    const TWeakRef self(this);
    TCustomWheel::Resize();
    if (self) UpdateGeometry();
}

void TBaseVectorWheel::Loaded() {
    TCustomWheel::Loaded();
    FollowParentColor();
    // Range and options may have come after the ruler.
    if (HasOwnMarks)
        RulerChanged();
    else
        SetRulerBigSteps(RulerBigSteps());
}

void TBaseVectorWheel::FollowParentColor() {
    if (VectorOptions.Has(vwAutoRailColor)) SetRailColor(ShadeByLuma(GetParentBackColor(this), -8));
}

void TBaseVectorWheel::Dispatch(TMessage& message) {
    TCustomWheel::Dispatch(message);
    if (message.Msg == CM_PARENTCOLORCHANGED) FollowParentColor();
}
