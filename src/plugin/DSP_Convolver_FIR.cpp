#include "plugin/DSP_Convolver_FIR.h"

#include "vcl/SysUtils.h"

TDirectFIR::TDirectFIR(int numChannels, int numTaps) : States(numChannels) {
    const std::vector<float> silence(numTaps);
    for (IppsFIRState_32f*& state : States)
        if (ippsFIRInitAlloc_32f(&state, silence.data(), numTaps, nullptr) != ippStsNoErr) {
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

void TDirectFIR::SetTaps(const float* const* taps) {
    for (size_t c = 0; c < States.size(); ++c) ippsFIRSetTaps_32f(taps[c], States[c]);
}

void TDirectFIR::Filter(const float* const* source, float* const* dest, int count) {
    for (size_t c = 0; c < States.size(); ++c) ippsFIR_32f(source[c], dest[c], count, States[c]);
}

void TDirectFIR::ResetDelay() {
    for (IppsFIRState_32f* state : States) ippsFIRSetDlyLine_32f(state, nullptr);
}
