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
         "1Division by zero\n0\n"},
        {"On Error Resume Next\nFor i = 1 To 3\nEditor.Fail\nIf i = 2 Then Exit For\nNext\nPrint i", "2\n"},
        {"On Error Resume Next\nDim a(2) As Integer\na(7) = 1\na(1) = 4\nPrint a(1)\nOn Error GoTo 0\na(7) = 1",
         "4\n7: The index 7"},
        {"Sub S()\nOn Error Resume Next\nEditor.Fail\nPrint Err.Description\nEnd Sub\nS\nEditor.Fail",
         "the disk is full\n7: the disk"},
        {"On Error Resume Next\nDo\nx = 1 \\ 0\nLoop", "4: stopped"},
        {"On Error GoTo Trouble", "1: 'On Error' needs the label 'trouble'"},
    };
    for (const auto& one : cases) {
        Polls = 20;
        const std::string result = Run(Language::Basic, one.source);
        EXPECT_TRUE(result.starts_with(one.printed)) << one.source << "\n" << result;
    }
}
