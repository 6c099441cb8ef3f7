#pragma once
#include "core/Units.h"

TUnitTable PluginUnits();  // the start-up table of this folder
