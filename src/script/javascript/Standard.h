#pragma once
// JavaScript's standard objects. The files Standard_*.cpp hold their methods, which take any number of values:
//
//     Slot Repeat(Task& task) { return task.NewText(Repeated(task.Text(0))); }
//     constexpr Method Methods[] = {{"repeat", Repeat}};
//
// The classes, "Math" and functions like "parseInt" are variables of the script, made before it begins. The
// collector may run whenever a function of the script is called, also by a "toString" or a getter: what only native
// code knows must be Held then.
#include <span>

#include "script/compiler/Registry.h"
#include "script/machine/Objects.h"

namespace script {

// ---- Methods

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

// ---- What each file gives

extern const Methods ObjectMethods, ObjectStatics, ErrorMethods, FunctionMethods, IteratorMethods, ArrayMethods,
    ArrayStatics, TextMethods, TextStatics, NumberMethods, NumberStatics, BooleanMethods, MapMethods, MapStatics,
    SetMethods, ExpressionMethods, ExpressionStatics, TypedMethods, TypedStatics, ConsoleMethods, ConsoleFunctions,
    ObjectFunctions, GeneratorMethods, GlobalFunctions, TextFunctions;
// The classes as functions.
Slot NewObjectOf(Task&), NewArrayOf(Task&), NewTextOf(Task&), NewNumberOf(Task&), NewBooleanOf(Task&),
    NewErrorOf(Task&), NewFunctionOf(Task&), NewMapOf(Task&), NewSetOf(Task&), NewExpression(Task&), NewTyped(Task&);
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
void RegisterJavaScript(Registry& names);
void RegisterMath(Registry& names);
Slot ArrayFrom(Task& task);  // of anything that can be gone through

}  // namespace script
