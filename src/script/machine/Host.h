#pragma once
// How a script reaches the system's own routines: each is called through a small function made for its C++ signature,
// which takes the arguments straight from the script's registers.
//
//     Native<&TSample::GetSampleAt>()      a method; a free function may take the object as its first argument instead
//     Native<&Construct<TSample>>()        a constructor
//
// Texts are UTF-8. A routine fails by raising an exception.
#include <memory>
#include <tuple>
#include <type_traits>
#include <unordered_map>

#include "script/machine/Values.h"

namespace script {

class Machine;
struct Function;

struct HostClass {
    struct Member {
        const Function *get = nullptr, *set = nullptr, *method = nullptr;  // a property or a method
        const Type* type = nullptr;
    };
    std::string name;
    Type type;
    std::unordered_map<std::string, Member> members;  // by their names in lower case
};

// The host objects that the script has met. A script that still has one which is gone gets an error, never the memory.
class HostObjects {
public:
    // Its number; 0 for none. Made: by the script, which may free it; all others belong to the host.
    int64_t Find(void* object, const HostClass* type, bool made = false);
    void* Get(int64_t id) const {
        if (id && !entries[size_t(id)].object) throw Error("This object has been freed already");
        return entries[size_t(id)].object;
    }
    const HostClass* ClassOf(int64_t id) const { return entries[size_t(id)].type; }
    bool IsMade(int64_t id) const { return entries[size_t(id)].made; }
    void Forget(void* object);

private:
    struct Entry {
        void* object;
        const HostClass* type;
        bool made;
    };
    std::vector<Entry> entries{{nullptr, nullptr, false}};
    std::unordered_multimap<void*, int64_t> numbers;
};

// A routine at work: its arguments, the first of which makes room for the result.
struct Call {
    Slot* args;
    Heap& heap;
    HostObjects& objects;
    Machine& machine;
    Slot self = Undefined;  // JavaScript's "this"
    bool creates = false;   // called by "new"
};

struct NativeRoutine {
    struct Value {
        Kind kind;
        bool reference;
    };
    void (*run)(Call&) = nullptr;
    Kind result = Kind::Void;
    const Value* values = nullptr;
    size_t count = 0;
};

template <class T>
struct Argument {
    static_assert(std::is_integral_v<T> || std::is_enum_v<T>, "scripts have no such values");
    static constexpr Kind kind = Kind::Int;
    static T Get(Call&, Slot slot) {
        if (int64_t(T(slot.i)) != slot.i) throw Error("The number " + std::to_string(slot.i) + " is out of range here");
        return T(slot.i);
    }
    static void Put(Call&, Slot& slot, T value) { slot.i = int64_t(value); }
};
template <>
struct Argument<bool> {
    static constexpr Kind kind = Kind::Bool;
    static bool Get(Call&, Slot slot) { return slot.i != 0; }
    static void Put(Call&, Slot& slot, bool value) { slot.i = value; }
};
template <class T>
requires std::is_floating_point_v<T>
struct Argument<T> {
    static constexpr Kind kind = Kind::Real;
    static T Get(Call&, Slot slot) { return T(slot.d); }
    static void Put(Call&, Slot& slot, T value) { slot.d = double(value); }
};
template <class T>
requires std::is_same_v<T, std::string> || std::is_same_v<T, std::string_view>
struct Argument<T> {
    static constexpr Kind kind = Kind::Text;
    static T Get(Call&, Slot slot) { return T(View(slot)); }
    static void Put(Call& call, Slot& slot, const T& value) { slot = call.heap.NewText(value); }
};
template <>
struct Argument<Slot> {
    static constexpr Kind kind = Kind::Any;
    static Slot Get(Call&, Slot slot) { return slot; }
    static void Put(Call&, Slot& slot, Slot value) { slot = value; }
};
template <class T>
struct Argument<T*> {
    static constexpr Kind kind = Kind::Host;
    static T* Get(Call& call, Slot slot) { return static_cast<T*>(call.objects.Get(slot.i)); }
    static void Put(Call&, Slot& slot, T* value) { slot.p = value; }  // the machine gives it its number
};

// An argument while the routine runs. A variable gets its value back afterwards.
template <class T>
struct Passed {
    using Plain = std::remove_cvref_t<T>;
    static constexpr bool reference = std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>;
    static_assert(!reference || !std::is_pointer_v<Plain>, "objects can't be returned through variables");
    Passed(Call& call, Slot slot) : target(slot), value(Argument<Plain>::Get(call, reference ? *slot.ref : slot)) {}
    void Finish(Call& call) {
        if constexpr (reference) Argument<Plain>::Put(call, *target.ref, value);
    }
    Slot target;
    Plain value;
};

template <class Result, class... Args>
struct Caller {
    template <auto Routine>
    static void Run(Call& call) {
        [&]<size_t... I>(std::index_sequence<I...>) {
            [[maybe_unused]] const Slot* const args = call.args;
            std::tuple<Passed<Args>...> passed{Passed<Args>(call, args[I])...};
            if constexpr (std::is_void_v<Result>) {
                Invoke<Routine>(std::get<I>(passed).value...);
                (std::get<I>(passed).Finish(call), ...);
            } else {
                auto&& result = Invoke<Routine>(std::get<I>(passed).value...);
                (std::get<I>(passed).Finish(call), ...);
                Argument<std::remove_cvref_t<Result>>::Put(call, call.args[0], result);
            }
        }
        (std::index_sequence_for<Args...>());
    }
    template <auto Routine, class First, class... Rest>
    static decltype(auto) Invoke(First& first, Rest&... rest) {
        if constexpr (std::is_member_function_pointer_v<decltype(Routine)>)
            return (first->*Routine)(rest...);
        else
            return Routine(first, rest...);
    }
    template <auto Routine>
    static decltype(auto) Invoke() {
        return Routine();
    }
    template <auto Routine>
    static NativeRoutine Make() {
        static constexpr NativeRoutine::Value values[] = {
            {Argument<std::remove_cvref_t<Args>>::kind, Passed<Args>::reference}..., {Kind::Void, false}};
        Kind result = Kind::Void;
        if constexpr (!std::is_void_v<Result>) result = Argument<std::remove_cvref_t<Result>>::kind;
        return {Run<Routine>, result, values, sizeof...(Args)};
    }
};
template <class R, class... A>
Caller<R, A...> CallerOf(R (*)(A...));
template <class R, class C, class... A>
Caller<R, C*, A...> CallerOf(R (C::*)(A...));
template <class R, class C, class... A>
Caller<R, C*, A...> CallerOf(R (C::*)(A...) const);

template <auto Routine>
NativeRoutine Native() {
    if constexpr (std::is_class_v<decltype(Routine)>)
        return decltype(CallerOf(+Routine))::template Make<Routine>();
    else
        return decltype(CallerOf(Routine))::template Make<Routine>();
}
// For a routine that works on the values itself.
template <auto Routine>
NativeRoutine Direct() {
    return {Routine, Kind::Void, nullptr, 0};
}

template <class T, class... Args>
T* Construct(Args... args) {
    return new T(args...);
}
template <class T>
void Destroy(T* object) {
    delete object;
}

}  // namespace script
