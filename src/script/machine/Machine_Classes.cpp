// Objects of a script's classes in the hands of code that doesn't know their types.
#include "script/machine/Machine.h"

namespace script {
namespace {

// Lets code that knows an object only by its value read, set and call members by name, and turns
// raised values into exception objects. Names are looked up in lower case in the details of the
// object's class, and a method with a slot is then swapped for the one in that class's own table,
// so that an override wins. A property gives way to the member it reads from or writes to. Reads
// and writes that need a method run it to its end through CallNested, while CallObjectMethod only
// enters the method.
const ClassDetails::Member* Find(const Items& object, std::string_view name) {
    if (!object.type->details) throw Error("This object has been freed already");
    const auto found = object.type->details->members.find(Lower(name));
    return found == object.type->details->members.end() ? nullptr : &found->second;
}
// A slot below zero marks a method that is taken as it stands; any other slot is an index into the
// table of the object's actual class.
const Function& Real(const Items& object, const Function& method) {
    return method.slot < 0 ? method : *object.type->details->table[size_t(method.slot)];
}

}  // namespace

Items* ExceptionIn(Slot any) {
    auto* const items = As<Items>(any);
    return items && items->type->details && items->type->details->isError ? items : nullptr;
}

Slot ExceptionOf(Heap& heap, Slot any, const Type* exception) {
    const auto* const items = As<Items>(any);
    // An object that already fits the wanted class is passed on as it is, so its fields survive.
    if (items && Inherits(items->type, exception)) return {.o = ObjectOf(any)};
    // The position in this list is the number kept under "(cause)", so the order matters: 2 picks
    // ERangeError.
    static constexpr std::string_view names[] = {
        "", "EDivByZero", "ERangeError", "EConvertError", "EAccessViolation", "EInvalidCast", "EZeroDivide"};
    auto* const map = As<Map>(any);
    const auto entry = [&](std::string_view name, Slot missing) {
        const Map::Entry* const found = map ? map->Find(name) : nullptr;
        return found ? found->value : missing;
    };
    const size_t cause = size_t(ToNumber(entry("(cause)", RealSlot(0))));
    const Type* type = exception;
    // If the number lies past the list, or no error class has the name, the type stays the plain
    // exception.
    for (const Type* const error : exception->details->errors)
        if (cause < std::size(names) && error->name == names[cause]) type = error;
    const Slot made = heap.NewObject(type);
    std::vector<Slot>& slots = static_cast<Items*>(made.o)->slots;
    slots[MessageField] = heap.NewText(ToText(any));
    slots[LineField] = IntSlot(int64_t(ToNumber(entry("line", RealSlot(0)))));
    slots[ModuleField] = heap.NewText(ToText(entry("module", AnyObject(nullptr))));
    return made;
}

// Runs a script's function to its end. Its arguments have the right types already.
Slot Machine::CallNested(const Function& function, const Slot* args, size_t count) {
    const Inner inner(*this, count);
    std::copy(args, args + count, inner.base);
    // Enter moves both pointers by reference for the sake of Loop; here they are locals to be
    // thrown away.
    const Instruction* at = frames.back().at;
    Slot* entered = nullptr;
    Enter(function, at, entered, inner.base);
    Execute();
    // Op::Return leaves the result in the first register of the frame, where the arguments began.
    return inner.base[0];
}

// The caller keeps args[0] free for the object; count covers only the arguments after it.
void Machine::CallObjectMethod(Items& object, Slot* args, size_t count, std::string_view name) {
    const ClassDetails::Member* const member = Find(object, name);
    if (!member || member->kind != ClassDetails::Member::Method) {
        // A field or property may itself hold something that can be called.
        if (member) return CallAny(GetMember(object, name), args, count);
        throw Error("'" + object.type->name + "' has no method '" + std::string(name) + "'");
    }
    // The first overload with the right number of parameters is kept as a fallback, and a later
    // one replaces it only if it also agrees on which arguments are texts. Given a text, an
    // overload for a number listed first gives way to one for a text.
    const Function* fitting = nullptr;  // of several with the same name
    for (const Function* one = member->method; one; one = one->next) {
        if (one->params.size() != count + 1) continue;
        bool same = true;
        for (size_t i = 1; i <= count; i++) same &= (one->params[i].type->kind == Kind::Text) == IsText(args[i]);
        if (same || !fitting) fitting = one;
        if (same) break;
    }
    const Function& method = Real(object, fitting ? *fitting : *member->method);
    if (!method.self) throw Error("'" + method.entry + "' belongs to the class, not to the object");
    args[0].o = &object;
    Convert(method, args, count + 1, 1);
    const Instruction* at = frames.back().at;
    Slot* base = nullptr;
    Enter(method, at, base, args);
    // Makes Op::Return box the typed result, as this caller doesn't know its type.
    frames.back().boxes = true;
}

// What the "ToString" of its class says.
std::string Machine::TextOfObject(Slot value) {
    auto* const items = As<Items>(value);
    // A freed object has no details, and Find would throw on it, so it goes to ToText instead.
    const auto* const member = items && items->type->details ? Find(*items, "tostring") : nullptr;
    if (!member || member->kind != ClassDetails::Member::Method || member->method->params.size() != 1)
        return ToText(value);
    const Function& method = Real(*items, *member->method);
    const Slot self{.o = items};
    return method.self ? ToText(ToAny(CallNested(method, &self, 1), method.result)) : ToText(value);
}

Slot Machine::GetMember(Items& object, std::string_view name) {
    using Member = ClassDetails::Member;
    const Member* member = Find(object, name);
    // These names work only where the class has no such member of its own.
    if (!member && (name == "classname" || name == "ClassName" || (name == "name" && object.type->details->isError)))
        return AnyObject(heap.NewText(object.type->name).o);
    if (!member) return Undefined;
    // Taken before a property gives way to what it reads from, so that a field, variable or
    // constant is boxed with the property's own type.
    const Type* const type = member->type;
    if (member->kind == Member::Property) member = member->indexes ? nullptr : member->read;
    if (!member) throw Error("'" + std::string(name) + "' can't be read here");
    if (member->kind == Member::Field) return ToAny(object.slots[member->index], type);
    if (member->kind == Member::Variable) return ToAny(stack[member->index], type);
    if (member->kind == Member::Constant) return ToAny(member->value, type);
    const Slot self{.o = &object};
    const Function& method = Real(object, *member->method);
    // The one parameter allowed is the object itself.
    if (method.params.size() != 1) throw Error("'" + std::string(name) + "' needs brackets");
    return ToAny(CallNested(method, &self, 1), method.result);
}

void Machine::SetMember(Items& object, std::string_view name, Slot value) {
    using Member = ClassDetails::Member;
    const Member* member = Find(object, name);
    if (member && member->kind == Member::Property) member = member->indexes ? nullptr : member->write;
    // Null here means an unknown name, a property with indexes or one that can't be written.
    if (!member || member->kind == Member::Constant) throw Error("'" + std::string(name) + "' can't be set here");
    if (member->kind == Member::Method) {
        const Function& method = Real(object, *member->method);
        if (method.params.size() != 2) throw Error("'" + std::string(name) + "' can't be set here");
        const Type* const type = method.params[1].type;
        const Slot args[] = {{.o = &object}, heap.Copy(CheckedFromAny(value, type), type)};
        CallNested(method, args, 2);
        return;
    }
    // Converted before the target is looked up: Op::FreeObject releases the slots, and a reference
    // taken earlier would dangle.
    const Slot converted = heap.Copy(CheckedFromAny(value, member->type), member->type);
    // The conversion may have run a script that frees the object.
    if (member->kind == Member::Field && object.type == &FreedType) throw Error("This object has been freed already");
    (member->kind == Member::Field ? object.slots[member->index] : stack[member->index]) = converted;
}

}  // namespace script
