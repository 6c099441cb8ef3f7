#pragma once
// An editor in a window, and a sample to show in it.
#include <gtest/gtest.h>

#include "editor/EditorParts.h"
#include "support/RealInput.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

class TEditorForm : public TForm {
public:
    TMEnvEditor* Editor = nullptr;
    void Build() override {
        SetClientSize(714, 175);
        auto* panel = Make<TWPControlForm>(this, L"Panel", {0, 0, 714, 175});  // as in the plug-in's window
        SetBufferRoot(panel, true);
        panel->SetAlign(alClient);
        Editor = Make<TMEnvEditor>(this, panel, L"Editor", {0, 0, 714, 175});
    }
};

// Ten seconds at 48 kHz with regions that begin each second from the first to the fourth, 500 ms long.
inline std::unique_ptr<TWAVSample> MakeTestSample() {
    auto sample = std::make_unique<TWAVSample>(1, sfFloat32, 480000, true);
    sample->SampleRate = sample->StoredRate = 48000;
    for (int i = 0; i < sample->Length; i++) sample->SetSample(i, 0, float(i % 100) / 100 - 0.5f);
    for (int i = 1; i <= 4; i++) sample->AddRegion("R" + std::to_string(i), i * 48000, i * 48000 + 23999);
    return sample;
}

// An owner who has turned one knob for the editor's sample: it was at 1, and is at 2 as long as that sound stays.
struct TOwnerSettings {
    int Knob;
};
class TKnobOwner {
public:
    explicit TKnobOwner(TMEnvEditor& editor) : Editor(editor) {
        Editor.OnGetSettings = Bind<&TKnobOwner::Get>(this);
        Editor.OnSetSettings = Bind<&TKnobOwner::Set>(this);
        Editor.SetOrigin({.Modified = true, .IsOwn = true, .Replaced = Get(nullptr)});
        Knob = 2;
    }
    TKnobOwner(const TKnobOwner&) = delete;
    ~TKnobOwner() { Editor.OnGetSettings = {}, Editor.OnSetSettings = {}; }
    int Knob = 1;

private:
    std::shared_ptr<const TOwnerSettings> Get(TObject*) { return std::make_shared<TOwnerSettings>(Knob); }
    void Set(TObject*, const TOwnerSettings& settings) { Knob = settings.Knob; }
    TMEnvEditor& Editor;
};

struct TEditorWindowTest : testing::Test {
    std::unique_ptr<TWAVSample> Sample = MakeTestSample();
    const TOwned<TEditorForm> Form{Create<TEditorForm>(nullptr)};
    TMEnvEditor& Editor = *Form->Editor;

    TEditorWindowTest() {
        Form->Show();
        Editor.Parent()->SetFocus();
        Pump();
    }
};
