#pragma once
// The arithmetic of partitioned convolution: blocks of real samples, their spectra, and sums of spectrum products.
//
// A product of two blocks of B samples has 2B samples. Instead of a real transform of 2B samples, the blocks are
// polynomials modulo t^B = i, which a complex transform of only B points takes apart. The first half of the product
// comes back as the real part, the second half (what overlaps the next block) as the imaginary part. There is no
// special first or last bin, and the bins stay in the order in which the transform makes them, because a product
// doesn't care. A spectrum is 2B floats, aligned to 64 bytes, that only these routines understand.
//
// The widest vectors that the processor offers are picked at run time. All routines are real-time safe.
#include <memory>
#include <vector>

// Floats aligned for vector access; not initialised.
struct TAlignedFree {
    void operator()(float* data) const;
};
using TAlignedFloats = std::unique_ptr<float[], TAlignedFree>;
TAlignedFloats AllocateFloats(size_t count);  // raises EOutOfMemory
TAlignedFloats AllocateZeroed(size_t count);

// The routines of one instruction set.
struct TSpectrumKernel {
    int VectorSize;
    void (*Forward)(const float* block, float* spectrum, int size, const float* factors);
    void (*MultiplyAdd)(const float* const* inputs, const float* const* impulse, int count, float* sum, int size);
    void (*Inverse)(float* spectrum, float* overlap, float* out, int size, const float* factorsEnd);
};
extern const TSpectrumKernel SpectrumKernelSSE2, SpectrumKernelAVX2, SpectrumKernelAVX512;
const TSpectrumKernel& BestSpectrumKernel(int size);

class TBlockTransform {
public:
    explicit TBlockTransform(int size) : TBlockTransform(size, BestSpectrumKernel(size)) {}  // a power of two from 64
    TBlockTransform(int size, const TSpectrumKernel& kernel);
    int Size() const { return FSize; }

    // The spectrum of Size samples. Block is aligned like a spectrum.
    void Forward(const float* block, float* spectrum) const;

    // sum := the products of inputs[k] and impulse[k] for all k < count, added up.
    void MultiplyAdd(const float* const* inputs, const float* const* impulse, int count, float* sum) const;

    // Takes the spectrum back to samples, Size times too loud: out := first half + overlap, overlap := second half.
    // The spectrum is used up.
    void Inverse(float* spectrum, float* overlap, float* out) const;

private:
    int FSize;
    const TSpectrumKernel& Kernel;
    TAlignedFloats Factors;  // in the order in which Forward needs them; Inverse reads them backwards
    const float* FactorsEnd;
};
