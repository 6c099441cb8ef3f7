#pragma once
#include "core/Units.h"

TUnitTable ToolUnits();  // the start-up table of this folder
