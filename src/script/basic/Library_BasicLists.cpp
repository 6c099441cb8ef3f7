// How Basic makes its dictionaries and collections. Names in brackets are those that the compiler calls.
#include "script/basic/Library_Basic.h"

namespace script {

// Registers the routines that create dictionaries and collections and the one that lists what "For
// Each" goes through. Each is handed the Call itself and leaves its result in args[0].
void RegisterBasicLists(Registry& names) {
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as) {
        names.RegisterRoutine(header, routine, as);
    };
    add("function NewDictionary: variant;", Direct<[](Call& call) { call.args[0] = NewDictionary(call.heap); }>(),
        "basic:(new)dictionary");
    add("function NewCollection: variant;", Direct<[](Call& call) { call.args[0] = NewCollection(call.heap); }>(),
        "basic:(new)collection");
    // The name is compared in lower case, so scripts may write it in any case; other names raise.
    add("function CreateObject(Name: string): variant;", Direct<[](Call& call) {
            const std::string name = Cased(std::string(View(call.args[0])), false);
            if (name != "scripting.dictionary") throw Error("'CreateObject' only makes a \"Scripting.Dictionary\"");
            call.args[0] = NewDictionary(call.heap);
        }>(),
        "basic:createobject");
    // args[0] is the list first and the result afterwards.
    add("function Keys(List: variant): variant;",
        Direct<[](Call& call) { call.args[0] = KeysInBasic(call.heap, call.args[0]); }>(), "basic:(keys)");
}

}  // namespace script
