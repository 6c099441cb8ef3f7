// New objects, arrays and sets.
#include "script/compiler/Generator.h"

namespace script {

// Compiles expressions that make new objects, arrays and sets. New tries host classes and types
// with details first, then leaves the rest of JavaScript to NewObject; in Basic a routine called
// "(new)" plus the name comes next, and at last plain objects and errors are made as maps. Lists
// and typed arrays are filled element by element in one register. SetValue works out as much as it
// can while compiling and leaves only unknown members to the running script.
Generator::Value Generator::New(const Node& node) {
    const Node& name = *node.kids[0];
    const size_t count = node.kids.size() - 1;
    if (const Symbol* const type = name.form == Form::Name ? Find(name.text) : nullptr;
        type && type->place == Symbol::TypeName && type->type->kind == Kind::Host) {
        const HostClass::Member& create = MemberOf(type->type, "create");
        return CallStatic(*create.method, node.kids, 1, nullptr);
    } else if (type && type->place == Symbol::TypeName && type->type->details) {
        return Construct(type->type, "create", node.kids, 1);
    }
    const std::string lower = name.form == Form::Name ? Lower(name.text) : "";
    if (JavaScript()) return NewObject(node);
    if (Basic())
        if (const Symbol* const made = Find("(new)" + lower)) return CallStatic(*made->function, node.kids, 1, nullptr);
    const uint16_t result = NewRegister();
    if (lower == "object") {
        Emit(Op::NewMap, result);
    } else if (lower.ends_with("error") || lower.ends_with("exception")) {
        Emit(Op::NewMap, result);
        // An error without a message gets an empty text, so the field is there in any case.
        const Value message = count ? Convert(Evaluate(*node.kids[1]), &TextType) : TextLiteral("");
        Emit(Op::SetAny, result, RegOf(message, &AnyType), 0, TextLiteral("message").k);
        Emit(Op::SetAny, result, RegOf(TextLiteral(name.text), &AnyType), 0, TextLiteral("name").k);
    } else {
        Fail("'" + name.text + "' is no class");
    }
    return {&AnyType, result, false, {}, true};
}

Generator::Value Generator::ListOf(const Node& node, int) {
    const uint16_t result = NewRegister();
    PushArguments(result, node.kids, 0);
    return {&AnyType, result, false, {}, true};
}

// Pascal writes arrays like sets: [1, 2, 3], and (1, 2, 3) behind "const" and "var".
Generator::Value Generator::ArrayValue(const Node& node, const Type* type) {
    const size_t count = node.kids.size();
    const uint16_t result = NewRegister();
    if (type->kind == Kind::Fixed) {
        // Bounds of 1 to 3 need exactly 3 values.
        if (int64_t(count) != type->high - type->low + 1) Fail("The array has another number of elements");
        Emit(Op::New, result, 0, 0, PointerSlot(type));
    } else {
        Emit(Op::Const, result);
        Emit(Op::SetLength, result, Reg(Literal(IntSlot(int64_t(count)), &IntType)), 0, PointerSlot(type));
    }
    for (size_t i = 0; i < count; i++) {
        const size_t next = body->next;
        Place place;
        place.kind = Place::Item;
        place.type = type->element;
        place.container = result;
        // Counted from the lower bound: with bounds 5 to 7 the second value goes to 6.
        place.index = Reg(Literal(IntSlot(type->low + int64_t(i)), &IntType));
        Store(place, EvaluateFor(type->element, *node.kids[i]));
        body->next = next;
    }
    return {type, result, false, {}, true};
}

Generator::Value Generator::SetValue(const Node& node) {
    // One bit for each number from 0 to 255.
    uint64_t bits[4] = {};
    const auto number = [&](const Node& member) {
        const Value value = Evaluate(member);
        if (value.literal && value.type->kind == Kind::Text && LetterCount(View(value.k)) != 1)
            Fail("A set holds only single letters; MatchStr(s, ['one', 'two']) looks for a text");
        return Convert(Ordinal(value), &IntType);
    };
    std::vector<std::pair<Value, Value>> later;
    for (const Node* const kid : node.kids) {
        const Value low = number(kid->form == Form::Range ? *kid->kids[0] : *kid);
        const Value high = kid->form == Form::Range ? number(*kid->kids[1]) : low;
        if (!low.literal || !high.literal) {
            // Members that aren't known yet are added by instructions below.
            later.emplace_back(low, high);
            continue;
        }
        if (low.k.i < 0 || high.k.i > 255) Fail("A set holds only numbers from 0 to 255");
        // 70 sets bit 6 of bits[1]. A range such as 5..3 runs no turn and adds nothing.
        for (int64_t i = low.k.i; i <= high.k.i; i++) bits[i / 64] |= uint64_t(1) << i % 64;
    }
    Slot fixed{};
    // The 32 bytes are kept like a text. Without a single literal member, the empty slot stands
    // for the empty set.
    if (node.kids.size() > later.size()) fixed = TextLiteral({reinterpret_cast<const char*>(bits), sizeof bits}).k;
    if (later.empty()) return Literal(fixed, &SetType);
    const uint16_t result = NewRegister();
    Emit(Op::Const, result, 0, 0, fixed);
    for (const auto& [low, high] : later) {
        const uint16_t first = Reg(low);
        // A single member has the same register for both ends and is loaded once. Registers say
        // nothing about literals, hence the second test.
        Emit(Op::AddSet, result, first, low.reg == high.reg && !high.literal ? first : Reg(high));
    }
    return {&SetType, result, false, {}, true};
}

}  // namespace script
