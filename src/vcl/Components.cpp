#include "vcl/Components.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <utility>

#include "vcl/Building.h"
#include "vcl/ModuleUser.h"

// Components that were freed while messages were being handled.
static std::atomic<int> callDepth = 0;
static std::vector<TComponent*> freed;
static const TComponent* currentCaller = nullptr;
static std::vector<std::function<void()>> waiting;  // for the end of all calls

TCallScope::TCallScope(const TComponent* caller) : Outer(currentCaller) {
    ++callDepth;
    if (caller) currentCaller = caller;
}

const TComponent* TCallScope::Caller() {
    return currentCaller;
}

TCallScope::~TCallScope() {
    currentCaller = Outer;
    // A destructor may free more: the depth drops last.
    if (callDepth == 1)
        for (; !freed.empty();) {
            TComponent* component = freed.front();
            freed.erase(freed.begin());
            delete component;
        }
    if (--callDepth > 0) return;
    // All keep their order, also below one of them: what it adds may free what the next one needs.
    while (!waiting.empty()) {
        const std::function<void()> action = std::move(waiting.front());
        waiting.erase(waiting.begin());
        action();
    }
}

bool IsInCallScope() {
    return callDepth > 0;
}

void AfterCalls(std::function<void()> action) {
    if (!IsInCallScope()) return action();
    const auto module = std::make_shared<const TModuleUser>();
    waiting.push_back([action = std::move(action), module] { action(); });
}

TComponent* TComponent::FindComponent(const String& name) const {
    for (TComponent* component : FComponents)
        if (SameText(component->Name, name)) return component;
    return nullptr;
}

void TComponent::InsertComponent(TComponent* component) {
    if (component->FOwner == this) return;
    if (component->FOwner) component->FOwner->RemoveComponent(component);
    component->FOwner = this;
    FComponents.push_back(component);
    Notification(component, opInsert);
}

void TComponent::RemoveComponent(TComponent* component) {
    if (component->FOwner != this) return;
    component->FOwner = nullptr;
    std::erase(FComponents, component);
    if (!IsDestroying()) Notification(component, opRemove);
}

void TComponent::FreeNotification(TComponent* component) {
    if (std::find(FNotified.begin(), FNotified.end(), component) != FNotified.end()) return;
    FNotified.push_back(component);
    component->FNotified.push_back(this);  // so that it can take itself off this list
}

void TComponent::RemoveFreeNotification(TComponent* component) {
    std::erase(FNotified, component);
    std::erase(component->FNotified, this);
}

void TComponent::BeginLife(TComponent* owner) {
    const TCallScope scope;
    if (owner) owner->InsertComponent(this);
    try {
        Init();
        AfterCreation();
    } catch (...) {
        Free();
        throw;
    }
}

void TComponent::MarkDestroying() {
    FComponentState += csDestroying;
    while (FWeakRefs) FWeakRefs->Detach();
    for (TComponent* component : FComponents)
        if (!component->IsDestroying()) component->MarkDestroying();
}

void TComponent::Free() {
    if (FEnding) return;
    FEnding = true;
    const TCallScope scope;
    MarkDestroying();
    Shutdown();
    freed.push_back(this);
}

void TComponent::Shutdown() {
    while (!FNotified.empty()) {
        TComponent* other = FNotified.back();
        RemoveFreeNotification(other);
        if (!other->FEnding) other->Notification(this, opRemove);
    }
    while (!FComponents.empty()) {
        TComponent* component = FComponents.back();
        RemoveComponent(component);
        component->Free();
    }
    if (FOwner) FOwner->RemoveComponent(this);
}

void TWeakRefBase::Attach(TComponent* target) {
    if (!target || target->IsDestroying()) return;
    Target = target;
    Next = target->FWeakRefs;
    Link = &target->FWeakRefs;
    if (Next) Next->Link = &Next;
    target->FWeakRefs = this;
}

void TWeakRefBase::Detach() {
    if (!Target) return;
    *Link = Next;
    if (Next) Next->Link = Link;
    Target = nullptr;
    Next = nullptr;
    Link = nullptr;
}

// ---- Loading
static int loadingDepth = 0;
static std::vector<TComponent*> loading;

TLoading::TLoading(TComponent* root) {
    ++loadingDepth;
    Add(root);
}

void TLoading::Add(TComponent* component) {
    if (loadingDepth == 0 || component->IsLoading()) return;
    component->FComponentState += csLoading;
    loading.push_back(component);
}

void TLoading::Finish() {
    if (loadingDepth > 1) return;
    // Loaded may make, and free, more of them.
    for (size_t i = 0; i < loading.size(); ++i) {
        TWeakRef component(loading[i]);
        if (!component) continue;
        component->FComponentState -= csLoading;
        component->Loaded();
    }
    loading.clear();
}

TLoading::~TLoading() {
    if (--loadingDepth > 0) return;
    for (TComponent* component : loading) component->FComponentState -= csLoading;
    loading.clear();
}
