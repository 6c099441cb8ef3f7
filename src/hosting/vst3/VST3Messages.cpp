#include "hosting/vst3/VST3Messages.h"

#include <algorithm>
#include <cstring>

using namespace vst3;

TResult TVST3AttributeList::Set(const char* key, TValue value) {
    if (!key) return InvalidArgument;
    return AnswerPlugin([&] { Values[key] = std::move(value); });
}

template <class T>
const T* TVST3AttributeList::Find(const char* key) const {
    if (!key) return nullptr;
    const auto found = Values.find(key);
    return found == Values.end() ? nullptr : std::get_if<T>(&found->second);
}

// Copies a value out when it is there and has the type.
template <class T>
static TResult GiveValue(const T* found, T* value) {
    if (!found || !value) return ResultFalse;
    *value = *found;
    return ResultOk;
}

TResult TVST3AttributeList::setInt(const char* key, int64_t value) {
    return Set(key, value);
}
TResult TVST3AttributeList::getInt(const char* key, int64_t* value) {
    return GiveValue(Find<int64_t>(key), value);
}
TResult TVST3AttributeList::setFloat(const char* key, double value) {
    return Set(key, value);
}
TResult TVST3AttributeList::getFloat(const char* key, double* value) {
    return GiveValue(Find<double>(key), value);
}

TResult TVST3AttributeList::setString(const char* key, const wchar_t* text) {
    if (!key || !text) return InvalidArgument;
    return AnswerPlugin([&] { Set(key, String(text)); });
}

TResult TVST3AttributeList::getString(const char* key, wchar_t* text, uint32_t sizeInBytes) {
    const String* const found = Find<String>(key);
    if (!found || !text) return ResultFalse;
    std::memset(text, 0, sizeInBytes);
    std::memcpy(text, found->data(), std::min<size_t>(sizeInBytes, found->size() * sizeof(wchar_t)));
    return ResultOk;
}

TResult TVST3AttributeList::setBinary(const char* key, const void* data, uint32_t size) {
    if (!key || (!data && size)) return InvalidArgument;
    const auto* const bytes = static_cast<const uint8_t*>(data);
    return AnswerPlugin([&] { Set(key, std::vector<uint8_t>(bytes, bytes + size)); });
}

TResult TVST3AttributeList::getBinary(const char* key, const void** data, uint32_t* size) {
    const auto* const found = Find<std::vector<uint8_t>>(key);
    if (!found) return ResultFalse;
    SetIfWanted(data, static_cast<const void*>(found->data()));
    SetIfWanted(size, uint32_t(found->size()));
    return ResultOk;
}

void TVST3Message::setMessageID(const char* id) {
    AnswerPlugin([&] { Id = id ? id : ""; });
}
