#pragma once
// Messages that the two halves of a plug-in send each other, with named values.
#include <map>
#include <string>
#include <variant>
#include <vector>

#include "hosting/vst3/api/Host.h"
#include "hosting/vst3/VST3Object.h"
#include "vcl/SysUtils.h"

class TVST3AttributeList final : public TVST3Object<vst3::IAttributeList> {
public:
    vst3::TResult setInt(const char* key, int64_t value) override;
    vst3::TResult getInt(const char* key, int64_t* value) override;
    vst3::TResult setFloat(const char* key, double value) override;
    vst3::TResult getFloat(const char* key, double* value) override;
    vst3::TResult setString(const char* key, const wchar_t* text) override;
    vst3::TResult getString(const char* key, wchar_t* text, uint32_t sizeInBytes) override;
    vst3::TResult setBinary(const char* key, const void* data, uint32_t size) override;
    vst3::TResult getBinary(const char* key, const void** data, uint32_t* size) override;  // the list keeps owning it

private:
    using TValue = std::variant<int64_t, double, String, std::vector<uint8_t>>;
    vst3::TResult Set(const char* key, TValue value);
    template <class T>
    const T* Find(const char* key) const;

    struct TOrder {
        bool operator()(const std::string& a, const std::string& b) const { return _stricmp(a.c_str(), b.c_str()) < 0; }
    };
    std::map<std::string, TValue, TOrder> Values;
};

class TVST3Message final : public TVST3Object<vst3::IMessage> {
public:
    const char* getMessageID() override { return Id.c_str(); }
    void setMessageID(const char* id) override;
    vst3::IAttributeList* getAttributes() override { return Attributes.get(); }  // the message's own reference

private:
    std::string Id;
    const THostRef<TVST3AttributeList> Attributes = NewHostObject<TVST3AttributeList>();
};
