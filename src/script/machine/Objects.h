#pragma once
// Objects that are more than named values, and what native routines need to work with them: the values of a call, and
// ways to keep objects that no script knows yet.
#include <cmath>

#include "script/machine/Machine.h"
#include "script/machine/Pattern.h"

namespace script {

struct Collection : Extended {  // a Map or a Set, in the order in which its entries came
    static constexpr ObjectForm Form = ObjectForm::Collection;
    struct Entry {
        Slot key, value;
        bool gone = false;
    };
    explicit Collection(bool pairs) : Extended(Form), pairs(pairs) {}
    Entry* Find(Slot key);
    void Put(Heap& heap, Slot key, Slot value);
    bool Delete(Slot key);
    void Clear();
    size_t Count() const { return entries.size() - gone; }
    void Trace(Heap&) override;

    const bool pairs;  // a Map
    std::vector<Entry> entries;
    int walks = 0;  // entries keep their places while somebody goes through them

private:
    void Index();
    std::vector<uint32_t> index;  // places by hash, counted from 1
    size_t gone = 0;
};
struct Expression : Extended {  // a RegExp
    static constexpr ObjectForm Form = ObjectForm::Expression;
    explicit Expression(std::shared_ptr<const Pattern> pattern) : Extended(Form), pattern(std::move(pattern)) {}
    const std::shared_ptr<const Pattern> pattern;
    double lastIndex = 0;  // in characters
};
struct Paused : Extended {  // a generator: a function that waits between its values
    static constexpr ObjectForm Form = ObjectForm::Paused;
    enum Go : int64_t { Next, Leave, Throw };
    explicit Paused(const script::Function* function) : Extended(Form), function(function) {}
    void Trace(Heap&) override;

    const script::Function* const function;
    const Instruction* at = nullptr;
    std::vector<Slot> slots;                                        // its registers
    std::vector<std::pair<const Instruction*, uint16_t>> handlers;  // of the "try" blocks around it
    uint16_t answer = 0;  // the register that takes the value which "next" is given; behind it: how to go on
    bool running = false, done = false;
};

// Float32Array and the like are arrays of these types, whose slots are always numbers.
bool IsTyped(const Type* type);
Standard TypedClass(const Type* type);
Slot Fitting(const Type* type, Slot value);  // as such an array keeps the value

// A call at work: args[0] is the object that it is called for, the values follow.
struct Task : Call {
    size_t count;  // of the values
    const Function& function;

    Slot This() const { return args[0]; }
    Slot Arg(size_t i) const { return i < count ? args[i + 1] : Undefined; }
    bool Has(size_t i) const { return i < count && args[i + 1].bits != Undefined.bits; }
    double Number(size_t i, double missing = NAN) const { return Has(i) ? ToNumber(Arg(i)) : missing; }
    double Whole(size_t i, double missing = 0) const;  // cut off; what is no number is 0
    std::string Text(size_t i) const { return machine.TextOf(Arg(i)); }
    // A position in something of this length: negative ones count from the end.
    int64_t Position(size_t i, int64_t length, int64_t missing) const;

    Slot NewText(std::string_view text) const { return AnyObject(heap.NewText(text).o); }
    Items* NewArray() const { return heap.NewItems(&AnyArrayType, 0); }
    void Add(Items* array, Slot value) const { heap.Push(array, value); }
    Slot Pair(Slot a, Slot b) const;
    Slot Iterator(Items* list) const;  // what is left to go through: an array with "next"
    Slot Ask(Slot callee, std::initializer_list<Slot> values, Slot self = Undefined) const {
        return machine.CallBack(callee, values.begin(), values.size(), self);
    }
    Slot Get(Slot object, std::string_view name) const { return machine.GetAny(object, heap.Name(name)); }
};

// Keeps an object that only native code knows.
class Held {
public:
    explicit Held(Object* object) : object(object), before(object && object->pinned) {
        if (object) object->pinned = true;
    }
    Held(const Held&) = delete;
    ~Held() {
        if (object) object->pinned = before;
    }

private:
    Object* const object;
    const bool before;
};

// Objects may hold themselves: what goes through one says so.
class Nested {
public:
    Nested(Machine& machine, Object* object) : again(object->busy), machine(machine), object(object) {
        if (machine.Depth >= 200) throw Error("These objects are nested too deeply");
        machine.Depth++;
        object->busy = true;
    }
    Nested(const Nested&) = delete;
    ~Nested() {
        machine.Depth--;
        object->busy = again;
    }
    const bool again;

private:
    Machine& machine;
    Object* const object;
};

constexpr const char* IteratorName = "\1iterator";  // Symbol.iterator; names with a \1 are never shown

Standard ClassOf(const Object& object);  // what made it; not for texts and Maps
std::string ExactNumber(double value);   // the shortest text that is read as the same number, as JavaScript writes it
bool SameValue(Slot a, Slot b);          // as === has it, but NaN is itself

}  // namespace script
