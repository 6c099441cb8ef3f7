// What goes wrong only in a host that knows nothing of our class library: keys, owners of dialogs, and a plug-in that
// is hidden or released at any moment.
#include <algorithm>
#include <optional>
#include <thread>

#include "formats/WAVFiles.h"
#include "host/WindowFixture.h"

namespace {

TEST_F(TPlainHost, TheShortcutsPrintedInTheMenusWork) {
    DragMouse(At(100, 230), At(300, 230));
    TypeKey('X', VK_CONTROL);
    Pump(200);
    const size_t cut = ProjectSize();
    EXPECT_GT(cut, 10000u);
    TypeKey('Z', VK_CONTROL);
    Pump(200);
    const size_t whole = ProjectSize();
    EXPECT_LT(whole, 1000u);   // what the file holds is referred to again
    TypeKey('Z', VK_CONTROL);  // redone
    Pump(200);
    EXPECT_EQ(ProjectSize(), cut);
    PressKey(VK_CONTROL);  // at the newest state, where the menu doesn't show it
    TypeKey('Z', VK_MENU);
    ReleaseKey(VK_CONTROL);
    Pump(200);
    EXPECT_EQ(ProjectSize(), whole);
    TypeKey('A', VK_CONTROL);
    Picture();
    TypeKey('S');
    Pump(500);
    EXPECT_GT(Changes({0, 171, 714, 300}), 5000);  // the spectrum
    for (const int key : {'X', 'Z', 'A', 'S'}) EXPECT_FALSE(HostGot(key)) << char(key);
    EXPECT_EQ(Host.LastError, "");
}

TEST_F(TPlainHost, TheHostGetsNoKeyOfAGreyedCommand) {
    TypeKey('Z', VK_CONTROL);
    TypeKey('E', VK_CONTROL);
    TypeKey(VK_RIGHT);
    TypeKey(VK_F2, VK_MENU);
    for (const int key : {int('Z'), int('E'), VK_RIGHT, VK_F2}) EXPECT_FALSE(HostGot(key)) << key;
}

TEST_F(TPlainHost, AKeyWithAModifierIsNoPlainLetter) {
    Picture();
    TypeKey('I', VK_CONTROL);  // not the letter that opens the equaliser
    Pump(300);
    EXPECT_TRUE(HostGot('I'));
    EXPECT_LT(Changes({0, 171, 714, 340}), 100);
    TypeKey('T');
    std::vector<float> block(2048);
    Host.Plug().HandleHostMessage(hmReset, 0, 0);
    Host.Render(block.data(), block.data(), 1024);
    EXPECT_GT(*std::ranges::max_element(block), 0.01f);  // the impulse is fired
}

TEST_F(TPlainHost, TheHostsWindowAnswersAltOnce) {
    TypeKey(VK_MENU);
    TypeKey(VK_F4, VK_MENU);
    Pump(100);
    EXPECT_EQ(Window.SystemCommands, (std::vector<int>{SC_KEYMENU, SC_CLOSE}));
}

// The key's character comes when the dialog is open already.
TEST_F(TPlainHost, AKeyThatOpensADialogOpensNoMenuOfTheHost) {
    const HMENU bar = CreateMenu();
    AppendMenuW(bar, MF_POPUP, UINT_PTR(CreatePopupMenu()), L"&Mixer");
    SetMenu(MainWindow.Handle, bar);
    Pump(100);
    bool isOpen = false;
    GUITHREADINFO info{};
    info.cbSize = sizeof info;
    const TLater look(600, [&] {
        isOpen = VisibleDialog(MainWindow.Handle);
        GetGUIThreadInfo(GetCurrentThreadId(), &info);
        PumpAfterInput = false;
        for (int i = 0; i < 3; i++) TypeKey(VK_ESCAPE);
        PumpAfterInput = true;
    });
    PumpAfterInput = false;
    TypeKey('M', VK_MENU);
    PumpAfterInput = true;
    Pump(200);
    EXPECT_TRUE(isOpen);
    EXPECT_FALSE(info.flags & GUI_INMENUMODE);
}

TEST_F(TPlainHost, ABusyClipboardIsWaitedFor) {
    std::thread other([] {
        OpenClipboard(nullptr);
        Sleep(150);
        CloseClipboard();
    });
    Sleep(30);
    DragMouse(At(100, 230), At(300, 230), 2);
    TypeKey('C', VK_CONTROL);
    other.join();
    Pump(100);
    EXPECT_EQ(VisibleDialog(MainWindow.Handle), nullptr);
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_WAVE));
}

TEST_F(TPlainHost, ADialogBelongsToTheHostsMainWindow) {
    HWND owner = nullptr;
    bool isDisabled = false;
    const TLater look(600, [&] {
        const HWND dialog = VisibleDialog(MainWindow.Handle);
        owner = GetWindow(dialog, GW_OWNER);
        isDisabled = !IsWindowEnabled(MainWindow.Handle);
        PumpAfterInput = false;
        TypeKey(VK_ESCAPE);
        PumpAfterInput = true;
    });
    TypeKey('M', VK_MENU);  // a region's name
    Pump(200);
    EXPECT_EQ(owner, MainWindow.Handle);
    EXPECT_TRUE(isDisabled);
    EXPECT_TRUE(IsWindowEnabled(MainWindow.Handle));
}

TEST_F(TPlainHost, TheLoopPlaysOnWhileItIsTuned) {
    TWAVSample sample(2, sfFloat32, 20000, false);
    for (int i = 0; i < 2 * sample.Length; i++) sample.FloatPtr()[i] = i & 64 ? 0.25f : -0.25f;
    sample.SetLoop(8000, 15999);
    SaveWAVFile(sample, L"looped_ir.wav");
    ASSERT_TRUE(Host.LoadImpulse(ExpandFileName(L"looped_ir.wav")));
    // How many of the latest 20 blocks are heard, after a time in which the loop has come round often.
    const auto heardBlocks = [this] {
        int heard = 0;
        for (int i = 0; i < 100; i++) {
            std::vector<float> block(2048);
            Host.Render(block.data(), block.data(), 1024);
            heard += i >= 80 && std::ranges::max(block) > 0.1f;
        }
        return heard;
    };
    int whileOpen = 0;
    const TLater tune(1500, [&] {
        PumpAfterInput = false;
        whileOpen = heardBlocks();
        TypeKey(VK_ESCAPE);
        PumpAfterInput = true;
    });
    TypeKey('L', VK_CONTROL);
    Pump(2500);
    EXPECT_EQ(whileOpen, 20);
    EXPECT_EQ(heardBlocks(), 0) << "it ends with the dialog";
}

TEST_F(TPlainHost, HidingTheEditorClosesItsMenusAndEndsADrag) {
    const TPoint knob = At(39, 31);
    MoveMouse(knob.X, knob.Y);
    PressMouse();
    MoveMouse(knob.X, knob.Y + 20);
    Window.ShowPlug(false);
    EXPECT_EQ(GetCapture(), nullptr);
    CURSORINFO cursor{};
    cursor.cbSize = sizeof cursor;
    GetCursorInfo(&cursor);
    EXPECT_TRUE(cursor.flags & CURSOR_SHOWING);
    const int value = Param(0);
    MoveMouse(knob.X, knob.Y + 60);
    ReleaseMouse();
    EXPECT_EQ(Param(0), value);

    Window.ShowPlug(true);
    Click(300, 140);
    bool wasOpen = false;
    {
        const TLater hide(400, [&] {
            wasOpen = VisibleDialog(MainWindow.Handle);
            Window.ShowPlug(false);
        });
        TypeKey(VK_F3);  // returns when the menu has closed
    }
    Pump(100);
    EXPECT_TRUE(wasOpen);
    EXPECT_EQ(VisibleDialog(MainWindow.Handle), nullptr);
}

// Each of these instances was told another main window, and the latest is gone.
TEST_F(TPlainHost, SavesAndHidesWithoutAMainWindow) {
    {
        const TMainWindow other;
        const TPlugHost second(BinFolder() + L"Halvorin_x64.dll", BinFolder(), other.Handle);
        Window.ShowPlug(false);
        Window.ShowPlug(true);
    }
    bool hasFileDialog = false;
    {
        const TLater look(1000, [&] {
            hasFileDialog = VisibleDialog(MainWindow.Handle);
            Window.ShowPlug(false);
        });
        Click(300, 140);
        TypeKey('S', VK_CONTROL);
        Pump(1200);
    }
    EXPECT_TRUE(hasFileDialog);
    EXPECT_EQ(Host.LastError, "");
    EXPECT_FALSE(IsWindowVisible(HWND(Host.Plug().EditorHandle)));
}

TEST_F(TPlainHost, TheRightButtonOnlyMakesADragFiner) {
    const TPoint knob = At(39, 31);
    MoveMouse(knob.X, knob.Y);
    PressMouse();
    MoveMouse(knob.X, knob.Y + 20);
    const int coarse = Param(0);
    PressMouse(TButton::Right);
    ReleaseMouse(TButton::Right);
    EXPECT_EQ(VisibleDialog(MainWindow.Handle), nullptr);
    MoveMouse(knob.X, knob.Y + 40);
    EXPECT_LT(Param(0), coarse);
    ReleaseMouse();
}

TEST_F(TPlainHost, APartOfANotchIsNoWholeOne) {
    const TPoint knob = At(39, 31);
    MoveMouse(knob.X, knob.Y);
    const int before = Param(0);
    RollWheel(-40);
    RollWheel(-40);
    EXPECT_EQ(Param(0), before);
    RollWheel(-40);
    const int notch = before - Param(0);
    EXPECT_GT(notch, 0);
    RollWheel(-120);
    EXPECT_EQ(Param(0), before - 2 * notch);
}

TEST_F(TPlainHost, ButtonsThatActAtOnceGoOutAgain) {
    constexpr struct {
        const char* Name;
        int X, Y;
    } buttons[] = {{"stop", 49, 122}, {"trigger", 107, 122}, {"normalize", 478, 122}};
    for (const auto& button : buttons) {
        MoveMouse(At(0, 0).X, At(0, 0).Y);
        Pump(800);
        Picture();
        Click(button.X, button.Y);
        MoveMouse(At(0, 0).X, At(0, 0).Y);
        Pump(1200);
        EXPECT_LT(Changes({button.X - 9, button.Y - 9, button.X + 9, button.Y + 9}), 10) << button.Name;
    }
}

TEST_F(TPlainHost, AButtonStaysLitBelowTheMouseWhenItsMenuCloses) {
    constexpr TRect latency = {617, 149, 631, 167};
    const TPoint p = At(624, 158);
    MoveMouse(0, 0);
    Pump(600);
    Picture();
    MoveMouse(p.X, p.Y);
    Pump(800);
    EXPECT_GT(Changes(latency), 10);
    const TLater close(500, [] {
        PumpAfterInput = false;
        TypeKey(VK_ESCAPE);
        PumpAfterInput = true;
    });
    Click(624, 158);
    Pump(1200);
    EXPECT_LT(Changes(latency), 5);
}

static TPoint KnobAt(TPoint window) {
    return {window.X + 39, window.Y + 31};
}

// The host releases and unloads the plug-in from a loop of ours, or below any of our calls, while our code is still on
// the stack.
TEST(PlainHost, ReleasesThePlugInBelowWhateverIsOpen) {
    struct TCase {
        const char* Name;
        std::function<void(TPoint)> Open;       // the window's place
        int Call = TPlugHost::NoCall;           // below which it happens
        std::function<void(HWND)> Choose = {};  // what opens the next dialog within the first
    };
    constexpr int Key = TPlugHost::NoCall - 1;  // that we give back
    const auto key = [](int key, int modifier = 0) { return [=](TPoint) { TypeKey(key, modifier); }; };
    const TCase cases[] = {
        {"menu", key(VK_F3)},
        {"name dialog", key('M', VK_MENU)},
        {"file dialog", key('S', VK_CONTROL)},
        {"question to overwrite", key('S', VK_CONTROL), TPlugHost::NoCall,
         [](HWND dialog) { SetChildText(dialog, L"Edit", L"Default", L"Default.wav"); }},
        {"formats to compress", key('S', VK_CONTROL), TPlugHost::NoCall,
         [](HWND dialog) {
             const HWND types = ChildWith(dialog, L"ComboBox", L"Microsoft wave");
             SendMessageW(types, CB_SETCURSEL, 1, 0);
             SendMessageW(GetParent(types), WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(types), CBN_SELCHANGE), LPARAM(types));
         }},
        {"drag",
         [](TPoint window) {
             MoveMouse(window.X + 702, window.Y + 122);
             PressMouse();
             MoveMouse(window.X + 690, window.Y + 200);
             MoveMouse(window.X + 680, window.Y + 220);
         }},
        {"latency prompt",
         [](TPoint window) {
             ClickAt(window.X + 624, window.Y + 158);
             TypeKey(VK_DOWN);
             TypeKey(VK_DOWN);
             TypeKey(VK_RETURN);
         },
         TPlugHost::PromptCall},
        {"warning",
         [](TPoint window) {
             ClickAt(window.X + 78, window.Y + 122);
             ClickAt(window.X + 107, window.Y + 122);
         },
         pmShowMessage},
        {"key for the host", key(VK_F12), Key},
        {"knob's menu",
         [](TPoint window) {
             ClickAt(KnobAt(window).X, KnobAt(window).Y, TButton::Right);
             TypeKey(VK_UP);
             TypeKey(VK_RETURN);
         },
         pmParamMenuChosen},
        {"knob's menu that is about to open",
         [](TPoint window) { ClickAt(KnobAt(window).X, KnobAt(window).Y, TButton::Right); }, pmParamMenuEntry},
        {"browser", [](TPoint window) { ClickAt(window.X + 129, window.Y + 158); }, pmBrowse},
        {"turned knob",
         [](TPoint window) {
             DragMouse(KnobAt(window), {KnobAt(window).X, window.Y + 51});
         },
         TPlugHost::ParamCall},
        {"hint of a knob",
         [](TPoint window) {
             DragMouse(KnobAt(window), {KnobAt(window).X, window.Y + 51});
         },
         TPlugHost::HintCall},
        {"new size", key(VK_RETURN), pmEditorResized},
        {"typing switched", [](TPoint window) { ClickAt(window.X + KbInputX, window.Y + KbInputY); }, pmKeyboardInput},
        {"script that never ends",
         [](TPoint window) {
             ClickAt(window.X + 552, window.Y + 122);
             TypeKey('Z');
         }},
        {"progress", key('X', VK_CONTROL), pmShowProgress},
    };
    const String script = BinFolder() + L"Data\\Scripts\\Zoo.QXSCRIPT";
    {
        constexpr std::string_view program = "script \"Zoo\" language javascript;\nwhile (true) ShowMessage('Again');";
        TFileStream(script, fmCreate).WriteBuffer(program.data(), program.size());
    }
    HandleMessages = TPlugHost::PumpMessages;
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.Name);
        const TMainWindow mainWindow;
        std::optional<TPlugHost> host(std::in_place, BinFolder() + L"Halvorin_x64.dll", BinFolder(), mainWindow.Handle);
        std::optional<THostWindow> window(std::in_place, *host);
        const TPoint origin = window->PlugOrigin();
        ClickAt(origin.X + KbInputX, origin.Y + KbInputY);
        Pump(100);
        HWND first = nullptr;
        bool wasOpen = false;
        const auto release = [&] {
            wasOpen = test.Call != TPlugHost::NoCall ||
                      (VisibleDialog(mainWindow.Handle) && VisibleDialog(mainWindow.Handle) != first);
            window.reset();
            host.reset();
        };
        std::optional<TLater> later, inner;
        host->ParamMenuEntry = "Edit events";
        if (test.Call == Key)
            window->OnKey = release;
        else if (test.Call != TPlugHost::NoCall)
            host->OnCall = [&](int call) {
                if (call != test.Call || wasOpen) return false;
                release();
                return true;
            };
        else
            later.emplace(1500, [&] {
                if (!test.Choose) return release();
                first = VisibleDialog(mainWindow.Handle);
                test.Choose(first);
                inner.emplace(1000, release);
                PostMessageW(first, WM_COMMAND, IDOK, 0);
            });
        PumpAfterInput = false;
        test.Open(origin);
        PumpAfterInput = true;
        for (int i = 0; i < 100 && (host || GetModuleHandleW(L"Halvorin_x64.dll")); i++) Pump(50);
        ReleaseMouse();
        EXPECT_TRUE(wasOpen) << test.Name;
        EXPECT_EQ(GetModuleHandleW(L"Halvorin_x64.dll"), nullptr) << test.Name;
        EXPECT_TRUE(IsWindowEnabled(mainWindow.Handle)) << test.Name;
    }
    DeleteFileW(script.c_str());
}

}  // namespace
