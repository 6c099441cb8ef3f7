// Scripts on the sample of an editor, with their dialogs used by mouse and keys.
#include "controls/text/QuickMemo.h"
#include "core/AllTools.h"
#include "core/FileTools.h"
#include "tools/scripts/ScriptDialog.h"
#include "tools/ToolWindow.h"

namespace {

struct Scripts : TToolTest {
    const String Folder = GetTempFolder() + NewGUIDString() + L"\\";
    const std::vector<uint8_t> Before = BytesOf(*Sample);

    String Write(const std::string& text, const String& name = L"Test.QXSCRIPT") {
        ForceFolders(Folder);
        TFileStream(Folder + name, fmCreate).WriteBuffer(text.data(), text.size());
        return Folder + name;
    }
    // Runs it and does the steps in the dialogs that it opens. False when they left one open, or there was none.
    bool Run(const std::string& text, Steps steps = {}) { return Use(Write(text), std::move(steps)); }
    bool Use(const String& file, Steps steps) {
        const TModalScript script(std::move(steps), [] {
            TForm* const form = Screen->ActiveForm();
            if (!form || !form->IsModal()) return false;
            form->ModalResult = mrCancel;
            return true;
        });
        Editor.Tools->RunScript(file);
        EXPECT_EQ(Application->ModalLevel(), 0);
        EXPECT_EQ(Editor.EditDepth(), 0);
        return script.IsDone() && !script.StayedOpen();
    }
    // The name of the last region, where these scripts leave their results.
    std::string Answer() { return Sample->RegionCount() ? Sample->Regions.back().Name : ""; }
    static String Message() { return Find<TQuickMemo>(L"DescriptionMemo").Text(); }
    void ExpectUndoRestoresAll() {
        if (BytesOf(*Sample) != Before || Sample->RegionCount() != 4) Editor.Undo->Undo();  // else there is no step
        EXPECT_EQ(BytesOf(*Sample), Before);
        EXPECT_EQ(Sample->RegionCount(), 4);
    }
};

TEST_F(Scripts, AllLanguagesEditTheSampleAsOneStep) {
    const char* const sources[] = {
        R"(var a, b, r: integer; t: TSample;
begin
  Editor.GetSelectionS(a, b);
  t := TSample.Create; t.Length := 100; t.SineFromTo(0, 99, 480, 0, 0.5);
  r := 48000; EditorSample.PasteFromTo(t, r, b, 1); t.Free;
  EditorSample.ReverseFromTo(0, a - 1); EditorSample.SetSampleAt(5, 7, 0.25);
  inc_(r, 2);
  EditorSample.AddRegion('Ä' + IntToStr(r) + '-' + IntToStr(b), 400000, 400100);
end.)",
        R"(script "Test" language javascript;
let a, b;
Editor.GetSelectionS(a, b);
const t = new TSample(); t.Length = 100; t.SineFromTo(0, 99, 480, 0, 0.5);
let r = 48000; EditorSample.PasteFromTo(t, r, b, 1); t.Free();
EditorSample.ReverseFromTo(0, a - 1); EditorSample.SetSampleAt(5, 7, 0.25);
inc_(r, 2);
EditorSample.AddRegion("Ä" + r + "-" + b, 400000, 400100);)",
        R"(script "Test" language basic;
Dim a As Integer, b As Integer, r As Integer, t As New TSample
Editor.GetSelectionS a, b
t.Length = 100 : t.SineFromTo 0, 99, 480, 0, 0.5
r = 48000 : EditorSample.PasteFromTo t, r, b, 1 : t.Free
EditorSample.ReverseFromTo 0, a - 1 : EditorSample.SetSampleAt 5, 7, 0.25
inc_ r, 2
EditorSample.AddRegion "Ä" & r & "-" & b, 400000, 400100)"};
    Editor.SetSelection(1, 2);  // from the first half second on
    for (const char* const source : sources) {
        const int steps = Editor.Undo->UndoCount();
        EXPECT_TRUE(Run(source)) << source;
        EXPECT_EQ(Editor.Undo->UndoCount(), std::min(steps + 1, 20));
        EXPECT_EQ(Editor.Undo->UndoItemAt(0)->Name, L"script: test");
        EXPECT_EQ(Answer(), "Ä48002-48099") << source;
        EXPECT_EQ(Sample->GetSample(5, 0), 0.25f);
        EXPECT_NEAR(Sample->GetSample(48025, 0), 0.5f, 1e-3);
        ExpectUndoRestoresAll();
        Editor.Undo->ClearUndo();
    }
}

TEST_F(Scripts, RangesMayReachAnywhereAndRegionsFollow) {
    const struct {
        const char *code, *answer;
    } cases[] = {
        {"s.AmpFromTo(-100, 1000000000, 0.5); a := Round(s.GetSampleAt(-5, 3) * 1000)", "-250"},
        {"s.SetSampleAt(-1, 0, 1); s.SetSampleAt(s.Length, 0, 1); s.ReverseFromTo(500, 100); s.SineFromTo(9, 1, 1, 0); "
         "a := Round(s.GetSampleAt(500, 0) * 100)",
         "-50"},
        {"s.TrimFromTo(10, 19); a := s.Length * 100 + s.RegionCount", "1000"},
        {"s.Length := 5; s.DeleteFromTo(0, 99); s.AmpFromTo(0, 9, 2); s.SetSampleAt(0, 0, 1); a := s.Length; s.Length "
         ":= 9",
         "0"},
        {"r := s.GetRegion(1); s.AddRegion('new', 60000); r.KeyNum := -7; r.SampleEnd := 1000000000; "
         "if s.GetRegion(2) = r then a := s.GetRegion(2).SampleEnd * 10 - r.KeyNum",
         "4800001"},
        {"a := s.AddRegion('new', 500, 100); r := s.GetRegion(a); a := r.SampleStart * 1000 + r.SampleEnd", "100500"},
        {"r := s.GetRegion(0); r.SampleStart := 80000; s.AmpFromTo(0, 0, 1); r.SampleEnd := 90000; "
         "a := r.SampleStart + r.SampleEnd",
         "170000"},
        {"r := s.GetRegion(3); r.SampleEnd := 5; s.GetRegion(2).SampleStart := MaxInt; s.Length := 400000; "
         "a := r.SampleStart * 10 + s.RegionCount",
         "54"},
        {"s.DeleteRegion(-1); s.DeleteRegion(4); a := s.RegionCount; if s.GetRegion(4) = nil then Inc(a, 10)", "14"},
        {"x := -20; s.PasteFromTo(s, x, y, 0); a := s.Length * 10 + x + y", "10079999"},
        {"s.Samplerate := 24000; s.NumChans := 2; a := s.Length + s.NumChans + NF_All", "240009"},
        {"s.Free; a := s.Length", "480000"},
        {"s.LoadFromFile(ScriptPath + 'nothing.wav'); if Length(CRLF) = 2 then a := s.Length", "480000"},
    };
    for (const auto& one : cases) {
        EXPECT_TRUE(Run(std::string("var s: TSample; r: TRegion; a, x, y: integer; begin s := EditorSample; ") +
                        one.code + "; s.AddRegion(IntToStr(a), MaxInt); end."))
            << one.code;
        EXPECT_EQ(Answer(), one.answer) << one.code;
        ExpectUndoRestoresAll();
    }
}

TEST_F(Scripts, ThePlainRoutinesAreInAllLanguages) {
    const char* const sources[] = {
        "var x: integer; begin x := 7; dec_(x, 5); EditorSample.AddRegion(IntToStr(-12) + FloatToStr(0.1) + "
        "IntToStr(Round(2.5) + Round(3.5) * 10 + x * 100), MaxInt); end.",
        "script x language javascript; let x = 7; dec_(x, 5); EditorSample.AddRegion(IntToStr(-12) + FloatToStr(0.1) + "
        "IntToStr(Round(2.5) + Round(3.5) * 10 + x * 100), 9999999);",
        "script x language basic;\nx = 7 : dec_ x, 5\nEditorSample.AddRegion IntToStr(-12) & FloatToStr(0.1) & "
        "IntToStr(Round(2.5) + Round(3.5) * 10 + x * 100), 9999999"};
    for (const char* const source : sources) {
        EXPECT_TRUE(Run(source)) << source;
        EXPECT_EQ(Answer(), "-120.1242") << source;
    }
}

// Whatever goes wrong is shown with its line, and one undo brings everything back.
TEST_F(Scripts, FaultsAreToldAndLeaveAUsableEditor) {
    const wchar_t* const noNumber =
        L"Error while running:\rUnhandled exception \"A sample can't hold this value: it is no number, or infinite\" "
        L"at "
        L"line 2";
    const struct {
        const char* source;
        const wchar_t* message;
    } cases[] = {
        {"script x language pascal;\nbegin\n  Nonsense;\n  Junk;\nend.",
         L"There was an error compiling the script.\r'nonsense' is unknown at line 3:   Nonsense;\r'junk' is"},
        {"begin EditorSample.Length := 5;\nEditorSample.GetRegion(99).Name := 'a'; end.",
         L"Error while running:\rUnhandled exception \"There is no object here (nil)\" at line 2 in module "
         L"\"Test.QXSCRIPT\""},
        {"var r: TRegion; begin r := EditorSample.GetRegion(0); EditorSample.DeleteRegion(0);\nr.Name := 'a'; end.",
         L"Error while running:\rUnhandled exception \"This object has been freed already\" at line 2"},
        {"var t: TSample; begin t := TSample.Create; t.Free; t.Free; end.",
         L"Error while running:\rUnhandled exception \"This object has been freed already\""},
        {"var t: TSample; r: TRegion; begin t := TSample.Create; r := TRegion.Create; end.",
         L"Some objects weren't destroyed by the script.\rMake sure"},
        {"script x language javascript;\nEditorSample.SetSampleAt(0, 0, 0 / 0);", noNumber},
        {"script x language javascript;\nEditorSample.AmpFromTo(0, 9, {gain: 1}.gian);", noNumber},
        {"script x language javascript;\nEditorSample.NormalizeFromTo(0, 9, Infinity);", noNumber},
        {"script x language javascript;\nEditorSample.NoiseFromTo(0, 9, 0, 0 / 0);", noNumber},
        {"script x language javascript;\nEditorSample.SineFromTo(0, 9, 440, {}.phase);", noNumber},
        {"begin EditorSample.Length := MaxInt; end.",
         L"Error while running:\rUnhandled exception \"The result would take more than 2 GB"},
        {"begin ShowMessage('hello'); end.", L"hello"},
        {"script x language javascript;\nalert('hello');", L"hello"},
    };
    for (const auto& one : cases) {
        String message;
        EXPECT_TRUE(Run(one.source, {[&] {
                                         if (getenv("TOOL_PICTURES")) TakePicture();
                                         message = Message();
                                     },
                                     [] { TypeKey(VK_ESCAPE); }}))
            << one.source;
        EXPECT_TRUE(message.starts_with(one.message)) << one.source << "\n" << StringToUtf8(message);
        EXPECT_TRUE(std::isfinite(Sample->GetSample(5, 0)));
        ExpectUndoRestoresAll();
    }
}

TEST_F(Scripts, TryAgainReadsTheFileAnew) {
    EXPECT_TRUE(
        Run("begin Nonsense; end.", {[&] { Write("begin EditorSample.Length := 7; end."); }, [] { Click(L"OKBtn"); }}));
    EXPECT_EQ(Sample->Length, 7);
    ExpectUndoRestoresAll();
}

TEST_F(Scripts, EnterClosesMessagesButRunsNothingWhileValuesAreTyped) {
    const auto enter = [] { TypeKey(VK_RETURN); };
    EXPECT_TRUE(Run("begin ShowMessage('a'); ShowMessage('b'); EditorSample.Length := 9; end.", {enter, enter}));
    EXPECT_EQ(Sample->Length, 9);
    EXPECT_TRUE(Run("begin Nonsense; end.", {[&] { Write("begin EditorSample.Length := 7; end."); }, enter}));
    EXPECT_EQ(Sample->Length, 7);
    EXPECT_FALSE(
        Run("var d: TScriptDialog; begin d := CreateScriptDialog('a', 'b'); d.AddInput('c', 1); d.Execute; "
            "d.Free; end.",
            {enter}));
}

// A melody is thousands of short sounds: the host would have to draw each of them.
TEST_F(Scripts, OnlyLongSoundsTellHowFarTheyAre) {
    struct TListener {
        std::vector<String> Captions;
        void Report(TObject*, int, int) { Captions.push_back(ThreadProgress().Caption); }
    } listener;
    ThreadProgress() = {Bind<&TListener::Report>(&listener), L"Restoring..."};
    Run("var i: integer; begin for i := 0 to 99 do EditorSample.SineFromTo(i, i + 99, 440, 0); "
        "for i := 0 to 99 do EditorSample.NoiseFromTo(i, i + 99); "
        "EditorSample.SineFromTo(0, 70000, 440, 0); EditorSample.NoiseFromTo(0, 70000); end.");
    ThreadProgress() = {};
    for (const wchar_t* const caption : {L"Generating a tone...", L"Generating noise..."})
        EXPECT_EQ(std::ranges::count(listener.Captions, caption), 1);
    EXPECT_EQ(std::ranges::count(listener.Captions, L"Restoring..."), 0);
}

TEST_F(Scripts, EscapeStopsAnEndlessScript) {
    String message;
    const String file = Write("begin while true do EditorSample.CenterFromTo(0, 9999); end.");
    PostMessageW(Form->WindowHandle(), WM_KEYDOWN, VK_ESCAPE, 0);
    EXPECT_TRUE(Use(file, {[&] { message = Message(); }, [] { TypeKey(VK_ESCAPE); }}));
    EXPECT_NE(message.find(L"The script was stopped"), String::npos) << StringToUtf8(message);
    ExpectUndoRestoresAll();
}

TEST_F(Scripts, DialogsTakeTypedAndTurnedValues) {
    const char* const source = R"(var d: TScriptDialog;
begin
  d := CreateScriptDialog(' Title ', 'Text');
  d.AddInputKnob('Gain', 0.5, 0, 2); d.AddInputCombo('Kind', 'Sine,Square,"Saw up"', 7); d.AddInput('Third', 0.25);
  d.AddInputKnob('Count', 8, 1, 64);
  d.GetInput('Kind').Max := 9; d.GetInput('Kind').Value := 8;
  if d.Execute then
    EditorSample.AddRegion(FloatToStr(d.GetInputValue('GAIN')) + ' ' + IntToStr(d.GetInputValueAsInt('kind')) + ' '
      + FloatToStr(d.GetInput('Third').Value), MaxInt);
  d.Free;
end.)";
    const auto field = [](int index) {  // the fields follow each other in the panel
        auto& box = Find<TVectorPanel>(L"VarScrollbox");
        for (int i = 0; i < box.ControlCount(); i++)
            if (auto* const edit = dynamic_cast<TQuickEdit*>(box.Controls(i)); edit && !index--) return edit;
        return static_cast<TQuickEdit*>(nullptr);
    };
    EXPECT_TRUE(Run(source, {[&] {
                                 if (getenv("TOOL_PICTURES")) TakePicture();
                                 EXPECT_EQ(static_cast<TForm&>(Dialog()).Caption(), L"Title");
                                 ASSERT_TRUE(field(0));
                                 EXPECT_EQ(field(0)->Text(), L"0.500");
                                 EXPECT_EQ(field(2)->Text(), L"8");
                                 field(0)->SetFocus();
                                 field(0)->SelectAll();
                             },
                             [] { TypeText(L"4,5"); }, [] { Click(L"OKBtn"); }}));
    EXPECT_EQ(Answer(), "4.5 2 0.25");
    ExpectUndoRestoresAll();
}

TEST_F(Scripts, TheEditorMayGetAnotherSampleMeanwhile) {
    const auto other = MakeTestSample();
    EXPECT_TRUE(Run("begin try ShowMessage('a'); except end; EditorSample.Length := 5; end.",
                    {[&] { Editor.SetSample(other.get()); }}));
    EXPECT_EQ(other->Length, 480000);
    EXPECT_EQ(BytesOf(*Sample), Before);
}

TEST_F(Scripts, TheEditorMayCloseMeanwhile) {
    TOwned<TEditorForm> form{Create<TEditorForm>(nullptr)};
    form->Show();
    form->Editor->SetSample(Sample.get());
    const TModalScript script({[&] {
                                  form->Editor->SetSample(nullptr);
                                  form.reset();
                              }},
                              [] { return false; });
    form->Editor->Tools->RunScript(Write("begin CreateScriptDialog('a', 'b').Execute; EditorSample.Length := 5; end."));
    EXPECT_FALSE(form);
    EXPECT_EQ(BytesOf(*Sample), Before);
    EXPECT_EQ(Application->ModalLevel(), 0);
}

// The examples that come with the plug-in, each with the values that it proposes.
TEST_F(Scripts, TheExamplesWork) {
    TStringList files;
    const String extension = L".QXSCRIPT", folder = ExtractFilePath(ParamStr(0)) + L"Data\\Scripts\\";
    ASSERT_TRUE(FindFiles(folder, {&extension, 1}, files, ffRelativeNames));
    EXPECT_GE(files.Count(), 6);
    for (int i = 0; i < files.Count(); i++) {
        String message;
        Sample->Assign(*MakeTestSample(), spData);
        Sample->ConvertFormat(files[i] == L"Stereo width.QXSCRIPT" ? 2 : 1, sfFloat32);
        for (int n = 0; Sample->Channels == 2 && n < Sample->Length; n++) Sample->SetSample(n, 1, 0);
        const std::vector<uint8_t> before = BytesOf(*Sample);
        const TKnobOwner owner(Editor);
        EXPECT_TRUE(Use(folder + files[i], {[&] { message = Message(); }, [] { Click(L"OKBtn"); }}))
            << StringToUtf8(files[i]);
        EXPECT_TRUE(BytesOf(*Sample) != before || Sample->RegionCount() == 12) << StringToUtf8(files[i] + message);
        EXPECT_EQ(owner.Knob, files[i] == L"Make a room.QXSCRIPT" ? 1 : 2) << StringToUtf8(files[i]);
        Keep(files[i].c_str());
        Editor.Undo->Undo();
        EXPECT_EQ(BytesOf(*Sample), before);
    }
}

}  // namespace
