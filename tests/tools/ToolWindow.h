#pragma once
// An editor whose tools are opened by their menu commands and used with mouse and keys.
//
//     UseTool(Editor.Menus->AmpMenu, {[&] { Click(L"PrevBtn"); }, [] { TypeKey(VK_RETURN); }});
//
// TOOL_PICTURES=PREFIX saves what every dialog looks like, TOOL_FILES=PREFIX the samples given to Keep.
#include "controls/knobs/Wheels.h"
#include "controls/VectorPanel.h"
#include "core/WinTools.h"
#include "editor/EditorWindow.h"
#include "formats/WAVFiles.h"
#include "support/ModalScript.h"

// A place in the registry for the settings of a test's dialogs.
struct TTestSettings {
    static constexpr wchar_t Key[] = L"Software\\Corvane\\Test\\Tools";
    TMEnvEditor& Editor;
    explicit TTestSettings(TMEnvEditor& editor) : Editor(editor) { Editor.SettingsPath = Key; }
    TTestSettings(const TTestSettings&) = delete;
    ~TTestSettings() {
        Editor.SettingsPath.clear();
        RegDeleteTreeW(HKEY_CURRENT_USER, Key);
    }
};

struct TToolTest : TEditorWindowTest {
    using Steps = std::deque<TModalScript::TStep>;
    std::unique_ptr<TWAVSample> Preview;  // what was played last
    int Stops = 0;                        // how often playing was to stop
    String Status;

    TToolTest() {
        Editor.OnDispatcher = Bind<&TToolTest::HostEvent>(this);
        Editor.OnShowHint = Bind<&TToolTest::ShowHint>(this);
        Editor.SetSample(Sample.get());
    }
    ~TToolTest() override {
        Editor.SetSample(nullptr);
        Editor.SetEnvelope(nullptr);
    }

    static TForm& Dialog() { return *Screen->ActiveForm(); }
    template <class T = TControl>
    static T& Find(const wchar_t* name) {
        return dynamic_cast<T&>(*Dialog().FindComponent(name));
    }
    static TPoint CenterOf(TControl& control) {
        return control.ClientToScreen({control.Width() / 2, control.Height() / 2});
    }
    static void Click(const wchar_t* name) {
        const TPoint p = CenterOf(Find(name));
        ClickAt(p.X, p.Y);
    }
    static void OpenPanel(const wchar_t* name) {
        Find<TVectorPanel>(name).SetCollapsed(false);
        if (!getenv("TOOL_PICTURES")) return;
        const String form = Dialog().Name;
        Dialog().Name = form + L"Open";
        TakePicture();
        Dialog().Name = form;
    }
    static void Set(const wchar_t* name, int value) { Find<TCustomSelector>(name).SetValueEx(value, true); }

    // Chooses the command and does the steps in its dialog. False when they left it open.
    bool UseTool(TMenuItem* command, Steps steps) {
        if (getenv("TOOL_PICTURES")) steps.push_front([] { TakePicture(); });
        const TModalScript script(std::move(steps), [] {
            TForm* const form = Screen->ActiveForm();
            if (!form || !form->IsModal()) return false;
            form->ModalResult = mrCancel;
            return true;
        });
        command->Click();
        EXPECT_TRUE(script.IsDone()) << "the dialog closed early, or never opened";
        EXPECT_EQ(Application->ModalLevel(), 0);
        EXPECT_EQ(Editor.EditDepth(), 0);
        EXPECT_TRUE(IsWindowEnabled(Form->WindowHandle()));
        return !script.StayedOpen();
    }
    static void TakePicture() {
        for (int i = 0; i < 30; i++) {  // until nothing glides any more
            Sleep(20);
            Application->ProcessMessages();
        }
        RECT r;
        GetWindowRect(Dialog().WindowHandle(), &r);
        SaveScreenshot(AnsiToString(getenv("TOOL_PICTURES")) + Dialog().Name + L".png",
                       {int(r.left) - 8, int(r.top) - 8, std::min(int(r.right) + 8, Screen->Width()),
                        std::min(int(r.bottom) + 8, Screen->Height())});
    }

    void Keep(const wchar_t* name) {
        if (const char* const prefix = getenv("TOOL_FILES"))
            SaveWAVFile(*Editor.Sample, AnsiToString(prefix) + name + L".wav");
    }

private:
    intptr_t HostEvent(TObject*, TMEHostEvent event, int, intptr_t value) {
        if (event == TMEHostEvent::StopPlayback) Stops++;
        if (event != TMEHostEvent::PreviewSample) return 0;
        Preview.reset(reinterpret_cast<TWAVSample*>(value));
        return 1;
    }
    void ShowHint(TObject*, const String& text) {
        if (!text.empty()) Status = text;
    }
};

// The frames, to compare bit by bit.
inline std::vector<uint8_t> BytesOf(const TWAVSample& sample) {
    return {sample.FramePtr(0), sample.FramePtr(0) + sample.DataSize()};
}
