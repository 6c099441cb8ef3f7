/*
 * Makes JavaScript's global objects for a machine and tells the compiler their names.
 * ForEachGlobal walks the tables here and the function lists of the other files twice:
 * RegisterJavaScript ties each name to a global's number, and Begin later puts the object under
 * that number. FillPrototype reads the class table again to give a prototype its methods, and
 * ClassOf finds the class of an existing object. The rest makes native functions, keeps compiled
 * patterns and reads the numbers that a method is called with.
 */
#include "script/javascript/Standard.h"

#include <algorithm>
#include <atomic>

#include "script/machine/Texts.h"

namespace script {
namespace {

// Fills the places in a row that have nothing to give, so that Begin and FillPrototype can follow
// the pointers without asking for null.
const Methods None;

Slot NewSymbol(Task& task) {  // a name that nobody else has
    // Atomic because all threads share this count. It keeps symbols with the same description
    // apart: the first two calls with "a" give byte 1 followed by "1a" and by "2a".
    static std::atomic<uint64_t> count;
    return task.NewText("\1" + std::to_string(++count) + (task.Has(0) ? task.Text(0) : ""));
}

// Begin puts the statics on the class's function, while FillPrototype puts the methods on the
// prototype that belongs to the standard.
struct Class {
    const char* name;
    Standard standard;
    Slot (*create)(Task&);
    const Methods *methods, *statics;
};
// Two rows may share a standard: "WeakMap" makes the same objects as "Map" and so gets its methods
// through the prototype. A row's place decides its global number.
const Class Classes[] = {{"Object", Standard::Object, NewObjectOf, &ObjectMethods, &ObjectStatics},
                         {"Function", Standard::Function, NewFunctionOf, &FunctionMethods, &None},
                         {"Array", Standard::Array, NewArrayOf, &ArrayMethods, &ArrayStatics},
                         {"String", Standard::String, NewTextOf, &TextMethods, &TextStatics},
                         {"Number", Standard::Number, NewNumberOf, &NumberMethods, &NumberStatics},
                         {"Boolean", Standard::Boolean, NewBooleanOf, &BooleanMethods, &None},
                         {"Error", Standard::Error, NewErrorOf, &ErrorMethods, &None},
                         {"TypeError", Standard::TypeError, NewErrorOf, &None, &None},
                         {"RangeError", Standard::RangeError, NewErrorOf, &None, &None},
                         {"SyntaxError", Standard::SyntaxError, NewErrorOf, &None, &None},
                         {"ReferenceError", Standard::ReferenceError, NewErrorOf, &None, &None},
                         {"Symbol", Standard::None, NewSymbol, &None, &None},
                         {"WeakMap", Standard::Map, NewMapOf, &None, &None},
                         {"WeakSet", Standard::Set, NewSetOf, &None, &None},
                         {"Map", Standard::Map, NewMapOf, &MapMethods, &MapStatics},
                         {"Set", Standard::Set, NewSetOf, &SetMethods, &None},
                         {"RegExp", Standard::RegExp, NewExpression, &ExpressionMethods, &ExpressionStatics},
                         {"Int8Array", Standard::Int8Array, NewTyped, &None, &TypedStatics},
                         {"Uint8Array", Standard::Uint8Array, NewTyped, &None, &TypedStatics},
                         {"Uint8ClampedArray", Standard::Uint8ClampedArray, NewTyped, &None, &TypedStatics},
                         {"Int16Array", Standard::Int16Array, NewTyped, &None, &TypedStatics},
                         {"Uint16Array", Standard::Uint16Array, NewTyped, &None, &TypedStatics},
                         {"Int32Array", Standard::Int32Array, NewTyped, &None, &TypedStatics},
                         {"Uint32Array", Standard::Uint32Array, NewTyped, &None, &TypedStatics},
                         {"Float32Array", Standard::Float32Array, NewTyped, &None, &TypedStatics},
                         {"Float64Array", Standard::Float64Array, NewTyped, &None, &TypedStatics}};

struct Named {
    const char* name;
    void (*fill)(const Maker&, Map&);
};
const Named Objects[] = {{"Math", FillMath},
                         {"console", [](const Maker& make, Map& map) { make.Add(map, ConsoleMethods); }}};

// Gives each standard object to the action, which sees them in the same order each time.
template <class Action>
void ForEachGlobal(const Action& action) {
    // The index is raised before each use, so the first class gets MessageGlobal + 1.
    size_t index = MessageGlobal;
    for (const Class& one : Classes) action(one, ++index);
    for (const Named& one : Objects) action(one, ++index);
    for (const Methods& methods : {GlobalFunctions, TextFunctions, ObjectFunctions, ConsoleFunctions})
        for (const Method& one : methods) action(one, ++index);
}

void Begin(Call& call) {
    Machine& machine = call.machine;
    if (machine.Global(PrintGlobal).bits) return;  // another module has done it
    // This also marks the machine as done for the test above.
    machine.Global(PrintGlobal) = call.args[0];
    machine.Global(MessageGlobal) = call.args[1];
    const Maker make{machine, call.heap};
    // The overloads choose by the type of the table entry: a class becomes a function with
    // statics, a Named a plain map, a Method a bare function.
    struct {
        const Maker& make;
        Slot operator()(const Class& one) const {
            Closure* const type = make.machine.NewNative(one.name, one.create, one.standard);
            Map& own = *make.machine.Properties(type);
            make.Add(own, *one.statics);
            if (one.standard == Standard::Number) FillNumber(make, own);
            // Symbol has no standard of its own, so it is known by its create function. Its
            // "iterator" is the name under which the array methods list their iterator.
            if (one.create == NewSymbol) make.Add(own, "iterator", AnyObject(make.heap.Name(IteratorName).o));
            return AnyObject(type);
        }
        Slot operator()(const Named& one) const {
            Map* const map = make.heap.NewMap();
            one.fill(make, *map);
            return AnyObject(map);
        }
        Slot operator()(const Method& one) const { return AnyObject(make.machine.NewNative(one.name, one.run)); }
    } const made{make};
    ForEachGlobal([&](const auto& one, size_t index) { machine.Global(index) = made(one); });
}

}  // namespace

void RegisterJavaScript(Registry& names) {
    RegisterMath(names);
    names.RegisterNumber("javascript:NaN", NAN);
    names.RegisterNumber("javascript:Infinity", INFINITY);
    names.RegisterRoutine("procedure Begin(Print, Message: variant);", Direct<&Begin>(), "javascript:(begin)");
    ForEachGlobal([&](const auto& one, size_t index) {
        // Numbers from FirstFreeGlobal on aren't for standard objects. Begin needs no such test,
        // since it walks the same tables.
        if (index >= FirstFreeGlobal) throw Error("There is no place for so many standard objects");
        names.RegisterGlobal("javascript:" + std::string(one.name), index);
    });
}

void FillPrototype(const Maker& make, Standard type, Map& prototype) {
    if (type == Standard::Iterator) make.Add(prototype, IteratorMethods);
    if (type == Standard::Generator) make.Add(prototype, GeneratorMethods);
    if (type == Standard::Typed) make.Add(prototype, ArrayMethods), make.Add(prototype, TypedMethods);
    // This comparison needs the error classes to stay next to each other in Standard, from Error
    // to ReferenceError.
    if (type >= Standard::Error && type <= Standard::ReferenceError)
        prototype.Put(make.heap, "message", AnyObject(nullptr), Map::Hidden);
    // Goes on after a match, because several rows can have this standard.
    for (const Class& one : Classes) {
        if (one.standard != type) continue;
        make.Add(prototype, *one.methods);
        if (type >= Standard::Error && type <= Standard::ReferenceError)
            prototype.Put(make.heap, "name", AnyObject(make.heap.Name(one.name).o), Map::Hidden);
    }
}

Standard ClassOf(const Object& object) {
    switch (object.form) {
        case ObjectForm::Closure:
            return Standard::Function;
        case ObjectForm::Collection:
            return static_cast<const Collection&>(object).pairs ? Standard::Map : Standard::Set;
        case ObjectForm::Expression:
            return Standard::RegExp;
        case ObjectForm::Paused:
            return Standard::Generator;
        case ObjectForm::Items:
            // Asked before the element test below, which would take an array of numbers for an
            // ordinary Array if its type has an element.
            if (IsTyped(object.type)) return TypedClass(object.type);
            return object.type->element ? Standard::Array : Standard::Object;
        default:
            return Standard::Object;
    }
}

// ---- Making them

void Maker::Add(Map& to, const Method& method) const {
    const std::string_view name = method.name;
    if (!name.starts_with("get ") && !name.starts_with("set "))
        return to.Put(heap, name, AnyObject(machine.NewNative(method.name, method.run)), Map::Hidden);
    // "get size" and "set size" share one entry "size", whose value is a pair: the getter at 0,
    // the setter at 1. The second of them to come finds the pair and fills its other half, so the
    // name mustn't already belong to a plain method.
    const Map::Entry* const old = to.Find(name.substr(4));
    Items* const pair = old ? As<Items>(old->value) : heap.NewItems(&AnyArrayType, 2);
    if (!old) pair->slots = {Undefined, Undefined};
    pair->slots[name[0] == 's'] = AnyObject(machine.NewNative(method.name, method.run));
    to.Put(heap, name.substr(4), AnyObject(pair), Map::Hidden | Map::Accessor);
}

Closure* Machine::NewNative(const char* name, Slot (*run)(Task&), Standard creates) {
    // The closure points to this Function, so natives must not move its elements when it grows.
    Function& function = natives.emplace_back();
    function.name = function.entry = name;
    function.open = run;
    function.result = &AnyType;
    function.standard = creates;
    function.method = creates == Standard::None;
    return heap.NewClosure(&function);
}

std::shared_ptr<const Pattern> Machine::PatternOf(const std::string& source, const std::string& flags) {
    // The flags come first, as a source may hold slashes itself: "a/b" with "g" becomes "g/a/b".
    const std::string key = flags + "/" + source;
    if (const auto found = patterns.find(key); found != patterns.end()) return found->second;
    // Keeps the cache small. Patterns still in use survive this, since their users share the
    // ownership.
    if (patterns.size() >= 200) patterns.clear();
    // The right side is evaluated first, so a pattern that throws leaves no empty entry behind.
    return patterns[key] = std::make_shared<const Pattern>(source, flags);
}

// ---- The values of a call

double Task::Whole(size_t i, double missing) const {
    const double value = Has(i) ? std::trunc(ToNumber(Arg(i))) : missing;
    // NaN becomes 0, and adding 0.0 turns the -0 that -0.5 is cut to into 0. Infinity stays as it
    // is.
    return value == value ? value + 0.0 : 0;
}

int64_t Task::Position(size_t i, int64_t length, int64_t missing) const {
    const double value = Whole(i, double(missing));
    // A negative value counts from the end: with length 5, -2 gives 3, -9 gives 0 and 9 gives 5.
    // Clamping comes before the conversion, because an infinite double doesn't fit an int64_t.
    return int64_t(std::clamp(value < 0 ? value + double(length) : value, 0.0, double(length)));
}

Slot Task::Pair(Slot a, Slot b) const {
    Items* const pair = heap.NewItems(&AnyArrayType, 2);
    pair->slots = {a, b};
    return AnyObject(pair);
}

Slot Task::Iterator(Items* list) const {
    // The list itself becomes the iterator, so callers must pass a new one that nobody uses as an
    // array.
    machine.Properties(list)->prototype = machine.Prototype(Standard::Iterator);
    return AnyObject(list);
}

}  // namespace script
