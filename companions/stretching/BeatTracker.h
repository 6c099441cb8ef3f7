#pragma once
// Finds the beats of a piece of music, also where its tempo drifts.
//
// While listening, one value for every 5 ms says how much louder the spectrum became: the onset curve. From it come the
// tempo at each second, by how well the curve matches itself some beats later, and then the one chain of beats
// that meets the strongest onsets at about that tempo.
#include <array>
#include <vector>

#include "stretching/RealFFT.h"
#include "stretching/Stretching.h"
#include "stretching/Track.h"

class TBeatTracker final : public IBeatTracker {
public:
    TBeatTracker(int sampleRate, int channels);

    void Release() override { delete this; }
    void Process(const float* const* in, int32_t frames) override;
    void Finish(int32_t) override;
    int32_t HasFirstEstimate() override { return int(Curve.size()) >= FirstEstimateAfter && !IsQuiet(); }
    float FirstEstimate() override;
    void GetOnsets(const TOnsetRecord*& list, int32_t& count, int32_t&, int32_t&, int32_t&) override;
    void ComputeBeats(float minTempo, int32_t, int32_t, int32_t) override;
    int32_t BeatCount() override { return int32_t(Beats.size()); }
    int32_t FirstBarBeat(int32_t beatsPerBar) override;
    void GetBeat(TBeatRecord& beat, int32_t index) override;

private:
    static constexpr int StepsPerSecond = 200;
    static constexpr int FirstEstimateAfter = 12 * StepsPerSecond;
    static constexpr float MaxTempo = 240;

    void Restart();
    void Listen();
    void FindOnsets();
    bool IsQuiet() const;
    std::vector<float> EvenCurve() const;
    float FindLoop() const;
    std::vector<float> ScoreTempos(const std::vector<float>& curve, int middle, int reach,
                                   const std::vector<float>& tempos) const;
    std::vector<float> FollowTempo(const std::vector<float>& curve, float minTempo, float loop) const;
    std::vector<int> FollowBeats(const std::vector<float>& curve, const std::vector<float>& tempos) const;
    double NearestOnset(double frame) const;

    const int SampleRate, Channels;
    const int Hop;  // frames per step of the curves
    TRealFFT FFT;
    const std::vector<float> Window, Weights;
    std::array<TTrack, 2> Tracks;
    std::vector<float> Signal, Levels, LastLevels;
    std::vector<TBin> Spectrum;

    std::vector<float> Curve, LowCurve;  // the second of the bass alone: it tells where bars begin
    std::vector<float> Cells;            // the energy of the signal's slope, five values for each step
    std::vector<TOnsetRecord> Onsets;
    std::vector<TBeatRecord> Beats;
    bool Finished = false;
};
