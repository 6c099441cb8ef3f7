#include "tools/ConvolutionReverbForm.h"

#include <cmath>
#include <filesystem>

#include "controls/VectorPanel.h"

#include "editor/EditorFolders.h"
#include "tools/ToolWindow.h"

namespace {

struct ConvolutionReverbForm : TToolTest {
    ConvolutionReverbForm() { SetEditorDataFolder(ExtractFilePath(ParamStr(0)) + L"Data"); }
    static TMEReverbToolForm& Form() { return dynamic_cast<TMEReverbToolForm&>(Dialog()); }
};

TEST_F(ConvolutionReverbForm, AcceptAddsTheRoomAndOneUndoTakesItAway) {
    const auto before = BytesOf(*Sample);
    int impulse = 0;
    EXPECT_TRUE(UseTool(
        Editor.Menus->ReverbMenu,
        {[&] { impulse = Form().WAVEditor->Sample->Length; }, [] { Click(L"PrevBtn"); }, [&] { EXPECT_TRUE(Preview); },
         [&] { EXPECT_EQ(BytesOf(*Sample), before); }, [] { TypeKey(VK_RETURN); }}));
    Keep(L"reverb");
    EXPECT_GT(impulse, 10000);
    EXPECT_GT(Sample->Length, 480000 + 10000);
    Editor.Undo->Undo();
    EXPECT_EQ(BytesOf(*Sample), before);
}

TEST_F(ConvolutionReverbForm, PreviewPlaysWhatAcceptLeaves) {
    const int first = 96000, last = 143999;
    Editor.SelectFrames(first, last);
    std::unique_ptr<TWAVSample> preview;
    EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu, {[] { Set(L"WetWheel", 256); }, [] { Click(L"PrevBtn"); },
                                                   [&] { preview = std::move(Preview); }, [] { TypeKey(VK_RETURN); }}));
    ASSERT_TRUE(preview);
    ASSERT_EQ(preview->SampleRate, Sample->SampleRate);
    for (int i = 0; i < 40000; i++)  // then it fades out
        ASSERT_NEAR(preview->GetSample(i, 0), Sample->GetSample(first + i, 0), 1e-5) << i;
}

TEST_F(ConvolutionReverbForm, TheDialogIsAsHighAsItsPanels) {
    int folded = 0;
    const TModalScript::TStep waitForAnimation = [] {
        for (int i = 0; i < 40; i++) {
            Sleep(20);
            Application->ProcessMessages();
        }
    };
    EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu,
                        {[&] {
                             folded = Form().Height();
                             Form().SetTop(Screen->WorkAreaRect().Bottom - folded);
                             Form().ImpulsePanel->SetCollapsed(false);
                         },
                         waitForAnimation,
                         [&] {
                             EXPECT_GT(Form().Height(), folded + 100);
                             EXPECT_LE(Form().Top() + Form().Height(), Screen->WorkAreaRect().Bottom);
                         },
                         [] {
                             if (getenv("TOOL_PICTURES")) {
                                 Form().Name = L"MEReverbToolForm open";
                                 TakePicture();
                             }
                             Form().ImpulsePanel->SetCollapsed(true);
                         },
                         waitForAnimation, [&] { EXPECT_EQ(Form().Height(), folded); }, [] { TypeKey(VK_ESCAPE); }}));
}

TEST_F(ConvolutionReverbForm, ShortcutsEditTheImpulseWhileItIsSeen) {
    const auto length = [] { return Form().WAVEditor->Sample->Length; };
    int before = 0;
    EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu, {[&] {
                                                       before = length();
                                                       TypeKey(VK_DELETE);
                                                   },
                                                   [&] {
                                                       EXPECT_EQ(length(), before);
                                                       OpenPanel(L"ImpulsePanel");
                                                       Form().WAVEditor->SelectFrames(0, 999);
                                                       TypeKey('X', VK_CONTROL);
                                                   },
                                                   [&] {
                                                       EXPECT_EQ(length(), before - 1000);
                                                       TypeKey('Z', VK_CONTROL);
                                                   },
                                                   [&] { EXPECT_EQ(length(), before); }, [] { TypeKey(VK_ESCAPE); }}));
}

TEST_F(ConvolutionReverbForm, TheSpectrumKeepsItsColours) {
    const TTestSettings settings(Editor);
    const auto colours = [] { return Form().WAVEditor->Scope->Gradient; };
    std::vector<TPixel> usual, chosen;
    EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu, {[&] {
                                                       usual = colours();
                                                       TMenuItem& menu = *Form().WAVEditor->Menus->DisSetMenu;
                                                       for (int i = 0; i < menu.Count(); i++)
                                                           if (menu.Items(i)->GroupIndex == TEditorMenus::GradientGroup)
                                                               menu.Items(i)->Click();
                                                       chosen = colours();
                                                   },
                                                   [] { TypeKey(VK_RETURN); }}));
    EXPECT_NE(chosen, usual);
    EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu, {[&] { EXPECT_EQ(colours(), chosen); }, [] { TypeKey(VK_ESCAPE); }}));
}

TEST_F(ConvolutionReverbForm, TheNextDialogBeginsWithTheSameImpulse) {
    TWAVSample click(1, sfFloat32, 100, true);
    click.SetSample(0, 0, 1);
    const String file = (std::filesystem::temp_directory_path() / L"halvorin click.wav").wstring();
    SaveWAVFile(click, file);
    const auto load = [](const String& name) { return [=] { Form().WAVEditor->Files->LoadFile(name); }; };
    const auto length = [] { return Form().WAVEditor->Sample->Length; };
    const TModalScript::TStep cancel = [] { TypeKey(VK_ESCAPE); };
    EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu, {load(file), load(L"C:\\missing.wav"), cancel}));
    EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu, {[=] { EXPECT_EQ(length(), 100); }, cancel}));
    std::filesystem::remove(file);
    EXPECT_TRUE(UseTool(Editor.Menus->ReverbMenu, {[=] { EXPECT_GT(length(), 10000); }, cancel}));
}

}  // namespace
