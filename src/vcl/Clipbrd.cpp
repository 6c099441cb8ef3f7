#include "vcl/Clipbrd.h"

#include <windows.h>

#include <cstring>

TClipboard& Clipboard() {
    static TClipboard clipboard;
    return clipboard;
}

// Other programs look at whatever was copied, and hold the clipboard for a moment.
static bool OpenWithPatience(HWND owner) {
    constexpr int attempts = 25, pause = 10;  // milliseconds
    for (int i = 0; i < attempts; ++i, Sleep(pause))
        if (OpenClipboard(owner)) return true;
    return OpenClipboard(owner);
}

void TClipboard::Open() {
    if (OpenCount == 0) {
        const HWND owner =
            CreateWindowExW(0, L"STATIC", nullptr, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
        if (!OpenWithPatience(owner)) {
            const EOSError error(GetLastError());
            DestroyWindow(owner);
            throw EClipboardException(L"Cannot open clipboard: " + error.Message());
        }
        Owner = owner;
        Emptied = false;
    }
    ++OpenCount;
}

void TClipboard::Close() {
    if (OpenCount == 0 || --OpenCount > 0) return;
    CloseClipboard();
    DestroyWindow(static_cast<HWND>(Owner));
    Owner = nullptr;
}

void TClipboard::Clear() {
    const TOpenClipboard open;
    EmptyClipboard();
    Emptied = true;
}

void TClipboard::Adding() {
    if (OpenCount > 0 && !Emptied) Clear();
}

bool TClipboard::HasFormat(unsigned format) const {
    return IsClipboardFormatAvailable(format);
}

String TClipboard::GetAsText() {
    const TOpenClipboard open;
    const HANDLE data = GetClipboardData(CF_UNICODETEXT);
    const auto* text = data ? static_cast<const wchar_t*>(GlobalLock(data)) : nullptr;
    if (!text) return {};
    // Another program wrote this: the final zero may be missing.
    const String result(text, wcsnlen(text, GlobalSize(data) / sizeof(wchar_t)));
    GlobalUnlock(data);
    return result;
}

void TClipboard::SetAsText(const String& text) {
    const TOpenClipboard open;
    const size_t size = (text.size() + 1) * sizeof(wchar_t);
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, size);
    if (!block) throw EOutOfMemory();
    std::memcpy(GlobalLock(block), text.c_str(), size);
    GlobalUnlock(block);
    Adding();
    if (SetClipboardData(CF_UNICODETEXT, block)) return;
    const EOSError error(GetLastError());
    GlobalFree(block);
    throw error;
}
