// Register.exe: tells Halvorin where its companion libraries are, in the folder "Shared" beside this program.
//
// The maker's products have one such folder between them. When another one is registered already and holds libraries of
// other products, it stays registered and gets what it lacks of ours. A user's own setting must not hide the machine's
// folder from those products: it goes when that folder has all that the user's had.
#include <windows.h>
// after it
#include <imagehlp.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <vector>

#include "core/CvLibrary.h"
#include "vcl/Classes.h"

namespace fs = std::filesystem;

static void Print(const String& text) {
    const HANDLE out = GetStdHandle(STD_OUTPUT_HANDLE);
    DWORD done;
    if (WriteConsoleW(out, text.data(), DWORD(text.size()), &done, nullptr)) return;
    const std::string utf8 = StringToUtf8(text);  // into a file
    WriteFile(out, utf8.data(), DWORD(utf8.size()), &done, nullptr);
}

// A window that was opened for this program alone would close before anyone has read it.
static void WaitUntilRead() {
    DWORD processes[2];
    if (GetConsoleProcessList(processes, 2) != 1) return;
    Print(L"\r\nPress Enter to close this window.");
    char key;
    DWORD count;
    ReadFile(GetStdHandle(STD_INPUT_HANDLE), &key, 1, &count, nullptr);
}

static fs::path ProgramFolder() {
    String file(32768, L'\0');
    file.resize(GetModuleFileNameW(nullptr, file.data(), DWORD(file.size())));
    return fs::path(file).parent_path();
}

// ---- The user's own setting
constexpr const wchar_t *SettingsKey = L"Software\\Corvane\\Shared\\Paths", *FolderValue = L"Shared DLLs";

static void RegisterFolder(const fs::path& folder) {
    const String value = folder.native();
    const LSTATUS status = RegSetKeyValueW(HKEY_CURRENT_USER, SettingsKey, FolderValue, REG_SZ, value.c_str(),
                                           DWORD((value.size() + 1) * sizeof(wchar_t)));
    if (status != ERROR_SUCCESS) throw EOSError(DWORD(status));
}

static void UseMachinesFolder() {
    const LSTATUS status = RegDeleteKeyValueW(HKEY_CURRENT_USER, SettingsKey, FolderValue);
    if (status != ERROR_SUCCESS && status != ERROR_FILE_NOT_FOUND) throw EOSError(DWORD(status));
}

// ---- Files
static bool IsLibrary(const fs::path& file) {
    return SameText(file.extension().native(), L".dll");
}

static bool IsDamaged(const fs::path& file) {
    if (!IsLibrary(file) && !SameText(file.extension().native(), L".exe")) return fs::file_size(file) == 0;
    DWORD written = 0, computed = 0;
    return MapFileAndCheckSumW(file.c_str(), &written, &computed) != CHECKSUM_SUCCESS ||
           (written && written != computed);  // not everybody's linker writes one
}

// Without one of them the plug-in would lack its text, its sounds or a tool, and nobody would know why.
static void CheckFiles(const fs::path& own) {
    const String names = SHARED_FILES;
    for (size_t start = 0, end; start < names.size(); start = end + 1) {
        end = std::min(names.find(L'|', start), names.size());
        const fs::path file = own / fs::path(names.substr(start, end - start)).make_preferred();
        const bool isThere = fs::exists(file);
        if (isThere && !IsDamaged(file)) continue;
        throw Exception(L"The file \"" + file.native() + (isThere ? L"\" is damaged." : L"\" is missing.") +
                        L" Please extract or copy the whole folder again.");
    }
}

static bool HasOthersLibraries(const fs::path& folder, const fs::path& own) {
    std::error_code missing;
    return std::ranges::any_of(fs::directory_iterator(folder, missing), [&](const fs::directory_entry& file) {
        const fs::path name = file.path().filename();
        return IsLibrary(name) && !fs::exists(own / name);
    });
}

// Older signal libraries have another prefix, which the plug-in accepts.
static std::string NewName(std::string_view name) {
    constexpr std::string_view oldPrefix = "legacy90";
    return std::string(name.starts_with(oldPrefix) ? name.substr(oldPrefix.size()) : name);
}

static std::set<std::string> ExportsOf(const fs::path& file) {
    std::set<std::string> names;
    const HMODULE module = LoadLibraryExW(file.c_str(), nullptr, DONT_RESOLVE_DLL_REFERENCES);
    if (!module) return names;
    const auto* base = reinterpret_cast<const uint8_t*>(module);
    const auto* headers =
        reinterpret_cast<const IMAGE_NT_HEADERS*>(base + reinterpret_cast<const IMAGE_DOS_HEADER*>(base)->e_lfanew);
    const auto& directory = headers->OptionalHeader.DataDirectory[IMAGE_DIRECTORY_ENTRY_EXPORT];
    if (directory.Size) {
        const auto* exports = reinterpret_cast<const IMAGE_EXPORT_DIRECTORY*>(base + directory.VirtualAddress);
        const auto* entries = reinterpret_cast<const DWORD*>(base + exports->AddressOfNames);
        for (DWORD i = 0; i < exports->NumberOfNames; ++i)
            names.insert(NewName(reinterpret_cast<const char*>(base + entries[i])));
    }
    FreeLibrary(module);
    return names;
}

// What is there stays, unless it is an older version of our library: one that offers less.
static bool IsNeeded(const fs::path& ours, const fs::path& theirs) {
    if (!fs::exists(theirs) || IsDamaged(theirs)) return true;
    if (!IsLibrary(ours)) return false;
    const std::set<std::string> offered = ExportsOf(ours), there = ExportsOf(theirs);
    if (std::ranges::includes(there, offered)) return false;
    if (std::ranges::includes(offered, there)) return true;
    throw Exception(L"Other products need another version of \"" + theirs.native() +
                    L"\". \"Register.exe /force\" makes all of them use Halvorin's folder instead.");
}

static void Complete(const fs::path& folder, const fs::path& source) {
    // Listed before anything is copied: one folder may lie in the other.
    const std::vector<fs::directory_entry> files(fs::recursive_directory_iterator(source), {});
    for (const fs::directory_entry& file : files) {
        const fs::path target = folder / fs::relative(file.path(), source);
        if (file.is_directory()) {
            fs::create_directories(target);
        } else if (IsNeeded(file.path(), target)) {
            const fs::path arriving = target.native() + L".new";  // the old one stays until all is there
            fs::copy_file(file.path(), arriving, fs::copy_options::overwrite_existing);
            if (!TFilePatience().Try(
                    [&] { return MoveFileExW(arriving.c_str(), target.c_str(), MOVEFILE_REPLACE_EXISTING); }))
                throw fs::filesystem_error({}, target, std::error_code(int(GetLastError()), std::system_category()));
        }
    }
}

static void Register(bool force) {
    const fs::path own = ProgramFolder() / L"Shared";
    if (!fs::exists(own))
        throw Exception(
            L"The folder \"Shared\" with Halvorin's libraries isn't beside this program. If you have opened it "
            L"inside a ZIP file, please extract the whole file first and start Register.exe there.");
    CheckFiles(own);
    const fs::path users = GetSharedDllFolder(), machines = GetMachineSharedDllFolder();
    const bool isMachines = HasOthersLibraries(machines, own);
    const fs::path& known = isMachines ? machines : users;
    if (force || !HasOthersLibraries(known, own)) {
        RegisterFolder(own);
        return Print(L"Halvorin's libraries are registered in \"" + own.native() + L"\".\r\n");
    }
    try {
        if (isMachines && HasOthersLibraries(users, machines)) Complete(machines, users);
        Complete(known, own);
        if (isMachines) UseMachinesFolder();
    } catch (const fs::filesystem_error&) {
        throw Exception(
            L"Other products keep their libraries in \"" + known.native() +
            L"\", and Halvorin's can't be copied there. Please close all programs that use them, then click "
            L"Register.exe with the right button and choose \"Run as administrator\".");
    }
    Print(L"Halvorin's libraries are in \"" + known.native() + L"\" now, with those of other products.\r\n");
}

int wmain(int count, wchar_t** arguments) {
    int code = 0;
    try {
        Register(count > 1 && SameText(arguments[1], L"/force"));
    } catch (const Exception& error) {
        Print(L"Halvorin isn't registered. " + error.Message() + L"\r\n");
        code = 1;
    } catch (const std::exception& error) {
        Print(L"Halvorin isn't registered. " + Utf8ToString(error.what()) + L"\r\n");
        code = 1;
    }
    WaitUntilRead();
    return code;
}
