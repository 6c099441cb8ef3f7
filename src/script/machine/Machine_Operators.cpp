// What operators do with values that aren't simply numbers.
#include "script/machine/Machine.h"

namespace script {
namespace {

// A text lies on the heap like other objects, yet it counts as plain and needs no conversion.
bool IsPlain(Slot value) {
    return !IsObject(value) || IsText(value);
}

}  // namespace

// An object as a number, a text or the like: its "valueOf" or else its "toString" says which.
Slot Machine::Primitive(Slot value) {
    if (IsPlain(value)) return value;
    for (const char* const name : {"valueOf", "toString"}) {
        const Slot method = GetAny(value, heap.Name(name));
        if (!As<Closure>(method)) continue;
        // This runs script code. A result that is itself an object doesn't count, and the next
        // name gets its turn.
        const Slot result = CallBack(method, nullptr, 0, value);
        if (IsPlain(result)) return result;
    }
    return AnyObject(heap.NewText(TextOf(value)).o);
}

double Machine::NumberOf(Slot value) {
    return ToNumber(Primitive(value));
}

int Machine::Compare(Slot a, Slot b) {
    if (IsPlain(a) && IsPlain(b)) return CompareAny(a, b);
    const Slot first = Primitive(a);
    // Without a text on the left the comparison is by number: an object whose "valueOf" gives 5,
    // against "10", compares 5 with 10.
    if (!IsText(first)) return CompareAny(first, RealSlot(NumberOf(b)));
    const std::string text(View({.o = ObjectOf(first)}));  // the collector may run before the second one is there
    const Slot second = Primitive(b);
    return CompareAny(AnyObject(heap.NewText(text).o), second);
}

bool Machine::Equal(Slot a, Slot b) {
    // Two objects are never converted here, so none of their methods run; only a plain value
    // beside an object leads to that.
    if (IsPlain(a) == IsPlain(b) || Tag(a) == TagNone || Tag(b) == TagNone) return EqualAny(a, b, false);
    return IsPlain(a) ? EqualAny(a, Primitive(b), false) : EqualAny(Primitive(a), b, false);
}

Slot Machine::Add(Slot a, Slot b) {
    if (!IsObject(a) && !IsObject(b)) return AnyNumber(ToNumber(a) + ToNumber(b));
    if (IsText(a) && IsText(b)) return AnyObject(heap.Join({.o = ObjectOf(a)}, View({.o = ObjectOf(b)})).o);
    const bool plain = IsPlain(a) && IsPlain(b);
    if (!plain && (As<Map>(a) || As<Map>(b))) {
        const Slot first = As<Map>(a) ? Primitive(a) : a;
        // For {valueOf: () => 5} + 1 the left side is 5 by now, and the second round adds 5 and 1.
        // Primitive gives only plain values, so this can't go on forever.
        if (!IsObject(first)) return Add(first, As<Map>(b) ? Primitive(b) : b);
        // Copied out first, because Primitive(b) may run script code and with it the collector.
        const std::string text = TextOf(first);
        return AnyObject(heap.NewText(text, TextOf(As<Map>(b) ? Primitive(b) : b)).o);
    }
    if (IsText(a) && !IsObject(b)) return AnyObject(heap.Join({.o = ObjectOf(a)}, TextOf(b)).o);
    const std::string first = TextOf(a), second = TextOf(b);
    return AnyObject(heap.NewText(first, second).o);
}

}  // namespace script
