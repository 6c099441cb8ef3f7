// Simple loops of scripts: a multiplication for each frame of a sample, the same for each element of an array, and a
// text that grows. bench_script.lua does the last two in Lua.
#include <chrono>
#include <cstdio>

#include "tools/scripts/ScriptSample.h"
#include "tools/scripts/ScriptTool.h"

// Runs short scripts in three languages and prints how many million loops a second each reaches. A
// script does its preparations, then calls Start, which stores the time here; the clock is read
// again when Run returns. Compiling and, say, the filling of an array therefore stay out of the
// figure. The first script that fails to compile or run ends the program with 1.
static std::chrono::steady_clock::time_point Started;

int main() {
    const struct {
        const char* name;
        // Has to agree with the number of loops in the text of the script, since the speed is
        // worked out from it: 1e7 loops in 0.5 s print 20.0.
        double count;
        const wchar_t* source;
    } loops[] = {{"sample, Pascal", 1e7,
                  L"var i: integer; begin Start; for i := 0 to 9999999 do "
                  L"EditorSample.SetSampleAt(i, 0, EditorSample.GetSampleAt(i, 0) * 0.5); end."},
                 {"sample, JavaScript", 1e7,
                  L"script x language javascript; Start(); for (let i = 0; i < 10000000; i++) "
                  L"EditorSample.SetSampleAt(i, 0, EditorSample.GetSampleAt(i, 0) * 0.5);"},
                 {"sample, Basic", 1e7,
                  L"script x language basic;\nDim i As Integer\nStart\nFor i = 0 To 9999999\n"
                  L"EditorSample.SetSampleAt i, 0, EditorSample.GetSampleAt(i, 0) * 0.5\nNext"},
                 {"new markers, Pascal", 2e4,
                  L"var i: integer; begin Start; for i := 1 to 20000 do EditorSample.AddRegion('a', i * 100); end."},
                 {"array, Pascal", 1e7,
                  L"var a: array of double; i: integer; begin SetLength(a, 10000000); Start; "
                  L"for i := 0 to 9999999 do a[i] := a[i] * 0.5; end."},
                 {"array, JavaScript", 1e7,
                  L"script x language javascript; var a = new Array(10000000); a.fill(1); Start(); "
                  L"for (var i = 0; i < 10000000; i++) a[i] = a[i] * 0.5;"},
                 {"text, Pascal", 1e6,
                  L"var i: integer; s: string; begin Start; for i := 1 to 1000000 do begin s := s + IntToStr(i); "
                  L"if Length(s) > 1000 then s := ''; end; end."}};
    // As many frames as the scripts go through, 0 to 9999999. All scripts share them, so the
    // changes of one are there for the next.
    TWAVSample frames(1, sfFloat32, 10000000, true);
    scripting::TSample sample(frames);
    // EditorSample is bound to the address of this pointer, not to the object itself, so the
    // pointer has to live as long as the scripts run.
    scripting::TSample* address = &sample;
    for (const auto& loop : loops) {
        TScriptManager manager;
        // Registered before compiling, as the scripts call Start by name. The manager is new for
        // each script and carries nothing over.
        manager.Compiler.RegisterHeader(0, "procedure Start;",
                                        script::Native<[] { Started = std::chrono::steady_clock::now(); }>());
        if (!scripting::CompileEditorScript(manager, loop.source)) {
            printf("%s: %s\n", loop.name, manager.Compiler.GetErrorMessage(0).c_str());
            return 1;
        }
        // The name can be looked up only after compiling, and has to be bound before the script
        // runs.
        manager.Program.SetAddress(manager.FindName("EditorSample"), &address);
        if (!manager.Run(L"bench")) return 1;
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - Started).count();
        printf("%-20s %6.3f s  %6.1f million loops/s\n", loop.name, seconds, loop.count / seconds / 1e6);
    }
}
