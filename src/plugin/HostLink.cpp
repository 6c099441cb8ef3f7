#include "plugin/HostLink.h"

#include <windows.h>

#include <algorithm>
#include <cmath>

#include "core/FileTools.h"
#include "dsp/SoundProcs_Texts.h"
#include "vcl/Components.h"
#include "vcl/HostReport.h"

THostLink::THostLink(const TZumblyPlug& plug) : Plug(plug), UIThread(GetCurrentThreadId()) {}

// Should a host set a parameter from another thread, its answer comes from there: nobody releases us below that.
template <class Action>
auto THostLink::Reach(Action action, bool inWork) {
    std::optional<TCallScope> scope;
    std::optional<TReportScope> report;
    if (GetCurrentThreadId() == UIThread) {
        scope.emplace();
        if (inWork) report.emplace();
    }
    return action(*Plug.PlugHost, Plug.HostTag);
}

// Below these the host waits for the user, or goes on with its own work: we have none at hand.
static bool IsHostsTurn(int32_t id) {
    switch (id) {
        case pmIdle:
        case pmShowMessage:
        case pmParamMenuChosen:
        case pmEditorResized:
        case pmDragging:
        case pmBrowse:
            return true;
        default:
            return false;
    }
}

intptr_t THostLink::Call(int32_t id, intptr_t index, intptr_t value) {
    return Reach([&](TZumblyPlugHost& host, int64_t tag) { return host.HandlePlugMessage(tag, id, index, value); },
                 !IsHostsTurn(id));
}

void THostLink::ParamChangedByUser(int param, int value) {
    Reach([&](TZumblyPlugHost& host, int64_t tag) { host.ParamChangedByUser(tag, param, value); });
}

static String TextAt(intptr_t address) {
    return address ? Utf8ToString(reinterpret_cast<const char*>(address)) : String();
}
static intptr_t Address(const std::string& text) {
    return reinterpret_cast<intptr_t>(text.c_str());
}

String THostLink::AskText(int32_t id, int index) {
    return TextAt(Call(id, index, 0));
}

String THostLink::ConvertText(int32_t id, const String& text) {
    const String answer = TextAt(Call(id, 0, Address(StringToUtf8(text))));
    return answer.empty() ? text : answer;
}

void THostLink::ShowHint(const String& text) {
    const std::string utf8 = StringToUtf8(text);
    Reach([&](TZumblyPlugHost& host, int64_t tag) { host.ShowHintText(tag, utf8.c_str()); });
}

void THostLink::ShowPercentHint(int position, int total) {
    ShowHint(PercentToText(float(position) / float(total)));
}

void THostLink::ShowLevelHint(float gain) {
    ShowHint(FloatToStrF(AmpToDB(std::fabs(gain)), 1) + L"dB  " + FloatToStrF(gain, 2));
}

// Windows greys the host's window and offers to end the program when its thread hasn't looked for messages for five
// seconds. A look for one that never comes is enough: those in the queue stay there. But what other threads send
// arrives, so it counts as a call into the host.
static void ShowAlive() {
    constexpr UINT never = 0xFFFF;
    MSG message;
    PeekMessageW(&message, nullptr, never, never, PM_NOREMOVE);
}

void THostLink::ShowProgress(const String& text) {
    const std::string utf8 = StringToUtf8(text);
    Reach([&](TZumblyPlugHost& host, int64_t tag) {
        host.HandlePlugMessage(tag, pmShowProgress, 0, Address(utf8));
        ShowAlive();
    });
}

void THostLink::ShowWarning(const String& caption, const String& text) {
    Call(pmShowMessage, Address(StringToUtf8(caption + L"|" + text)), MB_ICONWARNING);
}

std::optional<String> THostLink::PromptText(const String& caption, const String& text) {
    char buffer[TZumblyPlugHost::PromptSize] = {};
    StringToUtf8(text).copy(buffer, sizeof buffer - 1);
    const std::string title = StringToUtf8(caption);
    if (!Reach([&](TZumblyPlugHost& host, int64_t) { return host.PromptText(-1, -1, title.c_str(), buffer); }, false))
        return {};
    buffer[sizeof buffer - 1] = 0;
    return Utf8ToString(buffer);
}

void THostLink::ShowInBrowser(const String& name) {
    Call(pmBrowse, 0, Address(StringToUtf8(name)));
}

std::vector<TParamMenuItem> THostLink::ParamMenu(int param) {
    constexpr uint32_t Disabled = 1, Checked = 2;
    constexpr int Most = 1000;  // in case the host never ends
    std::vector<TParamMenuItem> items;
    while (items.size() < Most) {
        const auto* entry = reinterpret_cast<const TParamMenuEntry*>(Call(pmParamMenuEntry, param, items.size()));
        if (!entry) break;
        items.push_back({Utf8ToString(entry->Caption), !(entry->Flags & Disabled), (entry->Flags & Checked) != 0});
    }
    return items;
}

String THostLink::ExportFolder() {
    const String folder = AskText(pmFolder, 1);
    return folder.empty() ? GetTempFolder() : folder;
}

String THostLink::MakeExportName(const String& suffix) {
    wchar_t date[32] = {};
    GetDateFormatEx(L"en-US", 0, nullptr, L"yyyy-MMM-dd", date, 32, nullptr);
    return AskText(pmProjectText, 4) + L" - " + date + suffix;
}

String StripHintCodes(String text) {
    while (text.size() >= 2 && text[0] == L'^') {
        const bool hasTitle = text[1] == L'^' || text[1] == L'_' || text[1] == L'`';
        text.erase(0, 2);
        const size_t end = hasTitle ? text.find(L'^') : String::npos;
        if (end != String::npos) text.erase(0, end + 1);
    }
    return text;
}
