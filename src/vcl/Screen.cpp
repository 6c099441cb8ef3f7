/*
 * Describes monitors, desktop and mouse by asking Windows on each call, so a changed setup shows
 * without any notice. The monitor lookups turn their handles into a TMonitor through Describe. The
 * cursors registered by index and the current cursor are kept in the object: SetCursor gets its
 * handles from Cursors, which looks at the registered ones before the system's.
 */
#include <algorithm>

#include "vcl/Forms.h"

static TMonitor Describe(HMONITOR handle) {
    MONITORINFO info{};
    info.cbSize = sizeof info;
    TMonitor monitor;
    // A handle that is no longer valid gives a default TMonitor; the fields are filled only after
    // success.
    if (!GetMonitorInfoW(handle, &info)) return monitor;
    monitor.Handle = handle;
    monitor.BoundsRect = {info.rcMonitor.left, info.rcMonitor.top, info.rcMonitor.right, info.rcMonitor.bottom};
    monitor.WorkareaRect = {info.rcWork.left, info.rcWork.top, info.rcWork.right, info.rcWork.bottom};
    monitor.Primary = info.dwFlags & MONITORINFOF_PRIMARY;
    return monitor;
}

std::vector<TMonitor> TScreen::Monitors() const {
    std::vector<TMonitor> monitors;
    EnumDisplayMonitors(
        nullptr, nullptr,
        [](HMONITOR handle, HDC, RECT*, LPARAM list) -> BOOL {
            reinterpret_cast<std::vector<TMonitor>*>(list)->push_back(Describe(handle));
            return TRUE;
        },
        LPARAM(&monitors));
    return monitors;
}

bool TScreen::MonitorFromPoint(TPoint p, TMonitor& monitor, TMonitorDefault fallback) const {
    // The value of fallback is the index, so the order has to follow that of TMonitorDefault.
    constexpr DWORD flags[] = {MONITOR_DEFAULTTONULL, MONITOR_DEFAULTTONEAREST, MONITOR_DEFAULTTOPRIMARY};
    const HMONITOR handle = ::MonitorFromPoint(AsPOINT(p), flags[int(fallback)]);
    // Happens only with the first flag, for a point outside all monitors; the caller's monitor
    // stays as it was.
    if (!handle) return false;
    monitor = Describe(handle);
    return true;
}

TMonitor TScreen::MonitorFromRect(const TRect& r) const {
    return Describe(::MonitorFromRect(&AsRECT(r), MONITOR_DEFAULTTONEAREST));
}

TMonitor TScreen::MonitorFromWindow(HWND window) const {
    return Describe(::MonitorFromWindow(window, MONITOR_DEFAULTTOPRIMARY));
}

TRect TScreen::WorkAreaRect() const {
    TRect rect;
    // Windows writes a RECT into this, so TRect has to have the same layout.
    SystemParametersInfoW(SPI_GETWORKAREA, 0, &rect, 0);
    return rect;
}

TRect TScreen::DesktopRect() const {
    const int left = GetSystemMetrics(SM_XVIRTUALSCREEN), top = GetSystemMetrics(SM_YVIRTUALSCREEN);
    // The origin can be negative: with two monitors 1920 wide, the primary one on the right, left
    // is -1920 and right is -1920 + 3840 = 1920.
    return {left, top, left + GetSystemMetrics(SM_CXVIRTUALSCREEN), top + GetSystemMetrics(SM_CYVIRTUALSCREEN)};
}

int TScreen::Width() const {
    return GetSystemMetrics(SM_CXSCREEN);
}

int TScreen::Height() const {
    return GetSystemMetrics(SM_CYSCREEN);
}

// ---- Cursors
HCURSOR TScreen::Cursors(int index) const {
    // Asked first, so a registered cursor can replace one of the system's, even crNone.
    const auto own = FCursors.find(index);
    if (own != FCursors.end()) return own->second;
    static constexpr struct {
        int Index, Id;
    } system[] = {{crCross, 32515},  {crIBeam, 32513},     {crSizeNESW, 32643},  {crSizeNS, 32645}, {crSizeNWSE, 32642},
                  {crSizeWE, 32644}, {crUpArrow, 32516},   {crHourGlass, 32514}, {crNo, 32648},     {crAppStart, 32650},
                  {crHelp, 32651},   {crHandPoint, 32649}, {crSizeAll, 32646}};
    if (index == crNone) return nullptr;
    // Stays for crDefault and for an index that the table doesn't have.
    int id = 32512;  // the arrow
    for (const auto& entry : system)
        if (entry.Index == index) id = entry.Id;
    return LoadCursorW(nullptr, MAKEINTRESOURCEW(id));
}

void TScreen::SetCursors(int index, HCURSOR cursor) {
    if (cursor)
        FCursors[index] = cursor;
    else
        FCursors.erase(index);
}

void TScreen::SetCursor(TCursor cursor) {
    if (cursor == FCursor) return;
    FCursor = cursor;
    // The window below the mouse knows which one it is now.
    POINT p;
    GetCursorPos(&p);
    const HWND window = WindowFromPoint(p);
    // Only for crDefault may the window choose. One of another thread isn't asked, as SendMessageW
    // would wait for that thread.
    if (cursor != crDefault || !window || GetWindowThreadProcessId(window, nullptr) != GetCurrentThreadId())
        ::SetCursor(Cursors(cursor));
    else
        SendMessageW(window, WM_SETCURSOR, WPARAM(window),
                     MAKELPARAM(SendMessageW(window, WM_NCHITTEST, 0, MAKELPARAM(p.x, p.y)), WM_MOUSEMOVE));
}

TForm* TScreen::ActiveForm() const {
    return FActiveForm;
}

TWinControl* TScreen::ActiveControl() const {
    return FActiveControl;
}

// ---- Mouse
TPoint TMouse::CursorPos() const {
    TPoint p;
    GetCursorPos(&AsPOINT(p));
    return p;
}

int TMouse::WheelScrollLines() const {
    // Stays when the query fails. Scrolling by pages is WHEEL_PAGESCROLL, the highest UINT, and
    // comes out as -1.
    UINT lines = 3;
    SystemParametersInfoW(SPI_GETWHEELSCROLLLINES, 0, &lines, 0);
    return int(lines);
}
