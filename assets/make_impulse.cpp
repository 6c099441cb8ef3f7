// Makes "Default.wav", the impulse that every new instance starts with: a small concert hall, computed.
//
// The first reflections come from a box-shaped room, heard by two ears; behind them grows a diffuse tail, made of
// noise bands that each die away at their own pace, high ones first, with nothing in common between left and right.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <random>
#include <utility>
#include <vector>

#include "formats/WAVFiles.h"

namespace {
constexpr double Rate = 44100, Seconds = 2.4, Pi = 3.14159265358979323846, SpeedOfSound = 343;
using TChannel = std::vector<double>;

struct TPoint {
    double X, Y, Z;
};

// A pulse between two frames, spread over its neighbours so that no frequency suffers.
void AddPulse(TChannel& channel, double frame, double gain) {
    const int first = int(frame) - 15;
    for (int i = std::max(first, 0); i < first + 32 && i < int(channel.size()); ++i) {
        const double t = i - frame;
        if (std::fabs(t) >= 16) continue;
        const double sinc = std::fabs(t) < 1e-9 ? 1 : std::sin(Pi * t) / (Pi * t);
        channel[size_t(i)] += gain * sinc * (0.5 + 0.5 * std::cos(Pi * t / 16));
    }
}

// What one wall leaves of a sound: less of the high end each time.
void Dampen(TChannel& channel) {
    double low = 0;
    for (double& x : channel) x = low += 0.62 * (x - low);
}

// The direct sound's way is left out: the plug-in adds the dry signal itself.
void AddEarlyReflections(TChannel& channel, double side) {
    constexpr TPoint room{16, 24, 8.5}, source{7.1, 5.2, 1.6};
    const TPoint ear{8.6 + side * 0.45, 15.3, 1.4};
    const auto mirrored = [](double position, double size, int n) {
        return n % 2 == 0 ? n * size + position : (n + 1) * size - position;
    };
    constexpr int maxBounces = 4;
    std::array<TChannel, maxBounces + 1> byBounces;  // all sounds that have met so many walls
    byBounces.fill(TChannel(channel.size()));
    const double direct = std::hypot(source.X - ear.X, source.Y - ear.Y, source.Z - ear.Z);
    for (int x = -3; x <= 3; ++x)
        for (int y = -2; y <= 2; ++y)
            for (int z = -2; z <= 2; ++z) {
                const int bounces = std::abs(x) + std::abs(y) + std::abs(z);
                if (bounces == 0 || bounces > maxBounces) continue;
                const TPoint image{mirrored(source.X, room.X, x), mirrored(source.Y, room.Y, y),
                                   mirrored(source.Z, room.Z, z)};
                const double dx = image.X - ear.X;
                const double distance = std::hypot(dx, image.Y - ear.Y, image.Z - ear.Z);
                // The head shades what comes from the other side.
                const double shade = 1 + 0.35 * side * dx / distance;
                const double gain = std::pow(0.78, bounces) * direct / distance * shade;
                // The diffuse tail takes over gradually.
                const double time = (distance - direct) / SpeedOfSound;
                const double blend = std::clamp((0.13 - time) / 0.09, 0.0, 1.0);
                AddPulse(byBounces[size_t(bounces)], time * Rate, gain * blend * (bounces % 2 ? 1 : -1));
            }
    // From the last one down, so that each passes as many walls as it has met.
    TChannel sum(channel.size());
    for (size_t bounces = maxBounces; bounces > 0; --bounces) {
        for (size_t i = 0; i < sum.size(); ++i) sum[i] += byBounces[bounces][i];
        Dampen(sum);
    }
    for (size_t i = 0; i < sum.size(); ++i) channel[i] += sum[i];
}

// Band-passes in place: two equal second-order sections.
void BandPass(TChannel& channel, double frequency, double quality) {
    const double w = 2 * Pi * frequency / Rate, alpha = std::sin(w) / (2 * quality);
    const double b = alpha / (1 + alpha), a1 = -2 * std::cos(w) / (1 + alpha), a2 = (1 - alpha) / (1 + alpha);
    for (int pass = 0; pass < 2; ++pass) {
        double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
        for (double& x : channel) {
            const double y = b * (x - x2) - a1 * y1 - a2 * y2;
            x2 = std::exchange(x1, x);
            y2 = std::exchange(y1, y);
            x = y;
        }
    }
}

void AddTail(TChannel& channel, unsigned seed) {
    struct TBand {
        double Frequency, Decay, Gain;  // Decay: seconds to -60 dB
    };
    static constexpr TBand bands[] = {{63, 1.9, 0.7},    {125, 1.95, 0.9},  {250, 1.8, 1},
                                      {500, 1.65, 1},    {1000, 1.5, 1},    {2000, 1.25, 0.9},
                                      {4000, 1.05, 0.9}, {8000, 0.8, 0.75}, {14000, 0.55, 0.6}};
    std::mt19937 random(seed);
    std::normal_distribution<double> noise;
    for (const TBand& band : bands) {
        TChannel part(channel.size());
        for (double& x : part) x = noise(random);
        BandPass(part, band.Frequency, 1.1);
        const double level = band.Gain * 0.03 * std::pow(band.Frequency / 1000, -0.3);
        for (size_t i = 0; i < part.size(); ++i) {
            const double t = double(i) / Rate;
            const double rise = t < 0.012 ? 0 : 1 - std::exp(-(t - 0.012) / 0.03);
            channel[i] += part[i] * level * rise * std::exp(-6.908 * t / band.Decay);
        }
    }
}
}  // namespace

int main() {
    if (ParamCount() != 1) {
        std::fprintf(stderr, "make_impulse FILE\n");
        return 2;
    }
    std::array<TChannel, 2> channels;
    for (int c = 0; c < 2; ++c) {
        channels[size_t(c)].resize(size_t(Rate * Seconds));
        AddEarlyReflections(channels[size_t(c)], c ? 1 : -1);
        AddTail(channels[size_t(c)], c ? 77 : 11);
    }
    double peak = 0;
    for (const TChannel& channel : channels)
        for (const double x : channel) peak = std::max(peak, std::fabs(x));

    const int length = int(channels[0].size()), fade = int(Rate * 0.1);
    TWAVSample sample(2, sfFloat32, length, false);
    for (int i = 0; i < length; ++i)
        for (int c = 0; c < 2; ++c) {
            const double end = std::min(1.0, double(length - 1 - i) / fade);
            sample.SetSample(i, c, float(channels[size_t(c)][size_t(i)] / peak * 0.9 * end));
        }
    sample.Title = L"Small hall";
    sample.ConvertFormat(2, sfInt16);
    try {
        SaveWAVFile(sample, ParamStr(1));
    } catch (const Exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
