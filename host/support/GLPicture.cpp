/*
 * Keeps a copy of what a plug-in draws with OpenGL, so that it can be added to a picture of its
 * window. While a TGLPictures exists, the module's calls of SwapBuffers go to KeepAndSwap, which
 * stores the latest frame of each window and then swaps as usual. CopyTo later puts the stored
 * frames in their places. The hook gets nothing but a device context and finds the map through a
 * static pointer, so only one object can collect at a time.
 */
#include "support/GLPicture.h"

#include <GL/gl.h>

#include <map>

#include "core/SharedLibrary.h"
#include "hosting/DllHooks.h"

struct TGLPictures::TState {
    explicit TState(HMODULE plugin) : Swap("gdi32.dll", "SwapBuffers", plugin) {}
    TApiHook Swap;
    std::map<HWND, std::unique_ptr<TDIB>> Pictures;
};

using TPictures = std::map<HWND, std::unique_ptr<TDIB>>;
static TPictures* pictures;

static BOOL WINAPI KeepAndSwap(HDC dc) {
    const HWND window = WindowFromDC(dc);
    RECT r;
    GetClientRect(window, &r);
    // Nothing is linked with OpenGL; a plug-in that draws with it has loaded it.
    decltype(&glReadPixels) readPixels;
    if (r.right > 0 && r.bottom > 0 && BindFunction(GetModuleHandleW(L"opengl32.dll"), readPixels, "glReadPixels")) {
        auto picture = std::make_unique<TDIB>(r.right, r.bottom, 32);
        std::vector<uint32_t> pixels(size_t(r.right) * size_t(r.bottom));
        // Read before the swap, after which the back buffer's content is undefined. Pixels of 4
        // bytes leave no padding between rows.
        readPixels(0, 0, r.right, r.bottom, 0x80E1 /* GL_BGRA */, GL_UNSIGNED_BYTE, pixels.data());
        BITMAPINFO info{};
        // A positive height means that the bottom row comes first, which is also OpenGL's order,
        // so nothing has to be flipped.
        info.bmiHeader = {sizeof info.bmiHeader, r.right, r.bottom, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
        SetDIBitsToDevice(picture->GetDC(), 0, 0, DWORD(r.right), DWORD(r.bottom), 0, 0, 0, UINT(r.bottom),
                          pixels.data(), &info, DIB_RGB_COLORS);
        (*pictures)[window] = std::move(picture);
    }
    return SwapBuffers(dc);
}

TGLPictures::TGLPictures(HMODULE plugin) : State(std::make_unique<TState>(plugin)) {
    // Set before the hook, which may be called as soon as it is in place.
    pictures = &State->Pictures;
    State->Swap.Hook(reinterpret_cast<void*>(KeepAndSwap));
}

TGLPictures::~TGLPictures() = default;

void TGLPictures::CopyTo(TDIB& picture, HWND window) {
    for (const auto& [child, drawn] : State->Pictures) {
        POINT place{};
        MapWindowPoints(child, window, &place, 1);
        if (IsWindowVisible(child))
            BitBlt(picture.GetDC(), place.x, place.y, drawn->GetWidth(), drawn->GetHeight(), drawn->GetDC(), 0, 0,
                   SRCCOPY);
    }
}
