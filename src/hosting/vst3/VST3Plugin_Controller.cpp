// The plug-in's controller: texts and values of parameters, the editor, and what waits for the UI thread.
#include "hosting/vst3/VST3Editor.h"
#include "hosting/vst3/VST3Plugin.h"

using namespace vst3;

// ---- Parameters
String TVST3Plugin::GetParamName(int index) {
    const ParameterInfo* const info = Parameters.Find(index);
    return info ? GetFixedText(info->Title) : String();
}

String TVST3Plugin::GetParamLabel(int index) {
    const ParameterInfo* const info = Parameters.Find(index);
    return info ? GetFixedText(info->Units) : String();
}

float TVST3Plugin::GetParamValue(int index) {
    double value = 0;
    const ParamID id = Parameters.IdOf(index);
    if (Parameters.GetPending(index, value) || id == NoParamId || !Controller) return float(value);
    return float(AskPlugin(0.0, [&] { return Controller->getParamNormalized(id); }));
}

String TVST3Plugin::GetParamDisplay(int index) {
    const ParameterInfo* const info = Parameters.Find(index);
    if (!info || !Controller) return {};
    String128 text{};
    const double value = GetParamValue(index);
    const bool isGiven = PluginAgrees([&] { return Controller->getParamStringByValue(info->Id, value, text); });
    return isGiven ? GetFixedText(text) : String();
}

// ---- The editor
static TVST3Editor& EditorOf(const TVST3Plugin& plugin, int index) {
    return static_cast<TVST3Editor&>(*plugin.Editors(index));  // it has no others
}

bool TVST3Plugin::KeyDown(int key, int flags) {
    return EditorCount() && EditorOf(*this, 0).SendKey(true, key, flags);
}

bool TVST3Plugin::KeyUp(int key, int flags) {
    return EditorCount() && EditorOf(*this, 0).SendKey(false, key, flags);
}

bool TVST3Plugin::MouseWheel(int delta) {
    for (int i = 0; i < EditorCount(); ++i)
        if (EditorOf(*this, i).SendWheel(float(delta) / WHEEL_DELTA)) return true;
    return false;
}

void TVST3Plugin::EditorIdle() {
    if (EditorResized.exchange(false)) Host().Notify(0);
}

void TVST3Plugin::MenuItemChosen(TMenuItemList& list, int index, int value) {
    if (index < 0 || index >= list.Count()) return;
    const TParamMenuInfo& item = *list[index];
    if (item.Flags & miHostItem) Host().MenuItemChosen(item.Tag, item.Index, value);
    if (auto* const menu = dynamic_cast<TVST3MenuItemList*>(&list)) {
        const auto& target = static_cast<const TVST3ParamMenuInfo&>(item).Target;
        if (!(item.Flags & miHostItem) && target) CallPlugin([&] { target->executeMenuItem(item.Index); });
        menu->Menu.release();
    } else if (auto* const commands = dynamic_cast<TPresonusMenuItemList*>(&list)) {
        commands->Commands.release();
    }
}

// ---- Regularly
void TVST3Plugin::Idle() {
    TBaseAudioPlugin::Idle();
    if (const int32_t flags = PendingRestart.exchange(0)) RestartComponent(flags);
    ApplyPendingParameters();
    if (!ProcessFault || WasFaultShown) return;
    WasFaultShown = true;
    Host().ShowMessage(L"Error|The VST3 plugin \"" + Name + L"\" failed while processing. It stays silent.\r\n" +
                           PluginFaultText(ProcessFault),
                       MB_ICONWARNING);
}
