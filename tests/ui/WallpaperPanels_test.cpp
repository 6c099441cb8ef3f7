// The wallpaper's nine parts, and the panel that lives in a window of somebody else.
#include "ui/WallpaperPanels.h"

#include <gtest/gtest.h>

#include "core/WinTools.h"
#include "support/RealInput.h"

namespace {

// Every pixel tells where it comes from: its column in red, its row in green.
void FillWithPlaces(TDIBmp& bitmap, int width, int height) {
    bitmap.SetSize(width, height, 32);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) bitmap.PutPixel(x, y, TPixel(x, y, 0, 255));
}

// Which column (or row) of a bitmap lies at a place of the window.
int SourceOf(int at, int window, int bitmap, int nearMargin, int farMargin) {
    if (at >= window - farMargin) return bitmap - (window - at);
    if (at < nearMargin) return at;
    return nearMargin + (at - nearMargin) % (bitmap - farMargin - nearMargin);
}

}  // namespace

TEST(Wallpaper, RepeatsItsMiddleAndKeepsItsMargins) {
    const TOwned<TWPControl> owner(Create<TWPControl>(nullptr));
    TDIBmp bitmap;
    FillWithPlaces(bitmap, 100, 50);
    TWPTiler tiler{&bitmap, {10, 5, 20, 7}, {}, owner.get()};
    const TPoint sizes[] = {{300, 50}, {317, 211}, {60, 30}, {100, 400}};
    for (const TPoint size : sizes)
        for (const TPoint offset : {TPoint{0, 0}, TPoint{-4, -3}}) {
            TDIB target(size.X, size.Y, 32, false);
            target.FillRect(target.GetBoundsRect(), TPixel(0));
            tiler.Offset = offset;
            tiler.PaintToDIB(target, size.X, size.Y, 256);
            for (int y = 0; y < size.Y + offset.Y; y++)
                for (int x = 0; x < size.X + offset.X; x++) {
                    const TPixel wanted(SourceOf(x - offset.X, size.X, 100, 10, 20),
                                        SourceOf(y - offset.Y, size.Y, 50, 5, 7), 0, 0);
                    ASSERT_EQ(target.GetPixel(x, y) & 0xFFFFFF, ColorOf(wanted))
                        << size.X << "x" << size.Y << " at " << x << ", " << y;
                }
        }
}

TEST(Wallpaper, WithoutAMiddleThePlainColourShows) {
    const TOwned<TWPControl> owner(Create<TWPControl>(nullptr));
    owner->SetColor(0x102030);
    TDIBmp bitmap;
    FillWithPlaces(bitmap, 20, 20);
    const TWPTiler tiler{&bitmap, {10, 0, 10, 0}, {}, owner.get()};
    TDIB target(40, 40, 32, false);
    target.FillRect(target.GetBoundsRect(), TPixel(0));
    tiler.PaintToDIB(target, 40, 40, 0);
    EXPECT_EQ(target.GetPixel(5, 5), 0u);
    tiler.PaintToDIB(target, 40, 40, 256);
    EXPECT_EQ(target.GetPixel(5, 5) & 0xFFFFFF, 0x102030u);
}

namespace {

// The host: a plain window of another program's making.
struct THost {
    static inline std::vector<UINT> Keys;
    HWND Window;
    THost() {
        WNDCLASSW info{};
        info.lpfnWndProc = [](HWND window, UINT message, WPARAM w, LPARAM l) -> LRESULT {
            if (message == WM_KEYDOWN || message == WM_KEYUP) Keys.push_back(UINT(w));
            return DefWindowProcW(window, message, w, l);
        };
        info.lpszClassName = L"SomeHost";
        info.hbrBackground = HBRUSH(GetStockObject(WHITE_BRUSH));
        info.hInstance = GetModuleHandleW(nullptr);
        RegisterClassW(&info);
        Window = CreateWindowW(L"SomeHost", L"", WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN, 200, 200, 400, 300, nullptr,
                               nullptr, info.hInstance, nullptr);
        Pump(50);
    }
    ~THost() {
        DestroyWindow(Window);
        UnregisterClassW(L"SomeHost", GetModuleHandleW(nullptr));
    }
};

class TWheelField : public TQuickCustomControl {
public:
    int Turned = 0;
    bool DoMouseWheel(TShiftState, int delta, TPoint) override {
        Turned += delta;
        return true;
    }
};

struct TKeyTaker {
    void KeyDown(TObject*, uint16_t& key, TShiftState) {
        if (key == 'A') key = 0;
    }
};

}  // namespace

TEST(PlugInPanel, LivesInAForeignWindow) {
    const THost host;
    const TOwned<TWPControlForm> panel(Create<TWPControlForm>(nullptr));
    panel->SetBounds(0, 0, 400, 300);
    panel->SetColor(0x0000C0);
    panel->SetWindowBorder({5, 5, 5, 5});
    auto* field = Create<TWheelField>(panel.get());
    field->SetBounds(100, 100, 100, 100);
    field->SetParent(panel.get());
    panel->ShowInWindow(host.Window);
    Pump(50);
    EXPECT_EQ(ScreenPixel(300, 250), 0x0000C0u);
    EXPECT_EQ(ScreenPixel(200, 250), 0u);  // the frame that the panel draws itself
    EXPECT_EQ(panel->ClientToScreen({0, 0}), (TPoint{205, 205}));

    TKeyTaker taker;
    panel->OnKeyDown = Bind<&TKeyTaker::KeyDown>(&taker);
    SetForegroundWindow(host.Window);
    panel->SetFocus();
    THost::Keys.clear();
    TypeKey('A');
    TypeKey('B');
    EXPECT_EQ(THost::Keys, (std::vector<UINT>{'B', 'B'}));  // A was taken, and with its press the release

    // Has stopped a long edit and is still held down.
    THost::Keys.clear();
    PostMessageW(panel->WindowHandle(), WM_KEYDOWN, VK_ESCAPE, 0x00010001);
    EXPECT_TRUE(TakeEscape());
    PostMessageW(panel->WindowHandle(), WM_KEYDOWN, VK_ESCAPE, 0x40010001);
    PostMessageW(panel->WindowHandle(), WM_KEYUP, VK_ESCAPE, LPARAM(0xC0010001));
    Pump(50);
    EXPECT_EQ(THost::Keys, std::vector<UINT>());

    MoveMouse(350, 350);
    TurnWheel(1);
    EXPECT_EQ(field->Turned, 120);
    SetCapture(host.Window);
    TurnWheel(1);
    EXPECT_EQ(field->Turned, 120);
    ReleaseCapture();

    panel->ShowInWindow(nullptr);
    Pump(50);
    EXPECT_NE(ScreenPixel(300, 250), 0x0000C0u);
    panel->ShowInWindow(host.Window);
    Pump(50);
    EXPECT_EQ(ScreenPixel(300, 250), 0x0000C0u);
}
