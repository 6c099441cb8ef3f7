// Editing points and loops, decimation, smoothing, levels.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "dsp/DSP_MEnvelopeKinds.h"

namespace {

// The points as "time value" pairs.
std::vector<std::pair<double, float>> Curve(const TCustomMEnvelope& envelope) {
    // Points store the distance from the point before, so a running sum turns them into absolute
    // times.
    std::vector<std::pair<double, float>> result;
    double time = 0;
    for (const TMEnvPoint& point : envelope.Points) result.emplace_back(time += point.Delta, point.Value);
    return result;
}
using Pairs = std::vector<std::pair<double, float>>;

// The reverse of Curve: takes absolute times, which must not decrease, and stores differences.
// Prepare comes last because it has to see the finished list.
template <class T = TMEnvelope>
std::unique_ptr<T> Make(const Pairs& points) {
    auto envelope = CreateEnvelope<T>();
    envelope->ClearPoints();
    double previous = 0;
    for (const auto& [time, value] : points) {
        envelope->AddPoint(time - previous, value, 0);
        previous = time;
    }
    envelope->Prepare();
    return envelope;
}

// Decimation told as plainly as possible: every candidate block is tested against all points since the anchor.
void PlainPass(TCustomMEnvelope& envelope, double tolerance, double weight) {
    const auto points = Curve(envelope);
    const int last = int(points.size()) - 1;
    // Block sizes for skipping ahead. With 600 points big is 24 (the root of 600, rounded) and
    // small is 5; short curves use 16 and 4.
    const int big = std::max(int(std::nearbyint(std::sqrt(last + 1.0))), 16);
    const int small = int(std::nearbyint(std::sqrt(double(big))));
    // A point's shape belongs to the segment that ends in it. Removing point i merges its segment
    // with the next one, so both must be straight.
    const auto removable = [&](int i) {
        return i < last && !envelope.IsPointLocked(i) && envelope.Points[i].HasStraightShape() &&
               envelope.Points[i + 1].HasStraightShape();
    };
    // The last point that was kept. A candidate block is judged by the line from here to the point
    // after the block.
    int anchor = 0;
    const auto fits = [&](int first, int end) {
        // This loop must come first: it rejects a block that reaches the last point, which keeps
        // points[end + 1] below inside the list.
        for (int k = first; k <= end; ++k)
            if (!removable(k)) return false;
        const auto [t0, v0] = points[anchor];
        const auto [t1, v1] = points[end + 1];
        // When the line has no width, all points between share one time; the loop is skipped,
        // which avoids dividing by zero, and the block may go.
        for (int k = anchor + 1; k <= end && t1 > t0; ++k) {
            const double error = std::abs(v0 + (v1 - v0) * (points[k].first - t0) / (t1 - t0) - points[k].second);
            if (error >= tolerance) return false;
            // The second limit weighs the error by the time between the neighbours. With weight
            // 200 and tolerance 0.01, an error of 0.006 between neighbours 0.01 apart gives 0.012
            // and keeps the point.
            if (weight > 0 && error * (points[k + 1].first - points[k - 1].first) * weight >= tolerance) return false;
        }
        return true;
    };
    std::vector<bool> removed(points.size());
    for (int i = 1; i < last;) {
        int size = 0;
        for (int s : {big, small, 1})
            if (size == 0 && fits(i, i + s - 1)) size = s;
        // If not even one point can go, point i stays and becomes the new anchor. After a removal
        // the anchor stays where it was, so later blocks are tested against the removed points
        // too.
        if (size == 0) anchor = i++;
        while (size-- > 0) removed[i++] = true;
    }
    // Points are marked first and removed together, so the indices stay valid during the loop.
    for (int i = 0; i <= last; ++i)
        if (removed[i]) envelope.Points[i].Shape = esRemoved;
    envelope.RemoveMarkedPoints();
}

}  // namespace

TEST(MEnvelopeEdit, OtherPointsKeepTheirTimes) {
    const auto envelope = Make({{0, 0}, {1, 1}, {2, 0.5f}, {3, 0}});
    // Setting the loop copies the end's value to its start, which is why the point at 1 has the
    // value 0.5 below instead of 1.
    envelope->SetLoop(1, 2);
    EXPECT_EQ(envelope->InsertPoint(0.5, 0.25f, 0), 1);
    EXPECT_EQ(Curve(*envelope), (Pairs{{0, 0}, {0.5, 0.25f}, {1, 0.5f}, {2, 0.5f}, {3, 0}}));
    EXPECT_EQ(envelope->LoopStart, 2);
    EXPECT_EQ(envelope->LoopEnd, 3);
    // Times outside the curve are accepted: 9 extends it at the end, while -9 lands at time 0,
    // right behind the first point.
    EXPECT_EQ(envelope->InsertPoint(9, 1, 0), 5);
    EXPECT_EQ(envelope->InsertPoint(-9, 0, 0), 1);
    envelope->DeletePoint(1);
    envelope->DeletePoint(0);  // stays
    // This is the loop start at time 1. Its marker is cleared, and the loop end moves down from 3
    // to 2 with its point.
    envelope->DeletePoint(2);
    EXPECT_EQ(Curve(*envelope), (Pairs{{0, 0}, {0.5, 0.25f}, {2, 0.5f}, {3, 0}, {9, 1}}));
    EXPECT_EQ(envelope->LoopStart, -1);
    EXPECT_EQ(envelope->LoopEnd, 2);
    // Halfway between 0.5 at 2 and 0 at 3 the new point gets 0.25. Splitting at 3 then finds the
    // existing point, now number 4, and adds none.
    EXPECT_EQ(envelope->SplitAt(2.5), 3);
    EXPECT_EQ(envelope->Points[3].Value, 0.25f);
    EXPECT_EQ(envelope->SplitAt(3), 4);
}

TEST(MEnvelopeEdit, MovedPointsStayBetweenTheirNeighbours) {
    const Pairs start = {{0, 0}, {0.25, 1}, {0.5, 0.5f}, {1, 0}};
    // Without KeepFollowing a point stops at its neighbours: 5 becomes 0.5 and -5 becomes 0. With
    // it the later points move along until one meets the fixed end: asking for 5 shifts by 0.5, to
    // 0.75 and 1. The first and last points keep their times.
    const struct {
        int Index;
        double Delta;
        bool KeepFollowing;
        std::vector<double> Times;
    } cases[] = {{1, 0.375, false, {0, 0.375, 0.5, 1}}, {1, 5, false, {0, 0.5, 0.5, 1}},
                 {1, -5, false, {0, 0, 0.5, 1}},        {0, 0.5, false, {0, 0.25, 0.5, 1}},
                 {3, 0.1, false, {0, 0.25, 0.5, 1}},    {1, 0.375, true, {0, 0.375, 0.625, 1}},
                 {1, 5, true, {0, 0.75, 1, 1}}};
    for (const auto& c : cases) {
        const auto map = Make<TMMap>(start);
        map->SetPoint(c.Index, c.Delta, 0.125f, c.KeepFollowing);
        // The value is taken even where the time was limited or refused.
        EXPECT_EQ(map->Points[c.Index].Value, 0.125f);
        for (int i = 0; i < 4; ++i) EXPECT_EQ(map->PointTime(i), c.Times[i]) << c.Index << " " << c.Delta << " " << i;
    }
}

TEST(MEnvelopeEdit, LoopsCloseWithoutAJump) {
    const auto envelope = Make({{0, 0}, {1, 1}, {2, 0.5f}});
    // An end of -1 stands for the last point, so the start takes the value of whichever point is
    // last.
    envelope->SetLoop(1, -1);
    EXPECT_EQ(envelope->Points[1].Value, 0.5f);
    envelope->InsertPoint(3, 0.75f, 0);  // the loop runs to the new end
    EXPECT_EQ(envelope->Points[1].Value, 0.75f);
    // A start behind its end clears the marker instead of being swapped.
    envelope->SetLoop(2, 1);
    EXPECT_EQ(envelope->LoopStart, -1);
    // Looping the whole curve appends a hold point to the four points; a second call finds the
    // curve closed and adds nothing.
    envelope->LoopWhole();
    EXPECT_EQ(envelope->Count(), 5);
    EXPECT_EQ(envelope->Points[4].Shape, esHold);
    envelope->LoopWhole();
    EXPECT_EQ(envelope->Count(), 5);
}

TEST(MEnvelopeEdit, CurvesFitTheirFixedLength) {
    const auto map = Make<TMMap>({{1, 0.5f}, {2, 1}, {4, 0}});
    // Times are divided by 4 to end at 1, and a point with the first value fills the start,
    // because the curve began at 1 and not at 0.
    map->FitToLength();
    EXPECT_EQ(Curve(*map), (Pairs{{0, 0.5f}, {0.25, 0.5f}, {0.5, 1}, {1, 0}}));
    map->FixedLength = 0.75;
    // The cut at 0.75 falls halfway between 1 at 0.5 and 0 at 1, so the new last point has the
    // value 0.5.
    map->TrimToLength();
    ASSERT_EQ(map->Count(), 4);
    EXPECT_NEAR(map->TotalLength(), 0.75, 1e-7);
    EXPECT_NEAR(map->Points[3].Value, 0.5, 1e-6);
    // The values 0.5, 0.5, 1, 0.5 become 0, 0, 0.5, 0, and inverting gives 1, 1, 0.5, 1.
    map->NormalizeValues(0, 0.5f);
    map->InvertValues();
    EXPECT_EQ(map->Points[2].Value, 0.5f);
    EXPECT_EQ(map->Points[0].Value, 1);
}

TEST(MEnvelopeEdit, DecimationRemovesWhatThePlainMethodRemoves) {
    std::mt19937 random(3);
    std::uniform_real_distribution<double> uniform;
    for (int round = 0; round < 300; ++round) {
        Pairs points;
        double time = 0, slope = 0, value = 0.5;
        for (int i = 0; i < 600; ++i) {
            points.emplace_back(time, float(value));
            // Long straight runs with rare bends, about one step in 30 without any time, and noise
            // in two rounds of three give both removable points and points that must stay.
            if (random() % 50 == 0) slope = uniform(random) * 0.02 - 0.01;
            time += random() % 30 ? uniform(random) * 0.01 : 0;
            value += slope + (round % 3) * 0.002 * uniform(random);
        }
        const auto fast = Make(points), plain = Make(points);
        for (const auto& envelope : {fast.get(), plain.get()}) {
            // Both copies get a mark, a bent segment and an attack end, so the passes also meet
            // points that are more than places on a line.
            envelope->Points[100].StepMark = 1;
            envelope->Points[200].Tension = 0.5f;
            envelope->AttackEnd = 300;
            envelope->Prepare();
        }
        fast->Decimate(0.01f);
        // Decimate has to equal three steps in this order: redundant points, a pass with a tiny
        // tolerance of 2^-20, then the weighted pass with the caller's tolerance.
        plain->RemoveRedundantPoints();
        PlainPass(*plain, 1.0 / 1048576, 0);
        PlainPass(*plain, 0.01f, 200);
        ASSERT_EQ(Curve(*fast).size(), Curve(*plain).size()) << round;
        for (int i = 0; i < fast->Count(); ++i) ASSERT_NEAR(fast->PointTime(i), plain->PointTime(i), 1e-9);
        // Without this, two methods that both remove next to nothing would agree and pass.
        ASSERT_LT(fast->Count(), 590);
        EXPECT_GE(fast->AttackEnd, 0);
    }
}

TEST(MEnvelopeEdit, DecimationKeepsBentSegments) {
    const auto envelope = Make({{0, 0}, {1, 0.25f}, {2, 0.5f}, {3, 0.75f}, {4, 1}});
    // The hold belongs to the segment from 1 to 2, so both of its ends stay. Point 3 lies on the
    // straight line from 2 to 4 and goes even with tolerance 0.
    envelope->Points[2].Shape = esHold;
    envelope->Decimate(0);
    EXPECT_EQ(Curve(*envelope), (Pairs{{0, 0}, {1, 0.25f}, {2, 0.5f}, {4, 1}}));
}

TEST(MEnvelopeEdit, SmoothingKeepsPlacesAndShifts) {
    // A step from 0 to 1 in the middle of two seconds.
    const Pairs step = {{0, 0}, {2, 0}, {2, 1}, {4, 1}};
    const auto halfway = [](const TCustomMEnvelope& envelope) {
        double time = 0;
        while (time < 4 && envelope.ValueAt(time) < 0.5) time += 0.001;
        // One unit of time is half a second here, so the step at time 2 lies at 1000 ms.
        return time / 2 * 1000;  // milliseconds
    };
    const std::vector<float> flat(201, 0.0f);  // a box of 201 ms
    for (double shift : {-100.0, 0.0, 150.0}) {
        const auto byImpulse = Make(step), byFollowers = Make(step);
        byImpulse->SmoothEnvelope(true, 0, 0, 0, 0, shift, flat, 0.0001f);
        EXPECT_NEAR(halfway(*byImpulse), 1000 + shift, 2) << shift;
        // A time of 0.1 is 50 ms past the middle of the 201 ms box, so about three quarters of the
        // step has come through.
        EXPECT_NEAR(byImpulse->ValueAt(2 + shift / 500 + 0.1), 0.75, 0.01);
        byFollowers->SmoothEnvelope(false, 250, 0.5, 250, 0.5, shift, {}, 0.0001f);
        EXPECT_NEAR(halfway(*byFollowers), 1000 + shift, 3) << shift;
    }
    const auto marked = Make(step);
    marked->Points[1].StepMark = 2;
    marked->LoopEnd = 2;
    marked->SmoothEnvelope(false, 50, 0.5, 50, 0.5, 0, {}, 0.001f);
    ASSERT_GE(marked->LoopEnd, 0);
    EXPECT_NEAR(marked->PointTime(marked->LoopEnd), 2, 1e-6);
    // Points 1 and 2 share time 2, one with the mark and one with the loop end; the point that
    // takes over must carry both.
    EXPECT_EQ(marked->Points[marked->LoopEnd].StepMark, 2);
}

TEST(MEnvelopeEdit, ALevelCurveFollowsTheSignal) {
    std::vector<float> signal(44100);
    for (size_t i = 0; i < signal.size(); ++i) signal[i] = i < 22050 ? 0.25f : -0.5f;
    const auto envelope = CreateEnvelope<TMEnvelope>();
    envelope->FromSampleEnvelope(signal, 44100, 0, 0, 0, 0);
    EXPECT_LT(envelope->Count(), 6);
    // Levels are taken from magnitudes and scaled so that the loudest is 1: 0.25 against 0.5 gives
    // 0.5. Time 1.5 is 0.75 seconds, inside the louder half.
    EXPECT_NEAR(envelope->ValueAt(0.5), 0.5, 1e-6);
    EXPECT_NEAR(envelope->ValueAt(1.5), 1, 1e-6);
    EXPECT_EQ(envelope->LoopStart, -1);
    // With loKeepBelowFull a peak of 0.5 stays 0.5 instead of growing to 1; this call also loops
    // the whole curve.
    envelope->FromSampleEnvelope(signal, 44100, 120, 0, 0, TCustomMEnvelope::loKeepBelowFull);
    EXPECT_NEAR(envelope->ValueAt(1.5), 0.5, 1e-6);
    EXPECT_EQ(envelope->LoopStart, 0);
    EXPECT_EQ(envelope->LoopEndIndex(), envelope->Count() - 1);
}

TEST(MEnvelopeEdit, SplittingAgainFindsTheSamePoint) {
    const auto map = Make<TMMap>({{0, 0}, {1, 1}});
    for (int turn = 0; turn < 2; ++turn)
        for (const double time : {1 / 3.0, 0.1, 0.7000001, 2.0}) map->SplitAt(time);
    // Two points and three splits; 2.0 lies past the end and adds nothing. The second turn must
    // recognise its points although their times are sums of rounded differences.
    EXPECT_EQ(map->Count(), 5);

    const auto all = Make<TMMap>({{0, 0}, {0.5, 1}, {1, 0}});
    const double times[] = {0.1, 0.25, 0.5, 0.75};
    all->SplitAtAll(times);
    const auto each = Make<TMMap>({{0, 0}, {0.5, 1}, {1, 0}});
    for (const double time : times) each->SplitAt(time);
    // Compared exactly, so splitting at all times together must round just as the single splits
    // do. The 0.5 is already a point.
    EXPECT_EQ(Curve(*all), Curve(*each));
}

TEST(MEnvelopeEdit, ACopyOfALaneIsTheLane) {
    const auto lane = Make<TMMap>({{0, 0.5f}, {0.3, 0.8f}, {1, 0.5f}});
    for (const double length : {2.5, 0.7}) {
        // The points still end at 1: a length of 2.5 leaves a rest behind them, while 0.7 cuts
        // through the segment from 0.3 to 1.
        lane->FixedLength = length;  // the sample has become longer or shorter
        const auto copy = lane->Clone();
        EXPECT_EQ(Curve(*copy), Curve(*lane));
        // A file says nothing of the length: it holds what is seen.
        TMemoryStream file;
        lane->StreamData(file, true);
        file.SetPosition(0);
        const auto loaded = CreateEnvelope<TMMap>();
        loaded->FixedLength = length;
        ASSERT_TRUE(loaded->StreamData(file, false));
        for (const double part : {0.1, 0.4, 0.9}) {
            const double time = part * length;
            EXPECT_NEAR(loaded->ValueAt(time), lane->ValueAt(time), 1e-6) << time << " of " << length;
        }
    }
}

// However it is bent: what a project brings back is what was heard.
TEST(MEnvelopeEdit, ASegmentThatTheSampleEndsInKeepsItsShapeInAFile) {
    for (int shape = esSingleCurve; shape <= esDoubleCurve3; ++shape)
        for (const float tension : {-0.9f, -0.3f, 0.0f, 0.4f, 1.0f})
            for (const double length : {0.2, 0.65, 0.83, 0.97}) {
                // Length 0.2 ends exactly on a point; the other three end inside the last segment,
                // from 0.5 to 1.
                const auto lane = Make<TMMap>({{0, 0.2f}, {0.2, 0.4f}, {0.5, 0.9f}, {1, 0.1f}});
                for (TMEnvPoint& point : lane->Points) {
                    point.Shape = uint8_t(shape);
                    point.Tension = tension;
                }
                lane->FixedLength = length;
                lane->Prepare();
                TMemoryStream file;
                lane->StreamData(file, true);
                file.SetPosition(0);
                const auto loaded = CreateEnvelope<TMMap>();
                loaded->FixedLength = length;
                ASSERT_TRUE(loaded->StreamData(file, false));
                int different = 0;  // the place of a jump may be off by a hair
                for (int i = 1; i < 1000; ++i) {
                    const double time = length * i / 1000;
                    different += std::abs(loaded->ValueAt(time) - lane->ValueAt(time)) > 1e-3;
                }
                EXPECT_LE(different, 1) << "shape " << shape << ", tension " << tension << ", length " << length;
                // A bent segment that is cut may need several points to keep its form, but their
                // number has to stay small.
                EXPECT_LT(loaded->Count(), 200) << "shape " << shape << ": can't be edited any more";
            }
}
