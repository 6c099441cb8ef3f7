#pragma once
// Files and folders: quiet tests, safe names and searches. None of these raises for a missing or unreadable file.
#include <functional>
#include <span>

#include "vcl/StringList.h"

// ---- Existence, size, deletion
bool FileExistsQuiet(const String& fileName);  // no system dialog for an empty drive
int64_t GetFileSizeOf(const String& fileName);
bool IsRealFolderName(std::wstring_view name);  // neither "." nor ".."
bool DeleteToRecycleBin(const String& fileName);
bool ForceFolders(const String& path);  // creates the missing parents too; True when the folder is there

// A file as it was when this was made, to tell later whether anybody has deleted or changed it.
class TFileMark {
public:
    TFileMark() = default;  // of no file
    explicit TFileMark(const String& fileName);
    bool IsThere() const { return Size >= 0 && !HasChanged(); }  // with the size and time that it had
    bool HasChanged() const;                                     // it was there, and no longer is as it was
    bool IsTemporary() const;  // in the folder of temporary files or deeper, where anybody may tidy up

private:
    String FileName;
    int64_t Size = -1;  // -1: there was none
    uint64_t Time = 0;
};

// ---- Names
String NextNumberedName(const String& name);        // "take_3" gives "take_4", "take" gives "take_2"
String MakeUniqueFileName(const String& fileName);  // numbered as above until no such file exists
String SanitizeFileName(const String& name);        // what may be a file's name, without its extension
String NewGUIDString();                             // "{...}", 38 characters

// ---- Folders, each ending in "\"
String GetTempFolder();
String GetSpecialFolder(int csidl);  // nothing when the system has none
String GetShellFolder(int csidl);    // the temporary folder instead
String GetMyDocumentsFolder();
String GetAppDataFolder();  // the user's, which follows him to other machines
String GetCommonAppDataFolder();

// ---- Searches
constexpr uint8_t ffRelativeNames = 1, ffWithoutExtension = 2, ffSubFolders = 4, ffOnlyAsk = 8, ffHiddenFiles = 16;

// Adds the files below the folder whose extension (".WAV", in capitals) is listed, or all files without a list.
// True when there was any; with ffOnlyAsk nothing is added. Names are in their natural order: "2 Bass", "10 Bass",
// "Pad".
bool FindFiles(const String& folder, std::span<const String> extensions, TStringList& list, uint8_t options);

// Orders texts that begin with digits by their number, before all others.
int CompareLeadingNumberText(const TStringList& list, int i, int j);

enum class TImageFilter : uint8_t { Any = 0, Only32Bit = 1, Only64Bit = 2 };

// The full path of the first file of that name in the folder or below it, or nothing. The callback runs once per
// folder; when it returns True the search ends.
String FindFileInFolders(const String& fileName, const String& folder, const std::function<bool()>& callback,
                         TImageFilter filter);
