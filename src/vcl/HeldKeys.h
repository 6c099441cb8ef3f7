#pragma once
// Whose the keys are that are held down. The host gets a key's repeats and its release only if it has got the press,
// and then always: otherwise Escape, which has closed a menu, would close the host's window, too, or a note would never
// end. UI thread only.
#include <bitset>

#include "vcl/Windows.h"

using TKeySet = std::bitset<256>;

void KeepKey(WPARAM key, bool keep);  // at its press
bool IsKeyKept(WPARAM key);           // since it was pressed
void ForgetKeptKeys();                // the next presses are those of other windows

// A loop that takes the keyboard: what is pressed within it is kept, and the host hears afterwards what was released.
class TKeyScope {
public:
    TKeyScope();
    TKeyScope(const TKeyScope&) = delete;
    TKeyScope& operator=(const TKeyScope&) = delete;
    ~TKeyScope();

private:
    const TKeySet HostKeys;
};
