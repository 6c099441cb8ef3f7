#include "vcl/SysUtils.h"

#include <emmintrin.h>
#include <windows.h>

#include <shellapi.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <new>
#include <vector>

TFormatSettings FormatSettings;

Exception::Exception(String message)
    : std::runtime_error(StringToUtf8(message)), FMessage(std::make_shared<const String>(std::move(message))) {}

// Made while there is memory. The standard wants a bad_alloc here, but the allocation passes on what is raised, and one
// kind of exception for all failures is what callers need.
static const EOutOfMemory outOfMemory;
[[maybe_unused]] static const std::new_handler oldNewHandler = std::set_new_handler([] { throw outOfMemory; });

static String SystemErrorText(uint32_t code) {
    wchar_t text[512];
    DWORD length = FormatMessageW(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS, nullptr, code, 0, text,
                                  512, nullptr);
    while (length > 0 && text[length - 1] <= L' ') --length;
    return length > 0 ? String(text, length) : L"System error " + IntToStr(code);
}

EOSError::EOSError(uint32_t code) : Exception(SystemErrorText(code)) {}

// ---- Encodings

static String Decode(std::string_view text, unsigned codePage) {
    if (text.empty()) return {};
    const int length = MultiByteToWideChar(codePage, 0, text.data(), int(text.size()), nullptr, 0);
    String result(size_t(length), L'\0');
    MultiByteToWideChar(codePage, 0, text.data(), int(text.size()), result.data(), length);
    return result;
}

static std::string Encode(std::wstring_view text, unsigned codePage) {
    if (text.empty()) return {};
    const int length = WideCharToMultiByte(codePage, 0, text.data(), int(text.size()), nullptr, 0, nullptr, nullptr);
    std::string result(size_t(length), '\0');
    WideCharToMultiByte(codePage, 0, text.data(), int(text.size()), result.data(), length, nullptr, nullptr);
    return result;
}

String Utf8ToString(std::string_view text) {
    return Decode(text, CP_UTF8);
}
std::string StringToUtf8(std::wstring_view text) {
    return Encode(text, CP_UTF8);
}
String AnsiToString(std::string_view text, unsigned codePage) {
    return Decode(text, codePage);
}
AnsiString StringToAnsi(std::wstring_view text, unsigned codePage) {
    return Encode(text, codePage);
}

bool IsValidUtf8(std::string_view text) {
    return text.empty() ||
           MultiByteToWideChar(CP_UTF8, MB_ERR_INVALID_CHARS, text.data(), int(text.size()), nullptr, 0) > 0;
}

// ---- Texts

String UpperCase(String text) {
    for (wchar_t& c : text)
        if (c >= L'a' && c <= L'z') c = wchar_t(c - 32);
    return text;
}

String LowerCase(String text) {
    for (wchar_t& c : text)
        if (c >= L'A' && c <= L'Z') c = wchar_t(c + 32);
    return text;
}

String AnsiUpperCase(String text) {
    CharUpperBuffW(text.data(), DWORD(text.size()));
    return text;
}

String AnsiLowerCase(String text) {
    CharLowerBuffW(text.data(), DWORD(text.size()));
    return text;
}

String Trim(std::wstring_view text) {
    while (!text.empty() && text.front() <= L' ') text.remove_prefix(1);
    while (!text.empty() && text.back() <= L' ') text.remove_suffix(1);
    return String(text);
}

int CompareText(std::wstring_view a, std::wstring_view b) {
    const auto data = [](std::wstring_view text) { return text.data() ? text.data() : L""; };  // null isn't taken
    return CompareStringOrdinal(data(a), int(a.size()), data(b), int(b.size()), TRUE) - CSTR_EQUAL;
}

bool SameText(std::wstring_view a, std::wstring_view b) {
    return a.size() == b.size() && CompareText(a, b) == 0;
}

bool EndsWithText(std::wstring_view text, std::wstring_view end) {
    return text.size() >= end.size() && SameText(text.substr(text.size() - end.size()), end);
}

// ---- Numbers

String IntToStr(int64_t value) {
    char text[24];
    const auto end = std::to_chars(text, text + sizeof text, value).ptr;
    return String(text, end);
}

// The space of "44 100", which must not make one number of "1 2", "2.5 100" or "1024 768".
static bool PartsThousands(std::wstring_view text, size_t at) {
    constexpr std::wstring_view spaces = L" \u00A0\u202F", digits = L"0123456789";
    if (spaces.find(text[at]) == text.npos) return false;
    const size_t before = at - (text.substr(0, at).find_last_not_of(digits) + 1);
    const size_t end = std::min(text.find_first_not_of(digits, at + 1), text.size());
    return before >= 1 && before <= 3 && end == at + 4 && text.find_first_of(L".,") >= end;
}

// Numbers are ASCII: anything else can't be part of one. Many keypads type a comma where others type a point.
static std::string NumberChars(std::wstring_view text) {
    const String trimmed = Trim(text);
    std::string result;
    for (size_t i = 0; i < trimmed.size(); ++i) {
        const wchar_t c = trimmed[i];
        if (PartsThousands(trimmed, i)) continue;
        result += c == FormatSettings.DecimalSeparator || c == L',' ? '.' : c < 128 ? char(c) : '?';
    }
    if (result.size() > 1 && result[0] == '+' && result[1] != '-') result.erase(0, 1);
    return result;
}

int64_t StrToInt64Def(std::wstring_view text, int64_t fallback) {
    const std::string digits = NumberChars(text);
    int64_t value;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    return error == std::errc() && end == digits.data() + digits.size() ? value : fallback;
}

int StrToIntDef(std::wstring_view text, int fallback) {
    const int64_t value = StrToInt64Def(text, INT64_MIN);
    return value >= INT32_MIN && value <= INT32_MAX ? int(value) : fallback;
}

static String WithSeparator(const char* begin, const char* end) {
    String result(begin, end);
    std::replace(result.begin(), result.end(), L'.', FormatSettings.DecimalSeparator);
    return result;
}

String FloatToStr(double value) {
    if (std::isnan(value)) return L"NAN";
    if (std::isinf(value)) return value < 0 ? L"-INF" : L"INF";
    if (value == 0) return L"0";
    // Plain digits from 0.00001 up to 15 digits before the point, a power of ten ("1.5E20") outside.
    char text[64];
    char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::scientific, 14).ptr;
    *end = '\0';
    char* mark = std::find(text, end, 'e');
    const int exponent = atoi(mark + 1);
    if (exponent < -5 || exponent >= 15) {
        char* last = mark;
        while (last[-1] == '0') --last;
        if (last[-1] == '.') --last;
        return WithSeparator(text, last) + L"E" + IntToStr(exponent);
    }
    end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 14 - exponent).ptr;
    if (std::find(text, end, '.') != end) {
        while (end[-1] == '0') --end;
        if (end[-1] == '.') --end;
    }
    return WithSeparator(text, end);
}

String FloatToStrF(double value, int decimals) {
    if (!std::isfinite(value)) return FloatToStr(value);
    char text[400];
    char* end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, std::clamp(decimals, 0, 18)).ptr;
    const bool isZero = std::all_of(text, end, [](char c) { return c == '-' || c == '0' || c == '.'; });
    return WithSeparator(text + (isZero && text[0] == '-'), end);
}

bool TryStrToFloat(std::wstring_view text, double& value) {
    const std::string digits = NumberChars(text);
    double result;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), result);
    if (error != std::errc() || end != digits.data() + digits.size() || !std::isfinite(result)) return false;
    value = result;
    return true;
}

double StrToFloatDef(std::wstring_view text, double fallback) {
    TryStrToFloat(text, fallback);
    return fallback;
}

double StrToAmount(std::wstring_view text, double usual) {
    const String digits = Trim(text);
    const double value = std::max(StrToFloatDef(digits, 0), 0.0);
    const bool mayPartThousands = digits.size() > 4 && digits.find_first_of(L".,") == digits.size() - 4;
    const bool isNearer = value * value * 1000 < usual * usual;
    return mayPartThousands && value >= 1 && value < 1000 && isNearer ? value * 1000 : value;
}

int Round(float value) {
    return _mm_cvtss_si32(_mm_set_ss(value));
}
int Round(double value) {
    return _mm_cvtsd_si32(_mm_set_sd(value));
}
int64_t Round64(double value) {
    return _mm_cvtsd_si64(_mm_set_sd(value));
}

// ---- File names

static size_t FolderLength(std::wstring_view name) {
    const size_t last = name.find_last_of(L"\\/:");
    return last == name.npos ? 0 : last + 1;
}

String ExtractFilePath(std::wstring_view name) {
    return String(name.substr(0, FolderLength(name)));
}

String ExtractFileName(std::wstring_view name) {
    return String(name.substr(FolderLength(name)));
}

String ExtractFileExt(std::wstring_view name) {
    const std::wstring_view file = name.substr(FolderLength(name));
    const size_t dot = file.rfind(L'.');
    return dot == file.npos ? String() : String(file.substr(dot));
}

String ChangeFileExt(std::wstring_view name, std::wstring_view extension) {
    return String(name.substr(0, name.size() - ExtractFileExt(name).size())) + String(extension);
}

String ExpandFileName(const String& name) {
    const DWORD size = GetFullPathNameW(name.c_str(), 0, nullptr, nullptr);
    if (size == 0) return name;
    String result(size, L'\0');
    result.resize(GetFullPathNameW(name.c_str(), size, result.data(), nullptr));
    return result;
}

static std::vector<String> CommandLine() {
    int count = 0;
    wchar_t** const list = CommandLineToArgvW(GetCommandLineW(), &count);
    std::vector<String> result(list, list + count);
    LocalFree(list);
    return result;
}

int ParamCount() {
    return int(CommandLine().size()) - 1;
}

String ParamStr(int index) {
    const std::vector<String> list = CommandLine();
    return size_t(index) < list.size() ? list[size_t(index)] : String();
}

bool FileExists(const String& name) {
    const DWORD attributes = GetFileAttributesW(name.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && !(attributes & FILE_ATTRIBUTE_DIRECTORY);
}

bool DirectoryExists(const String& name) {
    const DWORD attributes = GetFileAttributesW(name.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY);
}
