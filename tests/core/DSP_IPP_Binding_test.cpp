// What happens when the signal library, or a part of it, isn't there.
#include <gtest/gtest.h>
#include <windows.h>

#include <algorithm>
#include <fstream>
#include <vector>

#include "core/FileTools.h"
#include "support/SharedFolder.h"

namespace {

// Collects the debug output of this process: a text to the debugger begins its way as an exception.
class DebugOutput {
public:
    // The handler is registered before this body runs, so clearing here also drops what arrived in
    // between. The list is static because the handler gets no pointer to the object; one collector
    // at a time may exist.
    DebugOutput() { lines.clear(); }
    ~DebugOutput() { RemoveVectoredExceptionHandler(handler); }
    static int Count(const std::string& text) { return int(std::count(lines.begin(), lines.end(), text)); }
    static int Count() { return int(lines.size()); }

private:
    static LONG CALLBACK Collect(EXCEPTION_POINTERS* info) {
        constexpr DWORD narrow = 0x40010006;  // a wide text that nobody takes comes again as this
        const EXCEPTION_RECORD& record = *info->ExceptionRecord;
        // For this exception the second parameter is the address of the text, valid during the
        // call, so it is copied.
        if (record.ExceptionCode == narrow)
            lines.push_back(reinterpret_cast<const char*>(record.ExceptionInformation[1]));
        // The output is only observed; other handlers still get it.
        return EXCEPTION_CONTINUE_SEARCH;
    }
    static inline std::vector<std::string> lines;
    void* const handler = AddVectoredExceptionHandler(1, Collect);
};

}  // namespace

TEST(Binding, MissingNamesAreReportedAndSafeToCall) {
    const SharedFolder folder(SharedFolder::Beside(L"incomplete"));
    const DebugOutput output;
    EXPECT_FALSE(BindIppFunctions());
    EXPECT_EQ(output.Count("IPP function not found: ippsAdd_32f"), 1);
    EXPECT_EQ(output.Count("IPP function not found: ippsAddC_32f_I"), 0);
    EXPECT_EQ(output.Count("IPP function not found: ippsMulC_32f_I"), 0) << "there under its old name";

    // The outcome of the first attempt is kept, so a second one must add no line.
    const int reported = output.Count();
    EXPECT_FALSE(BindIppFunctions()) << "bound once, never again";
    EXPECT_EQ(output.Count(), reported);

    float x = 2;
    EXPECT_EQ(ippsAddC_32f_I(1, &x, 1), ippStsNoErr);
    EXPECT_EQ(ippsMulC_32f_I(2, &x, 1), ippStsNoErr);
    // (2 + 1) * 2 shows that both bound functions really ran.
    EXPECT_EQ(x, 6);
    // A missing function answers with an error and leaves x alone. Three calls make one report.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(ippsAdd_32f(&x, &x, &x, 1), ippStsErr);
    EXPECT_EQ(output.Count("IPP function not bound: ippsAdd_32f"), 1);
    EXPECT_EQ(ippMalloc(100), nullptr);
    EXPECT_EQ(x, 6);
}

TEST(Binding, AMissingLibraryIsTriedAgain) {
    const String folder = GetTempFolder() + L"halvorin-no-library\\";
    ForceFolders(folder);
    const String file = folder + L"Kelvara_x64.dll";
    // The stream closes with this statement, so the file is complete when loading is tried and can
    // be deleted later.
    std::ofstream(file.c_str()) << "not a library";
    const SharedFolder shared(folder);
    EXPECT_FALSE(BindIppFunctions());
    EXPECT_FALSE(BindIppFunctions());
    EXPECT_EQ(GetIppLibraryHandle(), nullptr);
    float x = 2;
    // x must stay 2 here, or the sum at the end wouldn't be 3.
    EXPECT_EQ(ippsAddC_32f_I(1, &x, 1), ippStsErr);

    DeleteFileW(file.c_str());
    RemoveDirectoryW(folder.c_str());
    // The earlier failures aren't remembered: once the broken file is gone, the same call
    // succeeds.
    EXPECT_TRUE(BindIppFunctions()) << "found beside the program";
    EXPECT_EQ(ippsAddC_32f_I(1, &x, 1), ippStsNoErr);
    EXPECT_EQ(x, 3);
}
