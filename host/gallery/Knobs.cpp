// Knobs: those of the plug-in's window as they are there, then every style.
#include <algorithm>
#include <cmath>

#include "controls/knobs/BitmapWheels.h"
#include "controls/knobs/VectorWheel.h"
#include "gallery/Gallery.h"

namespace {

// The look that the window's large knobs share, and their speed.
TVectorWheel* WindowKnob(TGalleryPanel& page, const wchar_t* name, const TBounds& bounds, int max, int value) {
    // The value given serves both as default and as start; a caller that wants them apart sets the
    // value again on the returned knob, as SelfConv does: default 0, shown at 300.
    auto* knob = Make<TVectorWheel>(&page, name, bounds);
    knob->SetMax(max);
    knob->SetDefaultValue(value);
    knob->SetValue(value);
    knob->MoveSpeed = 48;
    knob->SlowMotionDiv = 16;
    knob->SetRailColor(0x28201A);
    knob->RailStyle = VWR_FlatGauge;
    knob->SetGearStyle(VWG_Cog);
    knob->PointerStyle = VWP_LongLine;
    knob->VectorOptions = {vwFillRuler, vwFillRail};
    // Radians, placed evenly about 4.712389, three quarters of a turn: each angle lies 0.598318
    // from it, about 34 degrees. Change both together, or the scale becomes lopsided.
    knob->StartAngle = 4.1140709f;
    knob->EndAngle = 5.3107071f;
    knob->DentGap = 0.5f;
    knob->FXWhen = FX_OnOver;
    // SetOptions takes the whole set, so the new flags are added to those the knob already has;
    // passing only the two would drop the rest.
    knob->SetOptions(knob->Options() + wwIncMode + wwSliderIncMode);
    return knob;
}

// The smaller ones for the stereo width.
TVectorWheel* WidthKnob(TGalleryPanel& page, const wchar_t* name, const TBounds& bounds) {
    auto* knob = Make<TVectorWheel>(&page, name, bounds);
    // The range is even about 0, which is also the default, and so fits wwCentered below. No value
    // is set here; Circle sets its own 400 on the result.
    knob->SetMin(-1000);
    knob->SetMax(1000);
    knob->SetDefaultValue(0);
    knob->MoveSpeed = 128;
    knob->SlowMotionDiv = 16;
    knob->SetRailColor(0x6A6058);
    knob->RailStyle = VWR_RulerIn;
    knob->CapStyle = VWC_Bevelled;
    knob->CapSize = 0.9f;
    knob->PointerStyle = VWP_LongLine;
    knob->VectorOptions = {vwFillRuler, vwAutoGearOutColor};
    // Start and end are the same angle, so the scale has no gap between them, unlike that of
    // WindowKnob.
    knob->StartAngle = knob->EndAngle = 4.712389f;
    knob->FXWhen = FX_OnOver;
    knob->SetOptions(knob->Options() + wwCentered + wwIncMode);
    return knob;
}

void BuildWindowKnobs(TGalleryPanel& page) {
    page.SetColor(0x3E342D);
    page.Text(16, 8, L"The knobs of the plug-in's window: dry, in, wet, wet, delay, self-conv, stretch, eq");
    // Large and small knobs share a bottom edge rather than a centre: 47 + 48 and 56 + 39 both
    // give 95.
    WindowKnob(page, L"Dry", {15, 47, 48, 48}, 1000, 1000);
    WidthKnob(page, L"Width", {90, 56, 39, 39});
    WindowKnob(page, L"Wet", {135, 47, 48, 48}, 1000, 500);
    WidthKnob(page, L"Circle", {189, 56, 39, 39})->SetValue(400);
    WindowKnob(page, L"Delay", {255, 47, 48, 48}, 1000, 0);
    WindowKnob(page, L"SelfConv", {313, 47, 48, 48}, 1000, 0)->SetValue(300);
    TVectorWheel* const stretch = WindowKnob(page, L"Stretch", {371, 47, 48, 48}, 1000, 0);
    // WindowKnob leaves the minimum alone, so it is lowered afterwards. The value and default of 0
    // then lie in the middle of -1000 to 1000, as wwCentered expects.
    stretch->SetMin(-1000);
    stretch->MoveSpeed = 96;
    stretch->SetOptions(stretch->Options() + wwCentered + wwPause);
    WindowKnob(page, L"EQ", {429, 47, 48, 48}, 1000, 1000)->SetValue(750);
    // Made directly, since it shares none of the look of WindowKnob. The value 350 of 1024 fills
    // about a third.
    auto* busy = Make<TVectorWheel>(&page, L"Updating", {693, 43, 18, 17});
    busy->SetMax(1024);
    busy->SetValue(350);
    busy->CapStyle = VWC_None;
    busy->PauseStepStyle = VWPS_None;

    page.Text(16, 120, L"Pauses: dots, arcs, arrows, ruler; none for now, disabled");
    for (int i = 0; i < 6; i++) {
        auto* knob = WindowKnob(page, L"", {20 + i * 80, 150, 48, 48}, 1000, 500);
        // Steps through the pause styles in enum order and stays at the ruler once it is reached,
        // so the last knobs differ only by the settings below. The cast to int gives std::min two
        // arguments of one type.
        knob->PauseStepStyle = TVectorWheelPauseStepStyle(std::min(VWPS_Dot + i, int(VWPS_Ruler)));
        // The starting value of 500 falls on one of these pauses, so a knob is seen resting on a
        // mark.
        knob->SetPauses({0, 250, 500, 750, 1000});
        // The option and the state of similar name are shown apart: the fifth knob gets only the
        // one, the sixth only the other.
        if (i == 4) knob->SetOptions(knob->Options() + wwShowDisabled);
        if (i == 5) knob->SetShowDisabled(true);
    }
    page.Text(16, 220, L"Larger, and with the light on");
    for (int i = 0; i < 4; i++) {
        auto* knob = WindowKnob(page, L"", {20 + i * 140, 250, 120, 120}, 1000, 650);
        knob->SetGearStyle(TVectorWheelGearStyle(i));
        // Replaces the FX_OnOver of WindowKnob; together with the pressed state set next, the
        // light shows without the mouse being near.
        knob->FXWhen = FX_OnPress;
        knob->SetPressed(true);
    }
}
const TGalleryPage windowKnobs(L"Knobs", BuildWindowKnobs);

// One knob for each style, at three values.
void StyleSheet(TGalleryPanel& page, int count, int size, void (*look)(TVectorWheel& knob, int style)) {
    // With size 64 this is 740 / 80 = 9 columns, the last ending at 16 + 8 * 80 + 64 = 720. Rows
    // are 84 apart, so the 46 knobs of the largest sheet take six rows and end at 500, within the
    // page's 540.
    const int columns = 740 / (size + 16);
    for (int i = 0; i < count; i++) {
        auto* knob = Make<TVectorWheel>(&page, L"",
                                        {16 + i % columns * (size + 16), 16 + i / columns * (size + 20), size, size});
        knob->SetMax(1000);
        // Scatters the values over 0 to 1000: 0, 317, 634, 951, then 1268 % 1001 = 267. As 317 and
        // 1001 share no factor, none comes twice on a sheet.
        knob->SetValue(i * 317 % 1001);
        knob->SetRailColor(0x37302A);
        // Runs last, so that a page can override whatever was set above.
        look(*knob, i);
    }
}

const TGalleryPage rails(L"Knob rails", [](TGalleryPanel& page) {
    // 44 is 11 rail styles in 4 variants: i % 11 picks the style and i / 11 the variant, so knob
    // 25 has style 3 and is centred. A new style means changing the count and each 11 here. The
    // look must capture nothing, as it is passed as a plain function pointer.
    StyleSheet(page, 44, 64, [](TVectorWheel& knob, int i) {
        knob.RailStyle = TVectorWheelRailStyle(i % 11);
        knob.VectorOptions = {vwFillRuler};
        if (i / 11 == 1) knob.StartAngle = knob.EndAngle = 4.712389f;
        if (i / 11 == 2) knob.SetOptions(knob.Options() + wwCentered);
        if (i / 11 == 3) knob.SetGearStyle(VWG_Cog);
        knob.SetRailRingColor(0x807060);
    });
});

const TGalleryPage gears(L"Knob gears", [](TGalleryPanel& page) {
    StyleSheet(page, 36, 64, [](TVectorWheel& knob, int i) {
        // The 1 skips gear style 0, leaving three gears with 12 textures each: knob 25 gets gear 3
        // and texture 1.
        knob.SetGearStyle(TVectorWheelGearStyle(i / 12 + 1));
        knob.GearTexture = TVectorWheelGearTexture(i % 12);
        knob.PointerStyle = VWP_LongLine;
        knob.CapSize = 0.8f;
        knob.DentSize = 0.2f;
        // As 12 is even, a texture keeps the same state under all three gears, and so they can be
        // compared.
        if (i % 2) knob.SetPressed(true);
    });
});

const TGalleryPage caps(L"Knob caps", [](TGalleryPanel& page) {
    StyleSheet(page, 46, 64, [](TVectorWheel& knob, int i) {
        knob.CapStyle = TVectorWheelCapStyle(i % 23);
        // The comma keeps both settings under the one condition: the second round of the 23 caps
        // gets a gear and has its pointer on the cap.
        if (i >= 23) knob.SetGearStyle(VWG_Smooth), knob.VectorOptions += vwPointerOnCap;
    });
});

const TGalleryPage pointers(L"Knob pointers", [](TGalleryPanel& page) {
    StyleSheet(page, 27, 64, [](TVectorWheel& knob, int i) {
        // Nine pointers in three rounds: plain, on a cog with a smaller cap, and with the disabled
        // look allowed.
        knob.PointerStyle = TVectorWheelPointerStyle(i % 9);
        knob.DentSize = 0;
        if (i / 9 == 1) knob.SetGearStyle(VWG_Cog), knob.CapSize = 0.7f;
        if (i / 9 == 2) knob.SetOptions(knob.Options() + wwShowDisabled);
    });
});

// Knobs made of pictures: a strip of discs with a mark that turns, and a ring for the mask.
TDIBmpList* Strip(TGalleryPanel& page, int frames) {
    TDIBmp strip(frames * 40, 40, 32);
    // Multiplying by 0 clears every pixel, alpha included, so that only the discs show when the
    // strip is blended.
    strip.MultiplyRect(strip.GetBoundsRect(), 0);
    for (int i = 0; i < frames; i++) {
        // Each disc sits in the middle of its 40 pixel cell. The angle falls by 5 radians from the
        // first frame to the last, 4.2 to -0.8, which takes the mark from lower left over the top
        // to lower right. Dividing by frames - 1 lets the last frame reach the end, so there must
        // be at least two frames.
        const float x = float(i) * 40 + 19.5f, angle = 4.2f - float(i) * 5 / float(frames - 1);
        strip.FillCircle(x, 19.5f, 0, 18, TPixel(0xFF606870), 1);
        // The sine is subtracted because y grows downwards. In frame 0 the mark lands near (13.6,
        // 30); at 12 from the centre with radius 3 it stays inside the disc of 18.
        strip.FillCircle(x + 12 * std::cos(angle), 19.5f - 12 * std::sin(angle), 0, 3, TPixel(0xFFFFFFFF), 1);
    }
    strip.SetILCount(frames);
    strip.DrawMode = dmAlphaBlend;
    auto* list = Create<TDIBmpList>(&page);
    list->SetGlyph(&strip);
    return list;
}

TDIBmpList* RingMask(TGalleryPanel& page) {
    TDIBmp mask(64, 64, 8);
    for (int y = 0; y < 64; y++)
        for (int x = 0; x < 64; x++) {
            // A ring about the centre of the picture, full from radius 23 to 29 and fading to
            // nothing at 22 and 30. At a distance of 22.5 the edge is 0.5, which is stored as 127.
            const float edge = 4 - std::fabs(std::hypot(float(x) - 31.5f, float(y) - 31.5f) - 26);
            // Clamped before the cast, since edge is negative over most of the picture and a byte
            // cannot hold that.
            mask.GetScanLine(y)[x] = uint8_t(std::clamp(edge, 0.f, 1.f) * 255);
        }
    auto* list = Create<TDIBmpList>(&page);
    list->SetGlyph(&mask);
    return list;
}

const TGalleryPage pictures(L"Knobs of pictures", [](TGalleryPanel& page) {
    // Both lists are made once, with the page as owner, and shared by the knobs below.
    TDIBmpList *const strip = Strip(page, 16), *const mask = RingMask(page);
    for (int i = 0; i < 8; i++) {
        TWAVWheel* knob;
        if (i < 3) {
            knob = Make<TWAVWheel>(&page, L"", {20 + i * 80, 20, 40, 40});
            knob->SetBmpList(strip);
        } else {
            auto* ring = Make<TCircleWheel>(&page, L"", {20 + (i - 3) * 100, 100, 64, 64});
            if (i != 6) ring->SetBmpList(strip);
            ring->SetMask(mask);
            ring->BmpSpinSpeed = 15;
            // Only knobs 4 and 5 get a blur, one with a positive and one with a negative value.
            ring->BlurAlpha = i == 4 ? 200 : i == 5 ? -256 : 0;
            // This ring was given no strip above, so a line is drawn in place of the picture.
            if (i == 6) ring->LineAlpha = 1, ring->LineColor = ring->LinePressedColor = 0xFFFFFF, ring->OutlineEnd = 17;
            if (i == 7) ring->SetOptions(ring->Options() + wwCentered);
            knob = ring;
        }
        // From 8000 to 60500. No range is set on this page, so the values count on the default
        // range of the wheel.
        knob->SetValue(8000 + i * 7500);
    }
});

}  // namespace
