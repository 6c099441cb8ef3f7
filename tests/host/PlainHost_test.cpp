// What goes wrong only in a host that knows nothing of our class library: keys, owners of dialogs, and a plug-in that
// is hidden or released at any moment.
#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <optional>
#include <thread>

#include "formats/WAVFiles.h"
#include "host/WindowFixture.h"
#include "vcl/Messages.h"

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
    EXPECT_TRUE(PumpUntil([&] { return Changes({0, 171, 714, 300}) > 5000; }));  // the spectrum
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
    // What it is held for here opens no menu when it is let go.
    TypeKey('F', VK_MENU);
    MoveMouse(At(300, 230).X, At(300, 230).Y);
    PressKey(VK_MENU);
    TurnWheel(1);
    ReleaseKey(VK_MENU);
    EXPECT_EQ(Window.SystemCommands, std::vector<int>());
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
    GUITHREADINFO info{};
    info.cbSize = sizeof info;
    During('M', VK_MENU, [&] {
        GetGUIThreadInfo(GetCurrentThreadId(), &info);
        for (int i = 0; i < 3; i++) TypeKey(VK_ESCAPE);
    });
    EXPECT_FALSE(info.flags & GUI_INMENUMODE);
}

// It would begin to record, open a menu or close the window. But the musician may play notes while he turns a knob.
TEST_F(TPlainHost, ADragLeavesTheHostOnlyItsOwnKeys) {
    const struct {
        const char* Name;
        int X, Y;
    } drags[] = {{"knob", 39, 31}, {"selection", 100, 230}, {"scroll bar", 300, 312}, {"button", 129, 122}};
    const std::vector<int> keys = {VK_SPACE, 'R', 'E', VK_RETURN, VK_ESCAPE}, hosts = {'Q', VK_F12, VK_SHIFT}, none;
    const auto drag = [&](int x, int y, const std::function<void()>& act) {
        Window.Keys.clear();
        Window.Releases.clear();
        const TPoint p = At(x, y);
        MoveMouse(p.X, p.Y);
        PressMouse();
        MoveMouse(p.X + 5, p.Y + 5);
        act();
        ReleaseMouse();
    };
    for (const auto& [name, x, y] : drags) {
        SCOPED_TRACE(name);
        drag(x, y, [&] {
            for (const int key : keys) TypeKey(key);
            for (const int key : {VK_MENU, VK_F10}) TypeKey(key);
            for (const int key : hosts) TypeKey(key);
            PressKey('R');
        });
        PressKey('R');  // held a moment too long
        ReleaseKey('R');
        EXPECT_EQ(Window.Keys, hosts);
        EXPECT_EQ(Window.Releases, hosts);
        EXPECT_EQ(Window.SystemCommands, none);

        // The mouse moves first: some versions of Wine release simulated keys when it does.
        MoveMouse(At(x, y).X, At(x, y).Y);
        Window.Releases.clear();
        PressKey('Q');  // a note that the host plays until it hears of the release
        PressMouse();
        ReleaseKey('Q');
        ReleaseMouse();
        EXPECT_EQ(Window.Releases, std::vector<int>{'Q'});
    }
    Click(KbInputX, KbInputY);
    drag(drags[0].X, drags[0].Y, [&] {
        for (const int key : keys) TypeKey(key);
    });
    EXPECT_EQ(Window.Keys, keys) << "all are the host's";
    EXPECT_EQ(Window.Releases, keys);
}

TEST_F(TPlainHost, AKeyThatClosesSomethingIsNotTheHosts) {
    for (const int key : {VK_ESCAPE, VK_F12}) TypeKey(key);
    for (const auto& [key, modifier] : {std::pair{VK_F3, 0}, {int('S'), VK_CONTROL}, {int('M'), VK_MENU}}) {
        Window.Keys.clear();
        During(key, modifier, [] { TypeKey(VK_ESCAPE); });
        HoldOn(VK_ESCAPE);
        EXPECT_FALSE(HostGot(VK_ESCAPE)) << key;
        EXPECT_TRUE(SendMessageW(GetFocus(), CN_KEYDOWN, VK_ESCAPE, 0x40010001)) << key << ": a host may ask first";
    }
}

// A note would sound for ever.
TEST_F(TPlainHost, TheHostHearsWhenItsKeysAreReleased) {
    TPlugHost second(BinFolder() + L"Halvorin_x64.dll", BinFolder(), MainWindow.Handle);
    second.Plug().HandleHostMessage(hmShowEditor, 0, intptr_t(MainWindow.Handle));
    const HWND plug = HWND(Host.Plug().EditorHandle), other = HWND(second.Plug().EditorHandle);
    const HWND field =
        CreateWindowW(L"EDIT", L"", WS_CHILD | WS_VISIBLE, 0, 0, 50, 20, MainWindow.Handle, nullptr, nullptr, nullptr);
    const auto release = [] {
        ReleaseKey('Q');
        TypeKey(VK_ESCAPE);
    };
    const struct {
        const char* Name;
        HWND PressedIn;
        std::function<void()> Release;
    } cases[] = {{"in a menu", plug, [&] { During(VK_F3, 0, release); }},
                 {"in a dialog", plug, [&] { During('S', VK_CONTROL, release); }},
                 {"in another plug-in", plug,
                  [&] {
                      SetFocus(other);
                      ReleaseKey('Q');
                  }},
                 {"that it got itself", field, [&] {
                      SetFocus(plug);
                      ReleaseKey('Q');
                  }}};
    for (const auto& test : cases) {
        SetFocus(test.PressedIn);
        Window.Releases.clear();
        PressKey('Q');
        test.Release();
        EXPECT_EQ(std::ranges::count(Window.Releases, 'Q'), 1) << test.Name;
    }
    SetFocus(plug);
    PressKey('T');  // ours
    SetFocus(field);
    TypeKey('T');
    PressKey('T');
    SetFocus(plug);
    ReleaseKey('T');
    EXPECT_EQ(std::ranges::count(Window.Releases, 'T'), 1);
}

TEST_F(TPlainHost, ABusyClipboardIsWaitedFor) {
    DragMouse(At(100, 230), At(300, 230), 2);
    std::atomic<bool> isHeld = false, isWanted = false;
    std::thread other([&] {
        OpenClipboard(nullptr);
        for (isHeld = true; !isWanted;) Sleep(1);
        Sleep(50);
        CloseClipboard();
    });
    while (!isHeld) Sleep(1);
    isWanted = true;
    TypeKey('C', VK_CONTROL);
    other.join();
    Pump(100);
    EXPECT_EQ(VisibleDialog(MainWindow.Handle), nullptr);
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_WAVE));
}

TEST_F(TPlainHost, ADialogBelongsToTheHostsMainWindow) {
    During('M', VK_MENU, [&] {  // a region's name
        EXPECT_EQ(GetWindow(VisibleDialog(MainWindow.Handle), GW_OWNER), MainWindow.Handle);
        EXPECT_FALSE(IsWindowEnabled(MainWindow.Handle));
        TypeKey(VK_ESCAPE);
    });
}

TEST_F(TPlainHost, AQuestionOfTheHostStaysWhenOurFileDialogCloses) {
    int answer = 0;
    During('O', VK_CONTROL, [&] {
        const TOnce hide([] { return FindWindowW(nullptr, L"Host") != nullptr; },
                         [this] {
                             Window.ShowPlug(false);
                             TypeKey(VK_RETURN);
                         });
        answer = MessageBoxW(MainWindow.Handle, L"Save the project?", L"Host", MB_YESNO);
    });
    EXPECT_EQ(answer, IDYES);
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
    During('L', VK_CONTROL, [&] {
        whileOpen = heardBlocks();
        TypeKey(VK_ESCAPE);
    });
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
    During(VK_F3, 0, [&] { Window.ShowPlug(false); });
}

// Each of these instances was told another main window, and the latest is gone.
TEST_F(TPlainHost, SavesAndHidesWithoutAMainWindow) {
    {
        const TMainWindow other;
        const TPlugHost second(BinFolder() + L"Halvorin_x64.dll", BinFolder(), other.Handle);
        Window.ShowPlug(false);
        Window.ShowPlug(true);
    }
    Click(300, 140);
    During('S', VK_CONTROL, [&] { Window.ShowPlug(false); });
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
        const TRect area = {button.X - 9, button.Y - 9, button.X + 9, button.Y + 9};
        MoveMouse(At(0, 0).X, At(0, 0).Y);
        PictureAtRest();
        Click(button.X, button.Y);
        EXPECT_GT(Changes(area), 10) << button.Name;
        MoveMouse(At(0, 0).X, At(0, 0).Y);
        EXPECT_TRUE(PumpUntil([&] { return Changes(area) < 10; })) << button.Name;
    }
}

TEST_F(TPlainHost, AButtonStaysLitBelowTheMouseWhenItsMenuCloses) {
    constexpr TRect latency = {617, 149, 631, 167};
    const TPoint p = At(624, 158);
    MoveMouse(0, 0);
    PictureAtRest();
    MoveMouse(p.X, p.Y);
    EXPECT_TRUE(PumpUntil([&] { return Changes(latency) > 10; }));
    PictureAtRest();
    const TOnce close([&] { return VisibleDialog(MainWindow.Handle) != nullptr; }, [] { TypeKey(VK_ESCAPE); });
    Click(624, 158);
    PumpUntil([&] { return !VisibleDialog(MainWindow.Handle); });
    Pump(1200);
    EXPECT_LT(Changes(latency), 5);
}

TEST_F(TPlainHost, LightsAreSeen) {
    constexpr TRect logo = {600, 26, 708, 66}, undo = {448, 109, 474, 136}, trigger = {98, 113, 116, 131};
    const auto command = [this](int id, int index, int value) {
        return [=, this] { Host.Plug().HandleHostMessage(id, index, value); };
    };
    command(hmCommand, hcFadeIn, 1)();
    struct TLight {
        const char* Name;
        TRect Area;
        TPoint Mouse;
        std::function<void()> Act;
        bool Stays;
    };
    const TPoint away = {300, 90}, onUndo = {461, 122};
    const TLight lights[] = {
        {"the host darkens the logo", logo, away, command(hmLogo, 0, 0), true},
        {"the host lights the logo", logo, away, command(hmLogo, 0, 1), true},
        {"undo by a key", undo, away, [] { TypeKey('Z', VK_CONTROL); }, false},
        {"undo by the mouse", undo, onUndo, [&] { Click(onUndo.X, onUndo.Y); }, false},
        {"trigger", trigger, away, [] { TypeKey('T'); }, false},
    };
    for (const TLight& light : lights) {
        SCOPED_TRACE(light.Name);
        MoveMouse(At(light.Mouse.X, light.Mouse.Y).X, At(light.Mouse.X, light.Mouse.Y).Y);
        PictureAtRest();
        light.Act();
        EXPECT_TRUE(PumpUntil([&] { return Changes(light.Area) > 10; }));
        Pump(1000);
        EXPECT_EQ(Changes(light.Area) > 10, light.Stays);
    }
}

TEST_F(TPlainHost, TheWheelMovesTheLatencyByItsNotches) {
    const auto latency = [this] {
        for (auto m = Host.Messages.rbegin(); m != Host.Messages.rend(); ++m)
            if (m->Id == pmLatency) return int(m->Value);
        return 0;
    };
    const TPoint button = At(624, 158);
    MoveMouse(button.X, button.Y);
    RollWheel(360);  // a quick turn
    EXPECT_EQ(latency(), 30);
    for (int i = 0; i < 4; i++) RollWheel(-30);  // a touchpad
    EXPECT_EQ(latency(), 20);
}

// The host releases and unloads the plug-in from a loop of ours, or below any of our calls, while our code is still on
// the stack.
struct TOpening {
    const char* Name;
    std::function<void(TPoint)> Open;       // the window's place
    int Call = TPlugHost::NoCall;           // below which it happens
    std::function<void(HWND)> Choose = {};  // what opens the next dialog within the first
    bool LeavesHostEnabled = false;         // as no dialog does
    bool ClosesHost = false;                // right after the release
};
void PrintTo(const TOpening& opening, std::ostream* stream) {
    *stream << opening.Name;
}

class PlainHost : public testing::TestWithParam<TOpening> {
public:
    // A plug-in with a script that never ends.
    static String PlugFolder() {
        namespace fs = std::filesystem;
        const fs::path folder = fs::absolute(L"plug"), built = BinFolder();
        fs::remove_all(folder);
        fs::create_directories(folder);
        fs::copy_file(built / L"Halvorin_x64.dll", folder / L"Halvorin_x64.dll");
        fs::copy(built / L"Data", folder / L"Data", fs::copy_options::recursive);
        std::ofstream(folder / L"Data/Scripts/Zoo.QXSCRIPT")
            << "script \"Zoo\" language javascript;\nwhile (true) ShowMessage('Again');";
        return folder.native() + L"\\";
    }
};

constexpr int KeyCall = TPlugHost::NoCall - 1;  // a key that we give back

TPoint KnobAt(TPoint window) {
    return {window.X + 39, window.Y + 31};
}

TEST_P(PlainHost, ReleasesThePlugInBelowWhateverIsOpen) {
    const TOpening& test = GetParam();
    HandleMessages = TPlugHost::PumpMessages;
    const String folder = PlugFolder();
    std::optional<TMainWindow> mainWindow(std::in_place);
    std::optional<TPlugHost> host(std::in_place, folder + L"Halvorin_x64.dll", folder, mainWindow->Handle);
    std::optional<THostWindow> window(std::in_place, *host);
    const TPoint origin = window->PlugOrigin();
    ClickAt(origin.X + KbInputX, origin.Y + KbInputY);
    Pump(100);
    HWND first = nullptr;
    bool isReleased = false;
    const auto isOpen = [&] {
        const HWND dialog = VisibleDialog(mainWindow->Handle);
        return dialog && dialog != first && IsWindowEnabled(mainWindow->Handle) == test.LeavesHostEnabled;
    };
    const auto release = [&] {
        isReleased = true;
        window.reset();
        host.reset();
        if (test.ClosesHost) mainWindow.reset();
    };
    std::optional<TOnce> open, next;
    host->ParamMenuEntry = "Edit events";
    if (test.Call == KeyCall)
        window->OnKey = release;
    else if (test.Call != TPlugHost::NoCall)
        host->OnCall = [&](int call) {
            if (call != test.Call || isReleased) return false;
            release();
            return true;
        };
    else
        open.emplace(isOpen, [&] {
            if (!test.Choose) return release();
            first = VisibleDialog(mainWindow->Handle);
            test.Choose(first);
            next.emplace(isOpen, release);
            PostMessageW(first, WM_COMMAND, IDOK, 0);
        });
    PumpAfterInput = false;
    test.Open(origin);
    PumpAfterInput = true;
    EXPECT_TRUE(PumpUntil([&] { return isReleased && !GetModuleHandleW(L"Halvorin_x64.dll"); })) << isReleased;
    ReleaseMouse();
    EXPECT_TRUE(!mainWindow || IsWindowEnabled(mainWindow->Handle));
}

std::function<void(TPoint)> Key(int key, int modifier = 0) {
    return [=](TPoint) { TypeKey(key, modifier); };
}
void TurnKnob(TPoint window) {
    DragMouse(KnobAt(window), {KnobAt(window).X, window.Y + 51});
}

const TOpening openings[] = {
    {"Menu", Key(VK_F3), TPlugHost::NoCall, {}, true},
    {"NameDialog", Key('M', VK_MENU)},
    {"FileDialog", Key('S', VK_CONTROL)},
    {"QuestionToOverwrite", Key('S', VK_CONTROL), TPlugHost::NoCall,
     [](HWND dialog) { SetChildText(dialog, L"Edit", L"Default", L"Default.wav"); }},
    {"MissingFile", Key('O', VK_CONTROL), TPlugHost::NoCall,
     [](HWND dialog) { SetChildText(dialog, L"Edit", L"", L"missing.wav"); }, false, true},
    {"FormatsToCompress", Key('S', VK_CONTROL), TPlugHost::NoCall,
     [](HWND dialog) {
         const HWND types = ChildWith(dialog, L"ComboBox", L"Microsoft wave");
         SendMessageW(types, CB_SETCURSEL, 1, 0);
         SendMessageW(GetParent(types), WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(types), CBN_SELCHANGE), LPARAM(types));
     }},
    {"Drag",
     [](TPoint window) {
         MoveMouse(window.X + 702, window.Y + 122);
         PressMouse();
         MoveMouse(window.X + 690, window.Y + 200);
         MoveMouse(window.X + 680, window.Y + 220);
     },
     TPlugHost::NoCall,
     {},
     true},
    {"LatencyPrompt",
     [](TPoint window) {
         ClickAt(window.X + 624, window.Y + 158);
         TypeKey(VK_DOWN);
         TypeKey(VK_DOWN);
         TypeKey(VK_RETURN);
     },
     TPlugHost::PromptCall},
    {"Warning",
     [](TPoint window) {
         ClickAt(window.X + 78, window.Y + 122);
         ClickAt(window.X + 107, window.Y + 122);
     },
     pmShowMessage},
    {"KeyForTheHost", Key(VK_F12), KeyCall},
    {"KnobsMenu",
     [](TPoint window) {
         ClickAt(KnobAt(window).X, KnobAt(window).Y, TButton::Right);
         TypeKey(VK_UP);
         TypeKey(VK_RETURN);
     },
     pmParamMenuChosen},
    {"KnobsMenuThatIsAboutToOpen", [](TPoint window) { ClickAt(KnobAt(window).X, KnobAt(window).Y, TButton::Right); },
     pmParamMenuEntry},
    {"Browser", [](TPoint window) { ClickAt(window.X + 129, window.Y + 158); }, pmBrowse},
    {"TurnedKnob", TurnKnob, TPlugHost::ParamCall},
    {"HintOfAKnob", TurnKnob, TPlugHost::HintCall},
    {"NewSize", Key(VK_RETURN), pmEditorResized},
    {"TypingSwitched", [](TPoint window) { ClickAt(window.X + KbInputX, window.Y + KbInputY); }, pmKeyboardInput},
    {"ScriptThatNeverEnds",
     [](TPoint window) {
         ClickAt(window.X + 552, window.Y + 122);
         TypeKey('Z');
     }},
    {"Progress", Key('X', VK_CONTROL), pmShowProgress},
};
INSTANTIATE_TEST_SUITE_P(Open, PlainHost, testing::ValuesIn(openings),
                         [](const auto& info) { return info.param.Name; });

}  // namespace
