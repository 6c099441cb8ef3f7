// Texts between the system's code page and the UTF-8 of the files, and file names.
#pragma once
#include <string>

std::wstring Widen(const char* text, unsigned codePage);
std::string Narrow(const wchar_t* text, unsigned codePage);
std::string FromUtf8(const char* text);  // to the system's code page
std::string ToUtf8(const char* text);    // from the system's code page; a missing text is empty
