#pragma once
// Clean edges of sample ranges, and the removal of slow drift.
#include <cstdint>

// The offset from Frame, within Lo..Hi (Lo <= 0 <= Hi), of the nearest zero crossing. Without one that both channels
// share, the nearest of a single channel; without any, the quietest frame. Frames are 16-bit integers or floats.
int FindZeroCrossingStereo(const void* frame, int lo, int hi, bool isFloat);
int FindZeroCrossing(const void* frame, int lo, int hi, bool isFloat);  // mono

// Fades the start of a range out towards its edge, the low frequencies first: 5 ms times Amount. Backwards fades the
// end instead, over 40 ms; Frames then points at the last frame. Zeros at the edge are skipped.
void SweepFadeRange(float* frames, int sampleRate, int count, int channels, bool backwards, double amount);

// A follower of second order that is pulled towards the input; what it can't follow is the output.
struct THighPass {
    float Stiffness = 0;  // 0..1
    float Retention = 0;  // how much of its velocity it keeps, 0..1
    double Position = 0, Velocity = 0;
};
void ResetHighPass(THighPass& state);
void HighPassBlock(THighPass& state, const float* src, float* dst, int count);
