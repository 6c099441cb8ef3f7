#pragma once
// Calls into a plug-in's code. Whatever goes wrong there, an access violation or an exception that nobody catches, ends
// the call and not the host. Every call from here into a plug-in goes through one of these; what the code passed to
// them does must need no destructors.
#include <utility>

#include "core/GuardedCall.h"
#include "core/SysTools.h"
#include "hosting/vst3/api/Base.h"
#include "vcl/SysUtils.h"

// 0, or the system's code of the fault. Any thread.
template <class TCall>
uint32_t CallPlugin(TCall&& call) {
    using T = std::remove_reference_t<TCall>;
    const TOutsideCall state;
    return GuardedCall([](void* data) { (*static_cast<T*>(data))(); },
                       const_cast<void*>(static_cast<const void*>(&call)));
}

// The call's answer, or the other one when it fails.
template <class TAnswer, class TCall>
TAnswer AskPlugin(TAnswer answer, TCall&& call) {
    TAnswer given{};
    if (!CallPlugin([&] { given = call(); })) answer = given;
    return answer;
}

// True when the plug-in answers 0.
template <class TCall>
bool PluginAgrees(TCall&& call) {
    return AskPlugin(vst3::InternalError, call) == vst3::ResultOk;
}

String PluginFaultText(uint32_t code);  // for the user

// Holds a reference to an object of the plug-in. Take the references back before the module goes.
template <class T>
class TPluginRef {
public:
    TPluginRef() = default;
    explicit TPluginRef(T* object) : Object(object) {}  // takes over the reference
    TPluginRef(TPluginRef&& other) noexcept : Object(std::exchange(other.Object, nullptr)) {}
    TPluginRef& operator=(TPluginRef&& other) noexcept {
        if (this != &other) {
            Release();
            Object = std::exchange(other.Object, nullptr);
        }
        return *this;
    }
    ~TPluginRef() { Release(); }

    void Release() {
        if (T* const object = std::exchange(Object, nullptr)) CallPlugin([&] { object->release(); });
    }
    T* Get() const { return Object; }
    T* operator->() const { return Object; }
    explicit operator bool() const { return Object != nullptr; }

private:
    T* Object = nullptr;
};

// Another interface of the same object, if it has that.
template <class T>
TPluginRef<T> QueryPlugin(vst3::FUnknown* object) {
    void* found = nullptr;
    if (!object || !PluginAgrees([&] { return object->queryInterface(T::Iid, &found); })) return {};
    return TPluginRef<T>(static_cast<T*>(found));
}
