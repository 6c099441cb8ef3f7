/*
 * Checks the equalizer's curve and filters without a window, on sounds made in memory. A curve is
 * a row of points on an axis of length 1, whose frequencies follow from a sample rate and a bend;
 * PositionOf and FrequencyAt convert between the two. Sounds go through Equalize or FilterByMask
 * over a range of frames, and the complex amplitude of a tone before and after shows gain and
 * phase shift. Equalize takes the value 0.5 as unchanged, while FilterByMask uses the value as the
 * share that passes.
 */
#include "tools/Equalizer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>

#include "sample/WAV.h"

namespace {

// The curve has two end points, at 0 Hz and at half the sample rate, and both are at 0.5 until a
// test changes them.
std::unique_ptr<TMEQMap> FlatCurve(double sampleRate, double bend) {
    auto map = CreateEnvelope<TMEQMap>();
    map->ShowOnAxis(sampleRate, bend);
    return map;
}

std::vector<double> PointFrequencies(const TMEQMap& map) {
    std::vector<double> frequencies;
    for (int i = 0; i < map.Count(); i++) frequencies.push_back(map.FrequencyAt(map.PointTime(i)));
    return frequencies;
}

// Each tone has a peak of 0.2, so a gain of 4 on one of two tones stays within 0.8 + 0.2 = 1.
void SetTones(TWAVSample& sample, std::initializer_list<double> frequencies) {
    for (int i = 0; i < sample.Length; i++) {
        double sum = 0;
        for (const double f : frequencies) sum += 0.2 * std::sin(2 * std::numbers::pi * f * i / sample.SampleRate);
        for (int c = 0; c < sample.Channels; c++) sample.SetSample(i, c, float(sum));
    }
}

// Of a sine in the middle half of the sample, with its phase.
std::complex<double> ToneAt(const TWAVSample& sample, double frequency) {
    std::complex<double> sum;
    double weight = 0;
    const int first = sample.Length / 4, count = sample.Length / 2;
    for (int i = 0; i < count; i++) {
        // The window fades to zero at both ends, so other tones leak little into this one even if
        // their periods don't fit. Its sum is divided out again, and the factor 2 makes up for the
        // half of a real sine that sits at the negative frequency: a sine of 0.2 gives a magnitude
        // of 0.2.
        const double window = 1 - std::cos(2 * std::numbers::pi * i / count);
        const double angle = -2 * std::numbers::pi * frequency * (first + i) / sample.SampleRate;
        sum += window * sample.GetSample(first + i, 0) * std::polar(2.0, angle);
        weight += window;
    }
    return sum / weight;
}

TEST(EQMap, PointsKeepTheirFrequenciesOnEveryAxis) {
    const auto map = FlatCurve(44100, 1);
    for (const double f : {100.0, 1000.0, 15000.0}) map->InsertPoint(map->PositionOf(f), 0.25f, 0);
    const auto expectFrequencies = [](const TMEQMap& curve, std::initializer_list<double> expected) {
        const std::vector<double> found = PointFrequencies(curve);
        // Leaves the lambda on a different count, since the loop indexes expected by the size of
        // found.
        ASSERT_EQ(found.size(), expected.size());
        for (size_t i = 0; i < found.size(); i++) EXPECT_NEAR(found[i], expected.begin()[i], 1e-6);
        EXPECT_DOUBLE_EQ(curve.TotalLength(), 1);
    };
    for (const double bend : {0.0, 0.5, 1.0}) {
        map->ShowOnAxis(44100, bend);
        expectFrequencies(*map, {0, 100, 1000, 15000, 22050});
    }
    // An older copy, as the undo history has one, comes back on the present axis.
    const std::unique_ptr<TCustomMEnvelope> copy = map->Clone();
    // The copy was taken at bend 1, the last of the loop, so Assign has to convert its positions
    // for 0.25 instead of taking them over.
    map->ShowOnAxis(44100, 0.25);
    map->Assign(*copy);
    expectFrequencies(*map, {0, 100, 1000, 15000, 22050});

    // A file has them in Hz, whatever the axis; and what fails on the way leaves the curve as it was.
    TMemoryStream file;
    map->StreamData(file, true);
    expectFrequencies(*map, {0, 100, 1000, 15000, 22050});
    const auto low = FlatCurve(16000, 0);
    TMemoryStream damaged;
    // Half of the bytes make the reading run out midway.
    damaged.WriteBuffer(file.Memory(), size_t(file.GetSize()) / 2);
    damaged.SetPosition(0);
    EXPECT_THROW(low->StreamData(damaged, false), Exception);
    expectFrequencies(*low, {0, 8000});
    file.SetPosition(0);
    EXPECT_TRUE(low->StreamData(file, false));
    // Half of 16000 is 8000 Hz, so the point at 15000 has no place and is dropped, and the end
    // point goes from 22050 to 8000.
    expectFrequencies(*low, {0, 100, 1000, 8000});

    // Detached from an axis, the curve has its point times in Hz, so point 2 is at 1000 itself.
    // The later move to 96 kHz takes the end to 48000 but doesn't bring back the dropped 15000.
    low->Detach();
    EXPECT_NEAR(low->PointTime(2), 1000, 1e-6);
    low->ShowOnAxis(96000, 1);
    expectFrequencies(*low, {0, 100, 1000, 8000, 48000});
}

TEST(Equalizer, TheCurveActsAtItsFrequenciesOnly) {
    struct TCase {
        const char* What;
        TEQSettings Settings;
        float Value;
        std::complex<double> Factor;  // of a tone below the changed part of the curve
    };
    // Half mixed is 0.5 * 0 from the filter plus 0.5 * 1 from the unfiltered sound. With Phases
    // the value turns the tone instead of scaling it: 0.75 gives a quarter turn, the factor i,
    // whose magnitude is 1.
    const TCase cases[] = {
        {"silenced", {}, 0, 0},
        {"louder", {}, 1, 4},
        {"unchanged", {}, 0.5f, 1},
        {"half mixed", {.Mix = 0.5f}, 0, 0.5},
        {"off", {.Mix = 0}, 0, 1},
        {"rough", {.Smooth = false}, 0, 0},
        {"turned by 90 degrees", {.Phases = true}, 0.75f, {0, 1}},
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.What);
        const auto map = FlatCurve(44100, 1);
        // Makes a plateau from 800 to 1200 Hz with a ramp of 100 Hz on either side, so 1000 Hz is
        // well inside and 2000 Hz lies where the curve is still 0.5.
        for (const auto& [frequency, value] :
             {std::pair(700.0, 0.5f), {800.0, test.Value}, {1200.0, test.Value}, {1300.0, 0.5f}})
            map->InsertPoint(map->PositionOf(frequency), value, 0);
        TWAVSample sample(2, sfFloat32, 44100, true);
        SetTones(sample, {1000, 2000});
        const std::complex<double> before = ToneAt(sample, 1000), after = ToneAt(sample, 2000);
        Equalize(sample, 0, sample.Length - 1, *map, test.Settings);
        // Dividing two complex amplitudes cancels the sine's own phase, so size and angle are
        // compared at once.
        EXPECT_NEAR(std::abs(ToneAt(sample, 1000) / before - test.Factor), 0, 2e-3);
        EXPECT_NEAR(std::abs(ToneAt(sample, 2000) / after - 1.0), 0, 2e-3);
    }
}

TEST(Equalizer, AMaskAndItsRestAreTheWholeSound) {
    const auto mask = FlatCurve(48000, 1);
    // 7 and 10 have no common factor, so the values 0.7, 0.4, 0.1, 0.8 and so on run through ten
    // levels before they repeat.
    for (int i = 1; i < 20; i++) mask->InsertPoint(i / 20.0, float(i * 7 % 10) / 10, 0);
    TWAVSample original(2, sfFloat32, 30000, false);
    original.SampleRate = original.StoredRate = 48000;
    original.GenerateNoise(0, original.Length - 1, false, 0.5f, 1);
    for (const bool smooth : {true, false}) {
        TWAVSample part(original, true), rest(original, true);
        FilterByMask(part, 0, part.Length - 1, *mask, smooth, false);
        // The last argument turns the mask round, so this keeps what the other call takes away.
        // The ranges differ, so the two add up only if the result doesn't depend on where a range
        // begins.
        FilterByMask(rest, 5000, 24999, *mask, smooth, true);
        float worst = 0, difference = 0;
        for (int i = 5000; i < 25000; i++)
            for (int c = 0; c < 2; c++) {
                const float sound = original.GetSample(i, c);
                worst = std::max(worst, std::fabs(part.GetSample(i, c) + rest.GetSample(i, c) - sound));
                difference = std::max(difference, std::fabs(part.GetSample(i, c) - sound));
            }
        EXPECT_LT(worst, 1e-5f);
        // Without this, a filter that passed everything in one call and nothing in the other would
        // do.
        EXPECT_GT(difference, 0.1f);
        EXPECT_EQ(rest.GetSample(4999, 0), original.GetSample(4999, 0));
        EXPECT_EQ(rest.GetSample(25000, 0), original.GetSample(25000, 0));
    }
}

TEST(Equalizer, ACurveKeepsItsFrequenciesInASampleOfAnotherRate) {
    const auto mask = FlatCurve(44100, 1);
    // Nothing passes up to 1500 Hz and everything from 1600 Hz, so the two tones lie on either
    // side of the step.
    mask->Points.front().Value = 0;
    mask->Points.back().Value = 1;
    for (const auto& [frequency, value] : {std::pair(1500.0, 0.0f), {1600.0, 1.0f}})
        mask->InsertPoint(mask->PositionOf(frequency), value, 0);
    for (const double rate : {22050.0, 96000.0}) {
        TWAVSample sample(1, sfFloat32, int(rate), true);
        sample.SampleRate = sample.StoredRate = rate;
        SetTones(sample, {1000, 2000});
        FilterByMask(sample, 0, sample.Length - 1, *mask, true, false);
        EXPECT_NEAR(std::abs(ToneAt(sample, 1000)), 0, 1e-3);
        EXPECT_NEAR(std::abs(ToneAt(sample, 2000)), 0.2, 1e-3);
    }
}

TEST(Equalizer, OnlyHarmonicsPassTheirCurve) {
    const auto map = FlatCurve(44100, 0);
    const double frequency = NoteToFreq(60);  // 523 Hz
    // A fundamental at half the rate has no place on the curve, so the call returns false and the
    // two end points stay alone.
    EXPECT_FALSE(KeepHarmonics(*map, 22050, 1, 0.5f));
    EXPECT_EQ(map->Count(), 2);
    for (const int width : {0, 1, 2}) {
        EXPECT_TRUE(KeepHarmonics(*map, frequency, width, 0.5f));
        // 42 harmonics fit below 22050 Hz, as 42 * 523.25 is 21976.5, and 42 * 4 points + 2 ends
        // make 170. The three widths share one curve, so the steady count shows that old points
        // are replaced and not added to.
        EXPECT_EQ(map->Count(), 170);
        TWAVSample sample(1, sfFloat32, 88200, true);
        SetTones(sample, {frequency, 1.5 * frequency, 3 * frequency});
        const double before = std::abs(ToneAt(sample, frequency));
        Equalize(sample, 0, sample.Length - 1, *map, {.Smooth = false});
        EXPECT_NEAR(std::abs(ToneAt(sample, frequency)) / before, 1, 0.02) << width;
        EXPECT_NEAR(std::abs(ToneAt(sample, 3 * frequency)) / before, 1, 0.02) << width;
        // This tone lies midway between the first and second harmonic, where none of the three
        // widths may reach.
        EXPECT_LT(std::abs(ToneAt(sample, 1.5 * frequency)) / before, 0.001) << width;
    }
}

}  // namespace
