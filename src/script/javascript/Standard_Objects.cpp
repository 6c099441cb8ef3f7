// JavaScript's Object, and what functions, errors and iterators can do.
#include <algorithm>
#include <map>

#include "script/javascript/Standard.h"

namespace script {
namespace {

using std::string;

// Gives scripts the built-in functions of objects, and the methods of errors, booleans, functions
// and iterators. Arguments come from the task, and an object's properties are reached through its
// Map of entries. The functions that list or copy properties start from OwnNames, and those that
// define properties go through Define, which turns a description into flag bits on the entry.
// Description, Close and IsClosed read or set the same bits. Lists and maps that must outlast
// getters or callbacks are put in a Held, or in the task's own arguments.
Slot Name(const Task& task, Slot value) {
    return task.machine.NameOf(value);
}
// With make, the machine is asked to create the property map if there is none yet; without it,
// callers must be ready for null. Values that are not objects give null either way.
Map* Own(const Task& task, Slot object, bool make = false) {
    return IsObject(object) ? task.machine.Properties(ObjectOf(object), make) : nullptr;
}
Map& Needed(const Task& task, Slot object) {
    Map* const own = Own(task, object, true);
    if (!own) throw Error(Cause::Conversion, "An object is expected here");
    return *own;
}

// The names of what an object has itself, as texts.
Items* OwnNames(const Task& task, Slot object, bool hidden = false) {
    if (Tag(object) == TagNone) throw Error(Cause::Conversion, "An object is expected here, not nothing (null)");
    Items* const names = task.NewArray();
    const auto* const items = As<Items>(object);
    // An array type has an element type, and its names are its indexes without the gaps: [5, , 7]
    // gives "0" and "2". A type without one is a record, which gives its field names.
    if (items && items->type->element) {
        for (size_t i = 0; i < items->slots.size(); i++)
            if (!items->IsGap(i)) task.Add(names, task.NewText(std::to_string(i)));
    } else if (items) {
        for (const Type::Field& field : items->type->fields) task.Add(names, task.NewText(field.name));
    } else if (IsText(object)) {
        for (size_t i = 0; i < Letters({.o = ObjectOf(object)}); i++) task.Add(names, task.NewText(std::to_string(i)));
    }
    // Properties from the map come after indexes and fields. Names that begin with the byte 1 are
    // left out even when hidden ones are asked for. The test for an empty name comes first, since
    // "" is a valid name and stays listed.
    if (const Map* const own = Own(task, object))
        for (const Map::Entry* const entry : own->Listed(hidden))
            if (entry->Name().empty() || entry->Name()[0] != '\1') task.Add(names, AnyObject(entry->name));
    return names;
}

Slot Keys(Task& task) {
    return AnyObject(OwnNames(task, task.Arg(0)));
}
Slot AllNames(Task& task) {
    return AnyObject(OwnNames(task, task.Arg(0), true));
}
// Serves both Object.values and Object.entries: the list of names is overwritten in place, each
// name by its value or by a pair of both. For {a: 1}, ["a"] turns into [1] or [["a", 1]].
template <bool Pairs>
Slot Values(Task& task) {
    Items* const list = OwnNames(task, task.Arg(0));
    const Held keep(list);  // getters may run
    for (Slot& slot : list->slots) {
        const Slot value = task.machine.GetAnyItem(task.Arg(0), slot);
        slot = Pairs ? task.Pair(slot, value) : value;
    }
    return AnyObject(list);
}
Slot Assign(Task& task) {
    for (size_t i = 1; i < task.count; i++) {
        // OwnNames raises an error for null and undefined, but Object.assign has to pass over such
        // sources.
        if (Tag(task.Arg(i)) == TagNone) continue;
        Items* const names = OwnNames(task, task.Arg(i));
        const Held keep(names);
        for (const Slot name : names->slots)
            task.machine.SetAnyItem(task.Arg(0), name, task.machine.GetAnyItem(task.Arg(i), name));
    }
    return task.Arg(0);
}
Slot FromEntries(Task& task) {
    const auto* const list = static_cast<Items*>(task.machine.List(task.Arg(0), false).o);
    Map* const map = task.heap.NewMap();
    const Held keep(map), keepList(const_cast<Items*>(list));
    for (const Slot slot : list->slots) {
        const auto* const pair = As<Items>(slot);
        // A pair has to be a plain array with at least a name. A missing value becomes undefined,
        // so [["a"]] gives {a: undefined}.
        if (!pair || pair->type != &AnyArrayType || pair->slots.empty())
            throw Error(Cause::Conversion, "'fromEntries' needs pairs: [[name, value], ...]");
        map->Put(task.heap, Name(task, pair->slots[0]), pair->slots.size() > 1 ? pair->slots[1] : Undefined);
    }
    return AnyObject(map);
}
Slot GroupBy(Task& task) {
    Map* const groups = task.heap.NewMap();
    const Held keep(groups);
    auto* const list = static_cast<Items*>(task.machine.List(task.Arg(0), false).o);
    const Held keepList(list);
    // The callback runs script code that could change the list, so the loop goes by index and
    // reads the size anew in each pass.
    for (size_t i = 0; i < list->slots.size(); i++) {
        const Slot name = Name(task, task.Ask(task.Arg(1), {list->slots[i], RealSlot(double(i))}));
        const auto* const key = static_cast<const Text*>(name.o);
        // A group is created when its name first turns up. [1, 2, 3] with x => x % 2 ? "odd" :
        // "even" puts 1 into a new "odd", 2 into a new "even", and 3 into the "odd" that Find
        // returns.
        if (!groups->Find(key)) groups->Put(task.heap, name, AnyObject(task.NewArray()));
        task.Add(As<Items>(groups->Find(key)->value), list->slots[i]);
    }
    return AnyObject(groups);
}

// ---- Objects that don't change

template <bool Fixed>
Slot Close(Task& task) {
    // An array is marked as a whole, and just by freeze: seal and preventExtensions leave it as it
    // is. A map is closed by all three, while freeze also flags each entry as Fixed, hidden ones
    // included.
    if (auto* const items = As<Items>(task.Arg(0)); items && Fixed) items->frozen = true;
    if (Map* const map = As<Map>(task.Arg(0))) {
        map->closed = true;
        for (const Map::Entry* const entry : map->Listed(true))
            if (Fixed) const_cast<Map::Entry*>(entry)->flags |= Map::Fixed;
    }
    return task.Arg(0);
}
// Answers from the marks that Close leaves. Arrays have one mark for both questions, and texts and
// values that are not objects count as closed. A closed map without entries is frozen too, since
// all_of is true for an empty list.
template <bool Fixed>
Slot IsClosed(Task& task) {
    const auto* const map = As<Map>(task.Arg(0));
    if (const auto* const items = As<Items>(task.Arg(0))) return AnyBool(items->frozen);
    if (!map) return AnyBool(!IsObject(task.Arg(0)) || IsText(task.Arg(0)));
    const std::vector<const Map::Entry*> all = map->Listed(true);
    return AnyBool(map->closed && (!Fixed || std::all_of(all.begin(), all.end(),
                                                         [](auto* entry) { return entry->flags & Map::Fixed; })));
}
Slot IsOpen(Task& task) {
    return AnyBool(!(IsClosed<false>(task).bits & 1));
}

// ---- Properties and prototypes

void Define(const Task& task, Slot object, Slot name, Slot description) {
    Map& own = Needed(task, object);
    Items* const parts = task.NewArray();
    const Held keep(parts);  // the description may have getters
    // Collects each value in the held array, so that it stays alive while the next getter runs.
    const auto part = [&](Slot value) {
        task.Add(parts, value);
        return value;
    };
    const Slot text{.o = ObjectOf(part(AnyObject(Name(task, name).o)))};
    const Slot get = part(task.Get(description, "get")), set = part(task.Get(description, "set"));
    const Map::Entry* const old = own.Find(static_cast<const Text*>(text.o));
    if (old && old->flags & Map::Fixed) throw Error(Cause::Conversion, "'" + string(View(text)) + "' can't be changed");
    // Missing keys read as false, so defineProperty(o, "a", {value: 1}) gives an entry that is
    // hidden and Fixed; with writable: true it is hidden but can change.
    uint8_t flags = Truth(task.Get(description, "enumerable")) ? 0 : Map::Hidden;
    Slot value = part(task.Get(description, "value"));
    // One of get and set is enough to make an accessor; the absent one is stored as undefined. The
    // pair keeps the order get, set, which Description relies on, and 'value' and 'writable' have
    // no effect then.
    if (get.bits != Undefined.bits || set.bits != Undefined.bits) {
        value = task.Pair(get, set);
        flags |= Map::Accessor;
    } else if (!Truth(task.Get(description, "writable"))) {
        flags |= Map::Fixed;
    }
    own.Put(task.heap, text, value, flags);
}
Slot DefineProperty(Task& task) {
    Define(task, task.Arg(0), task.Arg(1), task.Arg(2));
    return task.Arg(0);
}
void DefineAll(const Task& task, Slot object, Slot descriptions) {
    Items* const names = OwnNames(task, descriptions);
    const Held keep(names);
    // Properties are defined one at a time, so those before a faulty description stay defined when
    // it raises an error.
    for (const Slot name : names->slots) Define(task, object, name, task.machine.GetAnyItem(descriptions, name));
}
Slot DefineProperties(Task& task) {
    DefineAll(task, task.Arg(0), task.Arg(1));
    return task.Arg(0);
}
Slot Description(Task& task) {
    const Map* const own = Own(task, task.Arg(0));
    const Slot name = Name(task, task.Arg(1));
    const Map::Entry* const entry = own ? const_cast<Map*>(own)->Find(static_cast<const Text*>(name.o)) : nullptr;
    if (!entry) return Undefined;
    Map* const map = task.heap.NewMap();
    const bool accessor = entry->flags & Map::Accessor;
    const auto put = [&](const char* key, Slot value) { map->Put(task.heap, key, value); };
    if (accessor) {
        put("get", As<Items>(entry->value)->slots[0]);
        put("set", As<Items>(entry->value)->slots[1]);
    } else {
        put("value", entry->value);
        // The flags are stored as exceptions, so each answer is a negation. The one Fixed bit
        // stands for both 'writable' and 'configurable', which is why the two can't differ for a
        // value.
        put("writable", AnyBool(!(entry->flags & Map::Fixed)));
    }
    put("enumerable", AnyBool(!(entry->flags & Map::Hidden)));
    put("configurable", AnyBool(!(entry->flags & Map::Fixed)));
    return AnyObject(map);
}
Slot PrototypeIn(const Task& task, Slot object) {
    const Map* const prototype = task.machine.PrototypeOf(object);
    return prototype ? AnyObject(prototype) : Null;
}
Slot SetPrototypeIn(const Task& task, Slot object, Slot prototype) {
    // A prototype that is not a Map, such as null, becomes a null pointer and so leaves the object
    // without one. SetPrototype reports by false that it refused the change.
    if (!Needed(task, object).SetPrototype(As<Map>(prototype))) throw Error("An object can't be its own prototype");
    return object;
}
Slot GetPrototype(Task& task) {
    return PrototypeIn(task, task.Arg(0));
}
Slot SetPrototype(Task& task) {
    return SetPrototypeIn(task, task.Arg(0), task.Arg(1));
}
Slot OwnPrototype(Task& task) {  // "__proto__"
    return PrototypeIn(task, task.This());
}
Slot SetOwnPrototype(Task& task) {
    return SetPrototypeIn(task, task.This(), task.Arg(0));
}
Slot Create(Task& task) {
    Map* const map = task.heap.NewMap();
    // args[0] is the place of 'this', which Subject writes to as well, and not that of the first
    // argument. The new map is parked there while DefineAll runs getters, and Arg(0) still gives
    // the wanted prototype.
    task.args[0] = AnyObject(map);
    map->SetPrototype(As<Map>(task.Arg(0)));
    if (task.Has(1)) DefineAll(task, task.args[0], task.Arg(1));
    return task.args[0];
}
Slot Is(Task& task) {
    const Slot a = task.Arg(0), b = task.Arg(1);
    // The sign matters just for zeros: 0 and -0 are equal as numbers but differ in the sign bit,
    // so Object.is(0, -0) is false.
    return AnyBool(SameValue(a, b) && (!IsNumber(a) || a.d != 0 || std::signbit(a.d) == std::signbit(b.d)));
}

// Arrays, records and texts have names that are not in a property map, so their full list is
// searched, hidden names included. Other objects need just one look into their map.
bool HasItself(const Task& task, Slot object, Slot name) {
    const Slot text = AnyObject(Name(task, name).o);
    if (Tag(object) == TagNone || IsText(object) || As<Items>(object)) {
        const Items* const names = OwnNames(task, object, true);  // raises for nothing
        return std::any_of(names->slots.begin(), names->slots.end(),
                           [&](Slot one) { return EqualAny(one, text, true); });
    }
    Map* const own = Own(task, object);
    return own && own->Find(static_cast<const Text*>(ObjectOf(text)));
}
Slot HasOwn(Task& task) {
    return AnyBool(HasItself(task, task.Arg(0), task.Arg(1)));
}
Slot HasOwnProperty(Task& task) {
    return AnyBool(HasItself(task, task.This(), task.Arg(0)));
}
Slot IsPrototypeOf(Task& task) {
    // Starts at the prototype and not at the object itself, so an object doesn't count as its own
    // prototype. The walk compares slots bit by bit with 'this' and stops at the null that ends
    // the chain.
    const Map* map = IsObject(task.Arg(0)) ? task.machine.PrototypeOf(task.Arg(0)) : nullptr;
    while (map && AnyObject(map).bits != task.This().bits) map = map->prototype;
    return AnyBool(map);
}
Slot IsListed(Task& task) {
    const Slot text = AnyObject(Name(task, task.Arg(0)).o);
    const Items* const names = OwnNames(task, task.This());
    return AnyBool(
        std::any_of(names->slots.begin(), names->slots.end(), [&](Slot one) { return EqualAny(one, text, true); }));
}
// "[object Array]": how scripts ask what something is.
Slot KindText(Task& task) {
    const Slot self = task.This();
    const char* name = "Object";
    if (IsNumber(self)) name = "Number";
    if (Tag(self) == TagBool) name = "Boolean";
    if (Tag(self) == TagNone) name = self.bits == Null.bits ? "Null" : "Undefined";
    if (IsText(self)) name = "String";
    if (As<Closure>(self)) name = "Function";
    if (As<Expression>(self)) name = "RegExp";
    if (const auto* const collection = As<Collection>(self)) name = collection->pairs ? "Map" : "Set";
    if (const auto* const items = As<Items>(self); items && items->type->element)
        name = IsTyped(items->type) ? items->type->name.c_str() : "Array";
    if (As<Map>(self) && As<Map>(self)->Look(static_cast<const Text*>(task.heap.Name("message").o))) name = "Error";
    return task.NewText("[object " + string(name) + "]");
}
Slot Itself(Task& task) {
    return task.This();
}

constexpr Method OfObjects[] = {{"get __proto__", OwnPrototype},    {"set __proto__", SetOwnPrototype},
                                {"hasOwnProperty", HasOwnProperty}, {"isPrototypeOf", IsPrototypeOf},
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

// ---- structuredClone

using Copies = std::map<const Object*, Slot>;  // an object that is in several places stays one

// Copies depth first. A new object is entered in copies before its contents are copied, so an
// object that contains itself finds its copy there and the recursion ends: with a.self = a, the
// second visit to a returns the copy already begun. The keeper holds what has been made so far,
// since getters may run script code. Texts and simple values are returned as they are.
Slot CopyOf(const Task& task, Slot value, Items* keeper, Copies& copies) {
    if (!IsObject(value) || IsText(value)) return value;
    Object* const from = ObjectOf(value);
    if (const auto found = copies.find(from); found != copies.end()) return found->second;
    const Nested nested(task.machine, from);
    const auto keep = [&](Object* made) {
        task.Add(keeper, AnyObject(made));
        return copies[from] = AnyObject(made);
    };
    if (const auto* const items = As<Items>(value); items && items->type->element) {
        // The heap's Copy takes over the slots, and for general arrays the loop then replaces each
        // slot by a copy of its own. Arrays of other types keep the slots as Copy gave them.
        const Slot made = keep(task.heap.Copy({.o = from}, items->type, 1).o);
        for (size_t i = 0; items->type == &AnyArrayType && i < items->slots.size(); i++)
            As<Items>(made)->slots[i] = CopyOf(task, items->slots[i], keeper, copies);
        return made;
    }
    if (const auto* const collection = As<Collection>(value)) {
        auto* const to = task.heap.Make<Collection>(collection->pairs);
        const Slot made = keep(to);
        for (const Collection::Entry& entry : collection->entries)
            if (!entry.gone)
                to->Put(task.heap, CopyOf(task, entry.key, keeper, copies), CopyOf(task, entry.value, keeper, copies));
        return made;
    }
    if (!As<Map>(value)) throw Error(Cause::Conversion, "'structuredClone' can't copy " + Describe(value));
    Map* const to = task.heap.NewMap();
    const Slot made = keep(to);
    const Items* const names = OwnNames(task, value);
    task.Add(keeper, AnyObject(names));  // getters may run
    // Copies what a getter returns and not the getter itself, and takes over neither hidden
    // properties nor the prototype.
    for (const Slot name : names->slots)
        to->Put(task.heap, {.o = ObjectOf(name)}, CopyOf(task, task.machine.GetAnyItem(value, name), keeper, copies));
    return made;
}
Slot Clone(Task& task) {
    Items* const keeper = task.NewArray();
    const Held keep(keeper);
    Copies copies;
    return CopyOf(task, task.Arg(0), keeper, copies);
}
constexpr Method Global[] = {{"structuredClone", Clone}};

// ---- Others

Slot ErrorText(Task& task) {
    const auto part = [&](const char* name, const char* missing) {
        const Slot value = task.Get(task.This(), name);
        return value.bits == Undefined.bits ? missing : task.machine.TextOf(value);
    };
    const string name = part("name", "Error"), message = part("message", "");
    return task.NewText(name.empty() || message.empty() ? name + message : name + ": " + message);
}
constexpr Method OfErrors[] = {{"get stack", ErrorText}, {"toString", ErrorText}};

Slot BooleanText(Task& task) {
    return task.NewText(Truth(task.This()) ? "true" : "false");
}
constexpr Method OfBooleans[] = {{"toString", BooleanText}, {"valueOf", Itself}};

const Function& FunctionOf(const Task& task) {
    const auto* const closure = As<Closure>(task.This());
    if (!closure) throw Error(Cause::Conversion, "This method needs a function");
    return *closure->function;
}
Slot FunctionName(Task& task) {
    return task.NewText(FunctionOf(task).entry);
}
Slot FunctionLength(Task& task) {
    return RealSlot(FunctionOf(task).Needed());
}
Slot FunctionText(Task& task) {
    return task.NewText("function " + FunctionOf(task).entry + "() { ... }");
}
constexpr Method OfFunctions[] = {
    {"get length", FunctionLength}, {"get name", FunctionName}, {"toString", FunctionText}};

// An iterator is an array that gets used up: each call takes out the front element, so the array
// holds what is still to come, and 'toArray' can return it as it is. From [1, 2] the calls give 1,
// then 2, then done with undefined. Erasing at the front moves the rest, so the cost of a call
// grows with the length.
Slot Next(Task& task) {
    auto* const self = As<Items>(task.This());
    if (!self || self->type != &AnyArrayType)
        throw Error(Cause::Conversion, "This method needs something to go through");
    Map* const result = task.heap.NewMap();
    const bool done = self->slots.empty();
    result->Put(task.heap, "value", done ? Undefined : self->slots.front());
    result->Put(task.heap, "done", AnyBool(done));
    if (!done) self->slots.erase(self->slots.begin());
    return AnyObject(result);
}
constexpr Method OfIterators[] = {{"next", Next}, {"toArray", Itself}};

}  // namespace

constinit const Methods ObjectMethods = OfObjects, ObjectStatics = OfClass, ObjectFunctions = Global,
                        ErrorMethods = OfErrors, BooleanMethods = OfBooleans, FunctionMethods = OfFunctions,
                        IteratorMethods = OfIterators;

Slot NewObjectOf(Task& task) {
    return Tag(task.Arg(0)) == TagNone ? AnyObject(task.heap.NewMap()) : task.Arg(0);
}

Slot NewFunctionOf(Task&) {
    throw Error("Functions can't be made from texts");
}

Slot NewErrorOf(Task& task) {
    Map* const error = task.heap.NewMap();
    const Held keep(error);
    error->prototype = task.machine.Prototype(task.function.standard);
    // Hidden, so that Object.keys and Object.assign pass over the message. Without an argument the
    // error gets no message of its own, and reading one goes on to the prototype.
    if (task.Has(0)) error->Put(task.heap, "message", task.NewText(task.Text(0)), Map::Hidden);
    if (IsObject(task.Arg(1)) && !IsText(task.Arg(1)))
        error->Put(task.heap, "cause", task.Get(task.Arg(1), "cause"), Map::Hidden);
    return AnyObject(error);
}

}  // namespace script
