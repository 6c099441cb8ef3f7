#pragma once
// The menu of the knobs that the host automates: "Reset", then what the host adds for the parameter. All instances of
// the plug-in share one.
#include "core/Units.h"

class TQuickPopupMenu;
TQuickPopupMenu* KnobMenu();

class TDIBmp;
const TDIBmp& AboutPicture();  // of the "About" menu; empty without its file

void StartKnobMenu();
void StopKnobMenu();
