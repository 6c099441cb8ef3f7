#include "sample/WAVEnvelope.h"

#include <algorithm>

void EnvelopeFromSample(TCustomMEnvelope& envelope, const TWAVSample& sample, double attackMs, double releaseMs,
                        int options) {
    if (sample.IsEmpty()) return;
    std::vector<float> mono(std::min(sample.Length, TCustomMEnvelope::MostLevelFrames));
    TWAVMapView view;
    if (!view.ReadFrames(sample, mono.data(), 0, int(mono.size()) - 1, 1, sfFloat32)) return;
    envelope.FromSampleEnvelope(mono, sample.SampleRate, sample.Tempo, attackMs, releaseMs, options);
}
