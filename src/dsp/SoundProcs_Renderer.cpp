#include "dsp/SoundProcs_Renderer.h"

#include <numbers>

#include "dsp/DSP_Smoothing.h"

void TAudioRenderer::SetSampleRate(int rate) {
    if (rate <= 0) return;
    SampleRate = rate;
    InverseRate = 1.0 / rate;
    RateRatio = 44100.0 / rate;
    AngularStep = 2 * std::numbers::pi / rate;
    NyquistGuard = float(0.4999 * rate);
    GainStep = float(0.001 * RateRatio);
    GainStep10 = GainStep * 10;
    GainStep32768 = GainStep * 32768;
    SmoothingCoef = float(SmoothCoef(MsToSamples(15)));
}
