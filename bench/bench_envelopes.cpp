// Reading curves, decimation, and the level detectors.
#include <cmath>
#include <cstdio>
#include <random>

#include "dsp/DSP_Lookahead.h"
#include "dsp/DSP_MEnvelopeKinds.h"
#include "Measuring.h"

// Three measurements over 4 million frames each: reading curves of every shape, thinning out long
// envelopes, and following the level of noise. The curves and the detectors write into the same
// values, whose contents nobody reads. Nothing is repeated for a best time; the number of frames
// has to even out disturbances.
int main() {
    constexpr int frames = 1 << 22;
    std::vector<float> values(frames);

    std::printf("Reading a curve, ns per frame: as a block / one by one\n");
    // The place in this list is the number that goes into Shape, so the order matters, and the 13
    // in the loop must match its length.
    const char* const shapes[] = {"single curve", "double curve", "hold",         "stairs",     "smooth stairs",
                                  "pulse",        "wave",         "sixth power",  "double 6th", "half sine",
                                  "smooth",       "hyperbolic",   "double hyper."};
    for (int shape = 0; shape < 13; ++shape) {
        const auto map = CreateEnvelope<TMMap>();
        map->SetConstant(0);
        map->InsertPoint(0.5, 1, 0);
        for (TMEnvPoint& point : map->Points) {
            point.Shape = uint8_t(shape);
            point.Tension = -0.5f;
        }
        // Comes after the last change to the points and before the first scan.
        map->Prepare();
        TMEnvPlayState state;
        // So that all frames together cover the curve from 0 to 1 exactly once.
        const double step = 1.0 / frames;
        map->StartScan(state);
        const double block = BestSeconds(1, [&] { map->AdvanceScan(state, step, values); });
        // The block has moved the state to the end of the curve, so the second way of reading
        // starts afresh.
        map->StartScan(state);
        const double single = BestSeconds(1, [&] {
            for (float& value : values) {
                map->AdvanceScan(state, step);
                value = float(state.Value);
            }
        });
        std::printf("  %-14s %5.1f / %5.1f\n", shapes[shape], block / frames * 1e9, single / frames * 1e9);
    }

    std::mt19937 random(1);
    std::uniform_real_distribution<float> noise(-1, 1);
    const struct {
        const char* Name;
        // To be compared with the tolerance, 1/512 or about 0.002: slight noise stays below it,
        // strong noise is some fifty times larger.
        float Noise;
    } curves[] = {{"a slow sine", 0}, {"with slight noise", 0.0015f}, {"with strong noise", 0.1f}};
    std::printf("Decimating %d points with tolerance 1/512\n", frames);
    for (const auto& curve : curves) {
        const auto envelope = CreateEnvelope<TMEnvelope>();
        // The sine makes about 67 waves between 0.1 and 0.9, so even the strongest noise keeps the
        // values within 0 to 1.
        for (int i = 1; i < frames; ++i)
            envelope->AddPoint(0.00005, float(0.5 + 0.4 * std::sin(i * 0.0001) + curve.Noise * noise(random)), 0);
        // Only one round, because Decimate removes points from the envelope itself and a second
        // would find the work done.
        const double seconds = BestSeconds(1, [&] { envelope->Decimate(1.0f / 512); });
        std::printf("  %-18s %.2f s, %d left\n", curve.Name, seconds, envelope->Count());
    }

    std::printf("Level detectors, ns per frame: peak / RMS\n");
    std::vector<float> signal(frames);
    for (float& x : signal) x = noise(random);
    // Times that hardly change from 64 to 441000 show that the cost does not grow with the window.
    // Even the longest fits into the signal more than nine times.
    for (int length : {64, 441, 4410, 44100, 441000}) {
        TPeakLookahead peak;
        TRMSLookahead rms;
        peak.SetLength(length);
        rms.SetLength(length);
        const double peakTime = BestSeconds(1, [&] { peak.Process(signal.data(), values.data(), frames); });
        const double rmsTime = BestSeconds(1, [&] { rms.Process(signal.data(), values.data(), frames); });
        std::printf("  window %-7d %.1f / %.1f\n", length, peakTime / frames * 1e9, rmsTime / frames * 1e9);
    }
}
