/*
 * Instantiates the transform with widths of eight floats and four doubles.
 */
#include "real_fft.h"

constinit const FftCode<float> fftAvx2_32f = MakeFftCode<float, 8>();
constinit const FftCode<double> fftAvx2_64f = MakeFftCode<double, 4>();
