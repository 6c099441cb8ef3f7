// What only Pascal has: pointers, and routines that need to know the types of their values.
#include "script/Generator.h"

namespace script {

// Pointers may be declared before what they point to.
void Generator::FinishPointers() {
    for (const auto& [type, node] : std::exchange(pointers, {})) {
        const Type* const target = TypeOf(node);
        type->element = target;
        type->name = "^" + target->name;
        if (target->kind != Kind::Fixed && target->kind != Kind::Record) type->fields = {{"^", target}};
    }
}

const Type* Generator::PointerTo(const Type* target) {
    for (const Type& type : program.types)
        if (type.kind == Kind::Pointer && type.element == target) return &type;
    Type type{Kind::Pointer, "^" + target->name, target};
    return &program.types.emplace_back(type);
}

// Only records and arrays lie in memory of their own.
Generator::Value Generator::AddressOf(const Node& node) {
    const Place place = PlaceOf(node);
    if (place.type->kind != Kind::Fixed && place.type->kind != Kind::Record)
        Fail("'@' needs a routine, a record or an array with bounds");
    return {PointerTo(place.type), Reg(Load(place))};
}

// "p.x" means "p^.x".
Generator::Value Generator::Followed(Value value) const {
    if (value.type->kind == Kind::Pointer && value.type->element && value.type->fields.empty())
        value.type = value.type->element;
    return value;
}

bool Generator::PascalRoutine(const Node& node, const std::string& name, Value& result) {
    const size_t count = node.form == Form::Call ? node.kids.size() - 1 : 0;
    if (count == 0) return false;
    const Node& first = *node.kids[1];
    result = {};
    if (name == "freeandnil") {
        const Place place = PlaceOf(first);
        module.nodes.push_back({Form::Member, node.line, "free", {node.kids[1]}});
        Evaluate(module.nodes.back());
        Store(place, Literal({}, &NilType));
    } else if (name == "new" || name == "dispose") {
        const Place place = PlaceOf(first);
        if (place.type->kind != Kind::Pointer) Fail("'" + name + "' needs a pointer");
        if (name == "dispose") return true;  // the memory is given back when nothing points to it
        const bool plain = !place.type->fields.empty();
        Store(place, Emitted(plain ? Op::NewInstance : Op::New, place.type, -1, 0, 0,
                             PointerSlot(plain ? place.type : place.type->element)));
    } else {
        return false;
    }
    return true;
}

}  // namespace script
