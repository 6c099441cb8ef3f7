/*
 * Checks naming, deleting, listing and classifying files on real files in temporary folders.
 * TTestFolder gives a test its own folder and clears it away at the end, and WriteFile fills it.
 * For executables, Headers and PE build small files byte by byte, so that damaged and cut headers
 * can be tried as easily as sound ones. A last test asks for folders of the system itself and only
 * reads.
 */
#include "core/FileTools.h"

#include <gtest/gtest.h>
#include <windows.h>

#include "core/x32x64.h"

static void WriteFile(const String& name, std::string_view text = "x") {
    // The temporary stream closes with the statement, so the file is complete and unlocked when
    // the caller goes on.
    TFileStream(name, fmCreate).WriteBuffer(text.data(), text.size());
}

// A folder of its own for each test, removed afterwards.
struct TTestFolder {
    // Ends with a backslash, so tests can append names directly; Remove relies on it too.
    const String Path = GetTempFolder() + NewGUIDString() + L"\\";
    TTestFolder() { EXPECT_TRUE(ForceFolders(Path)); }
    ~TTestFolder() { Remove(Path); }
    // Works from the inside out, since RemoveDirectoryW refuses a folder that still has entries.
    static void Remove(const String& folder) {
        WIN32_FIND_DATAW entry;
        const HANDLE search = FindFirstFileW((folder + L"*").c_str(), &entry);
        do {
            const String name = folder + entry.cFileName;
            // Leaves out the entries for the folder itself and its parent, into which the
            // recursion would otherwise run. The continue still reaches the loop condition and so
            // fetches the next entry.
            if (!IsRealFolderName(entry.cFileName)) continue;
            if (entry.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY)
                Remove(name + L"\\");
            else
                DeleteFileW(name.c_str());
        } while (FindNextFileW(search, &entry));
        // An open search keeps the folder in use, so it has to end before the removal.
        FindClose(search);
        RemoveDirectoryW(folder.c_str());
    }
};

TEST(FileNames, AreNumberedOn) {
    // Only digits after an underscore count as a number; take3 therefore becomes take3_2. A bare
    // underscore starts at 1. Numbers may pass 32 bits, but one of twenty digits fits no 64-bit
    // integer and is treated as part of the name.
    const struct {
        const wchar_t *Name, *Next;
    } cases[] = {{L"take_3", L"take_4"},
                 {L"take", L"take_2"},
                 {L"take3", L"take3_2"},
                 {L"take_", L"take_1"},
                 {L"", L"_2"},
                 {L"take_4294967296", L"take_4294967297"},
                 {L"take_99999999999999999999", L"take_99999999999999999999_2"}};
    for (const auto& c : cases) EXPECT_EQ(NextNumberedName(c.Name), c.Next);

    const TTestFolder folder;
    // A name that is free comes back unchanged. Once 9 and 10 both exist, the count goes on to 11.
    EXPECT_EQ(MakeUniqueFileName(folder.Path + L"take_9.wav"), folder.Path + L"take_9.wav");
    WriteFile(folder.Path + L"take_9.wav");
    WriteFile(folder.Path + L"take_10.wav");
    EXPECT_EQ(MakeUniqueFileName(folder.Path + L"take_9.wav"), folder.Path + L"take_11.wav");
}

TEST(FileNames, AreMadeSafe) {
    EXPECT_EQ(SanitizeFileName(L"Hall 1"), L"Hall 1");
    // A device name is replaced as a whole, but with an extension it passes.
    EXPECT_EQ(SanitizeFileName(L"nul"), L"Forbidden filename");
    EXPECT_EQ(SanitizeFileName(L"CON.wav"), L"CON.wav");
    EXPECT_EQ(SanitizeFileName(String(200, L'a')).size(), 130u);
    EXPECT_EQ(SanitizeFileName(String(300, L'a')).size(), 130u);
    // The symbol takes two UTF-16 units, the 130th and 131st. A cut at 130 would split the pair,
    // so the whole symbol goes and 129 units remain.
    EXPECT_EQ(SanitizeFileName(String(129, L'a') + L"\U0001F3B5b"), String(129, L'a')) << "half a character";
    EXPECT_EQ(SanitizeFileName(L"a:b/c\\d*?<>|\"e").find_first_of(L":/\\*?<>|\""), String::npos);
    // 32 digits, four hyphens and two braces.
    EXPECT_EQ(NewGUIDString().size(), 38u);
    EXPECT_NE(NewGUIDString(), NewGUIDString());
}

TEST(Files, GoToTheRecycleBin) {
    const TTestFolder folder;
    const String name = folder.Path + L"gone.txt";
    WriteFile(name, "12345");
    EXPECT_EQ(GetFileSizeOf(name), 5);
    EXPECT_TRUE(DeleteToRecycleBin(name));
    EXPECT_FALSE(FileExistsQuiet(name));
    // Nothing is left to delete, so the call fails, and the size of a missing file reads as 0.
    EXPECT_FALSE(DeleteToRecycleBin(name));
    EXPECT_EQ(GetFileSizeOf(name), 0);
}

TEST(FolderSearch, ListsSubFoldersFirstAndNumbersInTheirOrder) {
    const TTestFolder folder;
    for (const wchar_t* name : {L"beta.wav", L"10 Bass.WAV", L"Alpha.wav", L"2 Bass.wav", L"notes.txt", L"hidden.wav"})
        WriteFile(folder.Path + name);
    SetFileAttributesW((folder.Path + L"hidden.wav").c_str(), FILE_ATTRIBUTE_HIDDEN);
    ForceFolders(folder.Path + L"Kits\\Old");
    WriteFile(folder.Path + L"Kits\\Old\\snare.wav");

    const String extensions[] = {L".WAV"};
    TStringList list;
    // With ffOnlyAsk the answer is the return value alone; the list stays empty.
    EXPECT_TRUE(FindFiles(folder.Path, extensions, list, ffOnlyAsk | ffSubFolders));
    EXPECT_EQ(list.Count(), 0);
    EXPECT_TRUE(FindFiles(folder.Path, extensions, list, ffRelativeNames | ffWithoutExtension | ffSubFolders));
    // The subfolder comes first, then 2 before 10 by value and Alpha before beta without regard to
    // case. The extension matches in either case, and the hidden file is left out.
    EXPECT_EQ(list.GetText(), L"Kits\\Old\\snare\r\n2 Bass\r\n10 Bass\r\nAlpha\r\nbeta\r\n");
    list.Clear();
    EXPECT_TRUE(FindFiles(folder.Path, {}, list, 0));
    // Without extensions notes.txt joins the four sounds; without ffSubFolders the snare is
    // missing.
    EXPECT_EQ(list.Count(), 5);
    EXPECT_EQ(list[0], folder.Path + L"2 Bass.wav");
    EXPECT_FALSE(FindFiles({}, {}, list, 0));
}

// ---- Executables

static String OwnProgram() {
    wchar_t name[MAX_PATH];
    GetModuleFileNameW(nullptr, name, MAX_PATH);
    return name;
}

// Builds a DOS header of 64 bytes with the new header straight behind it. newOffset is stored as
// given and may point elsewhere, which is how the damaged cases are made.
static std::string Headers(int newOffset, std::string_view newHeader, int lastPage = 64, int relocation = 64) {
    std::string file(64, '\0');
    const auto put = [&](size_t at, int value) {
        // Lowest byte first, as the format demands, whatever the sign of the value.
        for (size_t i = 0; i < 4; ++i) file[at + i] = char(value >> 8 * i);
    };
    put(0x18, relocation);
    put(0x3C, newOffset);
    // One write fills two 16-bit fields: the letters MZ and, behind them, the size of the last
    // page.
    put(0, 0x5A4D | lastPage << 16);
    return file + std::string(newHeader);
}

// The four-byte signature and the file header of 20 bytes, with the machine at offset 4 and the
// flags at 22. One byte less, as in a case below, and the file counts as DOS.
static std::string PE(int machine, int flags) {
    std::string header(24, '\0');
    header.replace(0, 2, "PE");
    header[4] = char(machine);
    header[5] = char(machine >> 8);
    header[22] = char(flags);
    header[23] = char(flags >> 8);
    return header;
}

TEST(Executables, AreKnownByTheirHeadersHoweverDamaged) {
    using enum TExecutableKind;
    // Kind and Machine come from two functions that needn't agree: the last case has no valid kind
    // because of its relocation offset, yet its machine is still read.
    const struct {
        TExecutableKind Kind;
        int Machine;
        std::string File;
    } cases[] = {
        {PE64Program, 2, Headers(64, PE(0x8664, 0))},
        {PE64Library, 2, Headers(64, PE(0x8664, 0x2000))},
        {PE32Program, 1, Headers(64, PE(0x14C, 0))},
        {PE32Library, 1, Headers(64, PE(0x14C, 0x2000))},
        {DOS, 0, Headers(64, PE(0xAA64, 0))},
        {DOS, 0, Headers(64, PE(0x8664, 0).substr(0, 23))},
        {DOS, 0, Headers(0x7FFFFFFF, PE(0x8664, 0))},
        {DOS, 0, Headers(-1, PE(0x8664, 0))},
        {DOS, 0, Headers(64, "N")},
        {NEProgram, 0, Headers(64, "NE" + std::string(13, '\0'))},
        {NELibrary, 0, Headers(64, "NE" + std::string(11, '\0') + "\x80 ")},
        {LE, 0, Headers(64, "LE")},
        {DOS, 0, Headers(0, "")},
        {None, 0, Headers(0, "").substr(0, 63)},
        {None, 0, Headers(0, "", 65)},
        {None, 2, Headers(64, PE(0x8664, 0), 64, 65)},
    };
    const TTestFolder folder;
    const String name = folder.Path + L"test.exe";
    for (const auto& c : cases) {
        WriteFile(name, c.File);
        // The pointer difference is the index of the case, which names it in the failure message.
        EXPECT_EQ(ClassifyExecutableFile(name), c.Kind) << &c - cases;
        EXPECT_EQ(GetImageMachine(name), c.Machine) << &c - cases;
    }
    EXPECT_EQ(ClassifyExecutableFile(folder.Path + L"none.exe"), None);
    // Held open without sharing, the file can't be read. That is reported as Unreadable, unlike
    // the missing file above, which gives None.
    const TFileStream locked(name, fmOpenReadWrite | fmShareExclusive);
    EXPECT_EQ(ClassifyExecutableFile(name), Unreadable);
}

TEST(Executables, OfTheWantedBitnessAreFoundBelowAFolder) {
    const TTestFolder folder;
    ForceFolders(folder.Path + L"x64");
    WriteFile(folder.Path + L"Fx.dll", Headers(64, PE(0x14C, 0x2000)));
    // Copies the running test program as the 64-bit candidate; its file name says library, but the
    // search goes by bitness.
    ASSERT_TRUE(CopyFileW(OwnProgram().c_str(), (folder.Path + L"x64\\Fx.dll").c_str(), TRUE));
    EXPECT_EQ(ClassifyExecutableFile(OwnProgram()), TExecutableKind::PE64Program);
    EXPECT_EQ(FindFileInFolders(L"Fx.dll", folder.Path, {}, TImageFilter::Any), folder.Path + L"Fx.dll");
    // The 32-bit file of the same name at the top is passed over and the search goes on below.
    EXPECT_EQ(FindFileInFolders(L"Fx.dll", folder.Path, {}, TImageFilter::Only64Bit), folder.Path + L"x64\\Fx.dll");
    // A callback that returns true ends the search, so even the matching file isn't found.
    EXPECT_EQ(FindFileInFolders(
                  L"Fx.dll", folder.Path, [] { return true; }, TImageFilter::Only64Bit),
              L"");
}

TEST(Folders, AreTheSystemsOwn) {
    EXPECT_NE(GetProgramFilesFolder(0x26, true), GetProgramFilesFolder(0x26, false));
    // Asking for the other bitness leads to the folder of another number: 0x26 to that of 0x2A,
    // 0x2B to that of 0x2C.
    EXPECT_EQ(GetProgramFilesFolder(0x26, false), GetSpecialFolder(0x2A));
    EXPECT_EQ(GetProgramFilesFolder(0x2B, false), GetSpecialFolder(0x2C));
    for (const String& folder : {GetMyDocumentsFolder(), GetAppDataFolder(), GetCommonAppDataFolder()})
        EXPECT_TRUE(folder.ends_with(L"\\") && DirectoryExists(folder)) << StringToUtf8(folder);
}
