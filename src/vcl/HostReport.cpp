#include "vcl/HostReport.h"

#include <utility>
#include <vector>

int TReportScope::Depth = 0;
static std::vector<MSG> held;

TReportScope::~TReportScope() {
    if (--Depth > 0) return;
    for (const MSG& m : std::exchange(held, {})) PostMessageW(m.hwnd, m.message, m.wParam, m.lParam);
}

bool WaitsForReport(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (IsReporting()) held.push_back({window, message, wParam, lParam, 0, {}});
    return IsReporting();
}

static bool IsButtonRelease(UINT message) {
    return message == WM_LBUTTONUP || message == WM_RBUTTONUP || message == WM_MBUTTONUP || message == WM_XBUTTONUP;
}

bool IsDroppedInput(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (!IsReporting()) return false;
    if (IsButtonRelease(message)) {
        if (GetCapture() == window) ReleaseCapture();  // the control hears that the drag is over
        return true;
    }
    if (message == WM_MOUSEMOVE && GetCapture() == window) {
        std::erase_if(held, [](const MSG& m) { return m.message == WM_MOUSEMOVE; });  // only the latest counts
        return WaitsForReport(window, message, wParam, lParam);
    }
    const bool isEscape = message == WM_KEYDOWN && wParam == VK_ESCAPE;
    if (isEscape || message == WM_TOUCH) return WaitsForReport(window, message, wParam, lParam);
    const bool isKey = message >= WM_KEYFIRST && message <= WM_KEYLAST && message != WM_KEYUP && message != WM_SYSKEYUP;
    const bool isMouse = (message > WM_MOUSEMOVE && message <= WM_MOUSELAST) ||
                         (message > WM_NCMOUSEMOVE && message <= WM_NCXBUTTONDBLCLK);
    return isKey || isMouse || message == WM_CONTEXTMENU || message == WM_SYSCOMMAND || message == WM_CLOSE;
}
