// Conversions and operators.
#include "script/compiler/Generator.h"

namespace script {
namespace {

bool IsNumeric(const Type* type) {
    return type->kind == Kind::Int || type->kind == Kind::Real;
}

}  // namespace

// The result is marked fresh: its register was just written by this instruction. Convert then
// needn't copy it, Binary needn't save it, and JumpUnless may merge the instruction into a jump.
// Code that returns a variable's own register must not claim this.
Generator::Value Generator::Emitted(Op op, const Type* type, int wanted, uint16_t b, uint16_t c, Slot k) {
    const uint16_t target = Target(wanted);
    Emit(op, target, b, c, k);
    return {type, target, false, {}, true};
}

// With a negative wanted, a value stays where it is, and the result may be a variable's own
// register, which must not be overwritten. Constants have no register until they are loaded here.
uint16_t Generator::Reg(const Value& value, int wanted) {
    if (value.literal) {
        const uint16_t target = Target(wanted);
        Emit(Op::Const, target, 0, 0, value.k);
        return target;
    }
    if (wanted < 0 || wanted == value.reg) return value.reg;
    Emit(Op::Move, size_t(wanted), value.reg);
    return uint16_t(wanted);
}

// The order of the tests matters, since each one relies on the cases that have left before it. The
// wanted register is only a preference: many paths return the value where it is, so a caller that
// needs a certain register must still move it with Reg.
Generator::Value Generator::Convert(Value value, const Type* type, int wanted) {
    const Kind from = value.type->kind, to = type->kind;
    if (Basic() && from == Kind::Class && to == Kind::Text) return Convert(Convert(value, &AnyType), type, wanted);
    // Has to come before the next test, which would let one Int pass as any other because their
    // kinds are equal. So even a Byte given to a Word goes through Wrapped.
    if (module.language == Language::Pascal && from == Kind::Int && to == Kind::Int) return Wrapped(value, type);
    // Equal kinds are enough only where the kind says everything. Classes, pointers, arrays and
    // the like also differ in what they refer to, and are compared further down.
    if (value.type == type || (from == to && from != Kind::Host && from != Kind::Class && from != Kind::ClassOf &&
                               from != Kind::Pointer && from != Kind::Array && !IsCopied(type)))
        return value;
    if (from == Kind::Void && JavaScript()) return Convert(Literal(Undefined, &AnyType), type, wanted);
    if (from == Kind::Void) Fail("This has no value");
    // Changes the type before the value goes on, so that ToAny and its constant form get to know
    // that this is a Basic boolean.
    if (Basic() && from == Kind::Bool) value.type = &BasicBoolType;
    if (value.literal) {
        // Constants change without any code: 3 becomes 3.0 here. In a loose language 3.0 also
        // becomes 3, while 3.5 fails the comparison and is left to RealToInt when the script runs.
        if (from == Kind::Int && to == Kind::Real) return Literal(RealSlot(double(value.k.i)), type);
        if (to == Kind::Any) return Literal(ToAny(value.k, value.type), type);
        if (Loose() && from == Kind::Real && to == Kind::Int && double(int64_t(value.k.d)) == value.k.d)
            return Literal(IntSlot(int64_t(value.k.d)), type);
    }
    if (Basic() && to == Kind::Array && (from == Kind::Any || from == Kind::Array || from == Kind::Fixed)) {
        // With the same element type only the label changes. Otherwise "(toarray)" makes the
        // array, and the wanted type travels along as a constant pointer.
        if (value.type->element && value.type->element == type->element) return {type, Reg(value)};
        Value array = Library("(toarray)", {value, Literal(PointerSlot(type), &IntType)});
        array.type = type;
        return array;
    }
    if (to == Kind::Any) {
        // A record or another copied value that may still belong to a variable is copied first.
        // Without this the Any and the variable would share it, and a change to one would show in
        // the other.
        if (IsCopied(value.type) && !value.fresh)
            value = Emitted(Op::CopyValue, value.type, -1, value.reg, 0, PointerSlot(value.type));
        if (from == Kind::Set) Fail("A set can't be used here");
        return Emitted(Op::ToAny, type, wanted, Reg(value), 0, PointerSlot(value.type));
    }
    if (Basic() && (to == Kind::Real || to == Kind::Int) && (from == Kind::Any || from == Kind::Text)) {
        // Number yields a Real in any case. For a whole number Convert is called again with that
        // Real.
        value = Emitted(Op::Number, &RealType, wanted, RegOf(value, &AnyType));
        return to == Kind::Real ? value : Convert(value, type, wanted);  // rounded
    }
    if (from == Kind::Any) {
        value = Emitted(Op::FromAny, type, wanted, Reg(value), 0, PointerSlot(type));
        // A copied type taken out of an Any still shares its contents with it, so it isn't fresh
        // and the next conversion to Any copies it.
        value.fresh = !IsCopied(type);
        return value;
    }
    // Reading the register directly is right here, because an Int constant has already left
    // through the constant cases above.
    if (from == Kind::Int && to == Kind::Real) return Emitted(Op::IntToReal, type, wanted, value.reg);
    if (from == Kind::ClassOf && to == Kind::Any) Fail("A class can't be used here");
    if (from == Kind::ClassOf && to == Kind::ClassOf && Inherits(value.type->element, type->element)) {
        value.type = type;
        return value;
    }
    if (from == Kind::Fixed && to == Kind::Array && value.type->element == type->element && !Loose())
        return Emitted(Op::OpenArray, type, wanted, value.reg, 0, PointerSlot(type));
    // A class fits wherever one of its ancestors is expected. The reference stays the same and
    // only its static type changes, so no code is needed.
    if (from == Kind::Class && to == Kind::Class && Inherits(value.type, type)) {
        value.type = type;
        return value;
    }
    // Pointers fit when they have the same target type, or when both targets are value types and
    // the one inherits from the other.
    if (from == Kind::Pointer && to == Kind::Pointer &&
        (value.type->element == type->element ||
         (value.type->element && type->element && value.type->element->isValue && type->element->isValue &&
          Inherits(value.type->element, type->element)))) {
        value.type = type;
        return value;
    }
    if (from == Kind::Nil &&
        (to == Kind::Host || to == Kind::Class || to == Kind::ClassOf || to == Kind::Pointer || to == Kind::Array))
        return Literal({}, type);
    // Empty brackets are read as a set without bits. Where an array is expected, they stand for
    // the empty array.
    if (from == Kind::Set && to == Kind::Array && value.literal && !value.k.bits) return Literal({}, type);
    // Simple kinds that have no direct way take two steps through Any. This can't go round in
    // circles, since conversions to and from Any were settled above.
    if (Loose() && to != Kind::Host && from != Kind::Host && to <= Kind::Text && from <= Kind::Text) {
        if (from == Kind::Real && to == Kind::Int)
            return Emitted(Op::RealToInt, type, wanted, Reg(value), module.language == Language::Basic);
        return Convert(Convert(value, &AnyType), type, wanted);
    }
    // Two array types can be separate objects with the same element, and these still fit.
    if (from == Kind::Array && to == Kind::Array && value.type->element == type->element) return value;
    if (from == Kind::Real && to == Kind::Int) Fail("A whole number is expected here: use Round or Trunc");
    if (to == Kind::Text && IsNumeric(value.type)) Fail("A text is expected here: use IntToStr or FloatToStr");
    Fail("'" + type->name + "' is expected here, not '" + value.type->name + "'");
}

// ---- Operators

bool Generator::HasEffects(const Node* node) const {
    if (!node) return false;
    // These forms count as effects without a look at their operands. Anything else has effects
    // only if one of its kids has, and a missing kid has none.
    if (node->form == Form::Assign || node->form == Form::Step || node->form == Form::Call || node->form == Form::New ||
        node->form == Form::CallFor || node->form == Form::Yield)
        return true;
    // Outside JavaScript a bare function name can call the function, so reading it counts as an
    // effect.
    if (node->form == Form::Name && !JavaScript()) {  // maybe a call
        const Symbol* const symbol = FindExact(node->text);
        return symbol && symbol->function;
    }
    for (const Node* const kid : node->kids)
        if (HasEffects(kid)) return true;
    return false;
}

// Operators that may skip their right side, and those whose right side is a type, are sent off
// before any operand is evaluated. The others evaluate left, then right, and leave the choice of
// instruction to BinaryOf.
Generator::Value Generator::Binary(const Node& node, int wanted) {
    if (node.text == "&&" || node.text == "||" || node.text == "??" || node.text == "?=" || node.text == "andalso" ||
        node.text == "orelse")
        return Logic(node, wanted);
    if (node.text == "is" || node.text == "as") return IsOrAs(node, wanted);
    // With a type name on the right, the type goes into the instruction as a constant. Otherwise
    // the right side is evaluated like any value and BinaryOf compares the two when the script
    // runs.
    if (node.text == "instanceof" && node.kids[1]->form == Form::Name) {
        const Symbol* const type = Find(node.kids[1]->text);
        if (type && type->place == Symbol::TypeName)
            return Emitted(type->type->kind == Kind::Class ? Op::IsClass : Op::InstanceOf, &BoolType, wanted,
                           RegOf(Evaluate(*node.kids[0]), &AnyType), 0, PointerSlot(type->type));
    }
    Value left = Evaluate(*node.kids[0]);
    if (node.text == ",") return Evaluate(*node.kids[1], wanted);
    if ((node.text == "and" || node.text == "or") && left.type->kind != Kind::Int &&
        !(Basic() && (left.type->kind != Kind::Bool || Calls(node.kids[1]))))
        return Logic(node, wanted);
    // The left side may be a variable's own register, which the right side could change before the
    // operator reads it. With i = 1, i + (i = 5) must give 1 + 5 = 6; without the copy it would be
    // 10.
    if (!left.literal && !left.fresh && HasEffects(node.kids[1])) {
        left.reg = Reg(left, NewRegister());
        left.fresh = true;
    }
    if (left.type->kind == Kind::Array && node.text == "+" && module.language == Language::Pascal) {
        // The right side is evaluated with the left one's type in mind, so that a list in brackets
        // can become an array of the same elements instead of a set.
        const Value right = Convert(EvaluateFor(left.type, *node.kids[1]), left.type);
        return Convert(Library("(splice)", {left, Literal(IntSlot(INT64_MAX), &IntType), Literal({}, &IntType), right}),
                       left.type);
    }
    const Value right = Evaluate(*node.kids[1]);
    // Evaluating the operands may have moved the current line. It is set back, so that a failure
    // in BinaryOf belongs to the operator.
    line = node.line;
    return BinaryOf(node.text, left, right, wanted);
}

// "and" and "or" that don't look at the right side when the left one decides.
Generator::Value Generator::Logic(const Node& node, int) {
    // In JavaScript the result is the deciding operand itself, kept as Any; elsewhere it is a
    // Bool.
    const bool any = JavaScript(), both = node.text == "&&" || node.text.starts_with("and");
    const Type* const type = any ? &AnyType : &BoolType;
    // Both sides write to this one register, so it holds the result whether or not the jump is
    // taken. For the same reason a wanted register isn't used.
    const uint16_t result = NewRegister();
    RegOf(Evaluate(*node.kids[0]), type, result);
    uint16_t test = result;
    if (node.text == "??")
        Emit(Op::NeAK, test = NewRegister(), result, 0, Null);
    else if (node.text == "?=")
        Emit(Op::DifferAK, test = NewRegister(), result, 0, Undefined);
    else if (any)
        Emit(Op::Truth, test = NewRegister(), result);
    const size_t end = Emit(both ? Op::JumpIfNot : Op::JumpIf, test);
    RegOf(Evaluate(*node.kids[1]), type, result);
    Land(end);
    return {type, result};
}

namespace {
// What an operator makes of two constants; false when that shows only when the script runs.
bool Settled(Op op, Slot x, Slot y, Slot& result) {
    switch (op) {
        case Op::AddI:
            // Calculating unsigned makes an overflow wrap around; with signed numbers it would be
            // undefined in C++.
            result.i = int64_t(uint64_t(x.i) + uint64_t(y.i));
            return true;
        case Op::SubI:
            result.i = int64_t(uint64_t(x.i) - uint64_t(y.i));
            return true;
        case Op::MulI:
            result.i = int64_t(uint64_t(x.i) * uint64_t(y.i));
            return true;
        case Op::DivI:
            // Only positive divisors are settled: 7 div 2 gives 3. Zero is left to the running
            // script, and so are negative ones, among them INT64_MIN div -1, whose result doesn't
            // fit.
            result.i = y.i > 0 ? x.i / y.i : 0;
            return y.i > 0;
        case Op::AndI:
            result.i = x.i & y.i;
            return true;
        case Op::OrI:
            result.i = x.i | y.i;
            return true;
        case Op::ShlI:
            // The mask keeps the shift within 0 to 63, as C++ requires, so a shift by 65 moves by
            // 1.
            result.i = int64_t(uint64_t(x.i) << (y.i & 63));
            return true;
        case Op::AddR:
            result.d = x.d + y.d;
            return true;
        case Op::SubR:
            result.d = x.d - y.d;
            return true;
        case Op::MulR:
            result.d = x.d * y.d;
            return true;
        case Op::DivR:
            result.d = y.d != 0 ? x.d / y.d : 0;
            return y.d != 0;
        default:
            return false;
    }
}
}  // namespace

// Two constants become one without code where Settled knows the answer, and then the wanted
// register stays unused. Only operators whose constant form comes right after them in Op may be
// passed in, because b may be a constant.
Generator::Value Generator::Calculated(Op op, const Type* type, int wanted, const Value& a, const Value& b) {
    if (Slot result; a.literal && b.literal && Settled(op, a.k, b.k, result)) return Literal(result, type);
    // Just the right side has a constant form. In 2 * x the 2 is loaded into a register first,
    // while x * 2 carries it in the instruction.
    const uint16_t left = Reg(a);
    // The form with a constant follows each of these operators.
    if (b.literal) return Emitted(Op(int(op) + 1), type, wanted, left, 0, b.k);
    return Emitted(op, type, wanted, left, b.reg);
}

// Goes from the special pairs of types to the general ones: sets, whole numbers, reals, texts,
// references, and finally Any, where the instruction decides at run time. A branch placed earlier
// takes its operands away from all later ones, so their order is part of the rules.
Generator::Value Generator::BinaryOf(const std::string& sign, Value a, Value b, int wanted) {
    const auto is = [&](std::initializer_list<std::string_view> signs) {
        for (const std::string_view one : signs)
            if (one == sign) return true;
        return false;
    };
    // An operator missing from the table is an error for these two types, so a table also says
    // what is allowed.
    const auto pick = [&](std::initializer_list<std::pair<std::string_view, Op>> ops) {
        for (const auto& [name, op] : ops)
            if (name == sign) return op;
        Fail("'" + sign + "' can't be used with '" + a.type->name + "' and '" + b.type->name + "'");
    };
    if (JavaScript() && a.type->kind == Kind::Void) a = Convert(a, &AnyType);
    if (JavaScript() && b.type->kind == Kind::Void) b = Convert(b, &AnyType);
    Kind x = a.type->kind, y = b.type->kind;
    if (x == Kind::Void || y == Kind::Void) Fail("This has no value");
    if (JavaScript()) {  // has only one kind of numbers
        // The copies of the kinds must follow each conversion, since all the branches below go by
        // x and y.
        if (x == Kind::Int) a = Convert(a, &RealType), x = Kind::Real;
        if (y == Kind::Int) b = Convert(b, &RealType), y = Kind::Real;
    }
    const bool comparison = is({"==", "!=", "<", ">", "<=", ">=", "===", "!=="});
    // Done before a comparison is chosen, so that it holds for texts and for Any alike. Each side
    // keeps its kind, and x and y stay right.
    if (comparison && module.anyCase)
        for (Value* const side : {&a, &b})
            if (side->type->kind == Kind::Text || side->type->kind == Kind::Any) {
                const Type* const type = side->type;
                *side = Convert(Library("(anycase)", {*side}), type->kind == Kind::Text ? &TextType : type);
            }
    if (sign == "`+`" || (sign == "&" && !JavaScript()))
        return Emitted(Op::Join, &TextType, wanted, RegOf(a, &TextType), RegOf(b, &TextType));
    if (sign == "in" && !JavaScript()) {
        if (y != Kind::Set) Fail("'in' needs a set");
        // Sets hold numbers, so a letter is turned into its code before it is looked up.
        if (x == Kind::Text) a = Emitted(Op::Code, &IntType, -1, Reg(a));
        return Emitted(Op::InSet, &BoolType, wanted, RegOf(a, &IntType), Reg(b));
    }
    if (x == Kind::Set && y == Kind::Set) {
        const Op op = pick({{"+", Op::Union},
                            {"-", Op::Minus},
                            {"*", Op::Common},
                            {"==", Op::EqS},
                            {"!=", Op::NeS},
                            {"<=", Op::LeS},
                            {">=", Op::GeS}});
        return Emitted(op, comparison ? &BoolType : &SetType, wanted, Reg(a), Reg(b));
    }
    const bool numeric = IsNumeric(a.type) && IsNumeric(b.type);
    // Outside JavaScript "/" divides reals even for two whole numbers: 7 / 2 becomes 7.0 / 2.0 and
    // is settled as 3.5.
    if (is({"/", "**"}) && !JavaScript()) {
        a = Convert(a, &RealType);
        b = Convert(b, &RealType);
        if (sign == "/") return Calculated(Op::DivR, &RealType, wanted, a, b);
        return Emitted(Op::PowR, &RealType, wanted, Reg(a), Reg(b));
    }
    if (is({"div", "mod", "shl", "shr"})) {
        const Op op = pick({{"div", Op::DivI}, {"mod", Op::ModI}, {"shl", Op::ShlI}, {"shr", Op::ShrI}});
        return Calculated(op, &IntType, wanted, Convert(a, &IntType), Convert(b, &IntType));
    }
    const auto odd = [](Kind kind) { return kind == Kind::Text || kind == Kind::Real; };
    // Here "and" binds tighter than comparisons. a > 1 and b < 2 is read as (a > (1 and b)) < 2,
    // which compares a Bool with a number. With 1.5 in place of 1, the Real beside "and" gives it
    // away.
    if (module.language == Language::Pascal &&
        ((is({"and", "or"}) && (odd(x) || odd(y))) ||
         (comparison && (x == Kind::Bool) != (y == Kind::Bool) && x != Kind::Any && y != Kind::Any)))
        Fail("Comparisons need brackets beside 'and' and 'or': (a > 1) and (b < 2)");
    if (is({"and", "or", "xor"})) {
        if (Basic() && (x == Kind::Any || y == Kind::Any)) return Bits(sign, a, b);
        // One Bool is enough to make this a condition. Otherwise the operators work on the bits of
        // whole numbers: 6 and 3 gives 2.
        if (x == Kind::Bool || y == Kind::Bool) {
            const Value left = Convert(a, &BoolType), right = Convert(b, &BoolType);
            return Calculated(pick({{"and", Op::AndI}, {"or", Op::OrI}, {"xor", Op::XorI}}), &BoolType, wanted, left,
                              right);
        }
        return Calculated(pick({{"and", Op::AndI}, {"or", Op::OrI}, {"xor", Op::XorI}}), &IntType, wanted,
                          Convert(a, &IntType), Convert(b, &IntType));
    }
    if (x == Kind::Int && y == Kind::Int) {
        const Op op = pick({{"+", Op::AddI},
                            {"-", Op::SubI},
                            {"*", Op::MulI},
                            {"==", Op::EqI},
                            {"!=", Op::NeI},
                            {"<", Op::LtI},
                            {"<=", Op::LeI},
                            {">", Op::GtI},
                            {">=", Op::GeI}});
        return Calculated(op, comparison ? &BoolType : &IntType, wanted, a, b);
    }
    // Reached when at least one side is Real; the other is converted, so 1 + 0.5 becomes 1.0 +
    // 0.5. "%" isn't listed and goes on to the instructions for Any.
    if (numeric && is({"+", "-", "*", "==", "!=", "===", "!==", "<", "<=", ">", ">="})) {
        const Op op = pick({{"+", Op::AddR},
                            {"-", Op::SubR},
                            {"*", Op::MulR},
                            {"==", Op::EqR},
                            {"!=", Op::NeR},
                            {"===", Op::EqR},
                            {"!==", Op::NeR},
                            {"<", Op::LtR},
                            {"<=", Op::LeR},
                            {">", Op::GtR},
                            {">=", Op::GeR}});
        return Calculated(op, comparison ? &BoolType : &RealType, wanted, Convert(a, &RealType), Convert(b, &RealType));
    }
    // In a loose language only joining and comparing are settled for two texts. Other operators,
    // as in "6" * "7", go on to be treated as numbers below.
    if (x == Kind::Text && y == Kind::Text && (!Loose() || comparison || sign == "+")) {
        const Op op = pick({{"+", Op::Join},
                            {"==", Op::EqT},
                            {"!=", Op::NeT},
                            {"===", Op::EqT},
                            {"!==", Op::NeT},
                            {"<", Op::LtT},
                            {"<=", Op::LeT},
                            {">", Op::GtT},
                            {">=", Op::GeT}});
        return Emitted(op, comparison ? &BoolType : &TextType, wanted, Reg(a), Reg(b));
    }
    if (comparison && x == Kind::Array && y == Kind::Nil)  // an empty one is none
        return BinaryOf(sign, Emitted(Op::Length, &IntType, -1, Reg(a)), Literal(IntSlot(0), &IntType), wanted);
    const bool order = JavaScript() && !is({"==", "!=", "===", "!=="});  // true > false
    // What is left here is compared by its slot, so two references are equal when they are the
    // same thing, not when their contents match. Copied types have no such identity and are
    // refused.
    if (comparison && !order && (x == y || x == Kind::Nil || y == Kind::Nil) && x != Kind::Any && y != Kind::Any) {
        if (IsCopied(a.type) || !is({"==", "!=", "===", "!=="}) || (x == y && x == Kind::Nil))
            Fail("These can't be compared");
        return Calculated(is({"==", "==="}) ? Op::EqI : Op::NeI, &BoolType, wanted, a, b);
    }
    // Strict languages end here unless one side is Any. Only then may the types be sorted out
    // while the script runs.
    if (!Loose() && x != Kind::Any && y != Kind::Any) {
        if ((x == Kind::Text && IsNumeric(b.type)) || (y == Kind::Text && IsNumeric(a.type)))
            Fail("A text and a number don't go together: use IntToStr or FloatToStr");
        Fail("'" + sign + "' can't be used with '" + a.type->name + "' and '" + b.type->name + "'");
    }
    // As both sides are Real now, the second call ends in the branch for numbers: "6" * "7" gives
    // 42.
    if (Basic() && is({"-", "*"})) return BinaryOf(sign, Convert(a, &RealType), Convert(b, &RealType), wanted);
    a = Convert(a, &AnyType);
    b = Convert(b, &AnyType);
    if (sign == "instanceof") return Emitted(Op::InstanceOf, &BoolType, wanted, Reg(a), Reg(b));
    if (is({"**", "&", "|", "^", "<<", ">>", ">>>", "in"})) {
        if (sign == "**") return Emitted(Op::PowR, &RealType, wanted, RegOf(a, &RealType), RegOf(b, &RealType));
        const Op op = pick({{"&", Op::AndA},
                            {"|", Op::OrA},
                            {"^", Op::XorA},
                            {"<<", Op::ShlA},
                            {">>", Op::ShrA},
                            {">>>", Op::UshrA},
                            {"in", Op::InA}});
        // Emitted directly and not through Calculated, so a constant on the right is loaded into a
        // register like any other value.
        return Emitted(op, sign == "in" ? &BoolType : &RealType, wanted, Reg(a), Reg(b));
    }
    const Op op = pick({{"+", Basic() ? Op::PlusA : Op::AddA},
                        {"-", Op::SubA},
                        {"*", Op::MulA},
                        {"/", Op::DivA},
                        {"%", Op::ModA},
                        {"<", Op::LtA},
                        {"<=", Op::LeA},
                        {">", Op::GtA},
                        {">=", Op::GeA},
                        {"==", Op::EqA},
                        {"!=", Op::NeA},
                        {"===", Op::SameA},
                        {"!==", Op::DifferA}});
    // "+" may join texts or add numbers, which shows only at run time, so its result stays Any.
    // The other operators give a number.
    const Type* const type = comparison ? &BoolType : sign == "+" ? &AnyType : &RealType;
    return Calculated(op, type, wanted, a, b);
}

Generator::Value Generator::Unary(const Node& node, int wanted) {
    const std::string& sign = node.text;
    // Needs the owner and the name of the member rather than its value, so the operand itself is
    // never evaluated.
    if (sign == "delete") {
        const Node& member = *node.kids[0];
        if (member.form != Form::Member && member.form != Form::Index) Fail("Only members can be deleted");
        const uint16_t owner = RegOf(Evaluate(*member.kids[0]), &AnyType);
        const Value name = member.form == Form::Member ? TextLiteral(member.text) : Evaluate(*member.kids[1]);
        return Emitted(Op::Delete, &BoolType, wanted, owner, RegOf(name, &AnyType));
    }
    if (sign == "@") {
        const Symbol* const symbol = node.kids[0]->form == Form::Name ? Find(node.kids[0]->text) : nullptr;
        // The name of a routine stands for the routine itself here and must not call it.
        if (symbol && symbol->place == Symbol::Routine) return FunctionValue(*symbol->function);
        const Value value = EvaluateUncalled(*node.kids[0], wanted);
        return value.type->signature ? value : AddressOf(*node.kids[0]);
    }
    // Comes before the operand is evaluated, because a name that nobody declared has no value to
    // look at.
    if (sign == "typeof" && node.kids[0]->form == Form::Name && !Find(node.kids[0]->text))
        return TextLiteral("undefined");
    const Value value = Evaluate(*node.kids[0]);
    const Kind kind = value.type->kind;
    if (sign == "(list)")
        return Emitted(Op::Iterable, &AnyArrayType, wanted, RegOf(value, &AnyType),
                       uint16_t(node.number < 0 ? UINT16_MAX : node.number + 1));
    // The operand has been evaluated for its effects, and its value is dropped.
    if (sign == "void") return Literal(Undefined, &AnyType);
    if (sign == "typeof") return Emitted(Op::TypeOf, &TextType, wanted, RegOf(value, &AnyType));
    if (sign == "~") return Emitted(Op::NotA, &RealType, wanted, RegOf(value, &AnyType));
    if (sign == "!") return Emitted(Op::NotB, &BoolType, wanted, RegOf(value, &BoolType));
    if (sign == "not") {
        // Whether the Any holds a condition or a number shows only at run time, so this is left to
        // Bits, as an "xor" with true.
        if (Basic() && kind == Kind::Any) return Bits("xor", value, Literal(IntSlot(1), &BoolType));
        if (kind == Kind::Int && !JavaScript()) return Emitted(Op::NotI, &IntType, wanted, Reg(value));
        if (kind != Kind::Any && kind != Kind::Bool && !Loose()) Fail("'not' needs a condition");
        return Emitted(Op::NotB, &BoolType, wanted, RegOf(value, &BoolType));
    }
    if (kind == Kind::Int) {
        // A negative constant stays a constant, which RangeType needs for bounds as in -5..5.
        // Negating it unsigned lets INT64_MIN wrap to itself.
        if (value.literal) return Literal(IntSlot(sign == "-" ? int64_t(-uint64_t(value.k.i)) : value.k.i), &IntType);
        return sign == "-" ? Emitted(Op::NegI, &IntType, wanted, value.reg) : value;
    }
    if (kind != Kind::Real && kind != Kind::Any && !Loose())
        Fail("A number is expected here, not '" + value.type->name + "'");
    const Value number = Convert(value, &RealType);
    if (number.literal) return Literal(RealSlot(sign == "-" ? -number.k.d : number.k.d), &RealType);
    return sign == "-" ? Emitted(Op::NegR, &RealType, wanted, Reg(number)) : number;
}

// When the condition fails, the first jump skips to the second value; after the first value, the
// other jump skips past the second. Both values land in one register as Any, because their types
// may differ.
Generator::Value Generator::Choice(const Node& node, int) {
    const size_t no = Condition(*node.kids[0]);
    const uint16_t result = NewRegister();
    RegOf(Evaluate(*node.kids[1]), &AnyType, result);
    const size_t end = Emit(Op::Jump);
    Land(no);
    RegOf(Evaluate(*node.kids[2]), &AnyType, result);
    Land(end);
    return {&AnyType, result};
}

// Emits the test and returns the jump taken when it fails. The caller must pass that jump to Land
// once it knows where to go.
size_t Generator::Condition(const Node& node) {
    const size_t next = body->next;
    const Value value = Evaluate(node);
    if (!Loose() && value.type->kind != Kind::Bool && value.type->kind != Kind::Any)
        Fail("A condition is expected here");
    const size_t jump = JumpUnless(Convert(value, &BoolType));
    // The registers used by the test are free again, since nothing reads them after the jump.
    body->next = next;
    return jump;
}

size_t Generator::JumpUnless(const Value& value) {
    const uint16_t reg = Reg(value);
    // Only a fresh value is sure to come from the last instruction. A value in which two paths
    // meet, as in Logic, must not be marked fresh: one path would lose its result if that
    // instruction were taken away.
    if (value.fresh && !value.literal) {  // a comparison and its jump become one
        const Instruction last = body->function->code.back();
        static constexpr struct {
            Op op, jump;
            bool swapped;
        } pairs[] = {{Op::LtI, Op::JumpLtI, false}, {Op::LeI, Op::JumpLeI, false}, {Op::GtI, Op::JumpLtI, true},
                     {Op::GeI, Op::JumpLeI, true},  {Op::LtR, Op::JumpLtR, false}, {Op::LeR, Op::JumpLeR, false},
                     {Op::GtR, Op::JumpLtR, true},  {Op::GeR, Op::JumpLeR, true},  {Op::LtA, Op::JumpLtA, false},
                     {Op::LeA, Op::JumpLeA, false}};
        for (const auto& pair : pairs) {
            // The comparison must also have written the very register that is tested.
            if (pair.op != last.op || last.a != reg) continue;
            body->function->code.pop_back();
            // Code and lines run in parallel, so both lose their last entry before Emit adds the
            // jump.
            body->function->lines.pop_back();
            // a > b is the same as b < a, so the swapped pairs exchange their operands and share
            // the jump. Like JumpIfNot, it is taken when the comparison doesn't hold.
            return Emit(pair.jump, pair.swapped ? last.c : last.b, pair.swapped ? last.b : last.c);
        }
    }
    return Emit(Op::JumpIfNot, reg);
}

}  // namespace script
