#include "plugin/ZP_VeskPlug.h"

#include <windows.h>

#include <algorithm>

#include "core/AllTools.h"
#include "formats/Units.h"
#include "plugin/Units.h"
#include "vcl/Application.h"

using TProgressHook = TMethod<void(TObject*, int, int)>;

static TPlugHelper helper;

TPlugHelper& PlugHelper() {
    return helper;
}

void TPlugHelper::Idle(TObject*, bool&) {
    if (!Instances.empty()) Instances.front()->SendIdle();
}

// Long operations report on the thread that runs them; only the UI thread's reports reach the host.
void TVeskZumblyPlug::ShowProgress(TObject*, int position, int total) {
    String text = ThreadProgress().Caption;
    if (total > 0) {
        const wchar_t step = wchar_t(L'a' + MulDiv64(std::clamp(position, 0, total), 20, total));
        text = L"^." + String(1, step) + text;  // the host draws the letter as a bar
    }
    Link.ShowProgress(text);
}

TVeskZumblyPlug::TVeskZumblyPlug(int64_t tag, TZumblyPlugHost* host) : Units({}), Link(*this) {
    HostTag = tag;
    PlugHost = host;
    Link.Call(pmCreating, 0, 0);
    PlugHelper().Instances.push_back(this);
    PlugHelper().HostMainWindow = reinterpret_cast<void*>(Link.Call(pmMainWindow, 0, 0));
    Application->SetHandle(HWND(host->ApplicationWindow));
    ThreadProgress().Hook = TProgressHook::Bind<&TVeskZumblyPlug::ShowProgress>(this);
    Link.Call(pmPathManager, 0, 0);
    HostFolder = Link.AskText(pmFolder, 0);
}

// Takes a released plug-in's calls while code of ours is still at work on it.
static class TNoHost final : public TZumblyPlugHost {
    intptr_t HandlePlugMessage(int64_t, int32_t, intptr_t, intptr_t) override { return 0; }
    void ParamChangedByUser(int64_t, int32_t, int32_t) override {}
    void ShowHintText(int64_t, const char*) override {}
    void Unused4() override {}
    void Unused5() override {}
    void Unused6() override {}
    void Unused7() override {}
    void LockProcessing() override {}
    void UnlockProcessing() override {}
} noHost;

TVeskZumblyPlug::~TVeskZumblyPlug() {
    LeaveHost();
}

void TVeskZumblyPlug::LeaveHost() {
    PlugHost = &noHost;
    auto& instances = PlugHelper().Instances;
    std::erase(instances, this);
    ThreadProgress().Hook =
        instances.empty() ? TProgressHook() : TProgressHook::Bind<&TVeskZumblyPlug::ShowProgress>(instances.front());
    std::erase(PlugHelper().ShownEditors, this);
}

intptr_t TVeskZumblyPlug::HandleHostMessage(int32_t id, intptr_t, intptr_t value) {
    if (id != hmShowEditor) return 0;
    auto& shown = PlugHelper().ShownEditors;
    std::erase(shown, this);
    if (value) shown.push_back(this);
    return 0;
}

intptr_t TVeskZumblyPlug::ReceiveEvent(int32_t id, int32_t value) {
    if (id == 1) EventValue = value;
    return 0;
}

void TVeskZumblyPlug::SendHint(const String& text) {
    Link.ShowHint(text);
}

String TVeskZumblyPlug::GetPlugFolderName() {
    return Utf8ToString(Info->LongName) + L"\\";
}

void WriteStreamString(TStream& stream, const String& text) {
    const std::string utf8 = StringToUtf8(text);
    stream.WriteValue(uint8_t(std::min<size_t>(utf8.size(), 255)));
    if (utf8.size() >= 255) stream.WriteValue(uint32_t(utf8.size()));
    stream.WriteBuffer(utf8.data(), utf8.size());
}

String ReadStreamString(TStream& stream) {
    int64_t length = stream.ReadValue<uint8_t>();
    if (length == 255) length = stream.ReadValue<uint32_t>();
    if (length > stream.Remaining()) throw EStreamError(L"Stream read error");
    std::string utf8(size_t(length), '\0');
    stream.ReadBuffer(utf8.data(), utf8.size());
    while (!utf8.empty() && uint8_t(utf8.back()) < 32) utf8.pop_back();
    return Utf8ToString(utf8);
}
