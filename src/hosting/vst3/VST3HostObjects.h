#pragma once
// What a plug-in can call while it runs: the host itself, and the handlers of its parameters and units. (The menus are
// in VST3Menus.h.) Each of these objects hands out any of the others.
#include "hosting/vst3/api/Controller.h"
#include "hosting/vst3/api/Host.h"
#include "hosting/vst3/VST3Object.h"

class TVST3Plugin;

vst3::TResult QueryHostInterface(TVST3Plugin* owner, const GUID& iid, void** object);

// A plug-in may keep its reference longer than we keep the plug-in: then there is no owner any more.
template <class TInterface>
class TVST3HostObject : public TVST3Object<TInterface> {
public:
    explicit TVST3HostObject(TVST3Plugin& owner) : Owner(&owner) {}
    virtual void Detach() { Owner = nullptr; }
    vst3::TResult queryInterface(const GUID& iid, void** object) override {
        return QueryHostInterface(Owner, iid, object);
    }

protected:
    TVST3Plugin* Owner;
};

class TVST3HostInstance final : public TVST3HostObject<vst3::IHostApplication> {
public:
    using TVST3HostObject::TVST3HostObject;
    vst3::TResult getName(wchar_t* name) override;                                               // has none
    vst3::TResult createInstance(const GUID& classId, const GUID& iid, void** object) override;  // messages only
};

class TVST3ComponentHandler final : public TVST3HostObject<vst3::IComponentHandler> {
public:
    using TVST3HostObject::TVST3HostObject;
    bool Enabled = false;  // once the plug-in is loaded

    vst3::TResult beginEdit(vst3::ParamID) override { return vst3::ResultOk; }
    vst3::TResult performEdit(vst3::ParamID id, double value) override;
    vst3::TResult endEdit(vst3::ParamID) override { return vst3::ResultOk; }
    vst3::TResult restartComponent(int32_t flags) override;
};

class TVST3UnitHandler final : public TVST3HostObject<vst3::IUnitHandler> {
public:
    using TVST3HostObject::TVST3HostObject;
    vst3::TResult notifyUnitSelection(int32_t) override { return vst3::ResultOk; }
    vst3::TResult notifyProgramListChange(int32_t listId, int32_t program) override;
};
