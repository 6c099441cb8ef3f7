// Basic's dates: numbers that count the days since the end of 1899. Variables "As Date" are shown as dates.
#include <chrono>
#include <cmath>
#include <cstdio>
#include <ctime>

#include "script/basic/Library_Basic.h"

namespace script {
namespace {

using std::string;
using std::string_view;

// Gives scripts dates as day numbers, with the time of day as the fraction above the whole day.
// DateSerial does the calendar arithmetic for the others and carries months and days that
// overflow. Routines that accept a number or a text go through DateIn, which hands texts to
// ReadDate. DateAdd and DateDiff treat intervals of a fixed length in seconds apart from those
// made of months, while DatePart tests each interval by name. RegisterBasicDates binds all this to
// the names that scripts use.
double DateSerial(int64_t year, int64_t month, int64_t day) {
    if (std::abs(year) > 9999 || std::abs(month) > 100000 || std::abs(day) > 3000000) throw Error("This is no date");
    // The last term floors the division for months below 1: month 0 gives -1 / 12 = 0 and -1 % 12
    // = -1, so the year drops by one and the next line makes the month 12.
    year += (month - 1) / 12 - ((month - 1) % 12 < 0);
    month = ((month - 1) % 12 + 12) % 12 + 1;
    // Years start in March here, which puts the leap day at their end; January and February belong
    // to the year before. An era is 400 years, floored for negative years.
    const int64_t from = year - (month <= 2), era = (from >= 0 ? from : from - 399) / 400, ofEra = from - era * 400;
    // Days from the 1st of March to the 1st of the month: April gives (153 * 1 + 2) / 5 = 31,
    // January (153 * 10 + 2) / 5 = 306.
    const int64_t ofYear = (153 * (month + (month > 2 ? -3 : 9)) + 2) / 5;
    // The day is simply added, so day 0 is the last day of the month before. The 30th of December
    // 1899 comes out as 0, and 1900-01-01 as 693901 - 693899 = 2.
    return double(era * 146097 + ofEra * 365 + ofEra / 4 - ofEra / 100 + ofYear + day - 1 - 693899);
}
double Now() {
    // One reading of the clock serves both date and time, so they can't belong to different days.
    const std::time_t now = std::time(nullptr);
    const std::tm* const local = std::localtime(&now);
    return DateSerial(local->tm_year + 1900, local->tm_mon + 1, local->tm_mday) +
           double(local->tm_hour * 3600 + local->tm_min * 60 + local->tm_sec) / 86400;
}
double Timer() {  // seconds since midnight
    using namespace std::chrono;
    const double fraction =
        double(duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count() % 1000) / 1000;
    const double now = Now();
    // A fraction of a day is rarely exact in a double, so it is rounded to whole seconds first.
    return std::round((now - std::floor(now)) * 86400) + fraction;
}

// "2024-12-31", "12/31/2024" or "31.12.2024", with or without "14:05:09" or "2:05 PM"; or only the time.
bool ReadDate(const string& given, double& date) {
    string text = Cased(Trimmed(given), false);
    int a = 0, b = 0, c = 0, read = 0;
    char sign = 0, again = 0;
    date = 0;
    // Both separators must be the same. "14:05:09" also fills all five fields, but ":" is not
    // among the signs, so it falls through to the time with the date still 0.
    if (sscanf(text.c_str(), "%4d%c%2d%c%4d%n", &a, &sign, &b, &again, &c, &read) == 5 && sign == again &&
        string_view("-/.").find(sign) != string_view::npos) {
        // A first number above 31 must be the year. Otherwise the year comes last, and a dot puts
        // the day first, while "-" and "/" put the month first.
        const int year = a > 31 ? a : c, month = a > 31 || sign == '.' ? b : a, day = a > 31 ? c : sign == '.' ? a : b;
        if (year < 100 || month < 1 || month > 12 || day < 1) return false;
        date = DateSerial(year, month, day);
        // DateSerial would turn the 30th of February into a day in March; the changed day gives
        // that away.
        if (DateOf(date).day != day) return false;
        text = Trimmed(text.substr(size_t(read)));
        if (text.empty()) return true;
    }
    const bool afternoon = text.ends_with("pm"), half = afternoon || text.ends_with("am");
    if (half) text = Trimmed(text.substr(0, text.size() - 2));
    int hour = 0, minute = 0, second = 0, whole = 0, more = 0;
    // The first %n notes where the minutes end, the second where the seconds end. Without seconds
    // "more" stays 0, and the larger of the two must be the whole length, so "14:05x" is refused.
    if (sscanf(text.c_str(), "%2d:%2d%n:%2d%n", &hour, &minute, &whole, &second, &more) < 2) return false;
    if (size_t(std::max(whole, more)) != text.size() || hour < 0 || minute < 0 || second < 0) return false;
    if (hour > (half ? 12 : 23) || minute > 59 || second > 59) return false;
    // 12 AM becomes 0, 12 PM stays 12 and 2 PM becomes 14.
    if (half) hour = hour % 12 + (afternoon ? 12 : 0);
    date += double(hour * 3600 + minute * 60 + second) / 86400;
    return true;
}
// Numbers count as dates already. A text must be written as a date or time: "45000" raises,
// although the number 45000 is accepted.
double DateIn(Slot value) {
    double date = 0;
    if (!IsText(value)) return NumberIn(value);
    if (!ReadDate(ToText(value), date)) throw Error("'" + ToText(value) + "' is no date: write it as 2024-12-31");
    return date;
}
template <int BasicDate::*Piece, int Plus = 0>
int64_t PieceOf(Slot date) {
    return DateOf(DateIn(date)).*Piece + Plus;
}

// ---- Intervals: "yyyy", "q", "m", "ww", "d", "h", "n" and "s"

[[noreturn]] void RefuseInterval(string_view interval) {
    throw Error("'" + string(interval) +
                "' is no interval: \"yyyy\", \"q\", \"m\", \"ww\", \"d\", \"h\", \"n\" or \"s\"");
}
// 0 tells the callers that the interval has no fixed length or is unknown. DateAdd takes "w" and
// "y" as days, while DateDiff and DatePart treat "w" on their own.
double SecondsOf(const string& interval) {
    return interval == "ww"                                        ? 604800
           : interval == "d" || interval == "w" || interval == "y" ? 86400
           : interval == "h"                                       ? 3600
           : interval == "n"                                       ? 60
           : interval == "s"                                       ? 1
                                                                   : 0;
}
int64_t MonthsOf(const string& interval) {
    return interval == "yyyy" ? 12 : interval == "q" ? 3 : interval == "m" ? 1 : 0;
}
double DateAdd(string_view given, double count, Slot value) {
    const string interval = Cased(string(given), false);
    const double date = DateIn(value), seconds = SecondsOf(interval);
    // Counting in whole seconds keeps small errors of the fraction from adding up. The count is
    // rounded too, so 1.5 days add 2.
    if (seconds != 0) return (std::round(date * 86400) + std::round(count) * seconds) / 86400;
    const int64_t months = MonthsOf(interval);
    if (!months) RefuseInterval(given);
    const BasicDate old = DateOf(date);  // a month later than the 31st of January is the last day of February
    const int64_t month = old.month + months * Rounded(count);
    // For 2024-01-31 and one month, "last" is March 0, the 29th of February, and "same" is
    // February 31, the 2nd of March; the smaller one wins. Months above 12 are left to DateSerial.
    const double last = DateSerial(old.year, month + 1, 0), same = DateSerial(old.year, month, old.day);
    return std::min(last, same) + date - std::floor(date);
}
int64_t DateDiff(string_view given, Slot first, Slot second) {
    const string interval = Cased(string(given), false);
    const double from = DateIn(first), to = DateIn(second), seconds = SecondsOf(interval);
    const BasicDate a = DateOf(from), b = DateOf(to);
    // Day 1 was a Sunday, so the quotient steps up on Sundays: from Saturday 7 to Sunday 8 it goes
    // from 0 to 1. "ww" and "w" must come before the test of seconds, which are not 0 for them.
    if (interval == "ww")
        return int64_t(std::floor((to - 1) / 7) - std::floor((from - 1) / 7));  // Sundays between them
    if (interval == "w") return int64_t(std::trunc((std::floor(to) - std::floor(from)) / 7));
    // Counts the borders crossed, not the time that passed: from 1:59 to 2:01 is one hour, as 7260
    // / 3600 floors to 2 and 7140 / 3600 to 1.
    if (seconds != 0)
        return int64_t(std::floor(std::round(to * 86400) / seconds) - std::floor(std::round(from * 86400) / seconds));
    // Must stand before "place", which divides by the number of months.
    if (!MonthsOf(interval)) RefuseInterval(given);
    // Numbers the periods through all years. With "q", March 2024 gives 24290 / 3 = 8096 and April
    // 24291 / 3 = 8097, so one day can make a difference of 1.
    const auto place = [&](const BasicDate& date) {
        return (int64_t(date.year) * 12 + date.month - 1) / MonthsOf(interval);
    };
    return place(b) - place(a);
}
int64_t DatePart(string_view given, Slot value) {
    const string interval = Cased(string(given), false);
    const double day = DateIn(value);
    const BasicDate date = DateOf(day);
    const double first = DateSerial(date.year, 1, 1);
    if (interval == "yyyy") return date.year;
    if (interval == "q") return (date.month + 2) / 3;
    if (interval == "m") return date.month;
    if (interval == "y") return int64_t(std::floor(day) - first) + 1;
    if (interval == "d") return date.day;
    if (interval == "w") return date.weekday + 1;
    // Week 1 holds the 1st of January and a new week starts on Sunday. In 2024 that day is a
    // Monday, so the 6th gives (5 + 1) / 7 + 1 = 1 and the 7th gives 2.
    if (interval == "ww") return (int64_t(std::floor(day) - first) + DateOf(first).weekday) / 7 + 1;
    if (interval == "h") return date.hour;
    if (interval == "n") return date.minute;
    if (interval == "s") return date.second;
    RefuseInterval(given);
}
// Dropping the first letter of the pattern makes the short form: "mmmm" becomes "mmm".
string Named(double day, bool isShort, const char* pattern) {
    return FormatInBasic(RealSlot(day), string_view(pattern).substr(isShort ? 1 : 0));
}

}  // namespace

void RegisterBasicDates(TScriptCompiler& compiler) {
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as) {
        compiler.RegisterRoutine(header, routine, as);
    };
    for (const char* const name : {"basic:now", "basic:datetime.now"}) add("function Now: date;", Native<&Now>(), name);
    for (const char* const name : {"basic:date", "basic:today", "basic:datetime.today"})
        add("function Date: date;", Native<[] { return std::floor(Now()); }>(), name);
    add("function Time: date;", Native<[] { return Now() - std::floor(Now()); }>(), "basic:time");
    add("function Timer: double;", Native<&Timer>(), "basic:timer");
    add("function Year(Date: variant): integer;", Native<&PieceOf<&BasicDate::year>>(), "basic:year");
    add("function Month(Date: variant): integer;", Native<&PieceOf<&BasicDate::month>>(), "basic:month");
    add("function Day(Date: variant): integer;", Native<&PieceOf<&BasicDate::day>>(), "basic:day");
    add("function Hour(Date: variant): integer;", Native<&PieceOf<&BasicDate::hour>>(), "basic:hour");
    add("function Minute(Date: variant): integer;", Native<&PieceOf<&BasicDate::minute>>(), "basic:minute");
    add("function Second(Date: variant): integer;", Native<&PieceOf<&BasicDate::second>>(), "basic:second");
    add("function Weekday(Date: variant): integer;", Native<&PieceOf<&BasicDate::weekday, 1>>(), "basic:weekday");
    add("function DateSerial(Year, Month, Day: integer): date;", Native<&DateSerial>(), "basic:dateserial");
    // Nothing is limited to its usual range: 1 hour and 90 minutes make 9000 seconds, which is
    // 2:30.
    add("function TimeSerial(Hour, Minute, Second: integer): date;",
        Native<[](int64_t h, int64_t m, int64_t s) { return double(h * 3600 + m * 60 + s) / 86400; }>(),
        "basic:timeserial");
    add("function CDate(Value: variant): date;", Native<&DateIn>(), "basic:cdate");
    add("function DateValue(Value: variant): date;", Native<[](Slot v) { return std::floor(DateIn(v)); }>(),
        "basic:datevalue");
    add("function TimeValue(Value: variant): date;", Native<[](Slot v) { return DateIn(v) - std::floor(DateIn(v)); }>(),
        "basic:timevalue");
    // ReadDate answers with false where DateIn would raise.
    add("function IsDate(Value: variant): boolean;", Native<[](Slot v) {
            double date = 0;
            return IsText(v) && ReadDate(ToText(v), date);
        }>(),
        "basic:isdate");
    add("function DateAdd(Interval: string; Number: double; Date: variant): date;", Native<&DateAdd>(),
        "basic:dateadd");
    add("function DateDiff(Interval: string; Date1, Date2: variant): integer;", Native<&DateDiff>(), "basic:datediff");
    add("function DatePart(Interval: string; Date: variant): integer;", Native<&DatePart>(), "basic:datepart");
    add("function MonthName(Month: integer; Abbreviate: boolean = false): string;",
        Native<[](int64_t month, bool isShort) { return Named(DateSerial(2000, month, 1), isShort, "mmmm"); }>(),
        "basic:monthname");
    // The weekday's number serves as the date itself, since day 1 is a Sunday.
    add("function WeekdayName(Weekday: integer; Abbreviate: boolean = false): string;",
        Native<[](int64_t day, bool isShort) { return Named(double(day), isShort, "dddd"); }>(), "basic:weekdayname");
    // Shows only what is there: 45000 as a date, 0.5 as a time, 45000.5 as both. Less than half a
    // second counts as no time.
    add("function DateText(Date: double): string;", Native<[](double date) {
            const bool day = std::floor(date) != 0, time = std::round((date - std::floor(date)) * 86400) != 0;
            return FormatInBasic(RealSlot(date), !time ? "yyyy-mm-dd" : day ? "general date" : "long time");
        }>(),
        "(datetext)");
}

}  // namespace script
