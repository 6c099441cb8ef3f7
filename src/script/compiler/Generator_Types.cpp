// Types as they are declared, and by their names.
#include <tuple>

#include "script/compiler/Generator.h"

namespace script {
namespace {

// Scripts calculate with 64 bits whatever the name; the size matters to DLLs.
const Type Int64{Kind::Int, "int64"}, Cardinal{.kind = Kind::Int, .name = "cardinal", .bytes = 4, .isUnsigned = true},
    Word{.kind = Kind::Int, .name = "word", .bytes = 2, .isUnsigned = true},
    Byte{.kind = Kind::Int, .name = "byte", .bytes = 1, .isUnsigned = true},
    Small{.kind = Kind::Int, .name = "smallint", .bytes = 2}, Short{.kind = Kind::Int, .name = "shortint", .bytes = 1},
    Single{.kind = Kind::Real, .name = "single", .bytes = 4};

}  // namespace

// Looks the lower-cased name up in the locals, then the script's globals, then the host's names,
// and only then in the built-in table, so a declared type can take over a built-in name. Gives
// null for an unknown name, which NamedType turns into an error once no outer body knows it
// either.
const Type* Generator::FindType(Program& program, const Scope* locals, const std::string& name) {
    static constexpr struct {
        std::string_view name;
        const Type* type;
    } known[] = {{"integer", &IntType},
                 {"int", &IntType},
                 {"longint", &IntType},
                 {"long", &IntType},
                 {"int64", &Int64},
                 {"cardinal", &Cardinal},
                 {"longword", &Cardinal},
                 {"word", &Word},
                 {"smallint", &Small},
                 {"short", &Small},
                 {"byte", &Byte},
                 {"shortint", &Short},
                 {"double", &RealType},
                 {"extended", &RealType},
                 {"real", &RealType},
                 {"float", &RealType},
                 {"single", &Single},
                 {"currency", &RealType},
                 {"boolean", &BoolType},
                 {"bool", &BoolType},
                 {"string", &TextType},
                 {"ansistring", &TextType},
                 {"widestring", &TextType},
                 {"unicodestring", &TextType},
                 {"char", &CharType},
                 {"ansichar", &CharType},
                 {"widechar", &CharType},
                 {"pointer", &AnyType},
                 {"pchar", &TextType},
                 {"pansichar", &TextType},
                 {"variant", &AnyType},
                 {"object", &AnyType},
                 // Basic
                 {"decimal", &RealType},
                 {"sbyte", &Short},
                 {"ushort", &Word},
                 {"uinteger", &Cardinal},
                 {"ulong", &Int64},
                 {"dictionary", &AnyType},
                 {"collection", &AnyType}};
    const std::string lower = Lower(name);
    // A symbol of this name that isn't a type doesn't end the search, so a variable called "word"
    // leaves the built-in Word reachable. The locals may be null.
    for (const Scope* const scope :
         {locals, const_cast<const Scope*>(&program.globals), const_cast<const Scope*>(&program.host)}) {
        if (!scope) continue;
        const auto found = scope->find(lower);
        if (found != scope->end() && found->second.place == Symbol::TypeName) return found->second.type;
    }
    for (const auto& entry : known)
        if (entry.name == lower) return entry.type;
    return nullptr;
}

// The lowest and the highest value of a type that can count.
std::pair<int64_t, int64_t> Generator::BoundsOf(const Type* type) const {
    // Ranges and enumerations carry their own bounds. A high below the low means that none were
    // set, and then kind and size decide.
    if (type->high >= type->low) return {type->low, type->high};
    if (type->kind == Kind::Bool) return {0, 1};
    if (type->kind == Kind::Text) return {0, 255};
    if (type->kind != Kind::Int) Fail("'" + type->name + "' can't count");
    // A word has 2 bytes, which gives (1 << 16) - 1 = 65535. The shift must stay below 64, so an
    // unsigned type needs fewer than 8 bytes here.
    if (type->isUnsigned) return {0, int64_t((uint64_t(1) << 8 * type->bytes) - 1)};
    // For a smallint the shift is 65 - 16 = 49, which leaves 15 bits: 32767, with -32768 as the
    // low end. With 8 bytes the shift is 1, and -high - 1 reaches INT64_MIN without overflowing.
    const int64_t high = int64_t(~uint64_t(0) >> (65 - 8 * type->bytes));
    return {-high - 1, high};
}

// The range is a copy of the low bound's type with its own low and high, so 1..10 keeps the kind
// and size of a whole number.
const Type* Generator::RangeType(const Node& range) {
    const Value low = Evaluate(*range.kids[0]), high = Evaluate(*range.kids[1]);
    Type type = *low.type;
    const auto number = [&](const Value& bound) {
        // Both bounds must be constants of one kind, and that kind must count. The test relies on
        // the order of Kind: whatever comes after Text is refused, and so is Real.
        if (!bound.literal || bound.type->kind != type.kind || (type.kind > Kind::Text || type.kind == Kind::Real))
            Fail("The bounds must be fixed numbers");
        return type.kind == Kind::Text ? int64_t(LetterCode(View(bound.k))) : bound.k.i;
    };
    type.low = number(low);
    type.high = number(high);
    // Equal bounds pass: 5..5 has a single value. The check also keeps high >= low, by which
    // BoundsOf recognizes a type with bounds of its own.
    if (type.high < type.low) Fail("The bounds are in the wrong order");
    return &program.types.emplace_back(type);
}

// The first one has a value, the others follow it unless they have their own.
const Type* Generator::EnumType(const Node& node) {
    // The type is stored before its members are known, because each constant points to it.
    // Evaluating a member may add more types, so the container must not move its elements when it
    // grows.
    Type& type = program.types.emplace_back(Type{.kind = Kind::Int, .name = "enumeration", .bytes = 4});
    int64_t next = 0;
    // The bounds start inverted, so that the first member sets both.
    type.low = INT64_MAX, type.high = INT64_MIN;
    for (const Node* const one : node.kids) {
        if (!one->kids.empty()) {
            const Value given = Evaluate(*one->kids[0]);
            if (!given.literal || given.type->kind != Kind::Int) Fail("'" + one->text + "' needs a fixed number");
            // Later members count on from here: (a, b = 5, c) gives 0, 5 and 6, and the bounds 0
            // and 6.
            next = given.k.i;
        }
        (body->main ? own : body->scope)[one->text] = {Symbol::Constant, 0, &type, IntSlot(next)};
        type.low = std::min(type.low, next);
        type.high = std::max(type.high, next++);
    }
    return &type;
}

// Reuses a stored array type with the same element, so that such types share one address and
// Convert can pass them by comparing pointers.
const Type* Generator::ArrayOf(Program& program, const Type* element) {
    if (element == &AnyType) return &AnyArrayType;
    for (const Type& old : program.types)
        if (old.kind == Kind::Array && old.element == element) return &old;
    return &program.types.emplace_back(Type{Kind::Array, "array", element});
}

const Type* Generator::ArrayType(const Node& node) {
    const Type* const element = TypeOf(node.kids[0]);
    if (node.kids.size() < 2) return ArrayOf(program, element);
    const Node& range = *node.kids[1];
    if (range.form != Form::Range && range.form != Form::Name) Fail("An array needs its bounds, as in array[0..9]");
    Type type{Kind::Fixed, "array", element};
    // The index may be a named type as well: array[byte] gets the bounds 0 and 255 from BoundsOf,
    // which refuses a type that can't count.
    type.index = range.form == Form::Range ? RangeType(range) : NamedType(range.text);
    std::tie(type.low, type.high) = BoundsOf(type.index);
    // The unsigned subtraction can't overflow: INT64_MIN to INT64_MAX gives 2^64 - 1 and is
    // refused. The difference may be 2^30 at most.
    if (type.high - uint64_t(type.low) > (uint64_t(1) << 30)) Fail("This array has impossible bounds");
    return &program.types.emplace_back(type);
}

const Type* Generator::NamedType(const std::string& name) {
    // Goes from the current routine outwards. The outermost body has its names in own instead of
    // its scope, which is also where EnumType puts the constants of the main body.
    for (Body* scope = body; scope; scope = scope->outer)
        if (const Type* const type = FindType(program, scope->outer ? &scope->scope : &own, name)) return type;
    Fail("'" + name + "' is no type");
}

const Type* Generator::TypeOf(const Node* node) {
    line = node->line;
    switch (node->form) {
        case Form::Function: {
            // A routine type is an Any with a signature. By that signature Unary sees that the
            // operand of "@" is a routine already and needs no address taken.
            Type type{Kind::Any, "routine"};
            type.signature = SignatureOf(*node);
            return &program.types.emplace_back(type);
        }
        case Form::NamedType:
            return NamedType(node->text);
        case Form::EnumType:
            return EnumType(*node);
        case Form::Range:
            return RangeType(*node);
        case Form::PointerType: {
            Type& type = program.types.emplace_back(Type{Kind::Pointer, "pointer"});
            // The target may not be declared yet, so only its node is noted. Until FinishPointers
            // has run, the type has no element and can't be matched by it.
            pointers.emplace_back(&type, node->kids[0]);
            return &type;
        }
        case Form::SetType:
            // Resolving the element type reports a wrong one, but the result isn't kept: all set
            // types are SetType.
            TypeOf(node->kids[0]);
            return &SetType;
        case Form::RecordType: {
            Type type{Kind::Record, "record"};
            for (const Node* const field : node->kids) type.fields.push_back({field->text, TypeOf(field->type)});
            return &program.types.emplace_back(type);
        }
        case Form::ArrayType:
            return ArrayType(*node);
        case Form::ValueType: {
            const Type* type = NamedByValue(*node->kids[0]);
            if (type) return type;
            const Node& value = *node->kids[0];
            // With the flag, the variable gets the type of the value's elements, not of the value.
            // A list such as [1.5, 2.5] is asked for its first element, which makes the variable
            // Real.
            if (node->flag && value.form == Form::SetOf && !value.kids.empty() && value.kids[0]->form != Form::Range)
                return TypeOfValue(*value.kids[0]);
            type = TypeOfValue(value);
            if (type->kind == Kind::Nil || type->kind == Kind::Void) Fail("This variable needs a type");
            if (!node->flag || type->kind == Kind::Any) return type;
            if (type->kind == Kind::Text) return &CharType;
            // The members of a class or host type go before its plain element: first "pairs", then
            // the indexed one. Any is left when nothing tells the element type.
            if (type->details && FindMember(type, "pairs")) return FindMember(type, "pairs")->type;
            if (type->details && type->details->indexed) return type->details->indexed->type;
            return type->kind == Kind::Set ? &IntType : type->element ? type->element : &AnyType;
        }
        case Form::ClassVariable: {
            const Type* const type = NamedType(node->text);
            if (type->kind != Kind::Class) Fail("'" + node->text + "' is no class");
            return ClassOf(type);
        }
        case Form::ClassType:
            Fail("A class needs a name");
        default:
            Fail("This is no type");
    }
}

// Pointers may be declared before what they point to.
void Generator::FinishPointers() {
    // The list is detached first, because TypeOf may queue further pointers, and adding to a list
    // while walking it would break the loop.
    for (const auto& [type, node] : std::exchange(pointers, {})) {
        const Type* const target = TypeOf(node);
        type->element = target;
        type->name = "^" + target->name;
        if (!IsCopied(target)) type->fields = {{"^", target}};
    }
}

// Searches before it adds, so that asking twice for the same class gives the same type.
const Type* Generator::ClassOf(const Type* type) {
    for (const Type& known : program.types)
        if (known.kind == Kind::ClassOf && known.element == type) return &known;
    return &program.types.emplace_back(Type{Kind::ClassOf, "class of " + type->name, type});
}

const Type* Generator::PointerTo(const Type* target) {
    for (const Type& type : program.types)
        if (type.kind == Kind::Pointer && type.element == target) return &type;
    Type type{Kind::Pointer, "^" + target->name, target};
    return &program.types.emplace_back(type);
}

}  // namespace script
