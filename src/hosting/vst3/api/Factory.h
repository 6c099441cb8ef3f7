#pragma once
// What a module offers: its factory and the classes that this makes.
#include "hosting/vst3/api/Base.h"

namespace vst3 {

// Texts are in bytes and end with a zero, unless a faulty module forgets it.
struct FactoryInfo {
    char Vendor[64], URL[256], Email[128];
    int32_t Flags;
};
static_assert(sizeof(FactoryInfo) == 452);

struct ClassInfo {
    GUID ClassID;
    int32_t Cardinality;
    char Category[32], Name[64];
};
static_assert(sizeof(ClassInfo) == 116);

struct ClassInfo2 : ClassInfo {
    uint32_t ClassFlags;
    char SubCategories[128], Vendor[64], Version[64], SdkVersion[64];
};
static_assert(sizeof(ClassInfo2) == 440);

constexpr std::string_view AudioEffectCategory = "Audio Module Class";

class IPluginFactory : public FUnknown {
public:
    static constexpr FUID Iid{0x7A4D811C, 0x52114A1F, 0xAED9D2EE, 0x0B43BF9F};
    virtual TResult getFactoryInfo(FactoryInfo* info) = 0;
    virtual int32_t countClasses() = 0;
    virtual TResult getClassInfo(int32_t index, ClassInfo* info) = 0;
    virtual TResult createInstance(const GUID& classId, const GUID& iid, void** object) = 0;

protected:
    ~IPluginFactory() = default;
};

class IPluginFactory2 : public IPluginFactory {
public:
    static constexpr FUID Iid{0x0007B650, 0xF24B4C0B, 0xA464EDB9, 0xF00B2ABB};
    virtual TResult getClassInfo2(int32_t index, ClassInfo2* info) = 0;

protected:
    ~IPluginFactory2() = default;
};

}  // namespace vst3
