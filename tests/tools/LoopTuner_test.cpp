/*
 * Checks how a loop is shortened, crossfaded and blurred so that its end runs into its start
 * without a click. TuneLoop calculates on bare frames and returns the new start and frames.
 * TLoopTuner works on a sample: Tune takes the settings, Show then puts the result into the
 * sample, and Restore takes it back. The loop's end stays where it was, and its start moves. The
 * last two tests use the tuner through the editor's dialog, which is cancelled, applied, or
 * interrupted by another sample.
 */
#include "tools/LoopTuner.h"

#include <cmath>
#include <numbers>
#include <random>

#include "tools/ToolWindow.h"

namespace {

// Mono and 44.1 kHz: a sum of partials that fade over the whole length.
std::unique_ptr<TWAVSample> MakeTone(int length, double frequency, int partials, double decay) {
    auto sample = std::make_unique<TWAVSample>(1, sfFloat32, length, true);
    sample->SampleRate = sample->StoredRate = 44100;
    for (int i = 0; i < length; i++) {
        double value = 0;
        // The factor 1.003 raises the pitch by 0.3 percent against the frequency that the tests
        // name, so loop points don't fall on whole periods by design. The phase k keeps the
        // partials from starting together at zero.
        for (int k = 1; k <= partials; k++)
            value += std::sin(2 * std::numbers::pi * frequency * k * 1.003 * i / 44100 + k) / k;
        sample->SetSample(i, 0, float(value * 0.4 * std::exp(-decay * i / 44100)));
    }
    return sample;
}

// The step from a frame to the next, where the loop's start follows its end.
double LargestStep(const TWAVSample& sample, int from, int to) {
    const int start = sample.Loop.SampleStart, length = sample.Loop.SampleEnd - start + 1;
    // In C++ -1 % length is -1, so the length is added before the second remainder. In a loop of
    // 84 frames at(-1) is frame 83, the last one, so a call with from -1 and to 0 measures just
    // the seam.
    const auto at = [&](int i) { return sample.GetSample(start + ((i % length) + length) % length, 0); };
    double largest = 0;
    for (int i = from; i < to; i++) largest = std::max(largest, double(std::abs(at(i + 1) - at(i))));
    return largest;
}

TEST(LoopTuner, NoClickWhereTheLoopBeginsAgain) {
    const struct {
        const char* Name;
        double Frequency;
        int Partials, Start, End;
        double Decay;
    } sounds[] = {{"pad", 220, 6, 20000, 90000, 0.3},
                  {"bass", 41.2, 3, 10000, 40000, 1},
                  {"single cycle", 523.25, 1, 1000, 1083, 0}};
    for (const auto& sound : sounds) {
        for (const int order : {1, 5}) {
            const auto sample = MakeTone(100000, sound.Frequency, sound.Partials, sound.Decay);
            TLoopTuner tuner(*sample, sound.Start, sound.End);
            tuner.Tune({.BlurOrder = order});
            tuner.Show();
            EXPECT_EQ(sample->Loop.SampleEnd, sound.End);
            // The tuner must not buy a smooth seam with a tiny loop: more than a third of the old
            // length has to remain.
            EXPECT_GT(sample->Loop.SampleEnd - sample->Loop.SampleStart, (sound.End - sound.Start) / 3);
            const int period = int(44100 / sound.Frequency);
            // The step across the seam may be at most 1.2 times the largest one in the period
            // after it, which is 200 frames for the pad. The limit follows the sound, so loud and
            // quiet loops need no numbers of their own.
            EXPECT_LE(LargestStep(*sample, -1, 0), LargestStep(*sample, 0, period) * 1.2) << sound.Name << order;
        }
    }
}

TEST(LoopTuner, LengthsAreWholePeriodsWhereTheyFit) {
    // The crossfade takes its share first: 10000 * 0.75 = 7500, and groups of 8 periods of 100
    // frames leave 9 * 800 = 7200. A group that doesn't fit is halved: 674 frames are just short
    // of 8 * 84.28 = 674.24, so 4 periods remain, 337.12 cut to 337. With less than one period of
    // room, Periods at 0, or a period of 0 or NaN, the length isn't rounded to periods, and at
    // least one frame stays.
    const struct {
        int Length, Periods;
        double Crossfade, Period;
        int Expected;
    } cases[] = {{10000, 8, 0.25, 100, 7200}, {10000, 0, 0.5, 100, 5000}, {10000, 0, 0, 100, 10000},
                 {674, 8, 0, 84.28, 337},     {674, 8, 0.25, 84.28, 337}, {100, 8, 0.25, 84.28, 75},
                 {1, 8, 0.5, 100, 1},         {1000, 8, 0.25, 0, 750},    {1000, 8, 0.25, std::nan(""), 750}};
    for (const auto& c : cases) {
        const std::vector<float> loop(size_t(c.Length) * 2, 0.5f);
        TTunedLoop tuned;
        TuneLoop(loop, 2, c.Period, {.Crossfade = c.Crossfade, .Periods = c.Periods}, tuned);
        EXPECT_EQ(c.Length - tuned.Start, c.Expected) << c.Length << " " << c.Period;
    }
}

TEST(LoopTuner, TheBlurAddsShiftedCopies) {
    std::vector<float> loop(1000);
    for (size_t i = 0; i < loop.size(); i++) loop[i] = float((i * i) % 101) / 101 - 0.3f;
    TTunedLoop tuned;
    // Without crossfade and periods the loop keeps its 1000 frames, so the blur is left as the one
    // thing that changes them.
    TuneLoop(loop, 1, 100, {.Crossfade = 0, .Periods = 0, .BlurOrder = 2, .BlurGain = 0.5}, tuned);
    std::vector<float> expected(1000);
    float peak = 0, oldPeak = 0;
    for (size_t i = 0; i < 1000; i++) {
        // Order 2 adds one copy shifted by half of the loop, wrapping round: frame 700 gets frame
        // 200. Frame 0 is -0.3 plus half of frame 500, which is about -0.0525, together about
        // -0.326.
        expected[i] = loop[i] + 0.5f * loop[(i + 500) % 1000];
        peak = std::max(peak, std::abs(expected[i]));
        oldPeak = std::max(oldPeak, std::abs(loop[i]));
    }
    ASSERT_EQ(tuned.Frames.size(), 1000u);
    // The sum is brought to the old peak and then halved, so the loudest frame ends at half of the
    // old peak.
    for (size_t i = 0; i < 1000; i++) ASSERT_NEAR(tuned.Frames[i], expected[i] * oldPeak / peak * 0.5f, 1e-6) << i;
}

// Floats change in place, integers are exchanged for floats while they are tried.
TEST(LoopTuner, TryingLeavesNoTrace) {
    // The fixed seed repeats the same tunings in each run, so a failure can be reproduced.
    std::mt19937 random(7);
    const auto value = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    for (const int format : {sfInt16, sfFloat32}) {
        TWAVSample sample(2, sfFloat32, 30000, true);
        sample.GenerateNoise(0, 29999, false, 0.5, 3);
        sample.ConvertFormat(2, format);
        sample.SetLoop(2000, 28000);
        const auto before = BytesOf(sample);
        // Copied before the tuner touches the sample, as the source for the single tuning below.
        const TWAVSample original(sample, true);
        TLoopTuner tuner(sample, 2000, 28000);
        // Declared outside of the loop, so that the last settings are left for the comparison.
        TLoopTuning tuning;
        for (int i = 0; i < 50; i++) {
            tuning = {.Crossfade = value(0, 50) / 100.0,
                      .Tension = value(0, 10) / 10.0,
                      .Periods = 1 << value(0, 5),
                      .BlurOrder = value(0, 1) ? 1 : value(1, 25),
                      .BlurTension = value(-10, 10) / 10.0};
            tuner.Tune(tuning);
            tuner.Show();
            tuner.RefreshOverview();
            // Asks for the overview in each round, so that a stale one would show in the
            // comparisons below.
            sample.GetMipMap(96, 1);
        }
        // A fresh copy tuned once with the last settings has to match the result of 50 tries, so a
        // try must start from the original frames and not from the try before.
        TWAVSample direct(original, true);
        TLoopTuner once(direct, 2000, 28000);
        once.Tune(tuning);
        once.Show();
        EXPECT_EQ(BytesOf(sample), BytesOf(direct));
        EXPECT_EQ(sample.Loop, direct.Loop);
        EXPECT_EQ(sample.GetMipMap(96, 1)->Minimums, direct.GetMipMap(96, 1)->Minimums);
        EXPECT_EQ(sample.GetMipMap(96, 1)->Maximums, direct.GetMipMap(96, 1)->Maximums);
        tuner.Restore();
        EXPECT_EQ(sample.Format, format);
        EXPECT_EQ(BytesOf(sample), before);
        EXPECT_EQ(sample.Loop, original.Loop);
    }
}

TEST_F(TToolTest, TheLoopIsTunedWhileItPlays) {
    Sample->ConvertFormat(1, sfInt16);
    Sample->SetLoop(48000, 96000);
    Editor.SetSample(Sample.get());
    Editor.SetSelection(1, 2);
    Editor.SetOrigin({});
    const auto before = BytesOf(*Sample);
    const auto use = [&](int key) {
        EXPECT_TRUE(UseTool(Editor.Menus->LoopToolMenu, {[] { Set(L"CFWheel", 1000); },
                                                         [] {
                                                             Set(L"SnapWheel", 1);
                                                             Set(L"BlurOrderWheel", 3);
                                                             Set(L"CFWheel", 5000);
                                                             Sleep(60);
                                                         },
                                                         [] {},
                                                         [&, key] {
                                                             // The old loop has 96000 - 48000 + 1 = 48001 frames.
                                                             // The wheel at 5000 leaves half, 24000 whole frames,
                                                             // which end at 96000 and so begin at 72001.
                                                             EXPECT_EQ(Sample->Loop.SampleStart, 96000 - 24000 + 1);
                                                             TypeKey(key);
                                                         }}));
    };
    // Switched off before the tool opens, so the check after cancelling shows that the view is
    // left as it was found.
    Editor.ViewLoop = false;
    use(VK_ESCAPE);
    EXPECT_FALSE(Editor.ViewLoop);
    EXPECT_EQ(BytesOf(*Sample), before);
    EXPECT_EQ(Sample->Loop.SampleStart, 48000);
    EXPECT_FALSE(Editor.Origin().Modified);
    // Starts from the state that the cancelled run put back, and has to arrive at the same loop.
    use(VK_RETURN);
    EXPECT_EQ(Sample->Loop.SampleStart, 96000 - 24000 + 1);
    int first, last;
    EXPECT_TRUE(Editor.GetSelectionFrames(first, last));
    EXPECT_EQ(first, Sample->Loop.SampleStart) << "the new loop is selected";
    // One undo has to take back the frames and the loop points together.
    Editor.Undo->Undo();
    EXPECT_EQ(BytesOf(*Sample), before);
    EXPECT_EQ(Sample->Loop.SampleStart, 48000);
}

TEST_F(TToolTest, ALoopTunerThatIsInterruptedLeavesTheNextSampleAlone) {
    Sample->SetLoop(48000, 96000);
    Editor.SetSample(Sample.get());
    const auto before = BytesOf(*Sample);
    TWAVSample next(*Sample, true);
    // A loop of its own shows whether the tuner writes its loop points into the wrong sample.
    next.SetLoop(1000, 2000);
    // No step closes the tool with a key; the exchange of the sample ends it. The old sample has
    // to get its frames back even though the editor has moved on to the next one.
    UseTool(Editor.Menus->LoopToolMenu, {[] { Set(L"CFWheel", 5000); }, [&] { Editor.SetSample(&next); }});
    EXPECT_EQ(Editor.Sample, &next);
    EXPECT_FALSE(Editor.HasSelection());
    EXPECT_EQ(next.Loop.SampleStart, 1000);
    EXPECT_EQ(BytesOf(*Sample), before);
    // next is destroyed before the fixture's editor, which must not keep pointing at it.
    Editor.SetSample(nullptr);
}

}  // namespace
