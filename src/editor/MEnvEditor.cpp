#include "editor/EditorParts.h"
