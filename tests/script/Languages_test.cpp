/*
 * Runs short Pascal, JavaScript and Basic scripts and compares the text they print, or the error
 * they end in, with an expected string. Each test sets the state a script depends on, hands the
 * source to Run, and gets back one string in which an error appears as its line number, a colon
 * and the message. Units, Polls and Editor keep their values from one Run to the next within a
 * test, so they have to be set before the Run that relies on them. Compile serves the cases where
 * only acceptance or the compiler's error list matters. The last test compares nothing: it feeds
 * randomly damaged sources to Run and passes if the process gets through them.
 */
#include <clocale>
#include <random>

#include "ScriptRunner.h"

// Adds nothing to ScriptRunner. TEST_F uses the name of the fixture as the name of the suite, so
// this type groups the tests below under their own name.
struct Languages : ScriptRunner {};

// Covers calls across languages. Apart from plain calls it checks two things that mixing makes
// hard: a conversion that runs script code in the middle of an assignment, and arguments that
// Basic changes in place while the other languages don't.
TEST_F(Languages, AUnitMayBeInAnotherLanguage) {
    // The index is one less than the number in the name: Units[1] is what a script imports as
    // Unit2, and Units[2] is Unit3.
    Units[1] = "function Half(x) { return x / 2; }";
    Units[2] = "Imports Unit2\nFunction Quarter(x As Double) As Double\nQuarter = Half(x) / 2\nEnd Function";
    // The Pascal script calls a JavaScript function directly and through a Basic one: Half(5) is
    // 2.5, and Quarter(5) halves that again to 1.25. Unit2 is reached both from the main script
    // and from Unit3, which must not count as a circle.
    EXPECT_EQ(Run(Language::Pascal, "uses Unit2, Unit3; begin Print(Half(5)); Print(Quarter(5)); end."), "2.5\n1.25\n");
    Units[1] = "using Unit3;";
    EXPECT_FALSE(Compile(Language::Pascal, "uses Unit2; begin end."));  // they use each other
    EXPECT_EQ(Run(Language::Pascal, "\nuses Nowhere;"), "2: The unit 'nowhere' isn't found");
    // Name is a Pascal string, so assigning a JavaScript object to it calls that object's
    // toString. Here toString frees the very object whose field is being written. The target must
    // therefore be checked after the conversion; a check made only before it would let the write
    // go to a freed object.
    Units[0] =
        "type TThing = class Name: string; end; function NewThing: TThing; begin Result := TThing.Create; end;"
        "procedure Drop(t: TThing); begin t.Free; end;";
    EXPECT_EQ(Run(Language::JavaScript, "import Unit1; const t = NewThing();\nt.Name = {toString() { Drop(t); }};"),
              "2: This object has been freed already");
    // The same trap with an array: index 1 is valid for the two elements when the assignment
    // begins, but toString shortens the array to none before the value is stored. The bounds have
    // to be tested against the length after the conversion, and the script must end with the index
    // error instead of writing past the end.
    Units[0] =
        "var a: array of string; function List: variant; begin SetLength(a, 2); Result := a; end;"
        "procedure Shorten; begin SetLength(a, 0); end;";
    EXPECT_EQ(
        Run(Language::JavaScript, "import Unit1; const l = List();\nl[1] = {toString() { Shorten(); return 'x'; }};"),
        "2: The index 1 is outside the array");
    // Basic hands over variables; the others keep theirs.
    Units[2] = "Function Half(x)\nx = x / 2 : Half = x\nEnd Function\nSub Main\nPrint \"not here\"\nEnd Sub";
    // Half assigns to its parameter, and Basic passes x itself: the call returns 4 and leaves x at
    // 4, so 4 & 4 gives "44". Had x kept its 8, the result would be "48". The unit's Sub Main must
    // not run on import, or its text would be printed too.
    EXPECT_EQ(Run(Language::Basic, "Imports Unit3\nx = 8\nPrint Half(x) & x"), "44\n");
    // JavaScript hands over only the value, both in a direct call and through the function stored
    // in f: 4 + 4 + 8 is 16. If x were changed, the sum would be 4 + 2 + 2. The call also finds
    // Half under its lower-case spelling.
    EXPECT_EQ(Run(Language::JavaScript, "import Unit3; let x = 8; const f = half; Print(half(x) + f(x) + x);"), "16\n");
}

// Any module of the process may set its locale, for all of them.
TEST_F(Languages, NumbersHaveAPointAlsoInAGermanProcess) {
    // The destructor sets the "C" locale again however the test is left, including the early
    // return of a failed ASSERT. Without it the decimal comma would stay for the tests that
    // follow, as setlocale acts on the whole process.
    struct TGerman {
        TGerman() { setlocale(LC_ALL, "German"); }
        ~TGerman() { setlocale(LC_ALL, "C"); }
    } const german;
    // Proves that the locale really took effect. Where "German" is unknown, setlocale changes
    // nothing and the expectations below would pass without testing anything; the ASSERT stops the
    // test instead.
    char text[8];
    snprintf(text, sizeof text, "%.1f", 1.5);
    ASSERT_STREQ(text, "1,5");
    // Goes through both directions, text to number and number to text, because each could pick up
    // the comma by itself. In FloatToStrF the 4 is the number of significant digits: 2.5 / 3
    // becomes 0.8333.
    EXPECT_EQ(Run(Language::Pascal, R"(var x: double; i: integer;
begin
  x := StrToFloat('2.5'); Print(x); Print(FloatToStr(x / 1e20)); Print(FloatToStr(x * 1e20));
  Print(Format('%.2f %g %e %n', [x, x, x, x])); Print(FloatToStrF(x / 3, ffGeneral, 4, 0));
  Val('-1.5', x, i); Print(x);
end.)"),
              "2.5\n2.5E-20\n2.5E20\n2.50 2.5 2.50000000000000E+000 2.50\n0.8333\n-1.5\n");
    // Also covers the ends of the range: 1.5e999 and 0.01e400 are too large for a double and
    // become Infinity, 1.5e-999 is too small and becomes 0, and a lone "+" is no number.
    // parseFloat ignores the trailing x, where Number would give NaN. The last line expects the
    // two UTF-8 bytes of the character, C3 and BC.
    EXPECT_EQ(Run(Language::JavaScript, R"(Print(Number("2.5") + 1); Print(0.1 + "|" + (2.5).toFixed(2));
Print([Number("1.5e999"), parseFloat("-1.5e999x"), 1.5e-999, Number("0.01e400"), Number("+")].join());
Print(encodeURIComponent("\u00FC"));)"),
              "3.5\n0.1|2.50\nInfinity,-Infinity,0,Infinity,NaN\n%C3%BC\n");
    // Val stops at the first character that doesn't belong to the number, so " dB" is dropped. The
    // double nearest to 2.675 lies slightly below it, and printf with two decimals would give
    // 2.67; Format is expected to round the decimal value the user wrote, to 2.68.
    EXPECT_EQ(Run(Language::Basic, R"(Print Val("2.5") + 1
Print Val("+1.5 dB") & "|" & CDbl("2.5") & "|" & Format(2.675, "0.00") & "|" & 0.1)"),
              "3.5\n1.5|2.5|2.68|0.1\n");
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
        {Language::Basic, "If 1 = 1 Then\nPrint 1\n", "1: 'End If' is missing"},
        {Language::Basic, "Print 1\nPrint 1 +", "2: A value is expected"},
        {Language::Basic, "x = 0\nPrint 1 / x", "2: Division by zero"},
    };
    // Polls is set anew for each case, so a run doesn't depend on what the one before left there.
    // The table holds endless loops that must end with "stopped", one of them with a try around
    // its body: a script must not be able to catch the stop and carry on.
    for (const auto& one : cases) {
        Polls = 50;
        const std::string result = Run(one.language, one.source);
        EXPECT_TRUE(result.starts_with(one.error)) << one.source << "\n" << result;
    }
    // Builds a sum of 100001 ones. Code that calls itself once per operator could exhaust the
    // stack on such input, so each compiler has to refuse it with an ordinary error.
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
    // The undamaged sources pack many features closely together, so that a small cut or copy is
    // likely to hit declarations, object lifetimes, references or error handling. Adding or
    // changing one shifts the random choices of the runs after it, and a failure seen earlier may
    // then no longer show up under the same run number.
    const struct {
        Language language;
        std::string text;
    } sources[] = {
        {Language::Pascal,
         "type g = function(n: integer): string; r = record a: integer; b: array[0..3] of string; h: g; end;\n"
         "var x: array of r; i: integer; s: set of byte; function e(n: integer): string; begin Result := 'e'; end;\n"
         "function f(var q: r; n: integer): string; begin if n > 0 then Result := f(q, n - 1) + q.b[n mod 4]; end;\n"
         "begin SetLength(x, 5); for i := 0 to 4 do begin x[i].b[i mod 4] := 'a' + IntToStr(i); try Print(f(x[i], i)); "
         "except on E: Exception do Print(E.Message); end; end; with x[1], Editor do begin h := e; b[2] := h(a) + "
         "e(Length); end; s := [1..5]; if 3 in s then Editor.Length := 5; end."},
        {Language::Pascal,
         "type p = ^q; q = record a: integer; n: p; t: string; end; c = class; m = procedure(x: c) of object;\n"
         "b = class f: string; g: array[0..2] of q; h: m; constructor Create(s: string); destructor Destroy; override; "
         "procedure v(x: c); virtual; function w: b; property z: string read f write f; end; c = class(b) k: c; d: "
         "double; "
         "procedure v(x: c); override; procedure v2(var s: string); function i(n: integer): q; property j[n: integer]: "
         "q "
         "read i; default; end; e = class(Exception) o: c; end;\n"
         "constructor b.Create(s: string); begin f := s; end; destructor b.Destroy; begin f := ''; inherited; end;\n"
         "procedure b.v(x: c); begin Print(f); if x <> nil then x.k := nil; end; function b.w: b; begin Result := "
         "Self; end;\n"
         "procedure c.v(x: c); begin inherited v(x); inherited; z := z + 'a'; g[1].t := z; d := 1.5; end;\n"
         "procedure c.v2(var s: string); begin s := s + f; end; function c.i(n: integer): q; begin Result := g[n]; "
         "end;\n"
         "var x: b; y: c; r: q; s: p; l: array of b; n: integer; t: string; label 5;\n"
         "begin x := b.Create('x'); y := c.Create('y'); y.k := y; x.h := y.v; x.h(y); y.v2(t); y.v2(y.f); New(s); "
         "s^.n := @r; s.n^.t := 'q'; r := y[1]; y.g[2] := s^; y.g[2].n := s; Print(y[1].t + s.n.t + (x.w as b).z); "
         "SetLength(l, 3); l[0] := x; l[1] := y; 5: for n := 0 to 2 do try l[n].v(y.k); if l[n] is c then "
         "c(l[n]).v2(t); "
         "l[n].Free; l[n].z := 'f'; except on u: e do u.o.v(y); on u: Exception do Print(u.Message); end; "
         "if Length(t) < 9 then begin t := t + '12345'; goto 5; end; raise e.Create('last'); end."},
        {Language::Pascal,
         "type rf = reference to function(n: integer): integer; pv = function(var n: integer): string; k = (a, b, c); "
         "v = record x, y: double; z: array[k] of "
         "string; class function m(q: double): v; static; "
         "function s(o: v): v; constructor n(q: double); end;\n"
         "t = class class var g: integer; const h = 3; function i(var j: array of integer): integer; virtual; "
         "constructor Create; virtual; class function cf(n: integer): string; virtual; end; u = class(t) constructor "
         "Create; override; class function cf(n: integer): string; override; function i(var j: array of "
         "integer): integer; override; end;\n"
         "l = class of t; w = interface function i(var j: array of integer): integer; end;\n"
         "class function v.m(q: double): v; begin Result.x := q; Result.z[b] := 'b'; end; constructor v.n(q: double); "
         "begin y := q; Self.z[c] := 'c'; end;\n"
         "function v.s(o: v): v; begin Result := v.m(x + o.y); o.z := z; Result.z[a] := o.z[b]; end;\n"
         "class function t.cf(n: integer): string; begin Result := IntToStr(n); end; class function u.cf(n: integer): "
         "string; begin Result := inherited cf(n) + 'u'; end; constructor t.Create; begin Inc(g); end; constructor "
         "u.Create; begin inherited; g := g + h; end;\n"
         "function t.i(var j: array of integer): integer; begin for var o := 0 to High(j) do begin Inc(j[o], o); "
         "Result := Result + j[o]; end; end;\n"
         "function u.i(var j: array of integer): integer; begin Result := inherited i(j) * 2; end;\n"
         "const d: array[0..1] of l = (t, u); e: v = (x: 1; y: 2);\n"
         "function iv(var n: integer): string; begin n := n + 1; Result := 'i'; end; function mk(n: integer): rf; "
         "begin Result := function(m: integer): integer begin n := n + m; Result := n; "
         "end; end; var f: l; o: t; p, q: v; r: array[2..5] of integer; y: k; sk: set of "
         "k; aa: "
         "array of v; x: w;\n"
         "pw: pv; pn: integer; begin pw := iv; Print(pw(pn) + pw(pn)); Print(mk(3)(4)); for f in d do begin o := "
         "f.Create; Print(o.i(r) + r[3]); x := o; Print(o.cf(1) + f.cf(2) + u.cf(3)); Print(x.ClassName); "
         "if o.ClassType = "
         "u then Print(o.InheritsFrom(t)); end;\n"
         "p := v.n(3); q := p.s(e).s(v.m(1)); Print(q.z[a] + p.z[c] + Format('%5.1f %s', [q.x, 'r'])); SetLength(aa, "
         "3); aa[1] := q; aa[2] := aa[1].s(p); for q in aa do Print(q.z[b]);\n"
         "sk := [a..b]; for y in sk do Print(Ord(y)); for y in k do if y in sk then Exclude(sk, y);\n"
         "end.\n"},
        {Language::Pascal,
         "type p = ^t; t = object a: string; n: p; constructor i(s: string); procedure d(var o: t); virtual; "
         "destructor "
         "e; virtual; end; q = ^u; u = object(t) x: array[0..2] of string; r: q; procedure d(var o: t); virtual; end;\n"
         "constructor t.i(s: string); begin a := s; end; procedure t.d(var o: t); begin o.a := o.a + a; Print(a); end; "
         "destructor t.e; begin a := ''; end;\n"
         "procedure u.d(var o: t); begin x[1] := a; inherited d(o); if o.n <> nil then o.n^.d(Self); Print(x[1]); "
         "end;\n"
         "var v: t; w: u; l: array[0..1] of p; k: q; m: t; begin v.i('v'); w.i('w'); w.d(v); v := w; m := v; New(k, "
         "i('k')); l[0] := New(q, i('l')); l[1] := k; l[0]^.n := k; k^.n := New(p, i('n')); l[1]^ := l[0]^; "
         "l[0]^.d(w); "
         "l[1]^.d(l[0]^); k^.r := k; w := k^; w.r^.d(w); Dispose(l[0], e); v.d(m); end."},
        {Language::Pascal,
         "type r = record s: string; end; var a: array of r; b: array of string; c: array of array of string; x: r; i: "
         "integer; begin x.s := 'x'; b := ['p', 'q'] ; b := b + ['r'] + b; Insert(x, a, 0); a := a + [x] + a; "
         "Delete(a, "
         "1, 1); Insert(b, c, 9); c := c + [b]; c[0][1] := 'z'; Insert(c[1][0], c[0], 1); for i := 0 to High(c[0]) do "
         "Print(c[0][i] + a[i mod 2].s); Delete(c, i, 1); for x in a do Print(x.s); end."},
        {Language::Pascal,
         "uses Math; type r = record s: string; b: byte; f: array[1..4] of boolean; end;\n"
         "const g: array[0..1] of string = ('x', 'y'); h: string = 'h'; function v(n: integer): r; const c: integer = "
         "0; "
         "t: array of string = ('a', 'b', 'c'); o: r = (s: 's'; b: 300); procedure w(q: string); begin Inc(c); h := h "
         "+ "
         "q + t[c mod 3]; end; begin w(t[0]); v.s := h + o.s; v.b := n * 200; o.s := v.s; FillChar(v.f, 4, true); with "
         "v "
         "do s := s.ToUpper.Replace('A', 'bb') + b.ToString; t := v.s.Split(['B', 'b']); end;\n"
         "var i: byte; c: char; l: array['a'..'c'] of char; begin i := 250; repeat Inc(i); Print(v(i).s.Substring(2, "
         "i).Length); until i < 9; FillChar(l, 3, 'x'); for c in l do Print(g[Math.Min(1, i)] + c + h.PadLeft(i)); "
         "Editor.GetSelection(i, 7 + i); if CharInSet(l['b'], ['a'..c]) then Print(i.ToString); end."},
        {Language::JavaScript,
         "var a = [3, 1, 2], o = {x: a, f: function(y) { return y + a.length; }}; a.sort((p, q) => p - q);\n"
         "for (var i = 0; i < 9; i++) { try { o.f(i); a[i % 4] = o; } catch (e) { a.push(e.message); } }\n"
         "for (let k of a) { const t = `${k}-${`${a}`}`; let f = () => t + k; Print(f()); }\n"
         "var t = new TSample(); t.SetSampleAt(1, 0, 0.5); t.Free(); Print(a.slice(1).join('-') + t);"},
        {Language::JavaScript,
         "class A { #p = 1; static n = 0; f = () => this.#p; constructor(x, ...r) { this.x = x; this.r = r; A.n++; }\n"
         "get v() { return this.x; } set v(q) { this.x = q; } m(k) { return [this.v, ...this.r, k, arguments.length]; "
         "} }\n"
         "class B extends A { constructor(...a) { super(...a, 5); } m(k) { return super.m(k).concat(super.v); } }\n"
         "function F(n) { this.n = n; } F.prototype.g = function () { return this?.n ?? F.call({}, 1); };\n"
         "out: for (let i = 0; i < 3; i++) for (const [k, {v = i}] of [[1, {}], ['s', {v: 2}]]) { const b = new B(k, "
         "v);\n"
         "let {x, r: [h, ...t], ...o} = b; [x, h] = [h, x]; b.v ||= t; delete o.f; if (i > 1) continue out;\n"
         "try { Print(b.m(() => k + x) + new F(i).g() + b.f() + o.g?.z[1]); } catch ({message}) { Print(message); } }"},
        {Language::JavaScript,
         "let a = [3, 1, 2], o = {x: a}, m = new Map([[a, 1], ['k', o]]), f = new Float32Array(5), s = new "
         "Set('abc');\n"
         "m.forEach((v, k) => { try { m.set(v, k.splice(1, 2, f)); } catch (e) { s.add(e); } }); o.toString = () => "
         "a.pop();\n"
         "Print('a1b2'.replace(/(\\d)(?<n>b)?/g, (x, d) => [d].map(Number)) + Object.keys({m, f, o}));\n"
         "f.set([1, 2], 3); Print([...m.keys(), ...f].sort() + Object.entries(o).flat(9) + f[4]);\n"
         "Array.from({length: 3}, (x, i) => s.has(i) ? a.concat(o) : [o, i]).sort((p, q) => p < q ? 1 : a.push(q));\n"
         "console.log(o, m, Object.assign({a: [1, {}]}, a), 'x y'.split(/ /).reduceRight((p, q) => p "
         "+ q));"},
        {Language::Basic,
         "Dim a(5) As String\nFor i = 0 To 5 Step 2\na(i) = Str(i) & Mid(\"abc\", i, 1)\nNext\nDo\nn = n + 1\n"
         "If n > 3 Then Exit Do\nLoop\nDim t As New TSample\nSelect Case n\nCase 1 To 9: Print a(0) & t.Length\nEnd "
         "Select\nt.Free\nOn Error Resume Next\na(9) = Err.Number\nPrint Err.Description"},
        {Language::Basic,
         "Type P\nx As Integer\nn As String\nv(2) As Double\nEnd Type\nStructure Q\nDim p As P, b\nFunction S(k)\n"
         "S = p.n & k & b\nEnd Function\nEnd Structure\nClass C\nPrivate a() As String, i\nSub New(n)\nReDim a(1 To "
         "n)\n"
         "End Sub\nDefault Property Item(k As Integer) As String\nGet\nReturn a(k)\nEnd Get\nSet(v As String)\na(k) = "
         "v\n"
         "End Set\nEnd Property\nOverridable Function F(x)\nx = x & a(1)\nF = x\nEnd Function\nEnd Class\nClass D : "
         "Inherits C\nSub New\nMyBase.New(3)\nEnd Sub\nOverrides Function F(x)\nF = MyBase.F(x) & 1\nEnd Function\nEnd "
         "Class\nDim o As C = New D, q(2) As Q, m(1 To 2, 3) As P, t, u\no(1) = \"a\" : t = \"b\" : Print o.F(t) & t\n"
         "With m(2, 1)\n.n = \"c\" : .v(1) = 2\nEnd With\nq(1).p = m(2, 1) : q(0) = q(1) : u = q : Print q(0).S(1) & "
         "u(1).S(2)\nReDim Preserve m(1 To 2, 5)\nPrint m(2, 1).n & UBound(m, 2)"},
        {Language::Basic,
         "Sub S(a(), Optional ByRef n = 2, ParamArray r())\nStatic k As String\nOn Error GoTo h\nFor Each e In r\nk = "
         "k & e : "
         "a(n) = k\nFor i = 1 To 2 : n = n + i \\ (e - 1) : Next\nNext\nExit Sub\nh: Print Err.Description & k\nFor j "
         "= 1 To "
         "3 : k = k & UCase(j) : Next\nIf Len(k) < 20 Then Resume Next\nIf n < 9 Then n = 9 : Resume\nEnd Sub\nDim "
         "x(4)\n"
         "S x, , 1, \"2\", 3\nS a:=x, n:=1\nDim d As New Dictionary, l As New Collection\nFor Each w In x : d(w) = l : "
         "l.Add d, \"k\" & w : Next\nTry\nl.Remove \"k\" : Exit Try\nCatch e As IndexOutOfRangeException When d.Count "
         "> 1\nPrint e.Message\nEnd Try\nc = x : c(1) = Split(\"a b\") : Print Join(x) & c(1)(0) & Format(c(2), "
         "\"0.0\")"}};
    // A fixed seed makes each execution produce the same damaged texts, so a failure can be
    // repeated. The standard lays down the numbers mt19937 yields, which it doesn't do for its
    // distributions; the plain remainder in pick keeps that property. The limit must not be 0.
    std::mt19937 random(1);
    const auto pick = [&](size_t limit) { return size_t(random() % limit); };
    for (int run = 0; run < 2000; run++) {
        // Takes the sources in turn, so 2000 runs give each of the 12 either 166 or 167 damaged
        // variants.
        const auto& source = sources[size_t(run) % std::size(sources)];
        std::string text = source.text;
        // Makes one to four changes, each applied to the result of the one before.
        for (size_t changes = 1 + pick(4); changes--;) {
            // Both positions lie inside the text, so the string functions below don't throw; a
            // length that reaches past the end is cut off there. Separate declarators are
            // evaluated from left to right, which keeps the order of the random draws fixed.
            const size_t from = pick(text.size()), length = 1 + pick(12), to = pick(text.size());
            // The piece is copied before the text changes. With "abcdef", from 4, length 3 and to
            // 1, part is "ef": erasing leaves "abcd", inserting gives "aefbcdef", and replacing
            // gives "aefef".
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
                    // Keeps the low eight bits, so any byte can appear, including zero and bytes
                    // that break a UTF-8 sequence.
                    text[from] = char(random());
            }
            // The next round would otherwise take a remainder by zero in pick. At most 48
            // characters can go in one run, far fewer than the present sources have, so this
            // matters once a short source is added.
            if (text.empty()) text = " ";
        }
        Polls = 2;
        // The result is dropped on purpose: a damaged text may still run, fail to compile or end
        // with an error, and each of these is fine. What counts is that Run returns.
        Run(source.language, text);
        // Scripts can change the length of Editor, as the first source does with Editor.Length :=
        // 5. Setting it back lets the next run start from the same length whatever this one did.
        Editor.SetLength(100);
    }
}
