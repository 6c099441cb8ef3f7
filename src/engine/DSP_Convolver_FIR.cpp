#include "engine/DSP_Convolver_FIR.h"

#include <algorithm>

#include "vcl/SysUtils.h"

static constexpr int FadeSteps = 64, StepFrames = 4;

TDirectFIR::TDirectFIR(int numChannels, int numTaps) : States(numChannels), Taps(numChannels) {
    const std::vector<float> silence(numTaps);
    for (TTaps& taps : Taps) taps = {silence, silence};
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
    for (size_t c = 0; c < Taps.size(); ++c) std::copy_n(taps[c], Taps[c].Target.size(), Taps[c].Target.begin());
    StepsLeft = HasInput ? FadeSteps : 1;
}

// The taps of all channels come closer to their target.
void TDirectFIR::Step() {
    for (size_t c = 0; c < States.size(); ++c) {
        auto& [current, target] = Taps[c];
        for (size_t i = 0; i < current.size(); ++i) current[i] += (target[i] - current[i]) / float(StepsLeft);
        if (StepsLeft == 1) current = target;
        ippsFIRSetTaps_32f(current.data(), States[c]);
    }
    --StepsLeft;
}

void TDirectFIR::Filter(const float* const* source, float* const* dest, int count) {
    for (int done = 0; done < count;) {
        if (StepsLeft > 0) Step();
        const int now = StepsLeft > 0 ? std::min(count - done, StepFrames) : count - done;
        for (size_t c = 0; c < States.size(); ++c) ippsFIR_32f(source[c] + done, dest[c] + done, now, States[c]);
        done += now;
    }
    HasInput = true;
}

void TDirectFIR::ResetDelay() {
    for (IppsFIRState_32f* state : States) ippsFIRSetDlyLine_32f(state, nullptr);
    HasInput = false;
    StepsLeft = std::min(StepsLeft, 1);
}
