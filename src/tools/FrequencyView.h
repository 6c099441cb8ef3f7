#pragma once
// What lies behind an equaliser's curve: the spectrum of the audio that it changes, turned on its side. Low frequencies
// are at the left, time runs downwards; notes stand on top and frequencies below.
//
//     view.Scale = axis;
//     view.Draw(first, last, width, height, metrics);   // when any of it has changed
//     view.CopyTo(bitmap);                              // at each painting
#include "dsp/SoundProcs_Values.h"
#include "editor/HQWAVScope.h"
#include "graphics/DIBmp.h"

class TMEnvEditor;

// Makes it an editor for a curve over frequencies.
void SetUpFrequencyEditor(TMEnvEditor& editor);

class TFrequencyView {
public:
    // Without the file of colours there are plain ones.
    TFrequencyView(TWAVSample& sample, const String& gradientFile);

    TValueMapping Scale;  // its Max stands for half the sample rate, unless
    bool InHz = false;    // it says what it means
    TPixel StripColor;    // behind the texts
    TPixel LabelColor{0xFF899297};
    bool HasBrightMiddle = false;  // the line in the middle: brighter than the spectrum, or in StripColor
    THQWAVScope& Spectrum() { return *FSpectrum; }
    void Tint(TColor baseColor);  // the spectrum, by a darkened colour

    void Draw(int first, int last, int width, int height, const TDispMetrics& metrics);
    void Clear() { Picture.reset(); }
    void CopyTo(TDIB& target) const;  // its top left part
    TDIB* GetPicture() const { return Picture.get(); }

    String FrequencyText(double position) const;  // "A4 / 440Hz"; positions go from 0 to 1

private:
    double HzPerUnit() const { return InHz ? 1 : Sample.SampleRate / 2 / Scale.Max; }
    void DrawSpectrum(int first, int last, int top);
    void PlaceInHz(const TDIB& spectrum, TDIB& target) const;
    void DrawLabels(int strip, const TDispMetrics& metrics);
    int FrequencyToX(double frequency) const;

    TWAVSample& Sample;
    TOwned<THQWAVScope> FSpectrum;
    std::unique_ptr<TDIBmp> Picture;
};
