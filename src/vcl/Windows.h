#pragma once
// <windows.h> without the macros that would rename our own members. Include this one.
#include <windows.h>
// This one still writes "far".
#include <mmsystem.h>

#undef DrawText
#undef TextOut
#undef GetObject
#undef GetMessage
#undef CreateFont
#undef CreateWindow
#undef CreateDialog
#undef GetCharWidth
#undef LoadImage
#undef LoadCursor
#undef MessageBox
#undef GetClassName
#undef GetCurrentTime
#undef Yield
#undef near
#undef far
#undef small
#undef pascal

#include "vcl/Types.h"

inline const RECT& AsRECT(const TRect& r) {
    return reinterpret_cast<const RECT&>(r);
}
inline RECT& AsRECT(TRect& r) {
    return reinterpret_cast<RECT&>(r);
}
inline POINT& AsPOINT(TPoint& p) {
    return reinterpret_cast<POINT&>(p);
}
