#pragma once
// VST 3 among the plug-in formats: where its modules lie, and which plug-ins a module offers.
#include "hosting/PluginFormats.h"
#include "hosting/vst3/api/Factory.h"

constexpr int VST3Effect = 7, VST3Instrument = 8;  // format ids

class TPluginFormatVST3 final : public TPluginFormat {
public:
    TPluginFormatVST3();

    bool OwnsFormat(int id) const override { return id == VST3Effect || id == VST3Instrument; }
    bool CanMatchFormat(int id) const override { return OwnsFormat(id) || HasFormatOwnIds(id); }
    std::vector<TDefaultPluginSearchPathInfo> GetDefaultSearchPaths() override;
    void ScanFolder(const String& folder, int format, std::vector<TPluginFileInfo>& results) override;
    String FindPluginFile(std::span<const String> folders, const TPluginFileInfo& info,
                          TPluginFileLocation& location) override;
    std::unique_ptr<TBaseAudioPlugin> CreatePlugin(TAudioPluginHostIf* host, const TPluginCreateInfo* info,
                                                   const TPluginSettings& settings) override;
    // Options: 2 lets a plug-in of an older format that a VST 3 one replaces match as well, 4 only those of one vendor.
    bool Matches(TPluginFileInfo& a, TPluginFileInfo& b, uint8_t options) override;
    String GetClassIDText(const TPluginFileInfo& info) const override;

private:
    String LastFolder;  // where a module was found last
};

// Adds the audio plug-ins that a module makes. False when there are none.
bool ListFactoryClasses(vst3::IPluginFactory* factory, const String& fileName, std::vector<TPluginFileInfo>& results,
                        bool is64Bit);

// A text in a module's records, which may lack its final zero.
String GetRecordText(std::span<const char> text);
