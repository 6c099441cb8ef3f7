#pragma once
// Where vector renderers come from. They are objects of the signal-processing library; what they do stands in its
// header. Without the library there is a renderer that draws nothing.
#include "kelvara/IAggRenderer.h"

void BindAggRenderer();          // once the library is loaded
void UnbindAggRenderer();        // before it goes; all renderers must be gone
IAggRenderer* NewAggRenderer();  // never null; to be given back with Release
