/*
 * Applies gains to interleaved stereo floats, through a two-by-two matrix or with one gain for
 * both channels, and lets gains glide across a block instead of jumping. SetPanSeparation turns
 * pan, volume and separation into a matrix, Ramp turns the way from Reached to Target into start
 * gains and steps per frame, and the matrix functions run those over the samples. Reached, or the
 * caller's current gain in MixRamped, carries over between blocks, so each block must be ramped
 * once, with the frame count that is then processed.
 */
#include "dsp/DSP_Mixing.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "dsp/SoundProcs.h"

// The squares of both gains add up to volume squared at every pan. The centre gives each side
// 0.707 of the volume, which is why SetPanSeparation passes volume times the root of 2.
void PanLawSinCos(float& left, float& right, float pan, float volume) {
    const double angle = (double(pan) + 1) * (std::numbers::pi / 4);
    left = float(std::cos(angle) * volume);
    right = float(std::sin(angle) * volume);
}

void PanLawLinear(float& left, float& right, float pan, float volume) {
    left = right = volume;
    (std::signbit(pan) ? right : left) = (1 - std::fabs(pan)) * volume;
}

void ComputeGainRamp(float& step, float& current, float& start, float target, float maxStep, int frames) {
    start = current;
    step = target - start;
    if (step == 0) return;
    current = target;
    step /= float(frames);
    // A limited ramp stops short, and later blocks go on from there: from 0 to 1 over 100 frames
    // with maxStep 0.002, the step 0.01 becomes 0.002 and current ends at 0.2.
    if (std::fabs(step) > maxStep) {
        step = std::copysign(maxStep, step);
        current = start + step * float(frames);
    }
    // A gain that would end next to zero lands on exactly 0, so that later tests for 0 hold. If
    // start is 0 too, the step becomes 0 and no ramp begins.
    if (std::fabs(current) < DenormalThreshold) {
        current = 0;
        step = -start / float(frames);
    }
}

void TStereoMatrix::SetPanSeparation(float pan, float volume, float separation, bool linear) {
    LR = RL = 0;
    // Leaving early also keeps a volume of 0 out of the divisions below.
    if (volume == 0 || (pan == 0 && separation == 0)) {
        LL = RR = volume;
        return;
    }
    if (linear)
        PanLawLinear(LL, RR, pan, volume);
    else
        PanLawSinCos(LL, RR, pan, volume * std::numbers::sqrt2_v<float>);

    // How much of each output comes from the other input: what the pan law took away, plus the separation.
    float toLeft = pan < 0 ? 1 - RR / volume : 0;
    float toRight = pan > 0 ? 1 - LL / volume : 0;
    // Positive separation blends the channels, with 0 giving 0 and 1 giving 1; negative separation
    // makes the cross gains negative, which widens the image.
    const float merge = separation > 0 ? (std::pow(5.0f, separation) - 1) * 0.25f : separation;
    toLeft = std::min(toLeft + merge, 1.0f) * 0.5f;
    toRight = std::min(toRight + merge, 1.0f) * 0.5f;
    // LR is taken from LL before LL shrinks, so both still add up to the pan law's gain. Linear
    // pan 0.5 at volume 1 gives RL 0.25 and RR 0.75.
    LR = LL * toLeft;
    LL *= 1 - toLeft;
    RL = RR * toRight;
    RR *= 1 - toRight;
}

TStereoMatrix TStereoRamp::Ramp(int frames, float maxStep) {
    TStereoMatrix block;
    ComputeGainRamp(block.StepLL, Reached.LL, block.LL, Target.LL, maxStep, frames);
    ComputeGainRamp(block.StepRR, Reached.RR, block.RR, Target.RR, maxStep, frames);
    ComputeGainRamp(block.StepLR, Reached.LR, block.LR, Target.LR, maxStep, frames);
    ComputeGainRamp(block.StepRL, Reached.RL, block.RL, Target.RL, maxStep, frames);
    return block;
}

namespace {

inline __m128 LoadFrame(const float* frame) {
    // Reads just two floats, so an odd last frame never touches memory behind the buffer.
    return _mm_castsi128_ps(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(frame)));
}
inline void StoreFrame(float* frame, __m128 x) {
    _mm_storel_pi(reinterpret_cast<__m64*>(frame), x);
}

// dst = op(src, dst, frame numbers) over vectors of two frames; an odd last frame fills the lower half of one. The
// frame numbers let a ramp be computed afresh for each frame, so that no rounding adds up.
template <class Op>
inline void ForFramePairs(const float* src, float* dst, int frames, Op op) {
    __m128 numbers = _mm_setr_ps(0, 0, 1, 1);
    const __m128 two = _mm_set1_ps(2);
    int i = 0;
    for (; i + 2 <= frames; i += 2) {
        // Both inputs are loaded before the store, so src and dst may be the same buffer.
        _mm_storeu_ps(dst + 2 * i, op(_mm_loadu_ps(src + 2 * i), _mm_loadu_ps(dst + 2 * i), numbers));
        numbers = _mm_add_ps(numbers, two);
    }
    if (i < frames) StoreFrame(dst + 2 * i, op(LoadFrame(src + 2 * i), LoadFrame(dst + 2 * i), numbers));
}

// Writes Value or adds it to what is there.
template <bool Add>
inline __m128 Put(__m128 value, __m128 there) {
    if constexpr (Add) return _mm_add_ps(there, value);
    return value;
}

// Returns true if the gains moved within the block.
template <bool Add>
bool ApplyMatrix(const float* src, float* dst, int frames, const TStereoMatrix& m) {
    const __m128 direct = _mm_setr_ps(m.LL, m.RR, m.LL, m.RR), cross = _mm_setr_ps(m.LR, m.RL, m.LR, m.RL);
    const auto swapped = [](__m128 x) { return _mm_shuffle_ps(x, x, _MM_SHUFFLE(2, 3, 0, 1)); };

    if (m.StepLL != 0 || m.StepRR != 0 || m.StepLR != 0 || m.StepRL != 0) {
        const __m128 directStep = _mm_setr_ps(m.StepLL, m.StepRR, m.StepLL, m.StepRR);
        const __m128 crossStep = _mm_setr_ps(m.StepLR, m.StepRL, m.StepLR, m.StepRL);
        ForFramePairs(src, dst, frames, [=](__m128 s, __m128 d, __m128 frame) {
            const __m128 a = _mm_mul_ps(s, _mm_add_ps(direct, _mm_mul_ps(frame, directStep)));
            const __m128 b = _mm_mul_ps(swapped(s), _mm_add_ps(cross, _mm_mul_ps(frame, crossStep)));
            return Put<Add>(_mm_add_ps(a, b), d);
        });
        return true;
    }
    if (m.LR != 0 || m.RL != 0) {
        ForFramePairs(src, dst, frames, [=](__m128 s, __m128 d, __m128) {
            return Put<Add>(_mm_add_ps(_mm_mul_ps(s, direct), _mm_mul_ps(swapped(s), cross)), d);
        });
        return false;
    }
    // Replacing with unity gain can be skipped only in place; another dst still needs the copy.
    const bool nothingToDo = Add ? m.LL == 0 && m.RR == 0 : m.LL == 1 && m.RR == 1 && src == dst;
    if (!nothingToDo)
        ForFramePairs(src, dst, frames, [=](__m128 s, __m128 d, __m128) { return Put<Add>(_mm_mul_ps(s, direct), d); });
    return false;
}

}  // namespace

bool MatrixStereo(const float* src, float* dst, int frames, const TStereoMatrix& matrix) {
    return ApplyMatrix<false>(src, dst, frames, matrix);
}

bool MatrixStereoAdd(const float* src, float* dst, int frames, const TStereoMatrix& matrix) {
    return ApplyMatrix<true>(src, dst, frames, matrix);
}

void CopyStereoRamped(const float* src, float* dst, int frames, float gain, float step) {
    const __m128 g = _mm_set1_ps(gain), s = _mm_set1_ps(step);
    ForFramePairs(src, dst, frames,
                  [=](__m128 x, __m128, __m128 frame) { return _mm_mul_ps(x, _mm_add_ps(g, _mm_mul_ps(frame, s))); });
}

void MixRamped(const float* src, float* dst, int frames, float target, float& current, float maxStep) {
    float gain, step;
    ComputeGainRamp(step, current, gain, target, maxStep, frames);
    // A step of 0 means the gain holds for the whole block, so cheaper copies will do.
    if (step != 0)
        CopyStereoRamped(src, dst, frames, gain, step);
    else if (gain == 0)
        std::memset(dst, 0, 2 * sizeof(float) * size_t(frames));
    else if (gain != 1)
        CopyScaled(src, dst, 2 * frames, gain);
    else if (src != dst)
        std::memmove(dst, src, 2 * sizeof(float) * size_t(frames));
}
