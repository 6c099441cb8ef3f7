/*
 * Lists what the window sets up as pairs of functions, where a null second one means there is
 * nothing to take back.
 */
#include "window/Units.h"

#include "editor/EditorFolders.h"
#include "plugin/Units.h"
#include "ui/menus/QuickMenuProp.h"
#include "vcl/Application.h"
#include "window/KnobMenu.h"

TUnitTable WindowUnits() {
    static constexpr TUnit units[] = {
        {[] { SetEditorDataFolder(ModuleFolder() + L"Data"); }, nullptr},
        {[] { DefaultMenuProp->ShiftColors(0xC4BBB6); }, nullptr},
        {StartKnobMenu, StopKnobMenu},
    };
    return units;
}
