// JavaScript's objects: prototypes, "this", what "new" makes, and calls of functions that are values.
#include <cstring>

#include "script/javascript/Standard.h"

namespace script {
namespace {

// Stands for a function whose first values are settled: captured are the function, its "this" and these values.
const Function Bound = [] {
    Function function;
    function.name = function.entry = "bound";
    // As a method it gets no "prototype" from Properties, and Extend refuses it. NewObject and
    // CallAny know it by its address.
    function.method = true;
    return function;
}();

}  // namespace

Map* Machine::Prototype(Standard type) {
    // The first places of the stack are kept for the prototypes, which are made when they are
    // first asked for.
    Slot& slot = stack[size_t(type)];
    if (slot.o) return static_cast<Map*>(slot.o);
    Map* const map = heap.NewMap();
    // Stored before it's filled: if the same type is asked for meanwhile, this map is found and no
    // second one is begun.
    slot.o = map;
    // Relies on the order of Standard: the errors from TypeError to ReferenceError are neighbours,
    // and what comes behind Typed are its special kinds. TypeError leads to Error and that to
    // Object, where the chain ends.
    if (type >= Standard::TypeError && type <= Standard::ReferenceError)
        map->prototype = Prototype(Standard::Error);
    else if (type > Standard::Typed)
        map->prototype = Prototype(Standard::Typed);
    else if (type == Standard::Iterator)
        map->prototype = Prototype(Standard::Array);
    else if (type != Standard::Object)
        map->prototype = Prototype(Standard::Object);
    FillPrototype({*this, heap}, type, *map);
    return map;
}

// Null for values without members, such as undefined; callers have to expect that.
Map* Machine::PrototypeOf(Slot value) {
    if (IsNumber(value)) return Prototype(Standard::Number);
    if (Tag(value) == TagBool) return Prototype(Standard::Boolean);
    if (!IsObject(value)) return nullptr;
    if (IsText(value)) return Prototype(Standard::String);
    Object* const object = ObjectOf(value);
    if (const auto* const map = As<Map>(object)) {
        if (map->prototype) return map->prototype;
        // A map without a prototype of its own belongs to Object. The prototype of Object itself
        // must give null, or it would be its own.
        return map == stack[size_t(Standard::Object)].o ? nullptr : Prototype(Standard::Object);
    }
    // Looks without making anything. Belong and Extend set such a prototype, and it goes before
    // the standard one.
    if (const Map* const own = Properties(object, false); own && own->prototype) return own->prototype;
    return Prototype(ClassOf(*object));
}

// A map is its own store of members; other objects get an extra map when it's first needed. With
// make unset, null means that there is none yet. Texts can't have one.
Map* Machine::Properties(Object* object, bool make) {
    if (!object || object->form == ObjectForm::Text) return nullptr;
    if (auto* const map = As<Map>(object)) return map;
    auto* const extended = static_cast<Extended*>(object);
    if (extended->properties || !make) return extended->properties;
    Map* const own = extended->properties = heap.NewMap();
    auto* const closure = As<Closure>(object);
    // What can be called with "new" gets its "prototype" here, with "constructor" pointing back. A
    // standard class uses the shared prototype of its type, a script's function gets a new one.
    if (closure && !closure->function->method) {
        const Standard standard = closure->function->standard;
        Map* const prototype = standard == Standard::None ? heap.NewMap() : Prototype(standard);
        if (standard == Standard::None) prototype->prototype = Prototype(Standard::Object);
        prototype->Put(heap, "constructor", AnyObject(closure), Map::Hidden);
        own->Put(heap, "prototype", AnyObject(prototype), Map::Hidden);
    }
    return own;
}

Slot Machine::Value(const Map::Entry& entry, Slot self) {
    if (!(entry.flags & Map::Accessor)) return entry.value;
    // An accessor keeps an array of two: the getter in place 0, the setter in place 1.
    const Slot get = As<Items>(entry.value)->slots[0];
    if (const auto* const closure = As<Closure>(get); closure && closure->function->open) {
        // One slot is enough for "this" and then the result. It isn't on the machine's stack,
        // which CallOpen notices.
        Slot args[] = {self};
        CallOpen(*closure->function, args, 0, self, false);
        return args[0];
    }
    // With a setter alone, reading gives undefined.
    return get.bits == Undefined.bits ? Undefined : CallBack(get, nullptr, 0, self);
}

bool Machine::Delete(Slot object, Slot index) {
    // The items behind a deleted one must not move up, so its place just gets undefined.
    if (auto* const items = As<Items>(object); items && items->type == &AnyArrayType && IsNumber(index)) {
        SetAnyItem(object, index, Undefined);
        return true;
    }
    Map* const map = IsObject(object) ? Properties(ObjectOf(object), false) : nullptr;
    const std::string name = TextOf(index);
    const Map::Entry* const entry = map ? map->Find(name) : nullptr;
    // A fixed member is the one case that gives false. Deleting what isn't there counts as done.
    if (entry && entry->flags & Map::Fixed) return false;
    if (entry) map->Delete(name);
    return true;
}

bool Machine::Has(Slot object, Slot index) {
    if (!IsObject(object) || IsText(object)) throw Error(Cause::Conversion, "'in' needs an object or an array");
    if (const auto* const items = As<Items>(object); items && items->type->element) {
        // Indexes count from low: with low 1 and three items, 3 becomes 2 and is inside, 4 becomes
        // 3 and isn't.
        const double at = ToNumber(index) - double(items->low);
        // False for NaN, so an index that is no number, like "length", goes on as a name.
        if (at == at) return at >= 0 && at < double(items->slots.size()) && !items->IsGap(size_t(at));
    }
    const std::string name = TextOf(index);
    for (Map* map : {Properties(ObjectOf(object), false), PrototypeOf(object)})
        for (; map; map = map->prototype)
            if (map->Find(name)) return true;
    // Some members have no entry in a map; they count if GetAny finds a value for them.
    return GetAny(object, heap.NewText(name)).bits != Undefined.bits;
}

bool Machine::InstanceOf(Slot object, Slot type) {
    if (!As<Closure>(type)) throw Error(Cause::Nil, "'instanceof' needs a class");
    const Slot wanted = GetAny(type, heap.Name("prototype"));
    if (!IsObject(object) || IsText(object) || !As<Map>(wanted)) return false;
    for (const Map* map = PrototypeOf(object); map; map = map->prototype)
        if (map == ObjectOf(wanted)) return true;
    // The chain may end at a map that has no prototype set, which PrototypeOf treats as one of
    // Object. So objects that got this far are instances of Object.
    return wanted.bits == AnyObject(Prototype(Standard::Object)).bits;
}

// Who calls it with "toString" of its own.
std::string Machine::TextOf(Slot value) {
    // Asks for the language of the function that runs now, not for that of the value.
    if (!frames.back().function->isJavaScript) return TextOfObject(value);
    if (IsNumber(value)) return ExactNumber(value.d);
    if (!IsObject(value) || IsText(value)) return ToText(value);
    // The object may be held by nothing else while its "toString" runs, and that can start a
    // cleaning.
    const Held keep(ObjectOf(value));
    const Slot method = GetAny(value, heap.Name("toString"));
    return As<Closure>(method) ? ToText(CallBack(method, nullptr, 0, value)) : ToText(value);
}

Slot Machine::NameOf(Slot value) {
    return IsText(value) ? Slot{.o = ObjectOf(value)} : heap.NewText(TextOf(value));
}

// ---- Calls

// Standard classes make their objects themselves.
Slot Machine::NewObject(Slot callee) {
    auto* const closure = As<Closure>(callee);
    // Methods make no objects. Bound is marked as a method too, but stands for another function
    // that may be a class.
    if (!closure || (closure->function->method && closure->function != &Bound))
        throw Error(Cause::Nil, closure ? "'" + closure->function->entry + "' is no class" : "'new' needs a class");
    if (closure->function == &Bound) return NewObject(closure->captured[0]);
    // Undefined tells the caller that there is no object yet; the function returns its own.
    if (closure->function->native.run || closure->function->open) return Undefined;
    Map* const map = heap.NewMap();
    const Map::Entry* const prototype = Properties(closure)->Find("prototype");
    // If "prototype" was set to something that is no map, this is null and PrototypeOf falls back
    // to that of Object.
    if (prototype) map->prototype = As<Map>(prototype->value);
    return AnyObject(map);
}

void Machine::PushAll(Slot list, Slot from) {
    auto* const items = static_cast<Items*>(list.o);
    const auto* other = As<Items>(from);
    if (!other || other->type != &AnyArrayType) other = static_cast<Items*>(List(from, false).o);
    heap.Grow(items, other->slots.size() * sizeof(Slot));
    // Taken before the loop: with one array on both sides, its size grows with each step and the
    // loop wouldn't end.
    const size_t count = other->slots.size();  // may be the same array
    items->slots.reserve(items->slots.size() + count);
    for (size_t i = 0; i < count; i++) items->slots.push_back(other->slots[i]);
}

void Machine::CopyAll(Slot object, Slot from) {
    // "{...null}" adds nothing and is no error.
    if (!IsObject(from)) return;
    Map* const to = As<Map>(object);
    if (auto* const items = As<Items>(from); items && items->type->element) {
        // The names count from 0, whatever the low bound of the array is.
        for (size_t i = 0; i < items->slots.size(); i++)
            to->Put(heap, heap.NewText(std::to_string(i)), ToAny(items->slots[i], items->type->element));
    } else if (Map* const map = Properties(ObjectOf(from), false)) {
        Items* const names = heap.NewItems(&AnyArrayType, 0);  // a getter may change the object
        const Held keep(names);
        for (const Map::Entry* const entry : map->Listed()) heap.Push(names, AnyObject(entry->name));
        for (const Slot name : names->slots) {
            const Slot text{.o = ObjectOf(name)};
            // GetAny calls getters, so the copy gets their values and not the accessors.
            to->Put(heap, text, GetAny(from, text));
        }
    }
}

// A member of a literal or a class, whatever it inherits.
void Machine::Define(Slot object, Slot name, Slot value, int64_t as) {
    // Works on the object's own map, so a setter that it inherits isn't called.
    Map* const map = Properties(ObjectOf(object));
    const Slot text = NameOf(name);
    const uint8_t hidden = as & HiddenMember ? Map::Hidden : 0;
    // The low eight bits say whether it's a getter or setter, 0 for a plain value; HiddenMember is
    // a flag besides them.
    const int64_t accessor = as & 255;
    if (!accessor && View(text) == "__proto__") return SetAny(object, text, value);
    if (!accessor) return map->Put(heap, text, value, hidden);
    const Map::Entry* const old = map->Find(static_cast<const Text*>(text.o));
    // The first accessor of a name makes the pair, with undefined in both places. The second pass
    // then finds it, so this repeats just once. A setter added later goes into the same pair.
    if (!old || !(old->flags & Map::Accessor)) {
        Items* const pair = heap.NewItems(&AnyArrayType, 2);
        pair->slots = {Undefined, Undefined};
        map->Put(heap, text, AnyObject(pair), hidden | Map::Accessor);
        return Define(object, name, value, as);
    }
    // The comparison gives the place: 0 for the getter, 1 for the setter.
    As<Items>(old->value)->slots[accessor == Setter] = value;
}

void Machine::Extend(Slot type, Slot base) {
    const auto* const closure = As<Closure>(base);
    if (!closure || closure->function->method) throw Error("Only a class can be extended");
    const Slot prototype = GetAny(type, heap.Name("prototype")), above = GetAny(base, heap.Name("prototype"));
    // Objects inherit through the two prototypes; the next line does the same for static members,
    // through the functions themselves.
    As<Map>(prototype)->prototype = As<Map>(above);
    Properties(ObjectOf(type))->prototype = Properties(ObjectOf(base));
}

// Puts the values of the array behind args[0] in its place.
size_t Machine::Unpack(Slot* args) {
    const auto* const items = As<Items>(args[1]);
    const Slot length = As<Map>(args[1]) ? GetAny(args[1], heap.Name("length")) : Undefined;  // like an array
    const double given = items ? double(items->slots.size()) : IsNumber(length) ? length.d : 0;
    // Settles odd lengths before the conversion: NaN and negative ones give 0, huge ones
    // StackSize, which the next check refuses.
    const size_t count = given > 0 && given < double(StackSize) ? size_t(given) : given > 0 ? StackSize : 0;
    if (args + count + 1000 > stack.get() + StackSize) throw Error("These are too many values");
    // Reading an item may run code of the script, so the values are gathered in an array first and
    // copied to the stack together.
    if (const Slot like = args[1]; !items) {
        Items* const values = heap.NewItems(&AnyArrayType, count);
        const Held keep(values);
        for (size_t i = 0; i < count; i++) values->slots[i] = GetAnyItem(like, RealSlot(double(i)));
        std::copy(values->slots.begin(), values->slots.end(), args + 1);
        return count;
    }
    for (size_t i = 0; i < count; i++) args[i + 1] = ToAny(items->slots[i], items->type->element);
    return count;
}

// The object of a class that extends a standard one.
static void Belong(Machine& machine, Slot result, Slot self, bool creates) {
    // In "class A extends Array" the standard class returns an array of its own making, while self
    // is the map that NewObject made for A. The array takes over its prototype and so has the
    // methods of A.
    const auto* const made = creates ? As<Map>(self) : nullptr;
    if (made && IsObject(result) && !IsText(result) && ObjectOf(result) != made)
        machine.Properties(ObjectOf(result))->prototype = made->prototype;
}

void Machine::CallOpen(const Function& function, Slot* args, size_t count, Slot self, bool creates) {
    struct Above {
        // Gives used its old value again, also when the function throws.
        ~Above() { used = before; }
        Slot*& used;
        Slot* const before;
    } const above{used, used};
    // Value passes a slot of its own that isn't on the stack. Then used must not be moved there,
    // and no cleaning is begun here.
    const bool inside = args >= stack.get() && args < stack.get() + StackSize;
    // Raised before the cleaning, so that this covers the place of the result and the arguments.
    if (inside) used = std::max(used, args + count + 1);
    if (inside && heap.WantsCleaning()) Clean(used);
    args[0] = self;
    Task work{{args, heap, objects, *this, self, creates}, count, function};
    args[0] = function.open(work);
    Belong(*this, args[0], self, creates);
}

// The arguments stand behind the place of the result. A script's function is only entered: its frame is new.
void Machine::CallAny(Slot callee, Slot* args, size_t count, Slot self, bool creates) {
    auto* const closure = As<Closure>(callee);
    if (!closure) throw Error(Cause::Nil, "This is no function");
    const Function& function = *closure->function;
    if (&function == &Bound) {
        // Captured begins with the function and its "this". With f.bind(t, 1) called for 2, first
        // is 1: the 2 moves up by one place, the 1 goes before it, and f gets two values.
        const size_t first = closure->captured.size() - 2;
        if (args + count + first + 1000 > stack.get() + StackSize) throw Error("These are too many values");
        memmove(static_cast<void*>(args + 1 + first), args + 1, count * sizeof(Slot));
        std::copy(closure->captured.begin() + 2, closure->captured.end(), args + 1);
        // With "new" the new object is "this", not the bound one.
        return CallAny(closure->captured[0], args, count + first, creates ? self : closure->captured[1], creates);
    }
    if (function.open) return CallOpen(function, args, count, self, creates);
    if (function.isClass && !creates) throw Error(Cause::Nil, "The class '" + function.entry + "' needs 'new'");
    // Drops the place of the result: from here on args[0] is the first parameter, and the result
    // will overwrite it.
    memmove(static_cast<void*>(args), args + 1, count * sizeof(Slot));
    const auto listed = [&](size_t from) {
        Items* const list = heap.NewItems(&AnyArrayType, 0);
        if (from < count) {
            heap.Grow(list, (count - from) * sizeof(Slot));
            list->slots.assign(args + from, args + count);
        }
        return list;
    };
    const size_t params = function.params.size();
    // Extras says how many of self, the function and the array of arguments are wanted, in this
    // order. The lists must be made before Convert, which works on the same slots.
    Items* const all = function.extras > 2 ? listed(0) : nullptr;
    // For f(a, ...r) called with three values, params is 2 and r gets those from place 1 on. With
    // fewer values r is empty.
    Items* const rest = function.rest ? listed(params - 1) : nullptr;
    Convert(function, args, count);
    if (rest) args[params - 1] = function.params.back().type->kind == Kind::Any ? AnyObject(rest) : Slot{.o = rest};
    if (function.native.run) {
        CallNative(function, args, self, creates);
        args[0] = ToAny(args[0], function.result);
        Belong(*this, args[0], self, creates);
        return;
    }
    if (!function.library.empty()) {
        CallLibrary(function, args);
        args[0] = ToAny(args[0], function.result);
        return;
    }
    // A frame begins with the parameters, then the captured values, then the extras: with two
    // parameters and one captured value, self is args[3].
    std::copy(closure->captured.begin(), closure->captured.end(), args + params);
    const Slot extras[] = {self, callee, AnyObject(all)};
    std::copy(extras, extras + function.extras, args + params + closure->captured.size());
    // A generator doesn't run yet; the call gives an object that keeps its values.
    if (function.isGenerator) {
        args[0] = NewPaused(function, args, params + closure->captured.size() + function.extras);
        return;
    }
    const Instruction* at = frames.back().at;
    Slot* base = nullptr;
    Enter(function, at, base, args);
    // A native result was turned by ToAny above. This function returns later, so its frame has to
    // remember that its result needs the same.
    frames.back().boxes = function.result->kind != Kind::Any && function.result->kind != Kind::Void;
}

// A routine in a variable, some of whose parameters are variables: nothing is converted, so the types must be the same.
const Function& Machine::Typed(Slot callee, Slot* args, const Function& signature) {
    const auto* closure = As<Closure>(callee);
    if (!closure) throw Error("This is no function");
    size_t own = 0;
    // The form that BindMethod makes: the routine, undefined and the object. Here args has no
    // place for the result, so the values move up by one and the object becomes the first.
    if (closure->function == &Bound && closure->captured.size() == 3) {  // a method
        const Slot self = closure->captured[2];
        closure = As<Closure>(closure->captured[0]);
        const auto* const object = As<Items>(self);
        if (!closure || !closure->function->self || !object ||
            !Inherits(object->type, closure->function->params[0].type))
            throw Error("This object has been freed already");
        memmove(static_cast<void*>(args + 1), args, signature.params.size() * sizeof(Slot));
        args[0].o = ObjectOf(self);
        own = 1;
    }
    const Function& function = *closure->function;
    const auto same = [](const Type* a, const Type* b) {
        // Simple kinds up to Text are equal by kind; others must be the very same type. This
        // relies on the order of Kind.
        return a == b || (a->kind == b->kind && a->kind <= Kind::Text);
    };
    bool fits = function.params.size() == signature.params.size() + own && same(function.result, signature.result) &&
                !function.extras && !function.rest && function.library.empty();
    for (size_t i = own; fits && i < function.params.size(); i++) {
        // The object of a method isn't in the signature, so its parameters are compared one place
        // further on.
        const Function::Param &x = function.params[i], &y = signature.params[i - own];
        fits = x.reference == y.reference && same(x.type, y.type);
    }
    if (!fits) throw Error("'" + function.entry + "' has other parameters or another result than is expected here");
    std::copy(closure->captured.begin(), closure->captured.end(), args + function.params.size());
    return function;
}

// A method of a script's class, with its object in place of the first value.
Slot Machine::BindMethod(Slot object, const Function& method) {
    if (!object.o || object.o->type == &FreedType) throw Error(Cause::Nil, "There is no object here (nil)");
    Closure* const bound = heap.NewClosure(&Bound);
    const size_t slot = size_t(method.slot);
    // With a slot, the table of the object's real type decides, so a method overridden in its
    // class is bound. A negative slot means the method itself.
    const Function* const real = method.slot < 0 ? &method : object.o->type->details->table[slot];
    bound->captured = {AnyObject(heap.NewClosure(real)), Undefined, AnyObject(object.o)};
    return AnyObject(bound);
}

void Machine::RefuseCall(Slot callee, Slot name) {
    const std::string shown = name.o ? "'" + std::string(View(name)) + "'" : "This";
    throw Error(Cause::Nil, shown + " is no function, but " + Describe(callee));
}

// What every function can do: call, apply, bind.
bool Machine::CallOfFunction(Slot* args, size_t count, std::string_view name) {
    // Both are read first, because args[0] will be the place of the result and the values move.
    const Slot function = args[0], self = count ? args[1] : Undefined;
    if (name == "call") {
        // f.call(t, 1, 2) has f, t, 1, 2 in args and count 3. Afterwards it's f, 1, 2 and count 2.
        if (count) memmove(static_cast<void*>(args + 1), args + 2, --count * sizeof(Slot));
        CallAny(function, args, count, self);
    } else if (name == "apply") {
        // Unpack expects the array in args[1]. Without one it finds undefined there and gives 0
        // values.
        args[1] = count > 1 ? args[2] : Undefined;
        CallAny(function, args, Unpack(args), self);
    } else if (name == "bind") {
        Closure* const bound = heap.NewClosure(&Bound);
        bound->captured = {function, self};
        // Keeps what stands behind "this": for f.bind(t, 1) that is args[2] alone.
        if (count > 1) bound->captured.insert(bound->captured.end(), args + 2, args + 1 + count);
        args[0] = AnyObject(bound);
    } else {
        // Nothing has been changed, so the caller can still tell what was asked for.
        return false;
    }
    return true;
}

// Looks at the object's own members first, then at its prototypes, then at what functions can do.
// So a script's own "call" or "bind" goes before the one of CallOfFunction.
void Machine::CallMethod(Slot* args, size_t count, Slot name) {
    const std::string_view text = View(name);
    const Slot self = args[0];
    if (Tag(self) == TagHost) return CallHostMethod(args, count, text);
    if (Tag(self) == TagNone) throw Error(Cause::Nil, "'" + std::string(text) + "' is called for nothing (null)");
    if (auto* const items = As<Items>(self); items && items->type->kind == Kind::Class)
        return CallObjectMethod(*items, args, count, text);
    const auto* const key = static_cast<const Text*>(name.o);
    // False means that there is no such member and the search goes on. A member that is no
    // function is an error at once, even if a prototype has a method of this name.
    const auto called = [&](Map* map) {
        const Map::Entry* const member = map ? map->Look(key) : nullptr;
        if (!member) return false;
        const Slot function = Value(*member, self);
        if (!As<Closure>(function)) throw Error(Cause::Nil, "'" + std::string(text) + "' is no function");
        CallAny(function, args, count, self);
        return true;
    };
    if (IsObject(self) && called(Properties(ObjectOf(self), false))) return;
    if (called(PrototypeOf(self))) return;
    if (As<Closure>(self) && CallOfFunction(args, count, text)) return;
    // Stays empty until a similar name is found, and the first one is kept.
    std::string meant;
    const auto look = [&](Map* map) {
        for (; map; map = map->prototype)
            for (const Map::Entry* const entry : map->Listed(true))
                if (meant.empty() && Resembles(text, entry->Name()))
                    meant = "; is '" + std::string(entry->Name()) + "' meant?";
    };
    if (IsObject(self)) look(Properties(ObjectOf(self), false));
    look(PrototypeOf(self));
    throw Error(Cause::Nil, "There is no method '" + std::string(text) + "' for " + Describe(self) + meant);
}

}  // namespace script
