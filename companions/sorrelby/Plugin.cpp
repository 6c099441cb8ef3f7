// The restorer as a plug-in: its parameters, and the calls that its host makes.
#include <algorithm>
#include <atomic>
#include <charconv>
#include <cmath>
#include <cstring>
#include <memory>
#include <new>

#include "sorrelby/Restorer.h"
#include "sorrelby/Sorrelby.h"

namespace {

// Hosts see values from 0 to 1, which map in a straight line from Low to High. Low may be the
// larger one, as in the declipper's threshold.
struct TParameter {
    const char *Name, *Unit;
    float Low, High;  // what 0 and 1 mean; without a unit they are a switch
    float Default;
};
// The order must match the sp constants, which index both this table and Values. A default is a
// place in the range: 0.5 of the denoiser's amount means 21.5 dB, and 0.1 of the declipper's
// threshold means -0.9 dB.
constexpr TParameter Parameters[spCount] = {
    {"Denoiser threshold", "dB", -6, 6, 0.5f},
    {"Denoiser amount", "dB", 3, 40, 0.5f},
    {"Declipper threshold", "dB", 0, -9, 0.1f},
    {"Declicker sensitivity", "x", 1, 10, 0.25f},
    {"Denoiser", "", 0, 1, 1},
    {"Analyse", "", 0, 1, 0},
    {"Declipper", "", 0, 1, 0},
    {"Declicker", "", 0, 1, 0},
    {"Noise only", "", 0, 1, 0},
    {"Preview", "", 0, 1, 0},
};

}  // namespace

// One instance of the plug-in. It exists without a Restorer until Setup makes one, so each call
// that needs the Restorer checks for it first.
struct CvPlugin {
    CvPlugin() {
        for (int i = 0; i < spCount; ++i) Values[i] = Parameters[i].Default;
    }
    float Get(int index) const {
        return Parameters[index].Low + Values[index] * (Parameters[index].High - Parameters[index].Low);
    }
    bool IsOn(int index) const { return Values[index] >= 0.5f; }
    TRestoreSettings Settings() const {
        // From a sample that stands out 18 times to one that does so 4 times.
        const float threshold = 18 * std::pow(5.0f, -Values[spDeclickSensitivity]);
        // Decibels become an amplitude, so -0.9 dB gives a clip level of about 0.9. The click
        // threshold uses the raw value from 0 to 1 instead of the displayed range: 0.25 gives
        // about 12, and 0.5 about 8.
        return {.Repair = {.Declip = IsOn(spDeclip),
                           .Declick = IsOn(spDeclick),
                           .ClipLevel = std::pow(10.0f, Get(spDeclipThreshold) / 20),
                           .ClickThreshold = threshold},
                .Denoise = IsOn(spDenoise),
                .NoiseOnly = IsOn(spNoiseOnly),
                .Threshold = Get(spDenoiseThreshold),
                .Amount = Get(spDenoiseAmount)};
    }

    // Atomic, so a parameter can be set on one thread while another processes. Each value is read
    // by itself, so one block may see some changes and not yet others.
    std::atomic<float> Values[spCount];
    std::unique_ptr<TRestorer> Restorer;
    int SampleRate = 0;
    bool KnowsHost = false, IsPrepared = false;
};

namespace {

void GetInfo(CvPlugin* plugin, CvPluginInfo* info) {
    std::strcpy(info->Name, "Sorrelby");
    std::strcpy(info->Version, "1.0");
    info->Inputs[0] = info->Outputs[0] = 2;
    info->ParamCount = spCount;
    // The latency is 0 until Setup has succeeded, so it has to be asked for again afterwards.
    info->Latency = plugin->Restorer ? plugin->Restorer->Latency() : 0;
}

void Setup(CvPlugin* plugin, int32_t sampleRate, int32_t) {
    sampleRate = std::clamp(sampleRate, 1000, 1000000);
    // The same rate again keeps the present Restorer and all it holds.
    if (plugin->Restorer && plugin->SampleRate == sampleRate) return;
    // The old one goes first, so both never need memory at once, and a failed allocation leaves
    // null, which Process checks for.
    plugin->Restorer.reset();
    try {
        plugin->Restorer = std::make_unique<TRestorer>(sampleRate);
        plugin->SampleRate = sampleRate;
    } catch (const std::bad_alloc&) {  // then it passes the sound on
    }
}

// Without a Restorer the input is copied unchanged. Until the host has prepared the plug-in,
// default settings are used whatever the parameters say. After that, the Analyse switch decides
// whether a block is learned from or restored.
void Process(CvPlugin* plugin, const float* const* inputs, float* const* outputs, int32_t frames) {
    if (!plugin->Restorer) {
        for (int c = 0; c < 2; ++c) std::copy_n(inputs[c], frames, outputs[c]);
    } else if (!plugin->IsPrepared) {
        plugin->Restorer->Process(inputs, outputs, frames, {});
    } else if (plugin->IsOn(spAnalyse)) {
        plugin->Restorer->Learn(inputs, frames);
    } else {
        plugin->Restorer->Process(inputs, outputs, frames, plugin->Settings());
    }
}

void GetParamText(CvPlugin* plugin, int32_t index, int32_t kind, char text[64]) {
    // An unknown index leaves the caller's text as it was.
    if (index < 0 || index >= spCount) return;
    const TParameter& parameter = Parameters[index];
    if (kind == CvParamName) std::strcpy(text, parameter.Name);
    if (kind == CvParamUnit) std::strcpy(text, parameter.Unit);
    if (kind != CvParamValue) return;
    // Only 63 characters are offered to the conversion, which keeps a place for the final zero.
    // The result has one decimal, such as 21.5.
    if (*parameter.Unit)
        *std::to_chars(text, text + 63, double(plugin->Get(index)), std::chars_format::fixed, 1).ptr = '\0';
    else
        std::strcpy(text, plugin->IsOn(index) ? "On" : "Off");
}

// Takes the requests that have no function of their own in the table. Unknown codes return 0, and
// so do the profile requests while there is no Restorer or no data.
int64_t Call(CvPlugin* plugin, uint32_t code, int32_t count, void* data) {
    TRestorer* const restorer = plugin->Restorer.get();
    switch (code) {
        case SorrelbyHostCode:
            plugin->KnowsHost = true;
            return 0;
        case SorrelbyPrepare:
            // Counts only after SorrelbyHostCode; a host that prepares first must do so again.
            plugin->IsPrepared = plugin->KnowsHost;
            return 0;
        case SorrelbyGetProfileSize:
            return restorer ? restorer->ProfileSize() : 0;
        case SorrelbyReadProfile:
            return restorer && data ? restorer->ReadProfile(static_cast<float*>(data), count) : 0;
        case SorrelbyWriteProfile:
            return restorer && data ? restorer->WriteProfile(static_cast<const float*>(data), count) : 0;
    }
    return 0;
}

// The lambdas capture nothing, so they convert to plain function pointers. Create returns null
// when memory runs out instead of throwing into the host.
constexpr CvPluginFunctions Functions = {
    .Version = CvPluginVersion,
    .Create = [](const CvPluginHost*) { return new (std::nothrow) CvPlugin; },
    .Destroy = [](CvPlugin* plugin) { delete plugin; },
    .GetInfo = GetInfo,
    .Setup = Setup,
    .Reset =
        [](CvPlugin* plugin) {
            if (plugin->Restorer) plugin->Restorer->Reset();
        },
    .Process = Process,
    .GetParam = [](CvPlugin* plugin, int32_t index) -> float {
        return index >= 0 && index < spCount ? plugin->Values[index].load() : 0;
    },
    .SetParam =
        [](CvPlugin* plugin, int32_t index, float value) {
            // The comparison of value with itself drops NaN, which clamp would let through into
            // the settings.
            if (index >= 0 && index < spCount && value == value) plugin->Values[index] = std::clamp(value, 0.0f, 1.0f);
        },
    .GetParamText = GetParamText,
    .GetProgram = nullptr,
    .SetProgram = nullptr,
    .GetProgramName = nullptr,
    .SetProgramName = nullptr,
    .SaveState = nullptr,
    .LoadState = nullptr,
    .SendMidi = nullptr,
    .Call = Call,
    .OpenEditor = nullptr,
    .CloseEditor = nullptr,
    .IdleEditor = nullptr,
};

}  // namespace

const CvPluginFunctions* CvPluginEntry() {
    // The table has static storage, so the host must not free it.
    return &Functions;
}
