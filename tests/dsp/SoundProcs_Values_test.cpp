/*
 * Checks conversions between knob positions, frequencies, curves and display texts, and the values
 * a renderer derives from its sample rate. A mapping is set up once with its range and bend and
 * then converts both ways, one value at a time or as a block. The texts are compared letter by
 * letter, including signs, rounding and plurals.
 */
#include "dsp/SoundProcs_Values.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/DSP_IPP.h"
#include "dsp/SoundProcs_Renderer.h"
#include "dsp/SoundProcs_Texts.h"

TEST(SoundProcs_Values, PositionsAndValuesAreInverse) {
    ASSERT_TRUE(BindIppFunctions());
    const double low = NoteToFreq(12);
    for (const double curve : {0.0, 0.2, 0.7, 1.0})
        for (const int flags : {0, TValueMapping::OffsetMode}) {
            TValueMapping mapping;
            mapping.Setup(low, 22050, curve, flags);
            // In OffsetMode position 0 stands for the low end, about 32.7 Hz here; otherwise it
            // stands for 0, whatever the bend.
            EXPECT_NEAR(mapping.ToValue(0), flags ? low : 0, 1e-9);
            EXPECT_NEAR(mapping.ToValue(1), 22050, 1e-6);
            float block[65];
            // Starting below 0 lets the value 0 at the first position count as a rise.
            double last = -1;
            for (int i = 0; i <= 64; i++) {
                const double value = mapping.ToValue(i / 64.0);
                EXPECT_GT(value, last);
                EXPECT_NEAR(mapping.FromValue(value), i / 64.0, 1e-12);
                last = value;
                block[i] = float(value / 4);
            }
            // The block is multiplied by 4 before the conversion and by 100 after it, so entry 32
            // comes out as 50.
            mapping.FromValueBlock(block, 65, 4, 100);
            for (int i = 0; i <= 64; i++) EXPECT_NEAR(block[i], i * 100 / 64.0, 1e-4);
        }
    // Fully bent, an octave is as long as any other one.
    TValueMapping axis;
    // The range spans ten octaves, 20 * 1024 = 20480.
    axis.Setup(20, 20480, 1);
    EXPECT_NEAR(axis.FromValue(20480) - axis.FromValue(10240), axis.FromValue(5120) - axis.FromValue(2560), 1e-3);
}

TEST(SoundProcs_Values, NotesAndCurves) {
    EXPECT_DOUBLE_EQ(NoteToFreq(57), 440);
    EXPECT_DOUBLE_EQ(NoteToFreq(69), 880);
    float curve[3];
    // The decay from 1 halves at each entry. The third entry is 1 - 0.25, and the result 0.125 is
    // what is left after three halvings, from which a next block can go on.
    EXPECT_FLOAT_EQ(FillExpCurve(curve, 3, 1, 0.5f), 0.125f);
    EXPECT_FLOAT_EQ(curve[2], 0.75f);
    const float x[] = {0, 1, 2, 0.5f};
    float y[4];
    BumpCurve(x, y, 4);
    EXPECT_EQ(y[0], 0);
    EXPECT_EQ(y[1], 1);
    EXPECT_EQ(y[2], 0);
    // The wave falls from the height 3 at phase 0 through 1.5 at a half to 0 at phase 1.
    PhaseToTriangle(x, y, 4, 0.5f, 3);
    EXPECT_EQ(y[0], 3);
    EXPECT_EQ(y[1], 0);
    EXPECT_EQ(y[3], 1.5f);
}

TEST(SoundProcs_Texts, ValuesReadAsInTheirTables) {
    const std::pair<String, const wchar_t*> cases[] = {
        {PanToText(0.25f), L"25% right"},
        {PanToText(-1), L"100% left"},
        {PanToText(0.004f), L"Centered"},
        {SeparationToText(-1), L"100% separated"},
        {SeparationToText(0.5f), L"50% merged"},
        {SeparationToText(0), L"Original"},
        {GainToText(0.5f), L"-6.02dB  0.50"},
        {GainToText(-2), L"6.02dB  -2.00"},
        {DBToText(-6), L"-6.00dB  0.50"},
        {PercentToText(0.333f), L"33%"},
        {SignedUnitToText(3, TIntervalUnit::Semitone, 0), L"+3 semitones"},
        {SignedUnitToText(0, TIntervalUnit::Semitone, 0), L"+0 semitone"},
        {SignedUnitToText(1.4, TIntervalUnit::Semitone, 0), L"+1 semitones"},
        {SignedUnitToText(-1, TIntervalUnit::Cent, 0), L"-1 cent"},
        {SignedUnitToText(-2, TIntervalUnit::Octave, 0), L"-2 octaves"},
        {SignedUnitToText(440, TIntervalUnit::Hertz, 1), L"+440.0 Hz"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
    EXPECT_EQ(AmpToDB(0), -INFINITY);
    EXPECT_EQ(AmpToDB(-1), -INFINITY);
}

TEST(SoundProcs_Renderer, RatesThatCannotBeLeaveTheLastOne) {
    TAudioRenderer renderer;
    EXPECT_FLOAT_EQ(renderer.GainStep, 0.001f);
    // 661.5 frames are 15 ms at 44100 Hz, after which 1% of a jump is left.
    EXPECT_FLOAT_EQ(renderer.SmoothingCoef, float(std::exp(std::log(0.01) / 661.5)));
    renderer.SetSampleRate(88200);
    EXPECT_FLOAT_EQ(renderer.GainStep, 0.0005f);
    // Neither rate may be taken over: 0 would make the inverse infinite, and -1 would turn the
    // steps around.
    renderer.SetSampleRate(0);
    renderer.SetSampleRate(-1);
    EXPECT_EQ(renderer.SampleRate, 88200);
    EXPECT_DOUBLE_EQ(renderer.InverseRate, 1 / 88200.0);
}
