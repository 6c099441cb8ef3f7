// What the editor remembers in the registry, and what it offers from the data folder.
#include <bit>

#include "controls/buttons/CheckBoxes.h"
#include "core/AllTools.h"
#include "core/FileTools.h"
#include "core/QuickRegistry.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "ui/forms/SaveToReg.h"

// Reads and writes the editor's options in the registry, and offers the spectrum gradients found
// as bitmaps in the data folder. LoadSaveSettings uses the same tables of names for both
// directions; after reading, LimitOptions replaces values out of range before the view, the
// buttons and the colours are set from them. GradientName links the two halves: it is stored with
// the options, set by a click in the menu, and names the file that LoadSpectrumGradient opens.
void TEditorOptions::LimitOptions() {
    const auto limit = [](int& value, int min, int max, int fallback) {
        // A bad value becomes the default, not the nearest limit: 10000 bands turn into 1024, not
        // 8192.
        if (value < min || value > max) value = fallback;
    };
    limit(SnapKind, 0, 4, 0);
    limit(VisMode, 0, 1, 0);
    limit(SpecMaxBands, 64, 8192, 1024);
    // Rounds down to a power of two, so 3000 becomes 2048. The lower limit of 64 has made sure
    // that the value is positive.
    SpecMaxBands = int(std::bit_floor(unsigned(SpecMaxBands)));
    limit(ScopeStereo, 0, 3, 1);
    // -1 is a valid choice here: EffectiveTimeFormat then decides by the tempo mode.
    limit(TimeFormat, -1, 2, -1);
    limit(SpecHQ, 0, 1, 1);
}

static void StoreRecentFiles(TQuickRegIniFile& ini, bool save) {
    constexpr int places = 10;
    std::vector<String>& files = RecentFiles();
    if (save) {
        // Empty places are written, too, so that an older name does not stay behind in them.
        for (size_t i = 0; i < files.size(); i++) ini.WriteString(L"MRU", IntToStr(int64_t(i)), files[i]);
        return;
    }
    if (!files.empty()) return;  // another editor has read them
    for (int i = 0; i < places; i++) {
        const String name = ini.ReadString(L"MRU", IntToStr(i), L"");
        // Files that are gone are left out and later ones move up: if only places 0 and 2 still
        // exist, they become 0 and 1.
        if (!name.empty() && FileExistsQuiet(name)) files.push_back(name);
    }
    // Fills up with empty names. The list is then no longer empty, even if nothing was found, and
    // the next editor does not read it again.
    files.resize(places);
}

// One method for both directions, so that what is saved and what is loaded cannot drift apart.
// Without a path nothing happens, and the host is not notified either.
void TMEnvEditor::LoadSaveSettings(bool save) {
    if (SettingsPath.empty()) return;
    try {
        String path = SettingsPath;
        RemoveTrailingBackslash(path);
        TQuickRegIniFile ini(path);
        const String section = L"Environment";
        // Each entry ties a registry name to a field, and the two may differ, as with CFEditing.
        // Changing a name here loses the value that users have stored under the old one.
        StoreBooleanValues({{L"ViewRegions", &ViewRegions},
                            {L"ViewLoop", &ViewLoop},
                            {L"ViewScrollerAbove", &ViewScrollerAbove},
                            {L"ViewGradient", &ViewGradient},
                            {L"InvGrid", &InvGrid},
                            {L"NoAudioUndo", &NoAudioUndo},
                            {L"ScopeFancy", &ScopeFancy},
                            {L"SpecNatView", &SpecNatView},
                            {L"SpecNatWeight", &SpecNatWeight},
                            {L"SpecReassigned", &SpecReassigned},
                            {L"SpecEnhancedTime", &SpecEnhancedTime},
                            {L"CFEditing", &CrossfadeEditing},
                            {L"DualVisMode", &DualVisMode}},
                           ini, section, save);
        StoreIntegerValues({{L"SnapKind", &SnapKind},
                            {L"VisMode", &VisMode},
                            {L"SpecMaxBands", &SpecMaxBands},
                            {L"ScopeStereo", &ScopeStereo},
                            {L"TimeFormat", &TimeFormat},
                            {L"SpecHQ", &SpecHQ}},
                           ini, section, save);
        // Must come before the values are used below, since the registry may hold any number.
        if (!save) LimitOptions();
        // The buttons' own handlers write what they stand for.
        const int viewMode = VisMode;
        const bool crossfade = CrossfadeEditing;
        StoreControlValues(
            {SlideBtn, SnapBtn, StepBtn, CFEditingBtn, FreezeBtn, ViewPointsBtn, ViewNoiseBtn, VisModeBtn}, ini,
            section, save);
        StoreRecentFiles(ini, save);
        if (save) {
            ini.WriteString(section, L"SpecGradient", GradientName);
        } else {
            // The present name is the default, so a missing entry changes nothing.
            GradientName = ini.ReadString(section, L"SpecGradient", GradientName);
            // A tool's editor shows its sample already.
            LoadSpectrumGradient();
            View->ApplyScopeOptions();
            ArrangeControls();
            View->SetMode(viewMode);
            SetCrossfadeEditing(crossfade);
            View->SetSnapKind(SnapKind);
            Look->UpdateGridColor();
            if (Sample) View->UpdateTimeBase();
        }
    } catch (...) {  // settings are worth no message
    }
    // Stands after the catch, so the host hears of the options even if reading them failed
    // halfway.
    if (!save) NotifyHost(TMEHostEvent::ViewOptions);
}

// Gives a reference to the folder kept for this edit mode, not a copy.
String& TMEnvEditor::GetDataFolder() const {
    return EditorFolder(EditMode);
}

// ---- Spectrum gradients

constexpr const wchar_t* GradientFolder = L"Spectrum gradients\\";

void TMEnvEditor::BuildGradientMenu() {
    if (TQuickMenuItem* const menu = Menus->DisSetMenu) {
        TStringList names;
        const String extension = L".BMP";
        // Names come without folder and extension, because they serve as captions and
        // LoadSpectrumGradient adds both again.
        FindFiles(EditorFolder(DataFolder) + GradientFolder, {&extension, 1}, names,
                  ffRelativeNames | ffWithoutExtension);
        // The heading appears only if there is something to put under it.
        if (names.Count() > 0) AddQuickMenuItem(menu, menu->Count(), L"-Spectrum gradient", {});
        for (int i = 0; i < names.Count(); i++) {
            TQuickMenuItem* const item = AddQuickMenuItem(menu, menu->Count(), names[i], {});
            // GradientItemClick takes the gradient's name from the caption, so the caption must
            // remain the plain file name.
            item->OnClick = Bind<&TMEnvEditor::GradientItemClick>(this);
            item->Flags += qmfNormalCaption;
            item->AutoCheck = item->RadioItem = true;
            // The common group makes the gradients exclude each other as radio items.
            item->GroupIndex = TEditorMenus::GradientGroup;
        }
    }
    // Also without a menu, since the stored gradient is needed for drawing.
    LoadSpectrumGradient();
}

void TMEnvEditor::LoadSpectrumGradient() {
    const String file = EditorFolder(DataFolder) + GradientFolder + GradientName + L".bmp";
    try {
        // If the file is missing, the present colours stay, just as with a damaged one.
        if (Scope && FileExistsQuiet(file)) Scope->LoadGradient(file);
    } catch (const Exception&) {  // a damaged picture: the old colours stay
    }
    Repaint();
}

void TMEnvEditor::GradientItemClick(TObject* sender) {
    GradientName = static_cast<TQuickMenuItem*>(sender)->Caption();
    LoadSpectrumGradient();
    // Shows the spectrum if it was not visible, as the choice could not be seen otherwise.
    if (VisMode != 1) View->SetMode(1);
}
