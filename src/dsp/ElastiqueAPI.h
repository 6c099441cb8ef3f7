#pragma once
// Access to the time-stretching library, which the shared font and runtime library loads for us.
//
// The library is bound at first use and stays bound. The functions that make objects give null when it is missing or
// refuses: do without then. Any thread may call them. What the objects do stands in stretching/Stretching.h; a
// TOutsideCall (core/SysTools.h) belongs around their use.
#include <memory>

#include "stretching/Stretching.h"

struct HINSTANCE__;  // Windows' own name behind HMODULE

// What the library's resample source reads its input from.
using TElastiqueResampleSourceInputProvider = IResampleInput;

struct TElastiqueRelease {
    template <class T>
    void operator()(T* object) const {
        object->Release();
    }
};
template <class T>
using TElastiquePtr = std::unique_ptr<T, TElastiqueRelease>;

// Null when the library is missing or not complete.
HINSTANCE__* LoadElastiqueLibrary();

// Null when the library doesn't have it. For the functions that aren't below.
void* FindElastiqueAddress(const char* name);
template <class Function>
Function* FindElastiqueFunction(const char* name) {
    return reinterpret_cast<Function*>(FindElastiqueAddress(name));
}

TElastiquePtr<IProStretcher> CreateElastiquePro(int blockSize, int channels, float sampleRate, int mode);
TElastiquePtr<IV3Stretcher> CreateElastiqueProV3(int blockSize, int channels, float sampleRate, int mode, float e);
// The provider must outlive the source. TResampler passes 1, 0.1, 11050 and 0 at the end.
TElastiquePtr<IResampleSource> CreateElastiqueResampleSource(TElastiqueResampleSourceInputProvider& provider,
                                                             int channels, float sourceRate, float targetRate, int p5,
                                                             float p6, int p7, int p8);
