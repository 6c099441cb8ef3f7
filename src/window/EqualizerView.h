#pragma once
// What lies behind the equaliser's curve: the spectrum of the impulse, low frequencies at the left, with notes on top
// and frequencies below.
#include "dsp/SoundProcs_Values.h"
#include "editor/HQWAVScope.h"
#include "graphics/DIBmp.h"

class TEqualizerView {
public:
    // The darkened base colour tints the spectrum.
    TEqualizerView(TWAVSample& impulse, const String& gradientFile, TColor baseColor);

    void Draw(int width, int height, const TDispMetrics& metrics);
    void Clear() { Picture.reset(); }
    void CopyTo(TDIB& target) const;  // its top left part

    // The texts of the curve's values and positions, both from 0 to 1.
    static String GainText(double value);
    String FrequencyText(double position) const;

private:
    void DrawLabels(int band, const TDispMetrics& metrics);
    int FrequencyToX(double frequency) const;

    TWAVSample& Impulse;
    const TValueMapping Scale;
    TOwned<THQWAVScope> Spectrum;
    std::unique_ptr<TDIBmp> Picture;
};
