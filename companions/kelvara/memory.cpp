// Memory, processor state, copying, filling and the order of values.
#include <emmintrin.h>
#include <malloc.h>

#include <algorithm>
#include <cstring>

#include "loops.h"
#include "processor.h"

// Zero and negative lengths give null. A block starts on a 64-byte boundary and has to go back
// through ippFree, because memory from _aligned_malloc must not reach plain free.
void* ippMalloc(int length) {
    return length > 0 ? _aligned_malloc(size_t(length), 64) : nullptr;
}
void ippFree(void* ptr) {
    _aligned_free(ptr);
}

// Reads the SSE control register, changes just the given bits and writes it back, so rounding mode
// and exception masks stay as the caller had them. The register belongs to the calling thread.
static void SetControlBits(unsigned bits, bool on) {
    const unsigned state = _mm_getcsr();
    _mm_setcsr(on ? state | bits : state & ~bits);
}

IppStatus ippSetFlushToZero(int value, unsigned* underflowMask) {
    // The mask is read in place, so the caller receives 0x800 or 0, not 1 or 0. A null pointer
    // skips this report, and the mode is still set.
    if (underflowMask) *underflowMask = _mm_getcsr() & 0x800;
    SetControlBits(0x8000, value != 0);
    return ippStsNoErr;
}

IppStatus ippSetDenormAreZeros(int value) {
    SetControlBits(0x40, value != 0);
    return ippStsNoErr;
}

const IppLibraryVersion* ippGetLibVersion() {
    static constexpr IppLibraryVersion wide = {1, 0, 0, 0, "avx", "Kelvara", "1.0", __DATE__},
                                       narrow = {1, 0, 0, 0, "sse", "Kelvara", "1.0", __DATE__};
    // Both records are static, so the caller gets a pointer that stays valid and must not be
    // freed.
    return HasAvx2() ? &wide : &narrow;
}

IppStatus ippSetNumThreads(int count) {
    // One thread is what ippGetNumThreads reports, so asking for 1 succeeds, more gives
    // ippStsNoOperation and changes nothing, and less than 1 is a size error.
    return count < 1 ? ippStsSizeErr : count == 1 ? ippStsNoErr : ippStsNoOperation;
}
IppStatus ippGetNumThreads(int* count) {
    if (!count) return ippStsNullPtrErr;
    *count = 1;
    return ippStsNoErr;
}

template <class T>
static IppStatus Move(const T* src, T* dst, int len) {
    if (const IppStatus status = Check(len, src, dst)) return status;
    // memmove allows the arrays to overlap, which ippsCopy shares with ippsMove. The length is
    // widened before the multiplication: 2^29 doubles are 2^32 bytes, too many for an int.
    std::memmove(dst, src, size_t(len) * sizeof(T));
    return ippStsNoErr;
}

template <class T>
static IppStatus Set(T value, T* dst, int len) {
    if (const IppStatus status = Check(len, dst)) return status;
    std::fill_n(dst, len, value);
    return ippStsNoErr;
}

#define MEMORY_FUNCTIONS(suffix, T)                              \
    IppStatus ippsCopy_##suffix(const T* src, T* dst, int len) { \
        return Move(src, dst, len);                              \
    }                                                            \
    IppStatus ippsMove_##suffix(const T* src, T* dst, int len) { \
        return Move(src, dst, len);                              \
    }                                                            \
    IppStatus ippsZero_##suffix(T* dst, int len) {               \
        return Set(T(), dst, len);                               \
    }                                                            \
    IppStatus ippsSet_##suffix(T value, T* dst, int len) {       \
        return Set(value, dst, len);                             \
    }
MEMORY_FUNCTIONS(8u, Ipp8u)
MEMORY_FUNCTIONS(16s, Ipp16s)
MEMORY_FUNCTIONS(32s, Ipp32s)
MEMORY_FUNCTIONS(64s, Ipp64s)
MEMORY_FUNCTIONS(32f, Ipp32f)
MEMORY_FUNCTIONS(64f, Ipp64f)

#define SET_COMPLEX(suffix)                                                    \
    IppStatus ippsSet_##suffix(Ipp##suffix value, Ipp##suffix* dst, int len) { \
        return Set(value, dst, len);                                           \
    }
SET_COMPLEX(16sc)
SET_COMPLEX(32sc)
SET_COMPLEX(64sc)
SET_COMPLEX(32fc)
SET_COMPLEX(64fc)

template <class T>
static IppStatus Interleave(const T** src, int channels, int len, T* dst) {
    // Order matters: the outer pointers and channels must be checked before any_of walks the
    // channel pointers. Here len counts the values of one channel, so dst needs len * channels.
    if (const IppStatus status = Check(len, src, dst)) return status;
    if (channels < 1) return ippStsSizeErr;
    if (std::any_of(src, src + channels, [](const T* channel) { return !channel; })) return ippStsNullPtrErr;
    // With two channels, value 3 of channel 1 goes to dst[3 * 2 + 1] = dst[7]. The index is
    // computed in size_t because the product can exceed an int.
    for (int c = 0; c < channels; ++c)
        for (int i = 0; i < len; ++i) dst[size_t(i) * channels + c] = src[c][i];
    return ippStsNoErr;
}

template <class T>
static IppStatus Deinterleave(const T* src, int channels, int len, T** dst) {
    if (const IppStatus status = Check(len, src, dst)) return status;
    if (channels < 1) return ippStsSizeErr;
    if (std::any_of(dst, dst + channels, [](T* channel) { return !channel; })) return ippStsNullPtrErr;
    // The inverse of Interleave, with the same index: for two channels src[7] becomes dst[1][3].
    for (int c = 0; c < channels; ++c)
        for (int i = 0; i < len; ++i) dst[c][i] = src[size_t(i) * channels + c];
    return ippStsNoErr;
}

IppStatus ippsInterleave_16s(const Ipp16s** src, int channels, int len, Ipp16s* dst) {
    return Interleave(src, channels, len, dst);
}
IppStatus ippsInterleave_32f(const Ipp32f** src, int channels, int len, Ipp32f* dst) {
    return Interleave(src, channels, len, dst);
}
IppStatus ippsDeinterleave_16s(const Ipp16s* src, int channels, int len, Ipp16s** dst) {
    return Deinterleave(src, channels, len, dst);
}
IppStatus ippsDeinterleave_32f(const Ipp32f* src, int channels, int len, Ipp32f** dst) {
    return Deinterleave(src, channels, len, dst);
}

template <class T>
static IppStatus Flip(T* srcDst, int len) {
    if (const IppStatus status = Check(len, srcDst)) return status;
    // Swaps from both ends towards the middle; with an odd length the middle value stays.
    std::reverse(srcDst, srcDst + len);
    return ippStsNoErr;
}

IppStatus ippsFlip_32f(const Ipp32f* src, Ipp32f* dst, int len) {
    // In place, the loop below would read values it had already replaced: with four values, dst[3]
    // = src[0] would get the old src[3] back. Swapping pairs avoids that.
    if (src == dst) return Flip(dst, len);
    return ForEach(
        len, [=](int i) { dst[i] = src[len - 1 - i]; }, src, dst);
}
IppStatus ippsFlip_16u_I(Ipp16u* srcDst, int len) {
    return Flip(srcDst, len);
}
IppStatus ippsFlip_32f_I(Ipp32f* srcDst, int len) {
    return Flip(srcDst, len);
}
IppStatus ippsFlip_64f_I(Ipp64f* srcDst, int len) {
    return Flip(srcDst, len);
}
IppStatus ippsFlip_32fc_I(Ipp32fc* srcDst, int len) {
    return Flip(srcDst, len);
}
