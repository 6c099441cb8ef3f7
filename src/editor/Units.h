#pragma once
#include "core/Units.h"

TUnitTable EditorUnits();  // the start-up table of this folder
