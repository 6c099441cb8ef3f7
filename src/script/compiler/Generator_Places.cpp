// What can be read and stored: variables, elements, fields and properties.
#include "script/compiler/Generator.h"

namespace script {

// A constant comes back as a literal and a register variable as its own register, without any
// instruction; the other readable places are fetched by one. So wanted is only a wish: the result
// may be in the variable's own register, and a caller who needs a separate copy has to move it
// with Reg(value, NewRegister()).
Generator::Value Generator::ValueOf(const Symbol& symbol, int wanted) {
    switch (symbol.place) {
        case Symbol::Constant:
            return Literal(symbol.value, symbol.type);
        case Symbol::Register:
            return {symbol.type, uint16_t(symbol.index)};
        case Symbol::Global:
            // The main routine has the globals as registers of its own, under the same index.
            // Other routines must fetch them with GetGlobal.
            if (body->main) return {symbol.type, uint16_t(symbol.index)};
            break;
        case Symbol::Reference:
        case Symbol::Cell:
            break;
        default:
            Fail("A value is expected here");
    }
    const Op op = symbol.place == Symbol::Global ? Op::GetGlobal
                  : symbol.place == Symbol::Cell ? Op::GetCell
                                                 : Op::GetRef;
    Value value = Emitted(op, symbol.type, wanted, uint16_t(symbol.index), 0, IntSlot(int64_t(symbol.index)));
    // The variable still holds what was read, so it mustn't pass for a temporary: whoever stores a
    // value of a copied type has to copy it first.
    value.fresh = false;
    return value;
}

// Emits the code for the container and the indexes, but neither reads nor writes the place itself.
// That lets Assign and Step find a place once and then both Load and Store it, without evaluating
// a container such as f() in f().x += 1 twice.
Generator::Place Generator::PlaceOf(const Node& node) {
    Place place;
    if (node.form == Form::Name) {
        // Outside JavaScript a function's own name on the left means its result, as in Area := 5.
        // This is checked before Find, which would give the routine, and that can't be changed.
        if (body->result >= 0 && !JavaScript() && node.text == body->function->name) {
            place.symbol = ResultSymbol();
            place.type = body->function->result;
            return place;
        }
        const Symbol* const symbol = Find(node.text);
        if (!symbol) FailUnknown(node.text);
        if (symbol->place == Symbol::Constant || symbol->place == Symbol::Routine ||
            symbol->place == Symbol::TypeName || symbol->fixed)
            Fail("'" + node.text + "' can't be changed");
        place.symbol = *symbol;
        place.type = symbol->type;
        return place;
    }
    if (IndexedProperty(node, place)) return place;
    if (node.form == Form::Inherited && CurrentClass() && FindExact("self")) {
        Value self = ValueOf(*FindExact("self"));
        // The register stays the same and only the static type becomes the base class, so the
        // member is looked up from there.
        self.type = CurrentClass()->details->base;
        if (MemberPlace(self, node.text, place)) return place;
    }
    if (node.form == Form::Member) {
        // A class name before the point needs no object: the member must be a variable of the
        // class, which is kept among the globals. Other owners are evaluated and told apart by
        // their type below.
        if (const Symbol* const type = node.kids[0]->form == Form::Name ? Find(node.kids[0]->text) : nullptr;
            type && type->place == Symbol::TypeName && type->type->details) {
            const ClassMember& member = ClassMemberOf(type->type, node.text);
            if (member.kind != ClassMember::Variable) Fail("'" + node.text + "' can't be changed");
            place.symbol = {Symbol::Global, member.index, member.type};
            place.type = member.type;
            return place;
        }
        const Value owner = Followed(Evaluate(*node.kids[0]));
        if (owner.type->details) {
            if (!MemberPlace(owner, node.text, place))
                Fail("'" + ClassMemberOf(owner.type, node.text).owner->name + "." + node.text + "' can't be changed");
            return place;
        }
        place.container = Reg(owner);
        if (owner.type->kind == Kind::Host) {
            const HostClass::Member& member = MemberOf(owner.type, node.text);
            if (!member.set) Fail("'" + node.text + "' can't be changed");
            place.kind = Place::Property;
            place.property = &member;
            place.type = member.type;
            return place;
        }
        if (owner.type->kind == Kind::Record) {
            // The position in the type's list of fields is the number that GetField and SetField
            // use. The names are compared in lower case, so the spelling in the source doesn't
            // matter.
            for (size_t i = 0; i < owner.type->fields.size(); i++)
                if (owner.type->fields[i].name == Lower(node.text)) {
                    place.kind = Place::Field;
                    place.k = IntSlot(int64_t(i));
                    place.type = owner.type->fields[i].type;
                    return place;
                }
            Fail("The record has no '" + node.text + "'");
        }
        // Nothing is known about the owner's type here, so it is converted to Any and the member
        // is looked up by name when the program runs.
        place.container = RegOf(owner, &AnyType);
        place.kind = Place::AnyMember;
        if (node.kids.size() > 1) place.index = RegOf(Evaluate(*node.kids[1]), &AnyType, NewRegister());  // "super"
        place.k = TextLiteral(node.text).k;
        return place;
    }
    if (node.form == Form::Target) {
        const Value pointer = Evaluate(*node.kids[0]);
        if (pointer.type->kind != Kind::Pointer || !pointer.type->element) Fail("'^' needs a pointer");
        place.type = pointer.type->element;
        place.container = Reg(pointer);
        // Without fields in the pointer's type the pointer's register stands for the whole object,
        // and Load only checks it. With fields, the target is read and written by GetField and
        // SetField like a field of a record.
        place.kind = pointer.type->fields.empty() ? Place::Target : Place::Field;
        return place;
    }
    if (Basic() && MemberItem(node, place)) return place;
    // Basic writes elements with round brackets, so a(1) arrives as a call and has to be accepted
    // as a place too.
    if (node.form != Form::Index && !(node.form == Form::Call && module.language == Language::Basic))
        Fail("Nothing can be assigned to this");
    const Value owner = Followed(Evaluate(*node.kids[0]));
    if (JavaScript() && node.number) SkipChain(owner);
    place.container = Reg(owner);
    place.type = owner.type;
    for (size_t i = 1; i < node.kids.size(); i++) {  // Basic: a(1, 2)
        // All indexes but the last are read at once; the last one stays open for Load or Store.
        // For a(1, 2) the first turn makes the place a(1), the second loads it as the new
        // container and makes its element 2 the place.
        if (i > 1) place.container = Reg(Load(place));
        const Type* const type = place.type;
        const Value index = Evaluate(*node.kids[i]);
        if (type->kind == Kind::Fixed || type->kind == Kind::Array) {
            place.kind = Place::Item;
            place.index = RegOf(Ordinal(index), &IntType);
            place.type = type->element;
        } else if (type->kind == Kind::Text && module.language == Language::Pascal) {
            // A letter can't be stored by itself: Store has to write the whole text back to where
            // it came from, so the node of the owner is kept for it. The place's type stays that
            // of the text.
            place.owner = node.kids[0];
            place.kind = Place::Letter;
            place.index = RegOf(index, &IntType);
            place.k = IntSlot(1);
        } else if (type->kind == Kind::Any || type->kind == Kind::Text) {
            // Indexing a value of type Any, or a text outside Pascal, is left to the running
            // program, which wants the container and the index as Any.
            place.container = RegOf(Value{type, place.container}, &AnyType);
            place.kind = Place::AnyItem;
            place.index = RegOf(index, &AnyType);
            place.type = &AnyType;
        } else {
            Fail("'" + type->name + "' has no elements");
        }
    }
    return place;
}

Generator::Value Generator::Load(const Place& place, int wanted) {
    switch (place.kind) {
        case Place::Variable:
            return ValueOf(place.symbol, wanted);
        case Place::Item: {
            Value value = Emitted(Op::GetItem, place.type, wanted, place.container, place.index);
            // The element is still part of its container, so it isn't fresh and must be copied
            // before another variable may own it. The same holds for fields.
            value.fresh = false;
            return value;
        }
        case Place::Field: {
            Value value = Emitted(Op::GetField, place.type, wanted, place.container, 0, place.k);
            value.fresh = false;
            return value;
        }
        case Place::Letter:
            return Emitted(Op::GetLetter, &CharType, wanted, place.container, place.index, place.k);
        case Place::AnyMember:
            return Emitted(Op::GetAny, &AnyType, wanted, place.container, place.index, place.k);
        case Place::AnyItem:
            return Emitted(Op::GetAnyItem, &AnyType, wanted, place.container, place.index, IntSlot(Basic()));
        case Place::Property: {
            // The getter is a routine whose first parameter is the object. The result is where the
            // call leaves it, as wanted isn't passed on.
            const Value self{place.property->get->params[0].type, place.container};
            return CallStatic(*place.property->get, {}, 0, &self);
        }
        case Place::Target:
            // The pointer's register is the value itself, so nothing is fetched; only the check
            // comes before its use.
            Emit(Op::CheckObject, place.container);
            return {place.type, place.container};
        case Place::MemberItem:
            // No value means reading; Store calls the same method with a pointer to the new value.
            return CallMember(place, nullptr);
        case Place::ClassProperty:
            if (!place.member->read) Fail("This property can't be read");
            return CallProperty(place, *place.member->read, nullptr);
    }
    return {};
}

// Values of copied types are written into the object that the place already holds; others replace
// what is there. A property of a class has no storage of its own to copy into, so it goes on to
// its writer below.
void Generator::Store(const Place& place, const Value& given) {
    if (IsCopied(place.type) && place.kind != Place::ClassProperty) {  // the old one stays: pointers may know it
        // An array with the same type of elements is handed to CopyInto as it is, without a
        // conversion to the place's type.
        const bool open = given.type->kind == Kind::Array && given.type->element == place.type->element;
        const uint16_t value = Reg(open ? given : Convert(given, place.type));
        Emit(Op::CopyInto, Reg(Load(place)), value, 0, PointerSlot(place.type));
        return;
    }
    const Symbol& symbol = place.symbol;
    // If the variable is a register that can be written directly, the conversion gets it as its
    // target and Reg moves there whatever ended up elsewhere. That is why the case for variables
    // has nothing left to emit then.
    const bool direct = place.kind == Place::Variable && IsDirect(symbol);
    const int target = direct ? int(symbol.index) : -1;
    Value value = Convert(given, place.type, target);
    // Only properties of classes get here with a copied type. The writer receives a copy, so it
    // can't share the object with the variable that the value came from.
    if (IsCopied(place.type) && !value.fresh)
        value = Emitted(Op::CopyValue, place.type, target, value.reg, 0, PointerSlot(place.type));
    const uint16_t reg = Reg(value, target);
    switch (place.kind) {
        case Place::Variable:
            if (direct) break;
            if (symbol.place == Symbol::Global)
                Emit(Op::SetGlobal, reg, 0, 0, IntSlot(int64_t(symbol.index)));
            else
                Emit(symbol.place == Symbol::Cell ? Op::SetCell : Op::SetRef, symbol.index, reg);
            break;
        case Place::Item:
            Emit(Op::SetItem, place.container, place.index, reg);
            break;
        case Place::Field:
            Emit(Op::SetField, place.container, reg, 0, place.k);
            break;
        case Place::Letter: {
            // The text is read only now, after the new letter was found, so what the right side
            // did to it isn't lost. For s[2] := 'x' the text goes to a new register, its letter
            // changes there, and the whole text is stored in s. If the owner is itself an element
            // or a field, Store calls itself for that place.
            const Place owner = PlaceOf(*place.owner);
            const uint16_t text = Reg(Load(owner), NewRegister());
            Emit(Op::SetLetter, text, place.index, reg, place.k);
            Store(owner, {&TextType, text});
            break;
        }
        case Place::AnyMember:
            Emit(Op::SetAny, place.container, reg, place.index, place.k);
            break;
        case Place::AnyItem:
            Emit(Op::SetAnyItem, place.container, place.index, reg, IntSlot(Basic()));
            break;
        case Place::Property: {
            // CallHost finds its arguments in neighbouring registers: the object first, then the
            // value. The object is checked for nil before the host's code is reached.
            const uint16_t args = NewRegister(2);
            Emit(Op::Move, args, place.container);
            Emit(Op::NilCheck, args);
            Emit(Op::Move, args + 1u, reg);
            Emit(Op::CallHost, args, 0, 0, PointerSlot(place.property->set));
            break;
        }
        case Place::Target:
            break;
        case Place::MemberItem:
            CallMember(place, &value);
            break;
        case Place::ClassProperty:
            if (!place.member->write) Fail("This property can't be changed");
            CallProperty(place, *place.member->write, &value);
            break;
    }
}

Generator::Value Generator::Assign(const Node& node) {
    // These may leave the right side unevaluated, so they can't take the way below. The backslash
    // keeps the compiler from reading the three characters as a trigraph.
    if (node.text == "&&=" || node.text == "||=" || node.text == "?\?=") return AssignLogic(node);
    Place place = PlaceOf(*node.kids[0]);
    if (JavaScript() && place.kind != Place::Variable && HasEffects(node.kids[1])) {
        // last.next = last = item: the first one is the old one
        place.container = Reg(Value{&AnyType, place.container}, NewRegister());
        // The index may be the variable's own register as well: with i at 0, a[i] = i++ must write
        // element 0, although i is already 1 when the value is stored.
        if (place.kind == Place::AnyItem) place.index = Reg(Value{&AnyType, place.index}, NewRegister());
    }
    Value value;
    if (node.text == "=") {
        const Symbol& symbol = place.symbol;
        const bool direct = place.kind == Place::Variable && !IsCopied(place.type) && IsDirect(symbol);
        // A direct variable is offered as the target, so that the right side can be computed right
        // into it and Store needs no further move.
        value = Copied(EvaluateFor(place.type, *node.kids[1], direct ? int(symbol.index) : -1));
        if (direct && !value.literal && value.type->kind != Kind::Void) {  // it is of the variable's type from here on
            Store(place, value);
            return {place.type, uint16_t(symbol.index)};
        }
    } else {
        Value old = Load(place);
        // Load may have returned the variable's own register, which the right side could
        // overwrite. With x at 1, x += (x = 5) must add 5 to the old 1 and give 6, not 10.
        if (HasEffects(node.kids[1])) old.reg = Reg(old, NewRegister());
        // The operator is the text without its last character: "+=" becomes "+" and ">>>=" becomes
        // ">>>".
        value = BinaryOf(node.text.substr(0, node.text.size() - 1), old, Evaluate(*node.kids[1]), -1);
    }
    Store(place, value);
    // The place holds this value now, so in a = b = c the outer assignment mustn't take it over as
    // a temporary.
    value.fresh = false;
    return value;
}

Generator::Value Generator::Step(const Node& node) {
    const Place place = PlaceOf(*node.kids[0]);
    // The conversion to a number comes first, so that "+" adds and doesn't join texts, and the old
    // value handed back is a number too.
    Value old = Convert(Load(place), &RealType);
    // The flag marks the form that gives the old value. With i at 7, i++ keeps 7 in a new
    // register, stores 8 and returns 7; without the separate register, Store could overwrite the
    // result. The other form returns the 8.
    if (node.flag) old.reg = Reg(old, NewRegister());
    const Value changed = BinaryOf(node.text.substr(0, 1), old, Literal(RealSlot(1), &RealType), -1);
    Store(place, changed);
    return node.flag ? old : changed;
}

}  // namespace script
