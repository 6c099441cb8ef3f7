#pragma once
// Texts, numbers, file names and exceptions: what every unit uses.
//
// A String is UTF-16, as Windows takes it; an AnsiString is bytes in the code page that its owner names.
// Numbers are written and read with "." and no thousands separator whatever the user's regional settings are:
// the settings record below is the project's own, and the host's locale is never touched.
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

using String = std::wstring;
using AnsiString = std::string;

// The base of every exception that the system raises: a failed allocation raises EOutOfMemory too. Message is what a
// user may be shown.
class Exception : public std::runtime_error {
public:
    explicit Exception(String message);
    const String& Message() const { return *FMessage; }

private:
    std::shared_ptr<const String> FMessage;  // copies need no memory
};

class EOutOfMemory : public Exception {
public:
    explicit EOutOfMemory(const String& text = L"Out of memory") : Exception(text) {}
};

// Raised with the text of a failed system call.
class EOSError : public Exception {
public:
    explicit EOSError(uint32_t code);
};

// ---- Conversion between encodings. Invalid input becomes U+FFFD, never an error.
String Utf8ToString(std::string_view text);
std::string StringToUtf8(std::wstring_view text);
String AnsiToString(std::string_view text, unsigned codePage = 0);
AnsiString StringToAnsi(std::wstring_view text, unsigned codePage = 0);
bool IsValidUtf8(std::string_view text);

// ---- Texts
String UpperCase(String text);      // ASCII letters only
String LowerCase(String text);      // ASCII letters only
String AnsiUpperCase(String text);  // every letter that the system knows
String AnsiLowerCase(String text);
String Trim(std::wstring_view text);
bool SameText(std::wstring_view a, std::wstring_view b);           // ordinal, without regard to case
int CompareText(std::wstring_view a, std::wstring_view b);         // ordinal, without regard to case: a strict order
bool EndsWithText(std::wstring_view text, std::wstring_view end);  // without regard to case

// ---- Numbers
struct TFormatSettings {
    wchar_t DecimalSeparator = L'.';
    wchar_t ThousandSeparator = 0;
};
extern TFormatSettings FormatSettings;

String IntToStr(int64_t value);
int64_t StrToInt64Def(std::wstring_view text, int64_t fallback);  // blanks around the number allowed
int StrToIntDef(std::wstring_view text, int fallback);

String FloatToStr(double value);                            // the general format: 15 significant digits
String FloatToStrF(double value, int decimals);             // the fixed format; ties as the exact binary value has them
bool TryStrToFloat(std::wstring_view text, double& value);  // finite decimals: "1.5", "1,5", "44 100"
double StrToFloatDef(std::wstring_view text, double fallback);
// What a user types as an amount; 0 when it is none. The comma or point of "1,500" parts thousands where 1500 is nearer
// to what is usual than 1.5, as a factor.
double StrToAmount(std::wstring_view text, double usual);

// To the nearest integer, ties to even. Independent of the x87 rounding mode; out-of-range values give the smallest
// integer, as the processor does.
int Round(float value);
int Round(double value);
int64_t Round64(double value);

// ---- File names
String ExtractFilePath(std::wstring_view name);  // up to and including the last "\" or ":"
String ExtractFileName(std::wstring_view name);
String ExtractFileExt(std::wstring_view name);  // with its dot; empty when there is none
String ChangeFileExt(std::wstring_view name, std::wstring_view extension);
String ExpandFileName(const String& name);

int ParamCount();            // of the program's command line
String ParamStr(int index);  // 0 is the program itself; empty past the last one

bool FileExists(const String& name);  // a file, not a folder
bool DirectoryExists(const String& name);
