#pragma once
// The small, fast routines on blocks of audio that everything else is composed of.
//
// A block is an array of 32-bit floats; a stereo block holds interleaved (left, right) frames. Counts are values for
// mono routines and frames for stereo ones. Source and destination may be the same block. Nothing here allocates
// (except TSplitStereoBuffer::Alloc), locks, or needs aligned memory.
#include <bit>
#include <cstdint>
#include <memory>

// Magnitudes below this are silence: states that fall below it are set to 0, so that nothing decays into denormals.
constexpr float DenormalThreshold = 0x1p-24f;

// ---- Scaling and adding
void AddScaled(const float* src, float* dst, int count, float gain);   // dst += src * gain
void CopyScaled(const float* src, float* dst, int count, float gain);  // dst = src * gain
void AddStereoFrames(const float* src, float* dst, int frames);        // dst += src
// Both channels of a frame times that frame's gain.
void ApplyGainCurveStereo(const float* src, float* dst, const float* gains, int frames);

// ---- Channels
void StereoToMonoScaled(const float* src, float* dst, int frames, float gain);  // (left + right) * gain
void MonoToStereoInPlace(float* buffer, int frames);                            // the buffer holds 2 * frames values

// Left and right blocks of one allocation.
struct TSplitStereoBuffer {
    float* Left = nullptr;
    float* Right = nullptr;

    void Alloc(int frames);  // zeroed
    void Free();

private:
    std::unique_ptr<float[]> Memory;
};
void SplitInt16Stereo(const int16_t* src, const TSplitStereoBuffer& pair, int frames, float scale);
void SplitStereo32(const float* src, const TSplitStereoBuffer& pair, int frames);
void JoinStereo32(const TSplitStereoBuffer& pair, float* dst, int frames);

// ---- 16-bit samples
void FloatToInt16Block(const float* src, int16_t* dst, int count, float scale);  // to nearest; too large values clip
void Int16ToFloatBlock(const int16_t* src, float* dst, int count, float scale);

// ---- Levels
void PeakAbs(const float* src, int count, float& peak);            // the largest magnitude, 0 for an empty block
void PeakAbsStereo(const float* src, float* dst, int frames);      // the larger magnitude of each frame
bool IsSilentBlock(const float* src, int count, float threshold);  // no magnitude above it; NaN is loud
void MinBlock(const float* src, float* dst, int count);            // dst = min(src, dst)
void ClipAbsBlock(float* buffer, int count, float max);            // magnitudes above max become max, signs stay
bool IsAllNumbers(const float* src, int64_t count);                // none is infinite or no number at all
void SilenceBeyond(float* buffer, int64_t count, float max);       // magnitudes from Max on become 0, and what is none
void FlushDenormals64(double* buffer, int count);                  // what is below DenormalThreshold becomes 0

// The larger of two floats that aren't negative, compared as integers.
inline float MaxPositive(float a, float b) {
    return std::bit_cast<int32_t>(a) > std::bit_cast<int32_t>(b) ? a : b;
}

// ---- A position that moves in steps, both in 32.32 fixed point.
struct TFixedPos {
    int32_t Position = 0;
    uint32_t Fraction = 0;  // in units of 2^-32
    int32_t StepPosition = 0;
    uint32_t StepFraction = 0;

    void SetStep(double step);
    void Reset() { Position = 0, Fraction = 0; }
    void Advance() { AdvanceBy(1); }
    void AdvanceBy(int n) {
        const uint64_t step = uint64_t(uint32_t(StepPosition)) << 32 | StepFraction;
        const uint64_t moved = (uint64_t(uint32_t(Position)) << 32 | Fraction) + step * uint64_t(int64_t(n));
        Position = int32_t(moved >> 32);
        Fraction = uint32_t(moved);
    }
};

// ---- Resampling qualities 1..10 as kernel lengths (half the number of source frames that a kernel spans).
constexpr int ResampleQualityTaps[] = {1, 3, 8, 12, 16, 32, 64, 128, 256, 256};
extern int DefaultResampleQuality;  // 4 until somebody sets another
extern int DefaultResampleTaps;
void SetDefaultResampleQuality(int quality);
