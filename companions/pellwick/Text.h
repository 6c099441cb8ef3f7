// File names in the system's code page.
#pragma once
#include <string>

std::wstring Widen(const char* text, unsigned codePage);
