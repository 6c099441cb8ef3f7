#pragma once
// The formats that hosted plug-ins come in, and the records that describe plug-ins found on disk.
//
// A format registers itself in PluginFormats at start-up. Format ids come in pairs, an id and a variant of it: 7 and 8
// are the effects and instruments of VST 3, 0 and 4 plug-ins with a 32-bit id of their own, 1 and 5 those that only a
// 32-bit process can run. UI thread. (FindFiles in core/FileTools.h searches folders.)
#include <map>

#include "hosting/AudioPlugin.h"

constexpr int NoPluginFormat = -1;
int FoldFormatId(int id);  // a variant's base id
constexpr bool HasFormatOwnIds(int id) {
    return id == 0 || id == 4;
}

constexpr uint32_t fiFactoryClass = 1;

// A module file, or one class inside it.
struct TPluginFileInfo {
    String Name;
    String FileName;  // with its folder
    int Format = NoPluginFormat;
    int InfoLevel = 0;  // 1: known to be an audio module, 2: and an instrument
    TBridgeMode Architecture = TBridgeMode::None;
    int UniqueID = 0;  // of formats 0 and 4
    GUID ClassID{};
    FILETIME FileDate{};  // of the last change, UTC
    int64_t FileSize = 0;
    String DisplayName;  // without "(x64)" and the like
    uint32_t Flags = 0;
    String Vendor;

    const GUID& GetClassID();  // formats 0 and 4 have none: it is made of name and id
};

struct TDefaultPluginSearchPathInfo {
    String Path;  // ends in "\"
    int Format = NoPluginFormat;
};

struct TPluginFileLocation {
    int Format = NoPluginFormat;
    TBridgeMode BridgeMode = TBridgeMode::None;
};

constexpr uint16_t pfoFiles = 0x0002;    // its plug-ins are files on disk
constexpr uint16_t pfoFolders = 0x0100;  // or rather folders

class TPluginFormat : public TObject {
public:
    String Name;
    int Id = NoPluginFormat;
    uint16_t Flags = 0;

    virtual bool OwnsFormat(int id) const = 0;
    virtual bool CanMatchFormat(int /*id*/) const { return false; }
    virtual std::vector<TDefaultPluginSearchPathInfo> GetDefaultSearchPaths() = 0;
    virtual void ScanFolder(const String& folder, int format, std::vector<TPluginFileInfo>& results) = 0;
    // The full path, or nothing. Looks for the bare name of the file in the folders and below them.
    virtual String FindPluginFile(std::span<const String> /*folders*/, const TPluginFileInfo&, TPluginFileLocation&) {
        return {};
    }
    virtual std::unique_ptr<TBaseAudioPlugin> CreatePlugin(TAudioPluginHostIf* /*host*/, const TPluginCreateInfo*,
                                                           const TPluginSettings&) {
        return nullptr;
    }

    virtual bool Matches(TPluginFileInfo& a, TPluginFileInfo& b, uint8_t options) = 0;  // a can stand in for b
    virtual bool IsSamePlugin(const TPluginFileInfo& a, const TPluginFileInfo& b) const;
    virtual String GetPluginName(const String& fileName) const;
    virtual String GetClassIDText(const TPluginFileInfo&) const { return {}; }
    virtual bool PluginExists(const TPluginFileInfo& info) const;
    virtual FILETIME GetFileDate(const TPluginFileInfo& info) const;  // 0 when it is gone
    virtual int64_t GetFileSize(const TPluginFileInfo& info) const;
};

class TPluginFormatList {
public:
    void Add(std::unique_ptr<TPluginFormat> format);  // in place of one with the same id
    void Clear() { Formats.clear(); }
    TPluginFormat* FindFormat(int id) const;  // null when nobody owns it

private:
    std::map<int, std::unique_ptr<TPluginFormat>> Formats;
};
extern TPluginFormatList PluginFormats;

// "Reverb (x64).dll" becomes "Reverb.dll". Takes off one such suffix; the folder stays.
String StripBitnessSuffix(const String& fileName);

GUID MakeOwnClassID(std::wstring_view name, int uniqueID, bool alternative);
