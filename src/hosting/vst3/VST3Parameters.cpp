#include "hosting/vst3/VST3Parameters.h"

#include <algorithm>
#include <mutex>

using namespace vst3;

void TVST3Parameters::Assign(std::vector<ParameterInfo> infos) {
    std::vector<std::pair<ParamID, int>> byId(infos.size());
    for (size_t i = 0; i < infos.size(); ++i) byId[i] = {infos[i].Id, int(i)};
    std::sort(byId.begin(), byId.end());
    std::vector<TState> states(infos.size());
    std::vector<int> changed;
    changed.reserve(infos.size());
    const std::lock_guard lock(Section);
    Infos.swap(infos);
    ById.swap(byId);
    States.swap(states);
    Changed.swap(changed);
}

const ParameterInfo* TVST3Parameters::Find(int index) const {
    return index >= 0 && index < Count() ? &Infos[size_t(index)] : nullptr;
}

int TVST3Parameters::IndexOf(ParamID id) {
    const std::lock_guard lock(Section);
    const auto found = std::lower_bound(ById.begin(), ById.end(), std::pair(id, 0));
    return found != ById.end() && found->first == id ? found->second : -1;
}

ParamID TVST3Parameters::IdOf(int index) {
    const std::lock_guard lock(Section);
    const ParameterInfo* const info = Find(index);
    return info ? info->Id : NoParamId;
}

void TVST3Parameters::SetPending(int index, double value) {
    const std::lock_guard lock(Section);
    if (!Find(index)) return;
    TState& state = States[size_t(index)];
    if (!state.IsPending) Changed.push_back(index);
    state = {value, true};
}

bool TVST3Parameters::GetPending(int index, double& value) {
    const std::lock_guard lock(Section);
    if (!Find(index) || !States[size_t(index)].IsPending) return false;
    value = States[size_t(index)].Value;
    return true;
}

std::vector<TVST3Parameters::TPending> TVST3Parameters::TakePending() {
    const std::lock_guard lock(Section);
    std::vector<TPending> taken;
    taken.reserve(Changed.size());
    for (const int index : Changed) {
        States[size_t(index)].IsPending = false;
        taken.push_back({Infos[size_t(index)].Id, States[size_t(index)].Value});
    }
    Changed.clear();
    return taken;
}
