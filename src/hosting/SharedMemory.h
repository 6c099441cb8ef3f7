#pragma once
// Memory that two processes see under one name.
#include <span>

#include "hosting/Handles.h"
#include "vcl/SysUtils.h"

class TSharedMemory {
public:
    // Opens what exists under the name or makes it, filled with zeros. False when that fails, also when the existing
    // one is smaller.
    bool Open(const String& name, size_t size);
    void Close();
    bool IsNew() const { return FIsNew; }  // nobody had it open before
    std::span<uint8_t> Bytes() const { return {static_cast<uint8_t*>(View.get()), FSize}; }

private:
    struct TUnmap {
        void operator()(void* view) const { UnmapViewOfFile(view); }
    };
    THandle Mapping;
    std::unique_ptr<void, TUnmap> View;
    size_t FSize = 0;
    bool FIsNew = false;
};
