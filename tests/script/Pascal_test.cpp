#include "ScriptRunner.h"

struct Pascal : ScriptRunner {};

TEST_F(Pascal, PascalDoesWhatItsUsersKnow) {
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
  var j: string;
  begin j := 'hides the other'; sum := sum + v * k; end;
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

TEST_F(Pascal, PascalKnowsWithAndVariablesThatHoldRoutines) {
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
         "7% ä  |  2.3 FF\n3: 'Format' has too few values"},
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
