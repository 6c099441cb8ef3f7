// The lists that users of Pascal know, in Pascal.
#include "script/Library.h"

namespace script {

const std::string_view ListClasses = R"(
type
  TStringList = class;
  TStringListSortCompare = function(List: TStringList; Index1, Index2: integer): integer;
  TDuplicates = (dupIgnore, dupAccept, dupError);
  TStrings = class
  private
    FItems: array of string;
    FObjects: array of TObject;
    FSorted: boolean;
    procedure SetSorted(Value: boolean);
    function GetCount: integer;
    function Get(Index: integer): string;
    procedure Put(Index: integer; const s: string);
    function GetObject(Index: integer): TObject;
    procedure PutObject(Index: integer; AObject: TObject);
    function GetText: string;
    procedure SetText(const s: string);
    function GetCommaText: string;
    procedure SetCommaText(const s: string);
    function GetDelimited: string;
    procedure SetDelimited(const s: string);
    function GetName(Index: integer): string;
    function GetValue(const Name: string): string;
    procedure SetValue(const Name, s: string);
    function GetFromIndex(Index: integer): string;
    function Joined(Mark: char; Strict: boolean): string;
    procedure Split(const s: string; Mark: char; Strict: boolean);
    function Compare(const a, b: string): integer;
    procedure Check(Index: integer);
  public
    CaseSensitive, StrictDelimiter: boolean;
    Delimiter, QuoteChar: char;
    Duplicates: TDuplicates;
    constructor Create;
    function Add(const s: string): integer; virtual;
    function AddObject(const s: string; AObject: TObject): integer;
    procedure AddStrings(Strings: TStrings);
    procedure Append(const s: string);
    procedure Assign(Source: TStrings);
    procedure Clear;
    procedure Delete(Index: integer);
    procedure Exchange(Index1, Index2: integer);
    procedure Insert(Index: integer; const s: string);
    procedure Move(Index, NewIndex: integer);
    function IndexOf(const s: string): integer;
    function IndexOfName(const Name: string): integer;
    function IndexOfObject(AObject: TObject): integer;
    function Find(const s: string; var Index: integer): boolean;
    function Equals(Strings: TStrings): boolean;
    property Count: integer read GetCount;
    property Strings[Index: integer]: string read Get write Put; default;
    property Objects[Index: integer]: TObject read GetObject write PutObject;
    property Text: string read GetText write SetText;
    property CommaText: string read GetCommaText write SetCommaText;
    property DelimitedText: string read GetDelimited write SetDelimited;
    property Names[Index: integer]: string read GetName;
    property Values[const Name: string]: string read GetValue write SetValue;
    property ValueFromIndex[Index: integer]: string read GetFromIndex;
    property Sorted: boolean read FSorted write SetSorted;
  end;
  TStringList = class(TStrings)
  private
    procedure Order(First, Last: integer; By: TStringListSortCompare);
  public
    procedure Sort;
    procedure CustomSort(By: TStringListSortCompare);
  end;

  TListSortCompare = function(Item1, Item2: pointer): integer;
  TList = class
  private
    FItems: array of variant;
    function GetCount: integer;
    procedure SetCount(Value: integer);
    function Get(Index: integer): pointer;
    procedure Put(Index: integer; Item: pointer);
    procedure Order(First, Last: integer; By: TListSortCompare);
  protected
    procedure Removed(Item: pointer); virtual;
  public
    function Add(Item: pointer): integer;
    procedure Clear;
    procedure Delete(Index: integer);
    procedure Exchange(Index1, Index2: integer);
    function Extract(Item: pointer): pointer;
    function First: pointer;
    function Last: pointer;
    function IndexOf(Item: pointer): integer;
    procedure Insert(Index: integer; Item: pointer);
    procedure Move(Index, NewIndex: integer);
    function Remove(Item: pointer): integer;
    procedure Sort(By: TListSortCompare);
    property Count: integer read GetCount write SetCount;
    property Items[Index: integer]: pointer read Get write Put; default;
  end;
  TObjectList = class(TList)
  protected
    procedure Removed(Item: pointer); override;
  public
    OwnsObjects: boolean;
    constructor Create(Owns: boolean = true);
    destructor Destroy; override;
  end;

constructor TStrings.Create;
begin
  Delimiter := ',';
  QuoteChar := '"';
end;
procedure TStrings.Check(Index: integer);
begin
  if (Index < 0) or (Index >= Length(FItems)) then
    raise EListError.CreateFmt('The list has no line %d, only %d lines from 0 on', [Index, Length(FItems)]);
end;
function TStrings.Compare(const a, b: string): integer;
begin
  if CaseSensitive then Result := CompareStr(a, b) else Result := CompareText(a, b);
end;
function TStrings.GetCount: integer;
begin
  Result := Length(FItems);
end;
function TStrings.Get(Index: integer): string;
begin
  Check(Index);
  Result := FItems[Index];
end;
procedure TStrings.Put(Index: integer; const s: string);
begin
  Check(Index);
  FItems[Index] := s;
end;
function TStrings.GetObject(Index: integer): TObject;
begin
  Check(Index);
  Result := FObjects[Index];
end;
procedure TStrings.PutObject(Index: integer; AObject: TObject);
begin
  Check(Index);
  FObjects[Index] := AObject;
end;
function TStrings.Add(const s: string): integer;
begin
  Result := Count;
  if FSorted and Find(s, Result) then begin
    if Duplicates = dupIgnore then Exit;
    if Duplicates = dupError then raise EListError.Create('The list has this line already: ' + s);
  end;
  SetLength(FItems, Count + 1);
  SetLength(FObjects, Count);
  for var i := Count - 1 downto Result + 1 do begin
    FItems[i] := FItems[i - 1];
    FObjects[i] := FObjects[i - 1];
  end;
  FItems[Result] := s;
  FObjects[Result] := nil;
end;
function TStrings.AddObject(const s: string; AObject: TObject): integer;
begin
  Result := Add(s);
  FObjects[Result] := AObject;
end;
procedure TStrings.Append(const s: string);
begin
  Add(s);
end;
procedure TStrings.AddStrings(Strings: TStrings);
begin
  for var i := 0 to Strings.Count - 1 do AddObject(Strings[i], Strings.Objects[i]);
end;
procedure TStrings.Assign(Source: TStrings);
begin
  if Source = Self then Exit;
  Clear;
  AddStrings(Source);
end;
procedure TStrings.Clear;
begin
  FItems := nil;
  FObjects := nil;
end;
procedure TStrings.Delete(Index: integer);
begin
  Check(Index);
  for var i := Index to Count - 2 do begin
    FItems[i] := FItems[i + 1];
    FObjects[i] := FObjects[i + 1];
  end;
  SetLength(FItems, Count - 1);
  SetLength(FObjects, Count);
end;
procedure TStrings.Exchange(Index1, Index2: integer);
var s: string; o: TObject;
begin
  Check(Index1);
  Check(Index2);
  s := FItems[Index1]; FItems[Index1] := FItems[Index2]; FItems[Index2] := s;
  o := FObjects[Index1]; FObjects[Index1] := FObjects[Index2]; FObjects[Index2] := o;
end;
procedure TStrings.Insert(Index: integer; const s: string);
begin
  if Index <> Count then Check(Index);
  SetLength(FItems, Count + 1);
  SetLength(FObjects, Count);
  for var i := Count - 1 downto Index + 1 do begin
    FItems[i] := FItems[i - 1];
    FObjects[i] := FObjects[i - 1];
  end;
  FItems[Index] := s;
  FObjects[Index] := nil;
end;
procedure TStrings.Move(Index, NewIndex: integer);
var s: string; o: TObject;
begin
  Check(Index);
  Check(NewIndex);
  s := FItems[Index];
  o := FObjects[Index];
  Delete(Index);
  Insert(NewIndex, s);
  FObjects[NewIndex] := o;
end;
function TStrings.Find(const s: string; var Index: integer): boolean;
var low, high, middle, order: integer;
begin
  Result := false;
  low := 0;
  high := Count - 1;
  while low <= high do begin
    middle := (low + high) div 2;
    order := Compare(FItems[middle], s);
    if order < 0 then low := middle + 1 else high := middle - 1;
    if order = 0 then Result := true;
  end;
  Index := low;
end;
function TStrings.IndexOf(const s: string): integer;
begin
  if FSorted then begin
    if not Find(s, Result) then Result := -1;
    Exit;
  end;
  for Result := 0 to Count - 1 do if Compare(FItems[Result], s) = 0 then Exit;
  Result := -1;
end;
function TStrings.IndexOfObject(AObject: TObject): integer;
begin
  for Result := 0 to Count - 1 do if FObjects[Result] = AObject then Exit;
  Result := -1;
end;
function TStrings.IndexOfName(const Name: string): integer;
begin
  for Result := 0 to Count - 1 do
    if (Pos('=', FItems[Result]) > 0) and (Compare(GetName(Result), Name) = 0) then Exit;
  Result := -1;
end;
function TStrings.Equals(Strings: TStrings): boolean;
begin
  Result := Text = Strings.Text;
end;
procedure TStrings.SetSorted(Value: boolean);
begin
  if Value and not FSorted then (Self as TStringList).Sort;
  FSorted := Value;
end;
function TStrings.GetText: string;
begin
  Result := '';
  for var i := 0 to Count - 1 do Result := Result + FItems[i] + #13#10;
end;
procedure TStrings.SetText(const s: string);
var rest: string;
begin
  Clear;
  rest := StringReplace(StringReplace(s, #13#10, #10), #13, #10);
  if Copy(rest, Length(rest), 1) = #10 then SetLength(rest, Length(rest) - 1) else if rest = '' then Exit;
  Split(rest, #10, true);
end;
function TStrings.Joined(Mark: char; Strict: boolean): string;
var s: string;
begin
  Result := '';
  for var i := 0 to Count - 1 do begin
    s := FItems[i];
    if ((s = '') and (Count = 1)) or (Pos(Mark, s) > 0) or (Pos('"', s) > 0) or ((Pos(' ', s) > 0) and not Strict) then
      s := '"' + StringReplace(s, '"', '""') + '"';
    if i > 0 then Result := Result + Mark;
    Result := Result + s;
  end;
end;
procedure TStrings.Split(const s: string; Mark: char; Strict: boolean);
var part: string; quoted, any: boolean; c: char;
begin
  part := '';
  quoted := false;
  any := false;
  for c in s do
    if (c = '"') and (Mark <> #10) then begin
      if not quoted and any and (Copy(part, Length(part), 1) <> '"') then part := part + c;
      quoted := not quoted;
      any := true;
    end else if not quoted and ((c = Mark) or ((c = ' ') and not Strict)) then begin
      if any or (c = Mark) then Add(part);
      part := '';
      any := false;
    end else begin
      part := part + c;
      any := true;
    end;
  if any or (Copy(s, Length(s), 1) = Mark) then Add(part);
end;
function TStrings.GetCommaText: string;
begin
  Result := Joined(',', false);
end;
procedure TStrings.SetCommaText(const s: string);
begin
  Clear;
  Split(s, ',', false);
end;
function TStrings.GetDelimited: string;
begin
  Result := Joined(Delimiter, StrictDelimiter);
end;
procedure TStrings.SetDelimited(const s: string);
begin
  Clear;
  Split(s, Delimiter, StrictDelimiter);
end;
function TStrings.GetName(Index: integer): string;
begin
  Result := Copy(Get(Index), 1, Pos('=', FItems[Index]) - 1);
end;
function TStrings.GetFromIndex(Index: integer): string;
begin
  Result := Copy(Get(Index), Pos('=', FItems[Index]) + 1);
end;
function TStrings.GetValue(const Name: string): string;
var i: integer;
begin
  i := IndexOfName(Name);
  if i < 0 then Result := '' else Result := GetFromIndex(i);
end;
procedure TStrings.SetValue(const Name, s: string);
var i: integer;
begin
  i := IndexOfName(Name);
  if i >= 0 then FItems[i] := Name + '=' + s else Add(Name + '=' + s);
end;

function ByText(List: TStringList; Index1, Index2: integer): integer;
begin
  Result := List.Compare(List.FItems[Index1], List.FItems[Index2]);
end;
procedure TStringList.Order(First, Last: integer; By: TStringListSortCompare);
var i, j, middle: integer;
begin
  while First < Last do begin
    i := First;
    j := Last;
    middle := (First + Last) div 2;
    repeat
      while By(Self, i, middle) < 0 do Inc(i);
      while By(Self, j, middle) > 0 do Dec(j);
      if i <= j then begin
        if i <> j then Exchange(i, j);
        if middle = i then middle := j else if middle = j then middle := i;
        Inc(i);
        Dec(j);
      end;
    until i > j;
    if j - First < Last - i then begin
      Order(First, j, By);
      First := i;
    end else begin
      Order(i, Last, By);
      Last := j;
    end;
  end;
end;
procedure TStringList.Sort;
begin
  Order(0, Count - 1, ByText);
end;
procedure TStringList.CustomSort(By: TStringListSortCompare);
begin
  Order(0, Count - 1, By);
end;

function TList.GetCount: integer;
begin
  Result := Length(FItems);
end;
procedure TList.SetCount(Value: integer);
begin
  SetLength(FItems, Value);
end;
function TList.Get(Index: integer): pointer;
begin
  Result := FItems[Index];
end;
procedure TList.Put(Index: integer; Item: pointer);
begin
  FItems[Index] := Item;
end;
procedure TList.Removed(Item: pointer);
begin
end;
function TList.Add(Item: pointer): integer;
begin
  Result := Count;
  SetLength(FItems, Result + 1);
  FItems[Result] := Item;
end;
procedure TList.Clear;
begin
  while Count > 0 do Delete(Count - 1);
end;
procedure TList.Delete(Index: integer);
var old: pointer;
begin
  old := FItems[Index];
  for var i := Index to Count - 2 do FItems[i] := FItems[i + 1];
  SetLength(FItems, Count - 1);
  Removed(old);
end;
function TList.Extract(Item: pointer): pointer;
var i: integer;
begin
  Result := nil;
  i := IndexOf(Item);
  if i < 0 then Exit;
  Result := Item;
  FItems[i] := nil;
  Delete(i);
end;
procedure TList.Exchange(Index1, Index2: integer);
var old: pointer;
begin
  old := FItems[Index1];
  FItems[Index1] := FItems[Index2];
  FItems[Index2] := old;
end;
function TList.First: pointer;
begin
  Result := FItems[0];
end;
function TList.Last: pointer;
begin
  Result := FItems[Count - 1];
end;
function TList.IndexOf(Item: pointer): integer;
begin
  for Result := 0 to Count - 1 do if FItems[Result] = Item then Exit;
  Result := -1;
end;
procedure TList.Insert(Index: integer; Item: pointer);
begin
  Add(Item);
  for var i := Count - 1 downto Index + 1 do FItems[i] := FItems[i - 1];
  FItems[Index] := Item;
end;
procedure TList.Move(Index, NewIndex: integer);
var old: pointer;
begin
  old := FItems[Index];
  FItems[Index] := nil;
  Delete(Index);
  Insert(NewIndex, old);
end;
function TList.Remove(Item: pointer): integer;
begin
  Result := IndexOf(Item);
  if Result >= 0 then Delete(Result);
end;
procedure TList.Order(First, Last: integer; By: TListSortCompare);
var i, j: integer; middle: pointer;
begin
  while First < Last do begin
    i := First;
    j := Last;
    middle := FItems[(First + Last) div 2];
    repeat
      while By(FItems[i], middle) < 0 do Inc(i);
      while By(FItems[j], middle) > 0 do Dec(j);
      if i <= j then begin
        Exchange(i, j);
        Inc(i);
        Dec(j);
      end;
    until i > j;
    if j - First < Last - i then begin
      Order(First, j, By);
      First := i;
    end else begin
      Order(i, Last, By);
      Last := j;
    end;
  end;
end;
procedure TList.Sort(By: TListSortCompare);
begin
  Order(0, Count - 1, By);
end;

constructor TObjectList.Create(Owns: boolean);
begin
  OwnsObjects := Owns;
end;
destructor TObjectList.Destroy;
begin
  Clear;
  inherited;
end;
procedure TObjectList.Removed(Item: pointer);
begin
  if OwnsObjects and (Item <> nil) then TObject(Item).Free;
end;
)";

}  // namespace script
