// What only JavaScript has: functions that know "this", classes, "...", "?." and variables for each turn of a loop.
#include "script/compiler/Generator.h"

namespace script {
namespace {

// Is the name used here or in arrow functions, which share it with the function around them?
bool Uses(const Node* node, std::string_view name, bool everywhere) {
    if (!node) return false;
    if (node->form == Form::Name && node->text == name) return true;
    // Kids can be null. Functions other than arrow functions have a "this" and "arguments" of
    // their own, so the search stops at them unless everywhere is set.
    for (const Node* const kid : node->kids)
        if (kid && (everywhere || kid->form != Form::Function || kid->number == ArrowFunction) &&
            Uses(kid, name, everywhere))
            return true;
    return false;
}

}  // namespace

void Generator::DescribeFunction(const Node& node, Function& function) {
    function.result = &AnyType;
    function.method = node.number == ArrowFunction || node.number == MethodFunction;
    function.isClass = node.number == ClassFunction;
    // The last kid is the body, so the one before it is the last parameter; a function without
    // parameters has only the body.
    function.rest = node.kids.size() > 1 && node.kids[node.kids.size() - 2]->entry == "...";
    if (function.entry.empty()) function.entry = node.owner;
    function.isGenerator = node.flag;
    // Arrow functions use "this" and "arguments" of the function around them, so they ask for no
    // extras.
    if (node.number == ArrowFunction) return;
    const Node* const block = node.kids.back();
    // The first match wins, from the greatest need down: a body with both "arguments" and "this"
    // gets 3. The function's own name is searched everywhere, because inner functions can use it
    // too.
    if (Uses(block, "arguments", false))
        function.extras = 3;
    else if (node.number == PlainFunction && !node.entry.empty() && Uses(block, node.entry, true))
        function.extras = 2;
    else if (Uses(block, "this", false))
        function.extras = 1;
    if (function.isGenerator) function.extras = std::max<uint8_t>(function.extras, 1);  // calls don't just enter it
}

// The standard objects are there before anything else.
void Generator::BeginStandard() {
    const uint16_t base = NewRegister(2);
    uint16_t place = base;
    // The order of the names decides which register each routine gets, base or base + 1. A missing
    // routine is passed as Undefined, so the places stay the same.
    for (const char* const name : {"Print", "(message)"}) {
        const Symbol* const routine = Find(name);
        Reg(routine && routine->function ? FunctionValue(*routine->function) : Literal(Undefined, &AnyType), place++);
    }
    Emit(Op::CallHost, base, 0, 0, PointerSlot(program.host.at("javascript:(begin)").function));
}

// ---- Variables of blocks

bool Generator::IsBlockVariable(const std::string& name) const {
    return JavaScript() && name.find('~') != std::string::npos;
}

void Generator::Renew(const std::string& name) {
    const Symbol* const symbol = FindExact(name);
    // Only a variable in a cell can be shared with inner functions. With a new cell for each turn,
    // functions made in earlier turns keep their own value.
    if (!symbol || symbol->place != Symbol::Cell) return;
    Emit(Op::Const, symbol->index, 0, 0, Undefined);
    Emit(Op::NewCell, symbol->index);
}

void Generator::Labelled(const Node& node) {
    // The label gets an entry of its own among the loops, which collects the breaks that leave
    // this statement. They land behind it, so the entry may only be removed after that.
    body->loops.push_back({{}, {}, body->cleanups.size(), true, node.text});
    body->label = node.text;
    Statement(node.kids[0]);
    // Cleared so that the label doesn't stick to a later statement.
    body->label.clear();
    Land(body->loops.back().breaks);
    body->loops.pop_back();
}

// ---- "?."

Generator::Value Generator::Chain(const Node& node) {
    const uint16_t result = NewRegister();
    // Opens a list of jumps that SkipChain fills while the kid is compiled. Chains can be nested;
    // the innermost one is at the back.
    chains.emplace_back();
    const Value value = Evaluate(*node.kids[0]);
    if (value.type->kind == Kind::Void)
        Emit(Op::Const, result, 0, 0, Undefined);
    else
        RegOf(value, &AnyType, result);
    // The normal way jumps over the Undefined below, which is only for the jumps out of the chain.
    // So a?.b.c gives Undefined without touching b or c when a is null.
    const size_t end = Emit(Op::Jump);
    Land(chains.back());
    chains.pop_back();
    Emit(Op::Const, result, 0, 0, Undefined);
    Land(end);
    return {&AnyType, result, false, {}, true};
}

void Generator::SkipChain(const Value& value) {
    if (chains.empty()) Fail("'?.' can't be used here");
    const uint16_t test = NewRegister();
    Emit(Op::NeAK, test, RegOf(value, &AnyType), 0, Null);
    // The jump is taken when the value equals Null, and Chain lands it.
    chains.back().push_back(Emit(Op::JumpIfNot, test));
}

// The function waits here. Who goes on with it may also want it to end, or to fail.
Generator::Value Generator::Yield(const Node& node) {
    // The three registers belong together: the value that goes out and comes back, how the
    // function is continued, and a test.
    const uint16_t value = NewRegister(3);
    const size_t how = value + 1u, test = value + 2u;
    size_t start = 0, end = 0;
    uint16_t items = 0;
    if (node.flag) {
        items = NewRegister(2);
        Emit(Op::Iterable, items, RegOf(Evaluate(*node.kids[0]), &AnyType));
        Emit(Op::Const, items + 1u);
        // With the flag set, each item of the iterable is yielded in turn, until NextItem finds no
        // more and jumps to the end.
        start = Here();
        end = Emit(Op::NextItem, value, items);
    } else {
        RegOf(node.kids[0] ? Evaluate(*node.kids[0]) : Literal(Undefined, &AnyType), &AnyType, value);
    }
    Emit(Op::Yield, value);
    // A "how" of 0 goes on behind the yield, 2 raises the value as an error, and anything else
    // leaves the function with the value as its result.
    const size_t next = Emit(Op::JumpIfNot, how);
    Emit(Op::EqIK, test, how, 0, IntSlot(2));
    const size_t leaves = Emit(Op::JumpIfNot, test);
    Emit(Op::Raise, value);
    Land(leaves);
    // The cleanups have to run before the return, or loops that are still open would not be ended.
    RunCleanups(0);
    Emit(Op::Return, value);
    Land(next);
    if (node.flag) {
        JumpTo(start);
        Land(end);
    }
    return {&AnyType, value, false, {}, true};
}

Generator::Value Generator::AssignLogic(const Node& node) {
    // The place is worked out once and serves for both loading and storing, so calls inside it
    // don't run twice.
    Place place = PlaceOf(*node.kids[0]);
    const uint16_t result = NewRegister(), test = NewRegister();
    RegOf(Load(place), &AnyType, result);
    // The backslash keeps the compiler from reading a trigraph here.
    if (node.text == "?\?=")
        Emit(Op::NeAK, test, result, 0, Null);
    else
        Emit(Op::Truth, test, result);
    const size_t end = Emit(node.text == "&&=" ? Op::JumpIfNot : Op::JumpIf, test);
    RegOf(Evaluate(*node.kids[1]), &AnyType, result);
    Store(place, {&AnyType, result});
    Land(end);
    return {&AnyType, result};
}

// "for (x of list)" sees what the loop itself adds, and asks generators for no more than it needs.
void Generator::EachLive(const Node& node) {
    const uint16_t list = RegOf(Evaluate(*node.kids[1]), &AnyType), items = NewRegister(2), item = NewRegister();
    Emit(Op::Iterable, items, list);
    Emit(Op::Const, items + 1u);
    const size_t start = Here(), end = Emit(Op::NextItem, item, items);
    // Renewed before the store, so that the item goes into the cell of this turn.
    if (IsBlockVariable(node.kids[0]->text)) Renew(node.kids[0]->text);
    Store(PlaceOf(*node.kids[0]), Value{&AnyType, item});
    // Registered only around the body, so that a return from inside it ends the iteration as well.
    body->cleanups.push_back({nullptr, items});
    const std::vector<size_t> breaks = BodyOf(node.kids[2]);
    body->cleanups.pop_back();
    JumpTo(start);
    // Breaks land in front of EndLoop, because the iteration is still open then. When the items
    // have run out, the jump goes behind it.
    Land(breaks);
    Emit(Op::EndLoop, items);
    Land(end);
}

// ---- Calls

bool Generator::HasSpread(const std::vector<Node*>& args, size_t first) {
    for (size_t i = first; i < args.size(); i++)
        if (args[i] && args[i]->form == Form::Spread) return true;
    return false;
}

// An array of these values, of the type Any.
void Generator::PushArguments(uint16_t list, const std::vector<Node*>& args, size_t first) {
    Emit(Op::NewArray, list, 0, 0, PointerSlot(&AnyArrayType));
    for (size_t i = first; i < args.size(); i++) {
        // Registers used for one element are given back after it, so a long list needs no more of
        // them than a short one.
        const size_t next = body->next;
        if (args[i] && args[i]->form == Form::Spread)
            Emit(Op::PushAll, list, RegOf(Evaluate(*args[i]->kids[0]), &AnyType));
        else
            Emit(Op::Push, list, args[i] ? RegOf(Evaluate(*args[i]), &AnyType) : Reg(Literal(Undefined, &AnyType)));
        body->next = next;
    }
    Emit(Op::ToAny, list, list, 0, PointerSlot(&AnyArrayType));
}

Generator::Value Generator::CallValue(const Value& callee, const std::vector<Node*>& args, size_t first,
                                      const Value* self, bool creates) {
    // Evaluating the arguments can change the current line; the call itself is to be reported
    // where it stands.
    const int callLine = line;
    const size_t count = args.size() - first;
    if (count > 250) Fail("These are too many values");
    const bool spread = HasSpread(args, first);
    const uint16_t object = self ? RegOf(*self, &AnyType) : 0;
    uint16_t function = Reg(callee);
    bool effects = false;
    for (size_t i = first; i < args.size(); i++) effects |= HasEffects(args[i]);
    // The register may be that of a variable. In f(f = g) the old f must still be called, so it is
    // copied before the arguments can change it.
    if (effects && !callee.fresh) function = Reg(Value{&AnyType, function}, NewRegister());
    // The function goes to base and the arguments follow it in order; with "..." there is a single
    // array in base + 1 instead. The result comes back in base.
    const uint16_t base = NewRegister(count + 2);
    if (spread) {
        PushArguments(uint16_t(base + 1), args, first);
    } else {
        for (size_t i = 0; i < count; i++) {
            const size_t next = body->next;
            RegOf(Evaluate(*args[first + i]), &AnyType, int(base + i + 1));
            body->next = next;
        }
    }
    Emit(Op::Move, base, function);
    line = callLine;
    // Without HasSelf the 0 in object means no object at all, not register 0. With Spread, count
    // is the number of written arguments, not that of the values.
    Emit(Op::CallAny, base, count, object,
         IntSlot((self ? HasSelf : 0) | (creates ? Creates : 0) | (spread ? Spread : 0)));
    return {&AnyType, base, false, {}, true};
}

// "super(...)" and "super.method(...)".
Generator::Value Generator::CallFor(const Node& node) {
    const Value callee = Evaluate(*node.kids[0]), self = Evaluate(*node.kids[1]);
    const Value result = CallValue(callee, node.kids, 2, &self, node.flag);
    const Symbol* const own = FindExact("this");
    // A constructor may return another object, which then takes the place of "this".
    if (node.flag && own && own->place == Symbol::Register) Emit(Op::Prefer, own->index, result.reg);
    return result;
}

Generator::Value Generator::NewObject(const Node& node) {
    const Value type = EvaluateUncalled(*node.kids[0]);
    // The callee gets a register of its own, which is why it can be passed on as fresh and
    // CallValue needn't copy it.
    const uint16_t callee = RegOf(type, &AnyType, NewRegister()), object = NewRegister();
    line = node.line;
    Emit(Op::NewObject, object, callee);
    const Value self{&AnyType, object};
    const Value result = CallValue({&AnyType, callee, false, {}, true}, node.kids, 1, &self, true);
    // What the constructor returns can replace the object made above.
    Emit(Op::Prefer, object, result.reg);
    return {&AnyType, object, false, {}, true};
}

// ---- Objects and classes

Generator::Value Generator::ObjectOf(const Node& node) {
    const uint16_t result = NewRegister();
    Emit(Op::NewMap, result, 0, true);
    DefineMembers(node, 0, result, nullptr);
    return {&AnyType, result, false, {}, true};
}

// Type: the class whose static members go there instead of to the object.
void Generator::DefineMembers(const Node& node, size_t first, uint16_t object, const Value* type) {
    // The kids are pairs of key and value. A pair without a key copies all members of its value,
    // as in {...a}; a key with the number 'i' has its value called at once, with the class as
    // "this".
    for (size_t i = first; i + 1 < node.kids.size(); i += 2) {
        const Node *const key = node.kids[i], &value = *node.kids[i + 1];
        const size_t next = body->next;
        if (!key) {
            Emit(Op::CopyAll, object, RegOf(Evaluate(value), &AnyType));
        } else if (key->number == 'i') {
            CallValue(Evaluate(value), {}, 0, type);
        } else {
            // The name gets its own register, since evaluating the value may change the variable
            // it came from.
            const uint16_t name = RegOf(Evaluate(*key), &AnyType, NewRegister());
            const uint16_t given = RegOf(Evaluate(value), &AnyType);
            line = key->line;
            // In a class, a key with the flag set defines a member of the class itself; the others
            // go to the prototype. HiddenMember is added for both.
            Emit(Op::Define, type && key->flag ? type->reg : object, given, name,
                 IntSlot(key->number | (type ? int64_t(HiddenMember) : 0)));
        }
        body->next = next;
    }
}

Generator::Value Generator::ClassOf(const Node& node) {
    const uint16_t parent = node.kids[0] ? RegOf(Evaluate(*node.kids[0]), &AnyType, NewRegister()) : 0;
    const Value type{&AnyType, Reg(Evaluate(*node.kids[2]), NewRegister()), false, {}, true};
    if (node.kids[0]) Emit(Op::Extend, type.reg, parent);
    // The class is stored under its name before its members are defined, because code that runs
    // while they are defined may already use that name.
    if (node.kids[1]) {
        Place place;
        place.symbol = Variable(node.kids[1]->text);
        Store(place, type);
    }
    const uint16_t prototype = NewRegister();
    Emit(Op::GetAny, prototype, type.reg, 0, TextLiteral("prototype").k);
    DefineMembers(node, 3, prototype, &type);
    return type;
}

}  // namespace script
