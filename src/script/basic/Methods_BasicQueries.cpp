// What Basic can ask of everything with elements: arrays, lists and dictionaries.
#include <algorithm>
#include <cmath>

#include "script/basic/Library_Basic.h"
#include "script/javascript/Standard.h"

namespace script {
namespace {

using std::string_view;

// One question while it is being answered. count tells whether args[1] was given. all is the
// snapshot that CallQuery made, so a callback can change the script's own collection without
// disturbing a loop here, and kept gathers what comes back. CallQuery holds both on the heap until
// the answer is done.
struct Query {
    Call& call;
    size_t count;
    const std::vector<Slot>& all;
    Items& kept;  // the result, or keys to sort by

    // What the function that came with the question says; without one, the element itself.
    Slot Ask(Slot element) const { return count ? call.machine.CallBack(call.args[1], &element, 1) : element; }
    // Without a function every element fits. So "Count" gives the length, "Any" asks whether there
    // are elements at all, and Where copies everything, which "ToArray" and "ToList" rely on.
    bool Fits(Slot element) const { return !count || Truth(Ask(element)); }
    double Number(size_t missing) const { return count ? NumberIn(call.args[1]) : double(missing); }
    void Keep(Slot element) const { call.heap.Push(&kept, element); }
    Slot Kept() const { return AnyObject(&kept); }
};

Slot Where(Query& query) {
    for (const Slot one : query.all)
        if (query.Fits(one)) query.Keep(one);
    return query.Kept();
}
Slot Select(Query& query) {
    for (const Slot one : query.all) query.Keep(query.Ask(one));
    return query.Kept();
}
template <bool Last, bool Needed>
Slot Find(Query& query) {
    // With Last, step i looks at size - 1 - i: of three elements at 2, then 1, then 0. The search
    // ends at the first match, so the function isn't called for the rest.
    for (size_t i = 0; i < query.all.size(); i++)
        if (const Slot one = query.all[Last ? query.all.size() - 1 - i : i]; query.Fits(one)) return one;
    // "First" and "Last" insist on a match. "Find" and the "OrDefault" forms give Empty instead,
    // which looks the same as a found element that is Empty.
    if (Needed) throw Error(Cause::Range, "There is no such element");
    return Empty;
}
Slot FindIndex(Query& query) {
    for (size_t i = 0; i < query.all.size(); i++)
        if (query.Fits(query.all[i])) return RealSlot(double(i));
    return RealSlot(-1);
}
Slot Count(Query& query) {
    double count = 0;
    for (const Slot one : query.all) count += query.Fits(one);
    return RealSlot(count);
}
template <bool Wanted>  // true: does one fit? false: do all?
Slot Fit(Query& query) {
    // The first element that settles the question ends the loop. An empty collection settles
    // nothing, so "Any" is false for it and "All" is true.
    for (const Slot one : query.all)
        if (query.Fits(one) == Wanted) return AnyBool(Wanted, true);
    return AnyBool(!Wanted, true);
}
template <bool Mean>
Slot Sum(Query& query) {
    double sum = 0;
    for (const Slot one : query.all) sum += NumberIn(query.Ask(one));
    if (!Mean) return RealSlot(sum);
    // Without this an empty collection would divide 0 by 0 and give NaN.
    if (query.all.empty()) throw Error(Cause::Range, "There is nothing to take the average of");
    return RealSlot(sum / double(query.all.size()));
}
template <int Order>
Slot Extreme(Query& query) {
    if (query.all.empty()) throw Error(Cause::Range, "There is nothing to choose from");
    // Fills kept with the keys, calling the function once for each element. The best key is
    // returned, not the element it came from, and as a tie replaces nothing, the first of equal
    // keys stays.
    Select(query);
    Slot best = query.kept.slots[0];
    for (const Slot one : query.kept.slots)
        if (CompareAny(one, best) == Order) best = one;
    return best;
}
template <int Order>
Slot Sorted(Query& query) {
    // kept holds the keys at first, at the same positions as their elements in all, and is
    // overwritten with the elements once the pairs are sorted. The function is thus called once
    // for each element and not at each comparison.
    Select(query);
    std::vector<std::pair<Slot, Slot>> pairs;
    for (size_t i = 0; i < query.all.size(); i++) pairs.emplace_back(query.kept.slots[i], query.all[i]);
    MergeSort(pairs, [](const auto& a, const auto& b) { return CompareAny(a.first, b.first) == Order; });
    for (size_t i = 0; i < pairs.size(); i++) query.kept.slots[i] = pairs[i].second;
    return query.Kept();
}
// "list.Sort()", by a function that compares two elements or by what they are.
Slot Sort(Query& query) {
    // Sorting a copy means that an error in the comparing function leaves the collection as it
    // was.
    std::vector<Slot> sorted = query.all;
    MergeSort(sorted, [&](Slot a, Slot b) {
        const Slot both[] = {a, b};
        return query.count ? NumberIn(query.call.machine.CallBack(query.call.args[1], both, 2)) > 0
                           : CompareAny(a, b) == 1;
    });
    auto* const self = As<Items>(query.call.args[0]);
    // CallQuery has turned the elements into Any slots, which can't be put back where the element
    // type is another one.
    if (!self || self->type->element->kind != Kind::Any) throw Error("This can't be sorted: use Array.Sort");
    self->slots = sorted;
    return Empty;
}
Slot RemoveAll(Query& query) {
    // kept gathers the survivors, so the test is the reverse of that in Where. If 2 of 5 elements
    // fit, 3 are kept and the answer is 5 - 3 = 2.
    for (const Slot one : query.all)
        if (!query.Fits(one)) query.Keep(one);
    auto* const self = As<Items>(query.call.args[0]);
    if (!self || self->type->kind != Kind::Fixed) throw Error("Only a list can lose elements");
    self->slots = query.kept.slots;
    return RealSlot(double(query.all.size() - query.kept.slots.size()));
}
template <bool Skips>
Slot Part(Query& query) {
    // With 5 elements, -1 becomes 0, 9 becomes 5 and 2.7 is cut to 2. "Take" then copies the
    // positions 0 and 1, "Skip" those from 2 to 4.
    const size_t length = query.all.size(), at = size_t(std::clamp(query.Number(0), 0.0, double(length)));
    for (size_t i = Skips ? at : 0; i < (Skips ? length : at); i++) query.Keep(query.all[i]);
    return query.Kept();
}
Slot Distinct(Query& query) {
    // Serves only to look up what was seen; kept has the order of first appearance. It must be
    // held, as the loop allocates while it is in use.
    auto* const known = query.call.heap.Make<Collection>(false);
    const Held keep(known);
    for (const Slot one : query.all) {
        if (known->Find(one)) continue;
        known->Put(query.call.heap, one, one);
        query.Keep(one);
    }
    return query.Kept();
}
Slot Reversed(Query& query) {
    // The test comes before the step down, so the unsigned i runs from size - 1 to 0, and an empty
    // collection gets no pass.
    for (size_t i = query.all.size(); i-- > 0;) query.Keep(query.all[i]);
    return query.Kept();
}
Slot ForEach(Query& query) {
    for (const Slot one : query.all) query.Ask(one);
    return Empty;
}

// The names are compared exactly, so CallQuery must be given small letters.
constexpr struct {
    string_view name;
    Slot (*answer)(Query&);
} Queries[] = {{"all", Fit<false>},
               {"any", Fit<true>},
               {"average", Sum<true>},
               {"convertall", Select},
               {"count", Count},
               {"distinct", Distinct},
               {"exists", Fit<true>},
               {"find", Find<false, false>},
               {"findall", Where},
               {"findindex", FindIndex},
               {"first", Find<false, true>},
               {"firstordefault", Find<false, false>},
               {"foreach", ForEach},
               {"last", Find<true, true>},
               {"lastordefault", Find<true, false>},
               {"max", Extreme<1>},
               {"min", Extreme<-1>},
               {"orderby", Sorted<1>},
               {"orderbydescending", Sorted<-1>},
               {"removeall", RemoveAll},
               {"reverse", Reversed},
               {"select", Select},
               {"skip", Part<true>},
               {"sort", Sort},
               {"sum", Sum<false>},
               {"take", Part<false>},
               {"toarray", Where},
               {"tolist", Where},
               {"trueforall", Fit<false>},
               {"where", Where}};

}  // namespace

bool CallQuery(Call& call, size_t count, string_view name) {
    const auto* const found =
        std::find_if(std::begin(Queries), std::end(Queries), [&](const auto& one) { return one.name == name; });
    const Slot self = KeysInBasic(call.heap, call.args[0]);
    const auto* const items = As<Items>(self);
    // When this gives up, args[0] is unchanged and no function of the script has been called, so
    // the caller is free to try something else.
    if (found == std::end(Queries) || !items || !items->type->element) return false;
    // The functions that are asked may change what they are asked about.
    Items* const all = call.heap.NewItems(&AnyArrayType, 0);
    const Held keepAll(all);
    call.heap.Grow(all, items->slots.size() * sizeof(Slot));
    // ToAny gives the elements of typed arrays the same form as those of lists, so the answers
    // needn't know the element type.
    for (const Slot slot : items->slots) all->slots.push_back(ToAny(slot, items->type->element));
    Items* const kept = name == "toarray" ? call.heap.NewItems(&AnyArrayType, 0)
                                          : static_cast<Items*>(ObjectOf(NewListInBasic(call.heap, ListKind::List)));
    const Held keep(kept);
    Query query{call, count, all->slots, *kept};
    call.args[0] = found->answer(query);
    return true;
}

}  // namespace script
