#include "support/Program.h"

#include <windows.h>

#include <cstdio>

#include "formats/SmpLoader.h"

std::vector<String> ReadArguments(const std::function<void(const String& option, const TTakeValue& takeValue)>& take) {
    std::vector<String> others;
    for (int i = 1; i <= ParamCount(); ++i) {
        const String argument = ParamStr(i);
        if (argument.starts_with(L"--"))
            take(argument, [&] {
                if (i == ParamCount()) throw Exception(argument + L" needs a value");
                return ParamStr(++i);
            });
        else
            others.push_back(argument);
    }
    return others;
}

void LoadSound(TWAVSample& sound, const String& file) {
    const TLoadResult result = LoadSampleFile(sound, file);
    if (result != lrOk) throw Exception(LoadFailure(result, L"Can't read " + ExtractFileName(file) + L"."));
    sound.ConvertFormat(2, sfFloat32);
    if (!sound.EnsureInMemory()) throw EOutOfMemory();
}

int RunProgram(std::initializer_list<TUnitTable> units, const std::function<void()>& program) {
    SetProcessDPIAware();  // as the real host: its windows and the plug-in's have the screen's own pixels
    try {
        const TUnitsUser user(units);
        program();
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "run: %s\n", error.what());
        return 1;
    }
}
