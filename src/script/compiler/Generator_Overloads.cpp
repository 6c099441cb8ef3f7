// Routines of the same name with different parameters.
#include "script/compiler/Generator.h"

namespace script {
namespace {

bool SameType(const Type* a, const Type* b) {
    return a == b || (a->kind == b->kind && a->name == b->name && (!a->element || SameType(a->element, b->element)));
}

// How much has to happen for a value to become a parameter; -1: it can't.
int Distance(const Node& node, const Type* from, const Type* to) {
    if (SameType(from, to)) return 0;
    if (to->kind == Kind::Class && from->kind == Kind::Class) {
        int steps = 1;
        for (; from && from != to; steps++) from = from->details->base;
        return from ? steps : -1;
    }
    if (from->kind == Kind::Void) return 50;  // finds out when it is compiled
    if (from->kind == Kind::Nil && (to->kind == Kind::Class || to->kind == Kind::Array || to->kind == Kind::Host))
        return 1;
    if (from->kind == Kind::Set && to->kind == Kind::Array && node.form == Form::SetOf) return 1;
    if (from->kind == Kind::Int && to->kind == Kind::Real) return 20;
    if (to->kind == Kind::Any) return from->kind == Kind::Set ? -1 : 30;
    if (from->kind == Kind::Any) return 40;
    return from->kind == to->kind && !to->element && to->kind != Kind::Host && to->kind != Kind::Record ? 2 : -1;
}

}  // namespace

// The one that was announced with these parameters and has no body yet; null when there is none. A single one may also
// be written without its parameters.
Function* Generator::Announced(const Function* first, const Node& node, const Type* owner) {
    const size_t given = node.kids.size() - 1;
    for (const Function* one = first; one; one = one->next) {
        const size_t self = one->self ? 1 : 0;
        if (one->defined || one->owner != owner) continue;
        bool fits = given + self == one->params.size() || (!given && !one->next && first == one);
        for (size_t i = 0; fits && i < given; i++) {
            const Node& param = *node.kids[i];
            const Function::Param& known = one->params[i + self];
            fits = param.flag == known.reference && SameType(param.type ? TypeOf(param.type) : &AnyType, known.type);
        }
        if (!fits) continue;
        Function* const function = const_cast<Function*>(one);
        for (size_t i = 0; i < given; i++) function->params[i + self].name = node.kids[i]->text;
        return function;
    }
    return nullptr;
}

const Function& Generator::Fitting(const Function& first, const std::vector<Node*>& args, size_t from) {
    const Function* best = &first;
    int least = INT32_MAX;
    for (const Function* one = &first; one; one = one->next) {
        const size_t own = one->self ? 1 : 0, count = args.size() - from;
        if (count + own > one->params.size()) continue;
        bool fits = count + own == one->params.size() || one->params[count + own].optional;
        int distance = 0;
        for (size_t i = 0; fits && i < count; i++) {
            const int step = Distance(*args[from + i], TypeOfValue(*args[from + i]), one->params[i + own].type);
            fits = step >= 0;
            distance += step;
        }
        if (!fits || distance >= least) continue;
        best = one;
        least = distance;
    }
    return *best;
}

}  // namespace script
