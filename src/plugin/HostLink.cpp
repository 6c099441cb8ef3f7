#include "plugin/HostLink.h"

#include <windows.h>

#include <algorithm>
#include <cmath>

#include "dsp/SoundProcs_Texts.h"
#include "vcl/NestedLoop.h"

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
    return TextAt(Call(id, 0, Address(StringToUtf8(text))));
}

void THostLink::ShowHint(const String& text) {
    Host.ShowHintText(Tag, StringToUtf8(text).c_str());
}

void THostLink::ShowPercentHint(int position, int total) {
    ShowHint(PercentToText(float(position) / float(total)));
}

void THostLink::ShowLevelHint(float gain) {
    ShowHint(FloatToStrF(AmpToDB(std::fabs(gain)), 1) + L"dB  " + FloatToStrF(gain, 2));
}

void THostLink::ShowProgress(const String& text) {
    Call(pmShowProgress, 0, Address(StringToUtf8(text)));
}

void THostLink::ShowWarning(const String& caption, const String& text) {
    const TNestedLoop loop(nullptr);
    Call(pmShowMessage, Address(StringToUtf8(caption + L"|" + text)), MB_ICONWARNING);
}

std::optional<String> THostLink::PromptText(const String& caption, const String& text) {
    char buffer[TZumblyPlugHost::PromptSize] = {};
    StringToUtf8(text).copy(buffer, sizeof buffer - 1);
    const TNestedLoop loop(nullptr);
    if (!Host.PromptText(-1, -1, StringToUtf8(caption).c_str(), buffer)) return {};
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
