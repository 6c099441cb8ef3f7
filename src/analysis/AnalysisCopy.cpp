#include "analysis/AnalysisCopy.h"

#include "dsp/SoundProcs.h"

void PrepareForAnalysis(TWAVSample& copy) {
    copy.ConvertFormat(1, sfFloat32);
    copy.SetSampleRate(AnalysisRate, DefaultResampleQuality);
    if (!copy.EnsureInMemory()) copy.FreeData(true);
}
