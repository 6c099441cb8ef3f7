/*
 * Finds the bridge program for a bitness, builds its command line and starts it. The searches go
 * through a fixed order of folders, the shared one first, and give an empty string when no folder
 * has the file.
 */
#include "hosting/BridgeLoader.h"

#include "core/CvLibrary.h"
#include "core/FileTools.h"
#include "vcl/Application.h"

// Never relative to the current folder: that one may be a project's, with anything in it.
String GetBridgeProgram(TBridgeMode mode) {
    if (mode == TBridgeMode::None) return {};
    const String name = mode == TBridgeMode::Bits32 ? L"32bit\\cvbridge.exe" : L"64bit\\cvbridge.exe";
    const String ownFolder = ModuleFolder();
    for (const String& folder : {GetSharedDllFolder(), ownFolder, ownFolder + L"Shared\\"})
        if (!ExtractFilePath(folder).empty() && FileExistsQuiet(folder + name)) return folder + name;
    return {};
}

String FindSharedPlugin(const String& name, const String& bridgeProgram) {
    // Only the file name of the resolved path is kept, so the folders below decide where the
    // plug-in is taken from.
    const String file = ExtractFileName(ResolveSharedDllPath(name, true));
    for (const String& folder : {GetSharedDllFolder(), GetEngineFolder(), ExtractFilePath(bridgeProgram) + L"..\\"})
        if (!ExtractFilePath(folder).empty() && FileExistsQuiet(folder + file)) return folder + file;
    return {};
}

String MakeBridgeCommandLine(const String& bridgeName, bool dpiAware) {
    return L" -wrapper -address \"" + bridgeName + L"\" -processid " + IntToStr(GetCurrentProcessId()) +
           (dpiAware ? L" -dpiaware" : L"");
}

THandle StartBridgeProgram(const String& program, const String& arguments) {
    // CreateProcessW may write into its command line, so this has to be a writable string of its
    // own.
    String line = L"\"" + program + L"\" " + arguments;
    STARTUPINFOW startup{};
    startup.cb = sizeof startup;
    PROCESS_INFORMATION process{};
    // A busy system may fail to start what it can start a moment later.
    for (int attempt = 0; attempt < 2; ++attempt)
        if (CreateProcessW(program.c_str(), line.data(), nullptr, nullptr, false, 0, nullptr, nullptr, &startup,
                           &process)) {
            // The thread handle isn't needed and would leak; the process handle goes to the
            // caller, who owns it.
            CloseHandle(process.hThread);
            return THandle(process.hProcess);
        }
    return {};
}
