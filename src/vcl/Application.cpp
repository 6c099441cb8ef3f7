#include "vcl/Application.h"

#include <algorithm>

#include "vcl/Forms.h"

TApplication* Application = nullptr;
TScreen* Screen = nullptr;
TMouse* Mouse = nullptr;

void UnregisterWindowClasses();

HINSTANCE ModuleInstance() {
    HMODULE module = nullptr;
    GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                       reinterpret_cast<LPCWSTR>(&ModuleInstance), &module);
    return module;
}

String ModuleFolder() {
    wchar_t file[MAX_PATH];
    const DWORD length = GetModuleFileNameW(ModuleInstance(), file, MAX_PATH);
    return length < MAX_PATH ? ExtractFilePath({file, length}) : String();
}

void StartForms() {
    Mouse = new TMouse;
    Screen = Create<TScreen>(nullptr);
    Application = Create<TApplication>(nullptr);
}

void StopForms() {
    if (Application) Application->Free();
    if (Screen) Screen->Free();
    delete Mouse;
    Application = nullptr;
    Screen = nullptr;
    Mouse = nullptr;
    UnregisterWindowClasses();
}

HWND TApplication::MainFormHandle() {
    HWND window = nullptr;
    if (OnGetMainFormHandle) OnGetMainFormHandle(window);
    if (!IsWindow(window)) window = MainForm && MainForm->HandleAllocated() ? MainForm->Handle() : FHandle;
    return IsWindow(window) ? window : nullptr;  // the host may have destroyed its own
}

// ---- Messages
bool TApplication::IsKeyMessage(const MSG& message) {
    if (message.message < WM_KEYFIRST || message.message > WM_KEYLAST) return false;
    HWND window = GetCapture() ? GetCapture() : message.hwnd;
    // The nearest of our windows: others don't know these messages.
    while (window && !FindControl(window)) window = GetAncestor(window, GA_PARENT);
    return window && SendMessageW(window, CN_BASE + message.message, message.wParam, message.lParam);
}

bool TApplication::ProcessMessage() {
    MSG message;
    if (!PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) return false;
    if (message.message == WM_QUIT) {
        if (!Running && FModalLevel == 0) {  // meant for the host's loop
            PostQuitMessage(int(message.wParam));
            return false;
        }
        FTerminated = true;
        ExitCode = int(message.wParam);
        return true;
    }
    bool handled = false;
    if (OnMessage) OnMessage(message, handled);
    if (handled || IsKeyMessage(message)) return true;
    TranslateMessage(&message);
    DispatchMessageW(&message);
    return true;
}

void TApplication::ProcessMessages() {
    while (!FTerminated && ProcessMessage()) {
    }
}

void TApplication::HandleMessage() {
    if (!ProcessMessage()) Idle();
}

void TApplication::Idle() {
    bool done = true;
    try {
        if (OnIdle) OnIdle(this, done);
    } catch (...) {
        HandleException(this);
    }
    if (done) WaitMessage();
}

void TApplication::Run() {
    Running = true;
    if (MainForm) MainForm->Show();
    while (!FTerminated) {
        try {
            HandleMessage();
        } catch (...) {
            HandleException(this);
        }
    }
    Running = false;
}

void TApplication::Terminate() {
    if (Running) PostQuitMessage(0);
}

void TApplication::HandleException(TObject* sender) {
    String text;
    try {
        throw;
    } catch (const Exception& e) {
        text = e.Message();
    } catch (const std::exception& e) {
        text = Utf8ToString(e.what());
    } catch (...) {
        text = L"Unknown error";
    }
    // What shows an error must not raise another one into Windows.
    try {
        if (GetCapture()) SendMessageW(GetCapture(), WM_CANCELMODE, 0, 0);
        if (OnException)
            OnException(sender, text);
        else
            MessageBox(text, L"Error", MB_OK | MB_ICONERROR);
    } catch (...) {
    }
}

void TApplication::Minimize() {
    if (const HWND window = MainFormHandle()) ShowWindow(window, SW_MINIMIZE);
}

// ---- Dialogs
TModalScope::TModalScope(HWND except, std::function<void()> cancel)
    : Loop(std::move(cancel)), Active(GetActiveWindow()) {
    struct TSearch {
        std::vector<HWND>& Disabled;
        HWND Except;
    } search{Disabled, except};
    EnumThreadWindows(
        GetCurrentThreadId(),
        [](HWND window, LPARAM data) -> BOOL {
            auto& found = *reinterpret_cast<TSearch*>(data);
            if (window != found.Except && IsWindowVisible(window) && IsWindowEnabled(window))
                found.Disabled.push_back(window);
            return TRUE;
        },
        LPARAM(&search));
    for (const HWND window : Disabled) EnableWindow(window, FALSE);
    ++Application->FModalLevel;
}

void TModalScope::Finish() {
    if (Finished) return;
    Finished = true;
    for (const HWND window : Disabled)
        if (IsWindow(window)) EnableWindow(window, TRUE);
    if (Active && IsWindow(Active) && IsWindowVisible(Active)) SetActiveWindow(Active);
    if (--Application->FModalLevel > 0) return;
    // The end of the program was meant for the host's loop, not only for ours.
    if (Application->FTerminated && !Application->Running) {
        Application->FTerminated = false;
        PostQuitMessage(Application->ExitCode);
    }
}

static std::vector<HWND> OpenSystemDialogs() {
    std::vector<HWND> dialogs;
    const auto add = [](HWND window, LPARAM data) -> BOOL {
        constexpr wchar_t dialogClass[] = L"#32770";
        wchar_t name[std::size(dialogClass) + 1] = {};
        GetClassNameW(window, name, int(std::size(name)));
        if (String(name) == dialogClass) reinterpret_cast<std::vector<HWND>*>(data)->push_back(window);
        return TRUE;
    };
    EnumThreadWindows(GetCurrentThreadId(), add, LPARAM(&dialogs));
    return dialogs;
}

TSystemDialogScope::TSystemDialogScope(HWND owner)
    : Before(OpenSystemDialogs()), Modal(owner, [this] { CloseNew(); }) {}

void TSystemDialogScope::CloseNew() const {
    for (const HWND dialog : OpenSystemDialogs())  // the topmost first
        if (std::ranges::find(Before, dialog) == Before.end()) EndDialog(dialog, IDCANCEL);
}

// A dialog of the main window would lie hidden below a window for the plug-in that the host keeps on top. Others on
// top, such as its lists of presets, may close as soon as a dialog opens, and would take it along.
static bool IsOnTopWithOurs(HWND window) {
    const bool staysOnTop = GetWindowLongPtrW(window, GWL_EXSTYLE) & WS_EX_TOPMOST;
    if (!staysOnTop || !IsWindowVisible(window) || IsIconic(window)) return false;
    bool found = false;
    const auto look = [](HWND child, LPARAM data) -> BOOL {
        return !(*reinterpret_cast<bool*>(data) = FindControl(child) != nullptr);
    };
    EnumChildWindows(window, look, LPARAM(&found));
    return found;
}

HWND TApplication::DialogOwner() {
    const HWND active = GetActiveWindow();
    HWND owner = MainFormHandle();
    if (active && (FModalLevel > 0 || !owner || IsOnTopWithOurs(active))) return active;
    // Where a command of the host opens the dialog, another window is active.
    const auto look = [](HWND window, LPARAM data) -> BOOL {
        if (FindControl(window) || !IsOnTopWithOurs(window)) return TRUE;
        *reinterpret_cast<HWND*>(data) = window;
        return FALSE;
    };
    EnumThreadWindows(GetCurrentThreadId(), look, LPARAM(&owner));
    return owner;
}

int TApplication::MessageBox(const String& text, const String& caption, unsigned flags) {
    const HWND owner = DialogOwner();
    const TSystemDialogScope scope(owner);
    return MessageBoxW(owner, text.c_str(), caption.c_str(), flags);
}

// ---- Mouse and hints
static String HintOf(const TControl* control) {
    while (control && control->Hint().empty()) control = control->Parent();
    return control ? control->Hint() : String();
}

void TApplication::UpdateMouseControl() {
    const TCallScope scope;
    TControl* now = FindControlAtCursor();
    TControl* const before = FMouseControl;
    if (now == before) return;
    TControl* const captured = GetCaptureControl();
    FMouseControl = now;
    TWeakRef entered(now);
    // While a control holds the mouse, only it hears that the mouse comes and goes.
    if (before && (!captured || captured == before)) before->Perform(CM_MOUSELEAVE);
    if (!entered || FMouseControl != entered) {
        if (!now) SetHint({});
        return;
    }
    if (!captured || captured == entered) entered->Perform(CM_MOUSEENTER);
    if (!entered || FMouseControl != entered) return;
    FHintControl = entered;
    SetHint(GetLongHint(HintOf(entered)));
}

void TApplication::SetHint(const String& hint) {
    if (hint == FHint) return;
    FHint = hint;
    if (OnHint) OnHint(this);
}

void TApplication::SetHintControl(TControl* control) {
    FHintControl = control;
}

void TApplication::DirectHint(TControl* control, const String& hint) {
    SetHintControl(control);
    SetHint(hint);
}
