#pragma once
#include "core/Units.h"

TUnitTable ControlUnits();  // the start-up table of this folder
