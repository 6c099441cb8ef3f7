#pragma once
// The engine behind both kinds of stretcher.
//
// The phase vocoder stretches the input, without its attacks, by stretch * pitch; the attacks are put back in where
// they belong; reading the result at the speed Pitch gives the output. What sounds with an attack isn't all cut out
// with it, so near attacks the vocoder reads the input at its own speed. In between it catches up.
//
// A single voice whose pitch glides has a vocoder with shorter frames to itself. It follows two long frames behind,
// where the output of the other is complete, so that it can take over a tone that sounds.
#include <array>

#include "stretching/AttackSplitter.h"
#include "stretching/PhaseVocoder.h"
#include "stretching/SincReader.h"
#include "stretching/Stretching.h"
#include "stretching/VoiceSplitter.h"

class TStretcher {
public:
    struct TCharacter {
        double FrameMs;
        float AttackSensitivity;  // 0: attacks are stretched like all else
        double LongestAttackMs;
    };
    TStretcher(int blockSize, int channels, double sampleRate, const TCharacter& character);
    void Restart();
    void SetFactors(float stretch, float& pitch);
    void SetFormantFactor(float factor);
    void SetFormantOrder(int order);
    int InputFramesNeeded() const;
    void Process(const float* const* in, int frames, float* const* out);
    int Drain(float* const* out);

private:
    // An input frame and the frame of the stretched signal at which it is heard.
    struct TPlace {
        int64_t Input, Stretched;
    };
    double Acceleration() const;
    TPlace PlaceAfter(TPlace place) const;
    int64_t StretchedNeeded() const;
    int64_t NearAttacks(int64_t input, bool& attack) const;
    void Render(float* const* out);
    void PlaceAttacks();
    void SplitVoice();
    void AddVoice(TPlace from, TPlace to);
    // Frames that suit a voice as they are: then all of the signal is stretched like one.
    bool IsShort() const { return Vocoder.Size() <= VoiceVocoder.Size(); }
    // Behind the part of the stretched signal that is complete after a frame with its middle here.
    int64_t EndAfter(int64_t stretched) const { return stretched - Vocoder.Hop() - 2 * VoiceVocoder.Hop(); }
    int LookAhead() const { return Vocoder.Size() / 2 + 2 * AttackReach + Splitter.Delay() + Voice.Delay(); }

    const int BlockSize, Channels;
    const double SampleRate;
    const int AttackReach;  // how far from an attack the speed may differ
    TAttackSplitter Splitter;
    TPhaseVocoder Vocoder;
    TVoiceSplitter Voice;
    TPhaseVocoder VoiceVocoder;
    TSincReader Reader;
    double Stretch = 1, Pitch = 1;
    float FormantFactor = 1;
    int FormantOrder = 128;

    size_t PlacedAttacks = 0;      // of those that the splitter holds
    int64_t Received = 0;          // input frames, without the silence behind their end
    int64_t SoundEnd = 0;          // behind the last of them that isn't silent
    double Heard = 0;              // how many of them the output has used up
    double Position = 0;           // in the stretched signal
    std::array<double, 3> Speeds;  // in the last blocks: input frames for each stretched one
    // The middles of the vocoder's last frame and the two before.
    TPlace Last = {}, Before = {}, First = {};
    std::array<TTrack, 2> Stretched;
};
