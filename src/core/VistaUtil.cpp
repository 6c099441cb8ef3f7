#include "core/VistaUtil.h"

TWinApiEntries WinApiEntries = {};

static HMODULE loaded[3] = {};

template <class Function>
static void Bind(Function& entry, HMODULE library, const char* name) {
    entry = library ? reinterpret_cast<Function>(reinterpret_cast<void*>(GetProcAddress(library, name))) : nullptr;
}

void StartVistaUtil() {
    TWinApiEntries& api = WinApiEntries;
    const HMODULE dwmapi = loaded[0] = LoadLibraryW(L"dwmapi");
    Bind(api.DwmEnableBlurBehindWindow, dwmapi, "DwmEnableBlurBehindWindow");
    Bind(api.DwmIsCompositionEnabled, dwmapi, "DwmIsCompositionEnabled");
    Bind(api.DwmGetCompositionTimingInfo, dwmapi, "DwmGetCompositionTimingInfo");

    const HMODULE user32 = GetModuleHandleW(L"user32");
    Bind(api.IsProcessDPIAware, user32, "IsProcessDPIAware");
    Bind(api.LogicalToPhysicalPoint, user32, "LogicalToPhysicalPoint");
    Bind(api.PhysicalToLogicalPoint, user32, "PhysicalToLogicalPoint");
    Bind(api.GetPhysicalCursorPos, user32, "GetPhysicalCursorPos");
    Bind(api.SetPhysicalCursorPos, user32, "SetPhysicalCursorPos");
    Bind(api.UpdateLayeredWindowIndirect, user32, "UpdateLayeredWindowIndirect");
    Bind(api.UpdateLayeredWindow, user32, "UpdateLayeredWindow");

    const HMODULE avrt = loaded[1] = LoadLibraryW(L"avrt");
    Bind(api.AvSetMmThreadCharacteristicsA, avrt, "AvSetMmThreadCharacteristicsA");
    Bind(api.AvSetMmThreadPriority, avrt, "AvSetMmThreadPriority");
    Bind(api.AvRevertMmThreadCharacteristics, avrt, "AvRevertMmThreadCharacteristics");

    const HMODULE shcore = loaded[2] = LoadLibraryW(L"SHCore.dll");
    Bind(api.GetDpiForMonitor, shcore, "GetDpiForMonitor");
}

void StopVistaUtil() {
    WinApiEntries = {};
    for (HMODULE& library : loaded) {
        if (library) FreeLibrary(library);
        library = nullptr;
    }
}

bool IsDwmAvailable() {
    return WinApiEntries.DwmIsCompositionEnabled;
}

bool IsCompositionEnabled() {
    BOOL enabled = FALSE;
    return IsDwmAvailable() && SUCCEEDED(WinApiEntries.DwmIsCompositionEnabled(&enabled)) && enabled;
}

HRESULT GetCompositionTimingInfo(HWND window, DWM_TIMING_INFO& info) {
    return WinApiEntries.DwmGetCompositionTimingInfo ? WinApiEntries.DwmGetCompositionTimingInfo(window, &info)
                                                     : E_NOTIMPL;
}

static const HRGN NoRegion = reinterpret_cast<HRGN>(1);

bool EnableBlurBehind(HWND window, bool enable) {
    return EnableBlurBehindEx(window, enable, false, NoRegion);
}

bool EnableBlurBehindEx(HWND window, bool enable, bool transitionOnMaximized, HRGN region) {
    if (!WinApiEntries.DwmEnableBlurBehindWindow || !IsCompositionEnabled()) return false;
    DWM_BLURBEHIND blur = {};
    blur.dwFlags = DWM_BB_ENABLE | DWM_BB_TRANSITIONONMAXIMIZED;
    blur.fEnable = enable;
    blur.fTransitionOnMaximized = transitionOnMaximized;
    if (region && region != NoRegion) {
        blur.dwFlags |= DWM_BB_BLURREGION;
        blur.hRgnBlur = region;
    }
    return SUCCEEDED(WinApiEntries.DwmEnableBlurBehindWindow(window, &blur));
}

void LogicalToPhysicalPointSafe(HWND window, POINT& point) {
    if (WinApiEntries.LogicalToPhysicalPoint) WinApiEntries.LogicalToPhysicalPoint(window, &point);
}
