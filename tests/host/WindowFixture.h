#pragma once
// The plug-in in a host's main window. Messages are handled as any Windows program does it: nothing of our own class
// library is in the loop.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "graphics/DIB.h"
#include "host/BinFolder.h"
#include "support/HostWindow.h"
#include "support/User.h"

// What is open beside that window: a dialog, a menu.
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
    // Types into the menu in the lower left corner.
    void ChooseFromMenu(const std::vector<int>& keys) {
        const TOnce type([&] { return VisibleDialog(MainWindow.Handle) != nullptr; },
                         [&] {
                             for (const int key : keys) TypeKey(key);
                         });
        Click(8, 338);
        EXPECT_TRUE(PumpUntil([&] { return !VisibleDialog(MainWindow.Handle); }));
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
    // How many pixels differ from the last Picture.
    int Changes(const TRect& r) {
        TDIB now(Shown.GetWidth(), Shown.GetHeight(), 32);
        Window.Snapshot(now);
        int count = 0;
        for (int y = r.Top; y < r.Bottom; y++)
            for (int x = r.Left; x < r.Right; x++) count += now.GetPixel(x, y) != Shown.GetPixel(x, y);
        return count;
    }
    // Takes the picture once nothing in it moves any more.
    void PictureAtRest() {
        for (int still = 0, i = 0; still < 10 && i < 500; i++) {
            Picture();
            Pump(30);
            still = Changes(Shown.GetBoundsRect()) ? 0 : still + 1;
        }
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
    // Presses the key and does something once the dialog or menu that it opens is there. That must close it.
    void During(int key, int modifier, const std::function<void()>& act) {
        bool wasOpen = false;
        const HWND before = VisibleDialog(MainWindow.Handle);  // a text that still flies off
        const auto isOpen = [&] {
            const HWND dialog = VisibleDialog(MainWindow.Handle);
            return dialog && dialog != before;
        };
        const TOnce open(isOpen, [&] {
            wasOpen = true;
            act();
        });
        TypeKey(key, modifier);
        EXPECT_TRUE(PumpUntil([&] { return wasOpen && !VisibleDialog(MainWindow.Handle); })) << wasOpen;
        EXPECT_TRUE(IsWindowEnabled(MainWindow.Handle));
    }
    // When another window gets the keyboard, the display server lets go of keys that no hand holds.
    static void HoldOn(int key) {
        const LPARAM data = 0x40000001 | LPARAM(MapVirtualKeyW(UINT(key), MAPVK_VK_TO_VSC)) << 16;
        for (int i = 0; i < 5; i++) PostMessageW(GetFocus(), WM_KEYDOWN, WPARAM(key), data);
        Pump(50);
    }
    size_t ProjectSize() { return Host.SaveState().size(); }  // holds the impulse once it is edited
    bool HostGot(int key) const { return std::ranges::count(Window.Keys, key); }
};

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
