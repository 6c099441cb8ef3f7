// What a native Pascal compiler prints for the same programs.
#include "ScriptRunner.h"

// Each test runs one long script that prints the results of many library calls and language
// features, and compares the whole output with one expected text. Variables carry over from one
// statement to the next inside a script, so a statement put in or moved can change the lines that
// follow. A failure shows up as a difference between two long texts; the position of the first
// differing line leads to the call. The last test also checks a refusal by the compiler.
struct PascalLibrary : ScriptRunner {};

TEST_F(PascalLibrary, EnumerationsCountAndNameElements) {
    EXPECT_EQ(Run(Language::Pascal, R"(type
  TColor = (Red, Green, Blue);
  TColors = set of TColor;
  TDay = (Mon = 1, Tue, Wed = 5, Thu);
  TSmall = 1..10;
  TRange = Red..Green;
  TNames = array[TColor] of string;
const
  Names: TNames = ('red', 'green', 'blue');
  Warm: TColors = [Red, Green];
  Table: array[TColor] of integer = (10, 20, 30);
  Origin: record x, y: integer; end = (x: 3; y: 4);
var c: TColor; s: TColors; i: TSmall; n: integer; arr: array[TSmall] of integer; b: array[boolean] of string; ch: array['a'..'e'] of integer; k: char;
begin
  for c := Low(TColor) to High(TColor) do Print(Names[c] + IntToStr(Table[c]));
  for c := Red to Blue do if c in Warm then Print(IntToStr(Ord(c)));
  s := [Red, Blue]; Include(s, Green); Exclude(s, Red);
  for c in s do Print(Names[c]);
  for c in TColor do Print(IntToStr(Ord(c)));
  c := Succ(Red); Print(Names[c]); Print(Names[Pred(c)]); Inc(c); Print(Names[c]);
  Print(IntToStr(Ord(Wed)) + IntToStr(Ord(Thu)));
  c := TColor(1); Print(Names[c]);
  for i := Low(i) to High(i) do arr[i] := i * i;
  n := 0; for i := 1 to 10 do n := n + arr[i]; Print(IntToStr(n));
  Print(IntToStr(Low(TSmall)) + IntToStr(High(TSmall)) + IntToStr(High(arr)));
  b[true] := 'yes'; b[false] := 'no'; Print(b[1 > 2] + b[2 > 1]);
  for k := 'a' to 'e' do ch[k] := Ord(k); Print(IntToStr(ch['c']));
  Print(IntToStr(Origin.x + Origin.y));
  case c of Red..Green: Print('rg'); Blue: Print('b'); end;
  if s = [Green, Blue] then Print('equal'); if s <= [Red..Blue] then Print('sub');
  if not (Red in s) then Print('not in');
  Print(IntToStr(SizeOf(integer)));
end.
)"),
              "red10\ngreen20\nblue30\n0\n1\ngreen\nblue\n0\n1\n2\ngreen\nred\nblue\n56\ngreen\n385\n11010\nnoyes\n99\n"
              "7\nrg\nequal\nsub\nnot in\n4\n");
}

// Positions count from 1, and a count beyond the end is cut: Copy(s, 7, 100) gives World. Val
// reports 0 for success and otherwise the position of the first bad character, so '12x' gives 3
// and an empty text gives 1. Without rfReplaceAll, StringReplace changes the first match and
// leaves the second.
TEST_F(PascalLibrary, TextsAreCutFormattedAndRead) {
    // FloatToStr keeps 15 digits, which is why 0.1 + 0.2 prints as 0.3. The text for %m depends on
    // the currency settings, so it is merely checked not to be empty. Round takes halves to the
    // even neighbour: 2.5, 3.5 and -2.5 give 2, 4 and -2, and with Trunc(-2.7) in third place the
    // line reads 24-2-2. BoolToStr writes True or 0, while Print writes a boolean in small
    // letters. The last line of the script prints nothing for its first test, as s is still 'My'.
    EXPECT_EQ(Run(Language::Pascal, R"(var s, t: string; i, code: integer; d: double; c: char; b: boolean;
begin
  s := 'Hello World';
  Print(UpperCase(s) + LowerCase(s)); Print(IntToStr(Length(s))); Print(Copy(s, 7, 100));
  Print(IntToStr(Pos('World', s))); Delete(s, 1, 6); Print(s); Insert('My ', s, 1); Print(s);
  Print(StringOfChar('x', 5)); Print(Trim('  a b  ') + '|' + TrimLeft('  a ') + '|' + TrimRight(' a  ') + '|');
  Str(42, t); Print(t); Str(3.14159:8:2, t); Print('[' + t + ']'); Str(7:4, t); Print('[' + t + ']');
  Val('123', i, code); Print(IntToStr(i) + ' ' + IntToStr(code)); Val('12x', i, code); Print(IntToStr(code));
  Val('2.5', d, code); Print(FloatToStr(d)); Val('', i, code); Print(IntToStr(code));
  Print(StringReplace('aXbXc', 'X', '-', [rfReplaceAll])); Print(StringReplace('aXbxc', 'x', '-', [rfReplaceAll, rfIgnoreCase]));
  Print(StringReplace('aXbXc', 'X', '-', []));
  Print(Format('%s has %d items, %.2f each, %5d|%-5d|%x', ['Box', 3, 2.5, 42, 42, 255]));
  Print(Format('%8.3f|%g', [3.14159, 0.5])); Print(Format('%.3d', [5])); Print(Format('%u%%', [50]));
  Print(Format('%1:s %0:s', ['a', 'b'])); Print(Format('%*d', [6, 42])); Print(Format('%n', [1234567.891])); Print(Format('%m', [1.5]) <> '');
  Print(IntToHex(255, 4)); Print(FloatToStr(1/3)); Print(FloatToStr(1e20)); Print(FloatToStr(0.1 + 0.2)); Print(FloatToStr(1e-7)); Print(FloatToStr(123456789012));
  Print(FloatToStrF(3.14159, ffFixed, 10, 2)); Print(BoolToStr(True, True)); Print(BoolToStr(False)); Print(FormatFloat('0.00', 2.345)); Print(FormatFloat('#,##0.0', 12345.67));
  Print(CompareStr('a', 'b') < 0); Print(CompareText('ABC', 'abc') = 0); Print(SameText('Ab', 'aB')); Print(AnsiUpperCase('abc'));
  c := 'a'; Inc(c); Print(c); Print(UpCase(c)); Print(Chr(65)); Print(#72#105); Print(s[1]); Print(s[Length(s)]);
  if c in ['a'..'z'] then Print('lower'); Print(IntToStr(Ord('A')));
  for i := 1 to Length(s) do if s[i] = 'o' then s[i] := '0'; Print(s);
  for c in 'abc' do Print(c);
  Print(QuotedStr('it''s')); Print(LeftStr('abcdef', 2) + RightStr('abcdef', 2) + MidStr('abcdef', 3, 2)); Print(ReverseString('abc')); Print(DupeString('ab', 3));
  Print(IntToStr(PosEx('a', 'banana', 3))); Print(LastDelimiter('.', 'a.b.c')); Print(StrToIntDef('x', 5)); b := TryStrToInt('12', i); Print(i);
  Print(ExtractFileName('c:/a/b.txt')); Print(ExtractFileExt('b.txt')); Print(ChangeFileExt('b.txt', '.wav'));
  Print(Concat('a', 'b', 'c')); Print(StrToFloat('1.5') * 2); Print(s > 'A'); SetLength(s, 2); Print(s); Print(ContainsText('Hello', 'ELL')); Print(IntToStr(-5)); Print(AnsiPos('l', 'hello'));
  Print(IntToStr(Round(2.5)) + IntToStr(Round(3.5)) + IntToStr(Trunc(-2.7)) + IntToStr(Round(-2.5)));
  if s = '' then Print('e'); s := ''; if s = '' then Print('empty');
end.
)"),
              R"(HELLO WORLDhello world
11
World
7
World
My World
xxxxx
a b|a | a|
42
[    3.14]
[   7]
123 0
3
2.5
1
a-b-c
a-b-c
a-bXc
Box has 3 items, 2.50 each,    42|42   |FF
   3.142|0.5
005
50%
b a
    42
1,234,567.89
true
00FF
0.333333333333333
1E20
0.3
1E-7
123456789012
3.14
True
0
2.35
12,345.7
true
true
true
ABC
b
B
A
Hi
M
d
lower
65
My W0rld
a
b
c
'it''s'
abefcd
cba
ababab
4
4
5
12
b.txt
.txt
b.wav
abc
3
true
My
true
-5
3
24-2-2
empty
)");
}

// An open array without 'const' or 'var' is the routine's own copy: F sets a[0] to 100 and returns
// 10 + 100 = 110, yet buf[0] is still 1 afterwards.
TEST_F(PascalLibrary, NumbersAndConstantsAreWhatTheyAreElsewhere) {
    // 'shl' and 'or' are worked from left to right: 1 shl 4 or 3 is 16 or 3 = 19, and clearing the
    // lowest bit gives 18. Division cuts towards zero, so -7 div 2 is -3, and 7 mod -3 is 1. The
    // variant holds 3 and then 4.5, which Round takes to 4, hence x4. The closing loop counts down
    // from 19 and leaves at 14.
    EXPECT_EQ(Run(Language::Pascal, R"(const
  cMax = 10; cName = 'abc'; cReal = 1.5; cList: array[1..3] of string = ('a', 'b', 'c');
  cGrid: array[0..1, 0..2] of integer = ((1, 2, 3), (4, 5, 6));
type
  TP = record x, y: integer; end;
const cPts: array[0..1] of TP = ((x: 1; y: 2), (x: 3; y: 4));
  cSet = [1, 3, 5]; cChars: set of char = ['a'..'c']; cNeg = -5; cExp = cMax * 2 - 1;
var i, j, sum: integer; s: string; buf: array[0..cMax - 1] of integer; a, b: double; ok: boolean; v: variant; arr: variant;
procedure P(const a: array of TP); var i: integer; begin for i := 0 to High(a) do Print(a[i].x + a[i].y); end;
function F(a: array of integer): integer; begin a[0] := 100; Result := Length(a) + a[0]; end;
begin
  sum := 0; for i := 0 to 1 do for j := 0 to 2 do sum := sum + cGrid[i, j]; Print(sum); Print(cPts[1].y); P(cPts); Print(cList[2]); Print(cExp); Print(3 in cSet);
  buf[0] := 1; Print(F(buf)); Print(buf[0]);
  for i := Low(buf) to High(buf) do buf[i] := i; sum := 0; for i in buf do sum := sum + i; Print(sum);
  a := 1; b := 3; Print((a / b) * 3 = 1); ok := a < b; if ok = True then Print('ok'); Print(Ord(ok));
  s := ''; for i := 1 to 3 do s := s + IntToStr(i) + ','; SetLength(s, Length(s) - 1); Print(s);
  v := 3; if v = 3 then Print('v3'); v := v * 1.5; Print(v); s := 'x' + IntToStr(Round(v)); Print(s);
  i := 1; i := i shl 4 or 3; Print(i); Print(i and not 1); Print(-7 div 2); Print(7 mod -3);
  Print(Copy('hello', 2, 3)); Print(Pos('z', 'abc')); Print(Trim(' x ') = 'x');
  case s[1] of 'x': Print('ex'); 'y', 'z': Print('yz'); end;
  if (s <> '') and (s[1] = 'x') then Print('first');
  while true do begin Dec(i); if i < 15 then break; end; Print(i);
end.
)"),
              "21\n4\n3\n7\nb\n19\ntrue\n110\n1\n45\ntrue\nok\n1\n1,2,3\nv3\n4.5\nx4\n19\n18\n-"
              "3\n1\nell\n0\ntrue\nex\nfirst\n14\n");
}

// The compiler that the others were checked with doesn't have these.
TEST_F(PascalLibrary, RoutinesAreValuesThatKeepTheirVariables) {
    // Each call of Counter makes a variable of its own: c goes from 10 to 11 and 13, while d gives
    // 105 and leaves c at 13. A routine keeps the variable and not its value at that moment: t is
    // 5 when the last function is made and 6 when it is called, so c(1) gives 7. Inside Make the
    // object is kept as well, so k = 7 gives 42 for 6.
    EXPECT_EQ(
        Run(Language::Pascal,
            R"(type TF = reference to function(x: integer): integer; TP = procedure(const s: string); TA = array of integer;
  TO1 = class k: integer; function Make: TF; end;
function Map(const a: TA; f: TF): TA; begin SetLength(Result, Length(a)); for var i := 0 to High(a) do Result[i] := f(a[i]); end;
function Counter(start: integer): TF;
begin Result := function(x: integer): integer begin start := start + x; Result := start; end; end;
function TO1.Make: TF; begin Result := function(x: integer): integer begin Result := x * k; end; end;
function Inner(n: integer): TF; function In1(x: integer): integer; begin Result := x + n; end; begin Result := In1; end;
var a: TA; c, d: TF; p: TP; o: TO1; t: integer;
begin
  a := Map([1, 2, 3], function(x: integer): integer begin Result := x * x; end); Print(a[2]);
  c := Counter(10); d := Counter(100); c(1); Print(c(2)); Print(d(5)); Print(c(0));
  p := procedure(const s: string) begin Print('p ' + s); end; p('q');
  o := TO1.Create; o.k := 7; c := o.Make; Print(c(6)); c := Inner(3); Print(c(4)); t := 5; c := function(x: integer): integer var y: integer; begin y := x; Result := y + t; end; t := 6; Print(c(1));
end.
)"),
        "9\n13\n105\n13\np q\n42\n7\n7\n");
    EXPECT_EQ(Run(Language::Pascal,
                  "type F = reference to procedure; procedure p(var v: integer); var f: F;\n"
                  "begin f := procedure begin v := 1; end; end; begin end."),
              "2: This routine uses 'var' parameters or routines of the one around it: no variable can hold it");
}
