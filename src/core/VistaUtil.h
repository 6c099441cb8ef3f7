#pragma once
// Windows functions that older systems lack. They are looked up at start-up and never imported, so the DLL loads
// everywhere. An entry is null where the system has no such function: test it, or use a wrapper.
#include <windows.h>

#include <dwmapi.h>

struct TWinApiEntries {
    decltype(&::DwmEnableBlurBehindWindow) DwmEnableBlurBehindWindow;
    decltype(&::DwmIsCompositionEnabled) DwmIsCompositionEnabled;
    decltype(&::DwmGetCompositionTimingInfo) DwmGetCompositionTimingInfo;

    BOOL(WINAPI* IsProcessDPIAware)();
    BOOL(WINAPI* LogicalToPhysicalPoint)(HWND, POINT*);
    BOOL(WINAPI* PhysicalToLogicalPoint)(HWND, POINT*);
    BOOL(WINAPI* GetPhysicalCursorPos)(POINT*);
    BOOL(WINAPI* SetPhysicalCursorPos)(int, int);
    BOOL(WINAPI* UpdateLayeredWindowIndirect)(HWND, const UPDATELAYEREDWINDOWINFO*);
    decltype(&::UpdateLayeredWindow) UpdateLayeredWindow;

    HANDLE(WINAPI* AvSetMmThreadCharacteristicsA)(const char* task, DWORD* taskIndex);
    BOOL(WINAPI* AvSetMmThreadPriority)(HANDLE, int priority);
    BOOL(WINAPI* AvRevertMmThreadCharacteristics)(HANDLE);

    HRESULT(WINAPI* GetDpiForMonitor)(HMONITOR, int kind, UINT* x, UINT* y);
};
extern TWinApiEntries WinApiEntries;

// ---- Desktop composition
bool IsDwmAvailable();
bool IsCompositionEnabled();
HRESULT GetCompositionTimingInfo(HWND window, DWM_TIMING_INFO& info);  // E_NOTIMPL where there is none
bool EnableBlurBehind(HWND window, bool enable);
bool EnableBlurBehindEx(HWND window, bool enable, bool transitionOnMaximized, HRGN region);  // null and 1: no region

void LogicalToPhysicalPointSafe(HWND window, POINT& point);  // leaves the point alone where the system can't

void StartVistaUtil();
void StopVistaUtil();
