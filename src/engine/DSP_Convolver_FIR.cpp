#include "engine/DSP_Convolver_FIR.h"

#include "vcl/SysUtils.h"

TDirectFIR::TDirectFIR(const float* const* taps, int numChannels, int numTaps) : States(numChannels) {
    for (int c = 0; c < numChannels; ++c)
        if (ippsFIRInitAlloc_32f(&States[c], taps[c], numTaps, nullptr) != ippStsNoErr) {
            FreeStates();
            throw EOutOfMemory();
        }
}

TDirectFIR::~TDirectFIR() {
    FreeStates();
}

void TDirectFIR::FreeStates() {
    for (IppsFIRState_32f* state : States)
        if (state) ippsFIRFree_32f(state);
}

void TDirectFIR::Filter(const float* const* source, float* const* dest, int count) {
    for (size_t c = 0; c < States.size(); ++c) ippsFIR_32f(source[c], dest[c], count, States[c]);
}

void TDirectFIR::ResetDelay() {
    for (IppsFIRState_32f* state : States) ippsFIRSetDlyLine_32f(state, nullptr);
}
