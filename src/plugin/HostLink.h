#pragma once
// What a plug-in says to its host and asks of it, in texts and plain values instead of message numbers. UI thread only.
//
// The host may handle messages below any of these calls, and then release the plug-in or unload it. Everything stays in
// place until the last of our calls has returned (TTestPlug::ReleasePlug), so nobody needs to ask afterwards. Nor does
// it get into the middle of our work (vcl/HostReport.h).
#include <optional>
#include <vector>

#include "plugin/ZP_PlugClass.h"
#include "vcl/SysUtils.h"

// An entry that the host adds to the menu of a parameter's knob.
struct TParamMenuItem {
    String Caption;
    bool Enabled, Checked;
};

class THostLink {
public:
    explicit THostLink(const TZumblyPlug& plug);

    intptr_t Call(int32_t id, intptr_t index, intptr_t value);
    // Messages that are answered with a text; the second one also takes a text, which stays if there is no answer.
    String AskText(int32_t id, int index);
    String ConvertText(int32_t id, const String& text);

    // ---- Where the host shows texts. Hints may start with "^" codes for colours and icons.
    void ShowHint(const String& text);
    void ShowPercentHint(int position, int total);
    void ShowLevelHint(float gain);
    void ShowProgress(const String& text);  // nothing clears it
    void ShowWarning(const String& caption, const String& text);
    std::optional<String> PromptText(const String& caption, const String& text);  // nothing when it is cancelled
    void ShowInBrowser(const String& name);                                       // a file or a folder

    // ---- Parameters
    void ParamChangedByUser(int param, int value);
    std::vector<TParamMenuItem> ParamMenu(int param);
    void ChooseFromParamMenu(int param, int item) { Call(pmParamMenuChosen, param, item); }

    // ---- The editor
    void EditorResized() { Call(pmEditorResized, 0, 0); }
    void SetDragging(bool on) { Call(pmDragging, 0, on); }  // around dragging a file out
    String ExportFolder();
    String MakeExportName(const String& suffix);  // the project, the date, the suffix

private:
    template <class Action>
    auto Reach(Action action, bool inWork = true);  // all calls pass here
    const TZumblyPlug& Plug;
    const uint32_t UIThread;
};

String StripHintCodes(String text);  // a hint without its codes
