/*
 * Turns a zero-terminated string into a wide one; the counted final zero is dropped, and a failed
 * conversion gives an empty string.
 */
#include "pellwick/Text.h"

#include <windows.h>

std::wstring Widen(const char* text, unsigned codePage) {
    const int length = MultiByteToWideChar(codePage, 0, text, -1, nullptr, 0);
    std::wstring result(length > 0 ? length : 1, 0);
    MultiByteToWideChar(codePage, 0, text, -1, result.data(), length);
    result.pop_back();
    return result;
}
