/*
 * Fills the shared table WinApiEntries with optional Windows functions and offers wrappers that
 * cope with the gaps in it. StartVistaUtil must run first: until then, and again after
 * StopVistaUtil, the entries are null. The wrappers test an entry before they call through it, so
 * where the function is absent they answer false or E_NOTIMPL, or do nothing.
 */
#include "core/VistaUtil.h"

#include "core/SharedLibrary.h"

TWinApiEntries WinApiEntries = {};

// Only libraries that LoadLibraryW gave a reference to are kept here. user32 comes from
// GetModuleHandleW, which adds none, so it must not be freed.
static HMODULE loaded[3] = {};

void StartVistaUtil() {
    TWinApiEntries& api = WinApiEntries;
    const HMODULE dwmapi = loaded[0] = LoadLibraryW(L"dwmapi");
    BindFunction(dwmapi, api.DwmEnableBlurBehindWindow, "DwmEnableBlurBehindWindow");
    BindFunction(dwmapi, api.DwmIsCompositionEnabled, "DwmIsCompositionEnabled");
    BindFunction(dwmapi, api.DwmGetCompositionTimingInfo, "DwmGetCompositionTimingInfo");

    const HMODULE user32 = GetModuleHandleW(L"user32");
    BindFunction(user32, api.IsProcessDPIAware, "IsProcessDPIAware");
    BindFunction(user32, api.LogicalToPhysicalPoint, "LogicalToPhysicalPoint");
    BindFunction(user32, api.PhysicalToLogicalPoint, "PhysicalToLogicalPoint");
    BindFunction(user32, api.GetPhysicalCursorPos, "GetPhysicalCursorPos");
    BindFunction(user32, api.SetPhysicalCursorPos, "SetPhysicalCursorPos");
    BindFunction(user32, api.UpdateLayeredWindowIndirect, "UpdateLayeredWindowIndirect");
    BindFunction(user32, api.UpdateLayeredWindow, "UpdateLayeredWindow");

    const HMODULE avrt = loaded[1] = LoadLibraryW(L"avrt");
    BindFunction(avrt, api.AvSetMmThreadCharacteristicsA, "AvSetMmThreadCharacteristicsA");
    BindFunction(avrt, api.AvSetMmThreadPriority, "AvSetMmThreadPriority");
    BindFunction(avrt, api.AvRevertMmThreadCharacteristics, "AvRevertMmThreadCharacteristics");

    const HMODULE shcore = loaded[2] = LoadLibraryW(L"SHCore.dll");
    BindFunction(shcore, api.GetDpiForMonitor, "GetDpiForMonitor");
}

void StopVistaUtil() {
    // The entries go first, so that none is left pointing into a library that the loop unloads.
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
    // Asked anew each time, since some systems let composition be switched while programs run. A
    // failed call counts as off.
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
    // DWM reads just the fields whose flags are set. The region's flag joins below only for a real
    // handle, since null and the marker 1 both mean none.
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
