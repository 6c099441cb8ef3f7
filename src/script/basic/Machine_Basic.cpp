// Values of the type Any in the hands of Basic: members whatever the case of their names and with or without brackets,
// elements that must exist, and "On Error".
#include <cmath>

#include "script/basic/Library_Basic.h"

namespace script {
namespace {

// The name as the object has it.
const Text* NameIn(Map* map, const Text* name) {
    // An exact match wins over one that differs in case. The loop below lowers only the entry's
    // side, so a name must arrive in lower case to be found there.
    if (map->Look(name)) return name;
    // The walk starts at the object itself, so a member of its own hides one of the same name in a
    // prototype.
    for (Map* owner = map; owner; owner = owner->prototype)
        for (const Map::Entry* const entry : owner->Listed(true))
            if (Lower(entry->Name()) == name->View()) return entry->name;
    return nullptr;
}

}  // namespace

Slot Machine::Plus(Slot a, Slot b) {
    // Only a text paired with something else is tried as a sum here: "3" + 4 has x = 3 and y = 4
    // and gives 7. Two texts, or two values that are not texts, go straight to Add.
    if (IsText(a) != IsText(b)) {  // "3" + 4
        const Slot text = IsText(a) ? a : b, other = IsText(a) ? b : a;
        // NAN marks a side that can't count as a number: a text slot without an object, or Empty.
        // Either one sends the pair on to Add.
        const double x = ObjectOf(text) ? ToNumber(text) : NAN, y = other.bits == Empty.bits ? NAN : ToNumber(other);
        // NAN is unequal to itself, so this holds only when both sides are numbers.
        if (x == x && y == y) return RealSlot(x + y);
    }
    return Add(a, b);
}

// ---- On Error

Slot NewErr(Heap& heap, int64_t number, std::string_view description, std::string_view source) {
    Map* const map = heap.NewMap();
    map->Put(heap, "number", RealSlot(double(number)));
    // Both names get the same text, so a script may read either one.
    for (const char* const name : {"message", "description"})
        map->Put(heap, name, AnyObject(heap.NewText(description).o));
    map->Put(heap, "source", AnyObject(heap.NewText(source).o));
    map->Put(heap, "name", AnyObject(heap.NewText("Exception").o));
    return AnyObject(map);
}

void Machine::SetOnError(const Instruction& at) {
    Handler old{};
    // At most the newest handler is replaced, and only if this frame set it with "On Error". A Try
    // handler or one of a calling frame stays where it is.
    if (!handlers.empty() && handlers.back().frame == frames.size() && handlers.back().kind != Handler::Try) {
        old = handlers.back();
        handlers.pop_back();
    }
    const auto kind = Handler::Kind(at.b);
    // Without a pending error, Off needs no entry. With one, an Off entry is pushed all the same,
    // because Resume finds the failed instruction through the newest handler and drops that entry
    // afterwards.
    if (kind == Handler::Off && !old.failed) return;
    // The failed instruction moves over from the old handler, so an "On Error" inside the handling
    // code doesn't lose the place that "Resume" needs.
    handlers.push_back(
        {frames.size(), &at + at.k.i, at.a, kind, at.c, old.failed, old.failed && kind != Handler::Next});
}

namespace {
// The numbers that scripts compare "Err.Number" with.
int64_t ErrorNumber(Cause cause) {
    switch (cause) {
        case Cause::Division:
        case Cause::RealDivision:
            return 11;
        case Cause::Range:
            return 9;
        case Cause::Conversion:
        case Cause::Cast:
            return 13;
        case Cause::Nil:
            return 91;
        default:
            return 1;
    }
}
// The innermost statement that this instruction belongs to.
std::pair<uint32_t, uint32_t> StatementAt(const Function& function, const Instruction* at) {
    // The first range that holds the index wins, so function.statements must list inner statements
    // before the outer ones around them. Ranges include from but not to.
    const auto index = uint32_t(at - function.code.data());
    for (const auto& [from, to] : function.statements)
        if (index >= from && index < to) return {from, to};
    // Outside any listed statement, a retry starts at the instruction itself, and going on leads
    // to the last instruction of the function.
    return {index, uint32_t(function.code.size() - 1)};  // its end
}
}  // namespace

// The error stands in the handler's first variable. Statements at a label may use the registers of loops that
// "Resume" returns to, so these are kept in its second one.
void Machine::Recover(Handler handler, const Instruction*& at, Slot* base) {
    const Function& function = *frames.back().function;
    // The frame's at points one past the instruction that was running, hence the step back.
    // StatementAt would otherwise pick the following statement when the last instruction of one
    // fails.
    const Instruction* const failed = frames.back().at - 1;
    const Slot caught = base[handler.variable];
    auto* const map = As<Map>(caught);
    // A map with a "number" is taken as a finished error object and passed on unchanged, so its
    // own number survives. Anything else is wrapped by NewErr, with the number derived from
    // "(cause)" if the map has one, and 1 otherwise.
    if (map && map->Find("number")) {
        stack[handler.err] = caught;
    } else {
        const Map::Entry* const cause = map ? map->Find("(cause)") : nullptr;
        stack[handler.err] =
            NewErr(heap, ErrorNumber(cause ? Cause(ToNumber(cause->value)) : Cause::Other), TextOf(caught), "");
    }
    // Next goes on behind the failed statement at once. It stores no failed instruction and no
    // registers, so there is nothing for "Resume" to use afterwards.
    if (handler.kind == Handler::Next) {
        at = function.code.data() + StatementAt(function, failed).second;
    } else {
        // The first two registers from handler.variable hold the error and the kept list, so the
        // copy begins at the third and runs to the end of the function's registers.
        const Slot* const first = base + handler.variable + 2;
        Items* const kept = heap.NewItems(&AnyArrayType, 0);
        heap.Grow(kept, size_t(base + function.registers - first) * sizeof(Slot));
        kept->slots.assign(first, static_cast<const Slot*>(base + function.registers));
        base[handler.variable + 1].o = kept;
        handler.failed = failed;
        handler.active = true;
    }
    // The handler must end up as the newest entry, since SetOnError and Resume look only at the
    // back of the list.
    handlers.push_back(handler);
}

const Instruction* Machine::Resume(const Instruction& at, Slot* base) {
    // The newest handler counts only if it belongs to the running frame and has an error pending.
    // A handler of a caller can't be resumed from here.
    Handler* const handler = handlers.empty() || handlers.back().frame != frames.size() || !handlers.back().failed
                                 ? nullptr
                                 : &handlers.back();
    if (!handler) throw Error("'Resume' has no error to go on from");
    // Taking the instruction out makes each error good for one "Resume": a second one raises the
    // error above unless another failure came between.
    const Instruction* const failed = std::exchange(handler->failed, nullptr);
    handler->active = false;
    // The register is emptied as well, so it doesn't hold on to the list of saved registers.
    const Slot kept = std::exchange(base[handler->variable + 1], Slot{});
    // An Off entry was there only to carry the pending error, and that is now used up.
    if (handler->kind == Handler::Off) handlers.pop_back();
    // With 2 the code simply goes on behind this instruction, and the saved registers are not put
    // back.
    if (at.b == 2) return &at + 1;
    const Function& function = *frames.back().function;
    const std::vector<Slot>& slots = static_cast<const Items*>(kept.o)->slots;
    // Recover saved from handler.variable + 2, so at.a has to name that same register, or the
    // values land in the wrong places.
    std::copy(slots.begin(), slots.end(), base + at.a + 2);
    const auto [from, to] = StatementAt(function, failed);
    // If instruction 12 failed in a statement from 10 to 15, b = 0 runs it again from 10 and b = 1
    // goes on at 15.
    return function.code.data() + (at.b ? to : from);
}

// ---- Members and elements

// "a.b" and "a.b(1)": at args[0] stands the object, then come the values. Stores: "a.b(1) = 2", with the new value
// last. Without a name: the object itself is called, or has the elements.
void Machine::CallMember(Slot* args, size_t count, Slot name, bool stores) {
    const Slot self = args[0];
    const bool callable = As<Closure>(self);
    if (callable && (!name.o || View(name) == "invoke")) return CallAny(self, args, count);
    if (!name.o) {
        // Each index applies to the result of the one before, so x(1, 2) takes element 1 of x and
        // then element 2 of that. The result ends up in args[0], as for every read here.
        for (size_t i = 1; i <= count; i++) args[0] = GetElement(args[0], args[i]);
        return;
    }
    const auto shown = [&] { return "'" + std::string(View(name)) + "'"; };
    if (Tag(self) == TagNone) throw Error(Cause::Nil, "There is no object to ask for " + shown() + ": it needs 'New'");
    bool calls = false, known = true;
    if (Tag(self) == TagHost) {
        const auto& members = objects.ClassOf(HostOf(self))->members;
        const auto found = members.find(std::string(View(name)));
        // A name the host class doesn't list still counts as known, so it goes to GetAny below and
        // not to the Basic methods.
        calls = found != members.end() && found->second.method;
    } else if (auto* const items = As<Items>(self); items && items->type->kind == Kind::Class) {
        const ClassDetails* const details = items->type->details;
        if (!details) throw Error("This object has been freed already");
        const auto member = details->members.find(View(name));
        known = member != details->members.end();
        calls = known && member->second.kind == ClassDetails::Member::Method;
        // A property with indexes takes all values in one call. The loop further down would read
        // it first and index the result.
        if (known && member->second.indexes) {
            args[0] = CallIndexed(*items, member->second, args, count, stores);
            return;
        }
    } else if (auto* const map = As<Map>(self)) {
        const Text* const own = NameIn(map, static_cast<const Text*>(name.o));
        known = own;
        // From here on the map's own spelling is used, because GetAny and CallMethod get this name
        // for their lookup.
        if (own) name.o = const_cast<Text*>(own);
        calls = known && As<Closure>(GetAny(self, name));
    } else if (!items || items->type->kind != Kind::Record) {
        if (stores && count == 2 && View(name) == "item") return SetElement(self, args[1], args[2]);
        known = false;
    }
    if (!known) {
        // Built-in methods such as "Length" come last, so a member of the object with the same
        // name goes first. They can't be stored to.
        Call call{args, heap, objects, *this};
        if (stores || !CallBasicMethod(call, count, View(name))) throw Error("There is no " + shown() + " here");
        return;
    }
    if (calls && !stores) return CallMethod(args, count, name);
    Slot value = GetAny(self, name);
    // A store leaves the last two values for SetElement. In a.b(1, 2) = 9 count is 3, so only
    // index 1 is read here, and then element 2 of that is set to 9. A store needs count to be at
    // least 2, or the object would be taken for the index.
    for (size_t i = 1; i + stores * 2 <= count; i++) value = GetElement(value, args[i]);
    if (stores)
        SetElement(value, args[count - 1], args[count]);
    else
        args[0] = value;
}

// A property with indexes; the object makes room at args[0].
Slot Machine::CallIndexed(Items& object, const ClassDetails::Member& property, Slot* args, size_t count, bool stores) {
    const ClassDetails::Member* const accessor = stores ? property.write : property.read;
    if (!accessor) throw Error(stores ? "This property can't be changed" : "This property can't be read");
    const Function* method = accessor->method;
    // A slot of 0 or more is looked up in the table of the object's actual type, so a derived
    // class's version of the accessor runs.
    if (method->slot >= 0) method = object.type->details->table[size_t(method->slot)];
    // The parameters include the object itself, hence the + 1. For a store, the new value counts
    // too.
    if (count + 1 != method->params.size()) throw Error("This property needs another number of indexes");
    std::vector<Slot> values(args, args + count + 1);
    values[0].o = &object;
    Convert(*method, values.data(), count + 1, 1);
    return ToAny(CallNested(*method, values.data(), count + 1), method->result);
}

namespace {
// The property that stands for the object when it is indexed directly, as in x(1), or null if its
// type has none.
const ClassDetails::Member* Indexed(const Items* items) {
    return items && items->type->details ? items->type->details->indexed : nullptr;
}
}  // namespace

Slot Machine::GetElement(Slot object, Slot index) {
    // Calls and indexes look the same in Basic, so a closure is called with the index as its
    // argument.
    if (As<Closure>(object)) return CallBack(object, &index, 1);
    // Dictionaries and Collections come before the array code: a missing key yields Empty here,
    // while a bad Collection index raises.
    if (const Slot* const element = ElementInBasic(object, index)) return *element;
    auto* const items = As<Items>(object);
    if (const auto* const property = Indexed(items)) {
        Slot args[] = {object, index};
        return CallIndexed(*items, *property, args, 1, false);
    }
    if (!IsObject(object) && Tag(object) != TagHost) throw Error("This is no array");
    if (!items || !items->type->element) return GetAnyItem(object, index);
    // In the default rounding mode halves go to the even neighbour: 2.5 becomes 2 and 3.5 becomes
    // 4. SetElement must round in the same way, as it relies on the range check made here.
    const int64_t at = ToInteger(std::nearbyint(ToNumber(index))), count = int64_t(items->slots.size());
    if (at < items->low || at - items->low >= count)
        throw Error(Cause::Range, "The index " + std::to_string(at) + " is outside the array, which " +
                                      (count ? "goes from " + std::to_string(items->low) + " to " +
                                                   std::to_string(items->low + count - 1)
                                             : "is empty"));
    return ToAny(items->slots[size_t(at - items->low)], items->type->element);
}

void Machine::SetElement(Slot object, Slot index, Slot value) {
    auto* const items = As<Items>(object);
    if (const auto* const property = Indexed(items)) {
        Slot args[] = {object, index, value};
        CallIndexed(*items, *property, args, 2, true);
        return;
    }
    // A dictionary takes a new key, so it has to be handled before the check that the element
    // exists.
    if (StoreInDictionary(heap, object, index, value)) return;
    if (!IsObject(object) && Tag(object) != TagHost) throw Error("This is no array");
    if (!items || !items->type->element) return SetAnyItem(object, index, value);
    GetElement(object, index);  // must exist
    const int64_t at = ToInteger(std::nearbyint(ToNumber(index))) - items->low;
    items->slots[size_t(at)] = heap.Copy(CheckedFromAny(value, items->type->element), items->type->element);
}

}  // namespace script
