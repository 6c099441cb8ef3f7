#include "tools/Amp.h"

#include <cmath>

double VolumeSliderGain(double position) {
    const double size = std::abs(position);
    return size == 1 ? position : std::copysign((std::pow(3, size) - 1) / 2, position);
}

TStereoMatrix AmpMatrix(const TAmpSettings& settings) {
    TStereoMatrix matrix;
    matrix.SetPanSeparation(float(settings.Pan), float(settings.Volume), float(settings.Separation),
                            settings.LinearPan);
    for (float* const toLeft : {&matrix.LL, &matrix.LR}) *toLeft = float(*toLeft * settings.LeftVolume);
    for (float* const toRight : {&matrix.RR, &matrix.RL}) *toRight = float(*toRight * settings.RightVolume);
    return matrix;
}

void Amp(TWAVSample& sample, int first, int last, const TAmpSettings& settings) {
    sample.ApplyStereoMatrix(first, last, AmpMatrix(settings));
}
