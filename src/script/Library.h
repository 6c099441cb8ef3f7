#pragma once
// The routines that every script knows: texts, numbers, mathematics. Names are those of each language.
#include "script/Script.h"

namespace script {

void RegisterLibrary(TScriptCompiler& compiler);
void RegisterPascal(TScriptCompiler& compiler);      // the part that only Pascal has
void RegisterBasic(TScriptCompiler& compiler);       // that of Basic
void RegisterJavaScript(TScriptCompiler& compiler);  // and that of JavaScript

// What the languages' libraries share. Positions in texts count characters from 1.
std::string Cased(std::string text, bool upper);
std::string Trimmed(std::string_view text);
std::string Part(std::string_view text, int64_t index, int64_t count);
int64_t PositionOf(std::string_view part, std::string_view text);  // 0: isn't in it
void SetTextLength(std::string& text, int64_t length);
std::string Replaced(std::string_view text, std::string_view what, std::string_view with);
std::string Backwards(std::string_view text);
double Number(std::string_view text);  // these raise when it is none
int64_t Whole(std::string_view text);
double Root(double x);  // these two raise where there is none
double Logarithm(double x);
int64_t Rounded(double x);
std::string Fixed(double value, int64_t digits);
double RandomNumber();  // from 0 to below 1
void SeedRandom(uint64_t seed);

// The source of the classes that users of Pascal know; Basic has them as well.
extern const std::string_view PascalRoutines;                // beside RegisterPascal
extern const std::string_view StandardClasses, ListClasses;  // the second: for scripts that mention TList and the like
// What the generic class is made from; empty when there is none of this name.
std::string GenericSource(std::string_view name);
// The units of Pascal whose routines are always there: "SysUtils" and the like.
bool IsStandardUnit(std::string_view name);

}  // namespace script
