#include "tools/DenoiseForm.h"

#include <tlhelp32.h>

#include <cmath>
#include <random>

#include "controls/buttons/CheckBoxes.h"
#include "controls/buttons/QuickBtn.h"
#include "core/AllTools.h"
#include "core/FileTools.h"
#include "core/QuickRegistry.h"
#include "editor/EditorFolders.h"
#include "tools/ToolWindow.h"

namespace {

constexpr int Rate = 44100, Pause = Rate;

// A second of hiss, then tones below the same hiss, in 16 bits and stereo.
std::unique_ptr<TWAVSample> MakeRecording(bool withNoise) {
    auto sample = std::make_unique<TWAVSample>(2, sfInt16, 4 * Rate, true);
    sample->SampleRate = sample->StoredRate = Rate;
    std::minstd_rand random(1);
    std::normal_distribution<float> noise(0, 0.03f);
    for (int i = 0; i < sample->Length; i++)
        for (int c = 0; c < 2; c++) {
            const double time = double(i) / Rate, note = 220 * (c + 1) * (1 + int(time * 2) % 3 * 0.5);
            const double tone =
                i < Pause ? 0 : 0.3 * std::sin(note * 6.2831853 * time) * std::exp(-std::fmod(time, 0.5) * 4);
            sample->SetSample(i, c, float(tone) + (withNoise ? noise(random) : 0));
        }
    return sample;
}

double ErrorOf(const TWAVSample& sample, const TWAVSample& clean, int first, int last) {
    double sum = 0;
    for (int i = first; i <= last; i++)
        for (int c = 0; c < 2; c++) sum += std::pow(sample.GetSample(i, c) - clean.GetSample(i, c), 2);
    return sum;
}

// Ends the process in which the plug-in runs.
void KillPlugin() {
    const THandle list(CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0));
    PROCESSENTRY32W entry{};
    entry.dwSize = sizeof entry;
    for (bool more = Process32FirstW(list.get(), &entry); more; more = Process32NextW(list.get(), &entry)) {
        if (entry.th32ParentProcessID != GetCurrentProcessId() || String(entry.szExeFile) != L"cvbridge.exe") continue;
        const THandle process(OpenProcess(PROCESS_TERMINATE | SYNCHRONIZE, false, entry.th32ProcessID));
        TerminateProcess(process.get(), 1);
        WaitForSingleObject(process.get(), INFINITE);
    }
}

struct DenoiseForm : TToolTest {
    const std::unique_ptr<TWAVSample> Recording = MakeRecording(true), Clean = MakeRecording(false);
    int Reports = 0;

    DenoiseForm() {
        StopDenoise();
        SetEditorDataFolder(ExtractFilePath(ParamStr(0)) + L"Data");
        Editor.SetSample(Recording.get());
    }
    ~DenoiseForm() override {
        Editor.SetSample(nullptr);
        ThreadProgress().Hook = {};
        StopDenoise();
    }
    void Select(int first, int last) {
        Editor.SetSelection(Editor.View->SamplesToTime(first), Editor.View->SamplesToTime(last + 1));
    }
    void KillOnSecondReport(TObject*, int, int) {
        if (++Reports == 2) KillPlugin();
    }
    void Learn() {
        Select(0, Pause - 1);
        EXPECT_TRUE(UseTool(Editor.Menus->DenoiseMenu, {[] { Click(L"FootPrintBtn"); }}));
    }
    static Steps Accept() {
        return {[] { Click(L"ResetBtn"); }, [] { TypeKey(VK_RETURN); }};
    }
};

TEST_F(DenoiseForm, NoiseLearnedFromAPauseIsTakenOut) {
    Select(0, Pause - 1);
    EXPECT_TRUE(UseTool(Editor.Menus->DenoiseMenu, {[] {
                                                        EXPECT_FALSE(Find(L"OkBtn").Enabled());
                                                        EXPECT_FALSE(Find(L"PrevBtn").Enabled());
                                                        TypeKey(VK_RETURN);  // does nothing yet
                                                    },
                                                    [] { Click(L"FootPrintBtn"); }}));
    const int first = 2 * Rate + 100, last = 3 * Rate + 16;
    const auto before = BytesOf(*Recording);  // floats now
    EXPECT_EQ(Recording->Format, sfFloat32);
    const double error = ErrorOf(*Recording, *Clean, first, last);
    Select(first, last);
    EXPECT_TRUE(UseTool(Editor.Menus->DenoiseMenu, Accept()));
    Keep(L"denoised");
    EXPECT_LT(ErrorOf(*Recording, *Clean, first + 2000, last - 2000), error / 20);
    const auto after = BytesOf(*Recording);
    ASSERT_EQ(after.size(), before.size());
    const auto place = [](int frame) { return ptrdiff_t(frame) * 8; };
    EXPECT_TRUE(std::equal(before.begin(), before.begin() + place(first), after.begin()));
    EXPECT_TRUE(std::equal(before.begin() + place(last + 1), before.end(), after.begin() + place(last + 1)));
    Editor.Undo->Undo();
    EXPECT_EQ(BytesOf(*Recording), before);
}

TEST_F(DenoiseForm, AltULearnsWithoutADialog) {
    Select(0, Pause - 1);
    constexpr LPARAM alt = 1 << 29;
    TMessage key{WM_SYSKEYDOWN, 'U', alt, 0};
    EXPECT_TRUE(Editor.Menus->WAVOptionsMenu->IsShortCut(key));
    EXPECT_EQ(Recording->Format, sfFloat32);
    UseTool(Editor.Menus->DenoiseMenu, {[] { EXPECT_TRUE(Find(L"OkBtn").Enabled()); }, [] { TypeKey(VK_ESCAPE); }});
}

TEST_F(DenoiseForm, ANoiseProfileBelongsToItsSampleRate) {
    Learn();
    Recording->SampleRate = 48000;
    UseTool(Editor.Menus->DenoiseMenu, {[] { EXPECT_FALSE(Find(L"OkBtn").Enabled()); }, [] { TypeKey(VK_ESCAPE); }});
}

TEST_F(DenoiseForm, APluginThatEndsOnTheWayLeavesTheSampleAsItWas) {
    Learn();
    Select(Pause, 4 * Rate - 1);
    const auto before = BytesOf(*Recording);
    const int steps = Editor.Undo->UndoCount();
    ThreadProgress().Hook = Bind<&DenoiseForm::KillOnSecondReport>(this);
    EXPECT_THROW(UseTool(Editor.Menus->DenoiseMenu, Accept()), Exception);
    EXPECT_GE(Reports, 2);
    EXPECT_EQ(BytesOf(*Recording), before);
    EXPECT_EQ(Editor.Undo->UndoCount(), steps);
}

TEST_F(DenoiseForm, WithoutItsPluginTheDialogOffersNothing) {
    Learn();
    EXPECT_TRUE(
        UseTool(Editor.Menus->DenoiseMenu,
                {[] { Click(L"ResetBtn"); }, [] { EXPECT_TRUE(Find(L"OkBtn").Enabled()); }, [] { KillPlugin(); },
                 [] {
                     for (int i = 0; i < 3000 && Find(L"OkBtn").Enabled(); i++) {
                         Sleep(10);
                         Application->ProcessMessages();
                     }
                     for (const wchar_t* const name : {L"OkBtn", L"PrevBtn", L"FootPrintBtn"})
                         EXPECT_FALSE(Find(name).Enabled());
                 },
                 [] { TypeKey(VK_ESCAPE); }}));
}

// Another plug-in stands in its place: one with two more outputs.
TEST_F(DenoiseForm, APluginThatIsntStereoIsRefused) {
    const String folder = GetTempFolder() + NewGUIDString(), file = folder + L"\\Sorrelby_x64.dll";
    const String paths = L"Software\\Corvane\\Shared\\Paths", name = L"Shared DLLs";
    const String before = TQuickRegIniFile().ReadString(paths, name, {});
    ForceFolders(folder);
    ASSERT_TRUE(CopyFileW((ExtractFilePath(ParamStr(0)) + L"bridge_plugin.dll").c_str(), file.c_str(), true));
    TQuickRegIniFile().WriteString(paths, name, folder);
    {
        TARPluginHost host(2);
        const TARPlugin plugin(host, *Recording);
        EXPECT_EQ(plugin.Name, L"Test amplifier");
        EXPECT_FALSE(plugin.Loaded);
    }
    TQuickRegIniFile().WriteString(paths, name, before);
    DeleteFileW(file.c_str());
    RemoveDirectoryW(folder.c_str());
}

TEST_F(DenoiseForm, TheMenuShowsItWhereItIsInstalled) {
    TEditorMenus& menus = *Editor.Menus;
    menus.WAVOptionsMenu->OnPopup(nullptr);
    EXPECT_TRUE(menus.DenoiseMenu->Visible() && menus.DenoisePrintMenu->Visible());
    const std::span<const TEditorTool> tools = EditorToolTable;
    std::vector<TEditorTool> fewer(tools.begin(), tools.end());
    for (TEditorTool& tool : fewer)
        if (tool.IsInstalled) tool.IsInstalled = [] { return false; };
    EditorToolTable = fewer;
    menus.WAVOptionsMenu->OnPopup(nullptr);
    EditorToolTable = tools;
    EXPECT_FALSE(menus.DenoiseMenu->Visible() || menus.DenoisePrintMenu->Visible());
}

TEST_F(DenoiseForm, ClicksGoWithoutAProfile) {
    const std::unique_ptr<TWAVSample> clicks = MakeRecording(false);
    constexpr int from = Rate + 2000, to = Rate + Rate / 2 - 2000;  // within one note: its start is a click as well
    for (int i = from + 1000; i < to; i += 3000) clicks->SetSample(i, 0, clicks->GetSample(i, 0) + 0.4f);
    Editor.SetSample(clicks.get());
    const double error = ErrorOf(*clicks, *Clean, from, to);
    EXPECT_TRUE(UseTool(Editor.Menus->DenoiseMenu,
                        {[] { Click(L"ResetBtn"); }, [] { Click(L"UseDenBox"); }, [] { Click(L"UseClickBox"); },
                         [] { TypeKey(VK_SPACE); }, [&] { EXPECT_TRUE(Preview); }, [] { TypeKey(VK_RETURN); }}));
    EXPECT_LT(ErrorOf(*clicks, *Clean, from, to), error / 100);
    Editor.SetSample(nullptr);
}

}  // namespace
