#pragma once
// Runs compiled functions. Whatever a script does wrong ends in an Error with its line; nothing here trusts a value
// that a script could have made: indexes, divisors, objects and the depth of calls are checked.
#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <memory>

#include "script/machine/Code.h"

namespace script {

class Machine {
public:
    static constexpr size_t Globals = 16384;  // registers of the main parts, which are the global variables

    Machine(Heap& heap, HostObjects& objects);

    void Run(const Function& main);
    // For native routines that call back: a function in a slot of the type Any.
    Slot CallBack(Slot function, const Slot* args, size_t count, Slot self = Undefined);
    // Values of the type Any, with all that JavaScript has behind them: prototypes, getters, "toString".
    Slot GetAny(Slot object, Slot name) { return GetAny(object, name, object); }
    Slot GetAny(Slot object, Slot name, Slot self);  // self: what a getter is called for
    void SetAny(Slot object, Slot name, Slot value) { SetAny(object, name, value, object); }
    void SetAny(Slot object, Slot name, Slot value, Slot self);
    std::string AboutThis() const;  // what to add to an error when "this" may be its cause
    Slot GetAnyItem(Slot object, Slot index);
    void SetAnyItem(Slot object, Slot index, Slot value);
    Slot CheckedFromAny(Slot value, const Type* type);
    bool Delete(Slot object, Slot index);
    bool Has(Slot object, Slot index);
    bool InstanceOf(Slot object, Slot type);
    Slot NameOf(Slot value);  // of a member: a text
    std::string TextOf(Slot value);
    std::string Inspect(Slot value);    // with all that is in it, as "console.log" shows it
    Slot List(Slot object, bool keys);  // what is in it, as an array of its own; a slot of that type
    // Generators, and loops over whatever gives one value after the other.
    Slot GoOn(struct Paused& paused, Slot value, int64_t go);
    // The values that an object has besides what it is: null when it can't have any, or has none and needs none made.
    Map* Properties(Object* object, bool make = true);
    Map* Prototype(Standard type);
    Map* PrototypeOf(Slot value);
    Slot& Global(size_t index) { return stack[index]; }
    // A function of JavaScript's library as a value.
    Closure* NewNative(const char* name, Slot (*run)(Task&), Standard creates = Standard::None);
    std::shared_ptr<const class Pattern> PatternOf(const std::string& source, const std::string& flags);
    // To be called during long work without any script in it: the host may want to stop it.
    void Tick() {
        if (due) AskHost();
    }
    std::vector<std::string> Groups;  // of the last match of a regular expression: RegExp.$1
    int Depth = 0;                    // of the objects in objects that native routines go through

    // Asked some fifty times a second while a script runs; it may raise to stop it.
    std::function<void()> onPoll;
    // Finds an external routine; null when there is none.
    std::function<void*(const std::string& entry, const std::string& library)> onLoad;

private:
    static constexpr size_t StackSize = size_t(1) << 20;
    struct Frame {
        const Function* function;
        const Instruction* at;
        Slot* base;
        bool boxes = false;  // the caller wants a result of the type Any
    };
    struct Handler {
        size_t frame;
        const Instruction* target;
        uint16_t variable;
        // Basic's "On Error": stays until its routine ends; see Recover.
        enum Kind : uint8_t { Try, Off, Label, Next } kind = Try;
        uint16_t err = 0;
        const Instruction* failed = nullptr;  // what its label's statements are looking after
        bool active = false;
    };

    // A call by a native routine: its values have their place above those of all routines around it.
    struct Inner {
        Inner(Machine& machine, size_t count);
        Inner(const Inner&) = delete;
        ~Inner();
        Machine& machine;
        Slot *const before, *base;
    };

    void Execute() { Execute(handlers.size()); }
    void Execute(size_t firstHandler);
    void Loop(const Instruction*& at, Slot*& base, size_t bottom);
    void Enter(const Function& function, const Instruction*& at, Slot*& base, Slot* args);
    void CallNative(const Function& function, Slot* args, Slot self = Undefined, bool creates = false);
    void CallLibrary(const Function& function, Slot* args);
    void CallOpen(const Function& function, Slot* args, size_t count, Slot self, bool creates);
    void CallAny(Slot callee, Slot* args, size_t count, Slot self = Undefined, bool creates = false);
    size_t Unpack(Slot* args);
    bool CallOfFunction(Slot* args, size_t count, std::string_view name);
    void CallMethod(Slot* args, size_t count, Slot name);
    Slot NewObject(Slot callee);
    const Function& Typed(Slot callee, Slot* args, const Function& signature);
    Slot BindMethod(Slot object, const Function& method);
    void PushAll(Slot list, Slot from);
    void CopyAll(Slot object, Slot from);
    void Define(Slot object, Slot name, Slot value, int64_t as);
    void Extend(Slot type, Slot base);
    Slot Value(const Map::Entry& entry, Slot self);
    void CallHostMethod(Slot* args, size_t count, std::string_view name);
    Slot CallNested(const Function& function, const Slot* args, size_t count);
    void CallObjectMethod(Items& object, Slot* args, size_t count, std::string_view name);
    Slot GetMember(Items& object, std::string_view name);
    void SetMember(Items& object, std::string_view name, Slot value);
    std::string TextOfObject(Slot value);
    void Convert(const Function& function, Slot* args, size_t given, size_t first = 0);
    Slot NewPaused(const Function& function, const Slot* args, size_t count);
    void Pause(const Instruction& yield, const Instruction* at, Slot* base);
    Slot IteratorOf(Slot value);
    Slot Iterable(Slot value);
    bool NextItem(Slot iterable, Slot& position, Slot& value);
    Slot FirstOf(Slot iterable, size_t count);
    void EndLoop(Slot iterable);
    [[noreturn]] void RaiseValue(Slot value);
    [[noreturn]] static void RefuseCall(Slot callee, Slot name);
    Slot Primitive(Slot value);
    double NumberOf(Slot value);
    int Compare(Slot a, Slot b);
    bool Equal(Slot a, Slot b);
    Slot Add(Slot a, Slot b);
    // Basic
    Slot Plus(Slot a, Slot b);
    void SetOnError(const Instruction& at);
    void Recover(Handler handler, const Instruction*& at, Slot* base);
    const Instruction* Resume(const Instruction& at, Slot* base);
    void CallMember(Slot* args, size_t count, Slot name, bool stores);
    Slot CallIndexed(Items& object, const ClassDetails::Member& property, Slot* args, size_t count, bool stores);
    Slot GetElement(Slot object, Slot index);
    void SetElement(Slot object, Slot index, Slot value);
    Slot MakeError(const Error& error);
    void Poll(Slot* base);
    void Clean(const Slot* end);
    void AskHost();

    Heap& heap;
    HostObjects& objects;
    std::unique_ptr<Slot[]> stack;
    std::vector<Frame> frames;
    std::vector<Handler> handlers;
    std::atomic<bool> due = false;     // the host is to be asked: set by the system's timer thread
    uintptr_t outermost = 0;           // where the thread's stack was when the script began
    struct Paused* running = nullptr;  // the innermost generator at work
    Slot* used = nullptr;              // where the values of the innermost native routine end
    std::deque<Function> natives;
    std::map<std::string, std::shared_ptr<const class Pattern>> patterns;
};

}  // namespace script
