/*
 * Words a fault code from CallPlugin for the user, in hexadecimal unless it's an access violation.
 */
#include "hosting/vst3/VST3Calls.h"

#include <cstdio>

String PluginFaultText(uint32_t code) {
    if (code == EXCEPTION_ACCESS_VIOLATION) return L"The plugin accessed memory that isn't there.";
    wchar_t text[64];
    std::swprintf(text, 64, L"The plugin raised the exception %08X.", code);
    return text;
}
