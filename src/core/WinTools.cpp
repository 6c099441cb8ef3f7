/*
 * Serves the UI thread with message boxes, a counted wait cursor, drag detection, removal of
 * pending messages, redraw locks and a wrapper for COM streams. The wait count, the saved cursor,
 * the drag start and the replaceable display functions are globals without a lock. Begin and end
 * calls must pair up, for the cursor as for the redraw locks. RunUntilEscape hooks itself into the
 * thread's progress reports and asks TakeEscape at each of them.
 */
#include "core/WinTools.h"

#include <objidl.h>

#include <algorithm>
#include <cstdlib>

#include "core/AllTools.h"
#include "core/VistaUtil.h"
#include "vcl/Forms.h"
#include "vcl/HeldKeys.h"
#include "vcl/HostReport.h"

// ---- Messages to the user

TShowMessage ShowMessage = ShowMessageWindow;

int HintMessageBox(const String& text, unsigned flags) {
    const size_t bar = text.find(L'|');
    // Only the first bar splits: "Error|a|b" gives the caption "Error" and the body "a|b".
    return bar == text.npos ? ShowMessage(text, text, flags)
                            : ShowMessage(text.substr(bar + 1), text.substr(0, bar), flags);
}

void DebugMessage(const String& text, bool show) {
    if (show) ShowMessage(text, L"Debug", MB_ICONINFORMATION);
}

int ShowMessageWindow(const String& body, const String& caption, unsigned flags) {
    return Application->MessageBox(body, caption, flags);
}

// ---- The wait cursor

static int WaitCount = 0;
static HCURSOR SavedCursor;
void (*ShowWaitLook)() = [] { SetCursor(LoadCursorW(nullptr, IDC_WAIT)); };
void (*HideWaitLook)() = [] {};

void BeginWaitCursor() {
    if (WaitCount == 0) {
        CURSORINFO info = {};
        info.cbSize = sizeof info;
        // With a hidden cursor the call returns uncounted; the matching EndWaitCursor then finds a
        // count of 0 and does nothing either.
        if (GetCursorInfo(&info) && info.flags != CURSOR_SHOWING && info.flags != 2 /* touch or pen hides it */) return;
        SavedCursor = GetCursor();
        ShowWaitLook();
    }
    ++WaitCount;
}

void EndWaitCursor() {
    if (WaitCount == 0 || --WaitCount > 0) return;
    HideWaitLook();
    SetCursor(SavedCursor);
}

// ---- Mouse, keyboard and pending messages

static POINT DragStartPoint = {NoDragStart, 0};

void SetDragStartPoint(int x, int y) {
    DragStartPoint = {x, y};
}

bool IsBeyondDragThreshold(int x, int y, int threshold) {
    if (DragStartPoint.x == NoDragStart) return false;
    int width = threshold, height = threshold;
    if (threshold == -1) {
        width = height = 8;
    } else if (threshold < 0) {
        width = GetSystemMetrics(SM_CXDRAG);
        height = GetSystemMetrics(SM_CYDRAG);
    }
    // The difference of two ints may overflow, hence 64 bits. The distance must exceed the
    // threshold: with -1 and a start at x = 100, 108 is no drag yet and 109 is.
    return std::abs(int64_t(x) - DragStartPoint.x) > width || std::abs(int64_t(y) - DragStartPoint.y) > height;
}

bool IsDragStarted(TControl* control, int x, int y, int threshold) {
    return GetCaptureControl() == control && IsBeyondDragThreshold(x, y, threshold);
}

static LPARAM PackPoint(TPoint p) {
    return MAKELPARAM(p.X, p.Y);
}

void HandOverMouseButton(TControl* source, TControl* target, TMouseButton button, TShiftState shift, int x, int y) {
    struct TButton {
        UINT Down, Up;
        WPARAM Keys;
    };
    constexpr TButton buttons[] = {{WM_LBUTTONDOWN, WM_LBUTTONUP, MK_LBUTTON},
                                   {WM_RBUTTONDOWN, WM_RBUTTONUP, MK_RBUTTON},
                                   {WM_MBUTTONDOWN, WM_MBUTTONUP, MK_MBUTTON},
                                   {WM_XBUTTONDOWN, WM_XBUTTONUP, MAKEWPARAM(0, XBUTTON1)},
                                   {WM_XBUTTONDOWN, WM_XBUTTONUP, MAKEWPARAM(0, XBUTTON2)}};
    // The button is the index, so the table's rows must follow the order of TMouseButton.
    const TButton& b = buttons[button];
    const WPARAM keys = b.Keys | (shift.Has(ssShift) ? MK_SHIFT : 0) | (shift.Has(ssCtrl) ? MK_CONTROL : 0);
    // Taken before the release is sent, whose handling may move the source. It may destroy the
    // target as well, hence the weak reference that is tested before the press.
    const TPoint screen = source->ClientToScreen({x, y});
    const TWeakRef to(target);
    source->Perform(b.Up, keys, PackPoint({x, y}));
    if (to) to->Perform(b.Down, keys, PackPoint(to->ScreenToClient(screen)));
}

void SendMouseMoveAtCursor(TControl* control) {
    control->Perform(WM_MOUSEMOVE, 0, PackPoint(control->ScreenToClient(Mouse->CursorPos())));
}

bool TakeEscape() {
    const TReportScope report;  // what other threads send arrives here, too
    bool isTaken = false;
    MSG key;  // in this thread's queue, since nobody takes them out while it is busy
    while (TakeMessage(key, nullptr, WM_KEYDOWN, WM_KEYDOWN, PM_QS_INPUT | PM_QS_POSTMESSAGE))
        isTaken |= key.wParam == VK_ESCAPE;
    if (isTaken) KeepKey(VK_ESCAPE, true);
    return isTaken;
}

bool RunUntilEscape(const std::function<void()>& work) {
    struct TEscaped {};
    struct TListener {
        // Copied before the constructor installs Report, so that reports still reach the previous
        // hook and the destructor can restore it, also when the work throws something else.
        const decltype(TThreadProgress::Hook) Outer = ThreadProgress().Hook;
        bool IsEscaped = false;

        TListener() { ThreadProgress().Hook = Outer.Bind<&TListener::Report>(this); }
        ~TListener() { ThreadProgress().Hook = Outer; }
        void Report(TObject* sender, int position, int total) {
            if (Outer) Outer(sender, position, total);
            IsEscaped |= TakeEscape();
            // Unwinds the work from inside its own progress report. IsEscaped stays set, so work
            // that swallows the exception meets it again at its next report.
            if (IsEscaped) throw TEscaped();
        }
    } listener;
    try {
        work();
    } catch (const TEscaped&) {
    }
    return !listener.IsEscaped;  // the work may have caught it
}

bool IsKeyDown(int virtualKey) {
    return GetKeyState(virtualKey) < 0;
}

void DropPendingMessage(unsigned first, unsigned last, HWND window) {
    MSG message;
    TakeMessage(message, window, first, last);
}
void DropPendingMouseMessage(HWND window) {
    DropPendingMessage(WM_MOUSEFIRST, 0x20E, window);
}
void DropPendingMouseMove(HWND window) {
    DropPendingMessage(WM_MOUSEMOVE, WM_MOUSEMOVE, window);
}

// The count bounds the loop: a window that doesn't validate its area gets WM_PAINT again and
// again, and the loop would never end.
void PumpPaintMessages(int count) {
    MSG message;
    while (count-- > 0 && PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE | PM_QS_PAINT)) DispatchMessageW(&message);
}

void NudgeCursor() {
    const TWinApiEntries& api = WinApiEntries;
    POINT point;
    // Putting the cursor where it already is makes Windows report a mouse move.
    if (api.GetPhysicalCursorPos ? api.GetPhysicalCursorPos(&point) : GetCursorPos(&point))
        api.SetPhysicalCursorPos ? api.SetPhysicalCursorPos(point.x, point.y) : SetCursorPos(point.x, point.y);
}

// ---- Redraw locks

void DisableRedraw(TWinControl* control) {
    if (control->Visible() && control->HandleAllocated()) SendMessageW(control->Handle(), WM_SETREDRAW, FALSE, 0);
}

void EnableRedraw(TWinControl* control, unsigned flags) {
    // WM_SETREDRAW with TRUE makes a window visible, so a hidden control must not get it. Asking
    // for Handle before it is allocated would create the window.
    if (!control->Visible() || !control->HandleAllocated()) return;
    SendMessageW(control->Handle(), WM_SETREDRAW, TRUE, 0);
    RedrawWindow(control->Handle(), nullptr, nullptr, flags);
}

void BeginRedrawLock(TWinControl* control) {
    // Only the outermost lock acts: two begins take Tag from 0 to 2, and the second end, which
    // brings it back to 0, repaints. Tag must be 0 beforehand and serve nothing else meanwhile.
    if (control->Tag++ == 0) DisableRedraw(control);
}

void EndRedrawLock(TWinControl* control) {
    if (--control->Tag == 0) EnableRedraw(control, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN | RDW_FRAME);
}

TForm* FindParentForm(TControl* control) {
    return control ? GetParentForm(control, false) : nullptr;
}

// ---- Settings of the system, and texts

bool GetMinimizeAnimation() {
    ANIMATIONINFO info = {sizeof info, 0};
    return SystemParametersInfoW(SPI_GETANIMATION, sizeof info, &info, 0) && info.iMinAnimate;
}

void SetMinimizeAnimation(bool enable) {
    ANIMATIONINFO info = {sizeof info, enable};
    // The last 0 keeps the change out of the user's profile and sends other programs no notice of
    // it.
    SystemParametersInfoW(SPI_SETANIMATION, sizeof info, &info, 0);
}

String UIFontName, UIFontFileName;

static bool IsFontInstalled(const wchar_t* name) {
    LOGFONTW font = {};
    font.lfCharSet = DEFAULT_CHARSET;
    lstrcpynW(font.lfFaceName, name, LF_FACESIZE);
    bool found = false;
    const auto onFont = [](const LOGFONTW*, const TEXTMETRICW*, DWORD, LPARAM data) {
        *reinterpret_cast<bool*>(data) = true;
        // One match is enough, and 0 stops the enumeration. Without a match the callback doesn't
        // run and found stays false.
        return 0;
    };
    const HDC screen = GetDC(nullptr);
    EnumFontFamiliesExW(screen, &font, onFont, reinterpret_cast<LPARAM>(&found), 0);
    ReleaseDC(nullptr, screen);
    return found;
}

static void InitUIFontNames() {
    const bool isSegoe = IsFontInstalled(L"Segoe UI");
    UIFontName = isSegoe ? L"Segoe UI" : L"Tahoma";
    UIFontFileName = isSegoe ? L"segoeui" : L"arial";
}

String LowerFirstLetter(String text) {
    // The second letter decides, by being equal to its own lower case: the "e" of "Region" is, the
    // "A" of "WAV" isn't. A single letter stays as it is.
    if (text.size() >= 2 && AnsiLowerCase(text.substr(1, 1))[0] == text[1]) text[0] = LowerCase(text.substr(0, 1))[0];
    return text;
}

void StartWinTools() {
    InitUIFontNames();
    FormatSettings = {};
}

// ---- TIStreamToStream

TIStreamToStream::TIStreamToStream(IStream* source) : Source(source) {
    Source->AddRef();
}
TIStreamToStream::~TIStreamToStream() {
    Source->Release();
}

// A call that fails may leave its results unset, and one that fails halfway counts what it moved.
size_t TIStreamToStream::Read(void* buffer, size_t count) {
    ULONG done = 0;
    // ULONG has 32 bits, so a count of 4 GB would be cut to 0. With the cap a call moves at most 1
    // GB, and callers must go by the result.
    Source->Read(buffer, ULONG(std::min<size_t>(count, 1u << 30)), &done);
    return done;
}

size_t TIStreamToStream::Write(const void* buffer, size_t count) {
    ULONG done = 0;
    const HRESULT result = Source->Write(buffer, ULONG(std::min<size_t>(count, 1u << 30)), &done);
    // After a partial write the caller gets the count instead of an exception.
    if (FAILED(result) && done == 0) {
        // STG_E_MEDIUMFULL, for example, is 0x80030070: its code 0x70 is 112, the system's own
        // number for a full disk.
        const bool isSystemCode = HRESULT_FACILITY(result) == FACILITY_STORAGE;  // so a full disk is named as one
        throw EStreamError(EOSError(uint32_t(isSystemCode ? HRESULT_CODE(result) : result)).Message());
    }
    return done;
}

int64_t TIStreamToStream::Seek(int64_t offset, TSeekOrigin origin) {
    LARGE_INTEGER distance;
    distance.QuadPart = offset;
    ULARGE_INTEGER position = {};
    if (FAILED(Source->Seek(distance, DWORD(origin), &position))) throw EStreamError(L"Stream seek error");
    return int64_t(position.QuadPart);
}
