// JavaScript's Date.
#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>

#include "script/javascript/Standard.h"
#include "vcl/Windows.h"

namespace script {
namespace {

using std::string;
using std::string_view;

constexpr double Day = 86400000, Latest = 8.64e15;
constexpr const char *Days[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"},
                     *Months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

enum Part { Year, Month, DayOfMonth, Hour, Minute, Second, Millisecond, Weekday };
using Fields = std::array<double, 8>;  // by Part; months count from 0

Fields Split(double time) {
    const double days = std::floor(time / Day), rest = time - days * Day;
    // Years begin in March here, so that the leap day is their last one.
    const double shifted = days + 719468, era = std::floor(shifted / 146097), inEra = shifted - era * 146097;
    const double year =
        std::floor((inEra - std::floor(inEra / 1460) + std::floor(inEra / 36524) - std::floor(inEra / 146096)) / 365);
    const double inYear = inEra - (365 * year + std::floor(year / 4) - std::floor(year / 100));
    const double month = std::floor((5 * inYear + 2) / 153);
    const bool nextYear = month >= 10;
    return {year + era * 400 + nextYear,
            nextYear ? month - 10 : month + 2,
            inYear - std::floor((153 * month + 2) / 5) + 1,
            std::floor(rest / 3600000),
            std::fmod(std::floor(rest / 60000), 60),
            std::fmod(std::floor(rest / 1000), 60),
            std::fmod(rest, 1000),
            std::fmod(std::fmod(days + 4, 7) + 7, 7)};
}

// Parts that are too large or too small run over into the next ones.
double Join(const Fields& fields) {
    for (int i = Year; i <= Millisecond; i++)
        if (!(std::abs(fields[size_t(i)]) < 1e17)) return NAN;
    const double month = std::trunc(fields[Month]) - 2;  // of a year that begins in March
    const double year = std::trunc(fields[Year]) + std::floor(month / 12), inYear = month - std::floor(month / 12) * 12;
    const double days = std::floor(year * 365.0) + std::floor(year / 4) - std::floor(year / 100) +
                        std::floor(year / 400) + std::floor((153 * inYear + 2) / 5) - 719468;
    const double time = (days + std::trunc(fields[DayOfMonth]) - 1) * Day + std::trunc(fields[Hour]) * 3600000 +
                        std::trunc(fields[Minute]) * 60000 + std::trunc(fields[Second]) * 1000 +
                        std::trunc(fields[Millisecond]);
    return std::abs(time) <= Latest ? time + 0.0 : NAN;
}

// What the clock on the wall is ahead of that of Greenwich.
double Offset(double time) {
    const Fields at = Split(time);
    if (time != time) return 0;
    const auto word = [&](Part part) { return WORD(at[part]); };
    // The system knows its rules from 1601 on.
    const SYSTEMTIME greenwich{WORD(std::clamp(at[Year], 1970.0, 30000.0)),
                               WORD(at[Month] + 1),
                               0,
                               word(DayOfMonth),
                               word(Hour),
                               word(Minute),
                               word(Second),
                               0};
    SYSTEMTIME local;
    if (!SystemTimeToTzSpecificLocalTime(nullptr, &greenwich, &local)) return 0;
    const auto milliseconds = [](const SYSTEMTIME& t) {
        return Join({double(t.wYear), double(t.wMonth - 1), double(t.wDay), double(t.wHour), double(t.wMinute),
                     double(t.wSecond), 0, 0});
    };
    return milliseconds(local) - milliseconds(greenwich);
}
double ToLocal(double time) {
    return time + Offset(time);
}
double FromLocal(double local) {
    const double nearly = local - Offset(local);
    return local - Offset(nearly);
}
double Now() {
    return double(
        std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch())
            .count());
}

string Digits(double number, size_t count) {
    const string text = std::to_string(int64_t(std::abs(number)));
    return (number < 0 ? "-" : "") + string(text.size() < count ? count - text.size() : 0, '0') + text;
}

// ---- Reading

class Reader {
public:
    explicit Reader(string_view text) : text(text) {}

    double Run() {
        const double time = Iso();
        return time == time ? time : Loose();
    }

private:
    bool Take(char c) {
        if (at >= text.size() || text[at] != c) return false;
        at++;
        return true;
    }
    bool Number(double& value, size_t digits) {
        if (at + digits > text.size()) return false;
        value = 0;
        for (size_t i = 0; i < digits; i++, at++) {
            if (!isdigit(uint8_t(text[at]))) return false;
            value = value * 10 + text[at] - '0';
        }
        return true;
    }

    // "2024-05-17", "2024-05-17T10:30:00.5Z"; a day alone is meant at Greenwich.
    double Iso() {
        Fields f{0, 0, 1};
        const bool negative = Take('-'), longer = negative || Take('+');
        if (!Number(f[Year], longer ? 6 : 4)) return NAN;
        if (negative) f[Year] = -f[Year];
        bool local = false;
        if (Take('-')) {
            if (!Number(f[Month], 2) || (Take('-') && !Number(f[DayOfMonth], 2))) return NAN;
            f[Month]--;
        }
        double zone = 0;
        if (Take('T') || Take(' ')) {
            if (!Number(f[Hour], 2) || !Take(':') || !Number(f[Minute], 2)) return NAN;
            if (Take(':') && !Number(f[Second], 2)) return NAN;
            if (Take('.'))
                for (double unit = 100; at < text.size() && isdigit(uint8_t(text[at])); unit /= 10)
                    f[Millisecond] += unit * (text[at++] - '0');
            local = !Take('Z');
            const bool west = local && Take('-');
            if (west || (local && Take('+'))) {
                double hours = 0, minutes = 0;
                if (!Number(hours, 2) || (Take(':'), !Number(minutes, 2))) return NAN;
                zone = (west ? -1 : 1) * (hours * 60 + minutes) * 60000;
                local = false;
            }
        }
        const bool fits = f[Month] >= 0 && f[Month] < 12 && f[DayOfMonth] >= 1 && f[DayOfMonth] <= 31 &&
                          f[Hour] <= 24 && f[Minute] < 60 && f[Second] < 60;
        if (at < text.size() || !fits) return NAN;
        return local ? FromLocal(Join(f)) : Join(f) - zone;
    }

    // "May 17, 2024 10:30", "17 May 2024", "5/17/2024", and what "toString" gives.
    double Loose() {
        Fields f{NAN, NAN, NAN};
        double zone = NAN;
        for (at = 0; at < text.size();) {
            const char c = text[at];
            if (c == '(') break;  // the name of the zone
            if (isalpha(uint8_t(c))) {
                string word;
                while (at < text.size() && isalpha(uint8_t(text[at]))) word += char(text[at++] | 32);
                if (word == "gmt" || word == "utc" || word == "z") zone = 0;
                if (word == "pm" && f[Hour] < 12) f[Hour] += 12;
                if (word == "am" && f[Hour] == 12) f[Hour] = 0;
                for (size_t i = 0; i < 12 && word.size() >= 3; i++)
                    if (char(Months[i][0] | 32) == word[0] && word.substr(1, 2) == Months[i] + 1) f[Month] = double(i);
            } else if (isdigit(uint8_t(c))) {
                const bool west = at && text[at - 1] == '-', east = at && text[at - 1] == '+';
                double value = 0;
                const size_t start = at;
                while (at < text.size() && isdigit(uint8_t(text[at])) && at - start < 9)
                    value = value * 10 + text[at++] - '0';
                if (zone == zone && (west || east)) {
                    zone = (west ? -1 : 1) * (std::floor(value / 100) * 60 + std::fmod(value, 100)) * 60000;
                } else if (Take(':')) {
                    f[Hour] = value;
                    if (!Number(f[Minute], 2) || (Take(':') && !Number(f[Second], 2))) return NAN;
                } else if (f[Year] != f[Year] && at - start > 2) {
                    f[Year] = value;
                } else if (f[Month] != f[Month] && at < text.size() && text[at] == '/') {
                    f[Month] = value - 1;
                } else if (f[DayOfMonth] != f[DayOfMonth] && at - start < 3) {
                    f[DayOfMonth] = value;
                } else if (f[Year] != f[Year]) {
                    f[Year] = value + (value < 50 ? 2000 : 1900);
                } else {
                    return NAN;
                }
            } else {
                at++;
            }
        }
        if (f[DayOfMonth] != f[DayOfMonth]) f[DayOfMonth] = 1;
        if (!(f[Month] >= 0 && f[Month] < 12 && f[DayOfMonth] >= 1 && f[DayOfMonth] <= 31)) return NAN;
        return zone == zone ? Join(f) - zone : FromLocal(Join(f));
    }

    const string_view text;
    size_t at = 0;
};

// ---- Methods

Moment& Self(const Task& task) {
    auto* const self = As<Moment>(task.This());
    if (!self) throw Error(Cause::Conversion, "This method needs a Date");
    return *self;
}

template <Part Which, bool Local>
Slot GetPart(Task& task) {
    const double time = Self(task).time;
    return AnyNumber(time != time ? NAN : Split(Local ? ToLocal(time) : time)[Which]);
}
// The parts behind it may be given as well: setHours(10, 30).
template <Part Which, bool Local>
Slot SetPart(Task& task) {
    Moment& self = Self(task);
    Fields fields = Split(Local ? ToLocal(self.time) : self.time);
    if (Which == Year && self.time != self.time) fields = {0, 0, 1};
    constexpr int last = Which <= DayOfMonth ? DayOfMonth : Millisecond;
    for (int i = Which; i <= last && (i == Which || size_t(i - Which) < task.count); i++)
        fields[size_t(i)] = task.Number(size_t(i - Which));
    const double time = Join(fields);
    self.time = Local ? FromLocal(time) : time;
    return AnyNumber(self.time);
}
Slot GetOldYear(Task& task) {  // as old scripts count it
    return AnyNumber(GetPart<Year, true>(task).d - 1900);
}
Slot GetTime(Task& task) {
    return AnyNumber(Self(task).time);
}
Slot SetTime(Task& task) {
    const double time = std::trunc(task.Number(0));
    return AnyNumber(Self(task).time = std::abs(time) <= Latest ? time : NAN);
}
Slot GetOffset(Task& task) {
    const double time = Self(task).time;
    return AnyNumber(time == time ? -Offset(time) / 60000 + 0.0 : NAN);
}

string DateText(const Fields& at) {
    return string(Days[size_t(at[Weekday])]) + " " + Months[size_t(at[Month])] + " " + Digits(at[DayOfMonth], 2) + " " +
           Digits(at[Year], 4);
}
string ClockText(const Fields& at) {
    return Digits(at[Hour], 2) + ":" + Digits(at[Minute], 2) + ":" + Digits(at[Second], 2);
}
string ZoneText(double time) {
    const double minutes = Offset(time) / 60000;
    return string(" GMT") + (minutes < 0 ? "-" : "+") + Digits(std::floor(std::abs(minutes) / 60), 2) +
           Digits(std::fmod(std::abs(minutes), 60), 2);
}
string IsoText(double time) {
    const Fields at = Split(time);
    const string year = at[Year] >= 0 && at[Year] < 10000 ? Digits(at[Year], 4)
                                                          : (at[Year] < 0 ? "-" : "+") + Digits(std::abs(at[Year]), 6);
    return year + "-" + Digits(at[Month] + 1, 2) + "-" + Digits(at[DayOfMonth], 2) + "T" + ClockText(at) + "." +
           Digits(at[Millisecond], 3) + "Z";
}
string LocaleDate(const Fields& at) {
    return std::to_string(int(at[Month] + 1)) + "/" + std::to_string(int(at[DayOfMonth])) + "/" +
           std::to_string(int(at[Year]));
}
string LocaleTime(const Fields& at) {
    const int hour = int(at[Hour]) % 12;
    return std::to_string(hour ? hour : 12) + ClockText(at).substr(2) + (at[Hour] < 12 ? " AM" : " PM");
}

template <string (*Write)(const Fields&)>
Slot Written(Task& task) {
    const double time = Self(task).time;
    return task.NewText(time == time ? Write(Split(ToLocal(time))) : "Invalid Date");
}
string LocaleBoth(const Fields& at) {
    return LocaleDate(at) + ", " + LocaleTime(at);
}
Slot ToText(Task& task) {
    return task.NewText(MomentText(Self(task).time));
}
Slot TimeText(Task& task) {
    const double time = Self(task).time;
    return task.NewText(time == time ? ClockText(Split(ToLocal(time))) + ZoneText(time) : "Invalid Date");
}
Slot UtcText(Task& task) {
    const double time = Self(task).time;
    if (time != time) return task.NewText("Invalid Date");
    const Fields at = Split(time);
    return task.NewText(string(Days[size_t(at[Weekday])]) + ", " + Digits(at[DayOfMonth], 2) + " " +
                        Months[size_t(at[Month])] + " " + Digits(at[Year], 4) + " " + ClockText(at) + " GMT");
}
Slot ToIso(Task& task) {
    const double time = Self(task).time;
    if (time != time) throw Error(Cause::Range, "This date isn't valid");
    return task.NewText(IsoText(time));
}
Slot ToJson(Task& task) {
    const double time = Self(task).time;
    return time == time ? task.NewText(IsoText(time)) : Null;
}

Fields Given(const Task& task) {
    Fields fields{0, 0, 1};
    for (size_t i = 0; i < std::min<size_t>(task.count, 7); i++) fields[i] = task.Number(i);
    if (fields[Year] >= 0 && fields[Year] < 100) fields[Year] += 1900;
    return fields;
}
Slot NowOf(Task&) {
    return RealSlot(Now());
}
Slot Parse(Task& task) {
    return AnyNumber(Reader(task.Text(0)).Run());
}
Slot Utc(Task& task) {
    return AnyNumber(Join(Given(task)));
}

#define BOTH(name, part)                                                                                           \
    {"get" name, GetPart<part, true>}, {"getUTC" name, GetPart<part, false>}, {"set" name, SetPart<part, true>}, { \
        "setUTC" name, SetPart<part, false>                                                                        \
    }
constexpr Method OfDates[] = {BOTH("FullYear", Year),
                              BOTH("Month", Month),
                              BOTH("Date", DayOfMonth),
                              BOTH("Hours", Hour),
                              BOTH("Minutes", Minute),
                              BOTH("Seconds", Second),
                              BOTH("Milliseconds", Millisecond),
                              {"getDay", GetPart<Weekday, true>},
                              {"getUTCDay", GetPart<Weekday, false>},
                              {"getYear", GetOldYear},
                              {"getTime", GetTime},
                              {"setTime", SetTime},
                              {"valueOf", GetTime},
                              {"getTimezoneOffset", GetOffset},
                              {"toString", ToText},
                              {"toDateString", Written<DateText>},
                              {"toTimeString", TimeText},
                              {"toUTCString", UtcText},
                              {"toISOString", ToIso},
                              {"toJSON", ToJson},
                              {"toLocaleDateString", Written<LocaleDate>},
                              {"toLocaleTimeString", Written<LocaleTime>},
                              {"toLocaleString", Written<LocaleBoth>}};
#undef BOTH
constexpr Method OfClass[] = {{"now", NowOf}, {"parse", Parse}, {"UTC", Utc}};

}  // namespace

constinit const Methods MomentMethods = OfDates, MomentStatics = OfClass;

string MomentText(double time) {
    if (time != time) return "Invalid Date";
    const Fields at = Split(ToLocal(time));
    return DateText(at) + " " + ClockText(at) + ZoneText(time);
}

Slot NewMoment(Task& task) {
    if (!task.creates) return task.NewText(MomentText(Now()));
    double time = Now();
    if (task.count > 1)
        time = FromLocal(Join(Given(task)));
    else if (const auto* const other = As<Moment>(task.Arg(0)))
        time = other->time;
    else if (IsText(task.Arg(0)))
        time = Reader(task.Text(0)).Run();
    else if (task.count)
        time = std::trunc(task.Number(0));
    return AnyObject(task.heap.Make<Moment>(std::abs(time) <= Latest ? time : NAN));
}

}  // namespace script
