#include "tools/Restoration.h"

#include "core/AllTools.h"
#include "core/SysTools.h"
#include "hosting/BridgeLoader.h"
#include "sample/WAV.h"
#include "sorrelby/Sorrelby.h"

constexpr int BlockSize = 16384;

// ---- The plug-in

constexpr const wchar_t* PluginFile = L"Sorrelby.dll";
constexpr int PluginChannels = 2;

static TPluginCreateInfo MakeInfo() {
    TPluginCreateInfo info;
    SetFixedText(info.FileName, PluginFile);
    return info;
}
static const TPluginCreateInfo pluginInfo = MakeInfo();

static TPluginSettings SettingsFor(const TWAVSample& sample) {
    return {.SampleRate = Round(sample.SampleRate), .BlockSize = BlockSize, .Tempo = sample.Tempo};
}

// It has no format of its own that would choose a process, so that is named here.
TARPlugin::TARPlugin(TARPluginHost& host, const TWAVSample& sample, TDisconnected onDisconnected)
    : TBridgedPlugin(&host, &pluginInfo, SettingsFor(sample), std::move(onDisconnected), true) {
    BridgeMode = TBridgeMode::Bits64;
    LoadPluginNow();
    if (!IsStereo()) Loaded = false;
    if (Loaded) Prepare();
}

bool TARPlugin::IsInstalled() {
    const String program = GetBridgeProgram(TBridgeMode::Bits64);
    return !program.empty() && !FindSharedPlugin(PluginFile, program).empty();
}

// It writes into as many buffers as it says it has channels.
bool TARPlugin::IsStereo() const {
    return std::ranges::all_of(std::initializer_list{&InputBusInfos, &OutputBusInfos}, [](const auto* buses) {
        return buses->size() == 1 && buses->front().Channels == PluginChannels;
    });
}

void TARPlugin::Prepare() {
    SendCustomCall(SorrelbyHostCode, 0, nullptr);
    SendCustomCall(SorrelbyPrepare, 0, nullptr);
}

int TARPlugin::GetProfileSize() {
    constexpr int most = 1 << 20;  // the other process may tell anything
    const int64_t size = SendCustomCall(SorrelbyGetProfileSize, 0, nullptr);
    return size > 0 && size <= most ? int(size) : 0;
}

TNoiseProfile TARPlugin::ReadProfile() {
    const int size = GetProfileSize();
    TNoiseProfile profile(size_t(size), 0.0f);
    if (!size || SendCustomCall(SorrelbyReadProfile, size, profile.data()) != size) profile.clear();
    return profile;
}

void TARPlugin::WriteProfile(TNoiseProfile profile) {
    if (!profile.empty() && int(profile.size()) == GetProfileSize())
        SendCustomCall(SorrelbyWriteProfile, int(profile.size()), profile.data());
}

// ---- Runs

namespace {

void SetParams(TARPlugin& plugin, const TRestoration& settings, bool analyse) {
    const std::pair<int, float> values[] = {
        {spDenoise, settings.Denoise},
        {spDenoiseThreshold, settings.Threshold},
        {spDenoiseAmount, settings.Amount},
        {spDeclip, settings.Declip},
        {spDeclipThreshold, settings.ClipThreshold},
        {spDeclick, settings.Declick},
        {spDeclickSensitivity, settings.ClickSensitivity},
        {spAnalyse, analyse},
        {spNoiseOnly, settings.NoiseOnly},
        {spPreview, settings.Preview},
    };
    for (const auto& [index, value] : values) plugin.SetParamValue(index, value, false);
}

// A plug-in that has gone puts out silence.
void CheckAlive(const TARPlugin& plugin) {
    if (!plugin.Loaded) throw Exception(L"The Sorrelby plugin has stopped working. The sample was not changed.");
}

// Sends the frames through the plug-in. Take gets what comes back: buffers, the first frame's number, their count.
template <class Take>
void Run(TARPlugin& plugin, const TWAVSample& sample, int first, int64_t last, Take&& take) {
    std::vector<float> inputs[PluginChannels], outputs[PluginChannels];
    for (auto* const buffers : {inputs, outputs})
        for (int c = 0; c < PluginChannels; c++) buffers[c].assign(BlockSize, 0.0f);
    for (int64_t pos = first; pos <= last; pos += BlockSize) {
        const int count = int(std::min<int64_t>(BlockSize, last - pos + 1));
        for (int i = 0; i < count; i++)
            for (int c = 0; c < sample.Channels; c++)
                inputs[c][size_t(i)] = pos + i < sample.Length ? sample.GetSample(int(pos + i), c) : 0;
        const float* const from[] = {inputs[0].data(), inputs[1].data()};
        float* const to[] = {outputs[0].data(), outputs[1].data()};
        plugin.Process(from, to, count);
        CheckAlive(plugin);
        take(to, pos, count);
        ReportProgress(nullptr, int(pos - first), int(std::max<int64_t>(last - first, 1)));
    }
}

}  // namespace

TNoiseProfile LearnNoise(TARPlugin& plugin, const TWAVSample& sample, int first, int last) {
    SetParams(plugin, {}, true);
    plugin.Reset();
    Run(plugin, sample, first, last, [](float* const*, int64_t, int) {});
    plugin.Reset();
    TNoiseProfile profile = plugin.ReadProfile();
    CheckAlive(plugin);
    return profile;
}

// Everything is collected before the sample changes.
void Restore(TARPlugin& plugin, TWAVSample& sample, int first, int last, const TNoiseProfile& noise,
             const TRestoration& settings) {
    if (!sample.ClipRange(first, last)) return;
    if (!sample.EnsureInMemory()) throw EOutOfMemory();
    SetParams(plugin, settings, false);
    plugin.Reset();
    plugin.WriteProfile(noise);
    plugin.Reset();
    TWAVSample result(sample.Channels, sfFloat32, last - first + 1, false);
    const int latency = plugin.Latency;
    Run(plugin, sample, first, int64_t(last) + latency, [&](float* const* outputs, int64_t pos, int count) {
        const int64_t start = pos - latency - first;
        for (int i = int(std::clamp<int64_t>(-start, 0, count)); i < count; i++)
            for (int c = 0; c < sample.Channels; c++) result.FloatPtr(int(start + i))[c] = outputs[c][i];
    });
    sample.ConvertFormat(sample.Channels, sfFloat32);
    std::copy_n(result.FloatPtr(), size_t(result.Length) * size_t(sample.Channels), sample.FloatPtr(first));
    sample.ClearMipMaps();
}
