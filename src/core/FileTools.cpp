#include "core/FileTools.h"

#include <windows.h>

#include <rpc.h>
#include <shellapi.h>
#include <shlobj.h>

#include <algorithm>
#include <memory>

#include "core/AllTools.h"
#include "core/x32x64.h"

// ---- Existence, size, deletion

// Asks something of a drive that may be empty, for which the system would open a dialog.
template <class Question>
static bool AskQuietly(Question question) {
    DWORD oldMode = 0;
    SetThreadErrorMode(SEM_FAILCRITICALERRORS, &oldMode);
    const bool answer = question();
    SetThreadErrorMode(oldMode, nullptr);
    return answer;
}

bool FileExistsQuiet(const String& fileName) {
    return AskQuietly([&] { return FileExists(fileName); });
}

int64_t GetFileSizeOf(const String& fileName) {
    try {
        return TFileStream(fileName, fmOpenRead | fmShareDenyNone).GetSize();
    } catch (const Exception&) {
        return 0;
    }
}

TFileMark::TFileMark(const String& fileName) : FileName(ExpandFileName(fileName)) {
    WIN32_FILE_ATTRIBUTE_DATA data{};
    const bool isThere =
        AskQuietly([&] { return GetFileAttributesExW(FileName.c_str(), GetFileExInfoStandard, &data) != 0; });
    if (!isThere || data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) return;
    Size = int64_t(data.nFileSizeHigh) << 32 | data.nFileSizeLow;
    Time = uint64_t(data.ftLastWriteTime.dwHighDateTime) << 32 | data.ftLastWriteTime.dwLowDateTime;
}

bool TFileMark::HasChanged() const {
    if (Size < 0) return false;
    const TFileMark now(FileName);
    return now.Size != Size || now.Time != Time;
}

// Without the short names ("MUSICI~1") that the folder for temporary files is often told with.
static String LongPath(const String& path) {
    String result(GetLongPathNameW(path.c_str(), nullptr, 0), L'\0');
    result.resize(GetLongPathNameW(path.c_str(), result.data(), DWORD(result.size())));
    return result.empty() ? path : result;
}

bool TFileMark::IsTemporary() const {
    const String folder = LongPath(GetTempFolder());
    return SameText(LongPath(FileName).substr(0, folder.size()), folder);
}

bool IsRealFolderName(std::wstring_view name) {
    return name != L"." && name != L"..";
}

bool DeleteToRecycleBin(const String& fileName) {
    const String names = ExpandFileName(fileName) + L'\0';  // a list that ends with an empty name
    SHFILEOPSTRUCTW operation = {};
    operation.wFunc = FO_DELETE;
    operation.pFrom = names.c_str();
    operation.fFlags = FOF_SILENT | FOF_NOCONFIRMATION | FOF_ALLOWUNDO | FOF_NOERRORUI;
    return SHFileOperationW(&operation) == 0 && !operation.fAnyOperationsAborted;
}

bool ForceFolders(const String& path) {
    return DirectoryExists(path) ||
           (SHCreateDirectoryExW(nullptr, ExpandFileName(path).c_str(), nullptr), DirectoryExists(path));
}

// ---- Names

// "take_3" is "take" and 3, "take_" is "take" and 0; any other name counts as the first.
struct TNumberedName {
    String Base;
    int64_t Number = 1;

    explicit TNumberedName(const String& name) : Base(name) {
        const size_t digits = name.find_last_not_of(L"0123456789") + 1;
        if (digits == 0 || name[digits - 1] != L'_') return;
        const int64_t number = digits == name.size() ? 0 : StrToInt64Def(name.substr(digits), INT64_MAX);
        if (number == INT64_MAX) return;  // too long for a number: a part of the name
        Base.resize(digits - 1);
        Number = number;
    }
    String Next() { return Base + L"_" + IntToStr(++Number); }
};

String NextNumberedName(const String& name) {
    return TNumberedName(name).Next();
}

String MakeUniqueFileName(const String& fileName) {
    const String extension = ExtractFileExt(fileName);
    String unique = fileName;
    for (TNumberedName name(ChangeFileExt(fileName, L"")); FileExistsQuiet(unique);) unique = name.Next() + extension;
    return unique;
}

String SanitizeFileName(const String& name) {
    wchar_t buffer[MAX_PATH];
    *std::copy_n(name.begin(), std::min<size_t>(name.size(), MAX_PATH - 1), buffer) = L'\0';
    PathCleanupSpec(nullptr, buffer);
    String clean = buffer;
    static const String devices[] = {L"CON",  L"PRN",  L"AUX",  L"NUL",  L"COM1", L"COM2", L"COM3", L"COM4",
                                     L"COM5", L"COM6", L"COM7", L"COM8", L"COM9", L"LPT1", L"LPT2", L"LPT3",
                                     L"LPT4", L"LPT5", L"LPT6", L"LPT7", L"LPT8", L"LPT9"};
    if (IndexOfText(UpperCase(clean), devices) >= 0) clean = L"Forbidden filename";
    constexpr size_t longest = 130;
    if (clean.size() > longest) clean.resize(longest - IS_HIGH_SURROGATE(clean[longest - 1]));  // no half characters
    return clean;
}

String NewGUIDString() {
    UUID id;
    UuidCreate(&id);
    wchar_t text[39];
    StringFromGUID2(id, text, 39);
    return text;
}

// ---- Folders

String GetTempFolder() {
    wchar_t path[MAX_PATH + 1];
    const DWORD length = GetTempPathW(MAX_PATH + 1, path);
    return length > 0 && length <= MAX_PATH ? String(path, length) : L"c:\\Temp\\";
}

String GetSpecialFolder(int csidl) {
    wchar_t path[MAX_PATH];
    if (SHGetFolderPathW(nullptr, csidl, nullptr, 0, path) != S_OK) return {};
    String folder = path;
    AddTrailingBackslash(folder);
    return folder;
}

String GetShellFolder(int csidl) {
    const String folder = GetSpecialFolder(csidl);
    return folder.empty() ? GetTempFolder() : folder;
}

String GetMyDocumentsFolder() {
    return GetSpecialFolder(CSIDL_PERSONAL);
}
String GetAppDataFolder() {
    return GetSpecialFolder(CSIDL_APPDATA);
}
String GetCommonAppDataFolder() {
    return GetSpecialFolder(CSIDL_COMMON_APPDATA);
}

// ---- Searches

// Links between folders can lead round in circles.
constexpr int DeepestFolder = 40;

// Calls Found(entry) for what the folder holds, without "." and "..", until that returns False.
template <class Found>
static void ForEachEntry(const String& folder, const Found& found) {
    WIN32_FIND_DATAW entry;
    const HANDLE search = FindFirstFileW((folder + L"*.*").c_str(), &entry);
    if (search == INVALID_HANDLE_VALUE) return;
    const std::unique_ptr<void, decltype(&FindClose)> closer(search, FindClose);
    do {
        if (IsRealFolderName(entry.cFileName) && !found(entry)) return;
    } while (FindNextFileW(search, &entry));
}

static bool IsFolder(const WIN32_FIND_DATAW& entry) {
    return entry.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY;
}

static int64_t LeadingNumber(const String& text) {  // -1 when the text doesn't begin with one
    int64_t number = -1;
    for (size_t i = 0; i < std::min<size_t>(9, text.size()) && text[i] >= L'0' && text[i] <= L'9'; ++i)
        number = std::max<int64_t>(0, number) * 10 + (text[i] - L'0');
    return number;
}

int CompareLeadingNumberText(const TStringList& list, int i, int j) {
    if (i == j) return 0;
    const int64_t a = LeadingNumber(list[i]), b = LeadingNumber(list[j]);
    return a >= 0 && b >= 0 ? (a > b) - (a < b) : CompareText(list[i], list[j]);
}

namespace {
struct TFolderScan {
    std::span<const String> Extensions;
    TStringList& List;
    const uint8_t Options;

    bool Matches(const String& name) const {
        return Extensions.empty() || IndexOfText(AnsiUpperCase(ExtractFileExt(name)), Extensions) >= 0;
    }

    bool ScanFolderRecursive(const String& folder, const String& prefix, int depth) {
        const DWORD unwanted = FILE_ATTRIBUTE_SYSTEM | (Options & ffHiddenFiles ? 0 : FILE_ATTRIBUTE_HIDDEN);
        TStringList files, folders;
        bool any = false;
        ForEachEntry(folder, [&](const WIN32_FIND_DATAW& entry) {
            const String name = entry.cFileName;
            if (entry.dwFileAttributes & unwanted) return true;
            if (IsFolder(entry)) {
                if (Options & ffSubFolders) folders.Add(name + L"\\");
            } else if (Matches(name)) {
                any = true;
                files.Add(Options & ffWithoutExtension ? ChangeFileExt(name, L"") : name);
            }
            return !(any && (Options & ffOnlyAsk));
        });
        if (any && (Options & ffOnlyAsk)) return true;

        folders.CustomSort(CompareLeadingNumberText);
        for (int i = 0; i < folders.Count() && depth < DeepestFolder; ++i) {
            any |= ScanFolderRecursive(folder + folders[i], prefix + folders[i], depth + 1);
            if (any && (Options & ffOnlyAsk)) return true;
        }
        files.CustomSort(CompareLeadingNumberText);
        for (int i = 0; i < files.Count(); ++i) List.Add((Options & ffRelativeNames ? prefix : folder) + files[i]);
        return any;
    }
};

struct TFileSearch {
    const String& FileName;
    const std::function<bool()>& Callback;
    const TImageFilter Filter;
    bool Aborted = false;

    bool IsWanted(const String& file) const {
        return FileExistsQuiet(file) &&
               (Filter == TImageFilter::Any || IsImage64Bit(file) == (Filter == TImageFilter::Only64Bit));
    }

    String Visit(const String& folder, int depth) {
        if (Callback && Callback()) Aborted = true;
        if (IsWanted(folder + FileName)) return folder + FileName;
        String found;
        ForEachEntry(folder, [&](const WIN32_FIND_DATAW& entry) {
            if (Aborted) return false;
            if (IsFolder(entry) && depth < DeepestFolder) found = Visit(folder + entry.cFileName + L"\\", depth + 1);
            return found.empty();
        });
        return found;
    }
};
}  // namespace

bool FindFiles(const String& folder, std::span<const String> extensions, TStringList& list, uint8_t options) {
    if (folder.empty()) return false;
    String start = folder;
    AddTrailingBackslash(start);
    return TFolderScan{extensions, list, options}.ScanFolderRecursive(start, {}, 0);
}

String FindFileInFolders(const String& fileName, const String& folder, const std::function<bool()>& callback,
                         TImageFilter filter) {
    String start = folder;
    AddTrailingBackslash(start);
    return TFileSearch{fileName, callback, filter}.Visit(start, 0);
}
