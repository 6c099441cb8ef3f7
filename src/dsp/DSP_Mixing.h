#pragma once
// Stereo gain: pan, volume and width as a 2x2 matrix, and ramps that keep a jump of any of them from clicking.
//
// Everything here is reentrant and real-time safe. Blocks are interleaved stereo frames; Src and Dst may be the same.

// How the pan laws share Volume out; Pan runs from -1 (left) to 1 (right).
void PanLawSinCos(float& left, float& right, float pan, float volume);  // constant power
void PanLawLinear(float& left, float& right, float pan, float volume);  // the near side stays at Volume

// The gain of a block that moves from Current towards Target: frame i gets Start + i * Step. No step is larger than
// MaxStep; Current becomes what the block's end reaches, and exactly 0 once it is too small to be heard.
void ComputeGainRamp(float& step, float& current, float& start, float target, float maxStep, int frames);

// left' = LL * left + LR * right, right' = RR * right + RL * left; frame i of a block uses gain + i * step.
struct TStereoMatrix {
    float LL = 1, RR = 1, LR = 0, RL = 0;
    float StepLL = 0, StepRR = 0, StepLR = 0, StepRL = 0;

    // Panning folds part of the attenuated side into the other one, so nothing of the signal gets lost. Steps stay.
    void SetPan(float pan, float volume, bool linear) { SetPanSeparation(pan, volume, 0, linear); }
    // Separation runs from -1 (twice the difference of the channels) over 0 (as it is) to 1 (mono).
    void SetPanSeparation(float pan, float volume, float separation, bool linear);
    bool IsSilent() const { return LL == 0 && RR == 0 && LR == 0 && RL == 0; }
};

// A matrix that follows its target from block to block: change Target at will, call Ramp once for each block.
struct TStereoRamp {
    TStereoMatrix Target;   // its steps aren't used
    TStereoMatrix Reached;  // its steps aren't used

    TStereoMatrix Ramp(int frames, float maxStep);  // the matrix to apply to the next block
};

// These return whether the matrix had steps.
bool MatrixStereo(const float* src, float* dst, int frames, const TStereoMatrix& matrix);     // dst = matrix * src
bool MatrixStereoAdd(const float* src, float* dst, int frames, const TStereoMatrix& matrix);  // dst += matrix * src

// dst = src * (gain + i * step) for frame i.
void CopyStereoRamped(const float* src, float* dst, int frames, float gain, float step);

// Scales a block by a gain that moves from Current towards Target.
void MixRamped(const float* src, float* dst, int frames, float target, float& current, float maxStep);
