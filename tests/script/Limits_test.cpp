// What a script can't do to its host, whatever is written in it.
#include <chrono>
#include <thread>

#include "ScriptRunner.h"

// Runs scripts that go wrong or ask for too much and checks what the host gets back. Run returns
// what the script printed, followed by the line number and text of an error if one stopped it. The
// test for slow steps drives Compiler and Program itself, since it has to register a routine of
// its own and set Polls before the start.
struct Limits : ScriptRunner {};

TEST_F(Limits, OnlyErrorsLeaveTheCompiler) {
    const struct {
        const char *source, *result;
    } cases[] = {
        {"type T = class Create: integer; end; var t1: T; begin t1 := T.Create; t1.Create := 5; Print(t1.Create); end.",
         "5\n"},
        {"type TTone = class procedure Play; end;\nprocedure TTone.Play;\nprocedure TTone.Play; begin end;\nbegin "
         "end;\nbegin end.",
         "3: 'ttone.play' can't be written inside another routine"},
        {"procedure Play;\ntype TTone = class procedure Stop; end;\nbegin end;\nbegin end.",
         "2: A class can't be declared inside a routine"},
    };
    for (const auto& one : cases) {
        const std::string result = Run(Language::Pascal, one.source);
        // Comparing the beginning lets a case leave out the rest of a longer message.
        EXPECT_TRUE(result.starts_with(one.result)) << one.source << "\n" << result;
    }
}

TEST_F(Limits, SlowStepsDontKeepTheHostFromBeingAsked) {
    // Neither loop ends by itself. In the second, 22 doublings make 3 * 2^22 = 12,582,912
    // characters; both texts then get the same 'x', so a comparison finds no early difference.
    const char* const sources[] = {
        "begin while true do Rest; end.",
        // Each comparison takes a millisecond.
        "var s, t: string; n: integer; begin s := 'abc'; for n := 1 to 22 do s := s + s; t := s + 'x'; s := s + 'x';"
        "while true do if s <> t then n := 0; end.",
    };
    for (const char* const source : sources) {
        Compile(Language::Pascal, "");
        // Rest has to be known before the module that calls it is compiled.
        Compiler.RegisterHeader(0, "procedure Rest;",
                                script::Native<[] { std::this_thread::sleep_for(std::chrono::milliseconds(5)); }>());
        Compiler.AddModule("2", Language::Pascal);
        Compiler.AddCode("2", source);
        ASSERT_TRUE(Compiler.Compile(Program)) << Compiler.GetErrorMessage(0);
        Polls = 3;
        const auto start = std::chrono::steady_clock::now();
        try {
            Program.Run();
            // Reached when Run returns without an exception, which would mean that the loop was
            // left.
            ADD_FAILURE() << "it ended by itself";
        } catch (const script::Error& error) {
            EXPECT_STREQ(error.what(), "stopped");
        }
        // Rest sleeps at least 5 ms, so 2000 calls would use up the ten seconds: asking the host
        // after many thousands of steps would be too late.
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
    }
}

TEST_F(Limits, MemoryIsCollectedBeforeItIsRefused) {
    // With 8 bytes for a double, the arrays need 280, 360 and 800 MB. Setting the variable to nil
    // must make the first one collectable before the second is asked for.
    EXPECT_EQ(Run(Language::Pascal, R"(var a: array of double; i: integer;
begin
  SetLength(a, 35000000); for i := 0 to 2 do a[i] := i;
  a := nil; SetLength(a, 45000000); Print(Length(a));
  SetLength(a, 100000000);
end.)"),
              "45000000\n5: The script needs too much memory");
}

TEST_F(Limits, OnlyWhatTheScriptHasMadeIsFreed) {
    const std::pair<Language, const char*> sources[] = {
        {Language::Pascal,
         "var t: TSample; begin Editor.Free; Print(Editor.Length); t := TSample.Create; t.Free;\nt.Length := 1; end."},
        {Language::JavaScript, "Editor.Free(); Print(Editor.Length); var t = new TSample(); t.Free();\nt.Length = 1;"},
        {Language::Basic, "Editor.Free : Print Editor.Length : Dim t As New TSample : t.Free\nt.Length = 1"}};
    for (const auto& [language, source] : sources)
        EXPECT_EQ(Run(language, source), "100\n2: This object has been freed already");
}

TEST_F(Limits, ErrorsInUnitsNameTheUnit) {
    Units[0] = "procedure Help;\nbegin\n  Nothing;\nend;\nend.";
    EXPECT_EQ(Run(Language::Pascal, "uses Tool1;\nbegin Help; end."), "3: 'nothing' is unknown in the unit 'tool1'");
}
