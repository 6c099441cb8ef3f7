#pragma once
// Real transforms of 2^order points. A spectrum has 2^(order - 1) + 1 bins, from 0 Hz to half the sample rate.
#include <complex>
#include <vector>

#include "kelvara/exports.h"

using TBin = std::complex<float>;

class TRealFFT {
public:
    explicit TRealFFT(int order) : Size(1 << order) {
        int specSize, initSize, workSize;
        ippsFFTGetSize_R_32f(order, IPP_FFT_DIV_INV_BY_N, ippAlgHintFast, &specSize, &initSize, &workSize);
        SpecMemory.resize(specSize);
        Work.resize(workSize);
        std::vector<Ipp8u> init(initSize);
        ippsFFTInit_R_32f(&Spec, order, IPP_FFT_DIV_INV_BY_N, ippAlgHintFast, SpecMemory.data(), init.data());
    }
    TRealFFT(const TRealFFT&) = delete;
    TRealFFT& operator=(const TRealFFT&) = delete;

    int Bins() const { return Size / 2 + 1; }
    void Forward(const float* signal, TBin* spectrum) {
        ippsFFTFwd_RToCCS_32f(signal, reinterpret_cast<float*>(spectrum), Spec, Work.data());
    }
    void Inverse(const TBin* spectrum, float* signal) {
        ippsFFTInv_CCSToR_32f(reinterpret_cast<const float*>(spectrum), signal, Spec, Work.data());
    }

    const int Size;

private:
    IppsFFTSpec_R_32f* Spec = nullptr;
    std::vector<Ipp8u> SpecMemory, Work;
};

// The smallest order whose transform spans this time: frames of one length in milliseconds at any sample rate.
inline int OrderForMs(double ms, double sampleRate) {
    int order = 6;
    while (order < 20 && (1 << order) < ms * sampleRate / 1000) ++order;
    return order;
}

std::vector<float> MakeHann(int size);  // periodic: shifted copies add up to a constant
