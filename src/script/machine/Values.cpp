/*
 * Holds the values of a running script: UTF-8 helpers, the heap with its cleaning, and the
 * conversions between typed slots and those of the type Any. New objects are chained behind First
 * and counted in Used; Clean marks what can be reached from the given slots and from pinned
 * objects, then deletes the rest. The heap's own methods never call Clean, so an object that is
 * still being built may be held by a local variable alone. A typed slot doesn't know what it
 * holds, so ToAny and FromAny need its type, and a wrong one would take numbers for addresses.
 * What fails raises an Error.
 */
#include "script/machine/Values.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "script/machine/Code.h"

namespace script {

// Some of these are recognised by their address, so a copy wouldn't do: ToAny looks for
// BasicBoolType, FromAny for FreedType and IsGap for AnyArrayType.
const Type VoidType{Kind::Void, "nothing"}, IntType{.kind = Kind::Int, .name = "integer", .bytes = 4},
    RealType{Kind::Real, "real"}, BoolType{Kind::Bool, "boolean"}, TextType{Kind::Text, "string"},
    CharType{Kind::Text, "char"}, SetType{Kind::Set, "set"}, AnyType{Kind::Any, "variant"}, NilType{Kind::Nil, "nil"},
    AnyArrayType{Kind::Array, "array", &AnyType}, FreedType{Kind::Class, "freed object"},
    BasicBoolType{Kind::Bool, "boolean"};

// Climbs from the type to its base classes, so a type inherits from itself, too. A type without
// details ends the climb.
bool Inherits(const Type* type, const Type* base) {
    while (type && type != base) type = type->details ? type->details->base : nullptr;
    return type;
}

size_t LetterCount(std::string_view text) {
    // Bytes of the form 10xxxxxx continue a character and don't count: "äb" is C3 A4 62 and gives
    // 2. The count of two joined texts is therefore the sum of their counts, which Join relies on.
    return size_t(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

std::string_view LetterRange(std::string_view text, int64_t first, int64_t count) {
    const auto skip = [&](size_t from, int64_t letters) {
        while (letters > 0 && from < text.size()) {
            // At least one byte is passed each time, so a stray continuation byte at the start
            // can't stop the walk. Past the end, or with a count of 0 or less, the range comes out
            // empty.
            do from++;
            while (from < text.size() && (text[from] & 0xC0) == 0x80);
            letters--;
        }
        return from;
    };
    const size_t begin = skip(0, first), end = skip(begin, count);
    return text.substr(begin, end - begin);
}

unsigned LetterCode(std::string_view text) {
    if (text.empty()) return 0;
    // Bytes missing at the end count as 0, so a text cut in the middle of a character isn't read
    // beyond its end. "€" is E2 82 AC: 0x2000, 0x80 and 0x2C make 0x20AC.
    const auto byte = [&](size_t i) { return i < text.size() ? unsigned(text[i]) & 0x3F : 0; };
    const unsigned first = uint8_t(text[0]);
    if (first < 0xC0) return first;
    if (first < 0xE0) return (first & 0x1F) << 6 | byte(1);
    if (first < 0xF0) return (first & 0xF) << 12 | byte(1) << 6 | byte(2);
    return (first & 7) << 18 | byte(1) << 12 | byte(2) << 6 | byte(3);
}

std::string LetterText(unsigned code) {
    if (code < 0x80) return std::string(1, char(code));
    std::string text;
    if (code >= 0x10000)
        text = {char(0xF0 | code >> 18), char(0x80 | (code >> 12 & 0x3F)), char(0x80 | (code >> 6 & 0x3F))};
    else if (code >= 0x800)
        text = {char(0xE0 | code >> 12), char(0x80 | (code >> 6 & 0x3F))};
    else
        text = {char(0xC0 | code >> 6)};
    // The branches above leave out the last byte, which has the same form for all lengths: for
    // 0xE4 they give C3, and A4 is added here.
    return text + char(0x80 | (code & 0x3F));
}

std::string Lower(std::string_view text) {
    std::string lower(text);
    for (char& c : lower) c = c >= 'A' && c <= 'Z' ? char(c + 32) : c;
    return lower;
}

size_t Letters(Slot slot) {
    auto* const text = static_cast<Text*>(slot.o);
    if (!text) return 0;
    // UINT32_MAX stands for "not counted yet". A text never changes, so the count can stay with
    // it.
    if (text->letters == UINT32_MAX) text->letters = uint32_t(LetterCount(text->View()));
    return text->letters;
}
std::string_view LetterAt(Slot text, int64_t index) {
    const size_t count = Letters(text);
    // As an unsigned number a negative index is huge, so one comparison catches both ends.
    if (uint64_t(index) >= count)
        throw Error("There is no character " + std::to_string(index + 1) + " in this text of " + std::to_string(count));
    const std::string_view view = View(text);
    // With as many characters as bytes the place is known at once; otherwise LetterRange must walk
    // there from the start.
    return count == view.size() ? view.substr(size_t(index), 1) : LetterRange(view, index, 1);
}

// ---- Heap

Heap::~Heap() {
    while (First) Delete(std::exchange(First, First->next));
}

// Memory up to 2048 bytes comes in steps of 32, and the number of steps is also the number of its
// free list: 40 bytes take 2 steps and come from Free[2]. List 0 means that the system's memory is
// used.
void* Heap::Take(size_t size) {
    const size_t list = StepsOf(size);
    if (!list) return ::operator new(size);
    // A free piece keeps the address of the next one in its own first bytes, so the lists need no
    // memory.
    if (void* const old = Free[list]) {
        Free[list] = *static_cast<void**>(old);
        return old;
    }
    // What is left of the old chunk isn't used any more. A new chunk is larger than any piece, and
    // chunks live as long as the heap.
    if (RoomLeft < list * Step) {
        Chunks.push_back(std::make_unique_for_overwrite<char[]>(Chunk));
        Room = Chunks.back().get();
        RoomLeft = Chunk;
    }
    RoomLeft -= list * Step;
    return std::exchange(Room, Room + list * Step);
}

// The size must lead to the same list as it did in Take, or the piece would later be handed out
// with a wrong length.
void Heap::GiveBack(void* memory, size_t size) {
    const size_t list = StepsOf(size);
    if (!list) return ::operator delete(memory);
    *static_cast<void**>(memory) = std::exchange(Free[list], memory);
}

void Heap::Delete(Object* object) {
    // Read before the destructor runs, as the object is gone after it. With steps at 0 the memory
    // came from operator new and must go back there.
    const size_t size = object->steps * Step;
    if (!size) {
        delete object;
        return;
    }
    object->~Object();
    GiveBack(object, size);
}

void Heap::Reserve(size_t size, size_t before) {
    // One object may take up to Limit, all together twice that, as garbage counts until the next
    // cleaning. The first test also keeps the subtraction in the second from going below 0.
    if (size + before > Limit || Used > 2 * Limit - size) throw Error("The script needs too much memory");
}

// Only keeps the books: the caller gets the memory. Clean takes object->size off Used again, so
// both must grow by the same amount.
void Heap::Grow(Object* object, size_t bytes) {
    Reserve(bytes, object->size);
    object->size += bytes;
    Used += bytes;
}

// Puts the two parts behind one another in a single new object. The empty text is no object at
// all, and a single ASCII character is the shared one from Letter, so the result isn't always new
// and mustn't be written to.
Slot Heap::NewText(std::string_view first, std::string_view second) {
    const size_t length = first.size() + second.size();
    if (!length) return {};
    if (length == 1 && uint8_t(first.empty() ? second[0] : first[0]) < 128)
        return Letter(uint8_t(first.empty() ? second[0] : first[0]));
    const size_t size = sizeof(Text) + length;
    Reserve(size);
    if (length > UINT32_MAX) throw Error("This text gets too long");
    Text* const text = Add(new (Take(size)) Text, size);
    // Delete finds the way back for the memory by this, so it has to follow the real size with the
    // characters, not sizeof(Text).
    text->steps = StepsOf(size);
    text->length = uint32_t(length);
    text->letters = UINT32_MAX;  // counted when somebody asks
    char* const data = text->data;
    if (!first.empty()) memcpy(data, first.data(), first.size());
    if (!second.empty()) memcpy(data + first.size(), second.data(), second.size());
    return {.o = text};
}

// Appends without copying a long text each time, so a loop that builds one up doesn't get slower
// with the square of its length. Below 500 bytes both parts are simply copied; from there on the
// result points into a TextRoom with space to spare, which later joins fill.
Slot Heap::Join(Slot slot, std::string_view second) {
    const auto* const first = static_cast<const Text*>(slot.o);
    constexpr size_t worth = 500;
    if (!first || first->length < worth || second.empty()) {
        const Slot made = NewText(View(slot), second);
        auto* const text = static_cast<Text*>(made.o);
        // Who asks for the length after every step finds it counted.
        if (text && text->letters == UINT32_MAX && (!first || first->letters != UINT32_MAX))
            text->letters = (first ? first->letters : 0) + uint32_t(LetterCount(second));
        return made;
    }
    const size_t length = first->length + second.size();
    if (length > UINT32_MAX) throw Error("This text gets too long");
    // The address of the room shares its memory with the characters of a short text, so start has
    // to be asked first which of the two is there.
    auto* room = first->start == first->data ? nullptr : static_cast<TextRoom*>(first->room);
    // The room may be continued only where this text ends at its last used byte. If x + "b" has
    // been made already, x + "c" would overwrite that "b", so it gets a room of its own. A text of
    // 600 bytes and 10 more make a room of 1220.
    if (!room || first->start + first->length != room->memory.get() + room->used ||
        room->capacity - room->used < second.size()) {
        // Asked before Make, as the room gets its characters from the system at once, and Grow
        // would complain only afterwards.
        Reserve(length * 2);
        room = Make<TextRoom>(length * 2);
        Grow(room, length * 2);
        memcpy(room->memory.get(), first->start, room->used = first->length);
    }
    // Earlier texts in this room end before these bytes, so they stay as they are.
    memcpy(room->memory.get() + room->used, second.data(), second.size());
    room->used += second.size();
    Text* const text = Make<Text>();
    text->start = room->memory.get();
    text->room = room;
    text->length = uint32_t(length);
    text->letters = first->letters == UINT32_MAX ? UINT32_MAX : first->letters + uint32_t(LetterCount(second));
    return {.o = text};
}

Slot Heap::Letter(unsigned code) {
    if (code >= 128) return NewText(LetterText(code));
    if (!Letters[code]) {
        // Takes its memory from the system directly, which is why steps stays 0. It is pinned,
        // since Letters isn't looked through by Clean.
        Text* const text = Add(new (::operator new(sizeof(Text))) Text, sizeof(Text));
        text->length = text->letters = 1;
        text->data[0] = char(code);
        text->pinned = text->unique = true;
        Letters[code] = text;
    }
    return {.o = Letters[code]};
}

Slot Heap::Name(std::string_view name) {
    if (const auto found = Names.find(name); found != Names.end()) return {.o = found->second};
    const Slot slot = NewText(name);
    // The empty name and single ASCII characters are the same each time without the table.
    if (!slot.o || slot.o->unique) return slot;
    slot.o->pinned = slot.o->unique = true;
    // The key points to the characters of the text itself, so the text must be pinned before it
    // can serve here.
    Names.emplace(View(slot), static_cast<Text*>(slot.o));
    return slot;
}

Items* Heap::NewItems(const Type* type, size_t count) {
    // Multiplying a huge count could overflow and look small, so such a count asks for more than
    // Limit, which Reserve refuses.
    Reserve(count > Limit / sizeof(Slot) ? Limit + 1 : count * sizeof(Slot));
    Items* const items = Make<Items>();
    items->type = type;
    items->low = type->low;
    items->slots.resize(count, Slot{});
    Grow(items, count * sizeof(Slot));
    return items;
}
Map* Heap::NewMap() {
    return Make<Map>(this);
}
Closure* Heap::NewClosure(const Function* function) {
    Closure* const closure = Make<Closure>();
    closure->function = function;
    return closure;
}

// Gives a variable its first value. Fixed arrays, records and classes with isValue get an object
// of their own, with their parts filled the same way; Any begins as Empty, and the rest as zero
// bits, which are 0, false, nil or the empty text. An array from 1 to 10 gets 10 - 1 + 1 = 10
// slots.
Slot Heap::Default(const Type* type) {
    if (type->kind == Kind::Fixed) {
        Items* const items = NewItems(type, size_t(type->high - type->low + 1));
        for (Slot& slot : items->slots) slot = Default(type->element);
        return {.o = items};
    }
    return IsCopied(type) ? NewObject(type) : type->kind == Kind::Any ? Empty : Slot{};
}

Slot Heap::NewObject(const Type* type) {
    Items* const items = NewItems(type, type->fields.size());
    for (size_t i = 0; i < items->slots.size(); i++) items->slots[i] = Default(type->fields[i].type);
    return {.o = items};
}

// Copies what variables have to themselves and gives back the same slot for the rest, so class
// objects stay shared. With deep at 1 an array of arrays is copied but its inner arrays are
// shared; with 2 these are copied, too.
Slot Heap::Copy(Slot value, const Type* type, int deep) {
    if (deep && type->kind == Kind::Any) {
        const Items* const items = As<Items>(value);
        if (!items || items->type->kind != Kind::Array) return value;
        // The value has its tag taken off for the copy and put on again, as an array's slot has
        // none.
        return AnyObject(Copy({.o = ObjectOf(value)}, items->type, deep).o);
    }
    if ((!IsCopied(type) && !(deep && type->kind == Kind::Array)) || !value.o) return value;
    const Items* const from = static_cast<const Items*>(value.o);
    Items* const to = NewItems(from->type, from->slots.size());
    to->low = from->low;
    to->slots = from->slots;
    const Type* const element = type->element;
    // Numbers and texts can't change, so copying the slots was enough.
    if (element && element->kind <= Kind::Text) return {.o = to};
    if (!element) type = from->type;  // may inherit from the other one
    for (size_t i = 0; i < to->slots.size(); i++)
        to->slots[i] = Copy(from->slots[i], element ? element : type->fields[i].type, std::max(deep - 1, 0));
    return {.o = to};
}

// Fills the existing object and its existing parts instead of replacing them, so whoever refers to
// one of them sees the new contents.
void Heap::CopyInto(Slot target, Slot value, const Type* type) {
    if (target.o == value.o) return;
    if (!target.o || !value.o) throw Error(Cause::Nil, "There is nothing here (nil)");
    std::vector<Slot>& to = static_cast<Items*>(target.o)->slots;
    const std::vector<Slot>& from = static_cast<const Items*>(value.o)->slots;
    const size_t known = type->kind == Kind::Fixed ? to.size() : type->fields.size();
    // Only fields that the given type knows are copied: either object may have more of them if it
    // belongs to a derived class.
    for (size_t i = 0; i < std::min({to.size(), from.size(), known}); i++) {
        const Type* const part = type->kind == Kind::Fixed ? type->element : type->fields[i].type;
        if (IsCopied(part))
            CopyInto(to[i], from[i], part);
        else
            to[i] = from[i];
    }
}

Slot Heap::Pin(Slot object) {
    if (object.o) object.o->pinned = true;
    return object;
}

// Takes any bits at all. An integer that happens to equal an address merely keeps that object for
// one more round. Objects found go to Pending instead of being traced here, so a long chain
// doesn't use up the stack.
void Heap::Mark(Slot slot) {
    if (Tag(slot) == TagObject) slot.o = ObjectOf(slot);
    // No object lies below 4096 or above 48 bits, which sorts out most numbers and all tagged
    // values before the search.
    if (slot.bits < 4096 || slot.bits >> 48) return;
    // Anything may stand here: only what is known to be an object is touched.
    if (!std::binary_search(Known.begin(), Known.end(), slot.o) || slot.o->marked) return;
    slot.o->marked = true;
    Pending.push_back(slot.o);
}

void Text::Trace(Heap& heap) {
    // Otherwise the union holds characters, not an address.
    if (start != data) heap.Mark({.o = room});
}
void Extended::Trace(Heap& heap) {
    heap.Mark({.o = properties});
}
void Items::Trace(Heap& heap) {
    Extended::Trace(heap);
    const Kind kind = type && type->element ? type->element->kind : Kind::Any;
    // Such elements can't hold addresses, so large arrays of numbers cost nothing here. Records
    // have no element type, and all their slots are looked at.
    if (kind == Kind::Int || kind == Kind::Real || kind == Kind::Bool) return;
    for (const Slot slot : slots) heap.Mark(slot);
}
void Closure::Trace(Heap& heap) {
    Extended::Trace(heap);
    for (const Slot slot : captured) heap.Mark(slot);
}

// The slots from begin up to, but not including, end are the roots, along with pinned objects.
// Known must be complete and sorted before the first Mark, which searches it. At the end Threshold
// is set: with a Limit of 512 MB, 100 MB in use lead to the next cleaning at 200, and 400 MB to
// one at 456.
void Heap::Clean(const Slot* begin, const Slot* end) {
    Known.clear();
    for (Object* o = First; o; o = o->next) {
        Known.push_back(o);
        if (o->pinned) o->marked = true, Pending.push_back(o);
    }
    std::sort(Known.begin(), Known.end());
    for (const Slot* slot = begin; slot < end; slot++) Mark(*slot);
    while (!Pending.empty()) {
        Object* const object = Pending.back();
        Pending.pop_back();
        object->Trace(*this);
    }
    // link points to whatever leads to the current object, First or the next of the one before, so
    // taking an object out is a single assignment. Marks are removed on the way, ready for the
    // next cleaning.
    for (Object** link = &First; *link;) {
        Object* const object = *link;
        if (object->marked) {
            object->marked = false;
            link = &object->next;
        } else {
            *link = object->next;
            Used -= object->size;
            Delete(object);
        }
    }
    // Long before it is full: what is refused then is really needed.
    Threshold = std::max(Least, std::min(Used * 2, Used + (Limit - std::min(Used, Limit)) / 2));
}

// ---- Any

std::string NumberText(double value) {
    if (value != value) return "NaN";
    if (std::isinf(value)) return value > 0 ? "Infinity" : "-Infinity";
    // Whole numbers below 2^53 are exact and are written without exponent; -0 becomes "0".
    if (value == std::floor(value) && std::abs(value) < 0x1p53) return std::to_string(int64_t(value));
    // 15 digits hide the error of binary fractions: 0.1 + 0.2 gives "0.3".
    return PrintNumber(value, std::chars_format::general, 15);
}

std::string PrintNumber(double value, std::chars_format format, int digits) {
    // The largest double has 309 digits before the point. With sign and point, up to 89 digits
    // behind it fit in here.
    char text[400];
    if (value != value) return "nan";
    return {text, std::to_chars(text, text + sizeof text, value, format, digits).ptr};
}

std::from_chars_result ReadNumber(std::string_view text, double& value) {
    // std::from_chars takes no "+". In "+-5" it is left, so that this stays an error.
    if (text.starts_with('+') && !text.substr(1).starts_with('-')) text.remove_prefix(1);
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    // Here value hasn't been set, and the error is the same for too large and too small.
    if (result.ec != std::errc::result_out_of_range) return result;
    // The place of the first digit, counted from the point, tells which.
    text = text.substr(0, size_t(result.ptr - text.data()));
    const size_t mark = std::min(text.find_first_of("eE"), text.size()), point = std::min(text.find('.'), mark);
    double power = 0;
    if (mark < text.size()) ReadNumber(text.substr(mark + 1), power);
    // "1e400" has its point at 1 and its first digit at 0: 400 + 1 > 0 gives infinity. With
    // "1e-400" it is -399, which gives 0.
    const bool isLarge = power + double(point) > double(text.find_first_of("123456789"));
    value = std::copysign(isLarge ? INFINITY : 0.0, text[0] == '-' ? -1 : 1);
    return {result.ptr, std::errc()};
}

namespace {
struct Long {  // a number and what it lacks
    double high, low;
};
// Multiplies numbers of double precision and their remainders. The factors are split into halves
// short enough for exact partial products, which tell what rounding took from high; that goes into
// low.
Long Product(Long a, Long b) {
    const auto halves = [](double x) {
        const double big = x * 134217729, high = big - (big - x);
        return Long{high, x - high};
    };
    const double high = a.high * b.high;
    const Long x = halves(a.high), y = halves(b.high);
    const double lost = x.high * y.high - high + x.high * y.low + x.low * y.high + x.low * y.low;
    const double low = lost + a.high * b.low + a.low * b.high;
    return {high + low, high - (high + low) + low};
}
}  // namespace

double Power(double base, double exponent) {
    const double plain = std::pow(base, exponent), size = std::abs(exponent), large = std::abs(plain);
    // The system's function multiplies again and again for these, and each time loses a little.
    if (size != std::floor(size) || size > 1024 || !(large < 1e290 && large > 1e-290)) return plain;
    Long result{1, 0}, factor{base, 0};
    // Goes through the bits of the exponent: for 5, binary 101, the result takes base and then
    // base^4, while factor is squared in between.
    for (auto left = unsigned(size); left; left >>= 1) {
        if (left & 1) result = Product(result, factor);
        // After the last bit the square isn't needed and might overflow.
        if (left > 1) factor = Product(factor, factor);
    }
    if (exponent > 0) return result.high;
    // The rounded inverse times the result misses 1 by a little; adding that share of the inverse
    // corrects it.
    const double inverse = 1 / result.high;
    const Long back = Product({inverse, 0}, result);
    return inverse + (1 - back.high - back.low) * inverse;
}

int64_t ToInteger(double value) {
    // NaN fails this comparison and raises as well. The bound lies just below 2^63, and what
    // passes is cut towards 0: -2.7 gives -2.
    if (!(std::abs(value) < 9.2e18)) throw Error("The number " + NumberText(value) + " is no integer");
    return int64_t(value);
}

Slot ToAny(Slot value, const Type* type) {
    switch (type->kind) {
        case Kind::Int:
            // Any knows no integers, so those beyond 2^53 may lose their last digits.
            return RealSlot(double(value.i));
        case Kind::Real:
            // Brings NaN into one form, as other patterns of it could look like a tag.
            return AnyNumber(value.d);
        case Kind::Bool:
            return AnyBool(value.i != 0, type == &BasicBoolType);
        case Kind::Host:
            return AnyHost(value.i);
        case Kind::Class:
        case Kind::Pointer:
            return value.o ? AnyObject(value.o) : Null;
        case Kind::Nil:
            return Null;
        case Kind::Any:
            return value;
        case Kind::Void:
        case Kind::ClassOf:
            return Undefined;
        default:
            // An empty text has no object but must stay a text, so it is tagged even so, whereas a
            // class variable without an object became Null above.
            return AnyObject(value.o);
    }
}

std::string Describe(Slot any) {
    if (IsNumber(any)) return "a number";
    if (Tag(any) == TagBool) return "true or false";
    if (Tag(any) == TagHost) return "an object";
    if (Tag(any) == TagNone) return "nothing";
    Object* const object = ObjectOf(any);
    if (!object || As<Text>(object)) return "a text";
    return As<Closure>(object) ? "a function" : As<Items>(object) ? "an array" : "an object";
}

// Removes what is equal at both ends and looks at the rest: "lenght" and "length" leave "ht" and
// "th", which are swapped; "cout" and "count" leave a single "n". Texts of up to 3 bytes must be
// equal but for case, since nearly all of them would resemble one another.
bool Resembles(std::string_view a, std::string_view b) {
    const auto same = [](char x, char y) { return x == y || (IsLatin(x) && (x ^ y) == 32); };
    const bool enough = std::min(a.size(), b.size()) > 3;
    while (!a.empty() && !b.empty() && same(a.front(), b.front())) a.remove_prefix(1), b.remove_prefix(1);
    while (!a.empty() && !b.empty() && same(a.back(), b.back())) a.remove_suffix(1), b.remove_suffix(1);
    const size_t rest = std::max(a.size(), b.size());
    const bool swapped = a.size() == 2 && b.size() == 2 && same(a[0], b[1]) && same(a[1], b[0]);
    return !rest || (enough && (rest == 1 || swapped));
}

// The way back from ToAny, with the conversions that scripts expect: the text "12" becomes the
// integer 12. Objects aren't copied; the slot returned refers to the same one.
Slot FromAny(Heap& heap, Slot value, const Type* type) {
    const auto fail = [&]() -> Slot {
        throw Error(Cause::Conversion, "'" + type->name + "' is expected here, not " + Describe(value));
    };
    switch (type->kind) {
        case Kind::Int: {
            if (IsNumber(value)) return IntSlot(ToInteger(value.d));
            const double number = ToNumber(value);
            // NaN means that there is no number in it, as with undefined. A real variable takes
            // the NaN instead.
            return number == number ? IntSlot(ToInteger(number)) : fail();
        }
        case Kind::Real:
            return IsNumber(value) ? value : RealSlot(ToNumber(value));
        case Kind::Bool:
            return IntSlot(Truth(value));
        case Kind::Text: {
            if (IsText(value)) return {.o = ObjectOf(value)};
            return heap.NewText(ToText(value));
        }
        case Kind::Host:
        case Kind::Array:
            if (Tag(value) == TagNone) return {};
            if (type->kind == Kind::Host) return Tag(value) == TagHost ? IntSlot(HostOf(value)) : fail();
            [[fallthrough]];
        case Kind::Fixed:
        case Kind::Record: {
            const Items* const items = As<Items>(value);
            // An array's slots are read as its own type says: another one would take numbers for addresses.
            if (!items || (items->type != type && !(type->kind == Kind::Array && items->type->kind == Kind::Array &&
                                                    items->type->element->kind == type->element->kind &&
                                                    !type->element->element && type->element->fields.empty())))
                return fail();
            return {.o = ObjectOf(value)};
        }
        case Kind::Class: {
            if (Tag(value) == TagNone) return {};
            const Items* const items = As<Items>(value);
            if (type->details->isError && !type->details->errors.empty()) return ExceptionOf(heap, value, type);
            // Asked before the class, so that a freed object gets its own message instead of one
            // about a wrong type.
            if (items && items->type == &FreedType) throw Error("This object has been freed already");
            if (items && Inherits(items->type, type)) return {.o = ObjectOf(value)};
            if (!items || !items->type->details) return fail();
            throw Error(Cause::Cast, "'" + type->name + "' is expected here, not '" + items->type->name + "'");
        }
        case Kind::Pointer: {
            if (Tag(value) == TagNone) return {};
            const Items* const items = As<Items>(value);
            // A pointer to a plain value is an object of kind Pointer around it, while a pointer
            // to a record is the record itself, so the type pointed to stands in different places.
            const bool plain = items && items->type->kind == Kind::Pointer;
            return items && (plain ? items->type->element : items->type) == type->element ? Slot{.o = ObjectOf(value)}
                                                                                          : fail();
        }
        case Kind::Set:
        case Kind::ClassOf:
            return fail();
        default:
            return value;
    }
}

bool Truth(Slot any) {
    if (IsNumber(any)) return any.d != 0 && any.d == any.d;
    if (Tag(any) == TagBool) return any.bits & 1;
    // The empty text is tagged without an object and so is false; an array is true even with
    // nothing in it.
    return Tag(any) == TagHost || (IsObject(any) && ObjectOf(any));
}

double ToNumber(Slot any) {
    if (IsNumber(any)) return any.d;
    // Bit 0 is the value and bit 1 tells Basic's kind, whose True counts as -1.
    if (Tag(any) == TagBool) return any.bits & 2 ? -double(any.bits & 1) : double(any.bits & 1);
    // Undefined isn't among these and becomes NaN below.
    if (any.bits == Null.bits || any.bits == Empty.bits) return 0;
    if (!IsText(any)) return NAN;
    std::string_view text = View({.o = ObjectOf(any)});
    while (!text.empty() && uint8_t(text.front()) <= ' ') text.remove_prefix(1);
    while (!text.empty() && uint8_t(text.back()) <= ' ') text.remove_suffix(1);
    if (text.empty()) return 0;
    const char* const end = text.data() + text.size();
    if (text.size() > 2 && text[0] == '0' && IsLatin(text[1])) {  // 0xFF, 0b101, 0o17
        const char kind = char(text[1] | 32);
        uint64_t whole = 0;
        const int base = kind == 'x' ? 16 : kind == 'b' ? 2 : kind == 'o' ? 8 : 0;
        // "0xFF" gives 255. If a digit doesn't fit the base, as in "0b12", it goes on and the
        // letter leads to NaN below.
        if (base && std::from_chars(text.data() + 2, end, whole, base).ptr == end) return double(whole);
    }
    if (text == "Infinity" || text == "+Infinity") return INFINITY;
    if (text == "-Infinity") return -INFINITY;
    if (text.find_first_not_of("0123456789.eE+-") != std::string_view::npos) return NAN;  // "nan", "inf"
    double value = 0;
    const auto [read, problem] = ReadNumber(text, value);
    return read == end && problem == std::errc() ? value : NAN;
}

std::string ToText(Slot any, int depth) {
    if (IsNumber(any)) return NumberText(any.d);
    if (Tag(any) == TagBool && any.bits & 2) return any.bits & 1 ? "True" : "False";
    if (Tag(any) == TagBool) return any.bits & 1 ? "true" : "false";
    if (any.bits == Empty.bits) return "";
    if (any.bits == Undefined.bits) return "undefined";
    if (Tag(any) == TagNone) return "null";
    if (Tag(any) == TagHost) return "[object]";
    Object* const object = ObjectOf(any);
    if (!object) return "";
    if (const Text* const text = As<Text>(object)) return std::string(text->View());
    if (Map* const map = As<Map>(object)) {
        const Map::Entry* const message = map->Find("message");
        return message && IsText(message->value) ? ToText(message->value) : "[object Object]";
    }
    const Items* const items = As<Items>(object);
    if (!items) return "[function]";
    // Derived from an error class, an object shows its message instead of its type.
    if (items->type->details && items->type->details->isError) return std::string(View(items->slots[MessageField]));
    if (!items->type->element) return "[" + items->type->name + "]";
    std::string text;
    if (depth > 20) return "...";  // an array may hold itself
    for (size_t i = 0; i < items->slots.size() && text.size() < (1u << 20); i++) {
        if (i) text += ',';
        const Slot item = ToAny(items->slots[i], items->type->element);
        // Elements that hold nothing leave just their commas: 1, null, 2 gives "1,,2".
        if (Tag(item) != TagNone) text += ToText(item, depth + 1);
    }
    return text;
}

// Two texts are compared byte by byte, so "10" comes before "9"; if either is no text, both count
// as numbers, and "10" is above 9. NaN on one side gives 2.
int CompareAny(Slot a, Slot b) {
    if (IsText(a) && IsText(b)) {
        const int order = View({.o = ObjectOf(a)}).compare(View({.o = ObjectOf(b)}));
        return order < 0 ? -1 : order > 0;
    }
    const double x = ToNumber(a), y = ToNumber(b);
    return x < y ? -1 : x > y ? 1 : x == y ? 0 : 2;
}

// The order of the tests matters: numbers come first, as NaN has the same bits as itself but isn't
// equal; after that equal bits mean the same object or constant. What is left at the end is
// compared as numbers, so "1" equals 1 unless strict.
bool EqualAny(Slot a, Slot b, bool strict) {
    if (IsNumber(a) && IsNumber(b)) return a.d == b.d;
    if (a.bits == b.bits) return true;
    // JavaScript's true and Basic's differ in bit 1, so only bit 0 is compared.
    if (Tag(a) == TagBool && Tag(b) == TagBool) return !((a.bits ^ b.bits) & 1);
    // Brings Empty to the right side, so one test serves both orders. It equals 0, false and the
    // empty text.
    if (a.bits == Empty.bits && !strict) std::swap(a, b);
    if (b.bits == Empty.bits && !strict && Tag(a) != TagNone)
        return IsText(a) ? !ObjectOf(a) : !IsObject(a) && ToNumber(a) == 0;
    if (Tag(a) == TagNone || Tag(b) == TagNone) return !strict && Tag(a) == Tag(b);
    if (IsText(a) && IsText(b)) return View({.o = ObjectOf(a)}) == View({.o = ObjectOf(b)});
    // Two objects that aren't texts are equal only if they are the same one, which the bits have
    // settled already.
    if (strict || (IsObject(a) && !IsText(a)) || (IsObject(b) && !IsText(b))) return false;
    return ToNumber(a) == ToNumber(b);
}

}  // namespace script
