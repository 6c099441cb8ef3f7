#include "analysis/AnalysisCopy.h"

#include "dsp/SoundProcs.h"

// Channels of opposite polarity would cancel out.
static void AlignPolarity(TWAVSample& copy) {
    float* frames = copy.FloatPtr();
    double product = 0;
    for (int i = 0; i < copy.Length; ++i) product += double(frames[2 * i]) * frames[2 * i + 1];
    if (product < 0)
        for (int i = 0; i < copy.Length; ++i) frames[2 * i + 1] *= -1;
}

void PrepareForAnalysis(TWAVSample& copy) {
    if (copy.Channels == 2) {
        copy.ConvertFormat(2, sfFloat32);
        if (copy.EnsureInMemory() && !copy.IsEmpty()) AlignPolarity(copy);
    }
    copy.ConvertFormat(1, sfFloat32);
    copy.SetSampleRate(AnalysisRate, DefaultResampleQuality);
    if (!copy.EnsureInMemory()) copy.FreeData(true);
}
