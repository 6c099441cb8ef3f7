// Makes the dry sound that the demonstration plays through the reverb: plucked strings and a few claps.
#include <cmath>
#include <cstdio>
#include <random>
#include <vector>

#include "formats/WAVFiles.h"

namespace {
constexpr int Rate = 44100;
// Shared by all sounds and seeded with a constant: each run gives the same file, but another pluck
// or clap changes the noise of those after it.
std::mt19937 randomBits(3);

double Noise() {
    return std::uniform_real_distribution<double>(-1, 1)(randomBits);
}

// A string: a short noise that runs round a loop and loses its edge with every turn.
void Pluck(TWAVSample& sample, double time, double frequency, double gain, double pan) {
    // The length of the loop sets the pitch, to the nearest whole sample: 440 Hz gives 100.
    std::vector<double> loop(size_t(std::lround(Rate / frequency)));
    for (double& x : loop) x = Noise();
    const int start = int(time * Rate), length = std::min(int(1.6 * Rate), sample.Length - start);
    double previous = 0;
    for (int i = 0; i < length; ++i) {
        double& x = loop[size_t(i) % loop.size()];
        // Averages with the value just written, which dulls the tone. At 0.5 a constant level
        // would last for ever; 0.4985 keeps about 0.994 of it each turn.
        x = 0.4985 * (x + previous);
        previous = x;
        // Added, not stored, since a string rings for up to 1.6 seconds and the next starts after
        // 0.3.
        float* frame = sample.FloatPtr(start + i);
        frame[0] += float(x * gain * (1 - pan));
        frame[1] += float(x * gain * pan);
    }
}

void Clap(TWAVSample& sample, double time, double gain) {
    const int start = int(time * Rate);
    double low = 0;
    for (int i = 0; i < Rate / 12 && start + i < sample.Length; ++i) {
        const double x = Noise();
        low += 0.25 * (x - low);
        // Taking away the smoothed noise leaves the bright part. After the 3675 frames it has
        // faded to about a thousandth.
        const double value = (x - low) * gain * std::exp(-i / (0.012 * Rate));
        for (int c = 0; c < 2; ++c) sample.FloatPtr(start + i)[c] += float(value);
    }
}
}  // namespace

int main() {
    if (ParamCount() != 1) {
        std::fprintf(stderr, "make_demo FILE\n");
        return 2;
    }
    TWAVSample sample(2, sfFloat32, Rate * 7, true);
    static constexpr int melody[] = {57, 64, 69, 72, 71, 64, 67, 69, 53, 60, 65, 69, 67, 60, 64, 65};
    // Note 69 is 440 Hz and twelve steps make an octave, so 57 is 220 Hz.
    for (int i = 0; i < 16; ++i)
        Pluck(sample, 0.3 * i, 440 * std::exp2((melody[i] - 69) / 12.0), 0.35, i % 2 ? 0.65 : 0.35);
    Clap(sample, 4.95, 0.6);
    Clap(sample, 5.4, 0.6);
    Clap(sample, 5.55, 0.5);
    try {
        SaveWAVFile(sample, ParamStr(1));
    } catch (const Exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
