// Shortcuts and accelerators as texts.
#include "vcl/Menus.h"

// The low byte holds the key and the modifiers are flags above it, so a larger key code has no
// place. A modifier key alone makes no shortcut.
TShortCut ShortCut(uint16_t key, TShiftState shift) {
    if (key > 0xFF || key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU) return scNone;
    TShortCut result = key;
    if (shift.Has(ssShift)) result |= scShift;
    if (shift.Has(ssCtrl)) result |= scCtrl;
    if (shift.Has(ssAlt)) result |= scAlt;
    return result;
}

static constexpr struct {
    uint8_t Key;
    const wchar_t* Name;
} keyNames[] = {
    {VK_BACK, L"BkSp"},  {VK_TAB, L"Tab"},     {VK_ESCAPE, L"Esc"}, {VK_RETURN, L"Enter"}, {VK_SPACE, L"Space"},
    {VK_PRIOR, L"PgUp"}, {VK_NEXT, L"PgDn"},   {VK_END, L"End"},    {VK_HOME, L"Home"},    {VK_LEFT, L"Left"},
    {VK_UP, L"Up"},      {VK_RIGHT, L"Right"}, {VK_DOWN, L"Down"},  {VK_INSERT, L"Ins"},   {VK_DELETE, L"Del"},
};

static String KeyName(uint8_t key) {
    for (const auto& entry : keyNames)
        if (entry.Key == key) return entry.Name;
    // The key codes of digits and letters are their characters.
    if ((key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z')) return String(1, key);
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9) return L"Num " + IntToStr(key - VK_NUMPAD0);
    if (key >= VK_F1 && key <= VK_F24) return L"F" + IntToStr(key - VK_F1 + 1);
    // What else the keyboard has, as its layout calls it
    wchar_t name[64];
    // GetKeyNameTextW expects the scan code from bit 16 on, as in a key message. A key without
    // one, or without a name, gives an empty text.
    const UINT scan = MapVirtualKeyW(key, MAPVK_VK_TO_VSC);
    const int length = scan ? GetKeyNameTextW(LONG(scan << 16), name, int(std::size(name))) : 0;
    return String(name, size_t(length));
}

String ShortCutToText(TShortCut shortCut) {
    const String name = KeyName(uint8_t(shortCut));
    // A key without a name gives no text at all, rather than modifiers with nothing behind them.
    if (name.empty()) return {};
    String text;
    if (shortCut & scShift) text += L"Shift+";
    if (shortCut & scCtrl) text += L"Ctrl+";
    if (shortCut & scAlt) text += L"Alt+";
    return text + name;
}

TShortCut TextToShortCut(const String& text) {
    static constexpr struct {
        const wchar_t* Name;
        TShortCut Flag;
    } modifiers[] = {{L"Shift+", scShift}, {L"Ctrl+", scCtrl}, {L"Alt+", scAlt}, {L"^", scCtrl}};
    TShortCut flags = scNone;
    std::wstring_view rest = text;
    // Goes round until no prefix fits, so their order is free: "Ctrl+Shift+S" loses "Ctrl+" in the
    // first round and "Shift+" in the second, which leaves "S".
    for (bool found = true; found;) {
        found = false;
        for (const auto& modifier : modifiers) {
            const std::wstring_view name = modifier.Name;
            // A prefix has to leave something for the key, so "^" alone is looked up as a key.
            if (rest.size() <= name.size() || !SameText(rest.substr(0, name.size()), name)) continue;
            flags |= modifier.Flag;
            rest.remove_prefix(name.size());
            found = true;
        }
    }
    // Would otherwise match the first key without a name.
    if (rest.empty()) return scNone;
    // Compares with the names that ShortCutToText uses, so its texts can be read back. Where keys
    // share a name, the lowest code wins.
    for (int key = VK_BACK; key <= 0xFF; ++key)
        if (SameText(KeyName(uint8_t(key)), rest)) return TShortCut(flags | key);
    return scNone;
}

// ---- Accelerators: "&&" is an ampersand
static size_t FindMark(const String& caption) {
    // Stops before the last character, since an ampersand there has nothing to mark.
    for (size_t i = 0; i + 1 < caption.size(); ++i) {
        if (caption[i] != L'&') continue;
        if (caption[i + 1] != L'&') return i;
        // Skips the second of a pair, so that it doesn't count as a mark: in "A && &B" the result
        // is 5.
        ++i;
    }
    return String::npos;
}

wchar_t GetHotkey(const String& caption) {
    const size_t mark = FindMark(caption);
    return mark == String::npos ? 0 : AnsiUpperCase(caption.substr(mark + 1, 1))[0];
}

bool IsAccel(wchar_t key, const String& caption) {
    // Without the test for zero, key 0 would match a caption without a mark.
    return key && GetHotkey(caption) == AnsiUpperCase(String(1, key))[0];
}
