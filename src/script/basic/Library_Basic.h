#pragma once
// What the files of Basic's library share.
#include "script/Library.h"
#include "script/machine/Machine.h"

namespace script {

void RegisterBasicTexts(TScriptCompiler& compiler);
void RegisterBasicValues(TScriptCompiler& compiler);
void RegisterBasicLists(TScriptCompiler& compiler);
void RegisterBasicDates(TScriptCompiler& compiler);

const Items& ArrayIn(Slot value);  // raises when it is none
inline bool Given(Slot value) {    // is there anything?
    return Tag(value) != TagNone;
}
std::string TypeNameInBasic(HostObjects& objects, Slot value);
Slot NewTextArray(Heap& heap, const std::vector<std::string>& texts);

// Dictionaries, collections, lists and the like. "For Each" gives the keys of a Dictionary, and pairs when it was made
// by "New Dictionary(Of ...)".
enum class ListKind : uint8_t { Dictionary, Pairs, Collection, List, Queue, Stack, Builder, Random };
Slot NewListInBasic(Heap& heap, ListKind kind);
void FillInBasic(Heap& heap, Slot list, Slot values);
// What can be asked of everything with elements: "Where", "Sum" and the like. False: there is no such method.
bool CallQuery(Call& call, size_t count, std::string_view name);
bool CallListMethod(Call& call, size_t count, std::string_view name);
const Slot* ElementInBasic(Slot list, Slot index);  // null when it is no such list
bool StoreInDictionary(Heap& heap, Slot list, Slot index, Slot value);
Slot KeysInBasic(Heap& heap, Slot list);  // what "For Each" goes through

// Dates are numbers: days since the end of 1899.
struct BasicDate {
    int year, month, day, hour, minute, second, weekday;  // weekday: 0 is Sunday
};
BasicDate DateOf(double value);

std::string FormatInBasic(Slot value, std::string_view pattern);
std::string Padded(std::string text, int64_t width);  // below 0: filled up behind it
// Reads "{0} of {1:0.00}".
std::string InsertInBasic(std::string_view pattern, const Items& values);

}  // namespace script
