// Members, elements and methods of values that say themselves what they are.
#include <cmath>

#include "script/machine/Objects.h"

namespace script {
namespace {

// "12" as the name of an element; "", "1e3" and "012" are only names.
bool IsPosition(Slot any) {
    if (!IsText(any)) return false;
    const std::string_view text = View({.o = ObjectOf(any)});
    // A position has just one spelling, so "0" passes but a longer text with a leading zero
    // doesn't. The length is not limited here: callers compare the number with the size of the
    // array.
    return !text.empty() && (text[0] != '0' || text.size() == 1) &&
           text.find_first_not_of("0123456789") == std::string_view::npos;
}

}  // namespace

void Machine::CallHostMethod(Slot* args, size_t count, std::string_view name) {
    const HostClass* const type = objects.ClassOf(HostOf(args[0]));
    const auto found = type->members.find(Lower(name));
    if (found == type->members.end() || !found->second.method)
        throw Error(Cause::Nil, "'" + type->name + "' has no method '" + std::string(name) + "'");
    const Function& method = *found->second.method;
    // Native routines want the plain number of the object, not a value of the type Any. The result
    // takes the same slot and is turned back at the end.
    args[0].i = HostOf(args[0]);
    // Slot 0 holds the object: with 2 arguments, 3 slots are given and conversion starts at slot
    // 1.
    Convert(method, args, count + 1, 1);
    // A method that frees is left out, since CallNative looks up its object itself and passes over
    // one that is missing.
    if (!method.frees) objects.Get(args[0].i);
    CallNative(method, args);
    args[0] = ToAny(args[0], method.result);
}

std::string Machine::AboutThis() const {
    const Frame& frame = frames.back();
    const Function& function = *frame.function;
    if (!function.isJavaScript || !function.extras) return {};
    // "this" is the first of the extras: with 2 parameters and 1 captured value it is in register
    // 3.
    const Slot self = frame.base[function.params.size() + function.captured.size()];
    if (self.bits != Undefined.bits) return {};
    return "; 'this' is nothing: the function was called without 'new' or an object";
}

Slot Machine::GetAny(Slot object, Slot name, Slot self) {
    // The kinds are tried from the most particular to the most general. Host objects, classes and
    // records end the search themselves; only other values go on to properties and prototypes.
    if (Tag(object) == TagNone)
        throw Error(Cause::Nil, "'" + std::string(View(name)) + "' is asked of nothing (null)" + AboutThis());
    const auto lower = [&] { return Lower(View(name)); };
    if (Tag(object) == TagHost) {
        const int64_t id = HostOf(object);
        const HostClass* const type = objects.ClassOf(id);
        objects.Get(id);
        const auto found = type->members.find(lower());
        if (found == type->members.end() || !found->second.get)
            throw Error("'" + type->name + "' has no property '" + std::string(View(name)) + "'");
        // The first slots behind the registers of the running function, so none of its variables
        // is overwritten.
        Slot* const args = frames.back().base + frames.back().function->registers;
        args[0].i = id;
        CallNative(*found->second.get, args);
        return ToAny(args[0], found->second.type);
    }
    const auto* const text = static_cast<const Text*>(name.o);
    auto* const items = As<Items>(object);
    if (items && items->type->kind == Kind::Class) return GetMember(*items, View(name));
    if (items && items->type->kind == Kind::Record) {
        // Fields are compared in lower case, so the script may write them as it likes. An unknown
        // field gives undefined, while an unknown property of a host object is an error.
        const std::string field = lower();
        for (size_t i = 0; i < items->slots.size(); i++)
            if (items->type->fields[i].name == field) return ToAny(items->slots[i], items->type->fields[i].type);
        return Undefined;
    }
    // Counted at each request. A text counts letters, not bytes; objects of other kinds go on and
    // may have a property of this name.
    if (IsObject(object) && View(name) == "length") {
        if (items) return RealSlot(double(items->slots.size()));
        if (IsText(object)) return RealSlot(double(Letters({.o = ObjectOf(object)})));
    }
    if (const auto* const closure = As<Closure>(object)) {
        if (View(name) == "name") return AnyObject(heap.NewText(closure->function->entry).o);
        if (View(name) == "length") return RealSlot(closure->function->Needed());
    }
    // Properties are made only when "prototype" is asked for, as that one must exist from the
    // first request on. Asking for other names doesn't burden an object with an empty map.
    Map* const own = IsObject(object) ? Properties(ObjectOf(object), View(name) == "prototype") : nullptr;
    if (own)
        if (const Map::Entry* const entry = own->Look(text)) return Value(*entry, self);
    // Reached by values without properties of their own too, such as numbers. The getter still
    // gets "self", not the prototype that it was found in.
    if (Map* const behind = PrototypeOf(object); behind && behind != own)
        if (const Map::Entry* const entry = behind->Look(text)) return Value(*entry, self);
    // Other languages don't tell upper from lower case, so a second try in lower case lets
    // "Message" find "message". The exact name has gone first.
    if (As<Map>(object) && !frames.back().function->isJavaScript)  // E.Message
        if (const Map::Entry* const entry = own->Find(lower())) return Value(*entry, object);
    return Undefined;
}

void Machine::SetAny(Slot object, Slot name, Slot value, Slot self) {
    const auto shown = [&] { return "'" + std::string(View(name)) + "'"; };
    if (Tag(object) == TagNone) throw Error(Cause::Nil, shown() + " of nothing (null) is set" + AboutThis());
    // Names in a map keep their case; those of host objects, records and arrays are compared in
    // lower case.
    const std::string lower = As<Map>(object) ? "" : Lower(View(name));
    if (Tag(object) == TagHost) {
        const int64_t id = HostOf(object);
        const HostClass* const type = objects.ClassOf(id);
        objects.Get(id);
        const auto found = type->members.find(lower);
        if (found == type->members.end() || !found->second.set)
            throw Error("'" + type->name + "' has no property " + shown() + " that can be changed");
        Slot* const args = frames.back().base + frames.back().function->registers;
        args[0].i = id;
        args[1] = CheckedFromAny(value, found->second.type);
        return CallNative(*found->second.set, args);
    }
    auto* const items = As<Items>(object);
    if (items && items->type->kind == Kind::Class) return SetMember(*items, View(name), value);
    if (items && items->type->kind == Kind::Record) {
        for (size_t i = 0; i < items->slots.size(); i++)
            if (const Type::Field& field = items->type->fields[i]; field.name == lower) {
                items->slots[i] = heap.Copy(CheckedFromAny(value, field.type), field.type);
                return;
            }
        throw Error(shown() + " can't be set here");
    }
    if (items && lower == "length" && items->type->kind == Kind::Array) {
        const double wanted = ToNumber(value);
        // Written as a negation so that NaN is refused as well.
        if (!(wanted >= 0 && wanted < 1e9) || IsTyped(items->type)) throw Error("An array can't have this length");
        if (items->frozen) return;
        const size_t length = size_t(wanted), old = items->slots.size();
        // The heap hears of the growth before it happens: from 3 to 10 elements, that is the size
        // of 7 slots. Shrinking isn't reported here.
        if (length > old) heap.Grow(items, (length - old) * sizeof(Slot));
        items->slots.resize(length, items->type->element->kind == Kind::Any ? Undefined : Slot{});
        return;
    }
    Map* const map = IsObject(object) ? Properties(ObjectOf(object)) : nullptr;
    if (!map) throw Error(shown() + " can't be set here");
    const auto* const text = static_cast<const Text*>(name.o);
    const Map::Entry* old = map->Look(text);
    // Look may find an entry of a prototype, Find only one of the map itself. If "x" comes from
    // the prototype, the two differ, and the new value becomes an entry of the object while the
    // prototype keeps its own.
    const bool own = old && (!map->prototype || map->Find(text) == old);
    if (Map* const behind = old ? nullptr : PrototypeOf(object)) old = behind->Look(text);
    if (old && old->flags & Map::Accessor) {
        // An accessor holds a pair, with the setter second. An inherited setter runs as well, for
        // "self".
        const Slot set = As<Items>(old->value)->slots[1];
        if (set.bits == Undefined.bits) throw Error(shown() + " can only be read");
        CallBack(set, &value, 1, self);
        return;
    }
    // The lookup began at another object than the one to be changed. It starts again with "self"
    // in both roles, so this happens once at most.
    if (self.bits != object.bits) return SetAny(self, name, value);
    if (old && old->flags & Map::Fixed) return;  // as JavaScript does it
    // A closed map takes no new names, but those it has can still change.
    if (own)
        const_cast<Map::Entry*>(old)->value = value;
    else if (!map->closed)
        map->Put(heap, name, value);
}

Slot Machine::GetAnyItem(Slot object, Slot index) {
    if (Tag(object) == TagNone) throw Error(Cause::Nil, "An element is asked of nothing (null)");
    if (!IsObject(object)) return Undefined;
    // Other objects serve as an index by their text, which may then be a position such as "12".
    if (IsObject(index) && !IsText(index)) index = AnyObject(heap.NewText(TextOf(index)).o);
    Object* const o = ObjectOf(object);
    auto* const items = As<Items>(o);
    // Bools are positions except in JavaScript, where they go on as names. So does a text that is
    // no position, such as "length".
    if (items && items->type->element &&
        (IsNumber(index) || (Tag(index) == TagBool && !frames.back().function->isJavaScript) || IsPosition(index))) {
        // Counted from the lowest index: in an array that begins at 5, index 7 is element 2. The
        // comparison comes before the cast, and NaN fails it; 1.5 is within the bounds but no
        // element.
        const double at = ToNumber(index) - double(items->low);
        if (!(at >= 0 && at < double(items->slots.size())) || at != std::floor(at)) return Undefined;
        return ToAny(items->slots[size_t(at)], items->type->element);
    }
    // A text may be a null pointer here, so that counts as one as well.
    if (IsNumber(index) && (!o || As<Text>(o))) {
        if (!(index.d >= 0 && index.d < double(Letters({.o = o})))) return Undefined;
        return AnyObject(heap.NewText(LetterAt({.o = o}, int64_t(index.d))).o);
    }
    return GetAny(object, NameOf(index));
}

void Machine::SetAnyItem(Slot object, Slot index, Slot value) {
    if (Tag(object) == TagNone) throw Error(Cause::Nil, "An element of nothing (null) is set");
    if (IsObject(index) && !IsText(index)) index = AnyObject(heap.NewText(TextOf(index)).o);
    auto* const items = As<Items>(object);
    if (!items || !items->type->element || (IsText(index) && !IsPosition(index)))
        return SetAny(object, NameOf(index), value);
    const double at = ToNumber(index) - double(items->low);
    if (items->frozen) return;   // as JavaScript does it
    if (IsTyped(items->type)) {  // passes over what is outside
        // The value is fitted to the element type without CheckedFromAny, so no error comes from
        // an index outside.
        if (at >= 0 && at < double(items->slots.size())) items->slots[size_t(at)] = Fitting(items->type, value);
        return;
    }
    // The conversion may run a script that shortens the array: it comes first.
    const Type* const type = items->type->element;
    const Slot stored = heap.Copy(CheckedFromAny(value, type), type);
    // Only arrays of Any grow by being written to, up to a hundred million elements. Others keep
    // their size, and an index outside is an error.
    const bool grows = items->type == &AnyArrayType;
    if (!(at >= 0 && at < (grows ? 1e8 : double(items->slots.size()))) || at != std::floor(at))
        throw Error("The index " + ToText(index) + " is outside the array");
    const size_t position = size_t(at);
    if (position >= items->slots.size()) {
        // With 3 elements and position 5, the array grows by 3: positions 3 and 4 become undefined
        // and 5 gets the value.
        heap.Grow(items, (position + 1 - items->slots.size()) * sizeof(Slot));
        items->slots.resize(position + 1, Undefined);
    }
    items->slots[position] = stored;
}

// What "for each" goes through, as an array of its own: the loop may change the list.
Slot Machine::List(Slot object, bool keys) {
    if (!IsObject(object)) throw Error(Cause::Nil, "There is nothing in this to go through");
    // An iterator comes first when values are wanted, and is followed to its end. Keys never ask
    // for one.
    if (const Slot iterator = keys ? Slot{} : IteratorOf(object); iterator.o) return FirstOf(iterator, SIZE_MAX);
    Items* const list = heap.NewItems(&AnyArrayType, 0);
    // Until it is returned, the list is known to this routine alone; without this a cleaning
    // during a getter could take it away.
    const Held keep(list);  // getters may run
    const auto add = [&](Slot value) { heap.Push(list, value); };
    const auto addIndex = [&](size_t i) { add(AnyObject(heap.NewText(std::to_string(i)).o)); };
    Object* const o = ObjectOf(object);
    if (auto* const map = As<Map>(o)) {
        // Keys include those of the prototypes, values only the object's own. An inherited name
        // counts only if Look finds that same entry, so a name hidden by a nearer one isn't listed
        // twice.
        for (Map* owner = map; owner; owner = keys ? owner->prototype : nullptr)
            for (const Map::Entry* const entry : owner->Listed())
                if ((owner == map || map->Look(entry->name) == entry) && !entry->Name().starts_with('\1'))
                    add(AnyObject(entry->name));
        // The names were gathered first and are now replaced by their values. A getter may change
        // the map, which would upset a walk through its entries.
        for (size_t i = 0; !keys && i < list->slots.size(); i++)
            list->slots[i] = GetAny(object, {.o = ObjectOf(list->slots[i])});
    } else if (const auto* const collection = As<Collection>(o); collection && !keys) {
        for (const Collection::Entry& entry : collection->entries) {
            // Removed entries stay in the collection with this mark and must be passed over.
            if (entry.gone) continue;
            Items* const pair = collection->pairs ? heap.NewItems(&AnyArrayType, 2) : nullptr;
            if (pair) pair->slots = {entry.key, entry.value};
            add(pair ? AnyObject(pair) : entry.key);
        }
    } else if (const auto* const items = As<Items>(o); items && items->type->element) {
        // Gaps have no key, but the values below include them, so that both lists can differ in
        // length.
        for (size_t i = 0; keys && i < items->slots.size(); i++)
            if (!items->IsGap(i)) addIndex(i);
        for (size_t i = 0; !keys && i < items->slots.size(); i++) add(ToAny(items->slots[i], items->type->element));
    } else if (IsText(object)) {
        for (size_t i = 0; keys && i < Letters({.o = o}); i++) addIndex(i);
        for (std::string_view text = keys ? "" : View({.o = o}); !text.empty();) {
            // A letter may take several bytes, so the text is shortened by the size of the letter
            // and not by one.
            const std::string_view letter = LetterRange(text, 0, 1);
            add(AnyObject(heap.NewText(letter).o));
            text.remove_prefix(letter.size());
        }
    } else if (!keys) {
        // Asking for the keys of something without any gives an empty list; asking for its values
        // is an error.
        throw Error(Cause::Nil, "There is nothing in this to go through");
    }
    return {.o = list};
}

}  // namespace script
