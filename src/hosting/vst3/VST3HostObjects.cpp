/*
 * Answers the calls of a plug-in to its host by passing them on to the TVST3Plugin that owns these
 * objects, as long as there is one.
 */
#include "hosting/vst3/VST3HostObjects.h"

#include "hosting/vst3/VST3Messages.h"
#include "hosting/vst3/VST3Plugin.h"

using namespace vst3;

TResult QueryHostInterface(TVST3Plugin* owner, const GUID& iid, void** object) {
    if (!object) return InvalidArgument;
    *object = nullptr;
    return owner ? owner->QueryHostInterface(iid, object) : ResultFalse;
}

TResult TVST3HostInstance::getName(wchar_t* name) {
    if (!name) return InvalidArgument;
    *name = 0;
    return ResultOk;
}

TResult TVST3HostInstance::createInstance(const GUID&, const GUID& iid, void** object) {
    if (!object) return InvalidArgument;
    *object = nullptr;
    if (!IMessage::Iid.IsEqual(iid)) return ResultFalse;
    // release() hands our reference over to the plug-in, which has to give it back.
    return AnswerPlugin([&] { *object = static_cast<IMessage*>(NewHostObject<TVST3Message>().release()); });
}

TResult TVST3ComponentHandler::performEdit(ParamID id, double value) {
    // Edits that come before Enabled is set are dropped, yet answered with ResultOk, so the
    // plug-in sees no error.
    if (!Owner || !Enabled) return ResultOk;
    return AnswerPlugin([&] { Owner->ParamEditedByPlugin(id, value); });
}

TResult TVST3ComponentHandler::restartComponent(int32_t flags) {
    if (!Owner || !Enabled) return ResultOk;
    return AnswerPlugin([&] { Owner->RestartComponent(flags); });
}

TResult TVST3UnitHandler::notifyProgramListChange(int32_t, int32_t) {
    if (!Owner) return ResultOk;
    // The list and program aren't passed on; the owner is just asked to read programs again.
    return AnswerPlugin([&] { Owner->RestartComponent(RestartReadPrograms); });
}
