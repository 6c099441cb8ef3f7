/*
 * Compares the block routines with one-line references, over lengths from 0 to 39 and different
 * alignments. A helper makes random source and target blocks, runs a routine, and checks each
 * output as well as the value behind the end. Separate tests cover 16-bit conversion, peak and
 * silence detection, and a fixed-point position that must not drift. The short lengths matter
 * because vector code often treats the last few values in a separate way.
 */
#include "dsp/SoundProcs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

namespace {

// Blocks of every length around the vector sizes, starting at any alignment; the value behind the end must survive.
struct TBlocks {
    int Count;
    std::vector<float> A, B;
    // Both point into the vectors above, so a copied object would still point into the old one;
    // pass it by reference.
    float *Src, *Dst;

    // Nine extra values leave room for an offset of up to 3 and the guard value behind the end.
    TBlocks(int count, int offset) : Count(count), A(2 * count + 9), B(2 * count + 9) {
        // The seed differs for each pair of count and offset, yet a failure can be repeated.
        std::mt19937 random(count * 5 + offset);
        std::uniform_real_distribution<float> value(-1, 1);
        for (float& x : A) x = value(random);
        for (float& x : B) x = value(random);
        Src = A.data() + offset;
        // Offsets 0, 1, 2, 3 of the source meet 0, 3, 2, 1 here, so the two blocks are aligned
        // alike in two cases and differently in the other two.
        Dst = B.data() + (offset * 3 & 3);
    }
};

// Runs the routine and compares Dst, element by element, with what the reference gives for the old values.
template <class Routine, class Reference>
void Check(const char* name, int perCount, Routine routine, Reference reference) {
    for (int count = 0; count < 40; count++)
        for (int offset = 0; offset < 4; offset++) {
            TBlocks blocks(count, offset);
            // Taken before the run, because the routine overwrites Dst and several references need
            // its old values. The one extra value is the guard.
            const std::vector<float> old(blocks.Dst, blocks.Dst + 2 * count + 1);
            routine(blocks);
            // perCount is the number of outputs per counted item: 1 for mono results, 2 for stereo
            // frames.
            for (int i = 0; i < perCount * count; i++)
                ASSERT_NEAR(blocks.Dst[i], reference(blocks.Src, old.data(), i), 1e-6)
                    << name << ' ' << count << ' ' << i;
            // With a count of 0 this checks the very first value. A failed ASSERT leaves only this
            // call of Check, so the next routine is still tested.
            ASSERT_EQ(blocks.Dst[perCount * count], old[perCount * count]) << name << " wrote behind its end";
        }
}

}  // namespace

TEST(SoundProcs, BlockRoutinesEqualTheirDefinition) {
    using Values = const float*;
    Check(
        "AddScaled", 1, [](TBlocks& b) { AddScaled(b.Src, b.Dst, b.Count, 0.3f); },
        [](Values s, Values d, int i) { return d[i] + s[i] * 0.3; });
    Check(
        "CopyScaled", 1, [](TBlocks& b) { CopyScaled(b.Src, b.Dst, b.Count, 0.3f); },
        [](Values s, Values, int i) { return s[i] * 0.3; });
    Check(
        "MinBlock", 1, [](TBlocks& b) { MinBlock(b.Src, b.Dst, b.Count); },
        [](Values s, Values d, int i) { return std::min(s[i], d[i]); });
    Check(
        "ClipAbsBlock", 1, [](TBlocks& b) { ClipAbsBlock(b.Dst, b.Count, 0.5f); },
        [](Values, Values d, int i) { return std::clamp(d[i], -0.5f, 0.5f); });
    Check(
        "StereoToMonoScaled", 1, [](TBlocks& b) { StereoToMonoScaled(b.Src, b.Dst, b.Count, 0.5f); },
        [](Values s, Values, int i) { return (s[2 * i] + s[2 * i + 1]) * 0.5; });
    // Output i lands at or before its inputs 2i and 2i + 1, so working forwards does not destroy
    // values still to be read.
    Check(
        "StereoToMonoScaled in place", 1, [](TBlocks& b) { StereoToMonoScaled(b.Dst, b.Dst, b.Count, 0.5f); },
        [](Values, Values d, int i) { return (d[2 * i] + d[2 * i + 1]) * 0.5; });
    Check(
        "PeakAbsStereo", 1, [](TBlocks& b) { PeakAbsStereo(b.Src, b.Dst, b.Count); },
        [](Values s, Values, int i) { return std::max(std::fabs(s[2 * i]), std::fabs(s[2 * i + 1])); });
    Check(
        "AddStereoFrames", 2, [](TBlocks& b) { AddStereoFrames(b.Src, b.Dst, b.Count); },
        [](Values s, Values d, int i) { return s[i] + double(d[i]); });
    // Here the outputs run ahead of the inputs: writing frame 1 fills slots 2 and 3, whose mono
    // values must have been read by then.
    Check(
        "MonoToStereoInPlace", 2, [](TBlocks& b) { MonoToStereoInPlace(b.Dst, b.Count); },
        [](Values, Values d, int i) { return d[i / 2]; });
    // The curve holds one gain per frame, so values 6 and 7 both take gain 3.
    Check(
        "ApplyGainCurveStereo", 2, [](TBlocks& b) { ApplyGainCurveStereo(b.Dst, b.Dst, b.Src, b.Count); },
        [](Values s, Values d, int i) { return d[i] * double(s[i / 2]); });
    Check(
        "SplitStereo32, JoinStereo32", 2,
        [](TBlocks& b) {
            TSplitStereoBuffer pair;
            pair.Alloc(b.Count);
            SplitStereo32(b.Src, pair, b.Count);
            // A round trip alone would not notice if both routines swapped the channels, so the
            // right one is checked in between.
            for (int i = 0; i < b.Count; i++) ASSERT_EQ(pair.Right[i], b.Src[2 * i + 1]);
            JoinStereo32(pair, b.Dst, b.Count);
        },
        [](Values s, Values, int i) { return s[i]; });
}

TEST(SoundProcs, SixteenBitSamplesRoundClipAndComeBack) {
    // Halves go to the even neighbour, 1.5 and 2.5 both to 2, and values beyond 16 bits stop at
    // 32767 or -32768.
    const std::vector<float> values = {0.5f, 1.5f, 2.5f, -0.5f, -1.5f, 32766.6f, 40000, -40000, 7, -3.4f};
    const std::vector<int16_t> expected = {0, 2, 2, 0, -2, 32767, 32767, -32768, 7, -3};
    std::vector<int16_t> samples(values.size());
    FloatToInt16Block(values.data(), samples.data(), int(values.size()), 1);
    EXPECT_EQ(samples, expected);
    std::vector<float> back(samples.size());
    Int16ToFloatBlock(samples.data(), back.data(), int(samples.size()), 0x1p-15f);
    TSplitStereoBuffer pair;
    pair.Alloc(5);
    SplitInt16Stereo(samples.data(), pair, 5, 0x1p-15f);
    for (int i = 0; i < 10; i++) {
        // Dividing by 32768 is exact in float, so the results can be compared without a tolerance.
        EXPECT_EQ(back[i], float(expected[i]) / 32768);
        const float* channel = i % 2 ? pair.Right : pair.Left;
        EXPECT_EQ(channel[i / 2], back[i]);
    }
}

TEST(SoundProcs, LevelsSeeEveryValue) {
    for (int count = 1; count < 40; count++)
        for (int loud = 0; loud < count; loud++) {
            std::vector<float> block(count, -1e-7f);
            EXPECT_TRUE(IsSilentBlock(block.data(), count, 1e-6f));
            block[loud] = -0.5f;
            float peak;
            PeakAbs(block.data(), count, peak);
            EXPECT_EQ(peak, 0.5f);
            EXPECT_FALSE(IsSilentBlock(block.data(), count, 1e-6f));
            // Comparisons with NaN are false, so a search for values above the limit would call
            // this block silent.
            block[loud] = std::numeric_limits<float>::quiet_NaN();
            EXPECT_FALSE(IsSilentBlock(block.data(), count, 1e-6f));
        }
}

TEST(SoundProcs, FixedPositionStepsLikeItsSum) {
    // The steps include falling ones, a whole one, and 0.0001, which has no exact binary form.
    for (const double step : {1.5, -0.75, 0.0001, -3.0}) {
        TFixedPos single, many;
        single.SetStep(step);
        many.SetStep(step);
        for (int i = 0; i < 1000; i++) single.Advance();
        many.AdvanceBy(1000);
        // Both ways must agree to the last bit, as any difference would grow over a long playback.
        EXPECT_EQ(single.Position, many.Position);
        EXPECT_EQ(single.Fraction, many.Fraction);
        // The fraction counts in units of 2^-32. Cutting the step to such a unit costs less than
        // 2.4e-7 over 1000 steps, well within the tolerance.
        EXPECT_NEAR(many.Position + many.Fraction / 4294967296.0, 1000 * step, 1e-6);
    }
}
