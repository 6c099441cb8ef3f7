#include "vcl/HeldKeys.h"

static TKeySet kept;

void KeepKey(WPARAM key, bool keep) {
    kept[BYTE(key)] = keep;
}

bool IsKeyKept(WPARAM key) {
    return kept[BYTE(key)];
}

void ForgetKeptKeys() {
    kept.reset();
}

// Without the mouse's buttons, and without the left and right ones of VK_SHIFT and its like.
static TKeySet HeldKeys() {
    BYTE states[256] = {};
    GetKeyboardState(states);
    TKeySet held;
    for (size_t key = VK_BACK; key < held.size(); key++)
        held[key] = states[key] & 0x80 && (key < VK_LSHIFT || key > VK_RMENU);
    return held;
}

TKeyScope::TKeyScope() : HostKeys(HeldKeys() & ~kept) {}

TKeyScope::~TKeyScope() {
    const TKeySet held = HeldKeys(), released = HostKeys & ~held;
    kept = held & ~HostKeys;
    for (UINT key = 0; key < released.size(); key++)
        if (released[key] && key != VK_MENU)  // that would open the host's menu
            PostMessageW(GetFocus(), WM_KEYUP, key, LPARAM(0xC0000001 | MapVirtualKeyW(key, MAPVK_VK_TO_VSC) << 16));
}
