#include "analysis/DSP_SpectralPrint.h"

#include <cmath>

#include "analysis/AnalysisCopy.h"
#include "dsp/SoundProcs_Renderer.h"

static constexpr struct {
    double Low, High;  // Hz
    float Gain;
    const char* Name;
} Bands[] = {
    {30, 120, 1, "Kick"},
    {160, 1000, 1.25f, "Snare"},
    {1000, 2000, 1, "Perc"},
    {2000, 14000, 2, "HiHat"},
};

TSpectralPrint::TSpectralPrint() {
    const TAudioRenderer renderer(AnalysisRate);
    constexpr double bandwidths[] = {0.356510361215121, 0.943792598854838};  // together a maximally flat filter
    for (size_t band = 0; band < Filters.size(); ++band)
        for (size_t stage = 0; stage < 4; ++stage) {
            const bool high = stage < 2;
            const double w0 = (high ? Bands[band].Low : Bands[band].High) * renderer.AngularStep;
            TBiquad& filter = Filters[band][stage];
            filter.Type = high ? TBiquadType::HighPass : TBiquadType::LowPass;
            filter.Setup(0, std::sin(w0) * bandwidths[stage % 2], std::sin(w0), std::cos(w0));
        }
}

void TSpectralPrint::Analyze(TWAVSample& sample, int first, int last) {
    Energies = {};
    if (!sample.ClipRange(first, last)) return;
    TWAVSample hit(sample.Channels, sample.Format, 0, false);
    hit.SampleRate = sample.SampleRate;
    int start = 0, end = last - first;
    hit.PasteFrom(sample, first, start, end, TPasteMode::Insert, false);
    PrepareForAnalysis(hit);
    if (hit.IsEmpty()) return;
    hit.Fade(0, std::min(Round(hit.MsToFrames(5)), hit.Length) - 1, 0, 1, fsRaisedCosine, 0);

    TWAVSample filtered(1, sfFloat32, hit.Length, false);
    for (size_t band = 0; band < Filters.size(); ++band) {
        const float* source = hit.FloatPtr();
        for (const TBiquad& filter : Filters[band]) {
            TBiquadState state;
            filter.Process(state, source, filtered.FloatPtr(), hit.Length);
            source = filtered.FloatPtr();
        }
        Energies[band] = filtered.GetRMS(0, filtered.Length - 1) * Bands[band].Gain;
    }
}

const char* TSpectralPrint::Classify() const {
    size_t winner = 0;
    float most = 0;
    for (size_t band = 0; band < Energies.size(); ++band)
        if (Energies[band] > most && (band > 0 || Energies[band] >= 0.05f)) most = Energies[band], winner = band;
    return Bands[winner].Name;
}
