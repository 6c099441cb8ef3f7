#pragma once
// Keys that are held down. Who has used a key's press has the rest of it, too: otherwise the host would get the repeats
// and the release of a key that has closed a menu. UI thread only.
#include <array>

#include "vcl/Windows.h"

void KeepKey(WPARAM key, bool keep);  // at its press
bool IsKeyKept(WPARAM key);           // since it was pressed

// What is pressed within it is kept.
class TKeyScope {
public:
    TKeyScope();
    TKeyScope(const TKeyScope&) = delete;
    TKeyScope& operator=(const TKeyScope&) = delete;
    ~TKeyScope();

private:
    std::array<BYTE, 256> Before{};
};
