#pragma once
// Reads a sample at any speed, forwards and backwards, and writes 32-bit floats: the system's sample-rate converter and
// the player of its previews.
//
// Set the quality, then the source, then the speed (again whenever the pitch changes), then call Render as often as
// needed. Above speed 1 the kernel becomes a low-pass, so nothing aliases. One thread drives a resampler; rendering and
// SetSpeed never allocate or lock, and a sample that was left in its file is read through the resampler's own view.
#include <span>

#include "dsp/ElastiqueAPI.h"
#include "sample/DSP_ResampleKernels.h"
#include "sample/WAV.h"

class TResampler : private TElastiqueResampleSourceInputProvider {
public:
    // The renderer tells the output rate to the time-stretching library, for UseLibrary.
    explicit TResampler(const TAudioRenderer* output = nullptr) : Output(output) {}

    void SetQuality(int taps);  // the half length of the kernel: 1 linear, 3 six points, more a windowed sinc up to 512
    // Reads frames First..Last (-1: to the end) of a sample that stays where it is. With Loop it goes round
    // LoopStart..LoopEnd, or the sample's own loop when one of them is negative, or else the whole range.
    void SetSource(const TWAVSample& sample, bool loop = false, int first = 0, int last = -1, int loopStart = -1,
                   int loopEnd = -1);
    void SetSpeed(double speed);  // source frames per output frame; negative reads backwards
    void SetLowPass(bool on);
    void SetLooping(bool on);
    void RestartLoop() { FLoopCount = 0; }
    void Skip(double frames) { Position += FSpeed * frames; }

    // These write Count frames, in stereo always with ToStereo, and return how many there were: fewer when the source
    // ended. With PlayPastEnd all are written and the result says where it ended.
    int Render(float* dest, int count, bool toStereo);
    int RenderReversible(float* dest, int count, bool toStereo) { return Render(dest, count, toStereo); }
    int RenderMapped(float* dest, int count, bool toStereo);
    // One frame for each position, which are source frames; the position becomes the last of them.
    int RenderPositions(float* dest, std::span<const double> positions, bool toStereo);

    double Position = 0;       // the source frame that comes next
    bool ZeroOutside = false;  // beyond the ends there is silence, not the first or last frame
    bool PlayPastEnd = false;
    // RenderMapped leaves the conversion to the time-stretching library, if there is one; the speed doesn't count then.
    // Set it before the source.
    bool UseLibrary = false;

    double Speed() const { return FSpeed; }
    int First() const { return FFirst; }
    int End() const { return FEnd; }  // behind the last frame
    int LoopStart() const { return FLoopStart; }
    int LoopEnd() const { return FLoopEnd; }                     // behind the loop's last frame
    const TResampleKernel& GetKernel() const { return Kernel; }  // as it is at this speed
    int KernelLength() const { return Kernel.HalfLength; }

private:
    static constexpr int BlockFrames = 256;  // what is interpolated in one go

    void fillNextInputBlock(int64_t lReadPosition, int32_t iNumFrames, float** arrayOfChannels) override;
    bool KeepInside();
    bool IsDirect(int64_t frame) const;
    int DirectFrames(int count) const;
    int RenderExact(float* dest, int count);
    void RenderDirect(float* dest, int count);
    void RenderEdge(float* dest, double position);

    const TWAVSample* Sample = nullptr;
    TWAVMapView View;
    int FFirst = 0, FEnd = 0;
    int FLoopStart = 0, FLoopEnd = 0;  // the whole range when there is no loop
    int FLoopCount = 0;                // how often the position went from the loop's end to its start
    bool FLooping = false;
    double FSpeed = 1;

    TResampleKernel Kernel;
    int BaseLength = 0;  // the half length that SetQuality chose; high speeds need longer kernels
    bool LowPass = true;
    TInterpolate Interpolate = nullptr;
    const TAudioRenderer* Output;
    TElastiquePtr<IResampleSource> LibrarySource;
    double LibraryPosition = 0;  // where it goes on by itself
    // The frames around a position near an end or a loop's joint, put together as the kernel wants them.
    alignas(32) uint8_t Edge[(2 * MaxKernelLength + 1) * 8];
};
