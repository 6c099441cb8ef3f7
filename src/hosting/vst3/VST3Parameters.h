#pragma once
// The parameters of a plug-in, and the values that its controller has yet to hear of.
//
// The audio thread may look up ids and leave values here at any time; the UI thread replaces the table and passes the
// values on. What the UI thread alone asks for needs no lock.
#include <vector>

#include "hosting/vst3/api/Controller.h"
#include "vcl/SyncObjs.h"

class TVST3Parameters {
public:
    // ---- UI thread
    void Assign(std::vector<vst3::ParameterInfo> infos);  // forgets the values
    int Count() const { return int(Infos.size()); }
    const vst3::ParameterInfo* Find(int index) const;  // null outside the table
    struct TPending {
        vst3::ParamID Id;
        double Value;
    };
    std::vector<TPending> TakePending();  // the latest value of each parameter

    // ---- Any thread
    int IndexOf(vst3::ParamID id);  // -1 when there is none
    vst3::ParamID IdOf(int index);  // NoParamId
    void SetPending(int index, double value);
    bool GetPending(int index, double& value);

private:
    struct TState {
        double Value;
        bool IsPending;
    };
    TCriticalSection Section;
    std::vector<vst3::ParameterInfo> Infos;
    std::vector<std::pair<vst3::ParamID, int>> ById;  // sorted
    std::vector<TState> States;
    std::vector<int> Changed;
};
