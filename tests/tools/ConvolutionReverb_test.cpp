#include "tools/ConvolutionReverb.h"

#include <gtest/gtest.h>

#include <cmath>

#include "sample/WAV.h"

namespace {

constexpr int Rate = 8000, First = 500, Last = 2499;

struct TNoise : TWAVSample {
    TNoise() : TWAVSample(2, sfFloat32, 4000, false) {
        SampleRate = StoredRate = Rate;
        GenerateNoise(0, Length - 1, false, 0.25f, 1);
    }
};

// Begins with silence, as a far wall does.
struct TImpulse : TWAVSample {
    TImpulse() : TWAVSample(2, sfFloat32, 900, true) {
        SampleRate = StoredRate = Rate;
        for (int i = 20; i < Length; i++)
            for (int c = 0; c < 2; c++) SetSample(i, c, float(std::exp(-i / 200.0) * std::sin(i * i + c)));
    }
};

// The same by its definition: every frame of the input starts a copy of the impulse.
std::vector<double> Expected(const TWAVSample& dry, const TWAVSample& impulse, int channel,
                             const TReverbSettings& settings) {
    const int tail = impulse.Length - 1, delay = int(settings.Offset * Rate / 1000);
    const int end = settings.AddTail ? std::max(Last + tail + delay, Last) : Last;
    std::vector<double> result(size_t(std::max(end + 1, dry.Length)));
    for (int i = 0; i < dry.Length; i++) result[size_t(i)] = dry.GetSample(i, channel);
    double energy = 0;
    for (int c = 0; c < 2; c++) {
        double sum = 0;
        for (int i = 0; i < impulse.Length; i++) sum += std::pow(double(impulse.GetSample(i, c)), 2);
        energy = std::max(energy, sum);
    }
    const double gain = settings.Wet / std::sqrt(energy);
    for (int i = First; i <= end; i++) {
        double sum = 0;
        for (int k = 0; k < impulse.Length; k++) {
            const int from = i - delay - k;
            const bool isHeard = from >= (settings.UseOutside ? 0 : First) &&
                                 from <= (settings.UseOutside && !settings.AddTail ? dry.Length - 1 : Last);
            if (isHeard) sum += double(dry.GetSample(from, channel)) * impulse.GetSample(k, channel);
        }
        double& x = result[size_t(i)];
        x = (i <= Last ? x * settings.Dry : x) + sum * gain;
    }
    return result;
}

TEST(ConvolutionReverb, EqualsAConvolutionByItsDefinition) {
    const TImpulse impulse;
    const std::pair<const char*, TReverbSettings> cases[] = {
        {"as it opens", {}},
        {"without tail", {.AddTail = false}},
        {"on its own", {.Dry = 0, .Wet = 1, .UseOutside = false}},
        {"later", {.Offset = 100, .UseOutside = false}},
        {"a little earlier", {.Offset = -50, .UseOutside = false}},
        {"earlier than the impulse is long", {.Offset = -150, .UseOutside = false}},
    };
    for (const auto& [what, settings] : cases) {
        SCOPED_TRACE(what);
        const TNoise dry;
        TWAVSample wet(dry, true);
        AddReverb(wet, First, Last, impulse, settings);
        for (int c = 0; c < 2; c++) {
            const std::vector<double> expected = Expected(dry, impulse, c, settings);
            ASSERT_EQ(size_t(wet.Length), expected.size());
            double worst = 0;
            for (int i = 0; i < wet.Length; i++)
                worst = std::max(worst, std::fabs(expected[size_t(i)] - wet.GetSample(i, c)));
            EXPECT_LT(worst, 1e-6);
        }
    }
}

TEST(ConvolutionReverb, TheTailMakesRoomForItself) {
    TNoise sample;
    AddReverb(sample, 2000, 3999, TImpulse(), {});
    EXPECT_EQ(sample.Length, 4000 + 899);
}

TEST(ConvolutionReverb, WithoutAnImpulseNothingChanges) {
    const TNoise dry;
    TWAVSample wet(dry, true);
    AddReverb(wet, First, Last, TWAVSample(), {.Dry = 0, .Wet = 1});
    EXPECT_EQ(std::memcmp(dry.FloatPtr(), wet.FloatPtr(), size_t(dry.DataSize())), 0);
}

// The largest step from frame to frame, in a sound without any.
TEST(ConvolutionReverb, ClickFreeEditsHaveNoStepsAtTheirEdges) {
    TWAVSample impulse(1, sfFloat32, 400, false);
    impulse.SampleRate = impulse.StoredRate = Rate;
    std::fill_n(impulse.FloatPtr(), 400, 1.0f);
    for (const bool useOutside : {false, true})
        for (const bool addTail : {false, true})
            for (const float dry : {0.0f, 1.0f}) {
                TWAVSample sample(1, sfFloat32, 4000, false);
                sample.SampleRate = sample.StoredRate = Rate;
                std::fill_n(sample.FloatPtr(), sample.Length, 0.5f);
                AddReverb(sample, First, Last, impulse,
                          {.Dry = dry, .Wet = 0.05f, .UseOutside = useOutside, .AddTail = addTail, .ClickFree = true});
                float step = 0;
                for (int i = 1; i < 3900; i++)
                    step = std::max(step, std::fabs(*sample.FloatPtr(i) - *sample.FloatPtr(i - 1)));
                EXPECT_LT(step, 0.02f) << useOutside << addTail << dry;
            }
}

// A room that answers with the sound itself, in the place of the dry one.
TEST(ConvolutionReverb, AClickFreeMomentReachesItsLevel) {
    TWAVSample click(1, sfFloat32, 1, false), sample(1, sfFloat32, 4000, false);
    click.SampleRate = click.StoredRate = sample.SampleRate = sample.StoredRate = Rate;
    *click.FloatPtr() = 1;
    std::fill_n(sample.FloatPtr(), sample.Length, 0.5f);
    AddReverb(sample, First, First + 159, click, {.Dry = 0, .Wet = 1, .AddTail = false, .ClickFree = true});
    for (int i = 0; i < sample.Length; i++) ASSERT_NEAR(*sample.FloatPtr(i), 0.5f, 0.02f) << i;
}

}  // namespace
