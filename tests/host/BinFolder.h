#pragma once
// Where the built plug-in lies: beside the test program.
#include "vcl/SysUtils.h"

inline String BinFolder() {
    return ExtractFilePath(ExpandFileName(ParamStr(0)));
}
