#pragma once
// The curves that a user draws over a sample: pan, volume, stereo separation and scratch position, each spanning the
// whole sample. The first three shape the sound.
#include <array>
#include <memory>
#include <vector>

#include "dsp/DSP_MEnvelopeKinds.h"
#include "dsp/DSP_Mixing.h"
#include "sample/WAV.h"

// A curve that lies at 0.5 when nothing is drawn.
class TVolMap : public TMMap {
public:
    double DefaultValue() const override { return 0.5; }

protected:
    std::unique_ptr<TCustomMEnvelope> NewInstance() const override { return std::make_unique<TVolMap>(); }
};

using TEditVolStates = std::array<TMEnvPlayState, 3>;

class TEditVol {
public:
    static constexpr int NumMaps = 4;

    bool HasMaps() const { return !Maps.empty(); }
    void CreateMaps(double length);  // keeps existing ones
    void ResetMaps(double length, int mask);
    void FreeMaps() { Maps.clear(); }
    TVolMap& Map(int index) { return *Maps[size_t(index)]; }

    // 2: the masked curves are untouched; 1: they have extra points but change nothing; 0: they do something.
    int NeutralState(int mask) const;
    void Assign(const TEditVol& other);

    // Walks the three curves that shape the sound.
    void SetPoints(TEditVolStates& states) const;
    // The gains at the point that the walk has reached after another Step of time.
    TStereoMatrix Advance(TEditVolStates& states, double step) const;
    void ApplyToSample(TWAVSample& sample) const { ApplyToSample(sample, 0, sample.Length); }
    // The sample is a part, from frame First on, of what the curves span.
    void ApplyToSample(TWAVSample& sample, int first, int spanFrames) const;

private:
    std::vector<std::unique_ptr<TVolMap>> Maps;
};
