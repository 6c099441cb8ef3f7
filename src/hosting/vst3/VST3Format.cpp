/*
 * Finds VST 3 modules on disk, compares plug-in records and lists the effects that a module's
 * factory offers. ScanFolder fills a record from the file alone, while ListFactoryClasses makes
 * one for each audio effect class and marks it with fiFactoryClass. Matches goes by that mark: it
 * compares class ids when both records have it, and display names otherwise. FindPluginFile
 * remembers the folder of its last hit and looks there first the next time.
 */
#include "hosting/vst3/VST3Format.h"

#include <shlobj.h>

#include "core/AllTools.h"
#include "core/FileTools.h"
#include "core/x32x64.h"
#include "hosting/vst3/VST3Plugin.h"

using namespace vst3;

TPluginFormatVST3::TPluginFormatVST3() {
    Name = L"VST3";
    Id = VST3Effect;
    Flags = 0x0093;
}

std::unique_ptr<TBaseAudioPlugin> TPluginFormatVST3::CreatePlugin(TAudioPluginHostIf* host,
                                                                  const TPluginCreateInfo* info,
                                                                  const TPluginSettings& settings) {
    return std::make_unique<TVST3Plugin>(host, info, settings);
}

String TPluginFormatVST3::GetClassIDText(const TPluginFileInfo& info) const {
    if (info.ClassID == GUID{}) return {};
    wchar_t text[40];
    // StringFromGUID2 counts the final zero as well: it returns 39 for the 38 characters of a
    // braced id, hence the - 1.
    return {text, size_t(StringFromGUID2(info.ClassID, text, 40) - 1)};
}

// ---- Finding modules
std::vector<TDefaultPluginSearchPathInfo> TPluginFormatVST3::GetDefaultSearchPaths() {
    std::vector<TDefaultPluginSearchPathInfo> paths;
    for (const int csidl : {CSIDL_PROGRAM_FILES, CSIDL_PROGRAM_FILES_COMMON})
        for (const bool native : {false, true}) {
            // The name is joined on without a separator, so the folder has to end with a
            // backslash. Up to four paths result, from two folders in two variants.
            const String folder = GetProgramFilesFolder(csidl, native);
            if (!folder.empty() && DirectoryExists(folder + L"VST3")) paths.push_back({folder + L"VST3\\", VST3Effect});
        }
    return paths;
}

void TPluginFormatVST3::ScanFolder(const String& folder, int format, std::vector<TPluginFileInfo>& results) {
    if (Trim(folder).empty()) return;
    TStringList files;
    const String extensions[] = {L".VST3"};
    FindFiles(folder, extensions, files, ffSubFolders | ffHiddenFiles);
    for (int i = 0; i < files.Count(); ++i) {
        if (!FileExistsQuiet(files[i])) continue;
        TPluginFileInfo info;
        info.Name = ExtractFileNameNoExt(files[i]);
        info.FileName = files[i];
        info.Format = format;
        info.Architecture = IsImage64Bit(files[i]) ? TBridgeMode::Bits64 : TBridgeMode::Bits32;
        // GetFileDate gets the whole record, so FileName must be filled in before.
        info.FileDate = GetFileDate(info);
        info.FileSize = GetFileSizeOf(files[i]);
        // Without the bitness suffix the 32-bit and the 64-bit file of a plug-in can have the same
        // display name, which Matches compares.
        info.DisplayName = ExtractFileNameNoExt(StripBitnessSuffix(files[i]));
        results.push_back(info);
    }
}

String TPluginFormatVST3::FindPluginFile(std::span<const String> folders, const TPluginFileInfo& info,
                                         TPluginFileLocation& location) {
    location = {};
    // Only the file's name counts, not the folder in the record, so a module that was moved is
    // still found.
    String name = ExtractFileName(info.FileName);
    if (name.empty()) return {};
    if (ExtractFileExt(name).empty()) name += L".VST3";
    const bool is64Bit = info.Architecture == TBridgeMode::Bits64;
    String found;
    // The last folder goes before all the given ones, but only for a file of the wanted bitness.
    // After that the order of the folders decides.
    if (!LastFolder.empty() && FileExistsQuiet(LastFolder + name) && IsImage64Bit(LastFolder + name) == is64Bit)
        found = LastFolder + name;
    for (size_t i = 0; found.empty() && i < folders.size(); ++i)
        found = FindFileInFolders(
            name, folders[i], [] { return false; }, is64Bit ? TImageFilter::Only64Bit : TImageFilter::Only32Bit);
    if (found.empty()) return {};
    location.Format = VST3Effect;
    location.BridgeMode = TBridgeMode(MachineToBridgeMode(GetImageMachine(found)));
    LastFolder = ExtractFilePath(found);
    return found;
}

bool TPluginFormatVST3::Matches(TPluginFileInfo& a, TPluginFileInfo& b, uint8_t options) {
    // One record without the mark is enough to compare names, because a record made from a file
    // alone has no class id.
    if (!(a.Flags & b.Flags & fiFactoryClass)) return OwnsFormat(b.Format) && a.DisplayName == b.DisplayName;
    // Bit 2 lets any older plug-in with ids of its own through, bit 4 only those whose vendor
    // matches, in upper or lower case. With 6, bit 2 already decides.
    const bool matchesOlder = options & 2 || (options & 4 && LowerCase(b.Vendor) == L"waves");
    if (!OwnsFormat(b.Format) && !(matchesOlder && HasFormatOwnIds(b.Format))) return false;
    return a.GetClassID() == b.GetClassID();
}

// ---- What a module offers
String GetRecordText(std::span<const char> text) {
    // Without a zero, find stops at the end of the field and the whole field becomes the text.
    return Utf8ToString({text.data(), size_t(std::find(text.begin(), text.end(), '\0') - text.begin())});
}

static bool IsAudioEffect(const ClassInfo& info) {
    return GetRecordText(info.Category) == String(AudioEffectCategory.begin(), AudioEffectCategory.end());
}

bool ListFactoryClasses(IPluginFactory* factory, const String& fileName, std::vector<TPluginFileInfo>& results,
                        bool is64Bit) {
    // Keeps a wrong count from a module from running the loop without end; a negative one lists
    // nothing.
    constexpr int mostClasses = 10000;
    const auto factory2 = QueryPlugin<IPluginFactory2>(factory);
    const int count = std::min(AskPlugin(0, [&] { return factory->countClasses(); }), mostClasses);
    // The list may already hold plug-ins of other modules, so success means that it grew here.
    const size_t before = results.size();
    for (int i = 0; i < count; ++i) {
        ClassInfo basic{};
        if (!PluginAgrees([&] { return factory->getClassInfo(i, &basic); }) || !IsAudioEffect(basic)) continue;
        TPluginFileInfo info;
        info.Name = GetRecordText(basic.Name);
        info.FileName = fileName;
        info.Architecture = is64Bit ? TBridgeMode::Bits64 : TBridgeMode::Bits32;
        info.ClassID = basic.ClassID;
        info.Format = VST3Effect;
        info.Flags = fiFactoryClass;
        ClassInfo2 extended{};
        if (factory2 && PluginAgrees([&] { return factory2->getClassInfo2(i, &extended); }) &&
            IsAudioEffect(extended)) {
            // Only the extended record has subcategories: "Instrument|Synth" gives VST3Instrument
            // and level 2, "Fx|Delay" gives VST3Effect and level 1. Without that record the class
            // stays an effect.
            const bool isInstrument =
                LowerCase(GetRecordText(extended.SubCategories)).find(L"instrument") != String::npos;
            info.Format = isInstrument ? VST3Instrument : VST3Effect;
            info.InfoLevel = isInstrument ? 2 : 1;
        }
        results.push_back(info);
    }
    return results.size() > before;
}
