// Arrays of numbers of one kind: Float32Array and the like. Every element takes 8 bytes, but keeps only what its kind
// can hold.
#include <algorithm>

#include "script/javascript/Standard.h"

namespace script {
namespace {

// Implements the typed arrays, whose elements are ordinary number slots narrowed to what their
// kind can hold. Kinds, Numbers and the classes from Standard::Int8Array on must keep the same
// order, as TypeOf, TypedClass and Fitting go from one to another by position. A type is
// recognised by its address within Kinds, so a copy of an entry would not count as typed. Values
// given to the constructor, 'from', 'of' and 'set' pass through Fitting before they are stored.
const Type Kinds[] = {{Kind::Array, "Int8Array", &RealType},         {Kind::Array, "Uint8Array", &RealType},
                      {Kind::Array, "Uint8ClampedArray", &RealType}, {Kind::Array, "Int16Array", &RealType},
                      {Kind::Array, "Uint16Array", &RealType},       {Kind::Array, "Int32Array", &RealType},
                      {Kind::Array, "Uint32Array", &RealType},       {Kind::Array, "Float32Array", &RealType},
                      {Kind::Array, "Float64Array", &RealType}};
enum Numbers { Int8, Uint8, Clamped, Int16, Uint16, Int32, Uint32, Float32, Float64 };

// "set(values, offset)"
Slot SetAll(Task& task) {
    auto* const self = As<Items>(task.This());
    const auto* const list = static_cast<Items*>(task.machine.List(task.Arg(0), false).o);
    const double offset = task.Whole(1);
    // Checked before the first write, so a list that is too long changes nothing. With 4 elements,
    // 3 values at offset 2 would end at 5 and are refused.
    if (!self || !(offset >= 0 && offset + double(list->slots.size()) <= double(self->slots.size())))
        throw Error(Cause::Range, "The values don't fit into the array");
    for (size_t i = 0; i < list->slots.size(); i++)
        self->slots[size_t(offset) + i] = Fitting(self->type, list->slots[i]);
    return Undefined;
}

Slot NoView(Task&) {
    throw Error(Cause::Conversion, "'subarray' is not supported: 'slice' gives a copy of that part");
}

const Type* TypeOf(const Function& function) {
    return &Kinds[size_t(function.standard) - size_t(Standard::Int8Array)];
}
Slot Filled(const Task& task, const Function& type, const Items* list) {
    Items* const made = task.heap.NewItems(TypeOf(type), list->slots.size());
    for (size_t i = 0; i < list->slots.size(); i++) made->slots[i] = Fitting(made->type, list->slots[i]);
    return AnyObject(made);
}

// Called for the class: Float32Array.from([1, 2], x => x / 2).
const Function& CalledFor(const Task& task) {
    const auto* const type = As<Closure>(task.This());
    if (!type || type->function->standard < Standard::Int8Array)
        throw Error(Cause::Conversion, "This method needs its class");
    return *type->function;
}
Slot From(Task& task) {
    const Function& type = CalledFor(task);
    // Narrowing comes after ArrayFrom, so it applies to the finished list: Int8Array.from([300])
    // holds 44.
    const Slot list = ArrayFrom(task);
    return Filled(task, type, As<Items>(list));
}
Slot Of(Task& task) {
    Items* const list = task.NewArray();
    for (size_t i = 0; i < task.count; i++) task.Add(list, task.Arg(i));
    return Filled(task, CalledFor(task), list);
}

constexpr Method OfTyped[] = {{"set", SetAll}, {"subarray", NoView}}, OfClass[] = {{"from", From}, {"of", Of}};

}  // namespace

constinit const Methods TypedMethods = OfTyped, TypedStatics = OfClass;

bool IsTyped(const Type* type) {
    return type >= std::begin(Kinds) && type < std::end(Kinds);
}

Standard TypedClass(const Type* type) {
    return Standard(size_t(Standard::Int8Array) + size_t(type - Kinds));
}

Slot Fitting(const Type* type, Slot value) {
    if (!IsTyped(type)) return value;
    const double number = ToNumber(value);
    const auto kind = Numbers(type - Kinds);
    if (kind == Float64) return AnyNumber(number);
    // The way through float and back rounds to its precision: 0.1 is kept as about 0.100000001.
    if (kind == Float32) return AnyNumber(double(float(number)));
    // NaN fails the comparison and so gives 0, as negative numbers do, and 300 gives 255.
    // nearbyint rounds halves to the even neighbour in the default mode, so 2.5 gives 2.
    if (kind == Clamped) return RealSlot(number > 0 ? std::min(std::nearbyint(number), 255.0) : 0);
    const uint32_t bits = LowBits(number);
    // Cuts the low 32 bits to the width of the kind, so values wrap round: 200 is 0xC8, which
    // gives -56 as Int8 but 200 as Uint8.
    return RealSlot(kind == Int8     ? double(int8_t(bits))
                    : kind == Uint8  ? double(uint8_t(bits))
                    : kind == Int16  ? double(int16_t(bits))
                    : kind == Uint16 ? double(uint16_t(bits))
                    : kind == Int32  ? double(int32_t(bits))
                                     : double(bits));
}

// The array of another language's type is read as well, since it may come from the host.
Slot NewTyped(Task& task) {
    const Slot source = task.Arg(0);
    if (!task.creates) throw Error(Cause::Conversion, "The class '" + task.function.entry + "' needs 'new'");
    if (!IsObject(source)) {
        const double length = task.Whole(0);
        // The negated test refuses NaN too, and the upper limit comes before the cast and before
        // memory is asked for.
        if (!(length >= 0 && length < 1e9)) throw Error(Cause::Range, "An array can't have this length");
        return AnyObject(task.heap.NewItems(TypeOf(task.function), size_t(length)));
    }
    return Filled(task, task.function, static_cast<Items*>(task.machine.List(source, false).o));
}

}  // namespace script
