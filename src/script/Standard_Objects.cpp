// JavaScript's Object, and what functions, errors and iterators can do.
#include <algorithm>

#include "script/Standard.h"

namespace script {
namespace {

using std::string;

// Makes a property name of a value. The result's o is a Text, so callers may cast it to Text
// without a test. A value that isn't a text gets a new one from TextOf.
Slot Name(const Task& work, Slot value) {
    return IsText(value) ? Slot{.o = ObjectOf(value)} : work.heap.NewText(work.machine.TextOf(value));
}
// Gives null for whatever isn't an object, so callers have to test the result. Only Needed sets
// make, because its callers go on to write; those that just look keep the default.
Map* Own(const Task& work, Slot object, bool make = false) {
    return IsObject(object) ? work.machine.Properties(ObjectOf(object), make) : nullptr;
}
Map& Needed(const Task& work, Slot object) {
    Map* const own = Own(work, object, true);
    if (!own) throw Error("An object is expected here");
    return *own;
}

// The names of what an object has itself, as texts.
Items* OwnNames(const Task& work, Slot object, bool hidden = false) {
    // Undefined carries TagNone too, so it is refused like null. Assign tests for this tag itself
    // in order to skip such sources instead of failing here.
    if (Tag(object) == TagNone) throw Error("An object is expected here, not nothing (null)");
    Items* const names = work.NewArray();
    const auto* const items = As<Items>(object);
    // An array's type has an element, and its names are its indexes: [7, 8] gives "0" and "1".
    // Items without one are a record, which gives the names of its fields. Properties from the Map
    // come after these.
    if (items && items->type->element) {
        for (size_t i = 0; i < items->slots.size(); i++) work.Add(names, work.NewText(std::to_string(i)));
    } else if (items) {
        for (const Type::Field& field : items->type->fields) work.Add(names, work.NewText(field.name));
    } else if (IsText(object)) {
        for (size_t i = 0; i < Letters({.o = ObjectOf(object)}); i++) work.Add(names, work.NewText(std::to_string(i)));
    }
    // Names that begin with the character 1 are left out even when hidden ones are asked for. The
    // test for an empty name comes first because such a name has no first character to read.
    if (const Map* const own = Own(work, object))
        for (const Map::Entry* const entry : own->Listed(hidden))
            if (entry->Name().empty() || entry->Name()[0] != '\1') work.Add(names, AnyObject(entry->name));
    return names;
}

Slot Keys(Task& work) {
    return AnyObject(OwnNames(work, work.Arg(0)));
}
Slot AllNames(Task& work) {
    return AnyObject(OwnNames(work, work.Arg(0), true));
}
template <bool Pairs>
Slot Values(Task& work) {
    // The list starts as the names, and each slot is then overwritten with its result: {a: 1}
    // gives ["a"], then [["a", 1]] with Pairs or [1] without. The names are collected before a
    // getter runs, so a property that a getter adds isn't visited.
    Items* const list = OwnNames(work, work.Arg(0));
    const Held keep(list);  // getters may run
    for (Slot& slot : list->slots) {
        const Slot value = work.machine.GetAnyItem(work.Arg(0), slot);
        slot = Pairs ? work.Pair(slot, value) : value;
    }
    return AnyObject(list);
}
// Goes through the sources from left to right, so a later source is written over an earlier one.
// Values are read and written through the machine rather than copied between Maps, which makes
// arrays, records and texts usable as sources too.
Slot Assign(Task& work) {
    for (size_t i = 1; i < work.count; i++) {
        if (Tag(work.Arg(i)) == TagNone) continue;
        Items* const names = OwnNames(work, work.Arg(i));
        const Held keep(names);
        for (const Slot name : names->slots)
            work.machine.SetAnyItem(work.Arg(0), name, work.machine.GetAnyItem(work.Arg(i), name));
    }
    return work.Arg(0);
}
Slot FromEntries(Task& work) {
    const auto* const list = static_cast<Items*>(work.machine.List(work.Arg(0), false).o);
    Map* const map = work.heap.NewMap();
    const Held keep(map), keepList(const_cast<Items*>(list));
    for (const Slot slot : list->slots) {
        // A pair has to be an array of the general type with at least a name in it. [["a"]] is
        // accepted and gives "a" the value undefined; [[]] and ["a"] are refused.
        const auto* const pair = As<Items>(slot);
        if (!pair || pair->type != &AnyArrayType || pair->slots.empty())
            throw Error("'fromEntries' needs pairs: [[name, value], ...]");
        map->Put(work.heap, Name(work, pair->slots[0]), pair->slots.size() > 1 ? pair->slots[1] : Undefined);
    }
    return AnyObject(map);
}
// Asks the function in the second argument for the group of each item, passing the item and its
// index. With a function that returns "odd" or "even", [1, 2, 3] becomes {odd: [1, 3], even: [2]}.
Slot GroupBy(Task& work) {
    Map* const groups = work.heap.NewMap();
    const Held keep(groups);
    auto* const list = static_cast<Items*>(work.machine.List(work.Arg(0), false).o);
    const Held keepList(list);
    for (size_t i = 0; i < list->slots.size(); i++) {
        const Slot name = Name(work, work.Ask(work.Arg(1), {list->slots[i], RealSlot(double(i))}));
        const auto* const key = static_cast<const Text*>(name.o);
        // The first item of a group creates its array, so groups stand in the order in which they
        // were first met and no group is empty.
        if (!groups->Find(key)) groups->Put(work.heap, name, AnyObject(work.NewArray()));
        work.Add(As<Items>(groups->Find(key)->value), list->slots[i]);
    }
    return AnyObject(groups);
}

// ---- Objects that don't change

template <bool Fixed>
Slot Close(Task& work) {
    // Acts on Maps only; another value is returned as it came. With Fixed every listed entry is
    // marked as well, hidden ones included, and Define then refuses to change it. Listed hands out
    // const entries, hence the cast.
    if (Map* const map = As<Map>(work.Arg(0))) {
        map->closed = true;
        for (const Map::Entry* const entry : map->Listed(true))
            if (Fixed) const_cast<Map::Entry*>(entry)->flags |= Map::Fixed;
    }
    return work.Arg(0);
}
// What can't be a Map's holder of properties, such as a number or a text, counts as closed, while
// an array or another object that isn't a Map counts as open. A closed Map without entries is also
// fixed, since all_of is true for an empty list.
template <bool Fixed>
Slot IsClosed(Task& work) {
    const auto* const map = As<Map>(work.Arg(0));
    if (!map) return AnyBool(!IsObject(work.Arg(0)) || IsText(work.Arg(0)));
    const std::vector<const Map::Entry*> all = map->Listed(true);
    return AnyBool(map->closed && (!Fixed || std::all_of(all.begin(), all.end(),
                                                         [](auto* entry) { return entry->flags & Map::Fixed; })));
}
// The lowest bit of a Bool slot is its truth, so this is the opposite of IsClosed<false>.
Slot IsOpen(Task& work) {
    return AnyBool(!(IsClosed<false>(work).bits & 1));
}

// ---- Properties and prototypes

void Define(const Task& work, Slot object, Slot name, Slot description) {
    // The description is read before anything is stored, and an entry that is already Fixed stops
    // the call before its value is replaced.
    Map& own = Needed(work, object);
    const Slot text = Name(work, name), get = work.Get(description, "get"), set = work.Get(description, "set");
    const Map::Entry* const old = own.Find(static_cast<const Text*>(text.o));
    if (old && old->flags & Map::Fixed) throw Error("'" + string(View(text)) + "' can't be changed");
    // An attribute that is left out counts as false. So {value: 1} makes an entry that is both
    // Hidden and Fixed, and {value: 1, writable: true, enumerable: true} one with no flags.
    uint8_t flags = Truth(work.Get(description, "enumerable")) ? 0 : Map::Hidden;
    Slot value = work.Get(description, "value");
    // One of the two is enough to make an accessor. The entry then holds the pair [get, set], with
    // undefined for a missing half, and a "value" or "writable" in the description has no effect.
    if (get.bits != Undefined.bits || set.bits != Undefined.bits) {
        value = work.Pair(get, set);
        flags |= Map::Accessor;
    } else if (!Truth(work.Get(description, "writable"))) {
        flags |= Map::Fixed;
    }
    own.Put(work.heap, text, value, flags);
}
Slot DefineProperty(Task& work) {
    Define(work, work.Arg(0), work.Arg(1), work.Arg(2));
    return work.Arg(0);
}
// Uses the names that Keys would list, so hidden descriptions are passed over. They are applied
// one by one: if one fails, those before it stay defined.
void DefineAll(const Task& work, Slot object, Slot descriptions) {
    Items* const names = OwnNames(work, descriptions);
    const Held keep(names);
    for (const Slot name : names->slots) Define(work, object, name, work.machine.GetAnyItem(descriptions, name));
}
Slot DefineProperties(Task& work) {
    DefineAll(work, work.Arg(0), work.Arg(1));
    return work.Arg(0);
}
// The reverse of Define: turns an entry's flags back into a description. It looks only at entries
// of the property Map and returns undefined if there is none.
Slot Description(Task& work) {
    const Map* const own = Own(work, work.Arg(0));
    const Slot name = Name(work, work.Arg(1));
    const Map::Entry* const entry = own ? const_cast<Map*>(own)->Find(static_cast<const Text*>(name.o)) : nullptr;
    if (!entry) return Undefined;
    Map* const map = work.heap.NewMap();
    const bool accessor = entry->flags & Map::Accessor;
    const auto put = [&](const char* key, Slot value) { map->Put(work.heap, key, value); };
    if (accessor) {
        // The order within the pair is the one that Define stores: the getter first, then the
        // setter.
        put("get", As<Items>(entry->value)->slots[0]);
        put("set", As<Items>(entry->value)->slots[1]);
    } else {
        put("value", entry->value);
        put("writable", AnyBool(!(entry->flags & Map::Fixed)));
    }
    put("enumerable", AnyBool(!(entry->flags & Map::Hidden)));
    // One flag, Fixed, answers for both "writable" and "configurable", so the two can't differ for
    // a plain value.
    put("configurable", AnyBool(!(entry->flags & Map::Fixed)));
    return AnyObject(map);
}
Slot GetPrototype(Task& work) {
    const Map* const prototype = work.machine.PrototypeOf(work.Arg(0));
    return prototype ? AnyObject(prototype) : Null;
}
// As<Map> gives null for whatever isn't a Map, so null and, say, a number are handed on alike.
Slot SetPrototype(Task& work) {
    if (!Needed(work, work.Arg(0)).SetPrototype(As<Map>(work.Arg(1))))
        throw Error("An object can't be its own prototype");
    return work.Arg(0);
}
Slot Create(Task& work) {
    Map* const map = work.heap.NewMap();
    work.args[0] = AnyObject(map);
    map->SetPrototype(As<Map>(work.Arg(0)));
    if (work.Has(1)) DefineAll(work, work.args[0], work.Arg(1));
    return work.args[0];
}
// Tells 0 from -0, which SameValue alone isn't relied on to do: for two zeros the signs have to
// agree as well. The sign is looked at only if a is a zero.
Slot Is(Task& work) {
    const Slot a = work.Arg(0), b = work.Arg(1);
    return AnyBool(SameValue(a, b) && (!IsNumber(a) || a.d != 0 || std::signbit(a.d) == std::signbit(b.d)));
}

// OwnNames is called first for each kind of object, as it also refuses null and undefined.
bool HasItself(const Task& work, Slot object, Slot name) {
    const Items* const names = OwnNames(work, object, true);
    const Slot text = AnyObject(Name(work, name).o);
    // Letters, items and fields aren't entries of a Map, so they are looked for among the names:
    // [5, 6] has "1" but not "2". Other objects are asked directly through Find.
    if (IsText(object) || As<Items>(object))
        return std::any_of(names->slots.begin(), names->slots.end(),
                           [&](Slot one) { return EqualAny(one, text, true); });
    Map* const own = Own(work, object);
    return own && own->Find(static_cast<const Text*>(ObjectOf(text)));
}
Slot HasOwn(Task& work) {
    return AnyBool(HasItself(work, work.Arg(0), work.Arg(1)));
}
Slot HasOwnProperty(Task& work) {
    return AnyBool(HasItself(work, work.This(), work.Arg(0)));
}
// Starts at the argument's prototype and not at the argument, so an object isn't reported as its
// own prototype. Whatever isn't an object has none and gives false.
Slot IsPrototypeOf(Task& work) {
    const Map* map = IsObject(work.Arg(0)) ? work.machine.PrototypeOf(work.Arg(0)) : nullptr;
    while (map && AnyObject(map).bits != work.This().bits) map = map->prototype;
    return AnyBool(map);
}
// Hidden properties aren't among these names, which is the difference from HasItself.
Slot IsListed(Task& work) {
    const Items* const names = OwnNames(work, work.This());
    const Slot text = AnyObject(Name(work, work.Arg(0)).o);
    return AnyBool(
        std::any_of(names->slots.begin(), names->slots.end(), [&](Slot one) { return EqualAny(one, text, true); }));
}
// "[object Array]": how scripts ask what something is.
Slot KindText(Task& work) {
    // The tests run one after the other and a later match replaces an earlier one, so their order
    // counts. A record matches none of them and stays "Object".
    const Slot self = work.This();
    const char* name = "Object";
    if (IsNumber(self)) name = "Number";
    if (Tag(self) == TagBool) name = "Boolean";
    if (Tag(self) == TagNone) name = self.bits == Null.bits ? "Null" : "Undefined";
    if (IsText(self)) name = "String";
    if (As<Closure>(self)) name = "Function";
    if (As<Moment>(self)) name = "Date";
    if (As<Expression>(self)) name = "RegExp";
    if (const auto* const collection = As<Collection>(self)) name = collection->pairs ? "Map" : "Set";
    if (const auto* const items = As<Items>(self); items && items->type->element)
        name = IsTyped(items->type) ? items->type->name.c_str() : "Array";
    if (As<Map>(self) && As<Map>(self)->Look(static_cast<const Text*>(work.heap.Name("message").o))) name = "Error";
    return work.NewText("[object " + string(name) + "]");
}
Slot Itself(Task& work) {
    return work.This();
}

constexpr Method OfObjects[] = {{"hasOwnProperty", HasOwnProperty}, {"isPrototypeOf", IsPrototypeOf},
                                {"propertyIsEnumerable", IsListed}, {"toString", KindText},
                                {"toLocaleString", KindText},       {"valueOf", Itself}};
constexpr Method OfClass[] = {{"assign", Assign},
                              {"create", Create},
                              {"defineProperties", DefineProperties},
                              {"defineProperty", DefineProperty},
                              {"entries", Values<true>},
                              {"freeze", Close<true>},
                              {"fromEntries", FromEntries},
                              {"getOwnPropertyDescriptor", Description},
                              {"getOwnPropertyNames", AllNames},
                              {"getPrototypeOf", GetPrototype},
                              {"groupBy", GroupBy},
                              {"hasOwn", HasOwn},
                              {"is", Is},
                              {"isExtensible", IsOpen},
                              {"isFrozen", IsClosed<true>},
                              {"isSealed", IsClosed<false>},
                              {"keys", Keys},
                              {"preventExtensions", Close<false>},
                              {"seal", Close<false>},
                              {"setPrototypeOf", SetPrototype},
                              {"values", Values<false>}};

// ---- Others

Slot ErrorText(Task& work) {
    // A property that is undefined is replaced by the default, while one that is an empty text
    // stays empty.
    const auto part = [&](const char* name, const char* missing) {
        const Slot value = work.Get(work.This(), name);
        return value.bits == Undefined.bits ? missing : work.machine.TextOf(value);
    };
    const string name = part("name", "Error"), message = part("message", "");
    // The colon stands only between two texts that aren't empty: "TypeError" and "bad" give
    // "TypeError: bad", but "TypeError" alone stays as it is.
    return work.NewText(name.empty() || message.empty() ? name + message : name + ": " + message);
}
constexpr Method OfErrors[] = {{"toString", ErrorText}};

Slot BooleanText(Task& work) {
    return work.NewText(Truth(work.This()) ? "true" : "false");
}
constexpr Method OfBooleans[] = {{"toString", BooleanText}, {"valueOf", Itself}};

const Function& FunctionOf(const Task& work) {
    const auto* const closure = As<Closure>(work.This());
    if (!closure) throw Error("This method needs a function");
    return *closure->function;
}
Slot FunctionName(Task& work) {
    return work.NewText(FunctionOf(work).entry);
}
// Counts the parameters before the first optional one, without a rest parameter: (a, b = 1, c)
// gives 1 and (a, ...more) gives 1.
Slot FunctionLength(Task& work) {
    const Function& function = FunctionOf(work);
    size_t needed = 0;
    while (needed + function.rest < function.params.size() && !function.params[needed].optional) needed++;
    return RealSlot(double(needed));
}
Slot FunctionText(Task& work) {
    return work.NewText("function " + FunctionOf(work).entry + "() { ... }");
}
constexpr Method OfFunctions[] = {
    {"get length", FunctionLength}, {"get name", FunctionName}, {"toString", FunctionText}};

// An iterator is an array of what is still to come, and each call takes one item off its front.
// [1, 2] gives 1, then 2, then done with undefined, however often it is called after that.
Slot Next(Task& work) {
    auto* const self = As<Items>(work.This());
    if (!self || self->type != &AnyArrayType) throw Error("This method needs something to go through");
    Map* const result = work.heap.NewMap();
    const bool done = self->slots.empty();
    result->Put(work.heap, "value", done ? Undefined : self->slots.front());
    result->Put(work.heap, "done", AnyBool(done));
    // The item has to be read before this, as erasing moves the others forward. That makes a step
    // take time in proportion to what is left.
    if (!done) self->slots.erase(self->slots.begin());
    return AnyObject(result);
}
// "toArray" returns the iterator's own array, so it holds only the items that "next" hasn't taken
// yet.
constexpr Method OfIterators[] = {{"next", Next}, {"toArray", Itself}};

}  // namespace

// With constinit the tables have to be complete at compile time, so they are ready before
// constructors of static objects run.
constinit const Methods ObjectMethods = OfObjects, ObjectStatics = OfClass, ErrorMethods = OfErrors,
                        BooleanMethods = OfBooleans, FunctionMethods = OfFunctions, IteratorMethods = OfIterators;

// Only null and undefined give a new object. A number or a text is returned as it is, without an
// object around it.
Slot NewObjectOf(Task& work) {
    return Tag(work.Arg(0)) == TagNone ? AnyObject(work.heap.NewMap()) : work.Arg(0);
}

Slot NewFunctionOf(Task&) {
    throw Error("Functions can't be made from texts");
}

// The new error is held because reading the text and the "cause" can run script code. Both
// properties are Hidden, so Keys doesn't list them.
Slot NewErrorOf(Task& work) {
    Map* const error = work.heap.NewMap();
    const Held keep(error);
    error->prototype = work.machine.Prototype(work.function.standard);
    if (work.Has(0)) error->Put(work.heap, "message", work.NewText(work.Text(0)), Map::Hidden);
    if (IsObject(work.Arg(1)) && !IsText(work.Arg(1)))
        error->Put(work.heap, "cause", work.Get(work.Arg(1), "cause"), Map::Hidden);
    return AnyObject(error);
}

}  // namespace script
