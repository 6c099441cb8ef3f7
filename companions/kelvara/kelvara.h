#pragma once
// The interface of Kelvara_x64.dll, the signal-processing library: its types, constants and status codes.
// The functions themselves are listed in functions.inc, one a line; that list makes the exports of the library, and in
// core/DSP_IPP.h the table through which the system calls them. To add a function: a line in functions.inc and its body
// in one of the sources here.
//
// Common to all: a missing pointer gives ippStsNullPtrErr and a length below 1 gives ippStsSizeErr, with nothing
// written. "_I" works in place, on its last array. Source and destination may be the same array, but only ippsMove
// takes arrays that overlap otherwise. Nothing here locks or allocates, except what allocates by its name or where
// functions.inc says so.
#include <stdint.h>

typedef uint8_t Ipp8u;
typedef uint16_t Ipp16u;
typedef uint32_t Ipp32u;
typedef int16_t Ipp16s;
typedef int32_t Ipp32s;
typedef int64_t Ipp64s;
typedef float Ipp32f;
typedef double Ipp64f;

typedef struct {
    Ipp16s re, im;
} Ipp16sc;
typedef struct {
    Ipp32s re, im;
} Ipp32sc;
typedef struct {
    Ipp64s re, im;
} Ipp64sc;
typedef struct {
    Ipp32f re, im;
} Ipp32fc;
typedef struct {
    Ipp64f re, im;
} Ipp64fc;

typedef enum {
    ippStsNoOperation = 1,  // not an error: what was asked for makes no difference
    ippStsNoErr = 0,
    ippStsErr = -2,
    ippStsBadArgErr = -5,
    ippStsSizeErr = -6,
    ippStsNullPtrErr = -8,
    ippStsMemAllocErr = -9,
    ippStsFftOrderErr = -15,
    ippStsFftFlagErr = -16,
    ippStsContextMatchErr = -17,
} IppStatus;

typedef enum { ippFalse, ippTrue } IppBool;
typedef struct {
    int major, minor, majorBuild, build;
    char targetCpu[4];  // the instructions in use
    const char *Name, *Version, *BuildDate;
} IppLibraryVersion;

// How a conversion to integers rounds; "financial" takes ties away from zero.
typedef enum { ippRndZero, ippRndNear, ippRndFinancial } IppRoundMode;
typedef enum { ippAlgHintNone, ippAlgHintFast, ippAlgHintAccurate } IppHintAlgorithm;

// ---- Real FFT of 2^order points, order 1 to 24. Exactly one of these says where it divides.
enum {
    IPP_FFT_DIV_FWD_BY_N = 1,
    IPP_FFT_DIV_INV_BY_N = 2,
    IPP_FFT_DIV_BY_SQRTN = 4,
    IPP_FFT_NODIV_BY_ANY = 8,
};
// Layouts of the spectrum of N real points, bins 0 to N/2:
//   CCS   R0 0 R1 I1 ... R(N/2) 0     N + 2 values, a plain complex array
//   Pack  R0 R1 I1 ... R(N/2)         N values
//   Perm  R0 R(N/2) R1 I1 ...         N values
// A specification is read only once made: any number of threads may transform with it, each with a work buffer of its
// own. Without a work buffer the transform allocates one.
typedef struct FFTSpec_32f IppsFFTSpec_R_32f;
typedef struct FFTSpec_64f IppsFFTSpec_R_64f;

// ---- FIR filter: owns a copy of its taps and the last tapsLen inputs, newest first.
typedef struct FIRState_32f IppsFIRState_32f;
typedef struct FIRState64f_32f IppsFIRState64f_32f;
typedef struct IIRState64f_32f IppsIIRState64f_32f;
typedef enum { ippWinBartlett, ippWinBlackman, ippWinHamming, ippWinHann, ippWinRect } IppWinType;

// ---- Images of 8-bit channels. Steps are bytes from one row to the next and may be negative.
typedef struct {
    int width, height;
} IppiSize;
typedef struct {
    int x, y, width, height;
} IppiRect;
typedef struct {
    int x, y;
} IppiPoint;
typedef enum { ipp8u = 1 } IppDataType;
typedef enum { ippAxsHorizontal, ippAxsVertical, ippAxsBoth } IppiAxis;
typedef enum { ippMskSize3x3 = 33, ippMskSize5x5 = 55 } IppiMaskSize;
// How two images are laid over each other. "Premul": their colours have been multiplied by their alpha.
typedef enum {
    ippAlphaOver,
    ippAlphaIn,
    ippAlphaOut,
    ippAlphaATop,
    ippAlphaXor,
    ippAlphaPlus,
    ippAlphaOverPremul,
    ippAlphaInPremul,
    ippAlphaOutPremul,
    ippAlphaATopPremul,
    ippAlphaXorPremul,
    ippAlphaPlusPremul,
} IppiAlphaType;
// What a filter reads beyond the source: a constant, the edge pixels, or what lies in memory there.
typedef enum { ippBorderConst = 0, ippBorderRepl = 1, ippBorderInMem = 6 } IppiBorderType;
enum {
    IPPI_INTER_NN = 1,
    IPPI_INTER_LINEAR = 2,
    IPPI_INTER_CUBIC = 4,
    IPPI_INTER_SUPER = 8,  // the average of what a pixel covers; only where the image gets smaller
    IPPI_INTER_LANCZOS = 16,
    IPPI_SUBPIXEL_EDGE = 1 << 30,  // pixels that the image covers in part are mixed with what is there
};
