#include "window/KnobMenu.h"

#include "controls/buttons/QuickBtn.h"
#include "core/FileTools.h"
#include "plugin/Units.h"
#include "window/SynthEditorForm.h"

namespace {

class TKnobMenu : public TQuickPopupMenu {
public:
    void Init() override {
        TQuickPopupMenu::Init();
        AutoHotkeys = maManual;
        AutoLineReduction = maManual;
        AddQuickMenuItem(Items(), 0, L"&Reset", Bind<&TKnobMenu::ResetClick>(this));
        Separator = AddQuickMenuItem(Items(), 1, L"-", {});
        OnPopup = Bind<&TKnobMenu::AddHostEntries>(this);
    }

private:
    TCustomSelector* Knob() const { return dynamic_cast<TCustomSelector*>(PopupComponent.Get()); }
    THostLink* Host() const {
        auto* form = Knob() ? dynamic_cast<TSynthEditorForm*>(Knob()->Owner()) : nullptr;
        return form ? &form->Reverb.GetHost() : nullptr;
    }
    void ResetClick(TObject*) {
        if (Knob()) Knob()->ResetToDefault();
    }
    void AddHostEntries(TObject*) {
        while (Items()->Count() > 2) (*Items())[2]->Free();
        const auto entries = Host() ? Host()->ParamMenu(int(Knob()->Tag)) : std::vector<TParamMenuItem>();
        Separator->SetVisible(!entries.empty());
        for (const TParamMenuItem& entry : entries) {
            const int index = Items()->Count();
            TQuickMenuItem* const item =
                AddQuickMenuItem(Items(), index, entry.Caption, Bind<&TKnobMenu::HostEntryClick>(this));
            item->SetEnabled(entry.Enabled);
            item->SetChecked(entry.Checked);
            item->Tag = index - 2;
        }
    }
    void HostEntryClick(TObject* sender) {
        if (Host()) Host()->ChooseFromParamMenu(int(Knob()->Tag), int(static_cast<TMenuItem*>(sender)->Tag));
    }

    TQuickMenuItem* Separator = nullptr;
};

TKnobMenu* menu = nullptr;
constinit std::unique_ptr<TDIBmp> about;

}  // namespace

TQuickPopupMenu* KnobMenu() {
    return menu;
}
const TDIBmp& AboutPicture() {
    if (about) return *about;
    about = std::make_unique<TDIBmp>();
    const String file = ModuleFolder() + L"Artwork\\About.png";
    if (FileExistsQuiet(file)) about->LoadFromFile(file);
    about->SetDPI(MainMetrics.PPI);
    return *about;
}

void StartKnobMenu() {
    menu = Create<TKnobMenu>(nullptr);
}
void StopKnobMenu() {
    about.reset();
    menu->Free();
    menu = nullptr;
}
