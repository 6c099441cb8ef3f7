// How Basic makes its lists and dictionaries. Names in brackets are those that the compiler calls.
#include <cmath>

#include "script/basic/Library_Basic.h"

namespace script {
namespace {

// New List(Of Integer)(numbers)
template <ListKind Kind>
void NewList(Call& call) {
    const Slot from = call.args[0];
    call.args[0] = NewListInBasic(call.heap, Kind);
    if (As<Items>(from)) FillInBasic(call.heap, call.args[0], from);
}

}  // namespace

void RegisterBasicLists(TScriptCompiler& compiler) {
    const auto add = [&](const char* header, const NativeRoutine& routine, const char* as) {
        compiler.RegisterRoutine(header, routine, as);
    };
    static constexpr std::pair<const char*, NativeRoutine (*)()> lists[] = {
        {"dictionary", &Direct<&NewList<ListKind::Dictionary>>},
        {"hashtable", &Direct<&NewList<ListKind::Dictionary>>},
        {"dictionary of", &Direct<&NewList<ListKind::Pairs>>},
        {"collection", &Direct<&NewList<ListKind::Collection>>},
        {"list", &Direct<&NewList<ListKind::List>>},
        {"arraylist", &Direct<&NewList<ListKind::List>>},
        {"queue", &Direct<&NewList<ListKind::Queue>>},
        {"stack", &Direct<&NewList<ListKind::Stack>>}};
    for (const auto& [name, routine] : lists)
        add("function NewList(From: variant = nil): variant;", routine(), (std::string("basic:(new)") + name).c_str());
    add("function NewStringBuilder(Text: variant = nil): variant;", Direct<[](Call& call) {
            const Slot text = IsText(call.args[0]) ? call.args[0] : AnyObject(nullptr);  // or only a length
            call.args[0] = NewListInBasic(call.heap, ListKind::Builder);
            static_cast<Items*>(ObjectOf(call.args[0]))->slots.push_back(text);
        }>(),
        "basic:(new)stringbuilder");
    add("function NewRandom(Seed: variant = nil): variant;", Direct<[](Call& call) {
            if (Given(call.args[0])) SeedRandom(uint64_t(int64_t(NumberIn(call.args[0]))));
            call.args[0] = NewListInBasic(call.heap, ListKind::Random);
        }>(),
        "basic:(new)random");
    add("function Fill(List, Values: variant): variant;",
        Direct<[](Call& call) { FillInBasic(call.heap, call.args[0], call.args[1]); }>(), "(from)");
    add("function TryGet(List, Key: variant; var Value: variant): boolean;", Direct<[](Call& call) {
            const Slot* const found = ElementInBasic(call.args[0], call.args[1]);
            *call.args[2].ref = found ? *found : Empty;
            call.args[0] = IntSlot(found && found->bits != Empty.bits);
        }>(),
        "(tryget)");
    add("function CreateObject(Name: string): variant;", Direct<[](Call& call) {
            const std::string name = Cased(std::string(View(call.args[0])), false);
            if (name != "scripting.dictionary") throw Error("'CreateObject' only makes a \"Scripting.Dictionary\"");
            call.args[0] = NewListInBasic(call.heap, ListKind::Dictionary);
        }>(),
        "basic:createobject");
    add("function Keys(List: variant): variant;",
        Direct<[](Call& call) { call.args[0] = KeysInBasic(call.heap, call.args[0]); }>(), "basic:(keys)");
}

}  // namespace script
