// Commands of the sample editor on ten minutes of stereo audio, each with its undo step in a file, and their undo.
// bench_edits.sh does the same with sox. Needs a display.
#include <cstdio>

#include "controls/Units.h"
#include "editor/EditorParts.h"
#include "editor/Units.h"
#include "formats/Units.h"
#include "formats/WAVFiles.h"
#include "graphics/Units.h"
#include "Measuring.h"
#include "ui/Units.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

// Puts ten minutes of stereo noise into an editor window and calls the handlers of its menus as a
// click would, with one menu item whose Tag names the command. Measure undoes each command
// straight after timing it, so that every round finds the audio as it was. The file and the
// clipboard are filled beforehand and not timed.
class TEditorForm : public TForm {
public:
    TMEnvEditor* Editor = nullptr;
    void Build() override {
        SetClientSize(1200, 400);
        Editor = Make<TMEnvEditor>(this, L"Editor", {0, 0, 1200, 400});
    }
};

// Command and undo must alternate, hence three rounds of one run each: BestSeconds(3, command)
// would delete three minutes in a row before the first undo.
template <class Command>
void Measure(const char* what, TMEnvEditor& editor, Command&& command) {
    double done = 1e9, undone = 1e9;
    for (int round = 0; round < 3; round++) {
        done = std::min(done, BestSeconds(1, command));
        undone = std::min(undone, BestSeconds(1, [&] { editor.Undo->Undo(); }));
    }
    std::printf("%-28s %6.0f ms, undone in %6.0f ms\n", what, done * 1000, undone * 1000);
}

}  // namespace

int main() {
    const TUnitsUser units{CoreUnits(), FormatUnits(), GraphicsUnits(), UiUnits(), ControlUnits(), EditorUnits()};
    constexpr int minute = 60 * 44100;
    TWAVSample sample(2, sfFloat32, 10 * minute, false);
    // Both channels lie side by side in one run of floats, hence Length * 2.
    for (int i = 0; i < sample.Length * 2; i++) sample.FloatPtr()[i] = Noise() * 0.5f;
    SaveWAVFile(sample, L"tenminutes.wav");
    // This is the minute that the paste below inserts.
    CopyToClipboard(sample, 0, minute - 1);

    const TOwned<TEditorForm> form(Create<TEditorForm>(nullptr));
    form->Show();
    TMEnvEditor& editor = *form->Editor;
    editor.SetSample(&sample);
    const TOwned<TMenuItem> item(Create<TMenuItem>(nullptr));
    // Sets the Tag just before the handler is called, in every round, so that a single item serves
    // all commands.
    const auto tag = [&](int value) {
        item->Tag = value;
        return item.get();
    };
    const auto selectMinute = [&] {
        editor.SetSelection(editor.View->SamplesToTime(4 * minute), editor.View->SamplesToTime(5 * minute));
    };

    Measure("storing a step alone", editor, [&] { editor.Undo->SaveUndoAudio(L"step"); });
    selectMinute();
    Measure("deleting a minute", editor, [&] { editor.Commands->WDelMenuClick(tag(ecDelete)); });
    // Selected again, so that pasting does not depend on the selection that deletion and undo have
    // left.
    selectMinute();
    Measure("pasting a minute", editor, [&] { editor.Commands->WDelMenuClick(tag(ecPasteInsert)); });
    editor.SetSelection(-1, -1);
    Measure("normalising", editor, [&] { editor.Commands->NormalizeMenuClick(tag(wcNormalize)); });
    Measure("fading in", editor, [&] { editor.Commands->NormalizeMenuClick(tag(wcFadeIn)); });

    // The grid decides how many slices there are: a ten-thousandth of ten minutes is 60 ms.
    editor.View->Axes[axTime].BeatLength = editor.View->TotalTime / 10000;
    Measure("slicing into 10,000", editor, [&] { editor.Regions->GridSmallMenuClick(tag(1)); });
    editor.SetSample(nullptr);
}
