#pragma once
#include "core/Units.h"

TUnitTable WindowUnits();  // the start-up table of this folder
