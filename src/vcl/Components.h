#pragma once
// Components: objects that own each other, and how they come and go.
//
// Life. A component is made by Create<T>(owner) and ends by Free(), or with its owner. Nothing virtual runs in a
// constructor or destructor: what a class sets up through virtual members belongs in Init, what it must undo (timers,
// callbacks, windows) in Shutdown. Both call their base: Init first, Shutdown last.
//
//     auto* form = Create<TNameForm>(Application);
//     form->ShowModal();
//     form->Free();
//
// Who may be gone. Any call that runs foreign code (an event, a modal loop) may free any component, the caller
// included. Its memory stays until the messages that are being handled are done, so that returning is always safe; to
// go on working afterwards, ask first:
//
//     TWeakRef self(this);
//     if (OnClick) OnClick(this);
//     if (!self) return;
//
// UI thread only.
#include <functional>
#include <vector>

#include "vcl/Classes.h"
#include "vcl/Types.h"

using TNotifyEvent = TMethod<void(TObject*)>;

// A method as an event handler: button->OnClick = Bind<&TMyForm::ButtonClick>(this);
template <class Class, class Result, class... Args>
TMethod<Result(Args...)> MethodTypeOf(Result (Class::*)(Args...));
template <auto Method, class Object>
auto Bind(Object* object) {
    return decltype(MethodTypeOf(Method))::template Bind<Method>(object);
}

enum TComponentStateElement { csLoading, csDestroying };
using TComponentState = TSet<TComponentStateElement>;
enum TOperation { opInsert, opRemove };

class TWeakRefBase;

class TComponent : public TObject {
public:
    String Name;
    intptr_t Tag = 0;

    TComponent* Owner() const { return FOwner; }
    const std::vector<TComponent*>& Components() const { return FComponents; }
    TComponent* FindComponent(const String& name) const;
    void InsertComponent(TComponent* component);  // becomes its owner
    void RemoveComponent(TComponent* component);  // which then has none

    // Component hears of the end of this one through its Notification. To just forget a reference, use a TWeakRef.
    void FreeNotification(TComponent* component);
    void RemoveFreeNotification(TComponent* component);

    bool IsLoading() const { return FComponentState.Has(csLoading); }
    bool IsDestroying() const { return FComponentState.Has(csDestroying); }

    void Free();

    // ---- For descendants
    virtual void Init() {}           // after construction; the owner is known
    virtual void AfterCreation() {}  // after Init of the whole class: forms and frames build their controls here
    virtual void Build() {}          // makes the controls of a form or frame: see Building.h
    virtual void Loaded() {}         // after Build, when all that it made has its properties
    virtual void Shutdown();         // before destruction; owned components go here
    // A component that this one owns came or went, or one with a FreeNotification for it goes.
    virtual void Notification(TComponent*, TOperation) {}
    // What Create does with a new object.
    void BeginLife(TComponent* owner);

private:
    friend class TWeakRefBase;
    friend class TLoading;
    void MarkDestroying();
    TComponent* FOwner = nullptr;
    std::vector<TComponent*> FComponents, FNotified;
    TWeakRefBase* FWeakRefs = nullptr;
    TComponentState FComponentState;
    bool FEnding = false;
};

template <class T, class... Args>
T* Create(TComponent* owner, Args&&... args) {
    T* component = new T(static_cast<Args&&>(args)...);
    component->BeginLife(owner);
    return component;
}

// An owner outside the component tree: a member that frees its component.
struct TFreeComponent {
    void operator()(TComponent* component) const { component->Free(); }
};
template <class T>
using TOwned = std::unique_ptr<T, TFreeComponent>;

class TWeakRefBase {
protected:
    explicit TWeakRefBase(TComponent* target) { Attach(target); }
    ~TWeakRefBase() { Detach(); }
    void Attach(TComponent* target);
    void Detach();
    TComponent* Target = nullptr;

private:
    friend class TComponent;
    TWeakRefBase *Next = nullptr, **Link = nullptr;
};

// A pointer to a component that becomes null when that is freed.
template <class T>
class TWeakRef : private TWeakRefBase {
public:
    TWeakRef(T* target = nullptr) : TWeakRefBase(target) {}
    TWeakRef(const TWeakRef& other) : TWeakRefBase(other.Target) {}
    TWeakRef& operator=(const TWeakRef& other) { return *this = other.Get(); }
    TWeakRef& operator=(T* target) {
        Detach();
        Attach(target);
        return *this;
    }
    T* Get() const { return static_cast<T*>(Target); }
    operator T*() const { return Get(); }
    T* operator->() const { return Get(); }
};

// A stretch of foreign code's own making: while one lives, freed components keep their memory. Every window procedure
// has one. So should whatever else calls into components from outside: a hook, a clock, a COM method.
class TCallScope {
public:
    explicit TCallScope(const TComponent* caller = nullptr);  // whose handlers run; none: the same as before
    TCallScope(const TCallScope&) = delete;
    TCallScope& operator=(const TCallScope&) = delete;
    ~TCallScope();
    static const TComponent* Caller();

private:
    const TComponent* const Outer;
};
bool IsInCallScope();  // any thread

// Runs the action when no such scope lives any more: at once, or when the last one ends. Until then this library stays
// loaded, whatever the host does.
void AfterCalls(std::function<void()> action);
