#pragma once
#include "dsp/DSP_MEnvelope.h"
#include "sample/WAV.h"

// Rebuilds the envelope from the level of a sample, in its file or in memory: TCustomMEnvelope::FromSampleEnvelope with
// the mean of the channels, at the sample's rate and tempo. Nothing happens for an empty or unreadable sample.
void EnvelopeFromSample(TCustomMEnvelope& envelope, const TWAVSample& sample, double attackMs, double releaseMs,
                        int options);
