#pragma once
// The inner loops of the image functions, in one build for each instruction set.
#include "kelvara/kelvara.h"
#include "processor.h"

// Which source pixels make up one of the destination, along one axis.
struct ImageSpan {
    int first, count;
    int weight;  // index of the first of its weights
};

struct ImageLoops {
    // sum[i] = sum of weights[k] * rows[k * step + i]
    void (*addRows)(const Ipp8u* rows, ptrdiff_t step, const float* weights, int count, float* sum, int len);
    // One pixel of 1, 3 or 4 channels for each span of a row, into dst or mixed. The row has 3 readable values behind
    // its end, mixed has room for as many.
    void (*mixColumns)(const float* row, int channels, const ImageSpan* spans, const float* weights, Ipp8u* dst,
                       float* mixed, int len);
    // dst[i] = sum of weights[k] * rows[k][i]
    void (*mixRows)(const float* const* rows, const float* weights, int count, Ipp8u* dst, int len);
    // sum += added - removed; dst = the mean of area values
    void (*moveSums)(const Ipp32u* added, const Ipp32u* removed, Ipp32u* sum, int area, Ipp8u* dst, int len);
};
extern const ImageLoops imageLoopsSse2, imageLoopsAvx2;

inline const ImageLoops& BestImageLoops() {
    return HasAvx2() ? imageLoopsAvx2 : imageLoopsSse2;
}
