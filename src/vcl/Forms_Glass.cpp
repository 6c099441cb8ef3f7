// The frame that the desktop composition makes, where there is one.
#include <algorithm>

#include "vcl/Forms.h"

static HRESULT WINAPI (*extendFrame)(HWND, const int*) = nullptr;
static HRESULT WINAPI (*isCompositionEnabled)(BOOL*) = nullptr;

static bool BindComposition() {
    static bool tried = false;
    if (!tried) {
        tried = true;
        // A system library that stays loaded: nothing to give back
        if (const HMODULE library = GetModuleHandleW(L"dwmapi.dll")) {
            extendFrame = reinterpret_cast<decltype(extendFrame)>(
                reinterpret_cast<void*>(GetProcAddress(library, "DwmExtendFrameIntoClientArea")));
            isCompositionEnabled = reinterpret_cast<decltype(isCompositionEnabled)>(
                reinterpret_cast<void*>(GetProcAddress(library, "DwmIsCompositionEnabled")));
        }
    }
    BOOL enabled = FALSE;
    return extendFrame && isCompositionEnabled && SUCCEEDED(isCompositionEnabled(&enabled)) && enabled;
}

bool TForm::GlassExtended() const {
    return FGlassFrame.Enabled && !Parent() && BindComposition();
}

void TForm::SetGlassFrame(const TGlassFrame& frame) {
    if (frame == FGlassFrame) return;
    FGlassFrame = frame;
    UpdateGlassFrame();
}

void TForm::UpdateGlassFrame() {
    if (!HandleAllocated() || Parent() || !BindComposition()) return;
    const TGlassFrame& frame = FGlassFrame;
    // Left, right, top, bottom
    int margins[4] = {frame.Left, frame.Right, frame.Top, frame.Bottom};
    if (frame.SheetOfGlass) std::fill(std::begin(margins), std::end(margins), -1);
    if (!frame.Enabled) std::fill(std::begin(margins), std::end(margins), 0);
    extendFrame(WindowHandle(), margins);
}
