/*
 * Declares the adapter between the function table of a DLL and the host's plug-in class. Short
 * overrides pass straight to the table, and saving, chunks and presets share SaveRestoreState.
 * Functions and Plugin are set while the constructor runs; if Loaded is false afterwards they may
 * be null, and the object is good only for destruction.
 */
#pragma once
// A plug-in from a DLL that BridgePlugin.h describes.
#include "cvbridge/BridgePlugin.h"
#include "hosting/AudioPlugin.h"

class TModulePlugin : public TBaseAudioPlugin {
public:
    TModulePlugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info, const TPluginSettings& settings);
    ~TModulePlugin() override;

    // Calls that only this plug-in knows; the data holds count 32-bit values.
    int64_t Call(uint32_t code, int count, void* data);

    String GetVersionText() override { return Version; }
    void UpdateInfo() override;
    void SetSampleRate(int rate) override;
    void SetBlockSize(int frames) override;
    void SetActive(bool active) override;
    void Reset() override { Functions->Reset(Plugin); }
    void Process(const float* const* inputs, float* const* outputs, int frames) override;
    void ProcessMidiMessage(int bus, uint32_t message, int offset) override;
    void PitchBend(int bus, int channel, int cents, int offset) override;
    // A range of 0 or less falls back to 2 semitones, which also keeps PitchBend from dividing by
    // zero.
    void SetPitchBendRange(int semitones) override { BendRange = semitones > 0 ? semitones : 2; }

    String GetParamName(int index) override { return ParamText(index, CvParamName); }
    String GetParamDisplay(int index) override { return ParamText(index, CvParamValue); }
    String GetParamLabel(int index) override { return ParamText(index, CvParamUnit); }
    float GetParamValue(int index) override;
    void SetParamValue(int index, float value, bool notify) override;
    int GetCurrentProgram() override { return Functions->GetProgram ? Functions->GetProgram(Plugin) : 0; }
    String GetProgramName(int index) override;
    void SetProgram(int index) override;
    void GetProgramNameIndexed(int index, String& name, bool notify) override;

    void SaveRestoreState(TStream& stream, bool save) override;
    void SaveChunk(TStream& stream, bool) override { SaveRestoreState(stream, true); }
    void LoadChunk(TStream& stream) override { SaveRestoreState(stream, false); }
    void LoadPreset(TStream& stream) override { SaveRestoreState(stream, false); }

private:
    friend class TModuleEditor;
    struct TFreeModule {
        void operator()(HMODULE module) const { FreeLibrary(module); }
    };
    bool Open();
    void Setup();
    String ParamText(int index, int kind);

    // Freed after the destructor's body, which still calls Destroy inside this DLL.
    std::unique_ptr<HINSTANCE__, TFreeModule> Module;
    const CvPluginFunctions* Functions = nullptr;
    CvPlugin* Plugin = nullptr;
    // The plug-in keeps the address of this from Create on, so it must stay in place until
    // Destroy.
    CvPluginHost PluginHost{};
    String Version;
    int BendRange = 2;
    // Members rather than locals, so that Process can use their memory again from block to block.
    std::vector<const float*> Inputs;
    std::vector<float*> Outputs;
};
