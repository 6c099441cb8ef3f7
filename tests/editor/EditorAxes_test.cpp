// Times, levels, grid lines and their texts.
#include "editor/EditorAxes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

class TAxes : public TEditorAxes {
public:
    TWAVSample Sample{2, sfFloat32, 480000, true};
    bool HasSample = true;

    TAxes() {
        Sample.SampleRate = 48000;
        TotalTime = 20;
    }
    const TWAVSample* AxisSample() const override { return HasSample ? &Sample : nullptr; }
    double SpectrumFrequency(double position) const override { return position; }

    String Text(TValueFormat format, double value, TAxisIndex axis = axTime) {
        Axes[axis].ValueFormat = format;
        return AxisText(axis, value, false);
    }
};

}  // namespace

TEST(EditorAxes, TimesAreBeatsOrHalfSeconds) {
    TAxes axes;
    EXPECT_DOUBLE_EQ(axes.TimeToSamples(2), 48000);
    EXPECT_DOUBLE_EQ(axes.SamplesToTime(24000), 1);
    axes.TempoMode = true;
    axes.Sample.Tempo = 60;
    EXPECT_DOUBLE_EQ(axes.TimeToSamples(2), 96000);
    axes.Sample.Tempo = 0;
    axes.DefaultTempo = 240;
    EXPECT_DOUBLE_EQ(axes.TimeToSamples(2), 24000);
    EXPECT_DOUBLE_EQ(axes.SamplesToTime(24000), 2);
}

TEST(EditorAxes, PixelsOfLongSamplesStayExact) {
    TAxes axes;
    ASSERT_TRUE(axes.SetTimeScale(axes.SamplesToTime(100), 1600));  // 16 pixels per frame
    const double farAway = axes.SamplesToTime(2e9);
    axes.ScrollOffset = Round64(farAway * axes.PixelsPerTime);
    EXPECT_EQ(axes.TimeToPixel(farAway), 0);
    EXPECT_EQ(axes.TimeToPixel(axes.SamplesToTime(2e9 + 10)), 160);
    EXPECT_LT(axes.TimeToPixel(0), -100000000) << "far to the left, not round the corner";
    EXPECT_NEAR(axes.TimeToSamples(axes.PixelToTime(160)), 2e9 + 10, 0.01);
}

TEST(EditorAxes, AZoomThatMakesNoSenseChangesNothing) {
    TAxes axes;
    for (const double span : {0.0, -1.0, double(NAN), double(INFINITY)}) EXPECT_FALSE(axes.SetTimeScale(span, 100));
    EXPECT_FALSE(axes.SetTimeScale(1, 0));
    EXPECT_FALSE(axes.SetLevelScale(1, -1));
    EXPECT_EQ(axes.TimePerPixel, 0.001);
    EXPECT_EQ(axes.LevelPerPixel, 0.001);
}

TEST(EditorAxes, GridLinesKeepTheirDistanceAndFallOnBeats) {
    struct TCase {
        int StepsPerBar, StepsPerBeat;
        double PixelsPerBeat, GridStep;
        int BeatSubdivision;
    };
    for (const TCase& c : {TCase{16, 4, 100, 0.25, 4},
                           {16, 4, 47, 0.5, 2},
                           {16, 4, 20, 1, 1},
                           {16, 4, 5, 4, 1},
                           {16, 4, 1, 16, 1},
                           {12, 3, 24, 1, 1},
                           {12, 3, 40, 1.0 / 3, 3},
                           {4, 16, 100, 1.0 / 8, 8}}) {
        TAxes axes;
        axes.TempoMode = true;
        axes.StepsPerBar = c.StepsPerBar;
        axes.StepsPerBeat = c.StepsPerBeat;
        axes.Axes[axTime].Kind = axes.Axes[axTime].GridFlag = 1;
        axes.SetTimeScale(1, Round(c.PixelsPerBeat));
        axes.SetGridUnits(0);
        axes.UpdateGridSteps();
        EXPECT_DOUBLE_EQ(axes.Axes[axTime].GridStep, c.GridStep) << c.PixelsPerBeat;
        EXPECT_EQ(axes.Axes[axTime].BeatSubdivision, c.BeatSubdivision) << c.PixelsPerBeat;
    }
}

TEST(EditorAxes, TheGridEndsItsSearchWhateverTheZoom) {
    TAxes axes;
    for (TEditorAxis& axis : axes.Axes) axis.GridFlag = 1, axis.BeatLength = 3, axis.BarLength = 16, axis.FineStep = 1;
    for (const double pixels : {1e-300, 1e-9, 5.0, 1e12, double(NAN), double(INFINITY), 0.0, -1.0}) {
        axes.PixelsPerTime = axes.PixelsPerLevel = pixels;
        axes.UpdateGridSteps();
        EXPECT_GT(axes.Axes[axTime].GridStep, 0) << pixels;
        EXPECT_GT(axes.Axes[axLevel].GridStep, 0) << pixels;
    }
}

TEST(EditorAxes, ValuesReadAsTheUserExpects) {
    struct TCase {
        TValueFormat Format;
        double Value;
        const wchar_t* Text;
    };
    TAxes axes;
    axes.Axes[axTime].BarLength = 4;
    axes.Axes[axTime].BeatLength = 1;
    axes.TicksPerBeat = 960;
    for (const TCase& c : {TCase{TValueFormat::Percent, 0.256, L"26%"},
                           {TValueFormat::Number, 0.256, L"0.26"},
                           {TValueFormat::Samples, 2, L"48000"},
                           {TValueFormat::Decibels, 0.5, L"-6.02dB  0.50"},
                           {TValueFormat::DoubledDecibels, 0.5, L"0.00dB  1.00"},
                           {TValueFormat::Pan, 0.004, L"Centered"},
                           {TValueFormat::Pan, -0.25, L"25% left"},
                           {TValueFormat::Frequency, -1, L"DC"},
                           {TValueFormat::Frequency, 1, L"Above Nyquist"},
                           {TValueFormat::Frequency, 440 / 12000.0 - 1, L"A4 / 440Hz"},
                           {TValueFormat::Frequency, 15 / 12000.0 - 1, L"15Hz"},
                           {TValueFormat::Milliseconds, 2.5, L"1:250"},
                           {TValueFormat::BarBeatTick, 9.5, L"003:02:480"}})
        EXPECT_EQ(axes.Text(c.Format, c.Value), c.Text);
    axes.Axes[axLevel].SecondStep = 1 / 128.0;
    EXPECT_EQ(axes.Text(TValueFormat::Note, 60 / 128.0, axLevel), L"C5");
    EXPECT_EQ(axes.BarBeatTickText(-9.5, true), L"-002:01:480");
    axes.HasSample = false;
    for (const TValueFormat format :
         {TValueFormat::Samples, TValueFormat::Frequency, TValueFormat::Milliseconds, TValueFormat::BarBeatTick})
        EXPECT_EQ(axes.Text(format, 0.5), L"");
}
