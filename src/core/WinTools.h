#pragma once
// Small services around Windows' user interface: messages to the user, the wait cursor, drags and pending messages, and
// the host's streams. UI thread only.
#include <functional>

#include "vcl/Controls.h"

class TForm;
struct IStream;

// ---- Messages to the user
//
// Text is "caption|body"; without "|" it is both. The flags are those of a Windows message box (0: OK, 16: an error);
// the result is the button pressed.
int HintMessageBox(const String& text, unsigned flags);
void DebugMessage(const String& text, bool show);

// How a message is shown. Programs without a window put their own function here, which records or prints it.
using TShowMessage = std::function<int(const String& body, const String& caption, unsigned flags)>;
extern TShowMessage ShowMessage;
int ShowMessageWindow(const String& body, const String& caption, unsigned flags);  // what it is at start

// ---- The wait cursor, for the long operations of the UI thread. Begin and end may be nested.
void BeginWaitCursor();
void EndWaitCursor();

// What the cursor shows meanwhile: the system's own, until the user interface puts its look here.
extern void (*ShowWaitLook)();
extern void (*HideWaitLook)();

class TWaitCursor {  // shows it for a scope
public:
    TWaitCursor() { BeginWaitCursor(); }
    TWaitCursor(const TWaitCursor&) = delete;
    TWaitCursor& operator=(const TWaitCursor&) = delete;
    ~TWaitCursor() { EndWaitCursor(); }
};

// ---- Mouse, keyboard and pending messages
constexpr int NoDragStart = INT32_MAX;  // an X that stands for "no button went down"
void SetDragStartPoint(int x, int y);
// Threshold: pixels on both axes; -1 means 8 and any other negative value the system's setting.
bool IsBeyondDragThreshold(int x, int y, int threshold);
bool IsDragStarted(TControl* control, int x, int y, int threshold);  // the same, while the control holds the mouse
// Ends a press on one control and begins it on another, at the same place of the screen. Without a target it just ends.
void HandOverMouseButton(TControl* source, TControl* target, TMouseButton button, TShiftState shift, int x, int y);
void SendMouseMoveAtCursor(TControl* control);  // so that it sees what is below the mouse now

// Whether Escape was typed while the thread was busy. Forgets what else was typed.
bool TakeEscape();
// Runs work that reports its progress. Escape ends it at its next report: False then, and it is half done.
bool RunUntilEscape(const std::function<void()>& work);

bool IsKeyDown(int virtualKey);
constexpr bool IsStateByteDown(uint8_t state) {
    return state & 0x80;
}

// Remove the first pending message of the range, so that the click that closed a menu doesn't reach what lies below.
// Without a window: of any window of the thread.
void DropPendingMessage(unsigned first, unsigned last, HWND window);
void DropPendingMouseMessage(HWND window);
void DropPendingMouseMove(HWND window);
void PumpPaintMessages(int count);  // lets windows paint while the thread is busy
void NudgeCursor();                 // makes the window below the cursor notice it

// ---- Redraw locks: many changes become visible at once. The flags are those of RedrawWindow. The counted pair keeps
// its count in the control's Tag.
void DisableRedraw(TWinControl* control);
void EnableRedraw(TWinControl* control, unsigned flags);
void BeginRedrawLock(TWinControl* control);
void EndRedrawLock(TWinControl* control);

TForm* FindParentForm(TControl* control);  // itself or the nearest one around it; null when there is none

// ---- Settings of the system, and texts
bool GetMinimizeAnimation();
void SetMinimizeAnimation(bool enable);
extern String UIFontName, UIFontFileName;
String LowerFirstLetter(String text);  // "Region" becomes "region", "WAV" stays

// ---- A stream over a COM stream, the form in which the host hands out a project's data
class TIStreamToStream : public TStream {
public:
    explicit TIStreamToStream(IStream* source);  // keeps a reference
    ~TIStreamToStream() override;
    size_t Read(void* buffer, size_t count) override;
    size_t Write(const void* buffer, size_t count) override;
    int64_t Seek(int64_t offset, TSeekOrigin origin) override;

private:
    IStream* const Source;
};

void StartWinTools();
