/*
 * Learns the mean power spectrum of a noise and turns down the frequencies of a signal that hold
 * it. TNoiseFrames gives both sides the same windowed transform, a quarter frame apart.
 * TNoiseLearner sums the power of each bin until GetPowers turns the sums into a profile, which
 * TDenoiser takes through its settings. Signal and Spectrum are scratch space that each Analyse
 * overwrites, so users of one TNoiseFrames must not run at the same time.
 */
#include "sorrelby/Denoiser.h"

#include <algorithm>
#include <cmath>

TNoiseFrames::TNoiseFrames(double sampleRate)
    : FFT(OrderForMs(40, sampleRate)),
      Size(FFT.Size),
      Hop(Size / 4),
      Bins(Size / 2),
      Window(MakeHann(Size)),
      Signal(Size),
      Spectrum(FFT.Bins()),
      FullScale(float(Size) * float(Size) / 16 * 3 / 2) {
    // The window is applied before the transform and again after it, so its root is taken for the
    // two to multiply to a Hann window.
    for (float& value : Window) value = std::sqrt(value);
}

void TNoiseFrames::Analyse(const float* signal) {
    for (int i = 0; i < Size; ++i) Signal[i] = signal[i] * Window[i];
    FFT.Forward(Signal.data(), Spectrum.data());
}

// ---- Learning

TNoiseLearner::TNoiseLearner(TNoiseFrames& frames) : Frames(frames), History(frames.Size), Sums(frames.Bins) {}

void TNoiseLearner::Reset() {
    std::fill(Sums.begin(), Sums.end(), 0.0);
    std::fill(History.begin(), History.end(), 0.0f);
    Filled = Count = 0;
}

void TNoiseLearner::Process(const float* data, int frames) {
    while (frames > 0) {
        const int part = std::min(frames, Frames.Size - Filled);
        std::copy_n(data, part, &History[Filled]);
        data += part;
        frames -= part;
        Filled += part;
        if (Filled < Frames.Size) continue;
        Frames.Analyse(History.data());
        for (int i = 0; i < Frames.Bins; ++i) Sums[i] += std::norm(Frames.Spectrum[i]);
        ++Count;
        // Keeps the last three quarters, so each further frame needs only one hop of new sound.
        std::copy(History.begin() + Frames.Hop, History.end(), History.begin());
        Filled -= Frames.Hop;
    }
}

// A passage shorter than a frame counts as far as it goes.
bool TNoiseLearner::GetPowers(float* powers) {
    double scale = 1.0 / std::max(Count, 1);
    if (!Count) {
        double heard = 0;
        for (int i = 0; i < Filled; ++i) heard += Frames.Window[i] * Frames.Window[i];
        // Less than a hop is too little to judge by.
        if (Filled < Frames.Hop) return false;
        std::fill(History.begin() + Filled, History.end(), 0.0f);
        Frames.Analyse(History.data());
        for (int i = 0; i < Frames.Bins; ++i) Sums[i] = std::norm(Frames.Spectrum[i]);
        // Makes up for the part of the window that heard nothing: if the sound covers half of the
        // window's energy, the powers are doubled.
        scale = Frames.Size / 2 / heard;
    }
    for (int i = 0; i < Frames.Bins; ++i) powers[i] = float(Sums[i] * scale / Frames.FullScale);
    return true;
}

// ---- Cleaning

TDenoiser::TDenoiser(TNoiseFrames& frames)
    : Frames(frames),
      History(frames.Size),
      Sum(frames.Size),
      Ready(frames.Hop),
      Clean(frames.Bins + 1),
      Gains(frames.Bins + 1) {}

void TDenoiser::Reset() {
    for (std::vector<float>* const buffer : {&History, &Sum, &Ready, &Clean})
        std::fill(buffer->begin(), buffer->end(), 0.0f);
    Filled = 0;
}

void TDenoiser::Process(float* data, int frames, const TDenoiseSettings& settings) {
    const int hop = Frames.Hop;
    while (frames > 0) {
        const int part = std::min(frames, hop - Filled);
        // New sound enters the last hop of History while finished sound leaves Ready. Three hops
        // through History and one in Ready make up the latency of one full frame.
        std::copy_n(data, part, &History[Frames.Size - hop + Filled]);
        std::copy_n(&Ready[Filled], part, data);
        data += part;
        frames -= part;
        Filled += part;
        if (Filled < hop) continue;
        ProcessFrame(settings);
        // The oldest hop of Sum has now received all four frames that overlap it. Without a noise
        // profile the input itself goes out, equally late.
        std::copy_n(settings.Noise ? Sum.begin() : History.begin(), hop, Ready.begin());
        std::copy(Sum.begin() + hop, Sum.end(), Sum.begin());
        std::fill(Sum.end() - hop, Sum.end(), 0.0f);
        std::copy(History.begin() + hop, History.end(), History.begin());
        Filled = 0;
    }
}

// The signal's level against the noise is told mostly from the last frame's result (Ephraim and Malah): that follows
// the sound but not the noise's single grains, which would else be heard as chirps.
void TDenoiser::ProcessFrame(const TDenoiseSettings& settings) {
    constexpr float memory = 0.95f, lowest = 0.003f;
    const int bins = Frames.Bins;
    if (!settings.Noise) {  // ready for when it is switched on
        for (int i = 0; i < Frames.Size; ++i) Sum[i] += History[i] * Frames.Window[i] * Frames.Window[i] * 0.5f;
        return;
    }
    Frames.Analyse(History.data());
    for (int i = 0; i <= bins; ++i) {
        // The profile has no entry for half the sample rate, so the last bin borrows its
        // neighbour's. The tiny addend prevents a division by zero.
        const float noise = settings.Noise[std::min(i, bins - 1)] * settings.Threshold * Frames.FullScale + 1e-20f;
        const float level = std::min(std::norm(Frames.Spectrum[i]) / noise, 1e12f);
        // With Clean at 0 and a level of 101, signal is 5 and gain 0.83, which leaves Clean at
        // about 70. The same level in the next frame gives a signal near 72 and a gain of 0.99.
        const float signal = std::max(memory * Clean[i] + (1 - memory) * std::max(level - 1, 0.0f), lowest);
        const float gain = signal / (1 + signal);
        // Taken before the floor is applied, so Floor does not influence how later frames are
        // judged.
        Clean[i] = gain * gain * level;
        Gains[i] = std::max(gain, settings.Floor);
    }
    for (int i = 0; i <= bins; ++i) Frames.Spectrum[i] *= Gains[i];
    Frames.FFT.Inverse(Frames.Spectrum.data(), Frames.Signal.data());
    // Four overlapping Hann windows add up to 2, hence the half.
    for (int i = 0; i < Frames.Size; ++i) Sum[i] += Frames.Signal[i] * Frames.Window[i] * 0.5f;
}
