#pragma once
// The head of the convolution engine: the first taps of the impulse by direct convolution, without any delay.
//
// Its owner sees to it that only one operation runs at a time. None allocates except the constructor.
#include <vector>

#include "core/DSP_IPP.h"

class TDirectFIR {
public:
    TDirectFIR(int numChannels, int numTaps);  // silent until it gets taps; raises EOutOfMemory
    TDirectFIR(const TDirectFIR&) = delete;
    TDirectFIR& operator=(const TDirectFIR&) = delete;
    ~TDirectFIR();

    void SetTaps(const float* const* taps);  // fades over to them, unless it has heard nothing yet
    void Filter(const float* const* source, float* const* dest, int count);
    void ResetDelay();

private:
    void FreeStates();
    void Step();

    struct TTaps {
        std::vector<float> Current, Target;
    };
    std::vector<IppsFIRState_32f*> States;  // for each channel
    std::vector<TTaps> Taps;
    int StepsLeft = 0;  // until they reach the target
    bool HasInput = false;
};
