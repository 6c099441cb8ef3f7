#pragma once
// Makes the plug-in's window for the reverb.
#include "plugin/Reverb.h"

std::unique_ptr<IPlugWindow> CreateSynthWindow(IReverb& reverb);
