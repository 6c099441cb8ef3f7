#include "window/Units.h"

#include "editor/EditorFolders.h"
#include "ui/menus/QuickMenuProp.h"
#include "vcl/Application.h"
#include "window/KnobMenu.h"

String ModuleFolder() {
    wchar_t file[MAX_PATH] = {};
    GetModuleFileNameW(ModuleInstance(), file, MAX_PATH);
    return ExtractFilePath(file);
}

TUnitTable WindowUnits() {
    static constexpr TUnit units[] = {
        {[] { SetEditorDataFolder(ModuleFolder() + L"Data"); }, nullptr},
        {[] { DefaultMenuProp->ShiftColors(0xC4BBB6); }, nullptr},
        {StartKnobMenu, StopKnobMenu},
    };
    return units;
}
