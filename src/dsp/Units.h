#pragma once
#include "core/Units.h"

TUnitTable DspUnits();  // the start-up table of this folder
