#include "editor/Units.h"

#include "editor/EditorFolders.h"

TUnitTable EditorUnits() {
    static constexpr TUnit units[] = {
        {StartEditorFolders, StopEditorFolders},
    };
    return units;
}
