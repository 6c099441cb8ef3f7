#pragma once
#include "core/Units.h"
#include "vcl/SysUtils.h"

String ModuleFolder();  // where the library lies, with its final "\"; what ships with it lies there, too

TUnitTable PluginUnits();  // the start-up table of this folder
