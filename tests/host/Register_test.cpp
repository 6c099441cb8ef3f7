// The program that registers the companion libraries, among those of other products.
#include <gtest/gtest.h>
#include <windows.h>

#include <filesystem>
#include <fstream>

#include "core/CvLibrary.h"
#include "core/FileTools.h"

namespace fs = std::filesystem;

namespace {

// A folder to install into, and two that other products may have made.
struct Register : testing::Test {
    const fs::path Root = fs::path(GetTempFolder()) / NewGUIDString();
    const fs::path Own = Root / L"Product/Shared", Machines = Root / L"Machine", Users = Root / L"User";
    std::string Said;

    Register() {
        const fs::path built = fs::path(ParamStr(0)).parent_path();
        fs::create_directories(Machines);
        fs::create_directories(Users);
        const String names = SHARED_FILES;
        for (size_t start = 0, end; start < names.size(); start = end + 1) {
            end = std::min(names.find(L'|', start), names.size());
            const String name = names.substr(start, end - start);
            fs::create_directories((Own / name).parent_path());
            fs::copy_file(built / name, Own / name);
        }
        fs::copy_file(built / L"Register.exe", Root / L"Product/Register.exe");
    }
    ~Register() override {
        Set(HKEY_CURRENT_USER, {});
        Set(HKEY_LOCAL_MACHINE, {});
        std::error_code ignored;
        fs::remove_all(Root, ignored);
    }

    static void Set(HKEY root, const fs::path& folder) {
        HKEY key;
        const REGSAM view = root == HKEY_LOCAL_MACHINE ? KEY_WOW64_32KEY : 0;
        ASSERT_EQ(RegCreateKeyExW(root, L"Software\\Corvane\\Shared\\Paths", 0, nullptr, 0, KEY_WRITE | view, nullptr,
                                  &key, nullptr),
                  ERROR_SUCCESS);
        const String value = folder.native();
        if (value.empty())
            RegDeleteValueW(key, L"Shared DLLs");
        else
            RegSetValueExW(key, L"Shared DLLs", 0, REG_SZ, reinterpret_cast<const BYTE*>(value.c_str()),
                           DWORD((value.size() + 1) * sizeof(wchar_t)));
        RegCloseKey(key);
    }
    static void AddOthersLibrary(const fs::path& folder) { std::ofstream(folder / L"Others_x64.dll") << "x"; }
    static fs::path Known() { return fs::path(GetSharedDllFolder()).parent_path(); }

    // What it writes is in Said.
    bool Run(const wchar_t* program = L"Register.exe", const String& arguments = {}) {
        const fs::path log = Root / NewGUIDString();  // the console's process may hold the last one
        SECURITY_ATTRIBUTES inherited{sizeof inherited, nullptr, TRUE};
        STARTUPINFOW start{};
        start.cb = sizeof start;
        start.dwFlags = STARTF_USESTDHANDLES;
        // Nobody presses Enter.
        start.hStdInput = CreateFileW(L"NUL", GENERIC_READ, 0, &inherited, OPEN_EXISTING, 0, nullptr);
        start.hStdOutput =
            CreateFileW(log.c_str(), GENERIC_WRITE, FILE_SHARE_READ, &inherited, CREATE_ALWAYS, 0, nullptr);
        start.hStdError = start.hStdOutput;
        String line = L"\"" + (Root / L"Product" / program).make_preferred().native() + L"\" " + arguments;
        PROCESS_INFORMATION process;
        DWORD code = 99;
        if (CreateProcessW(nullptr, line.data(), nullptr, nullptr, TRUE, CREATE_NO_WINDOW, nullptr, nullptr, &start,
                           &process)) {
            if (WaitForSingleObject(process.hProcess, 60000) != WAIT_OBJECT_0) TerminateProcess(process.hProcess, 98);
            GetExitCodeProcess(process.hProcess, &code);
            CloseHandle(process.hThread);
            CloseHandle(process.hProcess);
        }
        CloseHandle(start.hStdOutput);
        CloseHandle(start.hStdInput);
        std::ifstream file(log);
        Said.assign(std::istreambuf_iterator<char>(file), {});
        return code == 0;
    }
};

TEST_F(Register, NamesWhatIsMissingOrDamaged) {
    EXPECT_TRUE(Run()) << Said;
    EXPECT_EQ(Known(), Own);
    Set(HKEY_CURRENT_USER, {});
    const fs::path fonts = Own / L"Glintory_x64.dll";
    const auto size = fs::file_size(fonts);
    fs::resize_file(fonts, size / 2);
    EXPECT_FALSE(Run());
    EXPECT_NE(Said.find("Glintory_x64.dll\" is damaged"), std::string::npos) << Said;
    fs::resize_file(fonts, size);  // as long as it was, but half of it is empty
    EXPECT_FALSE(Run());
    fs::remove(fonts);
    EXPECT_FALSE(Run());
    EXPECT_NE(Said.find("Glintory_x64.dll\" is missing"), std::string::npos) << Said;
    EXPECT_EQ(Known(), fs::path());
}

// A host that loads the plug-in before anyone ran it.
TEST_F(Register, IsNamedByThePlugInThatNeedsIt) {
    const fs::path built = fs::path(ParamStr(0)).parent_path();
    for (const wchar_t* file : {L"Halvorin_x64.dll", L"render.exe", L"demo.wav"})
        fs::copy_file(built / file, Root / L"Product" / file);
    const String sound = L"\"" + (Root / L"Product/demo.wav").native() + L"\" ";
    EXPECT_FALSE(Run(L"render.exe", sound + sound));
    EXPECT_NE(Said.find("Register.exe"), std::string::npos) << "another message may wait for its answer. " << Said;
}

TEST_F(Register, AUsersSettingHidesNoOtherProducts) {
    AddOthersLibrary(Machines);
    Set(HKEY_LOCAL_MACHINE, Machines);
    for (const fs::path& setting : {Root / L"gone", Users}) {
        Set(HKEY_CURRENT_USER, setting);
        EXPECT_TRUE(Run()) << Said;
        EXPECT_EQ(Known(), Machines);
        EXPECT_TRUE(fs::exists(Machines / L"Kelvara_x64.dll"));
    }
    std::ofstream(Users / L"Users_x64.dll") << "x";  // neither folder's libraries get lost
    Set(HKEY_CURRENT_USER, Users);
    EXPECT_TRUE(Run()) << Said;
    EXPECT_EQ(Known(), Machines);
    EXPECT_TRUE(fs::exists(Machines / L"Users_x64.dll"));
    fs::remove(Machines / L"Others_x64.dll");
    fs::remove(Machines / L"Users_x64.dll");
    Set(HKEY_CURRENT_USER, Users);
    EXPECT_TRUE(Run()) << Said;
    EXPECT_EQ(Known(), Users);
    EXPECT_TRUE(fs::exists(Users / L"Kelvara_x64.dll"));
}

// All its functions have the older names.
TEST_F(Register, AnOlderSignalLibraryOfOthersStays) {
    AddOthersLibrary(Machines);
    Set(HKEY_LOCAL_MACHINE, Machines);
    const fs::path theirs = Machines / L"Kelvara_x64.dll";
    fs::copy_file(fs::path(ParamStr(0)).parent_path() / L"old_kelvara.dll", theirs);
    const auto size = fs::file_size(theirs);
    EXPECT_TRUE(Run()) << Said;
    EXPECT_EQ(fs::file_size(theirs), size);
}

}  // namespace
