// Routines of all languages that need to know the types of their values.
#include "script/compiler/Generator.h"

namespace script {

// Compiles the built-in routines whose code depends on the types of their values. It returns true
// with the outcome in result, or false when the name is not handled here and the caller has to go
// on looking. Pascal asks PascalRoutine first; then a short list for Pascal or Basic decides, and
// other languages get false. The special cases come first and return, because the code near the
// end evaluates one value for all the routines that are left.
bool Generator::Intrinsic(const Node& node, const std::string& name, Value& result) {
    if (module.language == Language::Pascal && PascalRoutine(node, name, result)) return true;
    static constexpr std::string_view pascal[] = {"abs", "chr", "sqr", "min", "max", "random"};
    static constexpr std::string_view basic[] = {"len", "asc", "chr", "array", "isnothing", "abs", "iif", "if"};
    const auto contains = [&](const auto& list) {
        for (const std::string_view one : list)
            if (one == name) return true;
        return false;
    };
    if (module.language == Language::Pascal  ? !contains(pascal)
        : module.language == Language::Basic ? !contains(basic)
                                             : true) {
        return false;
    }
    const size_t count = node.form == Form::Call ? node.kids.size() - 1 : 0;
    if (name == "abs" || name == "sqr" || name == "min" || name == "max" || name == "random") {
        // Whole numbers stay whole.
        if (!count && name == "random") return false;
        std::vector<Value> values;
        // One value that isn't whole moves the call to the general routine: max(1, 2) takes
        // "(int)max", while max(1, 2.5) takes "max" and RegOf turns the 1 into the parameter's
        // type.
        bool whole = true;
        for (size_t i = 1; i <= count; i++) {
            values.push_back(Evaluate(*node.kids[i]));
            whole &= values.back().type->kind == Kind::Int;
        }
        if (name == "random" && !whole) Fail("'Random' needs a whole number");
        const Function& function = *program.host.at((whole ? "(int)" : "") + name).function;
        // This has to come before the loop below, which reads one parameter for each value.
        if (count != function.params.size())
            Fail("'" + name + "' needs " + std::to_string(function.params.size()) + " values");
        const uint16_t base = NewRegister(count);
        for (size_t i = 0; i < count; i++) RegOf(values[i], function.params[i].type, int(base + i));
        Emit(Op::CallHost, base, 0, 0, PointerSlot(&function));
        result = {function.result, base, false, {}, true};
        return true;
    }
    if (name == "array") {
        Node list = node;
        list.form = Form::ArrayOf;
        // In a call, kid 0 is the routine's name, which must not become an element.
        list.kids.erase(list.kids.begin(), list.kids.begin() + (node.form == Form::Call));
        result = ListOf(list, -1);
        return true;
    }
    if (name == "if" && count == 2) {  // the second value when the first one is nothing
        const uint16_t first = NewRegister(), test = NewRegister();
        RegOf(Evaluate(*node.kids[1]), &AnyType, first);
        Emit(Op::NeAK, test, first, 0, Null);
        // The second value is compiled behind this jump, so it is only evaluated when the first
        // one was Null.
        const size_t end = Emit(Op::JumpIf, test);
        RegOf(Evaluate(*node.kids[2]), &AnyType, first);
        Land(end);
        result = {&AnyType, first};
        return true;
    }
    if (name == "iif" || name == "if") {
        if (count < 3) Fail("'IIf' needs a condition and two values");
        Node choice = node;
        choice.kids.erase(choice.kids.begin());
        result = Choice(choice, -1);
        return true;
    }
    if (!count) Fail("'" + name + "' needs a value");
    const Value value = Evaluate(*node.kids[1]);
    const Kind kind = value.type->kind;
    if (name == "chr") {
        result = Emitted(Op::Letter, &CharType, -1, RegOf(value, &IntType));
    } else if (name == "asc") {
        result = Emitted(Op::Code, &IntType, -1, RegOf(value, &TextType));
    } else if (name == "isnothing") {
        result = Calculated(Op::EqA, &BoolType, -1, Convert(value, &AnyType), Literal(Null, &AnyType));
    } else if (kind == Kind::Array) {
        result = Emitted(Op::Length, &IntType, -1, Reg(value));
    } else {
        // Only "len" of something other than an array gets here; the 1 goes with texts.
        result = Emitted(Op::Length, &IntType, -1, RegOf(value, &TextType), 1);
    }
    return true;
}

}  // namespace script
