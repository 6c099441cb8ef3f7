#include "pellwick/Text.h"

#include <windows.h>

std::wstring Widen(const char* text, unsigned codePage) {
    const int length = MultiByteToWideChar(codePage, 0, text, -1, nullptr, 0);
    std::wstring result(length > 0 ? length : 1, 0);
    MultiByteToWideChar(codePage, 0, text, -1, result.data(), length);
    result.pop_back();
    return result;
}

std::string Narrow(const wchar_t* text, unsigned codePage) {
    const int length = WideCharToMultiByte(codePage, 0, text, -1, nullptr, 0, nullptr, nullptr);
    std::string result(length > 0 ? length : 1, 0);
    WideCharToMultiByte(codePage, 0, text, -1, result.data(), length, nullptr, nullptr);
    result.pop_back();
    return result;
}

std::string FromUtf8(const char* text) {
    return Narrow(Widen(text, CP_UTF8).c_str(), CP_ACP);
}

std::string ToUtf8(const char* text) {
    return text ? Narrow(Widen(text, CP_ACP).c_str(), CP_UTF8) : std::string();
}
