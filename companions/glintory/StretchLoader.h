// The part of Glintory_x64.dll that gives programs the time-stretching library, Stretching_x64.dll.
#pragma once
#include <cstdint>

struct HINSTANCE__;  // Windows' own name behind HMODULE

// Settings that all users of the stretching library share. The order of the operations never changes.
class IStretchLibrary {
public:
    virtual void Unused1() = 0;
    virtual void Unused2() = 0;
    virtual void Unused3() = 0;
    virtual void SetCacheSize(int32_t bytes) = 0;  // of the cache of resample sources
    virtual void Unused5() = 0;
    virtual void OpenCache() = 0;

protected:
    ~IStretchLibrary() = default;
};

// Loads the library, which lies beside this one, at the first call and keeps it for the life of the process.
// False when it can't be loaded; nothing is written then.
extern "C" bool LoadSharedElastiqueDll(HINSTANCE__*& module, IStretchLibrary*& library);
