/*
 * Turns declarations of the host into entries of program.host, keyed by name. A routine takes the
 * longer way: Declare reads its header as Pascal, has Generator::Declare make the Function and
 * compares that with the native routine; only then does RegisterRoutine enter a symbol, so it adds
 * none for a header that doesn't fit. Constants, types and globals are written straight into the
 * table.
 */
#include "script/compiler/Registry.h"

#include "script/compiler/Generator.h"

namespace script {

Function* Registry::Declare(const std::string& header, const NativeRoutine& routine, const HostClass* owner) {
    Module module{"", Language::Pascal, {}, nullptr};
    ParseHeader(module, header);
    Function* const function = Generator::Declare(program, *module.root, owner);
    function->native = routine;
    function->frees = owner && function->name == "free";
    function->makes = !owner || module.root->flag;
    function->rest = !function->params.empty() && function->params.back().name == "rest";
    if (!routine.values) return function;  // works on the values itself
    // The counts are compared first, so that the loop never reads past the end of either list.
    bool fits = routine.count == function->params.size() && routine.result == function->result->kind;
    for (size_t i = 0; fits && i < routine.count; i++)
        fits = routine.values[i].kind == function->params[i].type->kind &&
               routine.values[i].reference == function->params[i].reference;
    if (!fits) throw Error("The routine doesn't fit its declaration: " + header);
    return function;
}

void Registry::RegisterConstant(const std::string& name, int64_t value) {
    program.host[Lower(name)] = {Symbol::Constant, 0, &IntType, IntSlot(value)};
}
Function* Registry::RegisterRoutine(const std::string& header, const NativeRoutine& routine, const char* as) {
    Function* const function = Declare(header, routine);
    Symbol& symbol = program.host[as ? as : function->name];
    // A further overload goes second in the list: A, then B, then C give the order A, C, B. The
    // head stays the same, so a copy made by RegisterAlias finds later overloads too. When no
    // routine has the name yet, or the header doesn't end with a blank and "overload;", the symbol
    // is written anew.
    if (symbol.function && header.ends_with(" overload;")) {
        function->next = symbol.function->next;
        const_cast<Function*>(symbol.function)->next = function;
    } else {
        symbol = {Symbol::Routine, 0, function->result, {}, function, true};
    }
    return function;
}
void Registry::RegisterAlias(const std::string& name, const std::string& of) {
    program.host[name] = program.host.at(of);
}
void Registry::RegisterSetType(const std::string& name) {
    program.host[Lower(name)] = {Symbol::TypeName, 0, &SetType};
}
void Registry::RegisterNumber(const std::string& name, double value) {
    program.host[name] = {Symbol::Constant, 0, &RealType, RealSlot(value)};
}

void Registry::RegisterText(const std::string& name, const std::string& value) {
    program.host[name] = {Symbol::Constant, 0, &TextType, program.heap.Pin(program.heap.NewText(value))};
}
void Registry::RegisterGlobal(const std::string& name, size_t index) {
    program.host[name] = {Symbol::Global, index, &AnyType, {}, nullptr, true};
}

}  // namespace script
