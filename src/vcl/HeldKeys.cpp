#include "vcl/HeldKeys.h"

#include <bitset>

static std::bitset<256> kept;

static bool IsDown(BYTE state) {
    return state & 0x80;
}

void KeepKey(WPARAM key, bool keep) {
    kept[BYTE(key)] = keep && GetKeyState(int(key)) < 0;  // a loop within the press may have seen the release
}

bool IsKeyKept(WPARAM key) {
    return kept[BYTE(key)];
}

TKeyScope::TKeyScope() {
    GetKeyboardState(Before.data());
}

TKeyScope::~TKeyScope() {
    std::array<BYTE, 256> now{};
    GetKeyboardState(now.data());
    for (size_t key = 0; key < now.size(); key++) kept[key] = IsDown(now[key]) && (kept[key] || !IsDown(Before[key]));
}
