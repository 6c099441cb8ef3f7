// Routines of DLLs that a script declares as "external": its values take the form that the declared types have in
// memory, and back.
#include <cstring>

#include "core/GuardedCall.h"
#include "core/SysTools.h"
#include "script/machine/Machine.h"

namespace script {
namespace {

// A Real of 4 bytes is narrowed to a float whose bits stand in the low half. Other values keep
// their bits, and Put copies only as many low bytes as the type has.
uint64_t ToNative(Slot slot, const Type& type) {
    if (type.kind != Kind::Real || type.bytes == 8) return slot.bits;
    const float single = float(slot.d);
    uint32_t bits;
    memcpy(&bits, &single, sizeof bits);
    return bits;
}

Slot FromNative(uint64_t bits, const Type& type) {
    if (type.kind == Kind::Real && type.bytes == 4) {
        float single;
        memcpy(&single, &bits, sizeof single);
        return RealSlot(single);
    }
    // Only the lowest byte counts; whatever the routine left above it is ignored.
    if (type.kind == Kind::Bool) return IntSlot((bits & 0xFF) != 0);
    if (type.kind != Kind::Int || type.bytes == 8) return {.bits = bits};
    // Shifting up and back replaces the bytes above the type: with one byte, 0xFF becomes 255 when
    // unsigned, by a logical shift, and -1 when signed, by an arithmetic one.
    const int unused = 64 - 8 * type.bytes;
    return IntSlot(type.isUnsigned ? int64_t(bits << unused >> unused) : int64_t(bits << unused) >> unused);
}

// An argument that lies in memory while the routine runs: a text, a variable or the elements of an array.
struct Buffer {
    std::string bytes;
    // At most one of items and variable is set, and it says where the bytes go afterwards. With
    // neither, as for a text, what the routine changed is dropped.
    Items* items = nullptr;
    Slot* variable = nullptr;
    const Type* type = nullptr;

    uint64_t Address() { return reinterpret_cast<uint64_t>(bytes.data()); }
    void Put(size_t index, Slot slot) {
        const uint64_t value = ToNative(slot, *type);
        memcpy(bytes.data() + index * type->bytes, &value, type->bytes);
    }
    Slot Get(size_t index) const {
        uint64_t value = 0;
        memcpy(&value, bytes.data() + index * type->bytes, type->bytes);
        return FromNative(value, *type);
    }
};

bool IsPlain(const Type& type) {
    return type.kind == Kind::Int || type.kind == Kind::Real || type.kind == Kind::Bool;
}

}  // namespace

void Machine::CallLibrary(const Function& function, Slot* args) {
    // The address is kept in the function, so onLoad is asked only until it has found one.
    if (!function.address) {
        if (onLoad) function.address = onLoad(function.entry, function.library);
        if (!function.address) throw Error("'" + function.entry + "' isn't found in '" + function.library + "'");
    }
    const size_t count = function.params.size();
    std::vector<uint64_t> native(std::max<size_t>(count, 4));
    // All buffers are made at once and the vector doesn't grow later: a short string keeps its
    // bytes inside itself, so moving a Buffer would spoil the address already put into native.
    std::vector<Buffer> buffers(count);
    for (size_t i = 0; i < count; i++) {
        const Function::Param& param = function.params[i];
        const Type& type = *param.type;
        Buffer& buffer = buffers[i];
        const Slot value = param.reference ? *args[i].ref : args[i];
        // Elements are packed at their declared width. A null array becomes an empty buffer, whose
        // address still isn't null.
        if (type.element && IsPlain(*type.element)) {
            buffer.type = type.element;
            buffer.items = static_cast<Items*>(value.o);
            const size_t length = buffer.items ? buffer.items->slots.size() : 0;
            buffer.bytes.resize(length * type.element->bytes);
            for (size_t n = 0; n < length; n++) buffer.Put(n, buffer.items->slots[n]);
        } else if (type.kind == Kind::Text && !param.reference) {
            buffer.bytes = View(value);
        } else if (IsPlain(type) && param.reference) {
            buffer.type = &type;
            buffer.variable = args[i].ref;
            // Put fills only the bytes of the type; resize has set the others to 0.
            buffer.bytes.resize(8);
            buffer.Put(0, value);
        } else if (IsPlain(type)) {
            native[i] = ToNative(value, type);
            continue;
        } else {
            throw Error("'" + param.name + "' has a type that DLLs don't know");
        }
        native[i] = buffer.Address();
    }

    uint64_t result[2] = {};
    uint32_t fault;
    {
        const TOutsideCall outside;
        fault = GuardedCallRoutine(function.address, native.data(), count, result);
    }
    // Thrown before anything is copied back, so variables and arrays keep their old values after a
    // crash.
    if (fault) throw Error("'" + function.entry + "' in '" + function.library + "' has crashed");

    for (const Buffer& buffer : buffers) {
        if (buffer.variable) *buffer.variable = buffer.Get(0);
        if (buffer.items)
            for (size_t n = 0; n < buffer.items->slots.size(); n++) buffer.items->slots[n] = buffer.Get(n);
    }
    const Type& type = *function.result;
    // A null pointer skips this branch and becomes a slot of zero bits below.
    if (type.kind == Kind::Text && result[0]) {
        const uint64_t text[4] = {result[0]};
        uint64_t length[2];
        // The pointer comes from the DLL, so strlen runs guarded too: a bad one raises an error
        // here.
        if (GuardedCallRoutine(reinterpret_cast<void*>(&strlen), text, 1, length))
            throw Error("'" + function.entry + "' in '" + function.library + "' returned no text");
        args[0] = heap.NewText({reinterpret_cast<const char*>(result[0]), length[0]});
    } else if (type.kind != Kind::Void) {
        if (!IsPlain(type) && type.kind != Kind::Text) throw Error("DLLs can't return this type");
        // A Real is taken from result[1], everything else from result[0].
        args[0] = FromNative(result[type.kind == Kind::Real], type);
    }
}

}  // namespace script
