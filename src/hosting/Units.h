#pragma once
#include "core/Units.h"

TUnitTable HostingUnits();  // the start-up table of this folder
