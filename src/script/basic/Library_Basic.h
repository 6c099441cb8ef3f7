#pragma once
// What the files of Basic's library share.
#include "script/compiler/Registry.h"
#include "script/machine/Machine.h"
#include "script/machine/Texts.h"

namespace script {

void RegisterBasic(Registry& names);  // all that follow
void RegisterBasicTexts(Registry& names);
void RegisterBasicValues(Registry& names);
void RegisterBasicLists(Registry& names);

const Items& ArrayIn(Slot value);  // raises when it is none
inline bool Given(Slot value) {    // is there anything?
    return Tag(value) != TagNone;
}
// What Basic's "Err" is.
Slot NewErr(Heap& heap, int64_t number, std::string_view description, std::string_view source);
// The methods of texts and arrays: args[0] is the object and makes room for the result; names in lower case.
bool CallBasicMethod(Call& call, size_t count, std::string_view name);
std::string TypeNameInBasic(HostObjects& objects, Slot value);
Slot NewTextArray(Heap& heap, const std::vector<std::string>& texts);

// Dictionaries and collections. "For Each" gives the keys of a Dictionary.
Slot NewDictionary(Heap& heap);
Slot NewCollection(Heap& heap);
bool CallListMethod(Call& call, size_t count, std::string_view name);  // false: there is no such method
const Slot* ElementInBasic(Slot list, Slot index);                     // null when it is no such list
bool StoreInDictionary(Heap& heap, Slot list, Slot index, Slot value);
Slot KeysInBasic(Heap& heap, Slot list);  // what "For Each" goes through

}  // namespace script
