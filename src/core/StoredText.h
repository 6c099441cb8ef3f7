#pragma once
// The texts inside samples and audio files: names of regions, titles, comments. They are UTF-8; where that isn't valid,
// an older program has written them in the system's code page.
#include "vcl/SysUtils.h"

inline String TextToString(std::string_view text) {
    return IsValidUtf8(text) ? Utf8ToString(text) : AnsiToString(text);
}
