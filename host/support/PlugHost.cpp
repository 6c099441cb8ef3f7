#include "support/PlugHost.h"

#include <objidl.h>
#include <shlwapi.h>
#include <windows.h>
#include <algorithm>

#include "vcl/Classes.h"

using TCreatePlugInstance = TZumblyPlug* (*)(TZumblyPlugHost* host, int64_t tag);

TPlugHost::TPlugHost(const String& dll, const String& folder, void* mainWindow)
    : MainWindow(mainWindow), Folder(StringToUtf8(folder)) {
    ApplicationWindow = mainWindow;
    Module = LoadLibraryW(dll.c_str());
    if (!Module) throw Exception(L"Can't load " + dll);
    const FARPROC entry = GetProcAddress(HMODULE(Module), "CreatePlugInstance");
    if (entry) Instance = reinterpret_cast<TCreatePlugInstance>(reinterpret_cast<void*>(entry))(this, 42);
    if (Instance) return;
    FreeLibrary(HMODULE(Module));
    throw Exception(LastError.empty() ? L"The library gives no plug-in" : Utf8ToString(LastError));
}

TPlugHost::~TPlugHost() {
    Instance->ReleasePlug();
    FreeLibrary(HMODULE(Module));
}

bool TPlugHost::LoadImpulse(const String& fileName) {
    LastError.clear();
    Plug().HandleHostMessage(hmLoadFile, 0, reinterpret_cast<intptr_t>(StringToUtf8(fileName).c_str()));
    return LastError.empty();
}

void TPlugHost::Render(const float* source, float* dest, int frames) {
    const std::lock_guard lock(Processing);
    Plug().RenderEffect(source, dest, frames);
}

void TPlugHost::PumpMessages() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

std::vector<uint8_t> TPlugHost::SaveState() {
    IStream* stream = SHCreateMemStream(nullptr, 0);
    Plug().PersistState(stream, 1);
    STATSTG info;
    stream->Stat(&info, STATFLAG_NONAME);
    std::vector<uint8_t> state(size_t(info.cbSize.QuadPart));
    stream->Seek({}, STREAM_SEEK_SET, nullptr);
    ULONG done = 0;
    stream->Read(state.data(), ULONG(state.size()), &done);
    stream->Release();
    return state;
}

void TPlugHost::LoadState(std::span<const uint8_t> state) {
    LastError.clear();
    IStream* stream = SHCreateMemStream(state.data(), UINT(state.size()));
    Plug().PersistState(stream, 0);
    stream->Release();
}

bool TPlugHost::IsEndedBy(int call) {
    const auto act = OnCall;  // it goes with this object
    return act && act(call);
}

intptr_t TPlugHost::HandlePlugMessage(int64_t, int32_t id, intptr_t index, intptr_t value) {
    const auto textAt = [](intptr_t address) {
        return address ? std::string(reinterpret_cast<const char*>(address)) : std::string();
    };
    std::string text;
    if (id == pmFileToOpen || id == pmShowProgress || id == pmFileToStore || id == pmBrowse) text = textAt(value);
    if (id == pmShowMessage) text = LastError = textAt(index);
    Messages.push_back({id, index, value, text});
    if (IsEndedBy(id)) return 0;
    const auto answer = [&](std::string reply) {
        Answer = std::move(reply);
        return reinterpret_cast<intptr_t>(Answer.c_str());
    };
    switch (id) {
        case pmFileToOpen:
            return answer(PathFromProject ? PathFromProject(text) : text);
        case pmFileToStore:
            return answer(PathToProject ? PathToProject(text) : text);
        case pmFolder:
            return answer(Folder);
        case pmEditorResized:
            if (OnEditorResized) OnEditorResized();
            return 0;
        case pmMainWindow:
            return intptr_t(MainWindow);
        case pmProjectText:
            return answer("Project");
        case pmParamMenuEntry: {
            static TParamMenuEntry entry;
            entry = {ParamMenuEntry.c_str(), 0};
            return value == 0 && !ParamMenuEntry.empty() ? reinterpret_cast<intptr_t>(&entry) : 0;
        }
        default:
            return 0;
    }
}

void TPlugHost::ParamChangedByUser(int64_t, int32_t index, int32_t value) {
    Messages.push_back({-1, index, value, {}});
    IsEndedBy(ParamCall);
}

int32_t TPlugHost::PromptText(int32_t, int32_t, const char*, char*) {
    IsEndedBy(PromptCall);
    return 1;  // the text as it was
}

void TPlugHost::LockProcessing() {
    Processing.Enter();
    if (LockDepth++ == 0) LockedAt = std::chrono::steady_clock::now();
}

void TPlugHost::UnlockProcessing() {
    const std::chrono::duration<double> held = std::chrono::steady_clock::now() - LockedAt;
    if (--LockDepth == 0) LongestLock = std::max(LongestLock, held.count());
    Processing.Leave();
}
