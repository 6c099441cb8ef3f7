#pragma once
// What the programs around the product share: their command lines, sounds and errors.
#include <functional>

#include "core/Units.h"
#include "sample/WAV.h"

// Hands over each "--option" with a function that takes the value behind it. Returns the other arguments.
using TTakeValue = std::function<String()>;
std::vector<String> ReadArguments(const std::function<void(const String& option, const TTakeValue& takeValue)>& take);

void LoadSound(TWAVSample& sound, const String& file);  // as two channels of floats; raises when it can't

// Runs the program with the units started, prints what went wrong and returns the exit code.
int RunProgram(std::initializer_list<TUnitTable> units, const std::function<void()>& program);
