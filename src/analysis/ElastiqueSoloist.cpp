#include "analysis/ElastiqueSoloist.h"

TElastiquePtr<IPitchMarks> CreatePitchMarks() {
    const auto create = FindElastiqueFunction<decltype(SolPitchAn_CreatePitchMarks)>("SolPitchAn_CreatePitchMarks");
    return TElastiquePtr<IPitchMarks>(create ? create() : nullptr);
}

TElastiquePtr<IPitchAnalyser> CreatePitchAnalyzer(IPitchMarks& marks, float sampleRate, int channels) {
    const auto create = FindElastiqueFunction<decltype(SolPitchAn_CreateInstance)>("SolPitchAn_CreateInstance");
    return TElastiquePtr<IPitchAnalyser>(create ? create(&marks, sampleRate, channels) : nullptr);
}
