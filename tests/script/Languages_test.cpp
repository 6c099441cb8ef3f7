#include <gtest/gtest.h>

#include <random>

#include "script/Script.h"

using script::Language;

namespace {

std::string Printed;
void Print(script::Slot value) {
    Printed += script::ToText(value) + "\n";
}

struct Tone {
    std::vector<float> Frames = std::vector<float>(100, 0.5f);
    int GetLength() { return int(Frames.size()); }
    void SetLength(int length) { Frames.resize(size_t(std::clamp(length, 0, 100000))); }
    float GetSampleAt(int i, int) { return i >= 0 && i < GetLength() ? Frames[size_t(i)] : 0; }
    void SetSampleAt(int i, int, float value) {
        if (i >= 0 && i < GetLength()) Frames[size_t(i)] = value;
    }
    bool GetSelection(int& from, int& to) {
        from = 10;
        to = 20;
        return true;
    }
    void Fail() { throw std::runtime_error("the disk is full"); }
};

struct Languages : testing::Test {
    TScriptCompiler Compiler;
    TScriptProgram Program;
    Tone Editor;
    Tone* EditorAddress = &Editor;
    std::string Units[3];
    int Polls = 20;

    bool Compile(Language language, const std::string& source) {
        using namespace script;
        Compiler.Reset();
        const int tone = Compiler.RegisterClassType(0, "TSample");
        Compiler.RegisterHeader(tone, "constructor Create;", Native<&Construct<Tone>>());
        Compiler.RegisterHeader(tone, "procedure Free;", Native<&Destroy<Tone>>());
        Compiler.RegisterHeader(tone, "function GetSampleAt(Position, Channel: integer): single;",
                                Native<&Tone::GetSampleAt>());
        Compiler.RegisterHeader(tone, "procedure SetSampleAt(Position, Channel: integer; Value: single = 1);",
                                Native<&Tone::SetSampleAt>());
        Compiler.RegisterHeader(tone, "function GetSelection(var x1, x2: integer): boolean;",
                                Native<&Tone::GetSelection>());
        Compiler.RegisterHeader(tone, "procedure Fail;", Native<&Tone::Fail>());
        Compiler.RegisterProperty(tone, "Length: integer", Native<&Tone::GetLength>(), Native<&Tone::SetLength>());
        Compiler.RegisterHeader(0, "procedure Print(Value: variant);", Native<&::Print>());
        Compiler.RegisterVariable(0, "Editor", tone, &EditorAddress);
        Compiler.OnUsedUnit = [this](const std::string& name, std::string& text, Language& unit) {
            const size_t i = size_t(name.back() - '1');
            if (i >= 3 || Units[i].empty()) return false;
            text = Units[i];
            unit = Language(i);
            return true;
        };
        Program.OnPoll = [this] {
            if (--Polls < 0) throw Error("stopped");
        };
        Compiler.AddModule("1", language);
        Compiler.AddCode("1", source);
        return Compiler.Compile(Program);
    }
    // What the script prints, or its first error as "line: message".
    std::string Run(Language language, const std::string& source) {
        Printed.clear();
        if (!Compile(language, source))
            return std::to_string(Compiler.GetErrorLineNumber(0) + 1) + ": " + Compiler.GetErrorMessage(0);
        try {
            Program.Run();
        } catch (const script::Error& error) {
            return Printed + std::to_string(error.line) + ": " + error.what();
        }
        return Printed;
    }
};

}  // namespace

TEST_F(Languages, PascalDoesWhatItsUsersKnow) {
    EXPECT_EQ(Run(Language::Pascal, R"(program Test;
type
  TPoint = record x, y: integer; name: string; end;
  TColor = (Red, Green, Blue);
const N = 10;
var a: array[1..10] of integer; d: array of double; p, q: TPoint; i, s: integer; t: string; c: TColor; cs: set of char;
function Fact(n: integer): integer;
begin if n <= 1 then Result := 1 else Result := n * Fact(n - 1); end;
procedure Swap(var x, y: integer);
var t: integer;
begin t := x; x := y; y := t; end;
function Outer(k: integer): integer;
var sum, j: integer;
  procedure Add(v: integer);
  begin sum := sum + v * k; end;
begin
  sum := 0;
  for j := 1 to 4 do Add(j);
  Outer := sum;
end;
begin
  for i := 1 to N do a[i] := i * i;
  for i := 10 downto 1 do s := s + a[i];
  Print(IntToStr(s) + ' ' + IntToStr(Fact(10)) + ' ' + IntToStr(Outer(10)));
  i := 3; s := 4; Swap(i, s); Swap(a[1], a[2]);
  Print(IntToStr(i) + IntToStr(s) + IntToStr(a[1]) + IntToStr(a[2]));
  p.x := 5; p.name := 'pt'; q := p; q.x := 6;
  Print(IntToStr(p.x) + q.name + IntToStr(q.x));
  SetLength(d, 5); d[4] := 2.5;
  Print(FloatToStr(d[4] / 2) + ' ' + IntToStr(Length(d)));
  t := 'Hällo'; t[2] := 'e';
  Print(t + Copy(t, 2, 2) + IntToStr(Pos('l', t)) + '''' + #65);
  cs := ['a'..'e', 'x']; Include(cs, 'f');
  if ('f' in cs) and not ('g' in cs) then Print('set');
  c := Blue;
  case c of Red: Print('red'); Green, Blue: begin Print('blue'); end; else Print('?'); end;
  try try i := 0; i := 5 div i; finally Print('last'); end;
  except on E: Exception do Print(E.Message); end;
  Editor.SetSampleAt(3, 0, 0.25);
  if Editor.GetSelection(i, s) then Print(IntToStr(i + s) + FloatToStr(Editor.GetSampleAt(3, 0)));
end.)"),
              "385 3628800 100\n4341\n5pt6\n1.25 5\nHelloel3'A\nset\nblue\nlast\nDivision by zero\n300.25\n");
}

TEST_F(Languages, PascalKnowsWithAndVariablesThatHoldRoutines) {
    const std::string types =
        "type TCurve = function(x: double): double; TNote = procedure; TPoint = record x, y: integer; f: TCurve; end;\n"
        "var p, q: TPoint; x, i: integer; c: TCurve; n: TNote; a: array of TPoint; t: TSample; l: array[0..1] of "
        "TCurve;"
        "function Half(x: double): double; begin Result := x / 2; end; procedure Hello; begin Print('hello'); end;"
        "function Twice(f: TCurve; x: double): double; begin Result := f(f(x)); end;"
        "function Chosen(k: integer): TCurve; begin if k > 0 then Result := Half else Result := @Sqrt; end;"
        "const Few: array of integer = (4, 5); Grid: array[0..1, 0..1] of integer = ((1, 2), (3, 4));"
        "function Sum(const a: array of integer): integer; var i: integer;"
        "begin Result := 0; for i := 0 to High(a) do Inc(Result, a[i]); end;\n";
    const struct {
        const char *source, *printed;
    } cases[] = {
        {"x := 9; with p do begin x := 1; y := x + 1; i := y; end; Print(x); Print(p.x + p.y + i);", "9\n5\n"},
        {"q.y := 7; with p, q do begin x := 3; y := y + 1; end; Print(p.x); Print(q.x); Print(q.y);", "0\n3\n8\n"},
        {"SetLength(a, 2); with a[1] do try x := 4; finally y := x; end; Print(a[1].y);", "4\n"},
        {"t := TSample.Create; with t do begin Length := 5; SetSampleAt(1, 0, 0.5); Print(GetSampleAt(1, 0) + Length); "
         "Free; end;",
         "5.5\n"},
        {"with x do i := 1;", "3: 'with' needs a record or an object"},
        {"c := Half; Print(c(5)); Print(Twice(Half, 8)); Print(Twice(c, 4)); c := Chosen(0); Print(c(9));",
         "2.5\n2\n1\n3\n"},
        {"if not Assigned(n) then n := Hello; n; if @n <> nil then n(); n := nil; if Assigned(n) then n;",
         "hello\nhello\n"},
        {"p.f := Half; l[1] := p.f; Print(p.f(3) + l[1](1)); with p do Print(f(1)); if Assigned(l[0]) then Print(0);",
         "2\n0.5\n"},
        {"Print(Sum([1, 2, i + 3])); Print(Sum([])); Print(Sum(Few)); Print(Grid[1][0]);", "6\n0\n9\n3\n"},
        {"Print(Format('%d%% %-3s|%5.1f %x', [7, 'ä', 2.25, 255])); Print(Format('%d', []));",
         "7% ä  |  2.2 FF\n3: 'Format' has too few values"},
        {"n();", "3: This is no function"},
        {"c := Hello;", "3: 'Hello' has other parameters"},
        {"c := 5;", "3: A routine is expected here"},
        {"c := Half; Print(c(1, 2));", "3: This routine needs 1 value"},
    };
    for (const auto& one : cases) {
        const std::string result = Run(Language::Pascal, types + "begin " + one.source + " end.");
        EXPECT_TRUE(result.starts_with(one.printed)) << one.source << "\n" << result;
    }
}

TEST_F(Languages, JavaScriptDoesWhatItsUsersKnow) {
    EXPECT_EQ(Run(Language::JavaScript, R"(var a = [], s = 0;
for (var i = 1; i <= 10; i++) a.push(i * i);
for (const x of a) s += x;
Print(s + " " + a.length);
function counter() { let c = 0; return function() { c++; return c; }; }
var f = counter(); f(); Print(f())
Print([5, 1, 10, 3].sort((a, b) => a - b).map(x => x * 2).filter(x => x > 2).join(","));
var o = {name: "Ä", list: [1, 2]}; for (var k in o) Print(k + "=" + o[k]);
try { throw new Error("own"); } catch (e) { Print(e.message + e.line); } finally { Print("last"); }
switch (3) { case 1: Print("no"); case 3: Print("three"); case 4: Print("four"); break; default: Print("d"); }
Print("Hello".substring(1, 3) + "1,2".split(",").length + Math.floor(2.7) + (1 / 4) + (3 & 6) + ("1" == 1) + ("1" === 1));
var t = new TSample(); t.Length = 7; Print(t.Length); t.Free();
Print(t.Length);)"),
              "385 10\n2\n6,10,20\nname=Ä\nlist=1,2\nown9\nlast\nthree\nfour\nel220.252truefalse\n7\n"
              "13: This object has been freed already");
}

TEST_F(Languages, VariablesOfJavaScriptBelongToTheirBlocks) {
    const struct {
        const char *source, *printed;
    } cases[] = {
        {"let x = 1; { let x = 2; { const x = 3; Print(x); } Print(x); } Print(x);", "3\n2\n1\n"},
        {"let i = 7; for (let i = 0; i < 2; i++) { let n; Print(n); n = i; } Print(i);", "undefined\nundefined\n7\n"},
        {"let k = 7; for (const k of [1, 2]) Print(k); try { throw 5; } catch (k) { Print(k); } Print(k);",
         "1\n2\n5\n7\n"},
        {"function f(x) { if (x) { let x = 2, g = () => x + 1; Print(g()); } return x; } Print(f(1));", "3\n1\n"},
        {"if (1) { Print(f(3)); function f(n) { return n ? n + f(n - 1) : 0; } }", "6\n"},
        {"let a = 1; switch (a) { case 1: let a = 5; Print(a); } Print(a); { var v = 2; } Print(v);", "5\n1\n2\n"},
        {"let o = {f(x) { return x ?? 'none'; }}; Print(o.f(0)); Print(o.f(null)); Print(o.f());", "0\nnone\nnone\n"},
        {"{ let x = 1; }\nPrint(x);", "2: 'x' is unknown"},
        {"{ const x = 1;\nx = 2; }", "2: 'x' can't be changed"},
        {"let x = 1;\nlet x = 2;", "2: 'x' is declared twice"},
        {"let a = 2; Print(`a = ${a + 1}, ${`in ${{b: a}.b}`}\n\\${a} {}` + '${a}');", "a = 3, in 2\n${a} {}${a}\n"},
        {"Print(`${1}${2}`.length);\nPrint(`${1", "2: '${' has no closing '}'"},
    };
    for (const auto& one : cases) EXPECT_EQ(Run(Language::JavaScript, one.source), one.printed) << one.source;
}

TEST_F(Languages, BasicDoesWhatItsUsersKnow) {
    EXPECT_EQ(Run(Language::Basic, R"(' squares
Dim a(10) As Integer, s As Integer
For i = 1 To 10
  a(i) = i * i : s = s + a(i)
Next i
Print s & " " & Fact(10)
Function Fact(n As Integer) As Integer
  If n <= 1 Then
    Fact = 1
  Else
    Fact = n * Fact(n - 1)
  End If
End Function
Sub Swap(ByRef x As Integer, ByRef y As Integer)
  Dim t As Integer
  t = x : x = y : y = t
End Sub
Swap a(1), a(2)
Print a(1) & a(2)
Select Case s
  Case 1 To 10: Print "small"
  Case 385
    Print "sum"
End Select
Do While s > 380
  s = s - 1
Loop
If s = 380 Then Print "done" Else Print "no"
For x = 1 To 0.5 Step -0.25
  Print x
Next
Try
  Print 5 \ 0
Catch e
  Print e.Message
End Try
Print Mid("hello", 2, 3) & Len("hé") & 7 Mod 4 & 2 ^ 3
Print Editor.Length)"),
              "385 3628800\n41\nsum\ndone\n1\n0.75\n0.5\nDivision by zero\nell238\n100\n");
}

TEST_F(Languages, BasicGoesOnBehindErrorsWhenAsked) {
    const struct {
        const char *source, *printed;
    } cases[] = {
        {"On Error Resume Next\nx = 5 \\ 0\nPrint Err.Number & Err.Description\nErr.Clear\nPrint Err.Number",
         "1Division by zero\n0\n"},
        {"On Error Resume Next\nFor i = 1 To 3\nEditor.Fail\nIf i = 2 Then Exit For\nNext\nPrint i", "2\n"},
        {"On Error Resume Next\nDim a(2) As Integer\na(7) = 1\na(1) = 4\nPrint a(1)\nOn Error GoTo 0\na(7) = 1",
         "4\n7: The index 7"},
        {"Sub S()\nOn Error Resume Next\nEditor.Fail\nPrint Err.Description\nEnd Sub\nS\nEditor.Fail",
         "the disk is full\n7: the disk"},
        {"On Error Resume Next\nDo\nx = 1 \\ 0\nLoop", "4: stopped"},
        {"On Error GoTo Trouble", "1: Only 'On Error Resume Next'"},
    };
    for (const auto& one : cases) {
        Polls = 20;
        const std::string result = Run(Language::Basic, one.source);
        EXPECT_TRUE(result.starts_with(one.printed)) << one.source << "\n" << result;
    }
}

TEST_F(Languages, AUnitMayBeInAnotherLanguage) {
    Units[1] = "function Half(x) { return x / 2; }";
    Units[2] = "Imports Unit2\nFunction Quarter(x As Double) As Double\nQuarter = Half(x) / 2\nEnd Function";
    EXPECT_EQ(Run(Language::Pascal, "uses Unit2, Unit3; begin Print(Half(5)); Print(Quarter(5)); end."), "2.5\n1.25\n");
    Units[1] = "using Unit3;";
    EXPECT_FALSE(Compile(Language::Pascal, "uses Unit2; begin end."));  // they use each other
    EXPECT_EQ(Run(Language::Pascal, "\nuses Nowhere;"), "2: The unit 'nowhere' isn't found");
}

TEST_F(Languages, WrongScriptsAreToldTheirLine) {
    const struct {
        Language language;
        const char *source, *error;
    } cases[] = {
        {Language::Pascal, "var i: integer;\nbegin\n  i := 'a';\nend.", "3: "},
        {Language::Pascal, "begin\n  Print(x);\nend.", "2: 'x' is unknown"},
        {Language::Pascal, "begin\n  Print('a);\nend.", "2: This text has no closing quote"},
        {Language::Pascal, "begin\n  if 1 = 1 Print(1);\nend.", "2: 'then' is missing"},
        {Language::Pascal, "begin\n{ open", "2: This comment never ends"},
        {Language::Pascal, "begin\n  Editor.GetSampleAt(1);\nend.", "2: 'GetSampleAt' needs 2 values"},
        {Language::Pascal, "begin\n  Editor.Foo;\nend.", "2: 'TSample' has no 'foo'"},
        {Language::Pascal, "var a: array[0..3] of integer; i: integer;\nbegin\n i := 4;\n a[i] := 1;\nend.",
         "4: The index 4"},
        {Language::Pascal, "var s: TSample;\nbegin\n s.Length := 1;\nend.", "3: There is no object here"},
        {Language::Pascal, "procedure a;\nbegin\n  a;\nend;\nbegin a; end.", "3: Functions call each other too deeply"},
        {Language::Pascal, "var a: array of double;\nbegin\n SetLength(a, 2000000000);\nend.",
         "3: The script needs too much"},
        {Language::Pascal, "begin\n\n Editor.Fail;\nend.", "3: the disk is full"},
        {Language::Pascal, "begin\n while true do;\nend.", "2: stopped"},
        {Language::JavaScript, "while (true) {\n try { x = 1; } catch (e) {} }", "2: stopped"},
        {Language::JavaScript, "var s = 'a';\nwhile (true) s += s;", "2: "},
        {Language::JavaScript, "var a;\n\na.b();", "3: 'b' is called for nothing"},
        {Language::JavaScript, "if (1) {\nPrint(1);", "2: '}' is missing"},
        {Language::JavaScript, "Print(1);\nnothere(2);", "2: 'nothere' is unknown"},
        {Language::Basic, "If 1 = 1 Then\nPrint 1\n", "3: 'end' is missing"},
        {Language::Basic, "Print 1\nPrint 1 +", "2: A value is expected"},
        {Language::Basic, "x = 0\nPrint 1 / x", "2: Division by zero"},
    };
    for (const auto& one : cases) {
        Polls = 20;
        const std::string result = Run(one.language, one.source);
        EXPECT_TRUE(result.starts_with(one.error)) << one.source << "\n" << result;
    }
    std::string sum = "1";
    for (int i = 0; i < 100000; i++) sum += "+1";
    EXPECT_EQ(Run(Language::Pascal, "begin\nPrint(" + sum + "); end."), "2: This expression is too long");
    EXPECT_EQ(Run(Language::JavaScript, "\nPrint(" + sum + ")"), "2: This expression is too long");
    EXPECT_EQ(Run(Language::Basic, "\nPrint " + sum), "2: This expression is too long");
    EXPECT_FALSE(Compile(Language::Pascal, "begin\nx := 1;\ny := 2;\nend."));
    ASSERT_EQ(Compiler.ErrorCount(), 2);
    EXPECT_EQ(Compiler.GetErrorLineNumber(1), 2);
    EXPECT_EQ(Compiler.GetErrorLine(1), "y := 2;");
}

// Damaged scripts may do anything but harm.
TEST_F(Languages, NoDamagedScriptHarmsTheHost) {
    const std::string sources[] = {
        "type g = function(n: integer): string; r = record a: integer; b: array[0..3] of string; h: g; end;\n"
        "var x: array of r; i: integer; s: set of byte; function e(n: integer): string; begin Result := 'e'; end;\n"
        "function f(var q: r; n: integer): string; begin if n > 0 then Result := f(q, n - 1) + q.b[n mod 4]; end;\n"
        "begin SetLength(x, 5); for i := 0 to 4 do begin x[i].b[i mod 4] := 'a' + IntToStr(i); try Print(f(x[i], i)); "
        "except on E: Exception do Print(E.Message); end; end; with x[1], Editor do begin h := e; b[2] := h(a) + "
        "e(Length); end; s := [1..5]; if 3 in s then Editor.Length := 5; end.",
        "var a = [3, 1, 2], o = {x: a, f: function(y) { return y + a.length; }}; a.sort((p, q) => p - q);\n"
        "for (var i = 0; i < 9; i++) { try { o.f(i); a[i % 4] = o; } catch (e) { a.push(e.message); } }\n"
        "for (let k of a) { const t = `${k}-${`${a}`}`; let f = () => t + k; Print(f()); }\n"
        "var t = new TSample(); t.SetSampleAt(1, 0, 0.5); t.Free(); Print(a.slice(1).join('-') + t);",
        "Dim a(5) As String\nFor i = 0 To 5 Step 2\na(i) = Str(i) & Mid(\"abc\", i, 1)\nNext\nDo\nn = n + 1\n"
        "If n > 3 Then Exit Do\nLoop\nDim t As New TSample\nSelect Case n\nCase 1 To 9: Print a(0) & t.Length\nEnd "
        "Select\nt.Free\nOn Error Resume Next\na(9) = Err.Number\nPrint Err.Description"};
    std::mt19937 random(1);
    const auto pick = [&](size_t limit) { return size_t(random() % limit); };
    for (int run = 0; run < 1500; run++) {
        const size_t language = size_t(run % 3);
        std::string text = sources[language];
        for (size_t changes = 1 + pick(4); changes--;) {
            const size_t from = pick(text.size()), length = 1 + pick(12), to = pick(text.size());
            const std::string part = text.substr(from, length);
            switch (pick(4)) {
                case 0:
                    text.erase(from, length);
                    break;
                case 1:
                    text.insert(to, part);
                    break;
                case 2:
                    text.replace(to, length, part);
                    break;
                default:
                    text[from] = char(random());
            }
            if (text.empty()) text = " ";
        }
        Polls = 2;
        Run(Language(language), text);
        Editor.SetLength(100);
    }
}
