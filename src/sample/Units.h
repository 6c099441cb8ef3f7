#pragma once
#include "core/Units.h"

TUnitTable SampleUnits();  // the start-up table of this folder
