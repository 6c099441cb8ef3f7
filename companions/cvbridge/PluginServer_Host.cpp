// What the plug-in tells its host, and its editor.
#include "PluginServer.h"

// ---- The host at the other end
TBridgeMessage TPluginServer::Tell(TPluginCallback code, int64_t value1, int64_t value2, const String& text) {
    TBridgeMessage message;
    message.Code = code;
    message.Kind = bkReply;  // so that the host knows it before the plug-in goes on
    message.Value1 = value1;
    message.Value2 = value2;
    if (!text.empty()) message.SetText(text);
    return FBridge.Send(message) ? message : TBridgeMessage();
}

void TPluginServer::ParamChanged(int index, float value) {
    if (!PublishReportedValue(index)) return;
    if (GetCurrentThreadId() == BlockThread) {  // with the block's answer
        Events.push_back({.Kind = TBridgeEventKind::Param, .Message = index, .Value = value});
        return;
    }
    Tell(pcParamChanged, index, FloatToMessage(value));
}

void TPluginServer::MidiOut(uint32_t message, bool flag) {
    if (GetCurrentThreadId() == BlockThread) Events.push_back({.Message = int32_t(message), .Flags = flag});
}

// What has changed is read again where nothing else uses the plug-in.
void TPluginServer::Changed(uint32_t what) {
    FBridge.Post(int(what), 0);
}

void TPluginServer::BridgePosted(int what, int64_t) {
    if (!Plugin) return;
    {
        const TTurn turn(PluginLock);
        Plugin->UpdateInfo();
        PublishInfo();
        PublishEditor();
    }
    Tell(pcChanged, what);
}

void TPluginServer::ParamsChanged(int what, bool) {
    Changed(what == 2 ? ciPrograms : ciParams);
}

void TPluginServer::Notify(int) {
    Changed(ciEditorSize);
}

int64_t TPluginServer::SamplesToTicks(bool toTicks, int64_t value) {
    return Tell(toTicks ? pcSamplesToTicks : pcTicksToSamples, value).Value1;
}

int TPluginServer::ShowMessage(const String& text, int flags) {
    return int(Tell(pcShowMessage, flags, 0, text).Value1);
}

bool TPluginServer::GetHostOption(int) {
    const TBridgeData::TView view(FBridge.Data(bsPlugin));
    return view.At<TPluginBlock>(0)->HostFlags & 1;
}

void TPluginServer::DebugText(const String& text, bool flag) {
    Tell(pcDebugText, flag, 0, text);
}

// ---- The editor
static LRESULT CALLBACK FrameProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_CLOSE) return DefWindowProcW(window, message, wParam, lParam);
    ShowWindow(window, SW_HIDE);  // until the user asks for it again
    return 0;
}

void TPluginServer::OpenEditor(HWND parent, bool detached) {
    if (Plugin->EditorCount() == 0) return;
    TPoint place;
    {
        const TBridgeData::TView view(FBridge.Data(bsPlugin));
        const TPluginBlock& block = *view.At<TPluginBlock>(0);
        place = {block.EditorX, block.EditorY};
    }
    if (detached) {
        Frame = CreateWindowExW(WS_EX_TOOLWINDOW, L"STATIC", Plugin->Name.c_str(), WS_POPUP | WS_CAPTION | WS_SYSMENU,
                                place.X, place.Y, 0, 0, nullptr, nullptr, nullptr, nullptr);
        SetWindowLongPtrW(Frame, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(FrameProc));
    }
    Plugin->Editors(0)->Open(nullptr, Frame ? Frame : parent, Frame ? 0 : place.X, Frame ? 0 : place.Y, false);
    PublishEditor();
    if (!Frame) return;
    if (place == TPoint()) {  // the first time: in the middle of the screen
        RECT frame;
        GetWindowRect(Frame, &frame);
        SetWindowPos(Frame, nullptr, (GetSystemMetrics(SM_CXSCREEN) - frame.right + frame.left) / 2,
                     (GetSystemMetrics(SM_CYSCREEN) - frame.bottom + frame.top) / 2, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    }
    ShowWindow(Frame, SW_SHOW);
}

void TPluginServer::CloseEditor() {
    if (Plugin && Plugin->EditorCount() > 0 && Plugin->Editors(0)->IsOpen) {
        PublishEditor();
        Plugin->Editors(0)->Close();
    }
    if (Frame) DestroyWindow(Frame);
    Frame = nullptr;
    const TBridgeData::TView view(FBridge.Data(bsPlugin));
    if (TPluginBlock* block = view.At<TPluginBlock>(0)) block->EditorWindow = 0;
}

void TPluginServer::PublishEditor() {
    if (Plugin->EditorCount() == 0 || !Plugin->Editors(0)->UpdateSize()) return;
    TBaseAudioPluginEditor& editor = *Plugin->Editors(0);
    RECT frame{0, 0, editor.Width, editor.Height};
    if (Frame) {
        AdjustWindowRectEx(&frame, WS_POPUP | WS_CAPTION | WS_SYSMENU, false, WS_EX_TOOLWINDOW);
        SetWindowPos(Frame, nullptr, 0, 0, frame.right - frame.left, frame.bottom - frame.top,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        GetWindowRect(Frame, &frame);
    }
    const TBridgeData::TView view(FBridge.Data(bsPlugin));
    TPluginBlock& block = *view.At<TPluginBlock>(0);
    if (Frame) {
        block.EditorX = frame.left;
        block.EditorY = frame.top;
    }
    block.EditorWindow = reinterpret_cast<intptr_t>(Frame ? Frame : editor.GetWindowHandle());
    block.EditorWidth = editor.Width;
    block.EditorHeight = editor.Height;
}

void TPluginServer::Idle() {
    if (Plugin) Plugin->IdleEditors(true);
}
