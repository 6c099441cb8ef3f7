// Vector sliders: handles with pointers, rails, rulers and pause marks.
#include "controls/sliders/TrackSlider.h"
#include "controls/sliders/VectorSlider.h"
#include "gallery/Gallery.h"

namespace {

TVectorSlider* Slider(TWinControl* page, const TBounds& bounds, TVectorSliderHandleStyle handle,
                      TVectorSliderPointerStyle pointer) {
    auto* slider = Make<TVectorSlider>(page, L"", bounds);
    // Only lying sliders need this; upright ones keep the orientation they are made with.
    if (bounds.Width > bounds.Height) slider->Orientation = trHorizontal;
    slider->SetMax(1000);
    // Differs from the default of 500, so that the two can be told apart.
    slider->SetValue(600);
    slider->SetDefaultValue(500);
    slider->SetHandleStyle(handle);
    slider->SetPointerStyle(pointer);
    slider->SetRailColor(0xA89C90);
    slider->SetFillColor(0x30A8FF);
    slider->SetFillPressedColor(0x70D0FF);
    slider->FXWhen = FX_OnOver;
    return slider;
}

void BuildSliders(TGalleryPanel& page) {
    page.Text(12, 4, L"Handles, and the pointers on them");
    int left = 12;
    // Walks the enum from its first to its last handle, so a style added in between appears by
    // itself. At 38 each, ten fit before the pointers, which start at 420.
    for (int handle = VSH_Classic; handle <= VSH_PointUp; handle++) {
        // Counts on the knobs standing together at the end of the enum, from VSH_SoftBumpKnob on.
        const bool isKnob = handle >= VSH_SoftBumpKnob;
        auto* slider = Slider(&page, {left, 26, 30, 120}, TVectorSliderHandleStyle(handle),
                              isKnob ? VSP_ColorLine : VSP_CarvedLine);
        slider->SetHandleSize(isKnob ? 24 : 34);
        slider->HandlePinch = 0.12f;
        slider->HandleCornerSize = 0.1f;
        left += 38;
    }
    left = 420;
    for (int pointer = VSP_CarvedLine; pointer <= VSP_ColorDots; pointer++) {
        // Each pointer is shown on a wide handle and on a knob below it. The pair spans 26 to 146,
        // as high as one slider of the handles.
        Slider(&page, {left, 26, 24, 58}, VSH_Classic, TVectorSliderPointerStyle(pointer))->SetHandleSize(30);
        Slider(&page, {left, 88, 24, 58}, VSH_SoftBumpKnob, TVectorSliderPointerStyle(pointer))->SetHandleSize(22);
        left += 28;
    }

    page.Text(12, 156, L"Rails and rulers");
    left = 12;
    for (int rail = VSR_None; rail <= VSR_GaugeDarkCenterAlt; rail++) {
        auto* slider = Slider(&page, {left, 180, 44, 150}, VSH_Classic, VSP_Band);
        slider->RailStyle = TVectorSliderRailStyle(rail);
        // Both sizes are equal, so the rail does not change its width when pressed.
        slider->RailSize = slider->RailPressedSize = 6;
        left += 52;
    }
    // left is not set back, so the rulers go on in the same row after the last rail.
    for (int ruler = VSRU_None; ruler <= VSRU_InterFill; ruler++) {
        auto* slider = Slider(&page, {left, 180, 50, 150}, VSH_ChromeKnob, VSP_None);
        slider->RulerStyle = TVectorSliderRulerStyle(ruler);
        slider->SetHandleSize(18);
        if (ruler >= VSRU_InterFillIn) slider->SetRulerSmallSteps(1);
        // Put adds or removes the option by its second argument, so just the outer ruler is
        // filled.
        slider->VectorOptions.Put(vwFillRuler, ruler == VSRU_RulerOut);
        left += 58;
    }

    page.Text(12, 340, L"Lying, with pauses, from the middle, off");
    int top = 364;
    // Takes top by reference, so each call uses the row that the loop below has reached.
    const auto lying = [&](int x) {
        auto* slider = Slider(&page, {x, top, 230, 26}, VSH_ChromeKnob, VSP_ColorLine);
        slider->SetHandleSize(20);
        slider->RulerStyle = VSRU_None;
        return slider;
    };
    // One row for each pause style, with three sliders: the pauses, a gauge rail, and a ruler. The
    // fourth row ends at 364 + 3 * 42 + 26 = 516.
    for (const TVectorSliderPauseStepStyle style : {VSPS_Dot, VSPS_Bar, VSPS_Ruler, VSPS_HorseShoe}) {
        auto* slider = lying(12);
        slider->SetOptions(slider->Options() + wwCentered);
        slider->PauseStepStyle = style;
        // The 600 is also the value that Slider sets, so the handle rests on one of the marks.
        slider->SetPauses({250, 500, 600, 750});
        auto* gauge = lying(262);
        // Three rails for four rows: the last two share one, and the last is told apart by
        // wwShowDisabled.
        gauge->RailStyle = style == VSPS_Dot ? VSR_Gauge : style == VSPS_Bar ? VSR_AltGauge : VSR_GaugeDarkCenter;
        gauge->RailSize = gauge->RailPressedSize = 8;
        if (style == VSPS_HorseShoe) gauge->SetOptions(gauge->Options() + wwShowDisabled);
        auto* ruled = lying(512);
        ruled->RulerStyle = VSRU_RulerOut;
        ruled->RulerPan = style == VSPS_Dot ? 0 : style == VSPS_Bar ? 1 : -1;
        ruled->SetHandleSize(16);
        top += 42;
    }

    // Sits beside the caption and ends at 360, just above the first row at 364.
    auto* track = Make<TTrackSlider>(&page, L"", {470, 334, 270, 26});
    track->SetOrientation(trHorizontal);
    track->SetColor(0x8A7C70);
}
const TGalleryPage sliders(L"Sliders", BuildSliders);

}  // namespace
