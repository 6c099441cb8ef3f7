#pragma once
// Work with texts and numbers that the libraries of all languages share. Positions in texts count characters from 1.
#include <string>
#include <string_view>

#include "script/machine/Values.h"

namespace script {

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

double NumberIn(Slot value);  // raises when it is none
// A pattern like "#,##0.00" or "F2", or the name of one.
std::string FormatValue(Slot value, std::string_view pattern);
std::string Padded(std::string text, int64_t width);                             // below 0: filled up behind it
std::string FormatValues(std::string_view pattern, const struct Items& values);  // "{0} of {1:0.00}"

}  // namespace script
