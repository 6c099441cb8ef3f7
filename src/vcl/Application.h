#pragma once
// The objects that exist once: Application (messages, modal dialogs, hints, errors), Screen (monitors, cursors, forms)
// and Mouse. They exist between the start and the stop of the class library's units.
#include <map>

#include "vcl/Controls.h"
#include "vcl/NestedLoop.h"

class TForm;

using TExceptionEvent = TMethod<void(TObject* sender, const String& message)>;
using TIdleEvent = TMethod<void(TObject* sender, bool& done)>;
using TMessageEvent = TMethod<void(MSG& message, bool& handled)>;
using TGetHandleEvent = TMethod<void(HWND& handle)>;

class TApplication : public TComponent {
public:
    // ---- Windows. In a plug-in the host's: they own ours.
    HWND Handle() const { return FHandle; }
    void SetHandle(HWND window) { FHandle = window; }
    HWND MainFormHandle();  // OnGetMainFormHandle, else that of MainForm, else Handle
    TGetHandleEvent OnGetMainFormHandle;
    TForm* MainForm = nullptr;  // its end ends Run
    bool MainFormOnTaskBar = false;

    // ---- Messages
    void ProcessMessages();  // all that wait
    void HandleMessage();    // one, or the idle work and then waiting
    void Idle();             // OnIdle, then waits for a message
    void Run();              // a program's main loop, until MainForm closes
    void Terminate();
    bool Terminated() const { return FTerminated; }
    TIdleEvent OnIdle;
    TMessageEvent OnMessage;

    // Called in a catch block: shows what was thrown, or hands it to OnException.
    void HandleException(TObject* sender);
    TExceptionEvent OnException;

    // ---- Dialogs. While one runs, the other windows of the thread are disabled.
    int ModalLevel() const { return FModalLevel; }
    int MessageBox(const String& text, const String& caption, unsigned flags);
    HWND DialogOwner();  // above which one opens: our dialog that is open, the host's window on top, else the main one

    // ---- Hints. Hint is the long text that a status line shows; setting it fires OnHint.
    const String& Hint() const { return FHint; }
    void SetHint(const String& hint);
    TControl* HintControl() const { return FHintControl; }  // whose hint it is, maybe none
    void SetHintControl(TControl* control);
    void DirectHint(TControl* control, const String& hint);  // both at once
    TNotifyEvent OnHint;

    TMethod<bool(int context)> OnHelp;
    bool HelpContext(int context) { return OnHelp && OnHelp(context); }
    void Minimize();

    // For controls: looks where the mouse is and tells the control there, and the one that it left.
    void UpdateMouseControl();
    TControl* MouseControl() const { return FMouseControl; }

private:
    friend class TModalScope;
    bool ProcessMessage();
    bool IsKeyMessage(const MSG& message);
    int ExitCode = 0;
    bool Running = false;

    HWND FHandle = nullptr;
    TWeakRef<TControl> FHintControl, FMouseControl;
    String FHint;
    int FModalLevel = 0;
    bool FTerminated = false;
};

struct TMonitor {
    HMONITOR Handle = nullptr;
    TRect BoundsRect, WorkareaRect;
    bool Primary = false;
};
enum class TMonitorDefault { None, Nearest, Primary };

class TScreen : public TComponent {
public:
    // ---- Monitors, asked for at every call: they come and go
    std::vector<TMonitor> Monitors() const;
    // False when there is none (only without a default).
    bool MonitorFromPoint(TPoint p, TMonitor& monitor, TMonitorDefault fallback = TMonitorDefault::Nearest) const;
    TMonitor MonitorFromRect(const TRect& r) const;
    TMonitor MonitorFromWindow(HWND window) const;
    TRect WorkAreaRect() const;  // of the primary monitor
    TRect DesktopRect() const;   // of all monitors
    int Width() const;
    int Height() const;

    // ---- Cursors by their index, crDefault ... or one's own
    HCURSOR Cursors(int index) const;  // Windows' arrow for an unknown one
    bool HasOwnCursor(int index) const { return FCursors.contains(index); }
    void SetCursors(int index, HCURSOR cursor);  // not owned
    TCursor Cursor() const { return FCursor; }   // for all windows of the application; crDefault: each has its own
    void SetCursor(TCursor cursor);

    // ---- Forms, the one that was active last first
    const std::vector<TForm*>& Forms() const { return FForms; }
    TForm* ActiveForm() const;
    TWinControl* ActiveControl() const;

private:
    friend class TForm;
    friend class TWinControl;
    std::map<int, HCURSOR> FCursors;
    std::vector<TForm*> FForms;
    TWeakRef<TForm> FActiveForm, FFocusedForm;
    TWeakRef<TWinControl> FActiveControl;
    TCursor FCursor = crDefault;
};

class TMouse : public TObject {
public:
    TPoint CursorPos() const;
    HWND Capture() const { return GetCapture(); }
    int WheelScrollLines() const;
};

extern TApplication* Application;
extern TScreen* Screen;
extern TMouse* Mouse;

// While a modal dialog of ours is up: the thread's other windows are disabled, and enabled again before it goes, so
// that the right one becomes active. Cancel is what a TNestedLoop asks for.
class TModalScope {
public:
    TModalScope(HWND except, std::function<void()> cancel);
    TModalScope(const TModalScope&) = delete;
    TModalScope& operator=(const TModalScope&) = delete;
    ~TModalScope() { Finish(); }
    void Finish();

private:
    const TNestedLoop Loop;
    std::vector<HWND> Disabled;
    HWND Active;
    bool Finished = false;
};

// The same around a call that shows one of the system's own dialogs.
class TSystemDialogScope {
public:
    explicit TSystemDialogScope(HWND owner);  // which the dialog itself disables

private:
    void CloseNew() const;
    const std::vector<HWND> Before;  // of the system's dialogs, those that were open
    const TModalScope Modal;
};

void StartForms();  // start and stop of this part of the class library
void StopForms();
HINSTANCE ModuleInstance();  // of the DLL or program that this code is in
String ModuleFolder();       // where that lies, with its final "\"; what ships with it lies there, too
