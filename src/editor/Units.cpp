#include "editor/Units.h"

#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"

TUnitTable EditorUnits() {
    static constexpr TUnit units[] = {
        {StartEditorFolders, StopEditorFolders}, {RegisterEditorCursors, nullptr},  // they go with all others
    };
    return units;
}
