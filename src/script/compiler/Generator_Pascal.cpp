// What only Pascal has: pointers, characters that count, loops over types, and routines that need to know their types.
#include <algorithm>

#include "script/compiler/Generator.h"

namespace script {

// Only records and arrays lie in memory of their own.
Generator::Value Generator::AddressOf(const Node& node) {
    const Place place = PlaceOf(node);
    if (!IsCopied(place.type)) Fail("'@' needs a routine, a record or an array with bounds");
    // No address is calculated: the pointer holds what Load gives for the record or array, and
    // only the type is another one.
    return {PointerTo(place.type), Reg(Load(place))};
}

// "p.x" means "p^.x".
Generator::Value Generator::Followed(Value value) const {
    // As in AddressOf, pointer and target share one register, so changing the type is enough.
    // Pointer types with fields of their own stay as they are.
    if (value.type->kind == Kind::Pointer && value.type->element && value.type->fields.empty())
        value.type = value.type->element;
    return value;
}

// Characters and conditions as numbers, and back.
Generator::Value Generator::Ordinal(const Value& value) {
    if (module.language != Language::Pascal) return value;
    // A literal is worked out while compiling, so 'A' becomes the literal 65 and can still be used
    // where a constant is needed, as in SetValue.
    if (value.type->kind == Kind::Text)
        return value.literal ? Literal(IntSlot(LetterCode(View(value.k))), &IntType)
                             : Emitted(Op::Code, &IntType, -1, Reg(value));
    if (value.type->kind != Kind::Bool) return value;
    // A condition is already kept as a number; only the type changes, and a literal stays a
    // literal.
    Value number = value;
    number.type = &IntType;
    return number;
}
Generator::Value Generator::FromOrdinal(const Value& number, const Type* type) {
    // Only literals within the range of Unicode become a text here; other numbers are turned into
    // a letter when the script runs.
    if (type->kind == Kind::Text)
        return number.literal && number.k.i >= 0 && number.k.i < 0x110000
                   ? TextLiteral(LetterText(unsigned(number.k.i)))
                   : Emitted(Op::Letter, type, -1, Reg(number));
    // This is how Inc and Succ begin again at the other end: for a Byte, 255 + 1 becomes 0.
    if (type->kind == Kind::Int) return Wrapped(number, type);
    Value value = number;
    if (type->kind == Kind::Bool) value.type = type;
    return value;
}

// Byte(300) is 44.
Generator::Value Generator::Wrapped(Value value, const Type* type) {
    const auto [low, high] = BoundsOf(value.type);
    const auto [first, last] = BoundsOf(type);
    const bool whole = type->bytes >= 4 && !type->isUnsigned;  // "integer" has 64 bits in scripts
    // Nothing is cut off for signed types of four bytes or more, for types with their own bounds,
    // or when the old bounds already fit into the new ones.
    if (whole || type->high >= type->low || (low >= first && high <= last)) {
        value.type = type;
        return value;
    }
    // Signed types are moved up by half their range, cut, and moved back. With one byte, 200
    // becomes 328, then 72 after "and 255", then -56.
    const int64_t half = type->isUnsigned ? 0 : int64_t(1) << (8 * type->bytes - 1);
    const auto number = [&](int64_t n) { return Literal(IntSlot(n), &IntType); };
    if (half) value = BinaryOf("+", value, number(half), -1);
    value = BinaryOf("and", value, number((int64_t(1) << 8 * type->bytes) - 1), -1);
    if (half) value = BinaryOf("-", value, number(half), -1);
    value.type = type;
    return value;
}

// "(1, 2, 3)" and "(x: 1; y: 2)", as constants have them, and "[1, 2, 3]".
Generator::Value Generator::Constructed(const Node& node, const Type* type) {
    if (type->element) {
        if (node.form == Form::ObjectOf) Fail("These values are those of a record");
        return ArrayValue(node, type);
    }
    if (node.form != Form::ObjectOf) Fail("A record needs the names of its fields: (x: 1; y: 2)");
    const uint16_t result = NewRegister();
    // The record is made first and then filled, so fields that aren't named keep what New gave
    // them.
    Emit(Op::New, result, 0, 0, PointerSlot(type));
    for (size_t i = 0; i + 1 < node.kids.size(); i += 2) {
        // The position of the field is what the place needs; in a record of x and y, y is 1.
        size_t at = 0;
        while (at < type->fields.size() && type->fields[at].name != node.kids[i]->text) at++;
        if (at == type->fields.size()) Fail("'" + type->name + "' has no '" + node.kids[i]->text + "'");
        const size_t next = body->next;
        Place place;
        place.kind = Place::Field;
        place.type = type->fields[at].type;
        place.container = result;
        place.k = IntSlot(int64_t(at));
        Store(place, EvaluateFor(place.type, *node.kids[i + 1]));
        body->next = next;
    }
    return {type, result, false, {}, true};
}

// Whether a set can hold such values.
static bool Counts(const Type* type) {
    // Texts count only as single letters: Char itself, or a type with bounds. An ordinary text has
    // its upper bound below the lower one.
    return type->kind == Kind::Int || type->kind == Kind::Bool || type == &CharType ||
           (type->kind == Kind::Text && type->high >= type->low);
}

// "for x in ..." over a type, a set or an array, whose elements keep their types. Texts are left to the other way.
bool Generator::EachTyped(const Node& node) {
    const Node& what = *node.kids[1];
    const auto make = [&](Form form, std::vector<Node*> kids, const char* text = "") {
        // The module keeps the new nodes, and pointers to them are still used after more have been
        // added. The container must therefore not move its elements.
        module.nodes.push_back({form, node.line, text, std::move(kids)});
        return &module.nodes.back();
    };
    // "for x in T" over a type is compiled as a counting loop from Low(T) to High(T).
    if (NamedByValue(what)) {
        Node* const low = make(Form::Call, {make(Form::Name, {}, "low"), node.kids[1]});
        Node* const high = make(Form::Call, {make(Form::Name, {}, "high"), node.kids[1]});
        Count(*make(Form::Count, {node.kids[0], low, high, nullptr, node.kids[2]}));
        return true;
    }
    // Brackets can mean a set or an array. The loop variable decides: if its type can't be in a
    // set, they become an array of that type.
    const Type* type = what.form == Form::SetOf ? &SetType : TypeOfValue(what);
    if (const Type* const one = TypeOfValue(*node.kids[0]); what.form == Form::SetOf && !Counts(one))
        type = ArrayOf(program, one);  // for s in ['play', 'stop']
    const bool set = type->kind == Kind::Set;
    if (FindMember(type, "count") && (type->details->indexed || FindMember(type, "pairs"))) {
        EachOfObject(node);
        return true;
    }
    if (!set && type->kind != Kind::Array && type->kind != Kind::Fixed) return false;
    // The list gets its own register, so the loop keeps running over it even if the body assigns
    // something else to the variable.
    const uint16_t list = Reg(EvaluateFor(type, what), NewRegister()), position = NewRegister(2);
    const size_t count = position + 1u;
    Emit(Op::Const, position, 0, 0, IntSlot(type->kind == Kind::Fixed ? type->low : 0));
    // The limit is fixed before the first turn and lies one behind the last position: 4 for an
    // array from 1 to 3, 256 for a set.
    if (type->kind == Kind::Array)
        Emit(Op::Length, count, list);
    else
        Emit(Op::Const, count, 0, 0, IntSlot(set ? 256 : type->high + 1));
    const size_t start = Here(), end = Emit(Op::JumpLtI, position, count);
    const Place variable = PlaceOf(*node.kids[0]);
    size_t skip = 0;
    if (set) {
        // For a set, all numbers from 0 to 255 are tried, and those that aren't in it skip the
        // body.
        skip = Emit(Op::JumpIfNot, Reg(Emitted(Op::InSet, &BoolType, -1, position, list)));
        Store(variable, FromOrdinal({&IntType, position}, variable.type));
    } else {
        Value element = Emitted(Op::GetItem, type->element, -1, list, position);
        // The element still belongs to the list, so the store must not take it for a value that
        // nobody else uses.
        element.fresh = false;
        Store(variable, element);
    }
    const std::vector<size_t> breaks = BodyOf(node.kids[2]);
    // Skipped numbers land in front of the increment, or the loop would test the same number for
    // ever.
    if (set) Land(skip);
    Emit(Op::AddIK, position, position, 0, IntSlot(1));
    JumpTo(start);
    Land(end);
    Land(breaks);
    return true;
}

// The elements of a list: what object[i] means, from 0 up to Count.
void Generator::EachOfObject(const Node& node) {
    const Value given = Evaluate(*node.kids[1]), list{given.type, Reg(given, NewRegister())};
    // When there is a member "pairs", it is preferred to the indexed property.
    const ClassMember* const pairs = FindMember(list.type, "pairs");
    const uint16_t position = NewRegister();
    Emit(Op::Const, position, 0, 0, IntSlot(0));
    const size_t start = Here(), next = body->next;
    Place count, element;
    MemberPlace(list, "count", count);
    // Count is read again in each turn, so the loop notices when the body adds or removes
    // elements. EachTyped reads the length of an array only once.
    const size_t end = Emit(Op::JumpLtI, position, RegOf(Load(count), &IntType));
    element.kind = Place::ClassProperty;
    element.member = pairs ? pairs : list.type->details->indexed;
    element.type = element.member->type;
    element.container = list.reg;
    element.indexes = {{&IntType, position}};
    Store(PlaceOf(*node.kids[0]), Load(element));
    // The registers for count and element are free again before the body is compiled; position was
    // taken earlier and stays.
    body->next = next;
    const std::vector<size_t> breaks = BodyOf(node.kids[2]);
    Emit(Op::AddIK, position, position, 0, IntSlot(1));
    JumpTo(start);
    Land(end);
    Land(breaks);
}

// The type that a name stands for; null when it is a value.
const Type* Generator::NamedByValue(const Node& node) {
    if (node.form != Form::Name) return nullptr;
    const Symbol* const symbol = Find(node.text);
    // A declared name hides a type of the same name: a variable gives null here, even if FindType
    // would know the name.
    if (symbol) return symbol->place == Symbol::TypeName ? symbol->type : nullptr;
    return FindType(program, nullptr, node.text);
}

// Low(x) and High(x)
Generator::Value Generator::Bound(const Node& node, bool high) {
    const Type* named = NamedByValue(node);
    const Type* type = named ? named : TypeOfValue(node);
    // The bounds of such an array are those of its index type. Setting named as well keeps an
    // index type that is a text from being evaluated as one below.
    if (type->kind == Kind::Fixed) named = type = type->index ? type->index : &IntType;
    const bool text = type->kind == Kind::Text && type != &CharType && type->high < type->low;
    if (type->kind == Kind::Array || type->kind == Kind::Any || (text && !named)) {
        // Arrays begin at 0 and texts at 1, so the condition itself is the answer.
        if (!high) return Literal(IntSlot(text), &IntType);
        const Value array = Evaluate(node);
        // The last letter of a text is at its length, while an array of 3 elements ends at 2 and
        // an empty one at -1.
        if (text) return Emitted(Op::Length, &IntType, -1, Reg(array), 1);
        const Value length =
            type->kind == Kind::Any
                ? Convert(Emitted(Op::GetAny, &AnyType, -1, Reg(array), 0, TextLiteral("length").k), &IntType)
                : Emitted(Op::Length, &IntType, -1, Reg(array));
        return Calculated(Op::SubI, &IntType, -1, length, Literal(IntSlot(1), &IntType));
    }
    const auto [first, last] = BoundsOf(type);
    // The bound gets the type it was asked for, so High of a type of letters is a letter and not a
    // number.
    return FromOrdinal(Literal(IntSlot(high ? last : first), &IntType), type);
}

// SetLength(a, 3, 4): the arrays in the array get theirs as well.
void Generator::SetLengths(uint16_t array, const Type* type, const std::vector<uint16_t>& lengths) {
    if (type->kind != Kind::Array) Fail("The array has fewer dimensions");
    Emit(Op::SetLength, array, lengths[0], 0, PointerSlot(type));
    // The last length ends the recursion. SetLength(a, 3, 4) gives a 3 elements, then runs over 0
    // to 2 and gives each inner array 4.
    if (lengths.size() < 2) return;
    const uint16_t index = NewRegister(2), inner = index + 1;
    Emit(Op::Const, index, 0, 0, IntSlot(0));
    const size_t start = Here(), end = Emit(Op::JumpLtI, index, lengths[0]);
    Emit(Op::GetItem, inner, array, index);
    SetLengths(inner, type->element, {lengths.begin() + 1, lengths.end()});
    // SetLength works on the register, so the inner array has to be put back into its place.
    Emit(Op::SetItem, array, index, inner);
    Emit(Op::AddIK, index, index, 0, IntSlot(1));
    JumpTo(start);
    Land(end);
}

// FillChar(a, SizeOf(a), x), whose elements are single bytes.
void Generator::FillWith(const Value& array, const Value& with) {
    const Type* const element = array.type->element;
    // Number or letter, the value goes through its number into the element's type, and this
    // happens once, before the loop.
    const uint16_t value = RegOf(FromOrdinal(Convert(Ordinal(with), &IntType), element), element),
                   index = NewRegister(2);
    Emit(Op::Const, index, 0, 0, IntSlot(array.type->low));
    // The limit lies one behind the last index.
    Emit(Op::Const, index + 1u, 0, 0, IntSlot(array.type->high + 1));
    const size_t start = Here(), end = Emit(Op::JumpLtI, index, index + 1u);
    Emit(Op::SetItem, array.reg, index, value);
    Emit(Op::AddIK, index, index, 0, IntSlot(1));
    JumpTo(start);
    Land(end);
}

int64_t Generator::SizeOf(const Type* type) const {
    if (type->kind == Kind::Fixed) return (type->high - type->low + 1) * SizeOf(type->element);
    if (type->kind == Kind::Record) {
        // Sizes are simply added up, without gaps between the fields.
        int64_t size = 0;
        for (const Type::Field& field : type->fields) size += SizeOf(field.type);
        return size;
    }
    // Conditions and single letters count as one byte, whatever their type says.
    return type->kind == Kind::Bool || type == &CharType ? 1 : type->bytes;
}

// PascalRoutine looks only at names in this list, so a new branch there needs its name here too.
// They are compared exactly, in small letters.
static constexpr std::string_view Typed[] = {"length",     "high",     "low",    "setlength", "inc",     "dec",
                                             "ord",        "succ",     "pred",   "include",   "exclude", "assigned",
                                             "freeandnil", "new",      "sizeof", "copy",      "str",     "val",
                                             "concat",     "fillchar", "(wide)", "delete",    "insert",  "dispose"};
// Set while compiling, so it can be used by other static data when the program starts.
constinit const std::span<const std::string_view> TypedRoutines = Typed;

// Calls the method that stands in New(P, Init(1)) or Dispose(P, Done).
void Generator::CallOn(const Value& object, const Node& method) {
    // The method may stand there with or without parentheses.
    const Node& name = method.form == Form::Call ? *method.kids[0] : method;
    if (!object.type->details || name.form != Form::Name) Fail("A method of the object is expected here");
    Emit(Op::CheckObject, object.reg);
    // Without parentheses the first argument is said to be behind the last kid, so there are none.
    OfObject(object, name, method.kids, method.form == Form::Call ? 1 : method.kids.size());
}

Generator::Value Generator::NewObjectAt(const Type* pointer, const Node* constructor) {
    if (pointer->kind != Kind::Pointer || !pointer->element || !pointer->fields.empty())
        Fail("'New' needs a pointer to a record or an object");
    // The new object and the pointer to it share a register. The constructor is called on that
    // object before the pointer is given back.
    const Value object{pointer->element,
                       Emitted(Op::New, pointer->element, int(NewRegister()), 0, 0, PointerSlot(pointer->element)).reg};
    if (constructor) CallOn(object, *constructor);
    return {pointer, object.reg};
}

bool Generator::PascalRoutine(const Node& node, const std::string& name, Value& result) {
    // False means that nothing has been compiled and the caller may try a routine of the same
    // name. That is how Copy, Delete and Insert still work on texts.
    if (std::find(std::begin(Typed), std::end(Typed), name) == std::end(Typed)) return false;
    const size_t count = node.form == Form::Call ? node.kids.size() - 1 : 0;
    if (!count) Fail("'" + name + "' needs a value");
    const Node& first = *node.kids[1];
    if (name == "copy" && TypeOfValue(first)->kind != Kind::Array) return false;
    if (name == "delete" || name == "insert") {
        const bool insert = name == "insert";
        // The array is the second value of Insert(x, a, i), but the first one of Delete(a, i, n).
        if (count < 2 || TypeOfValue(*node.kids[insert ? 2 : 1])->kind != Kind::Array) return false;
        if (count < 3) Fail("'" + name + "' needs three values");
        const Place place = PlaceOf(*node.kids[insert ? 2 : 1]);
        Node added = node;
        // The splice takes an array of new elements, so the single value is wrapped in one. The
        // copy of the node leaves the tree as it was.
        added.kids = {node.kids[1]};
        const Value with = insert ? ArrayValue(added, place.type) : Literal(Null, &AnyType);
        const Value index = Evaluate(*node.kids[insert ? 3 : 2]);
        // Both routines are one splice: Insert removes 0 elements and adds one, Delete removes n
        // and adds none.
        const Value gone = insert ? Literal(IntSlot(0), &IntType) : Evaluate(*node.kids[3]);
        Store(place, Convert(Library("(splice)", {Load(place), index, gone, with}), place.type));
        result = {};
        return true;
    }
    const auto second = [&] {
        if (count < 2) Fail("'" + name + "' needs two values");
        return Evaluate(*node.kids[2]);
    };
    // Routines that only do something leave the result empty.
    result = {};
    if (name == "low" || name == "high") {
        result = Bound(first, name == "high");
    } else if (name == "length") {
        const Value value = Evaluate(first);
        const Kind kind = value.type->kind;
        if (kind == Kind::Fixed)
            result = Literal(IntSlot(value.type->high - value.type->low + 1), &IntType);
        else if (kind == Kind::Text || kind == Kind::Array)
            result = Emitted(Op::Length, &IntType, -1, Reg(value), kind == Kind::Text);
        else if (kind == Kind::Any)
            result = Emitted(Op::GetAny, &AnyType, -1, Reg(value), 0, TextLiteral("length").k);
        else
            Fail("'" + value.type->name + "' has no length");
    } else if (name == "ord") {
        result = Convert(Ordinal(Evaluate(first)), &IntType);
        result.type = &IntType;
    } else if (name == "succ" || name == "pred") {
        const Value value = Evaluate(first);
        // Goes through the number and back, so Succ('a') is 97 + 1 and then 'b' again.
        const Value next = BinaryOf(name == "succ" ? "+" : "-", Ordinal(value), Literal(IntSlot(1), &IntType), -1);
        result = FromOrdinal(next, value.type);
    } else if (name == "assigned") {
        // A variable that holds a routine is tested here, not called.
        const Value value = EvaluateUncalled(first);
        const Kind kind = value.type->kind;
        if (value.type->signature || kind == Kind::Any)
            result = Convert(value, &BoolType);
        else if (kind == Kind::Host || kind == Kind::Class || kind == Kind::Pointer || kind == Kind::Array)
            result = Calculated(Op::NeI, &BoolType, -1, value, Literal({}, &IntType));
        else
            Fail("'Assigned' needs an object");
    } else if (name == "sizeof") {
        // Only the type matters, so no code is made for the value itself.
        const Type* const named = NamedByValue(first);
        result = Literal(IntSlot(SizeOf(named ? named : TypeOfValue(first))), &IntType);
    } else if (name == "copy") {
        // Copy(a) starts at 0, and a missing length becomes the greatest number, which stands for
        // all the rest.
        const Value array = Evaluate(first), start = count > 1 ? second() : Literal(IntSlot(0), &IntType);
        const Value length = count > 2 ? Evaluate(*node.kids[3]) : Literal(IntSlot(INT64_MAX), &IntType);
        result = Convert(Library("(copyarray)", {array, start, length}), array.type);
    } else if (name == "(wide)") {  // x:8:2
        const Value value = Evaluate(first), width = second();
        const Value digits = count > 2 ? Evaluate(*node.kids[3]) : Literal(IntSlot(-1), &IntType);
        result = Library(name, {value, width, digits});
    } else if (name == "concat") {
        result = Evaluate(first);
        for (size_t i = 2; i <= count; i++) result = BinaryOf("+", result, Evaluate(*node.kids[i]), -1);
    } else if (name == "str" || name == "val") {
        if (count != (name == "str" ? 2 : 3))
            Fail("'" + name + "' needs " + (name == "str" ? "two" : "three") + " values");
        const Place target = PlaceOf(*node.kids[2]);
        if (name == "str") {
            Store(target, Convert(Convert(Evaluate(first), &AnyType), &TextType));
            return true;
        }
        const bool whole = target.type->kind == Kind::Int;
        // The text is needed twice, for the check and for the number, so it is evaluated once into
        // a register of its own.
        const Value text{&TextType, RegOf(Evaluate(first), &TextType, NewRegister())};
        const Value wrong = Library("(wrongat)", {text, Literal(IntSlot(whole), &BoolType)});
        Store(PlaceOf(*node.kids[3]), wrong);
        // A text that is no number leaves 0 in the target.
        if (whole)
            Store(target, Library("strtointdef", {text, Literal(IntSlot(0), &IntType)}));
        else
            Store(target, Library("strtofloatdef", {text, Literal(RealSlot(0), &RealType)}));
    } else if (const Type* const pointer = name == "new" ? NamedByValue(first) : nullptr) {  // P := New(PBall, Init(1))
        // With the name of a type, New gives back the pointer; with a variable, it is handled at
        // the end and fills that variable.
        result = NewObjectAt(pointer, count > 1 ? node.kids[2] : nullptr);
    } else {
        // What is left changes its first value, which therefore has to be something that can be
        // stored to.
        const Place place = PlaceOf(first);
        const Kind kind = place.type->kind;
        if (name == "fillchar") {  // used to begin anew
            const Value with = count == 3 ? Evaluate(*node.kids[3]) : Value{};
            // Elements of one byte can really be filled. For anything else only a literal 0 is
            // accepted, and the variable gets a newly made value.
            if (count == 3 && kind == Kind::Fixed && SizeOf(place.type->element) == 1) {
                FillWith(Load(place), with);
                return true;
            }
            if (!with.literal || with.k.i || (kind != Kind::Fixed && kind != Kind::Record))
                Fail("'FillChar' can only empty records and arrays with bounds: FillChar(a, SizeOf(a), 0)");
            Store(place, Emitted(Op::New, place.type, -1, 0, 0, PointerSlot(place.type)));
        } else if (name == "inc" || name == "dec") {
            // The step is evaluated before the old value is loaded, so a change that the step
            // makes to the variable is not lost.
            const Value by = count > 1 ? second() : Literal(IntSlot(1), &IntType), old = Load(place);
            const Value changed = BinaryOf(name == "inc" ? "+" : "-", Ordinal(old), by, -1);
            Store(place, FromOrdinal(changed, place.type));
        } else if (name == "include" || name == "exclude") {
            if (count < 2) Fail("'" + name + "' needs a set and a member");
            Node member = node;
            member.form = Form::SetOf;
            // The member becomes a set of its own, which is then added to the old set or taken
            // away from it.
            member.kids = {node.kids[2]};
            Store(place, BinaryOf(name == "include" ? "+" : "-", Load(place), SetValue(member), -1));
        } else if (name == "setlength" && kind == Kind::Text) {
            if (count != 2) Fail("A text has one length");
            result = CallStatic(*Find("(setlength)")->function, node.kids, 1, nullptr);
        } else if (name == "setlength") {
            if (kind != Kind::Array) Fail("Only an array can get another length");
            if (count < 2) Fail("'SetLength' needs a length");
            // The lengths are set in a register and stored back at the end, so this also works for
            // places that aren't registers.
            const uint16_t array = Reg(Load(place), NewRegister());
            std::vector<uint16_t> lengths;
            for (size_t i = 2; i <= count; i++)
                lengths.push_back(RegOf(Evaluate(*node.kids[i]), &IntType, NewRegister()));
            SetLengths(array, place.type, lengths);
            Store(place, {place.type, array});
        } else if (name == "freeandnil") {
            // Compiled as if the script had "x.Free" there; only then does the variable become
            // nil.
            module.nodes.push_back({Form::Member, node.line, "free", {node.kids[1]}});
            Evaluate(module.nodes.back());
            Store(place, Literal({}, &NilType));
        } else {
            // Only New with a variable and Dispose are left here.
            if (kind != Kind::Pointer || !place.type->element) Fail("'" + name + "' needs a pointer");
            if (count > 1 && name == "new") {
                Store(place, NewObjectAt(place.type, node.kids[2]));
                return true;
            }
            // New with a constructor has returned above, so this is the call of Done in Dispose(P,
            // Done).
            if (count > 1) CallOn({place.type->element, Reg(Load(place))}, *node.kids[2]);
            if (name == "dispose") return true;  // the memory is given back when nothing points to it
            // Pointer types with fields of their own are made as a whole; for the others, a new
            // value of the type they point to is made.
            const bool plain = !place.type->fields.empty();
            Store(place, Emitted(plain ? Op::NewInstance : Op::New, place.type, -1, 0, 0,
                                 PointerSlot(plain ? place.type : place.type->element)));
        }
    }
    return true;
}

}  // namespace script
