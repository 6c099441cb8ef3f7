#pragma once
// Runs compiled functions. Whatever a script does wrong ends in an Error with its line; nothing here trusts a value
// that a script could have made: indexes, divisors, objects and the depth of calls are checked.
#include <functional>
#include <memory>

#include "script/Code.h"

namespace script {

class Machine {
public:
    static constexpr size_t Globals = 16384;  // registers of the main parts, which are the global variables

    Machine(Heap& heap, HostObjects& objects);

    void Run(const Function& main);
    // For native routines that call back: a function in a slot of the type Any.
    Slot CallBack(Slot function, const Slot* args, size_t count);
    Slot& Global(size_t index) { return stack[index]; }

    // Asked now and then while a script runs; it may raise to stop it.
    std::function<void()> onPoll;
    // Finds an external routine; null when there is none.
    std::function<void*(const std::string& entry, const std::string& library)> onLoad;

private:
    struct Frame {
        const Function* function;
        const Instruction* at;
        Slot* base;
    };
    struct Handler {
        size_t frame;
        const Instruction* target;
        uint16_t variable;
    };

    void Execute();
    void Loop(const Instruction*& at, Slot*& base, size_t bottom);
    void Enter(const Function& function, const Instruction*& at, Slot*& base, Slot* args);
    void CallNative(const Function& function, Slot* args);
    void CallLibrary(const Function& function, Slot* args);
    void CallAny(Slot callee, Slot* args, size_t count);
    void CallMethod(Slot* args, size_t count, std::string_view name);
    void CallHostMethod(Slot* args, size_t count, std::string_view name);
    void Convert(const Function& function, Slot* args, size_t given, size_t first = 0);
    Slot CheckedFromAny(Slot value, const Type* type);
    Slot GetAny(Slot object, std::string_view name);
    void SetAny(Slot object, std::string_view name, Slot value);
    Slot GetAnyItem(Slot object, Slot index);
    void SetAnyItem(Slot object, Slot index, Slot value);
    Slot List(Slot object, bool keys);
    Slot Add(Slot a, Slot b);
    Slot MakeError(const Error& error);
    void Poll(Slot* base);

    Heap& heap;
    HostObjects& objects;
    std::unique_ptr<Slot[]> stack;
    std::vector<Frame> frames;
    std::vector<Handler> handlers;
    int fuel = 0, nested = 0;
};

// The methods of texts and arrays in JavaScript: args[0] is the object and makes room for the result.
bool CallValueMethod(Call& call, size_t count, std::string_view name);

}  // namespace script
