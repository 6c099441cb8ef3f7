#pragma once
#include "core/Units.h"

TUnitTable FormatUnits();  // the start-up table of this folder
