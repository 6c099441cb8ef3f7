#include "support/HostWindow.h"

#include <algorithm>

#include "graphics/DIB.h"

static constexpr wchar_t className[] = L"HalvorinHost";

static HWND CreateFrame(WNDPROC handle) {
    WNDCLASSW type{};
    type.lpfnWndProc = handle;
    type.hInstance = GetModuleHandleW(nullptr);
    type.lpszClassName = className;
    type.hCursor = LoadCursorW(nullptr, IDC_ARROW);
    RegisterClassW(&type);
    return CreateWindowExW(0, className, L"Halvorin", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, 20, 20, 600, 400, nullptr,
                           nullptr, type.hInstance, nullptr);
}

TMainWindow::TMainWindow() : Handle(CreateFrame(THostWindow::Handle)) {}
TMainWindow::~TMainWindow() {
    DestroyWindow(Handle);
}

THostWindow::THostWindow(TPlugHost& host)
    : Host(host),
      OwnWindow(host.MainWindow ? nullptr : std::make_unique<TMainWindow>()),
      Window(OwnWindow ? OwnWindow->Handle : HWND(host.MainWindow)) {
    SetWindowLongPtrW(Window, GWLP_USERDATA, LONG_PTR(this));
    int32_t limits[4] = {714}, steps[2];
    Host.Plug().HandleHostMessage(hmEditorLimits, intptr_t(limits), intptr_t(steps));
    Scale = limits[0] / 714.0;
    ShowPlug(true);
    Host.OnEditorResized = [this] {
        const TPoint size = PlugSize();
        SizeAround(size.X, size.Y);
    };
    Host.OnEditorResized();
    ShowWindow(Window, SW_SHOW);
    SetFocus(HWND(Host.Plug().EditorHandle));
}

THostWindow::~THostWindow() {
    Host.OnEditorResized = {};
    ShowPlug(false);
    SetWindowLongPtrW(Window, GWLP_USERDATA, 0);
    ShowWindow(Window, SW_HIDE);
}

void THostWindow::ShowPlug(bool show) {
    Host.Plug().HandleHostMessage(hmShowEditor, 0, show ? intptr_t(Window) : 0);
}

TPoint THostWindow::PlugSize() const {
    RECT r{};
    GetWindowRect(HWND(Host.Plug().EditorHandle), &r);
    return {r.right - r.left, r.bottom - r.top};
}

TPoint THostWindow::PlugOrigin() const {
    POINT p{};
    ClientToScreen(HWND(Host.Plug().EditorHandle), &p);
    return {p.x, p.y};
}

void THostWindow::SetPlugSize(int width, int height) {
    SizeAround(int(width * Scale), int(height * Scale));
}

void THostWindow::SizeAround(int width, int height) {
    RECT r = {0, 0, width, height};
    AdjustWindowRect(&r, WS_OVERLAPPEDWINDOW, FALSE);
    SetWindowPos(Window, nullptr, 0, 0, r.right - r.left, r.bottom - r.top, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void THostWindow::FollowClientSize(int width, int height) {
    int32_t limits[4], steps[2];
    Host.Plug().HandleHostMessage(hmEditorLimits, intptr_t(limits), intptr_t(steps));
    const HWND plug = HWND(Host.Plug().EditorHandle);
    SetWindowPos(plug, nullptr, 0, 0, std::clamp(width, limits[0], limits[2]), std::clamp(height, limits[1], limits[3]),
                 SWP_NOZORDER | SWP_NOACTIVATE);
}

void THostWindow::Snapshot(TDIB& dib) {
    std::vector<uint8_t> bits(size_t(dib.GetWidth()) * size_t(dib.GetHeight()) * 3);
    THostPicture picture = {bits.data(), dib.GetWidth(), dib.GetHeight(), 0, 0, 0};
    Host.Plug().HandleHostMessage(hmSnapshot, 0, intptr_t(&picture));
    if (!picture.OutWidth) throw Exception(L"The plug-in gives no picture");
    const int64_t row = int64_t(picture.OutWidth) * 3;
    const TDIB source(bits.data() + (picture.OutHeight - 1) * row, picture.OutWidth, picture.OutHeight, -row, 24);
    source.CopyTo(dib, 0, 0, source.GetBoundsRect());
}

void THostWindow::Run() {
    MSG message;
    while (!IsClosed && GetMessageW(&message, nullptr, 0, 0) > 0) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

void THostWindow::Pump(int milliseconds) {
    const DWORD start = GetTickCount();
    do {
        TPlugHost::PumpMessages();
        Sleep(1);
    } while (int(GetTickCount() - start) < milliseconds);
}

LRESULT CALLBACK THostWindow::Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* const self = reinterpret_cast<THostWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (self) switch (message) {
            case WM_SIZE:
                if (self->Host.Plug().EditorHandle) self->FollowClientSize(LOWORD(lParam), HIWORD(lParam));
                return 0;
            case WM_KEYDOWN:
                self->Keys.push_back(int(wParam));
                if (const auto act = self->OnKey) act();
                return 0;
            case WM_KEYUP:
                self->Releases.push_back(int(wParam));
                break;  // Alt's may open a menu
            case WM_SETFOCUS:
                SetFocus(HWND(self->Host.Plug().EditorHandle));
                return 0;
            case WM_SYSCOMMAND:
                self->SystemCommands.push_back(int(wParam & 0xFFF0));
                if (self->SystemCommands.back() == SC_KEYMENU) return 0;  // there is no menu to open
                break;
            case WM_CLOSE:
                self->IsClosed = true;
                PostMessageW(window, WM_NULL, 0, 0);
                return 0;
        }
    return DefWindowProcW(window, message, wParam, lParam);
}
