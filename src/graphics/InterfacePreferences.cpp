/*
 * Defines the shared pointer, which is null until an implementation is set.
 */
#include "graphics/InterfacePreferences.h"

IInterfacePreferences* InterfacePreferences = nullptr;
