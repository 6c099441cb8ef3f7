// The instructions, one after the other.
#include <cmath>
#include <cstring>

#include "script/machine/Machine.h"
#include "script/machine/Texts.h"

namespace script {
namespace {

// Runs a script's instructions one after the other until the frame it was started for returns, a
// Yield pauses it or an error is thrown. An instruction names up to three registers of the current
// frame and may carry a constant: a number, a jump distance or a pointer to a type or function.
// Calls to script functions don't nest in C++: Enter moves at and R to the new frame, and Return
// takes them back from the frame below. Poll gets its turn at backward jumps and before some
// instructions that allocate. The helpers ahead of the loop do the checks and the quick paths.
Items& ItemsOf(Slot slot) {
    if (!slot.o) throw Error("This array is empty");
    return *static_cast<Items*>(slot.o);
}
Slot& Field(Slot record, size_t index) {
    if (!record.o) throw Error(Cause::Nil, "There is no object here (nil)");
    std::vector<Slot>& slots = static_cast<Items*>(record.o)->slots;
    // Op::FreeObject empties the slots but leaves the object in place, so after it every index is
    // too high and this one test covers both cases.
    if (index >= slots.size()) throw Error("This object has been freed already");
    return slots[index];
}
const Type& ClassIn(Slot slot) {
    if (!slot.p) throw Error(Cause::Nil, "There is no class here (nil)");
    return *static_cast<const Type*>(slot.p);
}
// Tells a freed object by its type, which also works for classes without fields, where Field has
// nothing to measure.
Items& Living(Slot object) {
    if (!object.o) throw Error(Cause::Nil, "There is no object here (nil)");
    if (object.o->type == &FreedType) throw Error("This object has been freed already");
    return *static_cast<Items*>(object.o);
}
// A null array counts as one with no elements, so it raises the range error and not the nil one.
Slot& Item(Slot array, int64_t index) {
    auto* const items = static_cast<Items*>(array.o);
    const size_t count = items ? items->slots.size() : 0;
    const int64_t low = items ? items->low : 0;
    // The unsigned subtraction checks both ends at once. With low 1 and 3 elements, index 3 gives
    // 2 and passes, while index 0 wraps to a huge number and fails.
    if (uint64_t(index) - uint64_t(low) >= count)
        throw Error(Cause::Range,
                    count ? "The index " + std::to_string(index) + " is outside the array, which goes from " +
                                std::to_string(low) + " to " + std::to_string(low + int64_t(count) - 1)
                          : "The index " + std::to_string(index) + " is outside the array, which is empty");
    return items->slots[uint64_t(index) - uint64_t(low)];
}

// The quick way to an element of a JavaScript array; null when it needs more thought.
Slot* Element(Slot array, Slot index) {
    Items* const items = As<Items>(array);
    // Only a plain array that starts at 0 qualifies; the callers take the slow way for the rest.
    if (!items || items->type != &AnyArrayType || !IsNumber(index) || items->low) return nullptr;
    // Written as a negated "inside" test so that NaN, for which each comparison is false, is
    // turned away before the cast.
    if (!(index.d >= 0 && index.d < double(items->slots.size()))) return nullptr;
    const size_t position = size_t(index.d);
    // An index with a fraction is no position: 1.5 becomes 1, which differs, so the answer is
    // null.
    return double(position) == index.d ? &items->slots[position] : nullptr;
}

// The quick way to a plain value of a JavaScript object.
Slot* Member(Slot object, Slot name) {
    Map* const map = As<Map>(object);
    // The name must be a text already, as it is cast without a check. An entry with any flag set
    // is left to the slow way.
    Map::Entry* const entry = map ? map->Find(static_cast<const Text*>(name.o)) : nullptr;
    return entry && !entry->flags ? &entry->value : nullptr;
}

int64_t Nearest(double value) {
    // The bound keeps the cast within 32 bits, where it is defined; NaN fails the comparison and
    // goes on to the last line.
    if (std::abs(value) < 1e9)  // mostly it is whole already
        if (const auto whole = int32_t(value); whole == value) return whole;
    // Under the usual rounding mode halves go to the even neighbour: 2.5 gives 2 and 3.5 gives 4.
    return ToInteger(std::nearbyint(value));
}
int64_t Divide(int64_t a, int64_t b) {
    if (!b) throw Error(Cause::Division, "Division by zero");
    // The lowest 64-bit number has no positive counterpart, and dividing it by -1 overflows, which
    // stops the program on some processors. Negating it unsigned wraps back to the same number
    // instead.
    return b == -1 ? int64_t(-uint64_t(a)) : a / b;
}
int64_t Modulo(int64_t a, int64_t b) {
    if (!b) throw Error(Cause::Division, "Division by zero");
    // The remainder for -1 is 0 for every number, and asking the processor could overflow as in
    // Divide.
    return b == -1 ? 0 : a % b;
}
int32_t Bits(Slot any) {
    return int32_t(LowBits(ToNumber(any)));
}

// Sets are texts of 32 bytes: a bit for each member.
struct Members {
    uint64_t bits[4] = {};
    // A null text is the empty set, so the bits stay zero. Any other text must have all 32 bytes,
    // since that many are copied.
    explicit Members(Slot set) {
        if (set.o) memcpy(bits, View(set).data(), sizeof bits);
    }
    Slot Store(Heap& heap) const { return heap.NewText({reinterpret_cast<const char*>(bits), sizeof bits}); }
    // True if no bit is set here that is missing in the other, so the empty set lies within every
    // set.
    bool Within(const Members& other) const {
        for (int i = 0; i < 4; i++)
            if (bits[i] & ~other.bits[i]) return false;
        return true;
    }
};

}  // namespace

// Returns once fewer than bottom frames are left, so a nested run stops at its own function and
// doesn't go on with its caller's.
void Machine::Loop(const Instruction*& savedAt, Slot*& savedBase, size_t bottom) {
    // Kept in registers; what can raise stores them first through the guard of the catch in Execute.
    const Instruction* at = savedAt;
    Slot* R = savedBase;
    struct Save {
        // The destructor runs on a return and on an exception alike, and its references see the
        // last values of at and R.
        ~Save() { savedAt = at, savedBase = R; }
        const Instruction *&savedAt, *&at;
        Slot *&savedBase, *&R;
    } const save{savedAt, at, savedBase, R};
// These read R and i anew at each use. Once Enter or a call has moved R, the same letter means a
// register of the new frame.
#define A R[i.a]
#define B R[i.b]
#define C R[i.c]
// An operator on registers, and on a register and a constant.
#define BOTH(name, result)         \
    case Op::name: {               \
        const Slot x = B, y = C;   \
        A = result;                \
        break;                     \
    }                              \
    case Op::name##K: {            \
        const Slot x = B, y = i.k; \
        A = result;                \
        break;                     \
    }
// Unlike BOTH this makes no copies of the operands, so the expression sees the registers
// themselves; Address needs that to take &B.
#define ONE(name, result) \
    case Op::name: {      \
        A = result;       \
        break;            \
    }
// For use where x and y are in scope. Two plain numbers are handled on the spot, without the
// conversions that other values need.
#define NUMBERS (IsNumber(x) && IsNumber(y))
// The distance counts from the jump itself and not from at, which is one further: instruction 10
// with -4 goes to 6. Only backward jumps look for waiting work, as a loop made of jumps has to
// pass one of them. The relaxed load may see the flag late, which just puts the work off to
// another round.
#define JUMP                                                                                \
    {                                                                                       \
        const auto* const target = &i + i.k.i;                                              \
        const bool back = target < at;                                                      \
        if (back && (due.load(std::memory_order_relaxed) || heap.WantsCleaning())) Poll(R); \
        at = target;                                                                        \
    }
    for (;;) {
        // From here on at points to the next instruction, so that is the place that gets saved or
        // returned to.
        const Instruction& i = *at++;
        switch (i.op) {
            ONE(Move, B)
            ONE(Const, i.k)
            ONE(GetGlobal, stack[size_t(i.k.i)])
            case Op::SetGlobal:
                stack[size_t(i.k.i)] = A;
                break;
                ONE(GetRef, *B.ref)
            case Op::SetRef:
                *A.ref = B;
                break;
                // These are raw pointers: one to a register is good only as long as its frame
                // lives and the stack stays where it is.
                ONE(Address, (Slot{.ref = &B}))
                ONE(AddressGlobal, (Slot{.ref = &stack[size_t(i.k.i)]}))
                ONE(AddressCell, (Slot{.ref = &ItemsOf(B).slots[0]}))
            case Op::NewCell: {
                // The value moves into an array of one on the heap, and the register then holds
                // that array. MakeFunction copies registers, so functions that capture this one
                // share the variable and not just its value.
                Items* const cell = heap.NewItems(&AnyArrayType, 1);
                cell->slots[0] = A;
                A.o = cell;
                break;
            }
                // There is no null check, so NewCell must have run on the register before.
                ONE(GetCell, static_cast<Items*>(B.o)->slots[0])
            case Op::SetCell:
                static_cast<Items*>(A.o)->slots[0] = B;
                break;

                // Going through unsigned makes overflow wrap instead of being undefined: the
                // highest number plus 1 gives the lowest. Shift counts are cut to 0 to 63, so
                // shifting by 64 changes nothing, and ShrI fills with zeros even for negative
                // numbers. DivR raises an error for a zero divisor, while DivA follows floating
                // point and gives infinity or NaN.
                BOTH(AddI, IntSlot(int64_t(uint64_t(x.i) + uint64_t(y.i))))
                BOTH(SubI, IntSlot(int64_t(uint64_t(x.i) - uint64_t(y.i))))
                BOTH(MulI, IntSlot(int64_t(uint64_t(x.i) * uint64_t(y.i))))
                BOTH(AndI, IntSlot(x.i & y.i))
                BOTH(OrI, IntSlot(x.i | y.i))
                BOTH(XorI, IntSlot(x.i ^ y.i))
                BOTH(ShlI, IntSlot(int64_t(uint64_t(x.i) << (y.i & 63))))
                BOTH(ShrI, IntSlot(int64_t(uint64_t(x.i) >> (y.i & 63))))
                BOTH(DivI, IntSlot(Divide(x.i, y.i)))
                BOTH(ModI, IntSlot(Modulo(x.i, y.i)))
                BOTH(AddR, RealSlot(x.d + y.d))
                BOTH(SubR, RealSlot(x.d - y.d))
                BOTH(MulR, RealSlot(x.d * y.d))
                BOTH(DivR, (y.d == 0 ? throw Error(Cause::RealDivision, "Division by zero") : RealSlot(x.d / y.d)))
                BOTH(EqI, IntSlot(x.i == y.i))
                BOTH(NeI, IntSlot(x.i != y.i))
                BOTH(LtI, IntSlot(x.i < y.i))
                BOTH(LeI, IntSlot(x.i <= y.i))
                BOTH(GtI, IntSlot(x.i > y.i))
                BOTH(GeI, IntSlot(x.i >= y.i))
                BOTH(EqR, IntSlot(x.d == y.d))
                BOTH(NeR, IntSlot(x.d != y.d))
                BOTH(LtR, IntSlot(x.d < y.d))
                BOTH(LeR, IntSlot(x.d <= y.d))
                BOTH(GtR, IntSlot(x.d > y.d))
                BOTH(GeR, IntSlot(x.d >= y.d))
                BOTH(AddA, (NUMBERS ? AnyNumber(x.d + y.d) : Add(x, y)))
                BOTH(PlusA, (NUMBERS ? AnyNumber(x.d + y.d) : Plus(x, y)))
                BOTH(SubA, AnyNumber(NUMBERS ? x.d - y.d : NumberOf(x) - NumberOf(y)))
                BOTH(MulA, AnyNumber(NUMBERS ? x.d * y.d : NumberOf(x) * NumberOf(y)))
                BOTH(DivA, AnyNumber(NUMBERS ? x.d / y.d : NumberOf(x) / NumberOf(y)))
                BOTH(ModA, AnyNumber(std::fmod(NumberOf(x), NumberOf(y))))
                BOTH(LtA, IntSlot(NUMBERS ? x.d < y.d : Compare(x, y) == -1))
                BOTH(LeA, IntSlot(NUMBERS ? x.d <= y.d : Compare(x, y) <= 0))
                BOTH(GtA, IntSlot(NUMBERS ? x.d > y.d : Compare(x, y) == 1))
                BOTH(GeA, IntSlot(NUMBERS ? x.d >= y.d : unsigned(Compare(x, y)) <= 1))
                BOTH(EqA, IntSlot(Equal(x, y)))
                BOTH(NeA, IntSlot(!Equal(x, y)))
                BOTH(SameA, IntSlot(EqualAny(x, y, true)))
                BOTH(DifferA, IntSlot(!EqualAny(x, y, true)))
                ONE(PowR, RealSlot(Power(B.d, C.d)))
                ONE(AndA, RealSlot(Bits(Primitive(B)) & Bits(Primitive(C))))
                ONE(OrA, RealSlot(Bits(Primitive(B)) | Bits(Primitive(C))))
                ONE(XorA, RealSlot(Bits(Primitive(B)) ^ Bits(Primitive(C))))
                ONE(ShlA, RealSlot(int32_t(uint32_t(Bits(Primitive(B))) << (Bits(Primitive(C)) & 31))))
                ONE(ShrA, RealSlot(Bits(Primitive(B)) >> (Bits(Primitive(C)) & 31)))
                ONE(UshrA, RealSlot(uint32_t(Bits(Primitive(B))) >> (Bits(Primitive(C)) & 31)))
                ONE(InA, IntSlot(Has(C, B)))
                ONE(NegI, IntSlot(int64_t(-uint64_t(B.i))))
                ONE(NegR, RealSlot(-B.d))
                ONE(NotI, IntSlot(~B.i))
                ONE(NotB, IntSlot(!B.i))
                ONE(NotA, RealSlot(~Bits(Primitive(B))))
            case Op::TypeOf: {
                const Slot v = B;
                // Starts with a broad answer that the tests below narrow down, so their order
                // counts: texts and functions would otherwise be left as "object".
                const char* name = IsNumber(v) ? "number" : Tag(v) == TagBool ? "boolean" : "object";
                if (v.bits == Undefined.bits) name = "undefined";
                if (IsText(v)) name = "string";
                if (As<Closure>(v)) name = "function";
                A = heap.NewText(name);
                break;
            }
                // Texts are compared byte by byte, so case matters and "B" comes before "a".
                ONE(Join, heap.Join(B, View(C)))
                ONE(EqT, IntSlot(View(B) == View(C)))
                ONE(NeT, IntSlot(View(B) != View(C)))
                ONE(LtT, IntSlot(View(B) < View(C)))
                ONE(LeT, IntSlot(View(B) <= View(C)))
                ONE(GtT, IntSlot(View(B) > View(C)))
                ONE(GeT, IntSlot(View(B) >= View(C)))
            case Op::AddSet: {
                // Works on a copy and stores a new text, so others that hold the old set don't see
                // the change.
                Members set(A);
                const int64_t low = B.i, high = C.i;
                // Checked before the loop, as larger numbers would write past the four words. A
                // range whose low end is above its high end adds nothing.
                if (low < 0 || high > 255) throw Error("A set holds only numbers from 0 to 255");
                // The word is n / 64 and the bit n % 64, so 70 sets bit 6 of word 1.
                for (int64_t n = low; n <= high; n++) set.bits[n / 64] |= uint64_t(1) << n % 64;
                A = set.Store(heap);
                break;
            }
                // A number outside 0 to 255 is simply not in the set. The unsigned comparison also
                // catches negative ones, and it has to come before the indexing.
                ONE(InSet, IntSlot(uint64_t(B.i) < 256 && (Members(C).bits[B.i / 64] >> B.i % 64 & 1)))
            case Op::Union:
            case Op::Minus:
            case Op::Common: {
                Members x(B);
                const Members y(C);
                for (int n = 0; n < 4; n++) {
                    if (i.op == Op::Union)
                        x.bits[n] |= y.bits[n];
                    else
                        x.bits[n] &= i.op == Op::Minus ? ~y.bits[n] : y.bits[n];
                }
                A = x.Store(heap);
                break;
            }
                // Sets are equal when each lies within the other; one direction alone is the
                // subset test of LeS and GeS.
                ONE(EqS, IntSlot(Members(B).Within(Members(C)) && Members(C).Within(Members(B))))
                ONE(NeS, IntSlot(!Members(B).Within(Members(C)) || !Members(C).Within(Members(B))))
                ONE(LeS, IntSlot(Members(B).Within(Members(C))))
                ONE(GeS, IntSlot(Members(C).Within(Members(B))))
                ONE(IntToReal, RealSlot(double(B.i)))
                ONE(RealToInt, IntSlot(i.c ? Nearest(B.d) : ToInteger(B.d)))
                ONE(ToAny, ToAny(B, static_cast<const Type*>(i.k.p)))
                ONE(Number, (IsNumber(B) ? B : RealSlot(NumberIn(B))))
                ONE(FromAny, CheckedFromAny(B, static_cast<const Type*>(i.k.p)))
                ONE(Truth, IntSlot(Truth(B)))
                ONE(Code, IntSlot(LetterCode(View(B))))
            case Op::Letter:
                // The limit is the highest code point of Unicode, and the unsigned comparison
                // turns away negative numbers too.
                if (uint64_t(B.i) > 0x10FFFF)
                    throw Error("There is no character with the number " + std::to_string(B.i));
                A = heap.Letter(unsigned(B.i));
                break;

            case Op::Jump:
                JUMP break;
            case Op::JumpIf:
                // JUMP is a block of its own, so the if governs only that and the break ends the
                // case either way.
                if (A.i) JUMP break;
            case Op::JumpIfNot:
                if (!A.i) JUMP break;
            case Op::JumpLtI:
                // The name gives the condition for going on; the jump is taken when it fails.
                if (!(A.i < B.i)) JUMP break;
            case Op::JumpLeI:
                if (!(A.i <= B.i)) JUMP break;
            case Op::JumpLtR:
                // With NaN both "less" and "greater or equal" are false, so the test must stay a
                // negated "less" for the jump to be taken.
                if (!(A.d < B.d)) JUMP break;
            case Op::JumpLeR:
                if (!(A.d <= B.d)) JUMP break;
            case Op::JumpLtA: {
                const Slot x = A, y = B;
                // Any answer of Compare but -1 counts as not less and takes the jump.
                if (!(NUMBERS ? x.d < y.d : Compare(x, y) == -1)) JUMP break;
            }
            case Op::JumpLeA: {
                const Slot x = A, y = B;
                if (!(NUMBERS ? x.d <= y.d : Compare(x, y) <= 0)) JUMP break;
            }
            case Op::CountUp:
                // Compares before it counts, so the counter ends at the limit and never passes it.
                // A loop up to the highest integer therefore ends without overflowing.
                if (A.i < B.i) {
                    A.i++;
                    JUMP
                }
                break;
            case Op::CountDown:
                if (A.i > B.i) {
                    A.i--;
                    JUMP
                }
                break;
            case Op::CountStep: {
                // The sum is stored only if it is still within the limit. From 1 to 2 by 0.4 the
                // counter takes 1.4 and 1.8, and 2.2 is dropped.
                const double step = C.d, next = A.d + step;
                if (step > 0 ? next <= B.d : next >= B.d) {
                    A.d = next;
                    if (step == 0) throw Error("This loop has a step of zero");
                    JUMP
                }
                break;
            }

                ONE(New, heap.Default(static_cast<const Type*>(i.k.p)))
            case Op::CopyValue:
                // Done before the copy exists, because a value held only in a C++ variable is not
                // among the registers given to Poll.
                if (heap.WantsCleaning()) Poll(R);
                A = heap.Copy(B, static_cast<const Type*>(i.k.p), i.c);
                break;
                // With c set it counts the letters of a text, otherwise the elements of an array,
                // where null has none.
                ONE(Length, IntSlot(int64_t(i.c ? Letters(B) : B.o ? static_cast<Items*>(B.o)->slots.size() : 0)))
            case Op::OpenArray: {
                if (heap.WantsCleaning()) Poll(R);
                const Items& from = ItemsOf(B);
                Items* const to = heap.NewItems(static_cast<const Type*>(i.k.p), from.slots.size());
                for (size_t n = 0; n < to->slots.size(); n++)
                    to->slots[n] = heap.Copy(from.slots[n], to->type->element);
                A.o = to;
                break;
            }
            case Op::CopyInto:
                heap.CopyInto(A, B, static_cast<const Type*>(i.k.p));
                break;
            case Op::SetLength: {
                if (heap.WantsCleaning()) Poll(R);
                const Type* const type = static_cast<const Type*>(i.k.p);
                const int64_t length = B.i;
                // Checked while the number is still signed; as size_t a negative length would turn
                // into a huge one.
                if (length < 0 || length > int64_t(1) << 32) throw Error("An array can't have this length");
                Items* items = static_cast<Items*>(A.o);
                // A null array becomes a real one of length 0 first, so the steps below needn't
                // tell them apart.
                if (!items) A.o = items = heap.NewItems(type, 0);
                // Kept because resize changes it: going from 2 to 5 reports 3 more slots to the
                // heap and fills elements 2 to 4. When shrinking, neither happens.
                const size_t old = items->slots.size();
                if (size_t(length) > old) heap.Grow(items, (size_t(length) - old) * sizeof(Slot));
                items->slots.resize(size_t(length), Slot{});
                // Elements of these types need a value of their own each and can't stay zero
                // slots.
                if (IsCopied(type->element))
                    for (size_t n = old; n < size_t(length); n++) items->slots[n] = heap.Default(type->element);
                break;
            }
                ONE(GetItem, Item(B, C.i))
            case Op::SetItem:
                Item(A, B.i) = C;
                break;
                ONE(GetField, Field(B, size_t(i.k.i)))
            case Op::SetField:
                Field(A, size_t(i.k.i)) = B;
                break;
                ONE(GetLetter, heap.NewText(LetterAt(B, C.i - i.k.i)))
            case Op::SetLetter: {
                // Both views point into the same text, so the difference of their starts is the
                // byte position of the letter. A letter may take several bytes, and the new one
                // may differ in length.
                const std::string_view old = LetterAt(A, B.i - i.k.i), text = View(A);
                std::string changed(text);
                changed.replace(size_t(old.data() - text.data()), old.size(), View(C));
                // A new text is made, so other holders of the old one keep it unchanged.
                A = heap.NewText(changed);
                break;
            }
            case Op::GetAny:
                if (const Slot* const value = Member(B, i.k)) {
                    A = *value;
                    break;
                }
                // The slow way may run a script through CallNested, which reads the place to go on
                // from out of the frame, so it must be up to date.
                frames.back().at = at;
                A = GetAny(B, i.k, i.c ? C : B);
                break;
            case Op::SetAny:
                // A c other than 0 names a register to pass on in place of the object, and that
                // rules out the quick write.
                if (Slot* const value = Member(A, i.k); value && !i.c) {
                    *value = B;
                    break;
                }
                frames.back().at = at;
                SetAny(A, i.k, B, i.c ? C : A);
                break;
            case Op::GetAnyItem:
                if (const Slot* const item = Element(B, C)) {
                    A = *item;
                } else {
                    frames.back().at = at;
                    A = i.k.i ? GetElement(B, C) : GetAnyItem(B, C);
                }
                break;
            case Op::SetAnyItem:
                // Only writing has to ask about frozen. The item is tested first, so A is known to
                // be an array by then.
                if (Slot* const item = Element(A, B); item && !ObjectOf(A)->frozen) {
                    *item = C;
                } else {
                    frames.back().at = at;
                    i.k.i ? SetElement(A, B, C) : SetAnyItem(A, B, C);
                }
                break;
                ONE(List, List(B, i.c))
            case Op::NewMap: {
                Map* const map = heap.NewMap();
                if (i.c) map->prototype = Prototype(Standard::Object);
                A = AnyObject(map);
                break;
            }
                ONE(NewArray, (Slot{.o = heap.NewItems(static_cast<const Type*>(i.k.p), 0)}))
            case Op::Push:
                heap.Push(&ItemsOf(A), B);
                break;
            case Op::MakeFunction: {
                const auto* const function = static_cast<const Function*>(i.k.p);
                // With c set the function has a place among the globals and is made only once;
                // later runs yield the same object.
                if (i.c && As<Closure>(stack[function->global])) {
                    A = stack[function->global];
                    break;
                }
                Closure* const closure = heap.NewClosure(function);
                // The order matters: CallClosure lays these values out again in the same sequence.
                for (const uint16_t reg : function->captured) closure->captured.push_back(R[reg]);
                A = AnyObject(closure);
                if (i.c) stack[function->global] = A;
                break;
            }

            case Op::CallScript:
                // The arguments already lie in the registers from A on, which become the first
                // registers of the new frame. The result comes back to the same place.
                Enter(*static_cast<const Function*>(i.k.p), at, R, &A);
                break;
            case Op::CallTyped: {
                frames.back().at = at;
                const Function& function = Typed(B, &A, *static_cast<const Function*>(i.k.p));
                // A native function is finished when CallNative returns; a script function is only
                // entered and goes on in this loop.
                if (function.native.run)
                    CallNative(function, &A);
                else
                    Enter(function, at, R, &A);
                break;
            }
            case Op::CallClosure: {
                const auto& function = *static_cast<const Function*>(i.k.p);
                const auto* const closure = static_cast<const Closure*>(ObjectOf(B));
                // Captured values go right behind the parameters: with two parameters the first
                // lands in the third register. This comes before Enter, which moves R.
                std::copy(closure->captured.begin(), closure->captured.end(), &A + function.params.size());
                Enter(function, at, R, &A);
                break;
            }
            case Op::CallHost:
                frames.back().at = at;
                CallNative(*static_cast<const Function*>(i.k.p), &A);
                break;
            case Op::CallLibrary:
                CallLibrary(*static_cast<const Function*>(i.k.p), &A);
                break;
            case Op::CallAny:
            case Op::CallMember:
            case Op::CallMethod: {
                frames.back().at = at;
                // These calls may finish at once or just enter a script function. More frames than
                // before mean the latter, and at and R must then be loaded from the new one.
                const size_t depth = frames.size();
                // Besides the flags tested below, k.i carries a value for RefuseCall from its
                // ninth bit up.
                if (i.op == Op::CallAny && !As<Closure>(A)) RefuseCall(A, {.i = i.k.i >> 8});
                if (i.op == Op::CallAny)
                    CallAny(A, &A, i.k.i & Spread ? Unpack(&A) : i.b, i.k.i & HasSelf ? C : Undefined, i.k.i & Creates);
                else if (i.op == Op::CallMember)
                    CallMember(&A, i.b, i.k, i.c);
                else
                    CallMethod(&A, i.c & Spread ? Unpack(&A) : i.b, i.k);
                if (frames.size() > depth) {
                    at = frames.back().at;
                    R = frames.back().base;
                }
                break;
            }
                ONE(NewObject, NewObject(B))
                ONE(Iterable, i.c ? FirstOf(Iterable(B), i.c == UINT16_MAX ? SIZE_MAX : i.c - 1u) : Iterable(B))
            case Op::NextItem:
                // The loop's state takes two registers, B and the one after it; when nothing is
                // left the jump leaves the loop.
                if (!NextItem(B, (&B)[1], A)) JUMP break;
            case Op::EndLoop:
                EndLoop(A);
                break;
            case Op::Yield:
                // Leaves the loop with frames possibly still above bottom, and the guard writes at
                // and R back as on any other exit.
                Pause(i, at, R);
                return;
            case Op::PushAll:
                PushAll(A, B);
                break;
            case Op::CopyAll:
                frames.back().at = at;
                CopyAll(A, B);
                break;
            case Op::Define:
                frames.back().at = at;
                Define(A, C, B, i.k.i);
                break;
            case Op::Extend:
                Extend(A, B);
                break;
            case Op::Prefer:
                // "new String(x)" is just a text.
                if ((IsObject(B) && !IsText(B)) || A.bits == Undefined.bits) A = B;
                break;
                ONE(Delete, IntSlot(Delete(B, C)))
            case Op::InstanceOf:
                frames.back().at = at;
                if (const auto* const type = static_cast<const Type*>(i.k.p))
                    A.i = Tag(B) == TagHost && objects.ClassOf(HostOf(B)) == type->host;
                else
                    A.i = InstanceOf(B, C);
                break;
            case Op::Return:
                // The first register of this frame is the one where the caller put its first
                // argument, so the result lands where it is expected. Boxing needs the function's
                // result type and so comes before the frame is dropped.
                R[0] = frames.back().boxes ? ToAny(A, frames.back().function->result) : A;
                while (!handlers.empty() && handlers.back().frame == frames.size()) handlers.pop_back();
                // The handlers of this frame had to go first, as they are recognised by the number
                // of frames, which changes here.
                frames.pop_back();
                // Comes before the next frame is touched, since there may be none.
                if (frames.size() < bottom) return;
                at = frames.back().at;
                R = frames.back().base;
                break;
            case Op::Try:
                // Notes the number of frames, the instruction to go to, counted from this one as
                // in JUMP, and the register named by a.
                handlers.push_back({frames.size(), &i + i.k.i, i.a});
                break;
            case Op::OnError:
                SetOnError(i);
                break;
            case Op::Resume:
                at = Resume(i, R);
                // Resume sets at without going through JUMP, so a script that keeps resuming would
                // otherwise never let waiting work in.
                if (due.load(std::memory_order_relaxed) || heap.WantsCleaning()) Poll(R);
                break;
            case Op::EndTry:
                handlers.pop_back();
                break;
            case Op::Raise:
                // There is no break, so this relies on RaiseValue not coming back.
                RaiseValue(A);
            case Op::NilCheck:
                if (!A.i) throw Error(Cause::Nil, "There is no object here (nil)");
                objects.Get(A.i);
                break;
            case Op::CheckObject:
                Living(A);
                break;
                ONE(NewInstance, heap.NewObject(static_cast<const Type*>(i.k.p)))
                ONE(BindMethod, BindMethod(B, *static_cast<const Function*>(i.k.p)))
                ONE(NewOfClass, heap.NewObject(&ClassIn(B)))
                ONE(ClassOfObject, PointerSlot(i.c ? ClassIn(B).details->base : Living(B).type))
                ONE(InheritsFrom, IntSlot(Inherits(&ClassIn(B), &ClassIn(C))))
                ONE(ClassName, heap.NewText(ClassIn(B).name))
            case Op::FreeObject: {
                Items& object = Living(A);
                // The object stays on the heap with another type, so remaining references find
                // FreedType and raise an error. A second FreeObject is stopped by Living in the
                // same way.
                object.type = &FreedType;
                // Swapping with an empty vector gives the memory back, which clear would not have
                // to do.
                std::vector<Slot>().swap(object.slots);
                break;
            }
            case Op::CallOfClass:
                Enter(*ClassIn(B).details->table[size_t(i.k.i)], at, R, &A);
                break;
            case Op::CallVirtual: {
                // The table belongs to the object's actual class, so an override is found. With an
                // empty entry nothing is entered and the registers stay as they are.
                const Function* const method = Living(A).type->details->table[size_t(i.k.i)];
                if (method) Enter(*method, at, R, &A);
                break;
            }
            case Op::IsClass: {
                const auto* const items = As<Items>(B);
                // Called only for the error it raises on a freed object; nil and values that are
                // no objects just give false.
                if (items) Living({.o = ObjectOf(B)});
                A.i = items && Inherits(items->type, static_cast<const Type*>(i.k.p));
                break;
            }
            case Op::AsClass: {
                const auto* const type = static_cast<const Type*>(i.k.p);
                // Nil passes the cast to every class and is copied on as nil.
                if (B.o && !Inherits(Living(B).type, type))
                    throw Error(Cause::Cast, "'" + type->name + "' is expected here, not '" + B.o->type->name + "'");
                A = B;
                break;
            }
        }
    }
}

}  // namespace script
