// What people bring along from old and new Pascal, and from other languages.
#include "ScriptRunner.h"

// Feeds Run with short sources written in the habits of several Pascal dialects. The first test
// compares the whole output of sources that must work; the second compares the start of the
// message for sources with a typical slip. In both, a failure shows the source concerned, because
// the cases share one loop.
struct PascalHabits : ScriptRunner {};

// In the case with old objects, assignment copies: b := a followed by b.x := 2 leaves a.x at 1. A
// 'var' parameter keeps the real type, so Move(c) raises x to 4 and runs U.Draw, which prints 4
// and u. After a := c, the variable a is still a T and prints just 4. Dispose(d, Done) runs the
// destructor before New(d, Init(6)) makes the next object.
TEST_F(PascalHabits, OldAndNewStylesWork) {
    // Typed constants live on between calls: Calls is 1, then 2, so N becomes 5 + 1 + 2 = 8. Small
    // types wrap: 250 + 10 gives 4 in a byte and 100 + 100 gives -56 in a shortint. A loop over
    // ['b', 'a'] with a char runs in the order of the set, a before b, while texts come in the
    // order written. Insert and Delete count from 0 in arrays and from 1 in strings, and positions
    // beyond an array's end are cut to it.
    const struct {
        const char *source, *printed;
    } cases[] = {
        // Without "begin", and with the names of units.
        {"uses Math; var x: integer; x := System.Length('abc'); Print(Math.Max(x, 2));", "3\n"},
        // The function's own name is its result.
        {"type r = record x, y: integer; end; function F(n: integer): r; begin F.x := n; with F do y := x + 1; end;"
         "begin Print(F(3).x + F(3).y); end.",
         "7\n"},
        // Constants with a type keep what they are given.
        {"const N: integer = 5; procedure P; const Calls: integer = 0; T: array[0..1] of string = ('a', 'b');\n"
         "procedure Q; begin Inc(Calls); end; begin Q; N := N + Calls; Print(T[Calls mod 2]); end;"
         "begin P; P; Print(N); end.",
         "b\na\n8\n"},
        {"var l: longword; n: int64; i: integer; begin l := 4294967246; Print(l shr 1); n := l * 4; i := n; Print(i); "
         "end.",
         "2147483623\n17179868984\n"},
        // The objects of old Pascal.
        {"type P = ^T; T = object x: integer; constructor Init(n: integer); procedure Draw; virtual; destructor Done; "
         "virtual; end; Q = ^U; U = object(T) y: string; procedure Draw; virtual; end;"
         "constructor T.Init(n: integer); begin x := n; end; procedure T.Draw; begin Print(x); end;"
         "destructor T.Done; begin Print('done'); end; procedure U.Draw; begin y := 'u'; inherited Draw; Print(y); end;"
         "var a, b: T; c: U; d: P; procedure Move(var o: T); begin o.x := o.x + 1; o.Draw; end;"
         "begin a.Init(1); b := a; b.x := 2; a.Draw; b.Draw; c.Init(3); Move(c); a := c; a.Draw;"
         "d := New(Q, Init(5)); d^.Draw; Dispose(d, Done); New(d, Init(6)); d^.Draw; end.",
         "1\n2\n4\nu\n4\n5\nu\ndone\n6\n"},
        {"var b: byte; w: word; s: shortint; c: cardinal; f: array[1..3] of boolean; begin b := 250; Inc(b, 10);"
         "w := 0; Dec(w); s := 100; s := s + 100; c := not c; FillChar(f, SizeOf(f), true);"
         "if f[3] then Print(Format('%d %d %d %d', [b, w, s, c])); end.",
         "4 65535 -56 4294967295\n"},
        {"var s: string; n: integer; a: TArray<string>; begin s := ' aXbXXc '; a := s.Trim.ToUpper.Split(['XX', 'X']);"
         "Print(Length(a)); Print(a[1] + s.Substring(1, 2) + s.IndexOf('b').ToString + s.Replace('X', '').Length"
         ".ToString); s := ''; Print(s.IsEmpty); Print(s.Length); end.",
         "3\nBaX35\ntrue\n0\n"},
        {"var a, b: integer; begin RandSeed := 7; a := Random(1000); RandSeed := 7; Print(Random(1000) - a);"
         "DivMod(17, 5, a, b); Print(a * 10 + b);"
         "Print(CharInSet('b', ['a'..'c'])); end.",
         "0\n32\ntrue\n"},
        {"var s: string; c: char; begin for s in ['stop', 'play'] do Print(s); for c in ['b', 'a'] do Print(c);"
         "for var x in [2.5, 1] do Print(x); if MatchStr(s, ['play']) then Print(1); end.",
         "stop\nplay\na\nb\n2.5\n1\n1\n"},
        {"type c = (red, blue); var e: c; begin e := c.blue; if e in [c.blue] then Print(Ord(c.blue)); end.", "1\n"},
        {"var a: array of string; s: string; begin a := ['b', 'c']; a := a + ['d']; Insert('a', a, 0); Delete(a, 1, 1);"
         "for s in a do Print(s); Delete(a, 0, 99); a := a + a; Insert('z', a, 5); Print(Length(a)); s := 'xyz';"
         "Delete(s, 1, 1); Insert('-', s, 2); Print(s); end.",
         "a\nc\nd\n1\ny-z\n"},
        // The second variable of a host's routine may be a value.
        {"var x: integer; begin if Editor.GetSelection(x, 5) then Print(x); end.", "10\n"},
    };
    for (const auto& one : cases) EXPECT_EQ(Run(Language::Pascal, one.source), one.printed) << one.source;
    // The Pascal case above shows that the first variable receives 10, so a sum of 30 means that
    // the second received 20.
    EXPECT_EQ(Run(Language::JavaScript, "var a, b; Editor.GetSelection(a, b); Print(a + b);"), "30\n");
}

TEST_F(PascalHabits, SlipsAreToldWithTheirRemedy) {
    const struct {
        const char *source, *error;
    } cases[] = {
        {"var x: integer\nbegin\nend.", "1: ';' is missing at the end of this line"},
        {"begin\n Print(1)\n Print(2);\nend.", "2: ';' is missing at the end of this line"},
        {"begin\n if 1 = 1 then Print(1);\n else Print(2);\nend.", "3: There must be no ';' in front of 'else'"},
        {"var x: integer;\nbegin\n if x > 1 and x < 5 then x := 1;\nend.", "3: Comparisons need brackets"},
        {"var x: double;\nbegin\n x := 1,5;\nend.", "3: Numbers are written with a point: 1.5"},
        {"var x: integer;\nbegin\n x += 1;\nend.", "3: 'x += 1' is written 'x := x + 1' in Pascal"},
        {"var x: integer;\nbegin\n if x == 1 then x := 2;\nend.", "3: '==' is written '=' in Pascal"},
        {"procedure P;\nbegin\nend.\nbegin\n P;\nend.", "3: 'end.' ends the whole script"},
        {"function F(x: integer): integer;\nbegin\n return x;\nend;\nbegin\nend.",
         "3: A function gives back its value"},
        {"function F(x: integer);\nbegin\nend;\nbegin\nend.", "1: A function needs the type of its result"},
        {"var s: string;\nbegin\n if s in ['play', 'stop'] then s := '';\nend.", "3: A set holds only single letters"},
        {"begin\n if 1 = 1\n Print(1);\nend.", "2: 'then' is missing at the end of this line"},
        {"var x: integer;\nbegin\n x : = 1;\nend.", "3: ':=' is written without a blank"},
        {"begin\n Print(Lenght('a'));\nend.", "2: 'lenght' is unknown; is 'length' meant?"},
        {"begin\n UperCase('a');\nend.", "2: 'upercase' is unknown; is 'uppercase' meant?"},
        {"begin\n Editor.GetSampelAt(1, 0);\nend.", "2: 'TSample' has no 'getsampelat'; is 'getsampleat' meant?"},
        {"begin\n WriteLn('a');\nend.", "2: 'writeln' is unknown; 'ShowMessage' shows a text"},
    };
    for (const auto& one : cases) {
        const std::string result = Run(Language::Pascal, one.source);
        // Some texts here are just the opening of a sentence, so the rest of the message can be
        // reworded without touching the table.
        EXPECT_TRUE(result.starts_with(one.error)) << one.source << "\n" << result;
    }
}
