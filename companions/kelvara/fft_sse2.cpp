/*
 * Instantiates the transform with widths of four floats and two doubles.
 */
#include "real_fft.h"

constinit const FftCode<float> fftSse2_32f = MakeFftCode<float, 4>();
constinit const FftCode<double> fftSse2_64f = MakeFftCode<double, 2>();
