/*
 * Starts a script, keeps it going and deals with whatever goes wrong in it. Run sets the state
 * back and pushes the first frame; Execute drives the instruction loop and hands each exception to
 * a handler of the script or, when none is left, to its own caller. Native routines come back in
 * through CallBack, which nests another Execute on the same slots, frames and handlers. The timer
 * thread does no more than set a flag, so the host is asked and the heap cleaned on the script's
 * own thread.
 */
#include "script/machine/Machine.h"

#include <algorithm>
#include <cstring>

#include "vcl/Windows.h"

namespace script {

// Functions with few registers reach this limit before the slots run out: at 10 slots a call, the
// 1,048,576 slots would hold some 100,000 calls.
static constexpr size_t DeepestCall = 50000;

// Steps of a script take anything from a nanosecond to a second, so nothing but a clock can tell when to ask.
namespace {
class Clock {
public:
    // The flag must outlive the clock, as the timer thread writes to it until the destructor is
    // through. A period of 20 milliseconds makes fifty ticks a second. The tick is a single store,
    // short enough to run in the timer thread itself.
    explicit Clock(std::atomic<bool>& due) {
        constexpr DWORD period = 20;
        const auto tick = [](void* due, BOOLEAN) { static_cast<std::atomic<bool>*>(due)->store(true); };
        if (!CreateTimerQueueTimer(&handle, nullptr, tick, &due, period, period, WT_EXECUTEINTIMERTHREAD))
            throw Error("There is no timer left to run the script with");
    }
    Clock(const Clock&) = delete;
    ~Clock() { DeleteTimerQueueTimer(nullptr, handle, INVALID_HANDLE_VALUE); }  // waits for a tick at work

private:
    HANDLE handle = nullptr;
};
}  // namespace

Machine::Machine(Heap& heap, HostObjects& objects) : heap(heap), objects(objects), stack(new Slot[StackSize]) {
    memset(static_cast<void*>(stack.get()), 0, Globals * sizeof(Slot));
}

// Global variables keep their values from one run to the next: clearing begins behind them. A main
// function with 17000 registers gets 616 slots cleared, one with 16384 or fewer none.
void Machine::Run(const Function& main) {
    frames.clear();
    handlers.clear();
    outermost = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
    Depth = 0;
    used = nullptr;
    running = nullptr;
    // Lives until Run is left, by an error too, so that no tick comes after the script.
    const Clock clock(due);
    std::fill(stack.get() + Globals, stack.get() + std::max(Globals, main.registers), Slot{});
    frames.push_back({&main, main.code.data(), stack.get()});
    Execute();
}

Machine::Inner::Inner(Machine& machine, size_t count) : machine(machine), before(machine.used) {
    // The host's thread may have little room left, and native routines need different amounts of it.
    const auto here = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
    // The thread's stack grows downwards, so the difference is what has been used since Run began:
    // at most 409,600 bytes.
    if (machine.outermost - here > 400 << 10) throw Error("Functions call each other too deeply");
    // Above everything that the calling native routine may still need.
    const Frame& caller = machine.frames.back();
    // A native routine called by another has no frame of its own, so the registers of the
    // innermost frame don't tell enough: "used" may lie higher.
    Slot* const end = std::max(caller.base + caller.function->registers, machine.used);
    base = end + 10;
    if (base + count + 1000 > machine.stack.get() + StackSize) throw Error("Functions call each other too deeply");
    // Clean gives the heap one unbroken range of slots, this gap included, so no old values may
    // stay in it.
    std::fill(end, base, Slot{});
    machine.used = base + count;
}
Machine::Inner::~Inner() {
    // Happens when an error passes through as well; otherwise the space of the failed call would
    // stay taken.
    machine.used = before;
}

Slot Machine::CallBack(Slot callee, const Slot* args, size_t count, Slot self) {
    // One slot more than there are arguments: the callee comes first, and its slot receives the
    // result.
    const Inner inner(*this, count + 1);
    Slot* const base = inner.base;
    base[0] = callee;
    for (size_t i = 0; i < count; i++) base[i + 1] = args[i];
    const size_t depth = frames.size();
    CallAny(callee, base, count, self);
    // A native callee is finished by now, while a script function has only got its frame. Execute
    // must run just in the second case, or it would go on with the caller's frame.
    if (frames.size() > depth) Execute();
    return base[0];
}

// Runs the innermost frame until it returns.
void Machine::Execute(size_t firstHandler) {
    // Handlers below firstHandler belong to outer calls and are left alone. If no handler here
    // takes an error, the frame that was to run goes too: called with 4 frames, this leaves 3
    // behind for the caller.
    const size_t bottom = frames.size();
    const Instruction* at = frames.back().at;
    Slot* base = frames.back().base;
    for (;;) {
        Error problem("");
        try {
            // Takes "at" and "base" by reference, so after an exception they still tell where the
            // script was.
            Loop(at, base, bottom);
            return;
        } catch (const Error& error) {
            problem = error;
        } catch (const std::bad_alloc&) {
            problem = Error("There is not enough memory");
        } catch (const std::exception& error) {
            problem = Error(error.what());
        }
        frames.back().at = at;
        for (size_t i = frames.size(); i-- && !problem.line;) {  // the library's own classes have no lines to show
            const Function& function = *frames[i].function;
            if (function.module.empty() && i) continue;
            // "at" is already behind the instruction at work: at index 5, the line of instruction
            // 4 counts. The bounds cover a function that has not begun and an index past the last
            // line.
            const size_t index = size_t(frames[i].at - function.code.data());
            problem.line = function.lines[std::min(index ? index - 1 : 0, function.lines.size() - 1)];
            problem.module = function.module;
        }
        while (handlers.size() > firstHandler && handlers.back().active) handlers.pop_back();
        // An error that stops the script can't be caught by it, whatever handlers there are.
        if (problem.stops || handlers.size() <= firstHandler) {
            handlers.resize(firstHandler);
            frames.resize(bottom - 1);
            throw problem;
        }
        const Handler handler = handlers.back();
        handlers.pop_back();
        // Drops the functions called since the handler was set; the one that set it becomes the
        // innermost again.
        frames.resize(handler.frame);
        at = handler.target;
        base = frames.back().base;
        Slot& caught = base[handler.variable];
        // A value thrown by the script arrives as it is; errors of the machine become an object
        // first.
        caught = problem.value.bits ? problem.value : MakeError(problem);
        auto* const map = As<Map>(caught);
        if (map && !map->Find("line")) {  // made by the script
            map->Put(heap, "line", RealSlot(problem.line), Map::Hidden);
            map->Put(heap, "module", AnyObject(heap.NewText(problem.module).o), Map::Hidden);
        }
        // A line of 0 means that the exception has not been raised before. Later raises keep the
        // first place.
        if (Items* const made = ExceptionIn(caught); made && !made->slots[LineField].i) {
            made->slots[LineField].i = problem.line;
            made->slots[ModuleField] = heap.NewText(problem.module);
        }
        if (handler.kind != Handler::Try) Recover(handler, at, base);
    }
}

// "throw" and "raise".
void Machine::RaiseValue(Slot value) {
    Error error(ToText(value));
    error.value = value;
    auto* const thrown = As<Map>(value);
    // Says whether the value brings a message of its own. If not, JavaScript gets one that shows
    // what is in the value.
    const bool explained = IsText(value) || ExceptionIn(value) || (thrown && thrown->Find("message"));
    if (!explained && frames.back().function->isJavaScript) {
        error = Error("The script threw " + Inspect(value));
        error.value = value;
    }
    if (const Items* const made = ExceptionIn(value)) {
        if (made->type->name == "EAbort") error.wanted = true;
        // Still 0 at the first raise, which makes Execute look for the line; when raised again,
        // the old line stays.
        error.line = int(made->slots[LineField].i);
        error.module = View(made->slots[ModuleField]);
    }
    if (auto* const map = As<Map>(value)) {
        if (const auto* const line = map->Find("line")) {  // raised again
            error.line = int(ToNumber(line->value));
            if (const auto* const module = map->Find("module")) error.module = ToText(module->value);
        }
    }
    throw error;
}

Slot Machine::MakeError(const Error& error) {
    Map* const map = heap.NewMap();
    const bool type = error.cause == Cause::Nil || error.cause == Cause::Conversion;
    map->prototype = Prototype(type                           ? Standard::TypeError
                               : error.cause == Cause::Range  ? Standard::RangeError
                               : error.cause == Cause::Syntax ? Standard::SyntaxError
                                                              : Standard::Error);
    map->Put(heap, "message", AnyObject(heap.NewText(error.what()).o), Map::Hidden);
    // Execute has cut the frames already, so this asks for the language of the function that
    // catches, not of the one that failed.
    if (!frames.back().function->isJavaScript)  // where the prototype has it
        map->Put(heap, "name", AnyObject(heap.NewText(error.name).o), Map::Hidden);
    map->Put(heap, "line", RealSlot(error.line), Map::Hidden);
    map->Put(heap, "module", AnyObject(heap.NewText(error.module).o), Map::Hidden);
    map->Put(heap, "(cause)", RealSlot(double(error.cause)), Map::Hidden);
    return AnyObject(map);
}

void Machine::Poll(Slot* base) {
    if (heap.WantsCleaning()) Clean(base);
    Tick();
}

// End: behind the last value that somebody may know.
void Machine::Clean(const Slot* end) {
    const Frame& frame = frames.back();
    heap.Clean(stack.get(), std::max({end, static_cast<const Slot*>(frame.base + frame.function->registers),
                                      static_cast<const Slot*>(used)}));
    // Asked only after cleaning, when what is left is really in use.
    if (!heap.IsFull()) return;
    Error error("The script needs too much memory");
    error.stops = true;  // there is no room to go on with
    throw error;
}

void Machine::AskHost() {
    // Reset before asking, so that a tick during onPoll counts for the next time instead of
    // getting lost.
    due = false;
    if (!onPoll) return;
    try {
        onPoll();
    } catch (const std::exception& reason) {
        Error error(reason.what());
        error.stops = true;
        throw error;
    }
}

// The arguments stay where they are and become the first registers of the function. Both checks
// come before any change, so a refused call leaves the caller as the innermost frame.
void Machine::Enter(const Function& function, const Instruction*& at, Slot*& base, Slot* args) {
    if (args + function.registers + 1000 > stack.get() + StackSize || frames.size() > DeepestCall)
        throw Error("Functions call each other too deeply");
    if (function.code.empty())
        throw Error("'" + function.entry +
                    (function.owner ? "' is abstract: the class of this object doesn't have it" : "' has no body"));
    frames.back().at = at;
    const size_t passed = function.params.size() + function.captured.size() + function.extras;
    // The caller has filled the slots before these. With 2 parameters, 1 captured value, 1 extra
    // and 10 registers, slots 4 to 9 are cleared.
    for (Slot *slot = args + passed, *end = args + function.registers; slot < end; slot++) *slot = {};
    frames.push_back({&function, function.code.data(), args});
    at = function.code.data();
    base = args;
    // Comes after the new frame is in place, as Clean and error lines go by the innermost frame. A
    // relaxed load will do: seeing the flag late only delays the question.
    if (due.load(std::memory_order_relaxed) || heap.WantsCleaning()) Poll(base);
}

void Machine::CallNative(const Function& function, Slot* args, Slot self, bool creates) {
    if (heap.WantsCleaning()) Clean(args + function.params.size() + 1);
    // Fetched before the routine runs, because the object is gone afterwards and Forget needs its
    // address.
    void* const freed = function.frees ? objects.Get(args[0].i) : nullptr;
    Call call{args, heap, objects, *this, self, creates};
    if (function.frees) {
        if (!freed || !objects.IsMade(args[0].i)) return;
        function.native.run(call);
        objects.Forget(freed);
        return;
    }
    function.native.run(call);
    // The routine leaves a pointer in the slot; scripts get a number for it instead, which can be
    // checked at each use.
    if (function.result->kind == Kind::Host) args[0].i = objects.Find(args[0].p, function.result->host, function.makes);
}

Slot Machine::CheckedFromAny(Slot value, const Type* type) {
    if (type->kind == Kind::Real && IsObject(value) && frames.back().function->isJavaScript)
        return RealSlot(NumberOf(value));
    const Slot result =
        type->kind == Kind::Text && !IsText(value) ? heap.NewText(TextOf(value)) : FromAny(heap, value, type);
    // The class must be the very same one. The number 0, for no object, fits every class.
    if (type->kind == Kind::Host && result.i && objects.ClassOf(result.i) != type->host)
        throw Error("'" + type->name + "' is expected here, not '" + objects.ClassOf(result.i)->name + "'");
    return result;
}

// Arguments of the type Any become what the function wants, and what is missing gets its default.
void Machine::Convert(const Function& function, Slot* args, size_t given, size_t first) {
    // "first" passes over slots that are no arguments, such as the object of a method. The
    // parameter that collects the rest is left out too: with 3 parameters and a rest of 1, only
    // slots 0 and 1 are converted.
    for (size_t i = first; i + function.rest < function.params.size(); i++) {
        const Function::Param& param = function.params[i];
        if (param.reference) throw Error("'" + function.entry + "' changes a variable and can't be called like this");
        if (i < given)
            args[i] = heap.Copy(CheckedFromAny(args[i], param.type), param.type);
        else if (param.optional)
            args[i] = param.value;
        else if (param.type->kind == Kind::Any)
            args[i] = Undefined;
        else
            throw Error("'" + function.entry + "' needs " + std::to_string(function.params.size() - first) + " values");
    }
}

}  // namespace script
