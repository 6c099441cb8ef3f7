// Which impulses keep their level: everything that a room, a box or a spring may sound like.
#include "plugin/ToneBound.h"

#include <functional>
#include <numbers>

#include "host/PlugSounds.h"

static float BoundOf(const TFrames& frames, double rate) {
    TWAVSample sample(2, sfFloat32, int(frames.size() / 2), false);
    std::memcpy(sample.FloatPtr(), frames.data(), frames.size() * 4);
    sample.SampleRate = sample.StoredRate = rate;
    return ToneBoundGain(sample, 1e-3);  // far below any answer
}

static double Sine(double frequency, double seconds) {
    return std::sin(2 * std::numbers::pi * frequency * seconds);
}

TEST(ToneBound, HallsKeepTheirLevelExactlyAndTonesDoNot) {
    for (const double rate : {44100.0, 96000.0}) {
        // Noise of so many seconds, twice low-passed.
        const auto hall = [&](double seconds, double cutoff) {
            TFrames frames = Noise(int(seconds * rate), 1, 5 / (seconds * rate));
            const auto step = float(1 - std::exp(-2 * std::numbers::pi * cutoff / rate));
            for (int turn = 0; turn < 2; ++turn)
                for (size_t i = 2; i < frames.size(); ++i)
                    frames[i] = frames[i - 2] + step * (frames[i] - frames[i - 2]);
            return frames;
        };
        const auto sound = [&](double seconds, const std::function<double(double)>& value) {
            TFrames frames(2 * size_t(seconds * rate));
            for (size_t i = 0; i < frames.size(); ++i) frames[i] = float(value(double(i / 2) / rate));
            return frames;
        };
        const auto cabinet = [](double t) {
            return std::exp(-900 * t) * Sine(2400, t) + 0.4 * std::exp(-300 * t) * Sine(130, t);
        };
        const auto room = [](double t) {  // twenty resonances
            double sum = 0;
            for (int i = 1; i <= 20; ++i) sum += std::exp(-7 * t) * Sine(55 * std::pow(i, 0.9), t + i);
            return sum;
        };
        const auto chord = [](double t) { return Sine(220, t) + Sine(277.18, t) + Sine(329.63, t) + Sine(440, t); };
        TFrames hum = hall(8, 20000);
        for (size_t i = 0; i < hum.size(); ++i) hum[i] += float(0.01 * Sine(50, double(i / 2) / rate));
        TFrames click(2 * 1000);
        click[20] = click[21] = 1;

        EXPECT_EQ(BoundOf(click, rate), 1);
        EXPECT_EQ(BoundOf(hall(0.3, 20000), rate), 1);
        EXPECT_EQ(BoundOf(hall(3, 200), rate), 1) << "a very dark one";
        EXPECT_EQ(BoundOf(hall(10, 2000), rate), 1);
        EXPECT_EQ(BoundOf(hum, rate), 1) << "a hall with hum below it";
        EXPECT_EQ(BoundOf(sound(0.2, cabinet), rate), 1);
        EXPECT_EQ(BoundOf(sound(1, room), rate), 1);
        EXPECT_EQ(BoundOf(TFrames(200), rate), 1) << "silence";

        EXPECT_LT(BoundOf(sound(1, chord), rate), 1e-5);
        EXPECT_LT(BoundOf(sound(10, chord), rate), 1e-6);
        // A struck chord, too.
        EXPECT_LT(BoundOf(sound(4, [&](double t) { return chord(t) * std::exp(-t); }), rate), 1e-5);
    }
}
