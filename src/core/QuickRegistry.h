#pragma once
#include "vcl/Registry.h"

// The settings that the products share, and those of the editor and its tools.
using TQuickRegIniFile = TRegIniFile;
