#include "sample/WAVEnvelope.h"

#include <gtest/gtest.h>

#include "dsp/DSP_MEnvelopeKinds.h"

TEST(WAVEnvelope, FollowsTheMeanOfTheChannels) {
    TWAVSample sample(2, sfInt16, 1000, true);
    sample.SampleRate = 1000;
    for (int i = 500; i < 1000; ++i) {
        sample.SetSample(i, 0, -0.5f);
        sample.SetSample(i, 1, -0.25f);
    }
    const auto envelope = CreateEnvelope<TMEnvelope>();
    EnvelopeFromSample(*envelope, sample, 0, 0, TCustomMEnvelope::loKeepBelowFull);
    EXPECT_NEAR(envelope->ValueAt(0.5), 0, 1e-6);  // half a second is one time unit
    EXPECT_NEAR(envelope->ValueAt(1.5), 0.375, 1e-4);
}
