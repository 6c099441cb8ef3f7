#include "hosting/vst3/VST3Plugin.h"

#include <mutex>

#include "core/SharedLibrary.h"
#include "graphics/FontLibrary.h"
#include "hosting/vst3/VST3Editor.h"
#include "hosting/vst3/VST3Format.h"

using namespace vst3;

// Levels of the trace: what is logged until the end belongs to what began.
constexpr int LogBegin = 1, LogEnd = -1, LogLine = 0;

TVST3Plugin::TVST3Plugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info, const TPluginSettings& settings)
    : TBaseAudioPlugin(host, info, settings),
      HostInstance(NewHostObject<TVST3HostInstance>(*this)),
      ComponentHandler(NewHostObject<TVST3ComponentHandler>(*this)),
      ComponentHandler3(NewHostObject<TVST3ComponentHandler3>(*this)),
      UnitHandler(NewHostObject<TVST3UnitHandler>(*this)),
      CommandHandler(NewHostObject<TPresonusHostCommandHandler>(*this)),
      StartTime(GetTickCount64()),
      UiThread(GetCurrentThreadId()) {
    Log(L"TVST3Plugin.Create", LogBegin);
    Loaded = info && LoadPlugin();
    UpdateInfo();
    Log(L"Finished (TVST3Plugin.Create)", LogEnd);
}

TVST3Plugin::~TVST3Plugin() {
    Log(L"TVST3Plugin.Destroy", LogBegin);
    Unload(true);
    HostInstance->Detach();
    ComponentHandler->Detach();
    ComponentHandler3->Detach();
    UnitHandler->Detach();
    CommandHandler->Detach();
    Log(L"Finished (TVST3Plugin.Destroy)", LogEnd);
}

TResult TVST3Plugin::QueryHostInterface(const GUID& iid, void** object) {
    *object = nullptr;
    const auto give = [&]<class T>(T* candidate) {
        if (*object || !T::Iid.IsEqual(iid)) return;
        candidate->addRef();
        *object = candidate;
    };
    give(static_cast<IHostApplication*>(HostInstance.get()));
    give(static_cast<IComponentHandler*>(ComponentHandler.get()));
    give(static_cast<IComponentHandler3*>(ComponentHandler3.get()));
    give(static_cast<IUnitHandler*>(UnitHandler.get()));
    give(static_cast<IHostCommandHandler*>(CommandHandler.get()));
    return *object ? ResultOk : ResultFalse;
}

// ---- Loading
bool TVST3Plugin::LoadModule() {
    LoadFontCacheLibrary();
    decltype(&CreateVST3Instance) open;
    if (!BindFunction(FontCacheLibrary(), open, "CreateVST3Instance")) return false;
    const String fileName = GetFixedText(Info.FileName);
    const TOutsideCall state;
    Module = open(fileName.c_str());
    if (!Module) return false;
    HMODULE library;  // the factory's table of operations lies in it
    if (GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                           *reinterpret_cast<LPCWSTR*>(Module->Factory), &library))
        InstallDllHooks(library);
    return true;
}

void TVST3Plugin::ReleaseModule() {
    RemoveDllHooks();
    const TOutsideCall state;
    if (IVST3Module* const module = std::exchange(Module, nullptr)) module->Release();
}

bool TVST3Plugin::ChooseClass(const std::vector<TPluginFileInfo>& classes) {
    const bool isChosen = Info.ClassID != GUID{};
    if (!isChosen && classes.size() > 1) {
        for (const TPluginFileInfo& info : classes) ShellInfos.AddOrUpdate(info.Name, 0, 0, info.ClassID, 0, 0);
        return false;
    }
    for (const TPluginFileInfo& info : classes) {
        if (isChosen && info.ClassID != Info.ClassID) continue;
        Info.ClassID = info.ClassID;
        Info.Format = info.Format;
        SetFixedText(Info.Name, info.Name);
        Name = info.Name;
    }
    return true;
}

void TVST3Plugin::ReadClassTexts() {
    FactoryInfo factory{};
    CallPlugin([&] { Module->Factory->getFactoryInfo(&factory); });
    Vendor = GetRecordText(factory.Vendor);
    FactoryURL = GetRecordText(factory.URL);
    FactoryEmail = GetRecordText(factory.Email);
    if (!Module->Factory2) return;
    const int count = AskPlugin(0, [&] { return Module->Factory2->countClasses(); });
    for (int i = 0; i < count; ++i) {
        ClassInfo2 info{};
        if (!PluginAgrees([&] { return Module->Factory2->getClassInfo2(i, &info); })) break;
        if (info.ClassID != Info.ClassID) continue;
        SubCategories = GetRecordText(info.SubCategories);
        SdkVersion = GetRecordText(info.SdkVersion);
        return;
    }
}

bool TVST3Plugin::LoadPlugin() {
    Log(L"TVST3Plugin.LoadPlugin", LogBegin);
    Busy = true;
    ShellInfos.Clear();
    const wchar_t* failure = L"Finished early 5";
    bool isShell = false;
    try {
        if (LoadModule()) {
            std::vector<TPluginFileInfo> classes;
            ListFactoryClasses(Module->Factory, GetFixedText(Info.FileName), classes, true);
            isShell = !ChooseClass(classes);
            failure = isShell ? L"Finished early 1" : CreateParts();
        }
    } catch (const std::exception& error) {
        Log(L"EXCEPTION! \"" + Utf8ToString(error.what()) + L"\"", LogLine);
    }
    if (failure) Unload(true);
    ComponentHandler->Enabled = !failure;
    Busy = false;
    Log(failure ? failure : L"Finished (TVST3Plugin.LoadPlugin)", LogEnd);
    return !failure || isShell;
}

template <class T>
static TPluginRef<T> CreateInstance(IPluginFactory* factory, const GUID& classId) {
    void* object = nullptr;
    if (!PluginAgrees([&] { return factory->createInstance(classId, T::Iid, &object); })) return {};
    return TPluginRef<T>(static_cast<T*>(object));
}

const wchar_t* TVST3Plugin::CreateParts() {
    ReadClassTexts();
    Component = CreateInstance<IComponent>(Module->Factory, Info.ClassID);
    if (!Component) return L"Finished early 2";
    if (!PluginAgrees([&] { return Component->initialize(HostInstance.get()); })) {
        Unload(false);
        return L"Finished early 3";
    }
    if (!CreateController()) return L"Finished early 3";
    Processor = QueryPlugin<IAudioProcessor>(Component.Get());
    if (!Processor) return L"Finished early 4";
    CallPlugin([&] { Controller->setComponentHandler(ComponentHandler.get()); });
    ConnectParts();
    if (!SingleComponent) GiveComponentStateToController();
    if (auto editor = std::make_unique<TVST3Editor>(*this); editor->HasView()) AddEditor(std::move(editor));
    SetupProcessing();
    return nullptr;
}

bool TVST3Plugin::CreateController() {
    Controller = QueryPlugin<IEditController>(Component.Get());
    SingleComponent = bool(Controller);
    if (SingleComponent) return true;
    GUID classId{};
    if (AskPlugin(InternalError, [&] { return Component->getControllerClassId(&classId); }) < 0 || classId == GUID{})
        return false;
    Controller = CreateInstance<IEditController>(Module->Factory, classId);
    if (Controller && !PluginAgrees([&] { return Controller->initialize(HostInstance.get()); })) Controller.Release();
    return bool(Controller);
}

void TVST3Plugin::ConnectParts() {
    ComponentPoint = QueryPlugin<IConnectionPoint>(Component.Get());
    ProgramListData = QueryPlugin<IProgramListData>(Component.Get());
    UnitInfo = QueryPlugin<IUnitInfo>(Controller.Get());
    MidiMapping = QueryPlugin<IMidiMapping>(Controller.Get());
    ControllerPoint = QueryPlugin<IConnectionPoint>(Controller.Get());
    if (SingleComponent || !ComponentPoint || !ControllerPoint) return;
    if (PluginAgrees([&] { return ComponentPoint->connect(ControllerPoint.Get()); }))
        CallPlugin([&] { ControllerPoint->connect(ComponentPoint.Get()); });
}

void TVST3Plugin::GiveComponentStateToController() {
    const auto state = NewHostObject<TVST3BStream>();
    if (!PluginAgrees([&] { return Component->getState(state.get()); })) return;
    state->Rewind();
    CallPlugin([&] { Controller->setComponentState(state.get()); });
}

void TVST3Plugin::Unload(bool terminate) {
    FreeEditors();
    ComponentHandler->Enabled = false;
    ComponentHandler3->ClearMenus();
    const TSetUp setUp(*this);
    if (Active) SetProcessingState(false);
    ProgramListData.Release();
    if (ComponentPoint && ControllerPoint && !SingleComponent) {
        CallPlugin([&] { ComponentPoint->disconnect(ControllerPoint.Get()); });
        CallPlugin([&] { ControllerPoint->disconnect(ComponentPoint.Get()); });
    }
    UnitInfo.Release();
    MidiMapping.Release();
    ComponentPoint.Release();
    ControllerPoint.Release();
    if (terminate && Controller) {
        CallPlugin([&] { Controller->setComponentHandler(nullptr); });
        if (!SingleComponent) CallPlugin([&] { Controller->terminate(); });
    }
    Controller.Release();
    Processor.Release();
    if (terminate && Component) CallPlugin([&] { Component->terminate(); });
    Component.Release();
    ReleaseModule();
}

IPlugView* TVST3Plugin::CreateView() {
    const TOutsideCall state;
    return Module && Controller ? Module->CreateView(Controller.Get()) : nullptr;
}
