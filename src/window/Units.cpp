#include "window/Units.h"

#include "editor/EditorFolders.h"
#include "ui/QuickMenuProp.h"
#include "vcl/Application.h"
#include "window/KnobMenu.h"

// The data that ships with the product lies beside the library.
static void FindData() {
    wchar_t file[MAX_PATH] = {};
    GetModuleFileNameW(ModuleInstance(), file, MAX_PATH);
    SetEditorDataFolder(ExtractFilePath(file) + L"Data");
}

TUnitTable WindowUnits() {
    static constexpr TUnit units[] = {
        {FindData, nullptr},
        {[] { DefaultMenuProp->ShiftColors(0xC4BBB6); }, nullptr},
        {StartKnobMenu, StopKnobMenu},
    };
    return units;
}
