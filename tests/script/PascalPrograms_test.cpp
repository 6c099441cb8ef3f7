// Programs whose output is that of a native Pascal compiler.
#include "ScriptRunner.h"

// Runs whole programs, each built around one part of the language such as classes, exceptions or
// pointers, and compares all they print with one text. The order of the printed lines is part of
// what is checked, as it shows which override, handler or constructor ran and when. The programs
// share nothing with each other, but inside a program later lines depend on objects and variables
// changed earlier. Many lines join several values without blanks, so a line has to be read along
// with the Print that made it.
struct PascalPrograms : ScriptRunner {};

// Assigning to Size goes through SetSize, which caps the 7 at 5. Twice(4) is 4 * 2 and then 5
// more, because the nested Inner adds to the Result of the function around it. TCircle.Draw calls
// its parent twice, once by name and once with a bare 'inherited', so the shape line appears two
// times.
TEST_F(PascalPrograms, ClassesInheritOverrideAndHaveProperties) {
    // TList2 keeps its values twice. Writing through Items changes the array alone, so l[2] + l[0]
    // is 100 + 50 = 150, while Sum walks the nodes and still finds 1 + 4 + 9 + 16 + 25 = 55. In
    // Add, Count is read again after SetLength, which makes Count - 1 the new last place. Freeing
    // s, declared as TShape, must reach the overridden destructor, and Free on nil must do
    // nothing.
    EXPECT_EQ(Run(Language::Pascal, R"(type
  TNode = class;
  TShape = class
  private
    FName: string;
    FSize: integer;
    function GetArea: double; virtual; abstract;
    procedure SetSize(v: integer);
  public
    constructor Create(const AName: string);
    destructor Destroy; override;
    procedure Draw; virtual;
    function Twice(n: integer): integer;
    property Name: string read FName write FName;
    property Size: integer read FSize write SetSize;
    property Area: double read GetArea;
  end;
  TCircle = class(TShape)
    Radius: double;
    constructor Create(r: double);
    function GetArea: double; override;
    procedure Draw; override;
  end;
  TNode = class
    Value: integer; Next: TNode;
  end;
  TList2 = class
  private
    FItems: array of integer;
    First: TNode;
    function GetItem(i: integer): integer;
    procedure SetItem(i: integer; v: integer);
    function GetCount: integer;
  public
    procedure Add(v: integer);
    function Sum: integer;
    property Items[i: integer]: integer read GetItem write SetItem; default;
    property Count: integer read GetCount;
  end;
constructor TShape.Create(const AName: string);
begin
  inherited Create;
  FName := AName; Size := 7;
end;
destructor TShape.Destroy;
begin Print('gone ' + Name); inherited; end;
procedure TShape.SetSize(v: integer);
begin if v > 5 then v := 5; FSize := v; end;
procedure TShape.Draw;
begin Print('shape ' + FName); end;
function TShape.Twice(n: integer): integer;
  procedure Inner; begin Result := Result + FSize; end;
begin Result := n * 2; Inner; end;
constructor TCircle.Create(r: double);
begin inherited Create('circle'); Radius := r; end;
function TCircle.GetArea: double;
begin Result := Radius * Radius * 3; end;
procedure TCircle.Draw;
begin inherited Draw; inherited; Print('radius ' + IntToStr(Round(Radius))); end;
function TList2.GetItem(i: integer): integer; begin Result := FItems[i]; end;
procedure TList2.SetItem(i: integer; v: integer); begin FItems[i] := v; end;
function TList2.GetCount: integer; begin Result := Length(FItems); end;
procedure TList2.Add(v: integer);
var n: TNode;
begin
  SetLength(FItems, Count + 1); FItems[Count - 1] := v;
  n := TNode.Create; n.Value := v; n.Next := First; First := n;
end;
function TList2.Sum: integer;
var n: TNode;
begin
  Result := 0; n := First;
  while n <> nil do begin Result := Result + n.Value; n := n.Next; end;
end;
var s: TShape; c: TCircle; l: TList2; i: integer;
begin
  c := TCircle.Create(2);
  s := c;
  s.Draw;
  Print(IntToStr(Round(s.Area)) + ' ' + IntToStr(s.Size) + ' ' + IntToStr(s.Twice(4)));
  if s is TCircle then Print('yes');
  (s as TCircle).Radius := 3;
  Print(IntToStr(Round(c.Area)));
  l := TList2.Create;
  try
    for i := 1 to 5 do l.Add(i * i);
    l[2] := 100; l.Items[0] := 50; Inc(i);
    Print(IntToStr(l[2] + l.Items[0]) + ' ' + IntToStr(l.Sum) + ' ' + IntToStr(l.Count));
  finally
    l.Free;
  end;
  s.Free;
  s := nil; s.Free;
end.
)"),
              "shape circle\nshape circle\nradius 2\n12 5 13\nyes\n27\n150 55 5\ngone circle\n");
}

TEST_F(PascalPrograms, MethodsAreValuesAndPropertiesHaveIndexes) {
    // FCount exists once for TBase and its descendants: both constructors raise it, so TBase.Count
    // and c.Count both give 2, and freeing the two objects brings it back to 0. The value k holds
    // the overriding Calc: (10 + 5) * 2 = 30. At the end b has the tag 9 and c the tag 3, so Calc
    // gives 0 + 9 = 9 and (1 + 3) * 2 = 8. FreeAndNil must clear the array element itself, which
    // the test for nil checks.
    EXPECT_EQ(Run(Language::Pascal, R"(type
  TNotify = procedure(Sender: TObject) of object;
  TCalc = function(x: integer): integer of object;
  TBase = class
  private
    class var FCount: integer;
  protected
    FTag: integer;
  public
    OnChange: TNotify;
    constructor Create; virtual;
    destructor Destroy; override;
    procedure Change;
    function Calc(x: integer): integer; virtual;
    class function Count: integer;
    class procedure Reset;
    property Tag: integer read FTag write FTag;
  end;
  TChild = class(TBase)
  private
    FNames: array of string;
    FGrid: array[0..2, 0..2] of integer;
    function GetName(i: integer): string;
    procedure SetName(i: integer; const s: string);
    function GetCell(x, y: integer): integer;
    procedure SetCell(x, y, v: integer);
  public
    constructor Create; override;
    function Calc(x: integer): integer; override;
    procedure Handler(Sender: TObject);
    function Me: TChild;
    property Names[i: integer]: string read GetName write SetName; default;
    property Cells[x, y: integer]: integer read GetCell write SetCell;
  end;
constructor TBase.Create; begin inherited; Inc(FCount); FTag := 5; end;
destructor TBase.Destroy; begin Dec(FCount); inherited Destroy; end;
procedure TBase.Change; begin if Assigned(OnChange) then OnChange(Self) else Print('none'); end;
function TBase.Calc(x: integer): integer; begin Calc := x + FTag; end;
class function TBase.Count: integer; begin Result := FCount; end;
class procedure TBase.Reset; begin FCount := 100; end;
constructor TChild.Create; begin inherited Create; SetLength(FNames, 3); end;
function TChild.GetName(i: integer): string; begin Result := FNames[i]; end;
procedure TChild.SetName(i: integer; const s: string); begin FNames[i] := s; end;
function TChild.GetCell(x, y: integer): integer; begin Result := FGrid[x, y]; end;
procedure TChild.SetCell(x, y, v: integer); begin FGrid[x][y] := v; end;
function TChild.Calc(x: integer): integer; begin Result := inherited Calc(x) * 2; end;
procedure TChild.Handler(Sender: TObject); begin Print('changed ' + IntToStr((Sender as TBase).Tag) + Names[0]); end;
function TChild.Me: TChild; begin Result := Self; end;
function Apply(f: TCalc; x: integer): integer; begin Result := f(x); end;
var b: TBase; c: TChild; n: TNotify; k: TCalc; o: TObject; list: array of TBase; i: integer;
begin
  b := TBase.Create; c := TChild.Create;
  b.Change;
  c[0] := 'nn'; c[1] := c[0] + 'x'; c.Names[2] := c.Names[1] + 'y';
  b.OnChange := c.Handler;
  b.Tag := 9;
  b.Change;
  c.Cells[1, 2] := 42; c.Cells[1, 2] := c.Cells[1, 2] + 1;
  Print(c[2] + IntToStr(c.Cells[1, 2]));
  k := c.Calc; Print(IntToStr(k(10)));
  Print(IntToStr(Apply(b.Calc, 1)) + ' ' + IntToStr(Apply(c.Calc, 1)));
  Print(IntToStr(TBase.Count) + ' ' + IntToStr(c.Count));
  n := b.OnChange; n(c);
  Print(IntToStr(c.Me.Me.Tag) + c.Me[1]);
  o := c; if o is TChild then Print(o.ClassName);
  with c do begin Tag := 3; Names[0] := 'w'; Cells[0,0] := Tag; end;
  Print(c[0] + IntToStr(c.Cells[0, 0]));
  SetLength(list, 2); list[0] := b; list[1] := c;
  for i := 0 to High(list) do Print(IntToStr(list[i].Calc(i)));
  for i := 0 to High(list) do FreeAndNil(list[i]);
  if list[0] = nil then Print('nil');
  Print(IntToStr(TBase.Count));
  TBase.Reset; Print(IntToStr(TBase.Count));
end.
)"),
              "none\nchanged 9nn\nnnxy43\n30\n10 12\n2 2\nchanged 5nn\n5nnx\nTChild\nw3\n9\n8\nnil\n0\n100\n");
}

// Records are copied on assignment, also through a property. Once b.Rec := r has been done,
// neither r.a := 2 nor q.a := 9 reaches the object, so b.Rec.a prints 1 twice. ByVal likewise
// works on a copy, while ByVar changes the caller's record, even when that is an array element.
TEST_F(PascalPrograms, RecordsArraysAndObjectsPassThroughRoutines) {
    // The property X reads through the virtual GetX, so TBase.Test on a TDerived2 prints 1 + 10 =
    // 11. Deep reaches total and n two routines further out: Outer(3) is 1 * 3 + 2 * 3 + 3 * 3 =
    // 18. Of the rows in l just the second gets a length, so the first still has 0. The two
    // objects point at each other; b.Next is freed first because it is reached through b.
    EXPECT_EQ(Run(Language::Pascal, R"(type
  TRec = record
    a: integer;
    s: string;
  end;
  TBase = class
  private
    FList: array of string;
    FRec: TRec;
    FNext: TBase;
    function GetX: integer; virtual;
  public
    const Limit = 5;
    procedure Test; virtual;
    procedure Fill(var s: string; out n: integer);
    property Rec: TRec read FRec write FRec;
    property X: integer read GetX;
    property Next: TBase read FNext write FNext;
  end;
  TDerived = class(TBase)
    function GetX: integer; override;
    procedure Test; override;
  end;
  TDerived2 = class(TDerived)
    procedure Test; override;
  end;
  TIntf = class abstract(TBase) end;
function TBase.GetX: integer; begin Result := 1; end;
procedure TBase.Test; begin Print('base ' + IntToStr(X)); end;
procedure TBase.Fill(var s: string; out n: integer); begin s := s + '!'; n := Length(s); end;
function TDerived.GetX: integer; begin Result := inherited GetX + 10; end;
procedure TDerived.Test; begin Print('derived'); inherited; end;
procedure TDerived2.Test; begin inherited Test; Print('derived2'); end;
function Outer(n: integer): integer;
var total: integer;
  function Inner(k: integer): integer;
    procedure Deep; begin total := total + k * n; end;
  begin Deep; Result := total; end;
var i: integer;
begin total := 0; for i := 1 to n do Inner(i); Result := total; end;
procedure Swap2(var a, b: string); var t: string; begin t := a; a := b; b := t; end;
procedure Ch(var c: char); begin c := UpCase(c); end;
procedure ByVal(r: TRec); begin r.a := 99; r.s := 'changed'; end;
procedure ByConst(const r: TRec); begin Print(r.s); end;
procedure ByVar(var r: TRec); begin r.a := 77; r.s := r.s + '+'; end;
function GetRec: TRec; begin Result.a := 5; Result.s := 'got'; end;
var b: TBase; r, q: TRec; s, t: string; n: integer; a: array[1..3] of TRec; l: array of array of string; d: TDerived;
  arr: array[0..4] of integer = (5, 3, 8, 1, 9); names: array of string; m: array[1..2, 'a'..'b'] of integer;
begin
  b := TDerived2.Create; b.Test; Print(b.X); Print(TBase.Limit);
  s := 'x'; b.Fill(s, n); Print(s + IntToStr(n));
  r.a := 1; r.s := 'r'; b.Rec := r; r.a := 2; Print(b.Rec.a); q := b.Rec; q.a := 9; Print(b.Rec.a);
  ByVal(r); Print(r.a); ByConst(r); ByVar(r); Print(r.a); Print(r.s); ByVar(a[2]); Print(a[2].a); Print(GetRec.s); a[1] := GetRec; Print(a[1].a);
  b.Next := TBase.Create; b.Next.Next := b; Print(b.Next.Next.X); if b.Next is TDerived then Print('bad') else Print('good');
  Print(Outer(3)); s := 'a'; t := 'b'; Swap2(s, t); Print(s + t);
  SetLength(l, 2); SetLength(l[1], 3); l[1][2] := 'deep'; Print(l[1, 2]); Print(Length(l[0]));
  SetLength(names, 2); names[0] := 'p'; names[1] := 'q';
  Print(Length(names)); Print(names[1]); m[2, 'b'] := 4; Print(m[2]['b']);
  d := b as TDerived; Print(d.X); try d := b.Next as TDerived; except on E: EInvalidCast do Print('bad cast'); end;
  s := 'hello'; s[1] := 'J'; Print(s); s := s + s; Print(Copy(s, 3)); 
  with b.Next do Print(X); Print(Ord(s[1]) + 1);
  b.Next.Free; b.Free;
end.
)"),
              "derived\nbase "
              "11\nderived2\n11\n5\nx!2\n1\n1\n2\nr\n77\nr+\n77\ngot\n5\n11\ngood\n18\nba\ndeep\n0\n2\nq\n4\n11\nbad "
              "cast\nJello\nlloJello\n1\n75\n");
}

// Handlers are tried from top to bottom and the first that fits is taken. EOther descends from
// EMine and must therefore stand in front of it, and the one for Exception, which fits the other
// classes too, must come last.
TEST_F(PascalPrograms, ExceptionsAreClasses) {
    // The values 3, 4 and 5 raise errors inside the runtime: a division by zero, a text that is no
    // number, and an index of 5 in an array that ends at 2. They must arrive as the usual classes.
    // For 7, Exit leaves the routine from within 'try' and prints no line; 8 matches no branch and
    // prints 'nothing'. The bare 'raise' passes on the same object, so the outer handler still
    // sees an EOther with the code 1.
    EXPECT_EQ(Run(Language::Pascal, R"(type
  EMine = class(Exception)
    Code: integer;
    constructor Create(const m: string; c: integer);
  end;
  EOther = class(EMine) end;
constructor EMine.Create(const m: string; c: integer);
begin inherited Create(m + '!'); Code := c; end;
procedure Try1(k: integer);
var a: array[0..2] of integer; z: integer;
begin
  try
    z := 0;
    case k of
      0: raise EMine.Create('zero', 7);
      1: raise EOther.Create('one', 8);
      2: raise Exception.Create('two');
      3: z := 1 div z;
      4: z := StrToInt('abc');
      5: a[k] := 1;
      6: raise Exception.CreateFmt('%d and %s', [5, 'x']);
      7: Exit;
    end;
    Print('nothing');
  except
    on E: EOther do Print('other ' + E.Message + IntToStr(E.Code) + E.ClassName);
    on E: EMine do begin Print('mine ' + E.Message + IntToStr(E.Code)); end;
    on EDivByZero do Print('div');
    on E: EConvertError do Print('conv ' + E.ClassName);
    on E: ERangeError do Print('range');
    on E: Exception do Print(E.ClassName + ': ' + E.Message);
  end;
end;
var i: integer;
begin
  for i := 0 to 8 do Try1(i);
  try
    try
      raise EOther.Create('again', 1);
    except
      on E: EMine do begin Print('first ' + E.Message); raise; end;
    end;
  except
    on E: Exception do begin if E is EOther then Print('kept'); Print(IntToStr((E as EMine).Code)); end;
  end;
end.
)"),
              "mine zero!7\nother one!8EOther\nException: two\ndiv\nconv EConvertError\nrange\nException: 5 and "
              "x\nnothing\nfirst again!\nkept\n1\n");
}

// The best match wins: 1 takes the integer version and 1.5 the double one, while a TB goes to the
// version for its parent TA. Length returns an integer, so the last call prints i2. The first line
// is all seven results in a row.
TEST_F(PascalPrograms, RoutinesOfOneNameDifferInTheirParameters) {
    // The default k = 3 stands in the class and not in the body, yet TC.Create('q') has to use it
    // and give q3. TD adds a version of Add for doubles without hiding the inherited one for
    // integers: d.Add(1) appends +1, and d.Add(2.5) appends ~25. The override doubles its text
    // before calling the parent, and is also reached through c, declared as TC, which gives &kk.
    // Fwd is called before its body appears, which 'forward' allows.
    EXPECT_EQ(Run(Language::Pascal, R"(type
  TA = class end;
  TB = class(TA) end;
  TC = class
    V: string;
    constructor Create; overload;
    constructor Create(n: integer); overload;
    constructor Create(const s: string; k: integer = 3); overload;
    procedure Add(n: integer); overload;
    procedure Add(const s: string); overload; virtual;
  end;
  TD = class(TC)
    procedure Add(const s: string); overload; override;
    procedure Add(d: double); overload;
  end;
constructor TC.Create; begin V := 'none'; end;
constructor TC.Create(n: integer); begin V := 'int' + IntToStr(n); end;
constructor TC.Create(const s: string; k: integer); begin V := s + IntToStr(k); end;
procedure TC.Add(n: integer); begin V := V + '+' + IntToStr(n); end;
procedure TC.Add(const s: string); begin V := V + '&' + s; end;
procedure TD.Add(const s: string); begin inherited Add(s + s); end;
procedure TD.Add(d: double); begin V := V + '~' + IntToStr(Round(d * 10)); end;
function Show(i: integer): string; overload; begin Result := 'i' + IntToStr(i); end;
function Show(d: double): string; overload; begin Result := 'd' + FloatToStr(d); end;
function Show(const s: string): string; overload; begin Result := 's' + s; end;
function Show(b: boolean): string; overload; begin Result := 'b'; end;
function Show(a: TA): string; overload; begin Result := 'a'; end;
function Show(a, b: integer): string; overload; begin Result := 'ii'; end;
function Fwd(a: integer): integer; forward;
function Fwd2(a: integer): integer; begin Result := Fwd(a) + 1; end;
function Fwd(a: integer): integer; begin Result := a * 2; end;
var c: TC; d: TD;
begin
  Print(Show(1) + Show(1.5) + Show('x') + Show(1 = 1) + Show(TB.Create) + Show(1, 2) + Show(Length(Show(2))));
  c := TC.Create; Print(c.V); c := TC.Create(5); Print(c.V); c := TC.Create('q'); Print(c.V); c := TC.Create('q', 8);
  c.Add(1); c.Add('z'); Print(c.V);
  d := TD.Create; d.Add(1); d.Add('z'); d.Add(2.5); Print(d.V);
  c := d; c.Add('k'); Print(c.V);
  Print(IntToStr(Fwd2(4)));
end.
)"),
              "i1d1.5sxbaiii2\nnone\nint5\nq3\nq8+1&z\nnone+1&zz~25\nnone+1&zz~25&kk\n9\n");
}

// A pointer made with @ stays tied to the variable, not to its contents. With p = @r, assigning
// Make(9) to r is seen through p as 9made, and p^ := head^ writes into r. That copies the record,
// so renaming r afterwards leaves the name n5 in the list.
TEST_F(PascalPrograms, PointersPointAtRecords) {
    // Push puts each node in front, so walking from the head gives 54321. Arrays inside records
    // are copied with them: y := x and then y.a[2] := 1 leaves x.a[2] at 8, hence 856. Likewise,
    // list[0].Value := 1 touches neither r2 nor list[1], and both print 77. When the list is
    // cleared, head moves on before Dispose(q), as the next pointer can't be read from a freed
    // node. Inside 'with x, n' the name a means x.a and not the global array.
    EXPECT_EQ(Run(Language::Pascal, R"(type
  PNode = ^TNode;
  TNode = record Value: integer; Name: string; Next: PNode; end;
  PInt = ^integer;
  TArr = array[0..3] of integer;
  PArr = ^TArr;
  TPair = record a: TArr; n: TNode; end;
var head, p, q: PNode; i, s: integer; r, r2: TNode; pi, pj: PInt; a, b: TArr; pa: PArr; x, y: TPair; list: array of TNode;
procedure Push(var h: PNode; v: integer);
var n: PNode;
begin New(n); n^.Value := v; n.Name := 'n' + IntToStr(v); n^.Next := h; h := n; end;
function Make(v: integer): TNode;
begin Result.Value := v; Result.Name := 'made'; end;
procedure Change(p: PNode); begin p^.Value := p^.Value + 1; end;
procedure ByRef(var n: TNode); begin n := Make(77); n.Name := n.Name + '!'; end;
begin
  head := nil;
  for i := 1 to 5 do Push(head, i);
  p := head; s := 0;
  while p <> nil do begin s := s * 10 + p^.Value; p := p^.Next; end;
  Print(IntToStr(s) + head^.Next^.Name);
  p := @r; r.Value := 3; Change(p); Change(@r); Print(IntToStr(r.Value));
  r := Make(9); Print(IntToStr(p^.Value) + p^.Name);
  p^ := head^; Print(r.Name); r.Name := 'own'; Print(head^.Name);
  New(pi); pi^ := 5; pj := pi; Inc(pj^); Print(IntToStr(pi^)); Dispose(pi);
  pa := @a; pa^[2] := 8; pa[3] := 9; Print(IntToStr(a[2] + a[3]));
  b := a; b[2] := 0; Print(IntToStr(a[2]));
  x.a := a; x.n.Value := 5; y := x; y.a[2] := 1; y.n.Value := 6; Print(IntToStr(x.a[2]) + IntToStr(x.n.Value) + IntToStr(y.n.Value));
  SetLength(list, 3); list[1] := Make(4); p := @list[1]; ByRef(list[1]); Print(IntToStr(p.Value) + list[1].Name);
  ByRef(r2); Print(r2.Name + IntToStr(r2.Value));
  r2 := list[1]; list[0] := r2; list[0].Value := 1; Print(IntToStr(r2.Value) + IntToStr(list[1].Value));
  while head <> nil do begin q := head; head := head^.Next; Dispose(q); end;
  with x, n do begin Value := 50; a[0] := 7; end; Print(IntToStr(x.n.Value) + IntToStr(x.a[0]));
  if (head = nil) and not Assigned(head) then Print('empty');
end.
)"),
              "54321n4\n5\n9made\nn5\nn5\n6\n17\n8\n856\n77made!\nmade!77\n7777\n507\nempty\n");
}

// A jump may leave a loop, go back to an earlier label or stand in the main program, and a label
// may be a name or a number.
TEST_F(PascalPrograms, GotoReachesLabelsAround) {
    // Find(12) tries 1 and 2 without success and leaves both loops at 3 * 4; i and j must keep
    // their values after the jump, as the line at the label prints them. Find(7) jumps back until
    // i is 5 and finds no product, since 7 is prime and j stops at 5. The Exit in front of 'done'
    // keeps that path from running on into the success line. The main loop passes label 10 four
    // times.
    EXPECT_EQ(Run(Language::Pascal, R"(label 10;
procedure Find(n: integer);
label done, again;
var i, j: integer;
begin
  i := 0;
again:
  Inc(i);
  for j := 1 to 5 do begin
    
      if i * j = n then goto done;
    


  end;
  if i < 5 then goto again;
  Print('not found'); Exit;
done: Print(IntToStr(i) + '*' + IntToStr(j));
end;
var k: integer;
begin
  Find(12); Find(7);
  k := 0;
  10: k := k + 1;
  if k < 4 then goto 10;
  Print(IntToStr(k));
end.
)"),
              "3*4\nnot found\n4\n");
}

// A variable of type TAnimalClass holds a class, and c.Create makes an object of whichever class
// that is. TDog and TCat have no constructor of their own, so the inherited one runs and stores
// the name, but the object is still a dog or a cat.
TEST_F(PascalPrograms, ClassesCanStandInVariables) {
    // Describe is written once in TAnimal and depends on the object at hand for both ClassName and
    // Speak. With Kinds holding TDog and TCat, the objects no0 and no1 answer Woof and Meow. Speak
    // is abstract in TAnimal, so Kinds must hold descendants that supply it. ClassType gives back
    // a class that can be compared with TDog, and ClassParent leads one step up, to TAnimal.
    EXPECT_EQ(Run(Language::Pascal, R"(uses SysUtils;
type
  TAnimal = class
  protected FName: string;
  public
    constructor Create(AName: string); virtual;
    function Speak: string; virtual; abstract;
    function Describe: string;
  end;
  TAnimalClass = class of TAnimal;
  TDog = class(TAnimal) public function Speak: string; override; end;
  TCat = class(TAnimal) public function Speak: string; override; end;
constructor TAnimal.Create(AName: string); begin inherited Create; FName := AName; end;
function TAnimal.Describe: string; begin Result := ClassName + ' ' + FName + ' says ' + Speak; end;
function TDog.Speak: string; begin Result := 'Woof'; end;
function TCat.Speak: string; begin Result := 'Meow'; end;
const Kinds: array[0..1] of TAnimalClass = (TDog, TCat);
var a: array[0..1] of TAnimal; i: integer; c: TAnimalClass;
begin
  for i := 0 to 1 do begin c := Kinds[i]; a[i] := c.Create('no' + IntToStr(i)); end;
  for i := 0 to 1 do Print(a[i].Describe);
  Print(a[0].ClassType = TDog); Print(a[0].InheritsFrom(TAnimal)); Print(TDog.ClassName); Print(a[1].ClassParent.ClassName);
  for i := 0 to 1 do a[i].Free;
end.
)"),
              "TDog no0 says Woof\nTCat no1 says Meow\ntrue\ntrue\nTDog\nTAnimal\n");
}

// A 'var' parameter must still reach the caller's variable when the routine is called through a
// variable, a parameter or an array element. This includes a change of length: Grow replaces the
// array that the caller holds by a longer one.
TEST_F(PascalPrograms, RoutinesInVariablesChangeVariables) {
    // b starts as 1, 2. Amp by 3 gives 3, 6; Grow appends the 2 passed by Apply; Amp by 2 gives 6,
    // 12, 4, and 6 + 120 + 400 is 526. A routine may be passed with or without '@'. The empty loop
    // calls v for 5, 7, 9 and 11 and ends there, as 11 is not below 10. The value m remembers the
    // object o, so two calls add its Tag twice. The array a then halves b and appends 0.5 as the
    // fourth element.
    EXPECT_EQ(Run(Language::Pascal, R"(type
  TBuf = array of double;
  TProcess = procedure(var b: TBuf; gain: double);
  TVisit = function(var n: integer): boolean;
  TMeth = procedure(var s: string) of object;
  TObj = class Tag: string; procedure Mark(var s: string); end;
procedure TObj.Mark(var s: string); begin s := s + Tag; end;
procedure Amp(var b: TBuf; gain: double); var i: integer; begin for i := 0 to High(b) do b[i] := b[i] * gain; end;
procedure Grow(var b: TBuf; gain: double); begin SetLength(b, Length(b) + 1); b[High(b)] := gain; end;
function Inc2(var n: integer): boolean; begin n := n + 2; Result := n < 10; end;
procedure Apply(p: TProcess; var b: TBuf); begin p(b, 2); end;
var b: TBuf; p: TProcess; v: TVisit; m: TMeth; o: TObj; n: integer; s: string; a: array[0..1] of TProcess; i: integer;
begin
  SetLength(b, 2); b[0] := 1; b[1] := 2; p := Amp; p(b, 3); Apply(Grow, b); Apply(@Amp, b); Print(b[0] + b[1] * 10 + b[2] * 100);
  v := Inc2; n := 3; while v(n) do; Print(n); o := TObj.Create; o.Tag := '!'; m := o.Mark; s := 'x'; m(s); m(s); Print(s);
  a[0] := Amp; a[1] := Grow; for i := 0 to 1 do a[i](b, 0.5); Print(Length(b)); Print(b[3]);
end.
)"),
              "526\n11\nx!!\n4\n0.5\n");
}

// Class functions can be virtual too: Kind called on an object, on a class variable or on the
// class itself runs the version of the actual class. Through k the answer changes from text/base
// to base once TBase is assigned.
TEST_F(PascalPrograms, WhatBelongsToClassesCanBeOverridden) {
    // TBase.Clone asks ClassType for the real class, so for a TText it makes another TText, and
    // the virtual Assign copies S into it. If it made a plain TBase, the 'as TText' in the
    // override would fail. The override then adds the star, giving hi*. TPairs has a record
    // without a name as its element, and TStack declares TItem inside itself; the type is used in
    // its own methods, where Push stores a copy of the local record i.
    EXPECT_EQ(Run(Language::Pascal, R"(type
  TBase = class
    function Clone: TBase; virtual;
    procedure Assign(Source: TBase); virtual;
    class function Kind: string; virtual;
  end;
  TBaseClass = class of TBase;
  TText = class(TBase)
    S: string;
    function Clone: TBase; override;
    procedure Assign(Source: TBase); override;
    class function Kind: string; override;
  end;
  TPairs = array of record k: string; v: integer; end;
  TStack = class
  private type TItem = record v: integer; end;
  private FA: array of TItem;
  public procedure Push(v: integer); function Top: integer;
  end;
function TBase.Clone: TBase; begin Result := TBaseClass(ClassType).Create; Result.Assign(Self); end;
procedure TBase.Assign(Source: TBase); begin end;
class function TBase.Kind: string; begin Result := 'base'; end;
function TText.Clone: TBase; begin Result := inherited Clone; (Result as TText).S := (Result as TText).S + '*'; end;
procedure TText.Assign(Source: TBase); begin if Source is TText then S := TText(Source).S; end;
class function TText.Kind: string; begin Result := 'text/' + inherited Kind; end;
procedure TStack.Push(v: integer); var i: TItem; begin i.v := v; SetLength(FA, Length(FA) + 1); FA[High(FA)] := i; end;
function TStack.Top: integer; begin Result := FA[High(FA)].v; end;
var t: TText; c: TBase; k: TBaseClass; p: TPairs; s: TStack;
begin
  t := TText.Create; t.S := 'hi'; c := t.Clone; Print(TText(c).S); Print(c.Kind); k := TText; Print(k.Kind); k := TBase; Print(k.Kind); Print(TText.Kind);
  SetLength(p, 1); p[0].k := 'a'; p[0].v := 2; Print(p[0].k); s := TStack.Create; s.Push(4); Print(s.Top);
end.
)"),
              "hi*\ntext/base\ntext/base\nbase\ntext/base\na\n4\n");
}
