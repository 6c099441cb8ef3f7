#pragma once
// The one loop behind the element-wise functions.
#include <type_traits>

#include "exports.h"

// Checks the arrays and the length as every function here does.
template <class... Arrays>
inline IppStatus Check(int len, Arrays... arrays) {
    if (((arrays == nullptr) || ...)) return ippStsNullPtrErr;
    return len < 1 ? ippStsSizeErr : ippStsNoErr;
}

// Calls body(i) for every index below len, after checking the arrays that it uses.
template <class Body, class... Arrays>
inline IppStatus ForEach(int len, Body body, Arrays... arrays) {
    if (const IppStatus status = Check(len, arrays...)) return status;
    for (int i = 0; i < len; ++i) body(i);
    return ippStsNoErr;
}
