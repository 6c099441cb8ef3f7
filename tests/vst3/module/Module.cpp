// A small VST 3 module for the tests: a gain whose halves are separate objects, with two program lists and an editor.
// Its faults are in Report.h. With SINGLE_CLASS the module offers one plug-in instead of two.
#include "Report.h"

#include <cstdio>
#include <cstring>
#include <stdexcept>

#include "hosting/vst3/api/Controller.h"
#include "hosting/vst3/api/Factory.h"
#include "hosting/vst3/api/Host.h"

using namespace vst3;

// One report per loaded copy of the module: it is empty again after an unload and a new load.
static TModuleReport report;
extern "C" __declspec(dllexport) TModuleReport* GetReport() {
    return &report;
}

// The last two bytes vary: getClassInfo puts the class index into Data4[6], and whoever asks for
// an object puts a fault into Data4[7]. The factory tells the two ids apart by Data2, 1 or 3.
static constexpr GUID componentId = {0x48414C56, 0x0001, 0x0002, {1, 2, 3, 4, 5, 6, 7, 0}};
static constexpr GUID controllerId = {0x48414C56, 0x0003, 0x0004, {1, 2, 3, 4, 5, 6, 7, 0}};

// A write to an address that is not mapped raises an access violation, a structured exception of
// Windows and not a thrown C++ one.
static void Crash() {
    *reinterpret_cast<volatile int*>(8) = 1;
}

// Answers for one interface. The pointer is passed as T*, because in a class with several bases
// each interface has its own address. The queryInterface methods try one Give after the other, and
// a miss leaves object untouched.
template <class T>
static bool Give(T* candidate, const GUID& iid, void** object) {
    if (!T::Iid.IsEqual(iid)) return false;
    candidate->addRef();
    *object = candidate;
    return true;
}

template <size_t N>
static void SetText(char (&target)[N], const char* text) {
    std::snprintf(target, N, "%s", text);
}
static void SetText(wchar_t* target, const wchar_t* text) {
    std::wcscpy(target, text);
}

// ---- The editor: a plain window. A click sets the gain from left to right.
class TView final : public IPlugView {
public:
    TView(IComponentHandler* handler, TFault fault) : Handler(handler), Fault(fault) {}

    TResult queryInterface(const GUID& iid, void** object) override {
        return Give<IPlugView>(this, iid, object) ? ResultOk : ResultFalse;
    }
    uint32_t addRef() override { return ++References; }
    uint32_t release() override {
        // The count is copied first, since the member is gone after the delete.
        const uint32_t left = --References;
        if (!left) delete this;
        return left;
    }

    TResult isPlatformTypeSupported(const char* type) override { return std::strcmp(type, "HWND") ? ResultFalse : 0; }
    TResult attached(void* parent, const char*) override {
        if (Fault == AttachFails) return ResultFalse;
        WNDCLASSW windowClass{};
        windowClass.lpfnWndProc = Handle;
        // A class outlives the module that registered it, so removed has to unregister it. Left
        // behind, it would point to a Handle that is no longer in memory.
        windowClass.hInstance = GetModuleHandleW(nullptr);
        windowClass.hbrBackground = CreateSolidBrush(RGB(30, 90, 160));
        windowClass.lpszClassName = L"HalvorinTestView";
        RegisterClassW(&windowClass);
        Window = CreateWindowExW(0, L"HalvorinTestView", L"", WS_CHILD | WS_VISIBLE, 0, 0, Width, Height,
                                 static_cast<HWND>(parent), nullptr, windowClass.hInstance, nullptr);
        // Messages sent during CreateWindowExW find no pointer yet, so Handle may use self only
        // for messages that come later, such as mouse clicks.
        SetWindowLongPtrW(Window, GWLP_USERDATA, LONG_PTR(this));
        return ResultOk;
    }
    TResult removed() override {
        // The window goes first, as a class in use cannot be unregistered.
        DestroyWindow(Window);
        UnregisterClassW(L"HalvorinTestView", GetModuleHandleW(nullptr));
        return ResultOk;
    }
    TResult onWheel(float distance) override {
        report.Wheel = distance;
        return ResultOk;
    }
    TResult onKeyDown(int16_t, int16_t code, int16_t) override {
        report.KeyCode = code;
        return ResultOk;
    }
    TResult onKeyUp(int16_t, int16_t, int16_t) override { return ResultFalse; }
    TResult getSize(ViewRect* size) override {
        *size = {0, 0, Width, Height};
        return ResultOk;
    }
    TResult onSize(ViewRect* size) override {
        Width = size->Right - size->Left;
        Height = size->Bottom - size->Top;
        if (Window) SetWindowPos(Window, nullptr, size->Left, size->Top, Width, Height, SWP_NOZORDER);
        // With this fault each onSize asks the frame for another resize. A host that answers at
        // once with onSize comes back here without end unless it stops itself.
        if (Fault == ResizesAlways) Frame->resizeView(this, size);
        return ResultOk;
    }
    TResult onFocus(TBool) override { return ResultOk; }
    TResult setFrame(IPlugFrame* frame) override {
        Frame = frame;
        return ResultOk;
    }
    TResult canResize() override { return ResultOk; }
    TResult checkSizeConstraint(ViewRect* size) override {
        if (size->Right - size->Left < 100) size->Right = size->Left + 100;
        return ResultOk;
    }

private:
    static LRESULT CALLBACK Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto* const self = reinterpret_cast<TView*>(GetWindowLongPtrW(window, GWLP_USERDATA));
        if (message == WM_LBUTTONDOWN) {
            ++report.Clicks;
            // A click at x = 50 in a width of 200 gives 0.25. The edit goes to the handler between
            // beginEdit and endEdit; the module's own gain is not touched here.
            const double value = double(LOWORD(lParam)) / self->Width;
            self->Handler->beginEdit(GainParam);
            self->Handler->performEdit(GainParam, value);
            self->Handler->endEdit(GainParam);
        } else if (message == WM_RBUTTONDOWN) {
            ViewRect larger = {0, 0, self->Width + 50, self->Height + 20};
            self->Frame->resizeView(self, &larger);
        }
        return DefWindowProcW(window, message, wParam, lParam);
    }

    uint32_t References = 1;
    IComponentHandler* const Handler;
    const TFault Fault;
    IPlugFrame* Frame = nullptr;
    HWND Window = nullptr;
    int Width = 200, Height = 100;
};

// ---- The controller
struct TParam {
    ParamID Id;
    const wchar_t* Title;
    int32_t UnitId, Flags;
};
// The position in this table is the parameter's index and also its slot in TController::Values.
// ProgramParam belongs to unit 2, and that links it to program list 20.
static constexpr TParam params[] = {{GainParam, L"Gain", 0, 1},
                                    {ProgramParam, L"Program", 2, ParamIsProgramChange},
                                    {MeterParam, L"Meter", 0, 2},
                                    {BendParam, L"Bend", 0, 0}};

class TController final : public IEditController, public IUnitInfo, public IMidiMapping, public IConnectionPoint {
public:
    // Living controllers are counted, so a test can see one that was never released.
    explicit TController(TFault fault) : Fault(fault) { ++report.Controllers; }
    virtual ~TController() { --report.Controllers; }

    TResult queryInterface(const GUID& iid, void** object) override {
        return Give<IEditController>(this, iid, object) || Give<IUnitInfo>(this, iid, object) ||
                       Give<IMidiMapping>(this, iid, object) || Give<IConnectionPoint>(this, iid, object)
                   ? ResultOk
                   : ResultFalse;
    }
    uint32_t addRef() override { return ++References; }
    uint32_t release() override {
        const uint32_t left = --References;
        if (!left) delete this;
        return left;
    }
    TResult initialize(FUnknown*) override { return ResultOk; }
    TResult terminate() override { return ResultOk; }

    // The component's state is the gain as 8 bytes, the same as the controller's own, so one
    // reader does for both.
    TResult setComponentState(IBStream* state) override { return setState(state); }
    TResult setState(IBStream* state) override {
        if (Fault == SetStateCrashes) Crash();
        return state->read(&Values[0], sizeof Values[0], nullptr);
    }
    TResult getState(IBStream* state) override { return state->write(&Values[0], sizeof Values[0], nullptr); }
    int32_t getParameterCount() override {
        if (Fault == ControllerCrashes) Crash();
        // The odd count is far beyond the four parameters that getParameterInfo answers for, so a
        // host cannot take it as it is for a loop or an array.
        return Fault == OddCounts ? INT32_MAX : int32_t(std::size(params));
    }
    TResult getParameterInfo(int32_t index, ParameterInfo* info) override {
        if (index >= int32_t(std::size(params))) return ResultFalse;
        info->Id = params[index].Id;
        info->UnitId = params[index].UnitId;
        info->Flags = params[index].Flags;
        SetText(info->Title, params[index].Title);
        SetText(info->Units, L"dB");
        return ResultOk;
    }
    TResult getParamStringByValue(ParamID, double value, wchar_t* text) override {
        SetText(text, value > 0.5 ? L"loud" : L"quiet");
        return ResultOk;
    }
    TResult getParamValueByString(ParamID, wchar_t*, double*) override { return ResultFalse; }
    double normalizedParamToPlain(ParamID, double value) override { return value; }
    // Program 2 becomes 0.5 here. The divisor is not the highest program number 3, so a host that
    // computes the value itself gets another result.
    double plainParamToNormalized(ParamID, double plain) override { return plain / 4; }
    double getParamNormalized(ParamID id) override {
        for (size_t i = 0; i < std::size(params); ++i)
            if (params[i].Id == id) return Values[i];
        return 0;
    }
    TResult setParamNormalized(ParamID id, double value) override {
        for (size_t i = 0; i < std::size(params); ++i)
            if (params[i].Id == id) Values[i] = value;
        report.ControllerGain = Values[0];
        return ResultOk;
    }
    TResult setComponentHandler(IComponentHandler* handler) override {
        Handler = handler;
        // These ten references are never given back, so the handler's count cannot reach 0 through
        // releases alone.
        if (handler && Fault == KeepsReferences)
            for (int i = 0; i < 10; ++i) handler->addRef();
        return ResultOk;
    }
    // A new view starts with one reference, which goes to the caller.
    IPlugView* createView(const char*) override { return Fault == NoView ? nullptr : new TView(Handler, Fault); }

    // Lists and units are not in the same order.
    int32_t getUnitCount() override { return 3; }
    TResult getUnitInfo(int32_t index, UnitInfo* info) override {
        // Pairs of unit and list: unit 0 has no list, unit 2 has list 20, unit 1 has list 10.
        // getProgramListInfo gives list 10 first, so the two must be matched by id and not by
        // index.
        constexpr int32_t units[][2] = {{0, -1}, {2, 20}, {1, 10}};
        if (index < 0 || index > 2) return ResultFalse;
        info->Id = units[index][0];
        info->ProgramListId = units[index][1];
        return ResultOk;
    }
    int32_t getProgramListCount() override { return Fault == OddCounts ? -5 : 2; }
    TResult getProgramListInfo(int32_t index, ProgramListInfo* info) override {
        info->Id = index ? 20 : 10;
        info->ProgramCount = index ? 4 : 3;
        return ResultOk;
    }
    TResult getProgramName(int32_t listId, int32_t program, wchar_t* name) override {
        SetText(name, listId == 10 ? L"Room 0" : L"Hall 0");
        // Position 5 is the digit in both names, "Room 0" and "Hall 0". One digit is enough for
        // lists of 3 and 4 programs.
        name[5] = wchar_t(L'0' + program);
        return ResultOk;
    }
    TResult getProgramInfo(int32_t, int32_t, const char*, wchar_t*) override { return ResultFalse; }
    TResult hasProgramPitchNames(int32_t, int32_t) override { return ResultFalse; }
    TResult getProgramPitchName(int32_t, int32_t, int16_t, wchar_t*) override { return ResultFalse; }
    int32_t getSelectedUnit() override { return 0; }
    TResult selectUnit(int32_t) override { return ResultFalse; }
    TResult getUnitByBus(int32_t, int32_t, int32_t, int32_t, int32_t*) override { return ResultFalse; }
    TResult setUnitProgramData(int32_t, int32_t, IBStream* data) override {
        char bytes[64];
        // The number of bytes read goes straight into the report. getProgramData writes 12, fewer
        // than the 64 allowed here.
        return data->read(bytes, sizeof bytes, &report.ProgramDataSize);
    }

    TResult getMidiControllerAssignment(int32_t, int16_t, int16_t controller, ParamID* id) override {
        // Controller 7 is the MIDI volume, and 129 is VST 3's number for the pitch bend, beyond
        // the 128 MIDI controllers.
        if (controller != 7 && controller != 129) return ResultFalse;
        *id = controller == 7 ? GainParam : BendParam;
        return ResultOk;
    }

    TResult connect(IConnectionPoint*) override { return ResultOk; }
    TResult disconnect(IConnectionPoint*) override { return ResultOk; }
    TResult notify(IMessage* message) override {
        SetText(report.Message, message->getMessageID());
        return ResultOk;
    }

private:
    uint32_t References = 1;
    const TFault Fault;
    IComponentHandler* Handler = nullptr;
    // Only the gain starts at 0.5, as in the component; the other slots are 0.
    double Values[std::size(params)] = {0.5};
};

// ---- The component
class TComponent final : public IComponent, public IAudioProcessor, public IConnectionPoint, public IProgramListData {
public:
    explicit TComponent(TFault fault) : Fault(fault) { ++report.Components; }
    virtual ~TComponent() { --report.Components; }

    TResult queryInterface(const GUID& iid, void** object) override {
        // Refused before the list below, so the object is a component that cannot process.
        if (Fault == NoProcessor && IAudioProcessor::Iid.IsEqual(iid)) return ResultFalse;
        return Give<IComponent>(this, iid, object) || Give<IAudioProcessor>(this, iid, object) ||
                       Give<IConnectionPoint>(this, iid, object) || Give<IProgramListData>(this, iid, object)
                   ? ResultOk
                   : ResultFalse;
    }
    uint32_t addRef() override { return ++References; }
    uint32_t release() override {
        const uint32_t left = --References;
        if (!left) delete this;
        return left;
    }

    TResult initialize(FUnknown* context) override {
        if (Fault == InitializeFails) return ResultFalse;
        if (Fault == InitializeThrows) throw std::runtime_error("not today");
        void* host = nullptr;
        // The query adds a reference to the host, which terminate gives back unless the fault is
        // KeepsReferences. Host stays null when this interface is refused.
        if (context->queryInterface(IHostApplication::Iid, &host) == ResultOk)
            Host = static_cast<IHostApplication*>(host);
        return ResultOk;
    }
    TResult terminate() override {
        if (Host && Fault != KeepsReferences) Host->release();
        return ResultOk;
    }
    TResult getControllerClassId(GUID* id) override {
        if (Fault == NoController) return ResultFalse;
        *id = controllerId;
        // The fault travels in the class id to the controller, so both halves get the same one.
        id->Data4[7] = Fault;
        return ResultOk;
    }
    TResult setIoMode(int32_t) override { return ResultOk; }
    int32_t getBusCount(int32_t mediaType, int32_t direction) override {
        if (Fault == OddCounts) return direction == DirectionInput ? -1 : 1000000;
        // Two audio inputs; any other combination, events included, has one bus.
        return mediaType == MediaAudio && direction == DirectionInput ? 2 : 1;
    }
    TResult getBusInfo(int32_t, int32_t direction, int32_t index, BusInfo* info) override {
        if (index > 1 || (direction == DirectionOutput && index)) return ResultFalse;
        // The output can shrink while the module runs: when a test sets FewerOutputs to 1, the
        // next call gives 1 channel instead of 2.
        info->ChannelCount = direction == DirectionInput ? Channels[index] : Channels[2] - report.FewerOutputs;
        SetText(info->Name, index ? L"Sidechain" : L"Main");
        info->Flags = index ? 0 : BusDefaultActive;
        return ResultOk;
    }
    TResult getRoutingInfo(RoutingInfo*, RoutingInfo*) override { return ResultFalse; }
    TResult activateBus(int32_t, int32_t, int32_t, TBool) override { return ResultOk; }
    TResult setActive(TBool) override { return ResultOk; }
    TResult setState(IBStream* state) override {
        if (Fault == SetStateCrashes) Crash();
        return state->read(&Gain, sizeof Gain, nullptr);
    }
    TResult getState(IBStream* state) override {
        if (Fault == GetStateThrows) throw std::runtime_error("no state");
        return state->write(&Gain, sizeof Gain, nullptr);
    }

    TResult setBusArrangements(uint64_t* inputs, int32_t inputCount, uint64_t* outputs, int32_t) override {
        for (int i = 0; i < inputCount && i < 3; ++i) report.Speakers[i] = inputs[i];
        report.Speakers[3] = *outputs;
        // Whatever was asked for, the sidechain drops from 6 channels to 2, so a host has to read
        // the bus infos again after this call.
        Channels[1] = 2;
        return ResultOk;
    }
    TResult getBusArrangement(int32_t, int32_t, uint64_t*) override { return ResultFalse; }
    TResult canProcessSampleSize(int32_t size) override { return size == Sample32 ? ResultOk : ResultFalse; }
    uint32_t getLatencySamples() override { return Latency; }
    TResult setupProcessing(ProcessSetup* setup) override {
        report.MaxFrames = setup->MaxFrames;
        report.ProcessMode = setup->ProcessMode;
        Latency = setup->SampleRate > 50000 ? 154 : 77;
        return ResultOk;
    }
    TResult setProcessing(TBool) override { return ResultOk; }
    TResult process(ProcessData* data) override {
        // The counter still holds the blocks done so far, so this strikes in the third block since
        // the module was loaded.
        if (Fault == ProcessCrashes && report.Blocks == 2) Crash();
        ++report.Blocks;
        // The host has to pass a context, events and both change lists with each block, even when
        // they are empty.
        report.Context = *data->Context;
        report.EventCount = 0;
        for (int i = 0; i < data->InputEvents->getEventCount() && i < 16; ++i)
            data->InputEvents->getEvent(i, &report.Events[report.EventCount++]);
        for (int i = 0; i < data->InputCount && i < 2; ++i) report.InputSilence[i] = data->Inputs[i].SilenceFlags;
        ReadPoints(*data->InputChanges);
        // Comes after the noting, so a block without buses still leaves its events and parameter
        // changes in the report.
        if (!data->InputCount || !data->OutputCount) return ResultOk;
        const AudioBusBuffers &in = data->Inputs[0], &out = data->Outputs[0];
        int point = 0;
        // Before each frame the points that are due are applied: one at offset 10 leaves frames 0
        // to 9 at the old gain. The index only moves forward, which relies on ascending offsets.
        for (int i = 0; i < data->Frames; ++i) {
            for (; point < report.PointCount && report.Points[point].Offset <= i; ++point)
                if (report.Points[point].Id == GainParam) Gain = report.Points[point].Value;
            // Each output channel reads the input channel of the same number, so the first input
            // needs at least as many channels. A sample is read before its place is written, so
            // both may share a buffer.
            for (int c = 0; c < out.ChannelCount; ++c) out.Channels[c][i] = float(in.Channels[c][i] * Gain);
        }
        const ParamID meter = MeterParam, empty = BendParam;
        int32_t index;
        // The third block gives 3 / 100 = 0.03. The index is only a place for results that are not
        // read.
        data->OutputChanges->addParameterData(&meter, &index)->addPoint(0, report.Blocks / 100.0, &index);
        data->OutputChanges->addParameterData(&empty, &index);  // a queue without points
        return ResultOk;
    }
    uint32_t getTailSamples() override { return 0; }

    TResult connect(IConnectionPoint* other) override {
        void* object = nullptr;
        // Without the host application that initialize found, no message can be made, and connect
        // fails.
        if (!Host || Host->createInstance(IMessage::Iid, IMessage::Iid, &object) != ResultOk) return ResultFalse;
        auto* const message = static_cast<IMessage*>(object);
        message->setMessageID("Hello");
        other->notify(message);
        // Gives back the reference that came with createInstance; a receiver that keeps the
        // message needs its own.
        message->release();
        return ResultOk;
    }
    TResult disconnect(IConnectionPoint*) override { return ResultOk; }
    TResult notify(IMessage*) override { return ResultOk; }

    TResult programDataSupported(int32_t listId) override { return listId == 10 ? ResultOk : ResultFalse; }
    TResult getProgramData(int32_t, int32_t program, IBStream* data) override {
        char bytes[12] = {char(program)};
        return data->write(bytes, sizeof bytes, nullptr);
    }
    TResult setProgramData(int32_t, int32_t, IBStream*) override { return ResultFalse; }

private:
    // Lays the queues one after another into a single array of at most 32 points. The count starts
    // at 0 in each block, so points of the block before do not show.
    void ReadPoints(IParameterChanges& changes) {
        report.PointCount = 0;
        for (int q = 0; q < changes.getParameterCount(); ++q) {
            IParamValueQueue& queue = *changes.getParameterData(q);
            for (int p = 0; p < queue.getPointCount() && report.PointCount < 32; ++p) {
                auto& point = report.Points[report.PointCount++];
                point.Id = queue.getParameterId();
                queue.getPoint(p, &point.Offset, &point.Value);
            }
        }
    }

    uint32_t References = 1;
    const TFault Fault;
    IHostApplication* Host = nullptr;
    // Main input, sidechain, output; getBusInfo takes the last for the output.
    int Channels[3] = {2, 6, 2};
    double Gain = 0.5;
    uint32_t Latency = 77;
};

// ---- The factory
class TFactory final : public IPluginFactory2 {
public:
    TResult queryInterface(const GUID& iid, void** object) override {
        return Give<IPluginFactory2>(this, iid, object) || Give<IPluginFactory>(this, iid, object) ? ResultOk
                                                                                                   : ResultFalse;
    }
    // The factory is a static object that is never deleted, so no count is kept and the fixed
    // answers never say 0.
    uint32_t addRef() override { return 2; }
    uint32_t release() override { return 1; }
    TResult getFactoryInfo(FactoryInfo* info) override {
        SetText(info->Vendor, "Tests/Faults");
        SetText(info->URL, "https://example.org");
        SetText(info->Email, "nobody@example.org");
        return ResultOk;
    }
#ifdef SINGLE_CLASS
    // One plug-in and its controller, the indexes 0 and 1.
    int32_t countClasses() override {
        return 2;
    }
#else
    int32_t countClasses() override {
        return 3;
    }
#endif
    TResult getClassInfo(int32_t index, ClassInfo* info) override {
        // The controller sits between the two audio classes, so a host has to go by category. Both
        // audio classes share componentId and differ only in the byte that holds the index, 0 or
        // 2.
        info->ClassID = index == 1 ? controllerId : componentId;
        info->ClassID.Data4[6] = uint8_t(index);
        SetText(info->Category, index == 1 ? "Component Controller Class" : "Audio Module Class");
        SetText(info->Name, index == 2 ? "Test synth" : "Test gain");
        return ResultOk;
    }
    TResult getClassInfo2(int32_t index, ClassInfo2* info) override {
        getClassInfo(index, info);
        SetText(info->SubCategories, index == 2 ? "Fx|Instrument" : "Fx");
        SetText(info->SdkVersion, "VST 3.7");
        return ResultOk;
    }
    TResult createInstance(const GUID& classId, const GUID& iid, void** object) override {
        *object = nullptr;
        const auto fault = TFault(classId.Data4[7]);
        // Success without an object: the host has to look at the pointer and not just at the
        // result.
        if (fault == NoComponent) return ResultOk;
        if (classId.Data2 == controllerId.Data2) return Make(new TController(fault), iid, object);
        if (classId.Data2 == componentId.Data2) return Make(new TComponent(fault), iid, object);
        return ResultFalse;
    }

private:
    template <class T>
    static TResult Make(T* made, const GUID& iid, void** object) {
        // The object is born with one reference and the query adds the caller's. The release drops
        // the first, which deletes the object when the interface was refused.
        const TResult result = made->queryInterface(iid, object);
        made->release();
        return result;
    }
};

extern "C" __declspec(dllexport) bool InitDll() {
    // An assignment, not a comparison: it marks the module as started and returns true for
    // success.
    return report.IsStarted = true;
}
extern "C" __declspec(dllexport) bool ExitDll() {
    report.IsStarted = false;
    return true;
}
extern "C" __declspec(dllexport) IPluginFactory* GetPluginFactory() {
    static TFactory factory;
    return &factory;
}
