// Lists whose elements have a type: what "TList<integer>" and its like are made from, in Pascal. TSelf stands for the
// class that is made, TItem for its elements.
#include "script/Library.h"

namespace script {

std::string GenericSource(std::string_view name) {
    static constexpr std::string_view list = R"(
type
  TSelf = class
  private
    FItems: array of TItem;
    function GetCount: integer;
    function Get(Index: integer): TItem;
    procedure Put(Index: integer; const Item: TItem);
    procedure Order(First, Last: integer; By: reference to function(const Left, Right: TItem): integer);
    procedure Removed(const Item: TItem);
  public
    OwnsObjects: boolean;
    constructor Create(Owns: boolean = true);
    destructor Destroy; override;
    function Add(const Item: TItem): integer;
    procedure AddRange(const Items: array of TItem);
    procedure Clear;
    function Contains(const Item: TItem): boolean;
    procedure Delete(Index: integer);
    function Dequeue: TItem;
    procedure Enqueue(const Item: TItem);
    procedure Exchange(Index1, Index2: integer);
    function Extract: TItem;
    function First: TItem;
    function IndexOf(const Item: TItem): integer;
    procedure Insert(Index: integer; const Item: TItem);
    function Last: TItem;
    function Peek: TItem;
    function Pop: TItem;
    procedure Push(const Item: TItem);
    function Remove(const Item: TItem): integer;
    procedure Reverse;
    procedure Sort; overload;
    procedure Sort(By: reference to function(const Left, Right: TItem): integer); overload;
    function ToArray: array of TItem;
    property Count: integer read GetCount;
    property Items[Index: integer]: TItem read Get write Put; default;
  end;

constructor TSelf.Create(Owns: boolean);
begin
  OwnsObjects := Owns;
end;
destructor TSelf.Destroy;
begin
  Clear;
  inherited;
end;
function TSelf.GetCount: integer;
begin
  Result := Length(FItems);
end;
function TSelf.Get(Index: integer): TItem;
begin
  Result := FItems[Index];
end;
procedure TSelf.Put(Index: integer; const Item: TItem);
begin
  FItems[Index] := Item;
end;
function TSelf.Add(const Item: TItem): integer;
begin
  Result := Length(FItems);
  SetLength(FItems, Result + 1);
  FItems[Result] := Item;
end;
procedure TSelf.AddRange(const Items: array of TItem);
var i: integer;
begin
  for i := 0 to High(Items) do Add(Items[i]);
end;
procedure TSelf.Clear;
begin
  while Count > 0 do Delete(Count - 1);
end;
function TSelf.Contains(const Item: TItem): boolean;
begin
  Result := IndexOf(Item) >= 0;
end;
procedure TSelf.Delete(Index: integer);
var i: integer; old: TItem;
begin
  old := FItems[Index];
  for i := Index to Count - 2 do FItems[i] := FItems[i + 1];
  SetLength(FItems, Count - 1);
  Removed(old);
end;
function TSelf.Dequeue: TItem;
var i: integer;
begin
  Result := First;
  for i := 0 to Count - 2 do FItems[i] := FItems[i + 1];
  SetLength(FItems, Count - 1);
end;
procedure TSelf.Enqueue(const Item: TItem);
begin
  Add(Item);
end;
procedure TSelf.Exchange(Index1, Index2: integer);
var old: TItem;
begin
  old := FItems[Index1];
  FItems[Index1] := FItems[Index2];
  FItems[Index2] := old;
end;
function TSelf.Extract: TItem;
begin
  Result := Pop;
end;
function TSelf.First: TItem;
begin
  Result := FItems[0];
end;
function TSelf.IndexOf(const Item: TItem): integer;
begin
  for Result := 0 to Count - 1 do if VarSameValue(FItems[Result], Item) then Exit;
  Result := -1;
end;
procedure TSelf.Insert(Index: integer; const Item: TItem);
var i: integer;
begin
  if Index <> Count then Get(Index);
  Add(Item);
  for i := Count - 1 downto Index + 1 do FItems[i] := FItems[i - 1];
  FItems[Index] := Item;
end;
function TSelf.Last: TItem;
begin
  Result := FItems[Count - 1];
end;
function TSelf.Peek: TItem;
begin
  Result := Last;
end;
function TSelf.Pop: TItem;
begin
  Result := Last;
  SetLength(FItems, Count - 1);
end;
procedure TSelf.Push(const Item: TItem);
begin
  Add(Item);
end;
function TSelf.Remove(const Item: TItem): integer;
begin
  Result := IndexOf(Item);
  if Result >= 0 then Delete(Result);
end;
procedure TSelf.Reverse;
var i: integer;
begin
  for i := 0 to Count div 2 - 1 do Exchange(i, Count - 1 - i);
end;
procedure TSelf.Order(First, Last: integer; By: reference to function(const Left, Right: TItem): integer);
var i, j: integer; middle: TItem;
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
procedure TSelf.Sort;
begin
  SortValues(FItems);
end;
procedure TSelf.Sort(By: reference to function(const Left, Right: TItem): integer);
begin
  Order(0, Count - 1, By);
end;
function TSelf.ToArray: array of TItem;
begin
  Result := Copy(FItems);
end;
)";
    // The positions of the keys stand in an object of JavaScript.
    static constexpr std::string_view dictionary = R"(
type
  TPairOf = record
    Key: TKey;
    Value: TItem;
  end;
  TSelf = class
  private
    FPairs: array of TPairOf;
    FPlaces: variant;
    function Find(const Key: TKey): integer;
    function GetCount: integer;
    function GetPair(Index: integer): TPairOf;
    function Get(const Key: TKey): TItem;
    procedure Put(const Key: TKey; const Value: TItem);
    function GetKeys: array of TKey;
    function GetValues: array of TItem;
  public
    constructor Create(Capacity: integer = 0);
    procedure Add(const Key: TKey; const Value: TItem);
    procedure AddOrSetValue(const Key: TKey; const Value: TItem);
    procedure Clear;
    function ContainsKey(const Key: TKey): boolean;
    function ContainsValue(const Value: TItem): boolean;
    procedure Remove(const Key: TKey);
    function TryGetValue(const Key: TKey; var Value: TItem): boolean;
    property Count: integer read GetCount;
    property Items[const Key: TKey]: TItem read Get write Put; default;
    property Keys: array of TKey read GetKeys;
    property Pairs[Index: integer]: TPairOf read GetPair;
    property Values: array of TItem read GetValues;
  end;

constructor TSelf.Create(Capacity: integer);
begin
  Clear;
end;
function TSelf.Find(const Key: TKey): integer;
var place: variant;
begin
  place := FPlaces['=' + VarToStr(Key)];
  if place = nil then Result := -1 else Result := place;
end;
function TSelf.GetCount: integer;
begin
  Result := Length(FPairs);
end;
function TSelf.GetPair(Index: integer): TPairOf;
begin
  Result := FPairs[Index];
end;
function TSelf.Get(const Key: TKey): TItem;
var i: integer;
begin
  i := Find(Key);
  if i < 0 then raise EListError.Create('The dictionary doesn''t have the key ' + VarToStr(Key));
  Result := FPairs[i].Value;
end;
procedure TSelf.Put(const Key: TKey; const Value: TItem);
var i: integer;
begin
  i := Find(Key);
  if i < 0 then begin
    i := Count;
    SetLength(FPairs, i + 1);
    FPairs[i].Key := Key;
    FPlaces['=' + VarToStr(Key)] := i;
  end;
  FPairs[i].Value := Value;
end;
procedure TSelf.Add(const Key: TKey; const Value: TItem);
begin
  if Find(Key) >= 0 then raise EListError.Create('The dictionary has this key already: ' + VarToStr(Key));
  Put(Key, Value);
end;
procedure TSelf.AddOrSetValue(const Key: TKey; const Value: TItem);
begin
  Put(Key, Value);
end;
procedure TSelf.Clear;
begin
  FPairs := nil;
  FPlaces := NewNamedValues;
end;
function TSelf.ContainsKey(const Key: TKey): boolean;
begin
  Result := Find(Key) >= 0;
end;
function TSelf.ContainsValue(const Value: TItem): boolean;
var i: integer;
begin
  Result := true;
  for i := 0 to Count - 1 do if VarSameValue(FPairs[i].Value, Value) then Exit;
  Result := false;
end;
procedure TSelf.Remove(const Key: TKey);
var i: integer;
begin
  i := Find(Key);
  if i < 0 then Exit;
  FPlaces['=' + VarToStr(Key)] := nil;
  if i < Count - 1 then begin
    FPairs[i] := FPairs[Count - 1];
    FPlaces['=' + VarToStr(FPairs[i].Key)] := i;
  end;
  SetLength(FPairs, Count - 1);
end;
function TSelf.TryGetValue(const Key: TKey; var Value: TItem): boolean;
var i: integer;
begin
  i := Find(Key);
  Result := i >= 0;
  if Result then Value := FPairs[i].Value;
end;
function TSelf.GetKeys: array of TKey;
var i: integer;
begin
  SetLength(Result, Count);
  for i := 0 to Count - 1 do Result[i] := FPairs[i].Key;
end;
function TSelf.GetValues: array of TItem;
var i: integer;
begin
  SetLength(Result, Count);
  for i := 0 to Count - 1 do Result[i] := FPairs[i].Value;
end;
)";
    const std::string removed = "procedure TSelf.Removed(const Item: TItem); begin ";
    if (name == "tobjectlist") return std::string(list) + removed + "if OwnsObjects then Item.Free; end;";
    if (name == "tlist" || name == "tstack" || name == "tqueue") return std::string(list) + removed + "end;";
    return std::string(name == "tdictionary" || name == "tpair" ? dictionary : "");
}

}  // namespace script
