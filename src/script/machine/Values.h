#pragma once
// What a running script works on: 8-byte slots whose types the compiler knows, and objects on the script's own heap.
//
// A slot of the type Any (JavaScript, Basic without "As") says itself what it holds: a number is stored as it is, all
// else hides in the bit patterns of numbers that can't occur. The heap is cleaned only between statements, when all
// that is alive stands in the machine's registers; it looks for anything there that could be an object's address.
#include <charconv>
#include <cmath>
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace script {

struct Object;
struct HostClass;
class Heap;

// A host object is known by a number of its own, which is never used again: see HostObjects.
union Slot {
    int64_t i;
    double d;
    Object* o;
    void* p;
    Slot* ref;
    uint64_t bits;
};
inline Slot IntSlot(int64_t value) {
    return {.i = value};
}
inline Slot RealSlot(double value) {
    return {.d = value};
}
inline Slot PointerSlot(const void* value) {
    return {.p = const_cast<void*>(value)};
}

enum class Kind : uint8_t {
    Void,
    Int,
    Real,
    Bool,
    Text,
    Set,
    Array,
    Fixed,
    Record,
    Host,
    Class,
    ClassOf,
    Pointer,
    Any,
    Nil
};

struct Function;
struct ClassDetails;
struct Type {
    struct Field {
        std::string name;
        const Type* type;
    };
    Kind kind = Kind::Void;
    std::string name;
    const Type* element = nullptr;  // of arrays, pointers and variables that hold classes
    int64_t low = 0, high = -1;     // of arrays of a fixed length, enumerations and parts of other types
    const Type* index = nullptr;    // of arrays of a fixed length: what counts them
    // Of records and classes; those of the base class first. A pointer to a plain value has a record with this one.
    std::vector<Field> fields{};
    const HostClass* host = nullptr;
    ClassDetails* details = nullptr;  // of classes that scripts declare
    uint8_t bytes = 8;                // of numbers, as DLLs have them
    bool isUnsigned = false;
    bool isValue = false;                 // a class whose objects are copied like records
    const Function* signature = nullptr;  // of variables that hold routines; their values are those of the type Any
};
extern const Type VoidType, IntType, RealType, BoolType, TextType, CharType, SetType, AnyType, NilType, AnyArrayType,
    FreedType,      // of objects that are freed
    BasicBoolType;  // is written "True" and counts as -1

// Variables of these types have their contents to themselves.
inline bool IsCopied(const Type* type) {
    return type->kind == Kind::Fixed || type->kind == Kind::Record || type->isValue;
}

// A fault of the script itself. Line counts from 1.
enum class Cause : uint8_t { Other, Division, Range, Conversion, Nil, Cast, RealDivision, Syntax };
struct Error : std::runtime_error {
    Error(const std::string& message, int line = 0) : std::runtime_error(message), line(line) {}
    Error(Cause cause, const std::string& message) : std::runtime_error(message), line(0), cause(cause) {}
    int line;
    std::string module, name = "Exception";
    Cause cause = Cause::Other;
    bool stops = false;   // the host ends the script, which can't catch this
    bool wanted = false;  // or the script does so itself
    Slot value{};         // what the script threw, of the type Any; 0: make an object from the message
};

enum class ObjectForm : uint8_t { Text, Items, Map, Closure, Collection, Expression, Paused, TextRoom };
struct Object {
    explicit Object(ObjectForm form) : form(form) {}
    virtual ~Object() = default;
    virtual void Trace(class Heap&) {}
    static void operator delete(void* memory) { ::operator delete(memory); }
    Object* next = nullptr;
    const Type* type = nullptr;
    size_t size = 0;
    const ObjectForm form;
    bool marked : 1 = false, pinned : 1 = false;
    bool unique : 1 = false;  // a text of which there is only this one: see Heap::Name
    bool sound : 1 = false;   // a text that is known to be valid UTF-8
    bool frozen : 1 = false;  // an array that no script can change
    bool busy : 1 = false;    // somebody goes through it, and would do so without end if it holds itself
    uint8_t steps = 0;        // of the heap's own memory that it takes; 0: it has memory of its own
};

// Never changes. No object at all is the empty text.
struct Text : Object {
    static constexpr ObjectForm Form = ObjectForm::Text;
    Text() : Object(Form) {}
    uint32_t length, letters;  // in bytes of UTF-8, and in characters
    mutable uint32_t hash = 0;
    const char* start = data;
    union {
        char data[8];  // and more behind it
        Object* room;  // or where the characters are: see Heap::Join
    };
    std::string_view View() const { return {start, length}; }
    void Trace(Heap& heap) override;
};
// A long text grows in place: those that it was before it grew end earlier in the same memory.
struct TextRoom : Object {
    explicit TextRoom(size_t capacity) : Object(ObjectForm::TextRoom), capacity(capacity), memory(new char[capacity]) {}
    const size_t capacity;
    size_t used = 0;
    const std::unique_ptr<char[]> memory;
};
// Memory for the contents of objects, from the heap that they live on.
template <class T>
struct HeapMemory {
    using value_type = T;
    explicit HeapMemory(Heap* heap) : heap(heap) {}
    template <class U>
    HeapMemory(const HeapMemory<U>& other) : heap(other.heap) {}
    T* allocate(size_t count);
    void deallocate(T* memory, size_t count);
    bool operator==(const HeapMemory&) const = default;
    Heap* heap;
};

// A JavaScript object, or an exception: named values, and those of its prototype behind them.
struct Map : Object {
    static constexpr ObjectForm Form = ObjectForm::Map;
    enum Flags : uint8_t {
        Hidden = 1,    // loops and lists pass it over
        Fixed = 2,     // can't be changed
        Accessor = 4,  // its value is an array of two functions, which get and set it
        Gone = 8       // deleted
    };
    struct Entry {
        const Text* name;
        Slot value;
        uint8_t flags;
        std::string_view Name() const { return name ? name->View() : std::string_view(); }
    };
    explicit Map(Heap* heap) : Object(Form), entries(HeapMemory<Entry>(heap)) {}
    // The entry of this object itself, and the same with those of its prototypes; null when there is none.
    Entry* Find(std::string_view name);
    Entry* Find(const Text* name);
    Entry* Look(const Text* name);
    // Sets a value, whatever was there; names come from Heap::Name or are texts of the script.
    void Put(Heap& heap, Slot name, Slot value, uint8_t flags = 0);
    void Put(Heap& heap, std::string_view name, Slot value, uint8_t flags = 0);
    bool Delete(std::string_view name);
    // What loops and lists see, in JavaScript's order: numbers first.
    std::vector<const Entry*> Listed(bool hidden = false) const;
    bool SetPrototype(Map* map);  // false: it would be its own
    void Trace(Heap&) override;

    Map* prototype = nullptr;
    bool closed = false;  // takes no new entries

private:
    void Index();
    std::vector<Entry, HeapMemory<Entry>> entries;  // in the order in which they came
    std::vector<uint32_t> index;                    // positions by hash, counted from 1, once there are many
    size_t gone = 0;
};
// Any other object that JavaScript may give values of its own, or another prototype than its like: see
// Machine::Properties.
struct Extended : Object {
    using Object::Object;
    Map* properties = nullptr;  // made when needed
    void Trace(Heap&) override;
};
struct Items : Extended {  // an array, a record or an object of a script's class
    static constexpr ObjectForm Form = ObjectForm::Items;
    Items() : Extended(Form) {}
    // Elements of JavaScript's arrays that were never set: "for (i in list)" passes over them, and "i in list" is
    // false. Those that were set to "undefined" count as such, too.
    bool IsGap(size_t i) const;

    std::vector<Slot> slots;
    int64_t low = 0;  // the index of the first
    void Trace(Heap&) override;
};
struct Function;
struct Closure : Extended {  // a function as a value, with the variables around it that it uses
    static constexpr ObjectForm Form = ObjectForm::Closure;
    Closure() : Extended(Form) {}
    const Function* function;
    std::vector<Slot> captured;
    void Trace(Heap&) override;
};

uint32_t HashOf(const Text* name);  // is kept with the text

// The object as what it is; null when it is something else.
template <class T>
T* As(Object* object) {
    return object && object->form == T::Form ? static_cast<T*>(object) : nullptr;
}

inline std::string_view View(Slot text) {
    return text.o ? static_cast<const Text*>(text.o)->View() : std::string_view();
}

class Heap {
public:
    Heap() = default;
    Heap(const Heap&) = delete;
    ~Heap();
    Slot NewText(std::string_view first, std::string_view second = {});
    Slot Join(Slot first, std::string_view second);
    Slot Letter(unsigned code);        // a text of one character
    Slot Name(std::string_view text);  // a text that stays, and is the same object each time; for those of programs
    Items* NewItems(const Type* type, size_t count);
    Map* NewMap();
    Closure* NewClosure(const Function* function);
    template <class T, class... Args>
    T* Make(Args&&... args) {  // any other object
        Reserve(sizeof(T));
        T* const object = new (Take(sizeof(T))) T(std::forward<Args>(args)...);
        object->steps = StepsOf(sizeof(T));
        return Add(object, sizeof(T));
    }
    Slot Default(const Type* type);
    Slot NewObject(const Type* type);  // of a class that the script declares
    // Of records and arrays of a fixed length; deep: also of other arrays, so many in one another.
    Slot Copy(Slot value, const Type* type, int deep = 0);
    static void CopyInto(Slot target, Slot value, const Type* type);  // a copy into one that is there already
    Slot Pin(Slot object);                                            // lives as long as the heap
    void Push(Items* list, Slot value) {
        Grow(list, sizeof(Slot));
        list->slots.push_back(value);
    }
    void Grow(Object* object, size_t bytes);  // Object takes this much more

    bool WantsCleaning() const { return Used > Threshold; }
    void Clean(const Slot* begin, const Slot* end);
    void Mark(Slot slot);

    // What scripts may have. Between two cleanings as much may lie there that nobody needs any more.
    size_t Limit = size_t(1) << 29;
    bool IsFull() const { return Used > Limit; }  // after cleaning: it is all needed

    // Raw memory. Small pieces come and go by the million: they are the heap's own, in steps of 32 bytes.
    void* Take(size_t size);
    void GiveBack(void* memory, size_t size);

private:
    template <class T>
    T* Add(T* object, size_t size) {
        object->next = First;
        object->size = size;
        First = object;
        Used += size;
        return object;
    }
    void Reserve(size_t size, size_t before = 0);  // before: what the object has already
    void Delete(Object* object);
    static constexpr size_t Step = 32, Largest = 2048, Chunk = 65536;
    static constexpr uint8_t StepsOf(size_t size) { return size > Largest ? 0 : uint8_t((size + Step - 1) / Step); }
    std::vector<std::unique_ptr<char[]>> Chunks;
    char* Room = nullptr;
    size_t RoomLeft = 0;
    void* Free[Largest / Step + 1] = {};
    Object* First = nullptr;
    // What is cleaned as often as this is still near the processor: far cheaper than a large heap seldom.
    static constexpr size_t Least = size_t(1) << 20;
    size_t Used = 0, Threshold = Least;
    std::vector<Object*> Known, Pending;  // while it cleans
    Object* Letters[128] = {};
    std::unordered_map<std::string_view, Text*> Names;
};

template <class T>
T* HeapMemory<T>::allocate(size_t count) {
    return static_cast<T*>(heap->Take(count * sizeof(T)));
}
template <class T>
void HeapMemory<T>::deallocate(T* memory, size_t count) {
    heap->GiveBack(memory, count * sizeof(T));
}

// ---- Any
constexpr uint64_t TagNone = 0xFFF9, TagBool = 0xFFFA, TagObject = 0xFFFB, TagHost = 0xFFFC;
constexpr Slot Undefined{.bits = TagNone << 48}, Null{.bits = TagNone << 48 | 1},
    Empty{.bits = TagNone << 48 | 2};  // what Basic's variables begin with: 0 and the empty text
inline bool Items::IsGap(size_t i) const {
    return type == &AnyArrayType && slots[i].bits == Undefined.bits;
}
inline uint64_t Tag(Slot v) {
    return v.bits >> 48;
}
inline bool IsNumber(Slot v) {
    return v.bits < TagNone << 48;
}
inline bool IsObject(Slot v) {
    return Tag(v) == TagObject;
}
inline Object* ObjectOf(Slot v) {
    return reinterpret_cast<Object*>(v.bits & 0xFFFFFFFFFFFF);
}
template <class T>
T* As(Slot any) {
    return IsObject(any) ? As<T>(ObjectOf(any)) : nullptr;
}
inline bool IsText(Slot any) {
    return IsObject(any) && (!ObjectOf(any) || ObjectOf(any)->form == ObjectForm::Text);
}
inline Slot AnyObject(const Object* o) {
    return {.bits = TagObject << 48 | reinterpret_cast<uint64_t>(o)};
}
inline Slot AnyBool(bool b, bool basic = false) {  // basic: is written "True" and counts as -1
    return {.bits = TagBool << 48 | uint64_t(b) | uint64_t(basic) << 1};
}
inline Slot AnyNumber(double d) {
    return d == d ? RealSlot(d) : Slot{.bits = 0x7FF8000000000000};
}

inline Slot AnyHost(int64_t id) {
    return id ? Slot{.bits = TagHost << 48 | uint64_t(id)} : Null;
}
inline int64_t HostOf(Slot v) {
    return int64_t(v.bits & 0xFFFFFFFFFFFF);
}

Slot ToAny(Slot value, const Type* type);
Slot FromAny(Heap& heap, Slot value, const Type* type);  // raises when it can't be one
bool Truth(Slot any);
double ToNumber(Slot any);
std::string ToText(Slot any, int depth = 0);  // depth: of arrays in arrays
std::string Describe(Slot any);               // what it is: "a number"
std::string NumberText(double value);

// C's own functions for these follow the locale that any module of the process has set: "1,5" in a German one.
std::string PrintNumber(double value, std::chars_format format, int digits);  // as printf's %g, %f and %e
// As std::from_chars, but with "+", and what is too large or too small becomes infinity or 0.
std::from_chars_result ReadNumber(std::string_view text, double& value);
inline bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}
inline bool IsLatin(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// The lowest 32 bits of the whole part, as JavaScript's bit operators take a number.
inline uint32_t LowBits(double value) {
    if (std::abs(value) < 0x1p62) return uint32_t(int64_t(value));
    return std::isfinite(value) ? uint32_t(int64_t(std::fmod(value, 0x1p32))) : 0;
}
double Power(double base, double exponent);  // exact to the last digit for whole exponents
int64_t ToInteger(double value);             // raises outside the range
int CompareAny(Slot a, Slot b);              // below, above, 0 or 2: can't be compared
bool EqualAny(Slot a, Slot b, bool strict);

bool Resembles(std::string_view a, std::string_view b);  // but for a slip of the keyboard

size_t LetterCount(std::string_view text);
std::string_view LetterRange(std::string_view text, int64_t first, int64_t count);  // first counts from 0; cut to fit
unsigned LetterCode(std::string_view text);                                         // of the first character; 0: none
std::string LetterText(unsigned code);
std::string Lower(std::string_view text);             // A to Z only, as in names
size_t Letters(Slot text);                            // the same as LetterCount, but counted only once
std::string_view LetterAt(Slot text, int64_t index);  // raises outside the text

}  // namespace script
