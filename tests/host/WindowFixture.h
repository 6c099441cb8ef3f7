#pragma once
// The plug-in in a host's main window. Messages are handled as any Windows program does it: nothing of our own class
// library is in the loop.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "graphics/DIB.h"
#include "host/BinFolder.h"
#include "support/HostWindow.h"
#include "support/RealInput.h"

// Calls an action from the message loop that runs then: the host's, or that of a menu or dialog of the plug-in.
class TLater {
public:
    TLater(int milliseconds, std::function<void()> action) : Action(std::move(action)) {
        Next = this;
        Timer = SetTimer(nullptr, 0, UINT(milliseconds), Fire);
    }
    TLater(const TLater&) = delete;
    TLater& operator=(const TLater&) = delete;
    ~TLater() {
        if (Next) KillTimer(nullptr, Timer);
        Next = nullptr;
    }

private:
    static void CALLBACK Fire(HWND, UINT, UINT_PTR timer, DWORD) {
        KillTimer(nullptr, timer);
        if (TLater* const later = std::exchange(Next, nullptr)) later->Action();
    }
    static inline TLater* Next = nullptr;
    std::function<void()> Action;
    UINT_PTR Timer;
};

struct TWindowTest : testing::Test {
    const TMainWindow MainWindow;
    TPlugHost Host{BinFolder() + L"Halvorin_x64.dll", BinFolder(), MainWindow.Handle};
    THostWindow Window{Host};

    TWindowTest() {
        HandleMessages = TPlugHost::PumpMessages;  // nothing of our own class library
        Host.SetSampleRate(44100);
        Pump(100);
    }
    TPoint At(int x, int y) const {
        const TPoint origin = Window.PlugOrigin();
        return {origin.X + x, origin.Y + y};
    }
    void Click(int x, int y, TButton button = TButton::Left) {
        const TPoint p = At(x, y);
        ClickAt(p.X, p.Y, button);
    }
    int Param(int index) { return Host.Plug().HandleParam(index, 0, pfGet); }
    int LastReported(int param) const {
        for (auto message = Host.Messages.rbegin(); message != Host.Messages.rend(); ++message)
            if (message->Id == -1 && message->Index == param) return int(message->Value);
        return -1;
    }
    TDIB& Picture() {
        const TPoint size = Window.PlugSize();
        Shown.SetSize(size.X, size.Y, 32);
        Window.Snapshot(Shown);
        return Shown;
    }
    // How many pixels differ from the last picture.
    int Changes(const TRect& r) {
        const TDIB before(Shown, true);
        Picture();
        int count = 0;
        for (int y = r.Top; y < r.Bottom; y++)
            for (int x = r.Left; x < r.Right; x++) count += Shown.GetPixel(x, y) != before.GetPixel(x, y);
        return count;
    }
    TDIB Shown;
};

// With typing switched on (KB INPUT).
constexpr int KbInputX = 640, KbInputY = 12;

struct TPlainHost : TWindowTest {
    TPlainHost() {
        Click(KbInputX, KbInputY);
        Pump(100);
        Window.Keys.clear();
    }
    size_t ProjectSize() { return Host.SaveState().size(); }  // holds the impulse once it is edited
    bool HostGot(int key) const { return std::ranges::count(Window.Keys, key); }
};

inline HWND VisibleDialog(HWND except) {
    struct TSearch {
        HWND Except, Found = nullptr;
    } search{except};
    EnumThreadWindows(
        GetCurrentThreadId(),
        [](HWND window, LPARAM data) -> BOOL {
            auto& s = *reinterpret_cast<TSearch*>(data);
            if (window != s.Except && IsWindowVisible(window)) s.Found = window;
            return !s.Found;
        },
        LPARAM(&search));
    return search.Found;
}

// The control of a system's dialog that shows a text beginning so.
inline HWND ChildWith(HWND parent, const String& className, const String& text) {
    for (HWND child = nullptr; (child = FindWindowExW(parent, child, nullptr, nullptr));) {
        wchar_t name[64] = {}, shown[256] = {};
        GetClassNameW(child, name, 64);
        SendMessageW(child, WM_GETTEXT, 256, LPARAM(shown));
        if (name == className && String(shown).starts_with(text)) return child;
        if (const HWND inner = ChildWith(child, className, text)) return inner;
    }
    return nullptr;
}
inline void SetChildText(HWND parent, const String& className, const String& old, const wchar_t* text) {
    SendMessageW(ChildWith(parent, className, old), WM_SETTEXT, 0, LPARAM(text));
}
