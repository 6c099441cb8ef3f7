#include "Plugin.h"

#include <windows.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "cvbridge/BridgePlugin.h"

struct CvPlugin {
    CvPluginHost Host;
    float Params[tpCount] = {0.5f, 0, 0, 0};
    int Program = 0;
    char Names[3][64] = {"Soft", "Medium", "Loud"};
    std::vector<float> Data{};
    HWND Editor = nullptr;
    int SampleRate = 44100, StrayCalls = 0;
    DWORD EditorThread = 0;
};

static void Tell(CvPlugin* p, int param, float value) {
    p->Params[param] = value;
    p->Host.ParamChanged(p->Host.Data, param, value);
}

static CvPlugin* Create(const CvPluginHost* host) {
    auto* const p = new CvPlugin{*host};
    Tell(p, tpGain, p->Params[tpGain]);
    return p;
}
static void Destroy(CvPlugin* p) {
    Tell(p, tpGain, 0);
    delete p;
}
static void GetInfo(CvPlugin* p, CvPluginInfo* info) {
    std::strcpy(info->Name, "Test amplifier");
    std::strcpy(info->Vendor, "Corvane");
    std::strcpy(info->Version, "2.5");
    info->Inputs[0] = 2;
    info->Outputs[0] = info->Outputs[1] = 2;
    info->ParamCount = tpCount;
    info->ProgramCount = 3;
    info->Latency = p->SampleRate < 1000000 ? 7 * p->SampleRate / 44100 : INT32_MAX;
    info->Flags = CvHasEditor;
}
static void Setup(CvPlugin* p, int32_t sampleRate, int32_t) {
    p->SampleRate = sampleRate;
    Tell(p, tpGain, p->Params[tpGain]);
}
static void Reset(CvPlugin*) {}

static void Process(CvPlugin* p, const float* const* in, float* const* out, int32_t frames) {
    if (p->Params[tpFault] == tfCrash) *static_cast<volatile int*>(nullptr) = 0;
    if (p->Params[tpFault] == tfHang) Sleep(INFINITE);
    for (int c = 0; c < 2; ++c)
        for (int i = 0; i < frames; ++i) {
            out[c][i] = in[c][i] * p->Params[tpGain];
            out[c + 2][i] = -out[c][i];
        }
    if (in[0][0] != p->Params[tpLevel]) Tell(p, tpLevel, in[0][0]);
}

static float GetParam(CvPlugin* p, int32_t index) {
    return p->Params[index];
}
static void SetParam(CvPlugin* p, int32_t index, float value) {
    p->Params[index] = value;
    if (index != tpLinked) return;
    for (int other : {tpGain, tpFault, tpGain}) Tell(p, other, value);
}
static void GetParamText(CvPlugin* p, int32_t index, int32_t kind, char text[64]) {
    static const char* const names[] = {"Gain", "Fault", "Linked", "Level"};
    if (kind == CvParamName) std::strcpy(text, names[index]);
    if (kind == CvParamUnit) std::strcpy(text, "%");
    if (kind == CvParamValue) std::strcpy(text, p->Params[index] > 0.75f ? "high" : "low");
}

static int32_t GetProgram(CvPlugin* p) {
    return p->Program;
}
static void SetProgram(CvPlugin* p, int32_t index) {
    p->Program = index;
    p->Params[tpGain] = 0.25f * float(index + 1);
}
static void GetProgramName(CvPlugin* p, int32_t index, char text[64]) {
    std::memcpy(text, p->Names[index], 64);
}
static void SetProgramName(CvPlugin* p, int32_t index, const char* text) {
    std::strncpy(p->Names[index], text, 63);
}

// A large state, so that the shared memory has to grow.
constexpr int32_t StateSize = 100000;
static int32_t SaveState(CvPlugin* p, void* data, int32_t size) {
    if (size >= StateSize) {
        std::memset(data, 'x', StateSize);
        std::memcpy(data, p->Params, sizeof p->Params);
    }
    return StateSize;
}
static int32_t LoadState(CvPlugin* p, const void* data, int32_t size) {
    if (size != StateSize || static_cast<const char*>(data)[StateSize - 1] != 'x') return 0;
    std::memcpy(p->Params, data, sizeof p->Params);
    return 1;
}

static void SendMidi(CvPlugin* p, uint32_t message, int32_t offset) {
    p->Host.MidiOut(p->Host.Data, message + (uint32_t(offset) << 24));
}

static int64_t Call(CvPlugin* p, uint32_t code, int32_t count, void* data) {
    if (code == tcStrayCalls) return p->StrayCalls;
    float* values = static_cast<float*>(data);
    if (code == 0x75920002) p->Data.assign(values, values + count);
    if (code == 0x75920001) std::copy_n(p->Data.begin(), std::min(size_t(count), p->Data.size()), values);
    return int64_t(p->Data.size());
}

static void* OpenEditor(CvPlugin* p, void* parent) {
    p->EditorThread = GetCurrentThreadId();
    return p->Editor = CreateWindowExW(0, L"STATIC", L"The editor", WS_CHILD | WS_VISIBLE, 0, 0, 240, 120,
                                       static_cast<HWND>(parent), nullptr, nullptr, nullptr);
}
static void CloseEditor(CvPlugin* p) {
    DestroyWindow(p->Editor);
}
static void IdleEditor(CvPlugin* p) {
    p->StrayCalls += GetCurrentThreadId() != p->EditorThread;
}

const CvPluginFunctions* CvPluginEntry() {
    static constexpr CvPluginFunctions functions = {
        CvPluginVersion, Create,    Destroy,      GetInfo,    Setup,      Reset,          Process,
        GetParam,        SetParam,  GetParamText, GetProgram, SetProgram, GetProgramName, SetProgramName,
        SaveState,       LoadState, SendMidi,     Call,       OpenEditor, CloseEditor,    IdleEditor};
    return &functions;
}
