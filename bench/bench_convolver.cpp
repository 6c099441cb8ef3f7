// CPU time of the convolution engine: bench_convolver [BLOCK IMPULSE_SECONDS AUDIO_SECONDS].
// bench/compare_convolver runs it beside convolver_peer.cpp.
#include "ConvolverWork.h"
#include "core/Units.h"
#include "engine/DSP_Convolver.h"
#include "sample/WAV.h"

// Fills a stereo impulse with decaying noise, gives it to the engine and times Process block by
// block, with the result written over the input.
int main(int argc, char** argv) {
    const TConvolverWork work(argc, argv);
    const TUnitsUser units({CoreUnits()});
    TWAVSample impulse(2, sfFloat32, work.ImpulseLength, true);
    // Each value takes the next number from Noise, so swapping the loops would change the impulse.
    for (int c = 0; c < 2; ++c)
        for (int i = 0; i < work.ImpulseLength; ++i) impulse.FloatPtr(i)[c] = work.ImpulseValue(i);
    TConvolver engine;
    engine.SetImpulse(impulse);

    std::vector<float> audio(2 * size_t(work.Block));
    work.Measure(
        [&] {
            for (float& value : audio) value = Noise() * 0.25f;
        },
        [&] { engine.Process(audio.data(), audio.data(), work.Block); });
}
