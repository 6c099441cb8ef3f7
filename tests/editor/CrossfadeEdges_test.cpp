// Edits without clicks.
#include "editor/CrossfadeEdges.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr int Length = 10000, First = 3000, Last = 6999, EdgeFrames = 240;  // 24 ms

struct TEdgesTest : testing::Test {
    TWAVSample Sample{1, sfFloat32, Length, false};
    std::unique_ptr<TWAVSample> Store;

    TEdgesTest() {
        Sample.SampleRate = 10000;
        Fill(0, Length - 1, 1);
    }
    void Fill(int first, int last, float value) {
        for (int i = first; i <= last; i++) Sample.SetSample(i, 0, value);
    }
    float LargestStep() const {
        float step = 0;
        for (int i = 1; i < Sample.Length; i++)
            step = std::max(step, std::fabs(Sample.GetSample(i, 0) - Sample.GetSample(i - 1, 0)));
        return step;
    }
};

}  // namespace

TEST_F(TEdgesTest, AnEditFadesInAndOutOfItsSurroundings) {
    CrossfadeEdges(Store, Sample, ceCapture | ceBothEdges | ceDropAtEnds | ceLimitLength, First, Last);
    Fill(First, Last, -1);
    CrossfadeEdges(Store, Sample, ceCrossfade | ceBothEdges | ceFadeSample, First, Last);
    EXPECT_FALSE(Store);
    EXPECT_LT(LargestStep(), 0.02f);
    EXPECT_NEAR(Sample.GetSample(First + EdgeFrames / 2, 0), 0, 0.02f);
    EXPECT_EQ(Sample.GetSample(First + EdgeFrames, 0), -1);
    EXPECT_EQ(Sample.GetSample(Last - EdgeFrames, 0), -1);
    EXPECT_EQ(Sample.GetSample(Last + 1, 0), 1);
}

// Of 10 ms: shorter than an edge.
TEST_F(TEdgesTest, AnEditOfAMomentIsThereToo) {
    constexpr int last = First + 99, middle = First + 50;
    CrossfadeEdges(Store, Sample, ceCapture | ceBothEdges | ceLimitLength, First, last);
    Sample.ClearRange(First, last);
    CrossfadeEdges(Store, Sample, ceCrossfade | ceBothEdges, First, last);
    EXPECT_NEAR(Sample.GetSample(middle, 0), 0, 0.01f);
    EXPECT_LT(LargestStep(), 0.05f);
    Fill(First, last, 1);
    CrossfadeEdges(Store, Sample, ceCapture | ceBothEdges | ceLimitLength | ceFadeSample, First, last);
    EXPECT_NEAR(Sample.GetSample(middle, 0), 1, 0.01f) << "what is copied keeps its level";
}

TEST_F(TEdgesTest, WrittenBackEdgesAreTheOldOnes) {
    CrossfadeEdges(Store, Sample, ceCapture | ceBothEdges | ceFadeSample, First, Last);
    EXPECT_NEAR(Sample.GetSample(First, 0), 0, 0.001f);
    CrossfadeEdges(Store, Sample, ceWriteBack | ceBothEdges, First, Last);
    EXPECT_EQ(LargestStep(), 0);
    EXPECT_TRUE(Store) << "kept for the crossfade that may follow";
}

TEST_F(TEdgesTest, AtTheSamplesEndsTheEditFadesFromSilence) {
    CrossfadeEdges(Store, Sample, ceCapture | ceBothEdges, 0, Length - 1);
    CrossfadeEdges(Store, Sample, ceCrossfade | ceBothEdges | ceDropAtEnds | ceFadeAtEnds, 0, Length - 1);
    EXPECT_NEAR(Sample.GetSample(0, 0), 0, 0.001f);
    EXPECT_EQ(Sample.GetSample(Length / 2, 0), 1);
    EXPECT_NEAR(Sample.GetSample(Length - 1, 0), 0, 0.001f);
}

TEST_F(TEdgesTest, ShortRangesAndShortenedSamplesAreSafe) {
    CrossfadeEdges(Store, Sample, ceCapture | ceBothEdges | ceLimitLength, 100, 109);
    EXPECT_EQ(Store->Length, 20);
    Sample.SetLength(105);
    CrossfadeEdges(Store, Sample, ceCrossfade | ceBothEdges | ceFadeSample, 100, 109);
    EXPECT_EQ(Sample.Length, 105);
    CrossfadeEdges(Store, Sample, ceCapture | ceBothEdges, 100, 104);
    Sample.SetLength(0);
    CrossfadeEdges(Store, Sample, ceCrossfade | ceBothEdges | ceFadeSample, 100, 104);
    EXPECT_TRUE(Sample.IsEmpty());
}
