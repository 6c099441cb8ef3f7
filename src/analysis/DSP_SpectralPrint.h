#pragma once
// Tells kicks, snares and hi-hats apart by the loudness of four frequency bands.
#include <array>

#include "dsp/DSP_FiltersEx.h"
#include "sample/WAV.h"

class TSpectralPrint {
public:
    TSpectralPrint();
    void Analyze(TWAVSample& sample, int first, int last);  // the sample stays as it is
    const char* Classify() const;                           // of what was analysed last

    // The levels of the bands, weighted: up to 120 Hz, 1 kHz, 2 kHz and 14 kHz.
    std::array<float, 4> Energies = {};

private:
    std::array<std::array<TBiquad, 4>, 4> Filters;  // two high-passes and two low-passes for each band
};
