#pragma once
// Pascal's library: routines in C++, and classes and routines that are written in Pascal.
#include "script/compiler/Registry.h"

namespace script {

void RegisterPascal(Registry& names);
extern const std::string_view PascalRoutines;   // beside RegisterPascal
extern const std::string_view StandardClasses;  // that users of Pascal know; Basic has them as well
// The units of Pascal whose routines are always there: "SysUtils" and the like.
bool IsStandardUnit(std::string_view name);

}  // namespace script
