#pragma once
// JavaScript's standard objects. The files Standard_*.cpp hold their methods, which take any number of values:
//
//     Slot Repeat(Task& task) { return task.NewText(Repeated(task.Text(0))); }
//     constexpr Method Methods[] = {{"repeat", Repeat}};
//
// The classes, "Math", "JSON" and functions like "parseInt" are variables of the script, made before it begins. The
// collector may run whenever a function of the script is called, also by a "toString" or a getter: what only native
// code knows must be Held then.
#include <cmath>
#include <span>

#include "script/javascript/Pattern.h"
#include "script/machine/Machine.h"

class TScriptCompiler;

namespace script {

// ---- Objects that aren't only named values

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
struct Moment : Extended {  // a Date
    static constexpr ObjectForm Form = ObjectForm::Moment;
    explicit Moment(double time) : Extended(Form), time(time) {}
    double time;  // in milliseconds since 1970, or NaN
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

// ---- Methods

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

// The text that a method is called for. Positions count characters; in a plain text each of them is a byte.
struct Subject {
    explicit Subject(const Task& task, size_t place = 0);  // the text stays alive there: 0: "this", else a value
    bool Plain() const { return length == int64_t(text.size()); }
    size_t ByteAt(int64_t letter) const;
    std::string_view Part(int64_t from, int64_t to) const;
    Slot LetterOf(size_t byte) const;  // -1 for npos

    Slot source;
    std::string_view text;
    int64_t length;
};

struct Method {
    const char* name;  // "get size": asked for like a value
    Slot (*run)(Task&);
};
using Methods = std::span<const Method>;

// Merge sort: a script's order may contradict itself, which std::sort doesn't survive.
template <class T, class After>
void MergeSort(std::vector<T>& from, const After& after) {
    std::vector<T> merged(from.size());
    for (size_t width = 1; width < from.size(); width *= 2) {
        for (size_t start = 0; start < from.size(); start += 2 * width) {
            size_t a = start, b = std::min(start + width, from.size()), to = start;
            const size_t middle = b, end = std::min(start + 2 * width, from.size());
            while (a < middle || b < end) {
                const bool second = a == middle || (b < end && after(from[a], from[b]));
                merged[to++] = std::move(from[second ? b++ : a++]);
            }
        }
        std::swap(from, merged);
    }
}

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

// ---- What each file gives

constexpr const char* IteratorName = "\1iterator";  // Symbol.iterator; names with a \1 are never shown

extern const Methods ObjectMethods, ObjectStatics, ErrorMethods, FunctionMethods, IteratorMethods, ArrayMethods,
    ArrayStatics, TextMethods, TextStatics, NumberMethods, NumberStatics, BooleanMethods, MapMethods, MapStatics,
    SetMethods, ExpressionMethods, ExpressionStatics, MomentMethods, MomentStatics, TypedMethods, TypedStatics,
    JsonMethods, ConsoleMethods, ConsoleFunctions, ObjectFunctions, GeneratorMethods, GlobalFunctions, TextFunctions;
// The classes as functions.
Slot NewObjectOf(Task&), NewArrayOf(Task&), NewTextOf(Task&), NewNumberOf(Task&), NewBooleanOf(Task&),
    NewErrorOf(Task&), NewFunctionOf(Task&), NewMapOf(Task&), NewSetOf(Task&), NewExpression(Task&), NewMoment(Task&),
    NewTyped(Task&);
// Methods of texts that search with regular expressions.
Slot TextMatch(Task&), TextMatchAll(Task&), TextReplace(Task&), TextReplaceAll(Task&), TextSearch(Task&),
    TextSplit(Task&);

// Gives members to an object that is made for a script.
struct Maker {
    Machine& machine;
    Heap& heap;
    void Add(Map& to, const Method& method) const;
    void Add(Map& to, Methods methods) const {
        for (const Method& method : methods) Add(to, method);
    }
    void Add(Map& to, std::string_view name, Slot value) const { to.Put(heap, name, value, Map::Hidden | Map::Fixed); }
};
void FillMath(const Maker& make, Map& math);
void FillNumber(const Maker& make, Map& number);
void FillPrototype(const Maker& make, Standard type, Map& prototype);
Standard ClassOf(const Object& object);  // what made it; not for texts and Maps
void RegisterMath(TScriptCompiler& compiler);
Slot ArrayFrom(Task& task);  // of anything that can be gone through

std::string ExactNumber(double value);  // the shortest text that is read as the same number, as JavaScript writes it
std::string MomentText(double time);
bool SameValue(Slot a, Slot b);  // as === has it, but NaN is itself

}  // namespace script
