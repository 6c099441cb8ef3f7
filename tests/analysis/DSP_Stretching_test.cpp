#include "analysis/DSP_Stretching.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <complex>

#include "analysis/Signals.h"

static std::vector<float> Stretch(const std::vector<float>& input, double time, double pitch, int mode = smE3Generic,
                                  double formant = 1) {
    TTimeStretcher stretcher;
    EXPECT_TRUE(stretcher.Init(256, 1, Rate, mode));
    stretcher.SetFormant(formant, 128);
    std::vector<float> output(size_t(std::lrint(double(input.size()) * time)), NAN);
    stretcher.StretchBlock(input.data(), output.data(), int(input.size()), int(output.size()), pitch, 1, true);
    return output;
}

static float Peak(std::span<const float> signal) {
    const auto [low, high] = std::ranges::minmax_element(signal);
    return std::max(-*low, *high);
}

// The level of one frequency in the middle of a signal, through a window with side lobes below -90 dB.
static double LevelAt(const std::vector<float>& signal, double frequency) {
    constexpr int size = 16384;
    const float* source = &signal[(signal.size() - size) / 2];
    std::complex<double> sum;
    for (int i = 0; i < size; ++i) {
        const double t = 2 * std::numbers::pi * i / size;
        const double window = 0.35875 - 0.48829 * std::cos(t) + 0.14128 * std::cos(2 * t) - 0.01168 * std::cos(3 * t);
        sum += source[i] * window * std::polar(1.0, -2 * std::numbers::pi * frequency * i / Rate);
    }
    return 20 * std::log10(std::abs(sum) * 2 / 0.35875 / size + 1e-12);
}

// The power of all but one tone, compared to that tone, in the middle half of a signal.
static double LevelBesideTone(const std::vector<float>& signal, double frequency) {
    const std::span middle = std::span(signal).subspan(signal.size() / 4, signal.size() / 2);
    double ss = 0, sc = 0, cc = 0, xs = 0, xc = 0, xx = 0;
    for (size_t i = 0; i < middle.size(); ++i) {
        const double angle = 2 * std::numbers::pi * frequency * double(i) / Rate;
        const double s = std::sin(angle), c = std::cos(angle), x = middle[i];
        ss += s * s, sc += s * c, cc += c * c, xs += x * s, xc += x * c, xx += x * x;
    }
    const double det = ss * cc - sc * sc, a = (xs * cc - xc * sc) / det, b = (xc * ss - xs * sc) / det;
    const double tone = a * xs + b * xc;
    return 10 * std::log10((xx - tone) / tone + 1e-12);
}

TEST(TimeStretcher, TonesStayClean) {
    std::vector<float> tone(88200);
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = float(0.5 * Sine(440, double(i) / Rate));
    for (const int mode : {smE3Generic, smE3Mono, smE2Generic, smE2Transient, smE2Speech})
        for (const auto& [time, pitch] : {std::pair(2.0, 1.5), {1.0, 1.0}, {0.5, 0.75}, {4.0, 1.0}}) {
            const std::vector<float> output = Stretch(tone, time, pitch, mode);
            EXPECT_NEAR(LevelAt(output, 440 * pitch), -6, 0.3);
            EXPECT_LT(LevelBesideTone(output, 440 * pitch), -50) << "time " << time << ", pitch " << pitch;
        }
}

// Also when a steady tone only begins to glide after a while.
TEST(TimeStretcher, GlidingTonesKeepTheirLevel) {
    constexpr double seconds = 3;
    const std::function<double(double)> pitches[] = {
        [](double t) { return 0.5 * Sine(5.5, t); },
        [](double t) { return t < 1.2 ? 0 : 0.5 * Sine(5.5, t - 1.2); },
        [](double t) { return -14 + 40 * t / seconds; },
    };
    for (const auto& pitch : pitches)
        for (const double time : {0.7, 2.0}) {
            std::vector<float> tone(size_t(seconds * Rate));
            double phase = 0;
            for (size_t i = 0; i < tone.size(); ++i) {
                phase += 440 * std::exp2(pitch(double(i) / Rate) / 12) / Rate;
                tone[i] = float(0.5 * Sine(1, phase));
            }
            const std::vector<float> output = Stretch(tone, time, 1);
            constexpr size_t piece = 441;
            for (size_t first = output.size() / 8; first < output.size() * 7 / 8; first += piece) {
                float peak = 0;
                for (size_t i = first; i < first + piece; ++i) peak = std::max(peak, std::abs(output[i]));
                ASSERT_NEAR(peak, 0.5, 0.03) << "at " << double(first) / Rate << " s, time " << time;
            }
        }
}

// From 100 to 8000 Hz in two seconds, at an even pace in Hz or in octaves.
TEST(TimeStretcher, FastSweepsKeepTheirLevel) {
    constexpr double seconds = 2, low = 100, high = 8000;
    for (const bool octaves : {false, true}) {
        std::vector<float> sweep(size_t(seconds * Rate));
        double phase = 0;
        for (size_t i = 0; i < sweep.size(); ++i) {
            const double part = double(i) / double(sweep.size());
            phase += (octaves ? low * std::pow(high / low, part) : low + (high - low) * part) / Rate;
            sweep[i] = float(0.5 * Sine(1, phase));
        }
        for (const int mode : {smE3Generic, smE3Mono, smE2Mono, smE2Speech})
            for (const double time : {0.6, 1.5}) {
                const std::vector<float> output = Stretch(sweep, time, 1, mode);
                constexpr size_t piece = 441;
                for (size_t first = output.size() / 8; first < output.size() * 7 / 8; first += piece) {
                    double power = 0;
                    for (size_t i = first; i < first + piece; ++i) power += output[i] * output[i];
                    ASSERT_NEAR(std::sqrt(2 * power / piece), 0.5, 0.05)
                        << "at " << double(first) / Rate << " s, time " << time << ", mode " << mode
                        << (octaves ? ", octaves" : ", Hz");
                }
            }
    }
}

// Near consonants the sound passes at its own speed, which leaves little time for what lies between them.
TEST(TimeStretcher, ShortVowelsAreHeardWhenAVoiceBecomesShorter) {
    TWAVSample voice(1, sfFloat32, 4 * 44100, true);
    AddClicks(voice, 300);
    for (double t = 0.2; t < 3.9; t += 0.2)
        AddSound(voice, t - 0.06, 0.12,
                 [](double s) { return std::pow(Sine(1 / 0.24, s), 2) * (0.3 * Sine(200, s) + 0.2 * Sine(600, s)); });
    const std::vector<float> input(voice.FloatPtr(), voice.FloatPtr(voice.Length));
    for (const int mode : {smE3Generic, smE2Generic, smE2Transient, smE2Speech}) {
        const std::vector<float> output = Stretch(input, 0.5, 1, mode);
        float sum = 0;
        for (int vowel = 1; vowel <= 18; ++vowel) {
            const float* const middle = &output[size_t(vowel * 0.1 * Rate)];
            sum += *std::max_element(middle - 1000, middle + 1000);
        }
        EXPECT_GT(sum / 18, 0.25f) << "mode " << mode;
    }
}

TEST(TimeStretcher, NoDrumIsHeardBeforeItsAttackWhenALoopBecomesShorter) {
    for (const auto& [apart, most] : {std::pair(0.33, 0.07f), {0.5, 0.03f}}) {
        TWAVSample drums(1, sfFloat32, 4 * 44100, true);
        for (double t = 0.5; t < 3.9; t += apart) AddSnare(drums, t);
        const std::vector<float> output = Stretch({drums.FloatPtr(), drums.FloatPtr(drums.Length)}, 0.5, 1);
        for (double t = 0.5; t < 3.4; t += apart) {
            const float* const hit = &output[size_t(t / 2 * Rate)];
            EXPECT_LT(Peak({hit - 2000, hit - 200}), most * Peak({hit, hit + 1000}))
                << "at " << t << " s, apart " << apart;
        }
    }
}

TEST(TimeStretcher, NoiseKeepsItsLevel) {
    std::mt19937 random(1);
    std::vector<float> noise(88200);
    for (float& x : noise) x = std::uniform_real_distribution(-0.3f, 0.3f)(random);
    for (const double time : {0.5, 0.8, 2.0, 4.0}) {
        const std::vector<float> output = Stretch(noise, time, 1);
        double power = 0;
        for (const float x : output) power += x * x;
        EXPECT_NEAR(10 * std::log10(power / double(output.size()) / 0.03), 0, 0.5) << "time " << time;
    }
}

// How many milliseconds after this moment a hit comes: the loudest jump from one millisecond to the next.
static int HitNear(const std::vector<float>& signal, double seconds) {
    const auto level = [&](int ms) {
        const int first = int((seconds * 1000 + ms) * Rate / 1000);
        float peak = 0;
        for (int i = 0; i < 44; ++i) peak = std::max(peak, std::abs(signal[size_t(first + i)]));
        return peak;
    };
    int found = -40;
    for (int ms = -40; ms < 40; ++ms)
        if (level(ms) - level(ms - 1) > level(found) - level(found - 1)) found = ms;
    return found;
}

TEST(TimeStretcher, AttacksStaySharpAndInTime) {
    TWAVSample drums(1, sfFloat32, 4 * 44100, true);
    std::vector<double> hits;
    for (double t = 0.2; t < 3.7; t += 0.25) hits.push_back(t);
    for (size_t i = 0; i < hits.size(); ++i) (i % 2 ? AddSnare : AddKick)(drums, hits[i]);
    const std::vector<float> input(drums.FloatPtr(), drums.FloatPtr(drums.Length));
    for (const double time : {0.7, 1.0, 2.0, 3.5})
        for (const double pitch : {1.0, 1.3}) {
            const std::vector<float> output = Stretch(input, time, pitch);
            for (const double hit : hits) {
                const int found = HitNear(output, hit * time);
                EXPECT_LE(std::abs(found), 2) << "hit at " << hit << " s, time " << time << ", pitch " << pitch;
            }
        }
}

// Near a hit, the sound passes at its own speed. What isn't that near must be heard when it is due.
TEST(TimeStretcher, SoftNotesBetweenHitsStayInTime) {
    TWAVSample song(1, sfFloat32, 5 * 44100, true);
    std::vector<double> notes;
    AddClicks(song, 60 / 0.7);
    for (double hit = 0.8; hit < 4; hit += 0.7)
        for (const double note : {hit - 0.2, hit + 0.2}) {
            notes.push_back(note);
            AddSound(song, note - 0.06, 0.12,
                     [](double t) { return 0.3 * std::pow(Sine(1 / 0.24, t), 2) * Sine(440, t); });
        }
    for (const auto& [time, pitch] : {std::pair(2.0, 1.0), {1.0, 2.0}}) {
        const std::vector<float> output = Stretch({song.FloatPtr(), song.FloatPtr(song.Length)}, time, pitch);
        for (const double note : notes) {
            double power = 0, late = 0;
            for (int i = -6000; i < 6000; ++i) {
                const double x = output[size_t(note * time * Rate + i)];
                power += x * x;
                late += x * x * i / Rate;
            }
            EXPECT_NEAR(late / power, 0, 0.005) << "at " << note << " s, time " << time << ", pitch " << pitch;
        }
    }
}

TEST(TimeStretcher, AttacksStayInTimeWhileTheStretchChanges) {
    constexpr int block = 256;
    TWAVSample drums(1, sfFloat32, 6 * 44100, true), factors(1, sfFloat32, 5 * 44100 / block, true);
    std::vector<double> due;
    double read = 0, hit = 0.3;  // seconds of the input
    for (int i = 0; i < factors.Length; ++i) {
        const double factor = std::exp2(Sine(0.5, i * block / Rate)), step = block / Rate / factor;
        factors.SetSample(i, 0, float(factor));
        for (; hit < read + step; hit += 0.25) {
            (due.size() % 2 ? AddSnare : AddKick)(drums, hit);
            due.push_back(i * block / Rate + (hit - read) * factor);
        }
        read += step;
    }
    TTimeStretcher stretcher;
    ASSERT_TRUE(stretcher.Init(block, 1, Rate, smE3Generic));
    stretcher.FactorSample = &factors;
    std::vector<float> output(size_t(factors.Length) * block);
    stretcher.StretchBlock(drums.FloatPtr(), output.data(), drums.Length, int(output.size()), 1, 1, true);
    due.pop_back();  // it may lie at the very end
    for (const double moment : due) EXPECT_LE(std::abs(HitNear(output, moment)), 2) << "hit at " << moment << " s";
}

TEST(TimeStretcher, FormantsStayWhenAsked) {
    // A buzz of 110 Hz whose harmonics are strongest at 1200 Hz.
    std::vector<float> voice(66150);
    for (size_t i = 0; i < voice.size(); ++i)
        for (int h = 1; h < 30; ++h)
            voice[i] += float(0.1 * std::exp(-std::pow((110 * h - 1200) / 300.0, 2)) * Sine(110 * h, double(i) / Rate));
    const auto strongest = [](const std::vector<float>& signal) {
        double sum = 0, weight = 0;
        for (int h = 1; h < 20; ++h) {
            const double power = std::pow(10, LevelAt(signal, 165 * h) / 10);
            sum += power * 165 * h, weight += power;
        }
        return sum / weight;
    };
    EXPECT_NEAR(strongest(Stretch(voice, 1, 1.5)), 1800, 60);
    EXPECT_NEAR(strongest(Stretch(voice, 1, 1.5, smE3Generic, 1.5)), 1200, 60);
}

// There is little between the harmonics of simple tones that could tell where formants are.
TEST(TimeStretcher, SimpleTonesKeepTheirLevelWhenFormantsStay) {
    const std::vector<std::pair<double, double>> whistle = {{1000, 0.5}},
                                                 organ = {{220, 0.2}, {440, 0.2}, {880, 0.15}, {1760, 0.1}};
    const auto level = [](const std::vector<float>& signal) {
        double power = 0;
        for (size_t i = signal.size() / 4; i < signal.size() * 3 / 4; ++i) power += signal[i] * signal[i];
        return 10 * std::log10(power / double(signal.size()) * 2);
    };
    for (const auto& partials : {whistle, organ}) {
        std::mt19937 random(1);
        std::vector<float> tone(88200);
        for (size_t i = 0; i < tone.size(); ++i) {
            tone[i] = std::uniform_real_distribution(-1e-4f, 1e-4f)(random);
            for (const auto& [frequency, size] : partials) tone[i] += float(size * Sine(frequency, double(i) / Rate));
        }
        for (const double semitones : {-12, -5, 4, 12}) {
            const double pitch = std::exp2(semitones / 12);
            const std::vector<float> output = Stretch(tone, 1, pitch, smE3Generic, pitch);
            EXPECT_NEAR(level(output), level(tone), 0.5) << semitones << " semitones, partials " << partials.size();
        }
    }
}

// As a selection from the middle of a note does.
TEST(TimeStretcher, ASuddenStartDoesNotClickWhenFormantsStay) {
    for (const double frequency : {110.0, 440.0, 1000.0})
        for (const double semitones : {-12, -5, 7, 12})
            for (const double phase : {0.0, 0.25, 0.5}) {
                std::vector<float> tone(22050);
                for (size_t i = 0; i < tone.size(); ++i)
                    tone[i] = float(0.4 * Sine(1, frequency * double(i) / Rate + phase));
                const double pitch = std::exp2(semitones / 12);
                const std::vector<float> output = Stretch(tone, 1, pitch, smE3Generic, pitch);
                EXPECT_LT(Peak(std::span(output).first(200)), 0.48)
                    << frequency << " Hz, " << semitones << " semitones";
            }
}

// A resonance that noise excites, as in a breath.
TEST(TimeStretcher, ASuddenEndDoesNotClickWhenFormantsStay) {
    std::mt19937 random(1);
    std::vector<float> breath(88200);
    std::complex<double> first, second;
    const std::complex<double> turn = std::polar(0.985, 2 * std::numbers::pi * 1500 / Rate);
    for (float& x : breath) {
        first = first * turn + std::uniform_real_distribution(-1.0, 1.0)(random);
        second = second * turn + first;
        x = float(second.real() * 1e-4);
    }
    for (const int mode : {smE3Generic, smE2Generic})
        for (const double semitones : {-12, 12})
            for (const size_t length : {40000, 50000, 60000}) {
                const double pitch = std::exp2(semitones / 12);
                const std::vector<float> output =
                    Stretch({breath.begin(), breath.begin() + ptrdiff_t(length)}, 1, pitch, mode, pitch);
                const std::span all(output);
                EXPECT_LT(Peak(all.last(200)), Peak(all.first(length - 200)))
                    << "mode " << mode << ", " << semitones << " semitones, length " << length;
            }
}

TEST(TimeStretcher, AWhistleKeepsItsBreathWhenFormantsStay) {
    std::mt19937 random(1);
    std::vector<float> whistle(88200);
    for (size_t i = 0; i < whistle.size(); ++i)
        whistle[i] = float(0.5 * Sine(1200, double(i) / Rate)) + std::uniform_real_distribution(-0.01f, 0.01f)(random);
    const double breath = LevelBesideTone(whistle, 1200);
    for (const double semitones : {-12, -4, 4, 12}) {
        const double pitch = std::exp2(semitones / 12);
        const std::vector<float> output = Stretch(whistle, 1, pitch, smE3Generic, pitch);
        EXPECT_LT(LevelBesideTone(output, 1200 * pitch), breath + 1) << semitones << " semitones";
    }
}

TEST(TimeStretcher, NoPitchPutsBrokenValuesIntoAVoice) {
    std::vector<float> voice(44100);
    for (size_t i = 0; i < voice.size(); ++i)
        for (int h = 1; h < 12; ++h)
            voice[i] += float(0.3 / h * Sine(140 * h, double(i) / Rate + 0.001 * Sine(5, double(i) / Rate)));
    for (const int mode : {smE3Generic, smE3Mono, smE2Speech})
        for (int step = -12; step <= 12; step += 3) {
            std::vector<std::vector<float>> used;  // what the stretcher's memory held before
            for (int i = 0; i < 200; ++i) used.emplace_back(size_t(i * 500), NAN);
            used.clear();
            for (const float x : Stretch(voice, 1, std::exp2(step / 12.0), mode))
                ASSERT_LT(std::abs(x), 4) << "mode " << mode << ", " << step << " semitones";
        }
}

TEST(TimeStretcher, OutputHasTheLengthAskedFor) {
    const std::vector<float> input(3000, 0.5f);
    double time = 20, pitch = 5;
    EXPECT_EQ(ClampStretchFactors(time, pitch), 1);
    EXPECT_EQ(time, 10);
    const std::vector<float> output = Stretch(input, 20, 1);
    for (int i = 0; i < 29000; i += 1000) EXPECT_GT(output[i], 0.1f);  // though it is shorter than the engine's frames
    EXPECT_TRUE(std::all_of(output.begin() + 34000, output.end(), [](float x) { return std::abs(x) < 1e-3f; }));
    for (const size_t length : {size_t(0), size_t(1), size_t(100)})
        for (const float x : Stretch(std::vector<float>(length, 0.5f), 3, 1)) ASSERT_TRUE(std::isfinite(x));
}

// A sample may have been given any.
TEST(TimeStretcher, EverySampleRateCanBeStretched) {
    std::vector<float> tone(20000), output(30000);
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = float(0.5 * Sine(0.05, double(i)));
    for (const double rate : {1.0, 500.0, 1e8})
        for (const int mode : {smE3Generic, smE3Mono, smE2Speech}) {
            TTimeStretcher stretcher;
            ASSERT_TRUE(stretcher.Init(256, 1, rate, mode)) << rate;
            stretcher.StretchBlock(tone.data(), output.data(), 20000, 30000, 1, 1, true);
            EXPECT_NEAR(LevelAt(output, 0.05 * Rate), -6, 0.5) << rate << " Hz, mode " << mode;
        }
}

TEST(TimeStretcher, StereoIntegersAndFactorsThatChange) {
    // Reads at double speed in the first half of the output, at half speed in the second.
    std::vector<int16_t> input(2 * 44100);
    for (int i = 0; i < 44100; ++i) {
        input[2 * i] = int16_t(16384 * Sine(i < 35280 ? 500 : 1000, i / Rate));
        input[2 * i + 1] = int16_t(-input[2 * i]);
    }
    TWAVSample factors(2, sfFloat32, 173, true);
    for (int i = 0; i < factors.Length; ++i) {
        factors.SetSample(i, 0, i < 86 ? 0.5f : 2.0f);
        factors.SetSample(i, 1, 1);
    }
    TTimeStretcher stretcher;
    ASSERT_TRUE(stretcher.Init(256, 2, Rate, smE3Generic));
    stretcher.FactorSample = &factors;
    std::vector<float> first(2 * 44100), again(2 * 44100);
    stretcher.StretchBlock(input.data(), first.data(), 44100, 44100, 1, 2, false);
    std::vector<float> left(22050);
    for (size_t i = 0; i < left.size(); ++i) left[i] = first[2 * i];
    EXPECT_GT(LevelAt(left, 500), -7);
    EXPECT_NEAR(first[2 * 30000], -first[2 * 30000 + 1], 1e-4);
    stretcher.StretchBlock(input.data(), again.data(), 44100, 44100, 1, 2, false);
    EXPECT_EQ(first, again);
}
