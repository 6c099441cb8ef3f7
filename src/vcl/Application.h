#pragma once
// The objects that exist once: Application (messages, modal dialogs, hints, errors), Screen (monitors, cursors, forms)
// and Mouse. They exist between the start and the stop of the class library's units.
#include <map>

#include "vcl/ControlTypes.h"
#include "vcl/Messages.h"

class TControl;
class TForm;
class TWinControl;
class TTimer;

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
    TForm* MainForm = nullptr;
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
    void ModalStarted();
    void ModalFinished();
    TNotifyEvent OnModalBegin, OnModalEnd;

    // ---- Hints. Hint is the long text that a status line shows; setting it fires OnHint.
    const String& Hint() const { return FHint; }
    void SetHint(const String& hint);
    TControl* HintControl() const { return FHintControl; }  // whose hint it is, maybe none
    void SetHintControl(TControl* control);
    void DirectHint(TControl* control, const String& hint);  // both at once
    void HideHint();                                         // the one that popped up at the mouse
    TNotifyEvent OnHint;
    // The window that pops up a short hint; null shows none. Text is empty to hide it.
    TMethod<void(const String& text, TPoint screenPos)> OnShowHintWindow;
    int HintPause = 500;  // milliseconds

    TMethod<bool(int context)> OnHelp;
    bool HelpContext(int context) { return OnHelp && OnHelp(context); }
    void Minimize();

    void Shutdown() override;
    void Notification(TComponent* component, TOperation operation) override;

    // For controls: the mouse came to this one, or left all of them (null).
    void MouseIsOver(TControl* control);
    TControl* MouseControl() const { return FMouseControl; }

private:
    bool ProcessMessage(MSG& message);
    bool IsKeyMessage(MSG& message);
    void PopUpHint(TObject*);

    HWND FHandle = nullptr;
    TControl *FHintControl = nullptr, *FMouseControl = nullptr;
    TTimer* HintTimer = nullptr;
    String FHint;
    int FModalLevel = 0;
    bool FTerminated = false, HintShown = false;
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
    HCURSOR Cursors(int index) const;
    void SetCursors(int index, HCURSOR cursor);  // not owned
    TCursor Cursor() const { return FCursor; }   // for all windows of the application; crDefault: each has its own
    void SetCursor(TCursor cursor);

    // ---- Forms, the one that was active last first
    const std::vector<TForm*>& Forms() const { return FForms; }
    TForm* ActiveForm() const { return FActiveForm; }
    TWinControl* ActiveControl() const { return FActiveControl; }
    TNotifyEvent OnActiveFormChange, OnActiveControlChange;

private:
    friend class TForm;
    std::map<int, HCURSOR> FCursors;
    std::vector<TForm*> FForms;
    TForm* FActiveForm = nullptr;
    TWinControl* FActiveControl = nullptr;
    TCursor FCursor = crDefault;
};

class TMouse : public TObject {
public:
    TPoint CursorPos() const;
    void SetCursorPos(TPoint p);
    HWND Capture() const { return GetCapture(); }
    int WheelScrollLines() const;
};

extern TApplication* Application;
extern TScreen* Screen;
extern TMouse* Mouse;

void StartForms();  // start and stop of this part of the class library
void StopForms();
HINSTANCE ModuleInstance();  // of the DLL or program that this code is in
