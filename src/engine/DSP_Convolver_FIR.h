#pragma once
// The head of the convolution engine: the first taps of the impulse by direct convolution, without any delay.
//
// Its owner sees to it that only one operation runs at a time. None allocates except the constructor.
#include <vector>

#include "core/DSP_IPP.h"

class TDirectFIR {
public:
    TDirectFIR(const float* const* taps, int numChannels, int numTaps);  // raises EOutOfMemory
    TDirectFIR(const TDirectFIR&) = delete;
    TDirectFIR& operator=(const TDirectFIR&) = delete;
    ~TDirectFIR();

    void Filter(const float* const* source, float* const* dest, int count);
    void ResetDelay();

private:
    void FreeStates();

    std::vector<IppsFIRState_32f*> States;  // for each channel
};
