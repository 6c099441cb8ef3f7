#pragma once
#include "core/Units.h"

TUnitTable GraphicsUnits();  // the start-up table of this folder
