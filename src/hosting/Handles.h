#pragma once
// Kernel objects that close themselves.
#include <memory>

#include "vcl/Windows.h"

struct THandleCloser {
    void operator()(HANDLE handle) const { CloseHandle(handle); }
};
using THandle = std::unique_ptr<void, THandleCloser>;
