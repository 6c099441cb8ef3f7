#include "window/EditorHints.h"

#include <algorithm>

#include "ui/AnimClock.h"
#include "vcl/Application.h"
#include "window/SynthEditorForm.h"

namespace {

constinit std::vector<TSynthEditorForm*> shown;

struct THints {
    // Once per animation frame: the message loop is the host's, which doesn't tell us when the mouse has left.
    void Poll() {
        if (GetCaptureControl()) return;
        Application->UpdateMouseControl();
        const TControl* const control = Application->MouseControl();  // whose hint may have changed
        if (control && !control->Hint().empty()) Application->SetHint(GetLongHint(control->Hint()));
    }
    void Forward(TObject*) {
        const auto owner = std::ranges::find_if(
            shown, [](TSynthEditorForm* window) { return window->OwnsControl(Application->HintControl()); });
        TSynthEditorForm* const window = owner == shown.end() ? shown.front() : *owner;
        window->Reverb.GetHost().ShowHint(Application->Hint());
    }
};
constinit THints hints;

}  // namespace

void ForwardHintsOf(TSynthEditorForm* window) {
    StopHintsOf(window);
    if (shown.empty()) {
        Application->OnHint = Bind<&THints::Forward>(&hints);
        AnimClockRegister(Bind<&THints::Poll>(&hints), false);
    }
    shown.push_back(window);
}

void StopHintsOf(TSynthEditorForm* window) {
    if (std::erase(shown, window) == 0 || !shown.empty()) return;
    shown.shrink_to_fit();
    AnimClockUnregister(Bind<&THints::Poll>(&hints));
    Application->OnHint = {};
}
