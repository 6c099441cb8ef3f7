#pragma once
#include "core/Units.h"

TUnitTable UiUnits();  // the start-up table of this folder
