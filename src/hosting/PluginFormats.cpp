/*
 * Keeps the registered formats and gives them shared defaults: telling whether two records mean
 * the same plug-in, and asking the disk about its file. Records are compared by folded format ids,
 * so a variant equals its base. Without pfoFiles the disk is left alone. Names and class ids are
 * derived without a registered format.
 */
#include "hosting/PluginFormats.h"

#include "core/AllTools.h"
#include "core/FileTools.h"

TPluginFormatList PluginFormats;

int FoldFormatId(int id) {
    switch (id) {
        case 3:
            return 2;
        case 4:
            return 0;
        case 5:
            return 1;
        case 8:
            return 7;
        case 10:
            return 9;
        default:
            return id;
    }
}

// ---- The registry
void TPluginFormatList::Add(std::unique_ptr<TPluginFormat> format) {
    const int id = format->Id;
    // Destroys a format that had this id, along with the use of pointers FindFormat gave out for
    // it.
    Formats[id] = std::move(format);
}

TPluginFormat* TPluginFormatList::FindFormat(int id) const {
    if (id != NoPluginFormat)
        for (const auto& [key, format] : Formats)
            if (format->OwnsFormat(id)) return format.get();
    return nullptr;
}

// ---- What most formats share
bool TPluginFormat::IsSamePlugin(const TPluginFileInfo& a, const TPluginFileInfo& b) const {
    // A value that one side lacks counts as equal: unique ids 0 and 5 agree, 4 and 5 differ.
    const auto differ = [](const auto& x, const auto& y, const auto& none) { return x != none && y != none && x != y; };
    if (FoldFormatId(a.Format) != FoldFormatId(b.Format)) return false;
    if (!a.FileName.empty() && !b.FileName.empty() && !SameText(a.FileName, b.FileName)) return false;
    return !differ(a.UniqueID, b.UniqueID, 0) && !differ(a.ClassID, b.ClassID, GUID{});
}

String TPluginFormat::GetPluginName(const String& fileName) const {
    return ExtractFileNameNoExt(fileName);
}

bool TPluginFormat::PluginExists(const TPluginFileInfo& info) const {
    if (!(Flags & pfoFiles)) return true;
    return Flags & pfoFolders ? DirectoryExists(info.FileName) : FileExistsQuiet(info.FileName);
}

FILETIME TPluginFormat::GetFileDate(const TPluginFileInfo& info) const {
    WIN32_FILE_ATTRIBUTE_DATA data{};
    if (!(Flags & pfoFiles) || GetFileAttributesExW(info.FileName.c_str(), GetFileExInfoStandard, &data))
        return data.ftLastWriteTime;
    // A missing file gives a zero date. Other errors raise, so a denied access doesn't pass for a
    // deleted plug-in.
    const DWORD error = GetLastError();
    if (error != ERROR_FILE_NOT_FOUND && error != ERROR_PATH_NOT_FOUND) throw EOSError(error);
    return {};
}

int64_t TPluginFormat::GetFileSize(const TPluginFileInfo& info) const {
    return (Flags & (pfoFiles | pfoFolders)) == pfoFiles ? GetFileSizeOf(info.FileName) : 0;
}

// ---- Names and ids
String StripBitnessSuffix(const String& fileName) {
    const String name = ExtractFileNameNoExt(fileName);
    // Longer forms come first: if 64 were tried before x64, "Reverb_x64" would become "Reverb_x".
    // The length check leaves at least one character, so "32.dll" stays.
    for (const String tag : {L"x64", L"64bit", L"64", L"x86", L"32bit", L"x32", L"32"})
        for (const String& suffix : {L" (" + tag + L")", L"(" + tag + L")", L" [" + tag + L"]", L"[" + tag + L"]",
                                     L"_" + tag, L"-" + tag, L" " + tag, tag})
            if (name.size() > suffix.size() && EndsWithText(name, suffix))
                return ExtractFilePath(fileName) + name.substr(0, name.size() - suffix.size()) +
                       ExtractFileExt(fileName);
    return fileName;
}

GUID MakeOwnClassID(std::wstring_view name, int uniqueID, bool alternative) {
    const uint32_t id = uint32_t(uniqueID);
    uint8_t text[9]{};
    const String lower = LowerCase(String(name.substr(0, 9)));
    std::transform(lower.begin(), lower.end(), text, [](wchar_t c) { return uint8_t(c); });
    // Id 0x41424344 with "Reverb" gives Data1 0x56535441, Data2 0x4243, Data3 0x4472, and "everb"
    // plus three zeros in Data4. Characters after the ninth have no influence.
    GUID result{0x56535400u | id >> 24, uint16_t(id >> 8), uint16_t((id & 0xFF) << 8 | text[0]), {}};
    if (alternative) result.Data1 ^= ('T' ^ 'E') << 8;
    std::copy_n(text + 1, 8, result.Data4);
    return result;
}

const GUID& TPluginFileInfo::GetClassID() {
    // The result stays in the record, so changing Name or UniqueID later doesn't renew it.
    if (HasFormatOwnIds(Format) && UniqueID && ClassID == GUID{} && !Name.empty())
        ClassID = MakeOwnClassID(Name, UniqueID, false);
    return ClassID;
}
