// More of Pascal's library that is easiest to say in Pascal: lists of texts, and the methods that texts
// and numbers have in newer Pascal: s.ToUpper is TextToUpper(s). Their positions count from 0.
#include "script/pascal/Library_Pascal.h"

namespace script {

// TextSubstring and the other routines with positions add 1 on the way into Copy and PosEx, which
// count from 1, and take 1 off on the way out: TextSubstring('abcdef', 2, 3) is Copy(s, 3, 3),
// 'cde', and a PosEx of 0 turns into -1 for "not found". IndexStr, IndexText and TextLastIndexOf
// count with Result itself, so that Exit leaves the position found, and -1 is set when the loop
// has run out. MatchStr and MatchText test for >= 0, as 0 is a hit on the first entry. The const
// needs the extern declaration from the header, or it would be private to this source.
const std::string_view PascalRoutines = R"(
const
  sLineBreak = #13#10;
function CharInSet(Letter: char; const Letters: set of char): boolean;
begin
  Result := Letter in Letters;
end;
procedure DivMod(Value, By: integer; var Whole, Rest: integer);
var
  Given: integer;
begin
  Given := Value;
  Whole := Given div By;
  Rest := Given mod By;
end;

function IndexStr(const s: string; const List: array of string): integer;
begin
  for Result := 0 to High(List) do
    if List[Result] = s then Exit;
  Result := -1;
end;
function IndexText(const s: string; const List: array of string): integer;
begin
  for Result := 0 to High(List) do
    if SameText(List[Result], s) then Exit;
  Result := -1;
end;
function AnsiIndexStr(const s: string; const List: array of string): integer;
begin
  Result := IndexStr(s, List);
end;
function AnsiIndexText(const s: string; const List: array of string): integer;
begin
  Result := IndexText(s, List);
end;
function MatchStr(const s: string; const List: array of string): boolean;
begin
  Result := IndexStr(s, List) >= 0;
end;
function MatchText(const s: string; const List: array of string): boolean;
begin
  Result := IndexText(s, List) >= 0;
end;

function TextLength(const s: string): integer;
begin
  Result := Length(s);
end;
function TextIsEmpty(const s: string): boolean;
begin
  Result := s = '';
end;
function TextToUpper(const s: string): string;
begin
  Result := AnsiUpperCase(s);
end;
function TextToLower(const s: string): string;
begin
  Result := AnsiLowerCase(s);
end;
function TextTrim(const s: string): string;
begin
  Result := Trim(s);
end;
function TextTrimLeft(const s: string): string;
begin
  Result := TrimLeft(s);
end;
function TextTrimRight(const s: string): string;
begin
  Result := TrimRight(s);
end;
function TextSubstring(const s: string; Start: integer; Count: integer = MaxInt): string;
begin
  Result := Copy(s, Start + 1, Count);
end;
function TextIndexOf(const s, Part: string; Start: integer = 0): integer;
begin
  Result := PosEx(Part, s, Start + 1) - 1;
end;
function TextLastIndexOf(const s, Part: string): integer;
begin
  for Result := Length(s) - Length(Part) downto 0 do
    if Copy(s, Result + 1, Length(Part)) = Part then Exit;
  Result := -1;
end;
function TextContains(const s, Part: string): boolean;
begin
  Result := Pos(Part, s) > 0;
end;
function TextStartsWith(const s, Part: string; AnyCase: boolean = false): boolean;
begin
  if AnyCase then Result := StartsText(Part, s) else Result := StartsStr(Part, s);
end;
function TextEndsWith(const s, Part: string; AnyCase: boolean = false): boolean;
begin
  if AnyCase then Result := EndsText(Part, s) else Result := EndsStr(Part, s);
end;
function TextReplace(const s, What, ByWhat: string): string;
begin
  Result := StringReplace(s, What, ByWhat, [rfReplaceAll]);
end;
function TextRemove(const s: string; Start: integer; Count: integer = MaxInt): string;
begin
  Result := Copy(s, 1, Start) + Copy(s, Start + Count + 1);
end;
function TextInsert(const s: string; Start: integer; const Part: string): string;
begin
  Result := Copy(s, 1, Start) + Part + Copy(s, Start + 1);
end;
function TextPadLeft(const s: string; Width: integer; Mark: char = ' '): string;
begin
  Result := StringOfChar(Mark, Width - Length(s)) + s;
end;
function TextPadRight(const s: string; Width: integer; Mark: char = ' '): string;
begin
  Result := s + StringOfChar(Mark, Width - Length(s));
end;
function TextToInteger(const s: string): integer;
begin
  Result := StrToInt(s);
end;
function TextToDouble(const s: string): double;
begin
  Result := StrToFloat(s);
end;
function TextSplit(const s: string; const Marks: array of string): TArray<string>;
var
  i, First, Count: integer;
  Mark, Found: string;
begin
  First := 1;
  i := 1;
  while i <= Length(s) + 1 do
  begin
    Found := '';
    for Mark in Marks do
      if (Found = '') and (Mark <> '') and (s[Min(i, Length(s))] = Mark[1]) and (Copy(s, i, Length(Mark)) = Mark) then Found := Mark;
    if (Found <> '') or (i > Length(s)) then
    begin
      SetLength(Result, Count + 1);
      Result[Count] := Copy(s, First, i - First);
      Inc(Count);
      First := i + Length(Found);
      i := First;
      if Found = '' then Exit;
    end
    else
      Inc(i);
  end;
end;
function IntegerToString(Value: integer): string;
begin
  Result := IntToStr(Value);
end;
function DoubleToString(Value: double): string;
begin
  Result := FloatToStr(Value);
end;
function BooleanToString(Value: boolean): string;
begin
  Result := BoolToStr(Value, true);
end;
)";

}  // namespace script
