// The real FFT: sizes, specifications and layouts around the transform of real_fft.h.
#include <cmath>
#include <cstdint>
#include <memory>
#include <new>
#include <numbers>

#include "fft_plan.h"
#include "loops.h"
#include "processor.h"

// Splits the index of a root: its low order / 2 bits choose from fine, the rest from coarse. For
// order 5 the tables have 4 and 8 entries, and root 13 is fine[1] * coarse[3], as 1/32 + 3/8 =
// 13/32 of a turn. The memory stays the caller's and must hold Size(order) roots, 12 here.
FftRoots::FftRoots(int order, Root* memory)
    : fineBits(order / 2), mask((size_t(1) << fineBits) - 1), fine(memory), coarse(memory + mask + 1) {
    const auto fill = [](Root* table, int count, double step) {
        for (int k = 0; k < count; ++k) table[k] = {std::cos(step * k), -std::sin(step * k)};
    };
    fill(fine, 1 << fineBits, std::ldexp(2 * std::numbers::pi, -order));
    fill(coarse, 1 << (order - fineBits), std::ldexp(2 * std::numbers::pi, fineBits - order));
}

namespace {

constexpr size_t alignment = 64;

// Moves up to the next multiple of 64, at most 63 bytes on: address 100 becomes 128. The buffer
// sizes include 64 extra bytes for this.
template <class T>
T* Align(void* memory) {
    return reinterpret_cast<T*>((reinterpret_cast<uintptr_t>(memory) + alignment - 1) & ~uintptr_t(alignment - 1));
}

// The argument just selects the type. Init and the transforms ask HasAvx2 anew, so a specification
// is run by the code that filled it as long as the answer stays the same.
const FftCode<float>& Code(float) {
    return HasAvx2() ? fftAvx2_32f : fftSse2_32f;
}
const FftCode<double>& Code(double) {
    return HasAvx2() ? fftAvx2_64f : fftSse2_64f;
}

// Header of a block in the caller's memory, with the factors directly behind it. Its size is a
// multiple of 64, so the factors are aligned too.
template <class T>
struct alignas(alignment) Spec {
    // Run compares valid with this and refuses a block that Init hasn't marked.
    static constexpr int mark = 0x5446464b;

    int valid;  // equal to mark
    FftPlan<T> plan;

    T* Factors() { return reinterpret_cast<T*>(this + 1); }
};

// Fills in all of the plan but its factors pointer, which Init sets. The half must be known before
// arrange is called, which in turn gives the factorCount that GetSize needs.
template <class T>
IppStatus Prepare(int order, int flag, FftPlan<T>& plan) {
    if (order < 1 || order > 24) return ippStsFftOrderErr;
    const T n = T(1 << order), one = 1;
    plan.half = size_t(1) << (order - 1);
    // In the first three cases the two scales multiply to 1 / n, which cancels the factor n of an
    // unscaled round trip. For order 10 and IPP_FFT_DIV_BY_SQRTN both are 1/32.
    switch (flag) {
        case IPP_FFT_DIV_FWD_BY_N:
            plan.forwardScale = 1 / n, plan.inverseScale = 1;
            break;
        case IPP_FFT_DIV_INV_BY_N:
            plan.forwardScale = 1, plan.inverseScale = 1 / n;
            break;
        case IPP_FFT_DIV_BY_SQRTN:
            plan.forwardScale = plan.inverseScale = one / std::sqrt(n);
            break;
        case IPP_FFT_NODIV_BY_ANY:
            plan.forwardScale = plan.inverseScale = 1;
            break;
        default:
            return ippStsFftFlagErr;
    }
    Code(T()).arrange(plan);
    return ippStsNoErr;
}

template <class T>
IppStatus GetSize(int order, int flag, int* specSize, int* initSize, int* workSize) {
    if (!specSize || !initSize || !workSize) return ippStsNullPtrErr;
    FftPlan<T> plan;
    // A trial plan tells how much is needed. The work size fits an int even for order 24 in
    // doubles: 64 + 4 * (8388608 + 24) * 8 = 268436288 bytes.
    if (const IppStatus status = Prepare(order, flag, plan)) return status;
    *specSize = int(alignment + sizeof(Spec<T>) + plan.factorCount * sizeof(T));
    *initSize = int(alignment + FftRoots::Size(order) * sizeof(FftRoots::Root));
    *workSize = int(alignment + plan.WorkCount() * sizeof(T));
    return ippStsNoErr;
}

// Builds the specification inside specMemory, which the caller must keep and not move, as the plan
// points to factors within it. The roots in initBuffer are needed for this call alone. The pointer
// returned may lie up to 63 bytes past specMemory, so it isn't the one to free.
template <class T>
IppStatus Init(Spec<T>** spec, int order, int flag, Ipp8u* specMemory, Ipp8u* initBuffer) {
    if (!spec || !specMemory || !initBuffer) return ippStsNullPtrErr;
    FftPlan<T> plan;
    if (const IppStatus status = Prepare(order, flag, plan)) return status;
    Spec<T>* made = new (Align<void>(specMemory)) Spec<T>{Spec<T>::mark, plan};
    made->plan.factors = made->Factors();
    Code(T()).fill(plan, made->Factors(), FftRoots(order, Align<FftRoots::Root>(initBuffer)));
    *spec = made;
    return ippStsNoErr;
}

// The caller's work buffer, or one for this call.
template <class T>
class Work {
public:
    Work(const FftPlan<T>& plan, Ipp8u* buffer) {
        // If the allocation fails, memory stays null, which Run turns into ippStsMemAllocErr.
        if (!buffer) own.reset(buffer = new (std::nothrow) Ipp8u[alignment + plan.WorkCount() * sizeof(T)]);
        memory = buffer ? Align<T>(buffer) : nullptr;
    }
    T* memory;

private:
    // Keeps the address as allocated, which delete needs; memory may lie further on.
    std::unique_ptr<Ipp8u[]> own;
};

enum class Layout { Pack, CCS, Perm };

// Calls transform(bins, first, last, work) with the places that the layout has in a spectrum.
template <class T, class Spectrum, class Transform>
IppStatus Run(const void* signal, Spectrum* spectrum, const Spec<T>* spec, Ipp8u* buffer, Layout layout,
              Transform transform) {
    if (!signal || !spectrum || !spec) return ippStsNullPtrErr;
    if (spec->valid != spec->mark) return ippStsContextMatchErr;
    const Work<T> work(spec->plan, buffer);
    if (!work.memory) return ippStsMemAllocErr;
    const size_t n = 2 * spec->plan.half;
    switch (layout) {
        case Layout::Pack:
            // Bin 1 is at bins[2], which has to be spectrum[1] here, hence the start one place
            // earlier.
            transform(spectrum - 1, spectrum[0], spectrum[n - 1], work.memory);
            break;
        case Layout::CCS:
            transform(spectrum, spectrum[0], spectrum[n], work.memory);
            break;
        case Layout::Perm:
            transform(spectrum, spectrum[0], spectrum[1], work.memory);
            break;
    }
    return ippStsNoErr;
}

template <class T>
IppStatus Forward(const T* src, T* dst, const Spec<T>* spec, Ipp8u* buffer, Layout layout) {
    const IppStatus status = Run(src, dst, spec, buffer, layout, [&](T* bins, T& first, T& last, T* work) {
        Code(T()).forward(spec->plan, src, bins, first, last, work);
    });
    // CCS spells out the zero imaginary parts of the two real bins, so dst needs n + 2 places.
    // This waits for the transform because dst may be src, and a sample would be lost.
    if (status == ippStsNoErr && layout == Layout::CCS) dst[1] = dst[2 * spec->plan.half + 1] = 0;
    return status;
}

template <class T>
IppStatus Inverse(const T* src, T* dst, const Spec<T>* spec, Ipp8u* buffer, Layout layout) {
    // The first and last bins arrive as copies, so writing dst over the spectrum can't change
    // them.
    return Run(dst, src, spec, buffer, layout, [&](const T* bins, T first, T last, T* work) {
        Code(T()).inverse(spec->plan, bins, first, last, dst, work);
    });
}

}  // namespace

struct FFTSpec_32f : Spec<float> {};
struct FFTSpec_64f : Spec<double> {};

// The in-place functions pass one array as both source and destination.
#define FFT_LAYOUT(layout, suffix, T)                                                                             \
    IppStatus ippsFFTFwd_RTo##layout##_##suffix(const T* src, T* dst, const IppsFFTSpec_R_##suffix* spec,         \
                                                Ipp8u* work) {                                                    \
        return Forward<T>(src, dst, spec, work, Layout::layout);                                                  \
    }                                                                                                             \
    IppStatus ippsFFTFwd_RTo##layout##_##suffix##_I(T* srcDst, const IppsFFTSpec_R_##suffix* spec, Ipp8u* work) { \
        return Forward<T>(srcDst, srcDst, spec, work, Layout::layout);                                            \
    }                                                                                                             \
    IppStatus ippsFFTInv_##layout##ToR_##suffix(const T* src, T* dst, const IppsFFTSpec_R_##suffix* spec,         \
                                                Ipp8u* work) {                                                    \
        return Inverse<T>(src, dst, spec, work, Layout::layout);                                                  \
    }                                                                                                             \
    IppStatus ippsFFTInv_##layout##ToR_##suffix##_I(T* srcDst, const IppsFFTSpec_R_##suffix* spec, Ipp8u* work) { \
        return Inverse<T>(srcDst, srcDst, spec, work, Layout::layout);                                            \
    }
// The hint is accepted and has no effect.
#define FFT(suffix, T)                                                                                            \
    IppStatus ippsFFTGetSize_R_##suffix(int order, int flag, IppHintAlgorithm, int* spec, int* init, int* work) { \
        return GetSize<T>(order, flag, spec, init, work);                                                         \
    }                                                                                                             \
    IppStatus ippsFFTInit_R_##suffix(IppsFFTSpec_R_##suffix** spec, int order, int flag, IppHintAlgorithm,        \
                                     Ipp8u* memory, Ipp8u* buffer) {                                              \
        return Init<T>(reinterpret_cast<Spec<T>**>(spec), order, flag, memory, buffer);                           \
    }                                                                                                             \
    FFT_LAYOUT(Pack, suffix, T)                                                                                   \
    FFT_LAYOUT(CCS, suffix, T)                                                                                    \
    FFT_LAYOUT(Perm, suffix, T)
FFT(32f, Ipp32f)
FFT(64f, Ipp64f)
