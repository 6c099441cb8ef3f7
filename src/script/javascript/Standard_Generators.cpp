// Generators: functions that wait at each "yield", with all that they know kept aside; and loops over whatever gives
// one value after the other.
#include "script/javascript/Standard.h"

namespace script {
namespace {

Slot Answer(Task& task, Slot value, bool done) {
    const Held keep(IsObject(value) ? ObjectOf(value) : nullptr);
    Map* const map = task.heap.NewMap();
    map->Put(task.heap, "value", value);
    map->Put(task.heap, "done", AnyBool(done));
    return AnyObject(map);
}

template <Paused::Go go>
Slot GoOn(Task& task) {
    auto* const paused = As<Paused>(task.This());
    if (!paused) throw Error("This is no generator");
    const Slot value = task.machine.GoOn(*paused, task.Arg(0), go);
    return Answer(task, value, paused->done);
}

Slot Itself(Task& task) {
    return task.This();
}

constexpr Method OfGenerators[] = {{"next", GoOn<Paused::Next>},
                                   {"return", GoOn<Paused::Leave>},
                                   {"throw", GoOn<Paused::Throw>},
                                   {IteratorName, Itself}};

}  // namespace

constinit const Methods GeneratorMethods = OfGenerators;

void Paused::Trace(Heap& heap) {
    Extended::Trace(heap);
    for (const Slot slot : slots) heap.Mark(slot);
}

// What a call of a generator returns: nothing of it runs yet. The values in "args" are all that it begins with.
Slot Machine::NewPaused(const Function& function, const Slot* args, size_t count) {
    Paused* const paused = heap.Make<Paused>(&function);
    heap.Grow(paused, function.registers * sizeof(Slot));
    paused->slots.assign(args, args + count);
    paused->slots.resize(function.registers, Slot{});
    paused->at = function.code.data();
    return AnyObject(paused);
}

// Runs it up to its next "yield", or to its end.
Slot Machine::GoOn(Paused& paused, Slot value, int64_t go) {
    if (paused.running) throw Error("This generator is at work already");
    const bool begins = paused.at == paused.function->code.data();
    if (!paused.done && begins && go != Paused::Next) paused.done = true;
    if (paused.done) {
        if (go == Paused::Throw) RaiseValue(value);
        return go == Paused::Leave ? value : Undefined;
    }
    const Held keep(&paused);
    const Inner inner(*this, paused.slots.size());
    std::copy(paused.slots.begin(), paused.slots.end(), inner.base);
    if (!begins) {
        inner.base[paused.answer] = value;
        inner.base[paused.answer + 1].i = go;
    }
    const size_t firstHandler = handlers.size();
    frames.push_back({paused.function, paused.at, inner.base});
    for (const auto& [target, variable] : paused.handlers) handlers.push_back({frames.size(), target, variable});
    struct Running {
        ~Running() { now = before, paused.running = false; }
        Paused *&now, *before, &paused;
    } const running{this->running, this->running, paused};
    this->running = &paused;
    paused.running = paused.done = true;  // unless it comes to a "yield"
    Execute(firstHandler);
    return inner.base[0];
}

void Machine::Pause(const Instruction& yield, const Instruction* at, Slot* base) {
    Paused& paused = *running;
    paused.done = false;
    paused.at = at;
    paused.answer = yield.a;
    paused.slots.assign(base, base + paused.slots.size());
    paused.handlers.clear();
    while (!handlers.empty() && handlers.back().frame == frames.size()) {
        paused.handlers.insert(paused.handlers.begin(), {handlers.back().target, handlers.back().variable});
        handlers.pop_back();
    }
    base[0] = base[yield.a];
    frames.pop_back();
}

// ---- Loops

// What gives the values of an object that says itself what is in it; nothing for any other.
Slot Machine::IteratorOf(Slot value) {
    if (As<Paused>(value)) return {.o = ObjectOf(value)};
    if (!As<Map>(value) && !As<Closure>(value)) return {};
    const Slot method = GetAny(value, heap.Name(IteratorName));
    if (!As<Closure>(method)) return {.o = As<Closure>(GetAny(value, heap.Name("next"))) ? ObjectOf(value) : nullptr};
    const Slot iterator = CallBack(method, nullptr, 0, value);
    if (As<Map>(iterator) || As<Paused>(iterator)) return {.o = ObjectOf(iterator)};
    return List(iterator, false);
}

// What a loop holds: an array, or something with "next".
Slot Machine::Iterable(Slot value) {
    const auto* const items = As<Items>(value);
    if (items && items->type == &AnyArrayType) return {.o = ObjectOf(value)};
    const Slot iterator = IteratorOf(value);
    return iterator.o ? iterator : List(value, false);
}

// Gives the next value of what Iterable returned; false at the end, where a generator gives its result. Position: of
// arrays.
bool Machine::NextItem(Slot iterable, Slot& position, Slot& value) {
    if (const auto* const items = As<Items>(iterable.o)) {
        const bool more = size_t(position.i) < items->slots.size();
        value = more ? items->slots[size_t(position.i++)] : Undefined;
        return more;
    }
    if (auto* const paused = As<Paused>(iterable.o)) {
        value = GoOn(*paused, Undefined, Paused::Next);
        return !paused->done;
    }
    const Slot iterator = AnyObject(iterable.o);
    const Slot step = CallBack(GetAny(iterator, heap.Name("next")), nullptr, 0, iterator);
    const Held keep(IsObject(step) ? ObjectOf(step) : nullptr);
    const bool done = Truth(GetAny(step, heap.Name("done")));
    value = GetAny(step, heap.Name("value"));
    return !done;
}

// The first of them as an array: a generator may have no end.
Slot Machine::FirstOf(Slot iterable, size_t count) {
    if (As<Items>(iterable.o)) return iterable;
    const Held keep(iterable.o);
    Items* const list = heap.NewItems(&AnyArrayType, 0);
    const Held keepList(list);
    Slot position{}, item{};
    while (list->slots.size() < count && NextItem(iterable, position, item)) {
        heap.Push(list, item);
        Tick();
    }
    if (list->slots.size() == count) EndLoop(iterable);
    return {.o = list};
}

// A loop is left: the generator does what it wants done at last.
void Machine::EndLoop(Slot iterable) {
    if (auto* const paused = As<Paused>(iterable.o); paused && !paused->done && !paused->running)
        GoOn(*paused, Undefined, Paused::Leave);
}

}  // namespace script
