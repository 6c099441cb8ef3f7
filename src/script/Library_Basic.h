#pragma once
// What the files of Basic's library share.
#include "script/Library.h"
#include "script/Machine.h"

namespace script {

void RegisterBasicTexts(TScriptCompiler& compiler);
void RegisterBasicValues(TScriptCompiler& compiler);

double NumberIn(Slot value);       // raises when it is none
const Items& ArrayIn(Slot value);  // the same
inline bool Given(Slot value) {    // is there anything?
    return Tag(value) != TagNone;
}
Slot NewTextArray(Heap& heap, const std::vector<std::string>& texts);

// Dates are numbers: days since the end of 1899.
struct BasicDate {
    int year, month, day, hour, minute, second, weekday;  // weekday: 0 is Sunday
};
BasicDate DateOf(double value);

std::string FormatInBasic(Slot value, std::string_view pattern);
// Reads "{0} of {1:0.00}".
std::string InsertInBasic(std::string_view pattern, const Items& values);

}  // namespace script
