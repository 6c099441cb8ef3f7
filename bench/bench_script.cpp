// Simple loops of scripts: a multiplication for each element of an array, the same through a host object, and a text
// that grows. bench_script.lua does the first and the last one in Lua.
#include <chrono>
#include <cstdio>

#include "script/Script.h"

struct Frames {
    std::vector<float> Data = std::vector<float>(10000000, 0.5f);
    float Get(int i, int) { return size_t(i) < Data.size() ? Data[size_t(i)] : 0; }
    void Set(int i, int, float value) {
        if (size_t(i) < Data.size()) Data[size_t(i)] = value;
    }
};

static std::chrono::steady_clock::time_point Started;
static void Start() {
    Started = std::chrono::steady_clock::now();
}

int main() {
    using script::Language, script::Native;
    const struct {
        const char* name;
        Language language;
        double count;
        const char* source;
    } loops[] = {
        {"array, Pascal", Language::Pascal, 1e7,
         "var a: array of double; i: integer; begin SetLength(a, 10000000); Start; "
         "for i := 0 to 9999999 do a[i] := a[i] * 0.5; end."},
        {"array, JavaScript", Language::JavaScript, 1e7,
         "var a = new Array(10000000); a.fill(1); Start(); for (var i = 0; i < 10000000; i++) a[i] = a[i] * 0.5;"},
        {"sample, Pascal", Language::Pascal, 1e7,
         "var i: integer; begin Start; for i := 0 to 9999999 do "
         "Sample.SetSampleAt(i, 0, Sample.GetSampleAt(i, 0) * 0.5); end."},
        {"text, Pascal", Language::Pascal, 1e6,
         "var i: integer; s: string; begin Start; for i := 1 to 1000000 do begin s := s + IntToStr(i); "
         "if Length(s) > 1000 then s := ''; end; end."}};
    Frames frames;
    Frames* address = &frames;
    for (const auto& loop : loops) {
        TScriptCompiler compiler;
        TScriptProgram program;
        const int type = compiler.RegisterClassType(0, "TSample");
        compiler.RegisterHeader(type, "function GetSampleAt(Position, Channel: integer): single;",
                                Native<&Frames::Get>());
        compiler.RegisterHeader(type, "procedure SetSampleAt(Position, Channel: integer; Value: single);",
                                Native<&Frames::Set>());
        compiler.RegisterHeader(0, "procedure Start;", Native<&Start>());
        compiler.RegisterVariable(0, "Sample", type, &address);
        compiler.AddModule("1", loop.language);
        compiler.AddCode("1", loop.source);
        if (!compiler.Compile(program)) return 1;
        program.Run();
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - Started).count();
        printf("%-20s %6.3f s  %6.1f million loops/s\n", loop.name, seconds, loop.count / seconds / 1e6);
    }
}
