#pragma once
// The base of the objects that the plug-in gets from us. The object itself is the interface pointer; it begins with one
// reference, its maker's, and goes with the last one.
#include <atomic>

#include "hosting/vst3/api/Base.h"

template <class TInterface>
class TVST3Object : public TInterface {
public:
    TVST3Object() = default;
    TVST3Object(const TVST3Object&) = delete;
    TVST3Object& operator=(const TVST3Object&) = delete;

    vst3::TResult queryInterface(const GUID& iid, void** object) override {
        if (!object) return vst3::InvalidArgument;
        *object = nullptr;
        if (!TInterface::Iid.IsEqual(iid)) return vst3::ResultFalse;
        addRef();
        *object = static_cast<TInterface*>(this);
        return vst3::ResultOk;
    }
    uint32_t addRef() final { return ++References; }
    uint32_t release() final {
        const uint32_t left = --References;
        if (left == 0) delete this;
        return left;
    }

protected:
    virtual ~TVST3Object() = default;

private:
    std::atomic<uint32_t> References = 1;
};

// One reference to such an object: THostRef<TVST3EventList> Events = NewHostObject<TVST3EventList>();
struct TReleaseObject {
    void operator()(vst3::FUnknown* object) const { object->release(); }
};
template <class T>
using THostRef = std::unique_ptr<T, TReleaseObject>;

template <class T, class... Args>
THostRef<T> NewHostObject(Args&&... args) {
    return THostRef<T>(new T(static_cast<Args&&>(args)...));
}

// Runs what a plug-in asks of us. No exception may go back through its code.
template <class TWork>
vst3::TResult AnswerPlugin(TWork&& work) {
    try {
        work();
        return vst3::ResultOk;
    } catch (...) {
        return vst3::InternalError;
    }
}

template <class T>
void SetIfWanted(T* target, T value) {
    if (target) *target = value;
}
