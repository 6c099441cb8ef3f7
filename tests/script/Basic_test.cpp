#include "ScriptRunner.h"

struct Basic : ScriptRunner {};

TEST_F(Basic, BasicDoesWhatItsUsersKnow) {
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

TEST_F(Basic, BasicGoesOnBehindErrorsWhenAsked) {
    const struct {
        const char *source, *printed;
    } cases[] = {
        {"On Error Resume Next\nx = 5 \\ 0\nPrint Err.Number & Err.Description\nErr.Clear\nPrint Err.Number",
         "11Division by zero\n0\n"},
        {"On Error Resume Next\nFor i = 1 To 3\nEditor.Fail\nIf i = 2 Then Exit For\nNext\nPrint i", "2\n"},
        {"On Error Resume Next\nDim a(2) As Integer\na(7) = 1\na(1) = 4\nPrint a(1)\nOn Error GoTo 0\na(7) = 1",
         "4\n7: The index 7"},
        {"Sub S()\nOn Error Resume Next\nEditor.Fail\nPrint Err.Description\nEnd Sub\nS\nEditor.Fail",
         "the disk is full\n7: the disk"},
        {"On Error Resume Next\nDo\nx = 1 \\ 0\nLoop", "4: stopped"},
        {"Sub S(n)\nOn Error GoTo h\nFor i = 1 To 3\nPrint 6 \\ (i - n)\nNext\nExit Sub\nh: For j = 1 To 2 : k = k & "
         "\"x\" : "
         "Next\nPrint k & Err.Description\nResume Next\nEnd Sub\nS 2",
         "-6\nxxDivision by zero\n6\n"},
        {"On Error GoTo h\nPrint 4 \\ x\nEnd\nh: x = 2 : Resume", "2\n"},
        {"Sub S\nOn Error GoTo h\nx = 1 \\ 0\nh: x = 2 \\ 0\nEnd Sub\nOn Error GoTo g\nS\nPrint 1\ng: Print "
         "Err.Description & 2",
         "Division by zero2\n"},
        {"On Error GoTo h\nErr.Raise 513, , \"own\"\ng: Print \"g\" : x = 1 \\ 0\nh: Print Err.Number & "
         "Err.Description\n"
         "If Err = 513 Then Resume g",
         "513own\ng\n11Division by zero\n"},
        {"On Error GoTo h\nIf True Then\nh: End If", "1: 'On Error' needs"},
        {"Print 1\nResume", "2: 'Resume' needs"},
        {"On Error GoTo Trouble", "1: 'On Error' needs the label 'trouble'"},
    };
    for (const auto& one : cases) {
        Polls = 50;
        const std::string result = Run(Language::Basic, one.source);
        EXPECT_TRUE(result.starts_with(one.printed)) << one.source << "\n" << result;
    }
}

TEST_F(Basic, TheWholeLanguageIsThere) {
    const struct {
        const char *source, *printed;
    } cases[] = {
        // Types and enumerations
        {"Type P\nX As Integer\nN(2) As String\nEnd Type\nDim a As P, b As P, c(1 To 2) As P\na.X = 1 : a.N(1) = "
         "\"n\"\nb = a : b.X "
         "= 2\nWith c(2)\n.X = 3 : .N(0) = .X & \"!\"\nPrint .N(0)\nEnd With\nPrint a.X & b.X & b.N(1) & c(2).X",
         "3!\n12n3\n"},
        {"Enum E\nA\nB = 5\nC\nEnd Enum\nConst X = 2, Y = \"y\"\nPrint A & C & E.B & X & Y", "0652y\n"},
        // Statements
        {"For i = 1 To 2\nFor j = 1 To 2\nPrint i & j\nNext j, i\nPrint i", "11\n12\n21\n22\n3\n"},
        {"Do\nFor i = 1 To 5\nIf i = 2 Then Continue For\nIf i = 4 Then Exit Do\nNext\nLoop\nPrint i", "4\n"},
        {"Do Until x >= 3 : x += 1 : Loop\nDo : x *= 2 : Loop While x < 9\nWhile x > 10 : x -= 1 : Wend\nPrint x",
         "10\n"},
        {"For x = 7 To 9\nSelect Case x\nCase Is < 8: Print \"a\"\nCase 1, 8 To 8: Print \"b\"\nCase Else: Print "
         "\"c\"\nEnd "
         "Select\nNext",
         "a\nb\nc\n"},
        {"10 i = i + 1\nIf i < 3 Then GoTo 10\nPrint _\n  i", "3\n"},
        {"Option Explicit\nDim a\na = 1\nb = 2", "4: 'b' isn't declared"},
        // Routines
        {"Sub S(a, ByVal b, Optional c = 5, Optional d)\na = a & b & c & IsMissing(d) : b = 0\nEnd Sub\nx = 1 : y = "
         "2\nS x, y\nPrint x & "
         "y\nS x, d:=3, b:=4\nPrint x",
         "125True2\n125True45False\n"},
        {"Function S(ParamArray v())\nFor Each e In v : S = S + e : Next\nEnd Function\nPrint S(1, 2.5, 3) & "
         "UBound(Array(1, 2))",
         "6.51\n"},
        {"Function N\nStatic k As Integer\nk = k + 1 : N = k\nEnd Function\nN : N\nPrint N", "3\n"},
        {"Class C\nFunction F(a As Integer) : Return \"i\" : End Function\nFunction F(a As String) : Return \"s\" : "
         "End Function\nFunction F() : "
         "Return 0 : End Function\nEnd Class\nDim c As New C, v = c\nPrint c.F(1) & c.F(\"\") & c.F & v.F(1)",
         "is0i\n"},
        // Arrays
        {"Option Base 1\nDim a(3), m(2, 0 To 4) As Double\nm(2, 4) = 1.5\nReDim Preserve m(2, 0 To 5)\nPrint LBound(a) "
         "& UBound(a) & m(2, 4) "
         "& UBound(m, 2)\na(0) = 1",
         "131.55\n6: The index 0 is outside"},
        {"Dim a() As Integer, b\nReDim a(2) : a(1) = 7\nb = a : b(1) = 8\nReDim Preserve a(5)\nPrint a(1) & "
         "b(1)\nReDim a(5)\nPrint a(1)\nDim "
         "c() As String = Split(\"x,y\", \",\")\nErase b\nPrint c(1) & IsArray(b)",
         "78\n0\nyFalse\n"},
        // Operators
        {"Print 2 ^ 3 ^ 2 & -2 ^ 2 & 7 \\ 2 * 2 & 12 Mod 7 + 1\nn = 6\nPrint (n And 3) & (n Or 1) & (n Xor 2) & Not "
         "n\nPrint (True Eqv "
         "False) & (False Imp True) & (5 > 3) + 1",
         "64-416\n274-7\nFalseTrue0\n"},
        {"Print \"3\" + 4 & \"a\" + \"b\"\nPrint (\"track 12\" Like \"t*#[0-9]\") & (\"a\" Like \"[!a-c]\")\nPrint s & "
         "\"x\" : s = 1",
         "7ab\nTrueFalse\nx\n"},
        {"Dim d As New Dictionary, c As New Collection\nFor Each w In Split(\"a b a\") : d(w) = d(w) + 1 : Next\nFor "
         "Each k In d : Print k & "
         "d(k) : Next\nc.Add 5 : c.Add 6, \"Six\" : c.Add 4, , 1 : c.Remove 2\nPrint c(1) & c(\"six\") & c.Count & "
         "d.Exists(\"z\")\nd.Add \"a\", 0",
         "a2\nb1\n462False\n6: The dictionary has a 'a' already"},
        // Objects of the host
        {"With Editor\n.Length = 5 : .SetSampleAt 1, 0, .GetSampleAt(0, 0) * 0.5\nPrint .Length & .GetSampleAt(1, "
         "0)\nEnd With\nIf "
         "Editor.GetSelection(a, b) Then Print a + b",
         "50.25\n30\n"},
        {"Dim t As New TSample, v\nSet v = t : v.Length = 7 : t.SetSampleAt 2, Value:=0.25, Channel:=0\nWith v\nPrint "
         ".Length & t.GetSampleAt(2, "
         "0)\nEnd With\nPrint (v Is t) & TypeName(v) & (Editor Is v)\nt.Free\nPrint v.Length",
         "70.25\nTrueTSampleFalse\n8: This object has been freed"},
        {"Print 12.6 Mod 5 & 12 Mod 4.3\nDim i As Integer, v\nv = 2.7 : i = v : Print i & \"5\" * \"2\"\nv = \"a\" * 2",
         "30\n310\n4: 'a' is no number"},
        // Errors
        {"Try\nThrow New ArgumentException(\"bad\")\nCatch e As DivideByZeroException\nPrint 0\nCatch e As "
         "ArgumentException When "
         "e.Message = \"bad\"\nPrint e.Message\nFinally\nPrint 1\nEnd Try",
         "bad\n1\n"},
    };
    for (const auto& one : cases) {
        const std::string result = Run(Language::Basic, one.source);
        EXPECT_TRUE(result.starts_with(one.printed)) << one.source << "\n" << result;
    }
}

TEST_F(Basic, ClassesInBothStylesWork) {
    EXPECT_EQ(Run(Language::Basic, R"(Class Animal
    Private _name As String
    Protected legs As Integer = 4
    Public Shared Count As Integer
    Public Sub New(name As String)
        _name = name : Count += 1
    End Sub
    Public Property Name As String
        Get
            Return _name
        End Get
        Set(value As String)
            _name = value & "!"
        End Set
    End Property
    Public Overridable Function Speak()
        Return "..."
    End Function
    Public Function Describe() As String
        Describe = Me.Name & Speak() & legs
    End Function
End Class
Class Dog
    Inherits Animal
    Public Overrides Function Speak()
        Return "Woof" & MyBase.Speak()
    End Function
End Class
Class Stack
    Private items(), n As Integer
    Private Sub Class_Initialize()
        ReDim items(9)
    End Sub
    Property Get Count() As Integer
        Count = n
    End Property
    Property Let Item(i, v)
        items(i) = v : n = n + 1
    End Property
    Property Get Item(i)
        Item = items(i)
    End Property
End Class
Structure Note
    Public Pitch As Integer
    Function Up(n)
        Return Pitch + n
    End Function
End Structure
Dim a As Animal = New Dog("Rex"), v
a.Name = "Max"
Print a.Describe() & Animal.Count & TypeName(a) & (TypeOf a Is Dog)
Set v = New Stack
v.Item(2) = "two"
Print v.Item(2) & v.Count
Dim n(1) As Note, m As Note
m.Pitch = 60 : n(1) = m : m.Pitch = 1
Print n(1).Up(7))"),
              "Max!Woof...41DogTrue\ntwo1\n67\n");
    EXPECT_EQ(Run(Language::Basic, "Class C\nPrivate a\nEnd Class\nDim c As New C\nPrint c.a"),
              "5: 'a' is only known inside of 'C'");
}

TEST_F(Basic, TheLibraryIsThatOfBothKinds) {
    const struct {
        const char *source, *printed;
    } cases[] = {
        {"Format(3.14159, \"0.00\") & Format(1234567.891, \"#,##0.0\") & Format(0.256, \"0%\") & Format(7, \"000\")",
         "3.141,234,567.926%007"},
        {"Format(2.5, \"0\") & Format(2.675, \"0.00\") & Format(-0.4, \"0\") & Format(0.5, \"#.##\")", "32.680.5"},
        {"Format(5, \"Fixed\") & Format(-1234.5, \"Standard\") & Format(0.5, \"Percent\") & Format(99999, \"0.0E+00\")",
         "5.00-1,234.5050.00%1.0E+05"},
        {"Format(-5, \"0;(0)\") & Format(0, \"0;-0;none\") & Format(1.5, \"0.0 \"\"dB\"\"\") & Format(1e15, \"#,##0\")",
         "(5)none1.5 dB1,000,000,000,000,000"},
        {"InStr(\"hello\", \"l\") & InStr(4, \"hello\", \"l\") & InStrRev(\"hello\", \"l\") & InStr(1, \"A\", \"a\", "
         "vbTextCompare)",
         "3441"},
        {"Mid(\"hello\", 2, 3) & Left(\"abc\", 2) & Right(\"aäö\", 2) & StrReverse(\"aä\") & Replace(\"aXbX\", \"X\", "
         "\"-\", 1, 1)",
         "ellabäöäaa-bX"},
        {"String(3, \"x\") & Str(5) & Hex(255) & Oct(8) & Val(\" 1 2.5x\") & Join(Filter(Array(\"ab\", \"c\"), \"a\")) "
         "& Len(vbCrLf)",
         "xxx 5FF1012.5ab2"},
        {"Round(2.5) & Round(3.14159, 2) & Fix(-2.5) & Int(-2.5) & CInt(\"7\") & Sgn(-3) & IIf(1 > 2, 1, 2) & "
         "Choose(2, 1, 3)",
         "23.14-2-37-123"},
        {"IsNumeric(\"12\") & IsNumeric(\"x\") & TypeName(1.5) & TypeName(\"\") & VarType(True) & IsEmpty(Empty)",
         "TrueFalseDoubleString11True"},
        {"\"Hello\".Substring(1, 3).ToUpper() & \"a b\".Split(\" \")(1) & \"x\".PadLeft(3) & (1.5).ToString(\"0.00\") "
         "& Math.Max(1, 2)",
         "ELLb  x1.502"},
        {"$\"{1 + 1:0.0} {\"\"}\" & String.Format(\"{0}-{1:000}\", 1, 2)", "2.0 1-002"},
    };
    for (const auto& one : cases)
        EXPECT_EQ(Run(Language::Basic, std::string("Print ") + one.source), std::string(one.printed) + "\n")
            << one.source;
    EXPECT_EQ(
        Run(Language::Basic,
            "s = \"Hello\" : Mid(s, 1, 2) = \"JEL\" : Print s\nRandomize 5 : x = Rnd : Randomize 5 : Print x = Rnd"),
        "JEllo\nTrue\n");
}

TEST_F(Basic, GoSubReturnsIntoOpenLoops) {
    const struct {
        const char *source, *printed;
    } cases[] = {
        {"For i = 1 To 2\nFor Each v In Array(\"a\", \"b\")\nGoSub show\nNext\nNext\nEnd\n"
         "show: s = s & F(i) & v: GoSub tell: Return\ntell: Print s: Return\n"
         "Function F(x)\nFor j = 1 To 3: F = F + j * x: Next\nEnd Function",
         "6a\n6a6b\n6a6b12a\n6a6b12a12b\n"},
        {"10 FOR I = 1 TO 3\n20 ON I GOSUB 50, 60\n30 NEXT I\n40 END\n50 PRINT \"ONE\": RETURN\n60 PRINT "
         "\"TWO\"\n70 RETURN",
         "ONE\nTWO\n"},
        {"Sub S\nGoSub a\nPrint 2\nExit Sub\na: Print 1\nReturn\nEnd Sub\nS", "1\n2\n"},
        {"On Error GoTo h\nFor i = 1 To 2\nx = 1 \\ 0\nNext\nPrint i\nEnd\nh: For k = 1 To 2: GoSub a: Next\nResume "
         "Next\na: Print k: Return",
         "1\n2\n1\n2\n3\n"},
        {"GoSub a\na: Return", "2: 'Return' without 'GoSub'"},
        {"Try\nGoSub a\nCatch\nEnd Try\na: Return", "2: 'GoSub' can't stand inside of 'Try'"},
    };
    for (const auto& one : cases) {
        const std::string result = Run(Language::Basic, one.source);
        EXPECT_TRUE(result.starts_with(one.printed)) << one.source << "\n" << result;
    }
}

TEST_F(Basic, PrintHoldsLinesAndSpacesNumbers) {
    EXPECT_EQ(Run(Language::Basic,
                  "For i = 1 To 3: Print i;: Next\nPrint\nConsole.Write(\"x\")\nPrint \"y\", 1\nPrint "
                  "\"a\"; -1; \"b\"\nMsgBox \"m\", 64, \"t\"\nPrint \"rest\";"),
              " 1  2  3 \nxy\t1\na-1 b\n[m]\nrest\n");
}

TEST_F(Basic, OptionCompareTextHoldsEverywhere) {
    EXPECT_EQ(
        Run(Language::Basic,
            "Option Compare Text\nDim v = \"B\"\nPrint (\"ABC\" = \"abc\") & (\"a\" < v) & InStr(\"xAb\", "
            "\"aB\") & (\"Track 1\" Like \"t*#\") & Replace(\"aA\", \"a\", \"x\") & StrComp(\"a\", \"A\")\nSelect "
            "Case v\nCase \"b\": Print 1\nEnd Select"),
        "TrueTrue2Truexx0\n1\n");
}

TEST_F(Basic, SlipsAreToldWhereTheyAre) {
    const struct {
        const char *source, *message;
    } cases[] = {
        {"x = 1\nFor i = 1 To 3\nPrint i", "2: 'Next' is missing"},
        {"Sub A\nIf x Then\nPrint 1\nEnd Sub", "4: 'End If' is expected here for line 2, not 'End Sub'"},
        {"Function F\nF = 1\nEnd Sub", "3: 'End Function' is expected"},
        {"Sub A\nPrint 1\nSub B\nEnd Sub", "3: 'Sub' can't begin in here"},
        {"x = 1\nIf x == 1 Then Print 1", "2: Basic compares with '='"},
        {"x++", "1: Write 'x = x + 1'"},
        {"Dim a(3)\na[1] = 2", "2: The elements of an array"},
        {"x = 1;", "1: Lines end without ';'"},
        {"Dim c As Collection\nc.Add 1", "2: There is no object to ask for 'add'"},
    };
    for (const auto& one : cases) {
        const std::string result = Run(Language::Basic, one.source);
        EXPECT_TRUE(result.starts_with(one.message)) << one.source << "\n" << result;
    }
}

TEST_F(Basic, ClassesOfTheOtherKindWork) {
    EXPECT_EQ(Run(Language::Basic, R"(Module M
    Class Node
        Public Enum Kind
            Leaf
            Inner
        End Enum
        Public [Next] As Node
        Public ReadOnly Value As Integer
        Public What As Kind = Kind.Inner
        Public Sub New(value As Integer)
            Me.Value = value
        End Sub
        Public Overrides Function ToString() As String
            Return "<" & Value & ">"
        End Function
    End Class
    Delegate Function Change(x As Double) As Double
    Function Square(x As Double) As Double
        Return x * x
    End Function
    Function Twice(f As Change, x As Double) As Double
        Return f(f(x))
    End Function
    Sub Main(args As String())
        Dim a As New Node(5), o As Object = a
        a.Next = New Node(6)
        Console.WriteLine($"{a,5}|{a.Next.Value:000}|{a.What = Node.Kind.Inner}")
        Console.WriteLine(o)
        Console.WriteLine(CType(o, Node).Next.Value & CType("7", Integer) & (TryCast(o, Exception) Is Nothing))
        Console.WriteLine(Twice(AddressOf Square, 3) & TypeName(a) & a.GetType().Name)
        Try
            Throw New ApplicationException("outer", New Exception("inner"))
        Catch e As Exception
            Console.WriteLine(e.Message & e.InnerException.Message & If(Nothing, "none"))
        End Try
        Using u As New Node(1)
            Console.WriteLine(u.Value)
        End Using
    End Sub
End Module)"),
              "  <5>|006|True\n<5>\n67True\n81NodeNode\nouterinnernone\n1\n");
}

TEST_F(Basic, AStructureIsCopiedWhereItIsDeclared) {
    EXPECT_EQ(Run(Language::Basic,
                  "Structure Spot\nPublic X As Integer\nPublic Sub Shift()\nX = X + 1\nEnd Sub\nEnd Structure\n"
                  "Dim g As Spot\ng.X = 1\nSub S()\nDim b As Spot = g\nb.X = 5\nPrint b.X & g.X\nEnd Sub\nS"),
              "51\n");
}
