/*
 * Picks the vector routines for a block transform and prepares the table of factors they read. The
 * arithmetic comes from DSP_Convolver_Kernel.h, built here for vectors of four floats.
 * TFactorWriter walks the tree of nodes depth first, each node before its children, so that
 * Forward can read the table from the start and Inverse from FactorsEnd backwards. After
 * construction the table stays unchanged, and TBlockTransform merely hands its calls to the
 * kernel.
 */
#include "engine/DSP_Convolver_Spectrum.h"

#include <emmintrin.h>

#include <cmath>
#include <cstring>
#include <new>
#include <numbers>
#include <vector>

#include "vcl/SysUtils.h"

using V = __m128;

#include "engine/DSP_Convolver_Kernel.h"

const TSpectrumKernel SpectrumKernelSSE2 = {W, Forward, MultiplyAdd, Inverse};

const TSpectrumKernel& BestSpectrumKernel(int size) {
    // A leaf of the transform has VectorSize squared points, so 16 floats need a size of 256. AVX2
    // needs only 64, the smallest size allowed.
    const auto fits = [size](const TSpectrumKernel& kernel) { return size >= kernel.VectorSize * kernel.VectorSize; };
    if (__builtin_cpu_supports("avx512f") && fits(SpectrumKernelAVX512)) return SpectrumKernelAVX512;
    return __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma") ? SpectrumKernelAVX2 : SpectrumKernelSSE2;
}

void TAlignedFree::operator()(float* data) const {
    ::operator delete(data, std::align_val_t(64));
}

TAlignedFloats AllocateFloats(size_t count) {
    void* data = ::operator new(count * sizeof(float), std::align_val_t(64), std::nothrow);
    if (!data) throw EOutOfMemory();
    return TAlignedFloats(static_cast<float*>(data));
}

TAlignedFloats AllocateZeroed(size_t count) {
    TAlignedFloats result = AllocateFloats(count);
    std::memset(result.get(), 0, count * sizeof(float));
    return result;
}

// ---- The factors, written in the order in which the nodes are visited: see DSP_Convolver_Kernel.h. In a node of n
// numbers t^n = e^(i*angle), so its factor has half that angle.
namespace {
class TFactorWriter {
public:
    explicit TFactorWriter(int vectorSize) : W(vectorSize) {}
    std::vector<float> Factors;

    // The angle is that of t^B = i. Node halves twice at a time, so an odd number of halvings
    // needs one extra at the top: with W = 8, size 1024 takes four down to 64, but 512 takes three
    // and is first split into two nodes of 256.
    void Root(int size) {
        const double angle = std::numbers::pi / 2;
        int levels = 0;
        for (int s = size; s > W * W; s /= 2) ++levels;
        if (levels % 2 == 0) return Node(size, angle);
        TwoLevels(angle);  // of which only the first is used
        Node(size / 2, angle / 2);
        Node(size / 2, angle / 2 + std::numbers::pi);
    }

private:
    const int W;

    void Number(double angle) {
        Factors.push_back(float(std::cos(angle)));
        Factors.push_back(float(std::sin(angle)));
    }
    void TwoLevels(double angle) {
        Number(angle / 2);
        Number(angle / 4);
        // Zeros fill up a whole vector, so what follows starts at a multiple of W floats.
        Factors.resize(Factors.size() + W - 4);
    }
    void Node(int size, double angle) {
        if (size == W * W) return Leaf(angle);
        TwoLevels(angle);
        // Halving twice gives a/4, a/4 + pi, a/4 + pi/2 and a/4 + 3pi/2 in this order, hence 0, 2,
        // 1, 3.
        for (int child : {0, 2, 1, 3}) Node(size / 4, angle / 4 + child * std::numbers::pi / 2);
    }

    // The factors of all levels down to W nodes, one for each two siblings; angles becomes those of the W nodes.
    std::vector<double> Levels(std::vector<double>& angles) const {
        std::vector<double> factors;
        while (int(angles.size()) < W) {
            std::vector<double> children;
            for (size_t i = 0; i < angles.size(); ++i) {
                // The sibling's angle is larger by pi, so its factor is this one turned by pi/2, a
                // multiplication by i that needs no entry of its own.
                if (i % 2 == 0) factors.push_back(angles[i] / 2);
                children.push_back(angles[i] / 2);
                children.push_back(angles[i] / 2 + std::numbers::pi);
            }
            angles = children;
        }
        return factors;
    }
    void Leaf(double angle) {
        std::vector<double> lanes = {angle};
        // This call also replaces the one angle in lanes by W angles, which the loop below relies
        // on.
        const std::vector<double> single = Levels(lanes);
        std::vector<std::vector<double>> byLane;
        for (double lane : lanes) {
            std::vector<double> start = {lane};
            byLane.push_back(Levels(start));
        }
        for (size_t i = 0; i < single.size(); ++i) {
            // Each factor becomes a vector of W cosines, then one of W sines, one lane for each
            // node.
            for (const auto& lane : byLane) Factors.push_back(float(std::cos(lane[i])));
            for (const auto& lane : byLane) Factors.push_back(float(std::sin(lane[i])));
        }
        for (double factor : single) Number(factor);
    }
};
}  // namespace

// The size must be a power of two and at least VectorSize squared, or the recursion in Node would
// miss the leaf size and not end.
TBlockTransform::TBlockTransform(int size, const TSpectrumKernel& kernel) : FSize(size), Kernel(kernel) {
    TFactorWriter writer(Kernel.VectorSize);
    writer.Root(size);
    Factors = AllocateFloats(writer.Factors.size());
    std::memcpy(Factors.get(), writer.Factors.data(), writer.Factors.size() * sizeof(float));
    FactorsEnd = Factors.get() + writer.Factors.size();
}

void TBlockTransform::Forward(const float* block, float* spectrum) const {
    Kernel.Forward(block, spectrum, FSize, Factors.get());
}
void TBlockTransform::MultiplyAdd(const float* const* inputs, const float* const* impulse, int count,
                                  float* sum) const {
    Kernel.MultiplyAdd(inputs, impulse, count, sum, FSize);
}
void TBlockTransform::Inverse(float* spectrum, float* overlap, float* out) const {
    Kernel.Inverse(spectrum, overlap, out, FSize, FactorsEnd);
}
