#pragma once
// The VST 3 programming interface, as far as this host uses it: ids, texts, results and the root of all interfaces.
//
// Host and plug-in were built by different compilers, so everything here is a fact to keep to the bit: the order of the
// virtual operations (the table that an object's first field points to), the calling convention, which is that of
// every function on 64-bit Windows, and the layout of records.
#include <cstdint>
#include <string_view>

#include "vcl/Windows.h"

namespace vst3 {

using TResult = int32_t;
constexpr TResult ResultOk = 0, ResultFalse = 1;
constexpr TResult InvalidArgument = TResult(0x80070057), NotImplemented = TResult(0x80004001),
                  InternalError = TResult(0x80004005), Unexpected = TResult(0x8000FFFF);

using TBool = uint8_t;
using ParamID = uint32_t;
constexpr ParamID NoParamId = 0xFFFFFFFF;
using String128 = wchar_t[128];

// The id of a class or an interface. It lies in memory as Windows' own GUIDs do; the interface's documents write it as
// four 32-bit words, files as 32 hexadecimal digits.
class FUID {
public:
    constexpr FUID() = default;
    constexpr FUID(const GUID& id) : Id(id) {}
    constexpr FUID(uint32_t a, uint32_t b, uint32_t c, uint32_t d)
        : Id{a,
             uint16_t(b >> 16),
             uint16_t(b),
             {uint8_t(c >> 24), uint8_t(c >> 16), uint8_t(c >> 8), uint8_t(c), uint8_t(d >> 24), uint8_t(d >> 16),
              uint8_t(d >> 8), uint8_t(d)}} {}

    // False unless there are 32 characters. Groups that are no hexadecimal numbers count as 0.
    bool FromString(std::string_view text);
    bool IsEqual(const GUID& other) const { return Id == other; }
    const GUID& Data() const { return Id; }
    operator const GUID&() const { return Id; }

    constexpr uint32_t Long1() const { return uint32_t(Id.Data1); }
    constexpr uint32_t Long2() const { return uint32_t(Id.Data2) << 16 | Id.Data3; }
    constexpr uint32_t Long3() const { return Word(0); }
    constexpr uint32_t Long4() const { return Word(4); }

private:
    constexpr uint32_t Word(int i) const {
        return uint32_t(Id.Data4[i]) << 24 | uint32_t(Id.Data4[i + 1]) << 16 | uint32_t(Id.Data4[i + 2]) << 8 |
               Id.Data4[i + 3];
    }
    GUID Id{};
};
static_assert(sizeof(FUID) == 16);

class FUnknown {
public:
    virtual TResult queryInterface(const GUID& iid, void** object) = 0;  // adds a reference to what it gives
    virtual uint32_t addRef() = 0;
    virtual uint32_t release() = 0;

protected:
    ~FUnknown() = default;
};

class IBStream : public FUnknown {
public:
    static constexpr FUID Iid{0xC3BF6EA2, 0x30994752, 0x9B6BF990, 0x1EE33E9B};
    // Where the number of bytes or the new position goes may be null.
    virtual TResult read(void* buffer, int32_t count, int32_t* done) = 0;
    virtual TResult write(void* buffer, int32_t count, int32_t* done) = 0;
    virtual TResult seek(int64_t offset, int32_t mode, int64_t* position) = 0;
    virtual TResult tell(int64_t* position) = 0;

protected:
    ~IBStream() = default;
};
constexpr int32_t SeekSet = 0, SeekCurrent = 1, SeekEnd = 2;

class IPluginBase : public FUnknown {
public:
    virtual TResult initialize(FUnknown* context) = 0;
    virtual TResult terminate() = 0;

protected:
    ~IPluginBase() = default;
};

}  // namespace vst3
