/*
 * Open loops form a stack linked through Outer, with innermost as its top. Each object puts itself
 * there when constructed and takes itself off when destroyed, so they have to be destroyed in
 * reverse order.
 */
#include "vcl/NestedLoop.h"

#include <utility>

static TNestedLoop* innermost = nullptr;

TNestedLoop::TNestedLoop(std::function<void()> cancel)
    : Caller(TCallScope::Caller()), Outer(innermost), Cancel(std::move(cancel)) {
    innermost = this;
}

TNestedLoop::~TNestedLoop() {
    innermost = Outer;
}

bool TNestedLoop::IsOf(const TComponent& window) const {
    const TComponent* component = Caller;
    while (component && component != &window) component = component->Owner();
    return component || !Caller;
}

bool HasNestedLoop(const TComponent& window) {
    for (const TNestedLoop* loop = innermost; loop; loop = loop->Outer)
        if (loop->IsOf(window)) return true;
    return false;
}

void EndNestedLoops(const TComponent& window) {
    const TNestedLoop* last = nullptr;
    for (const TNestedLoop* loop = innermost; loop; loop = loop->Outer)
        if (loop->IsOf(window)) last = loop;
    if (!last) return;
    for (TNestedLoop* loop = innermost;; loop = loop->Outer) {
        // Taking Cancel out first lets it run at most once, even if it leads back here.
        if (const auto cancel = std::exchange(loop->Cancel, nullptr)) cancel();
        if (loop == last) return;
    }
}
