#include "plugin/ImpulseBuilder.h"

#include "host/PlugSounds.h"

// What earlier builds have found out is used again: never for another sound.
TEST(ImpulseBuilder, WhatWasBuiltBeforeChangesNothing) {
    const auto makeSource = [](double noise, double tone) {  // a clap, then a tone
        auto sample = std::make_shared<TWAVSample>(2, sfFloat32, 60000, false);
        const TFrames clap = Noise(60000, 1, 0.0005);
        for (size_t i = 0; i < clap.size(); ++i)
            sample->FloatPtr()[i] = float(i < 40000 ? noise * clap[i] : tone * std::sin(0.05 * double(i / 2)));
        return sample;
    };
    const auto both = makeSource(1, 0.1), clap = makeSource(1, 0), loud = makeSource(5, 0.1);
    const struct {
        std::shared_ptr<const TWAVSample> Source;
        int First;
        bool Normalize;
        float SelfConvolution;
        bool IsFadedIn;
    } builds[] = {
        {both, 0, true, 0, false},      {both, 0, true, 1, false},      {both, 25000, true, 1, false},
        {both, 25000, false, 1, false}, {loud, 25000, false, 1, false}, {both, 25000, false, 1, false},
        {both, 0, false, 1, false},     {both, 0, false, 1, true},      {clap, 0, true, 1, false},
    };
    TKnownImpulse known;
    for (const auto& build : builds) {
        TImpulseSettings settings;
        settings.Source = build.Source;
        settings.First = build.First;
        settings.Normalize = build.Normalize;
        settings.SelfConvAmount = build.SelfConvolution;
        if (build.IsFadedIn) {
            settings.Envelopes.CreateMaps(1);
            TVolMap& volume = settings.Envelopes.Map(1);
            volume.ClearPoints();
            volume.AddPoint(0, 0, 0);
            volume.AddPoint(1, 0.5f, 0);
            volume.Prepare();
        }
        TWAVSample next, alone;
        TKnownImpulse nothing;
        BuildImpulse(settings, next, known);
        BuildImpulse(settings, alone, nothing);
        ASSERT_EQ(next.Length, alone.Length);
        for (int i = 0; i < 2 * next.Length; ++i)
            ASSERT_NEAR(next.FloatPtr()[i], alone.FloatPtr()[i], 1e-6) << &build - builds << ", value " << i;
    }
}

TEST(ImpulseBuilder, ADamagedSampleRateBreaksNothing) {
    const auto sample = std::make_shared<TWAVSample>(2, sfFloat32, 60000, true);
    sample->SampleRate = 67e6;
    sample->GenerateNoise(0, 59999, false, 0.5f, 1);
    TImpulseSettings settings;
    settings.Source = sample;
    TWAVSample impulse;
    TKnownImpulse nothing;
    BuildImpulse(settings, impulse, nothing);
    EXPECT_GT(impulse.Length, 0);
}
