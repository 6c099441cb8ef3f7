#include "vcl/HostReport.h"

#include <utility>

#include "vcl/Controls.h"

int TReportScope::Depth = 0;
static std::vector<MSG> held;
static HWND pressed = nullptr;  // has the capture for a press that waits

static void EndPress() {
    if (const HWND window = std::exchange(pressed, nullptr); window && GetCapture() == window) ReleaseCapture();
}

TReportScope::~TReportScope() {
    if (--Depth > 0) return;
    EndPress();
    for (const MSG& m : std::exchange(held, {})) PostMessageW(m.hwnd, m.message, m.wParam, m.lParam);
}

bool WaitsForReport(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (IsReporting()) held.push_back({window, message, wParam, lParam, 0, {}});
    return IsReporting();
}

// ---- The mouse

static void HoldMouse(const MSG& m) {
    if (m.message == WM_MOUSEMOVE && !held.empty() && held.back().message == WM_MOUSEMOVE) held.pop_back();
    held.push_back(m);
    if (m.message == WM_MOUSEMOVE || IsWheel(m.message)) return;
    // A button that is let go beside our window would go to another one, and its drag would never end.
    if (!(m.wParam & (MK_LBUTTON | MK_RBUTTON | MK_MBUTTON)))
        EndPress();
    else if (!GetCapture())
        SetCapture(pressed = m.hwnd);
}

std::vector<MSG> TakePostedMouse() {
    std::vector<MSG> posted;
    for (MSG m; TakeMessage(m, nullptr, WM_MOUSEFIRST, WM_MOUSELAST, PM_QS_POSTMESSAGE);) posted.push_back(m);
    return posted;
}

static void MakeMouseWait(HWND window, UINT message, WPARAM keys, LPARAM place) {
    HoldMouse({window, message, KeysForLater(keys), place, 0, {}});
    if (!HasWaited(keys)) return;
    // What has waited behind it stays behind it, also where the host takes only some of the messages.
    for (const MSG& m : TakePostedMouse()) HoldMouse(m);
}

// Windows chose the window before the messages in front of this one were handled: they may have begun or ended a drag,
// or opened a dialog. False: it is still the right one.
static bool SendsMouseOn(HWND window, UINT message, WPARAM keys, LPARAM place) {
    HWND target = GetCapture();
    if (!target && !(IsWindowVisible(window) && IsWindowEnabled(GetAncestor(window, GA_ROOT)))) return true;
    if (IsWheel(message)) return false;
    POINT p = ScreenPointOf({window, message, keys, place, 0, {}});
    if (!target) target = WindowFromPoint(p);
    if (target == window) return false;
    if (!FindControl(target)) {  // what was meant for the host has come to us while a release waited
        if (GetWindowThreadProcessId(target, nullptr) != GetCurrentThreadId() || !IsWindowEnabled(target)) return true;
        if (target != GetCapture() && SendMessageW(target, WM_NCHITTEST, 0, MAKELPARAM(p.x, p.y)) != HTCLIENT)
            return true;
        keys = PlainKeys(keys);
    }
    ScreenToClient(target, &p);
    SendMessageW(target, message, keys, MAKELPARAM(p.x, p.y));
    return true;
}

bool WithholdsInput(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const bool isMouse = message >= WM_MOUSEFIRST && message <= WM_MOUSELAST;
    if (!IsReporting()) return isMouse && HasWaited(wParam) && SendsMouseOn(window, message, wParam, lParam);
    if (isMouse) {
        MakeMouseWait(window, message, wParam, lParam);
        return true;
    }
    const bool isEscape = message == WM_KEYDOWN && wParam == VK_ESCAPE;
    if (isEscape || message == WM_TOUCH) return WaitsForReport(window, message, wParam, lParam);
    const bool isKey = message >= WM_KEYFIRST && message <= WM_KEYLAST && message != WM_KEYUP && message != WM_SYSKEYUP;
    const bool isFramePress = message > WM_NCMOUSEMOVE && message <= WM_NCXBUTTONDBLCLK;
    return isKey || isFramePress || message == WM_CONTEXTMENU || message == WM_SYSCOMMAND || message == WM_CLOSE;
}
