#pragma once
// The confirmation of a chosen menu item: a copy of it stays where it was and fades, while the menu is gone already.
// The mouse goes through it.
#include <memory>

#include "graphics/DIBmp.h"

void ShowMenuFlash(std::unique_ptr<TDIBmp> picture, TPoint screenPos, int opacity);
