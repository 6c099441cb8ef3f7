#pragma once
// The two axes of the editor's view: times and levels, their pixels, their grid and their texts.
//
// Times are counted in beats of the sample's tempo, or in half seconds when it has none; levels go from 0 to 1. Plain
// arithmetic without a window: TEditorView is one of these, and keeps the values up to date.
#include <cstdint>

#include "sample/WAV.h"

// How the values of an axis are written.
enum class TValueFormat {
    Percent,
    Number,
    Time,
    Note,
    Samples,
    Decibels,
    DoubledDecibels,
    Frequency,
    Pan,
    TimeAndPercent,
    Milliseconds,
    BarBeatTick,
};

struct TEditorAxis {
    int Kind = 0;  // 1: a grid of bars and beats; 2: the owner paints the background
    TValueFormat ValueFormat = TValueFormat::Percent;
    double GridStep = 0.0625;    // what is drawn and snapped to
    double SecondStep = 0.0625;  // what names notes
    double FineStep = 0.0625;    // the finest that the grid may become
    double GridOffset = 0;       // where it begins, for example the first downbeat
    double BarLength = 0, BeatLength = 0.25;
    int BeatSubdivision = 4, BarSubdivision = 0;
    int BeatStrength = 0, BarStrength = 0;  // of their lines, 0 to 80
    int GridFlag = 0;
    int Option = 0;
    bool Snappable = true;
};

enum TAxisIndex { axTime, axLevel };

String NoteText(int note);  // "C5" is 60; from -1200 up

class TEditorAxes {
public:
    TEditorAxis Axes[2];

    // ---- Time
    bool TempoMode = false;     // times are beats of the sample's tempo
    double DefaultTempo = 120;  // the host's, for samples without one
    double TotalTime = 2;       // length of the sample or envelope shown
    int TicksPerBeat = 96;
    int StepsPerBar = 16, StepsPerBeat = 4;  // the host's time signature

    double SamplesPerPixel = 1;
    double TimeToSamples(double time) const;    // not rounded; these two need a sample
    double SamplesToTime(double frames) const;  //

    // ---- Pixels
    double ViewStartTime = 0, TimePerPixel = 0.001, PixelsPerTime = 1000;
    int64_t ScrollOffset = 0;  // of the view's start
    double LevelViewStart = 0, LevelPerPixel = 0.001, PixelsPerLevel = 1000;
    double LevelBaseRow = 0;                     // the row of level 0
    bool SetTimeScale(double span, int pixels);  // False when it makes no sense: the old one stays
    bool SetLevelScale(double span, int rows);

    double PixelToTime(double x) const { return (double(ScrollOffset) + x) * TimePerPixel; }
    int TimeToPixel(double time) const;  // held within what a rectangle can hold
    double TimeToPixelLength(double time) const { return time * PixelsPerTime; }
    double PixelToLevel(double y) const { return (LevelBaseRow - y) * LevelPerPixel; }
    int LevelToPixel(double level) const;  // held in the same way
    double LevelToPixelLength(double level) const { return level * PixelsPerLevel; }

    // ---- Grid: the finest multiple of FineStep that divides beats and bars and isn't too narrow to be seen
    void UpdateGridSteps();
    void SetGridUnits(int divisor);  // bars and beats of the time axis, by tempo and time signature
    double SnapToAxisStep(TAxisIndex axis, double value) const;

    // ---- Texts
    bool BipolarLevels = false;  // levels read as -1 to 1
    String BarBeatTickText(double beats, bool isLength = false) const;
    String AxisText(TAxisIndex axis, double value, bool isLength) const;  // Value lies on the axis

protected:
    ~TEditorAxes() = default;
    virtual const TWAVSample* AxisSample() const = 0;             // whose rate and tempo count; null for an envelope
    virtual double SpectrumFrequency(double position) const = 0;  // 0..1 of half the sample rate
};
